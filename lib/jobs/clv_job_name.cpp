#include "jobs/clv_job_name.h"

#include "config/global_prop.h"
#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_path_combo.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/scrolled.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "jobs/job_make.h"
#include "pages/clv_img_cmd.h"
#include "platform/replace_file.h"
#include "script-widgets/scr_cfg_box.h"
#include "users/modes.h"

namespace
{

// What a template without a form of its own asks for.
constexpr char NAME_FORM[] = R"(
variable "kvn-cfg-t" "kvn-cfg-job";
item vbox "job_usr_var_vbox" {
    top = 1;
    item cfg_box "job_usr_var_box" {
        padding = 2; orientation = "horizontal"; kvn_cfg = "kvn-cfg-job";
        signal_set_cfg = "signal-usr-var-set-cfg"; signal_get_cfg = "signal-usr-var-get-cfg";
        signal_setup = "signal-usr-var-setup"; signal_length_ok = "signal-usr-var-length-ok";
        signal_focus = "signal-usr-var-focus"; signal_changed = "signal-usr-var-changed";
        signal_confirm = "signal-usr-var-confirm"; signal_set_value = "signal-usr-var-set-value";
        label_x = 246; entry_x = 260;
        item cfg_entry {
            add = "box"; data_typ = 2; element = 1; label = lang_get_string("job", "Job name"); var = "job_name";
            typ = "string"; remote = "JobIndex.job_name"; focus = 1; data = "%s";
        }
    }
}
)";

constexpr clv_path_combo_use CAPTURE{.label = lang_dummy("", "job", "Capture directory top"),
                                     .tooltip = lang_dummy("", "job", "Select capture directory"),
                                     .browser_title = lang_dummy("", "job", "Select capture directory"),
                                     .file = "capture-path-list",
                                     .cfg_id = "KvnProperties.CapturePath",
                                     .env_id = "KVN_PATH_IMAGE",
                                     .def_id = "DEFAULT_IMAGE_PATH"},
    FINALIZE{.label = lang_dummy("", "job", "Finalize path"),
             .tooltip = lang_dummy("", "job", "Select finalize path. (Variable: finalize_path)"),
             .browser_title = lang_dummy("", "job", "Browse Finalize path"),
             .file = "image-path-list",
             .cfg_id = "KvnProperties.FinalizePath",
             .env_id = "KVN_PATH_FINALIZED_IMAGES",
             .def_id = "DEFAULT_FINALIZED_IMAGES_PATH"};

GtkWidget *path_combo_new(clv_path_combo_use use)
{
    for (const char **text : {&use.label, &use.tooltip, &use.browser_title})
        *text = lang_get_string("job", *text);
    return clv_path_combo_new(use);
}

GtkWidget *find_form(GtkWidget *widget)
{
    if (SCR_IS_CFG_BOX(widget))
        return widget;
    GtkWidget *found = nullptr;
    if (GTK_IS_CONTAINER(widget)) {
        GList *children = gtk_container_get_children(GTK_CONTAINER(widget));
        for (GList *each = children; each && !found; each = each->next)
            found = find_form(GTK_WIDGET(each->data));
        g_list_free(children);
    }
    return found;
}

class job_name_dialog
{
public:
    job_name_dialog(const char *title, const job_files &files, const std::string &template_id)
        : files_(files), held_(hold_widget(dialog_))
    {
        gtk_widget_set_name(dialog_, "ClvJobName");
        clv_dialog_set_title(dialog_, title);
        GtkWidget *const area = clv_dialog_get_user_area(dialog_);
        gtk_box_pack_start(GTK_BOX(area), scrolled_new(form_.widget, 360), FALSE, TRUE, 4);
        gtk_box_pack_start(GTK_BOX(area), page_form_, FALSE, TRUE, 0);
        if (global_prop.numbering_offset_in_job_page)
            start_ = clv_dialog_add_spin_button(dialog_, nullptr, lang_get_string("job", "Numbering start"),
                                                1, -1000000, 1000000, 0);
        GtkWidget *const paths[] = {capture_ = path_combo_new(CAPTURE), finalize_ = path_combo_new(FINALIZE)};
        for (GtkWidget *path : paths) {
            gtk_box_pack_start(GTK_BOX(area), path, FALSE, TRUE, 2);
            gtk_widget_set_sensitive(path, modes_check("Directorys") != 0);
        }
        gtk_widget_show_all(area);
        ok_ = clv_dialog_add_button(dialog_, nullptr, lang_get_string("job-name", "_Ok"),
                                    lang_get_string("job-name", "Select job name"),
                                    [this] { clv_dialog_quit(dialog_, 0); });
        clv_dialog_set_default_button(ok_);
        clv_dialog_add_button(dialog_, nullptr, lang_get_string("job-name", "_Cancel"),
                              lang_get_string("job-name", "Close this window"),
                              [this] { clv_dialog_quit(dialog_, 1); });
        load(template_id);
    }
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

    void load(const std::string &template_id)
    {
        const replace_unsynced working_copy;
        std::string script = files_.file("job-index-script");
        if (!clv_exists(script.c_str()) &&
            replace_file((script = files_.file(".name-form")).c_str(), NAME_FORM) != REPLACE_OK)
            return;
        form_.set_script(script.c_str(),
                         {.vertical = false, .label_x = 246, .entry_x = 260, .parent = dialog_});
        clv_img_cmd_set_script(
            page_form_, files_.file("page-index-script").c_str(), template_id.c_str(),
            {.vertical = false, .label_x = 246, .entry_x = 260, .init = true, .parent = dialog_});
        const auto index = open("job-index");
        if (start_)
            gtk_spin_button_set_value(GTK_SPIN_BUTTON(start_),
                                      kvn_cfg_id_get_int(index->root, "numbering_offset", 1));
        form_.send("set-value", "mode=create");
        form_.show(index);
        clv_img_cmd_get_cfg(page_form_, open("page-index"));
        form_.changed = [this](bool) { check(); };
        check();
        on_signal(dialog_, "map", [this] { form_.send("focus"); });
    }

    // The job needs a name, and each value the length that it must have.
    void check()
    {
        GtkWidget *const box = find_form(form_.widget);
        std::string name = box ? scr_cfg_box_get_val(box, "job_name") : "";
        if (box && name.empty())
            name = scr_cfg_box_get_values(box);
        gtk_widget_set_sensitive(ok_, box && !clv_str_trim(name).empty() &&
                                          scr_cfg_box_check_length(box, nullptr));
    }

    bool store()
    {
        const replace_unsynced working_copy;
        const auto index = open("job-index");
        if (start_)
            kvn_cfg_id_set_int(index->root, "numbering_offset",
                               gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(start_)));
        kvn_cfg_id_set_str(index->root, "finalize_path", clv_path_combo_get_path(finalize_).c_str());
        if (!form_.store(index) || !clv_img_cmd_set_cfg(page_form_, open("page-index")))
            return false;
        if (!index->root.child("job_name")) { // a form without that field: all of it is the name
            GtkWidget *const box = find_form(form_.widget);
            kvn_cfg_id_set_str(index->root, "job_name", clv_str_trim(scr_cfg_box_get_values(box)).c_str());
            kvn_cfg_write(*index);
        }
        form_.send("confirm");
        return true;
    }

    const job_files &files_;
    GtkWidget *const dialog_ = clv_dialog_new();
    const widget_hold held_; // it may go with its parent
    index_form form_{JOB_INDEX_FORM};
    GtkWidget *const page_form_ = clv_img_cmd_new();
    GtkWidget *start_ = nullptr, *capture_, *finalize_, *ok_;
};

} // namespace

bool clv_job_name_ask(GtkWidget *parent, const char *title, const job_files &files,
                      const std::string &template_id)
{
    return job_name_dialog(title, files, template_id).ask(parent);
}

int clv_job_create_job_quick(GtkWidget *parent, const std::string &template_id, job_place &made)
{
    made = {};
    std::string error;
    if (global_prop.no_job_index_dialog) {
        error = job_make(template_id, {}, made);
    } else {
        job_files files;
        error = job_make_begin(files, template_id);
        const std::string title =
            std::string(lang_get_string("job", "Create job with template")) + "  \"" + template_id + '"';
        if (error.empty() && !clv_job_name_ask(parent, title.c_str(), files, template_id))
            return 1;
        if (error.empty())
            error = job_make_end(files, made);
    }
    if (error.empty()) {
        kvn_env_cfg_set_str("LastJobQuick", made.pointer.c_str());
        return 0;
    }
    clv_status_msg(parent, icon_get("dlg_error"), error.c_str());
    return 1;
}
