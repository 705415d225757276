/*
 * Lets a user of the list log in through a modal dialog and makes him the current user of the
 * program. read_users fills the combo while the dialog is built and once more when Ok is pressed,
 * so the decision rests on the list as it is at that moment. The strings in names run parallel to
 * the rows of the combo, which is how typed letters lead to a row. The outcome travels in the
 * result field, which clv_login returns after the dialog has ended.
 */
#include "user-windows/clv_login.h"

#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/search_table.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/gui_call.h"
#include "users/user_list.h"

#include <algorithm>

namespace
{

struct clv_login_dialog {
    explicit clv_login_dialog(GtkWidget *self_) : self(self_) {}
    void build(int policy);
    void read_users();
    bool find_typed(const GdkEventKey &key);
    void focus_next() const;
    const user_record *chosen() const;
    void ok();
    // The field is set as well as the dialog's own return value, because clv_login reads the
    // field.
    void quit(login_result how)
    {
        result = how;
        clv_dialog_quit(self, how);
    }

    GtkWidget *const self;
    GtkWidget *name = nullptr, *password = nullptr, *ok_button = nullptr;
    std::vector<user_record> users; // as they were last read
    // Disabled users have no row, so an index into this vector fits the combo but not the vector
    // of users.
    std::vector<std::string> names; // of the combo's rows, as they are compared with
    std::string typed;              // on the combo, of the name that is looked for
    // Time of the last letter taken, in the milliseconds of the GDK events.
    guint32 typed_at = 0;
    login_result result = LOGIN_CANCELLED; // also when the window or the program ends
};

void clv_login_dialog::build(int policy)
{
    clv_dialog_set_title(self, lang_get_string("login", "Login"));
    clv_dialog_set_policy(self, DIALOG_CENTER | DIALOG_NO_ESCAPE);
    gtk_window_set_deletable(GTK_WINDOW(self), FALSE);
    on_event(self, "event",
             [](GdkEvent *event) { return event->type == GDK_DELETE; }); // keys can ask for it, too

    name = clv_dialog_add_combo_box(self, nullptr, lang_get_string("login", "User name"));
    gtk_widget_set_size_request(name, dialog_get_entry_x_size(), -1);
    password = clv_dialog_add_entry(self, nullptr, lang_get_string("login", "Password"), false);
    gtk_entry_set_invisible_char(GTK_ENTRY(password), '*');
    ok_button = clv_dialog_add_button(self, nullptr, lang_get_string("dialog-template", "_Ok"),
                                      lang_get_string("dialog-template", "Ok"), [this] { ok(); });
    clv_dialog_set_default_button(ok_button);
    if (policy & LOGIN_MAY_CANCEL)
        clv_dialog_add_button(self, nullptr, lang_get_string("dialog-template", "_Cancel"),
                              lang_get_string("dialog-template", "Cancel and close window"),
                              [this] { quit(LOGIN_CANCELLED); });
    if (policy & LOGIN_MAY_EXIT)
        clv_dialog_add_button(self, nullptr, lang_get_string("dialog-template", "_Exit"),
                              lang_get_string("dialog-template", "Exit programm"), [this] {
                                  if (clv_yes_no(self, lang_get_string("common", "Exit Y/N ?")))
                                      quit(LOGIN_EXIT);
                              });
    // A list that is missing is created first, so that read_users has a file to read.
    if (const char *file = KVN_ENV.file_dst_user_list.c_str(); !clv_exists(file))
        user_list_create(file);
    read_users();
    // An old message goes as soon as the name or the password is changed. The handlers are
    // connected after the first read_users, so its message is not cleared by filling the combo.
    for (GtkWidget *widget : {name, password})
        on_signal(widget, "changed", [this] { clv_dialog_set_status_line(self, LINE_DEFAULT, nullptr); });
    on_event(name, "key-press-event", [this](GdkEvent *event) { return find_typed(event->key); });
    // The menu closes before the name in it is taken.
    on_signal(name, "notify::popup-shown",
              [this] { gui_post(unless_gone(self, [this] { focus_next(); }), G_PRIORITY_DEFAULT_IDLE); });
    focus_next();
}

void clv_login_dialog::read_users()
{
    const char *file = KVN_ENV.file_dst_user_list.c_str();
    // A user of whom the list says nothing may log in, but belongs to no group.
    const auto list = user_list_read(file, {.enabled = true, .mode = MODE_NOBODY});
    if (!list)
        LogPrint(LOG_TIME, "clv_login: ERROR: can't read >%s<\n", file);
    // With a user chosen and the list unchanged, the combo is left alone and keeps its choice.
    if (chosen() && list && list->users == users)
        return;
    // A copy, because chosen() points into the data of a row and the rows are about to be cleared.
    const std::string before = chosen() ? chosen()->name : "";
    // A list that cannot be read counts as empty, so nobody from an earlier reading can still be
    // chosen.
    users = list.value_or(user_list()).users;
    names.clear();
    clv_dialog_combo_clr(name);
    for (const user_record &user : users)
        if (user.enabled) {
            // The row holds its own copy of the record, so what chosen() returns does not depend
            // on the vector of users.
            clv_dialog_combo_add_entry(name, {.display = clv_str_valid(user.name),
                                              .string = user.name,
                                              .data = std::make_shared<user_record>(user)});
            names.push_back(search_text(user.name));
        }
    clv_dialog_combo_set_entry_by_string(name, before.c_str());
    // This comes after the refill, since a "changed" signal from the combo would clear the message
    // again.
    if (!chosen())
        clv_dialog_set_status_line(self, LINE_ERROR,
                                   list ? lang_get_string("login", "There is no user who may log in")
                                        : lang_get_string("login", "The user list cannot be read"));
}

const user_record *clv_login_dialog::chosen() const
{
    const clv_combo_row *row = clv_dialog_combo_get(name);
    return row ? static_cast<const user_record *>(row->data.get()) : nullptr;
}

// The first letters of a name lead to it: a menu of hundreds is no way to find oneself.
bool clv_login_dialog::find_typed(const GdkEventKey &key)
{
    constexpr guint32 PAUSE = 1000; // ms, after which another name begins
    // A character takes at most 6 bytes here, and the zeros behind it end the string.
    char letter[7] = {};
    g_unichar_to_utf8(gdk_keyval_to_unicode(key.keyval), letter);
    // The subtraction is unsigned and stays right when the event clock wraps: from 4294967000 to
    // 200 is 496 ms, so the same name goes on.
    if (key.time - typed_at > PAUSE)
        typed.clear();
    // Keys without a character, such as the arrows, give a zero byte, which counts as a control
    // character. They, a space before any letter, and combinations with Ctrl or Alt are left to
    // the combo; Shift alone is not.
    if (g_ascii_iscntrl(letter[0]) || (letter[0] == ' ' && typed.empty()) ||
        key.state & gtk_accelerator_get_default_mod_mask() & ~GDK_SHIFT_MASK)
        return false;
    typed += search_text(letter);
    typed_at = key.time;
    // "m" and then "a" within a second look for "ma", and the first row that starts with it is
    // chosen. Without a match the choice stays, but the key is taken and the letter kept, so the
    // search fails until a pause begins a new name.
    const auto found =
        std::ranges::find_if(names, [this](const std::string &one) { return one.starts_with(typed); });
    if (found != names.end())
        clv_dialog_combo_set_active(name, static_cast<int>(found - names.begin()));
    return true;
}

// A user without a password has nothing to type, so the focus goes straight to Ok.
void clv_login_dialog::focus_next() const
{
    const user_record *user = chosen();
    gtk_widget_grab_focus(user && !user->passwd.empty() ? password : ok_button);
}

void clv_login_dialog::ok()
{
    const auto refuse = [this](const char *reason, GtkWidget *next) {
        clv_dialog_set_status_line(self, LINE_ERROR, reason);
        gtk_widget_grab_focus(next); // which selects the text
    };
    // Kept from before the list is read again. If the row then chosen is another user's, the login
    // is refused, or the password typed for one would be checked against the other.
    const std::string wanted = chosen() ? chosen()->name : "";
    read_users(); // as they are by now: the dialog may have waited all night
    const user_record *user = chosen();
    // Stands in when no user can be chosen while the login is off, so that the program can still
    // be used.
    const user_record anybody{.name = "Supervisor", .mode = MODE_SUPERVISOR};
    const bool is_off = user_login_is_off(KVN_ENV.file_dst_user_list.c_str());
    if (!user && !is_off)
        return; // the dialog says why
    if (!user)
        user = &anybody;
    else if (user->name != wanted)
        return refuse(lang_get_string("login", "The users have changed. Choose your name again"), name);
    // While the login is off, the password is not looked at.
    if (!is_off && !user_password_fits(*user, gtk_entry_get_text(GTK_ENTRY(password)))) {
        LogPrint(LOG_TIME, "clv_login: wrong password for >%s<\n", user->name.c_str());
        return refuse(lang_get_string("login", "Password dosn't match"), password);
    }
    // This also meets users about whom the list says nothing, as read_users gives them MODE_NOBODY
    // by default.
    if (user->mode == MODE_NOBODY)
        return refuse(lang_get_string("login", "This user belongs to no group"), name);
    modes_set_mode(user->mode);
    modes_set_user(user->name.c_str());
    LogPrint(LOG_TIME, "clv_login: >%s< %08x\n", user->name.c_str(), user->mode);
    quit(LOGIN_DONE);
}

} // namespace

login_result clv_login(GtkWidget *window, int policy)
{
    static const GType type = widget_class<clv_login_dialog>("ClvLogin", clv_dialog_get_type());
    if (!(policy & LOGIN_MAY_CANCEL)) {
        modes_set_mode(MODE_NOBODY);
        modes_set_user("None");
    }
    GtkWidget *dialog = widget_new(type);
    clv_login_dialog &self = members<clv_login_dialog>(dialog);
    self.build(policy);
    clv_dialog_run_with_toplevel(dialog, window, true);
    return self.result;
}
