/*
 * Shows the users in a table, with a menu to add, edit and delete them and a switch for user
 * management. Two lists are kept: stored is what the file held when it was read, list is what the
 * table shows. Changes go into list and are reported through changed; clv_user_list_write_list
 * hands both lists to user_list_write and reads the file again after success. The switch differs,
 * as it takes effect in the running program at once, and the rights are set up anew when the panel
 * is destroyed.
 */
#include "user-windows/clv_user_list.h"

#include "config/cfg.h"
#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "dialog/record_table.h"
#include "dialog/table_menu.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "user-windows/clv_user_edit.h"

#include <algorithm>

namespace
{

struct clv_user_list {
    explicit clv_user_list(GtkWidget *self);
    void show();
    void edit(user_edit_mode mode);

    GtkWidget *const self;
    record_table<user_record> table{{{.title = lang_get_string("user-list", "User name"),
                                      .width = 220,
                                      .text = &user_record::name,
                                      .expands = true},
                                     {lang_get_string("user-list", "Group"), 140,
                                      [](const user_record &user) { return user_group_label(user.mode); }},
                                     {lang_get_string("user-list", "Status"), 120,
                                      [](const user_record &user) {
                                          return user.enabled ? lang_get_string("common", "Enabled")
                                                              : lang_get_string("common", "Disbled");
                                      }}},
                                    &user_record::name,
                                    &user_record::name};
    GtkWidget *const enable;
    // Set by clv_user_list_new after construction; the handlers call it without a test.
    std::function<void()> changed;
    std::string file;
    bool is_read = false;   // else nothing is written to it
    user_list stored, list; // as in the file, and as shown
};

clv_user_list &self_of(GtkWidget *list) { return members<clv_user_list>(list); }

clv_user_list::clv_user_list(GtkWidget *self_)
    : self(self_),
      enable(gtk_check_button_new_with_mnemonic(lang_get_string("user-list", "Enable User Management")))
{
    GtkWidget *users = gtk_frame_new(lang_get_string("user-list", "User list")),
              *management = gtk_frame_new(nullptr);
    gtk_container_set_border_width(GTK_CONTAINER(table.scrolled), 4);
    gtk_container_add(GTK_CONTAINER(users), table.scrolled);
    gtk_container_set_border_width(GTK_CONTAINER(enable), 6);
    gtk_container_add(GTK_CONTAINER(management), enable);
    gtk_box_set_spacing(GTK_BOX(self), 6);
    gtk_box_pack_start(GTK_BOX(self), users, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self), management, FALSE, FALSE, 0);
    gtk_widget_show_all(users);
    gtk_widget_show_all(management);

    // While is_read is false the signal is ignored. That covers a list that could not be read and
    // the moment when clv_user_list_set_files sets the switch itself.
    on_signal(enable, "toggled", [this] {
        if (!is_read)
            return;
        list.enable = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(enable));
        modes_set_enable_modes(list.enable);
        changed();
    });
    on_signal(table.view(), "row-activated", [this] { edit(USER_EDIT); });
    on_table_menu(table.view(), [this](GtkMenuShell *menu) {
        // The entries call the public functions with the panel, so the menu and other callers take
        // the same path. The handler copies this and act, because it runs after the local
        // variables here are gone.
        const auto add = [&](const char *label, void (*act)(GtkWidget * list)) {
            GtkWidget *item = gtk_menu_item_new_with_label(label);
            on_signal(item, "activate", [this, act] { act(self); });
            gtk_menu_shell_append(menu, item);
        };
        // Adding needs no selection; the entries below act on the selected user and are left out
        // without one.
        add(lang_get_string("user-list", "Add user"), clv_user_list_add_user);
        if (!table.selected())
            return;
        add(lang_get_string("user-list", "Change passwd"), clv_user_list_change_passwd);
        add(lang_get_string("user-list", "Edit user"), clv_user_list_edit);
        add(lang_get_string("user-list", "Delete user"), clv_user_list_del_user);
    });
    on_signal(self, "destroy", [] { modes_init_user_check(); }); // what was not written does not hold
}

void clv_user_list::show() { table.set(list.users); }

void clv_user_list::edit(user_edit_mode mode)
{
    // Used by both editing and changing a password; without a selected row it does nothing.
    const user_record *selected = table.selected();
    if (!selected)
        return;
    // The dialog gets a copy of the row's record. It does not let the name of an existing user be
    // changed, so the record that comes back is found in the list by its name.
    const auto edited = clv_user_edit(self, mode, list, user_record(*selected));
    if (!edited)
        return;
    *std::ranges::find(list.users, edited->name, &user_record::name) = *edited;
    show();
    changed();
}

} // namespace

GtkWidget *clv_user_list_new(std::function<void()> changed)
{
    static const GType type = widget_class<clv_user_list>("ClvUserList", GTK_TYPE_VBOX);
    GtkWidget *list = widget_new(type);
    self_of(list).changed = std::move(changed);
    return list;
}

bool clv_user_list_set_files(GtkWidget *panel, const char *shipped, const char *file)
{
    clv_user_list &self = self_of(panel);
    const bool is_there = clv_exists(file);
    // The file comes first, then the shipped list, and without either an empty one. Having no file
    // therefore still counts as read, while a file that exists but cannot be read does not.
    auto read = is_there                         ? user_list_read(file)
                : shipped && clv_exists(shipped) ? user_list_read(shipped)
                                                 : user_list();
    self.file = file;
    self.list = read.value_or(user_list());
    // A list taken from the shipped file is not yet in the user's file, so stored stays empty.
    self.stored = is_there ? self.list : user_list();
    self.is_read = false; // setting the switch changes nothing
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(self.enable), self.list.enable);
    // Set after the switch, and false if reading failed, so that nothing is written over a file
    // whose content is unknown.
    self.is_read = read.has_value();
    // The handler of the switch was held back above, so its effect on the program is brought about
    // here.
    if (self.is_read)
        modes_set_enable_modes(self.list.enable);
    self.show();
    // A selection that is still there is kept; otherwise the first user is selected.
    if (!self.table.selected() && !self.list.users.empty())
        self.table.select(self.list.users.front().name);
    return self.is_read;
}

bool clv_user_list_write_list(GtkWidget *panel)
{
    const clv_user_list &self = self_of(panel);
    // A copy of the path, because clv_user_list_set_files assigns to the field while it uses its
    // argument.
    const std::string file = self.file;
    // user_list_write gets the list as it was read beside the edited one. If the list was never
    // read, it is not called at all and the error is CFG_REFUSED.
    const int error = self.is_read ? user_list_write(file.c_str(), self.stored, self.list) : CFG_REFUSED;
    if (error == 0) {
        clv_user_list_set_files(panel, nullptr, file.c_str()); // shows what others have saved meanwhile
        return true;
    }
    // Two errors have a message that tells the user what to do. The others, CFG_REFUSED among
    // them, share the last one, which names the file.
    const std::string reason =
        error == USER_LIST_LOCKS_OUT
            ? lang_get_string("user-list", "The users are not saved: user management is enabled, but no "
                                           "supervisor may log in.\nNobody could change that again. "
                                           "Enable a supervisor first.")
        : error == USER_LIST_NAME_TAKEN
            ? lang_get_string("user-list", "The users are not saved: somebody else has just added a user of "
                                           "the same name as yours.\nDelete yours first.")
            : clv_strdup_printf(lang_get_string_fmt("user-list", "The users cannot be saved:\n%s"),
                                clv_str_valid(file).c_str());
    clv_status_msg(panel, icon_get("dlg_error"), reason.c_str());
    return false;
}

void clv_user_list_add_user(GtkWidget *panel)
{
    clv_user_list &self = self_of(panel);
    // The dialog gets the whole list so that it can refuse a name that is taken. Names have to
    // stay unique, because editing and deleting find a user by name.
    const auto added = clv_user_edit(panel, USER_NEW, self.list, {.enabled = true});
    if (!added)
        return;
    self.list.users.push_back(*added);
    self.show();
    // Comes after show, as the new user has no row before that.
    self.table.select(added->name);
    self.changed();
}

void clv_user_list_change_passwd(GtkWidget *panel) { self_of(panel).edit(USER_PASSWORD); }

void clv_user_list_edit(GtkWidget *panel) { self_of(panel).edit(USER_EDIT); }

void clv_user_list_del_user(GtkWidget *panel)
{
    clv_user_list &self = self_of(panel);
    const user_record *selected = self.table.selected();
    if (!selected)
        return;
    enum { DELETE_USER = 5, CANCEL = 6 };
    // A copy, because the question below waits for an answer and the pointer refers to a row of
    // the table.
    const std::string name = selected->name;
    // Any answer but DELETE_USER keeps the user.
    if (clv_status_ask(panel, icon_get("dlg_question"),
                       (lang_get_string("common", "Delete") + (" " + clv_str_valid(name))).c_str(),
                       {{lang_get_string("common", "Cancel"), CANCEL},
                        {lang_get_string("common", "Delete"), DELETE_USER}}) != DELETE_USER)
        return;
    // Removes the user from the shown list only; the file keeps him until the list is written.
    std::erase_if(self.list.users, [&](const user_record &user) { return user.name == name; });
    self.show();
    self.changed();
}
