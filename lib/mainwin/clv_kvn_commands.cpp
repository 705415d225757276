/*
 * Builds the table of commands for what surrounds the work on a job: scan settings, login, the
 * user view, properties, global symbols and variables, help and logs. other_commands pairs signal
 * names with handlers, short ones inline and longer ones as methods above it. A handler may run a
 * dialog, and the window can be gone when the dialog ends, so is_gone(self) is asked before the
 * window's state is used again. Where a handler gives a result, 0 stands for done and
 * SIGNAL_GIVEN_UP for a dialog that ended without its choice.
 */
#include "mainwin/clv_kvn_members.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "platform/process.h"
#include "script/signal_command.h"
#include "settings/clv_settings.h"
#include "user-windows/clv_login.h"
#include "user-windows/clv_user_list_dialog.h"
#include "users/modes.h"
#include "windows/clv_about.h"
#include "windows/clv_global.h"
#include "windows/clv_kvn_prop.h"
#include "windows/clv_view_browser.h"
#include "windows/kvn_debug.h"

// What the menu has beside jobs, scans and pages.

namespace
{

// A page of the web: other programs may ask for it, too, and other documents are not theirs to open.
int open_url(const std::string &address)
{
    return address.starts_with("http://") || address.starts_with("https://") ? open_document(address.c_str())
                                                                             : 1;
}

} // namespace

// Gives 0 when logins are not checked at all, and SIGNAL_GIVEN_UP for each result but LOGIN_DONE,
// the wish to exit included. With for_one_action nobody is told of a new user.
int clv_kvn::log_in(const script_signal_call &call, bool for_one_action)
{
    if (!modes_check_enabled())
        return 0;
    // The message is read as hexadecimal: "10" is policy 16, and text that does not begin with a
    // hex digit is policy 0.
    const int policy = call.message ? static_cast<int>(strtoul(call.message, nullptr, 16)) : LOGIN_MAY_EXIT;
    const login_result result = clv_login(call.sender ? call.sender : self, policy);
    if (is_gone(self))
        return 0;
    if (result == LOGIN_EXIT) {
        // Set before exit(), because the question whether to end the program is left out when this
        // flag is set.
        global_prop.exit_requested = true;
        exit();
    } else if (result == LOGIN_DONE && !for_one_action) {
        kvn_script_signal_send({.name = "signal-script-user-changed", .sender = self});
    }
    return result == LOGIN_DONE ? 0 : SIGNAL_GIVEN_UP;
}

int clv_kvn::choose_view()
{
    GtkWidget *const browser = clv_view_browser_new();
    if (run_dialog(browser) != 0)
        return SIGNAL_GIVEN_UP;
    // Stored before the signal goes out, since the signal itself does not carry the name.
    kvn_env_set_view(clv_view_browser_get_view_name(browser).c_str());
    kvn_script_signal_send("signal-kvn-load-user-view");
    return 0;
}

void clv_kvn::change_properties()
{
    constexpr char FLAGS[] = "KvnProperties.KvnPropFlags";
    constexpr unsigned NEEDS_RESTART = 0x1;
    run_dialog(clv_kvn_prop_new());
    if (is_gone(self))
        return;
    tell_ready();
    const unsigned flags = kvn_env_cfg_get_uint(FLAGS, 0);
    if (!(flags & NEEDS_RESTART))
        return;
    // Cleared and written before the message, so that one change asks for one restart. The other
    // flags stay: 0x5 becomes 0x4.
    kvn_env_cfg_set_uint(FLAGS, flags & ~NEEDS_RESTART);
    kvn_env_cfg_write();
    say("dlg_info", lang_get_string("setup", "Please restart Korvane"));
}

std::vector<signal_command> clv_kvn::other_commands()
{
    using call = const script_signal_call &;
    // Makes a handler from a function that builds a dialog. The inner lambda holds copies of
    // `this` and `make`, since it is called long after run has returned.
    const auto run = [this](GtkWidget *(*make)()) {
        return [this, make] {
            run_dialog(make());
            if (!is_gone(self))
                tell_ready();
        };
    };
    return {
        {"signal-kvn-settings",
         [this] {
             // A reason is looked for only when there are no settings to get. When why_no_scan has
             // none either, the dialog opens all the same.
             if (const char *const why = clv_settings_get(settings) ? nullptr : why_no_scan())
                 return tell_info(why), 1;
             const auto order =
                 clv_read_file(kvn_env_check_view_file("scripte", "kvn-parbox.kvn-cfg").c_str());
             clv_settings_parbox(settings, order ? order->c_str() : nullptr, true);
             return 0;
         }},
        {"signal-kvn-login", BESIDE_ANYTHING, [this](call now) { return log_in(now, false); }},
        {"signal-kvn-login-temp", BESIDE_ANYTHING,
         [this](call now) { // modes_check_login asks, and takes the login back
             return now.origin == SIGNAL_FROM_PROGRAM && !now.sender
                        ? log_in(now, true)
                        : signal_fails(
                              "it belongs to a choice that needs a right: signal-kvn-login is a login");
         }},
        {"signal-kvn-logout",
         [this](call now) {
             // The rights go first, so listeners to the change already find nobody logged in, and
             // a login given up afterwards does not bring the old user back here.
             modes_set_mode(MODE_NOBODY);
             modes_set_user("None");
             kvn_script_signal_send({.name = "signal-script-user-changed", .sender = now.sender});
             kvn_script_signal_send("signal-kvn-login");
         }},
        {"signal-kvn-user-list", [this] { return clv_user_management(self); }},
        {"signal-kvn-select-user-view", [this] { return choose_view(); }},
        {"signal-kvn-properties", [this] { change_properties(); }},
        {"signal-kvn-global-symbols", run(clv_global_symbols_new)},
        {"signal-kvn-global-vars", ACTIVE_LOADING,
         [this] {
             // Copied before leave(), which empties `job`. The result of return_to is dropped
             // further down, as it is SIGNAL_GIVEN_UP even when the job is open again.
             const std::string before = job ? job->file : "";
             if (!leave()) // its names may use them
                 return 1;
             run_dialog(clv_global_vars_new());
             if (!is_gone(self))
                 return_to(before);
             return 0;
         }},
        {"signal-kvn-help", BESIDE_ANYTHING, [this] { return clv_manual(self, true); }},
        {"signal-open-url", BESIDE_ANYTHING,
         [](call now) { return open_url(now.message ? now.message : ""); }},
        {"signal-kvn-dont-push", BESIDE_ANYTHING,
         [this] { tell(lang_get_string("kvn", "Don't push this button anoymore"), CLV_STATUS_TELL_INFO); }},
        {"signal-kvn-about", BESIDE_ANYTHING, [this] { clv_about(self); }},
        {"signal-kvn-save-log", BESIDE_ANYTHING,
         [this] {
             kvn_debug_save_log_files(self, kvn_env_log_file("KVN_LOG_FILE").c_str(), "\nSaved by user\n");
         }},
    };
}
