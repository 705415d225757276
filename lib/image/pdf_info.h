#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

// Where the metadata of a PDF document lies in its file, and not that of a picture in it. Of size 0: nowhere.
struct pdf_metadata {
    int64_t start = 0;
    size_t size = 0;
};
pdf_metadata pdf_metadata_of(const std::string &path);

// Changes what a PDF document says of itself in its own dictionary, such as "Title"; an empty text takes an
// entry out. Gives what has to follow the end of the file, in which nothing moves: nothing at all for a
// document that has no dictionary, or says so already. No value: this document cannot be changed so.
std::optional<std::string> pdf_info_update(const std::string &path,
                                           const std::map<std::string, std::string> &entries);
