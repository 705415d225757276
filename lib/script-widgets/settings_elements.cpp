/*
 * Builds the widgets of a layout script that show and change settings. A script finds each builder
 * by its element name in the table at the end; the builder reads the item's attributes, makes the
 * widget and puts it into the parent. A null result tells that the element could not be built.
 * Sets, settings and setboxes get their data from slots or script variables, and some bind them
 * again when a setup signal arrives.
 */
#include "script/elements.h"

#include "script/script_module.h"
#include "script/signal_command.h"
#include "settings/clv_barbox.h"
#include "settings/clv_parbox.h"
#include "settings/clv_set.h"
#include "settings/clv_setbox.h"
#include "settings/clv_settings.h"
#include "view/clv_user_format.h"

namespace
{

GtkWidget *clv_set_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *hide_parent = nullptr;
    // Looked up before anything is made, so a wrong id leaves no widget behind. An enclosing item
    // that has no widget counts as not found.
    if (const char *id = kvn_script_get_str(item, "hide_parent")) {
        const kvn_script_item *enclosing = kvn_script_item_search_parent_by_id(item, id);
        hide_parent = enclosing ? enclosing->widget() : nullptr;
        if (!hide_parent) {
            kvn_script_printf_error(script, "clv_set_script: ERROR no hide parent found");
            return nullptr;
        }
    }
    const char *setting = kvn_script_get_str(item, "setting");
    // Only reported: the set is still built, with a null setting.
    if (!setting)
        kvn_script_printf_error(script, "clv_set_script: missing setting");

    GtkWidget *set = scr_pack(script, item, parent, clv_set_new());
    if (!set)
        return nullptr;
    clv_set_setting(set, setting);
    clv_set_set_hide_parent(set, hide_parent);
    clv_set_set_usize(set, kvn_script_get_int(item, "width", 80), kvn_script_get_int(item, "height", -1));
    clv_set_set_tooltip(set, kvn_script_get_str(item, "tooltip"));
    clv_set_set_par_mode(set, kvn_script_get_uint(item, "par_mode", 0));
    if (const char *icon = kvn_script_get_str(item, "icon"))
        clv_set_set_icon(set, icon, kvn_script_get_str(item, "toggle_on", "on"),
                         kvn_script_get_str(item, "toggle_off", "off"));
    clv_set_set_mode(set, kvn_script_get_int(item, "mode", SET_PLAIN));
    clv_set_set_div(set, kvn_script_get_double(item, "div", 1));
    clv_set_set_multi(set, kvn_script_get_double(item, "multi", 1));
    clv_set_set_offset(set, kvn_script_get_double(item, "offset", 0));
    clv_set_set_step(set, kvn_script_get_double(item, "step", 1));
    clv_set_set_digits(set, kvn_script_get_int(item, "digits", 0));
    clv_set_set_update_policy(set,
                              GtkUpdateType(kvn_script_get_int(item, "update_policy", GTK_UPDATE_DELAYED)));
    // Either the set follows the settings of a slot by itself, or the setbox around it takes care
    // of it. The search climbs through the GTK parents, so it has to come after the set was
    // packed.
    if (kvn_script_get_int(item, "signal_init", 0))
        clv_set_signal_settings_init(set, true, kvn_script_get_int(item, "slot", 0));
    else if (GtkWidget *setbox = gtk_widget_get_ancestor(set, clv_setbox_get_type()))
        clv_setbox_append_child(setbox, set);
    clv_set_refresh(set); // without a setting yet it takes no place
    return set;
}

GtkWidget *clv_parbox_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!parent || !GTK_IS_CONTAINER(parent)) {
        kvn_script_printf_error(script,
                                "clv_parbox_script: ERROR: parent must be a GTK_CONTAINER or GTK_BOX");
        return nullptr;
    }
    GtkWidget *parbox = clv_parbox_new(kvn_script_get_uint(item, "mask", 0));
    std::string layout; // which may also make columns narrower than they usually are
    // Each width above 0 becomes a line of the layout program: setting_size=120 gives
    // "settings_size 120". Attribute and keyword differ in that one case. Zero and negative widths
    // add no line.
    for (const auto &[attribute, keyword] : {std::pair("label_size", "label_size"),
                                             {"setting_size", "settings_size"},
                                             {"fixed_size", "fixed_size"}})
        if (const int width = kvn_script_get_int(item, attribute, 0); width > 0)
            layout += std::string(keyword) + " " + std::to_string(width) + "\n";
    // The item's own program comes after the width lines, each of which ends in a newline, so its
    // first line stands alone.
    const char *program = kvn_script_get_str(item, "layout");
    clv_parbox_set_layout(parbox, (layout + (program ? program : "")).c_str());
    clv_parbox_set_slot(parbox, kvn_script_get_int(item, "slot", SLOT_MAIN));
    return scr_pack(script, item, parent, parbox);
}

GtkWidget *clv_settings_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *settings = scr_pack(script, item, parent, clv_settings_new(0));
    if (!settings)
        return nullptr;
    const int slot = kvn_script_get_int(item, "slot", SLOT_MAIN);
    clv_user_format_listen(settings, slot);
    // Made with slot 0 above, the widget gets its real slot from here: once at the end of this
    // function, and again with each setup signal.
    const auto bind = [settings, slot] { clv_settings_set_slot(settings, slot); };
    kvn_script_signal_follow(settings, {{kvn_script_get_str(item, "signal_setup", ""), bind}});
    bind();
    return settings;
}

GtkWidget *clv_setbox_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *setbox = scr_pack(script, item, parent, clv_setbox_new());
    if (!setbox)
        return nullptr;
    const std::string variable = kvn_script_get_str(item, "var_drx_par", "");
    // The handler outlives this call, so it has its own copy of the variable's name. It holds the
    // script weakly: it does not keep it alive, and does nothing once the script is gone or when
    // the item names no variable.
    const auto bind = [setbox, variable, weak = script.weak_from_this()] {
        if (const kvn_script_ptr alive = weak.lock(); alive && !variable.empty())
            clv_setbox_set_drx_par(setbox, kvn_script_var_as<drx_par>(*alive, "drx-par-t", variable.c_str()));
        return 1;
    };
    kvn_script_signal_follow(setbox, {{kvn_script_get_str(item, "signal_setup", "settings-setup"), bind}});
    bind();
    return setbox;
}

GtkWidget *clv_barbox_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *barbox = clv_barbox_new();
    item.set_widget(barbox);
    gtk_widget_show(barbox);
    // A null parent is not a box either and takes the container way.
    const kvn_script_pack pack = parent && GTK_IS_BOX(parent) ? PACK_BOX : PACK_CONTAINER;
    return kvn_script_add(script, item, parent, barbox, "barbox", pack) ? barbox : nullptr;
}

GtkWidget *clv_barbox_box_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    if (!parent || !CLV_IS_BARBOX(parent)) {
        kvn_script_printf_error(script, "clv_barbox_box_script: ERROR: parent must be a CLV_BARBOX");
        return nullptr;
    }
    GtkWidget *bar = gtk_hbox_new(FALSE, 0);
    item.set_widget(bar);
    gtk_widget_show(bar);
    // The barbox takes the bar under a name, so this builder does not go through the packing that
    // the others use.
    clv_barbox_append(parent, bar, kvn_script_get_str(item, "name", "Unknown barbox name"));
    return bar;
}

} // namespace

std::span<const kvn_script_element> scr_settings_elements()
{
    // Static, because the caller gets a span that points into the table.
    static constexpr kvn_script_element rows[] = {
        {"set", clv_set_script},       {"parbox", clv_parbox_script}, {"settings", clv_settings_script},
        {"setbox", clv_setbox_script}, {"barbox", clv_barbox_script}, {"barbox_box", clv_barbox_box_script},
    };
    return rows;
}
