/*
 * Loads layout scripts and shows what they build inside a container widget. Text from a file or
 * from memory is parsed first, then one root item is built into the container, which keeps the
 * script as long as it shows its widgets. Errors appear as a label in the same place, so callers
 * get a container in either case. The later functions pass values on to the held script, and two
 * script elements build a dialog and a nested container.
 */
#include "script/clv_script.h"

#include "config/kvn_env.h"
#include "dialog/clv_dialog.h"
#include "dialog/kvn_gtk.h"
#include "dialog/widget_class.h"
#include "script/elements.h"
#include "script/script_module.h"

#include <algorithm>
#include <utility>

namespace
{

struct clv_script {
    explicit clv_script(GtkWidget *) {}
    kvn_script_ptr script; // goes after the widgets, which are the container's
};

clv_script &held(GtkWidget *widget) { return members<clv_script>(widget); }

void show_error(GtkWidget *widget, const std::string &text)
{
    GtkWidget *label = gtk_label_new(text.c_str());
    gtk_label_set_selectable(GTK_LABEL(label), TRUE);
    gtk_label_set_line_wrap(GTK_LABEL(label), TRUE);
    gtk_widget_set_can_focus(label, FALSE); // or it would stand there selected
    gtk_container_add(GTK_CONTAINER(widget), label);
    gtk_widget_show(label);
}

// The widgets are destroyed first and the script is let go last, as their handlers may still need
// it. Others who share the script keep it alive.
void clear(GtkWidget *widget)
{
    gtk_container_foreach(
        GTK_CONTAINER(widget), [](GtkWidget *child, gpointer) { gtk_widget_destroy(child); }, nullptr);
    held(widget).script = nullptr;
}

// Does not empty the container: whoever calls it does that, or has just made it. A failed load
// must leave at least one error, since the last one is shown.
void load_file(GtkWidget *widget, const char *path, const char *group, const char *root,
               GtkAccelGroup *accel_group)
{
    std::vector<std::string> errors;
    if (const kvn_script_ptr script = kvn_script_load_from_file(path, {.name = group}, &errors)) {
        // Has to be set before the items are built, so that it is there for them.
        script->accel_group = accel_group;
        return clv_script_set_script(widget, script, root);
    }
    show_error(widget,
               "clv_script_from_file: ERROR parse script file >" + std::string(path) + "<\n" + errors.back());
}

} // namespace

GType clv_script_get_type()
{
    static const GType type = widget_class<clv_script>("ClvScript", GTK_TYPE_HBOX);
    return type;
}

GtkWidget *clv_script_new() { return widget_new(clv_script_get_type()); }

// The script comes by value, so it survives the clearing even if it is the one already held here.
void clv_script_set_script(GtkWidget *widget, kvn_script_ptr script, const char *root)
{
    clear(widget);
    held(widget).script = script;
    if (GtkWidget *made = kvn_script_exec(*script, root, widget)) {
        // An item with "top" leaves its place to the caller.
        if (script->top && made != widget && !gtk_widget_get_parent(made) && !gtk_widget_is_toplevel(made))
            gtk_container_add(GTK_CONTAINER(widget), made);
        return;
    }
    // Building failed. What was built up to then stays and is shown without a message; only an
    // empty container gets the first error. GLib's empty list is null.
    GList *built = gtk_container_get_children(GTK_CONTAINER(widget));
    if (!built)
        show_error(widget, script->errors.front());
    // Frees the list only; the widgets still belong to the container.
    g_list_free(built);
}

GtkWidget *clv_script_from_file(const char *path, const char *group, const char *root,
                                GtkAccelGroup *accel_group)
{
    GtkWidget *widget = clv_script_new();
    load_file(widget, path, group, root, accel_group);
    return widget;
}

void clv_script_replace(GtkWidget *&shown, const std::string &path, const char *root,
                        GtkAccelGroup *accel_group)
{
    // The caller's pointer is null before the old widget goes, so handlers that run during the
    // destruction do not find a dying widget in it.
    if (shown)
        gtk_widget_destroy(std::exchange(shown, nullptr));
    if (path.empty())
        return;
    shown = clv_script_from_file(path.c_str(), nullptr, root, accel_group);
    gtk_widget_show(shown);
}

GtkWidget *clv_script_from_mem(const char *text, const char *group, const char *root,
                               GtkAccelGroup *accel_group)
{
    GtkWidget *widget = clv_script_new();
    std::vector<std::string> errors;
    if (const kvn_script_ptr script = kvn_script_load_from_mem(text, "memory", {.name = group}, &errors)) {
        script->accel_group = accel_group;
        clv_script_set_script(widget, script, root);
    } else {
        show_error(widget, "clv_script_from_mem: ERROR parse script\n" + errors.back());
    }
    return widget;
}

void clv_script_set_file(GtkWidget *widget, const char *group, const char *path, const char *root)
{
    // Comes first in every case, so a null path just empties the container.
    clear(widget);
    if (path)
        load_file(widget, path, group, root, nullptr);
}

const kvn_script_ptr &clv_script_get_script(GtkWidget *widget) { return held(widget).script; }

// Goes down the tree. Buttons and combo boxes are containers too, so they are tested first.
// Widgets added later are not reached: call it after building.
void clv_script_keep_focus(GtkWidget *widget)
{
    if (GTK_IS_BUTTON(widget))
        gtk_button_set_focus_on_click(GTK_BUTTON(widget), FALSE);
    else if (GTK_IS_COMBO_BOX(widget))
        gtk_combo_box_set_focus_on_click(GTK_COMBO_BOX(widget), FALSE);
    else if (GTK_IS_CONTAINER(widget))
        gtk_container_foreach(
            GTK_CONTAINER(widget), [](GtkWidget *child, gpointer) { clv_script_keep_focus(child); }, nullptr);
}

int clv_script_set_drx_val(GtkWidget *widget, unsigned flags, const char *name, const char *value)
{
    // A reference of its own keeps the script alive during the update, even if that replaces the
    // script of the widget.
    const kvn_script_ptr script = held(widget).script;
    if (script)
        kvn_script_update_list_set_drx_val(*script, flags, name, value);
    // 0 if there was a script to tell, 1 if not.
    return !script;
}

int clv_script_set_drx_par(GtkWidget *widget, const char *parameters)
{
    const kvn_script_ptr script = held(widget).script;
    if (script)
        kvn_script_update_list_set_drx_par(*script, parameters);
    return !script;
}

void clv_script_drx_par_update(GtkWidget *widget)
{
    if (const kvn_script_ptr script = held(widget).script)
        kvn_script_update_list_drx_par_update(*script);
}

// ---- elements ----

namespace
{

GtkWidget *clv_script_dialog(kvn_script &script, kvn_script_item &item, GtkWidget *)
{
    GtkWidget *dialog = clv_dialog_new();
    item.set_widget(dialog);
    // Fixed in size only if both attributes are 0: each is 1 by default, so allow_grow=0 alone
    // changes nothing.
    gtk_window_set_resizable(GTK_WINDOW(dialog), kvn_script_get_int(item, "allow_grow", 1) ||
                                                     kvn_script_get_int(item, "allow_shrink", 1));
    if (kvn_script_get_int(item, "default_destroy", 0))
        on_signal(dialog, "destroy", misc_destroy);
    if (const char *title = kvn_script_get_str(item, "title"))
        clv_dialog_set_title(dialog, title);
    script.own_window = true;
    return dialog;
}

// Those that are being built: a script that holds itself would never end.
std::vector<std::string> open_containers;

GtkWidget *clv_script_container_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    const char *name = kvn_script_get_str(item, "script");
    // An empty path stands for both cases, no name given and no file found.
    const std::string path =
        name ? kvn_env_check_view_file("", (std::string(name) + ".kvn-scr").c_str()) : "";
    if (path.empty()) {
        kvn_script_printf_error(script, "clv_script_container_script: ERROR no script >%s<",
                                name ? name : "");
        return nullptr;
    }
    const char *root = kvn_script_get_str(item, "root", name);
    // File and root together make the key: an item "a" may hold item "b" of the same file, but not
    // "a" again, neither directly nor through "b".
    const std::string key = path + "\n" + root;
    if (std::find(open_containers.begin(), open_containers.end(), key) != open_containers.end()) {
        kvn_script_printf_error(script, "clv_script_container_script: ERROR script >%s< holds itself", name);
        return nullptr;
    }
    // Nested containers are built inside this call, so the list works as a stack. With the entry
    // gone afterwards, the same script may stand twice side by side.
    open_containers.push_back(key);
    GtkWidget *widget = clv_script_from_file(path.c_str(), kvn_script_get_str(item, "group"), root, nullptr);
    open_containers.pop_back();
    item.set_widget(widget);
    gtk_widget_set_size_request(widget, kvn_script_get_int(item, "width", -1),
                                kvn_script_get_int(item, "height", -1));
    gtk_widget_show(widget);
    return kvn_script_add(script, item, parent, widget, "script_container", PACK_CONTAINER) ? widget
                                                                                            : nullptr;
}

} // namespace

std::span<const kvn_script_element> scr_script_elements()
{
    static constexpr kvn_script_element rows[] = {
        {"dialog", clv_script_dialog},
        {"script_container", clv_script_container_script},
    };
    return rows;
}
