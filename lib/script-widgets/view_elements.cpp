/*
 * Turns the item "view" of a layout script into a view widget, which gets its signal group and
 * program before it is packed.
 */
#include "script/elements.h"
#include "view/clv_view.h"

#include <strings.h>

// The page of a scan, with its tools.

namespace
{

GtkWidget *clv_view_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *const view = clv_view_new(kvn_script_get_str(item, "cfg_name"));
    if (const char *const group = kvn_script_get_str(item, "signal_group"))
        clv_view_set_signal_group(view, group);
    // Case does not matter: "Tool" gives APP_TOOL, any other word APP_KVN.
    if (const char *const program = kvn_script_get_str(item, "typ"))
        clv_view_set_app(view, strcasecmp(program, "tool") == 0 ? APP_TOOL : APP_KVN);
    return scr_pack(script, item, parent, view);
}

} // namespace

std::span<const kvn_script_element> scr_view_elements()
{
    static constexpr kvn_script_element rows[] = {
        {"view", clv_view_script},
    };
    return rows;
}
