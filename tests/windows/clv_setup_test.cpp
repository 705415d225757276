/*
 * Runs the setup dialog on a temporary installation and reads the configuration back to see what
 * was saved. Each test first builds new_installation, which points the global KVN_ENV at the
 * temporary folder, then stores whatever the dialog should find there. Only after that is the
 * dialog created, either by dialog_setup or by clv_setup_new where the test needs the widget
 * itself. The keys come from a user object that exists before the dialog runs.
 */
#include "windows/clv_setup.h"

#include "config/kvn_cfg.h"
#include "dialog/clv_dialog.h"
#include "dialog/settings.h"
#include "dialog/user.h"
#include "disk_without_locks.h"
#include "foundation/clv_sym_file.h"
#include "scanner/kvn_scanner_cfg.h"
#include "scanner_sim.h"
#include "users/modes.h"

#include <gmock/gmock.h>
#include <list>

namespace
{

// An installation that was never set up.
struct new_installation : settings {
    // Only the paths are set for user and scanner: a test that puts files into one of them creates
    // that folder first.
    new_installation()
    {
        KVN_ENV.path_user_cfg = folder / "user";
        KVN_ENV.path_cfg_scanner = folder / "scanner";
        KVN_ENV.file_dst_modes_list =
            folder.file("modes-list", "version=1 group UserMode { group Scanner { uint mask 3 } group "
                                      "Directorys { uint mask 3 } }");
        kvn_env_set(SYM_PATH, "LANGUAGE_FILE", "english");
        // The defaults come back in the first test, this path as CapturePath and the station below
        // as WORKSTATION_ID.
        kvn_env_set(SYM_PATH, "DEFAULT_IMAGE_PATH", "/home/scan/capture");
        kvn_env_volatile_set(SYM_STRING, "DEFAULT_WORKSTATION_ID", "station-7");
    }
};

// Searches from the parent of the label, so the label and its entry have to stay in the same
// container for the tests to find it.
GtkWidget *entry_beside(GtkWidget *dialog, const char *label)
{
    return find_widget(gtk_widget_get_parent(find_label(dialog, label)),
                       [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
}

} // namespace

TEST(clv_setup, a_new_user_only_presses_return)
{
    const new_installation program;
    const user presses([](GtkWidget *window) {
        EXPECT_EQ(find_button(window, "Cancel"), nullptr);
        // Neither Escape nor the close event may end the first setup. If one did, Return would
        // come too late to save the values checked below.
        press(window, GDK_KEY_Escape);
        GdkEvent *close = gdk_event_new(GDK_DELETE); // which some window managers send all the same
        // gdk_event_free drops a reference to the event's window, so the event needs one of its
        // own; without it the dialog's window would lose a reference it still relies on.
        close->any.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(window)));
        gtk_main_do_event(close);
        gdk_event_free(close);
        press(window, GDK_KEY_Return);
    });
    dialog_setup();
    const kvn_scanner_cfg scanner = kvn_scanner_cfg_read_file(nullptr, "000000000000");
    EXPECT_EQ(scanner.name, "default");
    EXPECT_EQ(scanner.host, "127.0.0.1:8080");
    const auto properties = kvn_cfg_read((program.folder / "user/kvn.kvn-cfg").c_str());
    ASSERT_TRUE(properties);
    EXPECT_EQ(kvn_cfg_id_get_str(properties->root, "KvnProperties.CapturePath", ""), "/home/scan/capture");
    EXPECT_EQ(kvn_env_get("WORKSTATION_ID"), "station-7");
}

TEST(clv_setup, says_that_a_disk_without_file_locks_keeps_no_settings)
{
    const new_installation program;
    std::string told;
    // A list keeps its elements in place as it grows. That matters because the callback of one
    // reader appends the next while it is still running.
    std::list<user> reader;
    // The next reader is registered before Return closes the current message, so several messages
    // in a row are all answered and their texts collect in told. The type is written out because a
    // lambda that captures itself cannot be declared with auto.
    const std::function<void(GtkWidget *)> reads_and_goes_on = [&](GtkWidget *message) {
        for (GtkWidget *label : find_all(message, GTK_TYPE_LABEL))
            told += gtk_label_get_text(GTK_LABEL(label));
        reader.emplace_back(reads_and_goes_on);
        press(message, GDK_KEY_Return);
    };
    const user saves([&](GtkWidget *window) {
        // Locks fail only from the moment of saving, so the dialog still opens under normal
        // conditions. The flag outlives the test and is therefore reset after dialog_setup.
        has_no_locks = true;
        reader.emplace_back(reads_and_goes_on);
        press(window, GDK_KEY_Return);
    });
    dialog_setup();
    has_no_locks = false;
    EXPECT_THAT(told, testing::HasSubstr("knows no file locks"));
}

TEST(clv_setup, learns_the_address_of_a_scanner_that_answers)
{
    const new_installation program;
    const scanner_sim scanner;
    // The second round opens a new dialog on what the first one saved, so the address must already
    // be in the entry before it is typed again.
    for (const char *round : {"saved", "shown again"}) {
        SCOPED_TRACE(round);
        GtkWidget *dialog = clv_setup_new(false);
        GtkEntry *address = GTK_ENTRY(entry_beside(dialog, "Scanner address"));
        if (g_str_equal(round, "shown again")) {
            EXPECT_EQ(gtk_entry_get_text(address), scanner.address());
        }
        gtk_entry_set_text(address, scanner.address().c_str());
        const user saves([](GtkWidget *window) { press(window, GDK_KEY_Return); });
        EXPECT_EQ(clv_dialog_run(dialog), 0);
        gtk_widget_destroy(dialog);
        // Nobody enters the mac, yet it must hold 12 characters after both rounds, so saving the
        // same address again may not lose it.
        EXPECT_EQ(kvn_scanner_cfg_read_file(nullptr, "000000000000").mac.size(), 12u);
    }
}

TEST(clv_setup, keeps_a_language_that_is_a_single_file)
{
    const new_installation program;
    KVN_ENV.language.custom = program.folder / "languages";
    std::filesystem::create_directory(KVN_ENV.language.custom);
    program.folder.file("languages/german.lang", "");
    // The name is accepted with and without its extension, and both are saved as german: for
    // german.lang the ending is dropped.
    for (const char *stored : {"german", "german.lang"}) {
        kvn_env_set(SYM_PATH, "LANGUAGE_FILE", stored);
        const user saves([](GtkWidget *window) { press(window, GDK_KEY_Return); });
        dialog_setup();
        EXPECT_EQ(kvn_env_get("LANGUAGE_FILE"), "german");
    }
}

TEST(clv_setup, changes_neither_scanner_nor_folders_for_whoever_may_not)
{
    const new_installation program;
    modes_set_mode(MODE_OPERATOR);
    modes_set_enable_modes(true);
    std::filesystem::create_directory(program.folder / "user");
    program.folder.file("user/kvn.kvn-cfg", "version=1 group KvnProperties { string ScannerId \"hall\" "
                                            "string CapturePath \"/pages\" }"); // chosen in the main program
    GtkWidget *dialog = clv_setup_new(false);
    const user saves([](GtkWidget *window) { press(window, GDK_KEY_Return); });
    EXPECT_EQ(clv_dialog_run(dialog), 0);
    gtk_widget_destroy(dialog);
    const auto properties = kvn_cfg_read((program.folder / "user/kvn.kvn-cfg").c_str());
    ASSERT_TRUE(properties);
    // Both values must survive Return as they were in the file: hall stays the scanner, and /pages
    // is not replaced by the default /home/scan/capture.
    EXPECT_EQ(kvn_cfg_id_get_str(properties->root, "KvnProperties.ScannerId", ""), "hall");
    EXPECT_EQ(kvn_cfg_id_get_str(properties->root, "KvnProperties.CapturePath", ""), "/pages");
}

// As old servers have them. An entry would cut it: the finished files came to "/archive/M".
TEST(clv_setup, keeps_a_folder_that_is_named_in_latin_1)
{
    const new_installation program;
    std::filesystem::create_directory(program.folder / "user");
    // The byte fc alone is not valid UTF-8, which GTK expects of its texts. The escape ends before
    // the l because that is no hex digit; a following digit or a letter from a to f would be read
    // as part of it.
    program.folder.file("user/kvn.kvn-cfg",
                        "version=1 group KvnProperties { string FinalizePath \"/archive/M\xfcller\" }");
    const user saves([](GtkWidget *window) { press(window, GDK_KEY_Return); });
    dialog_setup();
    const auto properties = kvn_cfg_read((program.folder / "user/kvn.kvn-cfg").c_str());
    ASSERT_TRUE(properties);
    EXPECT_EQ(kvn_cfg_id_get_str(properties->root, "KvnProperties.FinalizePath", ""), "/archive/M\xfcller");
}

TEST(clv_setup, shows_what_counts_and_keeps_the_chosen_scanner_until_another_address_is_typed)
{
    const new_installation program;
    std::filesystem::create_directory(program.folder / "scanner");
    kvn_scanner_cfg hall;
    hall.id = hall.name = "hall";
    hall.host = "127.0.0.1:1";
    kvn_scanner_cfg_write_file(hall, nullptr);
    std::filesystem::create_directory(program.folder / "user");
    program.folder.file(
        "user/kvn.kvn-cfg",
        "version=1 group KvnProperties { string ScannerId \"000000000001\" string ScannerIdLast "
        "\"hall\" string FinalizePath \"/archive\" }");
    const scanner_sim scanner;
    for (const std::string &typed : {std::string(), scanner.address()}) {
        GtkWidget *dialog = clv_setup_new(false);
        GtkEntry *const address = GTK_ENTRY(entry_beside(dialog, "Scanner address"));
        EXPECT_STREQ(gtk_entry_get_text(address), "127.0.0.1:1");
        EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(entry_beside(dialog, "Finalize path"))), "/archive");
        if (!typed.empty())
            gtk_entry_set_text(address, typed.c_str());
        const user saves([](GtkWidget *window) { press(window, GDK_KEY_Return); });
        EXPECT_EQ(clv_dialog_run(dialog), 0);
        gtk_widget_destroy(dialog);
        const auto properties = kvn_cfg_read((program.folder / "user/kvn.kvn-cfg").c_str());
        EXPECT_EQ(kvn_cfg_id_get_str(properties->root, "KvnProperties.ScannerIdLast", ""),
                  typed.empty() ? "hall" : "000000000000");
        EXPECT_EQ(kvn_cfg_id_get_str(properties->root, "KvnProperties.FinalizePath", ""), "/archive");
    }
}
