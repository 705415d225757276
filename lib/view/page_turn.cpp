/*
 * Writes a turn as text for a rescan, and carries points and rectangles from the page before the
 * turn to the page after it. The constructor splits the angle into whole quarters and a slant of
 * at most 45 degrees either way. place() applies both about the middle and then mirrors; around()
 * and inside() build on it.
 */
#include "view/page_turn.h"

#include "foundation/clv_str.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

// A rotation of 900 with scale 10 and mirror 2 gives
// "rotation_mult:10+rotation:900+mirror:vertical"; no turn at all gives an empty text.
std::string page_turn::parameters() const
{
    std::string text;
    if (rotation != 0)
        text = clv_strdup_printf("rotation_mult:%d+rotation:%d", scale, rotation);
    if (mirror != 0)
        text +=
            std::string(text.empty() ? "" : "+") + (mirror == 1 ? "mirror:horizontal" : "mirror:vertical");
    return text;
}

turned_page::turned_page(const page_turn &turn, view_size page, view_size turned)
    : mirror(turn.mirror), before(page), now(turned)
{
    const double degrees = double(turn.rotation) / turn.scale, nearest = std::round(degrees / 90),
                 slant = (degrees - nearest * 90) * std::numbers::pi / 180;
    // fmod keeps the sign, hence the 4 added. For -93.5 degrees nearest is -1, which makes 3
    // quarters and a slant of -3.5.
    quarters = (static_cast<int>(std::fmod(nearest, 4)) + 4) % 4;
    sine_ = std::sin(slant);
    cosine_ = std::cos(slant);
}

full_point turned_page::place(full_point at) const
{
    double x = at.x - before.width / 2.0, y = at.y - before.height / 2.0; // the middle stays the middle
    // With y pointing down, (x, y) becomes (-y, x), a quarter clockwise. On a page of 100 by 200
    // the top left corner goes from (-50, -100) to (100, -50), the top right one of 200 by 100.
    for (int i = 0; i < quarters; ++i)
        x = std::exchange(y, x) * -1;
    const double slanted = x * cosine_ - y * sine_;
    y = x * sine_ + y * cosine_;
    return {(mirror == 1 ? -slanted : slanted) + now.width / 2.0, (mirror == 2 ? -y : y) + now.height / 2.0};
}

full_rect turned_page::around(const full_rect &area) const
{
    const double right = area.x + area.width, bottom = area.y + area.height;
    const full_point corners[] = {place({area.x, area.y}), place({right, area.y}), place({right, bottom}),
                                  place({area.x, bottom})};
    auto [left, end] = std::ranges::minmax(corners, {}, &full_point::x);
    auto [top, low] = std::ranges::minmax(corners, {}, &full_point::y);
    if (sine_ != 0) // not even the edge of a pixel looks out
        return {std::floor(left.x), std::floor(top.y), std::ceil(end.x) - std::floor(left.x),
                std::ceil(low.y) - std::floor(top.y)};
    return {left.x, top.y, end.x - left.x, low.y - top.y};
}

full_rect turned_page::inside(const full_rect &area) const
{
    const full_point middle = place({area.x + area.width / 2, area.y + area.height / 2});
    const double width = quarters % 2 ? area.height : area.width,
                 height = quarters % 2 ? area.width : area.height, sine = std::fabs(sine_);
    double w, h;
    if (std::min(width, height) <=
        2 * sine * cosine_ * std::max(width, height)) { // a long one: two sides count
        // A strip of 400 by 100 at 30 degrees gives 100 by 57.7: only its long sides limit the
        // result.
        w = std::min(width, height) / 2 / (width > height ? sine : cosine_);
        h = std::min(width, height) / 2 / (width > height ? cosine_ : sine);
    } else {
        // Here all four sides touch: a square of 100 at 30 degrees leaves one of 73.2.
        const double both = cosine_ * cosine_ - sine * sine;
        w = (width * cosine_ - height * sine) / both;
        h = (height * cosine_ - width * sine) / both;
    }
    return {middle.x - w / 2, middle.y - h / 2, w, h};
}
