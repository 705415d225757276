/*
 * Works the login dialog the way a user does and checks who is logged in afterwards. A user object
 * holds the steps and is made before clv_login, which returns when the dialog is over; the steps
 * run while it is open. The result shows in the return value and in the user and mode that the
 * program keeps, which the fixture has set to "root" and supervisor.
 */
#include "user-windows/clv_login.h"

#include "installation.h"

#include "dialog/clv_dialog.h"

using clv_logins = installation;

namespace
{

void choose(GtkWidget *login, int row)
{
    // Rows count from 0 and hold just the users who may log in, so they differ from the places in
    // the saved list.
    gtk_combo_box_set_active(GTK_COMBO_BOX(field(login, "User name")), row);
}

} // namespace

TEST_F(clv_logins, stay_open_until_the_password_is_right)
{
    const user logs_in([](GtkWidget *login) {
        GtkWidget *password = field(login, "Password");
        EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(login)), password);
        EXPECT_FALSE(find_button(login, "Cancel"));
        EXPECT_EQ(modes_get_mode(), MODE_NOBODY) << "nobody has any right meanwhile";
        // Nothing at all and a near miss. expect_refusal wants the message gone before Return, so
        // typing the second one has to clear the first refusal.
        for (const char *wrong : {"", "secret13"}) {
            type(login, "Password", wrong);
            expect_refusal(login, "Password dosn't match");
        }
        // The refused password is selected, so the next typing replaces it.
        EXPECT_TRUE(gtk_editable_get_selection_bounds(GTK_EDITABLE(password), nullptr, nullptr));
        // Neither Escape nor closing the window may end this login; the right password below is
        // still needed.
        press(login, GDK_KEY_Escape);
        GdkEvent *closes = gdk_event_new(GDK_DELETE); // as a window manager does on Alt+F4
        // gdk_event_free gives up the event's reference to the window, so the event needs one of
        // its own.
        closes->any.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(login)));
        gtk_main_do_event(closes);
        gdk_event_free(closes);

        type(login, "Password", "secret12");
        EXPECT_FALSE(find_label(login, "Password dosn't match"));
        press(login, GDK_KEY_Return);
    });
    EXPECT_EQ(clv_login(window, LOGIN_MAY_EXIT), LOGIN_DONE);
    EXPECT_EQ(modes_get_user(), "Ann");
    EXPECT_EQ(modes_get_mode(), 6u);
}

TEST_F(clv_logins, want_a_user_with_a_group_but_can_be_cancelled)
{
    for (const bool cancels : {true, false}) {
        const user logs_in([cancels](GtkWidget *login) {
            EXPECT_FALSE(find_button(login, "Exit"));
            // Bob may log in, but his mode is MODE_NOBODY.
            choose(login, 1);
            expect_refusal(login, "This user belongs to no group");
            // With Carl left out, row 2 is Chief and not the third user of the list.
            choose(login, 2); // Carl may not log in
            click(login, cancels ? "Cancel" : "Ok");
        });
        EXPECT_EQ(clv_login(window, LOGIN_MAY_CANCEL), cancels ? LOGIN_CANCELLED : LOGIN_DONE);
        // The mode is put away while the dialog is open, so cancelling has to bring back both the
        // name "root" and its mode.
        EXPECT_EQ(modes_get_user(), cancels ? "root" : "Chief") << "cancelled, everything is as it was";
        EXPECT_EQ(modes_get_mode(), MODE_SUPERVISOR);
    }
}

TEST_F(clv_logins, go_by_the_users_as_they_are_when_ok_is_pressed)
{
    const user comes_late([this](GtkWidget *login) { // the dialog has waited all night
        const std::string changed = password_hash("other123");
        save({true, {{"Ann", true, false, 6, changed}, {"Chief", true, false, MODE_SUPERVISOR}}});
        // secret12 was right when the dialog opened. It is refused now because the list is read
        // again at Return.
        type(login, "Password", "secret12");
        expect_refusal(login, "Password dosn't match");
        save({true, {{"Ann", false, false, 6, changed}, {"Chief", true, false, MODE_SUPERVISOR}}});
        // The password fits, but Ann may no longer log in. The dialog renews its names and asks
        // for a choice instead of going on with the name that moved up.
        type(login, "Password", "other123");
        expect_refusal(login, "The users have changed. Choose your name again");
        EXPECT_EQ(modes_get_mode(), MODE_NOBODY) << "nobody becomes the next one in the list";

        const std::string file = KVN_ENV.file_dst_user_list;
        std::filesystem::rename(file, file + "-away"); // the network has gone
        click(login, "Ok");
        EXPECT_TRUE(find_label(login, "The user list cannot be read"));
        EXPECT_FALSE(std::filesystem::exists(file)) << "a new one would let everybody in";
        std::filesystem::rename(file + "-away", file);
        // The first Ok after the file is back asks for a choice again; the second one takes Chief,
        // who has no password.
        click(login, "Ok");
        EXPECT_TRUE(find_label(login, "The users have changed. Choose your name again"));
        click(login, "Ok");
    });
    EXPECT_EQ(clv_login(window, LOGIN_MAY_EXIT), LOGIN_DONE);
    EXPECT_EQ(modes_get_user(), "Chief");
}

TEST_F(clv_logins, end_with_their_window)
{
    const user closes_all([this](GtkWidget *) { gtk_widget_destroy(window); });
    EXPECT_EQ(clv_login(window, LOGIN_MAY_EXIT), LOGIN_CANCELLED);
    // Unlike a press of Cancel, the loss of the window does not bring the earlier rights back.
    EXPECT_EQ(modes_get_mode(), MODE_NOBODY);
}

TEST_F(clv_logins, tell_when_nobody_may_log_in)
{
    save({true, {}});
    const user exits([](GtkWidget *login) {
        press(login, GDK_KEY_Return);
        EXPECT_TRUE(find_label(login, "There is no user who may log in"));
        // Return has not closed the dialog, so the steps have to end it themselves or clv_login
        // would go on waiting.
        clv_dialog_quit(login, 0);
    });
    clv_login(window, LOGIN_MAY_EXIT);

    // A list that is absent before the login opens means a first start and lets SuperVisor in,
    // whereas one that vanishes while the dialog waits is an error.
    std::filesystem::remove(KVN_ENV.file_dst_user_list); // as before the first start
    const user is_first([](GtkWidget *login) { press(login, GDK_KEY_Return); });
    EXPECT_EQ(clv_login(window, LOGIN_MAY_EXIT), LOGIN_DONE);
    EXPECT_EQ(modes_get_user(), "SuperVisor");
}
