#pragma once

#include <string>
#include <string_view>
#include <vector>

// A small settings file that people can read: sections in brackets, and below each its keys.
//
//     version=0
//
//     [mainWin]
//     x=-1
//     folder= "/home/anna/scans"
//
// Whatever else stands in the file is still there after the next write, in its old form: other versions of a
// program, and its users, have keys of their own.
struct ini_file {
    struct entry {
        std::string key;
        std::string value; // as it is written, quotes included
    };
    struct section {
        std::string name;
        std::vector<entry> entries;
    };
    std::string path;
    std::vector<section> sections; // the first one has no name: it stands above all others
    bool readable = true;          // else it is never written: its keys would be lost
};

ini_file ini_file_open(const char *path); // no such file: an empty one
// 0; 2: it could not be read; 4: it could not be written. The old file is then still whole.
int ini_file_write(const ini_file &file);

// What is not there, or is no number, is `otherwise`. "" is the section above all others.
int ini_file_get_int(const ini_file &file, std::string_view section, std::string_view key, int otherwise);
std::string ini_file_get_text(const ini_file &file, std::string_view section, std::string_view key,
                              std::string_view otherwise = {});

// New sections and keys come behind those that are there.
void ini_file_set_int(ini_file &file, std::string_view section, std::string_view key, int value);
// As it is, on one line; and in quotes, which keep line ends and blanks too.
void ini_file_set_text(ini_file &file, std::string_view section, std::string_view key, std::string_view text);
void ini_file_set_quoted(ini_file &file, std::string_view section, std::string_view key,
                         std::string_view text);
