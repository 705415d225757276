// The user management with two thousand users, until its window has been drawn. Beside it the login.

#include "config/kvn_env.h"
#include "dialog/clv_dialog.h"
#include "dialog/kvn_gtk.h"
#include "platform/gui_call.h"
#include "temp_folder.h"
#include "user-windows/clv_login.h"
#include "user-windows/clv_user_list_dialog.h"
#include "users/user_list.h"

#include <benchmark/benchmark.h>

namespace
{

// Resets the global KVN_ENV and points it to a user list in a temporary folder. The object must
// outlive the windows that read that list, and two of them at once would overwrite each other's
// settings.
struct installation {
    installation()
    {
        KVN_ENV = {};
        KVN_ENV.file_dst_user_list = folder / "user-list";
        user_list list;
        // Names run from anna.smith0 to anna.smith1999, so none occurs twice.
        for (int i = 0; i < 2000; ++i)
            list.users.push_back({.name = "anna.smith" + std::to_string(i), .enabled = true});
        user_list_write(KVN_ENV.file_dst_user_list.c_str(), {}, list);
    }
    const temp_folder folder;
};

void draw()
{
    while (gtk_events_pending())
        gtk_main_iteration();
}

// Reading the list, building the dialog and drawing it are timed in each round; destroying it is
// not.
void user_management(benchmark::State &state)
{
    const installation own;
    for (auto _ : state) {
        GtkWidget *dialog = clv_user_list_dialog_new();
        clv_user_list_dialog_set_user_files(dialog, nullptr, KVN_ENV.file_dst_user_list.c_str());
        gtk_widget_show(dialog);
        draw();
        state.PauseTiming();
        gtk_widget_destroy(dialog);
        state.ResumeTiming();
    }
}
BENCHMARK(user_management)->Unit(benchmark::kMillisecond);

void login(benchmark::State &state)
{
    const installation own;
    for (auto _ : state) {
        // Has to be posted before clv_login, which holds this thread until its dialog is quit. The
        // low priority ranks behind GTK's own redraws.
        gui_post(
            [] {
                draw();
                GList *windows = gtk_window_list_toplevels();
                // Ends each open dialog of this type as if cancelled, which lets clv_login return
                // and the round finish.
                for (GList *each = windows; each; each = each->next)
                    if (CLV_IS_DIALOG(each->data))
                        clv_dialog_quit(GTK_WIDGET(each->data), LOGIN_CANCELLED);
                // Only the list is ours to free; the windows in it are not.
                g_list_free(windows);
            },
            G_PRIORITY_LOW);
        clv_login(nullptr, LOGIN_MAY_CANCEL);
    }
}
BENCHMARK(login)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char **argv)
{
    if (!kvn_gtk_init(&argc, &argv))
        return fprintf(stderr, "bench-users: there is no display\n"), 1;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
