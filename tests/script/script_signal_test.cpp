/*
 * Pins down how signals find their handlers and how widgets follow them. A handler is registered
 * with an owner, an object, a group and a name; a send picks the matching ones, calls them in the
 * order of their places and returns the last result. Widgets attached to a signal turn grey or
 * live according to its listeners and the state of the program, and are told its values. Many
 * tests change the registrations from inside a handler or callback, or send from other threads,
 * since the lists must survive both. The tests share one list of notes and three objects that
 * serve as addresses.
 */
#include "script/script_signal.h"

#include "commands/activity.h"
#include "commands/signal_hook.h"
#include "dialog/user.h"
#include "platform/gui_call.h"
#include "script/script_signal_send.h"
#include "script/signal_properties.h"
#include "script/signal_widgets.h"

#include <gmock/gmock.h>
#include <optional>
#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

std::vector<std::string> heard;

// A handler that notes its name, the message and what it was registered with.
kvn_script_signal_func notes(std::string who, int result = 0)
{
    // The name is captured by value because the handler lives on in the registry after this
    // function has returned.
    return [who, result](const script_signal_call &call) {
        heard.push_back(who + (call.message ? std::string(":") + call.message : ""));
        return result;
    };
}

std::vector<std::string> heard_of(const script_signal &signal)
{
    // Emptied before the send and again by the exchange, so the result holds this send alone, in
    // the order in which the handlers ran.
    heard.clear();
    kvn_script_signal_send(signal);
    return std::exchange(heard, {});
}

char first, second, third; // objects and owners: only their addresses count

GtkWidget *follower(const char *name, const char *group = nullptr)
{
    GtkWidget *button = gtk_button_new();
    // A new widget has only a floating reference. Taking it over keeps the pointer valid after
    // gtk_widget_destroy, until the test gives the reference back.
    g_object_ref_sink(button);
    kvn_script_signal_add_widget(nullptr, button, group, name, UPDATE_ON);
    return button;
}

} // namespace

TEST(kvn_script_signal_send, reaches_who_is_meant)
{
    kvn_script_signal_add(&first, &first, nullptr, "signal-x", notes("a"));
    kvn_script_signal_add(&second, &second, nullptr, "signal-x", notes("b", 7));
    kvn_script_signal_add(&first, &first, "g1", "signal-x", notes("c"));
    kvn_script_signal_add(&second, &first, "g2", "signal-x", notes("d"));
    kvn_script_signal_add(&first, &first, nullptr, "signal-y", notes("e"));
    // Refused because object, group and name are those of the first handler; a different owner
    // does not make it another registration.
    EXPECT_EQ(kvn_script_signal_add(&second, &first, nullptr, "signal-x", notes("twice")), 1);

    EXPECT_THAT(heard_of({.name = "signal-x"}), ElementsAre("a", "b"));
    // An empty group means the same as none: the handlers in g1 and g2 stay silent in both cases.
    EXPECT_THAT(heard_of({.name = "signal-x", .message = "m=1", .group = ""}), ElementsAre("a:m=1", "b:m=1"));
    EXPECT_THAT(heard_of({.name = "signal-x", .group = "g2"}), ElementsAre("d"));
    EXPECT_THAT(heard_of({.name = "signal-x", .group = "g3"}), IsEmpty());
    EXPECT_THAT(heard_of({.name = "signal-x", .owner = &second}), ElementsAre("b"));
    EXPECT_EQ(kvn_script_signal_send("signal-x"), 7); // the last one's
    // A signal without listeners is no failure and gives 0, whereas a null name gives 1.
    EXPECT_EQ(kvn_script_signal_send("signal-nobody"), 0);
    EXPECT_EQ(kvn_script_signal_send(nullptr), 1);

    kvn_script_signal_rem(&first, "signal-x");
    EXPECT_THAT(heard_of({.name = "signal-x"}), ElementsAre("b"));
    EXPECT_THAT(heard_of({.name = "signal-y"}), ElementsAre("e"));
    kvn_script_signal_rem_obj(&first);
    EXPECT_THAT(heard_of({.name = "signal-y"}), IsEmpty());
    kvn_script_signal_add(nullptr, &third, nullptr, "signal-x", notes("f"));
    EXPECT_THAT(heard_of({.name = "signal-x"}), ElementsAre("f", "b")); // takes the lowest free place
}

TEST(kvn_script_signal_send, reaches_a_program_itself_beside_its_windows)
{
    kvn_script_signal_add(nullptr, &first, nullptr, "signal-x", notes("window"));
    // A null object counts as a listener of its own, so it stands beside the window, but just
    // once: the next add is refused.
    EXPECT_EQ(kvn_script_signal_add(nullptr, nullptr, nullptr, "signal-x", notes("program")), 0);
    EXPECT_EQ(kvn_script_signal_add(nullptr, nullptr, nullptr, "signal-x", notes("twice")), 1);
    EXPECT_THAT(heard_of({.name = "signal-x"}), ElementsAre("window", "program"));
}

TEST(kvn_script_signal_send, lets_a_handler_change_who_listens)
{
    // The handler removes an object and then still reads its own captured text. If that object is
    // its own, the registry has to keep the handler alive until it returns, or the text would be
    // freed memory.
    const auto removes = [](char *object, const char *note) {
        return [object, text = std::string(note)](const script_signal_call &) {
            kvn_script_signal_rem_obj(object);
            heard.push_back(text); // its own text is still there
            return 0;
        };
    };
    kvn_script_signal_add(nullptr, &first, nullptr, "signal-x",
                          removes(&first, "a text long enough for the heap"));
    kvn_script_signal_add(nullptr, &second, nullptr, "signal-x", removes(&third, "b"));
    kvn_script_signal_add(nullptr, &third, nullptr, "signal-x", notes("c"));
    // The second handler removes the third before its turn, so c is not heard even in the send
    // that was already under way.
    EXPECT_THAT(heard_of({.name = "signal-x"}), ElementsAre("a text long enough for the heap", "b"));
    EXPECT_THAT(heard_of({.name = "signal-x"}), ElementsAre("b"));

    kvn_script_signal_add(nullptr, nullptr, nullptr, "signal-y", [](const script_signal_call &) {
        // Adds three handlers and sends again while signal-y is still being sent, so the registry
        // grows under the outer send. std::ref hands on the addresses of the globals; a plain list
        // would hold copies with addresses of their own.
        for (char &object : {std::ref(first), std::ref(second), std::ref(third)})
            kvn_script_signal_add(nullptr, &object, nullptr, "signal-z", notes("new"));
        return kvn_script_signal_send("signal-z");
    });
    EXPECT_THAT(heard_of({.name = "signal-y"}), ElementsAre("new", "new", "new"));
}

TEST(kvn_script_signal_rem_obj, ends_what_the_handler_holds_which_may_say_so)
{
    struct window {
        ~window()
        {
            // Runs when the removed handler lets go of its capture, that is, while rem_obj may
            // still be at work. Both calls come back into it, the second for the very object that
            // is being removed.
            kvn_script_signal_rem_obj(this);
            kvn_script_signal_rem_obj(&first);
        }
    };
    // With a shared pointer the destructor runs once, with the last copy of the handler, and not
    // for each temporary made while registering.
    kvn_script_signal_add(nullptr, &first, nullptr, "signal-x",
                          [held = std::make_shared<window>()](const script_signal_call &) { return 0; });
    kvn_script_signal_rem_obj(&first);
    EXPECT_FALSE(kvn_script_signal_update(nullptr, "signal-x", UPDATE_ON, nullptr)); // nothing is left of it
}

TEST(kvn_script_signal_send, runs_on_the_gui_thread_whoever_sends)
{
    gui_call_begin();
    const std::thread::id gui = std::this_thread::get_id();
    kvn_script_signal_add(nullptr, nullptr, nullptr, "signal-x", [gui](const script_signal_call &call) {
        EXPECT_EQ(std::this_thread::get_id(), gui);
        heard.push_back(call.message);
        // The place for a text answer is there only if the sender wants one; a plain send may
        // leave it null.
        if (call.result)
            *call.result = "answer";
        return 5;
    });

    int result = 0;
    std::string answer;
    // Both sends in the thread wait for the handler, which is why the result 5 and the answer can
    // be read afterwards and why a temporary string is enough for the message.
    gui_call_while(&answer, [&] {
        std::thread([&] {
            const gui_caller its(&answer);
            result = kvn_script_signal_send("signal-x", std::string("waits").c_str());
            answer = ScriptSignalSend(nullptr, "signal-x", "script").first;
        }).join();
    });
    EXPECT_EQ(result, 5);
    EXPECT_EQ(answer, "answer");
    EXPECT_THAT(heard, ElementsAre("waits", "script"));

    // One that does not wait has ended long before, and its texts with it.
    std::thread([] {
        const std::string name = "signal-x", message = "a message that needs memory of its own";
        // With SIGNAL_NO_WAIT the sender gets 0 and not the handler's 5, since the handler has not
        // run yet. Both strings end with the thread, so the waiting call needs copies of them.
        EXPECT_EQ(signal_hook_send(name.c_str(), message.c_str(), SIGNAL_FROM_OUTSIDE | SIGNAL_NO_WAIT), 0);
    }).join();
    // Nothing new has arrived yet: the call waits until this thread turns its main loop.
    EXPECT_EQ(heard.size(), 2u);
    while (g_main_context_iteration(nullptr, FALSE)) {
    }
    EXPECT_EQ(heard.back(), "a message that needs memory of its own");

    // Nobody serves it any more: the caller goes on, and the handler is not called.
    std::thread late([] { EXPECT_EQ(kvn_script_signal_send("signal-x", "late"), 1); });
    // The other thread may have sent before or after this line; it must get 1 either way. Joining
    // it first could block for good, as this thread would then serve nobody.
    gui_call_end();
    late.join();
    // Runs whatever is left in the main loop, so that a call given up by its sender would show if
    // it were still carried out.
    while (g_main_context_iteration(nullptr, FALSE)) {
    }
    EXPECT_NE(heard.back(), "late");
}

TEST(signal_widgets, wait_for_somebody_who_listens)
{
    GtkWidget *button = follower("signal-x");
    EXPECT_FALSE(gtk_widget_get_sensitive(button));
    EXPECT_EQ(kvn_script_signal_send("signal-x"), 0);

    kvn_script_signal_add(nullptr, &first, nullptr, "signal-x", notes("a"));
    EXPECT_TRUE(gtk_widget_get_sensitive(button));
    kvn_script_signal_add(nullptr, &second, nullptr, "signal-x", notes("b"));
    kvn_script_signal_rem_obj(&first);
    EXPECT_TRUE(gtk_widget_get_sensitive(button)); // there is still one
    // Switching the signal off makes the button grey although a listener is there; both conditions
    // have to hold.
    kvn_script_signal_set_sensitive(nullptr, "signal-x", false);
    EXPECT_FALSE(gtk_widget_get_sensitive(button));
    kvn_script_signal_set_sensitive(nullptr, "signal-x", true);
    kvn_script_signal_rem_obj(&second);
    EXPECT_FALSE(gtk_widget_get_sensitive(button));

    gtk_widget_destroy(button);
    g_object_unref(button);
    // Goes through the widgets of all signals once more after the button has been freed, so an
    // entry left behind would be used here.
    kvn_script_signal_update_sensitive();
    EXPECT_FALSE(kvn_script_signal_update(nullptr, "signal-x", UPDATE_OFF, "1")); // nothing is left of it
}

TEST(signal_widgets, follow_what_the_program_is_doing)
{
    // Each digit in the strings below belongs to the button at the same place in this list.
    const char *names[] = {"signal-kvn-single-scan", "signal-kvn-scan-stop", "signal-kvn-job-create",
                           "signal-kvn-exit",        "signal-of-a-user",     "signal-script-scanner-changed"};
    std::vector<GtkWidget *> buttons;
    for (const char *name : names) {
        buttons.push_back(follower(name));
        kvn_script_signal_add(nullptr, &first, nullptr, name, notes(name));
    }
    const auto sensitive = [&] {
        std::string all;
        for (GtkWidget *button : buttons)
            all += gtk_widget_get_sensitive(button) ? '1' : '0';
        return all;
    };
    std::string changes;
    kvn_script_signal_add(&first, &first, nullptr, "signal-script-state-changed",
                          [&](const script_signal_call &) {
                              changes += 'c';
                              return 0;
                          });
    // While scanning, only stop, exit and the user's own signal can be pressed: 010110. A state
    // that nobody knows leaves exit and the user's own: 000110. The second entry is in capitals
    // because the case of a state's name does not matter.
    for (const auto &[state, expected] : {std::pair("state-scan-ready", "101111"),
                                          {"STATE-SCAN-ACTIVE", "010110"},
                                          {"state-job-mode", "001111"},
                                          {"state-viewer", "001111"},
                                          {"state-unheard-of", "000110"}}) {
        kvn_script_signal_send("signal-script-change-state", state);
        EXPECT_EQ(sensitive(), expected) << state;
    }
    EXPECT_EQ(changes, "ccccc");
    // The listener belongs to the first owner and is not told. The state itself does change, as
    // the digits at the end show.
    kvn_script_change_state(&second, "state-scan-active"); // tells only its own
    EXPECT_EQ(changes, "ccccc");

    // Switched on in the wrong state, a button still waits for the right one.
    kvn_script_signal_set_sensitive(nullptr, "signal-kvn-single-scan", true);
    EXPECT_EQ(sensitive(), "010110");
}

TEST(signal_widgets, can_stop_only_what_runs)
{
    GtkWidget *const stop = follower("signal-stop");
    kvn_script_signal_add(nullptr, &first, nullptr, "signal-stop", notes("stop"));
    const auto can_stop = [stop] { return gtk_widget_get_sensitive(stop) != 0; };
    EXPECT_FALSE(can_stop());
    for (const activity_kind kind : {ACTIVE_SCAN, ACTIVE_HOTKEY, ACTIVE_LUA, ACTIVE_PAGES}) {
        running work(kind);
        // Waits instead of testing at once, as the button may follow the activity only after some
        // turns of the main loop.
        EXPECT_TRUE(wait_until(can_stop)) << kind;
        work = {};
        EXPECT_TRUE(wait_until([&] { return !can_stop(); })) << kind;
    }
}

TEST(signal_widgets, have_the_keyboard_again_after_a_scan)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *row = gtk_hbox_new(FALSE, 0),
              *scan = follower("signal-kvn-single-scan"), *open = follower("signal-kvn-job-select");
    // Runs through ready, active and ready again. The scan button turns grey in between and cannot
    // hold the keyboard, so the focus has to be given back afterwards, unless another widget has
    // taken it meanwhile.
    const auto scan_once = [](GtkWidget *pressed, GtkWidget *meanwhile = nullptr) {
        kvn_script_change_state_by_id(nullptr, STATE_SCAN_READY);
        gtk_widget_grab_focus(pressed);
        kvn_script_change_state_by_id(nullptr, STATE_SCAN_ACTIVE);
        if (meanwhile)
            gtk_widget_grab_focus(meanwhile);
        kvn_script_change_state_by_id(nullptr, STATE_SCAN_READY);
    };
    GtkWidget *name = gtk_entry_new();
    // The scan button is deliberately not the first in the row: focus that merely fell to the
    // first button would be noticed.
    for (GtkWidget *part : {open, scan, name})
        gtk_container_add(GTK_CONTAINER(row), part);
    gtk_container_add(GTK_CONTAINER(window), row);
    gtk_widget_show_all(window);
    for (const char *signal : {"signal-kvn-single-scan", "signal-kvn-job-select"})
        kvn_script_signal_add(&first, &first, nullptr, signal, notes("a"));

    scan_once(scan);
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window)), scan);
    scan_once(scan, name); // the user has gone on
    EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window)), name);
    gtk_widget_destroy(window);
    kvn_script_signal_rem_obj(&first);
}

TEST(signal_widgets, may_end_one_another_when_they_are_shown)
{
    GtkWidget *one = follower("signal-x"), *two = follower("signal-x");
    // Static, because a lambda that is turned into a plain function pointer cannot capture
    // anything.
    static GtkWidget *other;
    other = two;
    g_signal_connect(one, "show", G_CALLBACK(+[](GtkWidget *self) {
                         gtk_widget_destroy(other);
                         // Drops the last reference the test holds, so the second button can be
                         // freed while kvn_script_signal_enable is still going through the
                         // widgets. The first one keeps its reference until the end of the test.
                         g_object_unref(std::exchange(other, nullptr));
                         gtk_widget_destroy(self);
                     }),
                     nullptr);
    kvn_script_signal_enable("signal-x", true);
    EXPECT_FALSE(other);
    EXPECT_FALSE(kvn_script_signal_update(nullptr, "signal-x", UPDATE_OFF, "1")); // nothing is left of them
    g_object_unref(one);
}

TEST(signal_widgets, may_end_with_their_first_update)
{
    GtkWidget *widget = gtk_button_new();
    g_object_ref_sink(widget);
    kvn_script_signal_add_widget(nullptr, widget, nullptr, "signal-x", UPDATE_ON,
                                 [](GtkWidget *self, const signal_update &) {
                                     gtk_widget_destroy(self);
                                     // The widget may be gone when this callback returns, so
                                     // whoever called it must not touch the pointer again.
                                     g_object_unref(self);
                                 });
    EXPECT_FALSE(kvn_script_signal_update(nullptr, "signal-x", UPDATE_OFF, "1")); // nothing is left of it
}

TEST(signal_widgets, show_the_value_but_not_to_who_sent_it)
{
    std::string told;
    const auto add = [&](const char *group, char mark) {
        GtkWidget *toggle = gtk_toggle_button_new();
        kvn_script_signal_add_widget(nullptr, toggle, group, "signal-x", UPDATE_OFF,
                                     [&told, mark](GtkWidget *, const signal_update &update) {
                                         told += mark + std::string(update.message);
                                     });
        return toggle;
    };
    GtkWidget *one = add(nullptr, 'a');
    add(nullptr, 'b');
    add("g", 'c');
    // True says that widgets are attached to the signal; they are still not told anything as long
    // as nobody listens.
    EXPECT_TRUE(kvn_script_signal_update(nullptr, "signal-x", UPDATE_OFF, "1"));
    EXPECT_EQ(told, ""); // nobody listens
    kvn_script_signal_add(nullptr, &first, nullptr, "signal-x", notes("x"));
    kvn_script_signal_add(nullptr, &first, "g", "signal-x", notes("x"));
    kvn_script_signal_update(one, "signal-x", UPDATE_OFF, "1");
    // The first toggle is named as the sender and hears nothing, which avoids an echo. The one in
    // group g is told although no group was given.
    EXPECT_EQ(told, "b1c1");
    kvn_script_signal_update(nullptr, "signal-x", UPDATE_TEXT, "2");
    // The toggles were added for UPDATE_OFF, so an update of kind UPDATE_TEXT passes them by.
    EXPECT_EQ(told, "b1c1");
}

TEST(kvn_script_signal_add, keeps_one_handler_of_a_signal_that_has_only_one)
{
    GtkWidget *button = follower("signal-kvn-single-scan", "a layout");
    EXPECT_EQ(kvn_script_signal_add(nullptr, &first, nullptr, "signal-kvn-single-scan", notes("a")), 0);
    // Another object and another group would be enough for an ordinary signal, but this one
    // accepts a single handler, and the first stays.
    EXPECT_EQ(kvn_script_signal_add(nullptr, &second, "g", "signal-kvn-single-scan", notes("b")), 1);
    EXPECT_THAT(heard_of({.name = "signal-kvn-single-scan"}), ElementsAre("a"));
    gtk_widget_destroy(button);
}

TEST(signal_texts, are_read_as_written)
{
    for (const char *on : {"1", "on", "ON", "state=on"})
        EXPECT_TRUE(script_signal_check_on_off(on)) << on;
    // Anything that is not clearly on counts as off, including an unknown word, an empty text and
    // null. The cast gives the list one common type, which a bare nullptr would prevent.
    for (const char *off : {"0", "off", "state=off", "maybe", "", static_cast<const char *>(nullptr)})
        EXPECT_FALSE(script_signal_check_on_off(off)) << (off ? off : "null");

    EXPECT_EQ(signal_msg_to_drx_par_str("dpi=300&duplex=on"), "dpi:300+duplex:on");
    // The number counts up with each call, whatever the prefix, so this expects that no id has
    // been drawn before and that the two lines keep their order.
    EXPECT_EQ(kvn_script_get_signal_group_id(nullptr), "pre--0000");
    EXPECT_EQ(kvn_script_get_signal_group_id("view"), "view-0001");
}

TEST(kvn_script_signal_send, signals_that_set_off_one_another_come_to_an_end)
{
    int calls = 0;
    const auto sends = [&calls](const char *next) {
        // Each call sends the other signal twice, so the calls double with every level. A limit on
        // the depth alone would not do: ten levels are already 1 + 2 + ... + 512 = 1023 calls, and
        // fewer than 100 are allowed.
        return [&calls, next](const script_signal_call &) {
            ++calls;
            kvn_script_signal_send(next);
            return kvn_script_signal_send(next);
        };
    };
    kvn_script_signal_add(nullptr, &first, nullptr, "signal-x", sends("signal-y"));
    kvn_script_signal_add(nullptr, &first, nullptr, "signal-y", sends("signal-x"));
    kvn_script_signal_add(nullptr, &first, nullptr, "signal-z", notes("z"));
    // The second round shows that the limit starts afresh once the outermost send has returned;
    // signal-z is not affected by it either.
    for (int i = 0; i < 2; ++i) {
        EXPECT_NE(kvn_script_signal_send("signal-x"), 0);
        EXPECT_LT(std::exchange(calls, 0), 100);
        EXPECT_THAT(heard_of({.name = "signal-z"}), ElementsAre("z"));
    }
}
