#pragma once

#include "dialog/clv_dialog.h"

#include <memory>
#include <string>
#include <vector>

struct file_filter;

// Rows of dialogs: a caption and, beside it, an entry, combo, spin button or check button, all of common
// widths. `box` may be null: the dialog's user area, for buttons its first button row. What the user changes
// marks the dialog changed. Each returns the value widget.

int dialog_get_label_x_size();
int dialog_get_entry_x_size();
int dialog_get_combo_x_size();
int dialog_get_button_x_size();
// For what has a text: it grows where a translation needs more.
void widget_at_least(GtkWidget *widget, int width, int height = 0);
int text_width(GtkWidget *widget, const char *text); // in pixels, as it would show it
// For a combo whose choices act at once: its keys open the list, else each row on the way would be a choice.
void combo_open_by_keys(GtkWidget *combo);

GtkWidget *clv_dialog_add_widget(GtkWidget *dialog, GtkWidget *box, GtkWidget *widget, const char *caption);
GtkWidget *clv_dialog_add_label(GtkWidget *dialog, GtkWidget *box, const char *caption, const char *text,
                                GtkJustification justification = GTK_JUSTIFY_LEFT);
GtkWidget *clv_dialog_add_entry(GtkWidget *dialog, GtkWidget *box, const char *caption, bool visible = true);
GtkWidget *clv_dialog_add_spin_button(GtkWidget *dialog, GtkWidget *box, const char *caption, double value,
                                      double minimum, double maximum, int digits);
GtkWidget *clv_dialog_add_check_button(GtkWidget *dialog, GtkWidget *box, const char *caption,
                                       const char *tooltip = nullptr);
GtkWidget *clv_dialog_add_button(GtkWidget *dialog, GtkWidget *box, const char *label, const char *tooltip,
                                 std::function<void()> clicked);
void clv_dialog_set_default_button(GtkWidget *button); // Return presses it
// "Ok", the default button, which ends the run with 0 unless `ok` does something else; and "Cancel".
void clv_dialog_add_ok_cancel(GtkWidget *dialog, std::function<void()> ok = {});
// The same in any box, outside dialogs.
GtkWidget *clv_box_add_button(GtkWidget *box, const char *label, const char *tooltip,
                              std::function<void()> clicked);
GtkWidget *clv_box_add_widget(GtkWidget *box, const char *caption, GtkWidget *widget);
GtkWidget *clv_box_add_spin_button(GtkWidget *box, const char *caption, double value, double minimum,
                                   double maximum, int digits);
GtkWidget *clv_box_add_check_button(GtkWidget *box, const char *caption, const char *tooltip = nullptr);
// A frame with a little space around what it holds.
GtkWidget *clv_frame_new(const char *title, GtkWidget *content);

// Chooses a file for an entry: its path, or only its name.
void clv_dialog_read_file_sel(GtkWidget *parent, GtkWidget *entry, const char *title, const char *folder,
                              const char *file, const std::vector<file_filter> &filters, bool name_only);

// ---- combos whose rows can be filtered ----

struct clv_combo_row {
    std::string display, string, help = {};
    int id = 0;
    unsigned mask = 0; // 0: always shown
    std::shared_ptr<void> data = {};
};

GtkWidget *clv_dialog_add_combo_box(GtkWidget *dialog, GtkWidget *box, const char *caption);
void clv_dialog_combo_add_entry(GtkWidget *combo, clv_combo_row row);
void clv_dialog_combo_clr(GtkWidget *combo);
void clv_dialog_combo_box_refilter(GtkWidget *combo, unsigned mask); // shows rows that share a bit
const clv_combo_row *clv_dialog_combo_get(GtkWidget *combo);         // null: none is active
void clv_dialog_combo_set_entry_by_string(GtkWidget *combo, const char *string); // else the first one shown
void clv_dialog_combo_set_entry_by_id(GtkWidget *combo, int id);
void clv_dialog_combo_set_active(GtkWidget *combo, int index);
