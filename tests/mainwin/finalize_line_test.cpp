/*
 * Follows finalize jobs that another program works on and checks the one line of text that the
 * main window shows about them. give() lays down the marker file of a job and hands the job to the
 * line. The tests then play the other program by changing markers and writing a position, and
 * says() waits until the line has caught up.
 */
#include "mainwin/finalize_line.h"

#include "../dialog/user.h"
#include "config/global_prop.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_home.h"
#include "script/signal_call.h"

namespace
{

class finalize_lines : public finalize_home
{
protected:
    finalize_lines() { global_prop.finalize_enabled = false; } // another program has the queue
    ~finalize_lines() override { gtk_widget_destroy(top); }

    void give(const std::string &id)
    {
        home.file("finalize/" + id + ".finalize-new", "");
        finalize_job_request request;
        request.job_id = id;
        request.job_name = "Box " + id;
        request.capture_path = home / (id + "/c");
        finalize_line_follow(line, request);
    }
    // Empty: nothing is to be seen.
    std::string text() const
    {
        GtkWidget *label = find_widget(line, [](GtkWidget *one) { return GTK_IS_LABEL(one); });
        return gtk_widget_get_visible(line) ? gtk_label_get_text(GTK_LABEL(label)) : "";
    }
    bool says(const std::string &expected) const
    {
        // After the wait the text is compared once more, so that a failure prints what the line
        // really said.
        const bool is = wait_for([&] { return text() == expected; });
        EXPECT_EQ(text(), expected);
        return is;
    }

    GtkWidget *const top = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const line = finalize_line_new();
};

} // namespace

TEST_F(finalize_lines, tell_how_jobs_of_another_program_are_doing_until_the_user_goes_on)
{
    gtk_container_add(GTK_CONTAINER(top), line);
    give("1");
    EXPECT_TRUE(says("Finalize: Wait  ·  Box 1"));
    give("2");
    ASSERT_EQ(finalize_marker_change("1", MARKER_NEW, MARKER_JOB), 0);
    std::filesystem::create_directories(home / "1/c");
    // The file is 200 bytes long and the position is 90, which makes the 45 % expected below.
    finalize_write_pos(home.file("1/c/finalize.job", std::string(200, ' ')).c_str(), 90);
    EXPECT_TRUE(says("Finalize: Running 45 %  ·  Box 1"));

    ASSERT_EQ(finalize_marker_change("1", MARKER_JOB, MARKER_ERROR), 0);
    ASSERT_EQ(finalize_marker_change("2", MARKER_NEW, MARKER_READY), 0);
    // Box 2 is ready by now, but the error of Box 1 takes precedence. Going on does not clear it
    // either: it takes the signal that presents the finalize jobs. A success, as with Box 3, goes
    // when the user goes on.
    EXPECT_TRUE(says("Finalize: Error  ·  Box 1"));
    finalize_line_go_on(line);
    EXPECT_EQ(text(), "Finalize: Error  ·  Box 1") << "nobody has looked at it yet";
    kvn_script_signal_send("signal-finalize-present");
    EXPECT_EQ(text(), "");

    give("3");
    ASSERT_EQ(finalize_marker_change("3", MARKER_NEW, MARKER_READY), 0);
    EXPECT_TRUE(says("Finalized  ·  Box 3"));
    finalize_line_go_on(line);
    EXPECT_EQ(text(), "");
}
