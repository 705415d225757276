#pragma once

#include "config/kvn_cfg.h"
#include "naming/name_script.h"

#include <optional>
#include <span>

// Values of script variables in settings files, a group for each storage class: job.persistent.counter.
// So they come from one page to the next and from one run to the next. `prefix` is the id of the group
// above (null: none). An item without a variable of its name is passed over.

// An item's value for a variable: the lower 32 bits of a whole number, or a text (read in place). Nothing
// for other types.
std::optional<name_new_value> name_cfg_value(const kvn_cfg_item &item);
// The same as a text: the name of a job may be its number.
std::string name_cfg_text(const kvn_cfg_item &item);
// And as a number, also of a text that is one. Nothing: it is none.
std::optional<int32_t> name_cfg_number(const kvn_cfg_item &item);

// Mask 0: all values directly in the group; else those of each class of the mask. 0, or a kvn_cfg_result.
int kvn_cfg_values_to_symtab(kvn_cfg &cfg, const char *prefix, name_script &script, unsigned mask);
void kvn_cfg_values_from_symtab(kvn_cfg &cfg, const char *prefix, const name_script &script, unsigned mask);
void kvn_cfg_values_from_symtab_all(kvn_cfg &cfg, const char *prefix, const name_script &script);

// A fixed set of items that fill the variables <symbol_prefix>_<name>. What is missing or has another type
// gives 0 or the empty text.
struct name_cfg_var {
    const char *name;
    name_type type; // NAME_INT or NAME_STRING
};
void name_var_list_cleanup_symtab(name_symtab &table, const char *symbol_prefix,
                                  std::span<const name_cfg_var> variables);
void kvn_cfg_var_list_to_symtab(kvn_cfg &cfg, const char *group, name_script &script, const char *key_prefix,
                                const char *symbol_prefix, std::span<const name_cfg_var> variables);

// These read a settings file once, also one that is locked, and give the script each whole number and text in
// it as the variable of that name, which is added when there is none. A variable for texts gets a number as
// its text. 0; 1 when there is no such file, 2 when it is damaged.
int name_get_vars(name_script &script, const std::string &path, const char *group);
int name_get_job_indexe(name_script &script, const std::string &path); // "NameVariables", then the top level
// Also creates the file when it is missing, and sets the variable to its path: programs get it as an
// argument.
int name_read_var_file(name_script &script, const std::string &path, const char *group, const char *variable);
// What the operator entered for a page, into the variables that are there. `image` is the page's file id; its
// file keeps the values in a group named as the script's caller_text, the job's template.
int name_page_indexe_read_result(name_script &script, const std::string &image);
// Only into variables that are there, and not where the program's environment decides. 0, or 1 when the file
// cannot be read.
int name_get_global_symbols(name_script &script, const std::string &path);
