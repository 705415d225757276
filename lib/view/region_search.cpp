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

// Whether an outline goes around most of what lies between its corners. Else sides of the paper are missing,
// which did not stand out from the ground.
bool is_closed(const std::vector<int> &left, const std::vector<int> &right, const region_point (&corners)[4])
{
    int64_t inside = 0, twice = 0; // the area between the corners
    for (size_t row = 0; row < left.size(); ++row)
        inside += 1 - right[row] - left[row];
    for (int i = 0; i < 4; ++i) {
        const region_point &a = corners[i], &b = corners[(i + 1) % 4];
        twice += int64_t{a.x} * b.y - int64_t{b.x} * a.y;
    }
    return 4 * inside >= std::abs(twice);
}

// Takes all that touches the block out of the map, and with it what lies inside. A paper that lies askew has
// room beside it, for others that are not taken.
found_region take_region(block_map &map, int first_x, int first_y)
{
    int left = first_x, right = first_x, bottom = first_y;
    region_point top_left{first_x, first_y}, top_right = top_left, bottom_right = top_left,
                                             bottom_left = top_left;
    std::vector<region_point> open{{first_x, first_y}};
    std::vector<int> lefts, rights; // of each row, from the first one on: none of its blocks lies higher
    map.at(first_x, first_y) = 0;
    while (!open.empty()) {
        const region_point at = open.back();
        open.pop_back();
        left = std::min(left, at.x);
        right = std::max(right, at.x);
        bottom = std::max(bottom, at.y);
        const auto row = static_cast<size_t>(at.y - first_y);
        lefts.resize(static_cast<size_t>(bottom - first_y) + 1, map.width);
        rights.resize(lefts.size(), 0);
        lefts[row] = std::min(lefts[row], at.x);
        rights[row] = std::min(rights[row], -at.x);
        if (at.x + at.y < top_left.x + top_left.y)
            top_left = at;
        if (at.x + at.y > bottom_right.x + bottom_right.y)
            bottom_right = at;
        if (at.x - at.y > top_right.x - top_right.y)
            top_right = at;
        if (at.x - at.y < bottom_left.x - bottom_left.y)
            bottom_left = at;
        for (int y = std::max(at.y - 1, 0); y <= std::min(at.y + 1, map.height - 1); ++y)
            for (int x = std::max(at.x - 1, 0); x <= std::min(at.x + 1, map.width - 1); ++x)
                if (map.at(x, y)) {
                    map.at(x, y) = 0;
                    open.push_back({x, y});
                }
    }
    if (is_closed(lefts, rights, {top_left, top_right, bottom_right, bottom_left})) {
        straighten(lefts);
        straighten(rights);
    } else {
        std::ranges::fill(lefts, left);
        std::ranges::fill(rights, -right);
    }
    for (size_t row = 0; row < lefts.size(); ++row) {
        uint8_t *const blocks = &map.at(0, first_y + static_cast<int>(row));
        std::fill(blocks + lefts[row], blocks - rights[row] + 1, uint8_t{0});
    }

    const auto begin = [](int block) { return 1 + block * BLOCK; };
    const auto end = [](int block) { return 1 + (block + 1) * BLOCK; };
    return {begin(left),
            begin(first_y),
            end(right),
            end(bottom),
            {begin(top_left.x), begin(top_left.y)},
            {end(top_right.x), begin(top_right.y)},
            {end(bottom_right.x), end(bottom_right.y)},
            {begin(bottom_left.x), end(bottom_left.y)}};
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
