#pragma once

#include <stop_token>
#include <string>

class clv_lock;

// A page list as the files it consists of: the list, its trace, and a journal while it has one. A journal is
// applied before a list is copied or renamed, and none stays behind for the next list of that name.
// Results are 0, or 1 with the reason in the log and the lists as they were.

int file_list_exist(const char *path);      // 1: a regular file
int file_list_read_write(const char *path); // 1: its owner may read or write it

int file_list_rename(const char *from, const char *to); // never over an existing list

// Copies or renames the list to "<path>-<date and time>-bak". No list is no failure, nor is a missing trace.
int file_list_backup(const char *path, bool copy);

int file_list_unlink(const char *path);

// As long as the lock is held, nobody changes the pages of this list nor their files. Waits for its turn.
// False: a stop came first.
bool file_list_hold(const std::string &path, clv_lock &lock, const std::stop_token &stop);
