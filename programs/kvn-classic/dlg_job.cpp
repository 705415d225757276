/*
 * Runs the dialog that picks, creates or deletes a job, working directly on the caller's
 * classic_job. Whenever the name changes, fill() rebuilds that job from a kept copy, the defaults,
 * its file if it has one and the program options, and shows the result. exists_ then decides which
 * fields can be edited and what the main button says. That button leads to take(), which reads the
 * entries back, checks them, asks the scanner and creates a new job before the dialog ends.
 */
#include "dlg_job.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/entry_file_char.h"
#include "dialog/file_sel.h"
#include "dialog/wait_for.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/status_text.h"
#include "scanner/ask_scanner.h"

#include <filesystem>

namespace
{

// The constructor builds and fills the widgets, run() shows them. The signal handlers keep `this`,
// so the object must stay in place meanwhile.
class job_dialog
{
public:
    job_dialog(classic_job &job, const classic_options &options);
    dlg_job_result run(GtkWidget *parent);

private:
    GtkWidget *add_entry(const char *caption, bool is_name);
    void add_digits();
    void add_buttons();

    void list_jobs();
    void fill(); // for the name that stands there
    void read_entries();
    void take();
    void look();
    void remove();
    const char *find_fault() const; // null: a scan could begin
    bool ask_scanner_of_job();
    bool create();
    void tell(const char *text) { clv_msg_box(dialog_, text); }
    void end(dlg_job_result result);

    classic_job &job_;
    classic_job before_; // what a name without a file starts from
    const classic_options &options_;
    dlg_job_result result_ = DLG_JOB_CANCEL;
    // exists_ says that the name in the entry has a job file that could be read. is_filling_
    // silences the handler of the name while remove() rebuilds the list.
    bool exists_ = false, is_filling_ = false;

    GtkWidget *dialog_ = clv_dialog_new(), *names_ = gtk_combo_box_entry_new_text();
    // Members are initialised in the order of their declaration, so names_ must stay above this.
    GtkWidget *name_ = gtk_bin_get_child(GTK_BIN(names_));
    GtkWidget *scan_dir_, *browse_, *scan_file_, *addresse_, *proxy_, *digits_[4];
    GtkWidget *ok_, *viewer_, *delete_;
};

std::string text_of(GtkWidget *entry) { return clv_str_trim(gtk_entry_get_text(GTK_ENTRY(entry))); }

void set_text(GtkWidget *entry, const std::string &text)
{
    gtk_entry_set_text(GTK_ENTRY(entry), text.c_str());
    gtk_widget_set_tooltip_text(entry, text.c_str()); // long paths
}

job_dialog::job_dialog(classic_job &job, const classic_options &options)
    : job_(job), before_(job), options_(options)
{
    clv_dialog_set_title(dialog_, lang_get_string("dlg_job", "Job"));
    clv_dialog_set_policy(dialog_, DIALOG_CENTER);
    clv_dialog_add_widget(dialog_, nullptr, names_, lang_get_string("dlg_job", "Job name"));
    entry_file_char_event(name_);

    GtkWidget *folder = gtk_hbox_new(FALSE, 4);
    scan_dir_ = gtk_entry_new();
    browse_ = gtk_button_new_with_mnemonic(lang_get_string("dlg_job", "Browse"));
    gtk_box_pack_start(GTK_BOX(folder), scan_dir_, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(folder), browse_, FALSE, FALSE, 0);
    clv_dialog_add_widget(dialog_, nullptr, folder, lang_get_string("dlg_job", "Scan directory"));
    // Starts in the folder above the present one: with /data/a shown it opens at /data, and
    // choosing /pics for job b gives /pics/b. An empty choice leaves the entry alone.
    on_signal(browse_, "clicked", [this] {
        // One that holds the folders of many jobs: this one gets its own there.
        const std::string chosen = dir_sel(dialog_, lang_get_string("dlg_job", "Select image folder"),
                                           clv_split_path_file(text_of(scan_dir_)).directory.c_str());
        if (!chosen.empty())
            set_text(scan_dir_, gen_path({chosen, text_of(name_)}));
    });

    scan_file_ = add_entry(lang_get_string("dlg_job", "Image file name"), true);
    addresse_ = add_entry(lang_get_string("dlg_job", "IP address"), false);
    gtk_widget_set_sensitive(addresse_, options.url.empty());
    proxy_ = add_entry(lang_get_string("dlg_job", "Proxy address"), false);
    GtkWidget *line = gtk_hseparator_new();
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog_)), line, FALSE, TRUE, 0);
    add_digits();
    add_buttons();

    list_jobs();
    // fill() takes name and address from the entries, so both are set before it. The handler comes
    // last, or these texts would already set it off.
    gtk_entry_set_text(GTK_ENTRY(name_), job.job.c_str());
    gtk_entry_set_text(GTK_ENTRY(addresse_), job.addresse.c_str());
    fill();
    on_signal(name_, "changed", [this] {
        if (!is_filling_)
            fill();
    });
}

GtkWidget *job_dialog::add_entry(const char *caption, bool is_name)
{
    GtkWidget *entry = clv_dialog_add_widget(dialog_, nullptr, gtk_entry_new(), caption);
    if (is_name)
        entry_file_char_event(entry);
    return entry;
}

void job_dialog::add_digits()
{
    GtkWidget *row = gtk_hbox_new(FALSE, 16), *first = nullptr;
    // `first` is null for the first button, which opens the group that the others join. The labels
    // run from 2 to 5, so digits_[i] stands for i + 2 digits.
    for (int digits = 2; GtkWidget * &button : digits_) {
        button = gtk_radio_button_new_with_label_from_widget(GTK_RADIO_BUTTON(first),
                                                             std::to_string(digits++).c_str());
        first = first ? first : button;
        gtk_box_pack_start(GTK_BOX(row), button, FALSE, FALSE, 0);
    }
    clv_dialog_add_widget(dialog_, nullptr, row, lang_get_string("dlg_job", "File name digits"));
}

void job_dialog::add_buttons()
{
    const auto add = [this](const char *label, void (job_dialog::*call)()) {
        return clv_dialog_add_button(dialog_, nullptr, label, nullptr, [this, call] { (this->*call)(); });
    };
    ok_ = add("", &job_dialog::take);
    clv_dialog_set_default_button(ok_);
    viewer_ = add(lang_get_string("dlg_job", "Viewer"), &job_dialog::look);
    delete_ = add(lang_get_string("dlg_job", "Delete"), &job_dialog::remove);
    clv_dialog_add_button(dialog_, nullptr, lang_get_string("common", "Cancel"), nullptr,
                          [this] { clv_dialog_cancel(dialog_); });
}

void job_dialog::list_jobs()
{
    gtk_list_store_clear(GTK_LIST_STORE(gtk_combo_box_get_model(GTK_COMBO_BOX(names_))));
    for (const std::string &name : cfg_get_jobs(job_.home))
        gtk_combo_box_append_text(GTK_COMBO_BOX(names_), name.c_str());
}

// Makes job_ anew for the name in the entry. Later steps overwrite earlier ones: the file wins
// over the defaults, the options for folder and file name win for new jobs alone, and the url
// option wins even over the file.
void job_dialog::fill()
{
    // A new job has that of the last one, or what was typed before its name was right.
    if (!exists_ || before_.addresse.empty())
        before_.addresse = text_of(addresse_);
    // Starting from before_ keeps the fields of a job shown earlier out of this one.
    job_ = before_;
    default_init(job_);
    job_.job = text_of(name_);
    misc_gen_default_dirs(job_); // also for what an old file leaves open
    job_.proxy = options_.proxy; // not that of the job before
    exists_ = cfg_exist_job(job_) && cfg_read_job(job_) == JOB_FILE_OK;
    if (!exists_) {
        job_.start_file_nr = 1;
        if (!options_.scan_dir.empty())
            job_.scan_dir = options_.scan_dir;
        if (!options_.scan_file.empty())
            job_.scan_file = options_.scan_file;
    }
    if (!options_.url.empty())
        job_.addresse = options_.url;

    set_text(scan_dir_, job_.scan_dir);
    set_text(scan_file_, job_.scan_file);
    set_text(addresse_, job_.addresse);
    set_text(proxy_, job_.proxy);
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(digits_[job_.file_num_len - 2]), TRUE);
    // Folder, file name and digits are settled once a job exists; a new one can still choose them.
    for (GtkWidget *fixed : {scan_dir_, browse_, scan_file_, digits_[0], digits_[1], digits_[2], digits_[3]})
        gtk_widget_set_sensitive(fixed, !exists_);
    for (GtkWidget *of_old : {viewer_, delete_})
        gtk_widget_set_sensitive(of_old, exists_);
    gtk_widget_set_sensitive(ok_, !job_.job.empty());
    gtk_button_set_label(GTK_BUTTON(ok_), exists_ ? lang_get_string("dlg_job", "Select")
                                                  : lang_get_string("dlg_job", "Create"));
    clv_dialog_set_status_line(dialog_, LINE_DEFAULT, "");
}

void job_dialog::read_entries()
{
    job_.scan_dir = text_of(scan_dir_);
    // With an error code absolute() does not throw but gives an empty path on failure, which
    // find_fault() reports as missing. Started in /home/a, scans becomes /home/a/scans.
    if (std::error_code error; !exists_ && !job_.scan_dir.empty())
        job_.scan_dir = std::filesystem::absolute(job_.scan_dir, error); // wherever the next start is from
    job_.scan_file = text_of(scan_file_);
    job_.addresse = text_of(addresse_);
    job_.proxy = text_of(proxy_);
    for (int i = 0; i < 4; ++i)
        if (gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(digits_[i])))
            job_.file_num_len = i + 2;
}

// An existing job needs just a name, a folder and an address. The rules for job and file names are
// put to new ones.
const char *job_dialog::find_fault() const
{
    if (job_.job.empty())
        return lang_get_string("dlg_job", "Job name is missing");
    if (job_.scan_dir.empty())
        return lang_get_string("dlg_job", "Scan directory is missing");
    if (job_.addresse.empty())
        return lang_get_string("dlg_job", "IP address is missing");
    if (exists_)
        return nullptr;
    const char *fault = job_name_fault(job_.job);
    return fault ? fault : page_name_fault(job_.scan_file);
}

// Waits for the scanner in a way that can be stopped, and leaves the outcome in the status line. A
// stopped wait counts as no answer.
bool job_dialog::ask_scanner_of_job()
{
    constexpr unsigned NO_INFO = 10011;
    clv_dialog_set_status_line(dialog_, LINE_WORK, status_get_str(20001).text.c_str());
    scanner_answer answer;
    const bool is_stopped =
        !wait_for([&, host = job_.addresse, proxy = job_.proxy](const std::stop_token &stop) {
            answer = ask_scanner(host, proxy, stop);
        });
    // These two errors have a text of their own; the others share that of NO_INFO.
    const bool is_network =
        answer.error == DRX_API_ERR_CONNECT || answer.error == DRX_API_ERR_CONNECT_TIMEOUT;
    const bool is_there = !is_stopped && answer.error == DRX_OK;
    const std::string fault = status_get_str(is_network ? unsigned(answer.error) : NO_INFO).text;
    if (is_stopped)
        clv_dialog_set_status_line(dialog_, LINE_INFO,
                                   lang_get_string("dlg_job", "Stopped before the scanner has answered"));
    else
        clv_dialog_set_status_line(dialog_, is_there ? LINE_DEFAULT : LINE_ERROR,
                                   is_there ? "" : fault.c_str());
    return is_there;
}

bool job_dialog::create()
{
    if (!clv_yes_no(dialog_, lang_get_string("dlg_job", "Job does not exist. Create?"),
                    {.return_means_yes = true}))
        return false;
    // The previews lie in the scan directory, which is therefore made first. The first failure
    // ends the loop.
    const struct {
        std::string path;
        const char *fault;
    } folders[] = {
        {job_.scan_dir, lang_get_string("dlg_job", "ERROR! Creating scan directory not possible.")},
        {job_.home + "/jobs", lang_get_string("dlg_job", "ERROR! Creating job directory not possible")},
        {job_.scan_dir + "/previews",
         lang_get_string("dlg_job", "ERROR! Creating preview directory not possible")},
    };
    for (const auto &[path, fault] : folders)
        if (cre_dir(nullptr, path.c_str()) != CRE_DIR_OK) {
            LogPrint(LOG_TIME, "dlg_job_ok: ERROR creating dir %s\n", path.c_str());
            return tell(fault), false;
        }
    // Set before writing, as the whole job_ is handed over, and taken back on failure: a job
    // without its file must not stay marked valid.
    job_.valid = true;
    if (cfg_write_job(job_) == JOB_FILE_OK)
        return true;
    job_.valid = false;
    return tell(status_get_str(JOB_FILE_NOT_WRITTEN).text.c_str()), false;
}

// Nothing is made on disk before the entries are complete and the scanner has answered. After a
// fault or a no the dialog stays open, so that the entries can be corrected.
void job_dialog::take()
{
    read_entries();
    if (const char *fault = find_fault())
        return tell(fault);
    if (!ask_scanner_of_job() || (!exists_ && !create()))
        return;
    job_.valid = true;
    end(DLG_JOB_OK);
}

void job_dialog::look()
{
    read_entries();
    end(DLG_JOB_VIEWER);
}

// Goes on to the first job that is left, or to a default name. The list is read again even if the
// deletion has failed.
void job_dialog::remove()
{
    const std::string question =
        clv_strdup_printf(lang_get_string_fmt("dlg_job", "Delete job %s?"), job_.job.c_str());
    if (!clv_yes_no(dialog_, question.c_str()))
        return;
    if (cfg_del_job(job_) != 0)
        tell(lang_get_string("cfg", "Delete job file failed"));
    const std::vector<std::string> left = cfg_get_jobs(job_.home);
    // Setting the name would set off the changed handler, so fill() is called by hand once list
    // and name are ready.
    is_filling_ = true;
    list_jobs();
    gtk_entry_set_text(GTK_ENTRY(name_), left.empty() ? "unnamed" : left.front().c_str());
    is_filling_ = false;
    fill();
}

void job_dialog::end(dlg_job_result result)
{
    result_ = result;
    clv_dialog_quit(dialog_, 0);
}

dlg_job_result job_dialog::run(GtkWidget *parent)
{
    gtk_widget_grab_focus(name_);
    clv_dialog_run_with_toplevel(dialog_, parent, true);
    // job_ still holds what fill() or read_entries() put there. before_ has the caller's fields,
    // though its address may be one typed meanwhile.
    if (result_ == DLG_JOB_CANCEL) {
        job_ = before_;
        default_init(job_);
        misc_gen_default_dirs(job_);
    }
    return result_;
}

} // namespace

dlg_job_result dlg_job(GtkWidget *parent, classic_job &job, const classic_options &options)
{
    return job_dialog(job, options).run(parent);
}
