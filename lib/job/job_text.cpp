#include "job/job_text.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "naming/clv_index_string.h"

#include <cstdlib>

namespace
{

constexpr char GROUP[] = "IndexStrings.Default";

std::string function_of(const job_text_field &field) { return std::string("__func_") + field.name + "__"; }

} // namespace

std::string job_text_read(kvn_cfg &index_strings, const job_text_field &field)
{
    const std::string function = kvn_cfg_build_name({GROUP, function_of(field)});
    bool is_kept = kvn_cfg_search_item(index_strings.root, function); // an empty text has no item of its own
    return kvn_cfg_id_get_str(index_strings.root, kvn_cfg_build_name({function, "body"}),
                              is_kept ? "" : field.otherwise);
}

int job_text_read_number(kvn_cfg &index_strings, const char *variable)
{
    return atoi(
        kvn_cfg_id_get_str(index_strings.root, kvn_cfg_build_name({GROUP, variable, "def"}), "0").c_str());
}

void job_text_add_function(clv_index_list &list, const job_text_field &field, const std::string &text)
{
    clv_index_entry entry;
    entry.func = function_of(field);
    entry.var = field.variable ? field.variable : std::string("__var_") + field.name + "__";
    entry.index_typ = INDEX_BUILTIN;
    entry.data_typ = INDEX_INT_FUNCTION;
    entry.body = text;
    entry.call_typ = field.path ? INDEX_CALL_SPRINTF_PATH : INDEX_CALL_SPRINTF;
    clv_index_list_append(list, std::move(entry));
}

void job_text_add_number(clv_index_list &list, const char *variable, int value)
{
    clv_index_entry entry;
    entry.var = variable;
    entry.def = std::to_string(value);
    entry.index_typ = INDEX_BUILTIN;
    entry.data_typ = INDEX_INT;
    entry.declare = 1;
    clv_index_list_append(list, std::move(entry));
}

int job_text_write(const std::string &directory, const clv_index_list &list)
{
    const std::string path = gen_path({directory, "index-strings"});
    clv_index_list all;
    if (clv_exists(path.c_str()) && clv_index_list_read_file(all, path, GROUP) != 0)
        return 1;
    all.insert(all.end(), list.begin(), list.end()); // the last one of a name counts
    return clv_index_list_write_file(all, path, GROUP);
}

std::string job_text_check_error(const job_text_field &field, const char *label, const std::string &text,
                                 const clv_index_list &list)
{
    std::string error = index_select_first_error(
        clv_index_string_split(&list, text.c_str(), field.wise, field.path ? +INDEX_SPLIT_PATH : 0u));
    return error.empty() ? "" : std::string(label) + ':' + error;
}
