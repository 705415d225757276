/*
 * Moves the quick scan window from one scanner and session to another. Each way in first notes the
 * scanner with set_scanner() and then runs set_up(), which ends the scan, stores what belongs to
 * the session before, reads the new one, connects and shows the result. The window and the scripts
 * share the connected scanner's parameters through one slot of the script module; null there means
 * that there is no scanner. set_up() can wait for long, so it asks again and again whether the
 * window is still there.
 */
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "dialog/wait_for.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "hotkeys/clv_hotkey_box.h"
#include "hotkeys/clv_hotkey_dialog.h"
#include "hotkeys/hotkey_panel.h"
#include "parameters/drx_par_update.h"
#include "quickscan/clv_pad_dialog.h"
#include "quickscan/clv_quick_scan_members.h"
#include "remote/kvn_remote_ctrl.h"
#include "scanner/drx_encode.h"
#include "script/script_module.h"
#include "script/script_state.h"
#include "script/signal_call.h"
#include "settings/clv_drx_connect.h"
#include "settings/clv_settings.h"
#include "settings/drx_get_par.h"
#include "settings/scanner_model.h"

std::shared_ptr<drx_par> clv_quick_scan::par() const { return script_module_get_drx_par(SLOT_QUICK_SCAN); }

// Only notes the scanner and puts it in the title; the connection comes with set_up(). A host
// "desk" gives "Quick Scan - desk", no host the bare title.
void clv_quick_scan::set_scanner(const kvn_scanner_cfg &its)
{
    scanner = its;
    std::string title = lang_get_string("quick_scan", "Quick Scan");
    if (!scanner.host.empty())
        title += " - " + scanner.host;
    gtk_window_set_title(top, title.c_str());
}

// ---- connecting ----

// At the start, for another session, and for another scanner.
void clv_quick_scan::set_up()
{
    if (is_gone(self))
        return;
    // The scan has to be over before its session and parameters are exchanged below.
    drx_scan_stop(*engine);
    drx_scan_wait(*engine);
    if (is_standalone)
        kvn_remote_ctrl_stop(); // the panel has the keys of the session before, which may have another port
    // Has to come before the next two steps: it needs the parameters that show_scanner(nullptr)
    // takes away, and the directory that read_session() overwrites.
    save_session();
    show_scanner(nullptr);
    read_session();
    save_left(); // whatever the scanner says
    if (is_gone(self))
        return;
    // A copy, because `scanner` may be set anew while this call is still connecting. The two
    // pointers below point into the copy and so stay valid.
    const kvn_scanner_cfg wanted = scanner;
    const char *const host = wanted.host.c_str(), *const proxy = wanted.proxy.c_str();
    std::shared_ptr<drx_par> next;
    if (!wanted.host.empty() &&
        clv_try_drx_connect(self, host, proxy, wanted.mac.c_str()).status == DRX_CONNECT_STATUS_CONNECTED &&
        !is_gone(self))
        next = drx_get_par(status, host, proxy, nullptr, {}, DRX_AFTER_A_CRASH);
    // If scanner A was wanted and B has been set during the wait, the call for A ends here and
    // leaves the window to the one for B.
    if (is_gone(self) || wanted.host != scanner.host ||
        wanted.proxy != scanner.proxy) // another one meanwhile
        return;
    if (next) {
        if (is_standalone)
            scanner_model_use(next->req->info);
        next->active_mode = DRX_PAR_SCAN;
        // The session's settings go in before show_scanner() registers the update function, so its
        // own follow_settings() already shows them.
        drx_par_change(*next, pad_session_get_settings(session_directory), "the session");
        drx_scan_set_host(*engine, host);
        drx_scan_set_proxy(*engine, proxy);
    }
    // Also when `next` is null: the window is then a viewer without scan controls.
    show_scanner(next);
    if (is_rescan)
        set_rescan(false);
    // Needs the directory from read_session() and, for the panel, the parameters from
    // show_scanner().
    load_hotkeys();
    show_pages(); // under the names that this session has
    tell_ready();
}

void clv_quick_scan::show_scanner(std::shared_ptr<drx_par> next)
{
    // The update function holds `this` and belongs to the old parameters, so it is taken off while
    // the slot still leads to them.
    if (const auto before = par())
        drx_par_clr_update_func(*before, this);
    script_module_set_drx_par(next, SLOT_QUICK_SCAN);
    kvn_script_signal_send({.name = "signal-script-settings-init", .sender = self});
    gtk_widget_set_visible(scan_ctrl, next != nullptr);
    if (next)
        drx_par_set_update_func(*next, this, [this](drx_par &) { follow_settings(); });
    // The update function answers only later changes; this call shows the state at the start, also
    // the one without a scanner.
    follow_settings();
    if (is_standalone)
        script_signal_set_default_state(next ? STATE_SCAN_READY : STATE_VIEWER);
}

void clv_quick_scan::scanner_changed()
{
    const std::string id = kvn_env_cfg_get_str("KvnProperties.ScannerId", "000000000000");
    const kvn_scanner_cfg chosen = kvn_scanner_cfg_read_file(nullptr, id.c_str());
    // An id without a stored scanner changes nothing: the window keeps the one it has.
    if (chosen.id.empty())
        return;
    set_scanner(chosen);
    set_up();
}

// Packs a scanner under the same four keys that setup_scanner() reads.
std::string clv_quick_scan_message_of(const kvn_scanner_cfg &scanner)
{
    return drx_encode_querry_fmt_strdup(
        '&',
        {{"name", scanner.name}, {"host", scanner.host}, {"proxy", scanner.proxy}, {"mac", scanner.mac}});
}

// Returns 1 if the message has no host or images are being saved, else 0. That 0 means the request
// was taken, not that the scanner has answered.
int clv_quick_scan::setup_scanner(const script_signal_call &call)
{
    kvn_scanner_cfg its;
    call.read({msg_request::str("name", its.name), msg_request::str("host", its.host),
               msg_request::str("proxy", its.proxy), msg_request::str("mac", its.mac)});
    if (its.host.empty())
        return 1;
    if (is_saving)
        return tell(lang_get_string("quick_scan", "First save the images."), CLV_STATUS_INFO), 1;
    // Without parameters the same scanner is not skipped, so asking again is a way to try the
    // connection once more.
    if (par() && its.host == scanner.host && its.proxy == scanner.proxy)
        return 0;
    set_scanner(its);
    set_up();
    return 0;
}

// ---- the session ----

bool clv_quick_scan::read_session()
{
    session_directory = pad_session_directory(kvn_env_cfg_get_str("pad.last_session", "default"));
    const auto read = pad_session_read(session_directory);
    if (!read) {
        clv_status_msg(self, icon_get("dlg_error"),
                       (std::string(lang_get_string("pad-dialog", "ERROR: open pad dialog file")) + "\n" +
                        pad_session_file(session_directory))
                           .c_str());
        return false;
    }
    // Assigned only after a complete read, so the window gets no half-read session.
    session = *read;
    return true;
}

// The main program keeps the settings of its own quick scan.
void clv_quick_scan::save_session()
{
    if (!is_standalone)
        return;
    kvn_env_cfg_set_str("Scanner.Name", scanner.name.c_str());
    kvn_env_cfg_set_str("Scanner.Host", scanner.host.c_str());
    kvn_env_cfg_set_str("Scanner.Proxy", scanner.proxy.c_str());
    // Settings exist only with a scanner. Without one, those kept from last time stay as they are.
    if (par() && !pad_session_set_settings(session_directory, clv_settings_get_par_str_ext(settings, ~0u)))
        LogPrint(LOG_TIME, "quick scan: ERROR the settings in >%s< are not kept\n",
                 session_directory.c_str());
    kvn_env_cfg_write();
}

void clv_quick_scan::choose_session()
{
    if (!clv_hotkey_dialog_leave(GTK_WIDGET(top)) || is_gone(self)) // they belong to the session
        return;
    // Without a choice, scanner and session remain, and nothing is stopped or connected again.
    const auto chosen = clv_pad_dialog_setup(self, session_directory, scanner);
    if (!chosen)
        return;
    set_scanner(*chosen);
    set_up();
}

// ---- its hotkeys ----

void clv_quick_scan::load_hotkeys()
{
    // A hotkey file of the window's own goes before the one in the session directory. The old path
    // is kept to see whether the file has changed.
    const std::string before = std::exchange(
        keys_file, own_keys_file.empty() ? gen_path({session_directory, "pad-hotkeys"}) : own_keys_file);
    // Destroying the dialog also sets `hotkey_dialog` to null, through the handler from
    // edit_hotkeys(), so the tests below then load the new file.
    if (hotkey_dialog && keys_file != before) // it edits those of the session before
        gtk_widget_destroy(hotkey_dialog);
    const bool has_file = clv_exists(keys_file.c_str());
    if (!hotkey_dialog && !has_file) // else they are being edited
        hotkeys->set({HOTKEY_APP_QUICKSCAN, {}});
    else if (!hotkey_dialog && !hotkeys->load(keys_file.c_str()))
        clv_status_msg(self, icon_get("dlg_error"), lang_get_string("kvn", "ERROR: open hotkey-file"));
    show_hotkeys();
    if (!is_standalone || !par() || !global_prop.edip_user_script)
        return;
    wait_for([this, file = hotkeys->file(), its = scanner](const std::stop_token &) {
        hotkey_gen_send_edip_user_script(file, gen_path({session_directory, "pad-edip-user_script"}).c_str(),
                                         session.panel_port, its.host.c_str(), its.proxy.c_str());
    });
}

void clv_quick_scan::edit_hotkeys(const char *message)
{
    GtkWidget *const dialog = clv_hotkey_dialog_open(
        GTK_WIDGET(top), *hotkeys, keys_file, HOTKEY_APP_QUICKSCAN, [this] { show_hotkeys(); }, message);
    // Connected only when no dialog was noted before, so one that is merely opened again does not
    // get the handler twice.
    if (!std::exchange(hotkey_dialog, dialog))
        g_signal_connect(dialog, "destroy", G_CALLBACK(gtk_widget_destroyed), &hotkey_dialog);
}

void clv_quick_scan::show_hotkeys() { hotkey_box = init_hotkey_box(hotkey_row, hotkey_box, *hotkeys); }
