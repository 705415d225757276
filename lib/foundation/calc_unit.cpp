#include "foundation/calc_unit.h"

unit_id str_unit_to_id(std::string_view name)
{
    return name == "mil"    ? UNIT_MIL
           : name == "inch" ? UNIT_INCH
           : name == "mm"   ? UNIT_MM
           : name == "cm"   ? UNIT_CM
                            : UNIT_PIXEL;
}

// Each ratio is one factor and one divisor, chosen so that round lengths stay round: callers cut the result
// to whole pixels, where 599.9999 would lose one.
struct ratio {
    double factor, divisor;
};
static constexpr ratio RATIOS[4][4] = {
    //   to mil        to inch      to mm         to cm
    {{1, 1}, {1, 1000}, {0.0254, 1}, {0.00254, 1}}, // from mil
    {{1000, 1}, {1, 1}, {25.4, 1}, {2.54, 1}},      // from inch
    {{1, 0.0254}, {1, 25.4}, {1, 1}, {1, 10}},      // from mm
    {{1, 0.00254}, {1, 2.54}, {10, 1}, {1, 1}},     // from cm
};

static bool is_length(int unit) { return unit >= UNIT_MIL && unit <= UNIT_CM; }
static const ratio &between(int from, int to) { return RATIOS[from - UNIT_MIL][to - UNIT_MIL]; }

double calc_unit_to_unit(int from, int to, int dpi, double value)
{
    double dots = dpi > 0 ? dpi : 300;
    if (is_length(from) && is_length(to))
        return value * between(from, to).factor / between(from, to).divisor;
    if (is_length(to))
        return value * between(UNIT_INCH, to).factor / dots;
    if (!is_length(from) || to != UNIT_PIXEL)
        return value;
    if (from == UNIT_MIL)
        return dots * value / 1000;
    return dots * (value / between(from, UNIT_INCH).divisor);
}
