#pragma once

#include <string>
#include <string_view>

// One string of a settings file, which is created empty when it is missing. No directory: `file` is the path.
std::string kvn_cfg_get_str_from_file(const char *directory, const char *file, const char *id,
                                      const char *otherwise);

// "directory/id-name", or "directory/name" without an id.
std::string kvn_cfg_gen_path_with_id(std::string_view directory, const char *id, std::string_view name);

// Copies the file to "<path>.<seconds since 1970>-<suffix>", waiting for the next second when there is such
// a copy already. As clv_copy_file.
int kvn_cfg_copy_with_time(const char *path, const char *suffix);
