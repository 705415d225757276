/*
 * Drives the hotkey editor and what surrounds it with made-up key presses and button clicks: the
 * dialog and the page that hold such editors, the bar of buttons, and the hotkey_table that runs
 * the commands. Files live in a temporary folder and are read back with hotkey_read_file. Widgets
 * have to be shown before events are sent, as an event needs their GdkWindow. Where a question or
 * message is expected, a user object that answers it is set up beforehand.
 */
#include "hotkeys/clv_hotkey.h"

#include "commands/activity.h"
#include "dialog/clv_dialog.h"
#include "dialog/unsaved.h"
#include "dialog/user.h"
#include "hotkeys/clv_hotkey_box.h"
#include "hotkeys/clv_hotkey_dialog.h"
#include "hotkeys/clv_hotkey_page.h"
#include "script/script_signal.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

// Sends the key straight to the entry, so it needs no focus. The entry must have been realized.
void press_in(GtkWidget *entry, guint key)
{
    GdkEvent *event = gdk_event_new(GDK_KEY_PRESS);
    // gdk_event_free() gives up a reference to the window, so the event needs one of its own.
    event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(entry)));
    event->key.keyval = key;
    gtk_widget_event(entry, event);
    gdk_event_free(event);
}

// For files that are known to be readable and to have that row; neither is checked.
std::string id_of(const char *file, size_t row) { return hotkey_read_file(file)->keys[row].remote_id; }

} // namespace

TEST(clv_hotkey, learns_keys_and_keeps_the_rest_of_the_file)
{
    const temp_folder folder;
    // 0xffc2 is F5 and 0xffc3 is F6. The first hotkey has no id in the file, the second brings its
    // own.
    const std::string file =
        folder.file("kvn-hotkeys", "version 1\napp app_kvn\n"
                                   "hotkey \"Scan\"\n 0xffc2 0x0 \"ctrl scan single;\"\n"
                                   "hotkey \"\" remote_ctrl \"own\" 0xffc3 0x0 \"move end;\"\n");
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *editor = clv_hotkey_new(HOTKEY_APP_KVN);
    gtk_container_add(GTK_CONTAINER(window), editor);
    ASSERT_TRUE(clv_hotkey_load_file(editor, file.c_str()));
    gtk_widget_show_all(window);
    const auto entries = find_all(editor, GTK_TYPE_ENTRY); // three a row
    press_in(entries[0], GDK_KEY_F6);                      // that of the second row
    press_in(entries[0], GDK_KEY_Tab);
    // Neither the key that another row has already nor Tab was taken, so the first row still shows
    // its old key.
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(entries[0])), "F5");
    press_in(entries[0], GDK_KEY_F7);
    press_in(entries[3], GDK_KEY_F8);
    // Adds a third row. The line break between its commands becomes a blank in the file, as the
    // last check on this file shows.
    clv_hotkey_set_hotkey_str(editor, "signal \"signal-x\";\nsignal \"signal-y\";");
    ASSERT_EQ(clv_hotkey_write_file(editor, file.c_str()), 0);
    EXPECT_EQ(id_of(file.c_str(), 0), "kvn-hotkey-F7") << "the id of a key goes with it";
    // An id given in the file survives a new key, here F8, while that of the first row is made
    // from its key.
    EXPECT_EQ(id_of(file.c_str(), 1), "own");
    EXPECT_EQ(hotkey_read_file(file.c_str())->keys[2].command, "signal \"signal-x\"; signal \"signal-y\";");
    gtk_widget_destroy(window);
}

TEST(clv_hotkey_dialog, uses_what_is_edited_until_it_is_discarded)
{
    const temp_folder folder;
    const std::string text = "hotkey \"Scan\" 0xffc2 0x0 \"ctrl scan single;\"\n",
                      file = folder.file("kvn-hotkeys", text);
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(window);
    hotkey_table table(window);
    ASSERT_TRUE(table.load(file.c_str()));
    int changes = 0;
    GtkWidget *dialog = clv_hotkey_dialog_open(window, table, file, HOTKEY_APP_KVN, [&] { ++changes; });
    // A second call does not open another dialog but hands its command to the one that is open. It
    // passes no callback, so the changes counted below come through that of the first call.
    EXPECT_EQ(clv_hotkey_dialog_open(window, table, file, HOTKEY_APP_KVN, {}, " signal \"signal-x\";"),
              dialog);
    // A new event is zeroed, so its "in" field says that the focus is lost. That makes the dialog
    // hand its edited keys to the table, while the file stays as it was.
    GdkEvent *event = gdk_event_new(GDK_FOCUS_CHANGE);
    event->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(dialog)));
    gtk_widget_event(dialog, event);
    gdk_event_free(event);
    EXPECT_EQ(table.file().keys.size(), 2u);
    EXPECT_EQ(table.file().keys[0].remote_id, "kvn-hotkey-F5") << "the panel can press it at once";
    EXPECT_EQ(read_text(file), text);
    // Has to be there before the click on Close, which brings up the question.
    const user discards(
        [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes"))); });
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Close")));
    // Discarding takes the added hotkey out of the table again, back to the one from the file.
    EXPECT_EQ(table.file().keys.size(), 1u);
    // One change when the edited keys came into use and one when they were dropped.
    EXPECT_GE(changes, 2);
    gtk_widget_destroy(window);
}

TEST(clv_hotkey_dialog, keeps_what_was_not_saved_until_somebody_has_saved)
{
    const temp_folder folder;
    const std::string text = "hotkey \"Scan\" 0xffc2 0x0 \"ctrl scan single;\"\n",
                      file = folder.file("kvn-hotkeys", text);
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(window);
    hotkey_table table(window);
    // Plays one session: opens the dialog, notes whether it counts as changed, keeps what is
    // unsaved and closes. With a message the session adds a hotkey, without one it only looks.
    const auto has_changes = [&](const char *message = nullptr) {
        GtkWidget *const dialog = clv_hotkey_dialog_open(
            window, table, file, HOTKEY_APP_KVN, [] {}, message);
        const bool has = clv_dialog_get_changed(dialog);
        unsaved_keep_all(); // the session ends
        gtk_widget_destroy(dialog);
        return has;
    };
    EXPECT_TRUE(has_changes(" signal \"signal-x\";"));
    // Nothing was added this time, so the change can only come from what the first session kept.
    EXPECT_TRUE(has_changes());
    for (const auto &each : std::filesystem::directory_iterator(folder.path())) // else it gets into templates
        EXPECT_TRUE(each.path() == file || each.path().filename().string().starts_with(".")) << each.path();
    // Somebody saves the hotkey file anew, after which the kept edits must no longer come back.
    folder.file("kvn-hotkeys", text + text);
    EXPECT_FALSE(has_changes()) << "they are older";
    gtk_widget_destroy(window);
}

TEST(clv_hotkey_page, writes_three_files_but_none_that_it_could_not_read)
{
    const temp_folder folder;
    const std::string locked = folder / "pad-hotkeys";
    std::filesystem::create_directory(locked); // there, and no file
    GtkWidget *page = clv_hotkey_page_new();
    // The page is in no window that would own it. Taking over its floating reference keeps it
    // valid until the unref at the end.
    g_object_ref_sink(page);
    // The folder at the place of pad-hotkeys makes reading fail. Writing still reports success: it
    // creates the two other files and leaves this one out.
    EXPECT_FALSE(clv_hotkey_page_read_files(page, folder.path()));
    EXPECT_EQ(clv_hotkey_page_write_files(page, folder.path()), 0);
    EXPECT_EQ(hotkey_read_file((folder / "kvn-hotkeys").c_str())->app, HOTKEY_APP_KVN);
    EXPECT_EQ(hotkey_read_file((folder / "tool-hotkeys").c_str())->app, HOTKEY_APP_SCANTOOL);
    EXPECT_TRUE(std::filesystem::is_directory(locked));
    gtk_widget_destroy(page);
    g_object_unref(page);
}

TEST(clv_hotkey_box, presses_hotkeys_without_a_key)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = gtk_hbox_new(FALSE, 0);
    gtk_container_add(GTK_CONTAINER(window), box);
    hotkey_table table(window);
    hotkey_file file;
    for (const char *name : {"one", "two"}) {
        hotkey_key key;
        key.command = std::string("signal \"signal-") + name + "\";";
        key.button_text = name;
        file.keys.push_back(key);
    }
    table.set(file);
    // The inner call builds the bar and the outer one fills it again. That must replace the
    // buttons, hence two of them below and not four.
    GtkWidget *bar = init_hotkey_box(box, init_hotkey_box(box, nullptr, table), table);
    gtk_widget_show_all(window);
    // Being static, it can be used in the lambda of wait_until without a capture. Its address also
    // serves as the owner by which both handlers are removed.
    static std::string heard;
    for (const char *name : {"signal-one", "signal-two"})
        kvn_script_signal_add(nullptr, &heard, nullptr, name, [name](const script_signal_call &) {
            heard += name;
            return 0;
        });
    ASSERT_EQ(find_all(bar, GTK_TYPE_BUTTON).size(), 2u);
    gtk_button_clicked(GTK_BUTTON(find_button(bar, "  two")));
    // The commands do not finish within the click, so the main loop has to run until the signal
    // has come and the hotkey is no longer active.
    EXPECT_TRUE(wait_until([] { return !(activities() & ACTIVE_HOTKEY) && !heard.empty(); }));
    EXPECT_EQ(heard, "signal-two");
    // The handlers would otherwise stay registered beyond this test.
    kvn_script_signal_rem_obj(&heard);
    gtk_widget_destroy(window);
}

TEST(hotkey_table, tells_why_a_hotkey_cannot_run)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(window);
    hotkey_table table(window);
    // The until has no repeat before it, so the script cannot run.
    table.set({HOTKEY_APP_NONE, {{GDK_KEY_F5, 0, "signal \"a\"; until 2;", "", ""}}});
    bool told = false;
    const user reads([&](GtkWidget *message) {
        told = true;
        gtk_button_clicked(GTK_BUTTON(find_button(message, "Ok")));
    });
    table.press(table.file().keys[0]);
    EXPECT_TRUE(wait_until([&] { return told; }));
    // A hotkey that failed to start must not stay marked as active, or waiting for its end would
    // never finish.
    EXPECT_FALSE(activities() & ACTIVE_HOTKEY);
    gtk_widget_destroy(window);
}
