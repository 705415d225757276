#pragma once

#include "settings/set_range.h"
#include "settings/settings_lang.h"

#include <functional>

// The slider of a setting that is a range. The user can also type the number: digits and Return ask for it,
// and so does the right button. Signal: "value-changed".
GtkWidget *set_slider_new(std::function<settings_label()> label); // names the setting when it asks
void set_slider_show(GtkWidget *slider, const drx_par_entry &entry, const set_range &range);
// The same for a number that is no setting, in the unit and with the digits of the range.
void set_slider_show_number(GtkWidget *slider, double number, double lower, double upper,
                            const set_range &range);
