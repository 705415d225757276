#include "jobs/job_entry_pages.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/dialog_rows.h"
#include "dialog/scrolled.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "jobs/clv_job_usr_var.h"
#include "jobs/job_check.h"
#include "jobs/job_directories.h"
#include "pages/clv_img_cmd.h"
#include "users/modes.h"

job_entry_pages::job_entry_pages(const job_page_host &host) : form(clv_job_usr_var_new()), host_(host)
{
    build_job();
    build_directories();
}

void job_entry_pages::build_job()
{
    GtkWidget *const forms = gtk_vbox_new(FALSE, 2);
    page_values_ = clv_img_cmd_new();
    for (GtkWidget *one : {form, page_values_})
        gtk_box_pack_start(GTK_BOX(forms), one, FALSE, FALSE, 2);
    gtk_box_pack_start(GTK_BOX(job), scrolled_new(forms, 400), FALSE, TRUE, 0); // some jobs have many fields
    gtk_box_pack_start(GTK_BOX(job), gtk_hseparator_new(), FALSE, FALSE, 4);
    numbering_start_ = clv_dialog_add_spin_button(
        host_.dialog, numbering, lang_get_string("job", "Numbering start"), 1, -1000000, 1000000, 0);
    gtk_widget_set_tooltip_text(numbering_start_,
                                lang_get_string("job", "Numbering start (variable image_offset)"));
    if (global_prop.numbering_offset_in_job_page)
        gtk_box_pack_start(GTK_BOX(job), numbering, FALSE, FALSE, 0);
    remark_ = clv_dialog_add_entry(host_.dialog, job, lang_get_string("job", "Job info"));
    gtk_widget_set_size_request(remark_, dialog_get_entry_x_size() * 3 / 2, -1); // a sentence
    id_ = job_page_add_text(host_.dialog, job, lang_get_string("job", "Job id"));
    clv_box_add_button(gtk_widget_get_parent(id_), lang_get_string("job", "_Browse"),
                       lang_get_string("job", "Browse and load job file/s"), [this] { browse_jobs(); });
    template_name_ = job_page_add_text(host_.dialog, job, lang_get_string("job", "Job template"));
    template_button_ = clv_box_add_button(
        gtk_widget_get_parent(template_name_), lang_get_string("job", "_Change"),
        lang_get_string("job", "Change default job template"), [this] { change_template(); });
    on_signal(form, "usr-var-changed", host_.changed);
    on_signal(page_values_, "img-cmd-changed", host_.changed);
}

void job_entry_pages::build_directories()
{
    capture_top_ = job_capture_combo_new();
    finalize_path_ = job_finalize_combo_new();
    for (GtkWidget *path : {capture_top_, finalize_path_}) {
        gtk_box_pack_start(GTK_BOX(directories), path, FALSE, FALSE, 2);
        clv_path_combo_on_change(path, host_.changed);
    }
    location_ =
        job_page_add_text(host_.dialog, directories, lang_get_string("job", "The loaded job is locatet at"));
}

void job_entry_pages::read()
{
    read_form();
    // A job keeps where its files go, whatever new ones get.
    const std::string kept = kvn_cfg_id_get_str(host_.read("job-index")->root, "finalize_path", "");
    clv_path_combo_show_path(finalize_path_, kept.empty() ? kvn_env_get_global_finalize_path() : kept);
    job_page_show_text(location_, host_.draft.job.capture);
}

void job_entry_pages::read_form()
{
    const job_draft &draft = host_.draft;
    const auto index = host_.read("job-index"), record = host_.read("job");
    clv_job_usr_var_set_script(form, draft.files.file("job-index-script"), draft.is_new(), host_.dialog);
    clv_job_usr_var_get_cfg(form, index);
    clv_img_cmd_set_script(page_values_, draft.files.file("page-index-script").c_str(),
                           draft.template_id.c_str(),
                           {.vertical = false,
                            .label_x = dialog_get_label_x_size(),
                            .entry_x = dialog_get_entry_x_size(),
                            .init = true,
                            .parent = host_.dialog});
    clv_img_cmd_get_cfg(page_values_, host_.read("page-index"));
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(numbering_start_),
                              kvn_cfg_id_get_int(index->root, "numbering_offset", 1));
    gtk_entry_set_text(GTK_ENTRY(remark_),
                       clv_str_valid(kvn_cfg_id_get_str(record->root, "Job.ShortInfo", "")).c_str());
    job_page_show_text(id_, draft.job.id);
    g_autoptr(GList) row = gtk_container_get_children(GTK_CONTAINER(gtk_widget_get_parent(template_name_)));
    gtk_label_set_text(GTK_LABEL(row->data), draft.is_new() ? lang_get_string("job", "Job template")
                                                            : lang_get_string("job", "Origin job template"));
    job_page_show_text(template_name_,
                       kvn_cfg_id_get_str(record->root, "Job.JobTemplateName", draft.template_id.c_str()));
}

bool job_entry_pages::write()
{
    const auto index = host_.draft.open("job-index"), record = host_.draft.open("job");
    kvn_cfg_id_set_int(index->root, "numbering_offset",
                       gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(numbering_start_)));
    kvn_cfg_id_set_str(index->root, "finalize_path", finalize_folder().c_str());
    kvn_cfg_id_set_str(index->root, "job_info_short", remark().c_str());
    kvn_cfg_id_set_str(record->root, "Job.ShortInfo", remark().c_str());
    if (!clv_job_usr_var_set_cfg(form, index) ||
        !clv_img_cmd_set_cfg(page_values_, host_.draft.open("page-index")))
        return false;
    if (kvn_cfg_write(*record) == 0)
        return true;
    host_.tell(lang_get_string("job", "ERROR: open job file"));
    return false;
}

std::string job_entry_pages::check_error() const
{
    std::string error = job_check_name(clv_job_usr_var_get_job_name(form));
    if (error.empty())
        error = job_check_folder(finalize_folder());
    if (error.empty() && host_.draft.is_new())
        error = job_check_folder(clv_path_combo_get_path(capture_top_));
    return error;
}

void job_entry_pages::show_rights() const
{
    gtk_widget_set_sensitive(template_button_, modes_check("ChangeTemplate") != 0);
    gtk_widget_set_sensitive(capture_top_,
                             host_.draft.is_new() && !global_prop.portable); // that has its own
}

std::string job_entry_pages::remark() const { return gtk_entry_get_text(GTK_ENTRY(remark_)); }
std::string job_entry_pages::finalize_folder() const { return clv_path_combo_get_path(finalize_path_); }
