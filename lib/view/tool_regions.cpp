/*
 * Implements the two splits that search the page picture for papers: one keeps upright rectangles,
 * the other four-cornered regions that may lean. Their common base reads the settings, scales them
 * to the picture, runs the search and has the derived class turn each result into an element in
 * pixels of the full image. It also remembers whether the regions are still as found, since
 * corrected ones must outlive a refined page. The rectangles are searched again on each new page,
 * while the four-cornered regions stay unless there are none.
 */
#include "foundation/calc_unit.h"
#include "foundation/clv_str.h"
#include "parameters/drx_par_entry.h"
#include "view/region_search.h"
#include "view/tool_texts.h"

#include <algorithm>
#include <cmath>
#include <optional>

// The two splits that find their regions by themselves: as upright rectangles, or as they lie.

namespace
{

class regions_tool : public tool
{
public:
    regions_tool(tool_root &owner, tool_kind kind) : tool(owner, kind) {}

    // The operator's corrections stay until the settings really ask for other regions.
    void settings_changed() override
    {
        // Compares with the values of the last search or, for regions from a mask, with those read
        // when they were taken over.
        if (read_settings() != settings)
            update();
    }

    // Found on few pixels, their edges were rough.
    void page_refined() override
    {
        // Empty after a correction, and an empty optional equals no number, so corrected regions
        // are left alone.
        if (found == elements.size())
            update();
    }

    void move(tool_element &element, tool_hit part, full_point from, full_point to) override
    {
        tool::move(element, part, from, to);
        // From here on the regions count as corrected. The overlaps are marked after the move
        // because they depend on the new place.
        found = std::nullopt;
        mark_overlaps();
    }

    void remove(const tool_element &element) override
    {
        tool::remove(element);
        found = std::nullopt;
        mark_overlaps();
    }

    // Finds all of them anew.
    void update()
    {
        // Corrections are lost here; callers have to decide beforehand whether that is right.
        elements.clear();
        settings = read_settings();
        // There may be no function for a picture, or it may give none. The list then stays empty
        // and `found` becomes 0.
        const std::shared_ptr<clv_img> picture = root.picture ? root.picture() : nullptr;
        if (picture) {
            const view_size full = root.space.full;
            // Pixels of the full image for one of the picture: 2480 over 620 gives 4.
            const double x = double(full.width) / picture->width, y = double(full.height) / picture->height;
            const auto pixels = [&](double mil) {
                return calc_unit_to_unit(UNIT_MIL, UNIT_PIXEL, tool_root_get_dpi(root), mil);
            };
            // Must be set before the loop below, as add() widens each region by it.
            margin = pixels(settings.margin);
            // The copy is scaled, not `settings`, which has to stay comparable with what
            // read_settings() returns.
            region_search search = settings.search;
            // 196 mil at 300 dpi are 58.8 pixels of the full image, or about 14.7 of a picture a
            // quarter as wide.
            search.smallest = pixels(search.smallest) / x;
            search.left /= x;
            search.right /= x;
            search.top /= y;
            search.bottom /= y;
            for (const found_region &region : region_search_run(*picture, search))
                add(region, x, y);
            mark_overlaps();
        }
        found = elements.size();
        // A drag of this tool refers to an element that was just destroyed, so it ends.
        if (root.drag.which == this)
            root.drag = {};
        tool_changed(*this);
    }

protected:
    // Gets the region in pixels of the picture and appends one element in pixels of the full
    // image, margin included.
    virtual void add(const found_region &region, double ratio_x, double ratio_y) = 0;
    // The upright box of an element, in pixels of the full image.
    virtual full_rect around(const tool_element &element) const = 0;
    // How deep two boxes may reach into each other before they count as overlapping.
    virtual double overlap_margin() const { return 0; }
    bool is_corrected() const { return !found; }

    struct split_settings {
        region_search search; // its bands in pixels of the full image, its smallest paper in mil
        int margin = 0;       // mil
        bool operator==(const split_settings &) const = default;
    };
    split_settings read_settings() const;

    split_settings settings; // that its regions were found with
    double margin = 0;       // around them, in pixels of the full image

private:
    // Also empty for regions that came from a mask, which are thereby protected like corrected
    // ones.
    std::optional<size_t> found; // regions that nobody has corrected since

    drx_par_entry *find(const char *setting) const
    {
        // "density" becomes "kvn_asplit_density" for the word "asplit". Null without parameters or
        // without that entry.
        return root.par ? drx_par_get_entry(*root.par, "kvn_" + std::string(info.word) + '_' + setting,
                                            DRX_PAR_ALL)
                        : nullptr;
    }

    void mark_overlaps()
    {
        // Cleared first, because the loop below only ever sets the mark.
        for (const auto &element : elements)
            element->overlaps = false;
        const double less = overlap_margin();
        for (size_t i = 0; i < elements.size(); ++i) {
            const full_rect a = around(*elements[i]);
            for (size_t j = i + 1; j < elements.size(); ++j) {
                const full_rect b = around(*elements[j]);
                // Boxes already contain the margin, so neighbours may share some of it. With a
                // margin of 20, a box from 0 to 120 and one that begins at 100 are marked, as 100
                // <= 120 - 20; one that begins at 101 is not. With 0, touching is enough.
                if (a.x + less <= b.x + b.width && b.x <= a.x + a.width - less &&
                    a.y + less <= b.y + b.height && b.y <= a.y + a.height - less)
                    elements[i]->overlaps = elements[j]->overlaps = true;
            }
        }
    }
};

regions_tool::split_settings regions_tool::read_settings() const
{
    const auto number = [&](const char *setting, int without) {
        const drx_par_entry *entry = find(setting);
        // The default applies only if the entry is missing; a value that is no number counts as 0.
        return entry ? drx_par_to_int(entry->value).value_or(0) : without;
    };
    // An edge band is at most half the page: the slider ends there.
    const auto band = [&](const char *setting, int without, int side) {
        // Reading thus also adjusts the parameter's range: for a page 3508 high, the top band ends
        // at 1754. It is set only if it differs, and before the value is read.
        if (drx_par_entry *entry = find(setting); entry && side > 1 && entry->range_max != side / 2)
            drx_par_range_set_max(*root.par, entry->name, side / 2);
        return number(setting, without);
    };
    const auto is_on = [&](const char *setting) { // on until it is switched off
        const drx_par_entry *entry = find(setting);
        return !entry || entry->value != "off";
    };
    const view_size full = root.space.full;
    split_settings now;
    now.search.density = number("density", 128);
    now.search.smallest = number("min_size", 196);
    now.search.top = band("edge_top", 35, full.height);
    now.search.bottom = band("edge_bot", 1, full.height);
    now.search.left = band("edge_left", 1, full.width);
    now.search.right = band("edge_right", 1, full.width);
    now.search.red = is_on("color_red");
    now.search.green = is_on("color_green");
    now.search.blue = is_on("color_blue");
    now.margin = number("extra", info.kind == TOOL_ASPLIT ? 196 : 0);
    return now;
}

class auto_split_tool : public regions_tool
{
public:
    explicit auto_split_tool(tool_root &owner) : regions_tool(owner, TOOL_ASPLIT) {}

    // The rectangles are found again.
    std::string save_list() const override { return after_scan ? "tool asplit after_scan;" : "tool asplit;"; }
    std::string page_list() const override // those that somebody has corrected are his frames
    {
        // Uncorrected regions are left to a new search; corrected ones are written as plain
        // rectangles. If all were removed the text is empty, and statements() drops it.
        if (!is_corrected())
            return save_list();
        std::string frames;
        for (const auto &element : elements) {
            const pixel_rect at = tool_shown_pixels(root, around(*element));
            frames +=
                clv_strdup_printf("tool rect x=%ld y=%ld w=%ld h=%ld;", at.x, at.y, at.width, at.height);
        }
        return frames;
    }

    tool_parlist parlist(const tool_parlist_request &request) const override
    {
        tool_parlist list;
        for (const auto &element : elements) {
            const pixel_rect at = tool_get_region(root, request, around(*element));
            list.push_back(tool_begin_region(request) + "settings \"" + tool_image_settings(at) + "\";" +
                           request.text + ';');
        }
        return list;
    }

    // On the turned page they are found again.
    void turn(tool_root &to, const turned_page &) const override { tool_asplit_new(to, after_scan); }
    void page_changed() override { update(); }
    void settings_replaced() override { settings_changed(); }

private:
    void add(const found_region &region, double x, double y) override
    {
        // The margin can lead past the page: 10 * 4 - 58.8 is -18.8. Both corners therefore pass
        // through nearest(), and the size is measured between the results.
        const full_point begin = root.space.nearest({region.left * x - margin, region.top * y - margin});
        const full_point end = root.space.nearest({region.right * x + margin, region.bottom * y + margin});
        elements.push_back(
            std::make_unique<tool_rectangle>(full_rect{begin.x, begin.y, end.x - begin.x, end.y - begin.y}));
    }
    full_rect around(const tool_element &element) const override
    {
        // The cast holds because add() puts nothing but tool_rectangle into this tool.
        return static_cast<const tool_rectangle &>(element).rect;
    }
    double overlap_margin() const override { return margin; }
};

class multi_split_tool : public regions_tool
{
public:
    multi_split_tool(tool_root &owner, const std::vector<tool_quad> &regions)
        : regions_tool(owner, TOOL_MSPLIT)
    {
        after_scan = true;
        for (const tool_quad &quad : regions)
            elements.push_back(std::make_unique<tool_rectify_element>(quad));
        // Read now, or the first settings_changed() would compare with defaults and search over
        // the regions of the mask.
        settings = read_settings();
    }

    std::string save_list() const override
    {
        // Gives "(...), (...)", the form that read_statement() splits into groups. Without
        // elements there is no group, and reading it back starts a search.
        std::string regions;
        for (const auto &element : elements)
            regions +=
                (regions.empty() ? "(" : ", (") + tool_get_savelist_rectify(root, quad(*element)) + ')';
        return tool_begin_statement(*this) + regions + ';';
    }

    tool_parlist parlist(const tool_parlist_request &request) const override
    {
        tool_parlist list;
        for (const auto &element : elements)
            list.push_back(tool_begin_region(request) +
                           tool_region_text(
                               request, tool_get_parlist_rectify(root, request, quad(*element), true), name));
        return list;
    }

    void turn(tool_root &to, const turned_page &page) const override
    {
        std::vector<tool_quad> regions;
        for (const auto &element : elements)
            regions.push_back(tool_turn_quad(quad(*element), page));
        tool_msplit_new(to, regions);
    }

    // What a mask has brought, or the operator corrected, stays on the next page.
    void page_changed() override
    {
        if (elements.empty())
            update();
        // Taken over without a search. Otherwise a later settings_changed() could see the new
        // page's bands as a changed setting and replace regions that were to stay.
        settings = read_settings(); // the bands depend on the page
    }
    // Unlike the other split, this one keeps its regions when the settings are replaced and merely
    // takes note of the new values.
    void settings_replaced() override { settings = read_settings(); }

private:
    static const tool_quad &quad(const tool_element &element)
    {
        return static_cast<const tool_rectify_element &>(element).quad;
    }

    void add(const found_region &region, double x, double y) override
    {
        const auto point = [&](region_point at) { return full_point{at.x * x, at.y * y}; };
        // The corners go round the region, so that a has b and d as its neighbours; the calls
        // below depend on that order.
        tool_quad quad{point(region.bottom_left), point(region.bottom_right), point(region.top_right),
                       point(region.top_left)};
        // Each corner moves outward along both of its sides.
        const tool_quad was = quad;
        // For an upright region with a at (100, 300), b at (300, 300), d at (100, 100) and a
        // margin of 10, a moves 10 away from b and 10 away from d, to (90, 310). Two corners in
        // one place have no direction between them, and the length test avoids dividing by 0.
        const auto outward = [&](full_point &corner, full_point at, full_point one, full_point other) {
            for (const full_point &end : {one, other})
                if (const double length = std::hypot(at.x - end.x, at.y - end.y); length > 0) {
                    corner.x += margin * (at.x - end.x) / length;
                    corner.y += margin * (at.y - end.y) / length;
                }
            corner = root.space.nearest(corner);
        };
        // Directions come from the copy: a corner that has already moved would bend the sides of
        // the next ones.
        outward(quad.a, was.a, was.b, was.d);
        outward(quad.b, was.b, was.a, was.c);
        outward(quad.c, was.c, was.b, was.d);
        outward(quad.d, was.d, was.c, was.a);
        elements.push_back(std::make_unique<tool_rectify_element>(quad));
    }
    full_rect around(const tool_element &element) const override
    {
        const tool_quad &at = quad(element);
        // Leaning regions are compared by their upright boxes, so two can be marked although their
        // own edges do not meet. This form of minmax returns values, not references into the list.
        const auto [left, right] = std::minmax({at.a.x, at.b.x, at.c.x, at.d.x});
        const auto [top, bottom] = std::minmax({at.a.y, at.b.y, at.c.y, at.d.y});
        return {left, top, right - left, bottom - top};
    }
};

} // namespace

tool *tool_asplit_new(tool_root &root, bool after_scan)
{
    // A root has at most one split of this kind; null tells that it was there already.
    if (tool_search_by_type(root, TOOL_ASPLIT))
        return nullptr;
    auto split = std::make_unique<auto_split_tool>(root);
    split->after_scan = after_scan;
    // Kept because the move hands the split over to the root, which owns it from then on.
    auto_split_tool *const added = split.get();
    tool_add(root, std::move(split));
    // After tool_add, so that the change update() reports comes from a tool the root already
    // holds.
    added->update();
    return added;
}

tool *tool_msplit_new(tool_root &root, const std::vector<tool_quad> &regions)
{
    // The given regions are dropped in this case; the existing split keeps its own.
    if (tool_search_by_type(root, TOOL_MSPLIT))
        return nullptr;
    auto split = std::make_unique<multi_split_tool>(root, regions);
    multi_split_tool *const added = split.get();
    tool_add(root, std::move(split));
    // Regions from a mask or a turned page are used as they are; only without them is the picture
    // searched.
    if (regions.empty())
        added->update();
    return added;
}
