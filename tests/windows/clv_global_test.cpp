/*
 * Edits the tool paths and the global variables through their dialogs and compares the entries,
 * the files and the values in use after each action. Each test points KVN_ENV at a file in a
 * temporary folder before it makes a dialog, as the dialog works on the file named there. The
 * later tests deal with files that are protected, shared by two dialogs, or unreadable as a
 * configuration.
 */
#include "windows/clv_global.h"

#include "config/kvn_cfg.h"
#include "dialog/clv_dialog.h"
#include "dialog/settings.h"
#include "dialog/user.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace
{

// The entry beside this label.
GtkWidget *entry_beside(GtkWidget *dialog, const char *label)
{
    // The search covers only the container of the label, so the label and its entry must share
    // one; otherwise nothing is found.
    return find_widget(gtk_widget_get_parent(find_label(dialog, label)),
                       [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
}

void click(GtkWidget *dialog, const char *label)
{
    gtk_button_clicked(GTK_BUTTON(find_button(dialog, label)));
}

} // namespace

TEST(clv_global_symbols, a_saved_tool_is_used_at_once)
{
    const settings program;
    KVN_ENV.file_global_symbols = program.folder / "global-symbols";
    // There is no such file yet, so the tools begin with their defaults, and a path from an
    // earlier test cannot be mistaken for the saved one.
    kvn_env_read_global_symbols();
    // Types the same path in a new dialog each time and leaves by the given button; the result is
    // 1 for Cancel and 0 for Save.
    const auto change = [](const char *button) {
        GtkWidget *dialog = clv_global_symbols_new();
        const user types([&](GtkWidget *window) {
            gtk_entry_set_text(GTK_ENTRY(entry_beside(window, "Path to Tesseract")), "/opt/ocr/tesseract");
            click(window, button);
        });
        const int result = clv_dialog_run(dialog);
        gtk_widget_destroy(dialog);
        return result;
    };
    EXPECT_EQ(change("Cancel"), 1);
    EXPECT_EQ(kvn_env_get_tools().path_tesseract_exe, "tesseract");
    EXPECT_EQ(change("Save"), 0);
    // The new path is in use without reading the file again.
    EXPECT_EQ(kvn_env_get_tools().path_tesseract_exe, "/opt/ocr/tesseract");

    GtkWidget *dialog = clv_global_symbols_new();
    GtkEntry *path = GTK_ENTRY(entry_beside(dialog, "Path to Tesseract"));
    EXPECT_STREQ(gtk_entry_get_text(path), "/opt/ocr/tesseract");
    click(dialog, "Default");
    EXPECT_STREQ(gtk_entry_get_text(path), "tesseract");
    gtk_widget_destroy(dialog);
    // Default only fills the entry. As nothing was saved after it, the file keeps the path from
    // before.
    EXPECT_THAT(read_text(KVN_ENV.file_global_symbols), HasSubstr("/opt/ocr/tesseract"));
}

TEST(clv_global_symbols, of_root_are_changed_by_nobody_else)
{
    const settings program;
    const std::string text = "version=1\nGlobalSymbols { string tesseract_exe \"/opt/ocr/tesseract\" }\n";
    KVN_ENV.file_global_symbols = program.folder.file("global-symbols", text);
    chmod(KVN_ENV.file_global_symbols.c_str(), 0444);
    chmod(program.folder.path().c_str(), 0777); // where others may put files in place of his
    const uid_t me = geteuid();
    // Root could write in spite of the mode bits, so a test running as root takes on another
    // user's rights. Any other user skips the call and meets a file that is read-only for him too.
    ASSERT_TRUE(me != 0 || seteuid(65534) == 0);
    GtkWidget *dialog = clv_global_symbols_new();
    gtk_entry_set_text(GTK_ENTRY(entry_beside(dialog, "Path to Tesseract")), "/tmp/mine");
    EXPECT_FALSE(gtk_widget_get_sensitive(find_button(dialog, "Save")));
    EXPECT_TRUE(find_widget(dialog, [](GtkWidget *one) {
        return GTK_IS_LABEL(one) && strstr(gtk_label_get_text(GTK_LABEL(one)), "only their owner");
    }));
    // The button is pressed from the program although it is insensitive, and the file must still
    // be unchanged.
    click(dialog, "Save");
    gtk_widget_destroy(dialog);
    // Takes the former rights back before the test goes on, as they hold for the whole process and
    // not just for this test.
    ASSERT_EQ(seteuid(me), 0);
    EXPECT_EQ(read_text(KVN_ENV.file_global_symbols), text);
}

TEST(clv_global_vars, reach_another_installation_by_a_file)
{
    const settings program;
    KVN_ENV.path_custom_misc = program.folder.path();
    const std::string exported = program.folder / "station.kvn-global-vars";
    // The helper that answers the file chooser lives only for this click, so it cannot catch a
    // later dialog.
    const auto with_chooser = [&](GtkWidget *dialog, const char *button, const std::string &file) {
        const user chooses([&](GtkWidget *chooser) { choose_file(chooser, file); });
        click(dialog, button);
    };

    KVN_ENV.file_global_vars = program.folder / "one";
    GtkWidget *one = clv_global_vars_new();
    gtk_widget_show(one);
    EXPECT_FALSE(clv_dialog_get_changed(one));
    gtk_entry_set_text(GTK_ENTRY(entry_beside(one, "Company")), "Town Archive");
    EXPECT_TRUE(clv_dialog_get_changed(one)) << "Escape would drop it without a question";
    gtk_entry_set_text(GTK_ENTRY(entry_beside(one, "Scan Station Number")), "12");
    // A spin button takes typed text as its value only on an update; until then it would still
    // hold the old number.
    gtk_spin_button_update(GTK_SPIN_BUTTON(entry_beside(one, "Scan Station Number")));
    // The name is given without its ending, and the file is expected as station.kvn-global-vars,
    // so the export adds it.
    with_chooser(one, "Export", program.folder / "station");
    gtk_widget_destroy(one);
    EXPECT_THAT(read_text(exported), HasSubstr("Town Archive"));
    EXPECT_THAT(read_text(KVN_ENV.file_global_vars), Not(HasSubstr("Town Archive"))) << "it was not saved";

    KVN_ENV.file_global_vars = program.folder / "other";
    GtkWidget *other = clv_global_vars_new();
    const user saves([&](GtkWidget *window) {
        // Import only fills the entries; Return then saves them into the file of this second
        // installation.
        with_chooser(window, "Import", exported);
        press(window, GDK_KEY_Return);
    });
    EXPECT_EQ(clv_dialog_run(other), 0);
    gtk_widget_destroy(other);
    const auto vars = kvn_cfg_read(KVN_ENV.file_global_vars.c_str());
    ASSERT_TRUE(vars);
    EXPECT_EQ(kvn_cfg_id_get_str(vars->root, "GlobalVars.global_company", ""), "Town Archive");
    EXPECT_EQ(kvn_cfg_id_get_int(vars->root, "GlobalVars.global_scan_station_number", 0), 12);
}

TEST(clv_global_vars, of_two_who_save_each_keeps_what_he_has_changed)
{
    const settings program;
    KVN_ENV.file_global_vars = program.folder / "vars";
    // Both dialogs are made before either saves, so the second still shows the old company. If
    // Save wrote all entries instead of the changed ones, it would wipe out Town Archive.
    GtkWidget *const dialogs[] = {clv_global_vars_new(), clv_global_vars_new()};
    for (GtkWidget *dialog : dialogs)
        gtk_widget_show(dialog);
    gtk_entry_set_text(GTK_ENTRY(entry_beside(dialogs[0], "Company")), "Town Archive");
    gtk_entry_set_text(GTK_ENTRY(entry_beside(dialogs[1], "City")), "Mainz");
    for (GtkWidget *dialog : dialogs) {
        click(dialog, "Save");
        gtk_widget_destroy(dialog);
    }
    EXPECT_THAT(read_text(KVN_ENV.file_global_vars), AllOf(HasSubstr("Town Archive"), HasSubstr("Mainz")));
}

TEST(clv_global_vars, cannot_be_saved_into_a_file_that_was_not_understood)
{
    const settings program;
    // The open braces make the text unreadable as a configuration. Saving would replace content
    // that the dialog could not show, so the button is off.
    KVN_ENV.file_global_vars = program.folder.file("global-vars", "group {{{");
    GtkWidget *dialog = clv_global_vars_new();
    EXPECT_FALSE(gtk_widget_get_sensitive(find_button(dialog, "Save")));
    gtk_widget_destroy(dialog);
    EXPECT_EQ(read_text(KVN_ENV.file_global_vars), "group {{{");
}
