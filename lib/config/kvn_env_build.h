#pragma once

#include "config/kvn_env.h"

// What the layouts of the environment share while they are built.

// Every path, from the homes and the settings directories that the record holds already.
void kvn_env_set_paths(kvn_env &env);
void kvn_env_set_machine_variables();
// Both end the program with a message when it cannot be used.
std::shared_ptr<kvn_sym> kvn_env_open_variables(const std::string &file);
void kvn_env_cre_dir(const std::string &path);
