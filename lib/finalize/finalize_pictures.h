#pragma once

#include "config/working_folder.h"

#include <optional>
#include <string>
#include <vector>

// The command line of a program that reads pictures. An outside one sees nothing but the file of a job's
// page: where it could not read that, or would take the page for larger or smaller than it is, it gets a copy
// that it can read, for as long as this is there. Every other argument, and those of other programs, stay.
struct finalize_pictures {
    finalize_pictures(std::vector<std::string> command, const std::string &capture_path);

    std::vector<std::string> arguments;

private:
    std::optional<working_folder> copy_;
};

// Whether such a program has said, in its log, that a part of a picture is missing. It goes on with a grey
// one.
bool finalize_lacks_pixels(const std::string &program, const std::string &log_file);

// Whether a document that a program has made holds what went in: all pages of the documents that it joined,
// or else at least one. Some programs say that all went well, and leave none. True for files that are no PDF.
bool finalize_has_all_pages(const std::vector<std::string> &command, const std::string &output);
