#pragma once

#include "image/img_bmp.h"
#include "net/clv_http.h"
#include "scanner/drx_receive.h"

#include <optional>
#include <string>
#include <string_view>

// Scanners send BMP files with the top line first, which many programs don't read. This turns them while they
// arrive: every line goes where it belongs in the file, and no image waits in memory.
class bmp_turner
{
public:
    // Looks at the head of the image. Nothing, when it stays as it is: it is the right way up, compressed, or
    // makes no sense.
    static std::optional<bmp_turner> for_image(clv_http_response &reply);

    // Takes the image from its first byte. False when it cannot be written.
    bool store(std::string_view block, drx_file &file);
    bool is_complete() const { return lines_left_ == 0; }

private:
    uint64_t line_size_ = 0, lines_left_ = 0;
    uint64_t at_ = 0, in_line_ = 0; // where the current line lies, and how much of it is there
    size_t head_left_ = 0;          // of the header and colours that the scanner sent
    std::string head_;              // in their place, until it is written
};

// Whether a file of this size can hold what its header promises. Nobody can tell of compressed lines.
bool bmp_is_whole(std::string_view head, int64_t file_size);

// Older scanners give a wrong file size and no number of colours.
std::string bmp_mended_header(std::string_view head, int64_t file_size);
