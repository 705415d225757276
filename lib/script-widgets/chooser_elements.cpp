/*
 * Puts the combo boxes of scr_chooser into a layout. The builders differ in the combo they create;
 * pack then sets its tooltip and sensitivity from the item and hands it to scr_pack, whose result
 * goes back to the script.
 */
#include "script-widgets/scr_chooser.h"
#include "script/elements.h"
#include "script/script_module.h"

// Choices that hold for the whole program.

namespace
{

GtkWidget *pack(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *combo)
{
    gtk_widget_set_tooltip_text(combo, kvn_script_get_str(item, "tooltip"));
    // The combo is sensitive when the script says nothing about it.
    scr_chooser_set_sensitive(combo, kvn_script_get_int(item, "sensitive", 1) != 0);
    return scr_pack(script, item, parent, combo);
}

GtkWidget *clv_templ_combo_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return pack(script, item, parent, scr_templ_combo_new());
}

GtkWidget *clv_scanner_combo_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return pack(script, item, parent, scr_scanner_combo_new());
}

GtkWidget *clv_view_combo_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return pack(script, item, parent, scr_view_combo_new());
}

GtkWidget *clv_user_format_combo_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    // A script that names no slot gets the main one.
    return pack(script, item, parent, scr_user_format_combo_new(kvn_script_get_int(item, "slot", SLOT_MAIN)));
}

} // namespace

std::span<const kvn_script_element> scr_chooser_elements()
{
    // Static: the span still points into the table after the return.
    static constexpr kvn_script_element rows[] = {
        {"templ_combo", clv_templ_combo_script},
        {"scanner_combo", clv_scanner_combo_script},
        {"view_combo", clv_view_combo_script},
        {"user_format_combo", clv_user_format_combo_script},
    };
    return rows;
}
