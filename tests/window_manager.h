#pragma once

#include "dialog/user.h"

#include <csignal>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

// The window manager of a test, as users have one: it decides which window lies in front and has the
// keyboard.
class window_manager
{
public:
    window_manager()
    {
        process_ = fork();
        if (process_ == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            execlp("openbox", "openbox", "--sm-disable", nullptr);
            _exit(127);
        }
        // It is ready when it gives the keyboard to a window that opens.
        for (bool is_ready = false; !is_ready;) {
            if (waitpid(process_, nullptr, WNOHANG) != 0)
                throw std::runtime_error("openbox did not start");
            GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
            gtk_widget_show(window);
            const gint64 end = g_get_monotonic_time() + G_USEC_PER_SEC / 10;
            is_ready =
                wait_until([window, end] { return is_in_front(window) || g_get_monotonic_time() > end; }) &&
                is_in_front(window);
            gtk_widget_destroy(window);
        }
    }
    ~window_manager()
    {
        kill(process_, SIGKILL);
        waitpid(process_, nullptr, 0);
    }
    window_manager(const window_manager &) = delete;
    window_manager &operator=(const window_manager &) = delete;

    // Users see it, and their keys come to it.
    static bool is_in_front(GtkWidget *window) { return gtk_window_is_active(GTK_WINDOW(window)); }
    static bool comes_to_front(GtkWidget *window)
    {
        return wait_until([window] { return is_in_front(window); });
    }

private:
    pid_t process_;
};
