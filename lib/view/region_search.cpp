#include "view/region_search.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace
{

constexpr int BLOCK = 3; // pixels a side; the first begins at pixel 1

struct block_map {
    int width, height;
    std::vector<uint8_t> blocks; // not 0: holds an edge

    uint8_t &at(int x, int y)
    {
        return blocks[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
    }
};

// The edges of one row, byte by byte: 1 where a colour stands out from its neighbours.
void find_edges(const uint8_t *above, const uint8_t *row, const uint8_t *below, int step, int density,
                uint8_t *edges, int count)
{
    for (int i = step; i < count - step; ++i) {
        const int left = above[i - step] + 2 * row[i - step] + below[i - step];
        const int right = above[i + step] + 2 * row[i + step] + below[i + step];
        const int upper = above[i - step] + 2 * above[i] + above[i + step];
        const int lower = below[i - step] + 2 * below[i] + below[i + step];
        edges[i] = std::min(std::abs(right - left) + std::abs(upper - lower), 255) > density;
    }
}

block_map find_blocks(const clv_img &picture, const region_search &search)
{
    const int samples = picture.bytes_per_pixel();
    const auto band = [](double pixels) { return std::max(static_cast<int>(pixels), 1); };
    const int first_x = band(search.left), last_x = picture.width - band(search.right);
    const int first_y = band(search.top), last_y = picture.height - band(search.bottom);

    block_map map{std::max((picture.width - 2) / BLOCK, 0), std::max((picture.height - 2) / BLOCK, 0), {}};
    map.blocks.resize(static_cast<size_t>(map.width) * static_cast<size_t>(map.height));
    const bool any = search.red || search.green || search.blue;
    const uint8_t wanted[3] = {samples == 1 ? any : search.red, search.green, search.blue};
    if (!any || map.blocks.empty())
        return map;
    std::vector<uint8_t> edges(static_cast<size_t>(picture.width) * static_cast<size_t>(samples));
    for (int y = first_y; y < last_y; ++y) {
        const int block_y = (y - 1) / BLOCK;
        if (block_y >= map.height)
            break;
        find_edges(picture.row(y - 1), picture.row(y), picture.row(y + 1), samples, search.density,
                   edges.data(), static_cast<int>(edges.size()));
        uint8_t *const blocks = &map.at(0, block_y);
        const int end = std::min(last_x, 1 + map.width * BLOCK);
        for (int x = first_x; x < end; ++x) {
            const uint8_t *const pixel = edges.data() + static_cast<size_t>(x) * static_cast<size_t>(samples);
            uint8_t edge = pixel[0] & wanted[0];
            if (samples == 3)
                edge |= (pixel[1] & wanted[1]) | (pixel[2] & wanted[2]);
            blocks[(x - 1) / BLOCK] |= edge;
        }
    }
    return map;
}

// The left edge of an outline in each of its rows, or the right one, with a minus. Where it has a gap or a
// dent it becomes straight.
void straighten(std::vector<int> &edge)
{
    std::vector<int> ends; // rows between which it is straight
    const auto is_dent = [&](int a, int b, int c) {
        return int64_t{edge[b] - edge[a]} * (c - a) >= int64_t{edge[c] - edge[a]} * (b - a);
    };
    for (int row = 0; row < std::ssize(edge); ++row) {
        while (ends.size() > 1 && is_dent(ends[ends.size() - 2], ends.back(), row))
            ends.pop_back();
        ends.push_back(row);
    }
    for (size_t i = 1; i < ends.size(); ++i)
        for (int a = ends[i - 1], b = ends[i], row = a + 1; row < b; ++row)
            edge[row] = edge[a] + (edge[b] - edge[a]) * (row - a) / (b - a);
}

int64_t count_blocks(const std::vector<int> &left, const std::vector<int> &right)
{
    int64_t count = 0;
    for (size_t row = 0; row < left.size(); ++row)
        count += 1 - right[row] - left[row];
    return count;
}

// Clockwise from the top left corner, in blocks.
struct paper_corners {
    region_point at[4];

    int64_t twice_the_area() const
    {
        const auto &[a, b, c, d] = at;
        return std::abs(int64_t{c.x - a.x} * (d.y - b.y) - int64_t{d.x - b.x} * (c.y - a.y));
    }
};

// The outermost block of an outline in each direction, clockwise from the top left.
struct outer_blocks {
    explicit outer_blocks(region_point first) { std::ranges::fill(at, first); }
    void add(region_point block)
    {
        constexpr region_point DIRECTIONS[] = {{-1, -1}, {0, -1}, {1, -1}, {1, 0},
                                               {1, 1},   {0, 1},  {-1, 1}, {-1, 0}};
        for (size_t i = 0; i < std::size(at); ++i)
            if ((block.x - at[i].x) * DIRECTIONS[i].x + (block.y - at[i].y) * DIRECTIONS[i].y > 0)
                at[i] = block;
    }
    int left() const { return at[7].x; }
    int right() const { return at[3].x; }
    int bottom() const { return at[5].y; }

    // Those of an upright paper lie in the slanting directions, those of one that lies far askew in the
    // others.
    paper_corners corners() const
    {
        const paper_corners upright{{at[0], at[2], at[4], at[6]}};
        const bool is_clockwise = at[1].x + at[1].y < at[7].x + at[7].y; // its top left one is the highest
        const paper_corners askew = is_clockwise ? paper_corners{{at[1], at[3], at[5], at[7]}}
                                                 : paper_corners{{at[7], at[1], at[3], at[5]}};
        return askew.twice_the_area() > upright.twice_the_area() ? askew : upright;
    }

    region_point at[8];
};

// Takes all that touches the block out of the map, and with it what lies inside. A paper that lies askew has
// room beside it, for others that are not taken.
found_region take_region(block_map &map, int first_x, int first_y)
{
    outer_blocks outer({first_x, first_y});
    std::vector<region_point> open{{first_x, first_y}};
    std::vector<int> lefts, rights; // of each row, from the first one on: none of its blocks lies higher
    map.at(first_x, first_y) = 0;
    while (!open.empty()) {
        const region_point at = open.back();
        open.pop_back();
        outer.add(at);
        const auto row = static_cast<size_t>(at.y - first_y);
        if (row >= lefts.size()) {
            lefts.resize(row + 1, map.width);
            rights.resize(row + 1, 0);
        }
        lefts[row] = std::min(lefts[row], at.x);
        rights[row] = std::min(rights[row], -at.x);
        for (int y = std::max(at.y - 1, 0); y <= std::min(at.y + 1, map.height - 1); ++y)
            for (int x = std::max(at.x - 1, 0); x <= std::min(at.x + 1, map.width - 1); ++x)
                if (map.at(x, y)) {
                    map.at(x, y) = 0;
                    open.push_back({x, y});
                }
    }
    const paper_corners corners = outer.corners();
    // Else sides of the paper are missing, which did not stand out from the ground.
    const bool is_closed = 4 * count_blocks(lefts, rights) >= corners.twice_the_area();
    if (is_closed) {
        straighten(lefts);
        straighten(rights);
    } else {
        std::ranges::fill(lefts, outer.left());
        std::ranges::fill(rights, -outer.right());
    }
    for (size_t row = 0; row < lefts.size(); ++row) {
        uint8_t *const blocks = &map.at(0, first_y + static_cast<int>(row));
        std::fill(blocks + lefts[row], blocks - rights[row] + 1, uint8_t{0});
    }

    const auto begin = [](int block) { return 1 + block * BLOCK; };
    const auto end = [](int block) { return 1 + (block + 1) * BLOCK; };
    const int left = begin(outer.left()), top = begin(first_y), right = end(outer.right()),
              bottom = end(outer.bottom());
    const auto &[a, b, c, d] = corners.at;
    const paper_corners found{
        {{begin(a.x), begin(a.y)}, {end(b.x), begin(b.y)}, {end(c.x), end(c.y)}, {begin(d.x), end(d.y)}}};
    const paper_corners around{{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
    // Where a corner is folded or torn, they would take a strip of the paper with it. A block more or less
    // all around is none.
    const int64_t lost = count_blocks(lefts, rights) - found.twice_the_area() / (2 * BLOCK * BLOCK);
    const bool has_all = is_closed && lost * BLOCK <= 2 * (right - left + bottom - top);
    const auto &[top_left, top_right, bottom_right, bottom_left] = (has_all ? found : around).at;
    return {left, top, right, bottom, top_left, top_right, bottom_right, bottom_left};
}

} // namespace

std::vector<found_region> region_search_run(const clv_img &picture, const region_search &search)
{
    block_map map = find_blocks(picture, search);
    std::vector<found_region> regions;
    for (int y = 0; y < map.height; ++y)
        for (int x = 0; x < map.width; ++x) {
            if (!map.at(x, y))
                continue;
            const found_region region = take_region(map, x, y);
            if (region.right - region.left >= search.smallest &&
                region.bottom - region.top >= search.smallest)
                regions.push_back(region);
        }
    return regions;
}
