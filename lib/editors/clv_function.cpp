#include "editors/clv_function.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_dialog.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/record_table.h"
#include "dialog/table_menu.h"
#include "editors/clv_function_edit.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "naming/function_file.h"

#include <algorithm>
#include <optional>

namespace
{

constexpr char EXTENSION[] = ".kvn-function";

struct function_row {
    size_t place; // among the functions
    std::string name, prompt;
    int in_use;
    function_rights rights;
};

std::vector<record_column<function_row>> columns()
{
    return {
        {.title = lang_get_string("function", "Function name"), .width = 160, .text = &function_row::name},
        {.title = lang_get_string("function", "Prompt"),
         .width = 160,
         .text = &function_row::prompt,
         .expands = true},
        {.title = lang_get_string("function", "Data type"),
         .width = 80,
         .text = [](const function_row &) { return lang_get_string("function", "String"); }},
        {.title = lang_get_string("function", "Editable"),
         .width = 60,
         .checked = [](const function_row &row) { return row.rights.edit; }},
        {.title = lang_get_string("function", "Removable"),
         .width = 60,
         .checked = [](const function_row &row) { return row.rights.remove; }},
        {.title = lang_get_string("function", "In use"),
         .width = 60,
         .text = [](const function_row &row) { return std::to_string(row.in_use); },
         .number = &function_row::in_use},
    };
}

struct clv_function {
    explicit clv_function(GtkWidget *self);
    void add_buttons();
    void fill_menu(GtkMenuShell *menu);

    void fill();
    void show_buttons() const;
    bool may_edit() const { return may(&function_rights::edit); }
    bool may_remove() const { return may(&function_rights::remove); }
    bool may(bool function_rights::*right) const
    {
        const function_row *row = table.selected();
        return row && (global_prop.debug_flags & DEBUG_FUNCTION_EDITOR || row->rights.*right);
    }
    int used(const std::string &name) const { return in_use.contains(name) ? in_use.at(name) : 0; }

    void edit();
    void edit(std::optional<size_t> place, const clv_index_entry *shown);
    void take(std::optional<size_t> &place, clv_index_entry function);
    void remove();
    void import_file();
    void export_file();
    void make_known(const clv_index_entry &function, const std::string &old_name) const;
    void forget(const std::string &name) const;
    void clear();
    void set_changed();
    void tell(const char *icon, const char *text) const { clv_status_msg(self, icon_get(icon), text); }

    GtkWidget *self;
    record_table<function_row> table{columns(), &function_row::name, &function_row::name};
    GtkWidget *edit_button = nullptr, *export_button = nullptr, *remove_button = nullptr;
    GtkWidget *dialog = nullptr;

    clv_index_list functions;
    std::map<std::string, int> in_use;
    std::shared_ptr<clv_index_list> variables = std::make_shared<clv_index_list>();
    bool changed = false;
    std::string unreadable; // a functions file that holds what is not shown: it is not written over
    const bool exports = global_prop.debug_flags & DEBUG_FUNCTION_EDITOR ||
                         kvn_env_cfg_get_int("KvnProperties.FunctionImportExport", 0);
};

// ---- the panel ----

clv_function::clv_function(GtkWidget *self_) : self(self_)
{
    GtkBox *box = GTK_BOX(self);
    gtk_box_set_spacing(box, 6);
    gtk_box_pack_start(box, table.search_new(), FALSE, FALSE, 0);
    gtk_box_pack_start(box, table.scrolled, TRUE, TRUE, 0);
    add_buttons();
    table.sort_by(0);
    gtk_container_foreach(
        GTK_CONTAINER(self), [](GtkWidget *child, gpointer) { gtk_widget_show_all(child); }, nullptr);

    on_signal(table.selection(), "changed", [this] { show_buttons(); });
    on_signal(table.view(), "row-activated", [this] { edit(); });
    on_table_menu(table.view(), [this](GtkMenuShell *menu) { fill_menu(menu); });
    show_buttons();
}

void clv_function::add_buttons()
{
    GtkWidget *row = gtk_hbox_new(FALSE, 2);
    gtk_box_pack_end(GTK_BOX(self), row, FALSE, FALSE, 0);
    // Alt and the first letter press it.
    const auto add = [row](const char *label, std::function<void()> clicked, const char *tooltip = nullptr) {
        return clv_box_add_button(row, ("_" + std::string(label)).c_str(), tooltip, std::move(clicked));
    };
    add(lang_get_string("function", "New"), [this] { edit({}, nullptr); });
    edit_button = add(lang_get_string("function", "Edit"), [this] { edit(); });
    if (exports)
        export_button = clv_box_add_button(row, lang_get_string("function", "Export"), nullptr,
                                           [this] { export_file(); });
    add(lang_get_string("function", "Import"), [this] { import_file(); });
    remove_button = add(lang_get_string("function", "Remove"), [this] { remove(); });
    add(
        lang_get_string("job", "Test"), [this] { g_signal_emit_by_name(self, "function-index-test"); },
        lang_get_string("job", "Index test"));
}

void clv_function::fill_menu(GtkMenuShell *menu)
{
    const auto add = [menu](const char *label, bool possible, std::function<void()> act) {
        GtkWidget *item = gtk_menu_item_new_with_label(label);
        gtk_widget_set_sensitive(item, possible);
        on_signal(item, "activate", std::move(act));
        gtk_menu_shell_append(menu, item);
    };
    add(lang_get_string("function", "New"), true, [this] { edit({}, nullptr); });
    add(lang_get_string("function", "Edit"), may_edit(), [this] { edit(); });
    if (exports) {
        gtk_menu_shell_append(menu, gtk_separator_menu_item_new());
        add(lang_get_string("function", "Export"), table.selected(), [this] { export_file(); });
    }
    add(lang_get_string("function", "Import"), true, [this] { import_file(); });
    gtk_menu_shell_append(menu, gtk_separator_menu_item_new());
    add(lang_get_string("function", "Remove"), may_remove(), [this] { remove(); });
}

void clv_function::fill()
{
    std::vector<function_row> rows;
    for (const clv_index_entry &function : functions) {
        const int uses = used(function.func);
        rows.push_back({rows.size(), function.func, function.prompt, uses,
                        function_get_locked_flags(function, uses != 0)});
    }
    table.set(std::move(rows));
    show_buttons();
}

void clv_function::show_buttons() const
{
    gtk_widget_set_sensitive(edit_button, may_edit());
    gtk_widget_set_sensitive(remove_button, may_remove());
    if (export_button)
        gtk_widget_set_sensitive(export_button, table.selected() != nullptr);
}

void clv_function::set_changed()
{
    changed = true;
    if (dialog)
        clv_dialog_set_changed(dialog, true);
}

// ---- writing functions ----

void clv_function::edit()
{
    if (!may_edit())
        return;
    const size_t place = table.selected()->place;
    const clv_index_entry shown = functions[place];
    edit(place, &shown);
}

// Without a place it is a new one, which may begin as another one.
void clv_function::edit(std::optional<size_t> place, const clv_index_entry *shown)
{
    GtkWidget *editor = clv_function_edit_new();
    clv_function_edit_set_mode(editor, !place                              ? FUNCTION_NEW
                                       : used(functions[*place].func) != 0 ? FUNCTION_IN_USE
                                                                           : FUNCTION_NOT_IN_USE);
    clv_function_edit_set_index_list(editor, variables);
    if (shown)
        clv_function_edit_set_entry(editor, *shown);
    else
        clv_function_edit_set_wise(editor, FUNCTION_NEW_WISE);
    if (shown && !place)
        clv_function_edit_set_changed(editor, true); // it can be taken as it is
    on_signal(editor, "save-function", [&] { take(place, clv_function_edit_get_entry(editor)); });

    clv_dialog_run_with_toplevel(editor, self, true);
    if (!is_gone(self))
        gtk_widget_grab_focus(GTK_WIDGET(table.view()));
}

// A new function gets its place with the first save.
void clv_function::take(std::optional<size_t> &place, clv_index_entry function)
{
    if (!place) {
        place = functions.size();
        functions.emplace_back();
    }
    make_known(function, functions[*place].func);
    const std::string name = function.func;
    functions[*place] = std::move(function);
    set_changed();
    fill();
    if (!table.select(name)) { // it is not what was searched for
        table.clear_search();
        table.select(name);
    }
}

void clv_function::remove()
{
    if (!may_remove())
        return;
    const auto removed = functions.begin() + static_cast<ptrdiff_t>(table.selected()->place);
    forget(removed->func);
    functions.erase(removed);
    set_changed();
    fill();
}

// ---- the list that others use, too ----

auto named(const std::string &name)
{
    return [name](const clv_index_entry &entry) {
        return entry.data_typ == INDEX_STRING_FUNCTION && clv_str_same(entry.func, name);
    };
}

void clv_function::make_known(const clv_index_entry &function, const std::string &old_name) const
{
    const auto known = std::ranges::find_if(*variables, named(old_name));
    if (known != variables->end())
        *known = function;
    else
        variables->push_back(function);
}

void clv_function::forget(const std::string &name) const { std::erase_if(*variables, named(name)); }

void clv_function::clear()
{
    for (const clv_index_entry &function : functions)
        forget(function.func);
    functions.clear();
}

// ---- files ----

void clv_function::import_file()
{
    const std::string path = file_sel_read(
        self, lang_get_string("function", "Select KVN Function File"), KVN_ENV.path_custom_functions.c_str(),
        nullptr, {file_filter_of(lang_get_string("function", "Korvane function file (*.kvn-function)"))});
    if (path.empty())
        return;
    clv_index_list imported;
    if (clv_index_list_read_file(imported, path, FUNCTION_LIST) || imported.empty())
        return tell("dlg_error", lang_get_string("job", "ERROR: open functions file"));
    for (const clv_index_entry &function : imported)
        if (!is_gone(self))
            edit({}, &function);
}

void clv_function::export_file()
{
    const function_row *row = table.selected();
    if (!row)
        return;
    clv_index_list exported = {functions[row->place]};
    const std::string &name = row->name;
    const bool is_file_name = !name.empty() && name.front() != '.' && name.find('/') == name.npos;
    if (!is_file_name ||
        clv_index_list_write_file(exported, gen_path({KVN_ENV.path_custom_functions, name + EXTENSION}),
                                  FUNCTION_LIST))
        return tell("dlg_error", lang_get_string("function", "ERROR: Export function"));
    tell("dlg_info", lang_get_string("function", "Export succesfull"));
}

void add_signal(GtkWidgetClass *klass)
{
    g_signal_new("function-index-test", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

clv_function &self_of(GtkWidget *panel) { return members<clv_function>(panel); }

} // namespace

GType clv_function_get_type()
{
    static const GType type = widget_class<clv_function>("ClvFunction", GTK_TYPE_VBOX, add_signal);
    return type;
}

GtkWidget *clv_function_new() { return widget_new(clv_function_get_type()); }

void clv_function_set_dialog(GtkWidget *panel, GtkWidget *dialog) { self_of(panel).dialog = dialog; }

void clv_function_set_index_list(GtkWidget *panel, std::shared_ptr<clv_index_list> variables)
{
    clv_function &self = self_of(panel);
    self.variables = variables ? std::move(variables) : std::make_shared<clv_index_list>();
    for (const clv_index_entry &function : self.functions)
        self.make_known(function, function.func);
}

bool clv_function_read_file(GtkWidget *panel, const std::string &path, bool is_file)
{
    clv_function &self = self_of(panel);
    bool is_damaged = false; // so that what the job uses can be removed
    if (!is_file) {
        self.clear();
        self.in_use.clear();
        self.unreadable.clear();
        is_damaged = function_file_read_used(self.in_use, gen_path({path, "used-var"})) == 2;
    }
    const size_t before = self.functions.size();
    const std::string file = is_file ? path : gen_path({path, "functions"});
    const bool done = function_file_read(self.functions, file) == 0;
    for (size_t i = before; i < self.functions.size(); ++i)
        self.make_known(self.functions[i], self.functions[i].func);
    self.changed = self.changed && is_file; // what was not written yet is still there
    self.fill();

    if (!done && clv_exists(file.c_str())) {
        if (self.unreadable.empty())
            self.unreadable = file;
        self.tell("dlg_error", lang_get_string("job", "ERROR: open functions file"));
    } else if (is_damaged) {
        self.tell("dlg_error", lang_get_string("job", "ERROR: open used var list file"));
    }
    return done;
}

bool clv_function_write_file(GtkWidget *panel, const std::string &directory)
{
    clv_function &self = self_of(panel);
    const std::string path = gen_path({directory, "functions"});
    if (path == self.unreadable || function_file_write(self.functions, path)) {
        self.tell("dlg_error", lang_get_string("job", "ERROR: open functions file"));
        return false;
    }
    self.changed = false;
    return true;
}

void clv_function_renew_use(GtkWidget *panel, const std::string &directory)
{
    clv_function &self = self_of(panel);
    self.in_use.clear();
    function_file_read_used(self.in_use, gen_path({directory, "used-var"}));
    self.fill();
}

bool clv_function_is_changed(GtkWidget *panel) { return self_of(panel).changed; }

void clv_function_clr(GtkWidget *panel)
{
    clv_function &self = self_of(panel);
    self.table.clear_search();
    self.clear();
    self.fill();
}
