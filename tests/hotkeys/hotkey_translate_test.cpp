/*
 * Translates old hotkey commands into programs of signal statements and compares the text. The
 * first test goes through typical and odd inputs, the second sends the whole list of known
 * commands through the translation and looks up each resulting signal in the table of signals. The
 * last one covers the splitting into statements.
 */
#include "hotkeys/hotkey_translate.h"

#include "script/signal_properties.h"

#include <algorithm>
#include <gmock/gmock.h>

TEST(convert_hotkey_to_signal, translates)
{
    // The count of a repeat moves to the end of its loop: "repeat 3; ctrl scan single;" becomes
    // repeat, the signal and until 3. Without a count it is until 1000000, and a try that follows
    // closes the loop first. Unknown words, a set without a value and wait leave nothing behind,
    // while the statements around them are kept.
    constexpr struct {
        const char *command, *program;
    } cases[] = {
        {"", ""},
        {"ctrl kvn create; ctrl kvn exit;", "signal \"signal-kvn-job-create\";signal \"signal-kvn-exit\";"},
        {"repeat 3; ctrl scan single;", "repeat;signal \"signal-kvn-single-scan\";until 3;"},
        // A program that an editor has written stays as it is.
        {"repeat; try; signal \"signal-x\"; catch; until 3;",
         "repeat;try;signal \"signal-x\";catch;until 3;"},
        {"repeat; move forward", "repeat;signal \"signal-img-mng-image-forward\";until 1000000;"},
        {"repeat 2; move forward; try; move back; catch;",
         "repeat;signal \"signal-img-mng-image-forward\";until 2;try;signal "
         "\"signal-img-mng-image-back\";catch;"},
        {"set image_pause 5; set batch_delay; set nothing 3;",
         "signal \"signal-set-variable\" \"image_delay=5\";"},
        {"unknown words \"here;\" 5; move pos1;", "signal \"signal-img-mng-move-pos1\";"},
        {"ctrl scan single stop;", "signal \"signal-kvn-single-scan\";signal \"signal-stop\";"},
        {"setting dpi:300 + duplex:\"on\"; setting_file \"C:\\a\";",
         "signal \"signal-script-settings-set\" \"dpi:300+duplex:on\";signal \"signal-script-settings-file\" "
         "\"C:\\\\a\";"},
        {"signal \"x\" \"say \\\"a;\\\"\"; pause \"Turn\"; interuptable off; wait scan_ready;",
         "signal \"x\" \"say \\\"a;\\\"\";pause \"Turn\";interuptable off;"},
        // A command that others begin with
        {"ctrl img insert; ctrl img insert on;",
         "signal \"signal-img-mng-toggle-insert-mode\";signal \"signal-img-mng-set-insert-mode\" \"on\";"},
        {"ctrl img insert nonsense; ctrl tool rescan", "signal \"signal-kvn-toggle-rescan\" \"on\";"},
        {"ctrl img append;", "signal \"signal-img-mng-set-replace-mode\" \"off\";signal "
                             "\"signal-img-mng-set-insert-mode\" \"off\";"},
    };
    for (const auto &one : cases)
        EXPECT_EQ(convert_hotkey_gen_str(one.command), one.program) << one.command;
}

TEST(convert_hotkey_to_signal, sends_only_signals_that_there_are)
{
    const auto &table = script_signal_get_properties_table();
    // The application is an argument of the translation, so each command is tried with all three.
    for (const int app : {HOTKEY_APP_KVN, HOTKEY_APP_SCANTOOL, HOTKEY_APP_QUICKSCAN})
        for (const std::string &command : convert_hotkey_all_commands())
            for (const std::string &statement : convert_hotkey_to_signal(command, app)) {
                // The name starts after the 8 characters of signal, a space and a quote, and runs
                // to the next quote: signal "signal-stop"; gives signal-stop. Any other kind of
                // statement would yield a name that is not in the table.
                const std::string name = statement.substr(8, statement.find('"', 8) - 8);
                EXPECT_TRUE(std::any_of(table.begin(), table.end(),
                                        [&](const auto &row) { return name == row.name; }))
                    << command << ": " << name;
            }
}

TEST(hotkey_split_cmds, keeps_texts_whole_and_the_last_statement)
{
    // The empty statement between two semicolons disappears, and pause gets the semicolon it
    // lacked. The one in "a;\";b" does not split, as the escaped quote before the second one does
    // not end the text.
    EXPECT_THAT(hotkey_split_cmds("move pos1;  ctrl img save ;;\nsignal \"x\" \"a;\\\";b\"; pause"),
                testing::ElementsAre("move pos1;", "ctrl img save;", "signal \"x\" \"a;\\\";b\";", "pause;"));
}
