/*
 * Follows signals into a recording and out of it again: what is sent becomes lines of a hotkey
 * program, which can be replayed, edited, saved to a file or played from one. Listeners append
 * what they get to one shared list, and the tests compare that list or the program text with what
 * was sent. Further tests cover the buttons that change while recording, the workspace signals
 * that carry a number or a name, and the pause window of a running program.
 */
#include "script/script_record.h"

#include "commands/signal_hook.h"
#include "config/global_prop.h"
#include "dialog/user.h"
#include "foundation/clv_lex.h"
#include "script/script_signal.h"
#include "script/script_state.h"
#include "script/signal_hotkey_pause.h"
#include "script/signal_widgets.h"
#include "temp_folder.h"

#include <gmock/gmock.h>
#include <optional>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

// Holds one entry per call, in the order of the calls. Tests that compare the whole list need it
// to be empty when they begin, or when they clear it.
std::vector<std::string> heard;

// A null message is noted without a colon and an empty one with it, so the two stay distinct. The
// handler keeps the bare pointer to the name, which therefore has to outlive the registration;
// string literals do. Listeners of the same signal are told apart by their object.
void listen(const char *name, void *object = nullptr)
{
    kvn_script_signal_add(nullptr, object, nullptr, name, [name](const script_signal_call &call) {
        heard.push_back(name + std::string(call.message ? ":" : "") + (call.message ? call.message : ""));
        return 0;
    });
}

// Sends again what a hotkey program says.
void replay(const std::string &program)
{
    const auto lex = clv_lex_new({}, LEX_ESCAPES | LEX_NEWLINE_BLANK);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(program));
    // Words other than signal, such as wait and what follows it, are passed over, so just the
    // sends are repeated.
    while (clv_next_token(*lex).id != LEX_END)
        if (lex->current.text == "signal") {
            const std::string name = lex_get_str(*lex).value();
            const std::optional<std::string> message = lex_get_str(*lex);
            kvn_script_signal_send(name.c_str(), message ? message->c_str() : nullptr);
        }
}

} // namespace

TEST(recording, gives_the_same_calls_when_it_is_replayed)
{
    for (const char *name : {"signal-img-mng-goto-image", "signal-img-mng-delete-image"})
        listen(name);
    kvn_script_signal_set_record(true);
    // As they come from another program.
    signal_hook_send("signal-img-mng-goto-image", "image=3", SIGNAL_FROM_OUTSIDE);
    signal_hook_send("signal-img-mng-delete-image", nullptr, SIGNAL_FROM_OUTSIDE);
    // Holds what could get lost on the way through the program text: quotes, a backslash, a tab,
    // the semicolon that also ends a command, percent codes and a letter outside ASCII. All of it
    // has to come back unchanged.
    signal_hook_send("signal-img-mng-goto-image", "name=\"a\\b\"\t;%0D%0Aä%20", SIGNAL_FROM_OUTSIDE);
    kvn_script_signal_set_record(false);
    std::string program;
    // Switching the recording off by this function leaves the list readable. Switching it off by
    // signal, as in the next test, hands the program to the editor and empties the list.
    for (const std::string &line : kvn_script_signal_record_list())
        program += line;
    const auto first = std::exchange(heard, {});
    EXPECT_EQ(first.size(), 3u);
    replay(program);
    EXPECT_EQ(heard, first) << program;
}

TEST(recording, makes_a_hotkey_program_of_what_the_user_does)
{
    char one, two;
    listen("signal-kvn-single-scan");
    listen("signal-img-mng-delete-image", &one);
    listen("signal-img-mng-delete-image", &two); // both hear one send
    listen("signal-kvn-help");                   // not recorded
    kvn_script_signal_add(nullptr, nullptr, nullptr, "signal-view-set-tool", [](const script_signal_call &) {
        return kvn_script_signal_send("signal-kvn-virtual-rescan-confirm"); // comes again with it
    });
    // The inner signal does have a listener, so its absence from the program below is due to its
    // being sent by another handler.
    listen("signal-kvn-virtual-rescan-confirm");
    std::string program = "none";
    kvn_script_signal_add(nullptr, nullptr, nullptr, "signal-hotkey-edit",
                          [&](const script_signal_call &call) {
                              program = call.message;
                              return 0;
                          });

    kvn_script_signal_send("signal-kvn-single-scan", "before=1");
    kvn_script_signal_send("signal-script-record", "on");
    kvn_script_signal_send("signal-script-record", "off");
    // The program still holds its first value: a recording in which nothing was sent does not open
    // the editor.
    EXPECT_EQ(program, "none");

    kvn_script_signal_send("signal-script-record", "1");
    kvn_script_signal_send("signal-script-record-repeat");
    kvn_script_signal_send("signal-kvn-single-scan", "a=1");
    // The quotes come out escaped and the line break as %0A, so that each command stays on one
    // line of the program.
    kvn_script_signal_send("signal-img-mng-delete-image", "text=\"x\"\nb");
    kvn_script_signal_send("signal-kvn-help");
    kvn_script_signal_send("signal-view-set-tool", "tool=rot90");
    kvn_script_signal_send("signal-cmd", "record-try");
    kvn_script_signal_send("signal-script-record-catch");
    kvn_script_signal_send("signal-script-record", "0");
    // The scan brings its own wait along, the deletion appears once although two listeners heard
    // it, and neither the help signal nor the scan sent before recording is there.
    EXPECT_EQ(program, " repeat;\n"
                       "signal \"signal-kvn-single-scan\" \"a=1\";\n"
                       "wait scan_ready;\n"
                       "signal \"signal-img-mng-delete-image\" \"text=\\\"x\\\"%0Ab\";\n"
                       "signal \"signal-view-set-tool\" \"tool=rot90\";\n"
                       "try;\n"
                       "catch;\n");
    EXPECT_THAT(kvn_script_signal_record_list(), IsEmpty());
}

TEST(recording, leaves_only_what_can_be_recorded_to_press)
{
    std::vector<GtkWidget *> buttons;
    for (const char *name :
         {"signal-kvn-finalize", "signal-kvn-help", "signal-script-record", "signal-script-record-catch"}) {
        buttons.push_back(gtk_button_new());
        kvn_script_signal_add_widget(nullptr, buttons.back(), nullptr, name, UPDATE_ON);
        // Without a listener a button would stay grey whatever the recording does.
        listen(name);
    }
    const auto sensitive = [&] {
        std::string all;
        for (GtkWidget *button : buttons)
            all += gtk_widget_get_sensitive(button) ? '1' : '0';
        return all;
    };
    kvn_script_change_state(nullptr, "state-scan-ready");
    EXPECT_EQ(sensitive(), "1110");
    kvn_script_signal_set_record(true);
    // The digits follow the order of the names above. While recording, help goes grey since it
    // cannot be recorded, and catch, grey until now, can be pressed: 1110 becomes 1011.
    EXPECT_EQ(sensitive(), "1011");
    kvn_script_signal_send("signal-script-record-catch"); // once in a program
    EXPECT_EQ(sensitive(), "1010");
    kvn_script_signal_set_record(false);
    EXPECT_EQ(sensitive(), "1110");
}

TEST(recording, is_saved_under_the_name_that_the_user_gives)
{
    const temp_folder folder;
    const auto save = [&] {
        const user names([&](GtkWidget *chooser) {
            // This second user has to exist before the file is chosen, as the question about
            // replacing the file comes up while the chooser is being answered.
            const user replaces(
                [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes"))); });
            choose_file(chooser, folder / "day");
        });
        kvn_script_signal_send("signal-script-record-save");
        return read_text(folder / "day.kvn-signal-script");
    };
    kvn_script_signal_init();
    kvn_script_signal_set_record(true);
    kvn_script_signal_record_add("signal-stop", nullptr);
    EXPECT_EQ(save(), "signal \"signal-stop\";\n");
    folder.file("day2.kvn-signal-script", ""); // so the chooser does not complete the name by itself
    kvn_script_signal_record_add_command("catch");
    // Saving does not empty the recording: the second file holds the first line again and the new
    // one after it.
    EXPECT_EQ(save(), "signal \"signal-stop\";\ncatch;\n");
}

TEST(signal_player, plays_a_file_as_often_as_it_says)
{
    listen("signal-a");
    listen("signal-b");
    const temp_folder folder;
    const std::string file = folder.file("test", "loops 2\r\n"
                                                 "signal-a \"text=\\\"x y\\\"\"\r\n"
                                                 "\n"
                                                 "signal-b\n");
    EXPECT_EQ(kvn_script_signal_file_test((folder / "none").c_str()), 1);
    kvn_script_change_state(nullptr, "state-scan-active");
    EXPECT_EQ(kvn_script_signal_file_test(file.c_str()), 0);
    EXPECT_TRUE(wait_until(kvn_script_signal_get_hotkey_active));
    // Gives the player about 300 ms and as many turns of the main loop, so that a signal sent too
    // early would have arrived.
    for (int i = 0; i < 300; ++i)
        g_usleep(1000), g_main_context_iteration(nullptr, FALSE);
    EXPECT_THAT(heard, IsEmpty()); // the scan comes first
    kvn_script_change_state(nullptr, "state-scan-ready");
    EXPECT_TRUE(wait_until([] { return !kvn_script_signal_get_hotkey_active(); }));
    EXPECT_THAT(heard, ElementsAre("signal-a:text=\"x y\"", "signal-b", "signal-a:text=\"x y\"", "signal-b"));

    heard.clear();
    EXPECT_EQ(kvn_script_signal_file_test(folder.file("endless", "signal-a\nagain\n").c_str()), 0);
    // This program never ends by itself. A second entry proves that it went round again, and only
    // then is it stopped.
    EXPECT_TRUE(wait_until([] { return heard.size() == 2; }));
    kvn_script_signal_file_test_stop();
    EXPECT_TRUE(wait_until([] { return !kvn_script_signal_get_hotkey_active(); }));
}

TEST(workspaces, are_loaded_and_saved_by_their_number)
{
    for (const char *name : {"signal-workspace-load", "signal-workspace-save"})
        kvn_script_signal_add(nullptr, nullptr, nullptr, name, [name](const script_signal_call &) {
            // Notes the workspace as it is at the moment of the call, which shows that the name is
            // set before the load or save signal goes out. The brackets make a string first; two
            // bare literals cannot be added.
            heard.push_back(name + (" " + global_prop.workspace));
            return 0;
        });
    kvn_script_signal_send("signal-workspace-change-03");
    kvn_script_signal_send("signal-workspace-save-with-name", "name=my%20desk");
    // Without a message the name falls back to 01, not to the one saved just before.
    kvn_script_signal_send("signal-workspace-load-with-name");
    EXPECT_THAT(heard, ElementsAre("signal-workspace-load 03", "signal-workspace-save my desk",
                                   "signal-workspace-load 01"));
}

TEST(signal_hotkey_pause, ends_the_program_unless_the_user_goes_on)
{
    int stops = 0;
    kvn_script_signal_add(nullptr, &stops, nullptr, "signal-stop", [&](const script_signal_call &) {
        ++stops;
        return 0;
    });
    const auto pause = [&](std::function<void(GtkWidget *)> act) {
        stops = 0;
        const user answers(std::move(act));
        signal_hotkey_pause("Put the next book under the scanner");
        return stops;
    };
    const auto click = [](const char *label) {
        return [label](GtkWidget *window) {
            ASSERT_TRUE(find_label(window, "Put the next book under the scanner"));
            gtk_button_clicked(GTK_BUTTON(find_button(window, label)));
        };
    };
    // Only Continue leaves the count at 0; Abort and closing the window each send the stop signal
    // once.
    EXPECT_EQ(pause(click("Continue")), 0);
    EXPECT_EQ(pause(click("Abort")), 1);
    EXPECT_EQ(pause(gtk_widget_destroy), 1);
    // Here the stop comes from elsewhere while the window is open. It must close the window, and
    // the count of 1 is that one send.
    EXPECT_EQ(pause([](GtkWidget *) { kvn_script_signal_send("signal-stop"); }), 1); // not sent again
}
