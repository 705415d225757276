/*
 * Shows the browsers for jobs and for templates over a home folder with real files and checks how
 * their tables react. The state of a job is changed by marker files in the finalize folder, and
 * the tests then turn the main loop until the table has the expected number of rows. show() has to
 * come before any look at the rows, because it finds the table. Each test destroys its browser
 * itself.
 */
#include "jobs/clv_job_browser.h"

#include "dialog/user.h"
#include "finalize/finalize_marker.h"
#include "job/job_template.h"
#include "jobs/clv_job_templ_browser.h"
#include "jobs_home.h"

namespace
{

// Searches depth first and starts with the widget itself. Gives null when nothing of the type is
// in there.
GtkWidget *find(GtkWidget *widget, GType type)
{
    if (G_TYPE_CHECK_INSTANCE_TYPE(widget, type))
        return widget;
    GtkWidget *found = nullptr;
    if (GTK_IS_CONTAINER(widget)) {
        // GTK hands out a new list here: its cells must be freed, but the widgets in it still
        // belong to the container.
        GList *children = gtk_container_get_children(GTK_CONTAINER(widget));
        for (GList *child = children; child && !found; child = child->next)
            found = find(GTK_WIDGET(child->data), type);
        g_list_free(children);
    }
    return found;
}

} // namespace

class clv_job_browser : public jobs_home
{
protected:
    // The policy decides which jobs are listed, so it is set before the browser appears.
    void show(unsigned policy)
    {
        clv_job_browser_set_policy(browser, policy);
        gtk_widget_show(browser);
        table = GTK_TREE_VIEW(find(browser, GTK_TYPE_TREE_VIEW));
    }
    int rows() const { return gtk_tree_model_iter_n_children(gtk_tree_view_get_model(table), nullptr); }
    // Rows come and go through the main loop, so the loop is turned here without blocking. An idle
    // round sleeps one millisecond, which makes 60000 rounds about a minute before it gives up.
    // The last comparison tells success from running out of time.
    bool wait_for_rows(int wanted) const
    {
        for (int i = 0; i < 60000 && rows() != wanted; ++i)
            if (!g_main_context_iteration(nullptr, FALSE))
                g_usleep(1000);
        return rows() == wanted;
    }
    // The file is empty: its name, made of the job's id and the marker, says it all.
    void mark(const job_place &job, const char *marker) const
    {
        home.file("finalize/" + job.id + marker, "");
    }

    GtkWidget *browser = clv_job_browser_new();
    GtkTreeView *table = nullptr;
};

TEST_F(clv_job_browser, opens_the_newest_job_with_return)
{
    make("default", "older");
    const job_place newest = make("default", "newest");
    mark(newest, ".finalize-ready");
    show(JOB_BROWSER_OPEN_ONE);
    ASSERT_TRUE(wait_for_rows(2));
    // The test only asks for the cursor and never sets it, so the browser must have put it on the
    // newest job. The path is a copy that the caller frees.
    GtkTreePath *path = nullptr;
    gtk_tree_view_get_cursor(table, &path, nullptr);
    ASSERT_TRUE(path);
    gtk_tree_view_row_activated(table, path, gtk_tree_view_get_column(table, 0));
    gtk_tree_path_free(path);
    EXPECT_EQ(clv_job_browser_get_job_file(browser), newest.pointer);
    EXPECT_EQ(finalize_get_status(newest.id), FINALIZE_STATUS_READY) << "nothing has changed yet";
    gtk_widget_destroy(browser);
}

TEST_F(clv_job_browser, opens_the_first_job_found_with_return)
{
    const job_place wanted = make("default", "Harbour");
    make("default", "newest");
    show(JOB_BROWSER_OPEN_ONE);
    ASSERT_TRUE(wait_for_rows(2));
    GtkWidget *const search = find(browser, GTK_TYPE_ENTRY);
    // The search ignores case, and "Harbour" must win although another job is newer.
    gtk_entry_set_text(GTK_ENTRY(search), "harb");
    gtk_widget_activate(search);
    EXPECT_EQ(clv_job_browser_get_job_file(browser), wanted.pointer);
    gtk_widget_destroy(browser);
}

// Else a second "Delete" would hit the newest job.
TEST_F(clv_job_browser, selects_no_other_job_when_one_has_gone)
{
    make("default", "a");
    const job_place b = make("default", "b"), c = make("default", "c");
    show(JOB_BROWSER_OPEN_ONE);
    ASSERT_TRUE(wait_for_rows(3));
    GtkTreeSelection *const selection = gtk_tree_view_get_selection(table);
    // The selected row is that of "c", the newest, which is the first to go.
    EXPECT_EQ(gtk_tree_selection_count_selected_rows(selection), 1);
    mark(c, ".finalize-deleted");
    ASSERT_TRUE(wait_for_rows(2));
    // "b" is the newest of those left, so a selection that had moved on would sit there. In the
    // end nothing may be selected.
    mark(b, ".finalize-deleted");
    ASSERT_TRUE(wait_for_rows(1));
    EXPECT_EQ(gtk_tree_selection_count_selected_rows(selection), 0);
    gtk_widget_destroy(browser);
}

// The table must follow the markers while it is open: one row, two when the other job is ready,
// and one again after the change from ready to deleted.
TEST_F(clv_job_browser, follows_what_finalize_does)
{
    const job_place one = make("default", "one"), other = make("default", "other");
    mark(one, ".finalize-ready");
    show(JOB_BROWSER_DELETE_SEVERAL);
    EXPECT_TRUE(wait_for_rows(1)); // only what is finalized may be deleted by the dozen
    mark(other, ".finalize-ready");
    EXPECT_TRUE(wait_for_rows(2));
    ASSERT_EQ(finalize_marker_change(one.id, MARKER_READY, MARKER_DELETED), 0);
    EXPECT_TRUE(wait_for_rows(1));
    gtk_widget_destroy(browser);
}

class clv_job_templ_browser : public jobs_home
{
};

TEST_F(clv_job_templ_browser, removes_only_what_is_selected_and_brings_it_back)
{
    GtkWidget *const browser = clv_job_templ_browser_new();
    clv_job_templ_browser_set_templ_id(browser, "PDF");
    gtk_widget_show(browser);
    GtkTreeSelection *const selection =
        gtk_tree_view_get_selection(GTK_TREE_VIEW(find(browser, GTK_TYPE_TREE_VIEW)));
    ASSERT_EQ(gtk_tree_selection_count_selected_rows(selection), 1);
    // place() gives the size of the list when the template is not in it. Hence 2 out of two means
    // gone, and anything below 3 means that it is back among the three.
    const std::string removed = "Number";
    const auto place = [&removed] { // the list is sorted as the user's language wants it
        const std::vector<job_template> all = job_template_list();
        return std::ranges::find(all, removed, &job_template::id) - all.begin();
    };
    GtkTreePath *const number = gtk_tree_path_new_from_indices(static_cast<int>(place()), -1);
    // "PDF" was selected up to now. Selecting "Number" has to replace it, or "Remove" would take
    // more than was asked for.
    gtk_tree_selection_select_path(selection, number);
    gtk_tree_path_free(number);
    {
        const user agrees(
            [](GtkWidget *question) { gtk_button_clicked(GTK_BUTTON(find_button(question, "Yes"))); });
        gtk_button_clicked(GTK_BUTTON(find_button(browser, "Remove")));
    }
    EXPECT_EQ(job_template_list().size(), 2);
    EXPECT_EQ(place(), 2);
    EXPECT_EQ(gtk_tree_selection_count_selected_rows(selection), 0);
    // Nobody is there to answer a question: undoing must work without one.
    gtk_button_clicked(GTK_BUTTON(find_button(browser, "Undo")));
    EXPECT_LT(place(), 3);
    gtk_widget_destroy(browser);
}
