#pragma once

#include <cstdint>
#include <functional>
#include <string>

// Who is logged in, and which rights that gives. Everybody belongs to user groups, a bit each; the modes list
// says for every right which groups hold it. The user list says whether users are managed here at all: if
// not, every right is granted. Without a modes list, none is.
//
// The GUI thread logs in and out and asks for rights; any thread may ask who is logged in.

enum user_mode : uint32_t { MODE_NOBODY = 0, MODE_SUPERVISOR = 1, MODE_OFFICER = 2, MODE_OPERATOR = 4 };

void modes_enable_user_management(bool on); // off: this program grants every right to everybody

void modes_init();            // opens the modes list. Every question below does it, too
void modes_deinit();          // closes it: before somebody edits it, and at the program's end
void modes_reinit();          // reads it again; who is logged in stays
void modes_init_user_check(); // reads again whether users are managed

// Does the current user hold the right? 0: no; else the right's flags, usually 1. A null right asks for a
// supervisor.
uint32_t modes_check(const char *right);
// The same, but one who lacks the right may log in for this one action, where the program's settings allow
// it. Hold a modes_guard around the question and the action.
bool modes_check_login(const char *right);
bool modes_mode_exist(const char *right); // the list grants it to somebody
bool modes_is_supervisor();

uint32_t modes_get_mode();              // the groups of the current user, user_mode bits
uint32_t modes_set_mode(uint32_t mode); // the previous one
std::string modes_get_user();           // "None" before a login
void modes_set_user(const char *name);  // null: the user of the operating system

bool modes_check_enabled(); // users are managed here
void modes_set_enable_modes(bool on);

// Ends a login for one action: mode and user are those from before again.
class modes_guard
{
public:
    modes_guard();
    ~modes_guard();
    modes_guard(const modes_guard &) = delete;
    modes_guard &operator=(const modes_guard &) = delete;

private:
    uint32_t mode_;
    std::string user_;
};

// Whether the current user may give a command, be it after a login for this one action: by the rights of the
// commands that only some may use, or by one that the modes list has for the signal itself. The signal bus
// asks this of every command, from wherever it comes.
bool modes_may_send(const std::string &signal);
// Reports that for each of these commands. The windows call it on every "signal-script-user-changed", and
// make the commands sensitive.
void modes_user_changed(const std::function<void(const char *signal, bool sensitive)> &set_sensitive);
