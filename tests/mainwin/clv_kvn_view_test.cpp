/*
 * Puts the main widget into a plain window and looks for a menu bar in it, while a view file and a
 * program option each try to take it away. set_view() rewrites the view's file and then sends the
 * signal that loads it, so a test can change the view before open() or under a window that is
 * already there.
 */
#include "../dialog/user.h"
#include "../jobs/jobs_home.h"
#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "mainwin/clv_kvn.h"
#include "script/signal_call.h"

// What the program's options and the user's view leave out of the main window.
class main_window_view : public jobs_home
{
protected:
    ~main_window_view() override { gtk_widget_destroy(top); }

    bool has_menu() const { return !find_all(top, GTK_TYPE_MENU_BAR).empty(); }
    void open()
    {
        GtkWidget *const kvn = clv_kvn_new(GTK_WINDOW(top));
        gtk_container_add(GTK_CONTAINER(top), kvn);
        gtk_widget_show(kvn);
        gtk_widget_show(top);
    }
    void set_view(const std::string &properties) const
    {
        std::filesystem::create_directories(home / "view/scripte");
        KVN_ENV.view.active = home / "view";
        home.file("view/scripte/config.kvn-cfg", "version=0\ngroup \"Kvn\" {\n" + properties + "\n}\n");
        kvn_script_signal_send("signal-kvn-load-user-view");
    }

    GtkWidget *const top = gtk_window_new(GTK_WINDOW_TOPLEVEL);
};

TEST_F(main_window_view, a_view_can_do_without_the_menu)
{
    open();
    EXPECT_TRUE(has_menu());
    set_view("int DisableMenu 1");
    EXPECT_FALSE(has_menu());
    set_view("int DisableMenu 0");
    EXPECT_TRUE(has_menu());
}

TEST_F(main_window_view, no_view_shows_what_an_option_hides)
{
    // The mask is set before open(), so the window is built without a menu, and a view that asks
    // for one cannot undo it.
    global_prop.disable_mask = HIDE_MENU;
    open();
    EXPECT_FALSE(has_menu());
    set_view("int DisableMenu 0");
    EXPECT_FALSE(has_menu());
}

TEST_F(main_window_view, a_damaged_view_brings_nothing_back)
{
    int told = 0;
    user_talk_set(
        {[&told](const char *text) { told += strstr(text, "config.kvn-cfg") != nullptr; }, nullptr});
    set_view("int DisableMenu"); // before one could be read: without a menu nobody could work
    open();
    EXPECT_TRUE(has_menu());
    EXPECT_TRUE(wait_until([&told] { return told == 1; }));
    set_view("int DisableMenu 0");
    EXPECT_TRUE(has_menu());
    // A good view hides the menu first, so the damaged one after it has something to bring back by
    // mistake. The last view that could be read stays in force, and the second complaint raises
    // the count from 1 to 2.
    set_view("int DisableMenu 1");
    set_view("int DisableMenu");
    EXPECT_FALSE(has_menu());
    EXPECT_TRUE(wait_until([&told] { return told == 2; }));
}
