/*
 * Builds the button row and keeps it in step with the scanner's settings. rows() describes the
 * buttons as a table, from which ctrl_bar makes the widgets; a press goes out as the signal named
 * in its row. Settings come in through set_par, and par_binding calls show() when they change. The
 * free functions reach the members through the widget.
 */
#include "scan-tool/clv_tool_ctrl.h"

#include "config/global_prop.h"
#include "control-bars/ctrl_bar.h"
#include "foundation/lang.h"
#include "script-widgets/scr_binding.h"
#include "settings/clv_set.h"
#include "settings/par_binding.h"

#include <algorithm>

namespace
{

constexpr char TOOL[] = "tool-ctrl";
// Bit 31 lies above the highest of clv_tool_ctrl_flags, 0x800000, so the two kinds of flag can
// share one word in the bar.
constexpr unsigned HAS_DUPLEX = 0x80000000; // a flag that the scanner's settings set

ctrl_row button(const char *icon, const char *signal, const char *tooltip, unsigned flag,
                const char *label = nullptr)
{
    return {.icon = icon, .signal = signal, .tooltip = tooltip, .flag = flag, .group = TOOL, .label = label};
}
// A switch, or one of those of which one is on.
ctrl_row toggle(const char *icon, const char *signal, const char *tooltip, unsigned flag,
                const char *label = nullptr)
{
    ctrl_row row = button(icon, signal, tooltip, flag, label);
    row.is_toggle = true;
    return row;
}

// Takes the finished duplex control because its box is placed in the bar as a row of its own.
std::vector<ctrl_row> rows(const ctrl_set &duplex)
{
    // Rows without a flag, such as the soft stop and the whole image, are not reached by any bit
    // given to clv_tool_ctrl_set_flags.
    std::vector<ctrl_row> all = {
        {.icon = "save_one_to_file",
         .signal = "signal-tool-single-scan",
         .tooltip = lang_dummy("", "tool-ctrl", "Scan a preview"),
         .flag = TOOL_CTRL_SINGLE,
         .label = lang_get_string("tool-ctrl", "Preview")},
        {.icon = "scan_stop",
         .signal = "signal-tool-scan-stop",
         .tooltip = lang_dummy("", "toolbar 0", "Scan stop"),
         .remote = "remote-tool-scan-stop"},
        button("stop", "signal-stop", lang_dummy("", "tool-ctrl", "Stop immediately"), TOOL_CTRL_STOP),
        {nullptr},
        button("send_to_kvn", "signal-tool-save-images-to-kvn",
               lang_dummy("", "tool-ctrl", "Save image to KVN"), TOOL_CTRL_SAVE,
               lang_get_string("tool-ctrl", "Into the job")),
        {nullptr},
        toggle("rescan", "signal-kvn-toggle-rescan", lang_dummy("", "tool-ctrl", "Rescan Mode"),
               TOOL_CTRL_RESCAN),
        button("switch-to-kvn", "signal-kvn-show-kvn", lang_dummy("", "tool-ctrl", "Switch to kvn"),
               TOOL_CTRL_SHOW_KVN),
        {nullptr},
        {.icon = "duplex", .widget = duplex.box},
        {"double_view", "signal-tool-set-duplex-view", lang_dummy("", "toolbar 0", "Duplex view on/off"),
         HAS_DUPLEX, true},
        {nullptr},
        toggle("move_image", "signal-tool-move-image", lang_dummy("", "tool-ctrl", "Move image"),
               TOOL_CTRL_MOVE_IMAGE),
        toggle("tool_move", "signal-tool-change", lang_dummy("", "tool-ctrl", "Change"), TOOL_CTRL_CHANGE),
        toggle("tool_destroy", "signal-tool-remove-single", lang_dummy("", "tool-ctrl", "Delete"),
               TOOL_CTRL_DELETE),
        button("tool_destroy_all", "signal-tool-remove-all", lang_dummy("", "tool-ctrl", "Delete all"),
               TOOL_CTRL_DELETE_ALL),
        {nullptr},
        toggle("tool_entire_image", "signal-tool-entire-image",
               lang_dummy("", "tool-ctrl", "Get entire image"), 0, lang_get_string("tool-ctrl", "Whole")),
        toggle("tool_vsplit", "signal-tool-v-split",
               lang_dummy("", "tool-ctrl", "Variable page splitting vertical"), TOOL_CTRL_VSPLIT),
        toggle("tool_hsplit", "signal-tool-h-split",
               lang_dummy("", "tool-ctrl", "Variable page splitting horizontal"), TOOL_CTRL_HSPLIT),
        toggle("tool_ext_vsplit", "signal-tool-ext-v-split",
               lang_dummy("", "tool-ctrl", "Extended variable page splitting vertical"),
               TOOL_CTRL_EXT_VSPLIT),
        toggle("tool_rect", "signal-tool-rectangle", lang_dummy("", "tool-ctrl", "Scan rectangles"),
               TOOL_CTRL_RECTANGLE, lang_get_string("tool-ctrl", "Rectangle")),
        toggle("tool_asplit", "signal-tool-asplit", lang_dummy("", "tool-ctrl", "Automatic splitting"),
               TOOL_CTRL_ASPLIT),
        toggle("tool_asplit", "signal-tool-msplit", lang_dummy("", "tool-ctrl", "Automatic splitting"),
               TOOL_CTRL_MSPLIT),
        {nullptr},
        button("hotkey", "signal-tool-edit-hotkey", lang_dummy("", "tool-ctrl", "Edit hotkey file"),
               TOOL_CTRL_HOTKEY),
        button("info", "signal-tool-about", lang_dummy("", "tool-ctrl", "info"), TOOL_CTRL_ABOUT),
        button("questionmark", "signal-tool-help", lang_dummy("", "tool-ctrl", "Help"), TOOL_CTRL_HELP),
        {nullptr},
        button("exit", "signal-tool-exit", lang_dummy("", "tool-ctrl", "Exit programm"), TOOL_CTRL_EXIT),
    };
    // What the program does not offer is dropped before the bar is built, so setting these bits
    // later finds no button. global_prop is read just once for each bar.
    std::erase_if(all, [](const ctrl_row &row) {
        return (row.flag == TOOL_CTRL_ASPLIT && !global_prop.asplit) ||
               (row.flag == TOOL_CTRL_MSPLIT && !global_prop.msplit);
    });
    return all;
}

// The order of the members matters: `bar` is built from `duplex`, and `binding` calls show(),
// which uses `bar`. Destruction runs backwards, so the binding goes before the widgets it reports
// to.
struct clv_tool_ctrl {
    explicit clv_tool_ctrl(GtkWidget *self)
        : duplex("duplex", lang_get_string("toolbar 0", "Duplex scan on/off"), 44),
          bar(self, rows(duplex), true)
    {
        clv_set_set_icon(duplex.set, "duplex");
        // Brings the buttons into the state for no settings until the owner supplies some.
        set_par(nullptr);
        // Once the settings are let go, a later change in them cannot call show() on widgets that
        // have been destroyed.
        on_signal(self, "destroy", [this] { binding.hold(nullptr); });
    }
    // Null is allowed. The duplex control and the bar must get the same settings, or the switch
    // would show one scanner and the buttons another.
    void set_par(const std::shared_ptr<drx_par> &par)
    {
        binding.hold(par);
        clv_set_drx_par(duplex.set, par);
        clv_set_refresh(duplex.set);
        show();
    }
    void show()
    {
        const std::shared_ptr<drx_par> &par = binding.par();
        // Without settings the mode counts as DRX_PAR_SCAN.
        const unsigned sets = par ? par->active_mode : DRX_PAR_SCAN;
        // The masked bits are compared as a whole: a mode that has further bits of DRX_PAR_DEBUG
        // set, besides those of DRX_PAR_IMAGE, does not light the rescan button.
        scr_binding_set_active(bar.widget("rescan"), (sets & DRX_PAR_DEBUG) == DRX_PAR_IMAGE);
        // The button for the duplex view depends on whether the settings have a "duplex" entry at
        // all, not on its value.
        bar.set_flags(par && drx_par_get_entry(*par, "duplex"), HAS_DUPLEX);
    }

    const ctrl_set duplex;
    ctrl_bar bar;
    par_binding binding{[this] { show(); }};
};

} // namespace

GType clv_tool_ctrl_get_type()
{
    // A GType name can be registered only once in a process, so the result is kept in a static.
    static const GType type = widget_class<clv_tool_ctrl>("ClvToolCtrl", GTK_TYPE_FRAME);
    return type;
}

// The given bits are switched on; none is switched off here.
GtkWidget *clv_tool_ctrl_new(unsigned flags)
{
    GtkWidget *const bar = widget_new(clv_tool_ctrl_get_type());
    clv_tool_ctrl_set_flags(bar, true, flags);
    return bar;
}

// Changes the named bits and leaves the others, so callers can switch single buttons without
// knowing the rest.
void clv_tool_ctrl_set_flags(GtkWidget *bar, bool on, unsigned bits)
{
    members<clv_tool_ctrl>(bar).bar.set_flags(on, bits);
}

void clv_tool_ctrl_set_drx_par(GtkWidget *bar, std::shared_ptr<drx_par> par)
{
    members<clv_tool_ctrl>(bar).set_par(par);
}

void clv_tool_ctrl_set_scan_active(GtkWidget *bar, bool on)
{
    // Just the duplex box goes insensitive. The stop buttons are not touched, as they are needed
    // during the scan.
    gtk_widget_set_sensitive(members<clv_tool_ctrl>(bar).duplex.box, !on);
}
