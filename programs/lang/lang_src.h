#pragma once

#include "group.h"

#include <memory>

// The language source file, which translators work on: all texts, their translations and comments, and where
// they are used. Compiled, it becomes the .lang files of the programs (compile.h).

// Null, with the reason on standard output: it cannot be read, or has an error.
std::unique_ptr<group_t> lang_read_file(const char *path);
std::unique_ptr<group_t> lang_read_text(const std::string &text, const char *path); // the text of that file

struct lang_write_options {
    bool only_used = false; // leaves out what no program uses any more
    // Only these two languages, where both are named.
    edit_langs only = {};
};
// The old file stays beside the new one as "<path>-<date>.bak". 0, or 1 when either could not be written,
// which standard output explains; the file is then as it was. Sets the time of the table.
int lang_write_file(const char *path, group_t &table, const lang_write_options &options = {});
// Its two steps.
std::string lang_text(const std::string &path, const group_t &table, const lang_write_options &options = {});
int lang_write_text(const char *path, const std::string &text);

// `indent` and two blanks, and the text in quotes.
void misc_write_lang_string(std::string &out, int indent, std::string_view text);
// As a comment may hold it, without ending there.
std::string misc_comment_text(std::string text);
