#include "naming/name_job.h"

#include "config/kvn_cfg_job_dir.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "naming/name_builtin.h"
#include "naming/name_compile.h"
#include "naming/name_predefined.h"
#include "naming/name_sym_cfg.h"

namespace
{

std::shared_ptr<name_script> new_script(name_message message, unsigned debug_flags)
{
    auto script = name_comp_new(debug_flags);
    name_script *its = script.get();
    script->message = message ? std::move(message) : [its](const char *text) { print_err_func(*its, text); };
    return script;
}

bool has_function(const name_script &script, const char *name)
{
    const name_sym *sym = name_symtab_get(script.symtab, name);
    return sym && sym->value.type == NAME_FUNCTION;
}

void load_job(name_script &script, const char *capture_path)
{
    script.capture_path = capture_path;
    script.cmd_path = gen_path({capture_path, "cmd"});
    name_get_vars(script, gen_path({capture_path, "job", "global-vars"}), "GlobalVars");

    script.job_files_path = kvn_cfg_gen_job_files_path(capture_path);
    if (!script.job_files_path.empty())
        for (const char *file : {"job-index", "image-names-parameter"})
            name_get_job_indexe(script, gen_path({script.job_files_path, file}));
    name_get_job_indexe(script, gen_path({capture_path, "job", "job-info"}));

    if (const name_sym *job_id = name_symtab_get(script.symtab, "job_id"))
        script.job_id = job_id->text;
    if (script.job_files_path.empty())
        return;
    name_read_var_file(script, gen_path({script.job_files_path, "portable-signer"}), "PortableSigner",
                       "portable_signer_par_file");
    name_read_var_file(script, gen_path({script.job_files_path, "jsign-pdf"}), "JSignPDF",
                       "jsign_pdf_par_file");
}

std::string first_name(const std::vector<std::string> &names, const char *otherwise)
{
    if (names.empty())
        return otherwise ? otherwise : "No display name (2)";
    return !names[0].empty() ? names[0] : otherwise ? otherwise : "No display name (3)";
}

const name_sym *find_predefined(std::string_view name)
{
    static const auto script = [] {
        auto made = name_comp_new();
        name_init_predefined(*made, {});
        name_init_builtin_functions(*made);
        return made;
    }();
    return name_symtab_get(script->symtab, name);
}

constexpr char NO_SCRIPT[] = "No display name (1)";

} // namespace

std::shared_ptr<name_script> name_new_from_file(const char *path, name_message message, unsigned debug_flags)
{
    auto script = new_script(std::move(message), debug_flags);
    auto source = path ? clv_lex_buf_file_new(path) : nullptr;
    if (!source) {
        script->error = path ? NAME_ERR_OPEN_FILE : NAME_ERR_NO_FILE;
        LogPrint(LOG_TIME, "%s: ERROR open file >%s<\n", __func__, path ? path : "");
        return script;
    }
    name_host host = name_get_host();
    name_init_predefined(*script, host);
    name_init_builtin_functions(*script);
    if (!host.global_symbols_file.empty())
        name_get_global_symbols(*script, host.global_symbols_file);
    name_new_parse_and_finish(*script, std::move(source));
    return script;
}

std::shared_ptr<name_script> name_new_from_mem(std::string_view source, name_message message,
                                               unsigned debug_flags)
{
    auto script = new_script(std::move(message), debug_flags);
    name_init_builtin_functions(*script);
    return name_new_parse_and_finish(*script, clv_lex_buf_mem_new(source)) == NAME_ERR_NONE ? script
                                                                                            : nullptr;
}

bool name_check_predefined(std::string_view name) { return find_predefined(name) != nullptr; }

bool name_can_be_field(std::string_view name, name_type type)
{
    const name_sym *const known = find_predefined(name);
    return !known || known->storage & NAME_FIELD || known->value.type == type;
}

name_init_result name_init_script(const char *path, const name_job &job, name_message message)
{
    auto script = name_new_from_file(path, std::move(message));
    if (script->error)
        return {NAME_ERR_SCRIPT, script};
    script->writes = job.writes;
    script->asks_disk = job.asks_disk;
    if (job.caller_text)
        script->caller_text = job.caller_text;
    if (job.project)
        name_symtab_put_val(script->symtab, "project", job.project);
    if (job.capture_path)
        load_job(*script, job.capture_path);
    if (has_function(*script, "init_script"))
        name_exec_script(*script, "init_script");
    script->has_page_indexe = has_function(*script, "__func_user_page_indexe__");
    return {NAME_ERR_NONE, script};
}

name_page_result name_exec_script(name_script &script, const char *function, const name_page &page)
{
    auto set = [&](const char *name, const name_new_value &value) {
        if (name_sym *sym = name_symtab_get(script.symtab, name))
            name_symtab_set(script.symtab, *sym, value);
    };
    script.display_list.clear();
    script.image_pos = page.image_pos;
    set("image_pos", page.image_pos);
    set("images", page.images);
    if (page.has_split) {
        set("split_page", page.split_page);
        set("split_count", page.split_count);
        set("split_group", page.split_group);
        if (page.user_name)
            set("user_name", page.user_name);
    }
    name_exec(script, function);
    if (script.error) {
        LogPrint(LOG_TIME, "%s: ERROR %d %s\n", __func__, script.error, function);
        return {NAME_ERR_EXEC_SCRIPT, {}};
    }
    const name_sym *name = name_symtab_get(script.symtab, "image_name");
    if (!name || name->value.type != NAME_STRING) {
        LogPrint(LOG_TIME, "%s: ERROR missing image_name\n", __func__);
        return {NAME_ERR_UNDEFINED_SYMBOL, {}};
    }
    return {NAME_ERR_NONE, name->text.empty() ? "unknown-image-name" : name->text};
}

std::string name_get_first_display_name(const name_script *script, const char *otherwise)
{
    return script ? first_name(script->display_list, otherwise) : NO_SCRIPT;
}

std::string name_get_first_mpage_display_name(const name_script *script, const char *otherwise)
{
    return script ? first_name(script->mpage_display_list, otherwise) : NO_SCRIPT;
}
