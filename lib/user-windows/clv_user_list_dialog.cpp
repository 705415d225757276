/*
 * Builds the window for managing users: a notebook with the user list on one page and the rights
 * of the groups on the other, above a row of buttons. Both pages report edits to one handler,
 * which marks the dialog as changed, and one save writes both files. The two files are set after
 * the dialog is created and before it runs, and a failed read ends up in the status line. The
 * entry point at the end does this in order for the lists in use, then has the rights read again
 * and tells the other windows.
 */
#include "user-windows/clv_user_list_dialog.h"

#include "commands/signal_hook.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "user-windows/clv_modes.h"
#include "user-windows/clv_user_list.h"
#include "users/modes.h"

namespace
{

// The callbacks made in the constructor keep `this`, so the object has to stay where it was built
// for as long as the dialog and its pages can call them.
struct clv_user_list_dialog {
    explicit clv_user_list_dialog(GtkWidget *self);
    void changed() const;
    void save();
    bool told(bool is_read, const char *file) const;

    // Initialised in this order: `self` comes first because the callbacks given to the two pages
    // use it as soon as a page reports a change.
    GtkWidget *const self, *const users, *const modes;
};

clv_user_list_dialog &self_of(GtkWidget *dialog) { return members<clv_user_list_dialog>(dialog); }

clv_user_list_dialog::clv_user_list_dialog(GtkWidget *self_)
    : self(self_),
      users(clv_user_list_new([this] { changed(); })),
      modes(clv_modes_new([this] { changed(); }))
{
    clv_dialog_set_title(self, lang_get_string("user-list", "User management"));
    clv_dialog_set_policy(self, DIALOG_ASK_ON_DELETE);
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);

    GtkWidget *book = gtk_notebook_new();
    g_object_set(book, "homogeneous", TRUE, "scrollable", TRUE, nullptr);
    // The users page is appended first, so it is the one the notebook starts with, and the user
    // buttons match it without being set here.
    for (const auto &[page, title] : {std::pair{users, lang_get_string("user-list", "User")},
                                      std::pair{modes, lang_get_string("user-list", "Groups")}}) {
        gtk_container_set_border_width(GTK_CONTAINER(page), 6);
        gtk_widget_show(page);
        gtk_notebook_append_page(GTK_NOTEBOOK(book), page, gtk_label_new(title));
    }
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), book, TRUE, TRUE, 0);
    gtk_widget_show(book);

    // Collects the buttons that make sense for the users page only. Save and Close are left out,
    // so they stay usable on the page of the groups.
    std::vector<GtkWidget *> of_users;
    const auto add = [&](const char *label, const char *tooltip, void (*act)(GtkWidget * list)) {
        // `act` and `this` are captured by value because the click comes long after the
        // constructor and its locals are gone.
        of_users.push_back(clv_dialog_add_button(self, nullptr, label, tooltip, [this, act] { act(users); }));
    };
    add(lang_get_string("user-list", "_New"), lang_get_string("user-list", "Create a new user"),
        clv_user_list_add_user);
    add(lang_get_string("user-list", "_Passwd"), lang_get_string("user-list", "Change password"),
        clv_user_list_change_passwd);
    add(lang_get_string("user-list", "_Edit"), lang_get_string("user-list", "Edit user settings"),
        clv_user_list_edit);
    add(lang_get_string("user-list", "_Delete"), lang_get_string("user-list", "Delete user"),
        clv_user_list_del_user);
    clv_dialog_add_button(self, nullptr, lang_get_string("user-list", "S_ave"),
                          lang_get_string("user-list", "Save changes"), [this] { save(); });
    clv_dialog_add_button(self, nullptr, lang_get_string("user-list", "C_lose"),
                          lang_get_string("user-list", "Close this window"),
                          [this] { clv_dialog_cancel(self); });
    on_signal(self, "show", [this] { gtk_widget_child_focus(users, GTK_DIR_TAB_FORWARD); }); // not the tab
    // Connected after the last `add`, as the handler takes a copy of the vector and would miss
    // buttons added later. It compares the page widget and not its number, so the order of the
    // pages may change without touching this.
    on_signal(book, "notify::page", [this, book, of_users] {
        const int page = gtk_notebook_get_current_page(GTK_NOTEBOOK(book));
        for (GtkWidget *button : of_users)
            gtk_widget_set_sensitive(button, gtk_notebook_get_nth_page(GTK_NOTEBOOK(book), page) == users);
    });
}

// Resets the status line too, so that "Saved" does not remain above edits that are not saved yet.
void clv_user_list_dialog::changed() const
{
    clv_dialog_set_changed(self, true);
    clv_dialog_set_status_line(self, LINE_DEFAULT, nullptr);
}

void clv_user_list_dialog::save()
{
    const bool rights_saved = clv_modes_write_modes(modes); // the users are, even if it cannot be
    // The users are written first in this condition, and the result for the rights was taken
    // before it, so both files are tried whatever happens to the other. If either fails, the
    // dialog still counts as changed and "Saved" is not shown.
    if (!clv_user_list_write_list(users) || !rights_saved)
        return;
    clv_dialog_set_changed(self, false);
    clv_dialog_set_status_line(self, LINE_READY, lang_get_string("user-list", "Saved"));
}

// Hands `is_read` back unchanged, so that the setters can report a failure and return it in one
// expression.
bool clv_user_list_dialog::told(bool is_read, const char *file) const
{
    if (!is_read)
        clv_dialog_set_status_line(
            self, LINE_ERROR,
            clv_strdup_printf(lang_get_string_fmt("common", "%s cannot be read"), clv_str_valid(file).c_str())
                .c_str());
    return is_read;
}

} // namespace

GtkWidget *clv_user_list_dialog_new()
{
    // A GType name can be registered only once in a process, hence the static: the first call
    // registers it and later ones reuse it.
    static const GType type = widget_class<clv_user_list_dialog>("ClvUserListDialog", clv_dialog_get_type());
    return widget_new(type);
}

bool clv_user_list_dialog_set_user_files(GtkWidget *dialog, const char *shipped, const char *file)
{
    const clv_user_list_dialog &self = self_of(dialog);
    return self.told(clv_user_list_set_files(self.users, shipped, file), file);
}

bool clv_user_list_dialog_set_modes_files(GtkWidget *dialog, const char *shipped, const char *file)
{
    const clv_user_list_dialog &self = self_of(dialog);
    return self.told(clv_modes_set_files(self.modes, shipped, file), file);
}

int clv_user_management(GtkWidget *window)
{
    // While users are not managed everybody gets in, since there is no supervisor to ask for. The
    // result is 1 for a refusal and 0 once the window has been run, whether or not anything was
    // saved.
    if (modes_check_enabled() && !modes_is_supervisor()) {
        clv_status_msg(window, icon_get("dlg_error"),
                       lang_get_string("common", "Please login as KVN Supervisor"));
        return 1;
    }
    const kvn_env &env = KVN_ENV;
    GtkWidget *dialog = clv_user_list_dialog_new();
    if (!modes_check_enabled()) // here it can be enabled
        clv_dialog_set_status_line(dialog, LINE_INFO,
                                   lang_get_string("common", "User Management is disabled"));
    // Comes after the notice above, so that the message about an unreadable file replaces it and
    // not the other way round.
    clv_user_list_dialog_set_user_files(dialog, env.file_src_user_list.c_str(),
                                        env.file_dst_user_list.c_str());
    clv_user_list_dialog_set_modes_files(dialog, env.file_src_modes_list.c_str(),
                                         env.file_dst_modes_list.c_str());
    clv_dialog_run_with_toplevel(dialog, window, true);
    modes_reinit(); // who is logged in stays
    // Has to follow the reread: windows react by asking for their commands again, and would
    // otherwise get answers from the old list.
    signal_hook_send("signal-script-user-changed", nullptr, SIGNAL_FROM_PROGRAM);
    return 0;
}
