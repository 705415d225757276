/*
 * Carries texts between the table and the world outside it. One way takes the texts of one
 * language out of a loaded .lang table and lays them over the items; the other walks the same
 * groups and items and writes their keys as rows of a file.
 */
#include "import.h"

#include "foundation/clv_str.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace
{

// Appends one quoted cell. A tab inside would open a new column, so it becomes a blank; a quote is
// doubled, so that a"b comes out as "a""b".
void write_str(std::string &out, std::string_view text)
{
    out += '"';
    for (const char c : text)
        if (c == '\t')
            out += ' ';
        else if (c == '\n' || c == '\r')
            out += "\x1b :";
        else if (c == '"')
            out += "\"\"";
        else
            out += c;
    out += '"';
}

} // namespace

bool lang_import(group_t &table, const lang_table &imported)
{
    std::string language = imported.language;
    if (!misc_is_lang_name(language))
        return false;
    const auto known = std::ranges::find_if(
        table.langs, [&](const lang_t &lang) { return clv_str_same(lang.language, language); });
    if (known == table.langs.end())
        table.langs.push_back({.language = language, .file = language + ".lang"});
    else
        language = known->language; // the file may write "German" where the table has "german"
    for (edit_t &group : table.groups)
        for (item_t &item : group.items) {
            // Group and English text together are the key. Null leaves the item without a new
            // entry.
            const char *text = lang_get_str(imported, group.name.c_str(), item.name.c_str());
            if (!text)
                continue;
            auto entry = std::ranges::find(item.langs, language, &lang_entry_t::language);
            if (entry == item.langs.end())
                entry = item.langs.insert(entry, {language, {}});
            // Compares with the old lines, so it must come before they are replaced; |= keeps a
            // mark that was set earlier.
            item.changed |= misc_text_of(&*entry) != text;
            entry->lines = {text};
        }
    return true;
}

bool to_excel_unicode_text(const group_t &table, const char *path)
{
    std::string out;
    for (const edit_t &group : table.groups)
        for (const item_t &item : group.items) {
            const std::string key = group.name + '.' + item.name;
            write_str(out, key);
            out += '\t';
            write_str(out, key);
            out += "\t\r";
        }
    if (replace_file(path, out) == REPLACE_OK)
        return true;
    printf("ERROR write excel unicode text file ->%s<-: %s\n", path, strerror(errno));
    return false;
}
