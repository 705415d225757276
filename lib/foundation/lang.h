#pragma once

#include <source_location>
#include <string>
#include <vector>

// Every text that a user sees goes through here. The English text is the key, the group names the area
// of the program ("status", "job", "finalize"); both are written as literals at the call, so that they
// can be collected from the sources. Without a translation it comes back in English.
// The result belongs to the language table and lives as long as it does.
const char *lang_get_string(const char *group, const char *text,
                            std::source_location caller = std::source_location::current());

// For a text that is used as a printf format: a translation whose conversions are not those of the
// English text in their order, flags, width, precision, length and type is not used.
const char *lang_get_string_fmt(const char *group, const char *text,
                                std::source_location caller = std::source_location::current());

// Marks a text of a table, which is translated when it is shown: it just gives its text back.
constexpr const char *lang_dummy(const char * /*use*/, const char * /*group*/, const char *text)
{
    return text;
}

// The translation differs from the English text.
bool lang_check_string(const char *group, const char *text);

// ---- the language in use: loaded at start-up, before there are threads, and freed at exit ----

// From a .lang file, or from all of a directory. 0; 1 no path given; -1 nothing could be read, and every
// text is English.
int lang_load_file(const char *path);
// The same for the better English words, which appear wherever the language in use has no text.
int lang_load_english(const char *path);

// ---- symbols: "%KVN_VERSION%" in a translation stands for a value ----

struct lang_symbol {
    std::string name, value;
};
void lang_sym_system_set(const char *name, const char *value); // known to every text
std::string lang_rep_sym(const std::vector<lang_symbol> &symbols, const char *text);
std::string lang_sym_get_str(const std::vector<lang_symbol> &symbols, const char *group, const char *text,
                             std::source_location caller = std::source_location::current());
