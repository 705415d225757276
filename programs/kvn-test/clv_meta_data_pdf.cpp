/*
 * Edits one meta_data_pdf in a column of entries. The member set stands between the widgets and
 * the file: saving collects the entries into it and writes it, reading fills it and then the
 * entries. The functions for the widget share their names with those for the set alone, and the
 * type of the first argument decides which one is called.
 */
#include "clv_meta_data_pdf.h"

#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "editors/clv_index_entry.h"
#include "foundation/lang.h"

namespace
{

struct clv_meta_data_pdf {
    explicit clv_meta_data_pdf(GtkWidget *self);
    int tell(int error, const std::string &path) const;

    GtkWidget *self, *function, *label;
    std::array<GtkWidget *, META_DATA_TEXTS> texts = {}; // null: it has no row
    meta_data_pdf set;
};

clv_meta_data_pdf::clv_meta_data_pdf(GtkWidget *its_self) : self(its_self)
{
    function = clv_box_add_widget(self, lang_get_string("function-edit", "Function name"), gtk_entry_new());
    // The limit counts characters, not bytes.
    gtk_entry_set_max_length(GTK_ENTRY(function), 256);
    label = clv_box_add_widget(self, lang_get_string("function-edit", "Function prompt"), gtk_entry_new());
    gtk_box_pack_start(GTK_BOX(self), gtk_hseparator_new(), FALSE, FALSE, 4);
    const std::pair<meta_data_text, const char *> rows[] = {
        {META_DATA_AUTHOR, lang_get_string("meta-data-pdf", "Author")},
        {META_DATA_TITLE, lang_get_string("meta-data-pdf", "Title")},
        {META_DATA_SUBJECT, lang_get_string("meta-data-pdf", "Subject")},
        {META_DATA_RIGHTS, lang_get_string("meta-data-pdf", "Rights")},
        {META_DATA_KEYWORDS, lang_get_string("meta-data-pdf", "Keywords")},
        {META_DATA_WEBSTATEMENT, lang_get_string("meta-data-pdf", "Webstatement")},
        {META_DATA_DESCRIPTION, lang_get_string("meta-data-pdf", "Description")}};
    // The array texts is indexed by meta_data_text, so the rows may stand in any order. An index
    // without a row stays null and is skipped when reading and saving; its text in set is then
    // passed on as it was read.
    for (const auto &[text, caption] : rows) {
        texts[text] = clv_box_add_index_entry(self, caption, INDEX_ENTRY_CHECK);
        clv_index_entry_set_text(texts[text], set.text[text].c_str());
    }
}

int clv_meta_data_pdf::tell(int error, const std::string &path) const
{
    // Zero passes through without a message, so a caller can wrap a call in this and return its
    // answer.
    if (error)
        clv_status_msg(self, icon_get("dlg_error"),
                       (lang_get_string("function-edit", "ERROR open") + (" " + path)).c_str());
    return error;
}

clv_meta_data_pdf &self_of(GtkWidget *editor) { return members<clv_meta_data_pdf>(editor); }

} // namespace

GType clv_meta_data_pdf_get_type()
{
    static const GType type = widget_class<clv_meta_data_pdf>("ClvMetaDataPdf", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_meta_data_pdf_new() { return widget_new(clv_meta_data_pdf_get_type()); }

int clv_meta_data_pdf_save(GtkWidget *editor, const std::string &path)
{
    clv_meta_data_pdf &self = self_of(editor);
    // The entries are copied into set before the file is written, so set has the new texts even if
    // writing fails.
    self.set.function = gtk_entry_get_text(GTK_ENTRY(self.function));
    self.set.label = gtk_entry_get_text(GTK_ENTRY(self.label));
    for (size_t i = 0; i < self.texts.size(); ++i)
        if (self.texts[i])
            self.set.text[i] = clv_index_entry_get_text(self.texts[i]);
    return self.tell(clv_meta_data_pdf_save(self.set, path), path);
}

int clv_meta_data_pdf_read(GtkWidget *editor, const std::string &path, const std::string &name)
{
    clv_meta_data_pdf &self = self_of(editor);
    // Any failure becomes 1, and the entries keep what they showed before.
    if (clv_meta_data_pdf_read(self.set, path, name) != 0)
        return self.tell(1, path);
    gtk_entry_set_text(GTK_ENTRY(self.function), self.set.function.c_str());
    gtk_entry_set_text(GTK_ENTRY(self.label), self.set.label.c_str());
    for (size_t i = 0; i < self.texts.size(); ++i)
        if (self.texts[i])
            clv_index_entry_set_text(self.texts[i], self.set.text[i].c_str());
    return 0;
}
