#pragma once

#include "view/tool.h"

// The tools of an A4 page at 300 dpi, shown as a preview of a quarter of its size.
struct page_of_tools {
    page_of_tools()
    {
        view_space space;
        space.full = {2480, 3508};
        space.shown = {620, 877};
        root->has_picture = true;
        tool_root_set_space(*root, space, true);
    }
    tool &rect(const full_rect &at, const char *name = "")
    {
        return *tool_rect_new(*root, TOOL_RECT, {at, name});
    }
    static const full_rect &place(const tool &which)
    {
        return static_cast<const tool_rectangle &>(*which.elements.front()).rect;
    }

    std::unique_ptr<tool_root> root = std::make_unique<tool_root>();
};
