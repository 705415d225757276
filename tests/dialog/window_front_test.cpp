/*
 * Opens real windows and yes/no questions and checks which one lies on top, which one holds GTK's
 * grab and with it the keys and clicks, and whose transient a window becomes when another goes
 * away. clv_yes_no returns only when its question is answered or gone, so each test sets up a user
 * first, whose callback does its checks while the question is open. Place and grab are checked
 * apart, as a window can have one without the other.
 */
#include "dialog/window_front.h"

#include "../window_manager.h"
#include "dialog/clv_ask.h"

#include <gtest/gtest.h>
#include <utility>

#include <gdk/gdkx.h> // its macros would be in the way of the tests' own

// Which window lies in front is up to the window manager: these run under one.

namespace
{

GtkWidget *new_window()
{
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_default_size(GTK_WINDOW(window), 600, 400);
    gtk_widget_show(window);
    return window;
}

// None lies above it, whoever has the keyboard.
bool is_highest(GtkWidget *window)
{
    // The window manager lists the windows from the lowest to the highest, so the last one is on
    // top. GDK gives the items as gulong: where that has 8 bytes, three windows make 24, and 24 /
    // 8 - 1 is index 2. For an empty list the test of bytes comes first, so that index -1 is not
    // read.
    guchar *data = nullptr;
    gint bytes = 0;
    if (!gdk_property_get(gdk_get_default_root_window(), gdk_atom_intern("_NET_CLIENT_LIST_STACKING", FALSE),
                          gdk_atom_intern("WINDOW", FALSE), 0, G_MAXLONG, FALSE, nullptr, nullptr, &bytes,
                          &data))
        return false;
    const auto *const windows = reinterpret_cast<const gulong *>(data);
    const bool is = bytes > 0 && windows[bytes / static_cast<gint>(sizeof(gulong)) - 1] ==
                                     GDK_WINDOW_XID(gtk_widget_get_window(window));
    g_free(data);
    return is;
}

void click(GtkWidget *window)
{
    GdkEvent *const event = gdk_event_new(GDK_BUTTON_PRESS);
    // gdk_event_free gives up a reference to the window, so the event needs one of its own.
    event->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window)));
    event->button.button = 1;
    gtk_main_do_event(event);
    gdk_event_free(event);
}

} // namespace

TEST(window_front, what_opens_is_seen_above_a_page_on_the_whole_screen)
{
    const window_manager manager;
    GtkWidget *const top = new_window(), *const open_before = new_window(),
                     *const page = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    ASSERT_TRUE(manager.comes_to_front(open_before));
    window_fill_screen(page, top);
    ASSERT_TRUE(manager.comes_to_front(page));
    // The second round names no parent: the question must come above the page even so, or nobody
    // would see what is waiting for an answer.
    for (GtkWidget *const parent : {top, static_cast<GtkWidget *>(nullptr)}) {
        user acts([&](GtkWidget *question) {
            EXPECT_TRUE(manager.comes_to_front(question));
            press(question, GDK_KEY_Return);
        });
        EXPECT_TRUE(clv_yes_no(parent, "Save?", {.return_means_yes = true}));
    }
    GtkWidget *const tool = new_window(); // not modal by itself: the page would keep its clicks
    EXPECT_TRUE(manager.comes_to_front(tool));
    EXPECT_EQ(gtk_grab_get_current(), tool);
    // It was there before the page covered it, so it comes up only when it is asked for, and the
    // grab must move along with it.
    window_present(open_before);
    EXPECT_TRUE(manager.comes_to_front(open_before));
    EXPECT_EQ(gtk_grab_get_current(), open_before);
    EXPECT_TRUE(window_shares_keys(open_before));
    int given_on = 0;
    // The hook is global and this one refers to given_on, so the former one must be back before
    // the test ends. F9 in open_before brings the count to 1; F9 in the question must leave it at
    // 1, since a question keeps its keys to itself.
    const auto before =
        std::exchange(window_unused_key, [&](GtkWidget *, GdkEventKey &) { return ++given_on > 0; });
    press(open_before, GDK_KEY_F9);
    EXPECT_EQ(given_on, 1) << "Alt+1 scans beside it, as without the whole screen";
    user asked([&](GtkWidget *question) {
        press(question, GDK_KEY_F9);
        EXPECT_EQ(given_on, 1);
        press(question, GDK_KEY_Return);
    });
    EXPECT_TRUE(clv_yes_no(open_before, "Save?", {.return_means_yes = true}));
    window_unused_key = before;
    gtk_widget_destroy(open_before);

    gtk_widget_destroy(page);
    // Without the page nothing has to hold the keys, and tool, which is still open, belongs to top
    // again.
    EXPECT_EQ(gtk_grab_get_current(), nullptr);
    EXPECT_EQ(gtk_window_get_transient_for(GTK_WINDOW(tool)), GTK_WINDOW(top));
    gtk_widget_destroy(tool);
    gtk_widget_destroy(top);
}

TEST(window_front, a_question_outlives_the_page_that_it_stood_above)
{
    GtkWidget *const top = new_window(), *const page = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    window_fill_screen(page, top);
    user acts([&](GtkWidget *question) {
        // The page goes while the question still waits. If the question went with it, clv_yes_no
        // could not return true.
        gtk_widget_destroy(page);
        press(question, GDK_KEY_Return);
    });
    EXPECT_TRUE(clv_yes_no(top, "Save?", {.return_means_yes = true}));
    gtk_widget_destroy(top);
}

// Such as a window that another program opens while a hotkey's pause waits for paper.
TEST(window_front, what_asks_later_is_seen_above_what_asks_already)
{
    const window_manager manager;
    GtkWidget *const top = new_window();
    // The questions are nested: the pause opens first, and its callback asks the second one. The
    // inner user is declared in there, so that it meets the second question and not the pause. The
    // call for the pause is still on the stack when its window is destroyed, and returns false
    // after the inner one has returned true.
    user waits([&](GtkWidget *pause) {
        user acts([&](GtkWidget *question) {
            EXPECT_TRUE(manager.comes_to_front(question));
            gtk_widget_destroy(pause);
            EXPECT_EQ(gtk_window_get_transient_for(GTK_WINDOW(question)), GTK_WINDOW(top));
            press(question, GDK_KEY_Return);
        });
        EXPECT_TRUE(clv_yes_no(top, "Save?", {.return_means_yes = true}));
    });
    EXPECT_FALSE(clv_yes_no(nullptr, "Is the paper in?"));
    gtk_widget_destroy(top);
}

// Such as "Hotkeys", which stays open beside the pages, while "New job" is there. Its keys must not answer
// what lies behind it.
TEST(window_front, what_stays_open_has_its_keys_also_when_it_comes_above_a_question)
{
    const window_manager manager;
    GtkWidget *const top = new_window();
    GtkWidget *tool = nullptr;
    user acts([&](GtkWidget *question) {
        tool = new_window();
        EXPECT_TRUE(manager.comes_to_front(tool));
        EXPECT_EQ(gtk_grab_get_current(), tool);
        EXPECT_FALSE(window_shares_keys(tool));
        GtkWidget *const news = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        // Without focus on map a window counts as one that comes by itself, so it must not take
        // the grab from tool.
        gtk_window_set_focus_on_map(GTK_WINDOW(news), FALSE);
        gtk_widget_show(news);
        EXPECT_EQ(gtk_grab_get_current(), tool) << "what comes by itself leaves the keys where they are";
        gtk_widget_destroy(news);
        gtk_widget_destroy(question); // as "Stop" does
    });
    EXPECT_FALSE(clv_yes_no(top, "Save?", {.return_means_yes = true}));
    EXPECT_EQ(gtk_grab_get_current(), nullptr) << "it stays open beside the others";
    gtk_widget_destroy(tool);
    gtk_widget_destroy(top);
}

// Such as the queue, which shows why a job has failed, while the list of jobs waits that has started it.
TEST(window_front, what_lies_behind_a_question_is_seen_above_it_when_it_is_asked_for)
{
    const window_manager manager;
    GtkWidget *const top = new_window(), *const behind = new_window();
    user acts([&](GtkWidget *question) {
        ASSERT_TRUE(manager.comes_to_front(question));
        window_present(behind);
        // The window manager restacks in its own time, so the list is asked until it agrees.
        EXPECT_TRUE(wait_until([=] { return is_highest(behind); }));
        EXPECT_TRUE(manager.comes_to_front(behind));
        gtk_widget_destroy(behind);
        press(question, GDK_KEY_Return);
    });
    EXPECT_TRUE(clv_yes_no(top, "Save?", {.return_means_yes = true}));
    gtk_widget_destroy(top);
}

// The queue again, when the next job begins.
TEST(window_front, what_was_closed_above_a_question_takes_no_keys_when_it_comes_by_itself)
{
    GtkWidget *const top = new_window(), *const queue = new_window();
    user acts([&](GtkWidget *question) {
        window_present(queue);
        EXPECT_EQ(gtk_grab_get_current(), queue);
        // Being presented gave the queue the grab. Hiding must end that, or the next showing,
        // which nobody asked for, would take the keys from the question.
        gtk_widget_hide(queue);
        gtk_window_set_focus_on_map(GTK_WINDOW(queue), FALSE);
        gtk_widget_show(queue);
        EXPECT_EQ(gtk_grab_get_current(), question);
        gtk_widget_destroy(question);
    });
    EXPECT_FALSE(clv_yes_no(top, "Save?"));
    gtk_widget_destroy(queue);
    gtk_widget_destroy(top);
}

// "Exit? Y/N", and then "Pages will be lost. Go on? Y/N".
TEST(window_front, a_key_that_is_held_down_acts_only_where_it_was_pressed)
{
    GtkWidget *const top = new_window(), *const field = gtk_entry_new();
    gtk_container_add(GTK_CONTAINER(top), field);
    gtk_widget_show(field);
    gtk_widget_grab_focus(field);
    user answers([](GtkWidget *question) { press(question, GDK_KEY_y); });
    EXPECT_TRUE(clv_yes_no(top, "Exit? Y/N"));
    user still_holds_it([](GtkWidget *question) {
        // This bare press stands for the repeat of the y that answered the first question. It must
        // leave the second one open; a fresh press answers it.
        send_key(GDK_KEY_PRESS, question, GDK_KEY_y);
        ASSERT_TRUE(gtk_widget_get_mapped(question));
        press(question, GDK_KEY_y);
    });
    EXPECT_TRUE(clv_yes_no(top, "Pages will be lost. Go on? Y/N"));
    // A repeat that began in the question types nothing here either. After a fresh press in top
    // the next repeat belongs to the field, so its text becomes "yy".
    send_key(GDK_KEY_PRESS, top, GDK_KEY_y);
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(field)), "");
    press(top, GDK_KEY_y);
    send_key(GDK_KEY_PRESS, top, GDK_KEY_y);
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(field)), "yy");
    gtk_widget_destroy(top);
}

TEST(window_front, a_click_on_a_window_that_waits_shows_what_it_waits_for)
{
    const window_manager manager;
    GtkWidget *const asks = new_window(), *const waits = new_window();
    user acts([&](GtkWidget *question) {
        EXPECT_TRUE(manager.comes_to_front(question));
        // The question has another parent, so this window can cover it. The question holds the
        // grab all the same, and a click here must lead back to it.
        window_to_front(waits);
        EXPECT_TRUE(manager.comes_to_front(waits));
        click(waits);
        EXPECT_TRUE(manager.comes_to_front(question));
        press(question, GDK_KEY_Return);
    });
    EXPECT_TRUE(clv_yes_no(asks, "Save?", {.return_means_yes = true}));
    gtk_widget_destroy(asks);
    gtk_widget_destroy(waits);
}
