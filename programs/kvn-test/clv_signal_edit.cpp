/*
 * Shows a file of signal descriptions as a table with a search field, lets the user change texts
 * and flags in place, and writes the list back to the file it came from. The vector signals is the
 * list that counts: a cell's handler calls change(), which edits it by name and hands the whole
 * list to the table again. Loading, from the button or from main_signal_edit(), goes through
 * clv_signal_edit_set_list(), which replaces path, signals and table together. Edits stay in
 * memory until save() writes them.
 */
#include "clv_signal_edit.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_top.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/record_table.h"
#include "dialog/typed_cell.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "hotkeys/signal_description.h"
#include "platform/name_beside.h"
#include "script/signal_properties.h"

#include <algorithm>

namespace
{

struct clv_signal_edit {
    explicit clv_signal_edit(GtkWidget *self);

    GtkWidget *const self;
    // The file of the last list that was read. Empty until then, and save() does nothing while it
    // is.
    std::string path;
    std::vector<signal_description> signals; // by name
    // columns() runs while this member is still being built, so it may store the editor's address
    // in its handlers but must not touch the table. Those handlers keep that address, so the
    // struct has to stay where it was made.
    record_table<signal_description> table{columns(), &signal_description::name, &signal_description::name};

    std::vector<record_column<signal_description>> columns();
    record_column<signal_description> text_column(const char *title, std::string signal_description::*text);
    record_column<signal_description> flag_column(const char *title, unsigned flag);
    void change(const std::string &name, const std::function<void(signal_description &signal)> &how);
    void tell_failure(const char *file);
    void load();
    void save();
};

// Takes a pointer to member, so one function serves each int field. The first function gives the
// cell's text, the second the plain number.
record_column<signal_description> number_column(const char *title, int signal_description::*number)
{
    return {title, 50, [number](const signal_description &signal) { return std::to_string(signal.*number); },
            [number](const signal_description &signal) { return signal.*number; }};
}

record_column<signal_description> clv_signal_edit::flag_column(const char *title, unsigned flag)
{
    return {title,
            50,
            {},
            [flag](const signal_description &signal) { return (signal.flags & flag) != 0; },
            {},
            [flag](const signal_description &signal) { return (signal.flags & flag) != 0; },
            [this, flag](const signal_description &signal) {
                change(signal.name, [flag](signal_description &its) { its.flags ^= flag; });
            }};
}

record_column<signal_description> clv_signal_edit::text_column(const char *title,
                                                               std::string signal_description::*text)
{
    GtkCellRenderer *cell = gtk_cell_renderer_text_new();
    g_object_set(cell, "editable", TRUE, "ellipsize", PANGO_ELLIPSIZE_END, nullptr);
    // What the C callback needs to know: the editor and the field that the column shows. A lambda
    // turned into a function pointer cannot capture them, so they travel as the signal's data.
    struct edited {
        clv_signal_edit *editor;
        std::string signal_description::*text;
    };
    g_signal_connect_data(
        cell, "edited", G_CALLBACK(+[](GtkCellRendererText *, const char *, const char *typed, edited *its) {
            // The row is taken from the table's selection, not from the path that GTK passes. With
            // nothing selected the typed text is dropped.
            if (const signal_description *signal = its->editor->table.selected())
                its->editor->change(
                    signal->name, [=, now = std::string(typed)](auto &changed) { changed.*its->text = now; });
        }),
        new edited{this, text}, [](gpointer data, GClosure *) { delete static_cast<edited *>(data); },
        GConnectFlags(0));
    typed_cell_keep(cell);
    record_column<signal_description> column{title, 140, text};
    column.cell = cell;
    column.show = [text](GtkCellRenderer *its, const signal_description &signal) {
        g_object_set(its, "text", (signal.*text).c_str(), nullptr);
    };
    return column;
}

std::vector<record_column<signal_description>> clv_signal_edit::columns()
{
    using signal = signal_description;
    // The flag and text columns lead to change(); the others have no handler here. The name must
    // stay fixed in any case, since change() finds the record by it and the list is sorted by it.
    return {
        {lang_get_string("signal-edit", "Signal"), 260, &signal::name},
        flag_column(lang_get_string("signal-edit", "User"), SIGNAL_FOR_USERS),
        flag_column(lang_get_string("signal-edit", "Record"), SIGNAL_CAN_BE_RECORDED),
        text_column(lang_get_string("signal-edit", "Button Text"), &signal::button_text),
        text_column(lang_get_string("signal-edit", "Tooltip Text"), &signal::tooltip_text),
        text_column(lang_get_string("signal-edit", "Button Group"), &signal::button_group),
        text_column(lang_get_string("signal-edit", "Tooltip Group"), &signal::tooltip_group),
        {lang_get_string("signal-edit", "App"), 70,
         [](const signal &its) { return std::string(kvn_script_app_id_to_str(its.app)); }},
        {lang_get_string("signal-edit", "Icon"), 80, &signal::icon},
        number_column(lang_get_string("signal-edit", "Default Active"), &signal::default_active),
        number_column(lang_get_string("signal-edit", "Active"), &signal::active),
        number_column(lang_get_string("signal-edit", "Default Sensitive"), &signal::default_sensitive),
        number_column(lang_get_string("signal-edit", "Typ"), &signal::typ),
        {lang_get_string("signal-edit", "States"), 50,
         [](const signal &its) { return std::to_string(its.states); }},
        number_column(lang_get_string("signal-edit", "Key"), &signal::key),
        number_column(lang_get_string("signal-edit", "Modifier"), &signal::modifier),
        {lang_get_string("signal-edit", "Flags"), 50,
         [](const signal &its) { return std::to_string(its.flags); }},
    };
}

clv_signal_edit::clv_signal_edit(GtkWidget *widget) : self(widget)
{
    gtk_box_set_spacing(GTK_BOX(self), 4);
    gtk_box_pack_start(GTK_BOX(self), table.search_new(), FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), table.scrolled, TRUE, TRUE, 0);
    GtkWidget *buttons = gtk_hbox_new(FALSE, 4);
    clv_box_add_button(buttons, lang_get_string("signal-edit", "_Load list"), nullptr, [this] { load(); });
    clv_box_add_button(buttons, lang_get_string("signal-edit", "_Save list"), nullptr, [this] { save(); });
    gtk_box_pack_start(GTK_BOX(self), buttons, FALSE, FALSE, 0);
}

// Applies `how` to each signal of that name, so records with the same name are changed together.
// An unknown name changes nothing, though the table is still filled again.
void clv_signal_edit::change(const std::string &name,
                             const std::function<void(signal_description &signal)> &how)
{
    for (signal_description &signal : signals)
        if (signal.name == name)
            how(signal);
    table.set(signals);
}

void clv_signal_edit::tell_failure(const char *file)
{
    const std::string text =
        std::string(lang_get_string("signal-edit", "The file cannot be read or written:")) + "\n" + file;
    clv_status_msg(self, icon_get("dlg_error"), text.c_str());
}

void clv_signal_edit::load()
{
    const auto parts = clv_split_path_file(path);
    // The dialog opens at the file that is loaded now. An empty answer means that none was chosen,
    // and the list stays. After a successful load, path names the new file, so the next save goes
    // there.
    const std::string chosen = file_sel_read(
        self, lang_get_string("signal-edit", "Select Signal File"), parts.directory.c_str(),
        parts.file.c_str(),
        {file_filter_of(lang_get_string("signal-edit", "Korvane signal description (*.kvn-signals)"))});
    if (!chosen.empty() && !clv_signal_edit_set_list(self, chosen.c_str()))
        tell_failure(chosen.c_str());
}

void clv_signal_edit::save()
{
    if (path.empty())
        return;
    // The copy has to come before the write, while the file still holds the former list. If the
    // write fails, signals is untouched and saving can be tried again.
    clv_copy_file(path.c_str(), name_beside(path, "", ".bak").c_str());
    if (signal_descriptions_write(signals, path.c_str()) != 0)
        tell_failure(path.c_str());
}

} // namespace

GtkWidget *clv_signal_edit_new()
{
    // The static makes the type once, on the first call; later editors use the same one.
    static const GType type = widget_class<clv_signal_edit>("ClvSignalEdit", GTK_TYPE_VBOX);
    return widget_new(type);
}

bool clv_signal_edit_set_list(GtkWidget *editor, const char *path)
{
    // Reading goes into a local list first. A file that fails leaves path, signals and table as
    // they were, so a later save cannot put the old list under the new name.
    auto signals = signal_descriptions_read(path);
    if (!signals)
        return false;
    std::sort(signals->begin(), signals->end(), [](const auto &a, const auto &b) { return a.name < b.name; });
    clv_signal_edit &self = members<clv_signal_edit>(editor);
    self.path = path;
    self.signals = std::move(*signals);
    self.table.set(self.signals);
    return true;
}

int main_signal_edit(int argc, char **argv)
{
    GtkWidget *top = clv_top_new(1024, 600), *editor = clv_signal_edit_new();
    gtk_widget_set_name(top, "ClvSignalEditTop");
    gtk_container_add(GTK_CONTAINER(top), editor);
    on_signal(top, "destroy", gtk_main_quit);
    // An unreadable file is reported on the terminal, and the window opens all the same with an
    // empty list. Another file can then be picked with the load button.
    if (argc > 1 && !clv_signal_edit_set_list(editor, argv[1]))
        fprintf(stderr, "signal-edit: >%s< cannot be read\n", argv[1]);
    gtk_window_resize(GTK_WINDOW(top), 1024, 600);
    gtk_widget_show_all(top);
    gtk_main();
    return 0;
}
