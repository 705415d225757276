/*
 * Connects script signals to the tools of the active drawing area and keeps the buttons in step
 * with them. Tables tie each signal to its action or its kind of tool. A signal asks `active` for
 * the drawing area when it arrives, and a listener on each root refreshes the buttons if its area
 * is the active one. A mere change of the active area sends no event here, so tool_signals_show
 * has to be called for it.
 */
#include "view/tool_signals.h"

#include "dialog/widget_class.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"
#include "view/clv_draw.h"

namespace
{

constexpr struct {
    const char *signal;
    void (*run)(tool_root &root);
    // Decides just whether the button is sensitive. `run` is not guarded by it, since each of
    // these functions does nothing when there is nothing to do.
    bool (*can_run)(const tool_root &root);
} COMMANDS[] = {
    {"signal-tool-dup-rect-horizontal", clv_tool_dup_horizontal,
     [](const tool_root &root) { return root.selected && root.selected->info.kind == TOOL_RECT; }},
    {"signal-tool-dup-rect-vertical", clv_tool_dup_vertical,
     [](const tool_root &root) { return root.selected && root.selected->info.kind == TOOL_RECT; }},
    {"signal-tool-remove-selected", clv_tool_remove_selected,
     [](const tool_root &root) { return root.selected != nullptr; }},
    {"signal-tool-remove-all", clv_tool_remove_all,
     [](const tool_root &root) { return !root.tools.empty(); }},
    {"signal-tool-undo", [](tool_root &root) { clv_tool_undo(root); },
     [](const tool_root &root) { return !root.undo.empty(); }},
};

// These draw one tool with the next press. A view has one split of each kind.
constexpr struct {
    const char *signal;
    unsigned select;
} ONE_TOOL[] = {
    {"signal-tool-set-one-rectangle", SELECT_RECT},
    {"signal-tool-set-one-hsplit", SELECT_HSPLIT},
    {"signal-tool-set-one-vsplit", SELECT_VSPLIT},
    {"signal-tool-set-one-ext-hsplit", SELECT_EXT_VSPLIT}, // the older name of the next one
    {"signal-tool-set-one-ext-vsplit", SELECT_EXT_VSPLIT},
};

// Their buttons show whether there is such a tool. What they do concerns all views of a window.
constexpr struct {
    const char *signal;
    tool_kind kind;
} SWITCHES[] = {
    {"signal-tool-asplit", TOOL_ASPLIT},
    {"signal-tool-msplit", TOOL_MSPLIT},
    {"signal-tool-entire-image", TOOL_ENTIRE_IMAGE},
};

void show_states(const tool_root &root)
{
    for (const auto &command : COMMANDS)
        kvn_script_signal_set_sensitive(nullptr, command.signal, command.can_run(root));
    for (const auto &one : ONE_TOOL) {
        // The lookup is used unchecked, so a `select` added to the table must belong to a kind. A
        // single kind cannot be chosen while its tool exists, as tool_add would refuse a second
        // one.
        const tool_kind_info &kind = *tool_kind_by_select(one.select);
        kvn_script_signal_set_sensitive(nullptr, one.signal,
                                        !kind.single || !tool_search_by_type(root, kind.kind));
    }
    for (const auto &row : SWITCHES)
        kvn_script_signal_update(nullptr, row.signal, UPDATE_OFF,
                                 tool_search_by_type(root, row.kind) ? "1" : "0");
}

// Which one the next press draws. Null: none.
void show_one_tool(const char *signal)
{
    // Compares addresses, not text: callers pass a pointer taken from ONE_TOOL, or null.
    for (const auto &one : ONE_TOOL)
        kvn_script_signal_update(nullptr, one.signal, UPDATE_OFF, one.signal == signal ? "1" : "0");
}

} // namespace

void tool_signals_listen(GtkWidget *window, const std::vector<GtkWidget *> &draws,
                         std::function<GtkWidget *()> active)
{
    std::vector<signal_command> commands;
    for (const auto &command : COMMANDS)
        commands.emplace_back(command.signal,
                              [active, run = command.run] { run(clv_draw_get_tool_root(active())); });
    // `one` can be captured by reference because the table is static and outlives the signals.
    for (const auto &one : ONE_TOOL)
        commands.emplace_back(one.signal, [active, &one](const script_signal_call &call) {
            // A signal without a message switches on. Off passes 0 and clears the buttons.
            const bool is_on = !call.message || script_signal_check_on_off(call.message);
            clv_draw_set_one_tool(active(), is_on ? one.select : 0);
            show_one_tool(is_on ? one.signal : nullptr);
        });
    kvn_script_signal_listen(window, std::move(commands));
    for (GtkWidget *const draw : draws) {
        // The buttons go off with the release, and false lets other handlers have the event too.
        on_event(draw, "button-release-event", [](GdkEvent *) { return show_one_tool(nullptr), false; });
        tool_root &root = clv_draw_get_tool_root(draw);
        tool_root_listen(root, draw, [&root, draw, active](tool_event event, const tool *) {
            // A drag sends TOOL_CHANGED with each motion, and neither that nor a new order alters
            // what show_states reads. At TOOL_ROOT_ENDS the test stops before it asks `active`.
            if (event != TOOL_CHANGED && event != TOOL_ORDER && event != TOOL_ROOT_ENDS && active() == draw)
                show_states(root);
        });
    }
    // The listeners wait for an event, so the first state is shown directly.
    tool_signals_show(active());
}

void tool_signals_show(GtkWidget *draw) { show_states(clv_draw_get_tool_root(draw)); }
