#include "naming/name_builtin.h"

#include "platform/replace_file.h"

#include <algorithm>

// The pages of the files that outside programs join (name_mpage_join.h): the script's unnamed PDF, and any
// number of named PDFs and of other files.

namespace
{

using joins = std::vector<name_mpage_join>;

// `types` names every argument that the call may have; the first `least` it must have.
bool check_pars(name_script &script, const char *name, size_t least, std::string_view types)
{
    size_t given = static_cast<size_t>(name_stack_count(script));
    return name_check_pars(script, name, types.substr(0, std::max(least, given)));
}

joins::iterator find(joins &lists, const std::string &id)
{
    return std::find_if(lists.begin(), lists.end(), [&](const name_mpage_join &row) { return row.id == id; });
}

// The list of the call's first argument. Null, reported, when that is empty.
name_mpage_join *find_or_add(name_script &script, joins &lists, const char *name, bool print)
{
    const std::string &id = name_stack_get_str(script, 1);
    if (id.empty()) {
        name_error_printf(script, "%s: ERROR no name\n", name);
        name_ret_set_int(script, -1);
        return nullptr;
    }
    if (auto list = find(lists, id); list != lists.end())
        return &*list;
    name_mpage_join &list = lists.emplace_back();
    list.id = id;
    list.print = print;
    return &list;
}

// The page's file is that argument. Its source may follow; else it is the page's image.
void add_page(name_script &script, name_mpage_join &join, int argument)
{
    const name_sym *number = name_symtab_get(script.symtab, "page_number");
    const name_sym *image = name_symtab_get(script.symtab, "image_src_org");
    bool has_source = name_stack_count(script) > argument;
    join.pages.push_back({number ? static_cast<int>(number->value.number) : 0,
                          name_stack_get_str(script, argument),
                          has_source ? name_stack_get_str(script, argument + 1)
                          : image    ? image->text
                                     : ""});
    name_ret_set_int(script, 0);
}

void add_named_page(name_script &script, joins &lists, const char *name)
{
    if (!check_pars(script, name, 2, "sss"))
        return;
    if (name_mpage_join *list = find_or_add(script, lists, name, true))
        add_page(script, *list, 2);
}

void write_list(name_script &script, joins &lists, const char *name,
                int (*print)(name_mpage_join &, FILE *, bool))
{
    if (!name_check_pars(script, name, "ss"))
        return;
    if (!script.writes)
        return name_ret_set_int(script, 0);
    const std::string &id = name_stack_get_str(script, 1), &path = name_stack_get_str(script, 2);
    auto list = find(lists, id);
    auto write = [&](FILE *out) { return print(*list, out, false); };
    bool written = list != lists.end() && replace_file(path.c_str(), write) == REPLACE_OK;
    if (!written)
        name_error_printf(script, "%s: ERROR write >%s< to >%s<\n", name, id.c_str(), path.c_str());
    name_ret_set_int(script, written ? 0 : -1);
}

// ---- the unnamed PDF ----

void do_pdftk_mpage_prefix(name_script &script)
{
    if (!name_check_pars(script, "__pdftk_mpage_prefix__", "ssss"))
        return;
    name_mpage_join &join = script.pdftk_mpage;
    join.program = name_stack_get_str(script, 1);
    join.temp_dir = name_stack_get_str(script, 2);
    join.result_file = name_stack_get_str(script, 3);
    join.script = name_stack_get_str(script, 4);
    name_ret_set_int(script, 0);
}

void do_pdftk_mpage_entry(name_script &script)
{
    if (check_pars(script, "__pdftk_mpage_entry__", 1, "ss"))
        add_page(script, script.pdftk_mpage, 1);
}

void do_pdftk_mpage_postfix(name_script &script)
{
    if (!name_check_pars(script, "__pdftk_mpage_postfix__", "s"))
        return;
    script.pdftk_mpage.script = name_stack_get_str(script, 1);
    name_ret_set_int(script, 0);
}

// ---- named PDFs ----

void do_pdftk_mpage_list_prefix(name_script &script)
{
    constexpr char NAME[] = "__pdftk_mpage_list_prefix__";
    if (!check_pars(script, NAME, 5, "sssssii"))
        return;
    name_mpage_join *list = find_or_add(script, script.pdftk_mpage_lists, NAME, false);
    if (!list)
        return;
    list->program = name_stack_get_str(script, 2);
    list->temp_dir = name_stack_get_str(script, 3);
    list->result_file = name_stack_get_str(script, 4);
    list->script = name_stack_get_str(script, 5);
    list->final_call = name_stack_count(script) < 6 || name_stack_get_int(script, 6) != 0;
    list->print = name_stack_get_int(script, 7) != 0;
    name_ret_set_int(script, 0);
}

void do_pdftk_mpage_list_entry(name_script &script)
{
    add_named_page(script, script.pdftk_mpage_lists, "__pdftk_mpage_list_entry__");
}

void do_pdftk_mpage_list_print(name_script &script)
{
    write_list(script, script.pdftk_mpage_lists, "__pdftk_mpage_list_print__", pdftk_mpage_list_print);
}

// ---- other named files ----

void do_mpage_list_prefix(name_script &script)
{
    constexpr char NAME[] = "__mpage_list_prefix__";
    if (!check_pars(script, NAME, 6, "ssssssi"))
        return;
    name_mpage_join *list = find_or_add(script, script.mpage_lists, NAME, false);
    if (!list)
        return;
    list->program = name_stack_get_str(script, 2);
    list->options = name_stack_get_str(script, 3);
    list->temp_dir = name_stack_get_str(script, 4);
    list->result_file = name_stack_get_str(script, 5);
    list->script = name_stack_get_str(script, 6);
    list->print = name_stack_get_int(script, 7) != 0;
    name_ret_set_int(script, 0);
}

void do_mpage_list_entry(name_script &script)
{
    add_named_page(script, script.mpage_lists, "__mpage_list_entry__");
}

void do_mpage_list_print(name_script &script)
{
    write_list(script, script.mpage_lists, "__mpage_list_print__", mpage_list_list_print);
}

void do_list_postfix(name_script &script) // called after the last page; there is nothing left to do
{
    if (name_check_pars(script, "__mpage_list_postfix__", "ss"))
        name_ret_set_int(script, 0);
}

constexpr name_builtin TABLE[] = {
    {"__pdftk_mpage_prefix__", do_pdftk_mpage_prefix},
    {"__pdftk_mpage_entry__", do_pdftk_mpage_entry},
    {"__pdftk_mpage_postfix__", do_pdftk_mpage_postfix},
    {"__pdftk_mpage_list_prefix__", do_pdftk_mpage_list_prefix},
    {"__pdftk_mpage_list_entry__", do_pdftk_mpage_list_entry},
    {"__pdftk_mpage_list_postfix__", do_list_postfix},
    {"__pdftk_mpage_list_print__", do_pdftk_mpage_list_print},
    {"__mpage_list_prefix__", do_mpage_list_prefix},
    {"__mpage_list_entry__", do_mpage_list_entry},
    {"__mpage_list_postfix__", do_list_postfix},
    {"__mpage_list_print__", do_mpage_list_print},
};

} // namespace

const std::span<const name_builtin> name_join_builtins = TABLE;
