/*
 * Sends debug commands as script signals and saves a log bundle, then looks at the files written.
 * common_debug_init ties the commands to a window, so they work until it is destroyed. Saving goes
 * through a chooser and, where the bundle exists, a question.
 */
#include "dialog/kvn_debug.h"

#include "config/kvn_env.h"
#include "script/script_signal.h"
#include "temp_folder.h"
#include "user.h"

#include <gmock/gmock.h>

#include <optional>

using testing::HasSubstr;

TEST(signal_debug_cmd, writes_its_lists_into_the_log_directory)
{
    const temp_folder folder;
    KVN_ENV = std::make_unique<kvn_env>();
    KVN_ENV->path_log = folder.path();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    common_debug_init(window);
    for (const char *command : {"cmd=signal-list", "cmd=var-list", "cmd=unknown", "", "cmd"})
        kvn_script_signal_send("signal-debug-cmd", command);
    EXPECT_THAT(read_text(folder / "signal-list.txt"), HasSubstr("signal-debug-cmd"));
    EXPECT_THAT(read_text(folder / "variable-list.xls"), HasSubstr("<Workbook"));

    gtk_widget_destroy(window);
    // Removed first, so that a file found below could only come from a command handled after the
    // window has gone.
    std::filesystem::remove(folder / "signal-list.txt");
    kvn_script_signal_send("signal-debug-cmd", "cmd=signal-list");
    EXPECT_FALSE(std::filesystem::exists(folder / "signal-list.txt"));
}

TEST(kvn_debug_save_log_files, asks_before_it_replaces_a_bundle)
{
    const temp_folder folder;
    // The bundle is stored without the .log typed in the chooser, so "for-support" is the file to
    // be replaced.
    const std::string log = folder.file("scan.log", "a line\n"), bundle = folder.file("for-support", "older");
    for (const bool replace : {false, true}) {
        // Kept outside the chooser's handler, because the question has to be answered after that
        // handler has returned.
        std::optional<user> answers;
        const user saves([&](GtkWidget *chooser) {
            choose_file(chooser, folder / "for-support.log");
            answers.emplace(
                [&](GtkWidget *question) { press(question, replace ? GDK_KEY_Return : GDK_KEY_Escape); });
        });
        kvn_debug_save_log_files(nullptr, log.c_str(), "\nSaved after crash\n");
        EXPECT_THAT(read_text(bundle), HasSubstr(replace ? "a line" : "older"));
    }
    EXPECT_THAT(read_text(bundle), testing::EndsWith("\nSaved after crash\n"));
}
