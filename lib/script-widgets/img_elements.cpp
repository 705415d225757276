/*
 * Builders for the script elements that show images and choose masks. Each one takes the item that
 * the layout has read, makes its widget, sets what the attributes name and leaves the placing to
 * scr_pack, whose result goes back to the caller. The table at the end joins the element names to
 * the builders.
 */
#include "foundation/clv_str.h"
#include "script-widgets/scr_img_list.h"
#include "script-widgets/scr_img_select.h"
#include "script/elements.h"
#include "script/signal_properties.h"
#include "view/clv_view.h"
#include "view/scr_mask_combo.h"

// What shows images and chooses their masks, in and beside the image manager.

namespace
{

GtkWidget *clv_img_list_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return scr_pack(script, item, parent, scr_img_list_new());
}

GtkWidget *clv_img_select_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *panel = scr_img_select_new();
    // Only a height above 0 is asked for; missing, 0 or negative leaves the panel its natural one.
    // The width stays free with -1.
    if (const int height = kvn_script_get_int(item, "height", -1); height > 0)
        gtk_widget_set_size_request(panel, -1, height);
    return scr_pack(script, item, parent, panel);
}

GtkWidget *clv_mask_combo_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *combo = scr_mask_combo_new();
    gtk_widget_set_tooltip_text(combo, kvn_script_get_str(item, "tooltip"));
    // Just "tool" gives APP_TOOL; a missing or unknown "typ" means APP_KVN.
    clv_scr_mask_combo_set_app(combo, clv_str_same(kvn_script_get_str(item, "typ", ""), "tool") ? APP_TOOL
                                                                                                : APP_KVN);
    // Without a "signal_group" the script's name is the group; a script without a name gives null,
    // not an empty name.
    const char *its_script = script.name.empty() ? nullptr : script.name.c_str();
    clv_scr_mask_combo_set_signal_group(combo, kvn_script_get_str(item, "signal_group", its_script));
    return scr_pack(script, item, parent, combo);
}

GtkWidget *clv_view_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *view = clv_view_new(kvn_script_get_str(item, "cfg_name"));
    if (const char *group = kvn_script_get_str(item, "signal_group"))
        clv_view_set_signal_group(view, group);
    // Unlike the mask combo, a view without "typ" keeps the program that clv_view_new gave it.
    if (const char *program = kvn_script_get_str(item, "typ"))
        clv_view_set_app(view, clv_str_same(program, "tool") ? APP_TOOL : APP_KVN);
    return scr_pack(script, item, parent, view);
}

} // namespace

std::span<const kvn_script_element> scr_img_elements()
{
    // Static, because the span that is returned only points to the rows.
    static constexpr kvn_script_element rows[] = {
        {"img_list", clv_img_list_script},
        {"img_select", clv_img_select_script},
        {"mask_combo", clv_mask_combo_script},
        {"view", clv_view_script},
    };
    return rows;
}
