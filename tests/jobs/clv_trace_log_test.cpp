/*
 * Checks the page on which the trace log is set up, and how its texts are stored. The first test
 * fills the GTK page, reads back which fields can be edited and provokes an error; the second
 * writes the settings into a folder that already has index-strings and reads both back.
 */
#include "jobs/clv_trace_log.h"

#include "dialog/user.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::StartsWith;

namespace
{

// The caption's label and its widget share a parent, so the first widget of the wanted type below
// that parent is the one meant.
GtkWidget *field(GtkWidget *page, const char *caption, GType type = GTK_TYPE_ENTRY)
{
    return find_all(gtk_widget_get_parent(find_label(page, caption)), type).at(0);
}

} // namespace

TEST(clv_trace_log, only_what_is_written_can_be_changed)
{
    GtkWidget *const page = clv_trace_log_new();
    // Takes over the floating reference, so that the page lives without a parent until the unref
    // at the end.
    g_object_ref_sink(page);
    const auto list = std::make_shared<clv_index_list>();
    clv_index_get_builtin_list(*list);
    clv_trace_log_set_index_list(page, list);
    EXPECT_EQ(clv_trace_log_check_error(page), "");
    const auto can_edit = [page](const char *caption) {
        return gtk_widget_get_sensitive(field(page, caption));
    };
    EXPECT_FALSE(can_edit("Trace log path"));

    trace_log log;
    log.on = true;
    log.text[TRACE_LOG_ENTRY] = "%s(image_name)";
    clv_trace_log_set(page, log);
    EXPECT_TRUE(can_edit("Trace log path"));
    EXPECT_FALSE(can_edit("Trace log entry prefix"));
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(field(page, "Trace entry postfix/prefix every")), 1);
    EXPECT_TRUE(can_edit("Trace log entry prefix"));
    EXPECT_EQ(clv_trace_log_get(page).entry_schema, 1);
    EXPECT_EQ(clv_trace_log_get(page).text, log.text);

    gtk_entry_set_text(GTK_ENTRY(field(page, "Trace log path")), "%s(nowhere)");
    EXPECT_THAT(clv_trace_log_check_error(page), StartsWith("Trace log path:"));
    g_object_unref(page);
}

TEST(clv_trace_log, is_kept_beside_the_other_texts_of_the_job)
{
    const temp_folder folder;
    clv_index_list other, list;
    job_text_add_number(other, "__var_text_file_on__", 1);
    ASSERT_EQ(job_text_write(folder.path(), other), 0);
    trace_log log;
    for (const char *file : {"first.idx", "%s(job_name).log"}) {
        log.text[TRACE_LOG_FILE] = file;
        // The same list is filled twice, so the second file name must replace the first, while the
        // number written before by the other list has to survive both writes.
        clv_trace_log_get_function_list(log, list);
        ASSERT_EQ(job_text_write(folder.path(), list), 0);
    }
    const auto strings = kvn_cfg_read((folder / "index-strings").c_str());
    EXPECT_EQ(clv_trace_log_read_index_strings(*strings).text, log.text);
    EXPECT_EQ(job_text_read_number(*strings, "__var_text_file_on__"), 1);
}
