#include "test_row.h"

#include "image/clv_img_load.h"
#include "view/tool.h"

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
