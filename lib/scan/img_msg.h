#pragma once

#include <string>
#include <vector>

// The messages that programs leave at a page, for the person who checks the job: a settings file beside the
// page's other files. A message has a name, and a new one of that name takes its place.

// "<capture directory>/info/<image>.kvn-msg"; without an image the directory is the file's whole path.
// Empty, logged: neither was given.
std::string img_msg_create_file(const std::string &capture_path, const std::string &image);

// These return 0, or 1 when the file was not written.
int img_msg_create(const std::string &capture_path, const std::string &image, const std::string &name,
                   int level, const std::string &source, const std::string &text);
int img_msg_delete(const std::string &capture_path, const std::string &image, const std::string &name);
int img_msg_rem(const std::string &capture_path, const std::string &image); // all of them

struct img_msg {
    std::string name, source, text;
    int level = 0; // 1 question, 2 info, 3 warning, 4 and above: error

    bool operator==(const img_msg &) const = default;
};
struct img_msg_list {
    int error = 0; // 1: no path was given, 4: there is a file that cannot be read
    std::vector<img_msg> messages = {};
    int level = 0; // the highest one

    bool operator==(const img_msg_list &) const = default;
};
img_msg_list img_msg_check(const std::string &capture_path, const std::string &image);
