#include "script-widgets/cfg_kind.h"

#include "config/global_prop.h"
#include "dialog/entry_text.h"
#include "foundation/clv_path.h"
#include "remote/kvn_remote_ctrl.h"

#include <cstdlib>

GtkWidget *cfg_kind_new(const char *type_name, int typ)
{
    GtkWidget *row = widget_new(widget_subclass(type_name, scr_cfg_get_type()));
    scr_cfg_get(row).typ = typ;
    return row;
}

GtkWidget *cfg_kind_pack(GtkWidget *row, const kvn_script_item &item, GtkWidget *widget)
{
    gtk_box_pack_start(GTK_BOX(row), widget, FALSE, FALSE, kvn_script_get_space(item, "padding"));
    gtk_widget_show(widget);
    if (!scr_cfg_get(row).entry)
        scr_cfg_get(row).entry = widget;
    return widget;
}

GtkWidget *cfg_kind_finish(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *row,
                           remote_ctrl_kind remote)
{
    if (!scr_cfg_script(row, parent, script, item, item.element.c_str()))
        return nullptr;
    gtk_widget_show(row);
    if (const char *id = kvn_script_get_str(item, "remote")) {
        remote_ctrl_obj object;
        object.id = id;
        object.kind = remote;
        object.object = row;
        object.set = [row, is_switch = remote == REMOTE_TOGGLE](int code, const char *value) -> std::string {
            if (is_switch && (code == REMOTE_SET_ON || code == REMOTE_SET_OFF))
                scr_cfg_set_val(row, code == REMOTE_SET_ON ? "1" : "0");
            else if (!is_switch && code == REMOTE_SET_VALUE && value)
                scr_cfg_set_val(row, value);
            return {};
        };
        kvn_remote_ctrl_add_obj(std::move(object));
        on_signal(row, "destroy", [row] { kvn_remote_ctrl_rem_obj_all(row); });
    }
    return row;
}

// ---- texts ----

void cfg_entry_show(GtkWidget *entry, const std::string &text)
{
    if (text != entry_text(entry))
        entry_set_text(entry, text);
}

void cfg_kind_bind_entry(GtkWidget *row, GtkWidget *entry)
{
    scr_cfg &cfg = scr_cfg_get(row);
    cfg.show = [&cfg, entry] { cfg_entry_show(entry, cfg.value); };
    on_signal(entry, "changed", [row, &cfg, entry] {
        if (const std::string text = entry_text(entry); cfg.value != text)
            scr_cfg_edited(row, text.c_str());
    });
}

// ---- numbers ----

GtkWidget *cfg_spin_new(const kvn_script_item &item, int min, int max)
{
    const int wanted = kvn_script_get_int(item, "max", max);
    GtkObject *range =
        gtk_adjustment_new(kvn_script_get_int(item, "value", 0), kvn_script_get_int(item, "min", min),
                           wanted ? wanted : max, kvn_script_get_int(item, "steps", 1), 0, 0);
    GtkWidget *spin = gtk_spin_button_new(GTK_ADJUSTMENT(range), 1, 0);
    gtk_spin_button_set_numeric(GTK_SPIN_BUTTON(spin), TRUE);
    gtk_spin_button_set_update_policy(GTK_SPIN_BUTTON(spin), GTK_UPDATE_IF_VALID);
    return spin;
}

std::optional<int> cfg_spin_number(GtkWidget *spin)
{
    const char *text = gtk_entry_get_text(GTK_ENTRY(spin));
    char *end;
    const long long number = strtoll(text, &end, 10);
    double min, max;
    gtk_spin_button_get_range(GTK_SPIN_BUTTON(spin), &min, &max);
    const auto value = static_cast<double>(number);
    return end != text && !*end && value >= min && value <= max ? std::optional(static_cast<int>(number))
                                                                : std::nullopt;
}

void cfg_spin_on_number(GtkWidget *spin, std::function<void(int number)> changed)
{
    on_signal(spin, "changed", [spin, changed = std::move(changed)] {
        if (const std::optional<int> number = cfg_spin_number(spin))
            changed(*number);
    });
}

// ---- choices ----

namespace
{

struct cfg_choice {
    GtkWidget *combo = nullptr;
    std::vector<cfg_choice_row> rows;
};

GQuark choice_key()
{
    static const GQuark key = g_quark_from_static_string("cfg-choice");
    return key;
}

cfg_choice &choice_of(GtkWidget *row)
{
    return *static_cast<cfg_choice *>(g_object_get_qdata(G_OBJECT(row), choice_key()));
}

// "german.lang" and "german" are one language.
int find(const cfg_choice &choice, const std::string &value)
{
    const std::string wanted = clv_del_cmp_file_ext(value, "lang");
    for (size_t i = 0; !value.empty() && i < choice.rows.size(); ++i)
        if (clv_del_cmp_file_ext(choice.rows[i].value, "lang") == wanted)
            return static_cast<int>(i);
    return -1;
}

void chosen(GtkWidget *row)
{
    const cfg_choice &choice = choice_of(row);
    const int active = gtk_combo_box_get_active(GTK_COMBO_BOX(choice.combo));
    if (active < 0 || static_cast<size_t>(active) >= choice.rows.size())
        return;
    const cfg_choice_row &picked = choice.rows[static_cast<size_t>(active)];
    scr_cfg &cfg = scr_cfg_get(row);
    cfg.data = picked.data;
    cfg.code = picked.code;
    if (cfg.value != picked.value)
        scr_cfg_edited(row, picked.value.c_str());
}

// The row of the value, else that of the default, else what is shown stays.
void show(GtkWidget *row)
{
    scr_cfg &cfg = scr_cfg_get(row);
    const cfg_choice &choice = choice_of(row);
    if (cfg.is_stored) {
        const int stored = find(choice, cfg.value);
        if (stored < 0)
            cfg.value.clear();
        gtk_combo_box_set_active(GTK_COMBO_BOX(choice.combo), stored);
        return chosen(row);
    }
    if (cfg.value.empty())
        cfg.value = cfg.value_default;
    int active = cfg.value.empty() ? 0 : find(choice, cfg.value);
    if (active < 0) {
        cfg.value = cfg.value_default;
        active = find(choice, cfg.value);
    }
    if (active >= 0)
        gtk_combo_box_set_active(GTK_COMBO_BOX(choice.combo), active);
    chosen(row); // it may have been shown before
}

} // namespace

GtkWidget *cfg_choice_new(const char *type_name, const kvn_script_item &item)
{
    GtkWidget *row = cfg_kind_new(type_name, CFG_STR);
    auto *choice = new cfg_choice;
    g_object_set_qdata_full(G_OBJECT(row), choice_key(), choice,
                            [](gpointer gone) { delete static_cast<cfg_choice *>(gone); });
    choice->combo = cfg_kind_pack(row, item, gtk_combo_box_new_text());
    scr_cfg_get(row).length = 1; // a choice is complete: the focus may go on
    scr_cfg_get(row).show = [row] { show(row); };
    on_signal(choice->combo, "changed", [row] { chosen(row); });
    return row;
}

void cfg_choice_add(GtkWidget *row, cfg_choice_row added)
{
    cfg_choice &choice = choice_of(row);
    const std::string text =
        global_prop.debug_flags & DEBUG_SHOW_VALUES ? added.label + "  (" + added.value + ")" : added.label;
    choice.rows.push_back(std::move(added));
    gtk_combo_box_append_text(GTK_COMBO_BOX(choice.combo), text.c_str());
}
