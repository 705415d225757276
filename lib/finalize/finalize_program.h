#pragma once

#include "finalize/finalize_command.h"
#include "finalize/finalize_hidden.h"
#include "foundation/log.h"
#include "platform/process.h"

#include <functional>
#include <string>
#include <vector>

// Runs the program of a command, as often as that allows, until its files are there.
class finalize_program
{
public:
    struct surroundings {
        std::function<process_result(const std::vector<std::string> &arguments, const std::string &log_file)>
            run;
        std::function<int()> stop_test;
        std::vector<std::string> folders; // where programs write besides: their disks may be full
    };
    struct outcome {
        int error = 0, stopped = 0;
        std::string why, full; // the program's reason, and a disk that is full
    };

    finalize_program(const finalize_call &call, surroundings its, clv_log &log)
        : call_(call), its_(std::move(its)), log_(log)
    {
    }
    // `changes`: what it changes in place, and is as before when the program has failed for good; null:
    // nothing.
    outcome run(const finalize_in_place *changes);

private:
    int run_once(std::string &why);
    int check_outputs() const;
    void remove_halves() const;

    const finalize_call &call_;
    const surroundings its_;
    clv_log &log_;
};

// What programs leave beside a file when they are killed.
std::vector<std::string> finalize_halves(const std::string &file);

// Few programs tell that a disk is full. Asked while half of what they write still lies there; some have
// removed it, and need about the room of what they read. Empty: none is, or the disk and a blank.
std::string finalize_full_disk(const std::vector<std::string> &reads, const std::vector<std::string> &writes,
                               const std::vector<std::string> &folders);
