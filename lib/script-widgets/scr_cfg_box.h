#pragma once

#include "script-widgets/scr_cfg.h"

#include <optional>

// A settings form, the element "cfg_box": its rows are scr_cfg widgets, bound to one settings file. The
// dialog around it only sends the signals that the layout script names: load, store, defaults, focus.

GType scr_cfg_box_get_type();
#define SCR_IS_CFG_BOX(widget) G_TYPE_CHECK_INSTANCE_TYPE((widget), scr_cfg_box_get_type())
GtkWidget *scr_cfg_box_new();
GtkWidget *clv_cfg_box_script(kvn_script &script, kvn_script_item &item, GtkWidget *parent); // the element

void scr_cfg_box_cfg_get(GtkWidget *box, kvn_cfg *cfg); // null: only what the environment holds
void scr_cfg_box_cfg_renew(GtkWidget *box,
                           kvn_cfg &cfg); // but what the user is editing; "renew" with the signal
bool scr_cfg_box_cfg_set(GtkWidget *box, kvn_cfg *cfg);      // writes the file too; false: not all is kept
bool scr_cfg_box_take_numbers(GtkWidget *box, kvn_cfg &cfg); // scr_cfg_take_number of each row
// Binds the settings to the form's variable and has them loaded, as the dialog around it does.
void scr_cfg_box_read(GtkWidget *box, std::shared_ptr<kvn_cfg> cfg);
void scr_cfg_box_default(GtkWidget *box);
void scr_cfg_box_visible(GtkWidget *box, unsigned bits, bool on);
// After an edit of `changed` (null: none): moves the focus on when it is full, and sends the form's signals.
// True: every row's length is acceptable.
bool scr_cfg_box_check_length(GtkWidget *box, GtkWidget *changed);
bool scr_cfg_box_is_complete(GtkWidget *box); // the same, without anything else
void scr_cfg_box_refresh(GtkWidget *box);
struct scr_cfg_sizes { // in pixels; -1: natural
    int label_x = -1, label_y = -1, entry_x = -1, entry_y = -1, button_x = -1, button_y = -1;
};
const scr_cfg_sizes &scr_cfg_box_sizes(GtkWidget *box); // of rows that name none themselves
GtkSizeGroup *scr_cfg_box_labels(GtkWidget *box);       // those of a natural width stand in one column
bool scr_cfg_box_vertical(GtkWidget *box);              // labels stand above the entries
bool scr_cfg_box_edit_mode(GtkWidget *box);             // an existing record: counters keep their number
unsigned scr_cfg_box_get_flags(GtkWidget *box);         // 0x1: a change wants a restart

// All values, data texts or codes of the rows, one after the other.
std::string scr_cfg_box_get_values(GtkWidget *box);
std::string scr_cfg_box_get_data(GtkWidget *box);
std::string scr_cfg_box_get_code(GtkWidget *box);
// "Width=210&Unit=mm" of the rows in use. What is written reads back the same.
std::string scr_cfg_box_get_var_val_str(GtkWidget *box);
void scr_cfg_box_set_var_val_str(GtkWidget *box, const char *text);
std::optional<std::string> scr_cfg_box_get_val(GtkWidget *box, const char *var); // none: no such row
void scr_cfg_box_set_val(GtkWidget *box, const char *var, const char *value);
