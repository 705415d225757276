/*
 * Runs work on a background thread while a nested main loop keeps the GUI alive, with a hidden
 * window holding the grab.
 */
#include "dialog/wait_for.h"

#include "dialog/modal_loop.h"
#include "dialog/widget_class.h"
#include "platform/worker.h"

#include <gdk/gdkkeysyms.h>

bool wait_for(const std::function<void(const std::stop_token &stop)> &work)
{
    if (!g_main_context_is_owner(nullptr)) {
        // An empty token can never be asked to stop, so the answer here is true.
        work({});
        return true;
    }
    GtkWidget *shield = gtk_window_new(GTK_WINDOW_POPUP); // never shown; it takes all input away
    gtk_widget_realize(shield);
    std::stop_source stop;
    bool has_ended = false, done = false;
    {
        modal_loop loop(shield, nullptr);
        worker background;
        on_event(shield, "key-press-event", [&](GdkEvent *event) {
            if (event->key.keyval == GDK_KEY_Escape)
                stop.request_stop();
            return true;
        });
        background.run([&](const std::stop_token &) { return work(stop.get_token()), true; },
                       [&](bool is_done) {
                           has_ended = true;
                           // Once Escape was pressed the result is false, even if the work still
                           // reached its end.
                           done = is_done && !stop.stop_requested();
                           loop.quit();
                       });
        gtk_grab_add(shield);
        loop.run();
        stop.request_stop(); // the program ends
        // The loop can end before the work does. The work and its callbacks use variables of this
        // function, so it must not return earlier.
        while (!has_ended)
            g_main_context_iteration(nullptr, TRUE);
        gtk_grab_remove(shield);
    }
    gtk_widget_destroy(shield);
    return done;
}
