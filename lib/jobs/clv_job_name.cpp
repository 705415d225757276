/*
 * Asks for the values of a new job in a dialog and makes jobs from a template in one step, with or
 * without that dialog. The dialog class works on the files of a job that are already in place: it
 * fills its forms from them when constructed, checks the name and folders at each change, and
 * writes back only when the user accepts. Counters are drawn last, after the forms are stored and
 * the files checked. The quick creation picks one of three ways to make the job and gathers their
 * errors in one place, so that a failure is told once.
 */
#include "jobs/clv_job_name.h"

#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/scrolled.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "jobs/clv_job_usr_var.h"
#include "jobs/job_check.h"
#include "jobs/job_directories.h"
#include "jobs/job_make.h"
#include "pages/clv_img_cmd.h"
#include "platform/replace_file.h"
#include "users/modes.h"

namespace
{

// Lives for one question. The files are held by reference and must outlive it; the widgets are
// made by the member initializers, before the constructor body packs them.
class job_name_dialog
{
public:
    job_name_dialog(const char *title, const job_files &files, const std::string &template_id, bool is_new)
        : files_(files), is_new_(is_new)
    {
        gtk_widget_set_name(dialog_, "ClvJobName");
        clv_dialog_set_title(dialog_, title);
        GtkWidget *const area = clv_dialog_get_user_area(dialog_);
        gtk_box_pack_start(GTK_BOX(area), scrolled_new(form_, 360), FALSE, TRUE, 4);
        gtk_box_pack_start(GTK_BOX(area), page_form_, FALSE, TRUE, 0);
        // Without this option start_ stays null, and load() and store() then leave
        // numbering_offset in job-index as it is.
        if (global_prop.numbering_offset_in_job_page)
            start_ = clv_dialog_add_spin_button(dialog_, nullptr, lang_get_string("job", "Numbering start"),
                                                1, -1000000, 1000000, 0);
        // Both folders need the right "Directorys"; in a portable setup the capture folder is
        // locked even with that right, while the finalize folder is not.
        for (GtkWidget *path : {capture_, finalize_}) {
            gtk_box_pack_start(GTK_BOX(area), path, FALSE, TRUE, 2);
            gtk_widget_set_sensitive(path, modes_check("Directorys") != 0 &&
                                               !(global_prop.portable && path == capture_));
        }
        gtk_widget_show_all(area);
        // The buttons end the run with 0 for Ok and 1 for Cancel, and ask() stores on 0 only.
        ok_ = clv_dialog_add_button(dialog_, nullptr, lang_get_string("job-name", "_Ok"),
                                    lang_get_string("job-name", "Select job name"),
                                    [this] { clv_dialog_quit(dialog_, 0); });
        clv_dialog_set_default_button(ok_);
        clv_dialog_add_button(dialog_, nullptr, lang_get_string("job-name", "_Cancel"),
                              lang_get_string("job-name", "Close this window"),
                              [this] { clv_dialog_quit(dialog_, 1); });
        // Has to come after the buttons, because load() calls check(), which sets the sensitivity
        // of ok_.
        load(template_id);
    }
    // Takes the packed forms, folders and buttons along, so they are not destroyed one by one. The
    // handlers that hold `this` are connected to these widgets and go with them.
    ~job_name_dialog() { gtk_widget_destroy(dialog_); }

    bool ask(GtkWidget *parent)
    {
        return clv_dialog_run_with_toplevel(dialog_, parent, false) == 0 && store();
    }

private:
    std::shared_ptr<kvn_cfg> open(const char *name) const
    {
        return kvn_cfg_new(files_.file(name).c_str(), LOCK_MODE_NONE);
    }

    // Scripts come before values: each form is first given its script, then the values of its
    // config. The change handlers are connected only after that, so filling the form does not
    // count as an edit by the user.
    void load(const std::string &template_id)
    {
        const replace_unsynced working_copy;
        clv_job_usr_var_set_script(form_, files_.file("job-index-script"), is_new_, dialog_);
        clv_img_cmd_set_script(page_form_, files_.file("page-index-script").c_str(), template_id.c_str(),
                               {.vertical = false,
                                .label_x = dialog_get_label_x_size(),
                                .entry_x = dialog_get_entry_x_size(),
                                .init = true,
                                .parent = dialog_});
        const auto index = open("job-index");
        if (start_)
            gtk_spin_button_set_value(GTK_SPIN_BUTTON(start_),
                                      kvn_cfg_id_get_int(index->root, "numbering_offset", 1));
        clv_path_combo_show_path(finalize_, kvn_cfg_id_get_str(index->root, "finalize_path", ""));
        clv_job_usr_var_get_cfg(form_, index);
        clv_img_cmd_get_cfg(page_form_, open("page-index"));
        // Only a change in the job's form sets is_edited_. A changed folder runs the check too,
        // but does not bring up the note about the name.
        on_signal(form_, "usr-var-changed", [this] {
            is_edited_ = true;
            check();
        });
        for (GtkWidget *folder : {capture_, finalize_})
            clv_path_combo_on_change(folder, [this] { check(); });
        // The handlers have not run yet, so this first call gives the status line and Ok their
        // state.
        check();
        // The focus is set when the dialog is mapped, as it is not on the screen yet while the
        // constructor runs.
        on_signal(dialog_, "map", [this] { clv_job_usr_var_set_focus(form_); });
    }

    // The first error wins, in the order name, capture folder, finalize folder. With no error, the
    // note from job_tell_name appears once the form was edited: a good name that is untouched
    // gives an empty default line, the same name after an edit gives LINE_INFO if there is
    // something to tell.
    void check()
    {
        std::string error = job_check_name(clv_job_usr_var_get_job_name(form_));
        for (GtkWidget *folder : {capture_, finalize_})
            if (error.empty())
                error = job_check_folder(clv_path_combo_get_path(folder));
        const std::string told =
            error.empty() && is_edited_ ? job_tell_name(clv_job_usr_var_get_job_name(form_)) : error;
        clv_dialog_set_status_line(dialog_,
                                   !error.empty() ? LINE_ERROR
                                   : told.empty() ? LINE_DEFAULT
                                                  : LINE_INFO,
                                   told.c_str());
        // An incomplete form also blocks Ok, though the status line has no error for it.
        gtk_widget_set_sensitive(ok_, error.empty() && clv_job_usr_var_is_complete(form_));
    }

    // The numbering start and folder are put into the config before it is handed to the form. The
    // chain stops at the first failure, so counters are drawn only when both forms were stored,
    // and the form is confirmed only when everything succeeded.
    bool store()
    {
        const replace_unsynced working_copy;
        const auto index = open("job-index");
        if (start_)
            kvn_cfg_id_set_int(index->root, "numbering_offset",
                               gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(start_)));
        kvn_cfg_id_set_str(index->root, "finalize_path", clv_path_combo_get_path(finalize_).c_str());
        // For a job that is not new the last step is skipped, and its counters keep the numbers
        // they have.
        if (!clv_job_usr_var_set_cfg(form_, index) || !clv_img_cmd_set_cfg(page_form_, open("page-index")) ||
            (is_new_ && !take_numbers()))
            return false;
        clv_job_usr_var_confirm(form_);
        return true;
    }

    // Checks the files first, so a job that is refused uses up no number. It opens job-index again
    // instead of using the config of store().
    bool take_numbers()
    {
        std::string error = job_make_check(files_);
        if (error.empty() && !clv_job_usr_var_take_numbers(form_, open("job-index")))
            error = lang_get_string("job", "ERROR: open job-index file");
        if (!error.empty())
            clv_status_msg(dialog_, icon_get("dlg_error"), error.c_str());
        return error.empty();
    }

    const job_files &files_;
    const bool is_new_;
    bool is_edited_ = false;
    GtkWidget *const dialog_ = clv_dialog_new();
    GtkWidget *const form_ = clv_job_usr_var_new(), *const page_form_ = clv_img_cmd_new();
    GtkWidget *const capture_ = job_capture_combo_new(), *const finalize_ = job_finalize_combo_new();
    GtkWidget *start_ = nullptr, *ok_ = nullptr;
};

} // namespace

bool clv_job_name_ask(GtkWidget *parent, const char *title, const job_files &files,
                      const std::string &template_id, bool is_new)
{
    // The dialog is a temporary: it is destroyed when this statement ends, after ask() has stored
    // or given up.
    return job_name_dialog(title, files, template_id, is_new).ask(parent);
}

// `direct` is looked at first, so it also skips the dialog when the option no_job_index_dialog is
// off. On failure `made` does not keep what the caller had in it.
int clv_job_create_job_quick(GtkWidget *parent, const std::string &template_id, bool direct, job_place &made)
{
    made = {};
    std::string error;
    if (direct) {
        // With the template "invoices" the job is called "invoices" and its files go to the folder
        // "invoices" below the global finalize path.
        const std::string folder = gen_path({kvn_env_get_global_finalize_path(), template_id});
        error = job_make(template_id, {{"job_name", template_id}, {"finalize_path", folder}}, made);
    } else if (global_prop.no_job_index_dialog) {
        error = job_make(template_id, {}, made);
    } else {
        job_files files;
        error = job_make_begin(files, template_id);
        const std::string title =
            std::string(lang_get_string("job", "Create job with template")) + " \"" + template_id + '"';
        // Returns without a message of its own, since a cancelled dialog needs none and a failed
        // one has spoken already. The job is completed by job_make_end only after the answers are
        // in its files.
        if (error.empty() && !clv_job_name_ask(parent, title.c_str(), files, template_id))
            return 1;
        if (error.empty())
            error = job_make_end(files, made);
    }
    if (error.empty()) {
        // Remembered only after success, so a failed or cancelled attempt leaves the last job as
        // it was.
        kvn_env_cfg_set_str("LastJobQuick", made.pointer.c_str());
        return 0;
    }
    clv_status_msg(parent, icon_get("dlg_error"), error.c_str());
    return 1;
}
