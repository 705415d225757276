#pragma once

#include <string_view>

// The units of all lengths that a user sees or types. Settings store the numbers.
enum unit_id { UNIT_PIXEL = 1, UNIT_MIL = 2, UNIT_INCH = 3, UNIT_MM = 4, UNIT_CM = 5 };

unit_id str_unit_to_id(std::string_view name); // "pixel", "mil", "inch", "mm", "cm"; others are pixels

// Converts a length between two units at a resolution in dots per inch (0 or less: 300). Not rounded. An
// unknown unit counts as pixels where it is the source, and leaves the value alone as the target.
double calc_unit_to_unit(int from, int to, int dpi, double value);
