/*
 * Builds the tools that lie over a page and turns each into text: save_list gives its statement
 * for a mask, parlist the parameters for a request. A tool keeps its geometry in its elements, in
 * pixels of the full page, and root.space converts that to what is shown. The tool_..._new
 * functions construct a tool and hand it to tool_add; tool_draw_new makes one at the pointer and
 * starts a drag of it. When the page turns, a tool is not changed but made anew in another root.
 * Where a tool has elements, the constructor fills them, and the other methods cast them back by
 * position, so their order and types must stay as they were set.
 */
#include "config/global_prop.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "view/tool_texts.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// ---- the base ----

tool::tool(tool_root &owner, tool_kind kind) : root(owner), info(*tool_get_kind_info(kind)) {}

// The element gets root.space along with the points, as it does not know its page itself.
// ext_split_tool overrides this, because there one element takes others with it.
void tool::move(tool_element &element, tool_hit part, full_point from, full_point to)
{
    element.move(root.space, part, from, to);
}

// Elements are compared by address, not by content, so two equal rectangles are told apart. The
// reference must not be used after the call, since the element it names is gone.
void tool::remove(const tool_element &element)
{
    std::erase_if(elements, [&](const auto &each) { return each.get() == &element; });
}

// Reads only info and name, which lets the constructor of rect_tool call it before there are any
// elements. The list is empty for an unnamed tool of a kind without names of its own.
std::vector<std::string> tool_get_names(const tool &which)
{
    std::vector<std::string> names;
    if (which.info.kind == TOOL_EMBEDDED && tool_embedded_functions)
        names = tool_embedded_functions();
    // The parentheses around '_' and the number matter: they make a std::string first. Without
    // them '_' would be added to the pointer info.word. The names are the word followed by _1 to
    // _8.
    if (which.info.kind == TOOL_BARCODE || which.info.kind == TOOL_OCR)
        for (int i = 1; i <= 8; ++i)
            names.push_back(which.info.word + ('_' + std::to_string(i)));
    // What a mask has named stays, known or not.
    if (!which.name.empty() && std::ranges::find(names, which.name) == names.end())
        names.push_back(which.name);
    return names;
}

namespace
{

// The parameters of one region: the place becomes pixels that suit the request, then image
// settings, and these are wrapped with the tool's name. Tools with two regions call it once for
// each.
std::string region(const tool &which, const tool_parlist_request &request, const full_rect &place)
{
    const pixel_rect pixels = tool_get_region(which.root, request, place);
    return tool_begin_region(request) + tool_region_text(request, tool_image_settings(pixels), which.name);
}

// ---- all that are one rectangle ----

// What `kind` fills: the rectangle, or all around it.
std::vector<pixel_rect> filled(tool_kind kind, const pixel_rect &at, const view_size &page)
{
    // A plain fill is its own single area. For the border, take a page of 1000 by 800 and a
    // rectangle at 100, 50 of 300 by 200: the strips are 1000 by 50 on top, 100 by 800 at the
    // left, 1000 by 550 from y 250 down and 600 by 800 from x 400 on.
    if (kind == TOOL_FILL)
        return {at};
    const long right = at.x + at.width, bottom = at.y + at.height;
    // The strips run the whole width or height of the page, so they overlap in the corners. That
    // does no harm as all have the same colour.
    return {{0, 0, page.width, at.y},
            {0, 0, at.x, page.height},
            {0, bottom, page.width, page.height - bottom},
            {right, 0, page.width - right, page.height}};
}

// Serves the kinds that consist of one rectangle; info.kind decides where they differ, in the text
// they write and in how they follow a turned page.
class rect_tool : public tool
{
public:
    rect_tool(tool_root &owner, tool_kind kind, const tool_place &place) : tool(owner, kind)
    {
        // A kind whose name is chosen from a list works after the scan whatever the caller asked
        // for.
        after_scan = place.after_scan || info.name_is_chosen;
        name = place.name;
        // Only the two fills get a default colour, black for the area and white for the border.
        // For other kinds the colour stays empty unless given, and save_list then leaves it out.
        color = place.color;
        if (color.empty() && (kind == TOOL_FILL || kind == TOOL_FILL_BORDER))
            color = kind == TOOL_FILL ? "#000000" : "#ffffff";
        // The name is empty here, so tool_get_names adds none of its own and the first entry is a
        // real choice. "Default" stands in when the list has nothing to offer.
        if (name.empty() && info.name_is_chosen) {
            const auto names = tool_get_names(*this);
            name = names.empty() ? "Default" : names.front();
        }
        // The element has to exist before keep_inside, which reads elements.front().
        elements.push_back(std::make_unique<tool_rectangle>(place.rect));
        keep_inside();
    }

    std::string save_list() const override
    {
        // A mask holds the numbers of the shown picture, not of the full page, unlike parlist
        // below.
        const pixel_rect at = tool_shown_pixels(root, rect());
        const std::string place =
            clv_strdup_printf("x=%ld y=%ld w=%ld h=%ld", at.x, at.y, at.width, at.height);
        // The user format writes its word itself instead of using tool_begin_statement, and has
        // neither name nor colour in the mask.
        if (info.kind == TOOL_USER_FORMAT)
            return "user_format " + place + ';';
        return tool_begin_statement(*this) + place + (color.empty() ? "" : " color=" + color) + ';';
    }

    tool_parlist parlist(const tool_parlist_request &request) const override
    {
        const view_size full = root.space.full;
        pixel_rect at = tool_pixels(rect());
        switch (info.kind) {
        case TOOL_BARCODE:
        case TOOL_OCR:
            return {clv_strdup_printf("%s:default+x:%ld+y:%ld+w:%ld+h:%ld+variable:%s", info.word, at.x, at.y,
                                      at.width, at.height, name.c_str())};
        case TOOL_EMBEDDED:
            // The name stands inside a quoted string, hence the escaping.
            return {clv_strdup_printf("parameter; settings \"embedded_x:%ld+embedded_y:%ld+embedded_w:%ld+"
                                      "embedded_h:%ld+function:%s\";",
                                      at.x, at.y, at.width, at.height, lex_esc_str(name).c_str())};
        case TOOL_USER_FORMAT: return user_format();
        case TOOL_FILL:
        case TOOL_FILL_BORDER: {
            // Mirrored before the strips are computed, so that a border is mirrored as a whole. On
            // a page 1000 wide, x 100 with width 300 becomes x 600.
            if (request.mirror)
                at.x = full.width - at.x - at.width;
            std::string areas;
            // All areas go into one settings string, joined by '+': one group for a fill, four for
            // a border, each ending with fill_next:1.
            for (const pixel_rect &area : filled(info.kind, at, full))
                areas += clv_strdup_printf(
                    "%sfill_x:%ld+fill_y:%ld+fill_w:%ld+fill_h:%ld+fill_color:%s+fill_next:1",
                    areas.empty() ? "" : "+", area.x, area.y, area.width, area.height, color.c_str());
            return {"parameter; settings \"" + areas + "\";"};
        }
        default: return {region(*this, request, rect())};
        }
    }

    std::vector<full_rect> covered() const override
    {
        // Only the fills hide anything, so the list is empty for other kinds. The areas are those
        // of the page as it lies in the view, without the mirroring of parlist.
        std::vector<full_rect> areas;
        if (info.kind == TOOL_FILL || info.kind == TOOL_FILL_BORDER)
            for (const auto &[x, y, width, height] : filled(info.kind, tool_pixels(rect()), root.space.full))
                areas.push_back({double(x), double(y), double(width), double(height)});
        return areas;
    }

    void turn(tool_root &to, const turned_page &page) const override
    {
        // What covers goes on covering; around a border that is what lies outside.
        const full_rect now = info.kind == TOOL_FILL_BORDER ? page.inside(rect()) : page.around(rect());
        tool_rect_new(to, info.kind, {now, name, color, after_scan});
    }

    std::vector<tool_number> numbers() const override
    {
        // The last value is the room left by the other number of the same axis: on a page 1000
        // wide, a rectangle 300 wide can go to x 700. set_number takes its index from this order.
        const double width = root.space.full.width, height = root.space.full.height;
        const full_rect &at = rect();
        return {{lang_dummy("", "tool", "X position"), at.x, width - at.width},
                {lang_dummy("", "tool", "Y position"), at.y, height - at.height},
                {lang_dummy("", "tool", "Width"), at.width, width - at.x},
                {lang_dummy("", "tool", "Height"), at.height, height - at.y}};
    }
    void set_number(size_t index, double value) override
    {
        full_rect &at = static_cast<tool_rectangle &>(*elements.front()).rect;
        double *const numbers[] = {&at.x, &at.y, &at.width, &at.height};
        *numbers[index] =
            index < 2 ? value : std::max(value, 1.0); // without a size it would be the whole page
    }

private:
    const full_rect &rect() const { return static_cast<const tool_rectangle &>(*elements.front()).rect; }

    // Shifts the rectangle back without changing its size: on a page 1000 wide, x 980 with width
    // 64 becomes x 936. One larger than the page begins at 0 and still reaches beyond. With no
    // page size yet, nothing is moved.
    void keep_inside()
    {
        full_rect &at = static_cast<tool_rectangle &>(*elements.front()).rect;
        const view_size full = root.space.full;
        if (full.width > 0 && at.x + at.width > full.width)
            at.x = std::max(0.0, full.width - at.width);
        if (full.height > 0 && at.y + at.height > full.height)
            at.y = std::max(0.0, full.height - at.height);
    }

    // The scanner measures in mil, from the bottom edge upward.
    tool_parlist user_format() const
    {
        // Without scanner parameters each entry is null, which ends in the same empty list as a
        // scanner that lacks one of the four.
        const auto entry = [&](const char *entry_name) {
            return root.par ? drx_par_get_entry(*root.par, entry_name, DRX_PAR_ALL) : nullptr;
        };
        const drx_par_entry *const x = entry("user_x"), *const y = entry("user_y");
        if (!x || !y || !entry("user_w") || !entry("user_h") || root.space.full.width < 1 ||
            root.space.full.height < 1) {
            LogPrint(LOG_TIME, "tool_user_format_parlist: the scanner has no user format\n");
            return {};
        }
        // Mil for one pixel: a range of 0 to 8500 over 1700 pixels gives 5. Adding the two amounts
        // yields the span for ranges that begin at zero or below. The test above for a size under
        // 1 keeps this from dividing by zero.
        const double mil_x =
            (std::abs(double(x->range_min)) + std::abs(double(x->range_max))) / root.space.full.width;
        const double mil_y =
            (std::abs(double(y->range_min)) + std::abs(double(y->range_max))) / root.space.full.height;
        // It cannot scan what lies beside the page.
        const full_point begin = root.space.nearest({rect().x, rect().y}),
                         end = root.space.nearest({rect().x + rect().width, rect().y + rect().height});
        const pixel_rect at = tool_pixels({begin.x, begin.y, end.x - begin.x, end.y - begin.y});
        const auto mil = [](double value) { return static_cast<int>(value); };
        // Top is measured downward but the scanner wants the lower edge measured upward. With 5
        // mil a pixel and a range up to 14000, y 100 and height 200 give top 500 and height 1000,
        // so the result is 14000 - 1500 = 12500.
        const int top = mil(double(at.y) * mil_y), height = mil(double(at.height) * mil_y);
        return {tool_misc_gen_user_format_par(mil(double(at.x) * mil_x) + x->range_min,
                                              y->range_max - (top + height), mil(double(at.width) * mil_x),
                                              height)};
    }
};

// ---- splits ----

class split_tool : public tool
{
public:
    // The kind only sets the direction of the line; afterwards the methods ask line().vertical.
    // The position is an x for a vertical line and a y for a level one.
    split_tool(tool_root &owner, tool_kind kind, double position, const std::string &masking_name)
        : tool(owner, kind)
    {
        name = masking_name;
        elements.push_back(std::make_unique<tool_full_line>(kind == TOOL_VSPLIT, position));
    }

    std::string save_list() const override
    {
        // to_shown wants a point, so the position is put on both axes and only the one that fits
        // the line is read.
        const shown_point at = root.space.to_shown(full_point{line().position, line().position});
        return tool_begin_statement(*this) + (line().vertical ? "x=" : "y=") +
               std::to_string(std::lround(line().vertical ? at.x : at.y)) + ';';
    }

    tool_parlist parlist(const tool_parlist_request &request) const override
    {
        const double width = root.space.full.width, height = root.space.full.height;
        // The line may have been dragged beyond the page; held to its edges, it leaves one region
        // there and not one of negative size. At 400 on a width of 1000 the regions are 0 to 400
        // and 400 to 1000.
        const double end = line().vertical ? width : height, at = std::clamp(line().position, 0.0, end);
        tool_parlist regions;
        const auto add = [&](double from, double to) {
            if (std::lround(from) < std::lround(to)) // a rescan takes a region of nothing for the whole page
                regions.push_back(region(*this, request,
                                         line().vertical ? full_rect{from, 0, to - from, height}
                                                         : full_rect{0, from, width, to - from}));
        };
        add(0, at);
        add(at, end);
        // In reading order; a back side is read from the other edge.
        if (line().vertical && root.direction != 0)
            std::ranges::reverse(regions);
        return regions;
    }

    void turn(tool_root &to, const turned_page &page) const override
    {
        // The middle of the line stands for the whole of it: this point is carried to the turned
        // page, and the new line goes through it.
        const full_point at = page.place({line().vertical ? line().position : page.before.width / 2.0,
                                          line().vertical ? page.before.height / 2.0 : line().position});
        // An odd number of quarter turns makes a vertical line level and a level one vertical; an
        // even number keeps the direction.
        const bool is_vertical = line().vertical == (page.quarters % 2 == 0);
        tool_split_new(to, is_vertical ? TOOL_VSPLIT : TOOL_HSPLIT, is_vertical ? at.x : at.y, name);
    }

    std::vector<tool_number> numbers() const override
    {
        return {
            {line().vertical ? lang_dummy("", "tool", "X position") : lang_dummy("", "tool", "Y position"),
             line().position, double(line().vertical ? root.space.full.width : root.space.full.height)}};
    }
    void set_number(size_t, double value) override
    {
        // There is just one number, so the index is not needed.
        static_cast<tool_full_line &>(*elements.front()).position = value;
    }

private:
    const tool_full_line &line() const { return static_cast<const tool_full_line &>(*elements.front()); }
};

// A line with a page on each side of it: moving the line makes one smaller and the other larger.
class ext_split_tool : public tool
{
public:
    ext_split_tool(tool_root &owner, double position, const full_rect &left, const full_rect &right,
                   const std::string &masking_name)
        : tool(owner, TOOL_EXT_VSPLIT)
    {
        name = masking_name;
        // The order is fixed: the line is element 0, the left page 1 and the right page 2. rect(),
        // position() and move_line rely on it.
        elements.push_back(std::make_unique<tool_full_line>(true, position));
        elements.push_back(std::make_unique<tool_rectangle>(left));
        elements.push_back(std::make_unique<tool_rectangle>(right));
    }

    std::string save_list() const override
    {
        const pixel_rect left = tool_shown_pixels(root, rect(1)), right = tool_shown_pixels(root, rect(2));
        return tool_begin_statement(*this) +
               clv_strdup_printf("x=%ld x1=%ld y1=%ld w1=%ld h1=%ld x2=%ld y2=%ld w2=%ld h2=%ld;",
                                 std::lround(position() / root.space.ratio_x()), left.x, left.y, left.width,
                                 left.height, right.x, right.y, right.width, right.height);
    }

    tool_parlist parlist(const tool_parlist_request &request) const override
    {
        tool_parlist regions = {region(*this, request, rect(1)), region(*this, request, rect(2))};
        if (root.direction != 0) // as with the other vertical split: mirrored, each is behind its own front
            std::swap(regions[0], regions[1]);
        return regions;
    }

    void turn(tool_root &to, const turned_page &page) const override
    {
        // After a turn the halves may have changed places. The one nearer to the top left corner,
        // by the sum of x and y, comes first, so the left or upper page leads again.
        full_rect first = page.around(rect(1)), second = page.around(rect(2));
        if (first.x + first.y > second.x + second.y)
            std::swap(first, second);
        // With no turn or a half turn the line is still vertical and the tool can stay what it is;
        // otherwise two separate rectangles take its place, both with the same name.
        if (page.quarters % 2 == 0)
            return (void)tool_ext_vsplit_new(to, page.place({position(), page.before.height / 2.0}).x, first,
                                             second, name);
        for (const full_rect &half : {first, second}) // there is no such line across
            tool_rect_new(to, TOOL_RECT, {half, name});
    }

    void move(tool_element &element, tool_hit part, full_point from, full_point to) override
    {
        // Only the line moves the pages along, and only sideways, so to.y is ignored. A page
        // itself is changed like any other rectangle and leaves the line where it is.
        if (&element == elements.front().get())
            move_line(to.x);
        else
            tool::move(element, part, from, to);
    }

    std::vector<tool_number> numbers() const override
    {
        return {{lang_dummy("", "tool", "X position"), position(), double(root.space.full.width)}};
    }
    void set_number(size_t, double value) override { move_line(value); }

private:
    const full_rect &rect(size_t index) const
    {
        return static_cast<const tool_rectangle &>(*elements[index]).rect;
    }
    double position() const { return static_cast<const tool_full_line &>(*elements.front()).position; }

    void move_line(double to)
    {
        // The step is taken from the old position, so it has to be computed before the position is
        // set. A half must stay wider than 16 pixels of the shown picture.
        const double step = to - position(), smallest = 16 * root.space.ratio_x();
        full_rect &left = static_cast<tool_rectangle &>(*elements[1]).rect;
        full_rect &right = static_cast<tool_rectangle &>(*elements[2]).rect;
        // A step that breaks a limit is dropped as a whole, not shortened, and line and pages stay
        // as they were.
        if (left.width + step <= smallest || right.x + step < 0 || right.width - step <= smallest ||
            right.x + right.width > root.space.full.width + 0.5) // it may end there, but for a rounding
            return;
        // The outer edges stay and so do the gaps beside the line. With the line at 400, left 300
        // wide and right at x 420 with width 500, a move to 450 gives widths 350 and 450 and x
        // 470; the right page ends at 920 as before.
        static_cast<tool_full_line &>(*elements.front()).position = to;
        left.width += step;
        right.x += step;
        right.width -= step;
    }
};

// ---- straighten ----

class rectify_tool : public tool
{
public:
    rectify_tool(tool_root &owner, const tool_quad &quad, bool is_cropped, const std::string &masking_name)
        : tool(owner, TOOL_RECTIFY)
    {
        name = masking_name;
        // Always set here, since the methods below read *crop without asking whether it has a
        // value.
        crop = is_cropped;
        elements.push_back(std::make_unique<tool_rectify_element>(quad));
    }

    std::string save_list() const override
    {
        return tool_begin_statement(*this) + tool_get_savelist_rectify(root, quad()) +
               (*crop ? " crop=1;" : " crop=0;");
    }

    tool_parlist parlist(const tool_parlist_request &request) const override
    {
        return {tool_begin_region(request) +
                tool_region_text(request, tool_get_parlist_rectify(root, request, quad(), *crop), name)};
    }

    void turn(tool_root &to, const turned_page &page) const override
    {
        tool_rectify_new(to, tool_turn_quad(quad(), page), *crop, name);
    }

    std::vector<tool_number> numbers() const override
    {
        const double width = root.space.full.width, height = root.space.full.height;
        // Corner by corner, x before y; set_number counts on this order.
        const tool_quad &at = quad();
        return {{lang_dummy("", "tool", "A X position"), at.a.x, width},
                {lang_dummy("", "tool", "A Y position"), at.a.y, height},
                {lang_dummy("", "tool", "B X position"), at.b.x, width},
                {lang_dummy("", "tool", "B Y position"), at.b.y, height},
                {lang_dummy("", "tool", "C X position"), at.c.x, width},
                {lang_dummy("", "tool", "C Y position"), at.c.y, height},
                {lang_dummy("", "tool", "D X position"), at.d.x, width},
                {lang_dummy("", "tool", "D Y position"), at.d.y, height}};
    }
    void set_number(size_t index, double value) override
    {
        tool_quad &at = static_cast<tool_rectify_element &>(*elements.front()).quad;
        // Half the index picks the corner and its parity the axis: index 5 is corner C, y.
        full_point *const corners[] = {&at.a, &at.b, &at.c, &at.d};
        (index % 2 == 0 ? corners[index / 2]->x : corners[index / 2]->y) = value;
    }

private:
    const tool_quad &quad() const
    {
        return static_cast<const tool_rectify_element &>(*elements.front()).quad;
    }
};

// Along what should be upright or level: the picture turns by its angle to the nearer of both.
class degree_line_tool : public tool
{
public:
    degree_line_tool(tool_root &owner, full_point first, full_point second) : tool(owner, TOOL_DEGREE_LINE)
    {
        elements.push_back(std::make_unique<tool_degree_line_element>(first, second));
    }

    std::string save_list() const override
    {
        const shown_point first = root.space.to_shown(line().first),
                          second = root.space.to_shown(line().second);
        return tool_begin_statement(*this) + clv_strdup_printf("x1=%ld y1=%ld x2=%ld y2=%ld;",
                                                               std::lround(first.x), std::lround(first.y),
                                                               std::lround(second.x), std::lround(second.y));
    }

    tool_parlist parlist(const tool_parlist_request &) const override
    {
        // Only the direction matters, not where the line lies. The early return for x == 0 also
        // covers a line whose two ends coincide.
        const double x = line().second.x - line().first.x, y = line().second.y - line().first.y;
        if (x == 0)
            return {}; // upright already
        double degrees = std::atan2(y, x) * 180 / std::numbers::pi;
        // A line at 100 degrees: ceil(55 / 90) is 1, leaving 10. One at -3: ceil(-48 / 90) is 0,
        // so it stays -3. Which end was drawn first makes no difference, as 180 degrees come to 0.
        degrees -= 90 * std::ceil((degrees - 45) / 90); // to the nearer axis: above -45, up to 45
        // Turns back by the angle, written as a number from 0 up to 360: 10 becomes 350 and -3
        // becomes 3.
        const double turn = degrees > 0 ? 360 - degrees : std::fabs(degrees);
        const int scale = global_prop.rotation_scale;
        // The angle goes out as a whole number, multiplied by the scale to keep fractions; at a
        // scale of 10, 3.5 degrees are sent as 35. rotation_mult passes the scale along.
        return {clv_strdup_printf("rotation_mult:%d+rotation:%.0f", scale, turn * scale)};
    }

    void turn(tool_root &to, const turned_page &page) const override
    {
        tool_degree_line_new(to, page.place(line().first), page.place(line().second));
    }

    std::vector<tool_number> numbers() const override
    {
        const double width = root.space.full.width, height = root.space.full.height;
        return {{lang_dummy("", "tool", "A X position"), line().first.x, width},
                {lang_dummy("", "tool", "A Y position"), line().first.y, height},
                {lang_dummy("", "tool", "B X position"), line().second.x, width},
                {lang_dummy("", "tool", "B Y position"), line().second.y, height}};
    }
    void set_number(size_t index, double value) override
    {
        auto &at = static_cast<tool_degree_line_element &>(*elements.front());
        // In the order of numbers() above.
        double *const numbers[] = {&at.first.x, &at.first.y, &at.second.x, &at.second.y};
        *numbers[index] = value;
    }

    bool confirm() const override // too short to tell an angle
    {
        const shown_point first = root.space.to_shown(line().first),
                          second = root.space.to_shown(line().second);
        // At least 64 pixels of the shown picture are needed; 63.9 is rounded down and refused.
        // Measuring there and not on the full page makes the limit independent of the scan's
        // resolution.
        return std::floor(std::hypot(second.x - first.x, second.y - first.y)) > 63;
    }

private:
    const tool_degree_line_element &line() const
    {
        return static_cast<const tool_degree_line_element &>(*elements.front());
    }
};

// Has no elements, as there is nothing to place or drag: its parameters come from an empty
// rectangle, and on a turned page only the name is carried over.
class entire_image_tool : public tool
{
public:
    entire_image_tool(tool_root &owner, const std::string &masking_name) : tool(owner, TOOL_ENTIRE_IMAGE)
    {
        name = masking_name;
    }
    std::string save_list() const override { return tool_begin_statement(*this) + ';'; }
    tool_parlist parlist(const tool_parlist_request &request) const override
    {
        return {"parameter; " + tool_region_text(request, tool_image_settings({}), name)};
    }
    void turn(tool_root &to, const turned_page &) const override { tool_entire_image_new(to, name); }
};

} // namespace

// ---- by their place ----

tool *tool_rect_new(tool_root &root, tool_kind kind, const tool_place &place)
{
    // A copy, since the place may be replaced. If either side is missing, position and size are
    // both dropped for a square at 16, 16 with sides of 64, counted in shown pixels; with a ratio
    // of 4 that is 64, 64 and 256 on the full page.
    tool_place at = place;
    if (at.rect.width <= 0 || at.rect.height <= 0) // as small as a drag may leave it
        at.rect = {16 * root.space.ratio_x(), 16 * root.space.ratio_y(), 64 * root.space.ratio_x(),
                   64 * root.space.ratio_y()};
    return tool_add(root, std::make_unique<rect_tool>(root, kind, at));
}

tool *tool_split_new(tool_root &root, tool_kind kind, double position, const std::string &name)
{
    // tool_add takes over the tool; what comes back is a plain pointer that does not own it. The
    // same holds for the other functions of this group.
    return tool_add(root, std::make_unique<split_tool>(root, kind, position, name));
}

tool *tool_ext_vsplit_new(tool_root &root, double position, const full_rect &left, const full_rect &right,
                          const std::string &name)
{
    // The halves are taken as given, so the caller sees to it that they lie on either side of the
    // line.
    return tool_add(root, std::make_unique<ext_split_tool>(root, position, left, right, name));
}

tool *tool_rectify_new(tool_root &root, const tool_quad &quad, bool crop, const std::string &name)
{
    return tool_add(root, std::make_unique<rectify_tool>(root, quad, crop, name));
}

tool *tool_degree_line_new(tool_root &root, full_point first, full_point second)
{
    return tool_add(root, std::make_unique<degree_line_tool>(root, first, second));
}

tool *tool_entire_image_new(tool_root &root, const std::string &name)
{
    return tool_add(root, std::make_unique<entire_image_tool>(root, name));
}

// ---- with the mouse ----

tool *tool_draw_new(tool_root &root, tool_kind kind, screen_point pointer)
{
    const view_space &space = root.space;
    // A press without a picture or beside the page makes no tool, and root.drag and root.hit keep
    // their values.
    const full_point at = space.to_full(pointer);
    if (!root.has_picture || !space.holds(at))
        return nullptr;
    // A start size of 32 shown pixels, above zero so that tool_rect_new keeps the place of the
    // pointer.
    const double width = 32 * space.ratio_x(), height = 32 * space.ratio_y();
    tool_hit part = HIT_BOTTOM_RIGHT;
    tool *drawn = nullptr;
    switch (kind) {
    case TOOL_VSPLIT:
    case TOOL_HSPLIT:
        part = kind == TOOL_VSPLIT ? HIT_VLINE : HIT_HLINE;
        drawn = tool_split_new(root, kind, kind == TOOL_VSPLIT ? at.x : at.y);
        break;
    case TOOL_EXT_VSPLIT: {
        part = HIT_VLINE;
        // The margin is 16 pixels of the window. The least distance adds 17 shown pixels to two
        // margins, so that each half begins just above the 16 that move_line demands and the line
        // can be dragged at once.
        const double edge = 16 * space.scale, least = 2 * edge + 17 * space.ratio_x();
        const double page_width = space.full.width, page_height = space.full.height;
        // This also keeps the bounds of the clamp below in order, which std::clamp requires.
        if (page_width < 2 * least || page_height <= 2 * edge)
            return nullptr; // no room for two pages
        // With a margin of 32 and a least distance of 132 on a page 1000 wide, a press at x 50
        // puts the line at 132; the left half goes from 32 to 100, the right one from 164 to 968.
        const double x = std::clamp(at.x, least, page_width - least);
        drawn = tool_ext_vsplit_new(root, x, {edge, edge, x - 2 * edge, page_height - 2 * edge},
                                    {x + edge, edge, page_width - x - 2 * edge, page_height - 2 * edge});
        break;
    }
    case TOOL_RECTIFY: {
        part = HIT_NEW;
        const double side = 32 * space.scale;
        // Corner D lies at the pointer; A is below it, B diagonally across and C beside it.
        // tool_rectify_new takes them in the order A, B, C, D.
        drawn = tool_rectify_new(
            root, {{at.x, at.y + side}, {at.x + side, at.y + side}, {at.x + side, at.y}, at}, true);
        break;
    }
    // Both ends begin at the pointer, so the line has no length until it is dragged; confirm tells
    // whether it became long enough.
    case TOOL_DEGREE_LINE: drawn = tool_degree_line_new(root, at, at); break;
    default: drawn = tool_rect_new(root, kind, {{at.x, at.y, width, height}}); break;
    }
    if (drawn) {
        // The press that made the tool goes on as a drag of its first element, so a kind drawn
        // here needs at least one.
        root.drag = {drawn, drawn->elements.front().get(), part, at, true};
        root.hit = part;
    }
    return drawn;
}
