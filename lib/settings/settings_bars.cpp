/*
 * Builds two toolbars of settings inside one setting box and returns that box with the save and
 * load buttons. settings_bars_new() fills each bar through add_row(), which wraps a ClvSet with an
 * optional label, and the first one also through add_tool(), which makes a ClvParTool. Both put an
 * item into the bar and hand the widget to the box as a child. Items that find no room are listed
 * in the menu behind the bar's arrow, where offer_in_menu() gives them an entry that opens a
 * popup.
 */
#include "settings/settings_bars.h"

#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "settings/clv_barbox.h"
#include "settings/clv_par_tool.h"
#include "settings/clv_set.h"
#include "settings/clv_setbox.h"
#include "settings/par_popup.h"

namespace
{

// The arrow at the end of a bar that has not enough room.
GtkWidget *menu_button(GtkWidget *bar)
{
    // Starts as the bar itself, so a toolbar without such a button yields the bar, not null, and
    // the callers still have a widget for their tooltip or popup.
    GtkWidget *found = bar;
    // forall, not foreach: the arrow is an internal child of the toolbar, which
    // gtk_container_foreach() leaves out.
    gtk_container_forall(
        GTK_CONTAINER(bar),
        [](GtkWidget *child, gpointer place) {
            if (GTK_IS_TOGGLE_BUTTON(child))
                *static_cast<GtkWidget **>(place) = child;
        },
        &found);
    return found;
}

// Returns the toolbar, not the frame around it: items go into the toolbar, while the barbox gets
// the frame.
GtkWidget *add_bar(GtkWidget *bars, GtkSizeGroup *same_height, const char *title)
{
    GtkWidget *frame = gtk_frame_new(nullptr), *bar = gtk_toolbar_new();
    gtk_toolbar_set_style(GTK_TOOLBAR(bar), GTK_TOOLBAR_ICONS);
    gtk_widget_set_tooltip_text(menu_button(bar), lang_get_string("barbox", "More settings"));
    gtk_size_group_add_widget(same_height, bar);
    gtk_container_add(GTK_CONTAINER(frame), bar);
    clv_barbox_append(bars, frame, title);
    return bar;
}

// The tooltip is also the button's label. The bar shows icons only, but GTK makes the entry in the
// arrow menu from the label, so these buttons need no handler of their own for that.
GtkWidget *add_button(GtkWidget *bar, const char *icon, const char *tooltip)
{
    GtkToolItem *button = gtk_tool_button_new(icon_get(icon), tooltip);
    gtk_tool_item_set_tooltip_text(button, tooltip);
    gtk_toolbar_insert(GTK_TOOLBAR(bar), button, -1);
    return GTK_WIDGET(button);
}

// ---- where the window is too narrow for a whole bar ----

// The menu at the end of the bar opens the setting in a small window.
gboolean offer_in_menu(GtkToolItem *item, const char *setting)
{
    const std::string label = settings_lang_get_short(setting, nullptr).text;
    GtkWidget *entry = gtk_menu_item_new_with_label((label + " ...").c_str());
    // The parameters are fetched when the entry is chosen, not when the menu is built, so the
    // popup gets those of that moment.
    on_signal(entry, "activate", [bar = gtk_widget_get_parent(GTK_WIDGET(item)), setting, label] {
        par_popup_new(menu_button(bar),
                      {"ClvBarSetting", label.c_str(), (std::string("setting ") + setting).c_str()},
                      clv_setbox_get_drx_par(gtk_widget_get_ancestor(bar, clv_setbox_get_type())));
    });
    gtk_tool_item_set_proxy_menu_item(item, "setting", entry);
    // TRUE ends the emission: GTK takes the entry set above.
    return TRUE;
}

// `setting` is kept as a bare pointer for as long as the item lives, so it must outlast the item,
// as the literals in settings_bars_new() do.
void insert_item(GtkWidget *bar, GtkToolItem *item, const char *setting)
{
    g_signal_connect(item, "create-menu-proxy", G_CALLBACK(offer_in_menu), const_cast<char *>(setting));
    gtk_toolbar_insert(GTK_TOOLBAR(bar), item, -1);
}

// ---- settings ----

void add_tool(GtkWidget *box, GtkWidget *bar, const char *setting)
{
    GtkWidget *tool = clv_par_tool_new(setting);
    insert_item(bar, GTK_TOOL_ITEM(tool), setting);
    clv_setbox_append_child(box, tool,
                            {.set = [tool](const auto &par) { clv_par_tool_set_drx_par(tool, par); }});
}

struct bar_row {
    const char *setting;
    int width;
    const char *tooltip;
    const char *label = nullptr; // null: none
};

void add_row(GtkWidget *box, GtkWidget *bar, const bar_row &its)
{
    GtkToolItem *item = gtk_tool_item_new();
    // The alignment fills the width of the item but not its height (scales 1 and 0) and centres
    // the content vertically (0.5), so a row keeps its natural height in a taller bar.
    GtkWidget *middle = gtk_alignment_new(0, 0.5, 1, 0), *content = gtk_hbox_new(FALSE, 0),
              *row = clv_set_new();
    if (its.label)
        gtk_box_pack_start(GTK_BOX(content), gtk_label_new(clv_str_trim(its.label).c_str()), FALSE, FALSE, 6);
    gtk_box_pack_start(GTK_BOX(content), row, FALSE, FALSE, 2);
    gtk_container_add(GTK_CONTAINER(middle), content);
    gtk_container_add(GTK_CONTAINER(item), middle);
    clv_set_setting(row, its.setting);
    clv_set_set_tooltip(row, its.tooltip);
    clv_set_set_usize(row, its.width, -1);
    // The item is handed over, not just the row, because it also holds the label and the padding.
    clv_set_set_hide_parent(row, GTK_WIDGET(item));
    insert_item(bar, item, its.setting);
    clv_setbox_append_child(box, row);
}

} // namespace

settings_bars settings_bars_new()
{
    GtkWidget *box = clv_setbox_new(), *bars = clv_barbox_row_new();
    // Also when one of them has sliders only at times, and the other is closed: nothing below may jump.
    GtkSizeGroup *same_height = gtk_size_group_new(GTK_SIZE_GROUP_VERTICAL);

    // With the usual settings of a scanner this one just fits 1280 pixels.
    GtkWidget *bar = add_bar(bars, same_height, lang_get_string("barbox", "Settingsbar 1"));
    // The order counts: a toolbar that is too narrow moves items into its menu from the end, so
    // those added first stay visible longest.
    GtkWidget *save = add_button(bar, "file_save_as", lang_get_string("toolbar 1", "Save settings as ...")),
              *load = add_button(bar, "file_open", lang_get_string("toolbar 1", "Load settings file"));
    add_row(box, bar, {"image_file", 220, "Image File"});
    add_row(box, bar, {"docsize", 160, lang_get_string("toolbar 1", "Document size")});
    add_row(box, bar, {"dpi", 96, lang_get_string("toolbar 1", "DPI")});
    for (const char *setting :
         {"dpi_mode", "colormode", "bidirectional", "rotation", "docmode", "docsize", "splitting"})
        add_tool(box, bar, setting);
    add_row(box, bar,
            {"docoutput", 100, lang_get_string("toolbar 1", "Document output (Eject/Rewind/Hold)")});

    bar = add_bar(bars, same_height, lang_get_string("barbox", "Settingsbar 2"));
    for (const bar_row &row : std::initializer_list<bar_row>{
             {"bright", 70, lang_get_string("toolbar 1", "Brightness"),
              lang_get_string("toolbar 2", "  Brightness ")},
             {"contr", 70, lang_get_string("toolbar 1", "Contrast"),
              lang_get_string("toolbar 2", "  Contrast ")},
             {"despeckle", 70, lang_get_string("toolbar 1", "Despeckle"),
              lang_get_string("toolbar 2", "Despeckle")},
             {"backlight", 70, lang_get_string("toolbar 2", "Backlight"),
              lang_get_string("toolbar 2", "  Backlight ")},
             {"sharpen", 70, lang_get_string("toolbar 2", "Sharpen"),
              lang_get_string("toolbar 2", "  Sharpen ")},
             {"gamma", 70, lang_get_string("toolbar 2", "Gamma function"),
              lang_get_string("toolbar 2", "  Gamma ")},
             {"descreening", 70, lang_get_string("toolbar 2", "Descreening"),
              lang_get_string("toolbar 2", "  Descreen ")},
             {"dyn_bright", 70, lang_get_string("toolbar 2", "DynBright On/Off"),
              lang_get_string("toolbar 2", "  DynBright ")},
         })
        add_row(box, bar, row);

    g_object_unref(same_height); // the bars hold it
    gtk_box_pack_start(GTK_BOX(box), bars, FALSE, FALSE, 0);
    gtk_widget_show_all(box);
    return {box, save, load};
}
