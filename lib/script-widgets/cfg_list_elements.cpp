/*
 * Builds settings rows whose combo box offers the entries that share_list finds under one of the
 * program's paths. A builder picks its entry of SHARES by name and hands it to build, which fills
 * the row and finishes it. Whether a change needs a restart is set afterwards on the row that
 * comes back, so a null from build has to be caught first.
 */
#include "config/share_list.h"
#include "script-widgets/cfg_kind.h"
#include "script/elements.h"

#include <algorithm>
#include <cstring>

// Choices of what is installed: views, icon sets, themes and languages.

namespace
{

struct cfg_share {
    const char *name;
    // A pointer to the member, not its value: the table can stay constexpr, and the path is read
    // from KVN_ENV when a row is built.
    const kvn_share_path kvn_env::*path;
    bool restart; // the program reads it at its start only
};
constexpr cfg_share SHARES[] = {
    {"icons", &kvn_env::icon, true},
    {"views", &kvn_env::view, false},
    {"themes", &kvn_env::theme, true},
    {"languages", &kvn_env::language, true},
};

// `share` null: an empty choice.
GtkWidget *build(kvn_script &script, kvn_script_item &item, GtkWidget *parent, const char *type_name,
                 const cfg_share *share)
{
    GtkWidget *row = cfg_choice_new(type_name, item);
    if (share)
        for (const share_entry &choice : share_list(KVN_ENV.*share->path))
            cfg_choice_add(row, {choice.name, choice.id, kvn_script_get_str(item, "data", ""),
                                 kvn_script_get_str(item, "code", "")});
    on_signal(row, "map", [row] {
        if (scr_cfg_get(row).value.empty()) // nothing has loaded the form
            scr_cfg_set_val(row, "");
    });
    return cfg_kind_finish(script, item, parent, row);
}

const cfg_share *find_share(const char *name)
{
    const auto *found = std::find_if(std::begin(SHARES), std::end(SHARES),
                                     [&](const cfg_share &share) { return strcmp(share.name, name) == 0; });
    // A name that is not in the table gives null, from which build makes a row without choices.
    return found == std::end(SHARES) ? nullptr : found;
}

GtkWidget *clv_cfg_view_combo_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return build(script, item, parent, "ScrCfgViewCombo", find_share("views"));
}

GtkWidget *clv_cfg_icon_combo_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *row = build(script, item, parent, "ScrCfgIconCombo", find_share("icons"));
    if (row)
        scr_cfg_get(row).restart = true;
    return row;
}

GtkWidget *clv_cfg_theme_combo_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *row = build(script, item, parent, "ScrCfgThemeCombo", find_share("themes"));
    if (row)
        scr_cfg_get(row).restart = true;
    return row;
}

GtkWidget *clv_cfg_share_combo_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    const char *name = kvn_script_get_str(item, "share");
    if (!name) {
        kvn_script_printf_error(script, "clv_cfg_share_combo_script: ERROR share needed");
        return nullptr;
    }
    // An unknown name is no error here, unlike a missing one. With "views" restart becomes false,
    // with "languages" true, and with a name outside the table false.
    const cfg_share *share = find_share(name);
    GtkWidget *row = build(script, item, parent, "ScrCfgShareCombo", share);
    if (row)
        scr_cfg_get(row).restart = share && share->restart;
    return row;
}

} // namespace

std::span<const kvn_script_element> scr_cfg_list_elements()
{
    // Static, since the span that is returned points into it.
    static constexpr kvn_script_element rows[] = {
        {"cfg_view_combo", clv_cfg_view_combo_script},
        {"cfg_icon_combo", clv_cfg_icon_combo_script},
        {"cfg_theme_combo", clv_cfg_theme_combo_script},
        {"cfg_share_combo", clv_cfg_share_combo_script},
    };
    return rows;
}
