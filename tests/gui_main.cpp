#include "dialog/kvn_gtk.h"
#include "dialog/modal_loop.h"
#include "dialog/widget_class.h"
#include "platform/gui_call.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

#include <csignal>
#include <execinfo.h>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

// The main program of tests with windows: a display of their own, so that they see no other windows, and run
// where there is none.

namespace
{

class display
{
public:
    display()
    {
        int number[2];
        if (pipe(number) != 0)
            abort();
        server_ = fork();
        if (server_ == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            close(number[0]);
            const std::string out = std::to_string(number[1]);
            execlp("Xvfb", "Xvfb", "-displayfd", out.c_str(), "-screen", "0", "1280x800x24", "-nolisten",
                   "tcp", "-noreset", nullptr);
            _exit(127);
        }
        close(number[1]);
        std::string name = ":";
        char digit;
        while (read(number[0], &digit, 1) == 1 && digit != '\n')
            name += digit;
        close(number[0]);
        setenv("DISPLAY", name.c_str(), 1);
    }
    ~display()
    {
        do { // one that comes just before the server waits for us is lost
            kill(server_, SIGTERM);
            usleep(10'000);
        } while (waitpid(server_, nullptr, WNOHANG) == 0);
    }

private:
    pid_t server_;
};

// A window that waits for an answer which no test gives would wait for ever. Its end names it.
class patience : public testing::EmptyTestEventListener
{
    void OnTestStart(const testing::TestInfo &) override
    {
        gui_call_begin(); // the test before may have ended its program
        modal_loop_begin();
        signal(SIGALRM, [](int) {
            void *calls[64];
            backtrace_symbols_fd(calls, backtrace(calls, 64), STDERR_FILENO);
            signal(SIGALRM, SIG_DFL);
            raise(SIGALRM);
        });
        alarm(280); // ctest would end it at 300, without a word
        timer_ = g_timeout_add_seconds(270, name_windows, nullptr);
    }
    void OnTestEnd(const testing::TestInfo &) override
    {
        widgets_end();
        alarm(0);
        g_source_remove(timer_);
    }
    static gboolean name_windows(gpointer)
    {
        g_autoptr(GList) windows = gtk_window_list_toplevels();
        for (GList *each = windows; each; each = each->next)
            if (gtk_widget_get_mapped(GTK_WIDGET(each->data))) {
                fprintf(stderr, "Open: >%s<\n", gtk_window_get_title(GTK_WINDOW(each->data)));
                print_labels(GTK_WIDGET(each->data));
            }
        return TRUE;
    }
    static void print_labels(GtkWidget *widget)
    {
        if (GTK_IS_LABEL(widget) && gtk_widget_get_mapped(widget))
            fprintf(stderr, "    %s\n", gtk_label_get_text(GTK_LABEL(widget)));
        if (GTK_IS_CONTAINER(widget))
            gtk_container_foreach(
                GTK_CONTAINER(widget), [](GtkWidget *child, gpointer) { print_labels(child); }, nullptr);
    }

    guint timer_ = 0;
};

// What GTK complains of here may crash in front of a user. Others warn of what a machine lacks.
void complaint(const char *domain, GLogLevelFlags level, const char *text, gpointer)
{
    g_log_default_handler(domain, level, text, nullptr);
    const std::string_view from = domain ? domain : "";
    const bool is_widgets = from == "Gtk" || from == "Gdk" || from == "GLib-GObject";
    if (level & G_LOG_LEVEL_CRITICAL || (level & G_LOG_LEVEL_WARNING && is_widgets))
        ADD_FAILURE() << text;
}

} // namespace

int main(int argc, char **argv)
{
    testing::InitGoogleTest(&argc, argv);
    if (testing::GTEST_FLAG(list_tests))
        return RUN_ALL_TESTS();
    const temp_folder home; // choosers look around there, and notes of GTK stay out of the developer's own
    setenv("HOME", home.path().c_str(), 1);
    setenv("XDG_RUNTIME_DIR", home.path().c_str(), 1); // what it starts meets no program of his
    const display own;
    if (!kvn_gtk_init(&argc, &argv)) {
        fprintf(stderr, "There is no display. Is Xvfb installed?\n");
        return 1;
    }
    g_log_set_default_handler(complaint, nullptr);
    testing::UnitTest::GetInstance()->listeners().Append(new patience);
    return RUN_ALL_TESTS();
}
