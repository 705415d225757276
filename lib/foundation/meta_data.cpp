/*
 * Makes text fit for XML and creates document ids. Escaping runs the validity step itself, so a
 * caller hands over raw text and escapes it once. The ids rest on the last time given out, which
 * all threads of the process share through an atomic.
 */
#include "foundation/meta_data.h"

#include "foundation/clv_str.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstring>
#include <glib.h>
#include <memory>
#include <random>

std::string meta_data_valid_text(std::string_view text)
{
    std::string out = clv_str_valid(text);
    std::replace_if(
        out.begin(), out.end(), [](unsigned char c) { return c < ' ' && !strchr("\t\n\r", c); }, ' ');
    return out;
}

std::string meta_data_xml_escape(std::string_view text)
{
    std::string out;
    // One pass over the source characters, so the ampersand of an added entity is not escaped
    // again.
    for (char c : meta_data_valid_text(text))
        switch (c) {
        case '&': out += "&amp;"; break;
        case '\'': out += "&apos;"; break;
        case '<': out += "&lt;"; break;
        case '>': out += "&gt;"; break;
        case '"': out += "&quot;"; break;
        case '\r': out += "&#13;"; break; // or it is read as a line's end
        default: out += c;
        }
    return out;
}

std::string meta_data_gen_uuid(const char *node)
{
    using ticks = std::chrono::duration<uint64_t, std::ratio<1, 10'000'000>>;
    constexpr uint64_t UNIX_EPOCH = 0x01B21DD213814000; // in ticks since the Gregorian calendar began

    // Two processes on one machine differ in this, two calls in one process in the time.
    static const unsigned clock_sequence = std::random_device()() & 0x3FFF;
    static std::atomic<uint64_t> last;
    auto now = std::chrono::system_clock::now().time_since_epoch();
    // If the clock has not moved on, or another thread was first, the time becomes the last one
    // plus 1. A failed exchange reloads `previous`, and the time is worked out anew.
    uint64_t previous = last, time;
    do
        time = std::max(UNIX_EPOCH + std::chrono::duration_cast<ticks>(now).count(), previous + 1);
    while (!last.compare_exchange_weak(previous, time));

    // 0x1000 puts version 1 before the top time bits. The sequence has 14 bits, so the byte with
    // 0x80 runs from 80 to BF, the variant's range.
    return clv_strdup_printf("%08X-%04X-%04X-%02X%02X-%s", static_cast<unsigned>(time),
                             static_cast<unsigned>(time >> 32 & 0xFFFF),
                             static_cast<unsigned>(time >> 48 | 0x1000), 0x80 | clock_sequence >> 8,
                             clock_sequence & 0xFF, node ? node : "001122334455");
}
