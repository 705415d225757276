/*
 * Runs single dialogs and editor pages on their own, without the program that normally surrounds
 * them. Pages that need job data get it from the working folder, through a job_files copy or by
 * reading the folder itself. A page is filled first, then shown in a plain dialog by run_page(),
 * and read after the dialog has closed, so it has to outlive the dialog. The variables a page
 * offers come from variables(), which puts them together from the folder's job names and index
 * script.
 */
#include "clv_date_edit.h"
#include "clv_meta_data_pdf.h"
#include "test_row.h"

#include "config/kvn_cfg_whole.h"
#include "dialog/dialog_rows.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "job/image_files.h"
#include "job/job_files.h"
#include "jobs/clv_custom_format.h"
#include "jobs/clv_image_files.h"
#include "jobs/clv_trace_log.h"
#include "jobs/index_script.h"
#include "naming/clv_index_script.h"
#include "naming/function_file.h"

// Each with the job files of the working folder, where it needs some.

namespace
{

std::shared_ptr<clv_index_list> variables()
{
    return std::make_shared<clv_index_list>(job_names_get_list(".", index_script_read(".")));
}

// The caller has to hold a reference to the page. Taking it out of the dialog drops the
// container's reference, which would otherwise be the last one.
void run_page(GtkWidget *page)
{
    GtkWidget *dialog = clv_dialog_new();
    gtk_window_set_resizable(GTK_WINDOW(dialog), TRUE);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), page, TRUE, TRUE, 2);
    clv_dialog_run_with_toplevel(dialog, nullptr, false);
    // Taken out before the dialog is destroyed, because GTK destroys the children along with their
    // container.
    gtk_container_remove(GTK_CONTAINER(clv_dialog_get_user_area(dialog)), page);
    gtk_widget_destroy(dialog);
}

} // namespace

int main_date_edit(int, char **)
{
    clv_dialog_run_with_toplevel(clv_date_edit_new(), nullptr, true);
    return 0;
}

int main_dialog_image_files(int, char **)
{
    job_files files; // a copy: nothing in the folder changes
    files.load(".");
    GtkWidget *page = clv_image_files_new();
    const widget_hold held = hold_widget(page); // it is read when it has left the dialog
    clv_image_files_set_index_list(page, variables());
    clv_image_files_load(page, files.path());
    run_page(page);
    // Goes to the folder of the copy. The result of saving is the result of the test.
    return clv_image_files_save(page, files.path());
}

int main_dialog_trace_log(int, char **)
{
    GtkWidget *page = clv_trace_log_new();
    const widget_hold held = hold_widget(page); // it is read when it has left the dialog
    clv_trace_log_set_index_list(page, variables());
    // Doubles as a mark for the end: while it is empty, the page starts without strings, and the
    // test returns 0 without writing the job text.
    std::shared_ptr<kvn_cfg> strings;
    if (kvn_cfg_read_whole("index-strings", strings) == 0)
        clv_trace_log_set(page, clv_trace_log_read_index_strings(*strings));
    run_page(page);
    clv_index_list list;
    clv_trace_log_get_function_list(clv_trace_log_get(page), list);
    return strings ? job_text_write(".", list) : 0;
}

int main_meta_data_pdf_test(int, char **)
{
    constexpr char FOLDER[] = "/tmp/test-meta-data-pdf", FILE_NAME[] = "meta-data-pdf-entrys";
    cre_dir(nullptr, FOLDER);
    const std::string path = gen_path({FOLDER, FILE_NAME});
    GtkWidget *dialog = clv_dialog_new(), *editor = clv_meta_data_pdf_new();
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), editor, FALSE, FALSE, 0);
    // The callbacks hold path and editor by reference. Both are locals of this function, which
    // does not return before the dialog has run.
    clv_dialog_add_button(dialog, nullptr, "Save", nullptr, [&] {
        puts("meta_data_pdf_test_save_cb");
        clv_meta_data_pdf_save(editor, path);
    });
    clv_dialog_add_button(dialog, nullptr, "Read", nullptr, [&] {
        puts("meta_data_pdf_test_read_cb");
        clv_meta_data_pdf_read(editor, path, "unknown");
    });
    // Works on the saved file and not on the editor, so changes show up here only after "Save". If
    // reading fails, neither the list is written nor the script printed.
    clv_dialog_add_button(dialog, nullptr, "Function", nullptr, [&] {
        puts("meta_data_pdf_test_function_cb");
        meta_data_pdf set;
        clv_index_list functions;
        if (clv_meta_data_pdf_read(set, path, "unknown") != 0)
            return;
        clv_meta_data_pdf_get_function(set, "unknown", functions);
        clv_index_list_write_file(functions, gen_path({FOLDER, "meta-data-pdf--list"}), FUNCTION_LIST);
        puts(index_build_name_script(functions, FOLDER, "num-script").c_str());
    });
    clv_dialog_run_with_toplevel(dialog, nullptr, true);
    return 0;
}

int main_custom_format(int, char **)
{
    printf("parameter = {\n%s}\ncheck = {\n%s}\n", custom_magick_get_par({}, ".").c_str(),
           custom_magick_get_check().c_str());
    job_files files;
    files.load(".");
    // Made inside the job copy, not in the working folder.
    cre_dir(files.path().c_str(), "image-formats");
    GtkWidget *dialog = clv_custom_format_new({.job_path = files.path(),
                                               .file = "example-custom-format.image-format",
                                               .location = FORMAT_JOB,
                                               .sources = {}});
    clv_custom_format_set_index_list(dialog, variables());
    clv_dialog_run_with_toplevel(dialog, nullptr, true);
    return 0;
}
