/*
 * Wraps a mask combo as an editor for a setting whose value is the name of a mask. Text goes
 * straight to the combo and comes straight from it, so nothing has to be kept in step.
 */
#include "masks/clv_mask_combo.h"
#include "settings/set_editor_class.h"

namespace
{

struct clv_set_mask_combo {
    explicit clv_set_mask_combo(GtkWidget *self)
    {
        gtk_box_pack_start(GTK_BOX(self), combo, TRUE, TRUE, 0);
        gtk_widget_show(combo);
        // Passed on under the editor's own name, because listeners connect to the editor and don't
        // know the combo inside.
        on_signal(combo, "changed", [self] { g_signal_emit_by_name(self, "changed"); });
    }
    GtkWidget *combo = clv_mask_combo_new();
};

GtkWidget *combo_of(GtkWidget *self) { return members<clv_set_mask_combo>(self).combo; }

constexpr set_functions FUNCTIONS = {
    .set_text = [](GtkWidget *self, const char *text) { clv_mask_combo_set_name(combo_of(self), text); },
    .get_text = [](GtkWidget *self) { return clv_mask_combo_get_name(combo_of(self)); },
};

} // namespace

GtkWidget *clv_set_mask_combo_new()
{
    static const GType type =
        set_editor_class<clv_set_mask_combo>("ClvSetMaskCombo", GTK_TYPE_HBOX, FUNCTIONS);
    return widget_new(type);
}

void clv_set_mask_combo_set_typ(GtkWidget *editor, int typ) { clv_mask_combo_set_typ(combo_of(editor), typ); }

void clv_set_mask_combo_refresh(GtkWidget *editor) { clv_mask_combo_refresh(combo_of(editor)); }
