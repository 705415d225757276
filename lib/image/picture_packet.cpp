/*
 * Works out the bytes that give a PNG or TIFF file an XMP packet; nothing is written here. Both
 * functions look through a reader that answers an empty string for a range it cannot give whole,
 * and so a truncated header, chunk or directory ends in no result. For PNG the chunks before the
 * pixels are gathered anew with the packet among them. For TIFF the header is replaced by one of
 * equal length and the rest goes behind the end, so that the places named in the file stay right.
 */
#include "image/picture_packet.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <memory>
#include <string_view>
#include <vector>

namespace
{

class reader
{
public:
    explicit reader(const char *path) : file_(fopen(path, "rbe"), fclose) {}

    // Empty: the file ends before.
    std::string bytes(uint64_t at, uint64_t size)
    {
        if (!file_ || at + size > end())
            return {};
        std::string text(size, '\0');
        const bool is_read = fseeko(file_.get(), static_cast<off_t>(at), SEEK_SET) == 0 &&
                             fread(text.data(), 1, size, file_.get()) == size;
        return is_read ? text : "";
    }
    uint64_t end()
    {
        if (!end_ && file_ && fseeko(file_.get(), 0, SEEK_END) == 0)
            end_ = static_cast<uint64_t>(ftello(file_.get()));
        return end_;
    }

private:
    std::unique_ptr<FILE, int (*)(FILE *)> file_;
    uint64_t end_ = 0;
};

// The bytes 01 02 are 258 in big order and 513 in little. No bytes give 0, by which
// tiff_with_packet notices a directory that lies past the end.
uint64_t number_of(std::string_view bytes, std::endian order)
{
    uint64_t value = 0;
    for (size_t i = 0; i < bytes.size(); ++i)
        value = value << 8 |
                static_cast<unsigned char>(bytes[order == std::endian::big ? i : bytes.size() - 1 - i]);
    return value;
}

std::string bytes_of(uint64_t value, size_t size, std::endian order)
{
    std::string bytes;
    for (; bytes.size() < size; value >>= 8)
        bytes += static_cast<char>(value);
    if (order == std::endian::big)
        std::ranges::reverse(bytes);
    return bytes;
}

// The check sum of a PNG chunk.
uint32_t crc_of(std::string_view bytes)
{
    uint32_t crc = ~0u;
    for (const char byte : bytes) {
        crc ^= static_cast<unsigned char>(byte);
        for (int bit = 0; bit < 8; ++bit)
            crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
    }
    return ~crc;
}

} // namespace

std::optional<picture_packet> png_with_packet(const char *path, const std::string &packet)
{
    // Name and keyword of the chunk in one. The length is spelled out because the zero byte
    // belongs to the keyword, and a plain literal would stop before it.
    constexpr std::string_view XMP("iTXtXML:com.adobe.xmp\0", 22);
    constexpr uint64_t SIGNATURE = 8, AROUND = 12; // of a chunk: length, name and check sum
    constexpr auto BIG = std::endian::big;
    reader file(path);
    picture_packet copy = {file.bytes(0, SIGNATURE), SIGNATURE};
    for (;;) {
        // Counts bytes of the old file, so it is also where the next chunk begins. The size of
        // `head` differs from it once a packet went in or an old one was left out.
        const uint64_t at = static_cast<uint64_t>(copy.head_size);
        const std::string begin = file.bytes(at, AROUND);
        if (begin.empty())
            return {};
        if (begin.substr(4, 4) == "IDAT")
            return copy;
        const std::string chunk = file.bytes(at, AROUND + number_of(begin.substr(0, 4), BIG));
        if (chunk.empty())
            return {};
        if (chunk.compare(4, XMP.size(), XMP) != 0) // the packet that it had
            copy.head += chunk;
        if (at == SIGNATURE) { // the head of the picture comes first
            const std::string text =
                std::string(XMP) + std::string(4, '\0') + packet; // neither packed nor translated
            // The length leaves out the four bytes of the name, while the check sum takes them in:
            // a packet of 100 bytes makes a text of 126, a length of 122 and a chunk of 134.
            copy.head += bytes_of(text.size() - 4, 4, BIG) + text + bytes_of(crc_of(text), 4, BIG);
        }
        copy.head_size += static_cast<int64_t>(chunk.size());
    }
}

// The directory of the first page is written anew behind the file, with the packet before it. What it names
// stays where it is.
std::optional<picture_packet> tiff_with_packet(const char *path, const std::string &packet)
{
    constexpr uint64_t XMP = 700, BYTES = 1;
    reader file(path);
    const std::string start = file.bytes(0, 8);
    if (start.empty())
        return {};
    const std::endian order = start[0] == 'M' ? std::endian::big : std::endian::little;
    const bool is_big = number_of(start.substr(2, 2), order) == 43;
    // Of places in the file, of the number of entries, and of an entry.
    const size_t place = is_big ? 8 : 4, count = is_big ? 8 : 2, entry = 4 + 2 * place;
    const std::string head = file.bytes(0, is_big ? 16 : 8);
    if (head.empty())
        return {};
    const uint64_t directory = number_of(head.substr(head.size() - place), order);
    const uint64_t entries = number_of(file.bytes(directory, count), order);
    if (entries == 0 || entries > 0xFFFF)
        return {};
    const std::string old = file.bytes(directory + count, entries * entry + place);
    if (old.empty())
        return {};

    // Both are rounded up to a multiple of 8: for a file of 1001 bytes and a packet of 100, the
    // packet goes to 1008 and the directory to 1112.
    const uint64_t begin = (file.end() + 7) / 8 * 8, end = begin + (packet.size() + 7) / 8 * 8;
    std::vector<std::string> tags;
    for (uint64_t i = 0; i < entries; ++i)
        if (std::string tag = old.substr(i * entry, entry); number_of(tag.substr(0, 2), order) != XMP)
            tags.push_back(std::move(tag));
    // TIFF wants the entries in ascending order of tag, so the new one goes before the first
    // higher tag, or last.
    const auto behind = std::ranges::find_if(
        tags, [order](const std::string &tag) { return number_of(tag.substr(0, 2), order) > XMP; });
    tags.insert(behind, bytes_of(XMP, 2, order) + bytes_of(BYTES, 2, order) +
                            bytes_of(packet.size(), place, order) + bytes_of(begin, place, order));

    picture_packet copy = {head.substr(0, head.size() - place) + bytes_of(end, place, order),
                           static_cast<int64_t>(head.size())};
    copy.tail = std::string(begin - file.end(), '\0') + packet +
                std::string(end - begin - packet.size(), '\0') + bytes_of(tags.size(), count, order);
    for (const std::string &tag : tags)
        copy.tail += tag;
    // The place of the next directory, without which the pages after the first would be lost.
    copy.tail += old.substr(old.size() - place);
    // A classic TIFF has 32 bits for a place in the file.
    if (!is_big && file.end() + copy.tail.size() > UINT32_MAX)
        return {};
    return copy;
}
