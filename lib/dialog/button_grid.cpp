/*
 * Fills a table in the dialog's button area from left to right. begin_row() opens a row with its
 * caption in column 0, then each add() or leave_out() moves one column on.
 */
#include "dialog/button_grid.h"

#include "dialog/dialog_rows.h"

button_grid::button_grid(GtkWidget *dialog) : table_(gtk_table_new(1, 1, FALSE))
{
    gtk_table_set_row_spacings(GTK_TABLE(table_), 4);
    gtk_table_set_col_spacings(GTK_TABLE(table_), 4);
    GtkWidget *const area = clv_dialog_get_button_area(dialog);
    gtk_box_set_homogeneous(GTK_BOX(area), FALSE);
    gtk_box_pack_start(GTK_BOX(area), table_, FALSE, FALSE, 0);
    gtk_widget_show(table_);
}

void button_grid::begin_row(const char *caption)
{
    // Counted up first, so the first caption stands in row 1. The table starts as 1 by 1 and grows
    // as widgets are attached.
    ++row_;
    column_ = 0;
    GtkWidget *const label = gtk_label_new(caption);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    gtk_table_attach(GTK_TABLE(table_), label, 0, 1, row_, row_ + 1, GTK_FILL, GTK_FILL, 8, 0);
    gtk_widget_show(label);
}

GtkWidget *button_grid::add(const char *label, const char *tooltip, std::function<void()> clicked)
{
    GtkWidget *const button = gtk_button_new_with_mnemonic(label);
    gtk_widget_set_tooltip_text(button, tooltip);
    if (clicked)
        on_signal(button, "clicked", std::move(clicked));
    // Counted before attaching, since column 0 is the caption's: after one leave_out() the first
    // button lands in column 2.
    ++column_;
    widget_at_least(button, 110);
    gtk_table_attach(GTK_TABLE(table_), button, column_, column_ + 1, row_, row_ + 1, GTK_FILL, GTK_FILL, 0,
                     0);
    gtk_widget_show(button);
    return button;
}
