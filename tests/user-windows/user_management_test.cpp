/*
 * Edits users and rights in the management dialog, saves them and compares the files with what the
 * dialog shows and what holds in the running program. The fixture opens the dialog on the files of
 * installation, and user or answer objects deal with the windows that open on top of it. Changes
 * stay in the dialog until Save, except for the switch of the user management, which holds at once
 * and goes back if it is not saved. The last tests call the edit dialog and the whole management
 * directly.
 */
#include "user-windows/clv_user_list_dialog.h"

#include "config/kvn_cfg.h"
#include "installation.h"

#include "dialog/clv_dialog.h"
#include "user-windows/clv_user_edit.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

GtkTreeView *table_of(GtkWidget *window)
{
    // Gives the first table below the widget, so for the rights a page of the notebook is passed
    // and not the dialog.
    return GTK_TREE_VIEW(find_widget(window, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); }));
}

// In the first row.
void press_box(GtkTreeView *table, int column)
{
    g_autoptr(GList) cells =
        gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(gtk_tree_view_get_column(table, column)));
    // Sends the signal a click on the box would send. The path is text, and "0" means the first
    // row. The list is freed at the end, the cells in it still belong to the column.
    g_signal_emit_by_name(cells->data, "toggled", "0");
}

// A message or question, answered as soon as it opens.
struct answer : user {
    // The pointers are copied into the steps, which run later, so the texts must live as long as
    // the answer does. Literals do.
    answer(const char *text, const char *button)
        : user([text, button](GtkWidget *popup) {
              EXPECT_TRUE(find_widget(popup, [text](GtkWidget *one) {
                  return GTK_IS_LABEL(one) && strstr(gtk_label_get_text(GTK_LABEL(one)), text);
              })) << text;
              click(popup, button);
          })
    {
    }
};

// The base class has written the files and logged in a supervisor before the dialog is made, so
// the dialog finds both.
struct user_management : installation {
    user_management()
    {
        clv_user_list_dialog_set_user_files(dialog, nullptr, KVN_ENV.file_dst_user_list.c_str());
        clv_user_list_dialog_set_modes_files(dialog, nullptr, KVN_ENV.file_dst_modes_list.c_str());
        gtk_widget_show(dialog);
    }
    ~user_management() override
    {
        // A test that closes the dialog itself leaves null here. The dialog goes before the window
        // of the base class.
        if (dialog)
            gtk_widget_destroy(dialog);
    }
    void press_switch() { click(dialog, "Enable User Management"); }

    GtkWidget *dialog = clv_user_list_dialog_new();
};

} // namespace

TEST_F(user_management, makes_a_user_once_name_and_password_are_right)
{
    const user creates([](GtkWidget *edit) {
        // Fills in all three fields anew, so a refusal depends on its own case and not on what was
        // typed before.
        const auto refused = [&](const char *name, const char *password, const char *again,
                                 const char *reason) {
            type(edit, "User", name);
            type(edit, "Password", password);
            type(edit, "Retype password", again);
            expect_refusal(edit, reason);
        };
        // One letter, but two bytes in UTF-8, so a count of bytes would take it for longer than it
        // is.
        refused("ä", "secret12", "secret12", "The user name is too short");
        refused("Ann", "secret12", "secret12", "This user name is taken");
        refused("anna.smith", "secret12", "secret13", "New password dosn't match");
        // The repeat matches here, so the length is what gets refused.
        refused("anna.smith", "s", "s", "Password to short");
        refused("anna.smith", "secret12", "", "Type in both password's");
        // Name and password still stand from the last refusal; the repeat was all that was left to
        // type.
        type(edit, "Retype password", "secret12");
        press(edit, GDK_KEY_Return);
    });
    click(dialog, "New");
    // Row 4 is the fifth, behind the four users of the installation. Operator is the group given
    // when none is chosen.
    EXPECT_THAT(table_row(table_of(dialog), 4), ElementsAre("anna.smith", "Operator", "Enabled"));
    EXPECT_TRUE(clv_dialog_get_changed(dialog));
    // saved() reads the file, where New has not changed anything yet.
    EXPECT_FALSE(saved().find("anna.smith"));
    click(dialog, "Save");
    EXPECT_FALSE(clv_dialog_get_changed(dialog));
    ASSERT_TRUE(saved().find("anna.smith"));
    EXPECT_TRUE(user_password_fits(*saved().find("anna.smith"), "secret12"));
    EXPECT_FALSE(user_password_fits(*saved().find("anna.smith"), "secret13"));
}

TEST_F(user_management, does_not_save_what_would_lock_out_everybody)
{
    // Has to exist before Delete is clicked, because the question is answered from within that
    // click.
    const answer deletes("Delete Chief", "Delete");
    // Chief is the fourth user, so row 3; the -1 ends the list of indices.
    GtkTreePath *chief = gtk_tree_path_new_from_indices(3, -1);
    gtk_tree_view_set_cursor(table_of(dialog), chief, nullptr, FALSE);
    gtk_tree_path_free(chief);
    click(dialog, "Delete");
    // Without Chief no supervisor is left, so Save refuses, leaves the file as it is and keeps the
    // change pending.
    const answer reads("no supervisor may log in", "Ok");
    click(dialog, "Save");
    EXPECT_TRUE(saved().find("Chief"));
    EXPECT_TRUE(clv_dialog_get_changed(dialog));

    // With the management off nobody can be locked out, so the same deletion may now be saved.
    press_switch();
    EXPECT_FALSE(modes_check_enabled()) << "it holds at once";
    click(dialog, "Save");
    EXPECT_FALSE(saved().find("Chief"));
    press_switch();
    EXPECT_TRUE(modes_check_enabled());
    // The exchange sets dialog to null, so the destructor does not destroy it a second time.
    gtk_widget_destroy(std::exchange(dialog, nullptr));
    EXPECT_FALSE(modes_check_enabled()) << "it was not saved";
}

TEST_F(user_management, tells_when_nothing_can_be_saved)
{
    // Gives Save something to write.
    press_switch();
    for (const auto &[file, message] :
         {std::pair{KVN_ENV.file_dst_user_list, "The users cannot be saved"},
          std::pair{KVN_ENV.file_dst_modes_list, "The rights cannot be saved"}}) {
        std::filesystem::rename(file, file + "-away");
        // A folder in the place of the file makes writing fail, whatever rights the tests run
        // with.
        std::filesystem::create_directory(file);
        const answer reads(message, "Ok");
        click(dialog, "Save");
        // The change stays pending after a failure, so it can be saved later.
        EXPECT_TRUE(clv_dialog_get_changed(dialog));
        // The empty folder has to go before the file can have its name back.
        std::filesystem::remove(file);
        std::filesystem::rename(file + "-away", file);
    }
    // In the second round the user list was in its place again, so the users were written before
    // the rights failed.
    EXPECT_FALSE(saved().enable) << "the users are saved, whatever the rights do";
}

TEST_F(user_management, shows_and_keeps_what_others_save_meanwhile)
{
    // A second dialog on the same files stands for somebody else at work.
    GtkWidget *other = clv_user_list_dialog_new();
    clv_user_list_dialog_set_user_files(other, nullptr, KVN_ENV.file_dst_user_list.c_str());
    clv_user_list_dialog_set_modes_files(other, nullptr, KVN_ENV.file_dst_modes_list.c_str());
    // Reads the file afresh at each call and keeps just the officers' bit, so neither dialog's own
    // state can answer.
    const auto officers_may_scan = [] {
        return kvn_cfg_id_get_uint(kvn_cfg_read(KVN_ENV.file_dst_modes_list.c_str())->root,
                                   "UserMode.Scan.mask", 0) &
               MODE_OFFICER;
    };
    const auto toggle_officers = [](GtkWidget *in) {
        GtkWidget *book = find_widget(in, [](GtkWidget *one) { return GTK_IS_NOTEBOOK(one); });
        // Page 1 holds the rights, and its column 2 is for the officers.
        press_box(table_of(gtk_notebook_get_nth_page(GTK_NOTEBOOK(book), 1)), 2);
    };
    toggle_officers(dialog);
    click(dialog, "Save");
    EXPECT_FALSE(officers_may_scan());
    // Loads the rights again, so the toggle below starts from what was just saved and turns the
    // officers' right back on.
    clv_user_list_dialog_set_modes_files(other, nullptr, KVN_ENV.file_dst_modes_list.c_str());
    toggle_officers(other);
    click(other, "Save");
    gtk_widget_destroy(other);

    user_list others = saved();
    others.users.push_back({.name = "Dora"});
    // Dora is written past the dialog, with the list as it was given as the earlier state.
    user_list_write(KVN_ENV.file_dst_user_list.c_str(), saved(), others);
    // This dialog turned the officers' right off and has saved that already. Saving again must not
    // repeat it over the other's change, and it has to take Dora in.
    click(dialog, "Save");
    EXPECT_TRUE(officers_may_scan()) << "what is saved once is not saved again";
    EXPECT_THAT(table_column(table_of(dialog), 0), ElementsAre("Ann", "Bob", "Carl", "Chief", "Dora"));
}

TEST_F(user_management, gives_and_takes_rights)
{
    GtkWidget *book = find_widget(dialog, [](GtkWidget *one) { return GTK_IS_NOTEBOOK(one); });
    gtk_notebook_set_current_page(GTK_NOTEBOOK(book), 1);
    EXPECT_FALSE(gtk_widget_get_sensitive(find_button(dialog, "New")));
    GtkTreeView *rights = table_of(gtk_notebook_get_nth_page(GTK_NOTEBOOK(book), 1));
    // Pressing turns a box over: officers had Scan and lose it, operators gain it, and supervisors
    // have it afterwards as before.
    for (const int column : {1, 2, 3}) // the first is for supervisors, who keep every right
        press_box(rights, column);
    click(dialog, "Save");
    // Takes the rights from the saved file, so the checks below test what was written. They need
    // the management switched on, since rights do not restrict while it is off.
    modes_reinit();
    modes_set_enable_modes(true);
    for (const auto &[mode, may] :
         {std::pair{MODE_SUPERVISOR, 1u}, {MODE_OFFICER, 0u}, {MODE_OPERATOR, 1u}}) {
        modes_set_mode(mode);
        EXPECT_EQ(modes_check("Scan"), may) << mode;
    }
    gtk_notebook_set_current_page(GTK_NOTEBOOK(book), 0);
    EXPECT_TRUE(gtk_widget_get_sensitive(find_button(dialog, "New")));
}

TEST_F(installation, an_edited_user_keeps_what_was_not_changed)
{
    const user_list list = saved();
    for (const user_edit_mode mode : {USER_EDIT, USER_PASSWORD}) {
        const user agrees([](GtkWidget *edit) {
            // A supervisor is not asked for the old password.
            EXPECT_FALSE(find_label(edit, "Old password"));
            click(edit, "Ok");
        });
        // Ann's mode 6 covers two groups, more than one choice in the box can show. Ok without a
        // change must hand back the user as it was, not reduced to the group on display.
        EXPECT_EQ(clv_user_edit(window, mode, list, list.users[0]), list.users[0]) << "two groups, and fixed";
    }

    // From here on the old password is needed, because an officer is no supervisor.
    modes_set_mode(MODE_OFFICER);
    const user knows([](GtkWidget *edit) {
        gtk_combo_box_set_active(GTK_COMBO_BOX(field(edit, "Group")), 1);
        // The old password is still empty. After it is typed, the group chosen before the refusal
        // is kept, as the result shows.
        expect_refusal(edit, "Old password dosn't match");
        type(edit, "Old password", "secret12");
        press(edit, GDK_KEY_Return);
    });
    const auto edited = clv_user_edit(window, USER_EDIT, list, list.users[0]);
    ASSERT_TRUE(edited);
    EXPECT_EQ(edited->mode, MODE_OFFICER);
}

TEST_F(installation, only_supervisors_manage_users)
{
    modes_set_mode(MODE_OFFICER);
    // An officer gets this message in place of the dialog.
    const answer reads("Please login as KVN Supervisor", "Ok");
    clv_user_management(window);

    modes_set_mode(MODE_SUPERVISOR);
    // A user from the list this time, so a logout would show in the name.
    modes_set_user("Chief");
    const user closes([](GtkWidget *dialog) { click(dialog, "Close"); });
    clv_user_management(window);
    EXPECT_EQ(modes_get_user(), "Chief") << "nobody is logged out by it";
    EXPECT_EQ(modes_get_mode(), MODE_SUPERVISOR);

    modes_set_enable_modes(false);
    // Closes the main window from within the dialog. The call has to return all the same, and the
    // fixture's hold keeps the widget for its destructor.
    const user closes_all([this](GtkWidget *) { gtk_widget_destroy(window); });
    clv_user_management(window); // opens nothing above it
}
