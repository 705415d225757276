/*
 * Edits the image path and the three texts for text files, and checks them as one set. Typing in
 * an entry, toggling the check button or a new variable list leads to check(), which collects all
 * rows through get(), keeps one error per row, marks the entries and finally calls `changed`.
 * check_error() only looks at those kept errors, so it is as recent as the last check().
 */
#include "jobs/job_path_rows.h"

#include "dialog/dialog_rows.h"
#include "editors/clv_index_entry.h"
#include "editors/clv_index_list_panel.h"
#include "editors/clv_index_select.h"
#include "foundation/lang.h"

job_path_rows::job_path_rows()
{
    add(JOB_IMAGE_PATH, image_path, lang_get_string("common", "Image path"),
        lang_get_string("job", "Edit image path"));
    on_ = clv_box_add_check_button(text_files, lang_get_string("job", "Enable text files"));
    gtk_box_pack_start(GTK_BOX(text_files), gtk_hseparator_new(), FALSE, FALSE, 4);
    add(JOB_TEXT_PATH, text_files, lang_get_string("job", "Text file path"),
        lang_get_string("job", "Edit text file path"));
    add(JOB_TEXT_FILE, text_files, lang_get_string("job", "Text file name"),
        lang_get_string("job", "Edit text file name"));
    add(JOB_TEXT_ENTRY, text_files, lang_get_string("job", "Text file entry"),
        lang_get_string("job", "Edit text file entry"));
    test_ = clv_box_add_button(gtk_widget_get_parent(texts_[JOB_TEXT_ENTRY]), lang_get_string("job", "Test"),
                               lang_get_string("job", "Index test"), [this] {
                                   // Looked up at the click, so the owner can set `index_test`
                                   // after construction, or leave it empty.
                                   if (index_test)
                                       index_test();
                               });
    on_signal(on_, "toggled", [this] { check(); });
    // Has to come last: check() touches every entry, both kinds of buttons and `test_`. `changed`
    // is still empty here, so nobody is called.
    check();
}

void job_path_rows::add(job_path path, GtkWidget *box, const char *caption, const char *tooltip)
{
    GtkWidget *const entry = texts_[path] = clv_box_add_index_entry(
        box, caption, job_paths_get_field(path).path ? INDEX_ENTRY_PATH : INDEX_ENTRY_KEEP_BLANKS);
    edit_[path] = clv_box_add_button(
        gtk_widget_get_parent(entry), lang_get_string("job", "_Edit"), tooltip, [this, entry, path] {
            const bool is_folder = path == JOB_TEXT_PATH || path == JOB_IMAGE_PATH;
            // `variables_` is read at the click, so the editor offers the list set last, not the
            // one from construction.
            clv_index_select_edit(entry, variables_,
                                  INDEX_LIST_CHARS | (is_folder ? INDEX_LIST_DIRECTORY : 0),
                                  job_paths_get_field(path).wise & INDEX_FOR_ALL);
        });
    on_signal(entry, "changed", [this] { check(); });
}

// The naming script has the texts even when no text files are written: one with an error can be mended.
void job_path_rows::check()
{
    const job_paths paths = get();
    for (int i = 0; i < JOB_PATHS; ++i) {
        const auto path = static_cast<job_path>(i);
        errors_[path] = job_paths_check_error(paths, path, *variables_);
        // With text files off, a text file name without an error is greyed out, but one with an
        // error stays editable, and so does its button. The image path can be edited in either
        // case.
        const bool is_used = paths.text_files || path == JOB_IMAGE_PATH || !errors_[path].empty();
        clv_index_entry_set_error(texts_[path], errors_[path]);
        for (GtkWidget *widget : {texts_[path], edit_[path]})
            gtk_widget_set_sensitive(widget, is_used);
    }
    gtk_widget_set_sensitive(test_, paths.text_files);
    if (changed)
        changed();
}

void job_path_rows::set_index_list(std::shared_ptr<const clv_index_list> variables)
{
    variables_ = std::move(variables);
    check();
}

void job_path_rows::set(const job_paths &paths)
{
    // If this flips the button, GTK emits "toggled" at once, so check() and `changed` run while
    // the entries still hold their former texts.
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(on_), paths.text_files);
    for (size_t i = 0; i < JOB_PATHS; ++i)
        clv_index_entry_set_text(texts_[i], paths.text[i].c_str());
}

job_paths job_path_rows::get() const
{
    job_paths paths;
    paths.text_files = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(on_));
    for (size_t i = 0; i < JOB_PATHS; ++i)
        paths.text[i] = clv_index_entry_get_text(texts_[i]);
    return paths;
}

std::string job_path_rows::check_error() const
{
    // The errors lie in the order of `job_path`, so of several the one with the lowest value is
    // returned.
    for (const std::string &error : errors_)
        if (!error.empty())
            return error;
    return "";
}
