/*
 * Drives the page of image formats and the editor of a single format through their real widgets,
 * then looks at the files of the job. The fixture makes a job, hands the page its variables and
 * the finalize configuration, and loads it. Both objects are shared with the page, so tests can
 * see what it changes in them. Names and options reach the files on clv_image_files_save(), and
 * job_names_write() turns the saved files into the script. Dialogs are answered by a user object,
 * which has to exist before the dialog opens.
 */
#include "jobs/clv_image_files.h"

#include "dialog/user.h"
#include "editors/clv_index_entry.h"
#include "job/custom_format.h"
#include "job/job_names.h"
#include "jobs/clv_custom_format.h"
#include "jobs/index_script.h"
#include "jobs_home.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace
{

// The page, with the files of a job.
class image_files_page : public jobs_home
{
protected:
    image_files_page()
    {
        // The files of the job have to be there before the page loads them at the end.
        job_make_begin(files, "default");
        clv_index_get_builtin_list(*variables);
        clv_index_get_predefined_list(*variables, KVN_ENV.path_scripte);
        gtk_container_add(GTK_CONTAINER(window), page);
        gtk_widget_show_all(window);
        clv_image_files_set_index_list(page, variables);
        clv_image_files_set_cfg_finalize(page, finalize);
        EXPECT_EQ(clv_image_files_load(page, files.path()), 0);
    }
    // The window owns the page, so destroying it destroys both.
    ~image_files_page() override { gtk_widget_destroy(window); }

    GtkWidget *row(const char *format) const { return gtk_widget_get_parent(find_label(page, format)); }
    // A row is the parent of the format's label. at(0) throws if the row has no such widget, which
    // ends the test instead of passing on a bad pointer.
    GtkWidget *in_row(const char *format, GType type) const { return find_all(row(format), type).at(0); }
    void name(const char *format, const char *text) const
    {
        clv_index_entry_set_text(in_row(format, clv_index_entry_get_type()), text);
    }
    void toggle(const char *format) const
    {
        // A click flips the box, so the result depends on the state it had.
        gtk_button_clicked(GTK_BUTTON(in_row(format, GTK_TYPE_CHECK_BUTTON)));
    }
    void click(const char *format, const char *button) const
    {
        gtk_button_clicked(GTK_BUTTON(find_button(row(format), button)));
    }
    // Among the options that are open.
    GtkComboBox *option(const char *caption) const
    {
        // Several formats can have an option with the same caption. Only a mapped label counts, so
        // the format's Options have to be opened first.
        GtkWidget *const label = find_widget(page, [caption](GtkWidget *one) {
            return GTK_IS_LABEL(one) && gtk_widget_get_mapped(one) &&
                   !strcmp(gtk_label_get_text(GTK_LABEL(one)), caption);
        });
        return GTK_COMBO_BOX(find_all(gtk_widget_get_parent(label), GTK_TYPE_COMBO_BOX).at(0));
    }
    // Reads from disk and therefore shows the last save, not what the widgets hold now.
    std::string text(const char *file) const { return read_text(files.file(file)); }

    job_files files;
    std::shared_ptr<clv_index_list> variables = std::make_shared<clv_index_list>();
    std::shared_ptr<kvn_cfg> finalize = kvn_cfg_from_mem("");
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *page = clv_image_files_new();
};

} // namespace

TEST_F(image_files_page, what_is_chosen_reaches_the_job)
{
    // A copy of title_pdf under another function name gives the meta data option a second choice.
    clv_index_entry own = *index_list_search_entry_by_id(*variables, "title_pdf", ~0u);
    own.func = "own_set";
    // The page is loaded already, but it shares this list and offers the new set once the options
    // open.
    variables->push_back(own);
    toggle("PDF Filename");
    name("PDF Filename", "single/%s(job_name)-%03d(page_number)");
    click("PDF Filename", "Options");
    gtk_combo_box_set_active(option("Compression"), 1);
    gtk_combo_box_set_active(option("Meta data"), 1);
    // Nothing is chosen here, yet the saved parameters must contain tesseract_language_1.
    click("Searchable Single Page PDF", "Options");
    EXPECT_EQ(clv_image_files_check_error(page), "");
    ASSERT_EQ(clv_image_files_save(page, files.path()), 0);
    EXPECT_THAT(text("image-names-parameter"), HasSubstr("tesseract_language_1"));
    EXPECT_THAT(text("image-names"), HasSubstr("single/%s(job_name)-%03d(page_number)"));
    EXPECT_THAT(text("image-names-parameter"), HasSubstr("single_page_pdf_compr   \"yes\""));
    // Entry 1 of the meta data is the copy made above, stored by its function name.
    EXPECT_EQ(kvn_cfg_id_get_str(finalize->root, "Finalize.MetaDataSet", ""), "own_set");
    EXPECT_EQ(job_names_write(files.path(), index_script_read(files.path())), "");

    // Loading again replaces the state of the widgets with what was saved, so the checks below
    // prove the round trip.
    ASSERT_EQ(clv_image_files_load(page, files.path()), 0);
    EXPECT_TRUE(
        gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(in_row("PDF Filename", GTK_TYPE_CHECK_BUTTON))));
    click("PDF Filename", "Options");
    EXPECT_EQ(gtk_combo_box_get_active(option("Compression")), 1);
    EXPECT_EQ(gtk_combo_box_get_active(option("Meta data")), 1);
}

TEST_F(image_files_page, an_option_can_change_the_names_that_a_format_gives)
{
    // The option has two values, and each brings code that appends its own ending to plain_name.
    // Right stands first in the file, but left is the default.
    home.file("formats/plain.image-format", R"(version=1
group "ImageFormats" {
  group "plain" {
    string prefix "plain"
    string label_text "Plain"
    string par_scr
      "item cfg_combo {\n  label = \"Side\"; var = \"plain_side\"; typ = \"string\"; default_value = \"left\";\n"
      "  item cfg_combo_entry { label = \"Right\"; value = \"right\"; code = \"strcat(plain_name, right_);\"; }\n"
      "  item cfg_combo_entry { label = \"Left\"; value = \"left\"; code = \"strcat(plain_name, left_);\"; }\n}\n"
  }
}
)");
    // The page was loaded before this format existed, so it has to load again to show it.
    ASSERT_EQ(clv_image_files_load(page, files.path()), 0);
    const auto texts = [this] {
        // The error text is ignored on purpose, as index-strings is written all the same and is
        // all that counts here.
        job_names_write(files.path(),
                        index_script_read(files.path())); // nobody has declared left_ and right_
        return text("index-strings");
    };
    // Only the code of the chosen value may get into the script, here that of the default.
    EXPECT_THAT(texts(), AllOf(HasSubstr("left_"), Not(HasSubstr("right_"))));
    click("Plain", "Options");
    // Entry 0 is Right, following the order in the file.
    gtk_combo_box_set_active(option("Side"), 0);
    ASSERT_EQ(clv_image_files_save(page, files.path()), 0);
    EXPECT_THAT(texts(), AllOf(HasSubstr("right_"), Not(HasSubstr("left_"))));
}

TEST_F(image_files_page, an_error_names_its_field)
{
    name("TIF Filename", "%s(no_such_variable)");
    EXPECT_THAT(clv_image_files_check_error(page), HasSubstr("TIF Filename: "));
    // The field itself is marked with an icon, besides the message.
    EXPECT_TRUE(gtk_entry_get_icon_stock(GTK_ENTRY(in_row("TIF Filename", clv_index_entry_get_type())),
                                         GTK_ENTRY_ICON_SECONDARY));
    // A valid name must clear the error without a reload.
    name("TIF Filename", "%s(job_name)");
    EXPECT_EQ(clv_image_files_check_error(page), "");
}

TEST_F(image_files_page, formats_are_copied_and_edited_without_losing_choices)
{
    // Not saved, so this name lives only in its widget. It must still be there after the rows
    // change for the copy and for the edit.
    name("TIF Filename", "scans/%04d(page_number)");
    {
        // Answers the question that comes up during the click. The block ends its life before the
        // editor opens, which needs other answers.
        const user agrees(
            [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes"))); });
        click("Export File Name", "Duplicate");
    }
    EXPECT_TRUE(std::filesystem::exists(files.file("image-formats/shipyard_02.image-format")));
    // The copy gets a label of its own, while its file has a numbered name in the job's folder.
    ASSERT_TRUE(find_label(page, "Copy of Export File Name"));
    {
        const user edits([](GtkWidget *editor) {
            clv_custom_format_set_par(editor, "custom_format_label", "Web");
            clv_custom_format_set_par(editor, "image_file_name", "web/%04d(page_number)");
            gtk_button_clicked(GTK_BUTTON(find_button(editor, "Save")));
        });
        click("Copy of Export File Name", "Edit Format");
    }
    // The row takes the new label as soon as the editor has saved.
    ASSERT_TRUE(find_label(page, "Web"));
    EXPECT_EQ(clv_index_entry_get_text(in_row("Web", clv_index_entry_get_type())), "web/%04d(page_number)");
    EXPECT_EQ(clv_index_entry_get_text(in_row("TIF Filename", clv_index_entry_get_type())),
              "scans/%04d(page_number)");
    EXPECT_TRUE(index_list_search_entry_by_id(*variables, "shipyard_02_full_path", ~0u)) << "for other pages";
    toggle("Web");
    ASSERT_EQ(clv_image_files_save(page, files.path()), 0);
    EXPECT_EQ(job_names_write(files.path(), index_script_read(files.path())), "");
}

TEST_F(image_files_page, a_format_keeps_what_its_window_does_not_offer)
{
    for (const char *const own : {"fileformat:png", "fileformat:copy", "xmp_marker:True", "exif_make:Our own",
                                  "profile:of a colleague.icc"}) {
        const std::string file = files.file("image-formats/older.image-format");
        // Writes the file anew in each round, so it holds just the one setting under test.
        ASSERT_EQ(custom_magick_save_format(file.c_str(), {.settings = own, .prefix = "older"}), 0);
        GtkWidget *const editor = clv_custom_format_new(
            {.job_path = files.path(), .file = "older.image-format", .location = FORMAT_JOB, .sources = {}});
        const user saves([](GtkWidget *dialog) {
            clv_custom_format_set_par(dialog, "custom_format_label", "Renamed");
            gtk_button_clicked(GTK_BUTTON(find_button(dialog, "Save")));
        });
        EXPECT_EQ(clv_dialog_run_with_toplevel(editor, window, true), 0);
        // The new label proves that the file was written, and the setting that nothing was lost in
        // doing so.
        EXPECT_THAT(read_text(file), AllOf(HasSubstr("Renamed"), HasSubstr(own)));
    }
}

TEST_F(image_files_page, a_format_is_saved_without_errors_or_not_at_all)
{
    GtkWidget *const editor = clv_custom_format_new(
        {.job_path = files.path(), .file = "new.image-format", .location = FORMAT_JOB, .sources = {}});
    // Gives the editor the variables it needs to tell %s(job_name) from an unknown name.
    clv_custom_format_set_index_list(editor, variables);
    // The checks run inside the open dialog, since the call at the end of the test returns only
    // when it is closed.
    const user types([&](GtkWidget *) {
        // Settings add up: whatever an earlier call has set stays in the editor for the next one.
        // The answer is whether Save can be pressed.
        const auto can_save = [&](std::initializer_list<std::pair<const char *, const char *>> settings) {
            for (const auto &[name, value] : settings)
                clv_custom_format_set_par(editor, name, value);
            return gtk_widget_is_sensitive(find_button(editor, "Save")) != 0;
        };
        for (const char *const format : {"tiff", "pdf", "jpeg"})
            EXPECT_TRUE(can_save({{"fileformat", format},
                                  {"xmp_metadata", "on"},
                                  {"pdf_metadata", "on"},
                                  {"tiff_metadata", "on"},
                                  {"exif", "on"}}))
                << format;
        EXPECT_FALSE(can_save({{"insert_text", "on"}, {"insert_text_text", "%s(nobody_knows)"}}));
        // Valid values in other fields don't help while the inserted text is still wrong.
        EXPECT_FALSE(can_save({{"jpeg_quality", "80"}, {"image_file_name", "%s(job_name)"}}));
        // A text that is switched off is not checked, although the wrong one is still in its
        // field.
        EXPECT_TRUE(can_save({{"insert_text", "off"}}));
        // Switching it on again brings the old error back, until the next line replaces the text.
        EXPECT_FALSE(can_save({{"insert_text", "on"}}));
        EXPECT_TRUE(can_save({{"insert_text_text", "%s(job_name)"}}));
        clv_dialog_quit(editor, 1);
    });
    clv_dialog_run_with_toplevel(editor, window, true);
}

TEST_F(image_files_page, a_format_that_cannot_be_saved_stays_open)
{
    // A directory with the name of the file makes writing it fail.
    std::filesystem::create_directory(files.file("image-formats/broken.image-format"));
    GtkWidget *const editor = clv_custom_format_new(
        {.job_path = files.path(), .file = "broken.image-format", .location = FORMAT_JOB, .sources = {}});
    bool was_open = false;
    const user saves([&](GtkWidget *) {
        // Closes the error message that the click on Save brings up; without it the click would
        // wait for an answer.
        const user reads([](GtkWidget *message) { gtk_widget_destroy(message); });
        gtk_button_clicked(GTK_BUTTON(find_button(editor, "Save")));
        // Read before the dialog is told to quit, as it would say nothing afterwards.
        was_open = gtk_widget_get_visible(editor);
        clv_dialog_quit(editor, 1);
    });
    // The 1 comes from clv_dialog_quit() above. A save that succeeds would have ended the dialog
    // with 0.
    EXPECT_EQ(clv_dialog_run_with_toplevel(editor, window, true), 1);
    EXPECT_TRUE(was_open);
}
