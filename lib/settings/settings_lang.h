#pragma once

#include <memory>
#include <string>
#include <string_view>

// What the settings of a scanner and their values are called in the user's language: "dpi" is "Resolution",
// its value "300" is "300dpi". Scanners send only technical names; one that nobody has translated is shown as
// it is, so that no widget stays empty. GUI thread.

struct settings_label {
    std::string text;
    std::string description; // for a tooltip; empty: none
};

// From the built-in labels. Without a value: the setting's own; without a name: any setting's of that value.
settings_label settings_lang_get_short(const char *name, const char *value);

// Labels that come with a window of its own settings. Holders of one name share the table; it goes with the
// last of them. Names are compared without regard to case.
struct settings_translation_table;
using settings_translation_ptr = std::shared_ptr<settings_translation_table>;

// Null: "default". Empty: a table that nobody else gets.
settings_translation_ptr settings_translation_table_new(const char *name);
settings_translation_ptr settings_translation_table_get(const char *name); // null: nobody holds one

// `key` is "name", or "name:value" for a value. The flags are the caller's, to remove entries together.
void settings_translation_table_add(settings_translation_table &table, int flags, std::string_view key,
                                    std::string_view label, std::string_view description = {});

// The table of that name with the labels of the text added, a call each:
//     lang_get_parbox("dpi", "", "scan", "Resolution")
// A syntax error, said on standard output, ends the reading. Null: no text.
settings_translation_ptr settings_translation_table_parse(const char *name, const char *text);

// As settings_lang_get_short, only from this table. Null: an empty one.
settings_label settings_translation_table_lang_get(const settings_translation_table *table, const char *name,
                                                   const char *value);
