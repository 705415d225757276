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
constexpr char NAMES[] = "language-codes-639-2"; // their group among the translations

std::vector<std::string> language_codes(const char *directory)
{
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

std::vector<tesseract_lang> get_tesseract_key_val_list(const char *directory)
{
    std::vector<tesseract_lang> languages;
    for (const std::string &code : language_codes(directory))
        languages.push_back({code, lang_get_string(NAMES, code.c_str())});
    std::ranges::sort(languages, {}, &tesseract_lang::name);
    return languages;
}

int generate_tesseract_lang_list_file(FILE *file, const char *directory)
{
    if (!(clv_access(directory) & CLV_READ)) {
        LogPrint(LOG_TIME, "generate_tesseract_lang_list_file: ERROR list %s\n", directory ? directory : "");
        return 1;
    }
    for (const char *label : {"First language", "Second language"})
        fprintf(file, "  lang_get(\"label;\", \"tesseract\", \"%s\");\n", label);
    for (const std::string &code : language_codes(directory))
        fprintf(file, "  lang_get(\"combo_entry;\", \"%s\", \"%s\");\n", NAMES, code.c_str());
    return fflush(file) == 0 ? 0 : 1;
}
