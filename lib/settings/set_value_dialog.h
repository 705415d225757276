#pragma once

#include "settings/settings_lang.h"

#include <gtk/gtk.h>

#include <optional>

// Asks for the number of a slider, which is named by the label. `start` is what the entry holds at first,
// `typed` when the user has begun to type it. Nothing: left as it was, no number, or the slider is gone.
std::optional<double> set_value_dialog(GtkWidget *slider, const settings_label &label,
                                       const std::string &start, bool typed);
