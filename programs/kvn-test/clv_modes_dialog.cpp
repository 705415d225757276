/*
 * Puts a modes editor into a dialog with Save and Cancel. Edits mark the dialog as changed, Save
 * has the editor write them, and clv_modes_dialog_set_modes_file() tells the editor which file to
 * use.
 */
#include "clv_modes_dialog.h"

#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "user-windows/clv_modes.h"

namespace
{

struct clv_modes_dialog {
    // The callback captures only self, because modes is still being built when the callback is
    // made.
    explicit clv_modes_dialog(GtkWidget *self)
        : modes(clv_modes_new([self] { clv_dialog_set_changed(self, true); }))
    {
        clv_dialog_set_title(self, lang_get_string("dialog-template", "Dialog Template"));
        gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
        gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), modes, TRUE, TRUE, 0);
        gtk_widget_show(modes);
        // The dialog ends with 0 only if the modes were written; otherwise it stays open with the
        // edits in place.
        const auto save = [this, self] {
            if (clv_modes_write_modes(modes))
                clv_dialog_quit(self, 0);
        };
        clv_dialog_set_default_button(clv_dialog_add_button(self, nullptr,
                                                            lang_get_string("dialog-template", "_Save"),
                                                            lang_get_string("dialog-template", "Ok"), save));
        clv_dialog_add_button(self, nullptr, lang_get_string("dialog-template", "_Cancel"),
                              lang_get_string("dialog-template", "Close this window"),
                              [self] { clv_dialog_cancel(self); });
    }
    GtkWidget *const modes;
};

} // namespace

GtkWidget *clv_modes_dialog_new()
{
    static const GType type = widget_class<clv_modes_dialog>("ClvModesDialog", clv_dialog_get_type());
    return widget_new(type);
}

// Returns the editor's own answer; the first of its two files is passed as null.
bool clv_modes_dialog_set_modes_file(GtkWidget *dialog, const char *file)
{
    return clv_modes_set_files(members<clv_modes_dialog>(dialog).modes, nullptr, file);
}
