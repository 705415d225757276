/*
 * Runs dialogs as a command would and works them by keys, buttons and window events while the call
 * waits. A run gives 0 when it is confirmed and 1 when it is cancelled or its parent goes. User
 * objects nested in callbacks stand for windows opened above one another, and the innermost has to
 * be answered first. The last tests let a window close and open again to see which place and size
 * it gets.
 */
#include "dialog/clv_dialog.h"

#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status.h"
#include "dialog/clv_top.h"
#include "dialog/dialog_rows.h"
#include "settings.h"
#include "user.h"

#include <gtest/gtest.h>

#include <thread>

namespace
{

// Has a status widget in it, like a window that commands are started from.
GtkWidget *main_window()
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_container_add(GTK_CONTAINER(window), clv_status_new());
    gtk_widget_show_all(window);
    return window;
}

GtkWidget *name_dialog()
{
    GtkWidget *dialog = clv_dialog_new();
    clv_dialog_add_entry(dialog, nullptr, "Name");
    clv_dialog_add_ok_cancel(dialog);
    return dialog;
}

GtkWidget *entry_of(GtkWidget *dialog)
{
    return find_widget(dialog, [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
}

// Moving and resizing are answered later by the window system, so being out of events once is not
// enough. Twenty rounds of 2 ms give it at least 40 ms.
void settle()
{
    for (int i = 0; i < 20; ++i) {
        while (gtk_events_pending())
            gtk_main_iteration();
        g_usleep(2000);
    }
}

} // namespace

// A command opens it, and nobody knows from where. Else neither could be used, nor closed.
TEST(clv_dialog, takes_the_input_from_a_window_that_waits_below)
{
    GtkWidget *const parent = main_window();
    const user fills_in([](GtkWidget *below) {
        const user answers([below](GtkWidget *above) {
            EXPECT_EQ(gtk_widget_get_toplevel(gtk_grab_get_current()), above);
            EXPECT_EQ(gtk_window_get_transient_for(GTK_WINDOW(above)), GTK_WINDOW(below));
            press(above, GDK_KEY_Return);
        });
        // No parent is given, yet the dialog must be placed above the one that waits, and take its
        // grab.
        EXPECT_EQ(clv_dialog_run_with_toplevel(name_dialog(), nullptr, true), 0);
        // The grab has to return to the lower dialog, or the Return that follows could not close
        // it.
        EXPECT_EQ(gtk_widget_get_toplevel(gtk_grab_get_current()), below);
        press(below, GDK_KEY_Return);
    });
    EXPECT_EQ(clv_dialog_run_with_toplevel(name_dialog(), parent, true), 0);
    gtk_widget_destroy(parent);
}

TEST(clv_dialog, has_the_whole_title_also_of_a_folder_named_in_latin_1)
{
    GtkWidget *const dialog = name_dialog();
    clv_dialog_set_title(dialog, "New job \"Depot M\xfcller\"");
    EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(dialog)), "New job \"Depot M\uFFFDller\"");
    gtk_widget_destroy(dialog);
}

TEST(clv_dialog, is_worked_by_keys)
{
    const struct {
        guint key;
        int policy, result;
    } cases[] = {{GDK_KEY_Return, 0, 0}, {GDK_KEY_Escape, 0, 1}};
    GtkWidget *parent = main_window();
    for (const auto &row : cases) {
        GtkWidget *dialog = name_dialog();
        user acts([&](GtkWidget *window) {
            // Nothing was clicked before, so the dialog itself must have set the focus.
            EXPECT_TRUE(gtk_widget_is_focus(entry_of(window))) << "the first entry takes what is typed";
            press(window, row.key);
        });
        EXPECT_EQ(clv_dialog_run_with_toplevel(dialog, parent, true), row.result);
    }
    gtk_widget_destroy(parent);
}

TEST(clv_dialog, return_presses_the_button_with_the_focus)
{
    GtkWidget *parent = main_window(), *dialog = name_dialog();
    user acts([](GtkWidget *window) {
        // Without this, Return would confirm the dialog and give 0.
        gtk_widget_grab_focus(find_button(window, "Cancel"));
        press(window, GDK_KEY_Return);
    });
    EXPECT_EQ(clv_dialog_run_with_toplevel(dialog, parent, true), 1);
    gtk_widget_destroy(parent);
}

// As in an entry; the space bar opens the list.
TEST(clv_dialog, return_in_a_list_confirms_the_dialog)
{
    GtkWidget *parent = main_window(), *dialog = clv_dialog_new();
    GtkWidget *combo = clv_dialog_add_combo_box(dialog, nullptr, "Mask name");
    clv_dialog_combo_add_entry(combo, {"letter", "letter"});
    clv_dialog_add_ok_cancel(dialog);
    user acts([&](GtkWidget *window) {
        // The list has the focus here and must pass the key on instead of opening.
        gtk_widget_grab_focus(combo);
        press(window, GDK_KEY_Return);
    });
    EXPECT_EQ(clv_dialog_run_with_toplevel(dialog, parent, true), 0);
    gtk_widget_destroy(parent);
}

TEST(clv_dialog, keys_that_do_nothing)
{
    GtkWidget *dialog = clv_dialog_new();
    gtk_window_set_modal(GTK_WINDOW(dialog), TRUE);
    // Escape is switched off here, while DIALOG_NO_RETURN is in force without being set; it has to
    // be cleared further down before Return can confirm.
    clv_dialog_set_policy(dialog, DIALOG_NO_ESCAPE);
    user acts([](GtkWidget *window) {
        press(window, GDK_KEY_Escape);
        press(window, GDK_KEY_Return);
        // The last press comes from an idle call, once this callback is over. It is reached with a
        // living dialog only if the two keys above did nothing. FALSE makes the call happen once.
        g_idle_add(
            [](gpointer still) -> gboolean {
                clv_dialog_clr_policy(GTK_WIDGET(still), DIALOG_NO_RETURN);
                return press(GTK_WIDGET(still), GDK_KEY_Return), FALSE;
            },
            window);
    });
    EXPECT_EQ(clv_dialog_run(dialog), 0);
    gtk_widget_destroy(dialog);
}

// Return, then "No" to the question, then Escape and "Yes" is a cancel.
TEST(clv_dialog, asks_before_it_drops_changes)
{
    GtkWidget *parent = main_window(), *dialog = clv_dialog_new();
    GtkWidget *entry = clv_dialog_add_entry(dialog, nullptr, "Name");
    clv_dialog_clr_policy(dialog, DIALOG_NO_RETURN);
    int questions = 0;
    user acts([&](GtkWidget *window) {
        // A changed text is what makes the dialog ask before it closes.
        gtk_entry_set_text(GTK_ENTRY(entry), "Book 1");
        {
            // The braces end this user before the next one is made, so each answers one question.
            // Return means no here, and the dialog stays open.
            user keeps([&](GtkWidget *question) { ++questions, press(question, GDK_KEY_Return); });
            g_signal_emit_by_name(window, "close-on-return");
        }
        user drops([&](GtkWidget *question) {
            ++questions, gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes")));
        });
        press(window, GDK_KEY_Escape);
    });
    // With false as its last argument the run leaves the dialog to the caller, who can still read
    // the entry and has to destroy it.
    EXPECT_EQ(clv_dialog_run_with_toplevel(dialog, parent, false), 1);
    EXPECT_EQ(questions, 2);
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(entry)), "Book 1") << "it stays for the caller";
    gtk_widget_destroy(dialog);
    gtk_widget_destroy(parent);
}

TEST(clv_dialog, ends_with_its_parent_while_a_question_is_open)
{
    GtkWidget *parent = main_window(), *outer = name_dialog();
    // Both start with the value that is not expected, so each inner call must have returned and
    // stored its result.
    int inner_result = 0;
    bool is_deleted = true;
    user opens([&](GtkWidget *window) {
        user asks([&](GtkWidget *inner) {
            // Four windows deep: parent, outer, inner and the question. Destroying the lowest must
            // end all three waiting calls, the innermost first, each with a refusal.
            user ends([&](GtkWidget *) { gtk_widget_destroy(parent); });
            is_deleted = clv_yes_no(inner, "Delete the page?", {.return_means_yes = true});
        });
        inner_result = clv_dialog_run_with_toplevel(name_dialog(), window, true);
    });
    // Nothing is destroyed afterwards, because the dialogs have gone with the parent.
    EXPECT_EQ(clv_dialog_run_with_toplevel(outer, parent, true), 1);
    EXPECT_EQ(inner_result, 1);
    EXPECT_FALSE(is_deleted);
}

TEST(clv_dialog, close_button_of_the_window)
{
    GtkWidget *parent = main_window();
    for (const bool asks : {false, true}) {
        GtkWidget *dialog = name_dialog();
        if (asks)
            clv_dialog_set_policy(dialog, DIALOG_ASK_ON_DELETE);
        user acts([&](GtkWidget *window) {
            // Changed in both rounds, so only the policy decides whether a question comes.
            clv_dialog_set_changed(dialog, true);
            int questions = 0;
            user drops([&](GtkWidget *question) {
                ++questions, gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes")));
            });
            // Builds the event that a window manager's close button causes. Freeing the event
            // drops a reference to its window, hence the extra one taken here.
            GdkEvent *event = gdk_event_new(GDK_DELETE);
            event->any.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window)));
            gtk_main_do_event(event);
            gdk_event_free(event);
            EXPECT_EQ(questions, asks);
        });
        EXPECT_EQ(clv_dialog_run_with_toplevel(dialog, parent, false), 1);
        // Closing must not destroy the dialog behind the caller's back.
        EXPECT_TRUE(GTK_IS_WINDOW(dialog));
        gtk_widget_destroy(dialog);
    }
    gtk_widget_destroy(parent);
}

TEST(clv_dialog, opens_where_it_was)
{
    const settings kept;
    // The first round finds the default size of 800 by 600 and leaves the window at 70, 90 with
    // 500 by 300. The second, a new dialog, must open just there.
    for (const bool again : {false, true}) {
        GtkWidget *dialog = clv_dialog_new();
        // Place and size are stored under this name, so both rounds need the same.
        gtk_widget_set_name(dialog, "TestDialog");
        gtk_window_set_resizable(GTK_WINDOW(dialog), TRUE);
        gtk_widget_show(dialog);
        settle();
        int x, y, width, height;
        gtk_window_get_position(GTK_WINDOW(dialog), &x, &y);
        gtk_window_get_size(GTK_WINDOW(dialog), &width, &height);
        if (again) {
            EXPECT_EQ(std::tuple(x, y, width, height), std::tuple(70, 90, 500, 300));
        } else {
            EXPECT_EQ(std::tuple(width, height), std::tuple(800, 600));
            gtk_window_move(GTK_WINDOW(dialog), 70, 90);
            gtk_window_resize(GTK_WINDOW(dialog), 500, 300);
            settle();
        }
        gtk_widget_destroy(dialog);
    }
    // size_x holds the left edge, not a width.
    EXPECT_EQ(kvn_env_cfg_get_int("TestDialog.size_x", 0), 70);
}

TEST(clv_dialog, opens_beside_what_the_user_wants_to_see)
{
    const settings kept; // of a screen's middle, where it would come otherwise
    const int width = gdk_screen_width(), height = gdk_screen_height();
    // The right two thirds of the screen. With a width of 1200 the page starts at 400, and the
    // dialog, 300 wide, has to end at 400 or before.
    const GdkRectangle page = {width / 3, 0, width - width / 3, height};
    GtkWidget *const dialog = clv_dialog_new();
    gtk_window_set_resizable(GTK_WINDOW(dialog), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(dialog), width / 4, height / 2);
    clv_dialog_set_beside(dialog, page);
    gtk_widget_show(dialog);
    settle();
    int x, y, its_width;
    gtk_window_get_position(GTK_WINDOW(dialog), &x, &y);
    gtk_window_get_size(GTK_WINDOW(dialog), &its_width, nullptr);
    EXPECT_LE(x + its_width, page.x);
    gtk_widget_destroy(dialog);
}

TEST(clv_dialog, stays_on_the_screen_when_it_needs_more_room_than_last_time)
{
    const settings kept;
    const int screen_height = gdk_screen_get_height(gdk_screen_get_default());
    // As if it had last been small and 100 above the lower edge. On a screen 1000 high it would
    // start at 900, but its content now needs 400, so it must move up to 580 or higher.
    for (const auto &[id, value] :
         {std::pair{"width", 200}, {"height", 100}, {"size_y", screen_height - 100}})
        kvn_env_cfg_set_int((std::string("TestDialog.") + id).c_str(), value);
    GtkWidget *dialog = clv_dialog_new(), *content = gtk_label_new("");
    gtk_widget_set_name(dialog, "TestDialog");
    gtk_widget_set_size_request(content, 300, 400);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), content, FALSE, FALSE, 0);
    gtk_widget_show_all(dialog);
    settle();
    int x, y, width, height;
    gtk_window_get_position(GTK_WINDOW(dialog), &x, &y);
    gtk_window_get_size(GTK_WINDOW(dialog), &width, &height);
    EXPECT_GE(height, 400);
    EXPECT_LE(y + height + 20, screen_height) << "its buttons, below the title of a window manager";
    gtk_widget_destroy(dialog);
}

TEST(clv_top, first_size_and_fall_back)
{
    const auto size_of = [](GtkWidget *top) {
        gtk_widget_show(top);
        settle();
        int width, height;
        gtk_window_get_size(GTK_WINDOW(top), &width, &height);
        gtk_widget_destroy(top);
        return std::pair(width, height);
    };
    // Has to come before the settings are made: without them the window gets 600 by 800, though
    // 700 by 500 is asked for.
    EXPECT_EQ(size_of(clv_top_new(700, 500)), std::pair(600, 800)) << "without settings";
    const settings kept;
    // Zero and negative sizes cannot be used and give way to 800 by 600.
    EXPECT_EQ(size_of(clv_top_new(0, -5)), std::pair(800, 600));
}
