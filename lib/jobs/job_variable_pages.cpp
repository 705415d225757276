/*
 * Passes the steps of the job window on to three widgets: the fields of the job, the fields of a
 * page, and the functions. All three work on the same draft, whose variables and path are fetched
 * anew at each call. The draft is held by reference and must outlive this object; the widgets
 * learn of new variables only through use_variables().
 */
#include "jobs/job_variable_pages.h"

#include "editors/clv_function.h"
#include "jobs/clv_index.h"

job_variable_pages::job_variable_pages(const job_page_host &host)
    : job_index(clv_index_new(INDEX_JOB)),
      page_index(clv_index_new(INDEX_PAGE)),
      functions(clv_function_new()),
      draft_(host.draft)
{
    for (GtkWidget *const fields : {job_index, page_index})
        clv_index_set_dialog(fields, host.dialog);
    clv_function_set_dialog(functions, host.dialog);
    on_signal(functions, "function-index-test", host.test_names);
}

void job_variable_pages::clear() const
{
    for (GtkWidget *const fields : {job_index, page_index})
        clv_index_clr(fields);
    clv_function_clr(functions);
}

void job_variable_pages::use_variables() const
{
    for (GtkWidget *const fields : {job_index, page_index})
        clv_index_set_index_list(fields, draft_.variables);
    clv_function_set_index_list(functions, draft_.variables);
}

void job_variable_pages::read() const
{
    for (GtkWidget *const fields : {job_index, page_index})
        clv_index_read_templ_file(fields, draft_.files.path());
    clv_function_read_file(functions, draft_.files.path(), false);
}

bool job_variable_pages::has_new_fields() const
{
    // One answer for both widgets, because write_fields() writes them together.
    return clv_index_is_changed(job_index) || clv_index_is_changed(page_index);
}

bool job_variable_pages::has_new_functions() const { return clv_function_is_changed(functions); }

bool job_variable_pages::write_fields() const
{
    // Stops at the first failure: if the job fields fail, the page fields are not written. If the
    // page fields fail, the job fields are already in the draft.
    return clv_index_write_templ_file(job_index, draft_.files.path()) &&
           clv_index_write_templ_file(page_index, draft_.files.path());
}

bool job_variable_pages::write_functions() const
{
    return clv_function_write_file(functions, draft_.files.path());
}

void job_variable_pages::renew_use() const
{
    for (GtkWidget *const fields : {job_index, page_index})
        clv_index_renew_use(fields, draft_.files.path());
    clv_function_renew_use(functions, draft_.files.path());
}
