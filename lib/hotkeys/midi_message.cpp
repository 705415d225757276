/*
 * Tells whether a MIDI message counts as a press, and words it for the user. Both sort messages by
 * the upper four bits of the status, so the channel of a note or control makes no difference.
 */
#include "hotkeys/midi_message.h"

#include "foundation/name_table.h"

#include <cstdio>

namespace
{

constexpr name_id SYSTEM_MESSAGES[] = {
    {"MTC Quarter Frame Message", 0xF1},
    {"Song Position Pointer", 0xF2},
    {"Song Select", 0xF3},
    {"Tune Request", 0xF6},
    {"Clock", 0xF8},
    {"Tick", 0xF9},
    {"Start", 0xFA},
    {"Continue", 0xFB},
    {"Stop", 0xFC},
    {"Active Sense", 0xFE},
    {"Reset", 0xFF},
};

} // namespace

bool midi_is_press(const midi_message &message)
{
    const int kind = message.status & 0xF0;
    // A program change has no second value, so data2 is not asked. Status 0x93 with data2 0x40
    // gives kind 0x90 and is a press; with data2 0 it is a release.
    return kind == 0xC0 || ((kind == 0x90 || kind == 0xB0) && message.data2 > 0);
}

std::string midi_gen_label(const midi_message &message)
{
    const auto [status, data1, data2] = message;
    // Both values are passed each time: a format with a single %02x shows data1 and ignores the
    // other.
    const auto values = [&](const char *format) {
        char text[80];
        snprintf(text, sizeof text, format, data1 & 0xFF, data2 & 0xFF);
        return std::string(text);
    };
    switch (status & 0xF0) {
    case 0x80: return values("note            %02x off velocity  %02x  ");
    case 0x90: return values("note            %02x on  velocity  %02x  ");
    case 0xA0: return values("aftertouch note    %02x     velocity  %02x  ");
    case 0xB0: return values("control change  %02x     value     %02x  ");
    case 0xC0: return values("programm change %02x");
    case 0xD0: return values("channel pressure       veloicity %02x");
    case 0xE0: return "pitch wheel        ";
    case 0xF0:
        return "System Exclusive " +
               (status == 0xF0 ? values("Manufacturer ID %02x") : trans_id_str(SYSTEM_MESSAGES, status, ""));
    // A status below 0x80, such as the 0 of an empty message.
    default: {
        char text[80];
        snprintf(text, sizeof text, "default %02x      %02x veloicity     %02x  ", status & 0xFF,
                 data1 & 0xFF, data2 & 0xFF);
        return text;
    }
    }
}
