/*
 * Turns a parameter text into changes of a drx_set, one name and value after the other.
 * set_value() tries the tables of area and corner numbers first and then the single names. The
 * order of the text matters, because fill and corner values go to the current entry, and
 * "fill_next" and "rectify_next" move on to the next one.
 */
#include "imgmng/drx_set.h"

#include "foundation/clv_str.h"
#include "foundation/min_lex.h"

#include <algorithm>
#include <cstdlib>
#include <glib.h>

namespace
{

// The area is found by a function at each use, since the fill in question is the last of a vector
// that grows.
struct area_row {
    const char *prefix; // before "x", "y", "w" and "h"
    drx_area &(*area)(drx_set &set);
};
constexpr area_row AREAS[] = {
    {"embedded_", [](drx_set &set) -> drx_area & { return set.embedded; }},
    {"image_", [](drx_set &set) -> drx_area & { return set.crop; }},
    {"fill_", [](drx_set &set) -> drx_area & { return set.fill.back().area; }},
};
constexpr struct {
    const char *name;
    int drx_area::*number;
} AREA_NUMBERS[] = {{"x", &drx_area::x}, {"y", &drx_area::y}, {"w", &drx_area::w}, {"h", &drx_area::h}};

constexpr struct {
    const char *name;
    int drx_corner::*number;
} CORNER_NUMBERS[] = {{"rectify_x1", &drx_corner::x1},
                      {"rectify_y1", &drx_corner::y1},
                      {"rectify_x2", &drx_corner::x2},
                      {"rectify_y2", &drx_corner::y2}};

bool set_area(drx_set &set, const std::string &name, int value)
{
    for (const area_row &row : AREAS)
        for (const auto &[end, number] : AREA_NUMBERS)
            if (clv_str_same(name, std::string(row.prefix) + end))
                return row.area(set).*number = value, true;
    return false;
}

bool set_corner(drx_set &set, const std::string &name, int value)
{
    for (const auto &[known, number] : CORNER_NUMBERS)
        if (clv_str_same(name, known)) {
            // Values after the fourth corner are dropped, but the name still counts as known, so
            // the search ends here.
            if (set.rectify_count < set.rectify.size())
                set.rectify[set.rectify_count].*number = value;
            return true;
        }
    return false;
}

void set_value(drx_set &set, const std::string &name, const std::string &value)
{
    // Worked out for every value, even a colour, where it is not used. The rotation is parsed
    // separately with g_ascii_strtod, which expects a decimal point in any locale.
    const int number = atoi(value.c_str());
    const auto is = [&](const char *known) { return clv_str_same(name, known); };
    if (set_area(set, name, number) || set_corner(set, name, number))
        return;
    if (is("function"))
        set.function = value;
    else if (is("fill_color"))
        set.fill.back().color = value;
    else if (is("fill_next"))
        set.fill.emplace_back();
    else if (is("rectify_next"))
        set.rectify_count = std::min(set.rectify_count + 1, set.rectify.size());
    else if (is("rotation"))
        set.rotation = g_ascii_strtod(value.c_str(), nullptr);
    else if (is("rotation_mult"))
        set.rotation_mult = g_ascii_strtod(value.c_str(), nullptr);
    else if (is("preview_scale"))
        set.preview_scale = number;
    else if (is("mirror"))
        set.mirror = clv_str_same(value, "horizontal") ? drx_set::MIRROR_HORIZONTAL
                     : clv_str_same(value, "vertical") ? drx_set::MIRROR_VERTICAL
                                                       : drx_set::MIRROR_NONE;
}

} // namespace

void drx_set_parse(drx_set &set, const std::string &text)
{
    // A name without a value does nothing, not even "fill_next". "fill_x:5+fill_next:1+fill_x:9"
    // gives the first fill x 5 and the second x 9.
    for (const auto &[name, value] : min_lex_split_msg(text.c_str(), '+', ':'))
        if (value)
            set_value(set, name, *value);
}
