#pragma once

#include <cstdint>
#include <optional>
#include <string>

// A copy of a picture's file with an XMP packet: `head`, the file without its first `head_size` bytes,
// `tail`. The picture itself is never read.
struct picture_packet {
    std::string head;
    int64_t head_size = 0;
    std::string tail = {};
};

// None: the file is damaged, or too long for another byte.
std::optional<picture_packet> png_with_packet(const char *path, const std::string &packet);
std::optional<picture_packet> tiff_with_packet(const char *path,
                                               const std::string &packet); // at its first page
