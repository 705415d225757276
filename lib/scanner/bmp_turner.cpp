#include "scanner/bmp_turner.h"

#include "net/clv_http.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr size_t HEADER = clv_bmp_header::SIZE;
constexpr size_t LONGEST_HEAD = 65536; // with all colours

// From black to white.
std::string grey_colors(int bits)
{
    std::string colors;
    int count = 1 << bits, step = bits == 1 ? 255 : 256 / count;
    for (int index = 0; index < count; ++index)
        colors.append(3, char(index * step)).append(1, '\0');
    return colors;
}

uint32_t bounded(uint64_t file_size) { return uint32_t(std::min<uint64_t>(file_size, UINT32_MAX)); }
} // namespace

std::optional<bmp_turner> bmp_turner::for_image(clv_http_response &reply)
{
    clv_bmp_header header = clv_bmp_parse_header(reply.peek(HEADER).substr(0, HEADER));
    uint64_t head_size = HEADER + std::max(uint64_t{header.colors_used} * 4,
                                           std::max<uint64_t>(header.data_offset, HEADER) - HEADER);
    if (!header.top_down || header.compression != 0 || head_size > LONGEST_HEAD || header.width < 1 ||
        header.width > CLV_IMG_LONGEST || header.height < 1 || header.height > CLV_IMG_LONGEST)
        return {};

    bmp_turner turner;
    turner.line_size_ = clv_bmp_calc_line_size(uint64_t(header.width), header.bits);
    turner.lines_left_ = uint64_t(header.height);
    turner.head_left_ = head_size;
    std::string_view head = reply.peek(head_size).substr(0, head_size);
    if (turner.line_size_ == 0 || head.size() < head_size)
        return {};

    std::string colors(head.substr(HEADER));
    if (colors.empty() && header.bits <= 8) {
        colors = grey_colors(header.bits);
        header.colors_used = 1u << header.bits;
    }
    header.top_down = false;
    header.data_offset = uint32_t(HEADER + colors.size());
    uint64_t file_size = header.data_offset + turner.line_size_ * turner.lines_left_;
    header.file_size = bounded(file_size);
    turner.at_ = file_size - turner.line_size_;
    turner.head_ = clv_bmp_gen_header(header) + colors;
    return turner;
}

bool bmp_turner::store(std::string_view block, drx_file &file)
{
    if (!file.write_at(std::exchange(head_, {}), 0))
        return false;
    size_t head = std::min(head_left_, block.size());
    head_left_ -= head;
    block.remove_prefix(head);
    while (!block.empty() && lines_left_ > 0) { // what comes after the picture is dropped
        std::string_view piece = block.substr(0, line_size_ - in_line_);
        if (!file.write_at(piece, at_ + in_line_))
            return false;
        block.remove_prefix(piece.size());
        in_line_ += piece.size();
        if (in_line_ == line_size_) {
            in_line_ = 0;
            --lines_left_;
            at_ -= line_size_;
        }
    }
    return true;
}

bool bmp_is_whole(std::string_view head, int64_t file_size)
{
    const clv_bmp_header header = clv_bmp_parse_header(head);
    if (header.compression != 0)
        return true;
    if (header.width < 1 || header.height < 1 || file_size < header.data_offset)
        return false;
    const uint64_t line_size = clv_bmp_calc_line_size(uint64_t(header.width), header.bits);
    return line_size > 0 && uint64_t(file_size - header.data_offset) / line_size >= uint64_t(header.height);
}

std::string bmp_mended_header(std::string_view head, int64_t file_size)
{
    clv_bmp_header header = clv_bmp_parse_header(head);
    header.file_size = bounded(uint64_t(file_size));
    if (header.colors_used == 0 && header.bits <= 8)
        header.colors_used = 1u << header.bits;
    return clv_bmp_gen_header(header);
}
