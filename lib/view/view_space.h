#pragma once

#include <algorithm>

// A page in a view lies in three spaces. A point says in its type which one it belongs to, so that the
// compiler finds a mix-up.

// Pixels of the page's full image: tools keep their place in it, whatever is shown of the page.
struct full_point {
    double x = 0, y = 0;
    bool operator==(const full_point &) const = default;
};
// Pixels of the picture on show: that image, or its smaller preview. Masks are written in them.
struct shown_point {
    double x = 0, y = 0;
};
// Pixels of the window.
struct screen_point {
    double x = 0, y = 0;
};

struct full_rect {
    double x = 0, y = 0, width = 0, height = 0;
    bool operator==(const full_rect &) const = default;
};
struct view_size {
    int width = 0, height = 0;
    bool operator==(const view_size &) const = default;
};

struct view_space {
    view_size full, shown;             // of the image, and of the picture on show; 0: there was none yet
    int dpi = 0;                       // pixels of the full image for an inch of the page; 0: it does not say
    double scale = 1;                  // pixels of the full image for one of the window
    double offset_x = 0, offset_y = 0; // its pixel at the left and top edge of the window
    int left = 0, top = 0;             // what is free beside a page that is smaller than the window

    // Pixels of the full image for one of the picture on show.
    double ratio_x() const
    {
        return shown.width > 0 && full.width > 0 ? double(full.width) / shown.width : 1;
    }
    double ratio_y() const
    {
        return shown.height > 0 && full.height > 0 ? double(full.height) / shown.height : 1;
    }

    full_point to_full(shown_point point) const { return {point.x * ratio_x(), point.y * ratio_y()}; }
    shown_point to_shown(full_point point) const { return {point.x / ratio_x(), point.y / ratio_y()}; }
    full_point to_full(screen_point point) const
    {
        return {(point.x - left) * scale + offset_x, (point.y - top) * scale + offset_y};
    }
    screen_point to_screen(full_point point) const
    {
        return {(point.x - offset_x) / scale + left, (point.y - offset_y) / scale + top};
    }

    bool holds(full_point point) const
    {
        return point.x >= 0 && point.y >= 0 && point.x <= full.width && point.y <= full.height;
    }
    full_point nearest(full_point point) const // inside the image
    {
        return {std::clamp(point.x, 0.0, double(full.width)), std::clamp(point.y, 0.0, double(full.height))};
    }
};
