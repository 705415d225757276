/*
 * Checks how containers pass things on to what they hold. A setbox gives its drx_par set to the
 * children that were appended to it, a barbox closes its bars and opens them again in their old
 * order, and open_par_box keeps to one window for one pointer. The setbox case follows one box
 * through two sets and then none, and compares the calls its child has heard after each step.
 */
#include "settings/clv_setbox.h"

#include "dialog/settings.h"
#include "dialog/user.h"
#include "parameters/drx_par_update.h"
#include "script-widgets/layout.h"
#include "script/signal_call.h"
#include "settings/clv_set.h"
#include "settings/open_par_box.h"

#include <gtest/gtest.h>

namespace
{

std::shared_ptr<drx_par> new_par()
{
    return drx_par_parse_mem("dpi: 300 [enum] 300 600", false, DRX_PAR_SCAN);
}

// Merges and then runs the update pass, which is what calls those who listen to the set.
void change(drx_par &par, const char *settings)
{
    drx_par_merge_par_str(par, settings);
    drx_par_do_update(par, DRX_PAR_CHECK_CHANGED);
}

} // namespace

TEST(clv_setbox, its_children_follow_the_set_that_it_holds)
{
    GtkWidget *box = clv_setbox_new(), *child = gtk_label_new(nullptr), *row = clv_set_new();
    // The box is in no window, so the test holds it itself. The reference keeps it valid between
    // destroying it and the last line.
    g_object_ref_sink(box);
    std::string heard;
    const auto par = new_par(), other = new_par();
    for (GtkWidget *one : {child, row})
        gtk_box_pack_start(GTK_BOX(box), one, FALSE, FALSE, 0);
    clv_set_setting(row, "dpi");
    // Packing places the widget, appending makes it follow the set. The row needs no callbacks,
    // unlike the plain label.
    clv_setbox_append_child(box, row);
    clv_setbox_append_child(box, child,
                            {.set =
                                 [&](const auto &set) {
                                     // The update pass started in here must not come back to the
                                     // child as an update. The text heard therefore has one
                                     // update, the one from the change to 600.
                                     heard += set ? " set" : " none";
                                     if (set)
                                         drx_par_do_update(*set, DRX_PAR_CHECK_CHANGED); // not for us
                                 },
                             .update = [&] { heard += " update"; }});
    clv_setbox_set_drx_par(box, par);
    change(*par, "dpi:600");
    EXPECT_EQ(std::exchange(heard, {}), " set update");
    EXPECT_EQ(clv_set_get_translated(row), "Resolution=600dpi");

    clv_setbox_set_drx_par(box, other);
    // The box holds the other set by now, so a change in the old one must go unheard.
    change(*par, "dpi:300");
    EXPECT_EQ(std::exchange(heard, {}), " set");
    clv_setbox_set_drx_par(box, nullptr);
    gtk_widget_destroy(child);
    // The child is gone, so its callbacks must not run again and the text stays at none.
    clv_setbox_refresh(box);
    EXPECT_EQ(heard, " none");
    // One owner each, the variables of this test: box and row have released both sets while they
    // still exist.
    EXPECT_EQ(par.use_count() + other.use_count(), 2);
    gtk_widget_destroy(box);
    g_object_unref(box);
}

TEST(clv_setbox, a_layout_gives_it_the_set_of_a_variable)
{
    layout window(R"(item setbox "box" { var_drx_par = "par"; item set "dpi" { setting = "dpi"; } })");
    kvn_script_var_add(*window.script, "drx-par-t", "par");
    kvn_script_var_set(*window.script, "drx-par-t", "par", new_par());
    // The box reads its variable on this signal, so the variable has to be filled before. The row
    // inside gets the set from the box.
    kvn_script_signal_send("settings-setup");
    EXPECT_EQ(clv_set_get_translated(window.at("dpi")), "Resolution=300dpi");
}

TEST(clv_barbox, a_bar_closes_and_comes_back_to_its_place)
{
    layout window(R"(item barbox "bars" { item barbox_box "a" { name = "A"; } item barbox_box "b" { }
                                          item barbox_box "c" { name = "C"; } })");
    gtk_widget_show(window.window);
    // Gives null for a handle that is not mapped, so it also tells whether a bar is open or
    // closed.
    const auto handle = [&](const char *tooltip) {
        GtkWidget *found = find_widget(window.at("bars"), [tooltip](GtkWidget *one) {
            g_autofree char *text = gtk_widget_get_tooltip_text(one);
            return text && !strcmp(text, tooltip);
        });
        return found && gtk_widget_get_mapped(found) ? found : nullptr;
    };
    const auto above = [&](const char *one, const char *other) {
        GtkAllocation a, b;
        // Positions are assigned while events are handled, so pending ones have to run before the
        // places are compared.
        while (gtk_events_pending())
            gtk_main_iteration();
        gtk_widget_get_allocation(window.at(one), &a);
        gtk_widget_get_allocation(window.at(other), &b);
        return a.y < b.y;
    };
    gtk_widget_grab_focus(handle("Close A"));
    click(handle("Close A"));
    // A bar without a name gets this text in its place.
    click(handle("Close Unknown barbox name"));
    gtk_widget_show_all(window.window); // does not bring them back
    EXPECT_FALSE(gtk_widget_get_mapped(window.at("a")));
    EXPECT_TRUE(gtk_widget_get_mapped(window.at("c")));
    EXPECT_TRUE(gtk_widget_is_focus(handle("Open  A"))); // the same key opens it again
    // Opened in the order b, a, yet a has to be above b again: the place comes from the layout and
    // not from the order of opening.
    click(handle("Open  Unknown barbox name"));
    click(handle("Open  A"));
    EXPECT_TRUE(above("a", "b") && above("b", "c"));
    EXPECT_FALSE(handle("Open  A"));
}

TEST(open_par_box, opens_one_window)
{
    const settings program;
    GtkWidget *parent = gtk_window_new(GTK_WINDOW_TOPLEVEL), *window = nullptr;
    gtk_widget_set_name(parent, "Main");
    int made = 0;
    const par_box box = {"Box", [&] { return ++made, gtk_window_new(GTK_WINDOW_TOPLEVEL); }};
    open_par_box(parent, window, box);
    // The first call has filled window, so this one makes nothing and the count stays at 1.
    open_par_box(parent, window, box);
    EXPECT_EQ(made, 1);
    EXPECT_STREQ(gtk_widget_get_name(window), "Main.Box");
    gtk_widget_destroy(window); // the user closes it
    // The pointer has to be cleared when the window goes, or the next call would take a destroyed
    // window for an open one.
    EXPECT_FALSE(window);
}
