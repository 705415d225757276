#include "test_row.h"

#include "dialog/kvn_gtk.h"
#include "image/clv_img_load.h"
#include "view/clv_view.h"

#include <cstdio>

// The tools over a page, with and without a window.

void print_tools(const tool_root &root)
{
    printf("mask >%s<\n", tool_gen_save_str(root).c_str());
    for (const unsigned flags : {1, 8, 20, 32})
        for (const std::string &parameters : tool_gen_parlist(root, {.flags = flags}))
            printf("par %u >%s<\n", flags, parameters.c_str());
}

int main_tools(int argc, char **argv)
{
    if (argc < 3) {
        fputs("usage: tools IMAGE MASK [PREVIEW]\n"
              "puts the mask on the image, with PREVIEW on show if given, and prints what becomes of it\n",
              stderr);
        return 1;
    }
    const auto load = [](const char *path) {
        const clv_img_load_result loaded = clv_load_image(path, {.fit_width = 2000, .fit_height = 2000});
        if (!loaded.image)
            fprintf(stderr, "tools: %s cannot be read (%d)\n", path, loaded.error);
        return loaded.image;
    };
    const auto image = load(argv[1]), shown = argc > 3 ? load(argv[3]) : image;
    if (!image || !shown)
        return 1;
    tool_root root;
    root.has_picture = true;
    root.picture = [shown] { return shown; };
    view_space space;
    space.full = {image->file_width, image->file_height};
    space.shown = {shown->file_width, shown->file_height};
    tool_root_set_space(root, space, true);
    tool_set_save_str(root, argv[2], true);
    print_tools(root);
    return 0;
}

int main_view(int argc, char **argv)
{
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const view = clv_view_new();
    gtk_window_set_title(GTK_WINDOW(window), argc > 1 ? argv[1] : "view");
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    on_signal(window, "destroy", [view] {
        print_tools(clv_view_get_tool_root(view));
        misc_destroy();
    });
    clv_view_set_kvn_script_common(view);
    clv_view_status_del(view);
    GtkAccelGroup *const keys = gtk_accel_group_new();
    gtk_window_add_accel_group(GTK_WINDOW(window), keys);
    clv_view_set_accel_keys(view, keys);
    gtk_container_add(GTK_CONTAINER(window), view);
    gtk_widget_show_all(window);
    if (argc > 1)
        clv_view_set_image_file(view, argv[1]);
    while (clv_view_busy(view)) // masks are scaled to the page
        gtk_main_iteration();
    if (argc > 2)
        clv_view_set_save_str(view, argv[2], true);
    kvn_gtk_main();
    return 0;
}
