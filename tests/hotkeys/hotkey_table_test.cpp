/*
 * Sends made-up key events and MIDI messages to real windows and checks which signals are heard
 * and which buttons are pressed. Most cases bind keys in a hotkey_table, let listeners write
 * signal names into heard and compare that list. A running object plays a scan that is under way,
 * and assigning an empty one ends it. The main loop has to be run by hand in between, with serve
 * for what is ready now and finish until no hotkey is active any more.
 */
#include "hotkeys/hotkey_table.h"

#include "commands/activity.h"
#include "config/kvn_env.h"
#include "dialog/clv_status.h"
#include "dialog/full_screen.h"
#include "hotkeys/hotkey_bindings.h"
#include "hotkeys/hotkey_keys.h"
#include "hotkeys/signal_hotkey_run.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "temp_folder.h"

#include <gdk/gdkkeysyms.h>
#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

std::vector<std::string> heard;

// The name is recorded before act runs, so the order in heard is the order of the signals even if
// act starts something. Both are captured by value, as the listener outlives this call.
void listen(const char *name, std::function<void()> act = {})
{
    kvn_script_signal_add(nullptr, &heard, nullptr, name, [name, act](const script_signal_call &) {
        heard.emplace_back(name);
        if (act)
            act();
        return 0;
    });
}

// Waits for the end of the hotkey, so it must not be called while a scan that the hotkey waits for
// is still running: the loop would not end.
std::vector<std::string> finish()
{
    while (activities() & ACTIVE_HOTKEY || g_main_context_pending(nullptr))
        g_main_context_iteration(nullptr, FALSE);
    return std::exchange(heard, {});
}

// Returns as soon as nothing is ready, even if a hotkey still waits. That allows a look at heard
// in the middle of a scan.
void serve()
{
    while (g_main_context_iteration(nullptr, FALSE))
        ;
}

// Tells whether something has used the key. A handler connected after the others is reached only
// if none of them has stopped the event, and then it sets used to false. It listens for presses,
// so a release gives true in any case.
bool key(GtkWidget *window, GdkEventType type, unsigned value, unsigned state = 0)
{
    GdkEvent *event = gdk_event_new(type);
    // The event gives up a reference to its window when it is freed, so it needs one of its own.
    event->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window)));
    event->key.keyval = value;
    event->key.state = state;
    // Kept between calls, so that each event has a later time than the one before.
    static guint32 time = 0;
    event->key.time = ++time;
    event->key.hardware_keycode = static_cast<guint16>(value);
    bool used = true; // unless it comes to the end
    const gulong end = g_signal_connect_after(
        window, "key-press-event",
        G_CALLBACK(+[](GtkWidget *, GdkEvent *, bool *its) -> gboolean { return *its = false; }), &used);
    // The key may destroy the window. The reference keeps the object valid until the handler is
    // disconnected.
    g_object_ref(window);
    gtk_main_do_event(event);
    g_signal_handler_disconnect(window, end);
    g_object_unref(window);
    gdk_event_free(event);
    return used;
}

bool press(GtkWidget *window, unsigned value, unsigned state = 0)
{
    // The result is that of the press, as the one of the release says nothing.
    const bool used = key(window, GDK_KEY_PRESS, value, state);
    key(window, GDK_KEY_RELEASE, value, state);
    return used;
}

GtkWidget *new_window()
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    // Showing the window also creates its GdkWindow, which key needs for its events.
    gtk_widget_show(window);
    return window;
}

} // namespace

TEST(hotkey_table, runs_what_its_file_binds)
{
    const temp_folder folder;
    const std::string file =
        folder.file("kvn-hotkeys", "version 1\napp app_quickscan\n"
                                   "hotkey \"Scan\" 0xffc2 0x00000000 \"signal \\\"a\\\";\" \"move pos1\"\n"
                                   "hotkey \"\" remote_ctrl \"id\" 0x71 0x14 \"signal \\\"b\\\"\"\n"
                                   "hotkey 0x62 0x0 \"signal \\\"c\\\"\"\n");
    GtkWidget *window = new_window();
    hotkey_table table(window);
    // The three lines differ in form: one has a text and two commands but no id, one has an id
    // after remote_ctrl, and one has just the key and its command.
    ASSERT_TRUE(table.load(file.c_str()));
    ASSERT_EQ(table.file().keys.size(), 3u);
    // No id was given, so one is made from the name of the key.
    EXPECT_EQ(table.file().keys[0].remote_id, "pad-hotkey-F5");
    EXPECT_EQ(table.file().keys[1].remote_id, "id");
    // The modifiers come first here. 0x14 is 4 for Ctrl and 0x10 for Alt-Gr. These are not GDK's
    // bits throughout: there Alt-Gr is Mod5, as it is pressed below, and 0x10 is Mod2.
    EXPECT_EQ(hotkey_gen_text(0x14, 0x71), "Ctrl+Alt-Gr+q");
    // Written and read again, they are the same.
    const std::string again = folder / "again";
    ASSERT_EQ(hotkey_write_file(table.file(), again.c_str()), 0);
    ASSERT_TRUE(table.load(again.c_str()));
    ASSERT_EQ(table.file().keys.size(), 3u);
    // The two commands of the line have become one text, joined by a single semicolon.
    EXPECT_EQ(table.file().keys[0].command, "signal \"a\";move pos1");
    // A load that fails leaves the keys as they were, for the presses below still find them.
    EXPECT_FALSE(table.load((folder / "missing").c_str()));
    EXPECT_EQ(hotkey_read_file(again.c_str())->app, HOTKEY_APP_QUICKSCAN);

    for (const char *name : {"a", "b", "c", "signal-stop"})
        listen(name);
    // The command goes on with move pos1, but nobody listens for its signal, so only "a" is heard.
    EXPECT_TRUE(press(window, GDK_KEY_F5, GDK_MOD2_MASK)); // Num Lock is no matter
    EXPECT_THAT(finish(), ElementsAre("a"));
    EXPECT_TRUE(press(window, GDK_KEY_q, GDK_CONTROL_MASK | GDK_MOD5_MASK));
    EXPECT_THAT(finish(), ElementsAre("b"));
    EXPECT_FALSE(press(window, GDK_KEY_F8));
    // Shift makes it another key, unlike Num Lock above.
    EXPECT_FALSE(press(window, GDK_KEY_F5, GDK_SHIFT_MASK));
    EXPECT_THAT(finish(), IsEmpty());
    // No line of the file binds Escape, yet it sends the stop signal.
    EXPECT_TRUE(press(window, GDK_KEY_Escape));
    EXPECT_THAT(finish(), ElementsAre("signal-stop"));

    // A letter is typed where a text is being typed.
    GtkWidget *entry = gtk_entry_new();
    gtk_container_add(GTK_CONTAINER(window), entry);
    gtk_widget_show(entry);
    gtk_widget_grab_focus(entry);
    EXPECT_TRUE(press(window, GDK_KEY_F5));
    EXPECT_THAT(finish(), ElementsAre("a"));
    // Bound to "c", but the entry takes it as text. F5 types nothing and so still ran.
    press(window, GDK_KEY_b);
    EXPECT_THAT(finish(), IsEmpty());
    // So is the end of a line, where there are some.
    table.set({HOTKEY_APP_NONE, {{GDK_KEY_Return, 0, "signal \"a\"", "", ""}}});
    // An entry has a single line, so Return is free for the hotkey. In the text view below it
    // breaks the line.
    press(window, GDK_KEY_Return);
    EXPECT_THAT(finish(), ElementsAre("a"));
    gtk_widget_destroy(entry);
    GtkWidget *text = gtk_text_view_new();
    gtk_container_add(GTK_CONTAINER(window), text);
    gtk_widget_show(text);
    gtk_widget_grab_focus(text);
    press(window, GDK_KEY_Return);
    EXPECT_THAT(finish(), IsEmpty());
    gtk_widget_destroy(window);
}

TEST(hotkey_table, starts_when_what_it_has_stopped_has_ended)
{
    GtkWidget *window = new_window();
    gtk_container_add(GTK_CONTAINER(window), clv_status_new()); // says why a key does nothing
    hotkey_table other(window), table(window);                  // as the main window has two kinds of hotkeys
    table.set({HOTKEY_APP_NONE,
               {{GDK_KEY_F5, 0, "signal \"a\"", "", ""}, {GDK_KEY_F6, 0, "signal \"b\"", "", ""}}});
    listen("a");
    listen("b");
    listen("signal-stop");
    std::vector<bool> title;
    hotkey_set_title_func([&](bool on) { title.push_back(on); });

    running scan(ACTIVE_SCAN);
    press(window, GDK_KEY_F8);
    serve();
    EXPECT_THAT(heard, IsEmpty()); // a key that is not bound stops nothing
    // The scan is running, so F5 sends the stop signal and waits. The repeated F5 and the F6 after
    // it count as used but add nothing, which leaves one signal-stop and later "a" without "b".
    EXPECT_TRUE(key(window, GDK_KEY_PRESS, GDK_KEY_F5));
    EXPECT_TRUE(key(window, GDK_KEY_PRESS, GDK_KEY_F5)); // held down
    EXPECT_TRUE(press(window, GDK_KEY_F6));              // one waits already
    serve();
    EXPECT_THAT(heard, ElementsAre("signal-stop"));
    EXPECT_THAT(title, ElementsAre(true));
    scan = {};
    EXPECT_THAT(finish(), ElementsAre("signal-stop", "a"));
    // The call with false comes after finish has returned, so the loop is run until it is there.
    while (title.size() < 2) // it says so a moment later
        g_main_context_iteration(nullptr, FALSE);
    EXPECT_THAT(title, ElementsAre(true, false));

    // Escape forgets what waits, and so does the end of the window.
    for (const bool closes : {false, true}) {
        // Closing comes second, because after it there is no window left to press a key in.
        scan = running(ACTIVE_SCAN);
        press(window, GDK_KEY_F5);
        if (closes)
            gtk_widget_destroy(window);
        else
            press(window, GDK_KEY_Escape);
        scan = {};
        // Also matches an empty list. What counts is that "a" is missing.
        EXPECT_THAT(finish(), testing::Each("signal-stop"));
    }
}

// Two keys in haste do what they do one after the other: the second one is for the page of the first.
TEST(hotkey_table, waits_for_what_ends_by_itself)
{
    GtkWidget *window = new_window();
    gtk_container_add(GTK_CONTAINER(window), clv_status_new());
    hotkey_table table(window);
    table.set({HOTKEY_APP_NONE,
               {{GDK_KEY_F5, 0, "signal \"scan\"", "", ""},
                {GDK_KEY_F6, 0, "signal \"mark\"", "", ""},
                {GDK_KEY_F7, 0, "signal \"signal-kvn-scan-stop\"", "", ""},
                {GDK_KEY_F8, 0, "repeat signal \"scan\"; until 1000000", "", ""}}});
    bool goes_on = false;
    hotkey_set_title_func([&goes_on](bool on) { goes_on = on; });
    running scan;
    for (const char *const name : {"mark", "signal-stop", "signal-kvn-scan-stop"})
        listen(name);
    // Plays a single scan: the signal itself starts the activity, and is_single marks it as one
    // that ends without being stopped.
    listen("scan", [&scan] {
        scan = running(ACTIVE_SCAN);
        scan.is_single();
    });
    // What is heard while the first key's scan runs is in before, what follows once it has ended
    // is in after.
    struct {
        unsigned first, second;
        bool fails;
        std::vector<std::string> before, after;
    } const cases[] = {
        {GDK_KEY_F5, GDK_KEY_F6, false, {"scan"}, {"mark"}},
        {GDK_KEY_F5, GDK_KEY_F6, true, {"scan"}, {}}, // it would mark the page before
        {GDK_KEY_F5, GDK_KEY_F7, false, {"scan", "signal-kvn-scan-stop"}, {}}, // which brings the page
        {GDK_KEY_F8, GDK_KEY_F6, false, {"scan", "signal-stop"}, {"mark"}},
    };
    for (const auto &one : cases) {
        EXPECT_TRUE(press(window, one.first));
        // The second key must come when the scan has started, otherwise there would be nothing to
        // wait for.
        while (heard.empty())
            g_main_context_iteration(nullptr, FALSE);
        EXPECT_TRUE(press(window, one.second));
        serve();
        EXPECT_EQ(std::exchange(heard, {}), one.before);
        // The listener for signal-stop only records it, so the endless repeat of F8 is stopped by
        // hand. In the row that fails, the same call makes the scan count as failed, and the mark
        // is dropped.
        if (one.fails || one.first == GDK_KEY_F8)
            signal_hotkey_set_stop();
        scan = {};
        // The title stays on until the waiting key has been dealt with.
        while (goes_on)
            g_main_context_iteration(nullptr, FALSE);
        EXPECT_EQ(finish(), one.after);
    }

    // Behind a question that has come up meanwhile it would be too late.
    scan = running(ACTIVE_SCAN);
    scan.is_single();
    EXPECT_TRUE(press(window, GDK_KEY_F6));
    GtkWidget *const question = new_window();
    gtk_window_set_modal(GTK_WINDOW(question), TRUE);
    // The scan ends while the question is open. Destroying the question before serve would let the
    // waiting key run.
    scan = {};
    serve();
    gtk_widget_destroy(question);
    EXPECT_THAT(finish(), IsEmpty());
    gtk_widget_destroy(window);
}

// Settings of the scanner, say, lie open beside the pages for a whole day. And while a message waits for
// somebody, sheet after sheet may be taken in.
TEST(hotkey_table, works_beside_other_windows_and_escape_stops_in_every_one)
{
    GtkWidget *const window = new_window(), *const beside = new_window(), *const question = new_window();
    hotkey_table table(window);
    table.set({HOTKEY_APP_NONE, {{GDK_KEY_F5, 0, "signal \"a\"", "", ""}}});
    listen("a");
    listen("signal-stop");
    // The table was made for the other window, but its keys work here too.
    EXPECT_TRUE(press(beside, GDK_KEY_F5));
    EXPECT_THAT(finish(), ElementsAre("a"));
    EXPECT_FALSE(press(beside, GDK_KEY_F6));

    int closed = 0;
    // Counts the keys that get through to the window's own handlers, where Escape would close it.
    for (GtkWidget *const each : {beside, question})
        g_signal_connect_swapped(each, "key-press-event", G_CALLBACK(+[](int *count) { ++*count; }), &closed);
    for (GtkWidget *const each : {beside, question}) {
        gtk_window_set_modal(GTK_WINDOW(each), each == question);
        closed = 0;
        running scan(ACTIVE_SCAN);
        press(each, GDK_KEY_Escape);
        // The signal is heard during the press itself, without a turn of the main loop.
        EXPECT_THAT(std::exchange(heard, {}), ElementsAre("signal-stop"));
        EXPECT_EQ(closed, 0);
        // The scan still runs, but its stop has been sent already, so this Escape is passed on.
        press(each, GDK_KEY_Escape);
        EXPECT_EQ(closed, 1) << "the next one is for the window";
        scan = {};
        EXPECT_THAT(finish(), IsEmpty());
    }
    for (GtkWidget *const each : {question, beside, window})
        gtk_widget_destroy(each);
}

TEST(hotkey_bindings, keys_and_pedals_press_the_buttons_of_the_view)
{
    const temp_folder folder;
    std::filesystem::create_directories(folder / "scripte-src");
    // The database is looked for below the active view, so the path and the file must be there
    // before hotkey_db_init.
    KVN_ENV.view.active = folder.path();
    hotkey_db db = {{hotkey_db_key_name(GDK_KEY_F5, 0), "button", "F5", ""},
                    {hotkey_db_midi_name({0xb0, 0x40, 0}), "button", "", "pedal"}};
    ASSERT_EQ(hotkey_db_write(db, (folder / "scripte-src/kvn-hotkey-db.kvn-cfg").c_str()), 0);

    GtkWidget *window = new_window(), *button = gtk_button_new();
    gtk_container_add(GTK_CONTAINER(window), button);
    kvn_script_remote_id_add("button", button);
    int pressed = 0;
    g_signal_connect_swapped(button, "clicked", G_CALLBACK(+[](int *count) { ++*count; }), &pressed);
    hotkey_db_init(window);

    EXPECT_TRUE(press(window, GDK_KEY_F5));
    EXPECT_EQ(pressed, 1);
    EXPECT_TRUE(hotkey_db_midi_event({0xb0, 0x40, 127}));
    EXPECT_EQ(pressed, 2);
    // 126 after 127 is a pedal still down, 0 lets it go, and the rest differ in status from the
    // bound b0.
    for (const midi_message &other :
         {midi_message{0xb0, 0x40, 126}, {0xb0, 0x40, 0}, {0xb1, 0x40, 127}, {0x90, 0x40, 127}, {0xe0, 1, 1}})
        EXPECT_FALSE(hotkey_db_midi_event(other)); // still held, let go, and others
    EXPECT_EQ(pressed, 2);
    // The way up of a pedal, beside a fader that moves: one press. The way down, also a slow one: none.
    for (int value : {30, 90, 127}) {
        // Only the first step up from 0 may press the button. The fader's messages in between must
        // not make the next step look like a new press.
        hotkey_db_midi_event({0xb0, 0x40, value});
        hotkey_db_midi_event({0xb0, 0x07, value});
    }
    EXPECT_EQ(pressed, 3);
    // Makes the way down a slow one: 100 arrives long after 127 and still must not count as a
    // press.
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    for (int value : {100, 20, 0})
        EXPECT_FALSE(hotkey_db_midi_event({0xb0, 0x40, value}));
    EXPECT_EQ(pressed, 3);
    EXPECT_EQ(kvn_script_remote_id_keys("button"), "F5, pedal"); // as the button's tooltip has it

    // On the whole screen it is the same. Escape leaves that when nothing is left to stop.
    int left = 0;
    GtkWidget *const screen = new_window();
    full_screen_keys(screen, window, [&] { ++left; });
    EXPECT_TRUE(press(screen, GDK_KEY_F5));
    // The pedal was left at 0 above, so 127 is a new press. With F5 the count goes from 3 to 5.
    EXPECT_TRUE(hotkey_db_midi_event({0xb0, 0x40, 127}));
    EXPECT_EQ(pressed, 5);
    running scan(ACTIVE_SCAN);
    // Goes to the running scan, so the screen stays. The second Escape finds nothing to stop and
    // leaves it.
    press(screen, GDK_KEY_Escape);
    EXPECT_EQ(left, 0);
    scan = {};
    press(screen, GDK_KEY_Escape);
    EXPECT_EQ(left, 1);
    gtk_widget_destroy(screen);

    // What asks something comes first, for a pedal as for keys.
    GtkWidget *const question = new_window();
    gtk_window_set_modal(GTK_WINDOW(question), TRUE);
    gtk_container_add(GTK_CONTAINER(question), clv_status_new()); // says so
    hotkey_db_midi_event({0xb0, 0x40, 0});
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    // Counts as used although the button is not pressed, as the modal window holds it back.
    EXPECT_TRUE(hotkey_db_midi_event({0xb0, 0x40, 127}));
    EXPECT_EQ(pressed, 5);
    gtk_widget_destroy(question);
    // Lets the pedal go, so that the 127 below is a fresh press.
    hotkey_db_midi_event({0xb0, 0x40, 0});

    std::vector<int> learned;
    // While a callback is set it gets the message in place of the button, so pressed stays at 5.
    hotkey_db_set_midi_callback([&](const midi_message &message) { learned.push_back(message.data1); });
    hotkey_db_load(); // learning goes on
    hotkey_db_midi_event({0xb0, 0x40, 127});
    hotkey_db_set_midi_callback(nullptr);
    EXPECT_THAT(learned, ElementsAre(0x40));
    EXPECT_EQ(pressed, 5);
    gtk_widget_destroy(window);
}
