#pragma once

#include "foundation/calc_unit.h"
#include "parameters/drx_par.h"
#include "settings/clv_set.h"

// The numbers that a range shows on its slider, and the values that they stand for.
struct set_range {
    int mode = SET_PLAIN;       // clv_set_mode
    double div = 0, multi = 0;  // 0: as 1
    double offset = 0;          // not in the modes of percents and units
    int base_unit = UNIT_PIXEL; // of the value
    int unit = UNIT_PIXEL;      // of the number shown
    int dpi = 300;
    double step = 1;
    int digits = 0;

    void set_unit(int id);                // with the step and digits that suit it
    void follow_unit(const drx_par &par); // all lengths have the unit that the user has chosen for them
    double to_shown(const drx_par_entry &entry, int value) const;
    int to_value(const drx_par_entry &entry, double shown) const; // within the entry's bounds
};
