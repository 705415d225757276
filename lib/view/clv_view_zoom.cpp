/*
 * Turns buttons, wheel and keys into zoom steps and moves of the drawing, and lets the view's
 * content fill the screen. Zoom requests meet in clv_view::zoom(), which looks the step up in
 * ZOOMS, sets a fit or a scale and then marks the button in the bar. For the whole screen the
 * content widget itself is moved into another window and back, with fit and scale stored on the
 * way in and restored on the way out. The window carries a pointer to the view it currently shows,
 * so it can pass from one view to the next without closing.
 */
#include "dialog/clv_ask.h"
#include "dialog/full_screen.h"
#include "dialog/icon.h"
#include "dialog/window_front.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "script/clv_var_box.h"
#include "script/signal_call.h"
#include "script/signal_widgets.h"
#include "view/clv_view_members.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <initializer_list>

// Zoom, keys, wheel, and the whole screen.

// ---- zoom ----

namespace
{

constexpr double SMALLEST = 32; // pixels of the image for one of the window; the largest is one for one

struct zoom_info {
    zoom_step step;
    const char *control; // of the bar at the top
    int fit;             // clv_fit
};
// Every step and fit in use needs a row, because zoom() and show_zoom() take what they find
// without a check. FIT_ZOOM stands in several rows, so a search by fit alone would stop at
// ZOOM_IN; callers handle it apart.
constexpr zoom_info ZOOMS[] = {
    {ZOOM_IN, "tool-top:zoom_plus", FIT_ZOOM},        {ZOOM_OUT, "tool-top:zoom_minus", FIT_ZOOM},
    {ZOOM_ORIGINAL, "tool-top:zoom121", FIT_ZOOM},    {ZOOM_WINDOW, "tool-top:fit_to_window", FIT_WINDOW},
    {ZOOM_WIDTH, "tool-top:fit_to_width", FIT_WIDTH}, {ZOOM_HEIGHT, "tool-top:fit_to_height", FIT_HEIGHT},
};

constexpr char ITS_VIEW[] = "kvn-view"; // of a window that fills the screen

// The next of 1, 2, 4 ... 32 from what is on show, also where that was fitted to the window.
double next_scale(double now, zoom_step step)
{
    // A smaller scale is a larger picture. From a fitted 3, zooming in gives 2 and zooming out
    // gives 4; from 4 they give 2 and 8. The one percent makes a scale of 2.01 count as 2, so that
    // a step from it goes to 1 and not to a barely different 2. The result stays within 1 and
    // SMALLEST.
    double scale = 1;
    if (step == ZOOM_IN)
        while (scale * 2 < now * 0.99)
            scale *= 2;
    if (step == ZOOM_OUT)
        while (scale < now * 1.01 && scale < SMALLEST)
            scale *= 2;
    return scale;
}

} // namespace

// Besides answering, it tells the user or the log why not, so call it only when a zoom is really
// wanted.
bool clv_view::may_zoom()
{
    if (scan_active)
        clv_status_msg(content, icon_get("dlg_info"), lang_get_string("view", "Scan in progress"));
    else if (page.lock_reload)
        LogPrint(LOG_TIME, "clv_view: WARNING: reload image not allowed\n");
    return !scan_active && !page.lock_reload;
}

// Returns false if nothing was changed, and then the bar keeps its mark. A fit needs neither an
// image nor may_zoom(), as no reload is asked for here; a step in or out needs a scale on show to
// start from.
bool clv_view::zoom(zoom_step step, const screen_point *at)
{
    if (is_gone(self))
        return false;
    const zoom_info &info = *std::ranges::find(ZOOMS, step, &zoom_info::step);
    if (info.fit != FIT_ZOOM) {
        clv_draw_set_fit(draw, info.fit);
    } else {
        const bool is_step = step != ZOOM_ORIGINAL; // from what is there
        // The image is checked first, so that an empty view gives no message about a scan.
        if ((is_step && !clv_draw_get_image(draw)) || !may_zoom())
            return false;
        clv_draw_set_scale(draw, next_scale(clv_draw_get_space(draw).scale, step), at);
        clv_view_reload(self, VIEW_IMAGE); // what is there shows until it has come
    }
    show_control(info.control, UPDATE_VALUE, "active");
    return true;
}

// By what is on show, where nobody has pressed a button here.
void clv_view::show_zoom()
{
    const int fit = clv_draw_get_fit(draw);
    // Any scale above 1 is shown as zoomed out, however it was reached; the button for zooming in
    // is never marked from here.
    const zoom_step zoomed = clv_draw_get_space(draw).scale > 1 ? ZOOM_OUT : ZOOM_ORIGINAL;
    const zoom_info &info = fit == FIT_ZOOM ? *std::ranges::find(ZOOMS, zoomed, &zoom_info::step)
                                            : *std::ranges::find(ZOOMS, fit, &zoom_info::fit);
    if (!is_gone(self))
        show_control(info.control, UPDATE_VALUE, "active");
}

bool clv_view_zoom_plus(GtkWidget *view) { return view_of(view).zoom(ZOOM_IN); }
bool clv_view_zoom_org(GtkWidget *view) { return view_of(view).zoom(ZOOM_ORIGINAL); }
bool clv_view_zoom_minus(GtkWidget *view) { return view_of(view).zoom(ZOOM_OUT); }
bool clv_view_zoom_x_fit(GtkWidget *view) { return view_of(view).zoom(ZOOM_WIDTH); }
bool clv_view_zoom_y_fit(GtkWidget *view) { return view_of(view).zoom(ZOOM_HEIGHT); }
bool clv_view_zoom_full_fit(GtkWidget *view) { return view_of(view).zoom(ZOOM_WINDOW); }

void clv_view_set_fit(GtkWidget *view, int fit)
{
    // FIT_ZOOM names no scale, so it becomes one for one, as does a fit that is not in the table.
    const auto *const info = std::ranges::find(ZOOMS, fit, &zoom_info::fit);
    view_of(view).zoom(info == std::end(ZOOMS) || fit == FIT_ZOOM ? ZOOM_ORIGINAL : info->step);
}

// ---- the wheel ----

bool clv_view::scroll(const GdkEventScroll &event)
{
    const bool is_up = event.direction == GDK_SCROLL_UP;
    // Other directions, such as sideways, are left to whoever handles the event next.
    if (!is_up && event.direction != GDK_SCROLL_DOWN)
        return false;
    const screen_point at{event.x, event.y};
    // With several modifiers held the first match counts: Ctrl before Alt before Shift. Only the
    // zoom uses the place of the pointer.
    if (event.state & GDK_CONTROL_MASK)
        zoom(is_up ? ZOOM_IN : ZOOM_OUT, &at);
    else if (event.state & GDK_MOD1_MASK)
        kvn_script_signal_send(is_up ? "signal-img-mng-image-back" : "signal-img-mng-image-forward");
    else if (event.state & GDK_SHIFT_MASK)
        (is_up ? clv_draw_move_left : clv_draw_move_right)(draw);
    else
        (is_up ? clv_draw_move_up : clv_draw_move_down)(draw);
    return true;
}

// ---- keys ----

namespace
{

struct view_key {
    void (*run)(clv_view &view);
    guint keys[2]; // 0: none
    guint modifiers;
};

template <zoom_step step>
void zoom_by_key(clv_view &view)
{
    view.zoom(step);
}
template <void (*move)(GtkWidget *)>
void move_by_key(clv_view &view)
{
    move(view.draw);
}

constexpr guint CTRL = GDK_CONTROL_MASK, CTRL_ALT = GDK_CONTROL_MASK | GDK_MOD1_MASK;
// Most zoom and arrow actions appear twice, because key_pressed() lets the form with Ctrl and Alt
// through even while a text field has the focus. The keypad rows name two keys each, as a key of
// the pad sends another value when Num Lock is off.
constexpr view_key KEYS[] = {
    {zoom_by_key<ZOOM_IN>, {GDK_KEY_KP_Add}, 0},
    {zoom_by_key<ZOOM_IN>, {GDK_KEY_KP_Add}, CTRL_ALT},
    {zoom_by_key<ZOOM_ORIGINAL>, {GDK_KEY_KP_Divide}, 0},
    {zoom_by_key<ZOOM_ORIGINAL>, {GDK_KEY_KP_Divide}, CTRL_ALT},
    {zoom_by_key<ZOOM_OUT>, {GDK_KEY_KP_Subtract}, 0},
    {zoom_by_key<ZOOM_OUT>, {GDK_KEY_KP_Subtract}, CTRL_ALT},
    {zoom_by_key<ZOOM_WIDTH>, {GDK_KEY_w}, 0},
    {zoom_by_key<ZOOM_WIDTH>, {GDK_KEY_w}, CTRL_ALT},
    {zoom_by_key<ZOOM_HEIGHT>, {GDK_KEY_h}, 0},
    {zoom_by_key<ZOOM_HEIGHT>, {GDK_KEY_h}, CTRL_ALT},
    {zoom_by_key<ZOOM_WINDOW>, {GDK_KEY_f}, 0},
    {zoom_by_key<ZOOM_WINDOW>, {GDK_KEY_f}, CTRL_ALT},
    {move_by_key<clv_draw_move_left>, {GDK_KEY_Left}, CTRL},
    {move_by_key<clv_draw_move_left>, {GDK_KEY_Left}, CTRL_ALT},
    {move_by_key<clv_draw_move_left>, {GDK_KEY_KP_4, GDK_KEY_KP_Left}, 0},
    {move_by_key<clv_draw_move_right>, {GDK_KEY_Right}, CTRL},
    {move_by_key<clv_draw_move_right>, {GDK_KEY_Right}, CTRL_ALT},
    {move_by_key<clv_draw_move_right>, {GDK_KEY_KP_6, GDK_KEY_KP_Right}, 0},
    {move_by_key<clv_draw_move_up>, {GDK_KEY_Up}, CTRL},
    {move_by_key<clv_draw_move_up>, {GDK_KEY_Up}, CTRL_ALT},
    {move_by_key<clv_draw_move_up>, {GDK_KEY_KP_8, GDK_KEY_KP_Up}, 0},
    {move_by_key<clv_draw_move_down>, {GDK_KEY_Down}, CTRL},
    {move_by_key<clv_draw_move_down>, {GDK_KEY_Down}, CTRL_ALT},
    {move_by_key<clv_draw_move_down>, {GDK_KEY_KP_2, GDK_KEY_KP_Down}, 0},
    {move_by_key<clv_draw_move_left_top>, {GDK_KEY_KP_7, GDK_KEY_KP_Home}, 0},
    {move_by_key<clv_draw_move_right_top>, {GDK_KEY_KP_9, GDK_KEY_KP_Page_Up}, 0},
    {move_by_key<clv_draw_move_left_button>, {GDK_KEY_KP_1, GDK_KEY_KP_End}, 0},
    {move_by_key<clv_draw_move_right_button>, {GDK_KEY_KP_3, GDK_KEY_KP_Page_Down}, 0},
    {[](clv_view &view) { view.confirm(); }, {GDK_KEY_Return}, 0},
};

struct bound_key {
    GtkWidget *view;
    const view_key *key;
};

// What is typed into a field belongs there; the keys with Ctrl and Alt are of no use in one.
gboolean key_pressed(GtkAccelGroup *, GObject *window, guint key, GdkModifierType modifiers, gpointer data)
{
    const auto &bound = *static_cast<const bound_key *>(data);
    GtkWidget *const field = GTK_IS_WINDOW(window) ? gtk_window_get_focus(GTK_WINDOW(window)) : nullptr;
    const bool is_typing = field && (GTK_IS_EDITABLE(field) || GTK_IS_TEXT_VIEW(field) ||
                                     (key == GDK_KEY_Return && GTK_IS_BUTTON(field)));
    // FALSE means not handled: the field gets its character, a focused button its Return. A view
    // whose drawing is not mapped declines as well, so that another view bound to the same group
    // can take the key.
    if ((is_typing && (modifiers & CTRL_ALT) != CTRL_ALT) || !gtk_widget_get_mapped(view_of(bound.view).draw))
        return FALSE;
    bound.key->run(view_of(bound.view));
    return TRUE;
}

} // namespace

void clv_view_set_accel_keys(GtkWidget *view, GtkAccelGroup *keys)
{
    for (const view_key &row : KEYS)
        for (const guint key : row.keys) {
            if (key == 0)
                continue;
            // Each closure owns its bound_key and deletes it when it goes. The row may be pointed
            // to, since KEYS lives as long as the program.
            GClosure *const closure =
                g_cclosure_new(G_CALLBACK(key_pressed), new bound_key{view, &row},
                               [](gpointer data, GClosure *) { delete static_cast<bound_key *>(data); });
            g_object_watch_closure(G_OBJECT(view), closure); // the key goes with the view
            gtk_accel_group_connect(keys, key, GdkModifierType(row.modifiers), GTK_ACCEL_VISIBLE, closure);
        }
}

// ---- the whole screen ----

// All that is in the view moves into a window of its own, and back when that closes. What the user has zoomed
// there ends with it.
void clv_view::open_fullscreen()
{
    if (fullscreen || is_gone(self))
        return;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    full_screen_keys(window, self, [window] { gtk_widget_destroy(window); });
    // The view is looked up when the window goes, not captured, because clv_view_fullscreen_move()
    // may have given the window to another one. This handler runs before GTK destroys the
    // children, so the content is moved out in time.
    on_signal(window, "destroy", [window] {
        if (auto *const its = static_cast<clv_view *>(g_object_get_data(G_OBJECT(window), ITS_VIEW));
            its->fullscreen == window)
            its->leave_fullscreen();
    });
    enter_fullscreen(window);
    window_fill_screen(window, self);
    gtk_widget_grab_focus(draw);
}

void clv_view::enter_fullscreen(GtkWidget *window)
{
    clv_view_var_box_keep(self);
    fullscreen = window;
    g_object_set_data(G_OBJECT(window), ITS_VIEW, this);
    gtk_window_set_title(GTK_WINDOW(window), clv_str_valid(name).c_str());
    fullscreen_keys = gtk_accel_group_new();
    gtk_window_add_accel_group(GTK_WINDOW(window), fullscreen_keys);
    // The window holds its own reference by now, so the group lives until the window drops it.
    g_object_unref(fullscreen_keys);
    clv_view_set_accel_keys(self, fullscreen_keys);

    // Must be read before the move, as the larger window can change the scale of a fitted page.
    fit_before = clv_draw_get_fit(draw);
    scale_before = clv_draw_get_space(draw).scale;
    gtk_widget_reparent(content, window);
    clv_var_row_set_bare(main_row, true);
    place_top();
    name_side_boxes();
    show_side_boxes();
    show_states();
}

// Does not destroy the window: it is either closing already or has passed to another view.
void clv_view::leave_fullscreen()
{
    clv_view_var_box_keep(self);
    fullscreen = nullptr;
    gtk_widget_reparent(content, self);
    clv_var_row_set_bare(main_row, false);
    place_top();
    // A fit is set anew for the size of the view, through zoom(), which also marks the button. A
    // free scale is put back exactly, without next_scale(), so show_zoom() has to mark it.
    if (fit_before != FIT_ZOOM) {
        clv_view_set_fit(self, fit_before);
    } else {
        clv_draw_set_scale(draw, scale_before);
        show_zoom();
    }
    name_side_boxes();
    show_side_boxes();
    show_states();
}

// Destroying the window is enough; its handler calls leave_fullscreen().
void clv_view::close_fullscreen()
{
    if (fullscreen)
        gtk_widget_destroy(fullscreen);
}

bool clv_view_fullscreen_open(GtkWidget *view)
{
    view_of(view).open_fullscreen();
    return true;
}

// The window stays: no key gets lost between two pages.
void clv_view_fullscreen_move(GtkWidget *from, GtkWidget *to)
{
    clv_view &old = view_of(from), &next = view_of(to);
    GtkWidget *const window = old.fullscreen;
    if (from == to || !window)
        return;
    // Else the keys would still act on the old view beside those that enter_fullscreen() adds for
    // the next.
    gtk_window_remove_accel_group(GTK_WINDOW(window), old.fullscreen_keys);
    // The window holds a single child, so the old content must be out before the next comes in.
    gtk_widget_reparent(old.content, from);
    next.enter_fullscreen(window);
    for (GtkWidget *clv_view::*const box :
         {&clv_view::sidebar_box, &clv_view::left_box, &clv_view::tool_box_side})
        clv_var_box_follow(next.*box, old.*box);
    // Comes last, since it names and shows the old side boxes afresh, and the next view's boxes
    // have to follow them as they were on the screen. Its own move of the content finds it already
    // in place.
    old.leave_fullscreen();
    gtk_widget_grab_focus(next.draw);
}
