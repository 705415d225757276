#include "scan-tool/clv_scan_tool_members.h"

#include "config/kvn_env.h"
#include "config/misc_check_scan_hotkey_active.h"
#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "hotkeys/clv_hotkey_dialog.h"
#include "hotkeys/signal_hotkey_run.h"
#include "masks/mask_commands.h"
#include "platform/process.h"
#include "script/script_module.h"
#include "settings/clv_settings.h"
#include "view/clv_view.h"
#include "windows/clv_about.h"
#include "windows/kvn_debug.h"

namespace
{

// What a press in the views does. One of them is on.
constexpr struct {
    const char *signal;
    unsigned tool;
} TOOLS[] = {
    {"signal-tool-change", SELECT_CHANGE},          {"signal-tool-move-image", SELECT_MOVE},
    {"signal-tool-remove-single", SELECT_REMOVE},   {"signal-tool-rectangle", SELECT_RECT},
    {"signal-tool-v-split", SELECT_VSPLIT},         {"signal-tool-h-split", SELECT_HSPLIT},
    {"signal-tool-ext-v-split", SELECT_EXT_VSPLIT},
};

// These are there, or not.
constexpr struct {
    const char *signal;
    unsigned tool;
} SWITCHES[] = {
    {"signal-tool-entire-image", SELECT_ENTIRE_IMAGE},
    {"signal-tool-asplit", SELECT_ASPLIT},
    {"signal-tool-msplit", SELECT_MSPLIT},
};

constexpr struct {
    const char *signal;
    void (*run)(GtkWidget *view);
} VIEW_COMMANDS[] = {
    {"signal-tool-zomm-minus", [](GtkWidget *view) { clv_view_zoom_minus(view); }},
    {"signal-tool-zomm-org", [](GtkWidget *view) { clv_view_zoom_org(view); }},
    {"signal-tool-zomm-plus", [](GtkWidget *view) { clv_view_zoom_plus(view); }},
    {"signal-tool-zomm-x-fit", [](GtkWidget *view) { clv_view_zoom_x_fit(view); }},
    {"signal-tool-zomm-y-fit", [](GtkWidget *view) { clv_view_zoom_y_fit(view); }},
    {"signal-tool-zomm-full-fit", [](GtkWidget *view) { clv_view_zoom_full_fit(view); }},
    {"signal-tool-image-left", clv_view_move_left},
    {"signal-tool-image-right", clv_view_move_right},
    {"signal-tool-image-up", clv_view_move_up},
    {"signal-tool-image-down", clv_view_move_down},
    {"signal-tool-fullscreen", [](GtkWidget *view) { clv_view_fullscreen_open(view); }},
};

} // namespace

signal_guard clv_scan_tool::when_free()
{
    return [this](const script_signal_call &call) -> std::optional<int> {
        const std::string why =
            misc_check_scan_hotkey_active(drx_scan_busy(*engine), static_cast<unsigned>(call.origin));
        return why.empty() ? std::nullopt : std::optional(tell_info(why.c_str()));
    };
}

int clv_scan_tool::save(const script_signal_call &call)
{
    if (!clv_scan_tool_if_image_present(self))
        return tell_info(lang_get_string("scan_status", "No images available")), 0;
    return save_into_job ? save_into_job(call) : scan(true);
}

void clv_scan_tool::edit_hotkeys(const char *message)
{
    if (hotkeys && !hotkey_file.empty())
        clv_hotkey_dialog_open(
            GTK_WIDGET(top), *hotkeys, hotkey_file, HOTKEY_APP_SCANTOOL, [this] { show_hotkeys(); }, message);
}

int clv_scan_tool::open_manual() const
{
    const std::string manual = KVN_ENV ? gen_path({KVN_ENV->path_docu, "Korvane Manual.pdf"}) : "";
    if (clv_exists(manual.c_str()))
        return open_document(manual.c_str());
    clv_status_msg(self, icon_get("dlg_info"), lang_get_string("scantool", "The manual is not installed."));
    return 0;
}

std::vector<signal_command> clv_scan_tool::commands()
{
    using call = const script_signal_call &;
    const signal_guard free = when_free();
    std::vector<signal_command> all = {
        {"signal-script-settings-init", [this] { hold(script_module_get_drx_par(SLOT_MAIN)); }},
        {"signal-tool-single-scan", free, [this] { return scan(false); }},
        {"signal-tool-save-images-to-kvn", free, [this](call now) { return save(now); }},
        {"signal-tool-scan-stop",
         [this] {
             signal_hotkey_set_stop();
             drx_scan_soft_stop(*engine);
         }},
        {"signal-stop",
         [this] {
             signal_hotkey_set_stop();
             drx_scan_stop(*engine);
         }},
        {"signal-tool-set-duplex-view",
         [this](call now) {
             if (now.message)
                 set_duplex_view(*now.message == '1');
         }},
        {"signal-tool-settings", free, [this] { clv_settings_parbox(settings, nullptr, true); }},
        {"signal-tool-edit-hotkey", free, [this](call now) { edit_hotkeys(now.message); }},
        {"signal-tool-about", [this] { clv_about(self); }},
        {"signal-tool-help", [this] { return open_manual(); }},
        {"signal-tool-save-log",
         [this] {
             kvn_debug_save_log_files(self, kvn_env_log_file("KVN_LOG_FILE").c_str(), "\nSaved by user\n");
         }},
        {"signal-tool-exit", free, [this] { clv_scan_tool_exit(self); }},
    };
    for (const auto &row : TOOLS)
        all.emplace_back(row.signal, [this, &row](call now) {
            if (!now.message || atoi(now.message) != 0)
                select_tool(row.tool);
        });
    for (const auto &row : SWITCHES)
        all.emplace_back(row.signal, [this, &row](call now) {
            switch_tool(row.tool, script_signal_check_on_off(now.message));
        });
    for (const auto &row : VIEW_COMMANDS)
        all.emplace_back(row.signal, [this, &row] { row.run(active); });
    const auto page = [this] {
        const auto set = [this, view = active](const std::string &mask, bool replace) {
            if (!is_gone)
                clv_view_set_save_str(view, mask.c_str(), replace);
        };
        return mask_page{clv_view_get_save_str(active), set};
    };
    for (signal_command &command : mask_commands(
             "signal-tool", {.widget = self,
                            .typ = MASK_TOOL,
                            .job = script_module_get_job_capture_path,
                            .page = page,
                            .tell_error = [this](const char *text) {
                                tell(text, CLV_STATUS_DISPLAY | CLV_STATUS_POPUP_OK | CLV_STATUS_ERROR);
                            }}))
        all.push_back(std::move(command));
    return all;
}

void clv_scan_tool::select_tool(unsigned tool)
{
    for (GtkWidget *const view : {front, back})
        clv_view_set_active_tool(view, tool);
    for (const auto &row : TOOLS)
        kvn_script_signal_update(nullptr, row.signal, UPDATE_OFF, row.tool == tool ? "1" : "0");
}
