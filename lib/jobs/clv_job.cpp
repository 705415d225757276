/*
 * Runs the window in which a job is created, opened, changed, finalized, deleted, imported or
 * exported. The pages edit one shared draft: show_files() reads the draft into them, and store()
 * writes them back before create(), save(), save_template() and test_index() go on. The state
 * (none, new, loaded, update) together with the user's rights and the checks of the names decides
 * in show_state() which tabs and buttons can be used. The flag is_loading separates the program's
 * own filling of the pages from the user's edits. Actions that finish the window end it with a
 * JOB_EXIT_ code for the caller, who can still ask for the job's file and capture path.
 */
#include "jobs/clv_job.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "editors/clv_index_test.h"
#include "finalize/finalize_job_request.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "job/job_store.h"
#include "job/job_template.h"
#include "jobs/clv_job_browser.h"
#include "jobs/clv_job_name.h"
#include "jobs/clv_job_templ_browser.h"
#include "jobs/clv_job_usr_var.h"
#include "jobs/embedded_job.h"
#include "jobs/job_check.h"
#include "jobs/job_copy_dialog.h"
#include "jobs/job_entry_pages.h"
#include "jobs/job_hotkeys_page.h"
#include "jobs/job_make.h"
#include "jobs/job_output_pages.h"
#include "jobs/job_properties_page.h"
#include "jobs/job_scanner_page.h"
#include "jobs/job_template_dialog.h"
#include "jobs/job_variable_pages.h"
#include "naming/clv_index_print.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"
#include "script/signal_command.h"
#include "users/modes.h"

#include <algorithm>

namespace
{

// The names by which a script asks for a tab in signal-job-show-view-page. The numbers are
// compared with the ids in the tabs, so a name whose number has no tab there leads nowhere in
// show_page().
constexpr name_id PAGE_NAMES[] = {
    {"job", 1},       {"scanner", 2},          {"directories", 3},   {"hotkeys", 4},
    {"job_index", 5}, {"page_index", 6},       {"function_list", 7}, {"image_names", 8},
    {"trace_log", 9}, {"text_file", 10},       {"settings", 11},     {"properties", 12},
    {"finalize", 13}, {"portable_signer", 14}, {"jsign_pdf", 15},    {"barcode", 16},
};
// Has a name for scripts but no tab of its own; show_page() takes it to the job page.
constexpr int BARCODE = 16;

constexpr char TEMPLATE[] = "ClvJob.JobTemplateId", JOB_FILE[] = "ClvJob.JobFile";

// A page among the tabs.
struct job_tab {
    // show_page() and page_on_show() go by this id and not by the place in the notebook, because
    // the user can drag the tabs into another order.
    int id; // clv_job_page
    const char *label;
    const char *right;    // to change it; null: everybody may
    const char *position; // the setting with its place among the tabs,
    int first_place;      // and where it is before the user has moved one
    GtkWidget *content;
    // The box that the notebook holds, with the content packed inside. It is made once when the
    // entry is written down in add_tabs(); copying the entry copies the pointer, so the copy means
    // the same box. Comparisons with what the notebook returns must use this and not the content.
    GtkWidget *page = gtk_vbox_new(FALSE, 0);
};

// Everything that belongs to one window. Much of the work runs other dialogs or sends signals,
// during which the window can be closed; after such a call is_gone(self) has to be asked before
// the members or the pages are used again.
struct clv_job {
    explicit clv_job(GtkWidget *self);

    // ---- the window ----
    void add_tabs();
    void add_buttons();
    void listen();
    void begin();
    void end();
    void show_page(int id);
    int page_on_show() const;
    void set_changed();
    void show_state();
    void show_title() const;

    // ---- the job on its pages ----
    void show_files();
    void load_template(const std::string &id);
    bool load_job(const std::string &job_file);
    bool store();
    bool renew_forms();
    void renew_names();
    void renew_use();

    // ---- what the user does ----
    void create();
    void save(int result);
    void view();
    void test_index();
    void browse_jobs();
    void change_template();
    void save_template();
    void export_job();
    void import_job();

    GtkWidget *const self, *const notebook = gtk_notebook_new();
    std::vector<job_tab> tabs;
    clv_job_state state = JOB_STATE_NONE;
    // Kept to compare with the next result in show_state(), so that the status line is written
    // only when the verdict changes.
    std::string told; // in the status line: what is wrong, or missing
    // Set by the first showing. Hiding the window and showing it again must not load a template
    // over what has been filled in.
    bool has_begun = false;
    // Starts as true so that set_changed() does nothing while the window is being built: the
    // buttons that show_state() works on do not exist yet. The constructor sets it to false after
    // add_buttons().
    bool is_loading = true; // what changes on the pages is no work of the user's

    // The order of these members matters, since C++ initializes them as they are declared: host
    // refers to the draft, the pages take the host, and output also takes the numbering of entry.
    // Moving one above what it uses would hand it something not yet constructed.
    job_draft draft;
    const job_page_host host{self, draft, [this] { set_changed(); }, [this] { test_index(); }};
    job_entry_pages entry{host};
    job_scanner_page scanner{host};
    job_hotkeys_page hotkeys{host};
    job_variable_pages variables{host};
    job_output_pages output{host, entry.numbering};
    job_properties_page properties{host};

    // They have no value until add_buttons() has run, so show_state() must not be called before
    // that.
    GtkWidget *update_button, *open_button, *create_button, *finalize_button, *finalize_delete_button,
        *delete_button, *view_button, *template_save_button, *export_button;
};

clv_job &self_of(GtkWidget *window) { return members<clv_job>(window); }

// ---- the window ----

clv_job::clv_job(GtkWidget *its_self) : self(its_self)
{
    gtk_widget_set_name(self, "ClvJob");
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    clv_dialog_set_policy(self, DIALOG_ASK_ON_DELETE);
    add_tabs();
    add_buttons();
    is_loading = false;
    entry.browse_jobs = [this] { browse_jobs(); };
    entry.change_template = [this] { change_template(); };
    listen();
    embedded_job_init(self);
    // Loading waits for the showing, so that a caller can first set a state with
    // clv_job_set_job_state() or load a job with clv_job_load_job(). begin() then fills the pages
    // only if the draft is still new.
    on_signal(self, "show", [this] { begin(); });
    on_signal(self, "destroy", [this] { end(); });
}

void clv_job::add_tabs()
{
    tabs = {
        {JOB_PAGE_JOB, lang_get_string("job", "Job"), nullptr, "ClvJob.JobPageJob", 0, entry.job},
        {JOB_PAGE_SCANNER, lang_get_string("job", "Scanner"), "Scanner", "ClvJob.JobPageScanner", 1,
         scanner.page},
        {JOB_PAGE_DIRECTORIES, lang_get_string("job", "Directories"), "Directorys",
         "ClvJob.JobPageCaptureDirectory", 8, entry.directories},
        {JOB_PAGE_HOTKEYS, lang_get_string("job", "Hotkeys"), "Hotkeys", "ClvJob.JobPageHotkeys", 5,
         hotkeys.page},
        {JOB_PAGE_JOB_INDEX, lang_get_string("job", "Job index"), "JobIndexe", "ClvJob.JobPageJobIndex", 2,
         variables.job_index},
        {JOB_PAGE_PAGE_INDEX, lang_get_string("job", "Page index"), "PageIndexe", "ClvJob.JobPagePageIndex",
         3, variables.page_index},
        {JOB_PAGE_FUNCTIONS, lang_get_string("job", "Functions"), "Functions", "ClvJob.JobPageFunctionList",
         9, variables.functions},
        {JOB_PAGE_IMAGE_FILES, lang_get_string("job", "Image files"), "ImageNames",
         "ClvJob.JobPageImageNames", 4, output.image_files},
        {JOB_PAGE_TRACE_LOG, lang_get_string("job", "Trace log"), "TraceLog", "ClvJob.JobPageTraceLog", 10,
         output.trace_log},
        {JOB_PAGE_TEXT_FILES, lang_get_string("job", "Text files"), "TextFiles", "ClvJob.JobPageTextFile", 11,
         output.text_files()},
        {JOB_PAGE_FINALIZE, lang_get_string("job", "Finalize"), "Finalize", "ClvJob.JobPageFinalize", 6,
         output.finalize},
        {JOB_PAGE_PROPERTIES, lang_get_string("job", "Properties"), "Properties", "ClvJob.JobPageProperties",
         7, properties.page()},
    };
    // One slot for each tab, to be filled by the places saved in the settings. With twelve tabs
    // the valid places are 0 to 11.
    std::vector<job_tab *> places(tabs.size());
    for (job_tab &tab : tabs) {
        // A negative setting becomes a huge number by the cast, so the one comparison below
        // refuses both -1 and 12 when there are twelve tabs.
        const auto place = static_cast<size_t>(kvn_env_cfg_get_int(tab.position, tab.first_place));
        if (place < places.size())
            places[place] = &tab;
    }
    // A refused place leaves a gap as well. If two tabs both say 3, the later one takes slot 3 and
    // some other slot stays null; then all saved places are dropped and the tabs stand in the
    // order of the table above, so that no tab is lost.
    if (std::ranges::count(places, nullptr)) { // two had the same place
        LogPrint(LOG_TIME, "clv_job_init: WARNING wrong pages\n");
        std::ranges::transform(tabs, places.begin(), [](job_tab &tab) { return &tab; });
    }
    for (const job_tab *const tab : places) {
        gtk_container_set_border_width(GTK_CONTAINER(tab->page), 8);
        gtk_box_pack_start(GTK_BOX(tab->page), tab->content, TRUE, TRUE, 0);
        gtk_notebook_append_page(GTK_NOTEBOOK(notebook), tab->page, gtk_label_new(tab->label));
        gtk_notebook_set_tab_reorderable(GTK_NOTEBOOK(notebook), tab->page, TRUE);
    }
    gtk_notebook_set_scrollable(GTK_NOTEBOOK(notebook), TRUE);
    widget_at_least(notebook, 1080);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), notebook, TRUE, TRUE, 0);
    gtk_widget_show_all(notebook);
    // Connected after the pages are appended, so building the notebook does not set it off. It
    // runs after GTK's own handler, when the notebook has already changed to the new page;
    // page_on_show() in renew_use() depends on that. Leaving a page is thus the moment when new
    // fields and functions reach the forms.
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
        GtkWidget *const button = gtk_button_new_with_mnemonic(label);
        GtkWidget *const box = clv_dialog_get_button_area(self, row);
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
    // Export and import share row 1, which is visible only with the debug flag. no_show_all keeps
    // a later gtk_widget_show_all() on the window from bringing the row back. show_state() still
    // sets the export button itself, but that has no effect to be seen while its row is hidden.
    GtkWidget *const travel = clv_dialog_get_button_area(self, 1);
    gtk_widget_set_visible(travel, (global_prop.debug_flags & DEBUG_JOB_EXPORT) != 0);
    gtk_widget_set_no_show_all(travel, TRUE);
    // Only when all debug bits are set, not just some of them.
    if (global_prop.debug_flags == ~0u)
        add(2, "Var list", nullptr,
            [this] { clv_index_list_print_var_docu(stdout, *draft.variables, true); });
}

void clv_job::listen()
{
    // A script can do no more than the user: a button that show_state() has hidden or made
    // insensitive is not pressed, and the command passes without effect.
    const auto press = [](GtkWidget *button) {
        if (gtk_widget_get_visible(button) && gtk_widget_is_sensitive(button))
            gtk_button_clicked(GTK_BUTTON(button));
    };
    kvn_script_signal_follow(self, {{"signal-job-exit", [this] { clv_dialog_quit(self, JOB_EXIT_CANCEL); }},
                                    {"signal-job-show-view-page",
                                     [this](const script_signal_call &call) {
                                         // The starting value stands if the message names no tab.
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
    // An update shows the files that the draft already has, anything else starts from the template
    // that was chosen last. A job loaded before the showing is left alone.
    if (!has_begun && draft.is_new()) {
        if (state == JOB_STATE_UPDATE)
            show_files();
        else
            load_template(kvn_env_cfg_get_str(TEMPLATE, "default"));
    }
    has_begun = true;
    show_state();
    clv_job_usr_var_set_focus(entry.form);
}

void clv_job::end()
{
    embedded_job_deinit(self);
    // The pages all stand in one notebook, so their numbers are distinct and run from 0 without
    // gaps. That is what add_tabs() needs at the next start to accept the saved places.
    for (const job_tab &tab : tabs)
        kvn_env_cfg_set_int(tab.position, gtk_notebook_page_num(GTK_NOTEBOOK(notebook), tab.page));
    kvn_env_cfg_set_str(JOB_FILE, draft.job.pointer.c_str()); // for support: what was last worked on here
    kvn_env_cfg_write();
}

void clv_job::show_page(int id)
{
    // If no tab has the wanted id, the page on show stays. Changing the page emits switch-page
    // before this returns, so renew_forms() may already have written the forms and renewed the
    // buttons when the caller goes on.
    const int wanted = id == BARCODE ? +JOB_PAGE_JOB : id;
    const auto tab = std::ranges::find(tabs, wanted, &job_tab::id);
    if (tab != tabs.end())
        gtk_notebook_set_current_page(GTK_NOTEBOOK(notebook),
                                      gtk_notebook_page_num(GTK_NOTEBOOK(notebook), tab->page));
}

int clv_job::page_on_show() const
{
    GtkNotebook *const book = GTK_NOTEBOOK(notebook);
    GtkWidget *const page = gtk_notebook_get_nth_page(book, gtk_notebook_get_current_page(book));
    // The result of the search is used without a test for the end. That holds because add_tabs()
    // alone appends pages to the notebook, each from an entry of tabs; a page added elsewhere
    // would break it.
    return std::ranges::find(tabs, page, &job_tab::page)->id;
}

void clv_job::set_changed()
{
    // Reading files into the entries reports changes just as typing does. Without this, a freshly
    // loaded job would count as changed and the user would be asked about discarding it.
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
    clv_dialog_set_title(self, action);
}

// What can be done follows from what is there, from the user's rights, and from whether the names are right.
void clv_job::show_state()
{
    const bool is_loaded = state == JOB_STATE_LOADED, is_update = state == JOB_STATE_UPDATE;
    for (const job_tab &tab : tabs) {
        // For an update only the job page is left, and it can be read but not edited. Otherwise
        // all tabs are visible, and those the user has no right to are merely insensitive.
        gtk_widget_set_visible(tab.page, !is_update || tab.id == JOB_PAGE_JOB);
        gtk_widget_set_sensitive(tab.page, !is_update && (!tab.right || modes_check(tab.right)));
    }
    // The first error found wins: one on the output pages hides one on the entry pages until it is
    // corrected.
    std::string now = output.check_error();
    if (now.empty())
        now = entry.check_error();
    const bool is_right = now.empty();
    // Not an error but information: for a changed job without errors, the text that
    // job_tell_name() makes from its name.
    if (is_right && clv_dialog_get_changed(self))
        now = job_tell_name(clv_job_usr_var_get_job_name(entry.form));
    if (now != std::exchange(told, now)) // else what a script has written there stays
        clv_dialog_set_status_line(self,
                                   !is_right     ? LINE_ERROR
                                   : now.empty() ? LINE_DEFAULT
                                                 : LINE_INFO,
                                   now.c_str());

    // Not the same as is_right: a form can be free of errors and still lack something. Creating,
    // opening and finalizing need both, while Update and Save as template need no complete form.
    const bool is_complete = clv_job_usr_var_is_complete(entry.form);
    const bool may_finalize = modes_check("EnableFinalize") != 0;
    const struct {
        GtkWidget *button;
        bool visible, sensitive;
    } buttons[] = {
        {update_button, is_update, is_right},
        {open_button, is_loaded, is_complete},
        {create_button, !is_update,
         is_complete && modes_check("signal-kvn-job-create") &&
             !(is_loaded && clv_job_usr_var_is_disable_create_button(entry.form))},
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
    entry.show_rights();
    show_title();
}

// ---- the job on its pages ----

void clv_job::show_files()
{
    // Holds until all pages are read; only then is the changed mark cleared, so what was just
    // loaded counts as unchanged.
    is_loading = true;
    variables.clear();
    {
        // The name is a field as the others: a new one comes beside it, not in its place.
        const replace_unsynced working_copy;
        if (const std::string form = draft.files.file("job-index-script"); !clv_exists(form.c_str()))
            replace_file(form.c_str(), clv_get_default_job_index_script());
    }
    // Must come before the pages are read, so that they find the variables of this draft and not
    // those of the one before.
    renew_names();
    entry.read();
    scanner.read();
    hotkeys.read();
    variables.read();
    output.read();
    properties.read();
    is_loading = false;
    clv_dialog_set_changed(self, false);
    show_state();
}

void clv_job::load_template(const std::string &id)
{
    // NONE stays as it is, every other state becomes NEW. A window that had a job loaded thereby
    // loses its Open, Finalize and Delete buttons, which would have no job to work on.
    state = state == JOB_STATE_NONE ? JOB_STATE_NONE : JOB_STATE_NEW;
    if (const std::string failed = draft.begin(id); !failed.empty())
        host.tell(failed.c_str());
    show_files();
}

bool clv_job::load_job(const std::string &job_file)
{
    // The two refusals that follow come before the draft is touched, so the job on show stays as
    // it was. A job that is just being finalized is refused because it may not be edited at the
    // same time.
    const job_place place = job_place_of(job_file);
    if (!clv_exists(job_file.c_str()))
        return false;
    if (finalize_active(place.id)) {
        LogPrint(LOG_TIME, "clv_job_load_job: INFO: finalize_active==TRUE >%s<\n", job_file.c_str());
        return false;
    }
    if (!draft.load(place)) {
        host.tell(lang_get_string("job", "ERROR: open job file"));
        return false;
    }
    // Set before show_files(), which ends in show_state() and chooses the buttons by it.
    state = JOB_STATE_LOADED;
    show_files();
    return true;
}

bool clv_job::store()
{
    // New fields have to be in the forms before the pages are written. The chain below stops at
    // the first page that fails, so the later ones are then not written, and callers must give up
    // when this returns false.
    if (!renew_forms())
        return false;
    const replace_unsynced working_copy;
    return entry.write() && hotkeys.write() && variables.write_fields() && variables.write_functions() &&
           output.write() && properties.write();
}

// After a field or a function was changed: the forms have new fields, and the names new variables.
bool clv_job::renew_forms()
{
    // If only a function is new, the fields are neither written nor read again: the functions are
    // written and the names get their new variables. If a field is new, the entries are written
    // first to keep what the user typed. If nothing is new, the result is true and no file is
    // touched.
    const bool has_new_fields = variables.has_new_fields();
    if (!has_new_fields && !variables.has_new_functions())
        return true;
    const replace_unsynced working_copy;
    // Taken before anything is written, because move_values() needs the old fields to find where
    // the values stood.
    const job_draft::form_fields before = draft.fields();
    is_loading = true;
    const bool is_written =
        (!has_new_fields || (entry.write() && variables.write_fields())) && variables.write_functions();
    if (is_written && has_new_fields) {
        draft.move_values(before); // what was filled in stays
        entry.read_form();
    }
    if (is_written)
        renew_names();
    // Set to false whatever it was before, so this must not be called in the middle of another
    // load. The switch-page handler checks the flag for that reason.
    is_loading = false;
    show_state();
    return is_written;
}

void clv_job::renew_names()
{
    // The draft first: both calls below take up the variables that it has just renewed.
    draft.renew_variables();
    variables.use_variables();
    output.use_variables();
}

// "In use" follows the names on show, not those that were saved last.
void clv_job::renew_use()
{
    // Only these three pages show whether something is in use, so the names are not made anew for
    // the others.
    const int page = page_on_show();
    if (page != JOB_PAGE_JOB_INDEX && page != JOB_PAGE_PAGE_INDEX && page != JOB_PAGE_FUNCTIONS)
        return;
    const replace_unsynced working_copy;
    // If the names cannot be made, the marks stay as they were last, since a broken name says
    // nothing reliable about which variables it uses.
    if (output.write() && job_make_names(draft.files).empty()) // what is wrong stands in the status line
        variables.renew_use();
}

// ---- what the user does ----

void clv_job::create()
{
    show_page(JOB_PAGE_JOB);
    // Asked again although the button was just pressed: changing to the job page can renew the
    // forms, and show_state() may have made the button insensitive since.
    if (!gtk_widget_get_sensitive(create_button) ||
        (state == JOB_STATE_LOADED &&
         !clv_yes_no(self, lang_get_string("job", "Create a new empty job with loaded job?"))))
        return;
    if (!store() || is_gone(self))
        return;
    const bool is_confirmed = draft.must_confirm_name();
    if (is_confirmed) {
        if (!clv_job_name_ask(self, lang_get_string("job", "Confirm Job Name"), draft.files,
                              draft.template_id, false))
            return;
    }
    // Comes after the confirmation, so that it is the confirmed name that gets checked.
    if (const std::string failed = job_make_check(draft.files); !failed.empty())
        return host.tell(failed.c_str());
    {
        // Only now, so that giving up at the name or failing the check takes no numbers. The guard
        // ends with this block, before the job is made.
        const replace_unsynced working_copy;
        if (!clv_job_usr_var_take_numbers(entry.form, draft.open("job-index")))
            return host.tell(lang_get_string("job", "ERROR: open job-index file"));
    }
    // The confirmation works on the files of the draft, so the job page is read again to match
    // them. is_loading keeps that from counting as an edit.
    if (is_confirmed) {
        is_loading = true;
        entry.read();
        is_loading = false;
    }
    job_place made;
    if (const std::string failed = job_make_end(draft.files, made); !failed.empty())
        return host.tell(failed.c_str());
    clv_job_usr_var_confirm(entry.form);
    // Set only after job_make_end() has succeeded. The caller learns of the new job through
    // clv_job_get_job_file(), and end() notes it in the settings.
    draft.job = made;
    clv_dialog_quit(self, JOB_EXIT_CREATE);
}

// All that was changed goes into the job first.
void clv_job::save(int result)
{
    show_page(JOB_PAGE_JOB);
    if (draft.job.capture.empty())
        return host.tell(lang_get_string("job", "ERROR: missing job capture path"));
    // Compares the folder above the job's capture path with the finalize folder, since a job may
    // not be finalized into the place where it was captured.
    if (job_store_same_directory(directory_of(draft.job.capture), entry.finalize_folder()))
        return host.tell(lang_get_string("job", "ERROR: capture and finalize dir must be different"));
    if (!store() || is_gone(self))
        return;
    const bool is_changed = clv_dialog_get_changed(self);
    // The checks are for changed jobs only. One that is to be deleted skips them too, otherwise a
    // job with a wrong name could not be removed.
    if (is_changed && result != JOB_EXIT_DELETE) { // an old job can be opened as it is
        std::string failed = job_make_names(draft.files);
        if (failed.empty())
            failed = job_check_files(draft.files.path());
        if (!failed.empty())
            return host.tell(failed.c_str());
    }
    // Done for every result, also for an unchanged job and before deletion; the window stays open
    // if it fails. Only a changed job is then marked as modified.
    if (const std::string failed = job_make_save(draft.files, draft.job); !failed.empty())
        return host.tell(failed.c_str());
    if (is_changed)
        finalize_mark_modified(draft.job.id);
    clv_dialog_quit(self, result);
}

void clv_job::view()
{
    // Only the folders are checked. Nothing is stored first, so the viewer gets the job without
    // what was changed on the pages.
    if (job_store_same_directory(directory_of(draft.job.capture), entry.finalize_folder()))
        return host.tell(lang_get_string("job", "ERROR: capture and finalize dir must be different"));
    clv_dialog_quit(self, JOB_EXIT_VIEWER);
}

void clv_job::test_index()
{
    // The test runs on the files of the draft, so they must first hold what is on the pages, with
    // the names made from it. The job itself is not saved by this.
    if (!store() || is_gone(self))
        return;
    if (const std::string failed = job_make_names(draft.files); !failed.empty())
        return host.tell(failed.c_str());
    GtkWidget *const test = clv_index_test_new();
    clv_index_test_set_path(test, draft.files.path());
    clv_dialog_run_with_toplevel(test, self, true);
}

void clv_job::browse_jobs()
{
    if (!clv_dialog_check_discard(self))
        return;
    GtkWidget *const browser = clv_job_browser_new();
    clv_job_browser_set_policy(browser, JOB_BROWSER_EDIT_ONE); // Return loads it here
    clv_job_browser_set_page(browser, page_on_show());
    // The browser is kept after its run, so that the chosen job and page can be read from it; then
    // it is destroyed here.
    const int result = clv_dialog_run_with_toplevel(browser, self, false);
    const std::string chosen = clv_job_browser_get_job_file(browser);
    const int page = clv_job_browser_get_page(browser);
    gtk_widget_destroy(browser);
    if (is_gone(self))
        return;
    // Edit loads the job and stays, Open loads it and ends the window at once. If the chosen job
    // cannot be loaded, or the browser was cancelled, the job from before is read again, and if
    // that fails too, the template takes its place. The pointer is copied for that call because
    // load_job() takes a reference and replaces the very draft that holds the string.
    if ((result == JOB_BROWSER_OPEN || result == JOB_BROWSER_EDIT) && load_job(chosen)) {
        show_page(page);
        if (result == JOB_BROWSER_OPEN)
            clv_dialog_quit(self, JOB_EXIT_SELECT);
        return;
    }
    // The loaded one may have been finalized or deleted there.
    if (!draft.job.pointer.empty() && !load_job(std::string(draft.job.pointer)))
        load_template(kvn_env_cfg_get_str(TEMPLATE, "default"));
}

void clv_job::change_template()
{
    if (!clv_dialog_check_discard(self))
        return;
    GtkWidget *const browser = clv_job_templ_browser_new();
    clv_job_templ_browser_set_templ_id(browser, draft.template_id.c_str());
    // The result 0 means that a template was chosen; an empty id is treated like cancelling.
    const bool is_chosen = clv_dialog_run_with_toplevel(browser, self, false) == 0;
    const std::string id = clv_job_templ_browser_get_templ_id(browser);
    gtk_widget_destroy(browser);
    if (!is_chosen || id.empty())
        return;
    load_template(id);
    // Remembered as the template with which begin() starts the next new job.
    kvn_env_cfg_set_str(TEMPLATE, id.c_str());
    kvn_env_cfg_write();
    job_template chosen;
    chosen.id = id;
    if (!job_template_set_quick_select(chosen, true))
        host.tell(lang_get_string("job", "ERROR: open job file"));
    kvn_script_signal_send("signal-script-templ-list-changed");
}

// From a copy: the job itself stays as it is.
void clv_job::save_template()
{
    show_page(JOB_PAGE_JOB);
    job_files copy;
    if (!store() || is_gone(self))
        return;
    // Made after store(), so the template gets what is on the pages now, saved or not.
    if (!copy.load(draft.files.path()))
        return host.tell(lang_get_string("job", "ERROR: copy job template"));
    const std::string name = job_template_ask_name(self, copy,
                                                   global_prop.debug_flags & DEBUG_JOB_EXPORT
                                                       ? draft.template_id
                                                       : clv_job_usr_var_get_job_name(entry.form),
                                                   entry.remark());
    if (name.empty())
        return;
    const std::string failed = job_make_save_template(copy, name);
    // Sent whether or not the saving worked. Whoever receives it may close this window, hence the
    // question after it, before the result is told.
    kvn_script_signal_send("signal-script-templ-list-changed");
    if (is_gone(self))
        return;
    if (!failed.empty())
        return host.tell(failed.c_str());
    clv_dialog_set_status_line(self, LINE_READY, job_template_saved_text(name).c_str());
}

void clv_job::export_job()
{
    const std::string directory = dir_sel(self, lang_get_string("job", "Browse Export Path"), nullptr);
    // Without a chosen folder or a loaded job there is nothing to do, and only the log says so.
    // What is exported is the job at its own place; changes still on the pages are not stored for
    // it.
    if (directory.empty() || draft.job.capture.empty())
        LogPrint(LOG_TIME, "clv_job_export_cb: No export\n");
    else if (job_copy_export(self, draft.job, directory) && !is_gone(self))
        clv_dialog_set_status_line(
            self, LINE_READY,
            clv_strdup_printf(lang_get_string_fmt("job", "The job is exported into %s."), directory.c_str())
                .c_str());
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
    // A folder counts as an exported job if it has job/job-info in it. It is remembered for the
    // next import only after this test, so a wrong choice does not replace the last good one.
    if (!clv_exists(gen_path({source, "job", "job-info"}).c_str()))
        return host.tell(lang_get_string("job", "ERROR: No job present"));
    kvn_env_cfg_set_str(SOURCE, source.c_str());
    const std::string target = dir_sel(self, lang_get_string("job", "Browse Import Destination Path"),
                                       kvn_env_get_global_capture_path().c_str());
    clv_dialog_set_status_line(self, LINE_DEFAULT, ""); // of another job
    job_place made;
    // Each step needs the one before: a chosen target, a finished copy, a window that is still
    // there, and a job that loads. If one fails, the page on show is not changed.
    if (!target.empty() && job_copy_import(self, source, target, made) && !is_gone(self) &&
        load_job(made.pointer))
        show_page(JOB_PAGE_JOB);
}

} // namespace

// ---- what others call ----

int clv_job_page_str_to_id(const char *name) { return trans_str_id(PAGE_NAMES, name, JOB_PAGE_JOB); }

GType clv_job_get_type()
{
    // GObject allows a type name to be registered once, so the static keeps the result of the
    // first call for all later ones.
    static const GType type = widget_class<clv_job>("ClvJob", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_job_new() { return widget_new(clv_job_get_type()); }

void clv_job_set_job_state(GtkWidget *window, clv_job_state state)
{
    // Meant for the time before the window is shown: with JOB_STATE_UPDATE, begin() shows the
    // files of the draft instead of loading a template. It changes the buttons and tabs at once
    // but reads no files.
    self_of(window).state = state;
    self_of(window).show_state();
}

bool clv_job_load_job(GtkWidget *window, const std::string &job_file, int page)
{
    // The page is changed only after a successful load; on false the window stays on the page it
    // had.
    if (!self_of(window).load_job(job_file))
        return false;
    self_of(window).show_page(page);
    return true;
}

void clv_job_set_job_page_focus(GtkWidget *window) { clv_job_usr_var_set_focus(self_of(window).entry.form); }
// After a creation this is the new job, as create() puts it into the draft before the window ends.
std::string clv_job_get_job_file(GtkWidget *window) { return self_of(window).draft.job.pointer; }
std::string clv_job_get_job_capture_path(GtkWidget *window) { return self_of(window).draft.job.capture; }
GtkWidget *clv_job_get_usr_var(GtkWidget *window) { return self_of(window).entry.form; }
