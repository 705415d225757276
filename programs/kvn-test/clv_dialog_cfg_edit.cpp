#include "clv_dialog_cfg_edit.h"
#include "clv_cfg_edit.h"

#include "config/cfg.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_dialog.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

namespace
{

struct clv_dialog_cfg_edit {
    explicit clv_dialog_cfg_edit(GtkWidget *self);

    void load();
    void create();
    void save(bool ask_name);
    void edits(const std::string &path, const char *done); // from now on; empty: a new file
    void show_error(const char *format, const std::string &path);

    GtkWidget *self, *edit;
    std::string file;                 // empty: none yet
    std::optional<std::string> saved; // what it held when it was loaded or saved
};

clv_dialog_cfg_edit::clv_dialog_cfg_edit(GtkWidget *self_) : self(self_), edit(clv_cfg_edit_new())
{
    gtk_widget_set_name(self, "dialog_cfg_edit");
    clv_dialog_set_title(self, lang_get_string("dialog_cfg_edit", "DialogCfgEdit"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    clv_dialog_set_policy(self, DIALOG_NO_ESCAPE | DIALOG_ASK_ON_DELETE);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), edit, TRUE, TRUE, 0);
    gtk_widget_show(edit);

    const auto add = [this](const char *label, const char *tooltip, std::function<void()> clicked) {
        return clv_dialog_add_button(self, nullptr, label, tooltip, std::move(clicked));
    };
    gtk_widget_grab_focus(add(lang_get_string("common", "_Load"), nullptr, [this] { load(); }));
    add(lang_get_string("common", "_New"), nullptr, [this] { create(); });
    add(lang_get_string("common", "_Save"), nullptr, [this] { save(file.empty()); });
    add(lang_get_string("common", "Save _as"), nullptr, [this] { save(true); });
    add(lang_get_string("common", "_Close"), lang_get_string("common", "Close this window"),
        [this] { clv_dialog_cancel(self); });
}

void clv_dialog_cfg_edit::edits(const std::string &path, const char *done)
{
    file = path;
    saved = path.empty() ? std::nullopt : clv_read_file(path.c_str());
    clv_dialog_set_changed(self, false);
    clv_dialog_set_status_line(self, LINE_DEFAULT, clv_strdup_printf(done, path.c_str()).c_str());
}

void clv_dialog_cfg_edit::show_error(const char *format, const std::string &path)
{
    clv_status_msg(self, icon_get("dlg_error"), clv_strdup_printf(format, path.c_str()).c_str());
}

void clv_dialog_cfg_edit::load()
{
    if (!clv_dialog_check_discard(self))
        return;
    const path_parts at = clv_split_path_file(file);
    const std::string path = file_sel_read(self, lang_get_string("dialog_cfg_edit", "Load"),
                                           at.directory.c_str(), at.file.c_str());
    if (path.empty())
        return;
    if (clv_cfg_edit_load(edit, path.c_str()))
        return edits(path, "%s");
    edits("", "");
    show_error(
        lang_get_string_fmt("dialog_cfg_edit", "The file\n%s\ncannot be read, or is no settings file."),
        path);
}

void clv_dialog_cfg_edit::create()
{
    if (!clv_dialog_check_discard(self))
        return;
    clv_cfg_edit_create(edit);
    edits("", "");
}

void clv_dialog_cfg_edit::save(bool ask_name)
{
    if (clv_cfg_edit_is_empty(edit))
        return clv_dialog_set_status_line(self, LINE_WARNING,
                                          lang_get_string("dialog_cfg_edit", "There is nothing to save."));
    if (!clv_cfg_edit_is_valid(edit))
        return clv_dialog_set_status_line(
            self, LINE_ERROR,
            lang_get_string("dialog_cfg_edit",
                            "The value in red does not fit the type of its item. Nothing was saved."));
    const path_parts at = clv_split_path_file(file);
    const std::string path = ask_name ? file_sel_write(self, lang_get_string("dialog_cfg_edit", "Save as"),
                                                       at.directory.c_str(), at.file.c_str())
                                      : file;
    if (path.empty())
        return;
    // A running program may have written it, too.
    const char *lost = lang_get_string(
        "dialog_cfg_edit", "Another program has changed the file since it was loaded. Replace its changes?");
    if (!ask_name && saved != clv_read_file(path.c_str()) &&
        !clv_yes_no(self, lost, {.icon = icon_get("dlg_warning")}))
        return;
    switch (clv_cfg_edit_save(edit, path.c_str())) {
    case CFG_OK: edits(path, lang_get_string_fmt("dialog_cfg_edit", "Saved: %s")); break;
    case CFG_LOCKED:
        show_error(lang_get_string_fmt("dialog_cfg_edit",
                                       "Another program is using the file\n%s\nNothing was saved."),
                   path);
        break;
    case CFG_NOT_READ:
        show_error(lang_get_string_fmt("dialog_cfg_edit",
                                       "The file\n%s\nis no settings file, and has not been replaced."),
                   path);
        break;
    default:
        show_error(
            lang_get_string_fmt("dialog_cfg_edit", "The file\n%s\ncannot be written. Nothing was saved."),
            path);
    }
}

} // namespace

GType clv_dialog_cfg_edit_get_type()
{
    static const GType type = widget_class<clv_dialog_cfg_edit>("ClvDialogCfgEdit", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_dialog_cfg_edit_new() { return widget_new(clv_dialog_cfg_edit_get_type()); }
