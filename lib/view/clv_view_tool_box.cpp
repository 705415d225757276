/*
 * Builds the side box with the mask combo, the list of tools and their parameters when a script is
 * first set, and hands the view's state on to it. Until then tool_box and mask_combo are null, so
 * code that may run earlier checks them and the values wait in the view. The list and the
 * parameters share the tool_root of the drawing, and a chosen mask reaches the drx_par through the
 * view's tool_root.
 */
#include "config/kvn_env.h"
#include "dialog/scrolled.h"
#include "foundation/lang.h"
#include "parameters/drx_par_update.h"
#include "script/clv_var_box.h"
#include "view/clv_tool_box.h"
#include "view/clv_view_members.h"
#include "view/scr_mask_combo.h"
#include "view/tool_magnifier.h"
#include "view/tool_parameters.h"

// The tool box beside the page, and the magnifiers on it.

// 1: the user has dragged the parameters of the tools down to where nothing of them is seen.
static constexpr char PARAMETERS_CLOSED[] = "KvnProperties.KvnViewerParameterBox";

void clv_view::build_tool_box()
{
    tool_box_side = clv_var_hbox_new();
    clv_var_box_set_tooltip(tool_box_side, lang_get_string("view", "Open/Close Tool Box"));
    clv_var_box_set_word(tool_box_side, lang_get_string("view", "Masks"));
    clv_var_box_set_pos(tool_box_side, VAR_BOX_BUTTON_FIRST);
    clv_var_box_set_hide(tool_box_side, true);
    clv_var_box_set_kept(tool_box_side);
    gtk_box_pack_start(GTK_BOX(main_row), tool_box_side, FALSE, TRUE, 0);

    mask_combo = scr_mask_combo_new();
    clv_scr_mask_combo_set_app(mask_combo, app);
    on_signal(mask_combo, "activity", [this] { clv_view_set_focus(self); });
    clv_var_box_pack_start(tool_box_side, mask_combo, false, true, 2);

    tool_root &root = clv_draw_get_tool_root(draw);
    tool_box = clv_tool_box_new();
    clv_tool_box_set_tool_root(tool_box, &root);
    on_signal(tool_box, "activity", [this] { clv_view_set_focus(self); });
    GtkWidget *const panes = gtk_vpaned_new(), *const values = tool_parameters_new(root),
                     *const list = scrolled_new(tool_box, 0), *const below = scrolled_new(values, 0);
    gtk_container_set_border_width(GTK_CONTAINER(values), 4);
    // Whatever tool is selected, they ask for the same height: else the page would grow below the pointer.
    gtk_widget_set_size_request(list, 240, 80);
    gtk_widget_set_size_request(below, -1, 120);
    gtk_container_set_resize_mode(GTK_CONTAINER(gtk_bin_get_child(GTK_BIN(below))),
                                  GTK_RESIZE_PARENT); // the rows come with the scanner's settings
    // The list cannot be made smaller than the height it asks for, but the parameters can shrink
    // to nothing. Only so can the user drag them out of sight.
    gtk_paned_pack1(GTK_PANED(panes), list, TRUE, FALSE);
    gtk_paned_pack2(GTK_PANED(panes), below, TRUE, TRUE);
    // The height is not known yet, so the largest number stands for the end; GtkPaned limits it to
    // its range when it gets its size.
    if (kvn_env_cfg_get_int(PARAMETERS_CLOSED, 0))
        gtk_paned_set_position(GTK_PANED(panes), G_MAXINT);
    // Closed means that the handle rests at its very end. Returning false lets the pane see the
    // release too, which it needs to end the drag.
    on_event(panes, "button-release-event", [panes](GdkEvent *) {
        int place = 0, end = 0;
        g_object_get(panes, "position", &place, "max-position", &end, nullptr);
        kvn_env_cfg_set_int(PARAMETERS_CLOSED, place == end);
        return false;
    });
    clv_var_box_pack_start(tool_box_side, panes, true, true, 0);
    gtk_widget_show(mask_combo);
    gtk_widget_show(panes);
    name_side_boxes();
    show_side_boxes();
}

void clv_view::set_tool_box_script(bool is_text, const char *script)
{
    if (!tool_box)
        build_tool_box();
    clv_tool_box_set_signal_group(tool_box, group.c_str());
    clv_tool_box_set_kvn_script(tool_box, is_text, script, group.c_str());
}

void clv_view::show_tool_box_states()
{
    if (!tool_box)
        return;
    clv_tool_box_set_image_avail(tool_box, has_image);
    clv_tool_box_set_image_version(tool_box, image_version);
}

// may_zoom() goes along as a function, not as its result, since a scan may start or end after the
// magnifier has opened.
void clv_view::open_magnifier(screen_point at)
{
    tool_magnifier_new(layer, draw, static_cast<int>(at.x), static_cast<int>(at.y),
                       [this] { return may_zoom(); });
}

// Without a mask combo the number is only stored; build_tool_box() passes it on later.
void clv_view_set_app(GtkWidget *view, int app)
{
    view_of(view).app = app;
    if (view_of(view).mask_combo)
        clv_scr_mask_combo_set_app(view_of(view).mask_combo, app);
    view_of(view).show_side_boxes();
}

void clv_view_choose_mask(GtkWidget *view, const char *mask, bool replace)
{
    tool_root &root = clv_view_get_tool_root(view);
    const std::string settings = tool_set_save_str(root, mask, replace);
    // The copied pointer keeps the parameters alive during the change, even if root.par is
    // replaced meanwhile. With no parameters or an empty text nothing is changed.
    if (const std::shared_ptr<drx_par> par = root.par; par && !settings.empty())
        drx_par_change(*par, settings, "a mask");
}

void clv_view_set_drx_par(GtkWidget *view, std::shared_ptr<drx_par> par)
{
    tool_root_set_drx_par(clv_view_get_tool_root(view), std::move(par));
}
