/*
 * Tests of a panel that collects images of a job and moves them behind a destination. The tests
 * show an image in the job, press the buttons or keys of the panel and compare its rows, its
 * messages and the image shown. A row reads as name, place in the job and list position, so "B
 * 3/7" is the third image with list position 7. Moving needs both collected images and a
 * destination, and the panel has to cope with images that change place or vanish in the meantime.
 */
#include "dialog/user.h"
#include "image_manager.h"
#include "layout.h"
#include "script/signal_call.h"

#include <gmock/gmock.h>

namespace
{

// The panel, and a job of six images.
struct img_select {
    img_select() { gtk_widget_show(window.window); }

    GtkWidget *button(const char *label) { return find_button(panel, label); }
    bool told(const char *text) { return find_label(panel, text) != nullptr; }
    // Add takes the image on display and may then show another one, so each place, counted from 0,
    // is shown anew before the click.
    void collect(std::initializer_list<size_t> places)
    {
        for (const size_t place : places) {
            job.show(place);
            click(button("Add"));
        }
    }

    // The job is declared before the window, so it is there when the panel is built. Each pair is
    // a list position and a name.
    image_manager job{{{1, "a"}, {2, "b"}, {7, "B"}, {4, "d"}, {9, "e"}, {6, "f"}}};
    layout window{"item img_select \"panel\" { height = 500; }"};
    GtkWidget *panel = window.at("panel"),
              *list = find_widget(panel, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); }),
              *direction = find_widget(panel, [](GtkWidget *one) { return GTK_IS_COMBO_BOX(one); });
};

} // namespace

TEST(scr_img_select, images_are_collected_one_after_the_other)
{
    img_select select;
    select.job.show(1);
    click(select.button("Add"));
    click(select.button("Add")); // its name differs from the first one's by its case only
    EXPECT_EQ(listed(select.list), "b 2/2, B 3/7");
    EXPECT_EQ(select.job.shown(), "d");

    gtk_combo_box_set_active(GTK_COMBO_BOX(select.direction), 1);
    // With row 1 of the direction list, Add does not go on to another image.
    click(select.button("Add"));
    EXPECT_EQ(select.job.shown(), "d");
    gtk_combo_box_set_active(GTK_COMBO_BOX(select.direction), 0);
    // "f" is the last image and has none behind it, so the one before it, "e", which is not
    // collected, is shown.
    select.job.show(5);
    click(select.button("Add"));
    EXPECT_EQ(select.job.shown(), "e");
}

TEST(scr_img_select, an_image_stands_in_one_place_only_and_the_user_is_told)
{
    img_select select;
    // The second Add of the same image is refused, and the job stays at that image.
    select.collect({1, 1});
    EXPECT_TRUE(select.told("This image is already in the list"));
    EXPECT_EQ(select.job.shown(), "b");
    click(select.button("Select destination"));
    EXPECT_TRUE(select.told("This image is to be moved itself"));

    // Showing another image takes the message away, as it was about the one before.
    select.job.show(4);
    EXPECT_FALSE(select.told("This image is to be moved itself")); // that was another one
    click(select.button("Select destination"));
    EXPECT_TRUE(select.told("e"));
    // The rule holds both ways: a collected image cannot be the destination, and the destination
    // cannot be collected.
    click(select.button("Add"));
    EXPECT_TRUE(select.told("This image is the destination"));
    EXPECT_EQ(listed(select.list), "b 2/2");

    select.job.images.clear();
    click(select.button("Add"));
    EXPECT_TRUE(select.told("No image present"));
}

TEST(scr_img_select, images_move_behind_the_destination_in_the_order_of_the_list)
{
    img_select select;
    select.collect({1, 2});
    // Images are collected, but there is no destination yet.
    EXPECT_FALSE(gtk_widget_is_sensitive(select.button("Move")));
    select.job.show(4);
    click(select.button("Select destination"));
    select.job.busy = true;
    click(select.button("Move"));
    EXPECT_TRUE(select.told("The images cannot be moved now"));
    // The refused move leaves the list unsaved, so the panel still reports a change and Move can
    // be tried again.
    EXPECT_TRUE(scr_img_select_get_changed(select.panel));

    select.job.busy = false;
    // Giving up is no failure: no message appears, yet the list still counts as changed.
    select.job.gives_up = true; // the user himself, when he is asked
    click(select.button("Move"));
    EXPECT_FALSE(select.told("The images cannot be moved now"));
    EXPECT_TRUE(scr_img_select_get_changed(select.panel));

    select.job.gives_up = false;
    click(select.button("Move"));
    EXPECT_FALSE(scr_img_select_get_changed(select.panel));
    std::string list;
    // The destination comes first as 5/9, followed by the images in the order of the list. Behind
    // "e" this turns a b B d e f into a d e b B f.
    for (const img_select_entry &entry : select.job.moved)
        list += std::to_string(entry.image_pos) + "/" + std::to_string(entry.list_pos) + " ";
    EXPECT_EQ(list, "5/9 2/2 3/7 ");
    EXPECT_EQ(select.job.order(), "a d e b B f");

    choose_row(select.list, 0); // it has another position now
    EXPECT_EQ(select.job.shown(), "b");
    // Only the chosen row has been brought up to date: "b" is fourth now, while "B" still shows
    // its old place 3 until the job is opened again below.
    EXPECT_EQ(listed(select.list), "b 4/2, B 3/7");

    click(select.button("Move"));
    EXPECT_TRUE(select.told("The images are being moved"));
    select.job.open(); // as the manager does when they are
    EXPECT_FALSE(select.told("The images are being moved"));
    EXPECT_EQ(listed(select.list), "b 4/2, B 5/7");
}

TEST(scr_img_select, a_new_image_is_not_moved_in_the_place_of_a_deleted_one)
{
    img_select select;
    select.collect({1, 2});
    select.job.show(4);
    click(select.button("Select destination"));
    // The second index counts after the first removal: a B d e f has "e" at 3. Each new image gets
    // the list position of the deleted one, so that position alone does not tell them apart; the
    // name does.
    for (const size_t image : {1, 3}) { // "b", and "e", which is the destination
        const int list_pos = select.job.images[image].first;
        select.job.remove(image);
        select.job.images.emplace_back(list_pos, "new");
    }
    // Shows the new image with the list position of "b". The row of "b" goes instead of passing to
    // it, and with its destination deleted as well, Move is locked.
    select.job.show(4);
    EXPECT_EQ(listed(select.list), "B 3/7");
    EXPECT_FALSE(gtk_widget_is_sensitive(select.button("Move")));
}

TEST(scr_img_select, the_list_is_edited_by_keys)
{
    img_select select;
    select.collect({0, 1, 2, 3});
    // The keys are sent to the window and reach the widget with the focus, here the list.
    gtk_widget_grab_focus(select.list);
    choose_row(select.list, 3);
    // "d" moves up one row, before "B", and stays selected, so the Delete that follows removes
    // "d".
    press(select.window.window, GDK_KEY_Up, GDK_MOD1_MASK);
    EXPECT_EQ(listed(select.list), "a 1/1, b 2/2, d 4/4, B 3/7");
    press(select.window.window, GDK_KEY_Delete);
    EXPECT_EQ(listed(select.list), "a 1/1, b 2/2, B 3/7");
    EXPECT_EQ(select.job.shown(), "d"); // the next one is selected, and not shown
    press(select.window.window, GDK_KEY_Delete);
    // The first of these two removes "B", the last row; the selection then falls back to "b",
    // which the second removes.
    press(select.window.window, GDK_KEY_Delete);
    EXPECT_EQ(listed(select.list), "a 1/1");
}

TEST(scr_img_select, goes_through_the_job_by_buttons_and_by_keys)
{
    img_select select;
    // Each step starts where the one before ended: f, back to e, then a, on to b. The buttons then
    // run through the same steps from b, which works because the first goes to the end.
    const struct {
        const char *tooltip;
        guint key;
        const char *shown;
    } steps[] = {{"Goto last image", GDK_KEY_End, "f"},
                 {"Image back", GDK_KEY_Left, "e"},
                 {"Goto first image", GDK_KEY_Home, "a"},
                 {"Image forward", GDK_KEY_Right, "b"}};
    gtk_widget_grab_focus(select.panel);
    for (const auto &step : steps) {
        press(select.window.window, step.key, GDK_MOD1_MASK);
        EXPECT_EQ(select.job.shown(), step.shown);
    }
    for (const auto &step : steps) {
        GtkWidget *button = find_widget(select.panel, [&](GtkWidget *one) {
            // The result is a new string to be freed, or null for the many widgets without a
            // tooltip.
            gchar *tooltip = gtk_widget_get_tooltip_text(one);
            // The key follows, in the language of the desktop
            const bool found = tooltip && g_str_has_prefix(tooltip, step.tooltip);
            g_free(tooltip);
            return found;
        });
        ASSERT_TRUE(button) << step.tooltip;
        click(button);
        EXPECT_EQ(select.job.shown(), step.shown);
    }
}

TEST(scr_img_select, everything_goes_when_the_user_says_so_or_the_job_changes)
{
    img_select select;
    const auto clear_all = [&](const char *answer) {
        // Answers the question that the click below brings up, so it has to exist before that
        // click and until it is done.
        user operator_([answer](GtkWidget *question) { click(find_button(question, answer)); });
        click(select.button("Clear all"));
    };
    // Collects "b" and makes "e" the destination, so that the list, the Move button and the label
    // all have something to lose.
    const auto fill = [&] {
        select.collect({1});
        select.job.show(4);
        click(select.button("Select destination"));
    };
    fill();
    clear_all("No");
    EXPECT_EQ(listed(select.list), "b 2/2");
    EXPECT_TRUE(gtk_widget_is_sensitive(select.button("Move")));
    clear_all("Yes");
    EXPECT_EQ(listed(select.list), "");
    EXPECT_FALSE(gtk_widget_is_sensitive(select.button("Move")));
    fill();
    // A new job clears the panel without asking, including the destination.
    kvn_script_signal_send("signal-kvn-job-changed");
    EXPECT_EQ(listed(select.list), "");
    EXPECT_FALSE(select.told("e"));
}
