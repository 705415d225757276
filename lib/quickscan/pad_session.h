#pragma once

#include <array>
#include <optional>
#include <string>

using pad_session_names = std::array<std::string, 4>; // a view each

// A session of quick scan: a directory of settings, which a user has for each kind of work.
struct pad_session {
    std::string image_path;        // where the images are saved
    std::string image_viewer = {}; // empty: the one that the system has for such files
    pad_session_names names = {"Image01", "Image02", "Image03", "Image04"}; // of the next pages
    bool captures_there = false; // scans into that directory, and only renames
    bool auto_save = false;      // after each scan, without a question
    bool is_reverse = false;     // the first view is the last of the grid
    int panel_port = 8117;       // for the hotkeys on the scanner's panel
};

std::string pad_session_directory(const std::string &name);
std::string pad_session_file(const std::string &directory);
// What the file lacks gets its default, also there. Nothing: it cannot be read or written.
std::optional<pad_session> pad_session_read(const std::string &directory);
bool pad_session_set_names(const std::string &directory, const pad_session_names &names);

// The settings of the scanner, as a value string (parameters/drx_par_str.h).
std::string pad_session_get_settings(const std::string &directory);
bool pad_session_set_settings(const std::string &directory, const std::string &settings);
