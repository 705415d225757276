/*
 * Builds the pages of the job window and carries values between their widgets and the files of the
 * job. A page usually has three parts: build makes the widgets and keeps them in clv_job, read
 * fills them from the files, and write stores them and returns false on failure. The pages are not
 * independent: the numbering start sits on one of two pages, the finalize folder is shown on one
 * page and stored by another, and two pages share the finalize settings in memory. So the pages
 * have to be built before the first one is read, and the image files page has to be written before
 * the finalize page. Edits are reported through set_changed.
 */
#include "config/global_prop.h"
#include "config/kvn_cfg_whole.h"
#include "config/kvn_env.h"
#include "dialog/dialog_rows.h"
#include "dialog/scrolled.h"
#include "editors/clv_function.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "hotkeys/clv_hotkey_page.h"
#include "job/trace_log.h"
#include "jobs/clv_image_files.h"
#include "jobs/clv_index.h"
#include "jobs/clv_job_members.h"
#include "jobs/clv_job_usr_var.h"
#include "jobs/clv_trace_log.h"
#include "jobs/job_directories.h"
#include "jobs/numbering_orders.h"
#include "pages/clv_img_cmd.h"
#include "settings/clv_device_finder.h"

namespace
{

// The form of the properties page. The names of the box, the config and the signals have to match
// those that clv_job::properties is constructed with: "job_properties_vbox", "cfg-job-properties"
// and the prefix "signal-job-properties-". The delays are whole seconds from 0 to 20, with 1 as
// the default. JobProperties.ConfirmJobName is also read by must_confirm_name, so the key has to
// stay the same in both places.
constexpr char PROPERTIES[] = R"layout(
variable "kvn-cfg-t" "cfg-job-properties";
item vbox "job_properties_vbox" {
  top = 1;
  item cfg_box "job_properties_box" {
    padding = 2; orientation = "horizontal"; label_x = 240; entry_x = 120; kvn_cfg = "cfg-job-properties";
    signal_set_cfg = "signal-job-properties-set-cfg"; signal_get_cfg = "signal-job-properties-get-cfg";
    signal_changed = "signal-job-properties-changed";
    item cfg_spin {
      label = lang_get_string("job-properties", "Batch scan start delay time (sec.)");
      var = "JobProperties.BatchStartDelayTime"; remote = "JobProperties.BatchStartDelayTime";
      typ = "int"; min = 0; max = 20; default_value = "1";
    }
    item cfg_spin {
      label = lang_get_string("job-properties", "Batch scan delay time (sec.)");
      var = "JobProperties.BatchDelayTime"; remote = "JobProperties.BatchDelayTime";
      typ = "int"; min = 0; max = 20; default_value = "1";
    }
    item cfg_spin {
      label = lang_get_string("job-properties", "Image delay time (sec.)");
      var = "JobProperties.ImageDelayTime"; remote = "JobProperties.ImageDelayTime";
      typ = "int"; min = 0; max = 20; default_value = "1";
    }
    item cfg_separator { padding = 2; }
    item cfg_spin {
      label = lang_get_string("job-properties", "Masking delay time (sec.)");
      var = "JobProperties.MaskingDelayTime"; remote = "JobProperties.MaskingDelayTime";
      typ = "int"; min = 0; max = 20; default_value = "1";
    }
    item cfg_separator { padding = 2; }
    item cfg_combo {
      label = lang_get_string("job-properties", "Scan Tool open mode");
      var = "JobProperties.ScantoolOpenMode"; remote = "JobProperties.ScantoolAlwaysOpen";
      typ = "int"; default_value = "0";
      item cfg_combo_entry { label = lang_get_string("job-properties", "Off"); value = "0"; }
      item cfg_combo_entry { label = lang_get_string("job-properties", "Open"); value = "1"; }
    }
    item cfg_check {
      label = lang_get_string("job-properties", "Confirm job name");
      var = "JobProperties.ConfirmJobName"; remote = "JobProperties.ConfirmJobName"; typ = "int";
    }
    item cfg_check {
      label = lang_get_string("job-properties", "Copy user name");
      var = "JobProperties.CopyUserName"; remote = "JobProperties.CopyUserName"; typ = "int";
    }
  }
})layout";

// Keys in the shared finalize settings. The image files page sets the first and the finalize page
// the second; write_finalize writes them out together.
constexpr char NUMBERING_ORDER[] = "Finalize.NumberingOrder", BATCH[] = "Finalize.FinalizeBatch";

// A row that only shows a text, which may be long.
GtkWidget *add_text(GtkWidget *dialog, GtkWidget *box, const char *caption)
{
    GtkWidget *const label = clv_dialog_add_label(dialog, box, caption, "");
    // Cut in the middle, so that of a long path both the beginning and the file name stay visible;
    // show_text puts the whole text into the tooltip.
    gtk_label_set_ellipsize(GTK_LABEL(label), PANGO_ELLIPSIZE_MIDDLE);
    return label;
}

// An empty text removes the tooltip, so no empty one pops up.
void show_text(GtkWidget *label, const std::string &text)
{
    gtk_label_set_text(GTK_LABEL(label), clv_str_valid(text).c_str());
    gtk_widget_set_tooltip_text(label, text.empty() ? nullptr : clv_str_valid(text).c_str());
}

// Relies on the row that add_text made: the caption is its first child, before the value. The
// autoptr frees only the list, the widgets stay with the row.
void set_caption(GtkWidget *value, const char *text)
{
    g_autoptr(GList) row = gtk_container_get_children(GTK_CONTAINER(gtk_widget_get_parent(value)));
    gtk_label_set_text(GTK_LABEL(row->data), text);
}

// Called by build_job or by build_image_files, depending on numbering_offset_in_job_page, so the
// window has one such field. The reading and writing is done by the job page in both cases.
GtkWidget *add_numbering_start(GtkWidget *dialog, GtkWidget *box)
{
    GtkWidget *const start = clv_dialog_add_spin_button(
        dialog, box, lang_get_string("job", "Numbering start"), 1, -1000000, 1000000, 0);
    gtk_widget_set_tooltip_text(start, lang_get_string("job", "Numbering start (variable image_offset)"));
    return start;
}

} // namespace

// ---- files ----

std::shared_ptr<kvn_cfg> clv_job::read(const char *name) const
{
    // Never returns null: if nothing could be read, the callers get an empty config and their
    // defaults apply, so they may use ->root without a check. Only the result 2 is told, with the
    // name of the file, as in "ERROR: open job file >job-index<".
    std::shared_ptr<kvn_cfg> cfg;
    if (kvn_cfg_read_whole(files.file(name), cfg) == 2)
        tell((lang_get_string("job", "ERROR: open job file") + (std::string(" >") + name + '<')).c_str());
    return cfg ? cfg : kvn_cfg_from_mem("");
}

// For values that are to be changed: takes no lock and, unlike read(), tells nothing. What is set
// in the config still has to be written, as write_job does for the job record.
std::shared_ptr<kvn_cfg> clv_job::open(const char *name) const
{
    return kvn_cfg_new(files.file(name).c_str(), LOCK_MODE_NONE);
}

// Used by the trace log and the text files pages, each of which passes only the texts of its own
// page.
bool clv_job::write_texts(const clv_index_list &texts) const
{
    if (job_text_write(files.path(), texts) == 0)
        return true;
    tell(lang_get_string("job", "ERROR: write index strings"));
    return false;
}

// ---- the job itself ----

GtkWidget *clv_job::build_job()
{
    GtkWidget *const box = gtk_vbox_new(FALSE, 2), *const forms = gtk_vbox_new(FALSE, 2);
    usr_var = clv_job_usr_var_new();
    page_values = clv_img_cmd_new();
    for (GtkWidget *form : {usr_var, page_values})
        gtk_box_pack_start(GTK_BOX(forms), form, FALSE, FALSE, 2);
    // Only the two forms scroll; the rows packed below stay in view however many fields the
    // template has.
    gtk_box_pack_start(GTK_BOX(box), scrolled_new(forms, 400), FALSE, TRUE, 0); // some jobs have many fields
    gtk_box_pack_start(GTK_BOX(box), gtk_hseparator_new(), FALSE, FALSE, 4);
    if (global_prop.numbering_offset_in_job_page)
        numbering_start = add_numbering_start(self, box);
    info = clv_dialog_add_entry(self, box, lang_get_string("job", "Job info"));
    gtk_widget_set_size_request(info, dialog_get_entry_x_size() * 3 / 2, -1); // a sentence
    job_id = add_text(self, box, lang_get_string("job", "Job id"));
    // The button goes into the row of the label, which is the label's parent; add_text returns
    // only the value label.
    clv_box_add_button(gtk_widget_get_parent(job_id), lang_get_string("job", "_Browse"),
                       lang_get_string("job", "Browse and load job file/s"), [this] { browse_jobs(); });
    template_name = add_text(self, box, lang_get_string("job", "Job template"));
    template_button = clv_box_add_button(
        gtk_widget_get_parent(template_name), lang_get_string("job", "_Change"),
        lang_get_string("job", "Change default job template"), [this] { change_template(); });
    on_signal(usr_var, "usr-var-changed", [this] { set_changed(); });
    on_signal(page_values, "img-cmd-changed", [this] { set_changed(); });
    return box;
}

// Each form gets its script before its values, since the script decides which fields there are.
// Needs the pages with numbering_start built, which may be the image files page.
void clv_job::read_job()
{
    const auto index = read("job-index"), record = read("job");
    // A job that is not loaded counts as new for the form, as is_new does in the dialog that asks
    // for the name.
    clv_job_usr_var_set_script(usr_var, files.file("job-index-script"), state != JOB_STATE_LOADED, self);
    clv_job_usr_var_get_cfg(usr_var, index);
    clv_img_cmd_set_script(page_values, files.file("page-index-script").c_str(), template_id.c_str(),
                           {.vertical = false,
                            .label_x = dialog_get_label_x_size(),
                            .entry_x = dialog_get_entry_x_size(),
                            .init = true,
                            .parent = self});
    clv_img_cmd_get_cfg(page_values, read("page-index"));
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(numbering_start),
                              kvn_cfg_id_get_int(index->root, "numbering_offset", 1));
    gtk_entry_set_text(GTK_ENTRY(info),
                       clv_str_valid(kvn_cfg_id_get_str(record->root, "Job.ShortInfo", "")).c_str());
    show_text(job_id, job.id);
    // For a loaded job this is the template it was made from, otherwise the one a new job will
    // use. If the record names no template, template_id is shown.
    set_caption(template_name, state == JOB_STATE_LOADED ? lang_get_string("job", "Origin job template")
                                                         : lang_get_string("job", "Job template"));
    show_text(template_name, kvn_cfg_id_get_str(record->root, "Job.JobTemplateName", template_id.c_str()));
}

// Stores more than its own page shows: the finalize folder comes from the directories page, which
// has no write method, and the numbering start may stand on the image files page.
bool clv_job::write_job()
{
    const auto index = open("job-index"), record = open("job");
    const std::string remark = gtk_entry_get_text(GTK_ENTRY(info));
    kvn_cfg_id_set_int(index->root, "numbering_offset",
                       gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(numbering_start)));
    kvn_cfg_id_set_str(index->root, "finalize_path", clv_path_combo_get_path(finalize_path).c_str());
    // The remark goes into two files, under different keys: job_info_short in job-index and
    // Job.ShortInfo in the job record. read_job takes it from the record, so both have to be set
    // together.
    kvn_cfg_id_set_str(index->root, "job_info_short", remark.c_str());
    kvn_cfg_id_set_str(record->root, "Job.ShortInfo", remark.c_str());
    // The values above are set first, because the form is handed the same index config. If either
    // form fails, the job record is not written, and its new remark stays in memory only.
    if (!clv_job_usr_var_set_cfg(usr_var, index) || !clv_img_cmd_set_cfg(page_values, open("page-index")))
        return false;
    if (kvn_cfg_write(*record) == 0)
        return true;
    tell(lang_get_string("job", "ERROR: open job file"));
    return false;
}

// ---- scanner ----

GtkWidget *clv_job::build_scanner()
{
    // The chosen scanner is not among the job's files, so this page has no write method: a choice
    // takes effect at once and does not mark the job as changed.
    GtkWidget *const box = gtk_vbox_new(FALSE, 2);
    scanner_id = add_text(self, box, lang_get_string("job", "Scanner ID"));
    clv_box_add_button(gtk_widget_get_parent(scanner_id), lang_get_string("job", "S_elect/Add"),
                       lang_get_string("job", "Select/Add scanner"), [this] { choose_scanner(); });
    scanner_name = add_text(self, box, lang_get_string("job", "Scanner name"));
    scanner_address = add_text(self, box, lang_get_string("job", "Scanner address"));
    scanner_proxy = add_text(self, box, lang_get_string("job", "Proxy address"));
    return box;
}

void clv_job::read_scanner()
{
    // Reads the choice anew each time, so the page also follows a scanner that was chosen
    // elsewhere. The window title is renewed along with it.
    const std::string id = kvn_scanner_cfg_get_chosen();
    const kvn_scanner_cfg scanner = kvn_scanner_cfg_read_file(nullptr, id.c_str());
    show_text(scanner_id, scanner.id);
    show_text(scanner_name, scanner.name);
    show_text(scanner_address, scanner.host);
    show_text(scanner_proxy, scanner.proxy);
    show_title();
}

// The id has to be fetched before the finder is destroyed. A cancelled dialog, or one closed
// without a change, leaves the chosen scanner alone.
void clv_job::choose_scanner()
{
    GtkWidget *const finder = clv_device_finder_new();
    const bool is_chosen =
        clv_dialog_run_with_toplevel(finder, self, false) == 0 && clv_device_finder_if_changed(finder);
    const std::string id = clv_device_finder_get_id(finder);
    gtk_widget_destroy(finder);
    if (!is_chosen)
        return;
    // An empty id means that no scanner was picked, which is stored as NO_SCANNER and not as an
    // empty text.
    kvn_scanner_cfg_choose(id.empty() ? NO_SCANNER : id);
    read_scanner();
}

// ---- directories ----

GtkWidget *clv_job::build_directories()
{
    // The finalize folder set here is stored by write_job, into job-index; the location is only
    // shown.
    GtkWidget *const box = gtk_vbox_new(FALSE, 2);
    capture_top = job_capture_combo_new();
    finalize_path = job_finalize_combo_new();
    for (GtkWidget *path : {capture_top, finalize_path})
        gtk_box_pack_start(GTK_BOX(box), path, FALSE, FALSE, 2);
    for (GtkWidget *path : {capture_top, finalize_path})
        clv_path_combo_on_change(path, [this] { set_changed(); });
    location = add_text(self, box, lang_get_string("job", "The loaded job is locatet at"));
    return box;
}

// A job keeps where its files go, whatever new ones get.
void clv_job::read_directories()
{
    const std::string kept = kvn_cfg_id_get_str(read("job-index")->root, "finalize_path", "");
    // A job without a folder of its own shows the global one: an empty finalize_path gives the
    // global path, "/data/a" is shown as it is. As write_job stores what the combo gives, the
    // global path can become the job's own when the job is saved.
    clv_path_combo_show_path(finalize_path, kept.empty() ? kvn_env_get_global_finalize_path() : kept);
    show_text(location, job.capture);
}

// ---- hotkeys ----

GtkWidget *clv_job::build_hotkeys()
{
    hotkeys = clv_hotkey_page_new();
    // The flag is kept apart from the general changed state, because write_hotkeys has to know
    // whether the keys themselves were edited.
    on_signal(hotkeys, "hotkey_changed", [this] {
        has_new_hotkeys = true;
        set_changed();
    });
    return hotkeys;
}

void clv_job::read_hotkeys()
{
    // Reading starts over with what the files hold, so earlier edits no longer count. Without
    // this, write_hotkeys would write the page back although nobody had touched it since.
    has_new_hotkeys = false;
    if (!clv_hotkey_page_read_files(hotkeys, files.path()))
        tell(lang_get_string("job", "ERROR: open hotkey file"));
}

// Those that nobody has changed here may be changed in the main window meanwhile.
bool clv_job::write_hotkeys()
{
    // Unedited keys count as success and the files are not touched, so a change made in the main
    // window survives. The flag is not cleared here.
    if (!has_new_hotkeys || clv_hotkey_page_write_files(hotkeys, files.path()) == 0)
        return true;
    tell(lang_get_string("job", "ERROR: write hotkey file"));
    return false;
}

// ---- names ----

GtkWidget *clv_job::build_job_index()
{
    // The two index pages are the same widget in two kinds, INDEX_JOB and INDEX_PAGE. Each is
    // given the window as its dialog.
    job_index = clv_index_new(INDEX_JOB);
    clv_index_set_dialog(job_index, self);
    return job_index;
}

void clv_job::read_job_index() { clv_index_read_templ_file(job_index, files.path()); }
// The result of the widget is passed on, and nothing is told from here; the same holds for the
// page index and the functions.
bool clv_job::write_job_index() { return clv_index_write_templ_file(job_index, files.path()); }

GtkWidget *clv_job::build_page_index()
{
    page_index = clv_index_new(INDEX_PAGE);
    clv_index_set_dialog(page_index, self);
    return page_index;
}

void clv_job::read_page_index() { clv_index_read_templ_file(page_index, files.path()); }
bool clv_job::write_page_index() { return clv_index_write_templ_file(page_index, files.path()); }

GtkWidget *clv_job::build_functions()
{
    functions = clv_function_new();
    clv_function_set_dialog(functions, self);
    // The functions, image files and trace log pages, and the rows of paths, all ask for the same
    // test, which therefore belongs to the window.
    on_signal(functions, "function-index-test", [this] { test_index(); });
    return functions;
}

void clv_job::read_functions() { clv_function_read_file(functions, files.path(), false); }
bool clv_job::write_functions() { return clv_function_write_file(functions, files.path()); }

// ---- output files ----

GtkWidget *clv_job::build_image_files()
{
    // The row for the image path comes from `paths`, whose other part, text_files, is a page of
    // its own.
    GtkWidget *const box = gtk_vbox_new(FALSE, 2);
    gtk_box_pack_start(GTK_BOX(box), paths.image_path, FALSE, FALSE, 0);
    images = clv_image_files_new();
    gtk_box_pack_start(GTK_BOX(box), images, TRUE, TRUE, 0);
    // The counterpart of the condition in build_job: exactly one of the two pages makes the field.
    if (!global_prop.numbering_offset_in_job_page)
        numbering_start = add_numbering_start(self, box);
    order = clv_dialog_add_combo_box(self, box, lang_get_string("job", "Numbering order"));
    order_help = gtk_label_new(nullptr);
    gtk_misc_set_alignment(GTK_MISC(order_help), 0, 0.5);
    gtk_label_set_line_wrap(GTK_LABEL(order_help), TRUE);
    gtk_widget_set_size_request(order_help, 560, -1);
    gtk_box_pack_start(GTK_BOX(gtk_widget_get_parent(order)), order_help, FALSE, FALSE, 8);
    // The explanation beside the combo follows the chosen order. While the list is cleared and
    // filled anew nothing may be chosen, and then the text is empty.
    on_signal(order, "changed", [this] {
        const clv_combo_row *const chosen = clv_dialog_combo_get(order);
        gtk_label_set_text(GTK_LABEL(order_help), chosen ? clv_str_valid(chosen->help).c_str() : "");
    });
    on_signal(images, "image-files-index-test", [this] { test_index(); });
    on_signal(images, "image-files-check-error", [this] { set_changed(); });
    // These two callbacks serve the whole of `paths`, so changes on the text files page arrive
    // here too; build_text_files connects nothing.
    paths.changed = [this] { set_changed(); };
    paths.index_test = [this] { test_index(); };
    return box;
}

// Which orders can be offered depends on the variables, so the list is made anew and the choice
// put back by its string.
void clv_job::show_orders()
{
    const clv_combo_row *const chosen = clv_dialog_combo_get(order);
    // Copied before the list is cleared, since `chosen` points to a row of that list. With nothing
    // chosen, as before the first filling, the string is empty.
    const std::string kept = chosen ? chosen->string : "";
    clv_dialog_combo_clr(order);
    for (clv_combo_row &row : numbering_orders_get(*variables))
        clv_dialog_combo_add_entry(order, std::move(row));
    clv_dialog_combo_set_entry_by_string(order, kept.c_str());
}

// Needs `finalize` to be set already, as its root is used here. The settings are handed to the
// widget before it loads its files, and the orders are listed before the stored one is selected,
// because only an entry of the list can be chosen.
void clv_job::read_image_files()
{
    clv_image_files_set_cfg_finalize(images, finalize);
    clv_image_files_load(images, files.path());
    show_orders();
    clv_dialog_combo_set_entry_by_string(order,
                                         kvn_cfg_id_get_str(finalize->root, NUMBERING_ORDER, "").c_str());
}

bool clv_job::write_image_files()
{
    // Sets the order in the shared settings only, so this has to run before write_finalize, which
    // writes them to the file. With nothing chosen the order that was stored stays.
    if (const clv_combo_row *const chosen = clv_dialog_combo_get(order))
        kvn_cfg_id_set_str(finalize->root, NUMBERING_ORDER, chosen->string.c_str());
    return clv_image_files_save(images, files.path()) == 0;
}

GtkWidget *clv_job::build_trace_log()
{
    trace = clv_trace_log_new();
    on_signal(trace, "trace-log-index-test", [this] { test_index(); });
    on_signal(trace, "trace-log-check-error", [this] { set_changed(); });
    return trace;
}

void clv_job::read_trace_log()
{
    // The texts come from index-strings, the file that the text files page reads as well; each
    // page takes its own part out of it.
    clv_trace_log_set(trace, clv_trace_log_read_index_strings(*read("index-strings")));
}

bool clv_job::write_trace_log()
{
    // The page's settings are turned into a list of texts first, and write_texts tells the user if
    // that list cannot be stored.
    clv_index_list texts;
    clv_trace_log_get_function_list(clv_trace_log_get(trace), texts);
    return write_texts(texts);
}

// The widget that `paths` already holds is the page itself, so there is nothing to build.
GtkWidget *clv_job::build_text_files() { return paths.text_files; }
void clv_job::read_text_files() { paths.set(job_paths_read_index_strings(*read("index-strings"))); }

bool clv_job::write_text_files()
{
    clv_index_list texts;
    // Takes the rows of `paths` as a whole, so the image path shown on the image files page is not
    // forgotten: it is a part of the same object.
    job_paths_get_function_list(paths.get(), texts);
    return write_texts(texts);
}

// ---- what happens with the job ----

GtkWidget *clv_job::build_properties()
{
    // The layout has to be set before the widget is handed out as the page.
    properties.set_text(PROPERTIES, "job-properties", {.vertical = false, .parent = self});
    properties.changed = [this](bool) { set_changed(); };
    return properties.widget;
}

void clv_job::read_properties() { properties.show(read("job-properties")); }
// Stores into a freshly opened config, not into the one that read_properties has shown.
bool clv_job::write_properties() { return properties.store(open("job-properties")); }

bool clv_job::must_confirm_name() const
{
    // Asks the file and not the check box, so a new tick counts only after write_properties has
    // stored it. Without an entry no confirmation is needed.
    return kvn_cfg_id_get_int(open("job-properties")->root, "JobProperties.ConfirmJobName", 0) != 0;
}

GtkWidget *clv_job::build_finalize()
{
    GtkWidget *const box = gtk_vbox_new(FALSE, 2);
    batch = clv_dialog_add_entry(self, box, lang_get_string("job", "Finalize batch"));
    clv_box_add_button(gtk_widget_get_parent(batch), lang_get_string("job", "_Browse"),
                       lang_get_string("job", "Select finalize batch"), [this] {
                           // Taken when the button is pressed, so the file selection gets the path
                           // that stands in the entry now, also one typed by hand. The folder from
                           // the environment is passed beside it.
                           const std::string now = clv_str_trim(gtk_entry_get_text(GTK_ENTRY(batch)));
                           clv_dialog_read_file_sel(
                               self, batch, lang_get_string("job", "Select Finalize Batch"),
                               kvn_env_get("KVN_PATH_FINALIZE_BATCH_FILES").c_str(), now.c_str(),
                               {file_filter_of(lang_get_string("job", "Shell script(*.sh)"))}, false);
                       });
    return box;
}

void clv_job::read_finalize()
{
    // Shows the shared settings and not a fresh copy of the file, so `finalize` has to be loaded
    // before.
    gtk_entry_set_text(GTK_ENTRY(batch),
                       clv_str_valid(kvn_cfg_id_get_str(finalize->root, BATCH, "")).c_str());
}

// Blanks around the path are cut off before it is stored. The write covers the shared settings as
// a whole, including the numbering order that write_image_files has put there; if it fails, the
// new values remain in memory.
bool clv_job::write_finalize()
{
    kvn_cfg_id_set_str(finalize->root, BATCH, clv_str_trim(gtk_entry_get_text(GTK_ENTRY(batch))).c_str());
    if (kvn_cfg_write(*finalize) == 0)
        return true;
    tell(lang_get_string("job", "ERROR: open kvn-finalize file"));
    return false;
}
