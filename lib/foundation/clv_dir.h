#pragma once

#include <cstdio>
#include <string>
#include <vector>

// The names in a directory, files and directories alike, in the order of the file system. `endings`
// keeps only names that end in one of its ';'-separated texts. An unreadable directory gives none.
std::vector<std::string> dir_list(const char *directory, const char *endings = nullptr);
// The files of the whole tree, as paths relative to the directory. A folder must have a wanted ending as
// well to be entered; one behind a symbolic link never is.
std::vector<std::string> dir_list_rec(const char *directory, const char *endings = nullptr);
bool if_files_in_dir(const char *directory);
// The path, or the first folder above it that is there.
std::string existing_dir(const std::string &path);

// Creates every missing directory of the path, below `base` when given, which must be there. Nothing to
// do is success. A failure leaves its errno.
enum cre_dir_result { CRE_DIR_OK = 0, CRE_DIR_FAILED = 8, CRE_DIR_NO_WRITE_RIGHT = 10 };
int cre_dir(const char *base, const char *path);

// Copies what lies in a directory into another, with clv_copy_file's flags. A file that is there with the
// same text is left alone. Tells how many files and directories could not be copied: the others are.
int copy_dir(const char *source, const char *target, unsigned flags = 0);

// Removes the directory with all that is below it. What a symbolic link leads to is never touched. What
// cannot be removed is logged and stays, the rest goes: then 1, as for a path that is no directory itself.
enum del_dir_flags : unsigned {
    DEL_DIR_KEEP = 1,  // the directory itself stays
    DEL_DIR_EMPTY = 2, // and so do all files: only directories without any go
};
int del_dir(const char *directory, unsigned flags = 0);

// What the entries of a tree allow, for the lists that show missing permissions to the user.
enum dir_check_flags : unsigned { DIR_CHECK_EXISTS = 1, DIR_CHECK_ALL = 8 };
struct dir_check_action { // a button that the list shows beside an entry, and the signal that it sends
    std::string label, signal, message;
};
struct dir_check_entry {
    std::string path;
    unsigned flags = 0;  // DIR_CHECK_EXISTS; and the caller's own
    unsigned access = 0; // of CLV_WRITE and CLV_READ: those present, or those missing
    dir_check_action action = {};
};
// Appends the entries that have one of the wanted rights (0: both), or, for dir_check_neg, lack one.
// DIR_CHECK_ALL lists every entry.
void dir_check(std::vector<dir_check_entry> &list, const char *directory, unsigned rights, bool recurse,
               unsigned flags = 0);
void dir_check_neg(std::vector<dir_check_entry> &list, const char *directory, unsigned rights, bool recurse,
                   unsigned flags = 0);
// The same for the path itself.
void dir_check_path(std::vector<dir_check_entry> &list, const char *path, unsigned rights,
                    unsigned flags = 0);
void dir_check_print(FILE *out, const std::vector<dir_check_entry> &list); // "W_OK R_OK  >path<"
