/*
 * Sends debug signals and checks the files they write and the dialogs they open. KVN_ENV.path_log
 * is pointed at a temporary folder and common_debug_init is given a window before a signal is
 * sent. The last test needs neither, as it calls the saving function directly.
 */
#include "windows/kvn_debug.h"

#include "config/kvn_env.h"
#include "dialog/user.h"
#include "parameters/drx_par.h"
#include "scanner_sim.h"
#include "script/script_module.h"
#include "script/signal_call.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

TEST(signal_debug_cmd, writes_its_lists_into_the_log_directory)
{
    const temp_folder folder;
    KVN_ENV.path_log = folder.path();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    common_debug_init(window);
    kvn_script_remote_id_add("id-scan", window);
    // An unknown command, an empty message and a cmd without a value follow the valid ones; they
    // must do no harm, and the three lists must still be there afterwards.
    for (const char *command :
         {"cmd=button-ids", "cmd=signal-list", "cmd=var-list", "cmd=unknown", "", "cmd"})
        kvn_script_signal_send("signal-debug-cmd", command);
    EXPECT_THAT(read_text(folder / "button-ids.txt"), HasSubstr("id-scan "));
    EXPECT_THAT(read_text(folder / "signal-list.txt"), HasSubstr("signal-debug-cmd"));
    EXPECT_THAT(read_text(folder / "variable-list.xls"), HasSubstr("<Workbook"));

    gtk_widget_destroy(window);
    // The old list is deleted first, so a file found after the second send could only come from a
    // handler that outlived its window.
    std::filesystem::remove(folder / "signal-list.txt");
    kvn_script_signal_send("signal-debug-cmd", "cmd=signal-list");
    EXPECT_FALSE(std::filesystem::exists(folder / "signal-list.txt"));
}

TEST(signal_debug_cmd, shows_what_the_scanner_says_of_itself)
{
    const temp_folder folder;
    const scanner_sim scanner;
    KVN_ENV.path_log = folder.path();
    const auto settings = drx_par_parse_mem("", true, DRX_PAR_SCAN);
    // The simulated scanner's address has to be in the main slot before the signal is sent, as the
    // request names no scanner itself.
    settings->scanner.host = scanner.address();
    script_module_set_drx_par(settings, SLOT_MAIN);
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *shown = nullptr;
    common_debug_init(window);
    // The window may open after the send has returned, so the callback only keeps the pointer and
    // the test waits for it.
    const user reads([&](GtkWidget *opened) { shown = opened; });
    kvn_script_signal_send("signal-debug-cmd", "cmd=scanner-info");
    ASSERT_TRUE(wait_until([&] { return shown != nullptr; }));
    EXPECT_THAT(read_text(folder / "settings-tmp-file"), HasSubstr("autoformat_density"));
    gtk_widget_destroy(shown);
    gtk_widget_destroy(window);
}

TEST(signal_check_permission, shows_files_and_rights)
{
    const temp_folder folder;
    const std::string log = folder.file("scan.log", "");
    KVN_ENV.path_log = KVN_ENV.path_drx_tmp = folder.path();
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(window);
    common_debug_init(window);
    // The first message must show the path of the log file, the empty one the text about
    // permissions. Since shown is checked right after the send, the dialog has to open and be
    // closed by Return within that call.
    for (const auto &[message, text] : {std::pair{"cmd=display-all", log.c_str()}, {"", "Permissons Ok"}}) {
        bool shown = false;
        const user reads([&](GtkWidget *dialog) {
            shown = find_label(dialog, text) != nullptr;
            press(dialog, GDK_KEY_Return);
        });
        kvn_script_signal_send({.name = "signal-check-permission", .message = message, .sender = window});
        EXPECT_TRUE(shown) << text;
    }
    gtk_widget_destroy(window);
}

TEST(kvn_debug_save_log_files, writes_the_file_that_the_user_names)
{
    const temp_folder folder;
    const std::string log = folder.file("scan.log", "a line\n");
    const user saves([&](GtkWidget *chooser) { choose_file(chooser, folder / "for-support.log"); });
    // The target name comes from the file chooser alone. The text passed here must end the written
    // file, after the line of the log.
    kvn_debug_save_log_files(nullptr, log.c_str(), "\nSaved after crash\n");
    EXPECT_THAT(read_text(folder / "for-support.log"),
                testing::AllOf(HasSubstr("a line"), testing::EndsWith("\nSaved after crash\n")));
}
