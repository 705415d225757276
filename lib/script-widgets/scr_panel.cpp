/*
 * Builds the body of a side panel: one vertical box in the frame, then rows of a caption and an
 * entry that the user cannot edit. None of these widgets is shown here, so the caller has to show
 * them.
 */
#include "script-widgets/scr_panel.h"

#include <string>

GtkWidget *scr_panel_box(GtkWidget *frame)
{
    GtkWidget *box = gtk_vbox_new(FALSE, 2);
    gtk_container_set_border_width(GTK_CONTAINER(box), 2); // with more, none fits beside a side bar's slider
    gtk_container_add(GTK_CONTAINER(frame), box);
    return box;
}

GtkWidget *scr_panel_add_row(GtkWidget *box, const char *caption, int width)
{
    GtkWidget *row = gtk_hbox_new(FALSE, 6), *label = gtk_label_new(caption), *entry = gtk_entry_new();
    gtk_widget_set_size_request(label, 80, -1);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    // Width -1 asks for 60 and expands into what is left of the row; width 40 asks for 40 and
    // stays at it.
    gtk_widget_set_size_request(entry, width < 0 ? 60 : width, -1);
    gtk_editable_set_editable(GTK_EDITABLE(entry), FALSE);
    gtk_box_pack_start(GTK_BOX(row), label, FALSE, FALSE, 2);
    gtk_box_pack_start(GTK_BOX(row), entry, width < 0, TRUE, 2);
    gtk_box_pack_start(GTK_BOX(box), row, FALSE, FALSE, 2);
    return entry;
}

void scr_panel_set_number(GtkWidget *entry, int value)
{
    gtk_entry_set_text(GTK_ENTRY(entry), std::to_string(value).c_str());
}
