#include "script-widgets/cfg_kind.h"

#include "config/global_prop.h"
#include "scanner/kvn_remote_ctrl.h"

GtkWidget *cfg_kind_new(const char *type_name, int typ)
{
    GtkWidget *row = widget_new(widget_subclass(type_name, scr_cfg_get_type()));
    scr_cfg_get(row).typ = typ;
    return row;
}

GtkWidget *cfg_kind_pack(GtkWidget *row, const kvn_script_item &item, GtkWidget *widget)
{
    gtk_box_pack_start(GTK_BOX(row), widget, FALSE, FALSE, kvn_script_get_uint(item, "padding", 0));
    gtk_widget_show(widget);
    if (!scr_cfg_get(row).entry)
        scr_cfg_get(row).entry = widget;
    return widget;
}

GtkWidget *cfg_kind_finish(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *row)
{
    if (!scr_cfg_script(row, parent, script, item, item.element.c_str())) {
        g_object_ref_sink(row);
        gtk_widget_destroy(row);
        g_object_unref(row);
        return nullptr;
    }
    gtk_widget_show(row);
    if (const char *remote = kvn_script_get_str(item, "remote")) {
        remote_ctrl_obj object;
        object.id = remote;
        object.object = row;
        object.set = [row](int code, const char *value) -> std::string {
            if (code == REMOTE_SET_VALUE && value)
                scr_cfg_set_val(row, value);
            else if (code == REMOTE_SET_ON || code == REMOTE_SET_OFF)
                scr_cfg_set_val(row, code == REMOTE_SET_ON ? "1" : "0");
            return {};
        };
        kvn_remote_ctrl_add_obj(std::move(object));
        on_signal(row, "destroy", [row] { kvn_remote_ctrl_rem_obj_all(row); });
    }
    return row;
}

// ---- choices ----

namespace
{

GQuark choice_key()
{
    static const GQuark key = g_quark_from_static_string("cfg-choice");
    return key;
}

int find(const cfg_choice &choice, const std::string &value)
{
    for (size_t i = 0; !value.empty() && i < choice.rows.size(); ++i)
        if (choice.rows[i].value == value)
            return static_cast<int>(i);
    return -1;
}

// The row of the value, else that of the default, else what is shown stays.
void show(GtkWidget *row)
{
    scr_cfg &cfg = scr_cfg_get(row);
    const cfg_choice &choice = cfg_choice_get(row);
    if (cfg.value.empty())
        cfg.value = cfg.value_default;
    int active = cfg.value.empty() ? 0 : find(choice, cfg.value);
    if (active < 0) {
        cfg.value = cfg.value_default;
        active = find(choice, cfg.value);
    }
    if (active >= 0)
        gtk_combo_box_set_active(GTK_COMBO_BOX(choice.combo), active);
}

} // namespace

cfg_choice &cfg_choice_get(GtkWidget *row)
{
    return *static_cast<cfg_choice *>(g_object_get_qdata(G_OBJECT(row), choice_key()));
}

GtkWidget *cfg_choice_new(const char *type_name, const kvn_script_item &item, std::function<void()> chosen)
{
    GtkWidget *row = cfg_kind_new(type_name, CFG_STR);
    g_object_set_qdata_full(G_OBJECT(row), choice_key(), new cfg_choice,
                            [](gpointer gone) { delete static_cast<cfg_choice *>(gone); });
    cfg_choice &choice = cfg_choice_get(row);
    choice.combo = cfg_kind_pack(row, item, gtk_combo_box_new_text());
    scr_cfg_get(row).length = 1; // a choice is complete: the focus may go on
    scr_cfg_get(row).show = [row] { show(row); };
    on_signal(choice.combo, "changed", [row, chosen = std::move(chosen)] {
        const cfg_choice &own = cfg_choice_get(row);
        const int active = gtk_combo_box_get_active(GTK_COMBO_BOX(own.combo));
        if (active < 0 || static_cast<size_t>(active) >= own.rows.size())
            return;
        const cfg_choice_row &picked = own.rows[static_cast<size_t>(active)];
        scr_cfg &cfg = scr_cfg_get(row);
        cfg.data = picked.data;
        cfg.code = picked.code;
        if (chosen)
            chosen();
        if (cfg.value != picked.value)
            scr_cfg_edited(row, picked.value.c_str());
    });
    return row;
}

void cfg_choice_add(GtkWidget *row, cfg_choice_row added)
{
    constexpr uint32_t show_values = 0x400;
    cfg_choice &choice = cfg_choice_get(row);
    const std::string text =
        global_prop.debug_flags & show_values ? added.label + "  (" + added.value + ")" : added.label;
    choice.rows.push_back(std::move(added));
    gtk_combo_box_append_text(GTK_COMBO_BOX(choice.combo), text.c_str());
}
