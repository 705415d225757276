#pragma once

#include "job/custom_format_settings.h"

// Custom image formats: output formats that users put together from settings. Such a format lives in an
// image-format file, which holds its settings and, made from them, functions of the naming language: finalize
// runs these for every page to name the files and to print the commands that write them.

struct custom_format_request {
    const char *settings = nullptr;        // null: every setting has its first value
    std::string prefix = "shipyard";       // begins the names of its variables and functions: unique in a job
    custom_intermediates sources = {};     // the intermediate formats of the job
    const char *image_file_name = nullptr; // in place of the setting; null: that
    bool copy = false;                     // its label says so
    std::string job_path = {};             // has its colour profile
};

// The text of the file. The prefix must be a name of the naming language.
std::string custom_format_create(const custom_format_request &request);

// Writes the file. 0, or 1, logged: an old file stays as it was, and what it is needed for must not go on.
int custom_magick_save_format(const char *path, const custom_format_request &request);
