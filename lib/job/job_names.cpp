#include "job/job_names.h"

#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/min_lex.h"
#include "job/image_files_functions.h"
#include "job/job_paths.h"
#include "job/trace_log.h"
#include "naming/clv_index_script.h"
#include "naming/function_file.h"
#include "naming/name_code.h"
#include "naming/name_job.h"
#include "naming/name_numbering.h"

#include <algorithm>

namespace
{

constexpr char STRINGS[] = "index-strings", GROUP[] = "IndexStrings.Default";
constexpr char NORMAL[] = "__numbering_order_normal__";

std::shared_ptr<kvn_cfg> read_settings(const std::string &directory, const char *name)
{
    std::shared_ptr<kvn_cfg> cfg;
    return kvn_cfg_read_whole(gen_path({directory, name}), cfg) == 0 ? cfg : kvn_cfg_from_mem("");
}

clv_index_entry no_meta_data(const char *name, int call_typ)
{
    clv_index_entry entry;
    entry.func = std::string("__func_") + name + "__";
    entry.var = std::string("__var_") + name + "__";
    entry.body = "<NoMetaDataSet></NoMetaDataSet>";
    entry.call_typ = call_typ;
    return entry;
}

// One that is built in, or a function of the user's for that purpose.
clv_index_entry numbering_order(const clv_index_list &list, const std::string &order)
{
    clv_index_entry entry;
    const auto own = std::ranges::find_if(list, [&](const clv_index_entry &row) {
        return (row.wise & INDEX_COMBO_NUMBERING_ORDER) && !row.prompt.empty() && row.func == order;
    });
    if (own != list.end()) {
        entry = *own;
    } else {
        const bool is_known = image_name_numbering_order_get_function(order.c_str()) != "\n";
        const char *const id = is_known ? order.c_str() : NORMAL;
        entry.body = image_name_numbering_order_get_function(id);
        entry.init = image_name_numbering_order_get_fixed(id);
        entry.var = id;
        entry.call_typ = INDEX_CALL_NONE;
    }
    entry.func = "__func_numbering_order__";
    return entry;
}

// A metadata set without its lines for values that no field of the job gives: see predefined-functions.
std::string meta_data_of_fields(const std::string &set, const clv_index_list &list,
                                const std::vector<std::string> &fields)
{
    const auto has_value = [&](const std::string &line) {
        return std::ranges::none_of(list, [&](const clv_index_entry &entry) {
            return (entry.wise & INDEX_FOR_JOB_INDEX) && entry.func != "job_name" &&
                   line.find('(' + entry.func + ')') != line.npos &&
                   std::ranges::find(fields, entry.func) == fields.end();
        });
    };
    std::string kept;
    for (const std::string &line : min_lex_split_str_by_sep(set.c_str(), '\n'))
        if (has_value(line))
            kept += line + '\n';
    return kept;
}

clv_index_list list_of_variables(const job_index_fields &fields)
{
    clv_index_list list;
    clv_index_get_builtin_list(list);
    clv_index_get_predefined_list(list, KVN_ENV.path_scripte);
    for (const clv_index_list *own : {&fields.job, &fields.page})
        for (const clv_index_entry &field : *own) { // in place of one that the program offers
            std::erase_if(list, [&](const clv_index_entry &other) { return other.func == field.func; });
            list.push_back(field);
        }
    for (clv_index_entry &set : list)
        if (set.wise & (INDEX_COMBO_PDF_META_DATA_SET | INDEX_COMBO_TIF_META_DATA_SET))
            set.body = meta_data_of_fields(set.body, list, fields.built_in);
    return list;
}

image_files load_formats(const std::string &directory, const clv_index_list &list)
{
    image_files files;
    files.job_path = directory;
    files.custom_formats_path = KVN_ENV.path_custom_image_formats;
    files.job_templates_path = KVN_ENV.path_drx_job_templates;
    files.index_list = list;
    files.finalize = read_settings(directory, "kvn-finalize");
    clv_image_files_load(files, directory);
    return files;
}

// Custom formats have functions of their own: which fields these use, only the finished script tells. False:
// the list of what is used cannot be written.
bool add_used_by_formats(const std::string &directory, const name_script &script, const image_files &files,
                         const job_index_fields &fields)
{
    std::vector<std::string> used;
    for (const image_files_entry &format : files.entries)
        for (const name_sym &function : script.symtab.symbols)
            if (format.active && format.custom_format &&
                function.name.starts_with("__" + format.prefix + '_'))
                for (const clv_index_list *own : {&fields.job, &fields.page})
                    for (const clv_index_entry &field : *own)
                        if (name_code_reads(script, function.name.c_str(), {field.func}))
                            used.push_back(field.func);
    return used.empty() || function_file_add_used(used, gen_path({directory, "used-var"})) == 0;
}

} // namespace

clv_index_list job_names_get_list(const std::string &directory, const job_index_fields &fields)
{
    clv_index_list list = list_of_variables(fields);
    function_file_read(list, gen_path({directory, "functions"}));
    clv_image_files_get_index_list(load_formats(directory, list), list);
    return list;
}

std::string job_names_write(const std::string &directory, const job_index_fields &fields)
{
    clv_index_list list = list_of_variables(fields);
    if (function_file_read(list, gen_path({directory, "functions"})) == 2)
        return lang_get_string("job", "ERROR: open functions file"); // names would lack what they say
    for (const char *name : {STRINGS, "kvn-finalize", "image-names"}) {
        std::shared_ptr<kvn_cfg> damaged; // written anew, it would lose what the user has chosen
        if (kvn_cfg_read_whole(gen_path({directory, name}), damaged) == 2)
            return std::string(lang_get_string("job", "ERROR: open job file")) + " >" + name + '<';
    }
    image_files files = load_formats(directory, list);
    files.options_code = fields.options_code;
    const auto old = read_settings(directory, STRINGS);

    clv_index_list strings = {
        no_meta_data("meta_data_set", PRINTF_META_DATA_FILE),
        no_meta_data("tag_data_set", PRINTF_TAG_DATA_FILE),
        numbering_order(list, kvn_cfg_id_get_str(files.finalize->root, "Finalize.NumberingOrder", NORMAL))};
    if (!fields.count_on.func.empty())
        strings.push_back(fields.count_on);
    clv_trace_log_get_function_list(clv_trace_log_read_index_strings(*old), strings);
    job_paths_get_function_list(job_paths_read_index_strings(*old), strings);
    if (clv_image_files_get_function_list(files, strings) != 0 ||
        clv_index_list_write_file(strings, gen_path({directory, STRINGS}), GROUP) != 0)
        return lang_get_string("job", "ERROR: write index strings");

    clv_index_list_read_file(list, gen_path({directory, STRINGS}), GROUP);
    clv_image_files_get_index_list(files, list);
    if (std::string error = index_build_name_script(std::move(list), directory, "num-script"); !error.empty())
        return error;
    const auto script = name_new_from_file(gen_path({directory, "num-script"}).c_str());
    if (!script->error)
        return add_used_by_formats(directory, *script, files, fields)
                   ? ""
                   : lang_get_string("job", "ERROR: open used var list file");
    const std::string what = clv_str_one_line(lang_get_string("index-test", "ERROR: init num script\n"));
    return clv_str_trim(what) + ": " + name_get_last_error(*script);
}
