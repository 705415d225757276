#pragma once

#include "view/view_space.h"

#include <memory>
#include <vector>

// The shapes that tools consist of: each knows its place in the full image, whether a point of the window
// hits it, and what a drag does to it.

// The part of a shape that the pointer is on. It decides what a drag does, and the cursor.
enum tool_hit {
    HIT_NONE = 0,
    HIT_TOP_LEFT = 1, // also: the first end of a line, corner D
    HIT_LEFT = 2,
    HIT_BOTTOM_LEFT = 3, // corner A
    HIT_TOP_RIGHT = 4,   // corner C
    HIT_RIGHT = 5,
    HIT_BOTTOM_RIGHT = 6, // corner B, the other end
    HIT_TOP = 7,
    HIT_BOTTOM = 8,
    HIT_VLINE = 10,
    HIT_HLINE = 11,
    HIT_ALL = 13, // the shape moves as it is
    HIT_NEW = 15, // the drag that draws a quadrilateral
};

class tool_element
{
public:
    virtual ~tool_element() = default;
    virtual tool_hit find(const view_space &space, screen_point at) const = 0;
    // The part follows the pointer, which was at `from`. Both lie inside the image.
    virtual void move(const view_space &space, tool_hit part, full_point from, full_point to) = 0;
    virtual std::vector<full_point> outline(const view_space &space) const = 0; // two points: a line
    virtual void stretch(double x, double y) = 0; // the full image has another size now

    bool overlaps = false; // another region, and is marked so
};

class tool_rectangle : public tool_element
{
public:
    explicit tool_rectangle(const full_rect &at) : rect(at) {}
    tool_hit find(const view_space &space, screen_point at) const override;
    void move(const view_space &space, tool_hit part, full_point from, full_point to) override;
    std::vector<full_point> outline(const view_space &space) const override;
    void stretch(double x, double y) override;

    full_rect rect;
};

// Four corners: A bottom left, B bottom right, C top right, D top left. The user may drag each anywhere.
struct tool_quad {
    full_point a, b, c, d;
    bool operator==(const tool_quad &) const = default;
};
class tool_rectify_element : public tool_element
{
public:
    explicit tool_rectify_element(const tool_quad &at) : quad(at) {}
    tool_hit find(const view_space &space, screen_point at) const override;
    void move(const view_space &space, tool_hit part, full_point from, full_point to) override;
    std::vector<full_point> outline(const view_space &space) const override;
    void stretch(double x, double y) override;

    tool_quad quad;
};

// A line through the whole image.
class tool_full_line : public tool_element
{
public:
    tool_full_line(bool is_vertical, double at) : vertical(is_vertical), position(at) {}
    tool_hit find(const view_space &space, screen_point at) const override;
    void move(const view_space &space, tool_hit part, full_point from, full_point to) override;
    std::vector<full_point> outline(const view_space &space) const override;
    void stretch(double x, double y) override;

    bool vertical;
    double position;
};

class tool_degree_line_element : public tool_element
{
public:
    tool_degree_line_element(full_point begin, full_point end) : first(begin), second(end) {}
    tool_hit find(const view_space &space, screen_point at) const override;
    void move(const view_space &space, tool_hit part, full_point from, full_point to) override;
    std::vector<full_point> outline(const view_space &space) const override;
    void stretch(double x, double y) override;

    full_point first, second;
};
