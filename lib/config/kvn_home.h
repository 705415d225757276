#pragma once

#include <string>

// Where a program's data lies, before any environment exists: each place is worked out when it is first asked
// for, from what the options or a portable layout set, else from the process environment. Set on the main
// thread before other threads start.

std::string kvn_get_home(); // the current one: jobs, captured pages, templates
// Homes of other releases, from which data is taken over.
std::string kvn_get_home_560();
std::string kvn_get_home_510();
std::string kvn_get_home_500();
std::string kvn_get_home_classic();
// The disk or folder that holds them all where nothing else is set: the user's own home directory.
std::string kvn_get_dravex_drive();
std::string kvn_get_exe_path();      // the program directory; empty: not set by anybody
std::string kvn_get_cfg_path();      // settings of all users
bool kvn_has_cfg_path();             // somebody has named that one; else it is the home
std::string kvn_get_user_cfg_path(); // settings of this user

void kvn_set_home(const char *path);
void kvn_set_dravex_drive(const char *directory); // only one that is there
void kvn_set_exe_path(const char *path);
void kvn_set_cfg_path(const char *path);
void kvn_set_user_cfg_path(const char *path);
void kvn_home_free(); // forgets all of it

// A program carried on a removable drive has marker files beside it, and keeps its data there too. Looks for
// them; the result tells which were found.
struct kvn_portable {
    bool root = false, home = false, data = false, user = false;
};
const kvn_portable &kvn_env_check_home_file();
