#pragma once

#include "users/modes.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Who may log in, and whether users are managed here at all: the user list, a settings file that all programs
// and machines of an installation share. It may be write-protected: then only its owner manages the users.

struct user_record {
    std::string name = {};
    bool enabled = false; // may log in
    bool fixed = false;   // keeps his group
    uint32_t mode = MODE_OPERATOR;
    std::string passwd = {}; // its hash; empty: he has none

    bool operator==(const user_record &) const = default;
};

struct user_list {
    bool enable = false; // users are managed
    std::vector<user_record> users = {};

    const user_record *find(std::string_view name) const; // null: there is none
    // Users are managed, but no supervisor may log in: nobody could change that again.
    bool locks_out() const;
    bool operator==(const user_list &) const = default;
};

// `otherwise` is what a user is of whom the file does not say it. Nothing: the file cannot be read.
std::optional<user_list> user_list_read(const char *path, const user_record &otherwise = {});
// Changes in the file what differs between the list as it was read and as it is now. What others have saved
// meanwhile stays. 0, or one of these or a cfg_error: then the file is as it was.
enum user_list_error : int {
    USER_LIST_LOCKS_OUT = -1,  // it would from now on, with what others have saved
    USER_LIST_NAME_TAKEN = -2, // others have saved a user of the same name as a new one
};
int user_list_write(const char *path, const user_list &before, const user_list &now);
// With the one user of a new installation: "SuperVisor", without a password.
int user_list_create(const char *path);

bool user_name_is_free(const user_list &list, const std::string &name);
bool user_password_fits(const user_record &user, std::string_view password);
// A program that was started so asks for no password. Only for who may write the list: he could as well take
// the password out of it.
bool user_login_is_off(const char *path);
