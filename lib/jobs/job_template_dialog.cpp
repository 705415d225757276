/*
 * Lets the user name a template and saves a copy of a job's files under that name. The index of
 * the copy is loaded into the dialog before it runs and written back from it only after it was
 * confirmed.
 */
#include "jobs/job_template_dialog.h"

#include "config/kvn_env.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "platform/replace_file.h"
#include "windows/clv_file_name_select.h"

std::string job_template_ask_name(GtkWidget *parent, const job_files &copy, const std::string &name,
                                  const std::string &info)
{
    job_make_set_values(copy, {{"job_name", ""}}); // each job gets its own
    const auto index = kvn_cfg_new(copy.file("job-index").c_str(), LOCK_MODE_NONE);
    GtkWidget *const dialog = clv_file_name_select_new();
    clv_dialog_set_title(dialog, lang_get_string("job", "Create Job template"));
    clv_file_name_select_set_path(dialog, KVN_ENV.path_drx_job_templates.c_str());
    clv_file_name_select_set_name(dialog, name.c_str());
    clv_file_name_select_set_script(dialog, copy.file("job-index-script").c_str());
    clv_file_name_select_get_cfg(dialog, index);
    clv_file_name_select_set_short_comment(dialog, info.c_str());
    clv_dialog_set_changed(dialog, false); // by the user: only that is a reason to ask
    std::string chosen;
    if (clv_dialog_run_with_toplevel(dialog, parent, false) == 0) {
        // Lives to the end of this block, so it covers both the index and the saving of the job
        // file.
        const replace_unsynced working_copy;
        chosen = clv_file_name_select_get_name(dialog);
        clv_file_name_select_set_cfg(dialog, index);
        // A failed save clears the name, so the caller sees the same empty result as after a
        // cancelled dialog.
        if (clv_file_name_select_save_job_file(dialog, copy.path().c_str(), chosen.c_str(), false) != 0)
            chosen.clear();
    }
    gtk_widget_destroy(dialog);
    return chosen;
}

std::string job_template_saved_text(const std::string &name)
{
    return clv_strdup_printf(lang_get_string_fmt("job", "The template %s is saved."),
                             clv_str_valid(name).c_str());
}
