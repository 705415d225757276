/*
 * Checks that the table of tools and the tool_root behind it stay in step. Tools made, moved or
 * removed in the root must appear in the table, and what is chosen, renamed or commanded in the
 * table must reach the root. A tool_list joins one page to one tool box in a window; the tests
 * change either side and compare the other. The last one also runs the script that decides which
 * entries of the menu can be used.
 */
#include "view/clv_tool_box.h"

#include "commands/user_talk.h"
#include "dialog/user.h"
#include "script/signal_call.h"
#include "tools_on_page.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

class tool_list
{
public:
    tool_list()
    {
        clv_tool_box_set_tool_root(box, &page->root);
        gtk_container_add(GTK_CONTAINER(window), box);
        gtk_widget_show_all(window);
    }
    ~tool_list() { gtk_widget_destroy(window); }

    std::vector<std::string> names() { return table_column(view, 1); }
    void rename(const char *row, const char *text)
    {
        g_autoptr(GList) cells =
            gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(gtk_tree_view_get_column(view, 1)));
        // Ends an edit as if the user had typed the text into the cell; row is a tree path such as
        // "0".
        g_signal_emit_by_name(cells->data, "edited", row, text);
    }
    bool can_rename(int row)
    {
        // One renderer draws all rows of its column and keeps the values of the row it was last
        // given, so table_row has to come before the property is read.
        table_row(view, row);
        g_autoptr(GList) cells =
            gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(gtk_tree_view_get_column(view, 1)));
        gboolean editable;
        g_object_get(cells->data, "editable", &editable, nullptr);
        return editable;
    }

    tool &rect(const char *name) { return *tool_rect_new(page->root, TOOL_RECT, {{0, 0, 100, 100}, name}); }

    // Held by pointer so that a test can end the page while the box still shows it. The view is
    // declared last because it is looked up inside the box.
    std::unique_ptr<tools_on_page> page = std::make_unique<tools_on_page>(view_size{2480, 3508});
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = clv_tool_box_new();
    GtkTreeView *view =
        GTK_TREE_VIEW(find_widget(box, [](GtkWidget *one) { return bool(GTK_IS_TREE_VIEW(one)); }));
};

// The script allows Duplicate when a picture is there and the active tool is a rectangle. In all
// other cases the entry is greyed out.
constexpr char MENU[] =
    R"(item menu "view-tool-box-menu" { item check_update_list {
       check_par = "\"tool-menu:active_tool\": none [string]\n\"tool-menu:image_avail\": no [enum] yes no\n)"
    R"(\"tool-menu:image_version\": no [enum] yes no\n\"tool-menu:double\": [update]\n";
       check_prg = "version 2 if (\"tool-menu:image_avail\" == yes && \"tool-menu:active_tool\" == rectangle) )"
    R"({ sensitive \"tool-menu:double\" } else { insensitive \"tool-menu:double\" }"; }
       item menu_item "double" { label = "Duplicate"; update_list_id = "tool-menu:double"; } })";

} // namespace

TEST(clv_tool_box, the_order_of_the_list_is_that_of_the_mask)
{
    tool_list list;
    clv_tool_box_set_signal_group(list.box, "one view");
    for (const char *name : {"a", "b", "c"})
        list.rect(name);
    const auto send = [](const char *message, const char *group) {
        kvn_script_signal_send({.name = "signal-tool-box-cmd", .message = message, .group = group});
    };
    // The tool made last, c, is the selected one and moves from a b c to a c b. Capitals in the
    // command make no difference.
    send("cmd=TOOLUP", "one view");
    EXPECT_THAT(list.names(), ElementsAre("a", "c", "b"));
    EXPECT_EQ(list.page->root.tools[1]->name, "c");
    EXPECT_EQ(list.page->root.selected->name, "c");
    send("cmd=toolup", "one view");
    // The order is c a b already, so this changes nothing. The next command carries the name of
    // another group and must be ignored, or c would move down again.
    send("cmd=toolup", "one view"); // it is at the top
    send("cmd=tooldown", "another view");
    EXPECT_THAT(list.names(), ElementsAre("c", "a", "b"));
}

TEST(clv_tool_box, tools_are_chosen_and_named_in_it)
{
    tool_list list;
    list.rect("a");
    // With false the tools are added to those already there, so a stays. The barcode is listed
    // under its variable, and asplit has no name to show.
    tool_set_save_str(list.page->root, "tool barcode variable=barcode_2 x=1 y=2 w=30 h=40; tool asplit;",
                      false);
    EXPECT_THAT(list.names(), ElementsAre("a", "barcode_2", ""));
    GtkTreePath *first = gtk_tree_path_new_from_string("0");
    gtk_tree_view_set_cursor(list.view, first, nullptr, FALSE);
    gtk_tree_path_free(first);
    EXPECT_EQ(list.page->root.selected, list.page->root.tools[0].get());
    EXPECT_TRUE(list.can_rename(0));
    EXPECT_FALSE(list.can_rename(1)); // its name is chosen from a list
    EXPECT_FALSE(list.can_rename(2)); // it has none
    list.rename("0", "Plate 3");
    EXPECT_EQ(list.page->root.tools[0]->name, "Plate 3");

    // Removes Plate 3, which has been the selected tool since the cursor was set. No other row may
    // become selected in its place.
    clv_tool_remove_selected(list.page->root);
    EXPECT_THAT(list.names(), ElementsAre("barcode_2", ""));
    EXPECT_EQ(gtk_tree_selection_count_selected_rows(gtk_tree_view_get_selection(list.view)), 0);
    list.page.reset(); // the view ends before its list
    EXPECT_THAT(list.names(), ElementsAre());
}

TEST(clv_tool_box, its_menu_offers_what_suits_the_chosen_tool)
{
    user_talk_set({});
    tool_list list;
    clv_tool_box_set_kvn_script(list.box, true, MENU, "one view");
    // GTK keeps the menus attached to a widget in a list, whose first one is the menu built from
    // the script.
    GtkWidget *menu = GTK_WIDGET(gtk_menu_get_for_attach_widget(GTK_WIDGET(list.view))->data);
    GtkWidget *entry = gtk_widget_get_parent(find_label(menu, "Duplicate"));
    clv_tool_box_set_image_avail(list.box, true);
    EXPECT_FALSE(gtk_widget_get_sensitive(entry));
    // A new tool is selected as soon as it is made, so the script runs again without a click: a
    // rectangle enables the entry, the entire image disables it.
    list.rect("a");
    EXPECT_TRUE(gtk_widget_get_sensitive(entry));
    tool_entire_image_new(list.page->root);
    EXPECT_FALSE(gtk_widget_get_sensitive(entry));
}
