/*
 * Keeps the tools that lie on a page: it owns them in a list, finds the one under the mouse, and
 * drags, selects, removes and restores them. Listeners of the root hear of this as events, through
 * one function that copes with listeners that come and go. A press fills root.drag, each motion
 * moves the dragged element on from the last point, and the release clears it. Removal can store a
 * tool as text in root.undo, and undo reads that text back. Resolution and unit come from the
 * settings, which call back when they change.
 */
#include "foundation/calc_unit.h"
#include "foundation/clv_str.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_update.h"
#include "view/tool.h"
#include "view/tool_texts.h"

#include <algorithm>
#include <cmath>
#include <utility>

std::function<std::vector<std::string>()> tool_embedded_functions;

namespace
{

constexpr size_t MOST_UNDO = 200; // tools: pages come and go all day

// Listeners hear an event in the order in which they were added. One that an earlier listener has
// removed meanwhile is skipped, and one added meanwhile has to wait for the next event.
void tell(tool_root &root, tool_event event, tool *which)
{
    const auto listeners = root.listeners; // they may change while they hear
    for (const auto &[owner, listener] : listeners)
        if (std::ranges::find(root.listeners, owner, [](const auto &row) { return row.first; }) !=
            root.listeners.end())
            listener(event, which);
}

void end_drag(tool_root &root)
{
    root.drag = {};
    root.hit = HIT_NONE;
}

// Where the point hits a tool: the selected one comes first, since it is the one that the user works on.
struct found_part {
    tool *which = nullptr;
    tool_element *element = nullptr;
    tool_hit part = HIT_NONE;
};
// Within a tool the first element that is hit wins, and among the other tools the order of
// root.tools decides. The pointers stay owned by the root and dangle once the tool is removed.
found_part find_part(const tool_root &root, screen_point at)
{
    const auto search = [&](tool &which) -> found_part {
        for (const auto &element : which.elements)
            if (const tool_hit part = element->find(root.space, at); part != HIT_NONE)
                return {&which, element.get(), part};
        return {};
    };
    if (root.selected)
        if (const found_part found = search(*root.selected); found.which)
            return found;
    for (const auto &which : root.tools)
        if (const found_part found = search(*which); found.which)
            return found;
    return {};
}

// The order matters: the text is saved while the tool is whole, then the drag and the selection
// let go of it, then it leaves the list. `which` is gone when this returns.
void remove_tool(tool &which, bool with_undo)
{
    tool_root &root = which.root;
    if (with_undo && which.info.undo) {
        // The size statement reads space.shown, so the full size takes its place while the text is
        // made. It is put back before a listener hears of the new entry.
        const view_size shown = std::exchange(root.space.shown, root.space.full); // to the pixel
        root.undo.push_back(tool_size_statement(root) + which.save_list());
        root.space.shown = shown;
        // The oldest entry goes first: the 201st pushes out the first.
        if (root.undo.size() > MOST_UNDO)
            root.undo.erase(root.undo.begin());
        tell(root, TOOL_UNDO, nullptr);
    }
    if (root.drag.which == &which)
        end_drag(root);
    if (root.selected == &which)
        tool_root_set_selected(root, nullptr);
    const auto at = std::ranges::find(root.tools, &which, &std::unique_ptr<tool>::get);
    if (at == root.tools.end())
        return;
    // Keeps the tool alive to the end of this function, so that listeners of TOOL_REMOVED can
    // still read it although the list no longer has it.
    const std::unique_ptr<tool> removed = std::move(*at);
    root.tools.erase(at);
    tell(root, TOOL_REMOVED, removed.get());
}

} // namespace

// ---- root ----

tool_root::tool_root() = default;

tool_root::~tool_root()
{
    tell(*this, TOOL_ROOT_ENDS, nullptr); // what shows the tools may live longer
    listeners.clear();
    // The settings are shared and may outlive this root, while the function set there holds a
    // reference to it.
    if (par)
        drx_par_clr_update_func(*par, this);
}

void tool_root_listen(tool_root &root, const void *owner, tool_listener listener)
{
    root.listeners.emplace_back(owner, std::move(listener));
}

void tool_root_unlisten(tool_root &root, const void *owner)
{
    std::erase_if(root.listeners, [&](const auto &row) { return row.first == owner; });
}

void tool_changed(tool &which) { tell(which.root, TOOL_CHANGED, &which); }

// ---- the page on show ----

void tool_root_set_space(tool_root &root, const view_space &space, bool is_new)
{
    // Has to be read before the space is replaced, since the resolution of the page takes part in
    // it.
    const int old_dpi = tool_root_get_dpi(root);
    const view_size old = std::exchange(root.space, space).full;
    // Without a size on both sides there is no factor: an empty old page would divide by zero, an
    // empty new one would give a factor of 0. From 1000 to 2000 wide, the factor is 2.
    if (old != space.full && old.width > 0 && old.height > 0 && space.full.width > 0 && space.full.height > 0)
        for (const auto &which : root.tools)
            for (const auto &element : which->elements)
                element->stretch(double(space.full.width) / old.width,
                                 double(space.full.height) / old.height);
    // Goes by index, because a tool that adds to the list here would invalidate the iterators of a
    // range loop.
    if (is_new)
        for (size_t i = 0; i < root.tools.size(); ++i)
            root.tools[i]->page_changed();
    if (is_new || old != space.full || old_dpi != tool_root_get_dpi(root))
        tell(root, TOOL_CHANGED, nullptr);
}

// Setting the same object again renews the function and the values, but settings_replaced is
// called just for a different one, null included.
void tool_root_set_drx_par(tool_root &root, std::shared_ptr<drx_par> par)
{
    if (root.par)
        drx_par_clr_update_func(*root.par, &root);
    const bool is_other = root.par != par;
    root.par = std::move(par);
    if (root.par)
        drx_par_set_update_func(*root.par, &root, [&root](drx_par &settings) {
            bool is_shown = false;
            for (const char *name : {"dpi", "kvn_unit"})
                if (const drx_par_entry *entry = drx_par_get_entry(settings, name, DRX_PAR_ALL))
                    is_shown |= entry->dirty != 0;
            // The root takes the new values first, so that settings_changed already finds them
            // there.
            if (is_shown)
                tool_update(root);
            for (size_t i = 0; i < root.tools.size(); ++i)
                root.tools[i]->settings_changed();
        });
    tool_update(root);
    for (size_t i = 0; is_other && i < root.tools.size(); ++i)
        root.tools[i]->settings_replaced();
}

// A missing entry, or a dpi that is no number, leaves the last value in place.
void tool_update(tool_root &root)
{
    if (root.par) {
        if (const drx_par_entry *dpi = drx_par_get_entry(*root.par, "dpi", DRX_PAR_ALL))
            if (const auto number = drx_par_to_int(dpi->value))
                root.dpi = *number;
        if (const drx_par_entry *unit = drx_par_get_entry(*root.par, "kvn_unit", DRX_PAR_ALL))
            root.unit = str_unit_to_id(unit->value);
    }
    tell(root, TOOL_CHANGED, nullptr);
}

// A page that knows its resolution wins over the settings, and 0 or 1 counts as unknown. With 150
// in the settings, a page with 300 gives 300 and a page with 1 gives 150.
int tool_root_get_dpi(const tool_root &root) { return root.space.dpi > 1 ? root.space.dpi : root.dpi; }

std::string tool_root_display_image_size(const tool_root &root)
{
    const int dpi = tool_root_get_dpi(root);
    const double width = calc_unit_to_unit(UNIT_PIXEL, root.unit, dpi, root.space.full.width);
    const double height = calc_unit_to_unit(UNIT_PIXEL, root.unit, dpi, root.space.full.height);
    switch (root.unit) {
    case UNIT_INCH: return "width=" + clv_ftoa(width, 2) + " height=" + clv_ftoa(height, 2);
    case UNIT_CM: return "width=" + clv_ftoa(width, 1) + " height=" + clv_ftoa(height, 1);
    default: return clv_strdup_printf("width=%ld height=%ld", std::lround(width), std::lround(height));
    }
}

// ---- the mouse ----

bool tool_button_press(tool_root &root, screen_point at, int button, unsigned mode)
{
    // A drag whose release never arrived must not go on with the new press.
    end_drag(root);
    if (!root.has_picture || button < 1 || button > 3)
        return false;
    const found_part found = find_part(root, at);
    if (!found.which)
        return false;
    if (button == 1) {
        tool_root_set_selected(root, found.which);
        if (mode & SELECT_REMOVE) {
            // Regions that were found go one by one.
            if ((found.which->info.kind == TOOL_ASPLIT || found.which->info.kind == TOOL_MSPLIT) &&
                found.which->elements.size() > 1) {
                found.which->remove(*found.element);
                tool_changed(*found.which);
            } else {
                // The last region takes its tool along. `found` dangles from here on, hence the
                // return before a drag is set up.
                tool_destroy(*found.which);
            }
            return true;
        }
    }
    // A left press has already selected the tool at this point, though the result is false.
    if (!(mode & SELECT_CHANGE))
        return false;
    // Buttons 2 and 3 drag with HIT_ALL, whatever part lies under the pointer.
    root.hit = button == 1 ? found.part : HIT_ALL;
    // This tool exists already, so the drag is not a drawing one and the release will neither ask
    // it to confirm nor remove it.
    root.drag = {found.which, found.element, root.hit, root.space.to_full(at), false};
    return true;
}

// Without a drag it just notes what lies under the pointer, for tool_get_cursor, and returns
// false.
bool tool_motion(tool_root &root, screen_point at, unsigned mode)
{
    if (!root.drag.which) {
        root.hit = root.has_picture && (mode & SELECT_CHANGE) ? find_part(root, at).part : HIT_NONE;
        return false;
    }
    const full_point to = root.space.nearest(root.space.to_full(at));
    tool &which = *root.drag.which;
    // Each step starts where the last one ended: points 10, 14 and 20 give moves from 10 to 14 and
    // from 14 to 20.
    which.move(*root.drag.element, root.drag.part, std::exchange(root.drag.last, to), to);
    tool_changed(which);
    return true;
}

void tool_button_release(tool_root &root)
{
    // end_drag clears both values, so they are read first.
    tool *const which = root.drag.which;
    const bool is_drawn = root.drag.drawing;
    end_drag(root);
    if (which && is_drawn && !which->confirm())
        remove_tool(*which, false);
}

int tool_get_cursor(const tool_root &root, unsigned mode)
{
    switch (root.hit) {
    case HIT_TOP_LEFT:
    case HIT_BOTTOM_RIGHT: return 6;
    case HIT_LEFT:
    case HIT_RIGHT:
    case HIT_VLINE: return 4;
    case HIT_BOTTOM_LEFT:
    case HIT_TOP_RIGHT: return 5;
    case HIT_TOP:
    case HIT_BOTTOM:
    case HIT_HLINE: return 3;
    case HIT_ALL: return 20;
    default: return tool_get_mode_info(mode).cursor;
    }
}

// ---- the list ----

tool *tool_add(tool_root &root, std::unique_ptr<tool> which)
{
    // Null means refused: the new tool is then destroyed together with the parameter that owns it.
    if (which->info.single && tool_search_by_type(root, which->info.kind))
        return nullptr;
    tool *const added = root.tools.emplace_back(std::move(which)).get();
    // Comes before the selection, so that listeners know the tool by the time TOOL_SELECTED names
    // it.
    tell(root, TOOL_ADDED, added);
    tool_root_set_selected(root, added);
    return added;
}

void tool_destroy(tool &which) { remove_tool(which, true); }

tool *tool_search_by_type(const tool_root &root, tool_kind kind)
{
    const auto found =
        std::ranges::find_if(root.tools, [&](const auto &row) { return row->info.kind == kind; });
    return found == root.tools.end() ? nullptr : found->get();
}

void tool_root_set_selected(tool_root &root, tool *which)
{
    if (std::exchange(root.selected, which) != which)
        tell(root, TOOL_SELECTED, which);
}

void tool_root_select_next_tool(tool_root &root)
{
    if (root.tools.empty())
        return;
    // With nothing selected the search runs to the end, which counts as last, so the first tool is
    // chosen. Of A, B and C, C leads back to A.
    const auto at = std::ranges::find(root.tools, root.selected, &std::unique_ptr<tool>::get);
    const bool is_last = at == root.tools.end() || at + 1 == root.tools.end();
    tool_root_set_selected(root, (is_last ? root.tools.front() : *(at + 1)).get());
}

void tool_root_set_order(tool_root &root, const std::vector<tool *> &order)
{
    // A tool missing from `order` gets the size of `order` as its place and goes last, and the
    // stable sort keeps such tools in their old sequence: A B C D with the order C, A becomes C A
    // B D.
    const auto place = [&](const std::unique_ptr<tool> &which) {
        return std::ranges::find(order, which.get()) - order.begin();
    };
    std::ranges::stable_sort(root.tools, {}, place);
    tell(root, TOOL_ORDER, nullptr);
}

int tool_root_tools_present(const tool_root &root, unsigned flags)
{
    return static_cast<int>(
        std::ranges::count_if(root.tools, [&](const auto &row) { return (row->info.parlist & flags) != 0; }));
}

namespace
{

void duplicate(tool_root &root, bool is_horizontal)
{
    if (!root.selected || root.selected->info.kind != TOOL_RECT)
        return;
    // The cast relies on the kind checked above. On a page 1000 wide, a rectangle at x 100 with
    // width 200 is mirrored to 1000 - 200 - 100 = 700.
    full_rect rect = static_cast<const tool_rectangle &>(*root.selected->elements.front()).rect;
    if (is_horizontal)
        rect.x = root.space.full.width - rect.width - rect.x;
    else
        rect.y = root.space.full.height - rect.height - rect.y;
    tool_rect_new(root, TOOL_RECT, {rect});
}

} // namespace

void clv_tool_dup_horizontal(tool_root &root) { duplicate(root, true); }

void clv_tool_dup_vertical(tool_root &root) { duplicate(root, false); }

void clv_tool_remove_selected(tool_root &root)
{
    if (root.selected)
        tool_destroy(*root.selected);
}

void clv_tool_remove_all(tool_root &root)
{
    // Each tool whose kind has undo gets its own entry. A B C go as C, B, A, so undo brings A back
    // first.
    while (!root.tools.empty())
        tool_destroy(*root.tools.back());
}

bool clv_tool_undo(tool_root &root)
{
    if (root.undo.empty())
        return false;
    // Leaves the stack before it is read, so that listeners called meanwhile see the shorter
    // stack.
    const std::string text = std::move(root.undo.back());
    root.undo.pop_back();
    tool_set_save_str(root, text.c_str(), false);
    tell(root, TOOL_UNDO, nullptr);
    return true;
}
