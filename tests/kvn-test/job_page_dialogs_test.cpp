/*
 * Fills in job page dialogs by their visible captions and reads the results back. A set saved by
 * one editor is read by a second one, so the values must have gone through the file.
 */
#include "clv_date_edit.h"
#include "clv_meta_data_pdf.h"
#include "dialog/user.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

namespace
{

// Searches the container around the caption's label and takes the first widget of the type; at(0)
// throws if there is none.
GtkWidget *field(GtkWidget *page, const char *caption, GType type = GTK_TYPE_ENTRY)
{
    return find_all(gtk_widget_get_parent(find_label(page, caption)), type).at(0);
}

} // namespace

TEST(clv_meta_data_pdf, a_set_comes_back_from_its_file)
{
    const temp_folder folder;
    GtkWidget *const editor = clv_meta_data_pdf_new(), *const other = clv_meta_data_pdf_new();
    gtk_entry_set_text(GTK_ENTRY(field(editor, "Function name")), "deeds");
    gtk_entry_set_text(GTK_ENTRY(field(editor, "Author")), "City \"archive\"");
    EXPECT_EQ(clv_meta_data_pdf_save(editor, folder / "sets"), 0);
    EXPECT_EQ(clv_meta_data_pdf_read(other, folder / "sets", "deeds"), 0);
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(field(other, "Author"))), "City \"archive\"");
    for (GtkWidget *widget : {editor, other}) {
        // These editors were never put into a container, so the floating reference is claimed
        // first and then dropped, which frees them.
        g_object_ref_sink(widget);
        g_object_unref(widget);
    }
}

TEST(clv_date_edit, the_variable_becomes_a_name_while_it_is_typed)
{
    GtkWidget *const dialog = clv_date_edit_new();
    GtkEditable *const variable = GTK_EDITABLE(field(dialog, "Variable"));
    int position = 0;
    for (const char *key : {"1", "s", "t"})
        gtk_editable_insert_text(variable, key, 1, &position);
    EXPECT_STREQ(gtk_entry_get_text(GTK_ENTRY(variable)), clv_index_trim_var("1st").c_str());
    gtk_widget_destroy(dialog);
}
