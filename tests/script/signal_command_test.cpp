/*
 * Checks when a command given to kvn_script_signal_listen runs and when it is refused. Each send
 * passes through the command's own guard, the activities that are running, the rights of the
 * present mode and a question that may already be open; a refusal gives a result and, where
 * somebody should know, a reason through the refuse callback. The commands belong to a window and
 * end with it. Where the message came from matters, since a program may give commands that are
 * closed to others while it runs. Activities are simulated by objects that count as running while
 * they live.
 */
#include "script/signal_command.h"

#include "../dialog/user.h"
#include "commands/activity.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status.h"
#include "dialog/modal_loop.h"
#include "platform/data_path.h"
#include "platform/gui_call.h"
#include "temp_folder.h"
#include "users/modes.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

TEST(signal_command, runs_unless_its_guard_refuses_and_ends_with_its_window)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    std::string done;
    std::optional<int> refused;
    // An empty optional lets the command run; any number stops it and becomes the result of the
    // send.
    const signal_guard idle = [&](const script_signal_call &) { return refused; };
    const auto load = [&](const script_signal_call &call) {
        std::string name;
        call.read({msg_request::str("name", name)});
        done += name;
        return name.empty() ? 7 : 0;
    };
    kvn_script_signal_listen(window,
                             {{"signal-about", [&] { done += "about "; }}, // nothing taken, nothing given
                              {"signal-help", idle, [&] { done += "help "; }},
                              {"", [&] { done += "a layout may leave it out"; }},
                              {"signal-load", idle, load}},
                             {.group = "g"});
    const auto send = [](const char *name, const char *message = nullptr) {
        return kvn_script_signal_send({.name = name, .message = message, .group = "g"});
    };

    EXPECT_EQ(send("signal-about"), 0);
    EXPECT_EQ(send("signal-help"), 0);
    // The codes are decoded only after the message has been split into its fields, so %26 gives an
    // ampersand inside the name and does not begin a new field.
    EXPECT_EQ(send("signal-load", "name=Job%20%26%201"), 0);
    EXPECT_EQ(send("signal-load"), 7);
    EXPECT_EQ(std::exchange(done, {}), "about help Job & 1");

    refused = 3;
    EXPECT_EQ(send("signal-about"), 0);
    EXPECT_EQ(send("signal-help"), 3);
    // Even 0 is a refusal: the sender gets 0 as if all had gone well, but load is not run, so only
    // about is noted.
    refused = 0;
    EXPECT_EQ(send("signal-load"), 0);
    EXPECT_EQ(std::exchange(done, {}), "about ");

    gtk_widget_destroy(window);
    EXPECT_EQ(send("signal-about"), 0);
    EXPECT_EQ(done, "");
}

TEST(signal_command, says_once_why_none_of_its_listeners_does_it)
{
    int told = 0;
    GtkWidget *const windows[] = {gtk_window_new(GTK_WINDOW_TOPLEVEL), gtk_window_new(GTK_WINDOW_TOPLEVEL)};
    for (GtkWidget *const window : windows)
        kvn_script_signal_listen(window, {{"signal-load", [] { ADD_FAILURE(); }}},
                                 {.refuse = [&told](const char *) { ++told; }});
    {
        const running scan(ACTIVE_SCAN);
        // Both windows refuse, yet the reason is given once and not for each listener.
        EXPECT_EQ(kvn_script_signal_send("signal-load"), 1);
    }
    EXPECT_EQ(told, 1);
    for (GtkWidget *const window : windows)
        gtk_widget_destroy(window);
}

// A command of a hotkey program runs beside it, and so does what that command sends on the way.
TEST(signal_command, runs_only_beside_what_it_names)
{
    std::string done, refused;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    kvn_script_signal_listen(
        window,
        {{"signal-load", [&] { done += "load "; }},
         {"signal-about", BESIDE_ANYTHING, [&] { done += "about "; }},
         {"signal-next", BESIDE_ANYTHING, [] { kvn_script_signal_send("signal-load"); }}},
        {.refuse = [&refused](const char *why) { refused = why; }});
    // Each row names the running activity, the origin of the signal, the signal, and what is to be
    // done or refused. While a hotkey program runs, load is refused to the program's windows but
    // open to SIGNAL_FROM_OUTSIDE; during Lua it is open to SIGNAL_FROM_SCRIPT alone. In the row
    // with signal-next, the inner send names no origin and still runs.
    struct {
        activity_kind runs;
        int origin;
        const char *signal, *done, *refused;
    } const cases[] = {
        {ACTIVE_SCAN, SIGNAL_FROM_PROGRAM, "signal-load", "", "Scan active"},
        {ACTIVE_SCAN, SIGNAL_FROM_PROGRAM, "signal-about", "about ", ""},
        {ACTIVE_FINISHING, SIGNAL_FROM_PROGRAM, "signal-load", "load ", ""},
        {ACTIVE_HOTKEY, SIGNAL_FROM_PROGRAM, "signal-load", "", "Hotkey script active"},
        {ACTIVE_HOTKEY, SIGNAL_FROM_OUTSIDE, "signal-load", "load ", ""},
        {ACTIVE_HOTKEY, SIGNAL_FROM_OUTSIDE, "signal-next", "load ", ""},
        {ACTIVE_LUA, SIGNAL_FROM_OUTSIDE, "signal-load", "", "Lua script active"},
        {ACTIVE_LUA, SIGNAL_FROM_SCRIPT, "signal-load", "load ", ""},
    };
    for (const auto &one : cases) {
        const running work(one.runs);
        refused = done = "";
        // The comparison gives 1 if the row has a reason for refusing and 0 if that text is empty,
        // which are the two results expected.
        EXPECT_EQ(kvn_script_signal_send({.name = one.signal, .origin = one.origin}), *one.refused != 0);
        EXPECT_EQ(done + refused, std::string(one.done) + one.refused) << one.signal << one.runs;
    }
    gtk_widget_destroy(window);
}

// A page that is being turned is there in a moment: nobody has to press twice.
TEST(signal_command, waits_for_what_ends_soon)
{
    std::string done;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    kvn_script_signal_listen(window, {{"signal-next", [&] { done += "next "; }}});
    for (const bool closes : {false, true}) {
        const auto turn = std::make_shared<running>(ACTIVE_PAGES);
        // Ends the page turning from another thread after 50 ms, while the send below is waiting
        // for it. The thread is joined at the end of each round, before the next activity begins.
        std::jthread ends([turn, closes, window] {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            // The window is closed before the activity ends, so the waiting send finds it gone
            // when it wakes up. The send has to let such calls through while it waits, as widgets
            // may be touched only on the GUI thread.
            if (closes)
                gui_call([window] { gtk_widget_destroy(window); });
            *turn = {};
        });
        kvn_script_signal_send("signal-next");
        EXPECT_EQ(done, "next ") << "not in a window that has gone meanwhile";
    }
}

// Whoever is in haste, or another program, gets the question that is there already, not a second one. Another
// command of that name, such as "now", is none of its own.
TEST(signal_command, asks_once)
{
    int asked = 0;
    std::string told;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    kvn_script_signal_listen(
        window, {{"signal-leave", [&](const script_signal_call &call) {
                      if (call.message)
                          return void(told = call.message);
                      GtkWidget *const question = gtk_window_new(GTK_WINDOW_TOPLEVEL);
                      gtk_widget_show(question);
                      modal_loop loop(question, window);
                      // Sends the same command from within its own question. It must not open
                      // another one; should it do so all the same, the limit of 3 keeps the test
                      // from nesting without end.
                      if (++asked < 3)
                          kvn_script_signal_send({.name = "signal-leave", .origin = SIGNAL_FROM_OUTSIDE});
                      kvn_script_signal_send(
                          {.name = "signal-leave", .message = "now", .origin = SIGNAL_FROM_OUTSIDE});
                      gtk_widget_destroy(question);
                  }}});
    // The second round shows that the question can be asked again after it has been closed.
    for (const int times : {1, 2}) {
        kvn_script_signal_send({.name = "signal-leave", .origin = SIGNAL_FROM_OUTSIDE});
        EXPECT_EQ(asked, times);
        EXPECT_EQ(std::exchange(told, {}), "now");
    }
    gtk_widget_destroy(window);
}

// Nobody has closed the message yet: the command runs all the same, and one message is enough.
TEST(signal_command, is_not_held_up_by_an_old_message)
{
    int told = 0;
    size_t open = 0;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    const auto load = [] { kvn_script_signal_send({.name = "signal-load", .origin = SIGNAL_FROM_OUTSIDE}); };
    kvn_script_signal_listen(
        window, {{"signal-load", [&] {
                      // The count goes up when the user is set up, before the message opens.
                      // Messages 1 and 2 are answered by loading again while they are still open,
                      // and the third looks at what is left and closes it.
                      const user acts([&, is_last = ++told == 3](GtkWidget *message) {
                          if (!is_last)
                              return load();
                          const auto windows = modal_loop_windows();
                          // Entries without a window are taken off, since the list of modal loops
                          // may hold null pointers.
                          open = windows.size() - static_cast<size_t>(std::ranges::count(windows, nullptr));
                          gtk_widget_destroy(message);
                      });
                      clv_status_msg(window, nullptr, "Please load a job");
                  }}});
    load();
    EXPECT_EQ(told, 3);
    EXPECT_EQ(open, 1u);
    gtk_widget_destroy(window);
}

// By remote control, by a key of the user's own or by a script, as by the button that is grey.
TEST(signal_command, only_who_holds_the_right_can_give_a_command)
{
    const temp_folder folder;
    KVN_ENV.file_dst_modes_list = data_path("scripte/modes-list"); // as new installations have it
    KVN_ENV.file_dst_user_list = folder.file("user-list", "version=1 group \"UserList\" { int enable 1 }");
    KVN_ENV.cfg = kvn_cfg_from_mem("");
    modes_init();

    std::vector<std::string> commands;
    std::set<std::string> officers;
    modes_set_mode(MODE_OPERATOR);
    // The callback is told at once of every signal that depends on the mode, so the operator mode
    // has to be set first: officers then holds what an operator may not do.
    modes_user_changed([&](const char *signal, bool is_granted) {
        commands.emplace_back(signal);
        if (!is_granted)
            officers.insert(signal);
    });
    // Makes sure that the lists are filled; with no forbidden signal the loop below would prove
    // nothing.
    EXPECT_TRUE(officers.contains("signal-kvn-job-delete") && officers.contains("signal-kvn-scanner-select"));

    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_container_add(GTK_CONTAINER(window), clv_status_new());
    int done = 0, told = 0;
    std::vector<signal_command> all = {{"signal-free", [&] { ++done; }},
                                       {"signal-turn-page", FINDS_ITS_MOMENT, [&] { ++done; }},
                                       {"signal-login", BESIDE_ANYTHING, [&] { ++done; }}};
    for (const std::string &each : commands)
        all.emplace_back(each, [&] { ++done; });
    kvn_script_signal_listen(window, all, {.refuse = [&](const char *) { ++told; }});
    // Sends the signal from three origins and returns whether it ran. The origins must agree,
    // hence a set of size 1; a result of 0 has to mean that the command was carried out, and a
    // refusal has to be told exactly once.
    const auto runs = [&](const std::string &signal) {
        std::set<bool> results;
        for (const int origin : {SIGNAL_FROM_PROGRAM, SIGNAL_FROM_OUTSIDE, SIGNAL_FROM_SCRIPT}) {
            done = told = 0;
            const int result = kvn_script_signal_send({.name = signal.c_str(), .origin = origin});
            EXPECT_EQ(result == 0, done == 1) << signal;
            EXPECT_EQ(told, done == 0 && modes_get_mode() != MODE_NOBODY) << signal; // never above the login
            results.insert(done == 1);
        }
        EXPECT_EQ(results.size(), 1u) << signal;
        return results.contains(true);
    };
    for (const std::string &each : commands) {
        modes_set_mode(MODE_OPERATOR);
        // An operator can run just what is missing from officers, while a supervisor can run every
        // one of them.
        EXPECT_EQ(runs(each), !officers.contains(each)) << each;
        modes_set_mode(MODE_SUPERVISOR);
        EXPECT_TRUE(runs(each)) << each;
    }
    modes_set_mode(MODE_NOBODY); // the login is open
    // Without a mode even a command that needs no special right is refused, and so is one that
    // finds its own moment. Only the one marked BESIDE_ANYTHING gets through, or nobody could log
    // in.
    EXPECT_FALSE(runs("signal-free"));
    EXPECT_FALSE(runs("signal-turn-page"));
    EXPECT_TRUE(runs("signal-login"));
    gtk_widget_destroy(window);
}
