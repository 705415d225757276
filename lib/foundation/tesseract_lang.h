#pragma once

#include <cstdio>
#include <string>
#include <vector>

// The languages that text recognition knows on this machine: those with a file in its data directory.

struct tesseract_lang {
    std::string code, name; // "deu", "German" in the user's language
};
std::string tesseract_lang_name(const std::string &code);
std::vector<tesseract_lang> get_tesseract_key_val_list(const char *directory); // by name

// The same as lines of a layout script, from which translators learn what there is to translate. 1: the
// directory cannot be read.
int generate_tesseract_lang_list_file(FILE *file, const char *directory);
