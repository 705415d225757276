/*
 * Scans all that the scanner sees, lets the user draw a frame on the result, and turns the frame
 * into a paper size that can be shown, set for the next scans, or saved and loaded by name. hold()
 * takes over a scanner's settings and starts the scan; borrow() lends them the values for it, and
 * give_back() releases those. The end of a scan comes back through the callback from listen(),
 * which scans again if the scanner changed meanwhile. show_state() greys out buttons, and the
 * actions behind them rely on that.
 */
#include "view/clv_user_format.h"

#include "config/kvn_cfg_job_dir.h"
#include "config/working_folder.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_select_name.h"
#include "dialog/clv_top.h"
#include "dialog/icon.h"
#include "dialog/window_front.h"
#include "foundation/lang.h"
#include "parameters/drx_par_req.h"
#include "parameters/drx_par_update.h"
#include "platform/gui_call.h"
#include "scan/scan_message.h"
#include "scan/scan_request.h"
#include "scanner/device_id.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "script/signal_properties.h"
#include "settings/clv_settings.h"
#include "view/clv_view.h"
#include "view/scan_view.h"

#include <gdk/gdkkeysyms.h>
#include <utility>

namespace
{

// borrow() and give_back() both walk this table, so what was lent is also released. scan() names
// the same four settings in a text of its own, which has to be kept in step with it.
constexpr struct {
    const char *name, *value;
} WHOLE[] = {{"docsize", "maxl"}, {"user_unit", "mil"}, {"dpi", "300"}, {"rotation", "0"}};

struct clv_user_format : status_teller {
    explicit clv_user_format(GtkWidget *its_self);
    GtkWidget *build_buttons();
    void listen();
    void show_state();

    void hold(std::shared_ptr<drx_par> next, int its_slot);
    void borrow();
    void give_back();
    void scan();
    void stop();
    std::string show(); // the format as it is drawn; empty: there is none
    void save();
    void load();
    std::string choose_name(const named_texts &saved, bool is_new); // empty: none

    GtkWidget *const self;
    GtkWidget *view, *entry;
    GtkWidget *save_button, *load_button, *set_button, *scan_button, *close_button;
    std::shared_ptr<drx_par> par; // null: there is no scanner
    int slot = SLOT_MAIN;         // where that is
    bool is_scanning = false;
    bool is_outdated = false; // the scan: another scanner came meanwhile
    const working_folder files{"user-format"};
    std::unique_ptr<drx_scan_engine> engine; // ends with the window
};

clv_user_format::clv_user_format(GtkWidget *its_self)
    : self(its_self),
      view(clv_view_new("ClvUserFormatView", SELECT_USER_FORMAT)),
      entry(gtk_entry_new()),
      engine(drx_scan_new(nullptr, nullptr))
{
    // Made before listen(), which hands it to scan_view_follow(), and before the loop that packs
    // it.
    status = clv_status_new();
    gtk_window_set_title(GTK_WINDOW(self), lang_get_string("user-format", "User Format"));
    gtk_widget_set_name(self, "ClvUserFormatTop");
    clv_top_set_size(self, 900, 800);

    clv_view_set_app(view, APP_KVN);
    clv_view_set_kvn_script_common(view);
    clv_view_edit_del(view);
    clv_view_set_active_tool(view, SELECT_CHANGE);
    clv_view_set_display_preview(view, false);
    clv_view_set_fit(view, FIT_WINDOW);
    gtk_editable_set_editable(GTK_EDITABLE(entry), FALSE); // to look at, and to copy

    GtkWidget *column = gtk_vbox_new(FALSE, 4);
    gtk_box_pack_start(GTK_BOX(column), view, TRUE, TRUE, 0);
    for (GtkWidget *row : {entry, build_buttons(), status}) {
        gtk_box_pack_start(GTK_BOX(column), row, FALSE, FALSE, 0);
        gtk_widget_show(row);
    }
    gtk_container_add(GTK_CONTAINER(self), column);
    gtk_widget_show(view);
    gtk_widget_show(column);
    listen();
    // Comes after build_buttons(), which sets the button pointers used here. With no scanner yet,
    // it leaves save, load, set and scan greyed out.
    show_state();
}

GtkWidget *clv_user_format::build_buttons()
{
    GtkWidget *row = gtk_hbox_new(TRUE, 4);
    const auto add = [row](const char *label, const char *tooltip, std::function<void()> clicked) {
        GtkWidget *button = gtk_button_new_with_mnemonic(label);
        gtk_widget_set_tooltip_text(button, tooltip);
        widget_at_least(button, 120);
        on_signal(button, "clicked", std::move(clicked));
        gtk_box_pack_start(GTK_BOX(row), button, TRUE, TRUE, 0);
        gtk_widget_show(button);
        return button;
    };
    save_button =
        add(lang_get_string("common", "_Save"),
            lang_get_string("user-format", "Keeps the frame under a name: a paper size of your own"),
            [this] { save(); });
    load_button = add(lang_get_string("common", "_Load"),
                      lang_get_string("user-format", "Draws a paper size of your own on the preview"),
                      [this] { load(); });
    // This one and the stop button are not kept in members, since show_state() does not change
    // them.
    add(lang_get_string("common", "Show"),
        lang_get_string("user-format", "Writes the frame as scripts take it"), [this] { show(); });
    set_button = add(lang_get_string("common", "_Set"),
                     lang_get_string("user-format", "The next scans are as large as the frame"), [this] {
                         // Reads the frame anew, so that the entry and the settings get the same
                         // text. par is not null here: without a scanner the button is greyed out.
                         const std::string format = show();
                         if (format.empty())
                             return;
                         drx_par_change(*par, format, "the window for user formats");
                         tell(lang_get_string("user-format", "The next scans are as large as the frame"),
                              CLV_STATUS_READY);
                     });
    scan_button = add(lang_get_string("common", "_Scan"),
                      lang_get_string("user-format", "Scans all that the scanner sees"), [this] { scan(); });
    add(lang_get_string("common", "_Stop"), nullptr, [this] { stop(); });
    close_button = add(lang_get_string("common", "_Close"), nullptr, [this] { gtk_widget_destroy(self); });
    return row;
}

void clv_user_format::listen()
{
    scan_view_follow(*engine, view, status);
    // Runs after a scan has ended, however it ended. is_scanning has to be cleared before scan()
    // is called, which would else return at once.
    const auto go_on = unless_gone(self, [this] {
        drx_scan_wait(*engine); // a moment: only then it takes another one
        is_scanning = false;
        tell_ready();
        show_state();
        // Reset in the same step, so that a change of scanner leads to one new scan and not to a
        // row of them.
        if (std::exchange(is_outdated, false))
            scan();
    });
    // The engine's callback just posts go_on and returns; the waiting and the next scan are done
    // outside it. unless_gone() ties the posted call to the window, which may be closed by then.
    drx_scan_set_callback(*engine, DRX_STOP_FUNC, [go_on](drx_scan_engine &) { return gui_post(go_on), 0; });
    // Another job can make saving and loading possible or impossible. New script settings bring
    // another drx_par for the slot, which hold() compares with the one in use.
    kvn_script_signal_follow(
        self, {{"signal-kvn-job-changed", [this] { show_state(); }},
               {"signal-script-settings-init", [this] { hold(script_module_get_drx_par(slot), slot); }}});
    on_signal(self, "scan-stop", [this] { stop(); });
    // Returning true keeps the window open while a scan runs, just as the close button is greyed
    // out then.
    on_event(self, "delete-event", [this](GdkEvent *) {
        if (is_scanning)
            tell_info(lang_get_string("common", "Scan active"));
        return is_scanning;
    });
    // The engine goes first, so that the scan has ended before the settings are released. stop()
    // and load() check for a null engine because of this.
    on_signal(self, "destroy", [this] {
        engine = nullptr;
        give_back();
    });
}

void clv_user_format::show_state()
{
    // Saving and loading need a job on top of a scanner, as the named formats lie among the job's
    // files.
    const bool is_ready = !is_scanning && par, has_job = !script_module_get_job_capture_path().empty();
    for (GtkWidget *button : {save_button, load_button})
        gtk_widget_set_sensitive(button, is_ready && has_job);
    for (GtkWidget *button : {set_button, scan_button})
        gtk_widget_set_sensitive(button, is_ready);
    gtk_widget_set_sensitive(close_button, !is_scanning);
}

// ---- the settings ----

void clv_user_format::hold(std::shared_ptr<drx_par> next, int its_slot)
{
    // The slot is taken over even if the settings are the same, since
    // "signal-script-settings-init" asks for those of this slot.
    slot = its_slot;
    if (next == par)
        return;
    // Must come before par is replaced, as it releases the old scanner's settings through par.
    give_back();
    clv_view_set_drx_par(view, next);
    par = std::move(next);
    show_state();
    // A running scan belongs to the old scanner. It is stopped, the scan() below returns at once
    // because is_scanning is still set, and the end of the old scan starts the new one. Without a
    // running scan, scan() starts directly; with null settings it does nothing.
    is_outdated = is_scanning;
    if (is_outdated)
        stop();
    scan();
}

// All that the scanner sees, as the format is measured. The bars show it, too, and the user can change it
// there.
void clv_user_format::borrow()
{
    // A scanner may lack one of these settings; that one is passed over. What is lent stays so
    // after the scan, until hold() takes other settings or the window is destroyed.
    for (const auto &[name, value] : WHOLE)
        if (drx_par_entry *const setting = drx_par_get_entry(*par, name, DRX_PAR_ALL))
            drx_par_entry_hold(*setting, value, DRX_PAR_LENT);
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
}

// The next pages are scanned as they would have been, or as the user has said meanwhile.
void clv_user_format::give_back()
{
    // Null before the first scanner has come, when hold() calls this, and when the window closes
    // without having had one.
    if (!par)
        return;
    for (const auto &[name, value] : WHOLE)
        if (drx_par_entry *const setting = drx_par_get_entry(*par, name, DRX_PAR_ALL))
            drx_par_entry_release(*setting);
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
}

// ---- the scan ----

void clv_user_format::scan()
{
    if (!par || is_scanning)
        return;
    if (const std::string why = activity_refusal(0); !why.empty()) { // the scanner serves one at a time
        tell_info(why);
        return;
    }
    borrow();
    // Built after borrow(), so that the lent values are in it. The three additions go into this
    // text and not into par, so the user's own choice for them stays.
    const std::string settings = // what is done to pages is only left out of this scan
        drx_par_str_change_settings(drx_par_gen_str(*par).c_str(), "splitting:off+mirror:off+duplex:off");
    // The scanner keeps the settings of its last scan, for whoever asks it for some next.
    const std::string own =
        drx_gen_str_from_par_list(drx_par_gen_list_from_set_list(*par, "docsize+user_unit+dpi+rotation"));
    // Set anew for each scan, because the text holds the values of this one. It is copied into the
    // callback, which runs after this method has returned.
    drx_scan_set_callback(*engine, DRX_SCAN_SEQ_END_FUNC, [text = own](drx_scan_engine &now) {
        drx_par_set(*now.drx, text.c_str());
        return 0;
    });
    const int result =
        scan_start(*engine, {.host = par->scanner.host,
                             .proxy = par->scanner.proxy,
                             .settings = settings,
                             .mode = DRX_SCAN | DRX_SCAN_IMAGE | DRX_SCAN_CHECK_IMAGE | DRX_SCAN_KVN,
                             .directory = files.path(),
                             .prefix = "user-format-",
                             .first_number = 0,
                             .refresh_viewer = false,
                             .activity = ACTIVE_SCAN_TOOL});
    // A refused scan leaves is_scanning false, so the buttons stay usable and the user can try
    // again.
    if (result != DRX_SCAN_OK) {
        const scan_message refused = scan_message_refused(result);
        tell(refused.text.c_str(), refused.flags);
        return;
    }
    // Set once the scan has really started; go_on in listen() clears it.
    is_scanning = true;
    tell(nullptr, CLV_STATUS_ANIMATE_ON);
    show_state();
}

// Only asks the engine to stop. is_scanning stays set until the engine reports the end, so no
// other scan begins before that.
void clv_user_format::stop()
{
    if (engine)
        drx_scan_stop(*engine);
}

// ---- the format ----

std::string clv_user_format::show()
{
    const tool_parlist formats = clv_view_get_parlist(view, TOOL_PARLIST_FLAG_USER_FORMAT);
    const std::string format = formats.empty() ? "" : formats.front();
    gtk_entry_set_text(GTK_ENTRY(entry), format.c_str());
    return format;
}

// The rectangle itself is kept beside the settings that it stands for.
named_texts rectangles_of(named_texts saved)
{
    saved.item = "tools";
    return saved;
}

std::string clv_user_format::choose_name(const named_texts &saved, bool is_new)
{
    std::vector<clv_combo_row> rows;
    // An empty row at the top leaves room for a new name. It also means that the hint below can
    // appear just for loading, where the list may be empty.
    if (is_new)
        rows.emplace_back();
    for (const std::string &name : named_text_names(saved))
        rows.push_back({name, name});
    GtkWidget *dialog = clv_select_name_new("ClvUserFormatName");
    clv_dialog_set_title(dialog,
                         is_new ? lang_get_string("common", "Save") : lang_get_string("common", "Load"));
    if (rows.empty())
        clv_dialog_set_hint(dialog,
                            lang_get_string("user-format", "No paper size is saved yet. Draw one on the "
                                                           "preview, and press \"Save\"."));
    // The handler may refer to saved, as the dialog is destroyed before this method returns. rows
    // is moved away here, so the check for an empty list has to come before.
    clv_select_name_set_list(dialog, std::move(rows), !is_new, [&saved] { return named_text_names(saved); });
    // A result other than 0 counts as no choice. The name is read before the dialog is destroyed.
    const std::string name =
        clv_dialog_run_with_toplevel(dialog, self, false) == 0 ? clv_select_name_get_name(dialog) : "";
    gtk_widget_destroy(dialog);
    return name;
}

void clv_user_format::save()
{
    // Both are read before the dialog opens, so that the two texts describe the same frame.
    const std::string format = show(), rectangle = clv_view_get_save_str(view);
    if (format.empty())
        return;
    const named_texts saved = clv_user_format_saved(*par);
    const std::string name = choose_name(saved, true);
    // The rectangle is saved first, and if that fails the format is not tried. So this step adds
    // no format to the list without the rectangle that load() needs to draw it.
    if (!name.empty() && (named_text_save(rectangles_of(saved), name.c_str(), rectangle.c_str()) != 0 ||
                          named_text_save(saved, name.c_str(), format.c_str()) != 0))
        clv_status_msg(self, icon_get("dlg_error"),
                       lang_get_string("user-format", "The format cannot be saved"));
    kvn_script_signal_send("signal-script-user-format-list-changed");
}

void clv_user_format::load()
{
    const named_texts saved = rectangles_of(clv_user_format_saved(*par));
    const auto rectangle = named_text_load(saved, choose_name(saved, false).c_str());
    // The window can be destroyed while the dialog runs; engine is null then and the view is left
    // alone.
    if (rectangle && engine)
        clv_view_set_save_str(view, rectangle->c_str(), true);
}

void add_keys(GtkWidgetClass *klass) { widget_class_add_key(klass, "scan-stop", GDK_KEY_Escape, 0, nullptr); }

} // namespace

GType clv_user_format_get_type()
{
    static const GType type = widget_class<clv_user_format>("ClvUserFormat", clv_top_get_type(), add_keys);
    return type;
}

GtkWidget *clv_user_format_new() { return widget_new(clv_user_format_get_type()); }

void clv_user_format_set_drx_par(GtkWidget *window, std::shared_ptr<drx_par> par, int slot)
{
    members<clv_user_format>(window).hold(std::move(par), slot);
}

// The settings panels share one window: the first request creates it, and a later one from another
// panel brings it to the front and hands it that panel's scanner.
void clv_user_format_listen(GtkWidget *settings, int slot)
{
    static GtkWidget *window, *opener; // null: it is not open
    const auto open = [settings, slot] {
        if (!gtk_widget_is_sensitive(settings)) // another window scans now, such as quick scan
            return;
        // The weak pointer becomes null when the window ends, so the next request creates a new
        // one.
        if (!window)
            g_set_weak_pointer(&window, clv_user_format_new());
        opener = settings;
        window_present(window);
        clv_user_format_set_drx_par(window, clv_settings_get(settings), slot);
    };
    kvn_script_signal_listen(settings, {{"signal-kvn-settings-user-format", open}});
    // The window closes with the panel that opened it last; the end of another panel leaves it
    // open.
    on_signal(settings, "destroy", [settings] {
        if (window && opener == settings)
            gtk_widget_destroy(window);
    });
}

// The entry's name is built from the device type and no other detail of the scanner, so scanners
// of one type share their formats within a job. Without a job the path is empty.
named_texts clv_user_format_saved(const drx_par &par)
{
    constexpr char GROUP[] = "UserFormat";
    const std::string job = script_module_get_job_capture_path();
    return {job.empty() ? "" : kvn_cfg_gen_job_files_path(job.c_str(), GROUP),
            std::string(GROUP) + "." + gen_device_id(GROUP, {par.scanner.device_type, 0, 0}), "format"};
}
