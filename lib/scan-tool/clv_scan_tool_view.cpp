#include "scan-tool/clv_scan_tool_view.h"

#include "config/kvn_env.h"
#include "script/signal_properties.h"
#include "view/clv_view.h"

GtkWidget *clv_scan_tool_view_new(const char *cfg_name)
{
    GtkWidget *const view = clv_view_new(cfg_name);
    gtk_widget_set_name(view, cfg_name);
    clv_view_set_app(view, APP_TOOL);
    // The regions come in the order in which the user reads.
    clv_draw_set_direction(clv_view_get_draw_widget(view), KVN_ENV.display_direction);
    clv_view_set_display_preview(view, false); // the image, as soon as it is there
    clv_view_set_kvn_script_common(view);
    for (const view_script menu : {VIEW_SCRIPT_MENU, VIEW_SCRIPT_TOOL_BOX})
        clv_view_set_kvn_script(view, menu, view_script_scan_tool(menu).c_str());
    return view;
}
