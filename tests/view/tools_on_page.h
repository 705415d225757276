#pragma once

#include "view/tool.h"

// The tools of a view that shows a page, without the view.
struct tools_on_page {
    explicit tools_on_page(view_size full, view_size shown = {})
    {
        root.has_picture = true;
        show(full, shown);
    }
    void show(view_size full, view_size shown = {})
    {
        view_space space = root.space;
        space.full = full;
        space.shown = shown.width > 0 ? shown : full;
        tool_root_set_space(root, space, true);
    }
    // The mask of the tools, without the settings and the size that begin it.
    std::string tools() const
    {
        std::string text;
        for (const auto &which : root.tools)
            text += which->save_list();
        return text;
    }

    tool_root root;
};
