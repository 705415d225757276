/*
 * Binds the tool's signals to its members. commands() builds one list in which each signal name
 * stands beside a lambda: first the fixed rows, then those made from TOOLS and SWITCHES, then
 * those that view_commands and mask_commands supply. The lambdas hold `this`, so the list must not
 * be used after the clv_scan_tool is gone. Control also runs the other way: select_tool reports
 * the new state under the same signal names.
 */
#include "scan-tool/clv_scan_tool_members.h"

#include "dialog/clv_ask.h"
#include "foundation/lang.h"
#include "hotkeys/clv_hotkey_dialog.h"
#include "hotkeys/signal_hotkey_run.h"
#include "masks/mask_commands.h"
#include "script/script_module.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"
#include "settings/clv_settings.h"
#include "view/clv_view.h"
#include "view/view_commands.h"
#include "windows/clv_about.h"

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

} // namespace

// Returns 0 when there is no image, and 1 when the scan is refused with a message. Otherwise the
// result is that of the scan itself. The comma expressions drop what tell_info returns.
int clv_scan_tool::save()
{
    if (!clv_scan_tool_if_image_present(self))
        return tell_info(lang_get_string("scan_status", "No images available")), 0;
    if (const char *const why = why_outdated())
        return tell_info(why), 1;
    if (const std::string why = clv_scan_tool_get_refusal(self); !why.empty())
        return tell_info(why.c_str()), 1;
    // Without a main window there is no job, and scan(true) brings the regions into files.
    return save_into_job ? save_into_job() : scan(true);
}

void clv_scan_tool::edit_hotkeys(const char *message)
{
    // `hotkeys` stays null until there is a window, and without a file name there is nothing to
    // edit. The callback draws the hotkeys anew after a change.
    if (hotkeys && !hotkey_file.empty())
        clv_hotkey_dialog_open(
            GTK_WIDGET(top), *hotkeys, hotkey_file, HOTKEY_APP_SCANTOOL, [this] { show_hotkeys(); }, message);
}

std::vector<signal_command> clv_scan_tool::commands()
{
    using call = const script_signal_call &;
    // A bool is turned round where a command returns one, so that 0 means done: signal-tool-exit
    // gives 1 when the user has chosen to keep the window.
    std::vector<signal_command> all = {
        {"signal-script-settings-init", BESIDE_ANYTHING,
         [this] { hold(script_module_get_drx_par(SLOT_MAIN)); }},
        {"signal-tool-single-scan", [this] { return scan(false); }},
        {"signal-tool-save-images-to-kvn", [this] { return save(); }},
        {"signal-script-state-changed", BESIDE_ANYTHING, [this] { show_activity(); }},
        {"signal-tool-scan-stop", BESIDE_ANYTHING,
         [this] {
             signal_hotkey_set_stop();
             drx_scan_soft_stop(*engine);
         }},
        {"signal-stop", BESIDE_ANYTHING,
         [this] {
             signal_hotkey_set_stop();
             drx_scan_stop(*engine);
         }},
        {"signal-tool-set-duplex-view",
         [this](call now) {
             // Without a message the view stays as it is.
             if (now.message)
                 set_duplex_view(script_signal_check_on_off(now.message));
         }},
        {"signal-tool-settings", [this] { clv_settings_parbox(settings, nullptr, true); }},
        {"signal-tool-edit-hotkey", [this](call now) { edit_hotkeys(now.message); }},
        {"signal-tool-about", BESIDE_ANYTHING, [this] { clv_about(self); }},
        {"signal-tool-help", BESIDE_ANYTHING, [this] { return clv_manual(self); }},
        {"signal-tool-save-log", BESIDE_ANYTHING, [this] { clv_save_log(self); }},
        {"signal-tool-fullscreen", [this] { return !clv_view_fullscreen_open(active); }},
        {"signal-tool-exit", [this] { return !clv_scan_tool_exit(self); }},
    };
    // Capturing `row` by reference is sound because the tables have static storage and outlive the
    // loop.
    for (const auto &row : TOOLS)
        all.emplace_back(row.signal, [this, &row](call now) {
            // "0" is ignored: a tool goes off only when another is selected, so that one of them
            // stays on.
            if (!now.message || atoi(now.message) != 0)
                select_tool(row.tool);
        });
    for (const auto &row : SWITCHES)
        all.emplace_back(row.signal, [this, &row](call now) {
            switch_tool(row.tool, script_signal_check_on_off(now.message));
        });
    // The view is passed as a function, since `active` may be another one by the time a command
    // runs.
    for (signal_command &command : view_commands("signal-tool", [this] { return active; }))
        all.push_back(std::move(command));
    const auto page = [this] {
        // `view` is fixed when the page is asked for, so a mask chosen later goes to the side
        // whose regions were read, even if the other has become active meanwhile.
        const auto set = [this, view = active](const std::string &mask, bool replace) {
            if (!is_gone(self))
                clv_view_choose_mask(view, mask.c_str(), replace);
        };
        return mask_page{clv_view_get_save_str(active), set};
    };
    for (signal_command &command :
         mask_commands("signal-tool", {.widget = self,
                                      .typ = MASK_TOOL,
                                      .job = script_module_get_job_capture_path,
                                      .page = page,
                                      .tell_error = [this](const char *text) { tell_error(text); }}))
        all.push_back(std::move(command));
    return all;
}

void clv_scan_tool::select_tool(unsigned tool)
{
    for (GtkWidget *const view : {front, back})
        clv_view_set_active_tool(view, tool);
    // The loop goes over the whole table, so the button of the previous tool gets its "0" along
    // with the "1" of the new one.
    for (const auto &row : TOOLS)
        kvn_script_signal_update(nullptr, row.signal, UPDATE_OFF, row.tool == tool ? "1" : "0");
}
