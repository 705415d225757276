/*
 * Runs user scripts and the functions offered to them against a main window, a scripts folder and
 * a job, all set up anew for each test. Scripts report back through the "signal-test" signal,
 * whose messages are gathered in one string. Functions that scripts call are run on a second
 * thread while the main thread waits for them, and the boxes that come up meanwhile are answered
 * by callbacks which must be in place before the call.
 */
#include "embedded/embedded_scripts.h"

#include "commands/activity.h"
#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "dialog/user.h"
#include "embedded/embedded_kvn.h"
#include "masks/mask_job.h"
#include "script/clv_script.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "windows/embedded_dialog.h"

#include <gmock/gmock.h>

#include <future>

using testing::AllOf;
using testing::HasSubstr;
namespace fs = std::filesystem;

namespace
{

// A main window, the user's folder of scripts, and a job.
class embedded_scripts : public testing::Test
{
protected:
    embedded_scripts()
    {
        KVN_ENV.path_share = home / "system";
        KVN_ENV.path_drx_share = home / "share";
        fs::create_directories(home / "share/embedded");
        gtk_widget_show(window);
        embedded_init(window);
        script_module_set_job_capture_path(job.path);
        // The fixture's own address is the key under which the handler is removed again.
        kvn_script_signal_add(nullptr, this, nullptr, "signal-test", [this](const auto &call) {
            said += call.message;
            return 0;
        });
    }
    ~embedded_scripts() override
    {
        // The handler writes to a member, so it goes before the members do.
        kvn_script_signal_rem_obj(this);
        // A test may have destroyed the window already and left a null pointer here.
        if (window)
            gtk_widget_destroy(window);
        script_module_set_job_capture_path(nullptr);
    }
    // As a script does.
    template <class Work>
    auto ask(Work work)
    {
        auto result = std::async(std::launch::async, work);
        // Calling get() straight away would block the main thread, which has to go on serving the
        // boxes and signals that the work may wait for.
        EXPECT_TRUE(wait_until(
            [&] { return result.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
        return result.get();
    }
    void open_job(const char *path)
    {
        // The path is set first, so that whoever hears the signal already finds the new job.
        script_module_set_job_capture_path(path);
        kvn_script_signal_send("signal-kvn-job-changed");
    }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    temp_folder home;
    mask_job job;
    std::string said;
};

} // namespace

TEST_F(embedded_scripts, are_run_from_their_folders_alone)
{
    const std::string tells = "_ScriptSignalSend('', 'signal-test', 'ran')";
    home.file("share/embedded/my tool.lua", tells);
    home.file("share/a.lua", tells);
    // The name arrives percent-encoded, with %20 for the blank, and the location may be written
    // with a capital.
    EXPECT_EQ(kvn_script_signal_send("signal-kvn-embedded-execute", "name=my%20tool.lua&location=User"), 0);
    // There is no wait before this check, so the signal may return only after the script has
    // spoken.
    EXPECT_EQ(said, "ran");
    const std::string outside = "name=" + (home / "share/a.lua") + "&location=user";
    // The first three names lead to share/a.lua, by climbing out of the folder or by a full path;
    // the last has an unknown location. The file exists, so a name wrongly accepted would add a
    // second "ran".
    for (const std::string &message :
         {std::string("name=../a.lua&location=user"), std::string("name=x/../../a.lua&location=user"),
          outside, std::string("name=a.lua&location=elsewhere")}) {
        // Each refusal is told in a box, and Return closes it so that the call can come back.
        const user reads([&](GtkWidget *box) { press(box, GDK_KEY_Return); });
        EXPECT_EQ(kvn_script_signal_send("signal-kvn-embedded-execute", message.c_str()), 1) << message;
    }
    EXPECT_EQ(said, "ran");
}

TEST_F(embedded_scripts, the_window_works_while_one_runs_and_can_stop_it)
{
    home.file("share/embedded/a.lua", "_ScriptSignalSend('', 'signal-test', 'ran') while true do end");
    bool clicked = false;
    std::string status;
    kvn_script_signal_add(nullptr, &status, nullptr, "signal-kvn-status-line", [&](const auto &call) {
        std::string text;
        call.read({msg_request::str("msg", text)});
        status += text + ";";
        return 0;
    });
    // The timer can fire only if the main loop turns while the script is running, which is what
    // clicked proves. The callback sets it to true and returns the opposite, FALSE, so it runs
    // once.
    g_timeout_add(
        20,
        [](gpointer done) -> gboolean {
            kvn_script_signal_send("signal-stop");
            return !(*static_cast<bool *>(done) = true);
        },
        &clicked);
    kvn_script_signal_send("signal-kvn-embedded-execute", "name=a.lua&location=user");
    EXPECT_TRUE(clicked);
    EXPECT_EQ(status, "Lua script active;interrupted by user!;");
    // The handler refers to local variables and must not outlive them.
    kvn_script_signal_rem_obj(&status);
}

TEST_F(embedded_scripts, a_user_chooses_one)
{
    home.file("share/embedded/a.lua", "_ScriptSignalSend('', 'signal-test', 'chosen')");
    // The dialog is answered while the signal below is still being handled, so this has to be set
    // up before it is sent.
    const user chooses([](GtkWidget *dialog) {
        EXPECT_STREQ(gtk_window_get_title(GTK_WINDOW(dialog)), "Embedded Function");
        const auto tables = find_all(dialog, GTK_TYPE_TREE_VIEW);
        ASSERT_EQ(table_column(GTK_TREE_VIEW(tables.at(0)), 1), std::vector<std::string>{"a.lua"});
        gtk_tree_view_set_cursor(GTK_TREE_VIEW(tables.at(0)), gtk_tree_path_new_first(), nullptr, FALSE);
        gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Execute")));
    });
    kvn_script_signal_send("signal-kvn-embedded-select");
    EXPECT_EQ(said, "chosen");
}

TEST_F(embedded_scripts, variables_stay_with_their_job)
{
    // 2 to the power of 40 does not fit into 32 bits, so a value cut short on its way would show.
    constexpr int64_t large = int64_t{1} << 40;
    EXPECT_EQ(ask([] { return KvnIoJobVarSaveInt("Tool.Count", large); }), 0);
    EXPECT_EQ(ask([] { return KvnIoJobVarSaveStr("Tool.Name", ""); }), 0);
    EXPECT_EQ(ask([] { return KvnIoJobVarReadInt("Tool.Count", 1); }), large);
    // A saved empty text counts as a value, so the default "a" is not used.
    EXPECT_EQ(ask([] { return KvnIoJobVarReadStr("Tool.Name", "a"); }), "");
    // Reading an unknown variable gives the default and also records it: "Other" is looked for in
    // the file below, though nothing ever saved it.
    EXPECT_EQ(ask([] { return KvnIoJobVarReadStr("Tool.Other", "b"); }), "b");
    const std::string file = job.folder / "job/default/embedded/saved-var.kvn-cfg";

    const mask_job other;
    // Changing the job has to write the old job's variables into the old job's folder, and the new
    // job must not see them.
    open_job(other.path); // without a flush
    EXPECT_THAT(read_text(file), AllOf(HasSubstr(std::to_string(large)), HasSubstr("Other")));
    EXPECT_EQ(ask([] { return KvnIoJobVarReadInt("Tool.Count", 5); }), 5);

    open_job(nullptr);
    // Without a job a save gives 1, a number is read as its default, and a text is read as no
    // value at all.
    EXPECT_EQ(ask([] { return KvnIoJobVarSaveInt("Tool.Count", 1); }), 1);
    EXPECT_EQ(ask([] { return KvnIoJobVarReadInt("Tool.Count", 7); }), 7);
    EXPECT_EQ(ask([] { return KvnIoJobVarReadStr("Tool.Name", ""); }), std::nullopt);

    // The unnamed stream is closed at the end of this statement, so the text is on disk before the
    // job is opened.
    std::ofstream(file) << "{ damaged";
    open_job(job.path);
    // A file that cannot be read refuses the save, and closing the job must leave its content as
    // it was.
    EXPECT_EQ(ask([] { return KvnIoJobVarSaveInt("Tool.Count", 1); }), 1);
    open_job(nullptr);
    EXPECT_EQ(read_text(file), "{ damaged") << "it may be all that is left";
}

TEST_F(embedded_scripts, messages_are_waited_for_and_close_with_a_stop)
{
    const user reads([](GtkWidget *box) {
        EXPECT_TRUE(find_label(box, "12"));
        press(box, GDK_KEY_Return);
    });
    EXPECT_EQ(ask([] { return KvnMsgBox("12"); }), 0);
    std::stop_source stop;
    const user stops([&](GtkWidget *) { stop.request_stop(); });
    // Nobody presses a key in this box: the stop request alone has to close it, or the call would
    // not return.
    ask([&] { return KvnMsgBox("13", stop.get_token()); });

    EXPECT_EQ(ask([] { return KvnCheckVersion(KVN_VERSION_ID); }), 1);
    // 6000000 passes while the smaller 602044 is refused below, so the two cannot be compared as
    // plain numbers. The latter is read as 6.02.44, one above the installed 6.02.43.
    EXPECT_EQ(ask([] { return KvnCheckVersion(6000000); }), 1);
    const user is_told([](GtkWidget *box) {
        EXPECT_TRUE(find_label(box, "This function can only be performed with a newer version of KVN.\n"
                                    "Installed version: 6.02.43\nMinimum required version: 6.02.44"));
        press(box, GDK_KEY_Return);
    });
    EXPECT_EQ(ask([] { return KvnCheckVersion(602044); }), 0);
}

TEST_F(embedded_scripts, without_the_window_nothing_is_done)
{
    EXPECT_EQ(ask([] { return KvnSelectScanner("17"); }), 0);
    // The exchange leaves a null pointer behind, so the fixture does not destroy the window a
    // second time.
    gtk_widget_destroy(std::exchange(window, nullptr));
    EXPECT_EQ(ask([] { return KvnSelectScanner("17"); }), 1);
    EXPECT_EQ(ask([] { return KvnSingleScan(); }), 1);
    EXPECT_EQ(ask([] { return KvnMsgBox("a"); }), 1);
    EXPECT_EQ(ask([] { return KvnGetScannerID(); }), "");
}

TEST_F(embedded_scripts, an_entry_runs_its_program_after_each_edit)
{
    GtkWidget *form = clv_script_from_mem(
        "item cfg_box main { item cfg_entry one { typ = \"exec\"; var = \"A\"; length = 2; prg_typ = 2;"
        "prg = \"function job() _ScriptSignalSend('', 'signal-test', 'x') end\"; } }",
        nullptr, "main", nullptr);
    gtk_container_add(GTK_CONTAINER(window), form);
    gtk_widget_show_all(window);
    GtkEntry *entry = GTK_ENTRY(find_all(window, GTK_TYPE_ENTRY).at(0));
    gtk_entry_set_text(entry, "1"); // too short
    gtk_entry_set_text(entry, "12");
    EXPECT_TRUE(wait_until([&] { return said == "x"; }));
    // The loop does not go back to the main loop between the edits. One more run may come from
    // "13" and one from "14" and "15" together, which with the first makes at most three.
    for (const char *text : {"13", "14", "15"}) // while it runs
        gtk_entry_set_text(entry, text);
    // The second run has to have spoken and the last one ended before the runs are counted.
    EXPECT_TRUE(wait_until([&] { return said.size() > 1 && !(activities() & ACTIVE_LUA); }));
    EXPECT_LE(said.size(), 3U) << "once for all that came while it ran";
}
