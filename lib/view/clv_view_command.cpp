/*
 * Turns a message such as tool=rot90 into an action on the view: a zoom, a turn, a drawing tool, a
 * direct call or a signal for others. Each kind has its table of words, and clv_view::command
 * searches them one after the other. Rotations and mirrors are not carried out here: they are
 * stored in the view's turn, a confirm signal goes out, and clv_view_take_turn hands the turn over
 * and empties it.
 */
#include "config/global_prop.h"
#include "dialog/file_sel.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "masks/clv_mask_browser.h"
#include "masks/mask_file.h"
#include "script/script_module.h"
#include "script/signal_call.h"
#include "script/signal_command.h"
#include "view/clv_rot_dialog.h"
#include "view/clv_view_members.h"

#include <algorithm>
#include <strings.h>

// What buttons, keys and other programs ask of a view.

namespace
{

struct command_row {
    const char *word;
    void (*run)(clv_view &view);
};

constexpr command_row COMMANDS[] = {
    {"fullscreen_open", [](clv_view &view) { view.open_fullscreen(); }},
    {"fullscreen_close", [](clv_view &view) { view.close_fullscreen(); }},
    {"rotdialog", [](clv_view &view) { clv_view_rotate_dialog(view.self); }},
    {"deleteselected", [](clv_view &view) { clv_tool_remove_selected(clv_draw_get_tool_root(view.draw)); }},
    {"deleteall", [](clv_view &view) { clv_view_remove_all_tools(view.self); }},
    {"next", [](clv_view &view) { tool_root_select_next_tool(clv_draw_get_tool_root(view.draw)); }},
    {"duplicate_horizontal",
     [](clv_view &view) { clv_tool_dup_horizontal(clv_draw_get_tool_root(view.draw)); }},
    {"duplicate_vertical", [](clv_view &view) { clv_tool_dup_vertical(clv_draw_get_tool_root(view.draw)); }},
    {"preview_image",
     [](clv_view &view) {
         // Goes by what is on show now; with a place holder or nothing there, neither branch runs
         // and the word does nothing.
         if (view.page.shown == VIEW_PREVIEW)
             clv_view_reload(view.self, VIEW_IMAGE);
         else if (view.page.shown == VIEW_IMAGE)
             clv_view_reload(view.self, VIEW_PREVIEW);
     }},
};

constexpr struct {
    const char *word;
    int (*ask)(GtkWidget *view);
} TURNS[] = {
    {"rot90", [](GtkWidget *view) { return clv_view_rotate(view, 90, 1); }},
    {"rot180", [](GtkWidget *view) { return clv_view_rotate(view, 180, 1); }},
    {"rot270", [](GtkWidget *view) { return clv_view_rotate(view, 270, 1); }},
    {"hmirror", [](GtkWidget *view) { return clv_view_mirror(view, 1); }},
    {"vmirror", [](GtkWidget *view) { return clv_view_mirror(view, 2); }},
};

// What others do.
constexpr struct {
    const char *word, *signal;
} SIGNALS[] = {
    {"duplicateimage", "signal-img-mng-duplicate-image"}, {"delete_image", "signal-img-mng-delete-image"},
    {"undo", "signal-kvn-virtual-rescan-undo"},           {"undoall", "signal-kvn-virtual-rescan-undo-all"},
    {"apply", "signal-kvn-virtual-rescan-confirm"},
};

constexpr struct {
    const char *word;
    zoom_step step;
} ZOOMS[] = {
    {"fit_to_window", ZOOM_WINDOW}, {"fit_to_height", ZOOM_HEIGHT}, {"fit_to_width", ZOOM_WIDTH},
    {"zoom_minus", ZOOM_OUT},       {"zoom121", ZOOM_ORIGINAL},     {"zoom_plus", ZOOM_IN},
};

constexpr view_tool TOOLS[] = {
    {"magnifyingglass", SELECT_MAGNIFIER, view_tool::ONCE},
    {"rotdegree", SELECT_DEGREE_LINE, view_tool::ONCE},
    {"rectangle", SELECT_RECT, view_tool::ONCE_OR_ON}, // by "OnTool"
    {"embedded", SELECT_EMBEDDED, view_tool::ONCE_OR_ON},
    {"barcode", SELECT_BARCODE, view_tool::ONCE_OR_ON},
    {"ocr", SELECT_OCR, view_tool::ONCE_OR_ON},
    {"fillrectangle", SELECT_FILL, view_tool::ONCE_OR_ON},
    {"fillborder", SELECT_FILL_BORDER, view_tool::ONCE_OR_ON},
    {"rectify", SELECT_RECTIFY, view_tool::ONCE_OR_ON},
    {"verticalsplit", SELECT_VSPLIT, view_tool::ONCE_OR_ON},
    {"horizontalsplit", SELECT_HSPLIT, view_tool::ONCE},
    {"verticalextsplit", SELECT_EXT_VSPLIT, view_tool::ONCE},
    {"asplit", SELECT_ASPLIT, view_tool::ON},
    {"msplit", SELECT_MSPLIT, view_tool::ON},
    {"change", SELECT_CHANGE, view_tool::ON},
    {"moveimage", SELECT_MOVE, view_tool::ON},
    {"deletetool", SELECT_REMOVE, view_tool::ON},
};

// Case does not matter: ROT90 finds rot90. A missing row can be null because the tables are plain
// arrays, whose iterators are pointers.
template <class Table>
auto find(const Table &table, const std::string &word) -> decltype(std::begin(table))
{
    const auto row =
        std::ranges::find_if(table, [&](const auto &each) { return !strcasecmp(each.word, word.c_str()); });
    return row == std::end(table) ? nullptr : row;
}

} // namespace

std::span<const view_tool> view_tools() { return TOOLS; }

int clv_view::command(const char *message)
{
    if (is_showing || is_gone(self))
        return 0;
    clv_view_set_focus(self);
    // Handlers that run when the focus moves may close the view, so this is asked again before
    // draw is used.
    if (is_gone(self))
        return 0;
    std::string tool;
    bool on, for_one_press;
    min_lex_split_msg_get_ext(message, '&', '=',
                              {msg_request::str("tool", tool, "change"), msg_request::on("OnOff", on, true),
                               msg_request::on("OnTool", for_one_press, true)});
    // Fullscreen can be left without a picture, or the user would be stuck in it; all other words
    // fail here.
    if (!clv_draw_get_tool_root(draw).has_picture && strcasecmp(tool.c_str(), "fullscreen_close") != 0)
        return signal_fails("no picture is on show");
    // zoom() gives true when done, command() gives 0, hence the swap.
    if (const auto *const row = find(ZOOMS, tool))
        return zoom(row->step) ? 0 : 1;
    if (const auto *const row = find(TURNS, tool))
        return row->ask(self);
    if (const auto *const row = find(TOOLS, tool)) {
        // OnTool matters to ONCE_OR_ON tools alone: with it rectangle serves one press, without it
        // rectangle stays chosen. Switching off a tool for one press passes 0, whatever the word
        // was; the other call names the tool and passes the flag beside it.
        if (row->how == view_tool::ONCE || (row->how == view_tool::ONCE_OR_ON && for_one_press))
            clv_draw_set_one_tool(draw, on ? row->select : 0);
        else
            clv_draw_set_active_tool(draw, row->select, on);
    } else if (const auto *const other = find(COMMANDS, tool)) {
        other->run(*this);
    } else if (const auto *const signal = find(SIGNALS, tool)) {
        return kvn_script_signal_send(signal->signal);
    } else {
        return signal_fails(("there is no tool " + tool).c_str());
    }
    return 0;
}

int clv_view_cmd_do_msg(GtkWidget *view, const char *message) { return view_of(view).command(message); }

// Unlike command(), this answers 0 in every case, also for a cmd it does not know.
int clv_view::file_command(const script_signal_call &call)
{
    std::string what, file;
    int clear = 1;
    call.read({msg_request::str("cmd", what), msg_request::str("file", file),
               msg_request::integer("clear", clear, 1)});
    const std::string job = script_module_get_job_capture_path();
    // load replaces the message's file by the one picked in the dialog, image uses it as it is; an
    // empty name changes nothing.
    if (what == "load")
        file = file_sel_read(content, lang_get_string("view", "Select image file"), nullptr, nullptr,
                             {{lang_get_string("view", "All image files"),
                               "*.jpg;*.jpeg;*.tif;*.tiff;*.bmp;*.pbm;*.pgm;*.ppm;*.png"}});
    if ((what == "load" || what == "image") && !file.empty())
        clv_view_set_image_file(self, file.c_str());
    if (what == "save_mask_browser")
        if (const std::string mask = clv_view_get_save_str(self); !mask.empty())
            tool_misc_save_mask_browse(content, job.c_str(), mask.c_str(), MASK_MAIN);
    if (what == "restore_mask_browser")
        if (const auto mask = tool_misc_load_mask_browse(content, job.c_str(), MASK_MAIN))
            clv_view_choose_mask(self, mask->c_str(), clear != 0);
    return 0;
}

// ---- what makes the page anew ----

int clv_view::ask_for_turn(const page_turn &its)
{
    // Stored before the signal goes out, as a receiver may fetch the turn while it is being sent.
    turn = its;
    return kvn_script_signal_send("signal-kvn-virtual-rescan-confirm");
}

// The empty turn replaces one that nobody has fetched, so that a plain confirm does not rotate the
// page.
void clv_view::confirm()
{
    clv_view_set_focus(self);
    ask_for_turn({});
}

// The angle has scale parts to the degree and is converted to those of rotation_scale. If that is
// 100, 90 at scale 1 becomes 9000 and 5 at scale 2 becomes 250. The product has 64 bits so that it
// cannot overflow before the division, which drops fractions.
int clv_view_rotate(GtkWidget *view, int angle, int scale)
{
    g_return_val_if_fail(scale != 0, 1);
    const int all = global_prop.rotation_scale;
    return view_of(view).ask_for_turn(
        {.rotation = static_cast<int>(int64_t{angle} * all / scale), .scale = all});
}

int clv_view_mirror(GtkWidget *view, int direction)
{
    return view_of(view).ask_for_turn({.mirror = direction});
}

// Here the angle is in parts of rotation_scale already. A negative one gets a full turn added: at
// scale 10, -900 becomes 2700. VIEW_ROTATION_UNDO is no angle, so it is sorted out before the sum.
void clv_view_rot_dialog_rotate(GtkWidget *view, int angle)
{
    const int scale = global_prop.rotation_scale;
    if (angle != VIEW_ROTATION_UNDO) {
        view_of(view).ask_for_turn({.rotation = angle < 0 ? angle + 360 * scale : angle, .scale = scale});
        return;
    }
    clv_view_set_focus(view);
    kvn_script_signal_send("signal-kvn-virtual-rescan-undo");
}

void clv_view_rotate_dialog(GtkWidget *view)
{
    clv_view_set_focus(view);
    GtkWidget *const dialog = clv_rot_dialog_new();
    clv_rot_dialog_set_view(dialog, view);
    clv_dialog_run_with_toplevel(dialog, view_of(view).content, true);
}

// A second call gets an empty turn, so none is applied twice.
page_turn clv_view_take_turn(GtkWidget *view) { return std::exchange(view_of(view).turn, {}); }

tool_parlist clv_view_get_parlist(GtkWidget *view, unsigned flags)
{
    return clv_draw_get_parlist(view_of(view).draw, flags);
}

int clv_view_tools_present(GtkWidget *view, unsigned flags)
{
    return tool_root_tools_present(clv_view_get_tool_root(view), flags);
}
