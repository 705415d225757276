/*
 * Checks a table of records inside a real window: which rows it shows, in which order, and what
 * becomes of scrolling, selection and cursor when the records are replaced. The fixture puts the
 * table and its search field into one window and gives the table the focus. Tests hand over
 * complete lists with table.set, act through clicks and keys, and read back the texts of the
 * cells. Where a position matters, draw lets GTK finish its layout first.
 */
#include "dialog/record_table.h"

#include "user.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

// The id is the key that select looks up and that carries a selection from one list to the next;
// the title is what the search looks in.
struct page {
    std::string id, title;
    int size;
    bool marked = false;
};

// The members are built before the constructor's body runs, so table and window exist there; the
// destructor destroys the window while table still lives.
struct record_tables : testing::Test {
    record_tables()
    {
        gtk_container_add(GTK_CONTAINER(box), table.scrolled);
        gtk_container_add(GTK_CONTAINER(box), table.search_new());
        gtk_container_add(GTK_CONTAINER(window), box);
        gtk_window_set_default_size(GTK_WINDOW(window), 400, 300);
        gtk_widget_show_all(window);
        gtk_widget_grab_focus(GTK_WIDGET(table.view()));
        GdkEvent *event = gdk_event_new(GDK_FOCUS_CHANGE); // arrows work where the focus is
        // gdk_event_free gives back a reference to the window, so the event needs one of its own.
        event->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window)));
        event->focus_change.in = TRUE;
        gtk_main_do_event(event);
        gdk_event_free(event);
    }
    ~record_tables() override { gtk_widget_destroy(window); }

    static void draw()
    {
        while (gtk_events_pending())
            gtk_main_iteration();
    }
    // From `first` on, all but those that `gone` names.
    static std::vector<page> pages(int first, int last, int gone = -1)
    {
        std::vector<page> all;
        for (int i = first; i <= last; ++i)
            if (i != gone)
                all.push_back({std::to_string(i), "Page " + std::to_string(i), i});
        return all;
    }
    std::string top_row() const
    {
        GtkTreePath *first = nullptr;
        if (!gtk_tree_view_get_visible_range(table.view(), &first, nullptr))
            return {};
        const int row = gtk_tree_path_get_indices(first)[0];
        gtk_tree_path_free(first);
        return table_row(table.view(), row)[0];
    }
    void click(int title) { gtk_tree_view_column_clicked(gtk_tree_view_get_column(table.view(), title)); }
    std::vector<std::string> titles() const { return table_column(table.view(), 0); }

    std::vector<page> shown; // of the test that marks pages
    record_table<page> table{
        {{"Title", 200, &page::title},
         {"Size", 80, [](const page &one) { return std::to_string(one.size); }, &page::size},
         {.title = "Marked",
          .width = 40,
          .checked = &page::marked,
          .toggled =
              [this](const page &one) {
                  // Xor with false changes nothing, so only the record with the toggled id flips.
                  // The handler gets a const record; the new mark shows once the list is set
                  // again.
                  for (page &each : shown)
                      each.marked ^= each.id == one.id;
                  table.set(shown);
              }}},
        &page::id,
        &page::title};
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = gtk_vbox_new(TRUE, 0);
};

} // namespace

TEST_F(record_tables, sort_by_a_click_on_a_title)
{
    // A title goes through three states: ascending, descending, unsorted. Equal sizes keep the
    // given order both ways, so apfel (20) stands before Äpfel (20) after the second click too.
    table.set({{"1", "Über", 9}, {"2", "Zoo", 10}, {"3", "", 100}, {"4", "apfel", 20}, {"5", "Äpfel", 20}});
    click(1);
    EXPECT_THAT(table_column(table.view(), 1), ElementsAre("9", "10", "20", "20", "100"));
    click(1);
    EXPECT_THAT(titles(), ElementsAre("", "apfel", "Äpfel", "Zoo", "Über"));
    click(1);
    EXPECT_THAT(titles(), ElementsAre("Über", "Zoo", "", "apfel", "Äpfel")) << "as they were given";
    click(0);
    EXPECT_EQ(titles().front(), "");
}

TEST_F(record_tables, stay_where_the_user_is_while_records_come_and_go)
{
    table.set(pages(100, 999));
    draw();
    ASSERT_TRUE(table.select("500"));
    draw();
    const std::string top = top_row();
    int changes = 0;
    on_signal(table.selection(), "changed", [&] { ++changes; });
    // Record 500 moves from row 400 to 499, as 0 to 99 arrive and 300 goes, and then to row 300 in
    // the list that starts at 200. The view has to follow, without a "changed" signal.
    table.set(pages(0, 1200, 300));
    draw();
    EXPECT_EQ(table.selected()->id, "500");
    EXPECT_EQ(top_row(), top);
    table.set(pages(200, 1200));
    draw();
    EXPECT_EQ(top_row(), top);
    EXPECT_EQ(changes, 0);
    click(1);
    click(1);
    draw();
    EXPECT_EQ(table.selected()->id, "500");

    table.set(pages(0, 999, 500));
    EXPECT_FALSE(table.selected());
    EXPECT_GT(changes, 0);
    EXPECT_FALSE(table.select("500"));
}

TEST_F(record_tables, keep_what_is_selected_when_the_record_at_the_cursor_goes)
{
    gtk_tree_selection_set_mode(table.selection(), GTK_SELECTION_MULTIPLE);
    table.set(pages(1, 9));
    table.select("2");
    press(window, GDK_KEY_Down, GDK_SHIFT_MASK);
    press(window, GDK_KEY_Down, GDK_SHIFT_MASK);
    std::vector<std::string> chosen; // whenever it changes
    on_signal(table.selection(), "changed", [&] {
        chosen.emplace_back();
        for (const page &one : table.all_selected())
            chosen.back() += one.id;
    });
    // Shift and Down have chosen 2, 3 and 4, with the cursor on 4. The handler notes the selection
    // at each change, so even a passing moment with nothing chosen, or with 5 added, would show up
    // as something other than "23".
    table.set(pages(1, 9, 4));
    EXPECT_THAT(chosen, testing::Each("23"));
    EXPECT_THAT(table.all_selected(), testing::SizeIs(2));

    gtk_tree_selection_set_mode(table.selection(), GTK_SELECTION_SINGLE);
    table.select("7");
    chosen.clear();
    table.set(pages(1, 9, 7));
    EXPECT_THAT(chosen, testing::Each("")) << "a record that nobody has chosen";
}

TEST_F(record_tables, at_the_top_show_what_comes_first)
{
    table.set(pages(100, 999));
    draw();
    // Unlike a view that was scrolled, one at the top does not hold on to Page 100 when a hundred
    // rows arrive before it.
    table.set(pages(0, 999));
    draw();
    EXPECT_EQ(top_row(), "Page 0");
}

TEST_F(record_tables, are_used_by_keyboard)
{
    std::vector<std::string> activated;
    on_signal(table.view(), "row-activated", [&] { activated.push_back(table.selected()->id); });
    shown = pages(1, 9);
    table.set(shown);
    table.select("1");
    press(window, GDK_KEY_Down);
    press(window, GDK_KEY_Return);
    EXPECT_THAT(activated, ElementsAre("2"));

    // Takes out record 2, where the cursor is. Record 3 moves up into its row, and Down must stop
    // there rather than at 4.
    shown.erase(shown.begin() + 1);
    table.set(shown);
    press(window, GDK_KEY_Down);
    EXPECT_EQ(table.selected()->id, "3") << "goes on where the record was";

    gboolean started;
    // GTK opens this search in a toplevel of its own; the loop skips the test's window, which has
    // an entry too.
    g_signal_emit_by_name(table.view(), "start-interactive-search", &started);
    GtkWidget *typed = nullptr;
    g_autoptr(GList) windows = gtk_window_list_toplevels();
    for (GList *one = windows; one; one = one->next)
        if (one->data != window)
            typed = find_widget(GTK_WIDGET(one->data), [](GtkWidget *each) { return GTK_IS_ENTRY(each); });
    ASSERT_TRUE(typed);
    gtk_entry_set_text(GTK_ENTRY(typed), "page 7");
    EXPECT_EQ(table.selected()->id, "7");
    press(gtk_widget_get_toplevel(typed), GDK_KEY_Escape);

    // Two steps to the right lead from Title over Size to the check box, which the space bar
    // toggles. That sets the list again, and 7 has to stay selected.
    press(window, GDK_KEY_Right);
    press(window, GDK_KEY_Right);
    press(window, GDK_KEY_space);
    EXPECT_TRUE(table.selected()->marked);

    gtk_tree_selection_set_mode(table.selection(), GTK_SELECTION_MULTIPLE);
    press(window, GDK_KEY_Down, GDK_SHIFT_MASK);
    press(window, GDK_KEY_Down, GDK_SHIFT_MASK);
    EXPECT_THAT(table.all_selected(), testing::SizeIs(3));
}

TEST_F(record_tables, show_only_what_the_search_finds)
{
    GtkWidget *search = find_widget(window, [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
    table.set(pages(1, 30));
    gtk_entry_set_text(GTK_ENTRY(search), "PAGE 3");
    EXPECT_THAT(titles(), ElementsAre("Page 3", "Page 30"));
    // The search text stays in force for a new list: of 4 to 39, the titles 30 to 39 contain "page
    // 3", which makes ten.
    table.set(pages(4, 39));
    EXPECT_EQ(titles().size(), 10u) << "also what comes later";
    gtk_widget_grab_focus(search);
    press(window, GDK_KEY_Down);
    EXPECT_EQ(table.selected()->id, "30");
    gtk_entry_set_text(GTK_ENTRY(search), "none");
    EXPECT_THAT(titles(), IsEmpty());
    EXPECT_FALSE(table.selected());
}

TEST_F(record_tables, show_records_with_the_same_key_each)
{
    // Empty keys cannot tell these records apart, yet none may swallow another.
    table.set({{"", "first", 1}, {"", "second", 2}, {"", "third", 3}});
    table.set({{"", "first", 1}, {"", "third", 3}});
    EXPECT_THAT(titles(), ElementsAre("first", "third"));
}

TEST(record_table, shows_icons_that_come_later_and_keeps_to_the_window)
{
    GdkPixbuf *const icon = gdk_pixbuf_new(GDK_COLORSPACE_RGB, FALSE, 8, 12, 12);
    record_table<page> jobs{
        {{.title = "Job", .width = 90, .text = &page::id},
         {.title = "Title", .width = 160, .text = &page::title, .expands = true},
         {.title = "Path", .width = 120, .text = &page::title, .expands = true},
         {.title = "", .width = 24, .icon = [icon](const page &one) { return one.marked ? icon : nullptr; }}},
        &page::id,
        &page::title};
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_container_add(GTK_CONTAINER(window), jobs.scrolled);
    gtk_window_set_default_size(GTK_WINDOW(window), 700, 300);
    gtk_widget_show_all(window);
    const auto draw = [] {
        for (int i = 0; i < 5; ++i) {
            while (gtk_events_pending())
                gtk_main_iteration();
            g_usleep(20000);
        }
    };
    jobs.set({{"1", "Letters", 0}});
    draw();
    // The first list had no icon, so the last column has to make room for its 12 pixels now. The
    // longer id arrives with it, and the columns together must still fit the width of the window.
    jobs.set({{"1234567890123456", "Maps", 0}, {"1", "Letters", 0, true}});
    draw();

    GtkTreeViewColumn *const column = gtk_tree_view_get_column(jobs.view(), 3);
    GList *const cells = gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(column));
    int at = 0, width = 0;
    gtk_tree_view_column_cell_get_position(column, GTK_CELL_RENDERER(cells->data), &at, &width);
    EXPECT_GE(width, 12);
    g_list_free(cells);
    GtkAdjustment *const across = gtk_scrolled_window_get_hadjustment(GTK_SCROLLED_WINDOW(jobs.scrolled));
    EXPECT_EQ(gtk_adjustment_get_upper(across), gtk_adjustment_get_page_size(across)) << "nothing to scroll";
    gtk_widget_destroy(window);
    // The lambda holds the bare pointer without a reference, so the icon is released after the
    // window that draws it.
    g_object_unref(icon);
}
