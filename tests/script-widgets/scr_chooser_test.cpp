/*
 * Tests of the combo boxes in a script layout that choose a job template, a scanner, a view or a
 * size. The fixture writes the files of a new user into temporary folders and points KVN_ENV at
 * them before a layout is built, because the choosers fill their lists from there. A test selects
 * a row by its index, as a click would do, and then checks the settings and the text in the list.
 * Where something changes outside the chooser, such as the files, the user or the scan parameters,
 * the test announces it before it looks again.
 */
#include "commands/activity.h"
#include "dialog/settings.h"
#include "dialog/user.h"
#include "masks/mask_job.h"
#include "parameters/drx_par_update.h"
#include "scanner/kvn_scanner_cfg.h"
#include "script-widgets/layout.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "users/modes.h"
#include "view/clv_user_format.h"

#include <filesystem>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

// A chooser is a container; the list is looked for among the widgets inside it.
GtkComboBox *list_of(GtkWidget *chooser)
{
    return GTK_COMBO_BOX(find_widget(chooser, [](GtkWidget *one) { return bool(GTK_IS_COMBO_BOX(one)); }));
}

// When no row is active the text is null, which becomes an empty string here, so "" can stand for
// "nothing chosen" in the checks. The text belongs to the caller and is freed by g_autofree.
std::string chosen(GtkWidget *chooser)
{
    g_autofree char *text = gtk_combo_box_get_active_text(list_of(chooser));
    return text ? text : "";
}

// With a null parent the model counts its top rows.
int rows(GtkWidget *chooser)
{
    return gtk_tree_model_iter_n_children(gtk_combo_box_get_model(list_of(chooser)), nullptr);
}

// Templates, scanners and views in the folders of a new user.
struct scr_chooser : testing::Test {
    scr_chooser()
    {
        KVN_ENV.file_dst_modes_list =
            own.file("modes-list", "version=1 group \"UserMode\" { group \"ChangeTemplate\" { uint mask 1 } "
                                   "group \"Scanner\" { uint mask 1 } }");
        // With enable 0 the rights of users play no part. Tests about rights write this file again
        // with 1 before they build their layout.
        KVN_ENV.file_dst_user_list = own.file("user-list", "version=1 group \"UserList\" { int enable 0 }");
        KVN_ENV.path_drx_job_templates = folder.path();
        KVN_ENV.path_cfg_scanner = scanners.path();
        KVN_ENV.view = {own.path(), shipped.path(), shipped / "default"};
        // The folder name serves as the id of a template, and the name on display comes from the
        // job file in it.
        for (const auto &[id, name] : {std::pair("20270101-1", "Letters"), {"20270101-2", "Plans"}}) {
            std::filesystem::create_directory(folder / id);
            folder.file(std::string(id) + "/job", "version=1 group \"Job\" { string \"JobTemplateName\" \"" +
                                                      std::string(name) + "\" }");
        }
        for (const auto &[id, name] : {std::pair("0011223344", "Vault"), {"0011223355", "Hall"}}) {
            kvn_scanner_cfg scanner;
            scanner.id = id;
            scanner.name = name;
            kvn_scanner_cfg_write_file(scanner, nullptr);
        }
        // "gone" has no scanner file, so the lists must leave it out: three ids give two rows.
        kvn_scanner_cfg_save_quick_list(nullptr, {"0011223344", "gone", "0011223355"});
        std::filesystem::create_directories(shipped / "default");
        std::filesystem::create_directories(shipped / "wide");
        std::filesystem::create_directories(own / "default"); // changes of the shipped one, without a name
        shipped.file("default/info.kvn-cfg", "version=1 group \"Info\" { string \"Name\" \"Standard\" }");
    }

    // The members are built in this order and before the constructor body, so the folders exist
    // when their paths are handed to KVN_ENV, and this one is destroyed after them.
    const settings program;
    const temp_folder folder, scanners, own, shipped;
};

} // namespace

TEST_F(scr_chooser, each_copy_of_the_template_follows_and_the_folder_is_kept)
{
    layout window("item templ_combo \"a\" { } item templ_combo \"b\" { }");
    GtkWidget *const a = window.at("a"), *const b = window.at("b");
    ASSERT_TRUE(a && b);
    EXPECT_EQ(chosen(a), ""); // the template in use is not offered: so that each of these can be chosen
    window.listen("signal-script-templ-changed");
    // Row 0 is "Letters". The choice is stored by its id, and the second chooser has to follow
    // without being touched.
    gtk_combo_box_set_active(list_of(a), 0);
    EXPECT_EQ(kvn_env_cfg_get_str("ClvJob.JobTemplateId", ""), "20270101-1");
    EXPECT_EQ(chosen(b), "Letters");
    // A script chooses by the name on display, and the id that belongs to it is stored.
    kvn_script_signal_send("signal-script-set-templ", "Plans");
    EXPECT_EQ(kvn_env_cfg_get_str("ClvJob.JobTemplateId", ""), "20270101-2");
    EXPECT_EQ(chosen(a) + chosen(b), "PlansPlans");

    // This takes "Letters" out of the quick selection. The chooser learns of it by the signal
    // below; one row is left, and the template in use stays chosen.
    folder.file("20270101-1/job-local", "version=1 group \"JobLocal\" { int \"QuickSelectCombo\" 0 }");
    kvn_script_signal_send("signal-script-templ-list-changed");
    EXPECT_EQ(rows(a), 1);
    EXPECT_EQ(chosen(a), "Plans");
}

TEST_F(scr_chooser, a_template_is_chosen_by_whoever_logs_in_for_it)
{
    own.file("user-list", "version=1 group \"UserList\" { int enable 1 }");
    kvn_env_cfg_set_int("KvnProperties.ModesCheckLogin", 1);
    modes_set_mode(MODE_OPERATOR);
    layout window("item templ_combo \"a\" { }");
    GtkComboBox *const list = list_of(window.at("a"));
    // The list stays usable for an operator, because the login is asked for when a row is chosen.
    // The scanner list behaves differently and is locked.
    EXPECT_TRUE(gtk_widget_is_sensitive(GTK_WIDGET(list)));
    bool logs_in = false;
    // Plays the login: the mode changes while the signal is being sent, so the chooser can check
    // the right as soon as the call returns.
    kvn_script_signal_listen(window.window, {{"signal-kvn-login-temp", [&logs_in] {
                                                  if (logs_in)
                                                      modes_set_mode(MODE_SUPERVISOR);
                                              }}});
    // The failed login has to come first: it expects the template still to be "default" and the
    // list to go back to no choice. After the second pass "Letters" is set.
    for (const bool knows_password : {false, true}) {
        logs_in = knows_password;
        gtk_combo_box_set_active(list, 0);
        EXPECT_EQ(kvn_env_cfg_get_str("ClvJob.JobTemplateId", ""), logs_in ? "20270101-1" : "default");
        EXPECT_EQ(chosen(window.at("a")), logs_in ? "Letters" : "");
        EXPECT_EQ(modes_get_mode(), unsigned{MODE_OPERATOR}) << "for this choice alone";
    }
}

TEST_F(scr_chooser, a_chosen_scanner_is_kept_and_connected)
{
    layout window("item scanner_combo \"a\" { } item scanner_combo \"b\" { }");
    window.listen("signal-script-scanner-changed");
    EXPECT_EQ(rows(window.at("a")), 2);
    // Row 1 is "Vault", although it comes first in the quick list: the rows do not follow the
    // order of that list.
    gtk_combo_box_set_active(list_of(window.at("a")), 1);
    EXPECT_EQ(kvn_env_cfg_get_str("KvnProperties.ScannerId", ""), "0011223344");
    EXPECT_EQ(kvn_env_cfg_get_str("KvnProperties.ScannerIdLast", ""), "0011223344");
    EXPECT_EQ(window.take(), "connect=yes");
    EXPECT_EQ(chosen(window.at("b")), "Vault");

    kvn_script_signal_listen(window.window, {{"signal-script-scanner-changed", [] {}}});
    const running script(ACTIVE_LUA); // whose scans come from that one
    // Has to exist before the next choice, which brings up a message; this answers it with Return.
    const user reads([](GtkWidget *message) { press(message, GDK_KEY_Return); });
    // While the script is running the change to "Hall" is refused: both the list and the stored id
    // go back to "Vault".
    gtk_combo_box_set_active(list_of(window.at("a")), 0);
    EXPECT_EQ(chosen(window.at("a")), "Vault");
    EXPECT_EQ(kvn_env_cfg_get_str("KvnProperties.ScannerId", ""), "0011223344");
}

TEST_F(scr_chooser, a_scanner_is_chosen_only_by_who_has_the_right)
{
    own.file("user-list", "version=1 group \"UserList\" { int enable 1 }");
    modes_set_mode(MODE_OPERATOR);
    layout window("item scanner_combo \"a\" { }");
    GtkWidget *const list = GTK_WIDGET(list_of(window.at("a")));
    EXPECT_FALSE(gtk_widget_get_sensitive(list));
    modes_set_mode(MODE_SUPERVISOR);
    // The list is told of the new user by this signal and then unlocks itself, without a new
    // layout.
    kvn_script_signal_send("signal-script-user-changed");
    EXPECT_TRUE(gtk_widget_get_sensitive(list));
}

TEST_F(scr_chooser, a_view_is_listed_once_and_holds_from_now_on)
{
    layout window("item view_combo \"a\" { }");
    // Three folders hold views, but "default" exists both in own and in shipped and counts once.
    // Its name comes from the shipped one, as the user's has none.
    EXPECT_EQ(rows(window.at("a")), 2);
    EXPECT_EQ(chosen(window.at("a")), "Standard");
    gtk_widget_show_all(window.window);
    // Moves the focus from the chooser into its list, so that the keys sent to the window arrive
    // there.
    gtk_widget_child_focus(window.at("a"), GTK_DIR_TAB_FORWARD);
    for (const guint key : {GDK_KEY_Down, GDK_KEY_End}) { // opens the list; a row on the way is no choice
        press(window.window, key);
        EXPECT_EQ(chosen(window.at("a")), "Standard");
        gboolean is_open = FALSE;
        g_object_get(list_of(window.at("a")), "popup-shown", &is_open, nullptr);
        EXPECT_TRUE(is_open) << key;
        // Closed again, so that the next key also meets a closed list.
        gtk_combo_box_popdown(list_of(window.at("a")));
    }
    gtk_combo_box_set_active(list_of(window.at("a")), 1);
    // The view is stored by its folder name, and the active path changes at once, without a
    // restart.
    EXPECT_EQ(kvn_env_get("USER_VIEW"), "wide");
    EXPECT_EQ(KVN_ENV.view.active, shipped / "wide");
}

TEST_F(scr_chooser, a_size_of_the_job_is_set_and_shown_as_long_as_it_holds)
{
    const mask_job job;
    script_module_set_job_capture_path(job.path);
    const auto par = drx_par_parse_mem("docsize: auto [enum] auto user\n"
                                       "user_w: 100 [range] 0 9000\nuser_h: 100 [range] 0 9000\n",
                                       false, DRX_PAR_SCAN);
    // A size is saved as a name with a line of parameters; choosing it applies all three of them.
    named_text_save(clv_user_format_saved(*par), "Index card", "docsize:user+user_w:3000+user_h:5000");
    layout window("item user_format_combo \"a\" { }");
    window.listen("signal-kvn-settings-user-format");
    GtkWidget *const a = window.at("a");
    // Without scan parameters there is nothing to offer. The list fills once they are set and the
    // signal has been sent.
    EXPECT_EQ(rows(a), 0);
    script_module_set_drx_par(par, SLOT_MAIN);
    kvn_script_signal_send("signal-script-settings-init");
    ASSERT_EQ(rows(a), 3);
    EXPECT_EQ(chosen(a), "Select User Format");
    gtk_combo_box_set_active(list_of(a), 2);
    EXPECT_EQ(drx_par_get_entry(*par, "user_h")->value, "5000");
    EXPECT_EQ(chosen(a), "Index card");
    // Row 1 is no size of its own: afterwards the list shows "Index card" again.
    gtk_combo_box_set_active(list_of(a), 1);
    EXPECT_EQ(window.take(), "-");
    EXPECT_EQ(chosen(a), "Index card");
    // With docsize at auto the saved size no longer holds. The update call below passes the change
    // on, and the list returns to its prompt.
    drx_par_merge_par_str(*par, "docsize:auto");
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
    EXPECT_EQ(chosen(a), "Select User Format");
}
