#include "naming/name_builtin.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_text.h"
#include "foundation/clv_args.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "foundation/tool_path.h"
#include "naming/clv_index_list.h"
#include "naming/name_print.h"
#include "platform/process.h"
#include "platform/share_with_group.h"
#include "scan/img_msg.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <fcntl.h>
#include <utility>

// What a script does for its job beside naming: it runs programs, writes the files with a page's metadata,
// plans the trace log, leaves messages at pages and values in their info files.

namespace
{

const std::string &text_of(const name_script &script, const char *variable)
{
    static const std::string none;
    const name_sym *sym = name_symtab_get(script.symtab, variable);
    return sym ? sym->text : none;
}

int number_of(const name_script &script, const char *variable)
{
    const name_sym *sym = name_symtab_get(script.symtab, variable);
    return sym ? static_cast<int>(sym->value.number) : 0;
}

bool create_directory_of(const std::string &path)
{
    return cre_dir(nullptr, clv_split_path_file(path).directory.c_str()) == CRE_DIR_OK;
}

// ---- programs ----

constexpr size_t LONGEST_COMMAND = 32'759;

// 0 when the program ended well. The first argument told how it reads its command line: here always as UTF-8.
void do_execute(name_script &script)
{
    if (!name_check_pars(script, "execute", "isss"))
        return;
    name_ret_set_int(script, 1);
    std::string output = clv_path_to_unix(name_stack_get_str(script, 2));
    const std::string &command = name_stack_get_str(script, 3), &log_file = name_stack_get_str(script, 4);
    name_stack_set_str(script, 2, output);
    if (!name_check_writes(script, "execute")) // only the program knows what it would write
        return name_ret_set_int(script, 0);
    if (!output.empty() && !create_directory_of(output))
        return name_error_printf(script, "execute: ERROR create directory of >%s<\n", output.c_str());
    if (command.size() > LONGEST_COMMAND)
        return name_error_printf(script, "execute: ERROR command line too long >%s<\n", command.c_str());

    std::vector<std::string> arguments = gen_argv(command);
    if (!arguments.empty())
        arguments[0] = tool_path_of(arguments[0]);
    process_options options;
    if (!log_file.empty())
        clv_unlink(log_file.c_str());
    options.log_file = log_file;
    options.stop = script.stop;
    options.owner = script.process_owner;
    process_result child = process_run(arguments, options);
    if (child.end == process_end::not_started)
        return name_error_printf(script, "execute: ERROR %s, command >%s<\n", strerror(child.status),
                                 command.c_str());
    name_error_printf(script, "execute: exit code %d >%s<\n", child.status, command.c_str());
    name_ret_set_int(script, child.ok() ? 0 : 1);
}

// ---- the trace log ----

// Its pieces are made by functions of the script when the job is finalized, and then joined. This writes the
// commands for both, page by page.
struct trace_log {
    name_script &script;
    const std::string name;
    const std::string list = name + "_trace";
    const int page = number_of(script, "page_number");
    FILE *const commands = name_finalize_cmds(script);

    void begin() const
    {
        name_multi_page_list_new(script, list, false);
        if (name_sym *path = name_symtab_get(script.symtab, list + "_full_path"))
            name_multi_page_list_append(script, list, "-dst-file " + gen_argv_escape(path->text), 0);
    }

    void add(const std::string &kind) const { add(kind, page); }
    void add(const std::string &kind, int position) const
    {
        std::string file = text_of(script, "info_tmp") + '-' + list + '.' + kind;
        name_multi_page_list_append(script, list, gen_argv_escape(file), position);
        std::string line = "exec";
        lex_write_strh(line, "__" + name + "_gen_trace_" + kind + "__");
        lex_write_strh(line, file);
        if (commands)
            fprintf(commands, "%s\n", line.c_str());
    }
};

void do_generate_trace_cmds(name_script &script)
{
    std::string_view name;
    int images_per_entry = 0, entries_per_group = 0;
    if (!name_get_stack_pars(script, 3, {&name, &images_per_entry, &entries_per_group}))
        return name_ret_set_int(script, -1);
    images_per_entry = std::max(1, images_per_entry);

    const trace_log log{script, std::string(name)};
    const int image = log.page - number_of(script, "numbering_offset"); // from 0
    const int images = number_of(script, "images");
    if (image == 0) {
        log.begin();
        log.add("prefix");
    }
    if ((image + 1) % images_per_entry == 0) {
        const int entry = image / images_per_entry, entries = images / images_per_entry;
        if (entries_per_group > 0 && entry % entries_per_group == 0)
            log.add("entry_prefix");
        log.add("entry");
        if (entries_per_group > 0 && (entry == entries - 1 || (entry + 1) % entries_per_group == 0))
            log.add("entry_postfix");
    }
    if (images == number_of(script, "images_processed")) {
        log.add("postfix", INT_MAX); // the last page to be named need not be the job's last
        if (script.writes)
            name_multi_page_list_write(script, log.list,
                                       gen_path({text_of(script, "capture_path_tmp"), log.list}).c_str());
    }
    name_ret_set_int(script, 0);
}

// ---- files with a page's data ----

// A job without metadata has this text in its place, and no file; not even one of an earlier export.
constexpr std::string_view NO_META_DATA = "<NoMetaDataSet></NoMetaDataSet>";

// Every export makes these files anew, one or more for each of many thousands of pages. So nothing waits here
// for the disk: whoever relies on them after a power failure syncs them all at once.
bool write_data_file(const std::string &path, const std::string &text, bool append)
{
    if (text.starts_with(NO_META_DATA))
        return append || clv_unlink(path.c_str()) == 0;
    if (!create_directory_of(path))
        return false;
    int fd = make_file(path, O_WRONLY | (append ? O_APPEND : O_TRUNC));
    FILE *file = fd < 0 ? nullptr : fdopen(fd, "w");
    bool written = file && fputs(text.c_str(), file) >= 0;
    return file && fclose(file) == 0 && written;
}

// Metadata in lines such as <dc:title>Deeds</dc:title> or string "TagArtist" "Lund": those without a value
// go, and of lines for one thing that follow one another all but the first.
std::string given_values(const std::string &text)
{
    if (text.starts_with(NO_META_DATA))
        return text;
    std::string kept, last;
    for (size_t at = 0, end; at < text.size(); at = end) {
        end = std::min(text.find('\n', at), text.size() - 1) + 1;
        const std::string line = text.substr(at, end - at);
        const size_t close = line.find("</");
        const bool is_element = line.starts_with('<') && close != line.npos && close > 0;
        const bool is_tag = line.starts_with("string \"");
        if ((is_element && line[close - 1] == '>') || (is_tag && line.ends_with(" \"\"\n")))
            continue;
        const std::string what = is_element ? line.substr(0, line.find('>'))
                                 : is_tag   ? line.substr(0, line.find("\" \""))
                                            : "";
        if (what.empty() || what != last || what.starts_with("<rdf:"))
            kept += line;
        last = what;
    }
    return kept;
}

// Prints the arguments from `format` on into the file; the first may be a flag: append. Gives the text, too.
// Only the text is made where the script may not write files, and with an empty path.
std::string print_data_file(name_script &script, const char *function, int format, const std::string &path,
                            std::string (*change)(const std::string &text) = nullptr)
{
    bool append = false;
    if (name_stack_get_datatyp(script, format) == NAME_INT)
        append = name_stack_get_int(script, format++) != 0;
    std::string text;
    name_ret_set_int(script, 1);
    if (name_stack_get_datatyp(script, format) != NAME_STRING) {
        name_error_printf(script, "ERROR: %s par %d string expected\n", function, format);
        name_ret_set_int(script, -1);
    } else if (!name_print(script, format, text)) {
        name_ret_set_int(script, -1);
    } else {
        if (change)
            text = change(text);
        if (script.writes && !path.empty() && !write_data_file(path, text, append)) {
            name_error_printf(script, "%s: ERROR write >%s<: %s\n", function, path.c_str(), strerror(errno));
            name_ret_set_int(script, -1);
        }
    }
    return text;
}

bool has_page(const name_script &script)
{
    return !text_of(script, "capture_path_tmp").empty() && !text_of(script, "file_id").empty();
}

std::string info_path(const name_script &script, const std::string &extension)
{
    if (!has_page(script))
        return {};
    return gen_path({text_of(script, "capture_path_tmp"), "info", text_of(script, "file_id")}) + '.' +
           extension;
}

void print_set_data(name_script &script, const char *function, const char *extension,
                    const std::string &variable)
{
    std::string path = info_path(script, extension);
    if (!path.empty())
        name_symtab_put_val(script.symtab, variable + "_file", path);
    name_symtab_put_val(script.symtab, variable + "_string",
                        print_data_file(script, function, 1, path, given_values));
}

void do_printf_meta_data_file(name_script &script)
{
    print_set_data(script, "__func_printf_meta_data_file__", "xmp", "meta_data");
}

void do_printf_tag_data_file(name_script &script)
{
    print_set_data(script, "__func_printf_tag_data_file__", "tag", "tag_data");
}

// Scripts find the path and, since a file may be written piece by piece, its whole text in variables that are
// named after the extension.
void print_named_data(name_script &script, const char *function, int format, const std::string &extension,
                      const std::string &path)
{
    if (!path.empty())
        name_symtab_add_put_val(script.symtab, clv_index_trim_var(extension + "_data_file"), path);
    const bool appends =
        name_stack_get_datatyp(script, format) == NAME_INT && name_stack_get_int(script, format);
    const std::string text = print_data_file(script, function, format, path);
    if (path.empty() || (appends && !script.writes)) // a look keeps no text of thousands of pages
        return;
    if (const auto now = script.writes ? clv_read_file(path.c_str()) : std::optional(text))
        name_symtab_add_put_val(script.symtab, extension + "_data_file_content", *now);
}

void do_printf_info_data_file(name_script &script)
{
    constexpr char NAME[] = "__func_printf_info_data_file__";
    if (!name_check_pars(script, NAME, "s+"))
        return;
    std::string extension = name_stack_get_str(script, 1);
    print_named_data(script, NAME, 2, extension, info_path(script, extension));
}

void do_printf_data_file(name_script &script)
{
    constexpr char NAME[] = "__func_printf_data_file__";
    if (!name_check_pars(script, NAME, "ss+"))
        return;
    std::string extension = name_stack_get_str(script, 2);
    print_named_data(script, NAME, 3, extension,
                     has_page(script) ? name_stack_get_str(script, 1) + '.' + extension : "");
}

// ---- messages at the page ----

void do_image_msg(name_script &script)
{
    if (!name_check_pars(script, "__func_image_msg__", "siss"))
        return;
    if (!script.writes)
        return name_ret_set_int(script, 0);
    const std::string &source = name_stack_get_str(script, 3);
    int error = img_msg_create(script.capture_path, script.image_src, name_stack_get_str(script, 1),
                               name_stack_get_int(script, 2), source, name_stack_get_str(script, 4));
    if (error) {
        name_error_printf(script, "__func_image_msg__: ERROR create message file\n");
    } else {
        ++script.image_msg_count;
        script.has_image_msg = true;
    }
    if (script.log)
        clv_log_print(*script.log, "Image pos %d: %s: %s\n", script.image_pos, script.image_src.c_str(),
                      source.c_str());
    name_ret_set_int(script, error);
}

void do_image_msg_clear_group(name_script &script)
{
    if (!name_check_pars(script, "__func_image_msg_clear_group__", "s"))
        return;
    if (!script.writes)
        return name_ret_set_int(script, 0);
    const std::string &group = name_stack_get_str(script, 1);
    if (img_msg_delete(script.capture_path, script.image_src, group) != 0) {
        if (script.log)
            clv_log_print(*script.log, "Error create msg >%s<\n", group.c_str());
        return name_ret_set_int(script, -1);
    }
    script.has_image_msg = true;
    script.image_msg_count = 0;
    name_ret_set_int(script, 0);
}

// ---- the page's info file ----

void do_info_file_set_var(name_script &script)
{
    bool is_text = name_stack_get_datatyp(script, 2) == NAME_STRING;
    if (!name_check_pars(script, "__func_info_file_set_var__", is_text ? "ss" : "si"))
        return;
    name_var item{name_stack_get_str(script, 1), int64_t{name_stack_get_int(script, 2)}};
    if (is_text)
        item.value = name_stack_get_str(script, 2);
    script.info_file_list.push_back(std::move(item));
    name_ret_set_int(script, 0);
}

void do_info_file_write_vars(name_script &script)
{
    if (!name_check_pars(script, "__func_info_file_write_vars__", "s"))
        return;
    if (!script.writes) {
        script.info_file_list.clear();
        return name_ret_set_int(script, 0);
    }
    const std::string &path = name_stack_get_str(script, 1);
    const bool is_pending = script.info_files && script.info_files->contains(path);
    const std::optional<std::string> there = is_pending          ? script.info_files->at(path)
                                             : script.info_files ? clv_read_file(path.c_str())
                                                                 : std::nullopt;
    auto cfg = there ? kvn_cfg_from_mem(*there) : nullptr;
    if (!cfg) // none yet, or a damaged one
        cfg = kvn_cfg_new(path.c_str(), LOCK_MODE_NONE);
    for (const name_var &item : std::exchange(script.info_file_list, {}))
        if (auto *text = std::get_if<std::string>(&item.value))
            kvn_cfg_id_set_str(cfg->root, item.name, text->c_str());
        else
            kvn_cfg_id_set_int(cfg->root, item.name, static_cast<int32_t>(std::get<int64_t>(item.value)));
    int error = cfg->read_error; // a damaged file stays, to be mended
    if (!error && script.info_files) {
        std::string text = kvn_cfg_write_text(*cfg);
        if (there != text) // a second export changes little
            (*script.info_files)[path] = std::move(text);
    } else if (!error) {
        error = kvn_cfg_write(*cfg);
    }
    if (error)
        name_error_printf(script, "__func_info_file_write_vars__: ERROR %d write >%s<\n", error,
                          path.c_str());
    name_ret_set_int(script, error ? 1 : 0);
}

constexpr name_builtin TABLE[] = {
    {"__func_printf_meta_data_file__", do_printf_meta_data_file},
    {"__func_printf_tag_data_file__", do_printf_tag_data_file},
    {"__func_printf_info_data_file__", do_printf_info_data_file},
    {"__func_printf_data_file__", do_printf_data_file},
    {"__func_image_msg__", do_image_msg},
    {"__func_image_msg_clear_group__", do_image_msg_clear_group},
    {"__func_info_file_set_var__", do_info_file_set_var},
    {"__func_info_file_write_vars__", do_info_file_write_vars},
    {"__func_generate_trace_cmds__", do_generate_trace_cmds},
    {"execute", do_execute},
};

} // namespace

const std::span<const name_builtin> name_output_builtins = TABLE;
