/*
 * Lists the commands that the window answers besides those for scanning, as pairs of a signal name
 * and what it runs. build() registers the list once, so the entries look up the state of the
 * window when they are called. Commands for the view in focus are added from view_commands, and a
 * few more only where quick scan is a program of its own.
 */
#include "dialog/clv_ask.h"
#include "quickscan/clv_quick_scan_members.h"
#include "script/signal_command.h"
#include "settings/clv_settings.h"
#include "view/clv_view.h"
#include "view/view_commands.h"
#include "windows/clv_about.h"

std::vector<signal_command> clv_quick_scan::other_commands()
{
    using call = const script_signal_call &;
    const auto open_settings = [this] { clv_settings_parbox(settings, nullptr, true); };
    // Looked up at each call, since focus and views change; null while no view has the focus.
    const auto view = [this] { return focus < 0 ? nullptr : views[static_cast<size_t>(focus)]; };
    // 0 means that a command has done its work. exit() returns true when the window is closed, so
    // its result is turned round.
    std::vector<signal_command> all = {
        {"signal-pad-save-image", [this] { return save_images(); }},
        {"signal-pad-external-viewer", [this] { return view_outside(); }},
        {"signal-pad-setup", [this] { choose_session(); }},
        {"signal-pad-setup-scanner", [this](call now) { return setup_scanner(now); }},
        {"signal-pad-properties", open_settings},
        {"signal-pad-settings", open_settings},
        {"signal-pad-about", BESIDE_ANYTHING, [this] { clv_about(self); }},
        {"signal-pad-help", BESIDE_ANYTHING, [this] { return clv_manual(self); }},
        {"signal-pad-fullscreen", BESIDE_ANYTHING,
         [view] { return view() && clv_view_fullscreen_open(view()) ? 0 : 1; }},
        {"signal-pad-save-log", BESIDE_ANYTHING, [this] { clv_save_log(self); }},
        {"signal-script-scanner-changed", [this] { scanner_changed(); }},
        {"signal-pad-exit", [this] { return !exit(true); }},
        {"signal-exit", BESIDE_ANYTHING, [this] { return !exit(false); }},
    };
    for (signal_command &command : view_commands("signal-pad", view))
        all.push_back(std::move(command));
    if (is_standalone) { // else the main window does these
        all.push_back({"signal-pad-save-images-to-kvn", [this] { return save_images(); }});
        all.push_back({"signal-hotkey-edit", [this](call now) { edit_hotkeys(now.message); }});
        all.push_back({"signal-kvn-exit", BESIDE_ANYTHING, [this](call now) {
                           // Without a message this is "", which asks the user. "now" and "quick"
                           // close without a question, and unsaved pages are then kept.
                           const std::string_view how = now.message ? now.message : "";
                           return !exit(how != "now" && how != "quick");
                       }});
    }
    return all;
}
