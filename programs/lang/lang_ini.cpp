/*
 * Keeps the editor's settings in an ini file. One list of sections and keys serves both
 * directions: the constructor walks it with functions that fetch, write() with functions that
 * store, so a new setting needs a single line there.
 */
#include "lang_ini.h"

#include "lang_global.h"

namespace
{

// Each value with its place in the file.
template <class Ini, class Text, class Number>
void for_each_value(Ini &ini, Text text, Number number)
{
    text("language", "languageFile", ini.language_file);
    text("language", "dstDir", ini.dst_dir);
    text("language", "unsaved", ini.unsaved);
    text("path", "lang_src_path", ini.lang_src_path);
    text("path", "lang_import_path", ini.lang_import_path);
    number("mainWin", "x", ini.x);
    number("mainWin", "y", ini.y);
    number("mainWin", "w", ini.width);
    number("mainWin", "h", ini.height);
    number("defineWin", "x", ini.define_x);
    number("defineWin", "y", ini.define_y);
}

} // namespace

// The members have their defaults before this body runs, and each goes in as the fallback for its
// own key.
lang_ini::lang_ini() : file_(ini_file_open("lang.lang-ini"))
{
    for_each_value(
        *this,
        [this](const char *section, const char *key, std::string &value) {
            value = ini_file_get_text(file_, section, key, value);
        },
        [this](const char *section, const char *key, int &value) {
            value = ini_file_get_int(file_, section, key, value);
        });
    // Overrides the dstDir just read. lang_global_init must have run before, or this is empty.
    dst_dir = LANG_GLOBAL.custom_dst_dir;
}

bool lang_ini::write()
{
    ini_file_set_int(file_, "", "version", 0);
    for_each_value(
        *this,
        [this](const char *section, const char *key, const std::string &value) {
            ini_file_set_quoted(file_, section, key, value);
        },
        [this](const char *section, const char *key, int value) {
            ini_file_set_int(file_, section, key, value);
        });
    return ini_file_write(file_) == 0;
}
