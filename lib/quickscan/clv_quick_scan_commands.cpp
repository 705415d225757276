#include "config/kvn_env.h"
#include "config/misc_check_scan_hotkey_active.h"
#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "platform/process.h"
#include "quickscan/clv_quick_scan_members.h"
#include "settings/clv_settings.h"
#include "view/clv_view.h"
#include "windows/clv_about.h"
#include "windows/kvn_debug.h"

signal_guard clv_quick_scan::when_free()
{
    return [this](const script_signal_call &call) -> std::optional<int> {
        const std::string why =
            misc_check_scan_hotkey_active(is_scanning, static_cast<unsigned>(call.origin));
        if (why.empty())
            return {};
        tell_info(why.c_str());
        return 0;
    };
}

// For the view that the user works in.
std::vector<signal_command> clv_quick_scan::view_commands()
{
    const auto on_view = [this](auto act) {
        return [this, act] {
            if (focus < 0)
                return 1;
            if constexpr (std::is_void_v<decltype(act(self))>)
                return act(views[static_cast<size_t>(focus)]), 0;
            else
                return act(views[static_cast<size_t>(focus)]) ? 0 : 1;
        };
    };
    return {
        {"signal-pad-zomm-minus", on_view(clv_view_zoom_minus)},
        {"signal-pad-zomm-org", on_view(clv_view_zoom_org)},
        {"signal-pad-zomm-plus", on_view(clv_view_zoom_plus)},
        {"signal-pad-zomm-x-fit", on_view(clv_view_zoom_x_fit)},
        {"signal-pad-zomm-y-fit", on_view(clv_view_zoom_y_fit)},
        {"signal-pad-zomm-full-fit", on_view(clv_view_zoom_full_fit)},
        {"signal-pad-image-left", on_view(clv_view_move_left)},
        {"signal-pad-image-right", on_view(clv_view_move_right)},
        {"signal-pad-image-up", on_view(clv_view_move_up)},
        {"signal-pad-image-down", on_view(clv_view_move_down)},
        {"signal-pad-fullscreen", on_view(clv_view_fullscreen_open)},
    };
}

std::vector<signal_command> clv_quick_scan::other_commands()
{
    using call = const script_signal_call &;
    const signal_guard free = when_free();
    const auto open_settings = [this] { clv_settings_parbox(settings, nullptr, true); };
    std::vector<signal_command> all = {
        {"signal-pad-save-image", free, [this] { return save_images(); }},
        {"signal-pad-external-viewer", free, [this] { return view_outside(); }},
        {"signal-pad-setup", free, [this] { choose_session(); }},
        {"signal-pad-properties", free, open_settings},
        {"signal-pad-settings", free, open_settings},
        {"signal-pad-about", [this] { clv_about(self); }},
        {"signal-pad-help",
         [this] {
             const std::string manual = gen_path({KVN_ENV ? KVN_ENV->path_docu : ".", "Korvane Manual.pdf"});
             if (!clv_exists(manual.c_str()))
                 return tell_info(lang_get_string("quick_scan", "The manual is not installed.")), 1;
             return open_document(manual.c_str());
         }},
        {"signal-pad-save-log",
         [this] {
             const char *const log = is_standalone ? "QUICK_SCAN_LOG_FILE" : "KVN_LOG_FILE";
             kvn_debug_save_log_files(self, kvn_env_log_file(log).c_str(), nullptr);
         }},
        {"signal-script-scanner-changed", [this] { scanner_changed(); }},
        {"signal-pad-exit", free, [this] { return !exit(true); }},
        {"signal-exit", [this] { return !exit(false); }},
    };
    if (is_standalone) { // else the main window does these
        all.push_back({"signal-pad-save-images-to-kvn", free, [this] { return save_images(); }});
        all.push_back({"signal-hotkey-edit", free, [this](call now) { edit_hotkeys(now.message); }});
        all.push_back({"signal-kvn-exit", [this](call now) {
                           const std::string_view how = now.message ? now.message : "";
                           return !exit(how != "now" && how != "quick");
                       }});
    }
    return all;
}
