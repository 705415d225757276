/*
 * Builds a bar from a table of rows and keeps deciding which of them are shown. The constructor
 * turns each row into a part, binds those with a signal, and ends in update(), which weighs the
 * row's flag against the flags and looks up the user's right. update() runs again when the bits
 * change, when the frame is shown and when the script user changes. The last two handlers hold
 * `this`, so the object must stay at its address for as long as the frame can send them.
 */
#include "control-bars/ctrl_bar.h"

#include "dialog/widget_class.h"
#include "foundation/lang.h"
#include "script-widgets/scr_button.h"
#include "script/signal_command.h"
#include "settings/clv_set.h"
#include "users/modes.h"

#include <algorithm>
#include <cstring>

// The setting sits in a box of its own so that two parties can hide it: showing the box again does
// not undo the hiding that the setting did itself.
ctrl_set::ctrl_set(const char *setting, const char *tooltip, int width)
    : set(clv_set_new()), box(gtk_hbox_new(FALSE, 0))
{
    clv_set_setting(set, setting);
    clv_set_set_tooltip(set, tooltip);
    clv_set_set_usize(set, width, -1);
    gtk_box_pack_start(GTK_BOX(box), set, FALSE, FALSE, 2);
}

namespace
{

// Called by the toolbar when it wants a menu entry for an item that may not fit. The entry takes
// the button's tooltip as its text and clicks the button itself, so both ways lead to the same
// signal. For other widgets a null entry together with TRUE means that the menu leaves them out.
gboolean offer_in_menu(GtkToolItem *item, GtkWidget *button)
{
    GtkWidget *entry = nullptr;
    if (GTK_IS_BUTTON(button)) {
        g_autofree char *name = gtk_widget_get_tooltip_text(button);
        entry = gtk_menu_item_new_with_label(name);
        // Copied at each opening, because the button may have changed since the entry was made.
        on_signal(entry, "map", [=] { gtk_widget_set_sensitive(entry, gtk_widget_is_sensitive(button)); });
        on_signal(entry, "activate", [button] { gtk_button_clicked(GTK_BUTTON(button)); });
    }
    gtk_tool_item_set_proxy_menu_item(item, "button", entry);
    return TRUE;
}

// Returns what takes up the place in the bar: the widget itself in a plain box, the tool item
// around it in a toolbar.
GtkWidget *add(GtkWidget *box, GtkWidget *widget)
{
    if (!GTK_IS_TOOLBAR(box)) {
        gtk_box_pack_start(GTK_BOX(box), widget, FALSE, FALSE, 0);
        return widget;
    }
    GtkToolItem *const item = gtk_tool_item_new();
    gtk_container_add(GTK_CONTAINER(item), widget);
    g_signal_connect(item, "create-menu-proxy", G_CALLBACK(offer_in_menu), widget);
    gtk_toolbar_insert(GTK_TOOLBAR(box), item, -1);
    return GTK_WIDGET(item);
}

} // namespace

ctrl_bar::ctrl_bar(GtkWidget *frame, std::vector<ctrl_row> rows, bool may_shrink)
{
    GtkWidget *const box = may_shrink ? gtk_toolbar_new() : gtk_hbox_new(FALSE, 0);
    gtk_container_add(GTK_CONTAINER(frame), box);
    gtk_widget_show(box);
    for (const ctrl_row &row : rows) {
        GtkWidget *widget = row.widget;
        // A null icon wins over a given widget: the row becomes an empty label 8 pixels wide.
        if (!row.icon) {
            widget = gtk_label_new(nullptr);
            gtk_widget_set_size_request(widget, 8, -1);
        } else if (!widget) {
            widget = row.is_toggle ? scr_toggle_button_new() : scr_button_new();
            gtk_button_set_relief(GTK_BUTTON(widget), GTK_RELIEF_NONE);
            gtk_widget_set_can_focus(widget, FALSE); // the keyboard stays with the pages
        }
        parts_.push_back({row, widget, add(box, widget)});
        if (row.signal) {
            bind_widget(widget, row.signal, row.remote);
            scr_button_set_icon(widget, row.icon);
            if (row.label) {
                gtk_button_set_label(GTK_BUTTON(widget), row.label);
                gtk_button_set_image_position(GTK_BUTTON(widget), GTK_POS_LEFT);
            }
            gtk_widget_set_tooltip_text(widget, lang_get_string(row.group, row.tooltip));
        }
    }
    on_signal(frame, "show", [this] { update(); });
    kvn_script_signal_follow(frame, {{"signal-script-user-changed", [this] { update(); }}});
    update();
}

// The icon must be one from the rows given to the constructor, as the result of the search is used
// directly. If two rows share an icon, the first is found.
GtkWidget *ctrl_bar::widget(const char *icon) const
{
    const auto has_icon = [icon](const part &one) { return one.row.icon && strcmp(one.row.icon, icon) == 0; };
    return std::ranges::find_if(parts_, has_icon)->widget;
}

void ctrl_bar::bind(const char *icon, const char *signal, const char *remote)
{
    bind_widget(widget(icon), signal, remote);
}

void ctrl_bar::bind_widget(GtkWidget *button, const char *signal, const char *remote)
{
    const unsigned kind = GTK_IS_TOGGLE_BUTTON(button) ? BIND_SWITCH : BIND_PRESS;
    scr_bind_signal(button, signal, nullptr, kind);
    scr_bind_remote(button, remote ? remote : signal, kind);
}

void ctrl_bar::set_flags(bool on, unsigned bits)
{
    flags_ = on ? flags_ | bits : flags_ & ~bits;
    update();
}

void ctrl_bar::update()
{
    for (const auto &[row, widget, item] : parts_) {
        // One common bit is enough. With flags_ 0x1, always_ 0x8 and a row flag of 0x8, 0x9 & 0x8
        // is not zero and the row is wanted.
        const bool is_wanted = !row.flag || (flags_ | always_) & row.flag;
        // The right is asked last and also counts for rows without a flag and for those in
        // always_.
        const bool is_shown = is_wanted && (!row.right || modes_check(row.right));
        if (row.signal)
            scr_bind_visible(widget, is_shown);
        // Both are set because a tool item left visible around a hidden button would still belong
        // to the bar. In a plain box the two are the same widget.
        for (GtkWidget *const each : {widget, item})
            gtk_widget_set_visible(each, is_shown); // one whose signal is hidden stays so
    }
}
