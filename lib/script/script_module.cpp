/*
 * Keeps what open scripts share with the rest of the program: parameter sets in numbered slots, a
 * capture path, buttons that can be pressed by id, and the widgets that follow a parameter.
 * Buttons and followers are listed by raw pointer, and a "destroy" handler on each widget takes
 * its entries out again. Changes to a parameter set reach the widgets through tell, which copes
 * with updates that destroy widgets or alter the list while it is running.
 */
#include "script/script_module.h"

#include "dialog/widget_class.h"
#include "foundation/log.h"
#include "parameters/drx_par_update.h"
#include "platform/gui_call.h"
#include "script/kvn_script.h"
#include "script/signal_widgets.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <functional>
#include <map>

// ---- what is open ----

namespace
{

std::array<std::shared_ptr<drx_par>, SLOT_COUNT> parameters;
std::string job_capture_path;

bool is_slot(int slot) { return slot >= 0 && slot < SLOT_COUNT; }

} // namespace

void script_module_set_drx_par(std::shared_ptr<drx_par> par, int slot)
{
    // A slot out of range is ignored, and a null set empties the slot.
    if (is_slot(slot))
        parameters[static_cast<size_t>(slot)] = std::move(par);
}

std::shared_ptr<drx_par> script_module_get_drx_par(int slot)
{
    return is_slot(slot) ? parameters[static_cast<size_t>(slot)] : nullptr;
}

void script_module_set_job_capture_path(const char *path) { job_capture_path = path ? path : ""; }

std::string script_module_get_job_capture_path() { return job_capture_path; }

// Lets go of the sets in all slots; a set lives on if a script still shares it. The path and the
// button ids stay.
void kvn_script_deinit_module() { parameters = {}; }

// ---- ids of buttons ----

namespace
{

std::multimap<std::string, GtkWidget *> button_ids; // each page has the same bar around it

}

// What the user does with such a widget. Null: nothing.
static std::function<void()> press_of(GtkWidget *widget)
{
    // The order counts: a button that is itself a notebook page is clicked, not brought to the
    // front. The empty function at the end tests as false, which is how the search skips widgets
    // that cannot be pressed.
    GtkWidget *const parent = gtk_widget_get_parent(widget);
    if (GTK_IS_BUTTON(widget))
        return [=] { gtk_button_clicked(GTK_BUTTON(widget)); };
    if (GTK_IS_MENU_ITEM(widget))
        return [=] { gtk_menu_item_activate(GTK_MENU_ITEM(widget)); };
    if (parent && GTK_IS_NOTEBOOK(parent))
        return [=] {
            gtk_notebook_set_current_page(GTK_NOTEBOOK(parent),
                                          gtk_notebook_page_num(GTK_NOTEBOOK(parent), widget));
        };
    return nullptr;
}

void kvn_script_remote_id_add(const char *id, GtkWidget *widget)
{
    if (!id || !*id)
        return;
    button_ids.emplace(id, widget);
    g_signal_connect(widget, "destroy", G_CALLBACK(+[](GtkWidget *gone) {
                         // Goes by widget, not by id, as one widget may have been added under
                         // several ids.
                         std::erase_if(button_ids, [&](const auto &entry) { return entry.second == gone; });
                     }),
                     nullptr);
}

// A button that the user could not press is not pressed from outside either.
GtkWidget *kvn_script_remote_id_get(const char *id)
{
    // A null id is looked up as "", which is never added, so it finds nothing. Of several widgets
    // with the same id the first one that can be pressed now is taken.
    const auto [first, last] = button_ids.equal_range(id ? id : "");
    const auto found = std::find_if(first, last, [](const auto &each) {
        return gtk_widget_is_sensitive(each.second) && press_of(each.second);
    });
    return found == last ? nullptr : found->second;
}

bool kvn_script_remote_id_call(const char *id)
{
    bool pressed = false;
    // The lambda works on locals by reference and pressed is read right after, so this relies on
    // gui_call returning only when the lambda has run.
    gui_call([&] {
        GtkWidget *const button = kvn_script_remote_id_get(id);
        pressed = button != nullptr;
        // A known button that is insensitive at the moment gives false without a log line.
        if (pressed || !button_ids.contains(id ? id : "")) // who may press it soon asks again and again
            LogPrint(LOG_TIME, "Button id >%s< %s\n", id ? id : "", pressed ? "pressed" : "not found");
        if (pressed)
            press_of(button)();
    });
    return pressed;
}

void kvn_script_script_remote_ids(FILE *file)
{
    for (const auto &[id, widget] : button_ids)
        fprintf(file, "%-40s %s%s\n", id.c_str(), gtk_widget_is_sensitive(widget) ? "ready" : "insensitive",
                gtk_widget_get_visible(widget) ? "" : ", hidden");
}

// ---- widgets that follow a parameter ----

void kvn_script_update_id_add(kvn_script &script, const char *group, const char *id, GtkWidget *widget,
                              kvn_script_update_id_func update)
{
    if (!id)
        return;
    kvn_script_update_id &added = script.update_ids.emplace_back();
    added.group = group ? group : "";
    added.id = id;
    added.widget = widget;
    added.update = std::move(update);
    // Held weakly, so that a widget which lives longer than the script neither keeps it alive nor
    // reaches into a dead one.
    const std::weak_ptr<kvn_script> weak = script.weak_from_this();
    on_signal(widget, "destroy", [weak, widget] {
        if (const kvn_script_ptr alive = weak.lock())
            std::erase_if(alive->update_ids, [&](const auto &entry) { return entry.widget == widget; });
    });
}

namespace
{

// An update may end widgets: only those that are still there hear it.
template <class Wanted>
void tell(kvn_script &script, Wanted wanted, const std::function<int(const kvn_script_update_id &)> &kinds,
          const char *value)
{
    // Throws if no shared_ptr owns the script, so this must not be called on one that lives on the
    // stack.
    const kvn_script_ptr kept = script.shared_from_this();
    // A copy, because an update may add or remove entries. It also keeps the update function
    // itself alive if its entry goes while it runs.
    std::vector<kvn_script_update_id> all;
    for (const kvn_script_update_id &entry : script.update_ids)
        if (wanted(entry))
            all.push_back(entry);
    for (const kvn_script_update_id &entry : all)
        for (const kvn_script_update_id &now : script.update_ids)
            if (now.widget == entry.widget && now.id == entry.id) {
                const widget_hold held = hold_widget(entry.widget); // as long as its update works on it
                entry.update(kinds(entry), value);
                // Needed after the call, not just a short cut: the update may have changed the
                // very list that this loop walks.
                break;
            }
}

void parameters_changed(kvn_script &script, const drx_par &par)
{
    tell(
        script, [&par](const kvn_script_update_id &entry) { return drx_par_get_entry(par, entry.id); },
        [&par](const kvn_script_update_id &entry) {
            // Asked anew for each widget, so a change made by one update is seen by the next. A
            // visible but insensitive parameter gives UPDATE_SHOW | UPDATE_OFF.
            const drx_par_entry *parameter = drx_par_get_entry(par, entry.id);
            return !parameter ? UPDATE_HIDE // an update before took it out
                              : (parameter->visible ? UPDATE_SHOW : UPDATE_HIDE) |
                                    (parameter->sensitive ? UPDATE_ON : UPDATE_OFF);
        },
        nullptr);
}

} // namespace

void kvn_script_update_id_list_do(kvn_script &script, const char *group, const char *id, int kinds)
{
    // A null group means entries added without a group, not those of all groups.
    const std::string wanted = group ? group : "";
    tell(
        script, [&](const kvn_script_update_id &entry) { return entry.group == wanted && entry.id == id; },
        [kinds](const kvn_script_update_id &) { return kinds; }, nullptr);
}

void kvn_script_update_list_prepare_drx_par(kvn_script &script)
{
    if (!script.par)
        return;
    // The set is shared and may outlive the script, so the function stored in it holds the script
    // weakly and does nothing once that is gone.
    const std::weak_ptr<kvn_script> weak = script.weak_from_this();
    drx_par_set_update_func(*script.par, &script, [weak](drx_par &par) {
        const kvn_script_ptr alive = weak.lock();
        if (alive && alive->par.get() == &par) // it may follow another one by now
            parameters_changed(*alive, par);
    });
    // Asks for a full update at once, so widgets need not wait for the first change to show the
    // present state.
    drx_par_do_update(*script.par, DRX_PAR_CHECK_ALL);
}

void kvn_script_update_list_set_drx_par(kvn_script &script, const char *text)
{
    if (!script.par)
        return;
    // The new values must be in the set before the update, which here covers only what changed.
    drx_par_merge_par_str(*script.par, text);
    drx_par_do_update(*script.par, DRX_PAR_CHECK_CHANGED);
}

void kvn_script_update_list_drx_par_update(kvn_script &script)
{
    if (script.par)
        drx_par_do_update(*script.par, DRX_PAR_CHECK_ALL);
}

void kvn_script_update_list_set_drx_val(kvn_script &script, unsigned flags, const char *name,
                                        const char *value)
{
    // Only tells the widgets: the value is not written to the set, which serves to refuse unknown
    // names.
    if (!name || !value || !script.par || !drx_par_get_entry(*script.par, name))
        return;
    tell(
        script, [name](const kvn_script_update_id &entry) { return entry.id == name; },
        [flags](const kvn_script_update_id &) { return flags & UPDATE_VALUE ? UPDATE_VALUE : UPDATE_TEXT; },
        value);
}
