/*
 * Builds an OK/Cancel dialog in two steps: clv_dialog_script_new() makes it without an item, then
 * clv_dialog_script_set_file() packs the script's widget into its user area.
 */
#include "clv_dialog_script.h"

#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "script/clv_script.h"

namespace
{

void add(GtkWidget *dialog, GtkWidget *script)
{
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), script, TRUE, TRUE, 0);
    gtk_widget_show(script);
}

} // namespace

GtkWidget *clv_dialog_script_new()
{
    GtkWidget *dialog = widget_new(widget_subclass("ClvDialogScript", clv_dialog_get_type()));
    clv_dialog_set_title(dialog, lang_get_string("dialog-template", "Dialog Template"));
    clv_dialog_add_ok_cancel(dialog);
    return dialog;
}

// Each call packs one more item and removes none that came before.
void clv_dialog_script_set_file(GtkWidget *dialog, const char *root, const char *path)
{
    add(dialog, clv_script_from_file(path, nullptr, root, nullptr));
}

