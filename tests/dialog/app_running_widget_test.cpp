/*
 * Lets two later starts of a program meet the first, one while its window exists and one after it
 * is destroyed. Both must find the program running.
 */
#include "commands/app_running.h"
#include "dialog/app_running_widget.h"
#include "temp_folder.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

TEST(app_running_widget, comes_to_the_front_while_it_exists)
{
    const temp_folder folder;
    setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1);
    int turn[2];
    ASSERT_EQ(pipe(turn), 0);
    // Two later starts of the same program.
    pid_t starts[2];
    // Forked before the parent calls app_running, so that the parent is the first to run.
    for (pid_t &start : starts) {
        start = fork();
        if (start > 0)
            continue;
        close(turn[1]); // it ends with the test, whatever happens there
        char byte;
        _exit(read(turn[0], &byte, 1) == 1 && app_running("ClvKorvane", true) ? 0 : 1);
    }
    ASSERT_FALSE(app_running("ClvKorvane", true));
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL); // not shown yet
    set_app_running_widget(window);
    for (const bool exists : {true, false}) {
        // One byte wakes one child, so the starts come one after the other.
        ASSERT_EQ(write(turn[1], "", 1), 1);
        int status;
        ASSERT_GT(wait(&status), 0);
        EXPECT_EQ(status, 0);
        // The request of the other process arrives through the main loop.
        while (g_main_context_iteration(nullptr, FALSE)) {
        }
        if (exists) {
            EXPECT_TRUE(gtk_widget_get_visible(window));
            gtk_widget_destroy(window);
        }
    }
}
