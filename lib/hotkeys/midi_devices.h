#pragma once

#include "hotkeys/midi_message.h"

#include <functional>
#include <string>
#include <vector>

// The MIDI devices of this machine. A thread looks for them once a second, and opens the inputs that the user
// has chosen, also when they are plugged in later. GUI thread.

enum midi_direction { MIDI_IN, MIDI_OUT };

struct midi_device {
    std::string name; // without the number that the system gives its port
    int port = -1;    // -1: it is not there
    bool selected = false, open = false;
};

// `heard` gets the messages of all open inputs. What comes faster than the windows can follow is left out.
void midi_monitor_init(std::function<void(const midi_message &message)> heard);
void midi_monitor_deinit(); // at once, whatever the devices send

std::vector<midi_device> midi_device_list_get(midi_direction direction); // what is there now
std::vector<midi_device>
midi_devices_get(midi_direction direction = MIDI_IN); // also chosen ones that are not there
void midi_devices_set_selected(const std::string &name, bool selected, midi_direction direction = MIDI_IN);
void midi_devices_remove(const std::string &name,
                         midi_direction direction = MIDI_IN); // it comes back if it is there

// Which ones the user has chosen. 0, else a cfg_error.
int midi_devices_load_file(const char *path);
int midi_devices_save_file(const char *path);
