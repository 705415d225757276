/*
 * Joins the tables of builders into one map from element name to table row and looks names up in
 * it. The map is built at the first search or listing and then kept. It points into the tables, so
 * their rows and names must live as long as the program.
 */
#include "script/elements.h"

#include <string_view>
#include <unordered_map>

namespace
{

const auto &all_elements()
{
    static const auto all = [] {
        std::unordered_map<std::string_view, const kvn_script_element *> rows;
        // A name that stands in two tables keeps the row of the earlier one, since emplace leaves
        // an existing key alone.
        for (const auto &table :
             {scr_layout_elements(), scr_button_elements(), scr_menu_elements(), scr_container_elements(),
              scr_cfg_elements(), scr_cfg_list_elements(), scr_cfg_timed_elements(), scr_settings_elements(),
              scr_chooser_elements(), scr_img_elements(), scr_img_mng_elements(), scr_scan_elements(),
              scr_job_elements(), scr_kvn_elements(), scr_script_elements()})
            for (const kvn_script_element &row : table)
                rows.emplace(row.name, &row);
        return rows;
    }();
    return all;
}

} // namespace

const kvn_script_element *kvn_script_search_element(std::string_view name)
{
    const auto found = all_elements().find(name);
    return found == all_elements().end() ? nullptr : found->second;
}

std::vector<std::string_view> kvn_script_element_names()
{
    std::vector<std::string_view> names;
    // The order is the map's own, not that of the tables.
    for (const auto &row : all_elements())
        names.push_back(row.first);
    return names;
}

GtkWidget *scr_pack(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *widget)
{
    item.set_widget(widget);
    gtk_widget_show(widget);
    return kvn_script_add(script, item, parent, widget, item.element.c_str(), PACK_CONTAINER) ? widget
                                                                                              : nullptr;
}
