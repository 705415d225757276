/*
 * Turns the geometry and names of tools into text: statements for the saved list, and parameters
 * for a scan request. Saved corners are written in shown coordinates, which is why a size
 * statement goes with them. For a request, points of the full page are mirrored if needed, then
 * turned and scaled into the scan, and corners are renumbered to match. Nothing is stored here,
 * and the root is just read.
 */
#include "view/tool_texts.h"

#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"

#include <algorithm>
#include <cmath>

std::string tool_size_statement(const tool_root &root)
{
    return clv_strdup_printf("size fit=%d w=%d h=%d;", root.fit, root.space.shown.width,
                             root.space.shown.height);
}

std::string tool_begin_statement(const tool &which)
{
    // The result ends in a space in each case, so that further fields can follow directly.
    std::string text = "tool " + std::string(which.info.word) + (which.after_scan ? " after_scan " : " ");
    const std::string name = clv_str_trim(which.name);
    if (name.empty())
        return text;
    if (!which.info.name_is_chosen)
        return text + "masking_name=\"" + lex_esc_str(name) + "\" ";
    text += which.info.kind == TOOL_EMBEDDED ? "function=" : "variable=";
    // A name that reads as an identifier stays bare, another one is quoted and escaped. front() is
    // allowed since an empty name has returned above, and the casts keep bytes over 127 from
    // turning negative.
    const bool is_word =
        lex_id_char_valid(static_cast<unsigned char>(name.front()), false) &&
        std::ranges::all_of(name, [](unsigned char c) { return lex_id_char_valid(c, true); });
    return text + (is_word ? name : '"' + lex_esc_str(name) + '"') + ' ';
}

full_point sheet_scan::place(full_point at, view_size page) const
{
    const double right = page.width - at.x, bottom = page.height - at.y;
    // One entry for each quarter turn, so quarter_turns has to be 0 to 3. On a page of 1000 by
    // 2000 the point (100, 300) becomes (1700, 100) after one turn, (900, 1700) after two and
    // (300, 900) after three, before scaling.
    const full_point turned[] = {at, {bottom, at.x}, {right, bottom}, {at.y, right}};
    const full_point &now = turned[quarter_turns];
    return {now.x * scale, now.y * scale};
}

namespace
{

// Of the page on show, in the scan that the request is for. A sheet is turned over like the page of a book.
full_point place_of(const tool_root &root, const tool_parlist_request &request, full_point at)
{
    const view_size page = root.space.full;
    // Mirroring happens in the page's own frame, before the turn. For a scan on its side, left and
    // right of the sheet lie along the page's height, so y is flipped instead of x.
    if (request.mirror && request.scan.is_on_side)
        at.y = page.height - at.y;
    else if (request.mirror)
        at.x = page.width - at.x;
    return request.scan.place(at, page);
}

} // namespace

pixel_rect tool_get_region(const tool_root &root, const tool_parlist_request &request, const full_rect &rect)
{
    // Two opposite corners are enough, but a turn or mirror can swap them, hence min and abs. With
    // one turn on a page of 1000 by 2000, a rectangle at (100, 300) of 200 by 400 lands at (1300,
    // 100) with 400 by 200.
    const full_point one = place_of(root, request, {rect.x, rect.y}),
                     other = place_of(root, request, {rect.x + rect.width, rect.y + rect.height});
    return tool_pixels({std::min(one.x, other.x), std::min(one.y, other.y), std::abs(one.x - other.x),
                        std::abs(one.y - other.y)});
}

std::string tool_begin_region(const tool_parlist_request &request)
{
    return request.side == 1 ? "parameter; back; " : "parameter; front; ";
}

std::string tool_region_text(const tool_parlist_request &request, const std::string &settings,
                             const std::string &name)
{
    // The name is escaped here and again below, because this quoted string is itself put inside a
    // quoted string.
    const std::string file = "string masking_name \"" + lex_esc_str(clv_str_trim(name)) + '"';
    return "settings \"" + settings + "\";info_file \"" + lex_esc_str(file) + "\";" + request.text + ' ';
}

std::string tool_image_settings(const pixel_rect &region)
{
    return clv_strdup_printf("image_x:%ld+image_y:%ld+image_w:%ld+image_h:%ld", region.x, region.y,
                             region.width, region.height);
}

tool_quad tool_turn_quad(const tool_quad &quad, const turned_page &page)
{
    const full_point corners[] = {quad.a, quad.b, quad.c, quad.d};
    const auto place = [&](int i) {
        // Corners count from the lower left: a, b, c, d. i ^ 1 swaps left and right, 3 - i swaps
        // bottom and top. With mirror 1 and one quarter, place(0) goes from 0 to 1 to 2 and takes
        // c.
        i = page.mirror == 1 ? i ^ 1 : page.mirror == 2 ? 3 - i : i;
        return page.place(corners[(i + page.quarters) % 4]);
    };
    return {place(0), place(1), place(2), place(3)};
}

std::string tool_get_savelist_rectify(const tool_root &root, const tool_quad &quad)
{
    std::string text;
    for (const full_point &corner : {quad.a, quad.b, quad.c, quad.d}) {
        const shown_point at = root.space.to_shown(corner);
        text += clv_strdup_printf("%sx=%ld y=%ld", text.empty() ? "" : ", ", std::lround(at.x),
                                  std::lround(at.y));
    }
    return text;
}

std::string tool_get_parlist_rectify(const tool_root &root, const tool_parlist_request &request,
                                     const tool_quad &quad, bool crop)
{
    struct corner {
        long x, y;
    };
    const full_point corners[] = {quad.a, quad.b, quad.c, quad.d}; // from the lower left on
    const auto place = [&](int i) { // another one is there when the scan is turned, or shows the back
        // The turn is counted first and the mirror second, the reverse of tool_turn_quad. With one
        // turn, mirrored and on its side, 0 becomes 1 and then 2, so c ends up at the lower left.
        i = (i + request.scan.quarter_turns) % 4;
        if (request.mirror)
            i = request.scan.is_on_side ? 3 - i : i ^ 1;
        return place_of(root, request, corners[i]);
    };
    const tool_quad at = {place(0), place(1), place(2), place(3)};
    const auto pixel = [](full_point point) -> corner {
        return {std::lround(point.x), std::lround(point.y)};
    };
    const corner from[] = {pixel(at.a), pixel(at.b), pixel(at.c), pixel(at.d)};
    const auto [left, right] = std::ranges::minmax(from, {}, &corner::x);
    const auto [top, bottom] = std::ranges::minmax(from, {}, &corner::y);
    // It becomes upright in the same place, with the sides that it has: nothing on it gets wider.
    const auto side = [](full_point one, full_point other, full_point third, full_point last) {
        return std::lround(
            (std::hypot(one.x - other.x, one.y - other.y) + std::hypot(third.x - last.x, third.y - last.y)) /
            2);
    };
    // Each is the mean of two opposite sides: 400 below and 410 above give a width of 405.
    const long width = side(at.a, at.b, at.d, at.c), height = side(at.a, at.d, at.b, at.c);
    // Centres the upright box on the bounds of the corners, but not beyond the left or top edge.
    // Bounds of 100 to 520 with a width of 405 give x = 215 / 2 = 107.
    const long x = std::max((left.x + right.x - width) / 2, 0L),
               y = std::max((top.y + bottom.y - height) / 2, 0L);
    // Same corner order as `from`, as the loop below pairs them by index; y grows downwards.
    const corner to[] = {{x, y + height}, {x + width, y + height}, {x + width, y}, {x, y}};
    std::string text;
    if (crop)
        text = tool_image_settings({x, y, width, height}) + '+';
    text += "rectify_reset:0";
    // x1 and y1 say where a corner is, x2 and y2 where it goes. rectify_next stands between
    // corners, so the first has none.
    for (size_t i = 0; i < std::size(from); ++i)
        text += clv_strdup_printf("%s+rectify_x1:%ld+rectify_y1:%ld+rectify_x2:%ld+rectify_y2:%ld",
                                  i == 0 ? "" : "+rectify_next:1", from[i].x, from[i].y, to[i].x, to[i].y);
    return text;
}

// The numbers are passed on unchanged as mil, thousandths of an inch: 8500 is 8.5 inches.
std::string tool_misc_gen_user_format_par(int x, int y, int width, int height)
{
    return clv_strdup_printf("docsize:user+user_unit:mil+user_x:%d+user_y:%d+user_w:%d+user_h:%d", x, y,
                             width, height);
}
