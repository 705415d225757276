/*
 * Exercises rows that edit one setting of a drx_par set through real GTK widgets, and checks both
 * directions: what the set holds has to appear in the editor, and what is done to the editor has
 * to land in the set. Most cases put rows into a window_of_rows, where they share one parsed set,
 * then change a widget or the set and look at the other side. Values merged into the set are
 * followed by an update pass before the rows are checked. The first case needs no widget and tests
 * the arithmetic of set_range alone.
 */
#include "settings/clv_set.h"

#include "dialog/user.h"
#include "parameters/drx_par_update.h"
#include "script-widgets/layout.h"
#include "script/script_module.h"
#include "script/signal_call.h"
#include "settings/set_range.h"

#include <gtest/gtest.h>

namespace
{

// One setting a line: name, value, kind and options in brackets, then limits or choices. YES is in
// capitals although the choice is yes, and the button case expects it to count as switched on.
constexpr char SETTINGS[] = R"(
dpi: 300 [range, spin] 50 600
brightness: 50 [range] 0 100
margin: 1000 [range] 0 20000
colormode: gray [enum] lineart gray color
duplex: YES [enum, check_button] yes no
title: first [string]
line: none [separator]
inner: 1 [range, hidden] 0 9
)";

// A window with rows of one set.
class window_of_rows
{
public:
    // The members outlive this body, so the set and the counter are still there for a row that
    // writes a last value while it is destroyed.
    ~window_of_rows() { gtk_widget_destroy(window); }
    GtkWidget *row(const char *name)
    {
        // The box takes the row over, so it ends with the window and a test need not free it.
        GtkWidget *row = clv_set_new();
        clv_set_setting(row, name);
        gtk_box_pack_start(GTK_BOX(box), row, FALSE, FALSE, 0);
        clv_set_drx_par(row, par);
        // Connected after the row has got its set, so the first filling of the editor cannot be
        // counted as a change.
        on_signal(row, "parameter_changed", [this] { ++changes; });
        return row;
    }
    // Looks in all modes, because one case reads title, which was parsed for DRX_PAR_SCAN, while
    // the active mode is DRX_PAR_IMAGE. The name has to be in the set, as the entry is used
    // without a test.
    std::string value(const char *name) { return drx_par_get_entry(*par, name, DRX_PAR_ALL)->value; }
    // Plays a change that comes from outside the rows: merge first, then the pass that tells the
    // rows about it. It is not expected to raise the counter of changes.
    void set(const char *values)
    {
        drx_par_merge_par_str(*par, values);
        drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
    }
    void show() { gtk_widget_show_all(window); }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = gtk_vbox_new(FALSE, 0);
    std::shared_ptr<drx_par> par = drx_par_parse_mem(SETTINGS, false, DRX_PAR_SCAN);
    int changes = 0;

    window_of_rows() { gtk_container_add(GTK_CONTAINER(window), box); }
};

// Scrollbars are ranges too, so pass a single row here and not a window that may scroll.
GtkWidget *slider(GtkWidget *row)
{
    return find_widget(row, [](GtkWidget *one) { return bool(GTK_IS_RANGE(one)); });
}
// Also used on the dialog that asks for a number, not just on rows.
GtkWidget *entry(GtkWidget *row)
{
    return find_widget(row, [](GtkWidget *one) { return bool(GTK_IS_ENTRY(one)); });
}
GtkWidget *combo(GtkWidget *row)
{
    return find_widget(row, [](GtkWidget *one) { return bool(GTK_IS_COMBO_BOX(one)); });
}
GtkWidget *toggle(GtkWidget *row)
{
    return find_widget(row, [](GtkWidget *one) { return bool(GTK_IS_TOGGLE_BUTTON(one)); });
}
// The number as the row shows it, after division or conversion of units. A margin of 1000 mil at
// 300 dpi gives 300 here, while the set still holds 1000.
double position(GtkWidget *row) { return gtk_range_get_value(GTK_RANGE(slider(row))); }

// Carries nothing but the limits, since the conversions get the value as an argument of its own.
drx_par_entry range_entry(int minimum, int maximum)
{
    drx_par_entry entry;
    entry.range_min = minimum;
    entry.range_max = maximum;
    return entry;
}

} // namespace

TEST(set_range, shows_and_takes_numbers_by_its_mode)
{
    // With div 10 and offset -5, 25 is shown as 25 / 10 - 5 = -2.5. In percent, 127 of 0 to 255 is
    // 49.8 and is shown as 50, which has to lead back to 127 although half of 255 is 127.5. A
    // range from 7 to 7 has no width to divide by and shows 0. In units, 1000 mil are one inch, so
    // 300 pixels at 300 dpi.
    const struct {
        set_range range;
        int minimum, maximum, value;
        double shown;
    } cases[] = {
        {{}, 0, 100, 50, 50},
        {{.offset = 10}, 0, 100, 50, 60},
        {{.mode = SET_DIV, .div = 100}, 0, 100, 29, 0.29},
        {{.mode = SET_DIV, .div = 10, .offset = -5}, 0, 100, 25, -2.5},
        {{.mode = SET_DIV}, 0, 100, 25, 25}, // nobody has set what to divide by
        {{.mode = SET_MULTI, .multi = 0.1}, 0, 100, 3, 0.3},
        {{.mode = SET_MULTI}, 0, 100, 25, 25},
        {{.mode = SET_PERCENT}, 0, 200, 100, 50},
        {{.mode = SET_PERCENT}, 0, 200, 50, 25},
        {{.mode = SET_PERCENT}, 0, 255, 127, 50}, // comes back as it was set
        {{.mode = SET_PERCENT}, -100, 100, -100, 0},
        {{.mode = SET_PERCENT}, 50, 600, 600, 100},
        {{.mode = SET_PERCENT}, 7, 7, 7, 0},
        {{.mode = SET_UNIT, .base_unit = UNIT_MIL}, 0, 20000, 1000, 300},
        {{.mode = SET_UNIT, .base_unit = UNIT_MIL, .unit = UNIT_INCH}, 0, 20000, 290, 0.29},
    };
    // Taken by reference, because the messages get the number of the failed case from the distance
    // between row and cases.
    for (const auto &row : cases) {
        const drx_par_entry entry = range_entry(row.minimum, row.maximum);
        EXPECT_NEAR(row.range.to_shown(entry, row.value), row.shown, 1e-9) << &row - cases;
        // Cutting off the fraction is not enough on the way back: 0.29 * 100 is 28.999999999999996
        // in a double and would become 28 instead of 29.
        EXPECT_EQ(row.range.to_value(entry, row.shown), row.value) << &row - cases;
        // Far more than an int can hold, so the number has to be limited before it is converted,
        // not afterwards.
        EXPECT_EQ(row.range.to_value(entry, 1e300), row.maximum) << &row - cases;
    }
}

TEST(clv_set, a_slider_reaches_both_ends_and_writes_where_it_stands)
{
    window_of_rows rows;
    GtkWidget *row = rows.row("brightness");
    GtkAdjustment *place = gtk_range_get_adjustment(GTK_RANGE(slider(row)));
    EXPECT_EQ(gtk_adjustment_get_value(place), 50);
    EXPECT_EQ(gtk_adjustment_get_lower(place), 0);
    // A GTK range stops at upper minus page size. With upper at 100 and a page of 10, the slider
    // would end at 90.
    EXPECT_EQ(gtk_adjustment_get_upper(place) - gtk_adjustment_get_page_size(place), 100);
    gtk_range_set_value(GTK_RANGE(slider(row)), 70);
    EXPECT_EQ(rows.value("brightness"), "70");
    EXPECT_EQ(rows.changes, 1);
    rows.set("brightness:20");
    EXPECT_EQ(position(row), 20);
    // Still 1: a value that arrives from the set moves the slider but must not be reported as a
    // change by the user.
    EXPECT_EQ(rows.changes, 1);

    // A new step may change the page size as well, and then upper has to move with it to keep 100
    // within reach.
    clv_set_set_step(row, 5);
    EXPECT_EQ(gtk_adjustment_get_upper(place) - gtk_adjustment_get_page_size(place), 100);
}

TEST(clv_set, a_move_that_is_under_way_is_neither_disturbed_nor_lost)
{
    // Held outside the block, so the value can still be read when the window and its rows are
    // gone.
    std::shared_ptr<drx_par> par;
    {
        window_of_rows rows;
        par = rows.par;
        GtkWidget *row = rows.row("brightness");
        rows.show();
        // The key goes to the window, which passes it to the widget that has the focus.
        gtk_widget_grab_focus(slider(row));
        press(rows.window, GDK_KEY_Right);
        // At this moment the set still holds 50 for brightness while the slider stands at 51. An
        // update caused by another setting must not pull the slider back to 50.
        rows.set("dpi:400"); // before the pause after which the slider reports its move
        EXPECT_EQ(position(row), 51);
        EXPECT_TRUE(wait_until([&] { return rows.value("brightness") == "51"; }));
        // From 51 to 52, with no waiting this time. The block ends before the slider has reported
        // it, so closing has to write the number.
        press(rows.window, GDK_KEY_Right);
    } // the window closes
    EXPECT_EQ(drx_par_get_entry(*par, "brightness")->value, "52");
}

TEST(clv_set, the_wheel_scrolls_a_list_of_rows_and_changes_none)
{
    window_of_rows rows;
    GtkWidget *list = gtk_scrolled_window_new(nullptr, nullptr), *content = gtk_vbox_new(FALSE, 0);
    gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(list), content);
    gtk_box_pack_start(GTK_BOX(rows.box), list, TRUE, TRUE, 0);
    // A string setting of the kind tess_lang is edited with a combo box too, and so belongs in
    // this case.
    drx_par_add_entry_from_str(*rows.par, "language: eng [string, tess_lang]", DRX_PAR_SCAN);
    const std::vector below = {rows.row("brightness"), rows.row("colormode"), rows.row("language")};
    // The helper has packed the rows into the outer box. They have to sit inside the list for its
    // scrolling to be seen.
    for (GtkWidget *row : below)
        gtk_widget_reparent(row, content);
    rows.show();
    GtkAdjustment *scrolled = gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(list));
    for (GtkWidget *editor : {slider(below[0]), combo(below[1]), combo(below[2])}) {
        // Back to the top for each editor, or the movement caused by the one before would satisfy
        // the check.
        gtk_adjustment_set_value(scrolled, 0);
        GdkEvent *event = gdk_event_new(GDK_SCROLL);
        // Freeing the event drops a reference to its window, so the event needs one of its own.
        event->scroll.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(editor)));
        event->scroll.direction = GDK_SCROLL_DOWN;
        // Offers the event to the editor first and then to its parents until one handles it. A
        // slider or combo box that used the wheel itself would keep it from the list.
        gtk_propagate_event(editor, event);
        gdk_event_free(event);
        EXPECT_GT(gtk_adjustment_get_value(scrolled), 0);
    }
    // A slider reports a move after a pause, so a wrong change might show up late. The end is
    // computed once, when the lambda is made, and lies half a second ahead.
    wait_until(
        [&, end = g_get_monotonic_time() + G_USEC_PER_SEC / 2] { return g_get_monotonic_time() > end; });
    EXPECT_EQ(rows.changes, 0);
}

TEST(clv_set, lengths_follow_the_unit_of_all_of_them)
{
    window_of_rows rows;
    // The unit is a setting in the same set, so one change of it reaches the rows that show
    // lengths.
    drx_par_add_entry_from_str(*rows.par, "kvn_unit: pixel [enum] pixel inch mil cm mm", DRX_PAR_SCAN);
    GtkWidget *row = rows.row("margin");
    clv_set_set_mode(row, SET_UNIT);
    clv_set_set_base_unit(row, UNIT_MIL);
    EXPECT_EQ(position(row), 300);
    rows.set("kvn_unit:inch");
    EXPECT_EQ(position(row), 1);
    gtk_range_set_value(GTK_RANGE(slider(row)), 2.5);
    // 2.5 inches are written in the base unit, as 2500 mil. The later changes of unit alter what
    // is shown: 2.5 * 25.4 = 63.5 mm, then 2.5 * 600 = 1500 pixels.
    EXPECT_EQ(rows.value("margin"), "2500");
    rows.set("kvn_unit:mm");
    EXPECT_EQ(position(row), 63.5);
    rows.set("kvn_unit:pixel");
    // Takes effect at once, without an update pass.
    clv_set_set_dpi(row, 600);
    EXPECT_EQ(position(row), 1500);
}

TEST(clv_set, choices_follow_what_is_offered)
{
    window_of_rows rows;
    GtkWidget *row = rows.row("colormode");
    EXPECT_EQ(gtk_combo_box_get_active(GTK_COMBO_BOX(combo(row))), 1);
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo(row)), 2);
    EXPECT_EQ(rows.value("colormode"), "color");
    EXPECT_TRUE(clv_set_search(row, "line"));

    drx_par_entry &entry = *drx_par_get_entry(*rows.par, "colormode");
    // With lineart gone, gray moves from index 1 to index 0. The index in the combo box is
    // therefore not the place of the choice in the setting.
    drx_par_entry_disable_enum(entry, "lineart");
    rows.set("colormode:gray");
    EXPECT_EQ(gtk_combo_box_get_active(GTK_COMBO_BOX(combo(row))), 0);
    EXPECT_FALSE(clv_set_search(row, "line"));
    // With no choice left the combo box is locked, but the value in the set must stay as it was.
    drx_par_entry_disable_all_enum(entry);
    drx_par_do_update(*rows.par, DRX_PAR_CHECK_CHANGED);
    EXPECT_FALSE(gtk_widget_get_sensitive(combo(row)));
    EXPECT_EQ(rows.value("colormode"), "gray");
    // The one change is the choice of color. Adding and removing entries of the combo box must not
    // count as choosing.
    EXPECT_EQ(rows.changes, 1);
}

TEST(clv_set, buttons_write_the_words_of_their_setting)
{
    window_of_rows rows;
    GtkWidget *check = rows.row("duplex"), *icon = clv_set_new();
    // This row is told the words for on and off, whereas the check button has just the setting to
    // go by. Both have to write the same words.
    clv_set_set_icon(icon, "confirm", "yes", "no");
    clv_set_setting(icon, "duplex");
    clv_set_drx_par(icon, rows.par);
    gtk_box_pack_start(GTK_BOX(rows.box), icon, FALSE, FALSE, 0);
    EXPECT_TRUE(is_active(toggle(check)));
    EXPECT_TRUE(is_active(toggle(icon)));
    click(toggle(check));
    EXPECT_EQ(rows.value("duplex"), "no");
    // No update pass is run here: the write by one row has to reach the other row of the same
    // setting by itself.
    EXPECT_FALSE(is_active(toggle(icon)));
    click(toggle(icon));
    EXPECT_EQ(rows.value("duplex"), "yes");
    EXPECT_TRUE(is_active(toggle(check)));
}

TEST(clv_set, typed_text_keeps_its_cursor_and_gives_way_to_new_values)
{
    window_of_rows rows;
    GtkWidget *row = rows.row("title");
    GtkEditable *text = GTK_EDITABLE(entry(row));
    gint place = 2;
    gtk_editable_insert_text(text, "x", 1, &place);
    // Inserting moves place from 2 to 3 but that is just a variable, so the cursor is put there as
    // it would be after typing.
    gtk_editable_set_position(text, place);
    EXPECT_EQ(rows.value("title"), "fixrst");
    // This pass covers unchanged values too. The cursor has to stay behind the x, or the next
    // letter would land elsewhere.
    drx_par_do_update(*rows.par, DRX_PAR_CHECK_ALL);
    EXPECT_EQ(gtk_editable_get_position(text), 3);
    rows.set("title:second");
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(text)), "second");
}

TEST(clv_set, only_free_settings_can_be_changed)
{
    window_of_rows rows;
    GtkWidget *row = rows.row("title");
    drx_par_entry &title = *drx_par_get_entry(*rows.par, "title");
    // Any value but 0 locks the editor. The field is written directly, so the row has to be told
    // to look again.
    for (const unsigned fixed : {0u, 1u, 2u}) {
        title.fixed = fixed;
        clv_set_update(row);
        EXPECT_EQ(gtk_widget_get_sensitive(entry(row)), fixed == 0) << fixed;
    }
    // Free again, so that what locks the editor now is the sensitive flag alone.
    title.fixed = 0;
    drx_par_entry_set_sensitive(title, false);
    clv_set_update(row);
    EXPECT_FALSE(gtk_widget_get_sensitive(entry(row)));
}

TEST(clv_set, a_row_without_its_setting_stays_hidden_whatever_is_shown)
{
    window_of_rows rows;
    GtkWidget *frame = gtk_hbox_new(FALSE, 0), *label = gtk_label_new("Title"), *row = clv_set_new();
    gtk_box_pack_start(GTK_BOX(rows.box), frame, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(frame), label, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(frame), row, FALSE, FALSE, 0);
    // The frame around label and row is hidden with the row, so no label is left standing without
    // its editor.
    clv_set_set_hide_parent(row, frame);
    clv_set_setting(row, "title");
    GtkWidget *unknown = rows.row("nothing"), *inner = rows.row("inner");
    drx_par_entry_set_visible(*drx_par_get_entry(*rows.par, "title"), false);
    clv_set_drx_par(row, rows.par);
    // This shows every widget in the window, so the three rows have to resist it: title is set
    // invisible, nothing is not in the set, and inner is marked hidden.
    rows.show();
    EXPECT_FALSE(gtk_widget_get_visible(frame));
    EXPECT_FALSE(gtk_widget_get_visible(unknown));
    EXPECT_FALSE(gtk_widget_get_visible(inner));

    drx_par_entry_set_visible(*drx_par_get_entry(*rows.par, "title"), true);
    drx_par_do_update(*rows.par, DRX_PAR_CHECK_CHANGED);
    EXPECT_TRUE(gtk_widget_get_mapped(label));
    EXPECT_TRUE(gtk_widget_get_mapped(entry(row)));

    // Title was parsed for DRX_PAR_SCAN, so a row that goes by the active mode no longer finds it.
    rows.par->active_mode = DRX_PAR_IMAGE;
    drx_par_do_update(*rows.par, DRX_PAR_CHECK_CHANGED);
    EXPECT_FALSE(gtk_widget_get_visible(frame));
    // Ties the row to one mode whatever is active. Writing has to use that mode as well, as the
    // last check shows.
    clv_set_set_par_mode(row, DRX_PAR_SCAN);
    clv_set_refresh(row);
    EXPECT_TRUE(gtk_widget_get_visible(frame));
    gtk_entry_set_text(GTK_ENTRY(entry(row)), "written");
    EXPECT_EQ(rows.value("title"), "written");
}

TEST(clv_set, a_label_beside_the_row_comes_and_goes_with_it)
{
    window_of_rows rows;
    GtkWidget *label = gtk_label_new("Title"), *row = rows.row("nothing");
    gtk_box_pack_start(GTK_BOX(rows.box), label, FALSE, FALSE, 0);
    // Here the widget is a neighbour and not a parent, so showing it does not show the row, and
    // both have to be switched.
    clv_set_set_hide_parent(row, label);
    clv_set_refresh(row);
    rows.show();
    EXPECT_FALSE(gtk_widget_get_visible(label));
    clv_set_setting(row, "title");
    EXPECT_TRUE(gtk_widget_get_mapped(label));
    EXPECT_TRUE(gtk_widget_get_mapped(entry(row)));
    drx_par_entry_set_visible(*drx_par_get_entry(*rows.par, "title"), false);
    drx_par_do_update(*rows.par, DRX_PAR_CHECK_CHANGED);
    EXPECT_FALSE(gtk_widget_get_visible(label));
    EXPECT_FALSE(gtk_widget_get_visible(row));
    // The row was told about this label. When the set is taken away afterwards, the row has to
    // manage without it.
    gtk_widget_destroy(label);
    clv_set_drx_par(row, nullptr);
}

TEST(clv_set, a_change_may_end_its_own_row_or_give_it_another_set)
{
    window_of_rows rows;
    rows.show();
    GtkWidget *row = rows.row("colormode");
    // The function runs in the middle of the write that the combo box has started, and gives the
    // row a copy of the set at that moment.
    drx_par_set_update_func(
        *rows.par, &rows, [&](drx_par &) { clv_set_drx_par(row, drx_par_dup(*rows.par)); },
        DRX_PAR_CALL_BEFORE);
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo(row)), 0);
    EXPECT_EQ(gtk_combo_box_get_active(GTK_COMBO_BOX(combo(row))), 0);

    clv_set_drx_par(row, rows.par);
    // Now the row is destroyed during its own write. The choice must still reach the set, so
    // nothing after the call may depend on the row.
    drx_par_set_update_func(
        *rows.par, &rows, [&](drx_par &) { gtk_widget_destroy(row); }, DRX_PAR_CALL_BEFORE);
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo(row)), 2);
    EXPECT_EQ(rows.value("colormode"), "color");
}

TEST(clv_set, digits_and_return_ask_for_the_value_of_a_slider)
{
    window_of_rows rows;
    GtkWidget *row = rows.row("brightness");
    rows.show();
    // Opens the dialog with a key, lets the answer work on its entry and returns what the set
    // holds once the dialog has ended.
    const auto type = [&](guint key, std::function<void(GtkWidget * entry)> answer) {
        gtk_widget_grab_focus(slider(row));
        // Has to exist before the key is pressed, since the dialog is opened and answered within
        // that press.
        user answering([answer](GtkWidget *dialog) { answer(entry(dialog)); });
        press(rows.window, key);
        return rows.value("brightness");
    };
    std::string shown;
    // The digit that opens the dialog is already its first input, so 7 stands there without being
    // typed again.
    EXPECT_EQ(type(GDK_KEY_KP_7,
                   [&](GtkWidget *number) {
                       press(gtk_widget_get_toplevel(number), GDK_KEY_k); // no letters
                       shown = gtk_entry_get_text(GTK_ENTRY(number));
                       press(gtk_widget_get_toplevel(number), GDK_KEY_Return);
                   }),
              "7");
    EXPECT_EQ(shown, "7");
    // Return opens it with the present value instead. 70000 is above the limit and is cut to 100.
    EXPECT_EQ(type(GDK_KEY_Return,
                   [&](GtkWidget *number) {
                       shown = gtk_entry_get_text(GTK_ENTRY(number));
                       gtk_entry_set_text(GTK_ENTRY(number), "70000");
                       press(gtk_widget_get_toplevel(number), GDK_KEY_Return);
                   }),
              "100");
    EXPECT_EQ(shown, "7");
    EXPECT_EQ(
        type(GDK_KEY_3, [&](GtkWidget *number) { press(gtk_widget_get_toplevel(number), GDK_KEY_Escape); }),
        "100");
    // The fraction is dropped: 7.6 becomes 7 and is not rounded up to 8.
    EXPECT_EQ(type(GDK_KEY_7,
                   [&](GtkWidget *number) {
                       gtk_entry_set_text(GTK_ENTRY(number), "7.6");
                       press(gtk_widget_get_toplevel(number), GDK_KEY_Return);
                   }),
              "7");
    EXPECT_EQ(position(row), 7);
    type(GDK_KEY_3, [&](GtkWidget *) { gtk_widget_destroy(row); }); // also ends the dialog
}

TEST(clv_set, a_click_on_a_slider_does_not_move_it)
{
    window_of_rows rows;
    GtkWidget *row = rows.row("margin"); // more numbers than pixels
    rows.show();
    // Neighbouring numbers share a pixel. A slider that worked out its number again from the place
    // of the click would lose some of these ten.
    for (int number = 1000; number < 1010; ++number) {
        gtk_range_set_value(GTK_RANGE(slider(row)), number);
        gint start, end;
        GdkRectangle place;
        gtk_range_get_range_rect(GTK_RANGE(slider(row)), &place);
        gtk_range_get_slider_range(GTK_RANGE(slider(row)), &start, &end);
        for (const GdkEventType type : {GDK_BUTTON_PRESS, GDK_BUTTON_RELEASE}) {
            GdkEvent *event = gdk_event_new(type);
            event->button.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(slider(row))));
            event->button.button = 1;
            // The middle of the handle, where pressing and releasing without any movement must
            // leave the number alone.
            event->button.x = (start + end) / 2;
            event->button.y = place.y + place.height / 2.0;
            gtk_widget_event(slider(row), event);
            gdk_event_free(event);
        }
        EXPECT_EQ(position(row), number);
    }
}

TEST(clv_set, layouts_have_rows_that_follow_a_slot)
{
    // The row has no set yet and takes it from its slot when the init signal comes. Mode 1 with
    // div 10 shows a brightness of 50 as 5.
    layout window(R"(
        item hbox "frame" { item vbox { item set "row" {
            setting = "brightness"; hide_parent = "frame"; signal_init = 1; slot = 1; mode = 1; div = 10.0;
            digits = 1; step = 0.1; width = 160; } } })");
    gtk_widget_show_all(window.window);
    // Still hidden although the whole window was shown, because the slot is empty.
    EXPECT_FALSE(gtk_widget_get_visible(window.at("frame")));
    script_module_set_drx_par(drx_par_parse_mem(SETTINGS, false, DRX_PAR_SCAN), SLOT_QUICK_SCAN);
    kvn_script_signal_send("signal-script-settings-init");
    EXPECT_TRUE(gtk_widget_get_mapped(slider(window.at("row"))));
    EXPECT_EQ(position(window.at("row")), 5);
    EXPECT_TRUE(window.script->errors.empty());
}
