/*
 * Builds a dialog of four entry rows between two separators, with a Browse button for the program
 * file and two buttons that end the dialog. The handlers hold copies of the widget pointers, since
 * they run after clv_external_edit_new() has returned. The dialog ends with 0 for Ok and 1 for
 * Cancel, and the entered texts stay in their entries.
 */
#include "clv_external_edit.h"

#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "foundation/lang.h"

GType clv_external_edit_get_type() { return widget_subclass("ClvExternalEdit", clv_dialog_get_type()); }

GtkWidget *clv_external_edit_new()
{
    GtkWidget *dialog = widget_new(clv_external_edit_get_type());
    clv_dialog_set_title(dialog, lang_get_string("external-edit", "External Program Editor"));
    gtk_window_set_resizable(GTK_WINDOW(dialog), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(dialog), 1, 1); // as its rows need

    GtkWidget *area = clv_dialog_get_user_area(dialog);
    const auto add_line = [area] {
        gtk_box_pack_start(GTK_BOX(area), gtk_hseparator_new(), FALSE, FALSE, 0);
    };
    add_line();
    clv_dialog_add_entry(dialog, nullptr, lang_get_string("external-edit", "Name"));
    GtkWidget *program = clv_dialog_add_entry(dialog, nullptr, lang_get_string("external-edit", "Programm"));
    // The parent of the entry is its row, so the button lands beside the entry that it fills. Ok
    // and Cancel below pass null instead, as they belong to no row.
    clv_dialog_add_button(dialog, gtk_widget_get_parent(program), lang_get_string("external-edit", "_Browse"),
                          lang_get_string("external-edit", "Browse executable"), [dialog, program] {
                              clv_dialog_read_file_sel(dialog, program,
                                                       lang_get_string("external-edit", "Browse executable"),
                                                       nullptr, nullptr, {}, false);
                          });
    clv_dialog_add_entry(dialog, nullptr, lang_get_string("external-edit", "Variable prefix"));
    clv_dialog_add_entry(dialog, nullptr, lang_get_string("external-edit", "Image file name"));
    add_line();

    clv_dialog_set_default_button(clv_dialog_add_button(
        dialog, nullptr, lang_get_string("external-edit", "_Ok"), lang_get_string("external-edit", "Ok"),
        [dialog] { clv_dialog_quit(dialog, 0); }));
    clv_dialog_add_button(dialog, nullptr, lang_get_string("external-edit", "_Cancel"),
                          lang_get_string("external-edit", "Close this window"),
                          [dialog] { clv_dialog_quit(dialog, 1); });
    return dialog;
}
