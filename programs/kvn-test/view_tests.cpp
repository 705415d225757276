/*
 * Puts a mask string on a page and prints what the tools then hold, either without a window
 * (main_tools) or after the user has worked on it in one. draw_new builds the page for main_draw
 * and main_tool_box. print_tools is the common last step, run while the owner of the tools still
 * exists; main_draw leaves it out. The page is set before the mask throughout, as masks are scaled
 * to it.
 */
#include "test_row.h"

#include "dialog/clv_dialog.h"
#include "dialog/kvn_gtk.h"
#include "dialog/scrolled.h"
#include "image/clv_img_load.h"
#include "view/clv_draw.h"
#include "view/clv_tool_box.h"
#include "view/clv_view.h"
#include "view/tool_magnifier.h"
#include "view/tool_parameters.h"

#include <cstdio>

// The tools over a page, with and without a window.

void print_tools(const tool_root &root)
{
    printf("mask >%s<\n", tool_gen_save_str(root).c_str());
    for (const unsigned flags : {1, 8, 20, 32})
        for (const std::string &parameters : tool_gen_parlist(root, {.flags = flags}))
            printf("par %u >%s<\n", flags, parameters.c_str());
}

std::shared_ptr<clv_img> load(const char *path) // null: it cannot be read
{
    const clv_img_load_result loaded = clv_load_image(path, {.fit_width = 2000, .fit_height = 2000});
    if (!loaded.image)
        fprintf(stderr, "%s cannot be read (%d)\n", path, loaded.error);
    return loaded.image;
}

int main_tools(int argc, char **argv)
{
    if (argc < 3) {
        fputs("usage: tools IMAGE MASK [PREVIEW]\n"
              "puts the mask on the image, with PREVIEW on show if given, and prints what becomes of it\n",
              stderr);
        return 1;
    }
    // Without PREVIEW both names share one image. image comes first because shown may be made from
    // it.
    const auto image = load(argv[1]), shown = argc > 3 ? load(argv[3]) : image;
    if (!image || !shown)
        return 1;
    tool_root root;
    root.has_picture = true;
    // The lambda holds its own reference, so the picture lives as long as root can ask for it.
    root.picture = [shown] { return shown; };
    view_space space;
    // With an IMAGE of 4000 x 6000 and a PREVIEW of 1000 x 1500, full is the first size and shown
    // the second; without PREVIEW they are equal.
    space.full = {image->file_width, image->file_height};
    space.shown = {shown->file_width, shown->file_height};
    tool_root_set_space(root, space, true);
    tool_set_save_str(root, argv[2], true);
    print_tools(root);
    return 0;
}

// ---- with a window: [IMAGE [MASK]] ----

// The drawing area, with all tools that need no button of a window.
GtkWidget *draw_new(int argc, char **argv)
{
    GtkWidget *draw = clv_draw_new();
    if (argc > 1)
        clv_draw_put_image(draw, {view_picture_new(load(argv[1]))});
    if (argc > 2)
        tool_set_save_str(clv_draw_get_tool_root(draw), argv[2], true);
    return draw;
}

int main_draw(int argc, char **argv)
{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    gtk_container_add(GTK_CONTAINER(window), draw_new(argc, argv));
    g_signal_connect(window, "destroy", G_CALLBACK(misc_destroy), nullptr);
    gtk_widget_show_all(window);
    kvn_gtk_main();
    return 0;
}

// The list of tools, and the values of the chosen one, beside the page. The right button opens a magnifier.
int main_tool_box(int argc, char **argv)
{
    GtkWidget *draw = draw_new(argc, argv), *layer = gtk_fixed_new(), *list = clv_tool_box_new();
    tool_root &root = clv_draw_get_tool_root(draw);
    const auto par = std::make_shared<drx_par>();
    // Each text holds a name, its value and the limits or choices: dpi is 300, from 100 to 600.
    for (const char *setting :
         {"dpi: 300 [range] 100 600", "kvn_unit: mm [enum] pixel inch mil cm mm",
          "kvn_asplit_density: 128 [range] 20 200", "kvn_asplit_min_size: 500 [range] 0 10000",
          "kvn_asplit_extra: 0 [range] 0 4000", "kvn_asplit_edge_top: 0 [range] 0 2000000000"})
        drx_par_add_entry_from_str(*par, setting, DRX_PAR_SCAN);
    tool_root_set_drx_par(root, par);
    clv_tool_box_set_tool_root(list, &root);

    GtkWidget *dialog = clv_dialog_new(), *panes = gtk_hbox_new(FALSE, 6), *side = gtk_vbox_new(FALSE, 6);
    // At 0, 0 a point has the same coordinates in draw and in layer. The button handler below
    // passes those of the event on, with only their fractions cut off.
    gtk_fixed_put(GTK_FIXED(layer), draw, 0, 0);
    gtk_widget_set_size_request(draw, 600, 700);
    on_event(draw, "button-press-event", [layer, draw](GdkEvent *event) {
        if (event->button.button == 3)
            tool_magnifier_new(layer, draw, static_cast<int>(event->button.x),
                               static_cast<int>(event->button.y));
        // Returning false lets the other handlers of the press run, so the right button is not
        // taken away from the page.
        return false;
    });
    gtk_box_pack_start(GTK_BOX(panes), layer, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(side), scrolled_new(list, 300), TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(side), tool_parameters_new(root), FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(panes), side, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), panes, TRUE, TRUE, 0);
    gtk_widget_show_all(panes);
    clv_dialog_run(dialog);
    // root belongs to draw, which goes away with the dialog, so this has to come before
    // gtk_widget_destroy.
    print_tools(root);
    gtk_widget_destroy(dialog);
    return 0;
}

int main_view(int argc, char **argv)
{
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const view = clv_view_new();
    gtk_window_set_title(GTK_WINDOW(window), argc > 1 ? argv[1] : "view");
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    // Handlers of "destroy" run before the window destroys its children, so view can still be read
    // here; once kvn_gtk_main has returned it is gone.
    on_signal(window, "destroy", [view] {
        print_tools(clv_view_get_tool_root(view));
        misc_destroy();
    });
    clv_view_set_kvn_script_common(view);
    clv_view_set_vr_buttons_sensitive(view, true);
    clv_view_status_del(view);
    GtkAccelGroup *const keys = gtk_accel_group_new();
    gtk_window_add_accel_group(GTK_WINDOW(window), keys);
    clv_view_set_accel_keys(view, keys);
    gtk_container_add(GTK_CONTAINER(window), view);
    gtk_widget_show_all(window);
    if (argc > 1)
        clv_view_set_image_file(view, argv[1]);
    // kvn_gtk_main is not running yet, so events are handled here until the page is ready; the
    // mask is set only afterwards.
    while (clv_view_busy(view)) // masks are scaled to the page
        gtk_main_iteration();
    if (argc > 2)
        clv_view_set_save_str(view, argv[2], true);
    kvn_gtk_main();
    return 0;
}
