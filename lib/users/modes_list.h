#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Which groups hold which right: the modes list, as who manages the rights sees it. Programs ask for rights
// with modes_check (users/modes.h).

struct mode_record {
    std::string name; // of the right, as programs ask for it
    std::string label, help;
    uint32_t mask;        // user_mode bits, among them those of groups without a name
    uint32_t changed = 0; // the bits that were changed since it was read
};

// Adds the rights of a newer release to the list in use, where what was changed stays. Without a list, the
// shipped one becomes it.
void modes_list_update(const char *shipped, const char *path);

// Supervisors hold every right. Nothing: the file cannot be read.
std::optional<std::vector<mode_record>> modes_list_read(const char *path);
// What others have saved meanwhile stays. 0, or a cfg_error: then the file is as it was.
int modes_list_write(const char *path, const std::vector<mode_record> &rights);
