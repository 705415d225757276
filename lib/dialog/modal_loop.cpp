/*
 * Runs nested GLib main loops, each bound to a window. The constructor sets the window above its
 * asker and enters the loop in `running`; run() blocks until quit() is called, be it by the owner,
 * by the window's "destroy" or by modal_loop_quit_all(). The destructor takes the loop out of the
 * list and restores the window's former modality. The list, the counter and `has_ended` are plain
 * globals without a lock, so loops must begin, end and be asked about on one thread.
 */
#include "dialog/modal_loop.h"

#include <algorithm>

namespace
{

// Borrowed pointers: each object enters itself when constructed and leaves when destroyed, so the
// last entry is the newest loop.
std::vector<modal_loop *> running;
size_t begun;
bool has_ended = false; // the program: nobody answers any more

// The window manager gives the keyboard to the window below one that closes. Where that closes, too, as after
// "Overwrite it?", it may choose any other window.
void pass_on_keyboard(GtkWidget *window)
{
    static const GtkWidget *heir = nullptr; // no more than its address: it may have gone
    static gint64 since;
    constexpr gint64 AT_ONCE = G_USEC_PER_SEC / 4;
    GtkWindow *const top = GTK_WINDOW(window), *const below = gtk_window_get_transient_for(top);
    // A question above a dialog above the main window: the question closes while active, so the
    // dialog becomes `heir`. If the dialog closes 50 ms later, before the keyboard has reached it,
    // it is not active but is the heir, and the main window is presented explicitly. After 250 ms
    // the inactive state is taken as the user's choice.
    const bool has_it = gtk_window_is_active(top) != FALSE, is_late = !has_it && window == heir;
    const gint64 now = g_get_monotonic_time();
    if (!below || !(has_it || (is_late && now - since < AT_ONCE)))
        return;
    heir = GTK_WIDGET(below);
    since = now;
    if (is_late && gtk_widget_get_visible(GTK_WIDGET(below)))
        gtk_window_present(below);
}

} // namespace

modal_loop::modal_loop(GtkWidget *window, GtkWidget *parent)
    : number_(++begun),
      window_(window),
      was_modal_(gtk_window_get_modal(GTK_WINDOW(window))),
      loop_(g_main_loop_new(nullptr, FALSE))
{
    // Sets window_ to null when the window goes, which the destructor, run() and window_gone()
    // rely on.
    g_object_add_weak_pointer(G_OBJECT(window_), reinterpret_cast<gpointer *>(&window_));
    destroyed_ = g_signal_connect_swapped(window_, "destroy",
                                          G_CALLBACK(+[](modal_loop *loop) { loop->quit(); }), this);
    const bool is_window = gtk_window_get_window_type(GTK_WINDOW(window)) == GTK_WINDOW_TOPLEVEL;
    GtkWidget *const above = parent ? gtk_widget_get_toplevel(parent) : nullptr;
    if (above && above != window_ && GTK_IS_WINDOW(above)) {
        gtk_window_set_transient_for(GTK_WINDOW(window_), GTK_WINDOW(above));
        gtk_window_set_destroy_with_parent(GTK_WINDOW(window_), TRUE);
        gtk_window_set_modal(GTK_WINDOW(window_), TRUE);
    } else if (is_window && gtk_grab_get_current()) { // else it could not be used
        gtk_window_set_modal(GTK_WINDOW(window_), TRUE);
    }
    static const char PASSES_ON[] = "kvn-passes-on-keyboard";
    if (!g_object_get_data(G_OBJECT(window_), PASSES_ON)) { // a dialog may run more than once
        g_object_set_data(G_OBJECT(window_), PASSES_ON, window_);
        // Captures the window and not `this`, because the handler stays on the window after this
        // loop has been destroyed.
        on_signal(window_, "unmap", [window] { pass_on_keyboard(window); });
    }
    if (GtkWindow *const below = gtk_window_get_transient_for(GTK_WINDOW(window_)); parent || below)
        asker_ = widget_life_of(parent ? parent : GTK_WIDGET(below));
    running.push_back(this);
}

modal_loop::~modal_loop()
{
    std::erase(running, this);
    g_main_loop_unref(loop_);
    if (!window_)
        return;
    // The handler holds `this`, so it must not outlive the loop on a window that lives on.
    g_signal_handler_disconnect(window_, destroyed_);
    gtk_window_set_modal(GTK_WINDOW(window_), was_modal_);
    g_object_remove_weak_pointer(G_OBJECT(window_), reinterpret_cast<gpointer *>(&window_));
}

bool modal_loop::run()
{
    const bool asks = window_ && gtk_widget_get_visible(window_); // else it waits for something to be done
    if (!done_ && !(has_ended && asks))                           // done while it was shown
        g_main_loop_run(loop_);
    return !asker_ || !is_over(*asker_);
}

void modal_loop::quit()
{
    // GLib forgets a quit that comes before g_main_loop_run, so `done_` keeps it and run() returns
    // at once.
    done_ = true;
    g_main_loop_quit(loop_);
}

std::vector<GtkWidget *> modal_loop_windows()
{
    std::vector<GtkWidget *> windows;
    for (const modal_loop *const loop : running)
        windows.push_back(loop->window());
    return windows;
}

static const char SHOWS_WORK[] = "kvn-shows-work";

bool modal_loop_asks()
{
    return std::ranges::any_of(running, [](const modal_loop *loop) {
        return loop->window() && gtk_widget_get_visible(loop->window()) &&
               !g_object_get_data(G_OBJECT(loop->window()), SHOWS_WORK);
    });
}

void modal_loop_shows_work(GtkWidget *window, bool does)
{
    g_object_set_data(G_OBJECT(window), SHOWS_WORK, does ? window : nullptr);
}

size_t modal_loops_begun() { return begun; }

size_t modal_loop_newest() { return running.empty() ? 0 : running.back()->number(); }

void modal_loop_begin() { has_ended = false; }

void modal_loop_quit_all()
{
    has_ended = true;
    // quit() only marks a loop as done. The entries stay in `running` until their owners return,
    // so the iteration stays valid.
    for (auto loop = running.rbegin(); loop != running.rend(); ++loop)
        (*loop)->quit();
}
