#include "jobs/job_output_pages.h"

#include "config/kvn_env.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "job/job_text.h"
#include "jobs/clv_image_files.h"
#include "jobs/clv_trace_log.h"
#include "jobs/numbering_orders.h"

namespace
{

constexpr char NUMBERING_ORDER[] = "Finalize.NumberingOrder", BATCH[] = "Finalize.FinalizeBatch";

} // namespace

job_output_pages::job_output_pages(const job_page_host &host, GtkWidget *numbering)
    : trace_log(clv_trace_log_new()), host_(host), formats_(clv_image_files_new())
{
    build_image_files(numbering);
    build_finalize();
    paths_.changed = host_.changed;
    paths_.index_test = host_.test_names;
    on_signal(formats_, "image-files-check-error", host_.changed);
    on_signal(formats_, "image-files-index-test", host_.test_names);
    on_signal(trace_log, "trace-log-check-error", host_.changed);
    on_signal(trace_log, "trace-log-index-test", host_.test_names);
}

void job_output_pages::build_image_files(GtkWidget *numbering)
{
    gtk_box_pack_start(GTK_BOX(image_files), paths_.image_path, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(image_files), formats_, TRUE, TRUE, 0);
    if (!gtk_widget_get_parent(numbering))
        gtk_box_pack_start(GTK_BOX(image_files), numbering, FALSE, FALSE, 0);
    order_ = clv_dialog_add_combo_box(host_.dialog, image_files, lang_get_string("job", "Numbering order"));
    order_help_ = gtk_label_new(nullptr);
    gtk_misc_set_alignment(GTK_MISC(order_help_), 0, 0.5);
    gtk_label_set_line_wrap(GTK_LABEL(order_help_), TRUE);
    gtk_widget_set_size_request(order_help_, 560, -1);
    gtk_box_pack_start(GTK_BOX(gtk_widget_get_parent(order_)), order_help_, FALSE, FALSE, 8);
    on_signal(order_, "changed", [this] {
        const clv_combo_row *const chosen = clv_dialog_combo_get(order_);
        gtk_label_set_text(GTK_LABEL(order_help_), chosen ? clv_str_valid(chosen->help).c_str() : "");
    });
}

void job_output_pages::build_finalize()
{
    batch_ = clv_dialog_add_entry(host_.dialog, finalize, lang_get_string("job", "Finalize batch"));
    clv_box_add_button(gtk_widget_get_parent(batch_), lang_get_string("job", "_Browse"),
                       lang_get_string("job", "Select finalize batch"), [this] {
                           const std::string now = clv_str_trim(gtk_entry_get_text(GTK_ENTRY(batch_)));
                           clv_dialog_read_file_sel(
                               host_.dialog, batch_, lang_get_string("job", "Select Finalize Batch"),
                               kvn_env_get("KVN_PATH_FINALIZE_BATCH_FILES").c_str(), now.c_str(),
                               {file_filter_of(lang_get_string("job", "Shell script(*.sh)"))}, false);
                       });
}

void job_output_pages::use_variables()
{
    clv_image_files_set_index_list(formats_, host_.draft.variables);
    clv_trace_log_set_index_list(trace_log, host_.draft.variables);
    paths_.set_index_list(host_.draft.variables);
    show_orders();
}

void job_output_pages::show_orders()
{
    const clv_combo_row *const chosen = clv_dialog_combo_get(order_);
    const std::string kept = chosen ? chosen->string : "";
    clv_dialog_combo_clr(order_);
    for (clv_combo_row &row : numbering_orders_get(*host_.draft.variables))
        clv_dialog_combo_add_entry(order_, std::move(row));
    clv_dialog_combo_set_entry_by_string(order_, kept.c_str());
}

void job_output_pages::read()
{
    settings_ = host_.draft.open("kvn-finalize");
    clv_image_files_set_cfg_finalize(formats_, settings_);
    clv_image_files_load(formats_, host_.draft.files.path());
    show_orders();
    clv_dialog_combo_set_entry_by_string(order_,
                                         kvn_cfg_id_get_str(settings_->root, NUMBERING_ORDER, "").c_str());
    const auto texts = host_.read("index-strings");
    clv_trace_log_set(trace_log, clv_trace_log_read_index_strings(*texts));
    paths_.set(job_paths_read_index_strings(*texts));
    gtk_entry_set_text(GTK_ENTRY(batch_),
                       clv_str_valid(kvn_cfg_id_get_str(settings_->root, BATCH, "")).c_str());
}

bool job_output_pages::write()
{
    if (const clv_combo_row *const chosen = clv_dialog_combo_get(order_))
        kvn_cfg_id_set_str(settings_->root, NUMBERING_ORDER, chosen->string.c_str());
    kvn_cfg_id_set_str(settings_->root, BATCH, clv_str_trim(gtk_entry_get_text(GTK_ENTRY(batch_))).c_str());
    clv_index_list texts;
    clv_trace_log_get_function_list(clv_trace_log_get(trace_log), texts);
    job_paths_get_function_list(paths_.get(), texts);
    if (clv_image_files_save(formats_, host_.draft.files.path()) != 0)
        return false;
    const char *const failed = job_text_write(host_.draft.files.path(), texts) != 0
                                   ? lang_get_string("job", "ERROR: write index strings")
                               : kvn_cfg_write(*settings_) != 0
                                   ? lang_get_string("job", "ERROR: open kvn-finalize file")
                                   : nullptr;
    if (failed)
        host_.tell(failed);
    return !failed;
}

std::string job_output_pages::check_error() const
{
    clv_image_files_set_paths(formats_, paths_.get());
    std::string error = clv_image_files_check_error(formats_);
    if (error.empty())
        error = clv_trace_log_check_error(trace_log);
    return error.empty() ? paths_.check_error() : error;
}
