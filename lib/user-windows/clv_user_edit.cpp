/*
 * Runs the dialog for a new user, for editing one, or for a changed password, and hands back the
 * resulting record. It works on a copy: neither the list nor a file is changed here, and the
 * caller puts the record in its place. build decides from the mode and the rights of the current
 * user which password fields exist, and ok checks those that do. Once the checks pass, ok moves
 * the fields into the record and ends the dialog with 0, which clv_user_edit takes as done.
 */
#include "user-windows/clv_user_edit.h"

#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "foundation/clv_str.h"
#include "foundation/kvn_crypt.h"
#include "foundation/lang.h"

namespace
{

constexpr int LEAST_NAME = 2, LEAST_PASSWORD = 2; // characters
// Counted in characters: 100 of them take at most 400 bytes in UTF-8, which stays within the
// limit.
constexpr int LONGEST_PASSWORD = 100;             // crypt(3) takes 511 bytes

struct clv_user_edit_dialog {
    explicit clv_user_edit_dialog(GtkWidget *self_) : self(self_) {}
    void build(user_edit_mode mode, const user_list &all, const user_record &edited);
    GtkWidget *add_password(const char *caption);
    void add_groups();
    const char *wrong_name() const; // null: nothing is wrong
    const char *wrong_new_password() const;
    const char *wrong_old_password() const;
    void ok();

    GtkWidget *const self;
    // Belongs to the caller and has to outlive the dialog, which it does because clv_user_edit
    // waits for the end.
    const user_list *list = nullptr;
    // The copy being edited. It keeps its old values, among them the password hash, until ok has
    // passed all checks.
    user_record user;
    GtkWidget *name = nullptr, *enabled = nullptr, *group = nullptr;
    GtkWidget *old_password = nullptr, *password = nullptr, *again = nullptr; // null: not asked for
};

std::string text_of(GtkWidget *entry) { return gtk_entry_get_text(GTK_ENTRY(entry)); }

// Characters, not bytes: an accented letter that takes two bytes counts as one.
int length_of(const std::string &text) { return static_cast<int>(g_utf8_strlen(text.c_str(), -1)); }

GtkWidget *clv_user_edit_dialog::add_password(const char *caption)
{
    GtkWidget *entry = clv_dialog_add_entry(self, nullptr, caption, false);
    gtk_entry_set_invisible_char(GTK_ENTRY(entry), '*');
    gtk_entry_set_max_length(GTK_ENTRY(entry), LONGEST_PASSWORD);
    return entry;
}

void clv_user_edit_dialog::add_groups()
{
    // The row carries the mode as its id, which is what ok reads back.
    const auto add = [this](const std::string &label, uint32_t mode) {
        clv_dialog_combo_add_entry(group, {label, "", "", static_cast<int>(mode)});
    };
    std::string all; // that the user is in
    for (const uint32_t mode : {MODE_SUPERVISOR, MODE_OFFICER, MODE_OPERATOR}) {
        add(user_group_label(mode), mode);
        // For a user who is both officer and operator this gathers "Officer + Operator", the label
        // of the extra row below.
        if (user.mode & mode)
            all += (all.empty() ? "" : " + ") + std::string(user_group_label(mode));
    }
    // Several, none or one without a name stay until another is chosen.
    if (user.mode != MODE_SUPERVISOR && user.mode != MODE_OFFICER && user.mode != MODE_OPERATOR)
        add(all.empty() ? lang_get_string("common", "None") : all, user.mode);
    // The extra row makes sure that a row with exactly the user's mode exists, so Ok without
    // another choice leaves the mode unchanged.
    clv_dialog_combo_set_entry_by_id(group, static_cast<int>(user.mode));
}

void clv_user_edit_dialog::build(user_edit_mode mode, const user_list &all, const user_record &edited)
{
    list = &all;
    user = edited;
    clv_dialog_set_title(self, mode == USER_NEW    ? lang_get_string("user-edit", "New User")
                               : mode == USER_EDIT ? lang_get_string("user-edit", "Edit User")
                                                   : lang_get_string("user-edit", "Changed Password"));
    name = clv_dialog_add_entry(self, nullptr, lang_get_string("user-edit", "User"));
    enabled = clv_dialog_add_check_button(self, clv_dialog_get_user_area(self),
                                          lang_get_string("user-edit", "Enable user"));
    group = clv_dialog_add_combo_box(self, nullptr, lang_get_string("user-edit", "Group"));
    widget_at_least(group, dialog_get_combo_x_size());
    // For an existing user, and only when the person at the screen is no supervisor. A supervisor
    // can thus set a new password without knowing the old one.
    if (mode != USER_NEW && !modes_is_supervisor())
        old_password = add_password(lang_get_string("user-edit", "Old password"));
    if (mode != USER_EDIT) {
        password = add_password(lang_get_string("user-edit", "Password"));
        again = add_password(lang_get_string("user-edit", "Retype password"));
    }

    gtk_entry_set_text(GTK_ENTRY(name), clv_str_valid(user.name).c_str());
    // The name can be typed for a new user only. ok tells a new user by this state, so changing it
    // here changes the checks there. Callers also rely on the name of an existing user coming back
    // unchanged.
    gtk_widget_set_sensitive(name, mode == USER_NEW);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(enabled), user.enabled);
    add_groups();
    // Comes after the fields are filled, because it overrides the check box. This user cannot be
    // disabled, and with the fixed flag he cannot leave his group either.
    if (user.name == "Supervisor" && user.mode == MODE_SUPERVISOR) { // somebody has to be left
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(enabled), TRUE);
        gtk_widget_set_sensitive(enabled, FALSE);
        gtk_widget_set_sensitive(group, !user.fixed);
    }
    // The password fields that were not asked for are null and are skipped. The check button
    // reports "toggled", the other widgets "changed".
    for (GtkWidget *widget : {name, enabled, group, old_password, password, again})
        if (widget)
            on_signal(widget, widget == enabled ? "toggled" : "changed",
                      [this] { clv_dialog_set_status_line(self, LINE_DEFAULT, nullptr); });

    clv_dialog_set_default_button(clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Ok"),
                                                        lang_get_string("common", "Ok"), [this] { ok(); }));
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Cancel"),
                          lang_get_string("common", "Close this window"),
                          [this] { clv_dialog_cancel(self); });
    // The focus starts in the first field that this mode wants filled in.
    gtk_widget_grab_focus(mode == USER_NEW ? name
                          : old_password   ? old_password
                          : password       ? password
                                           : group);
    // Comes last, so that filling the fields above does not count as a change by the user.
    clv_dialog_set_changed(self, false);
}

const char *clv_user_edit_dialog::wrong_name() const
{
    // Spaces around the name do not count: " a " is one character long and refused as too short.
    const std::string typed = clv_str_trim(text_of(name));
    return length_of(typed) < LEAST_NAME      ? lang_get_string("user-edit", "The user name is too short")
           : !user_name_is_free(*list, typed) ? lang_get_string("user-edit", "This user name is taken")
                                              : nullptr;
}

const char *clv_user_edit_dialog::wrong_new_password() const
{
    const std::string first = text_of(password), second = text_of(again);
    // Both fields empty leave the password of the record as it was handed in, for a new user too.
    if (first.empty() && second.empty())
        return nullptr; // it stays as it is
    // The order decides which message comes: one empty field asks for both, "a" twice is too
    // short, and "ab" with "ac" does not match.
    return first.empty() || second.empty() ? lang_get_string("user-edit", "Type in both password's")
           : length_of(first) < LEAST_PASSWORD || length_of(second) < LEAST_PASSWORD
               ? lang_get_string("user-edit", "Password to short")
           : first != second ? lang_get_string("user-edit", "New password dosn't match")
                             : nullptr;
}

const char *clv_user_edit_dialog::wrong_old_password() const
{
    // Checked against the hash in the copy, so this has to run before ok puts a new one there.
    return user_password_fits(user, text_of(old_password))
               ? nullptr
               : lang_get_string("user-edit", "Old password dosn't match");
}

void clv_user_edit_dialog::ok()
{
    const bool is_new = gtk_widget_get_sensitive(name);
    // Shows the reason, puts the focus on the field to correct and returns true; a null reason
    // returns false and changes nothing.
    const auto refuses = [this](const char *reason, GtkWidget *entry) {
        if (reason) {
            clv_dialog_set_status_line(self, LINE_ERROR, reason);
            gtk_widget_grab_focus(entry);
        }
        return reason != nullptr;
    };
    // The checks stop at the first one that refuses, so one message is shown at a time. Nothing
    // has been written into the record by then.
    if ((is_new && refuses(wrong_name(), name)) || (password && refuses(wrong_new_password(), password)) ||
        (old_password && refuses(wrong_old_password(), old_password)))
        return;
    // Trimmed in the same way as in wrong_name, so the name that was checked is the one stored.
    if (is_new)
        user.name = clv_str_trim(text_of(name));
    user.enabled = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(enabled));
    // A row is expected to be chosen, as add_groups has set one.
    user.mode = static_cast<uint32_t>(clv_dialog_combo_get(group)->id);
    // Empty fields keep the old hash. Otherwise the hash is stored, not the password.
    if (password && !text_of(password).empty())
        user.passwd = password_hash(text_of(password));
    clv_dialog_quit(self, 0);
}

} // namespace

std::optional<user_record> clv_user_edit(GtkWidget *parent, user_edit_mode mode, const user_list &list,
                                         const user_record &user)
{
    static const GType type = widget_class<clv_user_edit_dialog>("ClvUserEdit", clv_dialog_get_type());
    GtkWidget *dialog = widget_new(type);
    clv_user_edit_dialog &self = members<clv_user_edit_dialog>(dialog);
    self.build(mode, list, user);
    // Any result other than 0 counts as cancelled, and the edited copy is dropped.
    const bool done = clv_dialog_run_with_toplevel(dialog, parent, true) == 0;
    return done ? std::optional(self.user) : std::nullopt;
}

const char *user_group_label(uint32_t mode)
{
    return mode == MODE_SUPERVISOR ? lang_get_string("common", "Supervisor")
           : mode == MODE_OFFICER  ? lang_get_string("common", "Officer")
                                   : lang_get_string("common", "Operator");
}
