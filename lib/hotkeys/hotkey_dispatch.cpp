#include "hotkeys/hotkey_dispatch.h"

#include "commands/activity.h"
#include "commands/errand.h"
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status.h"
#include "dialog/full_screen.h"
#include "dialog/icon.h"
#include "dialog/widget_class.h"
#include "dialog/window_front.h"
#include "foundation/lang.h"
#include "hotkeys/hotkey_keys.h"
#include "hotkeys/signal_hotkey_run.h"
#include "platform/gui_call.h"
#include "script/script_state.h"
#include "script/signal_command.h"
#include "script/signal_hotkey_pause.h"
#include "script/signal_properties.h"

#include <algorithm>
#include <gdk/gdkkeysyms.h>
#include <optional>
#include <utility>
#include <vector>

namespace
{

struct press {
    hotkey_find find;
    unsigned stops = signal_hotkey_stops(); // before it
    bool has_stopped = false;               // what ran
};
std::optional<press> waiting; // for the end of what runs
bool telling = false;         // why a hotkey cannot run
struct {
    guint16 key = 0; // pressed and not released yet
    guint32 time = 0;
    bool repeats = false;
} held;
std::function<void(bool on)> show_title;
bool title_on = false;

struct listening {
    GtkWidget *window;
    gulong press; // its handler
    hotkey_find_key find;
};
std::vector<listening> listeners;

unsigned stopped = 0; // of activity_kind: what Escape has stopped, as long as it has not ended

// What Escape ends before it leaves anything. In a window of a program's own it is the answer to that.
unsigned what_runs()
{
    const unsigned programs = program_waits() ? 0u : unsigned{ACTIVE_HOTKEY} | ACTIVE_LUA;
    return activities() & ~activities_ending() & ~stopped & (ACTIVE_WORK | programs);
}

// Keys go to the window that asks; a pedal knows no window, and has to wait, too.
bool is_asked()
{
    GtkWidget *const grab = gtk_grab_get_current(), *const asking =
                                                        grab ? gtk_widget_get_toplevel(grab) : grab;
    return asking && !window_shares_keys(asking) &&
           std::ranges::find(listeners, asking, &listening::window) == listeners.end();
}

// The buttons that a hotkey presses follow the state, which changes a moment after the scan has ended.
bool is_busy()
{
    return activities() & ~unsigned{ACTIVE_FINISHING} ||
           kvn_script_signal_get_current_state() == STATE_SCAN_ACTIVE;
}

bool may_interrupt()
{
    const int said = signal_hotkey_get_interuptable();
    return said == 1 || (said == -1 && !KVN_ENV.check_hotkey_busy);
}

void tell_asked() { hotkey_tell(lang_get_string("hotkey", "Not now: the program waits for an answer")); }

void tell_busy(GtkWidget *window)
{
    const std::string why = activity_refusal(0),
                      text = lang_get_string("common", "Busy") + (why.empty() ? "" : ": " + why);
    telling = true;
    clv_status_msg(window, icon_get("dlg_info"), text.c_str());
    telling = false;
}

void update_title()
{
    const bool on = waiting || activities() & ACTIVE_HOTKEY;
    if (std::exchange(title_on, on) != on && show_title)
        show_title(on);
}

void run(const press &now)
{
    if (!now.has_stopped && now.stops != signal_hotkey_stops()) { // it would meet the page before
        hotkey_tell(lang_get_string("hotkey", "What ran before this key has failed: press it again"));
    } else if (const hotkey_action action = now.find()) {
        kvn_script_signal_set_hotkey_active(true);
        action.start();
        kvn_script_signal_set_hotkey_active(false);
    }
    update_title();
}

void run_waiting()
{
    stopped &= activities();
    if (global_prop.exiting)
        waiting.reset();
    if (waiting && is_asked()) { // behind an answer, it would come late, and maybe on another page
        waiting.reset();
        tell_asked();
    }
    if (waiting && !is_busy()) {
        run(*std::exchange(waiting, {}));
    } else if (waiting && !waiting->has_stopped && !activity_ends_by_itself()) {
        waiting->has_stopped = true;
        kvn_script_signal_send("signal-stop");
    }
    update_title();
}

bool is_typing(GtkWidget *window, const GdkEventKey &key)
{
    GtkWidget *focus = GTK_IS_WINDOW(window) ? gtk_window_get_focus(GTK_WINDOW(window)) : nullptr;
    if (GTK_IS_TEXT_VIEW(focus) && gtk_text_view_get_editable(GTK_TEXT_VIEW(focus)))
        return hotkey_writes_text(key) || key.keyval == GDK_KEY_Return || key.keyval == GDK_KEY_KP_Enter;
    return GTK_IS_EDITABLE(focus) && gtk_editable_get_editable(GTK_EDITABLE(focus)) &&
           hotkey_writes_text(key);
}

// A window may listen twice, and asks twice about the same press.
bool is_repeat(const GdkEventKey &key)
{
    if (held.key != key.hardware_keycode)
        held = {key.hardware_keycode, key.time, false};
    else if (held.time != key.time)
        held = {key.hardware_keycode, key.time, true};
    return held.repeats;
}

bool press_key(GtkWidget *window, const GdkEventKey &key, const hotkey_find_key &find, bool escape_leaves)
{
    const bool repeat = is_repeat(key);
    if (key.keyval == GDK_KEY_Escape) {
        if (!escape_leaves)
            hotkey_dispatch_stop();
        return !escape_leaves;
    }
    if (is_typing(window, key))
        return false;
    return hotkey_dispatch(
        window, [find, value = key.keyval, state = hotkey_get_state(key)] { return find(value, state); },
        repeat);
}

// Comes before every window. A message, or a question, may be open while sheet after sheet is taken in: the
// first Escape stops that, the next one is for the window.
gint look_at_key(GtkWidget *at, GdkEventKey *key, gpointer)
{
    if (key->type == GDK_KEY_RELEASE)
        held = {};
    if (key->type != GDK_KEY_PRESS || key->keyval != GDK_KEY_Escape || (!waiting && !what_runs()))
        return FALSE;
    stopped |= what_runs();
    hotkey_dispatch_stop();
    return gtk_widget_get_mapped(gtk_widget_get_toplevel(at)); // else it ends a wait that nobody sees
}

hotkey_listener listen(GtkWidget *window, hotkey_find_key find, bool escape_leaves)
{
    const auto let_go = [](GdkEvent *) {
        held = {};
        return false;
    };
    const gulong press = on_event(window, "key-press-event", [=](GdkEvent *event) {
        return press_key(window, event->key, find, escape_leaves);
    });
    listeners.push_back({window, press, std::move(find)});
    on_signal(window, "destroy",
              [press] { std::erase_if(listeners, [=](auto &one) { return one.press == press; }); });
    return {press, on_event(window, "focus-out-event", let_go)};
}

void share_keys(GtkWidget *window, GtkWidget *of)
{
    const auto find = [of](unsigned value, unsigned state) {
        hotkey_action action;
        for (const listening &one : listeners)
            if (one.window == of && !action)
                action = one.find(value, state);
        return action;
    };
    listen(window, find, true);
}

// Beside the pages, such as the settings of the scanner, a window leaves them their keys.
bool use_for_pages(GtkWidget *window, GdkEventKey &key)
{
    const auto listens = [](GtkWidget *at) {
        return std::ranges::find(listeners, at, &listening::window) != listeners.end();
    };
    GtkWidget *pages = window;
    while (pages && !listens(pages))
        pages = GTK_WIDGET(gtk_window_get_transient_for(GTK_WINDOW(pages)));
    if (!pages && !listeners.empty())
        pages = listeners.front().window;
    if (!pages || pages == window || key.keyval == GDK_KEY_Escape)
        return false;
    const std::vector<listening> all = listeners; // what a key does may end one
    return std::ranges::any_of(all,
                               [&](const listening &one) {
                                   return one.window == pages && press_key(window, key, one.find, true);
                               }) ||
           gtk_window_activate_key(GTK_WINDOW(pages), &key);
}

} // namespace

void hotkey_tell(const char *text)
{
    clv_status_put(nullptr, text, CLV_STATUS_DISPLAY | CLV_STATUS_WARNING);
    gdk_beep();
}

bool hotkey_steers(const std::string &signal)
{
    const signal_properties &its = script_signal_get_properties(signal.c_str());
    return its.flags & SIGNAL_ENDS_WORK || !(its.states & STATE_SCAN_READY);
}

bool hotkey_dispatch(GtkWidget *window, hotkey_find find, bool repeat)
{
    const hotkey_action action = find();
    if (!action)
        return false;
    if (is_asked()) {
        tell_asked();
        return true;
    }
    if (telling || (repeat && (waiting || is_busy())))
        return true;
    if (is_busy() && !may_interrupt())
        tell_busy(window);
    else if (is_busy() && action.steers)
        action.start();
    else if (waiting)
        hotkey_tell(lang_get_string("common", "Busy"));
    else {
        waiting = press{std::move(find)};
        run_waiting();
    }
    return true;
}

void hotkey_dispatch_stop()
{
    waiting.reset();
    kvn_script_signal_send("signal-stop");
    update_title();
}

hotkey_listener hotkey_listen(GtkWidget *window, hotkey_find_key find)
{
    hotkey_start();
    return listen(window, std::move(find), false);
}

void hotkey_unlisten(GtkWidget *window, const hotkey_listener &listener)
{
    std::erase_if(listeners, [&](const listening &one) { return one.press == listener.press; });
    for (gulong handler : {listener.press, listener.focus})
        if (g_signal_handler_is_connected(window, handler))
            g_signal_handler_disconnect(window, handler);
}

void hotkey_set_title_func(std::function<void(bool on)> title) { show_title = std::move(title); }

void hotkey_start()
{
    static bool started = false;
    if (std::exchange(started, true))
        return;
    signal_hotkey_thread_init(signal_hotkey_pause);
    full_screen_share_keys = share_keys;
    window_unused_key = use_for_pages;
    gtk_key_snooper_install(look_at_key, nullptr);
    activity_listen([] { gui_post(run_waiting); });
    kvn_script_signal_follow(nullptr, {{"signal-script-state-changed", run_waiting}});
}
