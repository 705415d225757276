#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// The notes that operators write at a page, in "<capture directory>/info/<image>.img-msg".

enum usr_msg_state { NOTE_EMPTY = 0, NOTE_TODO = 1, NOTE_DONE = 2, NOTE_UNSENT = 3 };

struct usr_msg {
    std::string id, user, kvn_user, text;
    int64_t time = 0; // of its last change
    int state = NOTE_EMPTY;

    bool operator==(const usr_msg &) const = default;
};
inline constexpr char NOTE_NEW[] = "NewEntry"; // the id of the one that is still being written

std::string clv_usr_msg_create_file(const std::string &capture_path, const std::string &image);

// ---- each takes the path of the file ----

// In the order in which they were added. Nothing: there is a file, and it cannot be read.
std::optional<std::vector<usr_msg>> clv_usr_msg_read(const std::string &path);
// These return 0, or 1 when the file was not written. A blank text is no note, and is not written.
int clv_usr_msg_set_text(const std::string &path, const std::string &id, const std::string &text,
                         const std::string &kvn_user);
int clv_usr_msg_set_state(const std::string &path, const std::string &id, usr_msg_state state);
int clv_usr_msg_add(const std::string &path, const std::string &text, const std::string &kvn_user); // to do
int clv_usr_msg_del(const std::string &path, const std::string &id);

// ---- for people and scripts ----

// All of them as plain text; nothing when the page has no such file.
std::optional<std::string> clv_usr_msg_read_history(const std::string &capture_path,
                                                    const std::string &image);
std::optional<std::string> clv_usr_msg_read_history_file(const std::string &path);
// As an XML element, empty when there are none.
std::string clv_usr_msg_read_history_xml(const std::string &capture_path, const std::string &image);
