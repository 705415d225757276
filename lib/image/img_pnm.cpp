/*
 * Turns the PNM family, text and binary, into rows of 8-bit grey or RGB levels. The position in
 * the stream is what the steps share: the header is read word by word and the samples start right
 * behind the single character that ends its last word, so nothing may read ahead. Asking for the
 * header and loading the picture go through the same parser and agree on size and depth. Loading
 * fills one row buffer after another until the height is reached, the file runs short or the
 * receiver stops it.
 */
#include "image/img_pnm.h"

#include "foundation/log.h"
#include "image/img_reader.h"

#include <algorithm>
#include <string>

namespace
{

bool is_space(int character)
{
    return character == ' ' || character == '\t' || character == '\n' || character == '\r';
}

// The next word, past white space and comments; the one character after it is taken too. Empty at the end
// and for a word longer than any that a header holds.
std::string next_word(FILE *file)
{
    int character = getc_unlocked(file);
    // A comment ends at its line break, which the next round skips as white space. A # inside a
    // word is not seen here and stays part of the word.
    while (is_space(character) || character == '#') {
        if (character == '#')
            while (character != '\n' && character != '\r' && character != EOF)
                character = getc_unlocked(file);
        else
            character = getc_unlocked(file);
    }
    std::string word;
    for (; character != EOF && !is_space(character); character = getc_unlocked(file)) {
        word += static_cast<char>(character);
        // Binary data without white space could otherwise pile up to the end of the file; the 71st
        // character gives up.
        if (word.size() > 70)
            return {};
    }
    return word;
}

struct magic {
    const char *word;
    img_type format;
    int maximum; // 0: the header tells it
};
// P1, P4 and PT have no maximum in their header, so it stands here; asking the file for one would
// swallow samples.
constexpr magic MAGICS[] = {
    {"P1", IMG_TYPE_PNM_P1, 1},     {"P2", IMG_TYPE_PNM_P2, 0}, {"P3", IMG_TYPE_PNM_P3, 0},
    {"P4", IMG_TYPE_PNM_P4, 1},     {"P5", IMG_TYPE_PNM_P5, 0}, {"P6", IMG_TYPE_PNM_P6, 0},
    {"PT", IMG_TYPE_PNM_TEST, 255},
};

} // namespace

std::optional<int> clv_pnm_get_number(FILE *file)
{
    std::string word = next_word(file);
    // Nine digits at most: 999999999 fits an int, so std::stoi cannot overflow. A sign is refused
    // too, so a result is 0 or more.
    if (word.empty() || word.size() > 9 || word.find_first_not_of("0123456789") != std::string::npos)
        return {};
    return std::stoi(word);
}

clv_pnm_error clv_pnm_get_header(FILE *file, clv_pnm_header &header)
{
    header = {};
    std::string word = next_word(file);
    for (const magic &row : MAGICS)
        if (word == row.word) {
            header.format = row.format;
            header.maximum = row.maximum;
        }
    if (header.format == IMG_TYPE_NONE) {
        LogPrint(LOG_TIME, "clv_pnm_get_header: exit error get image type\n");
        return CLV_PNM_NO_MAGIC;
    }
    // Missing, malformed and zero sizes end as 0 alike and are refused together.
    header.width = clv_pnm_get_number(file).value_or(0);
    header.height = clv_pnm_get_number(file).value_or(0);
    if (header.width == 0 || header.height == 0) {
        LogPrint(LOG_TIME, "clv_pnm_get_header: exit error get image size\n");
        return CLV_PNM_NO_SIZE;
    }
    if (header.maximum == 0)
        header.maximum = clv_pnm_get_number(file).value_or(0);
    if (header.maximum == 0 || header.maximum > 65535) {
        LogPrint(LOG_TIME, "clv_pnm_get_header: exit error get maximum\n");
        return CLV_PNM_NO_MAXIMUM;
    }
    return CLV_PNM_OK;
}

// ---- loading ----

namespace
{

bool is_color(const clv_pnm_header &pnm)
{
    return pnm.format == IMG_TYPE_PNM_P3 || pnm.format == IMG_TYPE_PNM_P6;
}

clv_img_header image_header(const clv_pnm_header &pnm)
{
    const bool bits = pnm.format == IMG_TYPE_PNM_P1 || pnm.format == IMG_TYPE_PNM_P4;
    // A maximum of 255 still fits 8 bits, 256 takes 16; a P6 file with 65535 thus counts 3 * 16 =
    // 48 bits.
    const int sample = bits ? 1 : pnm.maximum > 255 ? 16 : 8;
    return {.format = pnm.format,
            .width = pnm.width,
            .height = pnm.height,
            .bits = is_color(pnm) ? 3 * sample : sample};
}

bool read_header(img_file &file, clv_img_header &header)
{
    clv_pnm_header pnm;
    if (clv_pnm_get_header(file.stream.get(), pnm) != CLV_PNM_OK)
        return false;
    header = image_header(pnm);
    return true;
}

// The next sample of a text file. The digits of P1 need no blanks between them, and 1 is black.
std::optional<int> read_text(FILE *file, img_type format)
{
    if (format != IMG_TYPE_PNM_P1)
        return clv_pnm_get_number(file);
    for (;;) {
        int character = getc_unlocked(file);
        // Digit 0 gives sample 1 and digit 1 gives sample 0, which level() makes 255 and 0 with
        // the maximum of 1.
        if (character == '0' || character == '1')
            return character == '0';
        if (character == EOF)
            return {};
    }
}

// Reads `count` samples as levels from 0 to 255.
bool read_samples(FILE *file, const clv_pnm_header &header, uint8_t *out, size_t count,
                  std::vector<uint8_t> &bytes)
{
    // With a maximum of 15, sample 7 gives 255 * 7 / 15 = 119. A sample above the maximum counts
    // as the maximum, so the result fits a byte.
    auto level = [&](int sample) {
        return static_cast<uint8_t>(int64_t{255} * std::min(sample, header.maximum) / header.maximum);
    };
    switch (header.format) {
    case IMG_TYPE_PNM_P1:
    case IMG_TYPE_PNM_P2:
    case IMG_TYPE_PNM_P3:
        for (size_t i = 0; i < count; ++i) {
            std::optional<int> sample = read_text(file, header.format);
            if (!sample)
                return false;
            out[i] = level(*sample);
        }
        return true;
    case IMG_TYPE_PNM_P4:
        // A row is padded to whole bytes: 10 samples take 2.
        bytes.resize((count + 7) / 8);
        if (fread(bytes.data(), 1, bytes.size(), file) != bytes.size())
            return false;
        clv_img_bit_to_gray(bytes.data(), out, 0, 255, count);
        return true;
    default: break;
    }
    if (header.maximum <= 255) {
        if (fread(out, 1, count, file) != count)
            return false;
        // Scaled in place; with a maximum of 255 the bytes are levels already.
        if (header.maximum < 255)
            std::transform(out, out + count, out, level);
        return true;
    }
    bytes.resize(2 * count); // the high byte first
    if (fread(bytes.data(), 1, bytes.size(), file) != bytes.size())
        return false;
    for (size_t i = 0; i < count; ++i)
        out[i] = level(bytes[2 * i] << 8 | bytes[2 * i + 1]);
    return true;
}

clv_img_load_error loadPnm(img_file &file, img_rows &rows)
{
    clv_pnm_header pnm;
    const clv_pnm_error error = clv_pnm_get_header(file.stream.get(), pnm);
    // A missing type and a missing maximum are reported alike.
    if (error != CLV_PNM_OK)
        return error == CLV_PNM_NO_SIZE ? CLV_IMG_LOAD_ERR_PNM_SIZE : CLV_IMG_LOAD_ERR_PNM_HEAD;
    const clv_img_header header = image_header(pnm);
    if (!file.can_hold(header, 1))
        return CLV_IMG_LOAD_ERR_LOAD;
    if (!rows.begin(header, is_color(pnm) ? CLV_IMG_RGB : CLV_IMG_GRAY))
        return CLV_IMG_LOAD_ERR_MEMORY;
    const size_t samples = static_cast<size_t>(header.width) * (is_color(pnm) ? 3 : 1);
    // Outside the loop, so that the rows share one buffer.
    std::vector<uint8_t> bytes;
    for (int y = 0; y < header.height; ++y) {
        if (!read_samples(file.stream.get(), pnm, rows.next(), samples, bytes)) {
            LogPrint(LOG_TIME, "loadPnm: ERROR read row %d of %d\n", y, header.height);
            return CLV_IMG_LOAD_ERR_LOAD;
        }
        if (!rows.stored())
            return CLV_IMG_LOAD_ERR_STOPPED;
    }
    return CLV_IMG_LOAD_OK;
}

} // namespace

const img_reader pnm_reader = {read_header, loadPnm};
