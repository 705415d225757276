/*
 * Converts bytes to base64 text and back through a small bit buffer: new bits are pushed in at the
 * low end, and a full group is taken from the top.
 */
#include "str_base64.h"

#include <cstdint>

namespace
{
constexpr std::string_view ALPHABET = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
}

std::string str_base8_to_base64(std::string_view bytes)
{
    std::string text;
    uint32_t bits = 0;
    int count = 0; // of bits that are not written yet
    for (unsigned char byte : bytes) {
        bits = bits << 8 | byte;
        for (count += 8; count >= 6; count -= 6)
            text += ALPHABET[bits >> (count - 6) & 63];
    }
    // Left-over bits get zeros below them: "M" (77) has written 19, "T"; its last 2 bits give 16,
    // "Q", and "==" fills up to four.
    if (count > 0)
        text += ALPHABET[bits << (6 - count) & 63];
    text.append((4 - text.size() % 4) % 4, '=');
    return text;
}

std::optional<std::string> str_base64_to_base8(std::string_view text)
{
    std::string bytes;
    uint32_t bits = 0;
    int count = 0;
    for (char character : text) {
        size_t value = ALPHABET.find(character);
        if (value == ALPHABET.npos) {
            if (character == '=' || (character >= 0 && character <= ' '))
                continue;
            return {};
        }
        bits = bits << 6 | uint32_t(value);
        count += 6;
        if (count >= 8) {
            count -= 8;
            // The cast to char cuts off older bits: "TQ==" gives 1232 >> 4 = 77, and the last 4
            // bits are dropped.
            bytes += char(bits >> count);
        }
    }
    return bytes;
}
