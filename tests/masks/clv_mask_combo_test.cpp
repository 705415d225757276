/*
 * Follows one combo box through a job being opened, a mask being added and a change of the mask
 * type. Setting the type or the job path is followed by a refresh, which reads the rows again.
 */
#include "masks/clv_mask_combo.h"

#include "mask_job.h"
#include "masks/mask_file.h"
#include "script/script_module.h"

#include <gtest/gtest.h>

TEST(clv_mask_combo, keeps_the_choice_while_the_masks_of_the_job_change)
{
    const mask_job job;
    // Of these four names only Left and left become rows; upper and lower case make different
    // masks.
    for (const char *name : {"__ASK__", "__Current__", "Left", "left"})
        tool_misc_save_mask(job.path, name, "nop;", MASK_TOOL);
    GtkWidget *combo = clv_mask_combo_new();
    g_object_ref_sink(combo);
    const auto rows = [&] {
        return gtk_tree_model_iter_n_children(gtk_combo_box_get_model(GTK_COMBO_BOX(combo)), nullptr);
    };
    clv_mask_combo_set_typ(combo, MASK_TOOL);
    clv_mask_combo_refresh(combo);
    EXPECT_EQ(rows(), 0); // no job is open
    script_module_set_job_capture_path(job.path);
    clv_mask_combo_refresh(combo);
    EXPECT_EQ(rows(), 2);
    EXPECT_EQ(clv_mask_combo_get_name(combo), "");

    clv_mask_combo_set_name(combo, "left");
    // No mask is called LEFT, so the earlier choice stays.
    clv_mask_combo_set_name(combo, "LEFT");
    EXPECT_EQ(clv_mask_combo_get_name(combo), "left");
    // A refresh that emitted "changed" again from within this handler would call itself without
    // end.
    g_signal_connect(combo, "changed", G_CALLBACK(clv_mask_combo_refresh), nullptr); // once is enough
    tool_misc_save_mask(job.path, "Right", "nop;", MASK_TOOL);
    clv_mask_combo_refresh(combo);
    EXPECT_EQ(rows(), 3);
    // The rows are now Left, left and Right, so the choice is still row 1.
    EXPECT_EQ(gtk_combo_box_get_active(GTK_COMBO_BOX(combo)), 1);
    clv_mask_combo_set_typ(combo, MASK_MAIN);
    clv_mask_combo_refresh(combo);
    EXPECT_EQ(gtk_combo_box_get_active(GTK_COMBO_BOX(combo)), -1);
    // The other type has no such mask, so no row is active, yet the name is remembered.
    EXPECT_EQ(clv_mask_combo_get_name(combo), "left");
    gtk_widget_destroy(combo);
    g_object_unref(combo);
}
