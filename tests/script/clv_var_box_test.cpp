/*
 * Checks boxes that open and close at the click of an arrow, and the row that decides how many of
 * them fit beside its page. The first test follows the open state through signals and settings of
 * two workspaces. The others give a row different widths and compare which contents are mapped,
 * with the rule that the page keeps its minimum width before a box may open. Clicks express what
 * the user wants, while the row may hold that back until there is room.
 */
#include "script/clv_var_box.h"

#include "config/global_prop.h"
#include "dialog/clv_status.h"
#include "dialog/settings.h"
#include "dialog/user.h"
#include "script/signal_call.h"

#include <gtest/gtest.h>

#include <cstring>

namespace
{

// Takes the first button below the widget. Given a window with several boxes it could not tell
// them apart, so tests with more than one pass the box itself.
GtkWidget *arrow(GtkWidget *window)
{
    return find_widget(window, [](GtkWidget *one) { return GTK_IS_BUTTON(one); });
}

} // namespace

TEST(clv_var_box, remembers_for_each_workspace_what_is_open)
{
    const settings program;
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = clv_var_hbox_new(),
              *content = gtk_label_new("content");
    clv_var_box_set_cfg_name(box, "SideBar");
    clv_var_box_pack_start(box, content, false, false, 0);
    gtk_container_add(GTK_CONTAINER(window), box);
    // Mapped is stricter than visible: it also needs the parents to be shown, so it tells whether
    // the content is really on the screen.
    const auto is_open = [&] { return gtk_widget_get_mapped(content) != FALSE; };

    gtk_widget_show_all(window);
    EXPECT_FALSE(is_open());
    EXPECT_STREQ(gtk_button_get_label(GTK_BUTTON(arrow(window))), ">");
    gtk_button_clicked(GTK_BUTTON(arrow(window)));
    EXPECT_TRUE(is_open());
    EXPECT_STREQ(gtk_button_get_label(GTK_BUTTON(arrow(window))), "<");
    kvn_script_signal_send("signal-workspace-save");

    // Nothing is stored for this workspace yet, so loading it must close the box that was left
    // open in the first one.
    global_set_workspace("02");
    kvn_script_signal_send("signal-workspace-load");
    EXPECT_FALSE(is_open());
    gtk_widget_show_all(window);
    EXPECT_FALSE(is_open()) << "showing the window again does not open it";

    // From here on a click is stored at once, without the save signal that the first workspace
    // needed.
    KVN_ENV.save_workspace_immediately = 1;
    gtk_button_clicked(GTK_BUTTON(arrow(window)));
    // The key says Close, so 0 means open, and the default -1 would reveal a missing entry. The
    // click has written the entry for 02, the save signal the one for 01.
    EXPECT_EQ(kvn_env_cfg_get_int("workspace-02.SideBarClose", -1), 0);
    EXPECT_EQ(kvn_env_cfg_get_int("workspace-01.SideBarClose", -1), 0);

    clv_var_box_set_hide(box, true);
    kvn_script_signal_send("signal-kvn-properties-changed");
    EXPECT_FALSE(gtk_widget_get_visible(box));
    gtk_widget_destroy(window);
    kvn_script_signal_send("signal-workspace-load"); // nobody hears it any more
}

TEST(clv_var_row, its_page_keeps_its_room)
{
    constexpr int PAGE = 300;
    const settings program;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const row = clv_var_row_new(PAGE),
                     *const page = gtk_vbox_new(FALSE, 0);
    gtk_container_add(GTK_CONTAINER(window), row);
    gtk_box_pack_start(GTK_BOX(row), page, TRUE, TRUE, 0);
    // The member initializers make a new box and content for each row, so the rows need to give
    // just the width.
    struct {
        int width;
        GtkWidget *box = clv_var_hbox_new(), *content = gtk_vbox_new(FALSE, 0);
    } sides[] = {{100}, {200}};
    for (const auto &side : sides) {
        gtk_widget_set_size_request(side.content, side.width, -1);
        clv_var_box_set_cfg_name(side.box, std::to_string(side.width).c_str(), false);
        clv_var_box_pack_start(side.box, side.content, false, false, 0);
        gtk_box_pack_start(GTK_BOX(row), side.box, FALSE, FALSE, 0);
    }
    gtk_widget_show_all(window);
    const auto open_at = [&](int width) { // which boxes are open then
        // The row is given its size directly, so the result can be read at once without waiting
        // for the window to be resized.
        GtkAllocation place = {0, 0, width, 100};
        gtk_widget_size_allocate(row, &place);
        // One digit for each side in the order of the table: "10" means that the box of 100 is
        // open and the one of 200 is closed.
        std::string open;
        for (const auto &side : sides)
            open += gtk_widget_get_mapped(side.content) ? '1' : '0';
        EXPECT_TRUE(page->allocation.width >= PAGE || open == "00") << width;
        return open;
    };
    GtkRequisition least;
    gtk_widget_size_request(row, &least);
    // The narrower content alone asks for 100, so a smaller request shows that neither the
    // contents nor the page of 300 count in it.
    EXPECT_LT(least.width, 100) << "no open box widens the window";
    // Of 800, the page leaves 500, enough for 100 and 200. Of 500 it leaves 200, where the first
    // box takes 100 and the second no longer fits. Of 350 it leaves 50, too little for either. The
    // last row shows that boxes closed for want of room come back by themselves.
    for (const auto &[width, open] :
         {std::pair(800, "11"), {500, "10"}, {350, "00"}, {200, "00"}, {800, "11"}})
        EXPECT_EQ(open_at(width), open) << width;

    GtkWidget *const entry = gtk_entry_new();
    gtk_container_add(GTK_CONTAINER(sides[0].content), entry);
    gtk_widget_show(entry);
    gtk_widget_grab_focus(entry);
    // Not done with open_at, whose check need not hold here: a box kept open for its focused entry
    // leaves the page less than 300. Once the focus is gone, the same width closes the box.
    GtkAllocation narrow = {0, 0, 350, 100};
    gtk_widget_size_allocate(row, &narrow);
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window)), entry) << "who types there goes on";
    gtk_window_set_focus(GTK_WINDOW(window), nullptr);
    EXPECT_EQ(open_at(350), "00");

    // Two clicks leave the second box as the one opened last. At 560 the page leaves 260, enough
    // for either box but not for both, so this one wins over the first.
    gtk_button_clicked(GTK_BUTTON(arrow(sides[1].box)));
    gtk_button_clicked(GTK_BUTTON(arrow(sides[1].box)));
    EXPECT_EQ(open_at(560), "01") << "what the user has opened last comes first";
    // Bare closes the boxes although there is room for them. A click still opens a single one, and
    // leaving the bare state brings back the other too.
    clv_var_row_set_bare(window, true);
    EXPECT_EQ(open_at(800), "00");
    gtk_button_clicked(GTK_BUTTON(arrow(sides[0].box)));
    EXPECT_EQ(open_at(800), "10");
    clv_var_row_set_bare(window, false);
    EXPECT_EQ(open_at(800), "11");
    gtk_widget_destroy(window);
}

TEST(clv_var_row, asks_for_room_only_as_long_as_there_is_none)
{
    const settings program;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const column = gtk_vbox_new(FALSE, 0),
                     *const status = clv_status_new(), *const row = clv_var_row_new(300),
                     *const box = clv_var_hbox_new(), *const content = gtk_vbox_new(FALSE, 0);
    gtk_container_add(GTK_CONTAINER(window), column);
    gtk_box_pack_start(GTK_BOX(column), row, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(column), status, FALSE, TRUE, 0);
    gtk_widget_set_size_request(content, 200, -1);
    clv_var_box_pack_start(box, content, false, false, 0);
    gtk_box_pack_start(GTK_BOX(row), box, FALSE, FALSE, 0);
    // The page needs 300 and the content 200, so 350 is too narrow for both.
    gtk_window_set_default_size(GTK_WINDOW(window), 350, 100);
    gtk_widget_show_all(window);
    // Looks for the text in any label of the status widget and keeps waiting for it, since it need
    // not be there as soon as the click returns.
    const auto says = [status](const char *text) {
        return wait_until([=] {
            return find_widget(status, [text](GtkWidget *one) {
                       return GTK_IS_LABEL(one) && strstr(gtk_label_get_text(GTK_LABEL(one)), text);
                   }) != nullptr;
        });
    };
    // Closed first, so that the click asks to open it, a wish that cannot be met at this width.
    clv_var_box_set_close(box, true);
    gtk_button_clicked(GTK_BUTTON(arrow(box)));
    EXPECT_TRUE(says("There is no room for it"));
    // At 800 there is room for both, so the box must open without another click and the message
    // must give way to "Ready".
    gtk_widget_set_size_request(window, 800, -1);
    EXPECT_TRUE(says("Ready"));
    EXPECT_TRUE(gtk_widget_get_visible(content));
    gtk_widget_destroy(window);
}
