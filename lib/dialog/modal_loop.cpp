#include "dialog/modal_loop.h"

#include <algorithm>
#include <vector>

namespace
{

std::vector<modal_loop *> running;

GtkWidget *window_of(GtkWidget *widget)
{
    GtkWidget *top = widget ? gtk_widget_get_toplevel(widget) : nullptr;
    return top && GTK_IS_WINDOW(top) ? top : nullptr;
}

} // namespace

modal_loop::modal_loop(GtkWidget *window, GtkWidget *parent)
    : window_(window), parent_window_(window_of(parent)), loop_(g_main_loop_new(nullptr, FALSE))
{
    g_object_add_weak_pointer(G_OBJECT(window_), reinterpret_cast<gpointer *>(&window_));
    destroyed_ = g_signal_connect_swapped(window_, "destroy",
                                          G_CALLBACK(+[](modal_loop *loop) { loop->quit(); }), this);
    if (parent_window_ == window_)
        parent_window_ = nullptr;
    if (parent_window_) {
        g_object_add_weak_pointer(G_OBJECT(parent_window_), reinterpret_cast<gpointer *>(&parent_window_));
        gtk_window_set_transient_for(GTK_WINDOW(window_), GTK_WINDOW(parent_window_));
        gtk_window_set_destroy_with_parent(GTK_WINDOW(window_), TRUE);
        parent_was_modal_ = gtk_window_get_modal(GTK_WINDOW(parent_window_));
    }
    window_was_modal_ = gtk_window_get_modal(GTK_WINDOW(window_));
    gtk_window_set_modal(GTK_WINDOW(window_), TRUE);
    running.push_back(this);
}

modal_loop::~modal_loop()
{
    std::erase(running, this);
    g_main_loop_unref(loop_);
    if (window_) {
        g_signal_handler_disconnect(window_, destroyed_);
        gtk_window_set_modal(GTK_WINDOW(window_), window_was_modal_);
        g_object_remove_weak_pointer(G_OBJECT(window_), reinterpret_cast<gpointer *>(&window_));
    }
    if (parent_window_) {
        gtk_window_set_modal(GTK_WINDOW(parent_window_), parent_was_modal_);
        g_object_remove_weak_pointer(G_OBJECT(parent_window_), reinterpret_cast<gpointer *>(&parent_window_));
    }
}

void modal_loop::run()
{
    if (window_)
        g_main_loop_run(loop_);
}

void modal_loop::quit() { g_main_loop_quit(loop_); }

void modal_loop_quit_all()
{
    for (auto loop = running.rbegin(); loop != running.rend(); ++loop)
        (*loop)->quit();
}
