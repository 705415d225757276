#pragma once

#include <string>

// One message of a MIDI device: its kind and channel, and two values.
struct midi_message {
    int status = 0, data1 = 0, data2 = 0; // status 0: none
};

// It presses a key or a pedal, or chooses a program. Letting go presses nothing: that comes as a value of 0.
bool midi_is_press(const midi_message &message);

std::string midi_gen_label(const midi_message &message); // for the user
