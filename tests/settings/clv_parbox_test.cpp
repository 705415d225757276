/*
 * Runs the settings box in a real GTK window and compares what a user would see with expected
 * strings. The fixture holds a window, a box and a parameter set; a test binds the set to the box
 * with a layout program and flags, acts through widgets or the box's own functions, and then reads
 * the visible rows or the entries. Box and test share one set, so a change on either side reaches
 * the other, at times only after an update pass. The tests at the end use the top-level window
 * around such a box and need no fixture.
 */
#include "settings/clv_parbox_top.h"

#include "dialog/settings.h"
#include "dialog/user.h"
#include "parameters/drx_par_update.h"
#include "scanner_sim.h"
#include "script-widgets/layout.h"
#include "script/script_module.h"
#include "script/signal_call.h"
#include "users/modes.h"

#include <gtest/gtest.h>

namespace
{

// One entry of each kind the tests need. The hidden one and the update one never appear in the
// expected rows, and the separator appears as two dashes. The order here is the order of the rows
// when no program arranges them.
constexpr char SETTINGS[] = R"(
dpi: 300 [enum] 75 300 600
colormode: gray [enum] lineart gray color
line: none [separator]
bright: 50 [range] 0 100
imprint: none [string]
reset: none [update]
inner: 1 [range, hidden] 0 9
)";

// Each test gets a fresh window, box and set. The members are initialised before the constructor
// body, so the box exists when it is added to the window. The destructor destroys the window first
// and the set is released after that, so the set is still there while the box is taken down.
class clv_parbox : public testing::Test
{
protected:
    clv_parbox()
    {
        // This switch is not part of the fixture and a test may leave it on, so it is put back
        // here. Otherwise rows could be insensitive for want of rights where a test looks at
        // locks.
        modes_enable_user_management(false);
        gtk_container_add(GTK_CONTAINER(window), box);
        gtk_window_set_default_size(GTK_WINDOW(window), 700, 500);
    }
    ~clv_parbox() override { gtk_widget_destroy(window); }

    // Flags and layout are given before the set, so they are in place when its rows are made.
    // Showing everything comes last, and since the expected strings are compared after it, rows
    // that the box keeps hidden must stay hidden through that call.
    void bind(const char *program = nullptr, unsigned flags = 0)
    {
        clv_parbox_set_flags(box, flags);
        clv_parbox_set_layout(box, program);
        clv_parbox_set_drx_par(box, par);
        gtk_widget_show_all(window);
    }
    drx_par_entry &entry(const char *name) { return *drx_par_get_entry(*par, name, DRX_PAR_ALL); }
    // Changing the entry alone is not enough: the update pass that follows is what lets the box
    // react to it.
    void set_visible(const char *name, bool visible)
    {
        drx_par_set_visible(*par, name, visible);
        drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
    }

    // The labels of the rows that can be seen, page by page.
    std::string shown() { return shown_below(box); }
    // Walks down the widget tree and stops at the first invisible widget, so a row counts only if
    // all its parents up to the box are visible too. Labels outside of a row, such as the column
    // headers, add nothing. A page with one row gives "[Scan: Resolution ] ".
    static std::string shown_below(GtkWidget *widget)
    {
        if (!gtk_widget_get_visible(widget))
            return {};
        if (GTK_IS_NOTEBOOK(widget)) {
            std::string all;
            GtkNotebook *notebook = GTK_NOTEBOOK(widget);
            for (int i = 0; i < gtk_notebook_get_n_pages(notebook); ++i)
                if (GtkWidget *page = gtk_notebook_get_nth_page(notebook, i); gtk_widget_get_visible(page))
                    all += std::string("[") + gtk_notebook_get_tab_label_text(notebook, page) + ": " +
                           shown_below(page) + "] ";
            return all;
        }
        // An event box is one row of the settings. One without a label is taken for the separator.
        if (GTK_IS_EVENT_BOX(widget)) {
            GtkWidget *label = find_widget(widget, [](GtkWidget *one) { return bool(GTK_IS_LABEL(one)); });
            return label ? std::string(gtk_label_get_text(GTK_LABEL(label))) + " " : "-- ";
        }
        std::string all;
        if (GTK_IS_CONTAINER(widget)) {
            GList *children = gtk_container_get_children(GTK_CONTAINER(widget));
            for (GList *child = children; child; child = child->next)
                all += shown_below(GTK_WIDGET(child->data));
            // GTK hands out a new list here but no references to the children, so only the list is
            // freed.
            g_list_free(children);
        }
        return all;
    }

    // Climbs from the label to the event box around it and searches down from there, so the widget
    // found belongs to that row and not to another one with the same kind of widget.
    template <class Is>
    GtkWidget *in_row(const char *label, Is is)
    {
        return find_widget(gtk_widget_get_ancestor(find_label(box, label), GTK_TYPE_EVENT_BOX), is);
    }
    GtkWidget *combo(const char *label)
    {
        return in_row(label, [](GtkWidget *one) { return bool(GTK_IS_COMBO_BOX(one)); });
    }
    GtkWidget *lock(const char *label)
    {
        return in_row(label, [](GtkWidget *one) { return bool(GTK_IS_CHECK_BUTTON(one)); });
    }
    // Takes the combo box and the entry that are found from the top of the box, which have to be
    // those of the search and not those of a setting. The place to search is chosen before the
    // text is entered.
    void search(const char *text, int where = 0)
    {
        gtk_combo_box_set_active(
            GTK_COMBO_BOX(find_widget(box, [](GtkWidget *one) { return bool(GTK_IS_COMBO_BOX(one)); })),
            where);
        gtk_entry_set_text(
            GTK_ENTRY(find_widget(box, [](GtkWidget *one) { return bool(GTK_IS_ENTRY(one)); })), text);
    }
    GtkNotebook *notebook()
    {
        return GTK_NOTEBOOK(find_widget(box, [](GtkWidget *one) { return bool(GTK_IS_NOTEBOOK(one)); }));
    }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = clv_parbox_new(0);
    std::shared_ptr<drx_par> par = drx_par_parse_mem(SETTINGS, true, DRX_PAR_SCAN);
};

constexpr char ALL[] = "Resolution Colormode -- Brightness imprint ";

} // namespace

// ---- what a layout program arranges ----

TEST_F(clv_parbox, a_program_orders_places_and_leaves_out)
{
    // Settings that a program names come first in its order, and the others follow unless a flag
    // or command leaves them out. An unknown name is passed over. In the case with halt the
    // program ends before dpi, and the usual order would put Resolution before Colormode anyway,
    // so only bright has moved.
    const struct {
        const char *program;
        unsigned flags;
        std::string expected;
    } cases[] = {
        {nullptr, 0, ALL},
        {"setting bright setting unknown", 0, "Brightness Resolution Colormode -- imprint "},
        {"setting bright setting dpi", PARBOX_ONLY_LISTED, "Brightness Resolution "},
        {"setting bright display_only_list", 0, "Brightness "},
        {"setting bright halt setting dpi", 0, "Brightness Resolution Colormode -- imprint "},
        {"setting dpi setting dpi display_list", PARBOX_NO_SCROLL, "Resolution Resolution "},
        {"notebook page Scan setting dpi page_other Rest page_other Again setting bright", 0,
         "[Scan: Resolution Brightness ] [Rest: Colormode -- imprint ] "},
        {"notebook page Scan setting dpi display_only_list page_all All", 0,
         std::string("[Scan: Resolution ] [All: ") + ALL + "] "},
        {"page Scan setting dpi display_only_list", 0, "[Scan: Resolution ] "}, // without a notebook
        {"notebook page Empty page Scan setting dpi display_only_list", 0, "[Scan: Resolution ] "},
    };
    for (const auto &[program, flags, expected] : cases) {
        // Takes away all flags of the case before, so that PARBOX_ONLY_LISTED, for one, cannot
        // drop rows from the cases after it.
        clv_parbox_clr_flags(box, ~0u);
        bind(program, flags);
        EXPECT_EQ(shown(), expected) << (program ? program : "none");
        // A full update pass decides anew which rows are visible, and it must not bring back rows
        // that the layout has left out.
        drx_par_do_update(*par, DRX_PAR_CHECK_ALL);
        EXPECT_EQ(shown(), expected) << "after an update pass";
    }
    clv_parbox_set_drx_par(box, nullptr);
    EXPECT_EQ(shown(), "");
    // Without a set the box must also have taken its function out of the old one, or later updates
    // of that set would call a box that no longer shows it.
    EXPECT_TRUE(par->update_lists[DRX_PAR_CALL].empty());
}

TEST_F(clv_parbox, a_page_goes_with_its_last_setting_and_comes_back)
{
    bind("notebook page Scan setting dpi page_other Rest");
    // The page Scan holds nothing but dpi, so its tab has to go as well. It still counts in the
    // numbering, which is why the page Rest is number 1 while it is the only one to be seen.
    set_visible("dpi", false);
    EXPECT_EQ(shown(), "[Rest: Colormode -- Brightness imprint ] ");
    EXPECT_EQ(gtk_notebook_get_current_page(notebook()), 1);
    set_visible("dpi", true);
    EXPECT_EQ(shown(), "[Scan: Resolution ] [Rest: Colormode -- Brightness imprint ] ");
    // Binding another set builds the pages again, and the user must not be thrown back to the
    // first one by that.
    clv_parbox_set_drx_par(box, drx_par_parse_mem(SETTINGS, true, DRX_PAR_SCAN)); // new choices, say
    EXPECT_EQ(gtk_notebook_get_current_page(notebook()), 1);
}

TEST_F(clv_parbox, only_a_program_that_debugs_talks)
{
    testing::internal::CaptureStdout();
    bind("setting dpi");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    testing::internal::CaptureStdout();
    // The command that turns the output on is printed itself, the one that turns it off is not,
    // and neither is the setting behind it.
    bind("debug 1 setting dpi label_size 200 debug 0 setting bright");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "parbox_layout_exec: debug 1\n"
                                                      "parbox_layout_exec: setting\n"
                                                      "parbox_layout_exec: label_size 200\n");
}

TEST_F(clv_parbox, headers_stand_above_their_columns)
{
    const auto left = [this](const char *label) {
        int x = 0, y = 0;
        gtk_widget_translate_coordinates(find_label(box, label), window, 0, 0, &x, &y);
        return x;
    };
    // GTK places widgets in its main loop, so positions are of use only after the pending events
    // have been handled.
    const auto settle = [] {
        while (gtk_events_pending())
            gtk_main_iteration();
    };
    clv_parbox_set_sizes(box, {.search_label = -1, .label = 250, .setting = 80});
    for (const char *program : {"", "notebook page Scan setting dpi label_size 300"}) {
        bind(program, PARBOX_LOCK);
        settle();
        bind(program, PARBOX_LOCK); // with the widths that the program has set
        settle();
        int value = 0, locks = 0, y = 0;
        gtk_widget_translate_coordinates(combo("Resolution"), window, 0, 0, &value, &y);
        gtk_widget_translate_coordinates(lock("Resolution"), window, 0, 0, &locks, &y);
        EXPECT_NEAR(left("Resolution"), left("Setting"), 5) << program;
        EXPECT_NEAR(value, left("Value"), 5) << program;
        EXPECT_NEAR(locks, left("Lock"), 5) << program;
        // The width of the label column is 250 from the sizes given above, which makes 252 with
        // the gap of 2, and the label_size of the second program replaces it, which makes 302.
        EXPECT_EQ(left("Value") - left("Setting"), (*program ? 300 : 250) + 2) << program;
    }
}

// ---- which rows show ----

TEST_F(clv_parbox, settings_of_the_tool_bars_show_only_when_asked_for)
{
    // Marks the setting as one that is on the tool bars already, so the box leaves it out until
    // asked.
    entry("dpi").impl = true;
    bind();
    EXPECT_EQ(shown(), "Colormode -- Brightness imprint ");
    gtk_button_clicked(GTK_BUTTON(find_button(box, "All settings")));
    EXPECT_EQ(shown(), ALL);
    // The second click takes back the first, so that the flag alone has to bring the row back.
    gtk_button_clicked(GTK_BUTTON(find_button(box, "All settings")));
    clv_parbox_set_flags(box, PARBOX_ALL);
    EXPECT_EQ(shown(), ALL);
    clv_parbox_clr_flags(box, PARBOX_ALL);
    clv_parbox_set_flags(box, PARBOX_FORCE_ALL);
    EXPECT_EQ(shown(), ALL);
    // When everything is forced to show there is nothing left to choose, so the button goes.
    EXPECT_FALSE(gtk_widget_get_visible(find_button(box, "All settings")));
}

TEST_F(clv_parbox, finds_settings_by_label_name_and_value)
{
    bind();
    const struct {
        const char *text;
        int where;
        std::string expected;
    } cases[] = {
        {"RESO", 0, "Resolution -- "},   {"dpi", 0, "Resolution -- "},
        {"dpi", 1, "Resolution -- "},    {"lineart", 0, "-- "},
        {"lineart", 1, "Colormode -- "}, {"color", 2, "Colormode -- "},
        {"nothing", 2, "-- "},           {"", 2, ALL},
    };
    // The separator stays through each search, so "-- " alone means that no setting matched, and
    // just then the note has to be visible. The value lineart is found with place 1 but not with
    // place 0, and upper case makes no difference.
    for (const auto &[text, where, expected] : cases) {
        search(text, where);
        EXPECT_EQ(shown(), expected) << text << " " << where;
        EXPECT_EQ(gtk_widget_get_visible(find_label(box, "Nothing found")), expected == "-- ") << text;
    }
    // A row has to pass both tests: the search still matches dpi, but the set has hidden it.
    search("reso");
    set_visible("dpi", false);
    EXPECT_EQ(shown(), "-- ");
}

TEST_F(clv_parbox, a_search_turns_to_the_page_that_has_what_it_finds)
{
    bind("notebook page Scan setting dpi page Image setting bright page_other Rest");
    search("brightness");
    EXPECT_EQ(shown(), "[Image: Brightness ] ");
    EXPECT_EQ(gtk_notebook_get_current_page(notebook()), 1);
    // A search without a result comes in between, and the one after it must still turn from page 1
    // to page 0.
    search("nothing like that");
    search("resolution");
    EXPECT_EQ(gtk_notebook_get_current_page(notebook()), 0);
    search("");
    EXPECT_EQ(shown(), "[Scan: Resolution ] [Image: Brightness ] [Rest: Colormode -- imprint ] ");
}

// ---- locks and rights ----

TEST_F(clv_parbox, a_lock_keeps_a_setting_as_it_is)
{
    bind(nullptr, PARBOX_LOCK);
    gtk_button_clicked(GTK_BUTTON(lock("Resolution")));
    // The check button owns only the bit DRX_PAR_FIX_2, and any bit that is set makes the value
    // insensitive.
    EXPECT_EQ(entry("dpi").fixed, unsigned(DRX_PAR_FIX_2));
    EXPECT_FALSE(gtk_widget_is_sensitive(combo("Resolution")));
    gtk_button_clicked(GTK_BUTTON(lock("Resolution")));
    EXPECT_EQ(entry("dpi").fixed, 0u);
    EXPECT_TRUE(gtk_widget_is_sensitive(combo("Resolution")));

    entry("dpi").fixed = DRX_PAR_FIX_1 | DRX_PAR_FIX_2; // the job's stays
    // The field was written directly, so the box needs a pass to take it over before the click.
    // The click then clears its own bit and leaves the other, so the row stays locked and the
    // button stays checked.
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
    gtk_button_clicked(GTK_BUTTON(lock("Resolution")));
    EXPECT_EQ(entry("dpi").fixed, unsigned(DRX_PAR_FIX_1));
    EXPECT_FALSE(gtk_widget_is_sensitive(combo("Resolution")));
    EXPECT_TRUE(is_active(lock("Resolution")));
}

TEST_F(clv_parbox, what_a_template_has_locked_can_be_changed_once_it_is_unlocked)
{
    // The merge sets both values and locks them before the box is bound, so the rows are locked
    // from the time they are made.
    drx_par_merge_par_str(*par, "dpi:600+imprint:x", DRX_PAR_FIX_2);
    bind(nullptr, PARBOX_LOCK);
    for (const char *label : {"Resolution", "imprint"}) {
        EXPECT_TRUE(is_active(lock(label)));
        gtk_button_clicked(GTK_BUTTON(lock(label)));
    }
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo("Resolution")), 0);
    EXPECT_EQ(entry("dpi").value, "75");
    EXPECT_TRUE(
        gtk_widget_is_sensitive(in_row("imprint", [](GtkWidget *one) { return bool(GTK_IS_ENTRY(one)); })));
}

TEST_F(clv_parbox, needs_the_rights_of_the_user)
{
    modes_enable_user_management(true); // without a list of them nobody has any
    bind(nullptr, PARBOX_LOCK);
    EXPECT_FALSE(gtk_widget_get_sensitive(box));
    EXPECT_FALSE(gtk_widget_get_sensitive(lock("Resolution")));
    // Ignoring the modes opens the box as a whole, but the lock button still asks for a right of
    // its own and stays insensitive.
    clv_parbox_set_ignore_modes(box, true);
    kvn_script_signal_send("signal-script-user-changed");
    EXPECT_TRUE(gtk_widget_get_sensitive(box));
    EXPECT_FALSE(gtk_widget_get_sensitive(lock("Resolution")));
    clv_parbox_set_ignore_modes(box, false);
    EXPECT_FALSE(gtk_widget_get_sensitive(box));
    modes_enable_user_management(false);
    kvn_script_signal_send("signal-script-user-changed");
    EXPECT_TRUE(gtk_widget_get_sensitive(box));
    EXPECT_TRUE(gtk_widget_get_sensitive(lock("Resolution")));
}

// ---- changes ----

TEST_F(clv_parbox, can_end_or_show_another_set_while_it_tells_of_a_change)
{
    const auto other = drx_par_parse_mem("speed: 1 [enum] 1 2\n", true, DRX_PAR_SCAN);
    int changes = 0;
    // Kept in a variable so that the handler, connected once, can do something else in the second
    // half of the test.
    std::function<void()> act = [&] { clv_parbox_set_drx_par(box, other); };
    on_signal(box, "changed", [&] {
        ++changes;
        act();
    });
    bind();
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo("Resolution")), 2);
    // The handler has swapped the sets by now, yet the change must have reached the old set, while
    // the box reports the new one.
    EXPECT_EQ(entry("dpi").value, "600");
    EXPECT_EQ(clv_parbox_get_par_str(box), "speed:1");

    act = [&] { gtk_widget_destroy(box); };
    // The handler destroys the box while it is still emitting its signal. The reference keeps the
    // object itself in memory, so it can be asked for its settings afterwards and has to answer
    // with none.
    g_object_ref(box);
    clv_parbox_set_drx_par(box, par);
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo("Resolution")), 0);
    EXPECT_EQ(entry("dpi").value, "75");
    EXPECT_EQ(clv_parbox_get_par_str(box), "");
    EXPECT_TRUE(par->update_lists[DRX_PAR_CALL].empty());
    g_object_unref(box);
    // One for each choice in a combo box; binding a set does not count as a change.
    EXPECT_EQ(changes, 2);
}

TEST_F(clv_parbox, can_show_its_set_anew_while_the_set_updates)
{
    bind();
    int calls = 0;
    const auto rebind = [&](drx_par &) {
        // The limit ends the test even if binding the set anew started the functions again and
        // again. The expected count of 2 shows that it does not.
        if (++calls < 3)
            clv_parbox_set_drx_par(box, par);
    };
    drx_par_set_update_func(*par, &calls, rebind, DRX_PAR_CALL_BEFORE);
    clv_parbox_set_update_func(box, box, rebind); // its own call does not make way for that one
    set_visible("dpi", false);
    EXPECT_EQ(shown(), "Colormode -- Brightness imprint ");
    EXPECT_EQ(calls, 2);
}

TEST_F(clv_parbox, undoes_changes_of_the_page_in_use)
{
    clv_parbox_set_undo(box, true);
    for (const char *program : {"", "notebook page Scan setting dpi page_other Rest"}) {
        clv_parbox_set_par_str(box, "dpi:300+bright:50");
        bind(program);
        clv_parbox_set_par(box, "dpi", "600");
        if (*program)
            gtk_notebook_set_current_page(notebook(), 1);
        clv_parbox_set_par(box, "bright", "70");
        clv_parbox_undo(box);
        EXPECT_EQ(clv_parbox_get_par(box, "bright") + " " + clv_parbox_get_par(box, "dpi"), "50 600");
        clv_parbox_redo(box);
        EXPECT_EQ(clv_parbox_get_par(box, "bright"), "70");
        // With pages, the first one has a history of its own, so a single undo brings dpi from 600
        // to 300 although bright is still 70. Without pages both changes are in one history, and
        // bright has to be taken back before dpi.
        if (*program)
            gtk_notebook_set_current_page(notebook(), 0);
        else
            clv_parbox_undo(box);
        clv_parbox_undo(box);
        EXPECT_EQ(clv_parbox_get_par(box, "dpi"), "300") << program;
        // The second program must not find steps of the first one to undo.
        clv_parbox_reset_undo(box);
    }
}

TEST_F(clv_parbox, undoes_the_last_change_of_what_the_page_shows)
{
    clv_parbox_set_undo(box, true);
    bind("setting imprint notebook page Scan setting dpi page Image setting bright display_only_list "
         "page_all All");
    enum { SCAN, IMAGE, ALL_OF_THEM };
    // The page is opened first, then the action is done, and the values expected are those of dpi,
    // bright and imprint. An undo looks for the last change among the settings that its page
    // shows, wherever that change was made. Several values set by one string are one step: the
    // last undo takes 75, 70 and c back to 300, 60 and none at once.
    const struct {
        int page;
        std::string action, expected;
    } steps[] = {
        {ALL_OF_THEM, "bright:60", "300 60 none"},
        {SCAN, "dpi:600", "600 60 none"},
        {ALL_OF_THEM, "undo", "300 60 none"}, // only the last one
        {ALL_OF_THEM, "redo", "600 60 none"},
        {IMAGE, "undo", "600 50 none"},       // made on another page
        {ALL_OF_THEM, "undo", "600 60 none"}, // takes back the undo
        {IMAGE, "imprint:b", "600 60 b"},     // which stands outside of the pages
        {SCAN, "undo", "600 60 none"},
        {SCAN, "undo", "300 60 none"},
        {SCAN, "dpi:75+bright:70+imprint:c", "75 70 c"}, // as a button for the defaults does
        {ALL_OF_THEM, "undo", "300 60 none"},
    };
    for (const auto &[page, action, expected] : steps) {
        gtk_notebook_set_current_page(notebook(), page);
        if (action == "undo")
            clv_parbox_undo(box);
        else if (action == "redo")
            clv_parbox_redo(box);
        else
            clv_parbox_set_par_str(box, action.c_str());
        // Reads the entries of the set and not the box, so an undo must have changed the set
        // itself.
        EXPECT_EQ(entry("dpi").value + " " + entry("bright").value + " " + entry("imprint").value, expected)
            << action << " on page " << page;
    }
}

// ---- sets of its own, and of the scanner ----

TEST_F(clv_parbox, a_window_can_have_settings_of_its_own)
{
    // The window is shown before there are any rows, so the box has to show those it makes later
    // by itself.
    gtk_widget_show_all(window);
    EXPECT_EQ(clv_parbox_set_par(box, "kind", "book"), 1); // there is no set yet
    // Takes the settings, the layout, the script that checks them and the texts for the labels.
    // The script hides width as soon as kind is book.
    clv_parbox_set(box, "kind: page [enum] page book\nwidth: 5 [range] 0 9\nnote: none [string]\n",
                   "setting width", "version 2\nparameter_check\nif (kind == book) { hide width }\n",
                   "lang_get_parbox(\"kind\", \"\", \"scan\", \"Kind of original\")\n"
                   "lang_get_parbox(\"kind:book\", \"\", \"scan\", \"A book\")\n");
    EXPECT_EQ(shown(), "width Kind of original note ");
    EXPECT_EQ(clv_parbox_set_par(box, "kind", "book"), 0);
    EXPECT_EQ(shown(), "Kind of original note ");
    clv_parbox_set_par_str(box, "note:two words ");
    // The plain string keeps width although its row is hidden, and loses the space at the end. The
    // translated one leaves width out and keeps the space.
    EXPECT_EQ(clv_parbox_get_par_str_trim(box, '&', '='), "kind=book&width=5&note=two words");
    EXPECT_EQ(clv_parbox_get_par_str_translated(box, ", "), "Kind of original=A book, note=two words ");
    EXPECT_EQ(clv_parbox_get_split_msg_list(box).size(), 3u);
    EXPECT_EQ(clv_parbox_get_par(box, "unknown"), "");

    script_module_set_drx_par(par, SLOT_MAIN);
    kvn_script_signal_send("signal-script-settings-init");
    EXPECT_EQ(clv_parbox_get_par(box, "kind"), "book"); // no scanner takes its place
    // The slot is shared by the whole program, so the set is taken out again for the tests that
    // follow.
    script_module_set_drx_par(nullptr, SLOT_MAIN);
}

TEST_F(clv_parbox, boxes_do_not_share_their_labels)
{
    GtkWidget *other = clv_parbox_new(0);
    const auto name = [](GtkWidget *one, const char *label) {
        const std::string text = std::string("lang_get_parbox(\"kind\", \"\", \"scan\", \"") + label + "\")";
        clv_parbox_set(one, "kind: page [enum] page book\n", nullptr, nullptr, text.c_str());
        return clv_parbox_get_par_str_translated(one, nullptr);
    };
    EXPECT_EQ(name(box, "Original"), "Original=page");
    EXPECT_EQ(name(other, "Cover"), "Cover=page");
    // Goes back to the first box after the other one has had its own text, and the new text must
    // replace the first box's earlier one.
    EXPECT_EQ(name(box, "Paper"), "Paper=page");
    gtk_widget_destroy(other);
}

TEST_F(clv_parbox, only_a_box_with_a_slot_follows_the_scanner)
{
    bind();
    kvn_script_signal_send("signal-script-settings-init");
    EXPECT_EQ(shown(), ALL);
    // The slot is still empty, and a box that follows a slot shows what is in it, so the set bound
    // by hand has to go.
    clv_parbox_set_slot(box, SLOT_SCAN_TOOL);
    EXPECT_EQ(shown(), "");
    const auto other = drx_par_parse_mem("speed: 1 [enum] 1 2\n", true, DRX_PAR_SCAN);
    script_module_set_drx_par(other, SLOT_SCAN_TOOL);
    kvn_script_signal_send("signal-script-settings-init");
    EXPECT_EQ(clv_parbox_get_par_str(box), "speed:1");

    layout late(R"(item parbox "p" { slot = 2; mask = 8; layout = "setting speed"; label_size = 240; })");
    EXPECT_TRUE(late.script->errors.empty());
    EXPECT_EQ(clv_parbox_get_par_str(late.at("p")), "speed:1"); // the scanner was there before
    script_module_set_drx_par(nullptr, SLOT_SCAN_TOOL);
}

TEST_F(clv_parbox, shows_what_the_scanner_says_of_itself)
{
    const settings program;
    // Sends temporary files to the folder of this test, where the saved answer is looked for
    // below.
    KVN_ENV.path_tmp = program.folder.path();
    const scanner_sim scanner;
    par->scanner.host = scanner.address();
    clv_parbox_set_native(box, true);
    bind();
    EXPECT_NE(find_label(box, "colormode"), nullptr);
    GtkWidget *text = nullptr;
    const user reader([&](GtkWidget *opened) { text = opened; });
    gtk_button_clicked(GTK_BUTTON(find_button(box, "Info")));
    // The answer comes from another process, so the click returns before the text is opened and
    // the test has to wait for it.
    EXPECT_TRUE(wait_until([&] { return text != nullptr; }));
    EXPECT_NE(read_text(program.folder / "settings-tmp-file").find("autoformat_density"), std::string::npos);
    gtk_widget_destroy(text);

    kill(scanner.process(), SIGSTOP); // it does not answer, and the box can end all the same
    gtk_button_clicked(GTK_BUTTON(find_button(box, "Info")));
    gtk_widget_destroy(box);
    // A stopped process does not act on an ordinary request to end, so it is set going again
    // before the simulator is taken down.
    kill(scanner.process(), SIGCONT);
}

// ---- the window ----

TEST(clv_parbox_top, closes_on_escape_and_by_its_buttons)
{
    for (const char *button : {"", "Close", "Select", "Cancel"}) {
        GtkWidget *window = clv_parbox_top_new(PARBOX_SHOW_SELECT | PARBOX_SHOW_CANCEL);
        bool open = true;
        on_signal(window, "destroy", [&] { open = false; });
        gtk_widget_show_all(window);
        if (*button)
            gtk_button_clicked(GTK_BUTTON(find_button(window, button)));
        else
            press(window, GDK_KEY_Escape);
        EXPECT_FALSE(open) << button;
    }
}

TEST(clv_parbox_top, closes_with_the_focus_unless_its_own_dialog_has_it)
{
    GtkWidget *window = clv_parbox_top_new(0);
    bool open = true;
    on_signal(window, "destroy", [&] { open = false; });
    gtk_widget_show_all(window);
    const auto lose_focus = [&] {
        GdkEvent *event = gdk_event_new(GDK_FOCUS_CHANGE);
        // Freeing the event also drops a reference to its window, so it needs one of its own, or
        // the window would lose one with each call.
        event->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window)));
        gtk_main_do_event(event);
        gdk_event_free(event);
    };
    lose_focus();
    EXPECT_TRUE(open);
    // Losing the focus closes the window only under this policy, and the stop flag overrides it
    // for as long as it is set.
    clv_parbox_top_set_policy(window, PARBOX_TOP_CLOSE_ON_FOCUS_OUT);
    clv_parbox_top_set_stop_focus_out(window, true);
    lose_focus();
    EXPECT_TRUE(open);
    clv_parbox_top_set_stop_focus_out(window, false);
    GtkWidget *dialog = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    // Being transient for the window is what makes the dialog one of its own. While it is visible
    // the focus is taken to be there, and once it is destroyed the next loss of focus closes the
    // window.
    gtk_window_set_transient_for(GTK_WINDOW(dialog), GTK_WINDOW(window));
    gtk_widget_show(dialog);
    lose_focus();
    EXPECT_TRUE(open);
    gtk_widget_destroy(dialog);
    lose_focus();
    EXPECT_FALSE(open);
}

TEST(clv_parbox_top, can_be_used_whatever_rights_the_user_has)
{
    modes_enable_user_management(true); // without a list of them nobody has any
    GtkWidget *window = clv_parbox_top_new(0), *box = clv_parbox_top_get_parbox(window);
    gtk_widget_show_all(window);
    EXPECT_FALSE(gtk_widget_get_sensitive(box));
    // The policy has to act at once on a window that is already shown, with no signal sent in
    // between.
    clv_parbox_top_set_policy(window, PARBOX_TOP_IGNORE_MODES);
    EXPECT_TRUE(gtk_widget_get_sensitive(box));
    gtk_widget_destroy(window);
}
