#pragma once

#include <memory>
#include <source_location>
#include <string>
#include <string_view>
#include <vector>

// The texts of one language, read from its .lang files:
//
//     FORMAT UTF8
//     LANGUAGE "german"
//     GROUP "job"
//       "Open"  { "Öffnen" }
//       "Close" { default "Close" }
//
// The language in use is one such table behind lang_get_string. The language editor loads others as import
// tables: these tell a missing or untranslated text by null, and drop the position numbers ("12:") that a
// file with POSNR has before its texts.

struct lang_entry {
    std::string key;  // "group:English text"
    std::string text; // empty: none
    bool is_default;  // only the default language's text, for want of a translation
};

class lang_table
{
public:
    enum text_format { UNKNOWN, ASCII, UTF8 };

    explicit lang_table(bool import = false) : is_import(import) {}

    const bool is_import;
    std::string language; // empty: the files do not say
    text_format format = UNKNOWN;
    unsigned ctime = 0;              // when the file or its source was written
    std::vector<lang_entry> entries; // in the order of their keys

    int load(const char *path); // replaces everything; the results of lang_load_file
    const lang_entry *find(std::string_view group, std::string_view text) const;
};

// A table with what could be read. Null without a path.
std::unique_ptr<lang_table> lang_new(const char *path);
std::unique_ptr<lang_table> lang_import_new(const char *path);

// The translation, which lives as long as the table. Without one: `text` itself, or null from an import
// table.
const char *lang_get_str(const lang_table &table, const char *group, const char *text,
                         std::source_location caller = std::source_location::current());
