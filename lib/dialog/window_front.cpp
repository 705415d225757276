#include "dialog/window_front.h"

#include "dialog/widget_class.h"

#include <gdk/gdkx.h>

#include <algorithm>
#include <vector>

namespace
{

std::vector<GtkWidget *> shown;        // the newest is the last one
std::vector<GtkWidget *> full_screens; // those of them that fill the screen

bool stands_above(GtkWindow *window, GtkWidget *other)
{
    while (window && GTK_WIDGET(window) != other)
        window = gtk_window_get_transient_for(window);
    return window != nullptr;
}

// It takes all keys and clicks: whatever opens gets its own only above it. What comes by itself leaves them
// there, but is seen only above a page on the whole screen. Null: no such window.
GtkWidget *to_stand_above(GtkWidget *window)
{
    const bool takes_keys = gtk_window_get_focus_on_map(GTK_WINDOW(window)) != FALSE;
    const auto older = std::make_reverse_iterator(std::ranges::find(shown, window));
    const auto found = std::find_if(older, shown.rend(), [&](GtkWidget *each) {
        return gtk_window_get_modal(GTK_WINDOW(each)) &&
               (takes_keys || std::ranges::count(full_screens, each)) &&
               !stands_above(GTK_WINDOW(each), window);
    });
    return found == shown.rend() ? nullptr : *found;
}

constexpr char LIFTED[] = "kvn-lifted"; // it is modal only to have its keys above another one

// Or is one: its keys are no commands for the pages.
bool stands_above_question(GtkWindow *window)
{
    for (; window; window = gtk_window_get_transient_for(window))
        if (gtk_window_get_modal(window) && !g_object_get_data(G_OBJECT(window), LIFTED) &&
            !std::ranges::count(full_screens, GTK_WIDGET(window)))
            return true;
    return false;
}

void put_in_front(GtkWidget *window)
{
    GtkWidget *const below = to_stand_above(window);
    GtkWindow *const top = GTK_WINDOW(window), *const own = gtk_window_get_transient_for(top);
    if (!below || stands_above(top, below))
        return;
    // Comes before GTK, which would close the window, too.
    on_signal(below, "hide",
              unless_gone(window, [=, was_modal = gtk_window_get_modal(top),
                                   its = own ? widget_life_of(GTK_WIDGET(own)) : nullptr] {
                  if (gtk_window_get_transient_for(top) != GTK_WINDOW(below))
                      return;
                  gtk_window_set_transient_for(
                      top, its && !is_over(*its) ? own : gtk_window_get_transient_for(GTK_WINDOW(below)));
                  gtk_window_set_modal(top, was_modal);
                  g_object_set_data(G_OBJECT(top), LIFTED, nullptr);
                  put_in_front(window); // another one may still wait
              }));
    if (!gtk_window_get_modal(top))
        g_object_set_data(G_OBJECT(top), LIFTED, top);
    gtk_window_set_transient_for(top, GTK_WINDOW(below));
    gtk_window_set_modal(top, TRUE);
    // One that is there already may lie behind: window managers look only at those that come.
    if (GdkWindow *const there = gtk_widget_get_mapped(window) ? gtk_widget_get_window(window) : nullptr) {
        gdk_window_withdraw(there);
        gdk_window_show(there);
    }
}

void come(GtkWidget *window)
{
    shown.push_back(window);
    put_in_front(window);
}

GQuark always_key()
{
    static const GQuark key = g_quark_from_static_string("kvn-works-always");
    return key;
}

// Of another window than the one that waits, which has got the click.
GtkWidget *always_at(const GdkEventButton &click)
{
    gpointer at = nullptr;
    gdk_window_get_user_data(click.window, &at);
    for (GtkWidget *each = GTK_WIDGET(at); each; each = gtk_widget_get_parent(each))
        if (g_object_get_qdata(G_OBJECT(each), always_key()))
            return gtk_widget_is_sensitive(each) && GTK_IS_BUTTON(at) ? GTK_WIDGET(at) : nullptr;
    return nullptr;
}

// A key that is held down acts only in the window in which it was pressed: it would answer the next question,
// too, or begin a scan with the Return that has named the job.
gint drop_held(GtkWidget *, GdkEventKey *key, gpointer)
{
    constexpr guint32 LATEST = 1000; // ms after which none repeats: another program was told of its release
    static struct {
        guint16 key;
        guint32 time;
        XID window;
    } held;
    const XID window = GDK_WINDOW_XID(gdk_window_get_toplevel(key->window));
    if (key->type == GDK_KEY_PRESS && key->hardware_keycode == held.key && key->time - held.time < LATEST) {
        held.time = key->time;
        return window != held.window;
    }
    held = {key->type == GDK_KEY_PRESS ? key->hardware_keycode : guint16{}, key->time, window};
    return FALSE;
}

} // namespace

void window_front_always(GtkWidget *button) { g_object_set_qdata(G_OBJECT(button), always_key(), button); }

void window_fill_screen(GtkWidget *window, GtkWidget *widget)
{
    GtkWidget *const below = gtk_widget_get_toplevel(widget);
    GdkScreen *const screen = gtk_widget_get_screen(widget);
    GdkRectangle all = {0, 0, gdk_screen_get_width(screen), gdk_screen_get_height(screen)};
    if (gtk_widget_is_toplevel(below)) {
        gtk_window_set_transient_for(GTK_WINDOW(window), GTK_WINDOW(below));
        if (GdkWindow *const shown = gtk_widget_get_window(below))
            gdk_screen_get_monitor_geometry(screen, gdk_screen_get_monitor_at_window(screen, shown), &all);
    }
    gtk_window_set_modal(GTK_WINDOW(window), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(window), all.width, all.height); // no window manager: as good
    gtk_window_fullscreen(GTK_WINDOW(window));
    gtk_widget_show(window);
    full_screens.push_back(window);
    on_signal(window, "destroy", [window] { std::erase(full_screens, window); });
}

bool window_shares_keys(GtkWidget *window)
{
    return g_object_get_data(G_OBJECT(window), LIFTED) && !stands_above_question(GTK_WINDOW(window));
}

void window_present(GtkWidget *window)
{
    gtk_window_set_focus_on_map(GTK_WINDOW(window), TRUE); // it may have come by itself before
    if (std::erase(shown, window))                         // as if it opened now
        come(window);
    gtk_window_present(GTK_WINDOW(window));
}

void window_to_front(GtkWidget *window)
{
    gtk_widget_realize(window);
    // Window managers let come to the front what the user has asked for last: that is now.
    gtk_window_present_with_time(GTK_WINDOW(window), gdk_x11_get_server_time(gtk_widget_get_window(window)));
}

void window_front_init()
{
    gtk_key_snooper_install(drop_held, nullptr);
    GtkWidgetClass *const klass = GTK_WIDGET_CLASS(g_type_class_ref(GTK_TYPE_WINDOW));
    static const auto show = klass->show;
    static const auto hide = klass->hide;
    klass->show = [](GtkWidget *window) {
        if (gtk_window_get_window_type(GTK_WINDOW(window)) == GTK_WINDOW_TOPLEVEL)
            come(window);
        show(window);
    };
    klass->hide = [](GtkWidget *window) {
        std::erase(shown, window);
        hide(window);
        if (!g_object_get_data(G_OBJECT(window), LIFTED))
            return;
        g_object_set_data(G_OBJECT(window), LIFTED, nullptr); // next time it may come by itself: without keys
        gtk_window_set_modal(GTK_WINDOW(window), FALSE);
        if (GtkWindow *const below = gtk_window_get_transient_for(GTK_WINDOW(window)))
            gtk_window_set_transient_for(GTK_WINDOW(window), gtk_window_get_transient_for(below));
    };
    // Clicks on a window that waits come to the one that it waits for, which may lie behind it.
    klass->button_press_event = [](GtkWidget *window, GdkEventButton *event) -> gboolean {
        if (gdk_window_get_toplevel(event->window) == gtk_widget_get_window(window))
            return FALSE;
        if (GtkWidget *const button = always_at(*event))
            gtk_button_clicked(GTK_BUTTON(button));
        else if (gtk_window_get_window_type(GTK_WINDOW(window)) == GTK_WINDOW_TOPLEVEL)
            window_to_front(window);
        return FALSE;
    };
    static const auto press_key = klass->key_press_event;
    klass->key_press_event = [](GtkWidget *window, GdkEventKey *key) -> gboolean {
        return press_key(window, key) || (window_unused_key && !stands_above_question(GTK_WINDOW(window)) &&
                                          window_unused_key(window, *key));
    };
}
