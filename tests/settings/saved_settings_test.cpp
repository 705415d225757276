/*
 * Takes settings texts through each way of storing them: under a name in a job, in a file of their
 * own, through the save and load dialogs, and from a script. What is read back must equal what was
 * written, and a failure must show in the result or in a message. The script test needs a certain
 * order: parameters first, then the path of the job, and only then a script thread that saves,
 * changes and restores.
 */
#include "settings/saved_settings.h"

#include "dialog/user.h"
#include "masks/mask_job.h"
#include "parameters/drx_par_update.h"
#include "script-widgets/layout.h"
#include "script/script_module.h"
#include "settings/embedded_settings.h"
#include "settings/settings_browser.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;

namespace
{

// Holds what a quoted line could spoil: quotes, backslashes, a $(HOME) that must not be expanded
// and a newline at the end.
constexpr char VALUES[] = "dpi:300+imprint:\"a \\\"b\\\" + $(HOME)\"+path:C:\\\\x\n";

GtkEntry *entry_of(GtkWidget *window)
{
    return GTK_ENTRY(find_widget(window, [](GtkWidget *one) { return GTK_IS_ENTRY(one); }));
}

} // namespace

TEST(saved_settings, keeps_those_of_each_window_under_their_names)
{
    const mask_job job;
    // Each name is stored as its own value, so a mix-up between names would show. Saving A again
    // below replaces its value and adds no second entry.
    for (const char *name : {"A", "B", "a.b"})
        EXPECT_EQ(settings_misc_save_settings(job.path, name, name, SETTINGS_OF_MAIN), 0);
    EXPECT_EQ(settings_misc_save_settings(job.path, "A", VALUES, SETTINGS_OF_MAIN), 0);
    EXPECT_THAT(settings_misc_names(job.path, SETTINGS_OF_MAIN), ElementsAre("A", "B", "a.b"));
    EXPECT_THAT(settings_misc_names(job.path, SETTINGS_OF_QUICK_SCAN), ElementsAre());
    EXPECT_EQ(settings_misc_load_settings(job.path, "A", SETTINGS_OF_MAIN), VALUES);
    EXPECT_EQ(settings_misc_load_settings(job.path, "a.b", SETTINGS_OF_MAIN), "a.b");
    // Names are told apart by case, and the beginning of a.b is no match either.
    EXPECT_EQ(settings_misc_load_settings(job.path, "a", SETTINGS_OF_MAIN), std::nullopt);
    EXPECT_EQ(settings_misc_load_settings(nullptr, "A", SETTINGS_OF_MAIN), std::nullopt);
    EXPECT_EQ(settings_misc_save_settings(nullptr, "A", VALUES, SETTINGS_OF_MAIN), 1);
}

TEST(saved_settings, a_file_has_a_line_for_each_text_and_reads_back)
{
    const temp_folder folder;
    const std::string path = folder / "mine.drx-set-templ";
    EXPECT_EQ(settings_file_write(path.c_str(), {.settings = "dpi:300"}), 0);
    EXPECT_EQ(read_text(path), "string SETTINGS = \"dpi:300\"\n");
    const scan_set all = {VALUES, "dpi:600", "tool rect x=1 y=2 w=3 h=4;", "tool vsplit x=5;", 1};
    // Both sets go to the same path, the smaller one first. Its unset members have to come back as
    // unset, and the second write has to replace the first.
    for (const scan_set &set : {scan_set{.settings = VALUES}, all}) {
        EXPECT_EQ(settings_file_write(path.c_str(), set), 0);
        EXPECT_EQ(settings_file_read(path.c_str()), set);
    }
    EXPECT_EQ(settings_file_write((folder / "no/folder").c_str(), all), 1);
}

TEST(saved_settings, a_file_without_settings_is_told_from_one_that_cannot_be_read)
{
    const temp_folder folder;
    bool is_read;
    // SETTINGS_FIXED merely begins like the wanted name and must not be taken for it. The file can
    // be read all the same, which is what is_read tells apart from a missing one, as both give
    // nullopt.
    folder.file("fixed", "string SETTINGS_FIXED = \"dpi:300\"\n");
    EXPECT_EQ(settings_file_read((folder / "fixed").c_str(), &is_read), std::nullopt);
    EXPECT_TRUE(is_read);
    EXPECT_EQ(settings_file_read((folder / "nowhere").c_str(), &is_read), std::nullopt);
    EXPECT_FALSE(is_read);
}

TEST(saved_settings, a_user_saves_under_a_name_and_finds_it_in_the_list)
{
    const mask_job job;
    GtkWidget *parent = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_widget_show(parent);
    // Has to exist before the call that opens the dialog, because that call returns only when the
    // dialog is done.
    const user types([](GtkWidget *window) {
        EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(window)), "Save settings");
        gtk_entry_set_text(entry_of(window), "Old books 1.2");
        press(window, GDK_KEY_Return);
    });
    EXPECT_EQ(settings_misc_save_settings_browse(parent, job.path, VALUES, SETTINGS_OF_MAIN), 0);
    const user takes_the_first([](GtkWidget *window) {
        EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(window)), "Load settings");
        click(find_button(window, "Select"));
    });
    EXPECT_EQ(settings_misc_load_settings_browse(parent, job.path, SETTINGS_OF_MAIN), VALUES);

    // Nothing is said to be saved that is not.
    std::optional<user> reads;
    // The answer to the error message is set up before Return is pressed. It is kept in the
    // optional outside, so it is still there if the message opens after this handler has ended.
    const user types_again([&](GtkWidget *window) {
        reads.emplace([](GtkWidget *message) {
            EXPECT_TRUE(find_label(message, "The settings cannot be saved"));
            press(message, GDK_KEY_Return);
        });
        gtk_entry_set_text(entry_of(window), "A");
        press(window, GDK_KEY_Return);
    });
    EXPECT_EQ(settings_misc_save_settings_browse(parent, "/nowhere", VALUES, SETTINGS_OF_MAIN), 1);
    gtk_widget_destroy(parent);
}

TEST(embedded_settings, a_script_works_on_the_settings_of_the_main_window)
{
    const mask_job job;
    EXPECT_EQ(SettingsSet("dpi", "600"), 1); // there is no scanner
    EXPECT_EQ(SettingsGet("dpi"), std::nullopt);
    script_module_set_drx_par(
        drx_par_parse_mem("dpi: 300 [enum] 300 600\nimprint: none [string]", false, DRX_PAR_SCAN), SLOT_MAIN);
    // Must leave nothing behind: the list at the end holds just the one entry that the script
    // saves.
    SettingsSave("before"); // no job is open
    script_module_set_job_capture_path(job.path);

    std::atomic<bool> done = false;
    // The script gets a thread of its own while wait_until keeps this one going. The flag is
    // atomic because both threads use it, and it is declared before the thread, which joins when
    // it is destroyed.
    std::jthread script([&] {
        SettingsSave("before");
        EXPECT_EQ(SettingsSet("dpi", "600"), 0);
        EXPECT_EQ(SettingsSet("dip", "600"), 1);
        EXPECT_EQ(SettingsGet("dpi"), "600");
        EXPECT_EQ(SettingsGet("dip"), std::nullopt);
        // Changes only the settings it names: dpi keeps the 600 from above.
        SettingsSetStr("imprint:Page");
        EXPECT_EQ(SettingsGetStr(), "dpi:600+imprint:Page");
        // An unknown name changes nothing; the restore after it brings back dpi 300 and imprint
        // none as they were saved.
        SettingsRestore("unknown");
        SettingsRestore("before");
        EXPECT_EQ(SettingsGetStr(), "dpi:300+imprint:none");
        done = true;
    });
    EXPECT_TRUE(wait_until([&] { return done.load(); }));
    EXPECT_THAT(settings_misc_names(job.path, SETTINGS_OF_MAIN), ElementsAre("before"));
}
