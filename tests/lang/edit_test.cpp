/*
 * Drives a real editor window with keys, clicks and typed text, and judges the outcome mostly by
 * reading the saved source again instead of asking the window. The fixture works inside a
 * temporary folder and loads the source before each test; its helpers for keys and searches let
 * GTK finish its queued events before they return. Dialogs are answered by user objects, which
 * have to exist before the action that opens the dialog. LANG_GLOBAL is shared by the whole
 * process, so a test sets there what it depends on before that is needed.
 */
#include "edit.h"

#include "dialog/user.h"
#include "editors/source_view.h"
#include "lang_global.h"
#include "lang_src.h"
#include "temp_folder.h"

#include <gdk/gdkkeysyms.h>
#include <gtest/gtest.h>

namespace
{

// Three items are listed at the start, in file order "Close window", "Open window", "Close"; the
// unused "Old" is not among them. The third number after a language says whether it is edited,
// here German alone. Group "b" stands before "a" so that sorting by group changes the order.
constexpr char SOURCE[] =
    R"(define file "english" lang "english" 1 1 0 define file "german" lang "german" 1 1 1
group "b" {
  item "Close window" { used yes lang "english" { "Close window" } }
  item "Open window" { used yes ready 1 lang "english" { "Open window" } lang "german" { "Fenster auf" } }
}
group "a" { item "Close" { used yes lang "english" { "Close" } } item "Old" { used no } }
)";

class editor : public testing::Test
{
protected:
    editor() { std::filesystem::current_path(folder.path()); }
    // This body runs before the members are destroyed, so the window is gone and the process has
    // left the folder by the time the folder itself is cleaned up.
    ~editor() override
    {
        gtk_widget_destroy(window);
        std::filesystem::current_path("/");
    }
    void SetUp() override { open(); }
    // Apart from SetUp, so that a test can load the file again into a window it has just made. A
    // failed ASSERT leaves this function but not the test that called it.
    void open()
    {
        ASSERT_TRUE(edit_window_load(window, path));
        gtk_widget_show(window);
        idle();
    }

    static void idle()
    {
        while (gtk_events_pending())
            gtk_main_iteration();
    }
    GtkWidget *translation() const
    {
        return find_widget(window, [](GtkWidget *one) { return CLV_IS_SOURCE_VIEW(one); });
    }
    // Takes the first tree view in the window; at() throws if there is none.
    GtkTreeView *list() const { return GTK_TREE_VIEW(find_all(window, GTK_TYPE_TREE_VIEW).at(0)); }
    int rows() const { return gtk_tree_model_iter_n_children(gtk_tree_view_get_model(list()), nullptr); }
    void search(const char *text) const
    {
        GtkWidget *entry = find_widget(
            window, [](GtkWidget *one) { return !strcmp(gtk_widget_get_name(one), "lang-search"); });
        gtk_entry_set_text(GTK_ENTRY(entry), text);
        idle();
    }
    // Hides the free function of the same name, hence the leading :: in the call. The queue is
    // emptied afterwards, so a test can look at the result at once.
    void press(guint key, GdkModifierType modifier) const
    {
        ::press(window, key, modifier);
        idle();
    }
    static void read(GtkWidget *box) { gtk_button_clicked(GTK_BUTTON(find_button(box, "Ok"))); }
    void save() const
    {
        // Presses Ok in the box that comes up on saving. It has to be in place before the key,
        // because press returns only after the events are handled.
        const user is_told(read);
        press(GDK_KEY_s, GDK_CONTROL_MASK);
    }
    void type(const char *text) const
    {
        gtk_text_buffer_insert_at_cursor(gtk_text_view_get_buffer(GTK_TEXT_VIEW(translation())), text, -1);
    }
    // Reads the file from disk, so it sees nothing that is merely typed. An item without a text in
    // that language gives "", while "?" means that no item has the name; the two must stay apart,
    // as several tests expect "".
    std::string saved(const char *name, const char *language = "german") const
    {
        const auto table = lang_read_file(path.c_str());
        for (const edit_t &group : table->groups)
            for (const item_t &item : group.items)
                if (item.name == name)
                    return misc_text_of(misc_select_lang_entry(item.langs, language));
        return "?";
    }

    // The order of these members counts: the path comes from writing the source into the folder,
    // and the constructor body enters the folder after all three are set up.
    temp_folder folder;
    std::string path = folder.file("a.lang-src", SOURCE);
    GtkWidget *window = edit_window_new();
};

TEST_F(editor, type_go_on_type_and_save)
{
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window)), translation());
    type("Fenster zu");
    press(GDK_KEY_Down, GDK_MOD1_MASK);
    EXPECT_EQ(clv_source_view_get_text(translation()), "Fenster auf");
    press(GDK_KEY_Down, GDK_MOD1_MASK);
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window)), translation());
    // The last text is saved while the cursor is still in it, so saving has to fetch it from the
    // view. The empty and the blank line at its end are dropped: "Zu\n \n" becomes "Zu".
    type("Zu\n \n");
    save();
    EXPECT_EQ(saved("Close window"), "Fenster zu");
    EXPECT_EQ(saved("Open window"), "Fenster auf");
    EXPECT_EQ(saved("Close"), "Zu");
}

TEST_F(editor, looking_adds_nothing)
{
    // Two steps lead through the three rows, and the third is pressed on the last one.
    for (int i = 0; i < 3; ++i)
        press(GDK_KEY_Down, GDK_MOD1_MASK);
    save();
    const auto table = lang_read_file(path.c_str());
    // The English entry is still the single one: showing an item must not leave an empty German
    // text or comment behind.
    EXPECT_EQ(table->groups[0].items[0].langs.size(), 1u);
    EXPECT_TRUE(table->groups[0].items[0].comments.empty());
}

TEST_F(editor, a_sorted_and_searched_list_leads_to_its_texts)
{
    gtk_tree_view_column_clicked(gtk_tree_view_get_column(list(), 3)); // by group: "Close" comes first
    search("CLOSE");
    // Case is ignored, so "CLOSE" finds "Close" and "Close window".
    EXPECT_EQ(rows(), 2);
    // Home goes to the first row as the list is sorted now. That is "Close" of group "a", although
    // it comes last in the file.
    press(GDK_KEY_Home, GDK_MOD1_MASK);
    type("Zu");
    // Switches the ready mark of the row shown; the end of the test finds it on "Close".
    press(GDK_KEY_m, GDK_MOD1_MASK);
    search("window fenster"); // no text has both, and no key
    EXPECT_EQ(rows(), 0);
    search("fenster");
    EXPECT_EQ(rows(), 1);
    // The words may stand in another order than in the text: this finds "Close window".
    search("window close");
    EXPECT_EQ(rows(), 1);
    save();
    EXPECT_EQ(saved("Close"), "Zu");
    EXPECT_EQ(saved("Close window"), "");
    const auto table = lang_read_file(path.c_str());
    // Sorting has not touched the table: group "a" is still the second in the file, and the mark
    // sits on its item, not on the one at the same place in the sorted list.
    EXPECT_TRUE(table->groups[1].items[0].ready);
    EXPECT_FALSE(table->groups[0].items[0].ready);
}

TEST_F(editor, the_end_of_the_session_leaves_the_work_for_the_next_one)
{
    LANG_GLOBAL.unsaved_dir = folder / "unsaved";
    type("Fenster zu");
    edit_window_keep_unsaved(window);
    EXPECT_EQ(saved("Close window"), ""); // the user has not saved it
    // Each round finds what the one before has kept and adds a "!": the first opens with "Fenster
    // zu", the second with "Fenster zu!", and the save after them writes "Fenster zu!!".
    for (const char *text : {"Fenster zu", "Fenster zu!"}) {
        // The new window is made and stored before the old one is destroyed, so the member never
        // points to a dead widget that the destructor would destroy again.
        gtk_widget_destroy(std::exchange(window, edit_window_new()));
        open();
        EXPECT_EQ(clv_source_view_get_text(translation()), text);
        type("!");
        edit_window_keep_unsaved(window);
    }
    save();
    EXPECT_EQ(saved("Close window"), "Fenster zu!!");
    // Once the work is in the source, nothing kept may remain, or it would come back at the next
    // start.
    EXPECT_TRUE(std::filesystem::is_empty(LANG_GLOBAL.unsaved_dir));
}

TEST_F(editor, two_windows_leave_their_work_for_one)
{
    LANG_GLOBAL.unsaved_dir = folder / "unsaved";
    type("Fenster zu");
    // Both windows now have the same file open, each with a change that the other does not know.
    GtkWidget *const first = std::exchange(window, edit_window_new());
    open();
    press(GDK_KEY_Down, GDK_MOD1_MASK);
    type(" hier");
    // The second window must not overwrite what the first has kept. The window opened after them
    // has to gather both changes, and its single save clears both away.
    for (GtkWidget *one : {first, window}) {
        edit_window_keep_unsaved(one);
        gtk_widget_destroy(one);
    }
    window = edit_window_new();
    open();
    save();
    EXPECT_EQ(saved("Close window"), "Fenster zu");
    EXPECT_EQ(saved("Open window"), "Fenster auf hier");
    EXPECT_TRUE(std::filesystem::is_empty(LANG_GLOBAL.unsaved_dir));
}

// What a colleague saves while the window has the file: a new name for a language, another English text, a
// mark taken off, and a text of his own.
TEST_F(editor, work_goes_into_a_source_that_others_have_saved_meanwhile)
{
    LANG_GLOBAL.unsaved_dir = folder / "unsaved";
    // The work meets the changed file in two ways: in the first round on saving from a window that
    // still has the old table, in the second on loading, after the work was kept and the window
    // closed.
    for (const bool is_ended : {false, true}) {
        // The first round has saved its merged result, so the second needs the plain source again.
        std::ofstream(path) << SOURCE;
        open();
        type("Fenster zu");
        if (is_ended) {
            edit_window_keep_unsaved(window);
            gtk_widget_destroy(std::exchange(window, edit_window_new()));
        }
        std::string theirs = SOURCE;
        // Every occurrence is replaced, so the language gets its new name in the definition as
        // well as in the items. The search goes on behind the inserted text and cannot match
        // inside it.
        for (const auto &[from, to] : {std::pair("lang \"german\"", "lang \"Deutsch\""),
                                       {"{ \"Close window\" }", "{ \"Close the window\" }"},
                                       {"ready 1", "ready 0"},
                                       {"{ used no }", "{ used yes lang \"Deutsch\" { \"Alt\" } }"}})
            for (size_t at = 0; (at = theirs.find(from, at)) != theirs.npos; at += strlen(to))
                theirs.replace(at, strlen(from), to);
        std::ofstream(path) << theirs;
        if (is_ended)
            open();
        save();
        // The text was typed for "german" but has to arrive under the name that the file uses by
        // now.
        EXPECT_EQ(saved("Close window", "Deutsch"), "Fenster zu");
        EXPECT_EQ(saved("Close window", "english"), "Close the window");
        EXPECT_EQ(saved("Old", "Deutsch"), "Alt");
        const auto table = lang_read_file(path.c_str());
        // Still two languages: the old name must not come back beside the new one.
        EXPECT_EQ(table->langs.size(), 2u);
        EXPECT_FALSE(table->groups[0].items[1].ready);
        EXPECT_EQ(clv_source_view_get_text(translation()), "Fenster zu"); // the window stays where it was
    }
}

TEST_F(editor, a_new_translator_begins_in_the_list)
{
    std::string source = SOURCE;
    // Turns off the edit mark of German. With no language to edit there is no text to type, so the
    // list gets the focus.
    source.replace(source.find("1 1 1"), 5, "1 1 0"); // no language is chosen yet
    std::ofstream(path) << source;
    open();
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window)), GTK_WIDGET(list()));
}

TEST_F(editor, save_as_has_its_key_and_begins_beside_the_file)
{
    // A bare name without a folder works here because the fixture has made the temporary folder
    // the current one.
    ASSERT_TRUE(edit_window_load(window, "a.lang-src")); // as "lang edit a.lang-src" does
    // The canonical path resolves symbolic links, so the comparison with the folder of the chooser
    // does not depend on how the temporary folder is reached.
    const std::string copy = std::filesystem::canonical(folder.path()) / "b.lang-src";
    // Stands outside the lambda because the box that follows the chooser has to be answered after
    // the lambda has returned.
    std::optional<user> is_told;
    const user saves([&](GtkWidget *chooser) {
        g_autofree char *begins = nullptr;
        // The chooser may not know its folder at first, so it is asked until it does. The answer
        // of each earlier try is freed before the next, and the last one by g_autofree.
        wait_until([&] {
            g_free(begins);
            return (begins = gtk_file_chooser_get_current_folder(GTK_FILE_CHOOSER(chooser))) != nullptr;
        });
        EXPECT_STREQ(begins, std::filesystem::path(copy).parent_path().c_str());
        is_told.emplace(read);
        choose_file(chooser, copy);
    });
    press(GDK_KEY_s, GDK_MOD1_MASK);
    EXPECT_TRUE(lang_read_file(copy.c_str()));
}

TEST_F(editor, not_translated_items_alone)
{
    GtkWidget *tool = find_all(window, GTK_TYPE_TOGGLE_TOOL_BUTTON).at(1);
    gtk_toggle_tool_button_set_active(GTK_TOGGLE_TOOL_BUTTON(tool), TRUE);
    // "Close window" and "Close" have no German text; "Open window" has one and is hidden.
    EXPECT_EQ(rows(), 2);
    type("Fenster zu"); // the row stays as long as it is worked on
    EXPECT_EQ(rows(), 2);
    gtk_toggle_tool_button_set_active(GTK_TOGGLE_TOOL_BUTTON(tool), FALSE);
    EXPECT_EQ(rows(), 3);

    // Without a language to edit nothing is translated.
    ASSERT_TRUE(
        edit_window_load(window, folder.file("new.lang-src", "group \"g\" { item \"Ok\" { used yes } }")));
    gtk_toggle_tool_button_set_active(GTK_TOGGLE_TOOL_BUTTON(tool), TRUE);
    EXPECT_EQ(rows(), 1);
}

TEST_F(editor, languages_named_at_the_start_are_shown_where_a_file_has_them)
{
    // A language that the file has is shown even without its edit mark, so "english" gives the
    // English text. "latin" is not in the file, and the window falls back to German, which is
    // marked.
    for (const auto &[language, text] : {std::pair("english", "Open window"), {"latin", "Fenster auf"}}) {
        gtk_widget_destroy(window);
        window = edit_window_new({language, ""});
        open();
        press(GDK_KEY_Down, GDK_MOD1_MASK);
        EXPECT_EQ(clv_source_view_get_text(translation()), text) << language;
    }
}

TEST_F(editor, a_language_is_added_and_translated_and_another_renamed)
{
    LANG_GLOBAL.mode = 1;
    gtk_widget_destroy(window);
    // The window from SetUp is older than the mode set above, so another one is made.
    window = edit_window_new();
    open();
    const user changes([](GtkWidget *dialog) {
        gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Add")));
        const auto names = find_all(dialog, GTK_TYPE_ENTRY); // two for each language
        // With two entries for each language in file order, 2 is the name of German and 4 that of
        // the language just added. The check buttons below come one for each: 1 is German, 2 the
        // new one.
        gtk_entry_set_text(GTK_ENTRY(names.at(2)), "Deutsch");
        gtk_entry_set_text(GTK_ENTRY(names.at(4)), "polish");
        const auto edited = find_all(dialog, GTK_TYPE_CHECK_BUTTON);
        // Editing moves from German to Polish, so the text typed after the dialog belongs to
        // Polish.
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(edited.at(1)), FALSE);
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(edited.at(2)), TRUE);
        gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Close")));
    });
    const auto is_settings = [](GtkWidget *one) {
        // The type is checked first, since the stock id can be asked of a tool button alone. That
        // id may be null, which g_strcmp0 accepts.
        return GTK_IS_TOOL_BUTTON(one) &&
               !g_strcmp0(gtk_tool_button_get_stock_id(GTK_TOOL_BUTTON(one)), "gtk-properties");
    };
    g_signal_emit_by_name(find_widget(window, is_settings), "clicked");
    type("Zamknij");
    save();
    EXPECT_EQ(saved("Close window", "polish"), "Zamknij");
    EXPECT_EQ(saved("Open window", "Deutsch"), "Fenster auf");
}

TEST_F(editor, unsaved_work_is_not_closed_by_escape)
{
    type("Zu");
    // Without this flag the test would also pass if the key did nothing and no question came up.
    bool asked = false;
    const user escapes([&](GtkWidget *question) {
        asked = find_label(question, "Discard changes ?");
        ::press(question, GDK_KEY_Escape);
    });
    press(GDK_KEY_x, GDK_MOD1_MASK);
    EXPECT_TRUE(asked);
    // Needs the window to be alive and to have its text still: Escape has to count as a refusal to
    // discard.
    save();
    EXPECT_EQ(saved("Close window"), "Zu");
}

TEST_F(editor, a_file_with_an_error_leaves_the_one_before)
{
    // The text ends right after its first keyword, so loading fails. The window must keep its
    // table and its path, for the save below has to reach the first file.
    EXPECT_FALSE(edit_window_load(window, folder.file("bad.lang-src", "group")));
    type("Zu");
    save();
    EXPECT_EQ(saved("Close window"), "Zu");
}

} // namespace
