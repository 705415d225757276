#include "naming/name_builtin.h"

#include "foundation/clv_path.h"
#include "naming/name_print.h"

#include <algorithm>

// What a run leaves for its caller: the names to show, the paths and files to check before an export, and the
// texts of files with several pages.

namespace
{

void append_new(std::vector<std::string> &list, const std::string &text)
{
    if (std::find(list.begin(), list.end(), text) == list.end())
        list.push_back(text);
}

// Finalize creates, empties and deletes what the lists name.
bool takes_path(name_script &script, const char *name)
{
    return name_check_pars(script, name, "s") && name_check_path(script, name, name_stack_get_str(script, 1));
}

void do_append_file_check_list(name_script &script)
{
    if (takes_path(script, "__append_file_check_list__"))
        script.file_check_list.push_back(name_stack_get_str(script, 1));
}

void do_append_path_check_list(name_script &script)
{
    if (takes_path(script, "__append_path_check_list__"))
        append_new(script.path_check_list, name_stack_get_str(script, 1));
}

void do_append_path_create_list(name_script &script)
{
    if (takes_path(script, "__append_path_create_list__"))
        append_new(script.path_create_list, name_stack_get_str(script, 1));
}

void do_append_display_list(name_script &script)
{
    if (!name_check_pars(script, "__append_display_list__", "s"))
        return;
    if (!script.display_image_extensions) // the variable loses its extension too
        name_stack_set_str(script, 1, clv_del_file_ext(name_stack_get_str(script, 1)));
    script.display_list.push_back(name_stack_get_str(script, 1));
}

void do_append_mpage_display_list(name_script &script)
{
    if (name_check_pars(script, "__append_mpage_display_list__", "s"))
        script.mpage_display_list.push_back(name_stack_get_str(script, 1));
}

// ---- texts of files with several pages ----

void do_new_multi_page_list(name_script &script)
{
    if (!name_check_pars(script, "__new_multi_page_list__", "si"))
        return;
    bool active = name_stack_get_int(script, 2) != 0;
    name_ret_set_int(script, -name_multi_page_list_new(script, name_stack_get_str(script, 1), active));
}

using add_function = int(name_script &, std::string_view id, std::string_view text, int position);

// Adds the text that the arguments from the format on give.
void add_printed(name_script &script, int format, int position, add_function add)
{
    std::string text;
    bool complete = name_print(script, format, text);
    int error = add(script, name_stack_get_str(script, 1), text, position);
    name_ret_set_int(script, complete && !error ? 1 : -1);
}

void add_at_page(name_script &script, const char *name, add_function add)
{
    const name_sym *page = name_symtab_get(script.symtab, "page_number");
    if (name_check_pars(script, name, "ss+"))
        add_printed(script, 2, page ? static_cast<int>(page->value.number) : 0, add);
}

void add_at_position(name_script &script, const char *name, add_function add)
{
    if (name_check_pars(script, name, "sis+"))
        add_printed(script, 3, name_stack_get_int(script, 2), add);
}

void do_append_multi_page_list(name_script &script)
{
    add_at_page(script, "__append_multi_page_list__", name_multi_page_list_append);
}

void do_append_multi_page_list_pos(name_script &script)
{
    add_at_position(script, "__append_multi_page_list_pos__", name_multi_page_list_append);
}

void do_prepend_multi_page_list(name_script &script)
{
    add_at_page(script, "__prepend_multi_page_list__", name_multi_page_list_prepend);
}

void do_prepend_multi_page_list_pos(name_script &script)
{
    add_at_position(script, "__prepend_multi_page_list_pos__", name_multi_page_list_prepend);
}

void do_write_multi_page_list(name_script &script)
{
    if (!name_check_pars(script, "__write_multi_page_list__", "ss"))
        return;
    const std::string &id = name_stack_get_str(script, 1), &path = name_stack_get_str(script, 2);
    name_ret_set_int(script, script.writes ? -name_multi_page_list_write(script, id, path.c_str()) : 0);
}

constexpr name_builtin TABLE[] = {
    {"__append_display_list__", do_append_display_list},
    {"__append_mpage_display_list__", do_append_mpage_display_list},
    {"__append_file_check_list__", do_append_file_check_list},
    {"__append_path_check_list__", do_append_path_check_list},
    {"__append_path_create_list__", do_append_path_create_list},
    {"__new_multi_page_list__", do_new_multi_page_list},
    {"__append_multi_page_list__", do_append_multi_page_list},
    {"__append_multi_page_list_pos__", do_append_multi_page_list_pos},
    {"__prepend_multi_page_list__", do_prepend_multi_page_list},
    {"__prepend_multi_page_list_pos__", do_prepend_multi_page_list_pos},
    {"__write_multi_page_list__", do_write_multi_page_list},
};

} // namespace

const std::span<const name_builtin> name_list_builtins = TABLE;
