#pragma once

#include "naming/clv_index_list.h"

#include <array>

// A set of metadata for PDF documents: what their author, title and so on are made of.

enum meta_data_text {
    META_DATA_TITLE,
    META_DATA_AUTHOR,
    META_DATA_DESCRIPTION,
    META_DATA_SUBJECT,
    META_DATA_RIGHTS,
    META_DATA_KEYWORDS,
    META_DATA_MARKER,
    META_DATA_WEBSTATEMENT,
    META_DATA_TEXTS,
};

struct meta_data_pdf {
    meta_data_pdf(); // the variables that every job has

    std::string function, label;                   // name and prompt, as the user typed them
    std::array<std::string, META_DATA_TEXTS> text; // index strings
};

// A settings file holds any number of sets. Each is found by its function's name, as a variable's; "unknown"
// without one. 0, or 1: the file cannot be read or written. What a set lacks is as in a new one.
int clv_meta_data_pdf_save(const meta_data_pdf &set, const std::string &path);
int clv_meta_data_pdf_read(meta_data_pdf &set, const std::string &path, const std::string &name);

// Appends the functions of the set: one for each text, and "test_meta_data_function", which makes the XMP
// packet of a PDF document from them.
void clv_meta_data_pdf_get_function(const meta_data_pdf &set, const std::string &name, clv_index_list &list);
