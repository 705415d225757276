/*
 * Puts the quick scan window together, takes it apart again, and passes the calls of other code on
 * to the object behind the widget. clv_quick_scan_top_new makes the top window and has build()
 * fill it with menu, buttons, views and status line; from then on signals drive it. Closing goes
 * through exit(), which asks if it should, settles what becomes of the pages, saves the session
 * and destroys the top window. The widget's "destroy" signal then leads to destroy(), which ends
 * the engine and lets go of the rest.
 */
#include "config/kvn_env.h"
#include "control-bars/clv_ctrl.h"
#include "dialog/clv_ask.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "hotkeys/clv_hotkey_dialog.h"
#include "hotkeys/signal_hotkey_run.h"
#include "parameters/drx_par_update.h"
#include "quickscan/clv_quick_scan_members.h"
#include "script/clv_script.h"
#include "script/clv_status_signal.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "settings/clv_settings.h"
#include "view/clv_user_format.h"

// The widget is empty until build() has run, which needs the top window around it.
clv_quick_scan::clv_quick_scan(GtkWidget *its_self) : self(its_self), engine(drx_scan_new(nullptr, nullptr))
{
}

// leave_pages has its place here as well, since destroy() passes over it while pages are being
// saved.
clv_quick_scan::~clv_quick_scan()
{
    g_object_unref(keys);
    leave_pages();
}

GType clv_quick_scan_get_type()
{
    static const GType type = widget_class<clv_quick_scan>("ClvQuickScan", GTK_TYPE_VBOX);
    return type;
}

void clv_quick_scan::build(GtkWindow *window, bool standalone)
{
    top = window;
    is_standalone = standalone;
    gtk_window_add_accel_group(top, keys);
    hotkeys = std::make_unique<hotkey_table>(GTK_WIDGET(top));

    GtkWidget *const menu = clv_script_from_file(
        gen_path({KVN_ENV.path_scripte, is_standalone ? "pad-standalone-menu.kvn-scr" : "pad-menu.kvn-scr"})
            .c_str(),
        nullptr, "pad-menu", keys);
    GtkWidget *const row = gtk_hbox_new(FALSE, 2), *const page_frame = gtk_frame_new(nullptr);
    scan_ctrl = clv_scan_ctrl_new(SCAN_CTRL_SINGLE | SCAN_CTRL_MODE | SCAN_CTRL_STOP | SCAN_CTRL_RESCAN |
                                  (is_standalone ? 0u : unsigned{SCAN_CTRL_SHOW_KVN}));
    clv_scan_ctrl_set_app(scan_ctrl, CTRL_APP_PAD_ALONE);
    std::vector<ctrl_row> page_rows = {
        {"external-image-viewer", "signal-pad-external-viewer",
         lang_dummy("", "toolbar 0", "External image viewer"), 0, false, nullptr,
         "remote-pad-external-viewer"},
        {"file_save", "signal-pad-save-image", lang_dummy("", "toolbar 0", "Save image")}};
    if (!is_standalone)
        page_rows.push_back({"send_to_kvn", "signal-pad-save-images-to-kvn",
                             lang_dummy("", "toolbar 0", "Save image to KVN")});
    page_ctrl = std::make_unique<ctrl_bar>(page_frame, page_rows);
    GtkWidget *const kvn_ctrl =
        clv_kvn_ctrl_new(KVN_CTRL_JOB | KVN_CTRL_HELP | KVN_CTRL_EXIT | KVN_CTRL_SETTINGS);
    clv_kvn_ctrl_set_app(kvn_ctrl, CTRL_APP_PAD_ALONE);
    // Only the last bar expands, so it takes the width that the others leave. In the column below,
    // the frame of the views does the same with the height.
    for (GtkWidget *const each : {scan_ctrl, page_frame, kvn_ctrl})
        gtk_box_pack_start(GTK_BOX(row), each, each == kvn_ctrl, TRUE, 0);

    settings = clv_settings_new(0);
    clv_settings_set_slot(settings, SLOT_QUICK_SCAN);
    clv_user_format_listen(settings, SLOT_QUICK_SCAN);
    view_frame = gtk_frame_new(nullptr);
    // The views are laid out anew whenever the frame is given its space, so they follow a change
    // of the window's size.
    on_signal(view_frame, "size-allocate", [this] { arrange_views(); });
    hotkey_row = gtk_hbox_new(TRUE, 2);
    status = clv_status_new();
    clv_status_set_app(status, STATUS_APP_QUICK_SCAN);
    clv_status_follow_signal(status);
    for (GtkWidget *const each : {menu, row, settings, view_frame, hotkey_row, status}) {
        gtk_box_pack_start(GTK_BOX(self), each, each == view_frame, TRUE, 0);
        // The settings are packed but not shown. That is why each widget is shown by itself:
        // gtk_widget_show_all on the whole would bring them up as well.
        if (each != settings)
            gtk_widget_show(each);
    }
    for (GtkWidget *const each : {scan_ctrl, page_frame, kvn_ctrl})
        gtk_widget_show(each);

    take_left();
    build_views(1, 1);
    follow_engine();
    // Both tables are listened to in the same way: a command that is refused tells the user why.
    for (auto commands : {&clv_quick_scan::scan_commands, &clv_quick_scan::other_commands})
        kvn_script_signal_listen(self, (this->*commands)(),
                                 {.refuse = [this](const char *why) { tell_info(why); }});
    // true keeps GTK from destroying the window on its own. exit() does it when the user has
    // agreed; otherwise the window stays.
    on_event(top, "delete-event", [this](GdkEvent *) {
        exit(true);
        return true;
    });
    on_signal(self, "destroy", [this] { destroy(); });
    // A configuration without a host means that there is no scanner yet.
    set_scanner({});
}

// What could still call into this object goes first: the running hotkey, the update function of
// the parameters, the engine and the timer. The engine has ended before the pages are left, so it
// cannot work on them any more. The hotkey table was made for the top window and goes before that
// is forgotten.
void clv_quick_scan::destroy()
{
    signal_hotkey_set_stop();
    if (const auto held = par())
        drx_par_clr_update_func(*held, this);
    engine = nullptr; // stops, and waits for its end
    if (disk_timer)
        g_source_remove(disk_timer);
    if (!is_saving) // else they are on their way somewhere
        leave_pages();
    if (hotkey_dialog)
        gtk_widget_destroy(hotkey_dialog);
    hotkeys = nullptr;
    script_module_set_drx_par(nullptr, SLOT_QUICK_SCAN);
    top = nullptr;
}

// ---- telling the user ----

void clv_quick_scan::tell_ready() const
{
    // With two views, two unsaved pages still count as ready, and the third brings up the number.
    // While `left` holds something, a single unsaved page is enough. This message goes before the
    // one about a missing scanner.
    const size_t waiting = pad_list_unsaved(pages);
    if (waiting > views.size() || (waiting > 0 && !left.empty()))
        tell(text_of_waiting().c_str(), CLV_STATUS_INFO);
    else if (!par())
        tell(lang_get_string("quick_scan", "There is no scanner to scan with."), CLV_STATUS_INFO);
    else
        tell(lang_get_string("scan_status", "Ready"), CLV_STATUS_IDLE);
}

std::string clv_quick_scan::text_of_waiting() const
{
    return clv_strdup_printf(lang_get_string_fmt("quick_scan", "Images that are not saved yet: %zu"),
                             pad_list_unsaved(pages));
}

bool clv_quick_scan::ask(const std::string &question) const { return clv_yes_no(self, question.c_str()); }

// Asks only if there is something to lose; with no unsaved page the answer is yes at once.
bool clv_quick_scan::may_lose_pages() const
{
    const size_t waiting = pad_list_unsaved(pages);
    return waiting == 0 ||
           ask(clv_strdup_printf(lang_get_string_fmt("scan_status", "Images not saved: %zu, continue Y/N"),
                                 waiting));
}

// ---- its end ----

bool clv_quick_scan::exit(bool asks)
{
    // The user gets one question, not two: about the unsaved pages if there are some, else whether
    // to close at all.
    const auto agrees = [this] {
        return pad_list_unsaved(pages) > 0
                   ? may_lose_pages()
                   : tell(lang_get_string("common", "Close Quick Scan Y/N ?"), CLV_STATUS_ASK) == ANSWER_YES;
    };
    // A running scan refuses only an exit that asks. The comma makes is_gone look after the
    // message was told, so the result is true only if the window is gone by then.
    if (asks && activities() & ACTIVE_QUICK_SCAN)
        return tell_info(lang_get_string("scan_status", "Scan active")), is_gone(self);
    // The hotkey dialog has its say only after the user agreed to close, and it too can keep the
    // window open. Either may take a while, so is_gone is looked at before the status line is used
    // again.
    if (asks && (!agrees() || !clv_hotkey_dialog_leave(GTK_WIDGET(top)))) {
        if (!is_gone(self))
            tell_ready();
        return false;
    }
    if (is_gone(self))
        return true;
    // Whoever was asked has agreed to lose the pages; where nobody was asked they are kept. This
    // and saving the session need the object whole, so both come before the top window is
    // destroyed.
    if (asks)
        drop_pages(pages.size());
    else
        keep_pages();
    save_session();
    gtk_widget_destroy(GTK_WIDGET(top));
    return true;
}

bool clv_quick_scan_exit(GtkWidget *quick_scan, bool asks) { return quick_scan_of(quick_scan).exit(asks); }

// ---- the window around it ----

GtkWidget *clv_quick_scan_top_new(bool is_standalone)
{
    GtkWidget *const top = widget_new(widget_subclass("ClvQuickScanTop", clv_top_get_type()));
    gtk_widget_set_name(top, "ClvQuickScanTop");
    clv_top_set_size(top, 900, 840); // the page is upright
    GtkWidget *const quick_scan = widget_new(clv_quick_scan_get_type());
    gtk_container_add(GTK_CONTAINER(top), quick_scan);
    quick_scan_of(quick_scan).build(GTK_WINDOW(top), is_standalone);
    // The top window itself is not shown here, so the caller can set the scanner and the folder
    // before anything is seen.
    gtk_widget_show(quick_scan);
    return top;
}

GtkWidget *clv_quick_scan_top_get_quick_scan_win(GtkWidget *top) { return gtk_bin_get_child(GTK_BIN(top)); }

// ---- for others ----

void clv_quick_scan_set_scanner(GtkWidget *quick_scan, const kvn_scanner_cfg &scanner)
{
    quick_scan_of(quick_scan).set_scanner(scanner);
}

void clv_quick_scan_set_capture_path(GtkWidget *quick_scan, const std::string &path)
{
    quick_scan_of(quick_scan).capture_path = path;
}

void clv_quick_scan_set_displays(GtkWidget *quick_scan, int columns, int rows)
{
    // The least numbers are only stored; follow_settings then brings them together with what the
    // settings need, so the call also works on a window that is already built.
    clv_quick_scan &self = quick_scan_of(quick_scan);
    self.least_columns = columns;
    self.least_rows = rows;
    self.follow_settings();
}

void clv_quick_scan_set_hotkey_file(GtkWidget *quick_scan, const std::string &file)
{
    quick_scan_of(quick_scan).own_keys_file = file;
}

void clv_quick_scan_set_scan_ctrl_flag(GtkWidget *quick_scan, bool on, unsigned bits)
{
    clv_quick_scan &self = quick_scan_of(quick_scan);
    // Naming by time changes only if the bit for batches is among `bits`; a call about other
    // buttons leaves it alone.
    if (bits & SCAN_CTRL_BATCH)
        self.named_by_time = on;
    clv_scan_ctrl_set_flags(self.scan_ctrl, on, bits);
}

void clv_quick_scan_setup(GtkWidget *quick_scan) { quick_scan_of(quick_scan).set_up(); }

GtkWidget *clv_quick_scan_get_status_win(GtkWidget *quick_scan) { return quick_scan_of(quick_scan).status; }

bool clv_quick_scan_may_lose_pages(GtkWidget *quick_scan)
{
    return quick_scan_of(quick_scan).may_lose_pages();
}

// Asks nothing and drops the unsaved pages too, so clv_quick_scan_may_lose_pages has to come
// first.
void clv_quick_scan_lose_pages(GtkWidget *quick_scan)
{
    clv_quick_scan &self = quick_scan_of(quick_scan);
    self.drop_pages(self.pages.size());
}
