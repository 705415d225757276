#pragma once

#include <string>

// Every step of this program on the disk below a folder, such as a rename or a write: counted, and one of
// them ends the program or fails. What a kill and a full disk may do, one after the other.

enum disk_fault {
    FAULT_NONE, // but a page list that is written before the files of its pages are on the disk ends it
    FAULT_END,
    FAULT_STEP,  // fails, as on a full disk
    FAULT_FULL,  // from that step on, nothing more can be written
    FAULT_POWER, // before each step, what was synced until then is kept in disk_after_power
};
constexpr int DISK_ENDED = 77, DISK_UNSYNCED = 78; // what the program ends with

// No thread can be started while this is set. Then the steps have one order, and cost less.
extern bool disk_steps_alone;

// Counts into `steps`, from 1. The `at`-th step has the fault.
void disk_steps_begin(const std::string &folder, disk_fault fault, int at, int &steps);
// As the next program finds the folder if the power goes before that step.
std::string disk_after_power(const std::string &folder, int step);
