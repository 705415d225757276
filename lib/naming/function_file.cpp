/*
 * Keeps name functions in a configuration file and says what a user may do with them. Reading
 * starts each function from the defaults of function_new and lays the file's values over them;
 * writing builds the file anew from the list, so a caller who changed one function must pass them
 * all. The functions for used variables work on another group, "UsedVariables", and adding to it
 * reads the file first to keep what is there.
 */
#include "naming/function_file.h"

#include "config/kvn_cfg_whole.h"
#include "foundation/log.h"

namespace
{

// Of functions that do not say where they may be used: in the texts of logs and text files.
constexpr unsigned IN_TEXTS = INDEX_FOR_TRACE_ENTRY | INDEX_FOR_TRACE_PREFIX | INDEX_FOR_TRACE_POSTFIX |
                              INDEX_FOR_TEXT_ENTRY | INDEX_FOR_TRACE_ENTRY_PREFIX |
                              INDEX_FOR_TRACE_ENTRY_POSTFIX;

// Reading and writing both walk this table, so a text added here is stored and read back under the
// same key.
constexpr struct {
    const char *key;
    std::string clv_index_entry::*text;
} TEXTS[] = {{"init", &clv_index_entry::init},
             {"prompt", &clv_index_entry::prompt},
             {"body", &clv_index_entry::body},
             {"help", &clv_index_entry::help}};

// Bits of "locked_flags" as they stand in the files, so their values must not change.
enum lock_flag : unsigned { MAY_EDIT = 1, MAY_REMOVE = 2 };

clv_index_entry read_function(kvn_cfg_item &group)
{
    // The group's own name serves when "func" is missing. Types and source are not read: those of
    // function_new stand, whatever the file says.
    clv_index_entry function = function_new(kvn_cfg_id_get_str(group, "func", group.name().c_str()));
    for (const auto &[key, text] : TEXTS)
        function.*text = kvn_cfg_id_get_str(group, key, "");
    function.call_typ = kvn_cfg_id_get_int(group, "call_typ", function.call_typ);
    function.locked = kvn_cfg_id_get_int(group, "locked", 0);
    function.locked_flags = kvn_cfg_id_get_uint(group, "locked_flags", 0);
    function.wise = kvn_cfg_id_get_uint(group, "wise", function.wise);
    return function;
}

void write_function(kvn_cfg_item &group, const clv_index_entry &function)
{
    kvn_cfg_id_set_str(group, "source", function.source.c_str());
    // The name goes under three keys; read_function looks at "func" alone.
    for (const char *key : {"func", "id", "var"})
        kvn_cfg_id_set_str(group, key, function.func.c_str());
    for (const auto &[key, text] : TEXTS)
        kvn_cfg_id_set_str(group, key, (function.*text).c_str());
    kvn_cfg_id_set_int(group, "typ", INDEX_USER);
    kvn_cfg_id_set_int(group, "data_typ", INDEX_STRING_FUNCTION);
    kvn_cfg_id_set_int(group, "storage_class", 0);
    kvn_cfg_id_set_int(group, "declare", 1);
    kvn_cfg_id_set_int(group, "call_typ", function.call_typ);
    kvn_cfg_id_set_int(group, "locked", function.locked);
    kvn_cfg_id_set_uint(group, "locked_flags", function.locked_flags);
    kvn_cfg_id_set_uint(group, "wise", function.wise);
}

} // namespace

clv_index_entry function_new(const std::string &name)
{
    clv_index_entry function;
    function.func = function.var = name;
    function.source = "function:" + name;
    function.index_typ = INDEX_USER;
    function.data_typ = INDEX_STRING_FUNCTION;
    function.declare = 1;
    function.call_typ = INDEX_CALL_MSPRINTF;
    function.wise = IN_TEXTS;
    return function;
}

int function_file_read(clv_index_list &functions, const std::string &path)
{
    std::shared_ptr<kvn_cfg> cfg;
    if (const int error = kvn_cfg_read_whole(path, cfg))
        return error;
    const kvn_cfg_item *list = cfg->root.child(FUNCTION_LIST);
    // No group means no functions and is no error: function_file_write leaves it out for an empty
    // list.
    if (!list)
        return 0;
    for (const auto &item : list->children())
        if (item->type == KVN_CFG_TYP_GROUP)
            functions.push_back(read_function(*item));
        else
            LogPrint(LOG_TIME, "%s: WARNING >%s< is no function\n", __func__, item->name().c_str());
    return 0;
}

int function_file_write(const clv_index_list &functions, const std::string &path)
{
    const auto cfg = kvn_cfg_from_mem("");
    if (!functions.empty()) {
        kvn_cfg_item &list = *kvn_cfg_get_add_group(cfg->root, FUNCTION_LIST);
        for (const clv_index_entry &function : functions)
            write_function(list.append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_GROUP, function.func)),
                           function);
    }
    return kvn_cfg_write_whole(*cfg, path);
}

int function_file_read_used(std::map<std::string, int> &used, const std::string &path)
{
    std::shared_ptr<kvn_cfg> cfg;
    if (const int error = kvn_cfg_read_whole(path, cfg))
        return error;
    kvn_cfg_group_foreach(cfg->root, "UsedVariables", [&used](kvn_cfg_item &variable) {
        // Replaces the value of a name already in the map. A variable without "used" comes in as
        // 0, so callers must test the value and not just whether the name is there.
        used[variable.name()] = kvn_cfg_id_get_int(variable, "used", 0);
    });
    return 0;
}

int function_file_add_used(const std::vector<std::string> &names, const std::string &path)
{
    std::shared_ptr<kvn_cfg> cfg;
    // A missing file is not created: its error goes back and nothing is written.
    if (const int error = kvn_cfg_read_whole(path, cfg))
        return error;
    for (const std::string &name : names)
        kvn_cfg_id_set_int(cfg->root, kvn_cfg_build_name({"UsedVariables", name, "used"}), 1);
    return kvn_cfg_write_whole(*cfg, path);
}

function_rights function_get_locked_flags(const clv_index_entry &function, bool in_use)
{
    // Unlocked, a function may be edited whatever its flags. Locked with flags 1, it may be edited
    // but not removed; with 2, the reverse. Being in use forbids removal alone.
    return {!function.locked || function.locked_flags & MAY_EDIT,
            !in_use && (!function.locked || function.locked_flags & MAY_REMOVE)};
}
