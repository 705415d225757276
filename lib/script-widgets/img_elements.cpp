#include "script-widgets/scr_img_list.h"
#include "script-widgets/scr_img_select.h"
#include "script/elements.h"

// Panels that show the images of the open job, beside the image manager.

namespace
{

GtkWidget *clv_img_list_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    return scr_pack(script, item, parent, scr_img_list_new());
}

GtkWidget *clv_img_select_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent)
{
    GtkWidget *panel = scr_img_select_new();
    if (const int height = kvn_script_get_int(item, "height", -1); height > 0)
        gtk_widget_set_size_request(panel, -1, height);
    return scr_pack(script, item, parent, panel);
}

} // namespace

std::span<const kvn_script_element> scr_img_elements()
{
    static constexpr kvn_script_element rows[] = {
        {"img_list", clv_img_list_script},
        {"img_select", clv_img_select_script},
    };
    return rows;
}
