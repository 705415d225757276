#pragma once

#include <string>

// Where an image-format file lies: an image_format_location. Empty: formats there have no file.
std::string create_custom_format_file(const std::string &job_path, const std::string &custom_formats_path,
                                      const std::string &file, int location);

// For a new format: shipyard_01 to shipyard_99, whichever no file has yet. Empty: all are taken.
std::string clv_custom_format_new_prefix(const std::string &job_path, const std::string &custom_formats_path);

// The statements that bring a page as it was scanned to its place: a copy with the page's metadata, or, after
// a virtual rescan, the picture in its old format.
std::string image_files_misc_get_revover_entry(const std::string &prefix);

// Every "%s" of a script text as the format's prefix.
std::string image_files_fill(std::string_view text, std::string_view prefix);
