#include "dialog/wait_for.h"

#include "dialog/modal_loop.h"
#include "dialog/widget_class.h"
#include "platform/worker.h"

#include <gdk/gdkkeysyms.h>

bool wait_for(const std::function<void(const std::stop_token &stop)> &work)
{
    if (!g_main_context_is_owner(nullptr)) {
        work({});
        return true;
    }
    GtkWidget *shield = gtk_window_new(GTK_WINDOW_POPUP); // never shown; it takes all input away
    gtk_widget_realize(shield);
    bool done = false;
    {
        modal_loop loop(shield, nullptr);
        worker background; // its end stops the work
        on_event(shield, "key-press-event", [&](GdkEvent *event) {
            if (event->key.keyval == GDK_KEY_Escape)
                loop.quit();
            return true;
        });
        background.run([&work](const std::stop_token &stop) { return work(stop), true; },
                       [&](bool is_done) {
                           done = is_done;
                           loop.quit();
                       });
        gtk_grab_add(shield);
        loop.run();
        gtk_grab_remove(shield);
    }
    gtk_widget_destroy(shield);
    return done;
}
