/*
 * Cuts zones out of a page image and reads a bar code or text from each, with ZBar in the process
 * and with Tesseract as a program of its own. after_scan_read() loads the picture once, parses
 * each entry into a zone, hands the cut piece to the matching reader and signals progress after
 * each zone. The two functions at the end split the finished zones into values to store and
 * variables whose reading failed.
 */
#include "imgmng/after_scan.h"

#include "commands/signal_hook.h"
#include "config/kvn_env.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"
#include "image/clv_bitblt.h"
#include "image/clv_img_load.h"
#include "platform/process.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <glib.h>
#include <memory>
#include <zbar.h>

namespace
{

using img_ptr = std::shared_ptr<clv_img>;

// Of several, the last one that is found counts. `raw`: its bytes.
std::string find_bar_code(const clv_img &gray, bool raw)
{
    // Y800 is one byte of gray for each pixel. ZBar uses these pixels without a copy, so `gray`
    // must live as long as `image`.
    zbar::Image image(static_cast<unsigned>(gray.width), static_cast<unsigned>(gray.height), "Y800",
                      gray.pixels.get(), gray.data_size());
    zbar::ImageScanner scanner;
    scanner.set_config(zbar::ZBAR_NONE, zbar::ZBAR_CFG_ENABLE, 1); // all kinds of them
    // Concerns QR codes only; for other kinds of code both settings give the same text.
    scanner.set_config(zbar::ZBAR_QRCODE, zbar::ZBAR_CFG_BINARY, raw);
    scanner.scan(image);
    std::string text;
    for (auto found = image.symbol_begin(); found != image.symbol_end(); ++found) {
        text = found->get_data();
        LogPrint(LOG_TIME, "decoded %s symbol \"%s\"\n", found->get_type_name().c_str(),
                 clv_str_one_line(text).c_str());
    }
    return text;
}

// Because the length is given, a zero byte within the text makes it invalid, too. An empty text is
// valid.
bool is_utf8(const std::string &text) { return g_utf8_validate(text.data(), gssize(text.size()), nullptr); }

// Few codes say how their letters are written, and the library guesses: it makes Chinese of "Müller".
std::string read_bar_code(const clv_img &gray)
{
    const auto is_ascii = [](char c) { return !(c & 0x80); };
    const auto is_latin_letter = [](char c) { return static_cast<unsigned char>(c) >= 0xc0; };
    constexpr gunichar FIRST_ASIAN = 0x2e80;
    // Plain ASCII is the same in all the encodings in question, and an empty result passes this
    // test as well, so most often one scan is enough.
    const std::string guessed = find_bar_code(gray, false);
    if (std::ranges::all_of(guessed, is_ascii))
        return guessed;
    // The second scan gets the bytes as they stand in the code. If they are valid UTF-8 they are
    // taken as such, without a byte order mark.
    const std::string raw = find_bar_code(gray, true);
    if (is_utf8(raw))
        return raw.starts_with("\xef\xbb\xbf") ? raw.substr(3) : raw;
    if (is_utf8(guessed)) {
        bool is_asian = false;
        for (const char *at = guessed.c_str(); *at; at = g_utf8_next_char(at))
            is_asian = is_asian || g_utf8_get_char(at) >= FIRST_ASIAN;
        // In Latin-1, accented letters lie from 0xC0 upwards. "Müller" has one byte beyond ASCII,
        // 0xFC, and it is such a letter: 2 * 1 > 1, so an Asian guess is rejected. With 2 such
        // bytes among 4, 4 <= 4 holds and the guess stays.
        const auto letters = std::ranges::count_if(raw, is_latin_letter);
        if (!is_asian || 2 * letters <= std::ranges::count_if(raw, std::not_fn(is_ascii)))
            return guessed;
    }
    // Reached when the guess is no valid UTF-8 or was rejected above. Every byte has a meaning in
    // Latin-1; should the conversion still give null, the guess is returned.
    g_autofree char *latin =
        g_convert(raw.data(), gssize(raw.size()), "UTF-8", "ISO-8859-1", nullptr, nullptr, nullptr);
    return latin ? latin : guessed;
}

// A folder that only this user can read, gone with it.
struct private_folder {
    std::string path = std::filesystem::temp_directory_path() / "kvn-zone-XXXXXX";

    private_folder()
    {
        // mkdtemp writes the real name over the X's in place and makes the folder with mode 0700.
        // An empty path is the sign of failure that read_text() tests.
        if (!mkdtemp(path.data()))
            path.clear();
    }
    ~private_folder()
    {
        // The form with an error code does not throw, which a destructor must not do.
        std::error_code ignored;
        if (!path.empty())
            std::filesystem::remove_all(path, ignored);
    }
};

bool write_pgm(const clv_img &gray, const std::string &path)
{
    // Binary PGM: the header, then one byte for each pixel, row after row without gaps.
    std::ofstream out(path, std::ios::binary);
    out << "P5\n" << gray.width << ' ' << gray.height << "\n255\n";
    out.write(reinterpret_cast<const char *>(gray.pixels.get()),
              static_cast<std::streamsize>(gray.data_size()));
    // The flush brings a full disk to light here; without it the error would show only when the
    // file is closed, and nobody would see it.
    return !out.flush().fail();
}

void read_text(const clv_img &gray, int dpi, after_scan_zone &zone, const std::stop_token &stop)
{
    const auto fail = [&zone](const std::string &why) {
        zone.failed = true;
        zone.text = std::string("ERROR: ") + why;
    };
    // Lives until the function returns, by whichever way, and takes picture, result and log with
    // it.
    const private_folder folder;
    // Tesseract adds ".txt" to the name of the result itself.
    const std::string picture = folder.path + "/zone.pgm", result = folder.path + "/result";
    if (folder.path.empty() || !write_pgm(gray, picture))
        return fail(lang_get_string("img_mng", "No room for the picture of the zone"));
    const kvn_tools tools = kvn_env_get_tools();
    // The resolution is kept within 70 to 2400, so an image that states 0 is read as 70 dpi.
    std::vector<std::string> command = {tools.path_tesseract_exe.empty() ? "tesseract"
                                                                         : tools.path_tesseract_exe,
                                        picture,
                                        result,
                                        "-l",
                                        "eng",
                                        "--psm", // one block of text
                                        "6",
                                        "--dpi",
                                        std::to_string(std::clamp(dpi, 70, 2400))};
    if (!tools.path_tesseract_tessdata.empty())
        command.insert(command.end(), {"--tessdata-dir", tools.path_tesseract_tessdata});
    // By default Tesseract ends a page with a form feed; an empty separator leaves it out.
    command.insert(command.end(), {"-c", "page_separator="});
    if (!process_run(command, {.directory = "", .log_file = folder.path + "/log", .stop = stop}).ok()) {
        // The log has to be copied now, as its folder goes at the return. A full disk is named as
        // the cause in place of the general message.
        LogPrint(LOG_TIME, "clv_img_mng_ocr: ERROR %s\n",
                 clv_str_one_line(clv_read_file((folder.path + "/log").c_str()).value_or("")).c_str());
        const std::string full = disk_full(clv_split_path_file(folder.path).directory);
        return fail(full.empty() ? lang_get_string("img_mng", "The text recognition (tesseract) does not run")
                                 : full);
    }
    // A result file that cannot be read gives an empty text, which counts as nothing found and not
    // as a failure.
    zone.text = clv_str_valid(clv_read_file((result + ".txt").c_str()).value_or(""));
    // Cuts blanks, line ends and form feeds from the end: "12 \n" becomes "12". If there is
    // nothing else, npos + 1 is 0 and the whole text goes.
    zone.text.erase(zone.text.find_last_not_of(" \n\f") + 1);
}

after_scan_zone parse(const std::string &entry)
{
    after_scan_zone zone;
    // Keys may come in any order. The value of "barcode" or "ocr" is not looked at, only that
    // there is one; unknown keys are passed over, and a number that cannot be read becomes 0.
    for (const auto &[key, value] : min_lex_split_msg(entry.c_str(), '+', ':')) {
        if (!value)
            continue;
        const auto is = [&key](const char *name) { return clv_str_same(key, name); };
        const std::pair<const char *, int *> numbers[] = {
            {"x", &zone.x}, {"y", &zone.y}, {"w", &zone.w}, {"h", &zone.h}};
        for (const auto &[name, number] : numbers)
            if (is(name))
                *number = atoi(value->c_str());
        if (is("barcode"))
            zone.typ = AFTER_SCAN_BARCODE;
        else if (is("ocr"))
            zone.typ = AFTER_SCAN_OCR;
        else if (is("variable"))
            zone.variable = *value;
    }
    return zone;
}

void tell(int command, const std::string &text = {})
{
    // An "&" or "=" in a recognized text would otherwise be taken for part of the message's own
    // syntax.
    g_autofree char *escaped = g_uri_escape_string(text.c_str(), "/ ", FALSE);
    signal_hook_send("signal-intern-img-mng-changed",
                     (text.empty() ? clv_strdup_printf("cmd=%d", command)
                                   : clv_strdup_printf("cmd=%d&text=%s", command, escaped))
                         .c_str(),
                     SIGNAL_FROM_PROGRAM);
}

} // namespace

std::vector<after_scan_zone> clv_do_after_scan(const img_store &store, int slot,
                                               const std::vector<std::string> &parlist,
                                               const std::stop_token &stop)
{
    return after_scan_read(store.paths.file(IMAGE_FILE, img_page_id(slot, store.entry(slot))), parlist, stop);
}

std::vector<after_scan_zone> after_scan_read(const std::string &image,
                                             const std::vector<std::string> &parlist,
                                             const std::stop_token &stop)
{
    tell(1);
    // Without entries the image is not loaded at all. A null page is carried through the loop, so
    // each entry still gets its place in the result.
    const img_ptr page = parlist.empty() ? nullptr : clv_load_image(image.c_str(), {.stop = stop}).image;
    std::vector<after_scan_zone> zones;
    for (const std::string &entry : parlist) {
        if (stop.stop_requested())
            break;
        // The reference holds for this round only: the next emplace_back may move the zones.
        after_scan_zone &zone = zones.emplace_back(parse(entry));
        const img_ptr gray = page ? clv_img_cut(*page, zone.x, zone.y, zone.w, zone.h, true) : nullptr;
        if (zone.typ == AFTER_SCAN_BARCODE && gray)
            zone.text = read_bar_code(*gray);
        else if (zone.typ == AFTER_SCAN_OCR && gray)
            read_text(*gray, page->x_resolution, zone, stop);
        else if (zone.typ == AFTER_SCAN_OCR) {
            zone.failed = true;
            zone.text = "ERROR: No image available";
        }
        tell(2, zone.text.empty()
                    ? clv_strdup_printf("AF: >%s< Empty value\n", zone.variable.c_str())
                    : clv_strdup_printf("AF: >%s<>%s<\n", zone.variable.c_str(), zone.text.c_str()));
    }
    return zones;
}

std::vector<std::pair<std::string, std::string>> after_scan_results(const std::vector<after_scan_zone> &zones)
{
    // Order and repeated variables are kept as the zones have them; what to do with two values for
    // one variable is up to the caller.
    std::vector<std::pair<std::string, std::string>> results;
    for (const after_scan_zone &zone : zones)
        if (!zone.failed && !zone.variable.empty() && !zone.text.empty())
            results.emplace_back(zone.variable, zone.text);
    return results;
}

std::vector<std::string> after_scan_failed(const std::vector<after_scan_zone> &zones)
{
    std::vector<std::string> variables;
    for (const after_scan_zone &zone : zones)
        if (zone.failed)
            variables.push_back(zone.variable);
    return variables;
}
