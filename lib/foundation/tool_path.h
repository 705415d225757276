#pragma once

#include <string>

// The program that serves as a tool such as "convert" or "java": the one that a setting names, else the one
// beside our own program, else the one that the PATH leads to.
std::string tool_path(const std::string &setting, const char *name);

// The program that a command line of a job names. Jobs made elsewhere say "kvn-copy.exe".
std::string tool_path_of(const std::string &program);
