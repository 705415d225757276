/*
 * Builders for the elements that hold others or stand by themselves: boxes, frames, top windows,
 * assistants, status lines, pictures and file questions. Most make a widget and let scr_pack put
 * it into the parent. Top windows and assistants ignore the parent, register themselves in the
 * item and mark the script as having its own window. A top window also settles which hotkey group
 * the script has, so it has to be built before the items whose keys go into that group.
 */
#include "dialog/clv_top.h"
#include "dialog/file_sel.h"
#include "dialog/kvn_gtk.h"
#include "foundation/log.h"
#include "script/clv_status_signal.h"
#include "script/elements.h"
#include "script/signal_command.h"

// Boxes, frames, windows and pictures.

namespace
{

// gtk_hbox_new and gtk_vbox_new take the same arguments, so the table picks the direction by the
// template argument and both share this body.
template <GtkWidget *(*make)(gboolean homogeneous, gint spacing)>
GtkWidget *build_box(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return scr_pack(
        script, item, parent,
        make(kvn_script_get_int(item, "homogeneous", 0) != 0, kvn_script_get_space(item, "spacing")));
}

// Equal shares and no spacing, whatever the item says.
GtkWidget *clv_box_drx_par_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return scr_pack(script, item, parent, gtk_vbox_new(TRUE, 0));
}

GtkWidget *new_frame(const kvn_script_item &item)
{
    GtkWidget *frame = gtk_frame_new(kvn_script_get_str(item, "label"));
    // A missing width or height is -1, which leaves that side to GTK.
    gtk_widget_set_size_request(frame, kvn_script_get_int(item, "width", -1),
                                kvn_script_get_int(item, "height", -1));
    return frame;
}

GtkWidget *clv_frame_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return scr_pack(script, item, parent, new_frame(item));
}

// The outermost frame may stand alone: its caller places it.
GtkWidget *clv_frame_top_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (parent)
        return clv_frame_script(script, item, parent);
    // scr_pack is not called here, so the frame has to be registered in the item and shown by
    // hand.
    GtkWidget *frame = new_frame(item);
    item.set_widget(frame);
    gtk_widget_show(frame);
    return frame;
}

// The window holds the group, and takes it along.
void own_hotkeys(kvn_script &script, GtkWidget *window)
{
    // The window takes a reference of its own, so the one from gtk_accel_group_new is given back
    // at once. From then on script.accel_group only borrows the group, and it must not be used
    // after the window has gone.
    GtkAccelGroup *keys = script.accel_group = gtk_accel_group_new();
    gtk_window_add_accel_group(GTK_WINDOW(window), keys);
    g_object_unref(keys);
    // The script may end before the window, hence the weak pointer. The comparison with keys
    // leaves a group alone that the script has been given since then.
    on_signal(window, "destroy", [weak = script.weak_from_this(), keys] {
        if (const kvn_script_ptr alive = weak.lock(); alive && alive->accel_group == keys)
            alive->accel_group = nullptr;
    });
}

GtkWidget *clv_top_script(kvn_script &script, kvn_script_item &item, GtkWidget *)
{
    GtkWidget *top =
        clv_top_new(kvn_script_get_int(item, "width", 600), kvn_script_get_int(item, "height", 480));
    item.set_widget(top);
    // Either attribute is enough, and both are 1 when missing: only a window with both at 0 has a
    // fixed size.
    gtk_window_set_resizable(GTK_WINDOW(top), kvn_script_get_int(item, "allow_grow", 1) ||
                                                  kvn_script_get_int(item, "allow_shrink", 1));
    g_signal_connect(top, "delete-event", G_CALLBACK(misc_delete_event_ask), nullptr);
    if (kvn_script_get_int(item, "default_destroy", 0))
        on_signal(top, "destroy", misc_destroy);
    // Without "signal_destroy" the first name is empty. The setup signal has a name even when the
    // item gives none, and it is answered with 1 and nothing else.
    kvn_script_signal_follow(
        top,
        {{kvn_script_get_str(item, "signal_destroy", ""), [top] { gtk_widget_destroy(top); }},
         {kvn_script_get_str(item, "signal_setup", "signal-setup"), [] { return 1; }}},
        {.owner = &script});
    if (const char *title = kvn_script_get_str(item, "title"))
        gtk_window_set_title(GTK_WINDOW(top), title);
    if (const char *name = kvn_script_get_str(item, "name"))
        gtk_widget_set_name(top, name);
    // A group that the script already has is shared, not replaced, even if "init_accel_group" is
    // set: keys that were added to it work in this window, too. With neither, the script stays
    // without a group and add_hotkey adds no keys.
    if (kvn_script_get_int(item, "init_accel_group", 0) && !script.accel_group)
        own_hotkeys(script, top);
    else if (script.accel_group)
        gtk_window_add_accel_group(GTK_WINDOW(top), script.accel_group);
    script.own_window = true;
    return top;
}

GtkWidget *clv_status_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *status = clv_status_new();
    clv_status_follow_signal(status);
    // A named signal is followed in addition to the call without a name above.
    if (const char *signal = kvn_script_get_str(item, "signal"))
        clv_status_follow_signal(status, signal);
    return scr_pack(script, item, parent, status);
}

GtkWidget *clv_image_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    const char *file = kvn_script_get_str(item, "file");
    // Without a file name there is nothing to build; the error goes to the script and no widget to
    // the caller.
    if (!file) {
        kvn_script_printf_error(script, "ERROR: clv_image_script: image file missing");
        return nullptr;
    }
    // If the script's own loader finds nothing, GTK gets the name as it stands. Its function
    // returns a widget even for a file that it cannot read, and shows the sign for a broken image.
    GtkWidget *image = kvn_script_image_new_from_file(&script, file, -1, -1);
    return scr_pack(script, item, parent, image ? image : gtk_image_new_from_file(file));
}

// These ask for a file while the window is built; the answer goes to the log.
template <bool save>
GtkWidget *build_file_sel(kvn_script &, kvn_script_item &item, GtkWidget *parent)
{
    // For reading, an item without "signal" opens no dialog. For writing the attribute is not
    // looked at.
    if (!save && !kvn_script_get_str(item, "signal"))
        return nullptr;
    // "entry" goes before "title" as the heading of the dialog.
    const char *title = kvn_script_get_str(item, "entry", kvn_script_get_str(item, "title")),
               *folder = kvn_script_get_str(item, "path"), *filter = kvn_script_get_str(item, "filter");
    std::vector<file_filter> filters;
    if (filter)
        filters.push_back(file_filter_of(filter));
    const std::string path = save ? file_sel_write(parent, title, folder, nullptr, filters)
                                  : file_sel_read(parent, title, folder, nullptr, filters);
    // An empty path means that there is no file to report. The element has no widget in either
    // case, so null is returned after an answer as well.
    if (!path.empty())
        LogPrint(LOG_TIME, "file >%s<\n", path.c_str());
    return nullptr;
}

// Builds nothing: the caller gets back whatever widget the item has already.
GtkWidget *clv_dir_sel_script(kvn_script &, kvn_script_item &item, GtkWidget *) { return item.widget(); }

GtkWidget *clv_check_update_list_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    // Only leaves two values in the script; missing ones become empty. The parent goes back
    // unchanged, since there is no widget of its own.
    script.check_par = kvn_script_get_str(item, "check_par", "");
    script.check_prg = kvn_script_get_str(item, "check_prg", "");
    return parent;
}

GtkWidget *clv_assistant_script(kvn_script &script, kvn_script_item &item, GtkWidget *)
{
    GtkWidget *assistant = gtk_assistant_new();
    item.set_widget(assistant);
    gtk_window_set_default_size(GTK_WINDOW(assistant), 560, 400);
    // GTK only reports these two and leaves the assistant open, so it has to be destroyed here.
    for (const char *end : {"cancel", "close"})
        on_signal(assistant, end, [assistant] { gtk_widget_destroy(assistant); });
    script.own_window = true;
    return assistant;
}

GtkWidget *clv_assistant_page_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!parent || !GTK_IS_ASSISTANT(parent)) {
        kvn_script_printf_error(script, "clv_assistant_page_script: ERROR: parent must be a GTK_ASSISTANT");
        return parent; // what stands in it is still built
    }
    // The page is a plain vertical box. It does not go through scr_pack, because an assistant
    // takes its pages by a call of its own.
    GtkWidget *page =
        gtk_vbox_new(kvn_script_get_int(item, "homogeneous", 0) != 0, kvn_script_get_space(item, "spacing"));
    item.set_widget(page);
    gtk_widget_show(page);
    GtkAssistant *assistant = GTK_ASSISTANT(parent);
    // First the page has to be in the assistant: title, completeness and type are kept for its
    // pages, and GTK refuses them for a widget that it does not know as one.
    gtk_assistant_append_page(assistant, page);
    if (const char *title = kvn_script_get_str(item, "title"))
        gtk_assistant_set_page_title(assistant, page, title);
    // A new page counts as incomplete, and the button for going on would stay insensitive.
    gtk_assistant_set_page_complete(assistant, page, TRUE);
    const int type = kvn_script_get_int(item, "type", 0);
    // 1 to 4 are taken as GTK's introduction, confirmation, summary and progress pages. Everything
    // else becomes 0, the ordinary content page: 2 stays 2, while 7 or -1 gives 0.
    gtk_assistant_set_page_type(assistant, page, GtkAssistantPageType(type >= 1 && type <= 4 ? type : 0));
    return page;
}

} // namespace

std::span<const kvn_script_element> scr_layout_elements()
{
    static constexpr kvn_script_element rows[] = {
        {"top", clv_top_script},
        {"status", clv_status_script},
        {"frame_top", clv_frame_top_script},
        {"frame", clv_frame_script},
        {"hbox", build_box<gtk_hbox_new>},
        {"vbox", build_box<gtk_vbox_new>},
        {"box_drx_par", clv_box_drx_par_script},
        {"image", clv_image_script},
        {"file_sel_read", build_file_sel<false>},
        {"file_sel_write", build_file_sel<true>},
        {"dir_sel", clv_dir_sel_script},
        {"check_update_list", clv_check_update_list_script},
        {"assistant", clv_assistant_script},
        {"assistant_page", clv_assistant_page_script},
    };
    return rows;
}
