/*
 * Runs the main window: it builds the widgets, links them to the scan engine, answers script
 * signals and shuts everything down in order. The constructor sets up what works without a
 * top-level window; set_window() adds title, hotkeys and accelerators once there is one. Signals
 * arrive through command tables whose lambdas act on this object. Ending goes through exit(),
 * which may still be refused, while destroy() follows the widget's "destroy" signal and releases
 * the rest.
 */
#include "mainwin/clv_kvn_members.h"

#include "config/global_prop.h"
#include "control-bars/clv_ctrl.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_dialog.h"
#include "dialog/icon.h"
#include "dialog/kvn_gtk.h"
#include "dialog/unsaved.h"
#include "embedded/embedded_scripts.h"
#include "foundation/app_stop.h"
#include "foundation/lang.h"
#include "hotkeys/clv_signal_hotkey.h"
#include "hotkeys/hotkey_bindings.h"
#include "hotkeys/signal_hotkey_run.h"
#include "jobs/template_settings.h"
#include "mainwin/developer_row.h"
#include "mainwin/finalize_line.h"
#include "platform/errand.h"
#include "script/clv_status_signal.h"
#include "script/elements.h"
#include "script/script_module.h"
#include "script/script_record.h"
#include "script/script_state.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"
#include "settings/clv_settings.h"
#include "users/modes.h"
#include "view/clv_user_format.h"
#include "windows/finalize_window.h"

namespace
{

// Raised in the constructor and lowered in destroy(); clv_kvn_script() reads it to refuse a second
// window inside the first.
int main_windows = 0; // that are there

} // namespace

clv_kvn::clv_kvn(GtkWidget *its_self) : self(its_self), engine(drx_scan_new(nullptr, nullptr))
{
    ++main_windows;
    script_signal_set_default_state(STATE_JOB_MODE);
    build();
    follow_engine();
    // Comes after build() and follow_engine(), because the commands use the widgets and the
    // engine. A refused command gives its reason to tell_info().
    for (auto commands : {&clv_kvn::window_commands, &clv_kvn::job_commands, &clv_kvn::finalize_commands,
                          &clv_kvn::scanner_commands, &clv_kvn::scan_commands, &clv_kvn::hotkey_commands,
                          &clv_kvn::other_commands})
        kvn_script_signal_listen(self, (this->*commands)(),
                                 {.refuse = [this](const char *why) { tell_info(why); }});
    kvn_script_signal_set_sensitive(nullptr, "signal-kvn-logout", modes_check_enabled());
    finalize_init(unless_gone(
        self, [this](const finalize_job_request &request) { finalize_line_follow(finalized, request); }));
    on_signal(self, "show", [this] {
        kvn_script_signal_send("signal-kvn-load-user-view");
        // With a job open, the ready message would replace what the status line says about it.
        if (!job)
            tell_ready();
    });
    on_signal(self, "destroy", [this] { destroy(); });
}

GType clv_kvn_get_type()
{
    static const GType type = widget_class<clv_kvn>("ClvKvn", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_kvn_new(GtkWindow *top)
{
    GtkWidget *const kvn = widget_new(clv_kvn_get_type());
    // Without a window, as for a layout element, set_window() is not called: `top` and `hotkeys`
    // stay empty, and set_title() returns at once.
    if (top)
        kvn_of(kvn).set_window(top);
    return kvn;
}

// ---- as an element of layout scripts ----

namespace
{

GtkWidget *clv_kvn_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    // In a layout that it shows itself, one would be built in the other without an end.
    if (main_windows > 0) {
        kvn_script_printf_error(script, "clv_kvn_script: ERROR there is a main window already");
        return nullptr;
    }
    return scr_pack(script, item, parent, clv_kvn_new(nullptr));
}

} // namespace

std::span<const kvn_script_element> scr_kvn_elements()
{
    static constexpr kvn_script_element rows[] = {{"kvn", clv_kvn_script}};
    return rows;
}

// ---- the window ----

void clv_kvn::build()
{
    GtkWidget *const row = gtk_hbox_new(FALSE, 0), *const column = gtk_vbox_new(FALSE, 0);
    control_bars = clv_ctrl_new();
    clv_ctrl_set_flags(control_bars, CTRL_SCAN, true, SCAN_CTRL_RESCAN | SCAN_CTRL_SCAN_STOP);
    clv_ctrl_set_app(control_bars, CTRL_APP_MAIN);
    settings = clv_settings_new(0);
    img_mng = clv_img_mng_new(2, 1);
    hotkey_row = gtk_hbox_new(TRUE, 0);
    status = clv_status_new();
    clv_status_set_app(status, STATUS_APP_KVN);
    clv_status_follow_signal(status);
    finalized = finalize_line_new();
    GtkWidget *const status_row = gtk_hbox_new(FALSE, 0);
    gtk_box_pack_start(GTK_BOX(status_row), status, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(status_row), finalized, FALSE, TRUE, 0);
    gtk_widget_show(status);

    gtk_box_pack_start(GTK_BOX(self), row, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), view.side_box, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), column, TRUE, TRUE, 0);
    // Only the image area expands; the other rows keep their own height.
    for (GtkWidget *const each :
         {view.menu_row, view.toolbar_row, control_bars, settings, img_mng, hotkey_row, status_row})
        gtk_box_pack_start(GTK_BOX(column), each, each == img_mng, TRUE, 0);
    if (GtkWidget *const for_developers = developer_row_new())
        gtk_box_pack_start(GTK_BOX(column), for_developers, FALSE, TRUE, 0);
    // The menu row, tool bar, control bars, settings, hotkey row and finalize line are not shown
    // here; load_user_view(), for one, decides about the control bars.
    for (GtkWidget *const each : {img_mng, status_row, column, row})
        gtk_widget_show(each);

    clv_settings_set_slot(settings, SLOT_MAIN);
    use_settings_files(settings);
    template_settings_listen(settings);
    on_signal(img_mng, "put-place-changed", [this] { tell_next(); });
    clv_user_format_listen(settings, SLOT_MAIN);
    clv_img_mng_set_status_func(img_mng,
                                [this](const char *text, uint32_t flags) { return tell(text, flags); });
}

void clv_kvn::set_window(GtkWindow *window)
{
    top = window;
    // GLib sets `top` to null when the window is finalized, which is why later code tests it
    // before use. destroy() has to remove this link, or GLib would write into a member that may be
    // gone.
    g_object_add_weak_pointer(G_OBJECT(top), reinterpret_cast<gpointer *>(&top));
    gtk_window_add_accel_group(top, view.keys);
    on_signal(self, "map", [this] { // the day begins with "New job", not with the first button at the edge
        view.turn_to_toolbar(top);
    });
    embedded_init(GTK_WIDGET(top));
    hotkeys = std::make_unique<job_hotkeys>(GTK_WIDGET(top), hotkey_row);
    hotkey_db_init(GTK_WIDGET(top));
    hotkey_set_title_func([this](bool on) {
        hotkey_runs = on;
        set_title();
    });
    set_title();
}

void clv_kvn::load_user_view()
{
    view.load();
    // A view with a tool bar of its own replaces these bars. Otherwise they are shown, unless
    // HIDE_CONTROL_BARS is set in the disable mask, which hides the whole box.
    for (const int bar : {CTRL_SCAN, CTRL_IMG, CTRL_KVN}) // of views without a tool bar of their own
        clv_ctrl_set_ctrl_visible(control_bars, bar, !view.has_toolbar());
    gtk_widget_set_visible(control_bars,
                           !view.has_toolbar() && !(global_prop.disable_mask & HIDE_CONTROL_BARS));
    show_mode();
    kvn_script_signal_send({.name = "signal-script-settings-init", .sender = self});
}

void clv_kvn::destroy()
{
    --main_windows;
    // Cleared first, since the function holds `this` and would set the title of a window that is
    // going.
    hotkey_set_title_func(nullptr);
    // The job ends while the engine is still there; only then is the engine let go.
    end_job();
    engine = nullptr;
    hotkeys = nullptr;
    if (top)
        g_object_remove_weak_pointer(G_OBJECT(top), reinterpret_cast<gpointer *>(&top));
    top = nullptr;
    gtk_widget_destroy(finalized); // it would ask for another queue
    finalize_deinit();
}

// ---- telling the user ----

void clv_kvn::tell_ready() const
{
    tell_next();
    std::string text = lang_get_string("scan_status", "Ready");
    // Viewer mode wins over a missing job, so the hint about making or opening a job appears only
    // outside it. With a job open the text is plain "Ready".
    if (mode == KVN_MODE_VIEWER)
        text = lang_get_string("scan_status", "Ready, viewer mode");
    else if (!job)
        text += std::string("  ·  ") + lang_get_string("scan_status", "To scan, make a new job or open one");
    tell(text.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_IDLE);
}

void clv_kvn::say(const char *icon, const char *text) const { clv_status_msg(self, icon_get(icon), text); }

int clv_kvn::run_dialog(GtkWidget *dialog) const { return clv_dialog_run_with_toplevel(dialog, self, true); }

void clv_kvn::set_title()
{
    if (!top)
        return;
    // What tells two windows apart comes first: the bar of the desktop shows no more.
    std::vector<std::string> parts;
    // A job named "Maps" with the id "0042", in scan mode on host "s1" and workspace "02", gives
    // "Maps  ·  0042  ·  s1  ·  Workspace 02". User and hotkey state would follow.
    if (job)
        parts = {job->name.empty() ? job->id : job->name, job->id};
    else
        parts = {"Korvane"};
    if (mode == KVN_MODE_VIEWER)
        parts.emplace_back(lang_get_string("kvn", "Viewer"));
    if (mode == KVN_MODE_SCAN)
        parts.push_back(host);
    if (global_prop.workspace != "01")
        parts.push_back(std::string(lang_get_string("kvn", "Workspace")) + " " + global_prop.workspace);
    if (modes_check_enabled())
        parts.push_back(modes_get_user());
    if (hotkey_runs)
        parts.emplace_back(lang_get_string("kvn", "Hotkey active"));
    std::string title;
    for (const std::string &part : parts)
        title += (title.empty() ? "" : "  ·  ") + part;
    gtk_window_set_title(top, title.c_str());
}

// ---- its end ----

bool clv_kvn::exit(unsigned own)
{
    // True means that the window has ended or is already gone, false that it stays. With
    // `exit_requested` set, the waiting, the question and the chance to refuse are all skipped.
    // Otherwise a reason from signal_wait_for_turn() is shown and ends the attempt.
    if (!global_prop.exit_requested)
        if (const std::string why = signal_wait_for_turn(own | ACTIVE_LOADING);
            !why.empty() && !is_gone(self))
            return tell_info(why.c_str()), is_gone(self);
    // The window can disappear during the wait, so this is asked before any member is used again.
    if (is_gone(self))
        return true;
    if (!global_prop.exit_requested &&
        tell(lang_get_string("common", "Exit Y/N ?"), CLV_STATUS_ASK) != ANSWER_YES) {
        // The same holds for the question: the ready text returns only if the window is still
        // there.
        if (!is_gone(self))
            tell_ready();
        return false;
    }
    // Hotkeys are left first; if that is refused, leave() is not called. Either refusal keeps the
    // program running.
    if (!global_prop.exit_requested && (!clv_signal_hotkey_leave() || !leave()))
        return is_gone(self);
    // From here there is no way back. The flag is set before the clean-up, so another call of
    // exit() meanwhile asks nothing. Unsaved work is kept and the quick scan saved before the job
    // ends, and the widgets go last.
    global_prop.exit_requested = true;
    app_end_for_certain();
    unsaved_keep_all();
    quick_scan.close_and_save();
    end_job();
    app_stop_set();
    misc_destroy();
    return true;
}

bool clv_kvn_exit(GtkWidget *kvn) { return kvn_of(kvn).exit(); }

void clv_kvn::stop_all()
{
    // Raises the stop marks for the program, the hotkey run and the signal test before it stops
    // the engine. "signal-batch-stop" below is milder: it ends the test and the batch, but leaves
    // `is_stopped` alone.
    app_stop_set();
    signal_hotkey_set_stop();
    kvn_script_signal_file_test_stop();
    is_stopped = true;
    drx_scan_stop(*engine);
}

std::vector<signal_command> clv_kvn::window_commands()
{
    using call = const script_signal_call &;
    const auto exit_now = [this] {
        // Set before exit(), so that it neither waits nor asks. "signal-exit" and the messages
        // "now" and "quick" take this path.
        global_prop.exit_requested = true;
        exit();
    };
    return {
        {"signal-stop", BESIDE_ANYTHING, [this] { stop_all(); }},
        {"signal-batch-stop", BESIDE_ANYTHING,
         [this] {
             kvn_script_signal_file_test_stop();
             drx_scan_batch_stop(*engine);
         }},
        {"signal-kvn-status-line", BESIDE_ANYTHING,
         [this](call now) {
             std::string text;
             int flags = 0;
             now.read(
                 {msg_request::str("msg", text), msg_request::integer("flags", flags, CLV_STATUS_DISPLAY)});
             // A signal without a message is a request for the ready text and counts as done.
             if (!now.message)
                 return tell_ready(), 0;
             if (flags & CLV_STATUS_POPUP_YES_NO) { // whoever sends a question waits for somebody's answer
                 const errand_turn somebody(nullptr);
                 return tell(text.c_str(), static_cast<uint32_t>(flags));
             }
             return tell(text.c_str(), static_cast<uint32_t>(flags));
         }},
        {"signal-set-variable", BESIDE_ANYTHING,
         [this](call now) {
             // The present values serve as defaults, so a message that names only "batch_delay"
             // leaves the other three as they are.
             now.read({msg_request::integer("batch_delay", delays.batch, delays.batch),
                       msg_request::integer("batch_start_delay", delays.batch_start, delays.batch_start),
                       msg_request::integer("image_delay", delays.image, delays.image),
                       msg_request::integer("finalize_flags", finalize_flags, finalize_flags)});
         }},
        {"signal-workspace-load", BESIDE_ANYTHING, [this] { set_title(); }},
        {"signal-script-state-changed", BESIDE_ANYTHING, [this] { show_activity(); }},
        {"signal-script-user-changed", BESIDE_ANYTHING,
         [this] {
             // A new user can change which signals are allowed, so their sensitivity is set again,
             // then logout and the title follow.
             modes_user_changed(
                 [](const char *signal, bool on) { kvn_script_signal_set_sensitive(nullptr, signal, on); });
             kvn_script_signal_set_sensitive(nullptr, "signal-kvn-logout", modes_check_enabled());
             set_title();
         }},
        {"signal-kvn-load-user-view", BESIDE_ANYTHING, [this] { load_user_view(); }},
        {"signal-kvn-fullscreen", BESIDE_ANYTHING,
         [this] {
             if (top)
                 gtk_window_fullscreen(top);
         }},
        {"signal-kvn-unfullscreen", BESIDE_ANYTHING,
         [this] {
             if (top)
                 gtk_window_unfullscreen(top);
         }},
        {"signal-kvn-show-kvn", BESIDE_ANYTHING,
         [this] {
             if (top)
                 gtk_window_present(top);
         }},
        {"signal-exit", BESIDE_ANYTHING, exit_now},
        {"signal-kvn-exit", BESIDE_ANYTHING,
         [this, exit_now](call now) {
             const std::string_view how = now.message ? now.message : "";
             if (how == "now" || how == "quick")
                 return exit_now(), 0;
             // Signals report 0 for success while exit() returns true for it, hence the negation:
             // a window that stays gives 1.
             return int{!exit(now.own)};
         }},
    };
}

// ---- for others ----

int clv_kvn_open_job(GtkWidget *kvn, const std::string &job_file, clv_kvn_mode mode)
{
    return kvn_of(kvn).open_job(job_file, mode);
}
void clv_kvn_close_job(GtkWidget *kvn) { kvn_of(kvn).end_job(); }
// True as soon as `job` holds a value, whatever the mode.
bool clv_kvn_if_job_open(GtkWidget *kvn) { return kvn_of(kvn).job.has_value(); }
