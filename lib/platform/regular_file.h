#pragma once

#include <cstdio>
#include <stop_token>
#include <string>

// Opens a file to be read, as open and fopen do. What only has a file's name, such as a named pipe or a
// device, may never answer: it is refused, with EINVAL, and a directory with EISDIR.
int regular_file_descriptor(const char *path);
FILE *regular_file_open(const char *path);

// Looks whether the disk of a file answers, which one of a machine that has gone may never do: no call that
// waits for it can be ended. False: a stop came first. Afterwards the file may still be none.
bool regular_file_answers(const std::string &path, const std::stop_token &stop);
