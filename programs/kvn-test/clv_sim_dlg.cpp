/*
 * Builds a dialog with one tab for each of two simulated scanners and a button to close it. The
 * dialog is returned without being shown.
 */
#include "clv_sim_dlg.h"
#include "clv_sim.h"

#include "dialog/dialog_rows.h"
#include "foundation/lang.h"

GtkWidget *clv_sim_dlg_new()
{
    GtkWidget *dialog = widget_new(widget_subclass("ClvSimDlg", clv_dialog_get_type()));
    clv_dialog_set_title(dialog, "DRX Simulator");
    gtk_window_set_resizable(GTK_WINDOW(dialog), TRUE);

    GtkWidget *book = gtk_notebook_new();
    g_object_set(book, "homogeneous", TRUE, "scrollable", TRUE, "enable-popup", TRUE, nullptr);
    // Each panel has its own scanner and request queue, so one that waits for an answer does not
    // hold up the other. No proxy is used.
    for (const char *address : {"localhost:8080", "localhost:8081"}) {
        GtkWidget *sim = clv_sim_new();
        clv_sim_set_host(sim, address, nullptr);
        gtk_notebook_append_page(GTK_NOTEBOOK(book), sim, gtk_label_new(address));
    }
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), book, TRUE, TRUE, 0);
    gtk_widget_show_all(book);

    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Close"),
                          lang_get_string("common", "Close this window"),
                          [dialog] { clv_dialog_cancel(dialog, 2); });
    return dialog;
}
