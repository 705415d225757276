/*
 * Converts between the whole number that a range setting stores and the number that its slider
 * shows: divided, multiplied, as percent, as a length in some unit, or just shifted by an offset.
 * to_shown and to_value undo each other as far as rounding allows. For lengths, follow_unit takes
 * the unit from the parameters and set_unit picks step and digits for it.
 */
#include "settings/set_range.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{

// This also keeps to_shown and to_value from dividing by zero.
double factor(double number) { return number != 0 ? number : 1; }

// Cuts off the fraction, but not the one that a whole number gets from binary arithmetic.
double whole(double number)
{
    // 2.9999999996 becomes 3, but 2.7 becomes 2 and -2.7 becomes -2.
    const double nearest = std::round(number);
    return std::abs(number - nearest) < 1e-6 ? nearest : std::trunc(number);
}

// Subtracted as double, since the width of a large range may not fit into an int.
double width(const drx_par_entry &entry) { return double(entry.range_max) - entry.range_min; }

} // namespace

void set_range::set_unit(int id)
{
    // The same unit again leaves step and digits untouched.
    if (std::exchange(unit, id) == id)
        return;
    digits = id == UNIT_INCH ? 2 : id == UNIT_CM ? 1 : 0;
    step = id == UNIT_INCH ? 0.01 : id == UNIT_CM ? 0.1 : 1;
}

void set_range::follow_unit(const drx_par &par)
{
    if (mode != SET_UNIT)
        return;
    if (const drx_par_entry *chosen = drx_par_get_entry(par, "kvn_unit", DRX_PAR_ALL))
        set_unit(str_unit_to_id(chosen->value));
}

double set_range::to_shown(const drx_par_entry &entry, int value) const
{
    switch (mode) {
    case SET_DIV: return value / factor(div) + offset;
    case SET_MULTI: return value * factor(multi) + offset;
    case SET_PERCENT: {
        if (width(entry) <= 0)
            return 0;
        // With a range of 0 to 255, the value 127 is 49.8 %, cut to 49. But 49 % stands for 124
        // and 50 % for 127, so 50 is shown.
        const double percent = whole((double(value) - entry.range_min) * 100 / width(entry));
        // What the user has set to 50 % does not come back as 49 %.
        const bool is_next = to_value(entry, percent) != value && to_value(entry, percent + 1) == value;
        return is_next ? percent + 1 : percent;
    }
    case SET_UNIT: return calc_unit_to_unit(base_unit, unit, dpi, value);
    default: return value + offset;
    }
}

int set_range::to_value(const drx_par_entry &entry, double shown) const
{
    const double number = [&] {
        switch (mode) {
        case SET_DIV: return (shown - offset) * factor(div);
        case SET_MULTI: return (shown - offset) / factor(multi);
        case SET_PERCENT: return entry.range_min + shown * width(entry) / 100;
        case SET_UNIT: return calc_unit_to_unit(unit, base_unit, dpi, shown);
        default: return shown - offset;
        }
    }();
    // Bounded while it is still a double, as a number too large for an int must not be converted.
    // With 0 to 255, 120 % gives 306 and ends as 255.
    return static_cast<int>(
        std::max<double>(std::min<double>(whole(number), entry.range_max), entry.range_min));
}
