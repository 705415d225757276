/*
 * Opens the question for the message of a hotkey command once for each kind, answers it by itself
 * and compares what comes back. Signals take their kind from the description file that is read
 * first, other commands from their type. A user object stands in for the person at the dialog and
 * must exist before the question is asked, as hotkey_message_edit returns only with the answer.
 */
#include "hotkeys/hotkey_message.h"

#include "config/kvn_env.h"
#include "dialog/clv_dialog.h"
#include "dialog/user.h"
#include "platform/data_path.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

TEST(hotkey_message, each_kind_has_its_question)
{
    const temp_folder folder;
    KVN_ENV.path_drx_job_templates = KVN_ENV.home = folder.path();
    const auto signals = signal_descriptions_read(data_path("scripte/kvn.kvn-signals").c_str());
    ASSERT_TRUE(signals);
    // Gives a pointer into signals, which therefore has to outlive the cases, or null if no
    // description has that number.
    const auto kind = [&](int number) {
        const auto found = std::ranges::find(*signals, number, &signal_description::message_editable);
        return found == signals->end() ? nullptr : &*found;
    };
    // Built by hand rather than looked up, so this kind does not depend on the file.
    signal_description raw;
    raw.message_editable = 7;
    GtkWidget *parent = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(parent);
    const struct {
        hotkey_cmd command;
        const signal_description *signal;
        std::optional<std::string> accepted; // nothing: there is nothing to accept yet
    } cases[] = {
        {{CMD_PAUSE, "pause", "Turn it"}, nullptr, "Turn it"},
        {{CMD_UNTIL, "until", ""}, nullptr, "2"},
        {{CMD_UNTIL, "until", "1000000"}, nullptr, "1000000"}, // an endless loop stays one
        {{CMD_INTERUPTABLE, "interuptable", ""}, nullptr, "off"},
        {{CMD_SIGNAL, "form", "state=off"}, kind(1), "state=off"},
        {{CMD_SIGNAL, "form", "state=off&more=1"}, kind(1), "state=off&more=1"}, // the form would lose it
        {{CMD_SIGNAL, "settings", "dpi:300"}, kind(2), "dpi:300"},
        {{CMD_SIGNAL, "scanner", "ScannerId=a%20b&connect=yes"}, kind(3), "ScannerId=a%20b&connect=yes"},
        {{CMD_SIGNAL, "template", ""}, kind(4), {}},
        {{CMD_SIGNAL, "script", ""}, kind(6), {}},
        {{CMD_SIGNAL, "text", "a=1"}, &raw, "a=1"},
    };
    for (const auto &one : cases) {
        const hotkey_question question{parent, one.command, one.signal};
        EXPECT_TRUE(hotkey_message_editable(question)) << one.command.command;
        for (const int answer : {0, 1}) {
            // Shows that a dialog really came up. Without it, a question that was never asked
            // would pass wherever no message is expected.
            bool asked = false;
            const user answers([&](GtkWidget *dialog) {
                asked = true;
                clv_dialog_quit(dialog, answer);
            });
            const auto message = hotkey_message_edit(question);
            EXPECT_TRUE(asked) << one.command.command;
            // Answer 0 accepts, answer 1 has to give no message whatever the command holds.
            const auto expected = answer == 0 ? one.accepted : std::nullopt;
            // An absent message is compared as "none", a text that no case uses.
            EXPECT_EQ(message ? message->text : "none", expected.value_or("none")) << one.command.command;
        }
    }
    const hotkey_cmd repeat{CMD_REPEAT, "repeat", ""};
    EXPECT_FALSE(hotkey_message_editable({parent, repeat, nullptr}));
    gtk_widget_destroy(parent);
}
