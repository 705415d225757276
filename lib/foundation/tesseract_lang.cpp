/*
 * Finds out which recognition languages are installed and gives them names for the user.
 * language_codes derives the codes from the names of the data files, and tesseract_lang_name turns
 * a code into a name, by a translation of the code itself, by the table of English names, or by
 * the code as it is. get_tesseract_key_val_list joins the two into a list sorted by name.
 * generate_tesseract_lang_list_file writes the same codes as script lines instead, so that
 * translations exist under the group that tesseract_lang_name asks first. The directory is read
 * again on each call and nothing is cached.
 */
#include "foundation/tesseract_lang.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"

#include <algorithm>

namespace
{
constexpr char CODES[] = "language-codes-639-2"; // a group of translations that name them by their codes

// Names for codes that have no translation of their own. The table does not decide what is
// offered, the files in the directory do: a row without a file stays unused, and a file without a
// row is still listed under its code. The search runs from the front and compares whole codes, so
// "chi_sim" and "chi_sim_vert" each need a row, and the order of the rows does not matter.
constexpr struct {
    const char *code, *name;
} LANGUAGES[] = {
    {"afr", lang_dummy("", "tesseract", "Afrikaans")},
    {"amh", lang_dummy("", "tesseract", "Amharic")},
    {"ara", lang_dummy("", "tesseract", "Arabic")},
    {"asm", lang_dummy("", "tesseract", "Assamese")},
    {"aze", lang_dummy("", "tesseract", "Azerbaijani")},
    {"aze_cyrl", lang_dummy("", "tesseract", "Azerbaijani (Cyrillic)")},
    {"bel", lang_dummy("", "tesseract", "Belarusian")},
    {"ben", lang_dummy("", "tesseract", "Bengali")},
    {"bod", lang_dummy("", "tesseract", "Tibetan")},
    {"bos", lang_dummy("", "tesseract", "Bosnian")},
    {"bre", lang_dummy("", "tesseract", "Breton")},
    {"bul", lang_dummy("", "tesseract", "Bulgarian")},
    {"cat", lang_dummy("", "tesseract", "Catalan")},
    {"ceb", lang_dummy("", "tesseract", "Cebuano")},
    {"ces", lang_dummy("", "tesseract", "Czech")},
    {"chi_sim", lang_dummy("", "tesseract", "Chinese (simplified)")},
    {"chi_sim_vert", lang_dummy("", "tesseract", "Chinese (simplified, vertical)")},
    {"chi_tra", lang_dummy("", "tesseract", "Chinese (traditional)")},
    {"chi_tra_vert", lang_dummy("", "tesseract", "Chinese (traditional, vertical)")},
    {"chr", lang_dummy("", "tesseract", "Cherokee")},
    {"cos", lang_dummy("", "tesseract", "Corsican")},
    {"cym", lang_dummy("", "tesseract", "Welsh")},
    {"dan", lang_dummy("", "tesseract", "Danish")},
    {"deu", lang_dummy("", "tesseract", "German")},
    {"div", lang_dummy("", "tesseract", "Divehi")},
    {"dzo", lang_dummy("", "tesseract", "Dzongkha")},
    {"ell", lang_dummy("", "tesseract", "Greek")},
    {"eng", lang_dummy("", "tesseract", "English")},
    {"enm", lang_dummy("", "tesseract", "English (1100-1500)")},
    {"epo", lang_dummy("", "tesseract", "Esperanto")},
    {"est", lang_dummy("", "tesseract", "Estonian")},
    {"eus", lang_dummy("", "tesseract", "Basque")},
    {"fao", lang_dummy("", "tesseract", "Faroese")},
    {"fas", lang_dummy("", "tesseract", "Persian")},
    {"fil", lang_dummy("", "tesseract", "Filipino")},
    {"fin", lang_dummy("", "tesseract", "Finnish")},
    {"fra", lang_dummy("", "tesseract", "French")},
    {"frk", lang_dummy("", "tesseract", "German (Fraktur)")},
    {"frm", lang_dummy("", "tesseract", "French (1400-1600)")},
    {"fry", lang_dummy("", "tesseract", "Frisian")},
    {"gla", lang_dummy("", "tesseract", "Scottish Gaelic")},
    {"gle", lang_dummy("", "tesseract", "Irish")},
    {"glg", lang_dummy("", "tesseract", "Galician")},
    {"grc", lang_dummy("", "tesseract", "Greek (ancient)")},
    {"guj", lang_dummy("", "tesseract", "Gujarati")},
    {"hat", lang_dummy("", "tesseract", "Haitian Creole")},
    {"heb", lang_dummy("", "tesseract", "Hebrew")},
    {"hin", lang_dummy("", "tesseract", "Hindi")},
    {"hrv", lang_dummy("", "tesseract", "Croatian")},
    {"hun", lang_dummy("", "tesseract", "Hungarian")},
    {"hye", lang_dummy("", "tesseract", "Armenian")},
    {"iku", lang_dummy("", "tesseract", "Inuktitut")},
    {"ind", lang_dummy("", "tesseract", "Indonesian")},
    {"isl", lang_dummy("", "tesseract", "Icelandic")},
    {"ita", lang_dummy("", "tesseract", "Italian")},
    {"ita_old", lang_dummy("", "tesseract", "Italian (old)")},
    {"jav", lang_dummy("", "tesseract", "Javanese")},
    {"jpn", lang_dummy("", "tesseract", "Japanese")},
    {"jpn_vert", lang_dummy("", "tesseract", "Japanese (vertical)")},
    {"kan", lang_dummy("", "tesseract", "Kannada")},
    {"kat", lang_dummy("", "tesseract", "Georgian")},
    {"kat_old", lang_dummy("", "tesseract", "Georgian (old)")},
    {"kaz", lang_dummy("", "tesseract", "Kazakh")},
    {"khm", lang_dummy("", "tesseract", "Khmer")},
    {"kir", lang_dummy("", "tesseract", "Kyrgyz")},
    {"kor", lang_dummy("", "tesseract", "Korean")},
    {"kor_vert", lang_dummy("", "tesseract", "Korean (vertical)")},
    {"lao", lang_dummy("", "tesseract", "Lao")},
    {"lat", lang_dummy("", "tesseract", "Latin")},
    {"lav", lang_dummy("", "tesseract", "Latvian")},
    {"lit", lang_dummy("", "tesseract", "Lithuanian")},
    {"ltz", lang_dummy("", "tesseract", "Luxembourgish")},
    {"mal", lang_dummy("", "tesseract", "Malayalam")},
    {"mar", lang_dummy("", "tesseract", "Marathi")},
    {"mkd", lang_dummy("", "tesseract", "Macedonian")},
    {"mlt", lang_dummy("", "tesseract", "Maltese")},
    {"mon", lang_dummy("", "tesseract", "Mongolian")},
    {"mri", lang_dummy("", "tesseract", "Maori")},
    {"msa", lang_dummy("", "tesseract", "Malay")},
    {"mya", lang_dummy("", "tesseract", "Burmese")},
    {"nep", lang_dummy("", "tesseract", "Nepali")},
    {"nld", lang_dummy("", "tesseract", "Dutch")},
    {"nor", lang_dummy("", "tesseract", "Norwegian")},
    {"oci", lang_dummy("", "tesseract", "Occitan")},
    {"ori", lang_dummy("", "tesseract", "Odia")},
    {"pan", lang_dummy("", "tesseract", "Punjabi")},
    {"pol", lang_dummy("", "tesseract", "Polish")},
    {"por", lang_dummy("", "tesseract", "Portuguese")},
    {"pus", lang_dummy("", "tesseract", "Pashto")},
    {"que", lang_dummy("", "tesseract", "Quechua")},
    {"ron", lang_dummy("", "tesseract", "Romanian")},
    {"rus", lang_dummy("", "tesseract", "Russian")},
    {"san", lang_dummy("", "tesseract", "Sanskrit")},
    {"sin", lang_dummy("", "tesseract", "Sinhala")},
    {"slk", lang_dummy("", "tesseract", "Slovak")},
    {"slv", lang_dummy("", "tesseract", "Slovenian")},
    {"snd", lang_dummy("", "tesseract", "Sindhi")},
    {"spa", lang_dummy("", "tesseract", "Spanish")},
    {"spa_old", lang_dummy("", "tesseract", "Spanish (old)")},
    {"sqi", lang_dummy("", "tesseract", "Albanian")},
    {"srp", lang_dummy("", "tesseract", "Serbian")},
    {"srp_latn", lang_dummy("", "tesseract", "Serbian (Latin)")},
    {"sun", lang_dummy("", "tesseract", "Sundanese")},
    {"swa", lang_dummy("", "tesseract", "Swahili")},
    {"swe", lang_dummy("", "tesseract", "Swedish")},
    {"syr", lang_dummy("", "tesseract", "Syriac")},
    {"tam", lang_dummy("", "tesseract", "Tamil")},
    {"tat", lang_dummy("", "tesseract", "Tatar")},
    {"tel", lang_dummy("", "tesseract", "Telugu")},
    {"tgk", lang_dummy("", "tesseract", "Tajik")},
    {"tha", lang_dummy("", "tesseract", "Thai")},
    {"tir", lang_dummy("", "tesseract", "Tigrinya")},
    {"ton", lang_dummy("", "tesseract", "Tonga")},
    {"tur", lang_dummy("", "tesseract", "Turkish")},
    {"uig", lang_dummy("", "tesseract", "Uyghur")},
    {"ukr", lang_dummy("", "tesseract", "Ukrainian")},
    {"urd", lang_dummy("", "tesseract", "Urdu")},
    {"uzb", lang_dummy("", "tesseract", "Uzbek")},
    {"uzb_cyrl", lang_dummy("", "tesseract", "Uzbek (Cyrillic)")},
    {"vie", lang_dummy("", "tesseract", "Vietnamese")},
    {"yid", lang_dummy("", "tesseract", "Yiddish")},
    {"yor", lang_dummy("", "tesseract", "Yoruba")},
};

// One code for each data file, "deu" for "deu.traineddata", in the order in which dir_list gives
// them. Both the list for the user and the script lines start here, so a name left out here is
// missing from both.
std::vector<std::string> language_codes(const char *directory)
{
    // Data files that are not to appear as a language. In Tesseract "osd" serves to detect
    // orientation and script, and "equ" to detect equations.
    constexpr const char *NO_LANGUAGES[] = {"equ", "kmr", "osd"};
    std::vector<std::string> codes;
    for (const std::string &file : dir_list(directory, ".traineddata")) {
        std::string code = clv_del_file_ext(file);
        if (std::ranges::none_of(NO_LANGUAGES, [&](const char *name) { return clv_str_same(code, name); }))
            codes.push_back(code);
    }
    return codes;
}
} // namespace

// Gives a name in any case, so that an installed language does not drop out of the list because
// nobody has named it.
std::string tesseract_lang_name(const std::string &code)
{
    // Asked first, so a translation of the code wins over the table. The check is needed to tell a
    // missing entry from a present one before the table gets its turn.
    if (lang_check_string(CODES, code.c_str()))
        return lang_get_string(CODES, code.c_str());
    // The English name is not returned directly but looked up in the group "tesseract".
    for (const auto &[known, name] : LANGUAGES)
        if (code == known)
            return lang_get_string("tesseract", name);
    // A data file with a name of its own, such as "invoice.traineddata", shows up as "invoice".
    return code;
}

// Pairs each code with its name in the current language; after a change of language the list must
// be fetched again. Without data files it is empty.
std::vector<tesseract_lang> get_tesseract_key_val_list(const char *directory)
{
    std::vector<tesseract_lang> languages;
    for (const std::string &code : language_codes(directory))
        languages.push_back({code, tesseract_lang_name(code)});
    // Sorts by the name, so the order changes with the language. The comparison goes by bytes and
    // not by the rules of a locale: capitals come before small letters, so a bare code like
    // "invoice" stands behind "Welsh", and names that begin with an accented letter follow after
    // that. Equal names have no fixed order between them.
    std::ranges::sort(languages, {}, &tesseract_lang::name);
    return languages;
}

// Writes to a file that the caller has opened and still has to close. A line for German reads
// lang_get("combo_entry;", "language-codes-639-2", "deu"); and names the group and key that
// tesseract_lang_name checks first.
int generate_tesseract_lang_list_file(FILE *file, const char *directory)
{
    // Tested before anything is written, so a failure here leaves the file as it was. A null
    // directory is logged as an empty text, since %s needs a valid pointer.
    if (!(clv_access(directory) & CLV_READ)) {
        LogPrint(LOG_TIME, "generate_tesseract_lang_list_file: ERROR list %s\n", directory ? directory : "");
        return 1;
    }
    for (const char *label : {"First language", "Second language"})
        fprintf(file, "  lang_get(\"label;\", \"tesseract\", \"%s\");\n", label);
    for (const std::string &code : language_codes(directory))
        fprintf(file, "  lang_get(\"combo_entry;\", \"%s\", \"%s\");\n", CODES, code.c_str());
    // Output may still wait in the buffer, and a full disk may show only when it is flushed. The
    // caller gets 1 for this as well.
    return fflush(file) == 0 ? 0 : 1;
}
