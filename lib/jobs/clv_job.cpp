#include "jobs/clv_job.h"

#include "config/global_prop.h"
#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_path_combo.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "editors/clv_function.h"
#include "editors/clv_index_test.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "job/job_store.h"
#include "job/job_template.h"
#include "jobs/clv_image_files.h"
#include "jobs/clv_index.h"
#include "jobs/clv_job_browser.h"
#include "jobs/clv_job_members.h"
#include "jobs/clv_job_name.h"
#include "jobs/clv_job_templ_browser.h"
#include "jobs/clv_job_usr_var.h"
#include "jobs/clv_trace_log.h"
#include "jobs/embedded_job.h"
#include "jobs/index_script.h"
#include "jobs/job_check.h"
#include "jobs/job_copy_dialog.h"
#include "jobs/job_template_dialog.h"
#include "naming/clv_index_print.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"
#include "script/signal_command.h"
#include "users/modes.h"

#include <algorithm>

namespace
{

constexpr name_id PAGE_NAMES[] = {
    {"job", 1},       {"scanner", 2},          {"directories", 3},   {"hotkeys", 4},
    {"job_index", 5}, {"page_index", 6},       {"function_list", 7}, {"image_names", 8},
    {"trace_log", 9}, {"text_file", 10},       {"settings", 11},     {"properties", 12},
    {"finalize", 13}, {"portable_signer", 14}, {"jsign_pdf", 15},    {"barcode", 16},
};
constexpr int BARCODE = 16;

constexpr char TEMPLATE[] = "ClvJob.JobTemplateId", JOB_FILE[] = "ClvJob.JobFile";

clv_job &self_of(GtkWidget *window) { return members<clv_job>(window); }

} // namespace

// ---- the window ----

clv_job::clv_job(GtkWidget *its_self) : self(its_self)
{
    gtk_widget_set_name(self, "ClvJob");
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    clv_dialog_set_policy(self, DIALOG_ASK_ON_DELETE);
    is_loading = true;
    add_pages();
    add_buttons();
    is_loading = false;
    listen();
    embedded_job_init(self);
    on_signal(self, "show", [this] { begin(); });
    on_signal(self, "destroy", [this] { end(); });
}

void clv_job::add_pages()
{
    pages = {
        {JOB_PAGE_JOB, lang_get_string("job", "Job"), nullptr, "ClvJob.JobPageJob", 0, &clv_job::build_job,
         &clv_job::read_job, &clv_job::write_job},
        {JOB_PAGE_SCANNER, lang_get_string("job", "Scanner"), "Scanner", "ClvJob.JobPageScanner", 1,
         &clv_job::build_scanner, &clv_job::read_scanner, nullptr},
        {JOB_PAGE_DIRECTORIES, lang_get_string("job", "Directories"), "Directorys",
         "ClvJob.JobPageCaptureDirectory", 8, &clv_job::build_directories, &clv_job::read_directories,
         nullptr},
        {JOB_PAGE_HOTKEYS, lang_get_string("job", "Hotkeys"), "Hotkeys", "ClvJob.JobPageHotkeys", 5,
         &clv_job::build_hotkeys, &clv_job::read_hotkeys, &clv_job::write_hotkeys},
        {JOB_PAGE_JOB_INDEX, lang_get_string("job", "Job index"), "JobIndexe", "ClvJob.JobPageJobIndex", 2,
         &clv_job::build_job_index, &clv_job::read_job_index, &clv_job::write_job_index},
        {JOB_PAGE_PAGE_INDEX, lang_get_string("job", "Page index"), "PageIndexe", "ClvJob.JobPagePageIndex",
         3, &clv_job::build_page_index, &clv_job::read_page_index, &clv_job::write_page_index},
        {JOB_PAGE_FUNCTIONS, lang_get_string("job", "Functions"), "Functions", "ClvJob.JobPageFunctionList",
         9, &clv_job::build_functions, &clv_job::read_functions, &clv_job::write_functions},
        {JOB_PAGE_IMAGE_FILES, lang_get_string("job", "Image files"), "ImageNames",
         "ClvJob.JobPageImageNames", 4, &clv_job::build_image_files, &clv_job::read_image_files,
         &clv_job::write_image_files},
        {JOB_PAGE_TRACE_LOG, lang_get_string("job", "Trace log"), "TraceLog", "ClvJob.JobPageTraceLog", 10,
         &clv_job::build_trace_log, &clv_job::read_trace_log, &clv_job::write_trace_log},
        {JOB_PAGE_TEXT_FILES, lang_get_string("job", "Text files"), "TextFiles", "ClvJob.JobPageTextFile", 11,
         &clv_job::build_text_files, &clv_job::read_text_files, &clv_job::write_text_files},
        {JOB_PAGE_FINALIZE, lang_get_string("job", "Finalize"), "Finalize", "ClvJob.JobPageFinalize", 6,
         &clv_job::build_finalize, &clv_job::read_finalize, &clv_job::write_finalize},
        {JOB_PAGE_PROPERTIES, lang_get_string("job", "Properties"), "Properties", "ClvJob.JobPageProperties",
         7, &clv_job::build_properties, &clv_job::read_properties, &clv_job::write_properties},
    };
    std::vector<job_page *> tabs(pages.size());
    for (job_page &page : pages) {
        const auto place = static_cast<size_t>(kvn_env_cfg_get_int(page.position, page.first_place));
        if (place < tabs.size())
            tabs[place] = &page;
    }
    if (std::ranges::count(tabs, nullptr)) { // two had the same place
        LogPrint(LOG_TIME, "clv_job_init: WARNING wrong pages\n");
        std::ranges::transform(pages, tabs.begin(), [](job_page &page) { return &page; });
    }
    for (job_page *const page : tabs) {
        page->widget = gtk_vbox_new(FALSE, 0);
        gtk_container_set_border_width(GTK_CONTAINER(page->widget), 8);
        gtk_box_pack_start(GTK_BOX(page->widget), (this->*page->build)(), TRUE, TRUE, 0);
        gtk_notebook_append_page(GTK_NOTEBOOK(notebook), page->widget, gtk_label_new(page->label));
        gtk_notebook_set_tab_reorderable(GTK_NOTEBOOK(notebook), page->widget, TRUE);
    }
    gtk_notebook_set_scrollable(GTK_NOTEBOOK(notebook), TRUE);
    widget_at_least(notebook, 1080);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), notebook, TRUE, TRUE, 0);
    gtk_widget_show_all(notebook);
    g_signal_connect_data(
        notebook, "switch-page", G_CALLBACK(+[](GtkNotebook *, gpointer, guint, gpointer window) {
            if (clv_job &its = *static_cast<clv_job *>(window); !its.is_loading && !is_gone(its.self)) {
                its.renew_forms();
                its.renew_use();
            }
        }),
        this, nullptr, G_CONNECT_AFTER);
}

void clv_job::add_buttons()
{
    // As wide as their texts, so that all have room side by side.
    const auto add = [this](int row, const char *label, const char *tooltip, std::function<void()> clicked) {
        GtkWidget *const button = gtk_button_new_with_mnemonic(label), *const box =
                                                                           clv_dialog_get_button_area(self,
                                                                                                      row);
        gtk_box_set_homogeneous(GTK_BOX(box), FALSE);
        widget_at_least(button, 90);
        gtk_widget_set_tooltip_text(button, tooltip);
        on_signal(button, "clicked", std::move(clicked));
        gtk_box_pack_start(GTK_BOX(box), button, FALSE, FALSE, 2);
        gtk_widget_show(button);
        return button;
    };
    update_button = add(0, lang_get_string("job", "_Update"), lang_get_string("job", "Update job"),
                        [this] { save(JOB_EXIT_SELECT); });
    open_button = add(0, lang_get_string("job", "_Open"), lang_get_string("job", "Open job"),
                      [this] { save(JOB_EXIT_SELECT); });
    create_button = add(0, lang_get_string("job", "_Create"),
                        lang_get_string("job", "Save and open the new job"), [this] { create(); });
    finalize_button = add(0, lang_get_string("job", "_Finalize"),
                          lang_get_string("job", "Start finalize job"), [this] { save(JOB_EXIT_FINALIZE); });
    finalize_delete_button = add(0, lang_get_string("job", "_Finalize/Delete"),
                                 lang_get_string("job", "Start finalize and delete job"),
                                 [this] { save(JOB_EXIT_FINALIZE_DELETE); });
    delete_button = add(0, lang_get_string("job", "_Delete"), lang_get_string("job", "Delete complete job"),
                        [this] { save(JOB_EXIT_DELETE); });
    view_button = add(0, lang_get_string("job", "_Viewer"), lang_get_string("job", "View images only"),
                      [this] { view(); });
    template_save_button = add(0, lang_get_string("job", "Save as _templ."),
                               lang_get_string("job", "Save as job template"), [this] { save_template(); });
    add(0, lang_get_string("job", "_Cancel"), lang_get_string("job", "Close this window"),
        [this] { clv_dialog_cancel(self, JOB_EXIT_CANCEL); });
    export_button = add(1, lang_get_string("job", "_Export job"), lang_get_string("job", "Export KVN job"),
                        [this] { export_job(); });
    add(1, lang_get_string("job", "_Import job"), lang_get_string("job", "Import KVN job"),
        [this] { import_job(); });
    GtkWidget *const travel = clv_dialog_get_button_area(self, 1);
    gtk_widget_set_visible(travel, (global_prop.debug_flags & DEBUG_JOB_EXPORT) != 0);
    gtk_widget_set_no_show_all(travel, TRUE);
    if (global_prop.debug_flags == ~0u)
        add(2, "Var list", nullptr, [this] { clv_index_list_print_var_docu(stdout, *variables, true); });
}

void clv_job::listen()
{
    const auto press = [](GtkWidget *button) {
        if (gtk_widget_get_visible(button) && gtk_widget_is_sensitive(button))
            gtk_button_clicked(GTK_BUTTON(button));
    };
    kvn_script_signal_follow(self, {{"signal-job-exit", [this] { clv_dialog_quit(self, JOB_EXIT_CANCEL); }},
                                    {"signal-job-show-view-page",
                                     [this](const script_signal_call &call) {
                                         std::string tab = "job";
                                         call.read({msg_request::str("tab", tab, "job")});
                                         show_page(clv_job_page_str_to_id(tab.c_str()));
                                     }},
                                    {"signal-job-cmd", [this, press](const script_signal_call &call) {
                                         const std::string command = call.message ? call.message : "";
                                         if (command == "job-create")
                                             press(create_button);
                                         else if (command == "job-open")
                                             press(open_button);
                                         else
                                             LogPrint(LOG_TIME, "signal-job-cmd: unknown >%s<\n",
                                                      command.c_str());
                                     }}});
}

void clv_job::begin()
{
    if (!has_begun && job.pointer.empty()) {
        if (state == JOB_STATE_UPDATE)
            show_files();
        else
            load_template(kvn_env_cfg_get_str(TEMPLATE, "default"));
    }
    has_begun = true;
    show_state();
    clv_job_usr_var_set_focus(usr_var);
}

void clv_job::end()
{
    embedded_job_deinit(self);
    for (const job_page &page : pages)
        kvn_env_cfg_set_int(page.position, gtk_notebook_page_num(GTK_NOTEBOOK(notebook), page.widget));
    kvn_env_cfg_set_str(JOB_FILE, job.pointer.c_str()); // for support: what was last worked on here
    kvn_env_cfg_write();
}

void clv_job::show_page(int id)
{
    const int wanted = id == BARCODE ? +JOB_PAGE_JOB : id;
    const auto page = std::ranges::find(pages, wanted, &job_page::id);
    if (page != pages.end())
        gtk_notebook_set_current_page(GTK_NOTEBOOK(notebook),
                                      gtk_notebook_page_num(GTK_NOTEBOOK(notebook), page->widget));
}

int clv_job::page_on_show() const
{
    GtkNotebook *const tabs = GTK_NOTEBOOK(notebook);
    GtkWidget *const widget = gtk_notebook_get_nth_page(tabs, gtk_notebook_get_current_page(tabs));
    return std::ranges::find(pages, widget, &job_page::widget)->id;
}

void clv_job::tell(const char *text) const { clv_status_msg(self, icon_get("dlg_error"), text); }

void clv_job::set_changed()
{
    if (is_loading)
        return;
    clv_dialog_set_changed(self, true);
    show_state();
}

void clv_job::show_title() const
{
    const char *const action = state == JOB_STATE_LOADED   ? lang_get_string("job", "Load Job")
                               : state == JOB_STATE_UPDATE ? lang_get_string("job", "Update Job")
                                                           : lang_get_string("job", "Create Job");
    const std::string scanner = gtk_label_get_text(GTK_LABEL(scanner_address));
    clv_dialog_set_title(self, (std::string(action) + " - " +
                                (scanner.empty() ? lang_get_string("job", "Select Scanner!") : scanner))
                                   .c_str());
}

// What can be done follows from what is there, from the user's rights, and from whether the names are right.
void clv_job::show_state()
{
    const bool is_loaded = state == JOB_STATE_LOADED, is_update = state == JOB_STATE_UPDATE;
    for (const job_page &page : pages) {
        gtk_widget_set_visible(page.widget, !is_update || page.id == JOB_PAGE_JOB);
        gtk_widget_set_sensitive(page.widget, !is_update && (!page.right || modes_check(page.right)));
    }
    clv_image_files_set_paths(images, paths.get());
    std::string now = clv_image_files_check_error(images);
    if (now.empty())
        now = clv_trace_log_check_error(trace);
    if (now.empty())
        now = paths.check_error();
    if (now.empty())
        now = job_check_name(clv_job_usr_var_get_job_name(usr_var));
    for (GtkWidget *folder : {finalize_path, is_loaded ? finalize_path : capture_top})
        if (now.empty())
            now = job_check_folder(clv_path_combo_get_path(folder));
    const bool is_right = now.empty();
    if (is_right && clv_dialog_get_changed(self))
        now = job_tell_name(clv_job_usr_var_get_job_name(usr_var));
    if (now != std::exchange(told, now)) // else what a script has written there stays
        clv_dialog_set_status_line(self,
                                   !is_right     ? LINE_ERROR
                                   : now.empty() ? LINE_DEFAULT
                                                 : LINE_INFO,
                                   now.c_str());

    const bool is_complete = clv_job_usr_var_is_complete(usr_var);
    const bool may_finalize = modes_check("EnableFinalize") != 0;
    const struct {
        GtkWidget *button;
        bool visible, sensitive;
    } buttons[] = {
        {update_button, is_update, is_right},
        {open_button, is_loaded, is_complete},
        {create_button, !is_update,
         is_complete && modes_check("signal-kvn-job-create") &&
             !(is_loaded && clv_job_usr_var_is_disable_create_button(usr_var))},
        {finalize_button, is_loaded, is_complete && may_finalize},
        {finalize_delete_button, is_loaded, is_complete && may_finalize},
        {delete_button, is_loaded, may_finalize},
        {view_button, is_loaded, true},
        {template_save_button, !is_update, modes_check("SaveAsTemplate") != 0},
        {export_button, is_loaded, true},
    };
    for (const auto &[button, visible, sensitive] : buttons) {
        gtk_widget_set_visible(button, visible);
        gtk_widget_set_sensitive(button, sensitive && is_right);
    }
    // Return ends what the window was opened for.
    clv_dialog_set_default_button(is_update ? update_button : is_loaded ? open_button : create_button);
    gtk_widget_set_sensitive(template_button, modes_check("ChangeTemplate") != 0);
    gtk_widget_set_sensitive(capture_top, !is_loaded && !global_prop.portable); // that has its own
    show_title();
}

// ---- files ----

void clv_job::show_files()
{
    is_loading = true;
    for (GtkWidget *const panel : {job_index, page_index})
        clv_index_clr(panel);
    clv_function_clr(functions);
    {
        // The name is a field as the others: a new one comes beside it, not in its place.
        const replace_unsynced working_copy;
        if (const std::string form = files.file("job-index-script"); !clv_exists(form.c_str()))
            replace_file(form.c_str(), clv_get_default_job_index_script());
    }
    finalize = open("kvn-finalize");
    renew_names();
    for (const job_page &page : pages)
        if (page.read)
            (this->*page.read)();
    is_loading = false;
    clv_dialog_set_changed(self, false);
    show_state();
}

void clv_job::load_template(const std::string &id)
{
    job = {};
    state = state == JOB_STATE_NONE ? JOB_STATE_NONE : JOB_STATE_NEW;
    template_id = clv_split_path_file(clv_job_get_template_path(id)).file;
    if (const std::string failed = job_make_begin(files, id); !failed.empty())
        tell(failed.c_str());
    show_files();
}

bool clv_job::load_job(const std::string &job_file)
{
    const job_place place = job_place_of(job_file);
    if (!clv_exists(job_file.c_str()))
        return false;
    if (finalize_active(place.id)) {
        LogPrint(LOG_TIME, "clv_job_load_job: INFO: finalize_active==TRUE >%s<\n", job_file.c_str());
        return false;
    }
    if (place.capture.empty() || !files.load(kvn_cfg_gen_job_files_path(place.capture.c_str()))) {
        tell(lang_get_string("job", "ERROR: open job file"));
        return false;
    }
    job = place;
    state = JOB_STATE_LOADED;
    template_id = kvn_cfg_get_active_template(place.capture.c_str());
    show_files();
    return true;
}

// After a field or a function was changed: the forms have new fields, and the names new variables.
bool clv_job::renew_forms()
{
    const bool has_new_fields = clv_index_is_changed(job_index) || clv_index_is_changed(page_index);
    if (!has_new_fields && !clv_function_is_changed(functions))
        return true;
    const replace_unsynced working_copy;
    std::map<std::string, std::string> before[] = {index_script_variables(files.path(), false),
                                                   index_script_variables(files.path(), true)};
    is_loading = true;
    const bool is_written =
        (!has_new_fields || (write_job() && write_job_index() && write_page_index())) && write_functions();
    if (is_written && has_new_fields) {
        for (const bool of_pages : {false, true}) { // what was filled in stays
            const auto values = open(of_pages ? "page-index" : "job-index");
            page_index_rename(
                values->root,
                index_script_renamed(before[of_pages], index_script_variables(files.path(), of_pages)),
                false);
            kvn_cfg_write(*values);
        }
        read_job();
    }
    if (is_written)
        renew_names();
    is_loading = false;
    show_state();
    return is_written;
}

void clv_job::renew_names()
{
    *variables = job_names_get_list(files.path(), index_script_read(files.path()));
    for (GtkWidget *const panel : {job_index, page_index})
        clv_index_set_index_list(panel, variables);
    clv_function_set_index_list(functions, variables);
    clv_image_files_set_index_list(images, variables);
    clv_trace_log_set_index_list(trace, variables);
    paths.set_index_list(variables);
    show_orders();
}

// "In use" follows the names on show, not those that were saved last.
void clv_job::renew_use()
{
    const int page = page_on_show();
    if (page != JOB_PAGE_JOB_INDEX && page != JOB_PAGE_PAGE_INDEX && page != JOB_PAGE_FUNCTIONS)
        return;
    const replace_unsynced working_copy;
    if (!write_image_files() || !write_finalize() || !write_trace_log() || !write_text_files() ||
        !job_make_names(files).empty())
        return; // what is wrong with the names stands in the status line
    for (GtkWidget *const panel : {job_index, page_index})
        clv_index_renew_use(panel, files.path());
    clv_function_renew_use(functions, files.path());
}

bool clv_job::store()
{
    if (!renew_forms())
        return false;
    const replace_unsynced working_copy;
    return std::ranges::all_of(pages,
                               [this](const job_page &page) { return !page.write || (this->*page.write)(); });
}

// ---- what the user does ----

void clv_job::create()
{
    show_page(JOB_PAGE_JOB);
    if (!gtk_widget_get_sensitive(create_button) ||
        (state == JOB_STATE_LOADED &&
         !clv_yes_no(self, lang_get_string("job", "Create a new empty job with loaded job?"))))
        return;
    if (!store() || is_gone(self))
        return;
    const bool is_confirmed = must_confirm_name();
    if (is_confirmed) {
        if (!clv_job_name_ask(self, lang_get_string("job", "Confirm Job Name"), files, template_id, false))
            return;
    }
    if (const std::string failed = job_make_check(files); !failed.empty())
        return tell(failed.c_str());
    {
        const replace_unsynced working_copy;
        if (!clv_job_usr_var_take_numbers(usr_var, open("job-index")))
            return tell(lang_get_string("job", "ERROR: open job-index file"));
    }
    if (is_confirmed) {
        is_loading = true;
        read_job();
        read_directories();
        is_loading = false;
    }
    job_place made;
    if (const std::string failed = job_make_end(files, made); !failed.empty())
        return tell(failed.c_str());
    clv_job_usr_var_confirm(usr_var);
    job = made;
    clv_dialog_quit(self, JOB_EXIT_CREATE);
}

// All that was changed goes into the job first.
void clv_job::save(int result)
{
    show_page(JOB_PAGE_JOB);
    if (job.capture.empty())
        return tell(lang_get_string("job", "ERROR: missing job capture path"));
    if (job_store_same_directory(directory_of(job.capture), clv_path_combo_get_path(finalize_path)))
        return tell(lang_get_string("job", "ERROR: capture and finalize dir must be different"));
    if (!store() || is_gone(self))
        return;
    if (clv_dialog_get_changed(self) && result != JOB_EXIT_DELETE) { // an old job can be opened as it is
        std::string failed = job_make_names(files);
        if (failed.empty())
            failed = job_check_files(files.path());
        if (!failed.empty())
            return tell(failed.c_str());
    }
    if (const std::string failed = job_make_save(files, job); !failed.empty())
        return tell(failed.c_str());
    clv_dialog_quit(self, result);
}

void clv_job::view()
{
    if (job_store_same_directory(directory_of(job.capture), clv_path_combo_get_path(finalize_path)))
        return tell(lang_get_string("job", "ERROR: capture and finalize dir must be different"));
    clv_dialog_quit(self, JOB_EXIT_VIEWER);
}

void clv_job::test_index()
{
    if (!store() || is_gone(self))
        return;
    if (const std::string failed = job_make_names(files); !failed.empty())
        return tell(failed.c_str());
    GtkWidget *const test = clv_index_test_new();
    clv_index_test_set_path(test, files.path());
    clv_dialog_run_with_toplevel(test, self, true);
}

void clv_job::browse_jobs()
{
    if (!clv_dialog_check_discard(self))
        return;
    GtkWidget *const browser = clv_job_browser_new();
    clv_job_browser_set_policy(browser, JOB_BROWSER_EDIT_ONE); // Return loads it here
    clv_job_browser_set_page(browser, page_on_show());
    const int result = clv_dialog_run_with_toplevel(browser, self, false);
    const std::string chosen = clv_job_browser_get_job_file(browser);
    const int page = clv_job_browser_get_page(browser);
    gtk_widget_destroy(browser);
    if (is_gone(self))
        return;
    if ((result == JOB_BROWSER_OPEN || result == JOB_BROWSER_EDIT) && load_job(chosen)) {
        show_page(page);
        if (result == JOB_BROWSER_OPEN)
            clv_dialog_quit(self, JOB_EXIT_SELECT);
        return;
    }
    // The loaded one may have been finalized or deleted there.
    if (!job.pointer.empty() && !load_job(std::string(job.pointer)))
        load_template(kvn_env_cfg_get_str(TEMPLATE, "default"));
}

void clv_job::change_template()
{
    if (!clv_dialog_check_discard(self))
        return;
    GtkWidget *const browser = clv_job_templ_browser_new();
    clv_job_templ_browser_set_templ_id(browser, template_id.c_str());
    const bool is_chosen = clv_dialog_run_with_toplevel(browser, self, false) == 0;
    const std::string id = clv_job_templ_browser_get_templ_id(browser);
    gtk_widget_destroy(browser);
    if (!is_chosen || id.empty())
        return;
    load_template(id);
    kvn_env_cfg_set_str(TEMPLATE, id.c_str());
    kvn_env_cfg_write();
    job_template chosen;
    chosen.id = id;
    if (!job_template_set_quick_select(chosen, true))
        tell(lang_get_string("job", "ERROR: open job file"));
    kvn_script_signal_send("signal-script-templ-list-changed");
}

// From a copy: the job itself stays as it is.
void clv_job::save_template()
{
    show_page(JOB_PAGE_JOB);
    job_files copy;
    if (!store() || is_gone(self))
        return;
    if (!copy.load(files.path()))
        return tell(lang_get_string("job", "ERROR: copy job template"));
    const std::string name = job_template_ask_name(
        self, copy,
        global_prop.debug_flags & DEBUG_JOB_EXPORT ? template_id : clv_job_usr_var_get_job_name(usr_var),
        gtk_entry_get_text(GTK_ENTRY(info)));
    if (name.empty())
        return;
    const std::string failed = job_make_save_template(copy, name);
    kvn_script_signal_send("signal-script-templ-list-changed");
    if (is_gone(self))
        return;
    if (!failed.empty())
        return tell(failed.c_str());
    clv_dialog_set_status_line(self, LINE_READY, job_template_saved_text(name).c_str());
}

void clv_job::export_job()
{
    const std::string directory = dir_sel(self, lang_get_string("job", "Browse Export Path"), nullptr);
    if (directory.empty() || job.capture.empty())
        LogPrint(LOG_TIME, "clv_job_export_cb: No export\n");
    else
        job_copy_export(self, job, directory);
}

void clv_job::import_job()
{
    constexpr char SOURCE[] = "ClvJob.ImportSrcPath";
    if (!clv_dialog_check_discard(self))
        return;
    const std::string source = dir_sel(self, lang_get_string("job", "Browse Import Source Path"),
                                       kvn_env_cfg_get_str(SOURCE, "").c_str());
    if (source.empty())
        return;
    if (!clv_exists(gen_path({source, "job", "job-info"}).c_str()))
        return tell(lang_get_string("job", "ERROR: No job present"));
    kvn_env_cfg_set_str(SOURCE, source.c_str());
    const std::string target = dir_sel(self, lang_get_string("job", "Browse Import Destination Path"),
                                       kvn_env_get_global_capture_path().c_str());
    job_place made;
    if (!target.empty() && job_copy_import(self, source, target, made) && !is_gone(self) &&
        load_job(made.pointer))
        show_page(JOB_PAGE_JOB);
}

// ---- what others call ----

int clv_job_page_str_to_id(const char *name) { return trans_str_id(PAGE_NAMES, name, JOB_PAGE_JOB); }

GType clv_job_get_type()
{
    static const GType type = widget_class<clv_job>("ClvJob", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_job_new() { return widget_new(clv_job_get_type()); }

void clv_job_set_job_state(GtkWidget *window, clv_job_state state)
{
    self_of(window).state = state;
    self_of(window).show_state();
}

bool clv_job_load_job(GtkWidget *window, const std::string &job_file, int page)
{
    if (!self_of(window).load_job(job_file))
        return false;
    self_of(window).show_page(page);
    return true;
}

void clv_job_set_job_page_focus(GtkWidget *window) { clv_job_usr_var_set_focus(self_of(window).usr_var); }
std::string clv_job_get_job_file(GtkWidget *window) { return self_of(window).job.pointer; }
std::string clv_job_get_job_capture_path(GtkWidget *window) { return self_of(window).job.capture; }
GtkWidget *clv_job_get_usr_var(GtkWidget *window) { return self_of(window).usr_var; }
