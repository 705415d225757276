#include "foundation/az_001.h"

#include <algorithm>

// The key repeats over the value.
static int key_at(std::string_view key, size_t i) { return key.empty() ? 0 : key[i % key.size()]; }

std::string az_001_encrypt(std::string_view key, std::string_view value)
{
    std::string text;
    for (size_t i = 0; i < value.size(); ++i) {
        int byte = ((value[i] + key_at(key, i)) ^ key_at(key, i)) & 0xFF;
        text += static_cast<char>('0' + (byte & 0x0F));
        text += static_cast<char>('0' + 2 * (byte >> 4));
    }
    std::reverse(text.begin(), text.end());
    return text;
}

std::string az_001_decrypt(std::string_view key, std::string_view text)
{
    std::string value;
    for (size_t i = 0; i < text.size() / 2; ++i) {
        int high = text[text.size() - 2 * i - 2] - '0', low = text[text.size() - 2 * i - 1] - '0';
        int byte = ((high / 2) << 4) | low;
        value += static_cast<char>((byte ^ key_at(key, i)) - key_at(key, i));
    }
    return value;
}
