/*
 * Works the signal list, the editable order list and the small dialogs through real GTK widgets,
 * as a user would. The widgets are looked up inside their windows, then clicked, typed into or
 * sent events. For a dialog, a user object is set up before the call that opens it, and its
 * callback gets the dialog's window while that call has not yet returned.
 */
#include "dialog/dialog_rows.h"
#include "dialog/user.h"
#include "hotkeys/clv_signal_list.h"
#include "hotkeys/hotkey_misc.h"
#include "hotkeys/name_dialogs.h"
#include "hotkeys/order_list.h"
#include "platform/data_path.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

namespace
{

GtkTreeView *table_in(GtkWidget *widget)
{
    return GTK_TREE_VIEW(find_widget(widget, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); }));
}
// Without a parent row, GTK counts the rows of the top level.
int rows_in(GtkWidget *widget)
{
    return gtk_tree_model_iter_n_children(gtk_tree_view_get_model(table_in(widget)), nullptr);
}

} // namespace

TEST(clv_signal_list, offers_what_users_may_choose)
{
    const auto signals = signal_descriptions_read(data_path("scripte/kvn.kvn-signals").c_str());
    ASSERT_TRUE(signals);
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *list = clv_signal_list_new();
    gtk_container_add(GTK_CONTAINER(window), list);
    clv_signal_list_load(list, *signals);
    gtk_widget_show_all(window);
    // All bits set lets the most rows through. The counts below are compared with this one and not
    // with fixed numbers, so new signals do not break the test.
    clv_signal_list_set_policy(list, ~0u);
    const int all = rows_in(list);
    EXPECT_GT(all, 200); // with try, catch and the like
    clv_signal_list_set_policy(list, SIGNAL_FOR_USERS);
    EXPECT_LT(rows_in(list), all);
    EXPECT_FALSE(clv_signal_list_get(list));

    int appended = 0;
    // Swapped, the handler gets &appended as its first argument. The plus turns the lambda into
    // the plain function pointer that G_CALLBACK can cast.
    g_signal_connect_swapped(list, "signal-append", G_CALLBACK(+[](int *count) { ++*count; }), &appended);
    GtkTreePath *first = gtk_tree_path_new_first();
    // Activating a row from code just emits the signal and selects nothing, so the cursor has to
    // be put there first.
    gtk_tree_view_set_cursor(table_in(list), first, nullptr, FALSE);
    gtk_tree_view_row_activated(table_in(list), first, gtk_tree_view_get_column(table_in(list), 0));
    gtk_tree_path_free(first);
    EXPECT_EQ(appended, 1);
    const auto chosen = clv_signal_list_get(list);
    ASSERT_TRUE(chosen);
    EXPECT_EQ(chosen->typ, CMD_SIGNAL);
    // Searching backwards from position 0 can match at the very start alone, so this tests the
    // prefix.
    EXPECT_EQ(chosen->command.rfind("signal-", 0), 0u);
    const int users = rows_in(list);
    gtk_button_clicked(GTK_BUTTON(find_button(list, "TOOL")));
    EXPECT_LT(rows_in(list), users);
    gtk_widget_destroy(window);
}

TEST(order_list, keeps_a_name_that_is_left_without_return)
{
    std::string name = "old";
    // A list of one row and one column. Its functions hold a reference to name, which is therefore
    // declared before the list and outlives it.
    order_list list(
        [] { return 1; },
        {{"Name", 100, [&](int) { return name; }, {}, [&](int, const std::string &typed) { name = typed; }}});
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_container_add(GTK_CONTAINER(window), list.scrolled);
    gtk_widget_show_all(window);
    list.show(0);
    list.edit(0);
    GtkWidget *entry = find_widget(window, [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
    ASSERT_TRUE(entry);
    gtk_entry_set_text(GTK_ENTRY(entry), "new");
    // A made-up loss of focus, with no Return before it. Freeing the event drops a reference to
    // its window, so one is taken for it here.
    GdkEvent *leaves = gdk_event_new(GDK_FOCUS_CHANGE);
    leaves->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(entry)));
    leaves->focus_change.in = FALSE;
    gtk_widget_event(entry, leaves);
    gdk_event_free(leaves);
    EXPECT_EQ(name, "new");
    gtk_widget_destroy(window);
}

TEST(hotkey_dialogs, give_what_the_user_chooses)
{
    const temp_folder folder;
    folder.file("Default", "");
    GtkWidget *parent = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(parent);
    {
        const user types([](GtkWidget *window) {
            GtkWidget *entry = find_widget(window, [](GtkWidget *one) { return GTK_IS_ENTRY(one); }),
                      *ok = find_button(window, "Ok");
            // "default" clashes with the existing file "Default", so upper and lower case count as
            // the same. The others are empty, lead out of the folder or begin with a dot.
            for (const char *refused : {"default", "", "../x", ".x"}) {
                gtk_entry_set_text(GTK_ENTRY(entry), refused);
                EXPECT_FALSE(gtk_widget_is_sensitive(ok)) << refused;
            }
            gtk_entry_set_text(GTK_ENTRY(entry), "wide");
            gtk_button_clicked(GTK_BUTTON(ok));
        });
        EXPECT_EQ(clv_view_name(parent, folder.path().c_str()), "wide");
    }
    const std::vector<widget_choice> choices = {{"one", "item one"}, {"two", "item two"}};
    {
        const user selects(
            [](GtkWidget *window) { gtk_button_clicked(GTK_BUTTON(find_button(window, "Select"))); });
        // The result points into choices, which must outlive it. With no row picked, Select gives
        // the first one.
        EXPECT_EQ(clv_widget_select(parent, choices), &choices[0]);
    }
    {
        // Quitting with 1 cancels and gives no text. Quitting with 0, as in the next block,
        // accepts the number 2 that was offered.
        const user cancels([](GtkWidget *window) { clv_dialog_quit(window, 1); });
        EXPECT_FALSE(clv_hotkey_misc_get_string(parent, "Name"));
    }
    {
        const user accepts([](GtkWidget *window) { clv_dialog_quit(window, 0); });
        EXPECT_EQ(clv_hotkey_misc_get_integer(parent, "How often", 2, -1), 2);
    }
    gtk_widget_destroy(parent);
}
