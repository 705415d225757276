/*
 * Defines the settings of a custom format and decides which values they may take. One table
 * describes what the form offers, and custom_magick_get_par writes it out as text; a second table
 * holds settings that only a settings string can give. A custom_settings object starts with the
 * defaults of both tables and then lays the pairs of the settings string over them. Each pair
 * passes through checked(), which returns the value in the spelling used from then on or refuses
 * it, and a refused pair leaves the earlier value in place.
 */
#include "job/custom_format_settings.h"

#include "config/kvn_version.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"
#include "naming/clv_index_string.h"
#include "parameters/drx_par_str.h"
#include "platform/data_path.h"

#include <algorithm>
#include <cstdlib>
#include <glib.h>
#include <optional>
#include <pango/pango.h>

namespace
{

constexpr auto ENUM = SETTING_ENUM;
constexpr auto RANGE = SETTING_RANGE;
constexpr auto STRING = SETTING_STRING;
constexpr auto SEPARATOR = SETTING_SEPARATOR;

// These lists are split at ';' by is_file, while the choices of a setting are split at blanks.
constexpr const char *IMAGE_FILES = "pbm;pgm;ppm;jpg;tif;bmp;png;jp2";
constexpr const char *PROFILE_FILES = ".icc";

// Index strings, by what they make; the words are the editor's.
constexpr const char *INDEX_IMAGE_PATH = "index no_custom_nr convert_path check_syntax check_path image_path";
// checked() looks for two things in these strings: "index" at the start has the value parsed as an
// index string, and "check_path" anywhere has it parsed as a path and refused when empty.
constexpr const char *INDEX_IMAGE_NAME = "index no_custom_nr convert_path check_syntax check_path image_name";
constexpr const char *INDEX_IMAGE_TEXT = "index no_custom_nr check_syntax image_text";
constexpr const char *INDEX_TEXT_PATH = "index no_custom_nr convert_path check_syntax check_path text_path";
constexpr const char *INDEX_TEXT_FILE = "index no_custom_nr convert_path check_syntax check_path text_file";
constexpr const char *INDEX_TEXT_ENTRY = "index no_custom_nr check_syntax text_entry";

constexpr const char *PATH = "%s(finalize_path)/%s(job_name)";
constexpr const char *GRAVITY = "Center East NorthEast North NorthWest SouthEast South SouthWest West";

// The shapes that many settings have.
constexpr custom_setting separator(const char *name) { return {name, SEPARATOR, "none", ""}; }
constexpr custom_setting on_off(const char *name) { return {name, ENUM, "off", "on off"}; }
constexpr custom_setting use_path(const char *name) { return {name, ENUM, "on", "on custom off"}; }
constexpr custom_setting text_path(const char *name) { return {name, STRING, PATH, INDEX_TEXT_PATH}; }
constexpr custom_setting tag(const char *name, const char *value = "")
{
    // Without "check_path" a tag may be empty, which is also the default of many of them.
    return {name, STRING, value, "index no_custom_nr all"};
}

// A row holds name, type, default, choices, lowest and highest number, and options for the form.
// For a string, the choices say how it is checked instead of listing words. Defaults are stored
// without a check, so a new one must itself be a value that checked() would return. The order of
// the rows is the order in which custom_magick_get_par lists them, and code that reads a setting
// by name depends on its row being here.
constexpr custom_setting SETTINGS[] = {
    {"custom_format_label", STRING, "Export File Name", ""},
    separator("label_separator"),
    {"image_src", ENUM, "image_src_org",
     "image_src image_src_org"}, // and the intermediate pictures of the job
    {"fileformat", ENUM, "jpeg", "none pdf jpeg jpeg2000 tiff tiff64 gif bmp vips intermediate"},
    {"fileformat_lock", ENUM, "no", "yes no", 0, 0, "hidden"},
    separator("fileformat_separator"),
    {"use_image_path", ENUM, "no", "yes no", 0, 0, "hidden"},
    {"custom_image_path", STRING, PATH, INDEX_IMAGE_PATH},
    separator("custom_image_path_separator"),
    use_path("image_file_use_image_path"),
    {"image_file_path", STRING, PATH, INDEX_IMAGE_PATH},
    {"image_file_name", STRING, "%s(job_name)-%04d(page_number)", INDEX_IMAGE_NAME},
    separator("image_file_separator"),
    {"pdf_searchable", ENUM, "no", "yes no"},
    {"multi_page", ENUM, "no", "yes no"},
    separator("gif_delay_separator"),
    {"gif_delay", RANGE, "25", "", 1, 200}, // hundredths of a second
    separator("format_separator"),
    {"jpeg_quality", RANGE, "75", "", 25, 100},
    {"vips_format", ENUM, "dz", "dz zoomify google iiif iiif3"},
    {"vips_image_format", ENUM, "tiff", "tiff jpeg"},
    {"vips_jpeg_quality", RANGE, "75", "", 25, 100},
    separator("vips_separator"),
    {"chroma_subsampling", ENUM, "off", "off 4:2:2 4:2:0 4:1:1"},
    {"resample", ENUM, "off", "off on resize"},
    {"dpi", RANGE, "300", "", 25, 2400},
    {"resize_width", RANGE, "640", "", 8, 65535},
    {"resize_height", RANGE, "480", "", 8, 65535},
    {"resize_preserve_ratio", ENUM, "width", "off width height"},
    separator("profile_separator"),
    {"profile", ENUM, "off", "off"}, // and the colour profiles of the job
    separator("watermark_separator"),
    {"watermark", ENUM, "off", "off"}, // and the pictures
    {"watermark_opacity", RANGE, "50", "", 10, 100},
    {"watermark_gravity", ENUM, "Center", GRAVITY},
    separator("insert_text_separator"),
    on_off("insert_text"),
    {"insert_text_text", STRING, "", INDEX_IMAGE_TEXT},
    {"insert_text_pointsize", RANGE, "50", "", 10, 200},
    {"insert_text_gravity", ENUM, "Center", GRAVITY},
    {"insert_text_rotate", RANGE, "0", "", -360, 360},
    {"insert_text_opacity", RANGE, "50", "", 10, 100},
    {"insert_text_fg_color", STRING, "#000000", "color"},
    separator("append_text_separator"),
    on_off("append_text"),
    {"append_text_text", STRING, "", INDEX_IMAGE_TEXT},
    {"append_text_pointsize", RANGE, "50", "", 10, 200},
    {"append_text_gravity", ENUM, "Center", "West Center East"},
    {"append_text_fg_color", STRING, "#000000", "color"},
    {"append_text_bg_color", STRING, "#ffffff", "color"},
    separator("checksum_separator"),
    {"checksum", ENUM, "none", "none md5 sha256 sha512"},
    {"checksum_file", ENUM, "off", "off on"},
    separator("tiff_metadata_separator"),
    {"tiff_compr", ENUM, "none", "none jpeg lzw deflate"},
    {"tiff_metadata", ENUM, "off", "off on"},
    tag("tifftag_artist", "%s(tifftag_artist)"),
    tag("tifftag_copyright", "%s(tifftag_copyright)"),
    tag("tifftag_document_name", "%s(tifftag_documentname)"),
    separator("pdf_xmp_separator"),
    on_off("pdf_metadata"),
    on_off("xmp_metadata"),
    tag("xmp_author", "%s(xmp_author)"),
    tag("xmp_keywords", "%s(xmp_keywords)"),
    tag("xmp_rights", "%s(xmp_rights)"),
    tag("xmp_subject", "%s(xmp_subject)"),
    tag("xmp_title", "%s(xmp_title)"),
    tag("xmp_webstatement", "%s(xmp_webstatement)"),
    tag("xmp_description"),
    tag("xmp_copyright"),
    tag("xmp_creator"),
    separator("exif_separator"),
    on_off("exif"),
    {"exif_artist", STRING, "%s(xmp_author)", "index no_custom_nr all check_syntax"},
    on_off("text_file"),
    use_path("text_file_use_image_path"),
    text_path("text_file_path"),
    {"text_file_name", STRING, "%s(job_name)-%04d(page_number).txt", INDEX_TEXT_FILE},
    {"text_file_entry", STRING, "", INDEX_TEXT_ENTRY},
    on_off("trace_log"),
    use_path("trace_log_use_image_path"),
    text_path("trace_log_path"),
    {"trace_log_name", STRING, "%s(job_name).idx", INDEX_TEXT_FILE},
    {"trace_log_entry_every", RANGE, "1", "", 1, 1'000'000, "spin"},
    {"trace_log_prefix_postfix_entry_every", RANGE, "0", "", 0, 1'000'000, "spin"},
    {"trace_log_prefix", STRING, "", INDEX_TEXT_ENTRY},
    {"trace_log_entry_prefix", STRING, "", INDEX_TEXT_ENTRY},
    {"trace_log_entry", STRING, "%s(job_name)-%04d(page_number).%s(shipyard_ext)", INDEX_TEXT_ENTRY},
    {"trace_log_entry_postfix", STRING, "", INDEX_TEXT_ENTRY},
    {"trace_log_postfix", STRING, "", INDEX_TEXT_ENTRY},
    on_off("tess_alto"),
    use_path("tess_alto_use_image_path"),
    text_path("tess_alto_path"),
    {"tess_alto_name", STRING, "%s(job_name)-%04d(page_number)-alto.xml", INDEX_TEXT_FILE},
    separator("tess_alto_separator"),
    on_off("tess_hocr"),
    use_path("tess_hocr_use_image_path"),
    text_path("tess_hocr_path"),
    {"tess_hocr_name", STRING, "%s(job_name)-%04d(page_number).hocr", INDEX_TEXT_FILE},
    separator("tess_hocr_separator"),
    on_off("tess_tsv"),
    use_path("tess_tsv_use_image_path"),
    text_path("tess_tsv_path"),
    {"tess_tsv_name", STRING, "%s(job_name)-%04d(page_number).tsv", INDEX_TEXT_FILE},
    separator("tess_tsv_separator"),
    on_off("tess_text"),
    use_path("tess_text_use_image_path"),
    text_path("tess_text_path"),
    {"tess_text_name", STRING, "%s(job_name)-%04d(page_number)-ocr.txt", INDEX_TEXT_FILE},
    separator("tess_text_separator"),
    {"tess_lang_count", ENUM, "2", "1 2 3 4 5 6 7 8"},
    {"tess_lang_1", STRING, "eng", "tess_lang"},
    {"tess_lang_2", STRING, "eng", "tess_lang"},
    {"tess_lang_3", STRING, "eng", "tess_lang"},
    {"tess_lang_4", STRING, "eng", "tess_lang"},
    {"tess_lang_5", STRING, "eng", "tess_lang"},
    {"tess_lang_6", STRING, "eng", "tess_lang"},
    {"tess_lang_7", STRING, "eng", "tess_lang"},
    {"tess_lang_8", STRING, "eng", "tess_lang"},
    separator("tess_lang_separator"),
    separator("iptc_separator"),
    on_off("iptc"),
    tag("iptc_object_name"),
    tag("iptc_by_line"),
    tag("iptc_by_line_title"),
    tag("iptc_copyright_notice"),
    tag("iptc_caption_abstract"),
    tag("iptc_writer_editor"),
    tag("iptc_headline"),
    tag("iptc_special_instructions"),
    tag("iptc_keywords"),
    tag("iptc_supplemental_categories"),
    tag("iptc_source"),
    tag("iptc_credit"),
    tag("iptc_city"),
    tag("iptc_sub_location"),
    tag("iptc_province_state"),
    tag("iptc_country"),
    tag("iptc_org_trans_ref"),
    tag("xmp_usage_terms"),
    on_off("iptc_core"),
    tag("iptc_core_country_code"),
    tag("iptc_core_creator_city"),
    tag("iptc_core_creator_country"),
    tag("iptc_core_creator_address"),
    tag("iptc_core_creator_postal_code"),
    tag("iptc_core_creator_region"),
    tag("iptc_core_creator_work_email"),
    tag("iptc_core_creator_work_telephone"),
    tag("iptc_core_creator_work_url"),
    tag("iptc_core_intellectual_genre"),
    tag("iptc_core_location"),
    tag("iptc_core_scene"),
    tag("iptc_core_subject_code"),
};

// Only in files.
constexpr custom_setting FILE_SETTINGS[] = {
    tag("tifftag_software", "Korvane " KVN_VERSION_TEXT),
    tag("tifftag_model", "%s(scanner_device_name)"),
    tag("tifftag_make", "%s(vendor_name)"),
    tag("tifftag_hostcomputer", "Hostcomputer"),
    tag("xmp_marker", "False"),
    tag("exif_make", "%s(vendor_name)"),
    tag("exif_model", "%s(scanner_device_name)"),
};
// checked_enum accepts these beside the words of the table. The form does not offer them unless
// the settings string already has one; see choices_of.
constexpr const char *FILE_FORMATS = "copy png ptiff bmp2 bmp3"; // more values of "fileformat"

// Separators only shape the form and are passed over, so a settings string cannot set one. The
// result points into a constant table and stays valid; it is null for an unknown name.
const custom_setting *find_setting(std::string_view name)
{
    for (std::span<const custom_setting> table :
         {std::span<const custom_setting>(SETTINGS), std::span<const custom_setting>(FILE_SETTINGS)})
        for (const custom_setting &row : table)
            if (row.type != SEPARATOR && clv_str_same(row.name, name))
                return &row;
    return nullptr;
}

// The prefix "abc" gives "abc_intermediate", the value by which "image_src" selects that format's
// pictures.
std::string source_of(const custom_intermediate &other) { return other.prefix + "_intermediate"; }

// Nothing is escaped, so the text must not contain a quote itself. is_file refuses file names that
// do.
std::string quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

// ---- what the form could have given ----

// As the form spells it; empty: it is none of the choices.
std::string choice(const char *choices, std::string_view value)
{
    // Returns the word from the list and not the caller's value, so later comparisons can be
    // exact.
    for (const std::string &word : min_lex_split_str_by_sep(choices, ' '))
        if (clv_str_same(word, value))
            return word;
    return {};
}

bool is_index_string(const std::string &text, bool is_path)
{
    // The text has to split without an error, and every part has to be plain text or a variable
    // with a well-formed name. Whether a variable of that name exists is not asked. With no parts
    // at all the test holds, so checked() deals with empty paths itself.
    clv_index_split split =
        clv_index_string_split(nullptr, text.c_str(), INDEX_FOR_ALL, is_path ? INDEX_SPLIT_PATH : 0u);
    return !split.error && std::ranges::all_of(split.parts, [](const clv_index_part &part) {
        return part.data_typ == INDEX_TEXT || custom_format_is_name(part.var);
    });
}

// "#rrggbb" of a colour that may be given by its name; nothing: there is no such colour.
std::optional<std::string> checked_colour(const std::string &value)
{
    PangoColor colour;
    if (!pango_color_parse(&colour, value.c_str()))
        return std::nullopt;
    // Pango gives 16 bits for each channel and the upper eight are kept: "red" has 0xffff, 0 and
    // 0, which makes "#ff0000".
    return clv_strdup_printf("#%02x%02x%02x", colour.red >> 8, colour.green >> 8, colour.blue >> 8);
}

bool is_language(std::string_view text)
{
    // The empty text needs its own test, because all_of is true for it. A '+' is refused, so a
    // setting holds one language and several need several settings.
    return !text.empty() && std::ranges::all_of(text, [](char c) {
        return g_ascii_isalnum(c) || c == '_' || c == '/'; // "chi_sim", "script/Latin"
    });
}

// The name of a file in the job's directory.
bool is_file(std::string_view endings, std::string_view name)
{
    // Without slashes or backslashes the name cannot lead out of the directory. Quotes and control
    // characters, line ends among them, would break the quoted, line-based text that
    // custom_magick_get_par writes.
    return name.find_first_of("\"/\\") == name.npos &&
           std::ranges::none_of(name, [](char c) { return g_ascii_iscntrl(c); }) &&
           std::ranges::any_of(min_lex_split_str_by_sep(std::string(endings).c_str(), ';'),
                               [&](const std::string &ending) { // of some cameras and scanners in capitals
                                   // The name must be longer than the ending, which also keeps the
                                   // subtraction from wrapping around. For "scan.JPG" and "jpg", 8
                                   // is more than 3 and the last three characters, from position
                                   // 5, are compared. A file called just ".icc" is refused.
                                   return name.size() > ending.size() &&
                                          clv_str_same(name.substr(name.size() - ending.size()), ending);
                               });
}

// Returns the accepted spelling, or an empty string for a refusal; for that reason no choice may
// itself be empty.
std::string checked_enum(const custom_setting &row, const std::string &value,
                         const custom_intermediates &sources)
{
    std::string_view name = row.name;
    // The words of the table come first. This is how "off" gets through for "profile" and
    // "watermark" before the value is judged as a file name.
    if (std::string word = choice(row.choices, value); !word.empty())
        return word;
    if (name == "fileformat")
        return choice(FILE_FORMATS, value);
    // Only the name is judged; the directory is not read here.
    if (name == "profile" || name == "watermark")
        return is_file(name == "profile" ? PROFILE_FILES : IMAGE_FILES, value) ? value : "";
    // These values depend on the job: the same settings string can pass with one set of
    // intermediates and lose its "image_src" with another.
    if (name == "image_src")
        for (const custom_intermediate &other : sources)
            if (clv_str_same(source_of(other), value))
                return source_of(other);
    return {};
}

// As the scripts take it; nothing: the form gives no such value.
std::optional<std::string> checked(const custom_setting &row, const std::string &value,
                                   const custom_intermediates &sources)
{
    // For checks that only say yes or no; the value is passed on unchanged.
    auto only_if = [&](bool allowed) { return allowed ? std::optional(value) : std::nullopt; };
    std::string_view choices = row.choices;
    if (row.type == ENUM) {
        std::string word = checked_enum(row, value, sources);
        // Turns the empty string that checked_enum uses for a refusal into the missing value that
        // set() looks for.
        return word.empty() ? std::nullopt : std::optional(word);
    }
    if (row.type == RANGE) {
        char *end = nullptr;
        long number = strtol(value.c_str(), &end, 10);
        // The first test refuses text without a number, the second anything left after it, such as
        // "75px". A number too large for long comes back as the largest long, which is above every
        // maximum in the tables. Both limits are allowed themselves.
        bool allowed = end != value.c_str() && !*end && number >= row.min && number <= row.max;
        // Written anew from the number, so "075" is stored as "75".
        return allowed ? std::optional(std::to_string(number)) : std::nullopt;
    }
    if (choices == "color")
        return checked_colour(value);
    if (choices == "tess_lang")
        return only_if(is_language(value));
    // A path may not be empty, whereas other index strings may, as the empty defaults of
    // "insert_text_text" and "text_file_entry" show.
    if (choices.starts_with("index")) {
        const bool is_path = choices.find("check_path") != choices.npos;
        return only_if(is_index_string(value, is_path) && !(is_path && value.empty()));
    }
    // Of the rows in the tables, only "custom_format_label" comes this far; it is taken as it is.
    return value;
}

// Collects the words for an enum in the form: those of the table, then what the job adds, then the
// current value if it is still absent.
std::vector<std::string> choices_of(const custom_setting &row, const custom_intermediates &sources,
                                    const std::string &directory, const char *source)
{
    const std::string_view name = row.name;
    std::vector<std::string> choices = min_lex_split_str_by_sep(row.choices, ' ');
    if (name == "image_src")
        for (const custom_intermediate &other : sources)
            choices.push_back(source_of(other));
    // The directory is filtered with the same test that checked_enum applies, so a file offered
    // here is also accepted when it comes back in a settings string.
    if (name == "profile" || name == "watermark")
        for (const std::string &file : dir_list(directory.c_str()))
            if (is_file(name == "profile" ? PROFILE_FILES : IMAGE_FILES, file))
                choices.push_back(file);
    // The current value is checked again, so one that is no longer acceptable is not offered. What
    // remains may be absent from the list so far: "png" for "fileformat", or a profile that is not
    // in the directory. Adding it lets the form show what is set.
    const std::string now = checked_enum(row, drx_par_str_get_par(source, name).value_or(""), sources);
    if (!now.empty() && std::ranges::find(choices, now) == choices.end())
        choices.push_back(now);
    return choices;
}

std::string data_text(const char *name)
{
    std::string path = data_path(name);
    std::optional<std::string> text = clv_read_file(path.c_str());
    // A file that cannot be read is logged and gives an empty text, so callers cannot tell it from
    // an empty file.
    if (!text)
        LogPrint(LOG_TIME, "%s: ERROR open >%s<\n", __func__, path.c_str());
    return text.value_or("");
}

} // namespace

bool custom_format_is_name(std::string_view text)
{
    // The flag is false for the first character and true for the later ones, since the first of an
    // identifier has stricter rules. The cast keeps bytes from 0x80 up from arriving as negative
    // numbers.
    for (size_t at = 0; at < text.size(); ++at)
        if (!lex_id_char_valid(static_cast<unsigned char>(text[at]), at > 0))
            return false;
    // The loop finds nothing wrong with an empty text, so it is refused here.
    return !text.empty();
}

// The settings that only files can have are not included. The span refers to a constant table and
// stays valid.
std::span<const custom_setting> custom_magick_settings() { return SETTINGS; }

std::string custom_magick_get_par(const custom_intermediates &sources, const std::string &directory,
                                  const char *source)
{
    // Indexed by the type of a row, so the order must match the values of the SETTING constants.
    constexpr const char *TYPE_WORDS[] = {"enum", "range", "string", "separator"};
    std::string text;
    // One line for each row. "gif_delay" gives: gif_delay: 25 [range] 1 200. "fileformat_lock"
    // gives: fileformat_lock: "no" [enum, hidden] "yes" "no". The value shown is the default;
    // `source` only influences which choices are listed.
    for (const custom_setting &row : SETTINGS) {
        // A string has no list of words after the brackets, so its choices, which name the checks,
        // go inside them in place of the options.
        std::string_view options = row.type == STRING ? row.choices : row.options;
        text += row.name + std::string(": ") + (row.type == RANGE ? row.value : quoted(row.value)) + " [" +
                TYPE_WORDS[row.type] + (options.empty() ? "" : ", ") + std::string(options) + ']';
        if (row.type == ENUM)
            for (const std::string &word : choices_of(row, sources, directory, source))
                text += ' ' + quoted(word);
        if (row.type == RANGE)
            text += ' ' + std::to_string(row.min) + ' ' + std::to_string(row.max);
        text += '\n';
    }
    return text;
}

std::string custom_magick_get_check() { return data_text("custom-format/format.par-check"); }
std::string custom_magick_get_layout() { return data_text("custom-format/format.par-layout"); }

custom_settings::custom_settings(const char *source, const custom_intermediates &sources) : sources_(sources)
{
    // Every name of both tables gets its default first, so that a lookup finds a value even when
    // the settings string is empty or a pair is refused.
    for (const custom_setting &row : SETTINGS)
        values_[row.name] = row.value;
    for (const custom_setting &row : FILE_SETTINGS)
        values_[row.name] = row.value;
    // Pairs are applied in the order of the list; when a name occurs twice, the last accepted
    // value stays. set() needs sources_, which is already initialised at this point.
    for (const auto &[name, value] : drx_gen_par_list_from_str(source))
        set(name.c_str(), value);
}

void custom_settings::set(const char *name, std::string value)
{
    // An unknown name and a refused value end the same way, with a line in the log and the old
    // value kept. An accepted one is stored under the spelling of the table, which is the one that
    // lookups use.
    const custom_setting *row = find_setting(name);
    std::optional<std::string> allowed = row ? checked(*row, value, sources_) : std::nullopt;
    if (allowed)
        values_[row->name] = *allowed;
    else
        LogPrint(LOG_TIME, "custom_settings: WARNING dropped %s >%s<\n", name, value.c_str());
}

// at() throws for a name that is in neither table, so a misspelt name in the code shows up at once
// instead of reading as empty.
const std::string &custom_settings::operator[](std::string_view name) const { return values_.at(name); }

// For range settings and for enums whose words are digits, such as "tess_lang_count". Their values
// are digits by now, from the table or from checked(); a word such as "off" would read as 0.
int custom_settings::number(std::string_view name) const { return atoi((*this)[name].c_str()); }
