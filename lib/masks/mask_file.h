#pragma once

#include <optional>
#include <string>
#include <vector>

// A mask is a named text that describes a set of tools on an image, stored once and used for later images of
// the job. The scan tool and the main program each keep theirs in a settings file of the job. The name
// "current" stands for the tools on screen: it is never stored. `job` is the job's directory.

enum mask_typ { MASK_MAIN = 1, MASK_TOOL = 2 };

// Stands for something else in a command: "__ASK__", "__clear__" ...
bool tool_misc_mask_is_command(const std::string &name);

std::string tool_misc_save_restore_mask_gen_file(const char *job, int typ);            // empty: no job
int tool_misc_save_mask(const char *job, const char *name, const char *mask, int typ); // 0, or 1: not stored
int tool_misc_remove_mask(const char *job, const char *name, int typ); // 0, or 1: it is still there
std::optional<std::string> tool_misc_load_mask(const char *job, const char *name, int typ); // nothing: none
std::vector<std::string> tool_misc_mask_names(const char *job, int typ); // in the order they were stored
