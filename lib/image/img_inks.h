#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

// Pixels of printing inks (cyan, magenta, yellow and black) as red, green and blue: by the picture's own
// colour profile, else as plain inks look on white paper.
class img_inks
{
public:
    struct pixels {
        int bits = 8;             // of a sample: 8 or 16
        int samples = 4;          // further ones are passed over
        bool zero_is_all = false; // of the ink, as Adobe's programs write JPEG files
    };
    // `profile`: its bytes in the file; one that is empty, damaged or for other colours does not count.
    img_inks(std::string_view profile, const pixels &from);

    void convert(const uint8_t *from, uint8_t *rgb, int count) const;

private:
    pixels from_;
    std::unique_ptr<void, void (*)(void *)> transform_; // null: no profile
};
