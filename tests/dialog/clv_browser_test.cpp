/*
 * Fills one folder with built-in scripts and one with the user's own, shows both in a browser and
 * narrows the list through its search entry. Then it activates a row and checks that signal and
 * entry agree with it.
 */
#include "dialog/clv_browser.h"

#include "temp_folder.h"
#include "user.h"

#include <gtest/gtest.h>

TEST(clv_browser, finds_entries_by_name_and_info)
{
    const temp_folder built_in, own;
    built_in.file("a.lua", "");
    built_in.file(
        "a.lua.info",
        "group Info { string Name \"Turn pages\" string ShortInfo \"by ABC\" string Help \"Turns.\" }");
    own.file("xAbCx.lua", "");
    own.file("other.lua", "");
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *browser = clv_browser_new();
    gtk_container_add(GTK_CONTAINER(window), browser);
    clv_browser_set_path(browser, built_in.path().c_str(), own.path().c_str(), nullptr, ".lua");
    gtk_widget_show_all(window);
    GtkTreeView *view =
        GTK_TREE_VIEW(find_widget(window, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); }));
    GtkWidget *search = find_widget(window, [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
    const auto count = [&] { return gtk_tree_model_iter_n_children(gtk_tree_view_get_model(view), nullptr); };

    // Three scripts; the .info file only describes a.lua and has no row of its own.
    EXPECT_EQ(count(), 3);
    EXPECT_FALSE(clv_browser_if_sel(browser));
    gtk_entry_set_text(GTK_ENTRY(search), "aBc");
    // Case does not count: "by ABC" matches in the info of a.lua, and xAbCx.lua by its name.
    // other.lua drops out.
    EXPECT_EQ(count(), 2);

    int activated = 0;
    on_signal(browser, "browser-select", [&] { ++activated; });
    GtkTreePath *first = gtk_tree_path_new_first();
    gtk_tree_view_set_cursor(view, first, nullptr, FALSE);
    // Does what a double click on the row would do.
    gtk_tree_view_row_activated(view, first, gtk_tree_view_get_column(view, 0));
    gtk_tree_path_free(first);
    EXPECT_EQ(activated, 1);
    const browser_entry entry = clv_browser_get(browser);
    // Its label is "Turn pages", which comes before xAbCx.lua.
    EXPECT_EQ(entry.name, "a.lua") << "sorted by label";
    EXPECT_EQ(entry.path, built_in / "a.lua");
    EXPECT_EQ(entry.kind, BROWSER_BUILT_IN);

    gtk_entry_set_text(GTK_ENTRY(search), "");
    EXPECT_EQ(count(), 3);
    gtk_widget_destroy(window);
}
