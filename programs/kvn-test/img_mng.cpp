/*
 * Shows the image manager above a status bar in a window of its own and runs the GTK loop for it.
 * Keys reach the manager through press, while script signals can close the window or tell of a new
 * job. The widgets and their handlers are in place before the script signals start, and the ready
 * state is set before the job is announced. The first argument serves both as window title and as
 * job folder.
 */
#include "test_row.h"

#include "commands/app_running.h"
#include "dialog/clv_status.h"
#include "dialog/kvn_gtk.h"
#include "foundation/log.h"
#include "img-window/clv_img_mng.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "script/script_state.h"
#include "script/signal_command.h"

#include <gdk/gdkkeysyms.h>

// The image manager on the folder of a job. While the main program does not run, kvn-remote can send it all
// of its commands.

namespace
{

// A name that is typed needs most of the keys itself.
bool press(GtkWidget *window, GtkWidget *manager, const GdkEventKey &key)
{
    // Text views are asked for apart because they do not implement GtkEditable. Without a focus
    // widget both tests are false.
    const bool is_typing = GTK_IS_EDITABLE(gtk_window_get_focus(GTK_WINDOW(window))) ||
                           GTK_IS_TEXT_VIEW(gtk_window_get_focus(GTK_WINDOW(window)));
    // While the manager is busy no key reaches it, not even the page keys.
    if (clv_img_mng_busy(manager))
        return false;
    // The page keys come before the test for typing, so they work while a name is typed. Home,
    // End, the arrows and Delete come after it, because a text field needs them for its cursor and
    // its text.
    switch (key.keyval) {
    case GDK_KEY_Page_Up: return clv_img_mng_move_forward(manager, 0), true;
    case GDK_KEY_Page_Down: return clv_img_mng_move_back(manager, 0), true;
    }
    if (is_typing)
        return false;
    switch (key.keyval) {
    case GDK_KEY_Home: return clv_img_mng_move_pos1(manager), true;
    case GDK_KEY_End: return clv_img_mng_move_end(manager), true;
    case GDK_KEY_Left: return clv_img_mng_move_back(manager, 1), true;
    case GDK_KEY_Right: return clv_img_mng_move_forward(manager, 1), true;
    case GDK_KEY_Delete: return clv_img_mng_del(manager, true), true;
    }
    return false;
}

} // namespace

int main_img_mng(int argc, char **argv)
{
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const box = gtk_vbox_new(FALSE, 2),
                     *const manager = clv_img_mng_new(2, 2), *const status = clv_status_new();
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    gtk_window_set_position(GTK_WINDOW(window), GTK_WIN_POS_CENTER);
    gtk_window_set_title(GTK_WINDOW(window), argc > 1 ? argv[1] : "img-mng");
    gtk_container_add(GTK_CONTAINER(window), box);
    gtk_box_pack_start(GTK_BOX(box), manager, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(box), status, FALSE, TRUE, 0);
    clv_status_set_app(status, STATUS_APP_KVN);
    on_event(window, "key-press-event", [=](GdkEvent *event) { return press(window, manager, event->key); });
    // The destroy handler holds a reference to this local, so it has to outlive the window's
    // signals.
    bool is_closed = false;
    on_signal(window, "destroy", [&is_closed] {
        is_closed = true;
        misc_destroy();
    });
    // The window comes last, so it appears with its content already visible.
    for (GtkWidget *const widget : {manager, status, box, window})
        gtk_widget_show(widget);

    kvn_script_signal_init();
    script_signal_set_default_state(STATE_SCAN_READY); // or many buttons would wait for it
    kvn_script_change_state_by_id(nullptr, STATE_SCAN_READY);
    kvn_script_signal_follow(window, {{"signal-kvn-exit", [window] { gtk_widget_destroy(window); }}});
    if (!app_running("ClvKorvane", false))
        app_running_set_raise([window] { gtk_window_present(GTK_WINDOW(window)); });
    // The path is set before the signal goes out, so a receiver that asks for it gets the new job.
    if (argc > 1) {
        script_module_set_job_capture_path(argv[1]);
        kvn_script_signal_send("signal-kvn-job-changed");
    }
    // If the window is already destroyed, its handler has run, and no later closing could end a
    // loop started now.
    if (!is_closed) // a message about the job may have been on show for long
        kvn_gtk_main();
    LogPrint(LOG_TIME, "exit (img_mng_delete_event)\n");
    return 0;
}
