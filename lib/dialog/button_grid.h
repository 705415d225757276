#pragma once

#include "dialog/clv_dialog.h"

// The buttons of a dialog that has many: rows behind a word that says what they are for, in columns.
class button_grid
{
public:
    explicit button_grid(GtkWidget *dialog);
    void begin_row(const char *caption);
    void leave_out() { ++column_; } // a place stays empty
    GtkWidget *add(const char *label, const char *tooltip, std::function<void()> clicked); // "_Label"

private:
    GtkWidget *const table_;
    guint row_ = 0, column_ = 0;
};
