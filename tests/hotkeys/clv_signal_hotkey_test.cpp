/*
 * Tests the editor that binds buttons to keys, pedals and commands, and the list widget inside it.
 * The fixture points the global KVN_ENV at a temporary view, open() puts an editor on it, and the
 * tests press its buttons, change its list and look at the files that Save leaves. Several tests
 * first write a view with hotkey_view_save, which must happen before open(), as the editor reads
 * it then. The same files also show what must stay untouched after a refusal or a failure.
 */
#include "hotkeys/clv_signal_hotkey.h"

#include "config/kvn_env.h"
#include "config/kvn_sym.h"
#include "dialog/unsaved.h"
#include "dialog/user.h"
#include "hotkeys/clv_hotkey_list.h"
#include "hotkeys/hotkey_bindings.h"
#include "hotkeys/hotkey_db.h"
#include "hotkeys/hotkey_view.h"
#include "hotkeys/signal_hotkey.h"
#include "platform/data_path.h"
#include "script/kvn_script.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

// The editor on a view of its own.
struct clv_signal_hotkey : testing::Test {
    // KVN_ENV is shared by the whole process, so each test sets the view anew. The active view
    // lies within the custom one; a test of shipped views changes that before it opens the editor.
    clv_signal_hotkey()
    {
        KVN_ENV.view = {
            .custom = folder / "own", .system = folder / "shipped", .active = folder / "own/default"};
        KVN_ENV.path_scripte = data_path("scripte");
    }
    ~clv_signal_hotkey() override
    {
        // Null if no editor was opened or the test has closed it already.
        if (editor)
            gtk_widget_destroy(editor);
    }
    void open()
    {
        editor = clv_signal_hotkey_new();
        // Sets the pointer to null when the editor goes, whoever destroys it. The destructor
        // relies on it, and so does the test that checks whether Close has worked.
        g_signal_connect(editor, "destroy", G_CALLBACK(gtk_widget_destroyed), &editor);
        clv_signal_hotkey_set_standalone(editor, true);
        gtk_widget_show(editor);
    }
    // Looks the list up on each call, because a test may destroy the editor and open another one.
    GtkWidget *list() const
    {
        return find_widget(editor,
                           [](GtkWidget *one) { return !strcmp(G_OBJECT_TYPE_NAME(one), "ClvHotkeyList"); });
    }
    void click(const char *button) const { gtk_button_clicked(GTK_BUTTON(find_button(editor, button))); }
    // Puts the cursor on a row of one of the tables in the list; table 1 holds the buttons of a
    // page. With edits it also starts to edit the cell, for which GTK needs a column and the focus
    // on the table.
    void choose(int table, int row, bool edits = false) const
    {
        GtkWidget *const view = find_all(list(), GTK_TYPE_TREE_VIEW)[static_cast<size_t>(table)];
        GtkTreePath *path = gtk_tree_path_new_from_indices(row, -1);
        if (edits)
            gtk_widget_grab_focus(view);
        gtk_tree_view_set_cursor(GTK_TREE_VIEW(view), path,
                                 edits ? gtk_tree_view_get_column(GTK_TREE_VIEW(view), 0) : nullptr, edits);
        gtk_tree_path_free(path);
    }
    // Reads a file of the view that the fixture has made active.
    std::string saved(const char *file) const { return read_text(folder / "own/default/" + file); }

    const temp_folder folder;
    GtkWidget *editor = nullptr;
};

const midi_message PEDAL{0xB0, 64, 127};

} // namespace

TEST_F(clv_signal_hotkey, saves_a_button_with_its_key_pedal_and_commands)
{
    open();
    for (const char *signal : {"signal-kvn-single-scan", "signal-img-mng-save"})
        clv_hotkey_list_append(list(), {CMD_SIGNAL, signal, ""}); // makes a page and a button
    clv_hotkey_list_append(list(), {CMD_PAUSE, "pause", "Turn \"it\""});
    // Learning goes on until Escape, so F5 is taken and the F6 after it is not.
    click("Key learn");
    press(editor, GDK_KEY_F5);
    press(editor, GDK_KEY_Escape);
    press(editor, GDK_KEY_F6); // no longer learned
    click("Midi learn");
    hotkey_db_midi_event(PEDAL);
    click("Save");
    EXPECT_FALSE(clv_dialog_get_changed(editor));

    const auto db = hotkey_db_read((folder / "own/default/scripte-src/kvn-hotkey-db.kvn-cfg").c_str());
    ASSERT_TRUE(db);
    // The name in the database is made from the key value and the modifiers, in eight hexadecimal
    // digits each: F5 is 0xffc2, without a modifier.
    const hotkey_db_entry *key = hotkey_db_find(*db, "key-todo-0000ffc2-00000000"),
                          *pedal = hotkey_db_find(*db, hotkey_db_midi_name(PEDAL));
    ASSERT_TRUE(key && pedal);
    EXPECT_EQ(db->size(), 2u);
    // Key and pedal are two entries that lead to the same button by its id. The script of the
    // sidebar has to contain this id too, or neither would find its commands.
    EXPECT_EQ(key->id, pedal->id);
    const auto bar = kvn_script_load_from_file((folder / "own/default/scripte/kvn-sidebar.kvn-scr").c_str());
    ASSERT_TRUE(bar);
    EXPECT_TRUE(kvn_script_search_item(bar->root, "script-sidebar"));
    EXPECT_NE(saved("scripte/kvn-sidebar.kvn-scr").find(key->id), std::string::npos);
}

TEST_F(clv_signal_hotkey, what_it_saves_for_a_shipped_view_is_there_at_once)
{
    KVN_ENV.sym = kvn_sym_open((folder / "variables").c_str(), LOCK_MODE_NONE);
    // The active view is now the shipped one, while Save writes to the custom folder. The lookup
    // at the end must find the new file there without a restart.
    KVN_ENV.view.active = folder / "shipped/default";
    open();
    clv_signal_hotkey_set_standalone(editor, false);
    clv_hotkey_list_append(list(), {CMD_SIGNAL, "signal-kvn-single-scan", ""});
    click("Save");
    EXPECT_EQ(kvn_env_check_view_file("scripte", "kvn-sidebar.kvn-scr"),
              folder / "own/default/scripte/kvn-sidebar.kvn-scr");
}

TEST_F(clv_signal_hotkey, keeps_old_bindings_until_it_saves)
{
    // Writes two sets of pages without the editor: the first has the buttons "first" on F5 and
    // "second" on F6, the second has only "first", on F9.
    hotkey_src src;
    src.pages.resize(1);
    src.pages[0].language_text = "Scan";
    src.pages[0].buttons.resize(2);
    for (int i = 0; i < 2; ++i) {
        hotkey_button &button = src.pages[0].buttons[static_cast<size_t>(i)];
        button.remote_id = "np-" + std::to_string(i);
        button.language_text = i == 0 ? "first" : "second";
        button.key_value = GDK_KEY_F5 + i;
    }
    ASSERT_EQ(hotkey_view_save("default", hotkey_page_sets()[0], src), 0);
    hotkey_src menu = src;
    menu.pages[0].buttons.resize(1);
    menu.pages[0].buttons[0].key_value = GDK_KEY_F9;
    ASSERT_EQ(hotkey_view_save("default", hotkey_page_sets()[1], menu), 0);
    // Taken after both sets are written, to compare with once the edits are discarded.
    const std::string before = saved("scripte-src/kvn-hotkey-db.kvn-cfg");

    open();
    // The keys of the first page as the editor holds them, saved or not.
    const auto keys = [this] {
        std::vector<int> all;
        for (const hotkey_button &button : clv_hotkey_list_get(list()).pages[0].buttons)
            all.push_back(button.key_value);
        return all;
    };
    choose(1, 1);
    EXPECT_EQ(clv_hotkey_list_get_label(list()), "Scan -> second");
    EXPECT_FALSE(clv_dialog_get_changed(editor)) << "selecting is no change";
    click("Key learn");
    // The message names the owner of the key. It reads the same in both rounds because the button
    // in the menu is a copy of "first" with another key.
    for (guint taken : {GDK_KEY_F5, GDK_KEY_F9}) { // by the other button, and by the menu
        press(editor, taken);
        EXPECT_TRUE(find_widget(editor, [](GtkWidget *one) {
            return GTK_IS_LABEL(one) &&
                   strstr(gtk_label_get_text(GTK_LABEL(one)), "Hotkey already defined: Scan -> first");
        }));
    }
    // Refused keys leave the binding alone, and learning stays on, so F7 is taken without another
    // click.
    EXPECT_THAT(keys(), ElementsAre(GDK_KEY_F5, GDK_KEY_F6));
    press(editor, GDK_KEY_F7);
    EXPECT_THAT(keys(), ElementsAre(GDK_KEY_F5, GDK_KEY_F7));
    choose(1, 1, true); // a click on the chosen button begins to edit its name
    press(editor, GDK_KEY_F8);
    // F8 went to the learning and not into the text field of the name.
    EXPECT_THAT(keys(), ElementsAre(GDK_KEY_F5, GDK_KEY_F8));
    {
        const user discards(
            [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes"))); });
        click("Close");
    }
    // The destroy handler from open() has cleared the pointer, so the editor is really gone.
    EXPECT_FALSE(editor);
    EXPECT_EQ(saved("scripte-src/kvn-hotkey-db.kvn-cfg"), before);
}

TEST_F(clv_signal_hotkey, leaves_alone_what_it_cannot_read)
{
    std::filesystem::create_directories(folder / "own/default/scripte-src");
    const std::string file = folder.file("own/default/scripte-src/kvn-sidebar.hotkey-src", "}{");
    // Set up before open(), since the message appears while the editor opens. It searches all
    // windows for an Ok button, as the widget it is given need not be the one with the message.
    const user reads([](GtkWidget *) { // the message stands above the editor, which has just opened
        g_autoptr(GList) windows = gtk_window_list_toplevels();
        for (GList *window = windows; window; window = window->next)
            if (GtkWidget *ok = find_button(GTK_WIDGET(window->data), "Ok"))
                return gtk_button_clicked(GTK_BUTTON(ok));
    });
    open();
    EXPECT_FALSE(gtk_widget_is_sensitive(list()));
    // Neither opening nor saving may replace a source that could not be parsed, as its content
    // would be lost.
    click("Save");
    EXPECT_EQ(read_text(file), "}{");
}

TEST_F(clv_signal_hotkey, asks_before_it_replaces_what_somebody_else_has_saved_meanwhile)
{
    open();
    const auto add_and_save = [this] {
        clv_hotkey_list_append(list(), {CMD_SIGNAL, "signal-kvn-single-scan", ""});
        click("Save");
    };
    add_and_save();
    // The editor has to recognise the file as its own from the save before. A question here would
    // find nobody to answer it.
    add_and_save(); // nobody else was there
    const std::string theirs =
        folder.file("own/default/scripte-src/kvn-sidebar.hotkey-src", "of a colleague");
    // Escape refuses to overwrite, so the third save must leave the foreign text in place.
    const user refuses([](GtkWidget *question) { press(question, GDK_KEY_Escape); });
    add_and_save();
    EXPECT_EQ(read_text(theirs), "of a colleague");
}

TEST_F(clv_signal_hotkey, appends_a_button_to_many)
{
    hotkey_src src;
    src.pages.resize(1);
    src.pages[0].buttons.resize(60);
    // 60 buttons with 20 commands each, 1200 in all, give the tables enough rows to scroll.
    for (hotkey_button &button : src.pages[0].buttons)
        button.commands.assign(20, {CMD_SIGNAL, "signal-kvn-single-scan", ""});
    ASSERT_EQ(hotkey_view_save("default", hotkey_page_sets()[0], src), 0);
    open();
    // Lets pending events and redraws run for a limited number of rounds, without waiting when
    // there are none.
    const auto draw = [] {
        for (int i = 0; i < 200; ++i)
            g_main_context_iteration(nullptr, FALSE);
    };
    draw();
    // Leaves a redraw pending when the click comes, so that the row is added to a table which is
    // about to be drawn.
    gtk_widget_queue_draw(editor);
    click("Append Key"); // scrolls, and draws at once
    draw();
    EXPECT_EQ(clv_hotkey_list_get(list()).pages[0].buttons.size(), 61u);
    // The commands shown are those of the chosen button, so an empty list means that the new
    // button is the chosen one.
    EXPECT_TRUE(clv_hotkey_list_get_commands(list()).empty());
}

TEST(clv_hotkey_list, orders_and_removes)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *list = clv_hotkey_list_new();
    gtk_container_add(GTK_CONTAINER(window), list);
    gtk_widget_show_all(window);
    int changes = 0;
    // The plus turns the lambda into a plain function pointer, which G_CALLBACK can cast. Swapped,
    // the handler gets the counter as its first argument.
    g_signal_connect_swapped(list, "changed", G_CALLBACK(+[](int *count) { ++*count; }), &changes);
    const std::string text =
        "repeat;\n    try;\n        signal \"signal-x\" \"a=1\";\n    catch;\nuntil 2;\n";
    clv_hotkey_list_set_commands(list, signal_hotkey_get_cmds(*signal_hotkey_parse_str("", text)));
    // Parsing, showing and writing must give back the same text, indentation included.
    EXPECT_EQ(signal_hotkey_gen_str(clv_hotkey_list_get_commands(list)), text);
    // The list was empty, so setting commands had to make a page for them.
    EXPECT_EQ(clv_hotkey_list_get(list).pages.size(), 1u);

    GtkWidget *commands = find_all(list, GTK_TYPE_TREE_VIEW)[2];
    const auto words = [list] {
        std::string all;
        for (const hotkey_cmd &command : clv_hotkey_list_get_commands(list))
            all += command.command + " ";
        return all;
    };
    gtk_widget_grab_focus(commands);
    // Rows count from 0: at first repeat is 0, try is 1 and signal-x is 2.
    const auto select = [commands](int row) {
        GtkTreePath *path = gtk_tree_path_new_from_indices(row, -1);
        gtk_tree_view_set_cursor(GTK_TREE_VIEW(commands), path, nullptr, FALSE);
        gtk_tree_path_free(path);
    };
    const auto key = [commands](guint value, guint state) {
        GdkEvent *event = gdk_event_new(GDK_KEY_PRESS);
        event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(commands)));
        event->key.keyval = value;
        event->key.state = state;
        gtk_widget_event(commands, event);
        gdk_event_free(event);
    };
    select(2);
    // Alt with an arrow moves the row itself, here signal-x above try, and not just the cursor.
    key(GDK_KEY_Up, GDK_MOD1_MASK);
    EXPECT_EQ(words(), "repeat signal-x try catch until ");
    key(GDK_KEY_Delete, 0); // what was moved is still selected
    EXPECT_EQ(words(), "repeat try catch until ");
    // Row 2 is now catch, and both signals go in front of it.
    select(2);
    for (const char *inserted : {"signal-a", "signal-b"}) // they keep their order
        clv_hotkey_list_insert(list, {CMD_SIGNAL, inserted, ""});
    EXPECT_EQ(words(), "repeat try signal-a signal-b catch until ");
    // Setting the commands, the move, the removal and two insertions make five; selecting a row
    // does not count.
    EXPECT_EQ(changes, 5);
    gtk_widget_destroy(window);
}

TEST_F(clv_signal_hotkey, keeps_what_was_not_saved_when_the_program_ended)
{
    open();
    // Changes to another source than the one a new editor starts with.
    clv_signal_hotkey_set_src(editor, "kvn-menu");
    clv_hotkey_list_append(list(), {CMD_SIGNAL, "signal-kvn-single-scan", ""});
    // The second round has no edit of its own. It shows that kept changes survive a session in
    // which they were merely loaded.
    for (int sessions = 0; sessions < 2; ++sessions) { // looked at once, and still not saved
        unsaved_keep_all();
        gtk_widget_destroy(editor);
        // The menu is not chosen again here, yet its unsaved page must be there.
        open();
        ASSERT_EQ(clv_hotkey_list_get(list()).pages.size(), 1u);
        EXPECT_TRUE(clv_dialog_get_changed(editor));
    }
    clv_hotkey_list_append(list(), {CMD_SIGNAL, "signal-sidebar-edit", ""}); // or it asks
    click("Save");
    gtk_widget_destroy(editor);
    open();
    // After saving nothing is left over, so the menu has to be chosen again, and it comes from the
    // file without counting as changed.
    clv_signal_hotkey_set_src(editor, "kvn-menu");
    EXPECT_EQ(clv_hotkey_list_get(list()).pages.size(), 1u);
    EXPECT_FALSE(clv_dialog_get_changed(editor));
}
