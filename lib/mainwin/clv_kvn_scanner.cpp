/*
 * Connects the window to the chosen scanner and runs the script signals that choose, switch off,
 * reset or swap it for a while. A choice is stored first and then announced by
 * "signal-script-scanner-changed"; its handler saves the open job's settings and calls
 * set_up_scanner, which settles whether the job can scan or only be viewed. Settings travel from
 * the job's files into the shared parameters and back through current_set and save_settings. A
 * dialog or a connection may outlast the window or the job, hence the tests of is_gone and job in
 * set_up_scanner.
 */
#include "mainwin/clv_kvn_members.h"

#include "commands/errand.h"
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/wait_for.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/status_text.h"
#include "hotkeys/hotkey_panel.h"
#include "hotkeys/signal_hotkey_run.h"
#include "mainwin/scanner_cache.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_update.h"
#include "platform/gui_call.h"
#include "scan/image_info.h"
#include "scanner/clv_events.h"
#include "scanner/drx_command.h"
#include "scanner/drx_encode.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "settings/clv_device_finder.h"
#include "settings/clv_scanner_edit.h"
#include "settings/clv_settings.h"
#include "settings/settings_browser.h"

#include <algorithm>

namespace
{

constexpr int REMOTE_PORT = 8117;
constexpr unsigned OF_THE_PAGES = ACTIVE_PAGES | ACTIVE_PUTTING | ACTIVE_LOADING; // which need no scanner

// Empty text changes nothing. Fixed values carry DRX_PAR_FIX_2, the mark that load_settings clears
// before it merges the next set.
void merge(drx_par &par, const std::string &settings, const char *who, bool is_fixed)
{
    if (!settings.empty())
        drx_par_change(par, settings, who, is_fixed ? unsigned{DRX_PAR_FIX_2} : 0);
}

// A single command; the windows wait. Empty: it was done, else why not, for the user.
std::string ask_scanner(const std::string &address, const std::string &proxy, int (*command)(drx_req &drx))
{
    // Starts as "stopped", so that a wait which ends before the command has a result is not taken
    // for success, which is the empty string.
    std::string why = status_get_str(DRX_ERR_STOP_PRESSED).text;
    wait_for([&](const std::stop_token &stop) {
        const auto drx = drx_new_req();
        // Lets the stop token end the request. Declared after drx, it is destroyed before it.
        const drx_stop_with stopped(*drx, stop);
        drx_set_host(*drx, address.c_str());
        drx_set_proxy(*drx, proxy.c_str());
        const int result = command(*drx);
        why = result == DRX_OK ? "" : status_get_str(static_cast<unsigned>(result)).text;
        // For this code the scanner's own two status lines say more than the general text; they
        // are read before the request is closed.
        if (result == DRX_ERR_SCANNER)
            why += ":\n" + drx->status1 + "\n" + drx->status2;
        drx_close(*drx);
    });
    return why;
}

std::string no_scanner_text(const std::string &id)
{
    return clv_strdup_printf(lang_get_string_fmt("kvn", "There is no scanner %s"), id.c_str());
}

} // namespace

// ---- connecting ----

// Without a scanner that answers, the job is there to be looked at.
void clv_kvn::set_up_scanner(bool connect)
{
    scanner_id = kvn_scanner_cfg_get_chosen();
    saved = {}; // of another scanner, perhaps
    const std::string &directory = KVN_ENV.path_cfg_scanner;
    if (!kvn_scanner_cfg_exist(directory.c_str(), scanner_id.c_str())) {
        if (is_unattended()) { // nobody can define it
            mode = KVN_MODE_VIEWER;
            tell_info(no_scanner_text(scanner_id));
            return;
        }
        GtkWidget *const editor = clv_scanner_edit_new();
        clv_scanner_edit_set_mode(editor, SCANNER_EDIT_FILE);
        clv_scanner_edit_set_file(editor, gen_path({directory, scanner_id}).c_str());
        clv_scanner_edit_set_name(editor, scanner_id.c_str());
        clv_dialog_set_title(editor, lang_get_string("kvn", "Scanner ID does not exist, create."));
        const bool is_made = run_dialog(editor) == 0;
        // The dialog ran for as long as the user liked, so the window or the job may have gone
        // meanwhile.
        if (is_gone(self) || !job)
            return;
        if (!is_made) {
            mode = KVN_MODE_VIEWER;
            return;
        }
    }
    // Read only after the editor, so that a scanner defined a moment ago is found.
    kvn_scanner_cfg scanner = kvn_scanner_cfg_read_file(directory.c_str(), scanner_id.c_str());
    host = scanner.host;
    std::shared_ptr<drx_par> par;
    std::string silent_because;
    // A job that was scanning connects even without being asked: after "connect=no" with mode at
    // KVN_MODE_SCAN this is still entered. Otherwise par stays null and the job becomes a viewer.
    if (connect || mode == KVN_MODE_SCAN) {
        tell(lang_get_string("scan_status", "Connect"), CLV_STATUS_DISPLAY | CLV_STATUS_WORK);
        hear_scanner(false); // it serves one at a time
        // Connecting may fill in another MAC in scanner; the old one is kept to notice that.
        const std::string mac = scanner.mac;
        // The former value is put back afterwards, not plain false, so that a nested call does not
        // clear the flag of the outer one.
        const bool was_connecting = std::exchange(is_connecting, true);
        par = kvn_connect_get_drx_par(status, scanner, silent_because);
        if (is_gone(self))
            return;
        // Comes before the test of job: a job closed meanwhile must not leave the flag set.
        is_connecting = was_connecting;
        if (!job)
            return;
        if (par && scanner.mac != mac) {
            // While it connected, others may have changed the rest.
            kvn_scanner_cfg now = kvn_scanner_cfg_read_file(directory.c_str(), scanner_id.c_str());
            // Only the MAC goes into the fresh copy. An empty id means that no configuration was
            // read, and then nothing is written.
            kvn_scanner_cfg_set_mac(now, scanner.mac);
            if (!now.id.empty())
                kvn_scanner_cfg_write_file(now, directory.c_str());
        }
    }
    // Sets the new mode and keeps the old one, which decides below whether a missing scanner
    // deserves a message.
    const clv_kvn_mode wanted = std::exchange(mode, par ? KVN_MODE_SCAN : KVN_MODE_VIEWER);
    if (par) {
        drx_scan_set_host(*engine, scanner.host.c_str());
        drx_scan_set_proxy(*engine, scanner.proxy.c_str());
        if (global_prop.edip_user_script && hotkeys)
            wait_for([file = hotkeys->keys(), path = gen_path({job->capture, "tmp", "kvn.edip-scr"}),
                      scanner](const std::stop_token &) {
                hotkey_gen_send_edip_user_script(file, path.c_str(), REMOTE_PORT, scanner.host.c_str(),
                                                 scanner.proxy.c_str());
            });
        hear_scanner(true);
        par->active_mode = DRX_PAR_SCAN;
        load_settings(*par);
    } else if (!silent_because.empty()) {
        const char *const text = lang_get_string_fmt(
            "kvn", "The scanner %s does not answer. Is it switched on? The job is open for looking and "
                   "correcting. To scan, choose \"Settings\", \"Choose the scanner\".");
        // A reason is there only when connecting was tried and failed. Without one, the user hears
        // of it only if the job was to scan; a viewer that was not asked to connect stays quiet.
        tell_info((clv_strdup_printf(text, host.c_str()) + "\n\n" + silent_because).c_str());
    } else if (wanted == KVN_MODE_SCAN) {
        tell_info(lang_get_string("common", "Can't get scanner settings. viewer modus"));
    }
    // Handed out only now that the job's settings are merged in. In a viewer it is null, which
    // makes restore_settings return 1 and loading a settings file do nothing.
    script_module_set_drx_par(par, SLOT_MAIN);
    show_scan_tool_scanner();
    kvn_script_signal_send("signal-script-settings-init");
    if (is_rescan)
        set_rescan(false);
}

// Without a message the user picks in a dialog; with one, an address or an id says which scanner.
// Gives 0 when done, SIGNAL_GIVEN_UP when the user backs out and 1 when it fails.
int clv_kvn::select_scanner(const script_signal_call &call)
{
    std::string address, id, connects;
    // A field left out reads as NO_SCANNER, so an empty one was given without a value. A message
    // with just an id skips the part that makes a configuration from an address.
    call.read({msg_request::str("ScannerAddress", address, NO_SCANNER),
               msg_request::str("ScannerId", id, NO_SCANNER), msg_request::str("connect", connects, "no")});
    if (!call.message) {
        GtkWidget *const finder = clv_device_finder_new();
        if (run_dialog(finder) != 0)
            return SIGNAL_GIVEN_UP;
        if (!clv_device_finder_if_changed(finder))
            return 0;
        id = clv_device_finder_get_id(finder);
        connects = "yes";
        kvn_script_signal_send("signal-script-scanner-list-changed");
    } else if (address.empty() || id.empty()) { // such as by a variable that has no value
        return signal_fails("its message does not say which scanner");
    } else if (address != NO_SCANNER) {
        // The id is made from the address by replacing dots and colons: "a.b:80" becomes "a_b_80".
        id = address;
        std::ranges::replace_if(
            id, [](char c) { return c == '.' || c == ':'; }, '_');
        kvn_scanner_cfg scanner;
        scanner.id = id;
        scanner.name = scanner.host = address;
        // A configuration that exists is kept, as these bare values would overwrite what was set
        // in it.
        if (!kvn_scanner_cfg_exist(KVN_ENV.path_cfg_scanner.c_str(), id.c_str()) &&
            kvn_scanner_cfg_write_file(scanner, KVN_ENV.path_cfg_scanner.c_str()) != SCANNER_CFG_OK)
            return tell_error(lang_get_string("kvn", "The scanner cannot be saved.")), 1;
    }
    // Asked twice, because the signal in between can open the editor in which the user defines the
    // scanner.
    const auto is_known = [&id] {
        return id == NO_SCANNER || kvn_scanner_cfg_exist(KVN_ENV.path_cfg_scanner.c_str(), id.c_str());
    };
    if (!is_known() && (!job || is_unattended())) // else the user can define it now
        return tell_info(no_scanner_text(id)), 1;
    // Kept for going back. The new choice has to be stored before the signal, since set_up_scanner
    // reads it from there.
    const std::string before = kvn_scanner_cfg_get_chosen();
    kvn_scanner_cfg_choose(id);
    // Anything but "no", in capitals or not, connects; so does an empty value.
    const bool is_to_connect = g_ascii_strcasecmp(connects.c_str(), "no") != 0;
    kvn_script_signal_send("signal-script-scanner-changed", is_to_connect ? "connect=yes" : "connect=no");
    if (!is_known()) { // nor did he: the one before goes on
        kvn_scanner_cfg_choose(before);
        kvn_script_signal_send("signal-script-scanner-changed", "connect=yes");
        return SIGNAL_GIVEN_UP;
    }
    // Gives 1 if a connection was wanted for an open job and the mode is not scanning, else 0.
    // is_gone comes first, because job and mode belong to the window.
    return !is_gone(self) && job && is_to_connect && mode != KVN_MODE_SCAN; // it does not answer
}

int clv_kvn::shut_scanner_down(const script_signal_call &call)
{
    bool asks = false; // the menu does
    call.read({msg_request::yes("ask", asks)});
    const std::string id = kvn_scanner_cfg_get_chosen();
    const kvn_scanner_cfg scanner = kvn_scanner_cfg_read_file(KVN_ENV.path_cfg_scanner.c_str(), id.c_str());
    // An empty id means that the configuration could not be read.
    if (id == VIRTUAL_RESCAN || scanner.id.empty())
        return signal_fails("no scanner is chosen");
    const char *const question = lang_get_string_fmt("kvn", "Switch the scanner %s off?");
    if (asks && !clv_yes_no(self, clv_strdup_printf(question, scanner.host.c_str()).c_str()))
        return SIGNAL_GIVEN_UP;
    // The question may have outlasted the window. If leave() refuses, nothing is sent to the
    // scanner.
    if (is_gone(self) || !leave())
        return 1;
    kvn_connect_clear_cache(); // it has to be connected anew
    const std::string why_not = ask_scanner(scanner.host, scanner.proxy, [](drx_req &drx) {
        // Switching off needs an open session. If opening fails, its error is the answer and no
        // shutdown is sent.
        const int result = drx_open(drx);
        return result == DRX_OK ? drx_shutdown(drx) : result;
    });
    const char *const done = lang_get_string_fmt("kvn", "The scanner %s switches off.");
    return tell_answer(why_not, clv_strdup_printf(done, scanner.host.c_str()).c_str());
}

// Its own settings are those after switching on. That needs no session: whoever has one keeps it.
int clv_kvn::reset_scanner()
{
    prepared = {};
    // The scanner that the engine is set to, which need not be the one chosen in the
    // configuration. It is a copy, so it holds through the wait.
    const drx_host scanner = drx_get_host(*engine->drx);
    if (const char *const why = scanner.address.empty() ? why_no_scan() : nullptr)
        return tell_info(why), 1;
    return tell_answer(
        ask_scanner(scanner.address, scanner.proxy, [](drx_req &drx) { return drx_reset(drx, "settings"); }),
        lang_get_string("kvn", "The scanner was reset."));
}

// Ends a command of ask_scanner: an empty why_not shows done and gives 0, any other text is shown
// as an error and gives 1. The wait may have outlasted the window, so that is tested before
// anything is shown.
int clv_kvn::tell_answer(const std::string &why_not, const char *done) const
{
    if (is_gone(self))
        return 1;
    if (!why_not.empty())
        return tell_error(why_not.c_str()), 1;
    return tell(done, CLV_STATUS_DISPLAY | CLV_STATUS_INFO), 0;
}

void clv_kvn::hear_scanner(bool on)
{
    if (!KVN_EVENTS)
        return;
    if (!on)
        return clv_events_stop(*KVN_EVENTS);
    // Set before the start, so that the first event finds it. It captures nothing of this window.
    clv_events_set_callback(*KVN_EVENTS, [](const std::stop_token &stop) {
        const auto scan = [] {
            // Looked up at each event, so a file added later counts without connecting again. It
            // replaces the single scan.
            const std::string own = kvn_env_check_view_file("scripte", "events.kvn-signal-script");
            own.empty() ? kvn_script_signal_send("signal-kvn-single-scan")
                        : signal_hotkey_execute_file(own.c_str());
        };
        gui_call(scan, stop);
    });
    const kvn_scanner_cfg scanner =
        kvn_scanner_cfg_read_file(KVN_ENV.path_cfg_scanner.c_str(), scanner_id.c_str());
    clv_events_start(*KVN_EVENTS, scanner.host.c_str(), scanner.proxy.c_str());
}

// ---- another scanner for a while ----

void clv_kvn::push_scanner()
{
    // A fifth push is dropped without a word: after five pushes, four pops go back and the fifth
    // finds an empty stack and returns 0.
    constexpr size_t MOST = 4;
    if (scanner_stack.size() < MOST)
        scanner_stack.emplace_back(kvn_scanner_cfg_get_chosen(), mode);
}

// The scanner stays where a scan still needs it: then it can be taken back later.
int clv_kvn::pop_scanner(const script_signal_call &call)
{
    // With nothing to go back to there is no reason to wait.
    const std::string why = scanner_stack.empty() ? "" : signal_wait_for_turn(OF_THE_PAGES | call.own);
    if (!why.empty() && !is_gone(self))
        tell_info(why.c_str());
    if (!why.empty() || is_gone(self))
        return 1;
    // Tested again, as other commands may have emptied the stack during the wait.
    if (scanner_stack.empty())
        return 0;
    // Copied, because pop_back destroys the entry.
    const auto [id, its_mode] = scanner_stack.back();
    scanner_stack.pop_back();
    kvn_scanner_cfg_choose(id);
    // Has to precede the signal. That says "connect=no", yet set_up_scanner connects if mode is
    // KVN_MODE_SCAN: a scanner pushed while scanning is connected again, one pushed in a viewer is
    // not.
    if (job)
        mode = its_mode;
    return kvn_script_signal_send("signal-script-scanner-changed", "connect=no");
}

// Only pop-scanner can fail; an unknown or empty command does nothing and also gives 0.
int clv_kvn::do_internal(const std::string &command, const script_signal_call &call)
{
    if (command == "pop-scanner")
        return pop_scanner(call);
    if (command == "push-scanner")
        push_scanner();
    else if (command == "pop-scanner-all")
        scanner_stack.clear();
    else if (command == "clr-scanner-cache")
        kvn_connect_clear_cache();
    else if (command == "debug-job-edit")
        kvn_script_signal_send("signal-kvn-job-edit");
    return 0;
}

// ---- the settings of the open job ----

void clv_kvn::load_settings(drx_par &par)
{
    bool has_settings = false;
    drx_par_entry_clr_fixed_all(par, DRX_PAR_FIX_2); // by the job before
    // Sets are merged in the order read, so a later value replaces an earlier one, and only the
    // last set leaves its fixed marks. Within a set the fixed values come last and win.
    for (const scan_set &set : scan_sets_read(job->files, scanner_id)) {
        has_settings = has_settings || !set.settings.empty();
        drx_par_entry_clr_fixed_all(par, DRX_PAR_FIX_2); // or for another scanner
        merge(par, set.settings, "the job", false);
        merge(par, set.fixed, "the job", true);
        scan_tool.keep(
            {.tool_front = set.tool_front, .tool_back = set.tool_back, .tool_duplex = set.tool_duplex});
    }
    // Checked once after all sets, not on a mixture of half of them.
    drx_par_do_update(par, DRX_PAR_CHECK_ALL);
    // The parameters are passed on only if no set held settings.
    taken_over.begin(has_settings ? nullptr : par.shared_from_this());
}

scan_set clv_kvn::current_set() const
{
    scan_set set = scan_tool.regions();
    set.settings = clv_settings_get_par_str_ext(settings, ~0u);
    set.fixed = clv_settings_get_par_str_fixed(settings, 2);
    return set;
}

void clv_kvn::save_settings()
{
    const scan_set now = current_set();
    // Written only when something changed. saved follows only a successful write, so a failed one
    // is tried again at the next call.
    if (job && now != saved && scan_sets_write(job->files, scanner_id, now) == 0)
        saved = now;
}

int clv_kvn::restore_settings(const std::string &text)
{
    const auto par = script_module_get_drx_par(SLOT_MAIN);
    if (!job || !par)
        return 1;
    // As they are: a mode in them would bring the values that it was left with.
    drx_par_change(*par, text, "the job", DRX_PAR_IGNORE_SAVED);
    return 0;
}

void clv_kvn::use_settings_files(GtkWidget *bar)
{
    clv_settings_set_func(bar, SETTINGS_SAVE, [this, bar] { settings_file_save_browse(bar, current_set()); });
    clv_settings_set_func(bar, SETTINGS_LOAD, [this, bar] {
        // The parameters are fetched after the file is chosen, so they are those in use by then.
        // No file or no parameters: nothing changes.
        const auto set = settings_file_load_browse(bar);
        const auto par = script_module_get_drx_par(SLOT_MAIN);
        if (!set || !par)
            return;
        merge(*par, set->settings, "a file", false);
        merge(*par, set->fixed, "a file", true);
        scan_tool.set_regions(*set);
    });
}

std::vector<signal_command> clv_kvn::scanner_commands()
{
    using call = const script_signal_call &;
    return {
        {"signal-kvn-scanner-select", OF_THE_PAGES, [this](call now) { return select_scanner(now); }},
        {"signal-script-scanner-changed", OF_THE_PAGES,
         [this](call now) {
             // The message is "connect=yes", "connect=no", empty or the id of a scanner. An id is
             // sent on as a selection, which comes back here with "connect=yes"; that names no
             // configuration, so it goes no further round.
             const std::string how = now.message ? now.message : "";
             // Recordings name the scanner that was chosen. Not everybody may choose one.
             if (!how.empty() && kvn_scanner_cfg_exist(KVN_ENV.path_cfg_scanner.c_str(), how.c_str()))
                 return kvn_script_signal_send(
                     "signal-kvn-scanner-select",
                     drx_encode_querry_fmt_strdup('&', {{"ScannerId", how}, {"connect", "yes"}}).c_str());
             // Without a job the choice is merely stored, for the next set_up_scanner to read.
             if (!job)
                 return 0;
             // Must come before set_up_scanner: scanner_id still names the old scanner, under
             // which these settings belong.
             save_settings();
             set_up_scanner(how == "connect=yes");
             if (is_gone(self) || !job)
                 return 0;
             show_mode();
             tell_ready();
             kvn_script_signal_send("signal-workspace-load");
             return 0;
         }},
        {"signal-scanner-shutdown", [this](call now) { return shut_scanner_down(now); }},
        {"signal-drx-scan-reset", [this] { return reset_scanner(); }},
        {"signal-kvn-cmd", BESIDE_ANYTHING,
         [this](call now) {
             const msg_list message = min_lex_split_msg(now.message, '&', '=');
             // These three are keys of the message themselves, as in "pop-scanner"; the others
             // come as a value, as in "cmd=clr-scanner-cache".
             for (const char *command : {"push-scanner", "pop-scanner", "pop-scanner-all"})
                 if (min_lex_split_msg_find(message, command))
                     return do_internal(command, now);
             return do_internal(min_lex_split_msg_get_str(message, "cmd", ""), now);
         }},
        {"signal-kvn-save-as-default-settings",
         [this] {
             return job ? scan_sets_set_default(job->files, clv_settings_get_par_str_ext(settings, ~0u)) : 1;
         }},
        {"signal-kvn-default-settings",
         [this] { return job ? restore_settings(scan_sets_get_default(job->files)) : 1; }},
        {"signal-kvn-restore-template-settings",
         [this] { return job ? restore_settings(scan_sets_get_template(job->files)) : 1; }},
        {"signal-kvn-restore-image-settings",
         [this] {
             const auto store = clv_img_mng_get_store(img_mng);
             // Position 0 means that no image is chosen; then, as without a store or readable
             // info, the result is 1.
             const int slot = clv_img_mng_get_list_pos(img_mng);
             const auto info =
                 store && slot
                     ? image_info_read(
                           store->paths.file(INFO_FILE, img_page_id(slot, store->entry(slot))).c_str())
                     : std::nullopt;
             return info ? restore_settings(info->settings) : 1;
         }},
    };
}
