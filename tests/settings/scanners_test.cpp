/*
 * Opens the real dialogs and plays the person in front of them. A user object is set up first,
 * then comes the call that opens the window; its handler clicks until the window closes and the
 * call returns a status. Simulated scanners and fixed replies take the place of devices, and
 * scanner definitions go to a folder below that of the settings object. What a dialog did is then
 * read from its status, the definitions and the configuration.
 */
#include "config/global_prop.h"
#include "dialog/settings.h"
#include "dialog/user.h"
#include "net/reply_server.h"
#include "scanner_sim.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "settings/clv_device_finder.h"
#include "settings/clv_drx_connect.h"
#include "settings/clv_scanner_edit.h"

#include <gmock/gmock.h>

using namespace testing;

// The dialogs around scanners: connecting, defining, finding.

namespace
{

// The member program is constructed before the body of the constructor runs, so its folder can be
// used there. create_directory makes one level only and relies on that folder.
struct scanner_dialogs : Test {
    scanner_dialogs()
    {
        KVN_ENV.path_cfg_scanner = program.folder / "scanner";
        KVN_ENV.path_drx_tmp = program.folder.path();
        std::filesystem::create_directory(KVN_ENV.path_cfg_scanner);
    }
    static void add(const char *id, const char *name, const std::string &host)
    {
        kvn_scanner_cfg scanner;
        scanner.id = id;
        scanner.name = name;
        scanner.host = host;
        kvn_scanner_cfg_write_file(scanner, nullptr);
    }
    // The order is that of kvn_scanner_cfg_read_all, so callers should compare without regard to
    // order.
    static std::vector<std::string> definitions()
    {
        std::vector<std::string> ids;
        for (const kvn_scanner_cfg &each : kvn_scanner_cfg_read_all(nullptr))
            ids.push_back(each.id);
        return ids;
    }

    const settings program;
};

// gtk_button_clicked also works on a button that is greyed out, so the state is checked first. A
// missing button ends this helper but not the test that called it.
void click(GtkWidget *window, const char *label)
{
    GtkWidget *button = find_button(window, label);
    ASSERT_TRUE(button) << label;
    EXPECT_TRUE(gtk_widget_get_sensitive(button)) << label;
    gtk_button_clicked(GTK_BUTTON(button));
}

bool can_click(GtkWidget *window, const char *label)
{
    GtkWidget *button = find_button(window, label);
    return button && gtk_widget_get_sensitive(button) && gtk_widget_get_visible(button);
}

// Looks for the first entry in the container that holds the label, so both must have the same
// parent and the label must exist.
GtkWidget *entry_beside(GtkWidget *dialog, const char *label)
{
    return find_widget(gtk_widget_get_parent(find_label(dialog, label)),
                       [](GtkWidget *one) { return GTK_IS_ENTRY(one); });
}

void type(GtkWidget *dialog, const char *label, const std::string &text)
{
    gtk_entry_set_text(GTK_ENTRY(entry_beside(dialog, label)), text.c_str());
}

GtkTreeView *table_of(GtkWidget *window)
{
    return GTK_TREE_VIEW(find_widget(window, [](GtkWidget *one) { return GTK_IS_TREE_VIEW(one); }));
}

} // namespace

TEST_F(scanner_dialogs, connect_and_wake)
{
    std::string address;
    {
        // Lives only in this block. Afterwards the address is still known but nobody answers
        // there, which the next two parts need.
        const scanner_sim scanner({"-hostname", "dravex-0011223344aa"});
        address = scanner.address();
        const drx_connect_result result = clv_try_drx_connect(nullptr, address.c_str(), "", nullptr);
        EXPECT_EQ(result.status, DRX_CONNECT_STATUS_CONNECTED);
        // Taken from the host name, from the part after the dash.
        EXPECT_EQ(result.mac, "0011223344aa");
    }
    {
        // The window is open before the outcome is known, hence the wait for the label. Yes
        // belongs to waking, which is not switched on yet.
        const user reads([](GtkWidget *window) {
            wait_until([window] { return find_label(window, "Connection failed."); });
            EXPECT_FALSE(can_click(window, "Yes"));
            click(window, "Close");
        });
        EXPECT_EQ(clv_try_drx_connect(nullptr, address.c_str(), "", nullptr).status,
                  DRX_CONNECT_STATUS_ABORT);
    }
    global_prop.scanner_wakeup = true;
    kvn_env_cfg_set_str("KvnProperties.WakeOnLanAddress", "127.0.0.1");
    std::optional<scanner_sim> woken;
    // The mac address passed below, 00:11, is too short, so the first Yes is refused and a full
    // one has to be typed. Only after the second Yes does a simulator start, on the port cut from
    // the old address: host:4711 would give 4711. It is kept outside the handler, as the dialog
    // still has to connect to it.
    const user wakes([&](GtkWidget *window) {
        wait_until([window] { return find_label(window, "Connection failed, wakeup ?"); });
        click(window, "Yes");
        EXPECT_TRUE(find_label(window, "Invalid mac address, retry ?"));
        click(window, "Change mac.");
        type(window, "Mac address", "00:11:22:33:DD:EE");
        click(window, "Yes");
        EXPECT_TRUE(find_label(window, "Wakeup scanner."));
        woken.emplace(std::vector<std::string>{"-port", address.substr(address.find(':') + 1)});
    });
    EXPECT_EQ(clv_try_drx_connect(nullptr, address.c_str(), "", "00:11").status,
              DRX_CONNECT_STATUS_CONNECTED);
    EXPECT_TRUE(woken);
    // Shared by the whole program, so it is put back for the tests that follow.
    global_prop.scanner_wakeup = false;
}

TEST_F(scanner_dialogs, say_why_something_else_is_no_scanner)
{
    // One reply succeeds but is a web page, the other is an error from a proxy; neither may pass
    // for a scanner.
    for (const char *reply : {"HTTP/1.0 200 OK\r\nContent-Type: text/html\r\n\r\n<html>Login</html>",
                              "HTTP/1.0 407 Proxy Authentication Required\r\n\r\n"}) {
        reply_server other([reply](const std::string &) { return reply; });
        // Stays false when no window opens at all, a case in which the handler would never run.
        bool is_told = false;
        const user reads([&is_told](GtkWidget *window) {
            is_told = wait_until([window] { return find_label(window, "Connection failed."); });
            click(window, "Close");
        });
        EXPECT_NE(clv_try_drx_connect(nullptr, other.address().c_str(), "", nullptr).status,
                  DRX_CONNECT_STATUS_CONNECTED);
        EXPECT_TRUE(is_told) << reply;
    }
}

TEST_F(scanner_dialogs, define_one_by_the_id_that_it_tells)
{
    // The first host name ends in an id that can be used as it is. The second would lead out of
    // the folder as part of a file name, so that scanner gets an id of ten digits instead.
    const scanner_sim good({"-hostname", "dravex-0011223344aa"}), evil({"-hostname", "x-../../evil12"});
    for (const scanner_sim *each : {&good, &evil}) {
        GtkWidget *editor = clv_scanner_edit_new();
        clv_scanner_edit_set_mode(editor, SCANNER_EDIT_NEW);
        EXPECT_FALSE(can_click(editor, "Save"));
        // The temporary stream closes at the end of the statement and leaves an empty file, enough
        // for the name to count as taken. It has to be there before the name is typed.
        std::ofstream(KVN_ENV.path_cfg_scanner + "/Keller.drx-scanner");
        type(editor, "Name", "Keller");
        EXPECT_TRUE(find_label(editor, "Scanner exist"));
        EXPECT_FALSE(can_click(editor, "Save"));
        std::filesystem::remove(KVN_ENV.path_cfg_scanner + "/Keller.drx-scanner");
        type(editor, "Name", "Lesesaal");
        // The blank and the tab must be gone from the saved host, which is compared with the plain
        // address below.
        type(editor, "Scanner address", " " + each->address() + "\t");
        const user saves([](GtkWidget *window) { click(window, "Save"); });
        EXPECT_EQ(clv_dialog_run_with_toplevel(editor, nullptr, true), 0);
    }
    EXPECT_THAT(definitions(), UnorderedElementsAre("0011223344aa", MatchesRegex("[0-9]{10}")));
    const kvn_scanner_cfg scanner = kvn_scanner_cfg_read_file(nullptr, "0011223344aa");
    EXPECT_EQ(scanner.host, good.address());
    EXPECT_EQ(scanner.name, "Lesesaal");
    EXPECT_EQ(scanner.hostname, "dravex-0011223344aa");
}

TEST_F(scanner_dialogs, choose_a_scanner_for_everybody)
{
    add("a", "Lesesaal", "192.0.2.1");
    add("b", "Keller", "192.0.2.2");
    GtkWidget *top = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    int changed = 0;
    kvn_script_signal_listen(top, {{"signal-script-scanner-changed", [&changed] { ++changed; }}},
                             {.owner = top});
    // From here on, the signal sent below opens the finder for this window.
    clv_device_finder_listen(top);
    const user chooses([top](GtkWidget *window) {
        EXPECT_EQ(gtk_window_get_transient_for(GTK_WINDOW(window)), GTK_WINDOW(top)) << "it would get lost";
        GtkTreeView *table = table_of(window);
        EXPECT_THAT(table_column(table, 0), ElementsAre("a", "b"));
        EXPECT_TRUE(can_click(window, "Add"));
        EXPECT_FALSE(can_click(window, "Undo")) << "nothing was removed";
        EXPECT_FALSE(find_button(window, "Search Scanner"));
        // With both rows selected, Refresh is offered but Select is not, as it needs a single
        // scanner.
        gtk_tree_selection_select_all(gtk_tree_view_get_selection(table));
        EXPECT_TRUE(can_click(window, "Refresh"));
        EXPECT_FALSE(can_click(window, "Select"));
        gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(table));
        // Index 1 is the second row, b, and -1 ends the list of indices. The path belongs to the
        // caller and is freed after use.
        GtkTreePath *second = gtk_tree_path_new_from_indices(1, -1);
        gtk_tree_selection_select_path(gtk_tree_view_get_selection(table), second);
        gtk_tree_path_free(second);
        click(window, "Select");
    });
    // Comes back when the dialog is done, so the choice can be checked right away.
    kvn_script_signal_send({.name = "signal-kvn-setup-scanner", .owner = top});
    for (const char *item : {"KvnProperties.ScannerId", "KvnProperties.ScannerIdLast"})
        EXPECT_EQ(kvn_env_cfg_get_str(item, ""), "b") << item;
    EXPECT_EQ(changed, 1);
    gtk_widget_destroy(top);
    kvn_script_signal_deinit();
}

// Return takes the scanner that was just typed, also when the list had it already.
TEST_F(scanner_dialogs, select_what_was_added)
{
    const scanner_sim scanner({"-hostname", "dravex-0011223344aa"});
    // Has the same id that the simulator tells, so adding it again meets an existing definition.
    // The other scanner is the chosen one, so a finder that kept its old selection would return b.
    add("0011223344aa", "Lesesaal", scanner.address());
    add("b", "Keller", "192.0.2.2");
    kvn_scanner_cfg_choose("b");
    GtkWidget *const finder = clv_device_finder_new();
    const user adds([&](GtkWidget *window) {
        // Answers the editor that Add opens while the outer handler is still at work, and must
        // therefore exist before that click.
        const user types([&](GtkWidget *editor) {
            type(editor, "Name", "Magazin");
            type(editor, "Scanner address", scanner.address());
            click(editor, "Save");
        });
        click(window, "Add");
        click(window, "Select");
    });
    EXPECT_EQ(clv_dialog_run(finder), 0);
    EXPECT_EQ(clv_device_finder_get_id(finder), "0011223344aa");
    // clv_dialog_run leaves the window alive, which is why the id could still be read and the
    // window has to be destroyed here.
    gtk_widget_destroy(finder);
}

TEST_F(scanner_dialogs, never_show_what_another_scanner_has_said)
{
    const scanner_sim scanner;
    add("a", "Lesesaal", scanner.address());
    KVN_ENV.path_log = program.folder / "none"; // nothing can be written there
    // Needed only while the finder is made; it is reset at once so that later finders are not
    // affected.
    clv_device_finder_set_standalone(true);
    GtkWidget *finder = clv_device_finder_new();
    clv_device_finder_set_standalone(false);
    bool is_told = false;
    const user asks([&is_told](GtkWidget *window) {
        gtk_tree_selection_select_all(gtk_tree_view_get_selection(table_of(window)));
        click(window, "Refresh");
        // The refresh goes on after the click, so Info has to wait until the row shows the scanner
        // as on.
        wait_until([window] { return table_row(table_of(window), 0)[6] == "On"; });
        const user reads([&is_told](GtkWidget *message) {
            is_told = true;
            press(message, GDK_KEY_Return);
        });
        click(window, "Info");
        // The message may come after the click has returned. Waiting keeps its reader alive until
        // then, and Escape follows only when it is answered.
        wait_until([&is_told] { return is_told; });
        press(window, GDK_KEY_Escape);
    });
    clv_dialog_run_with_toplevel(finder, nullptr, true);
    EXPECT_TRUE(is_told);
}

TEST_F(scanner_dialogs, can_close_while_scanners_are_asked)
{
    add("a", "Lesesaal", "127.0.0.1:1");
    clv_device_finder_set_standalone(true);
    GtkWidget *finder = clv_device_finder_new();
    clv_device_finder_set_standalone(false);
    const user closes([](GtkWidget *window) {
        gtk_tree_selection_select_all(gtk_tree_view_get_selection(table_of(window)));
        // Edit has the focus when its row is deselected and it can no longer be used; the focus
        // has to move to the table.
        gtk_widget_grab_focus(find_button(window, "Edit"));
        gtk_tree_selection_unselect_all(gtk_tree_view_get_selection(table_of(window)));
        EXPECT_EQ(gtk_window_get_focus(GTK_WINDOW(window)), GTK_WIDGET(table_of(window)))
            << "the keys go to a button that cannot be pressed";
        gtk_tree_selection_select_all(gtk_tree_view_get_selection(table_of(window)));
        click(window, "Wakeup");
        EXPECT_THAT(table_row(table_of(window), 0), Contains("Wait for wakeup"));
        // Pressed while the row still waits for the wakeup: closing must not depend on an answer.
        press(window, GDK_KEY_Escape);
    });
    EXPECT_EQ(clv_dialog_run_with_toplevel(finder, nullptr, true), 1);
    // The list is written even though the dialog was left with Escape.
    EXPECT_TRUE(std::filesystem::exists(KVN_ENV.path_cfg_scanner + "/scanner-list.kvn-cfg"));
}
