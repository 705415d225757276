/*
 * Shows the stored jobs in a searchable table and lets the user open, edit, finalize, delete,
 * convert or relocate them. One worker reads the job rows in batches into jobs, and a second one,
 * started by a timer, fetches the finalize states into status; fill() joins the two by job id and
 * puts the visible rows into the table. The selection decides through find_actions() which buttons
 * can be used, and buttons, menu, Delete key and row activation lead to act(), which handles the
 * selected rows one after the other. A caller sets the policy before showing the window, and after
 * it has quit reads the chosen job and page.
 */
#include "jobs/clv_job_browser.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "config/kvn_sym.h"
#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/record_table.h"
#include "dialog/table_menu.h"
#include "finalize/clv_finalize_job.h"
#include "finalize/finalize_account.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/clv_sym_file.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "foundation/sprintf_date.h"
#include "job/convert_job.h"
#include "job/job_list.h"
#include "job/job_store.h"
#include "jobs/job_make.h"
#include "platform/worker.h"
#include "users/modes.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <map>

namespace
{

// For jobs of version 4, and for those whose capture directory has gone elsewhere: shown when they are
// selected.
constexpr unsigned CONVERT = 0x80, LOCATE = 0x100;
constexpr unsigned OPEN = CLV_JOB_BROWSER_BUTTON_OPEN, EDIT = CLV_JOB_BROWSER_BUTTON_EDIT,
                   FINALIZE = CLV_JOB_BROWSER_BUTTON_FINALIZE,
                   FINALIZE_DELETE = CLV_JOB_BROWSER_BUTTON_FINALIZE_DELETE,
                   DELETE = CLV_JOB_BROWSER_BUTTON_DELETE;
// What a job in good order allows. CONVERT and LOCATE are left out, as they come up for jobs in a
// special state only.
constexpr unsigned ACTIONS = OPEN | EDIT | FINALIZE | FINALIZE_DELETE | DELETE;
// The same number as JOB_PAGE_IMAGE_FILES in jobs/clv_job.h; the two must stay equal.
constexpr int IMAGE_NAMES_PAGE = 8;

// The status is not read with the job: fill() sets it anew from the status map each time, so a
// value stored here by other code would be overwritten.
struct listed_job {
    job_row job;
    int status = FINALIZE_STATUS_NONE;
};

// A time of 0 or less counts as unknown and gives an empty cell, not a date in 1970.
std::string date_text(int64_t time) { return time > 0 ? sprintf_date("%Y-%m-%d %H:%M", time) : ""; }
std::string version_text(const listed_job &row)
{
    // Versions 500 to 999 are shown as major and minor, without the last digit: 512 gives 512 /
    // 100 = 5 and 512 / 10 % 10 = 1, so "5.1". Others, such as 4 or 1000, are shown as they are.
    const int version = row.job.version;
    return version >= 500 && version < 1000
               ? std::to_string(version / 100) + '.' + std::to_string(version / 10 % 10)
               : std::to_string(version);
}

// Makes the text function of a column from a pointer to a job_row field, for columns that show the
// field unchanged. The lambda returns a copy, so nothing refers to the row afterwards.
template <class Value>
auto of_job(Value job_row::*field)
{
    return [field](const listed_job &row) { return row.job.*field; };
}

std::vector<record_column<listed_job>> columns()
{
    // Dates and image counts have a second function that gives the plain number beside the text,
    // since as strings "10" would come before "9".
    std::vector<record_column<listed_job>> all{
        {lang_get_string("job-browser", "Job id"), 90,
         [](const listed_job &row) { return row.job.place.id; }},
        {lang_get_string("job-browser", "Job name"), 160, of_job(&job_row::name)},
        {.title = lang_get_string("job-browser", "Info"),
         .width = 160,
         .text = of_job(&job_row::info),
         .expands = true},
        {lang_get_string("job-browser", "Create date"), 120,
         [](const listed_job &row) { return date_text(row.job.created); },
         [](const listed_job &row) { return double(row.job.created); }},
        {lang_get_string("job-browser", "Mod. time"), 120,
         [](const listed_job &row) { return date_text(row.job.modified); },
         [](const listed_job &row) { return double(row.job.modified); }},
        {lang_get_string("job-browser", "Images"), 60,
         [](const listed_job &row) { return std::to_string(row.job.images); },
         [](const listed_job &row) { return row.job.images; }},
        {lang_get_string("job-browser", "Finalize"), 80,
         [](const listed_job &row) { return std::string(finalize_get_status_str(row.status)); }},
        {lang_get_string("job-browser", "Job template"), 100, of_job(&job_row::template_id)},
        {lang_get_string("job-browser", "User name"), 80, of_job(&job_row::user)},
        {lang_get_string("job-browser", "KVN User name"), 80, of_job(&job_row::kvn_user)},
        {.title = lang_get_string("job-browser", "Capture path"),
         .width = 160,
         .text = [](const listed_job &row) { return row.job.place.capture; },
         .expands = true,
         .shorten = PANGO_ELLIPSIZE_START}}; // they differ at their ends
    if (global_prop.debug_flags & (DEBUG_NATIVE_SETTINGS | DEBUG_NO_JOB_VERSION_CONTROL))
        all.push_back({lang_get_string("job-browser", "Version"), 60, version_text});
    return all;
}

// State and handlers of one browser window. The callbacks of buttons, signals, timer and workers
// hold a plain pointer to this object, so it must not move and they must be stopped before it
// goes.
struct clv_job_browser {
    explicit clv_job_browser(GtkWidget *self);

    GtkWidget *self;
    // Bits of CLV_JOB_BROWSER_...; clv_job_browser_set_policy() adds bits and none are taken away
    // again.
    unsigned policy = 0;
    int page = 1;
    // The place of the job last acted on, set before the window quits so that the caller can ask
    // for it.
    job_place chosen;

    // Holds the hidden jobs as well; the table gets copies of those to be shown. That is why "Show
    // all" needs no new reading.
    std::vector<listed_job> jobs;
    // Keyed by job id, not by pointer file. A job that has no entry counts as
    // FINALIZE_STATUS_NONE.
    std::map<std::string, finalize_status> status;
    // Rows are identified by their pointer file, which is what fill() hands to select().
    record_table<listed_job> table{
        columns(), [](const listed_job &row) { return row.job.place.pointer; },
        [](const listed_job &row) { return row.job.name + ' ' + row.job.place.id; }};
    // Keyed by action bit. show_all is kept apart because it changes the list and does nothing to
    // a job.
    std::map<unsigned, GtkWidget *> buttons;
    GtkWidget *show_all = nullptr;
    // is_busy holds while act() runs, is_looking while a status query is under way; has_begun is
    // set once the first row has been selected for the user.
    bool shows_all = false, is_busy = false, is_looking = false, has_begun = false;
    guint timer = 0;
    // Declared last and therefore destroyed first, while the lists and the table that their
    // callbacks use still exist.
    worker reader, looker; // the jobs; and how far finalize is with them

    void add_buttons();
    void listen();
    void read();
    void look();
    void fill();
    void tell_which();
    void apply_policy();
    void update();
    unsigned find_actions(const listed_job &row) const;
    bool wants(unsigned action) const
    {
        // With CLV_JOB_BROWSER_SEVERAL nothing but DELETE is offered, whatever else the policy
        // has: OPEN | DELETE | SEVERAL gives false for OPEN and true for DELETE.
        return (policy & action) && !((policy & CLV_JOB_BROWSER_SEVERAL) && action != DELETE);
    }

    void act(unsigned action);
    bool act_on(unsigned action, const listed_job &row); // false: no other one
    void remove(const listed_job &row);
    void locate(const listed_job &row);
    void convert(const listed_job &row);
    void tell(const char *icon, const char *text) { clv_status_msg(self, icon_get(icon), text); }
};

clv_job_browser &get(GtkWidget *browser) { return members<clv_job_browser>(browser); }

// The name of the right that an action needs. Null for OPEN, CONVERT and LOCATE means that no
// right is asked for, so callers must test for null before they check it.
const char *right_of(unsigned action)
{
    switch (action) {
    case EDIT: return "signal-kvn-job-edit";
    case FINALIZE: return "Finalize";
    case FINALIZE_DELETE:
    case DELETE: return "DeleteJob";
    default: return nullptr;
    }
}

clv_job_browser::clv_job_browser(GtkWidget *its_self) : self(its_self)
{
    clv_dialog_set_title(self, lang_get_string("job-browser", "Job Browser"));
    GtkWidget *const area = clv_dialog_get_user_area(self);
    gtk_box_pack_start(GTK_BOX(area), table.search_new(true), FALSE, FALSE, 2);
    gtk_box_pack_start(GTK_BOX(area), table.scrolled, TRUE, TRUE, 2);
    constexpr int GROWTH = 80, AROUND = 60; // of the columns with their texts; and of the window
    // Wide enough for the columns, but never wider than the screen less a margin: if the table
    // reports 1210 and the screen has 1280, it is min(1290, 1220) = 1220.
    widget_at_least(table.scrolled,
                    std::min(table.width() + GROWTH, gdk_screen_get_width(gdk_screen_get_default()) - AROUND),
                    480);
    gtk_widget_show_all(area);
    add_buttons();
    // Comes after add_buttons(), because the handlers look up their buttons in the map, and an
    // entry not yet there would be created as a null pointer.
    listen();
}

void clv_job_browser::add_buttons()
{
    const auto add = [this](unsigned action, const char *label, const char *tooltip) {
        buttons[action] =
            clv_dialog_add_button(self, nullptr, label, tooltip, [this, action] { act(action); });
    };
    add(OPEN, lang_get_string("job-browser", "_Open"), lang_get_string("job-browser", "Open job"));
    show_all = clv_dialog_add_button(
        self, nullptr, lang_get_string("job-browser", "Show _all"),
        lang_get_string("job-browser", "Show all jobs/Show finalized jobs"), [this] {
            shows_all = !shows_all;
            // The label names what the next click will do, not what is shown now.
            gtk_button_set_label(GTK_BUTTON(show_all), shows_all
                                                           ? lang_get_string("job-browser", "Show _finalized")
                                                           : lang_get_string("job-browser", "Show _all"));
            fill();
            tell_which();
        });
    add(EDIT, lang_get_string("job-browser", "_Edit"), lang_get_string("job-browser", "Edit job"));
    add(CONVERT, lang_get_string("job-browser", "Co_nvert"),
        lang_get_string("job-browser", "Convert old KVN job to KVN 5"));
    add(LOCATE, lang_get_string("job-browser", "_Locate"),
        lang_get_string("job-browser", "Locate capture directory"));
    add(FINALIZE, lang_get_string("job-browser", "_Finalize"),
        lang_get_string("job-browser", "Finalize job"));
    add(FINALIZE_DELETE, lang_get_string("job-browser", "_Finalize/Delete"),
        lang_get_string("job-browser", "Finalize and delete job"));
    add(DELETE, lang_get_string("job-browser", "_Delete"), lang_get_string("job-browser", "Delete job"));
    // In the map as well, so that apply_policy() can show or hide it, though it never reaches
    // act().
    buttons[CLV_JOB_BROWSER_BUTTON_CLOSE] =
        clv_dialog_add_button(self, nullptr, lang_get_string("job-browser", "_Close"),
                              lang_get_string("job-browser", "Close this window"),
                              [this] { clv_dialog_cancel(self, JOB_BROWSER_CLOSED); });
}

void clv_job_browser::listen()
{
    on_signal(table.selection(), "changed", [this] { update(); });
    on_signal(table.view(), "row-activated", [this] {
        const listed_job *row = table.selected();
        // If the policy has both bits, editing wins over opening. With neither, the action is 0,
        // which matches no bit, and activating a row does nothing.
        const unsigned action = policy & CLV_JOB_BROWSER_ACTIVATE_EDITS   ? EDIT
                                : policy & CLV_JOB_BROWSER_ACTIVATE_OPENS ? OPEN
                                                                          : 0;
        // Asks for the row itself, so that a double click cannot open a job whose finalize is
        // running.
        if (row && (find_actions(*row) & action))
            act(action);
    });
    on_event(GTK_WIDGET(table.view()), "key-press-event", [this](GdkEvent *event) {
        // Both tests are needed: update() also makes hidden buttons sensitive, so sensitivity
        // alone would let the key delete where the policy offers no deletion. Returning false
        // passes the key on to the table.
        if (event->key.keyval != GDK_KEY_Delete || !gtk_widget_get_sensitive(buttons[DELETE]) ||
            !wants(DELETE))
            return false;
        act(DELETE);
        return true;
    });
    on_table_menu(table.view(), [this](GtkMenuShell *menu) {
        // The menu repeats the buttons that can be used at this moment with their labels, so
        // policy, rights and job state need no second check here.
        for (const unsigned action : {OPEN, EDIT, FINALIZE, FINALIZE_DELETE, DELETE, CONVERT, LOCATE}) {
            GtkWidget *const button = buttons[action];
            if (!gtk_widget_get_visible(button) || !gtk_widget_get_sensitive(button))
                continue;
            GtkWidget *item = gtk_menu_item_new_with_mnemonic(gtk_button_get_label(GTK_BUTTON(button)));
            on_signal(item, "activate", [this, action] { act(action); });
            gtk_menu_shell_append(menu, item);
        }
    });
    on_signal(self, "show", [this] {
        apply_policy();
        gtk_widget_grab_focus(GTK_WIDGET(table.view()));
    });
    // Reading waits until the window is realized, which gives the caller time to set the policy
    // that the first fill() depends on.
    on_signal(self, "realize", [this] { read(); });
    // Workers and timer would otherwise call into an object that is gone. GTK may emit "destroy"
    // more than once; exchanging the id for 0 keeps the source from being removed twice.
    on_signal(self, "destroy", [this] {
        reader.stop();
        looker.stop();
        if (timer)
            g_source_remove(std::exchange(timer, 0));
    });
    // Twice a second; returning TRUE keeps the timer alive, and look() itself decides whether
    // there is anything to do.
    timer = g_timeout_add(
        500,
        [](gpointer data) -> gboolean {
            static_cast<clv_job_browser *>(data)->look();
            return TRUE;
        },
        this);
}

// ---- the list ----

// The first jobs are there at once, and the window can be used while the others come.
void clv_job_browser::read()
{
    clv_dialog_set_status_line(self, 0, lang_get_string("job-browser", "Reading the jobs"));
    reader.run(
        [this](const std::stop_token &stop) {
            std::vector<job_row> found;
            // The first batch is shown after about 50 ms. The pause is doubled before it is used,
            // so the next ones follow after 1 s, 2 s, 4 s and so on.
            auto next = std::chrono::steady_clock::now() + std::chrono::milliseconds(50);
            auto pause = std::chrono::milliseconds(500);
            // Moves the rows found so far into the callback and leaves found empty for the next
            // batch, so the worker and the window never share a vector. The callback changes jobs
            // and the table, which the worker itself must not touch.
            const auto show = [&] {
                worker_show(stop, [this, some = std::exchange(found, {})] {
                    for (const job_row &row : some)
                        jobs.push_back({row});
                    fill();
                });
            };
            job_list(
                [&](const job_row &row) {
                    found.push_back(row);
                    if (std::chrono::steady_clock::now() < next)
                        return;
                    show();
                    pause *= 2; // each fill takes longer than the last
                    next = std::chrono::steady_clock::now() + pause;
                },
                stop);
            // Brings the rows that came after the last timed batch; without it they would never be
            // listed.
            show();
        },
        [this] {
            // Replaces the "Reading the jobs" text now that the list is complete.
            tell_which();
            if (const std::string why = jobs.empty() ? disk_trouble(KVN_ENV.path_drx_jobs) : ""; !why.empty())
                clv_dialog_set_hint(self, why.c_str()); // else all jobs seem to be lost
        });
    // Fetches the states at once, without waiting for the first tick of the timer.
    look();
}

void clv_job_browser::look()
{
    // No query while an action runs, while one is still under way, or while nobody can see the
    // window. Thus a slow query cannot pile up behind the timer.
    if (is_busy || is_looking || !gtk_widget_get_visible(self))
        return;
    is_looking = true;
    looker.run(
        [](const std::stop_token &) {
            auto all = finalize_get_all_status();
            finalize_find_left(all);
            return all;
        },
        [this](std::map<std::string, finalize_status> now) {
            // Must be cleared before the early return below, or no further query would ever start.
            is_looking = false;
            // An action may have begun in the meantime, so the result is dropped; act() looks
            // again when it is done. An unchanged result is dropped too, which spares the table a
            // refill every half second.
            if (is_busy || now == status)
                return;
            status = std::move(now);
            fill();
        });
}

void clv_job_browser::fill()
{
    const bool only_finalized = (policy & CLV_JOB_BROWSER_SEVERAL) && !shows_all;
    std::vector<listed_job> shown;
    // By reference, as the status is also stored in jobs and not only in the copy that is shown.
    for (listed_job &row : jobs) {
        const auto found = status.find(row.job.place.id);
        row.status = found == status.end() ? FINALIZE_STATUS_NONE : found->second;
        // Deleted jobs stay in jobs and are merely left out here, in "Show all" too.
        const bool is_gone =
            row.status == FINALIZE_STATUS_DELETED || row.status == FINALIZE_STATUS_FINALIZED_DELETED;
        if (!is_gone && (!only_finalized || row.status == FINALIZE_STATUS_READY))
            shown.push_back(row);
    }
    // Has to be taken before shown is moved into the table.
    const std::string first = shown.empty() ? "" : shown.front().job.place.pointer;
    table.set(std::move(shown));
    // Once: when the selected job has gone, a key that was meant for it must not act on another.
    if (!has_begun && !(policy & CLV_JOB_BROWSER_SEVERAL))
        has_begun = table.select(first);
    // The state of a job may have changed while the selection stayed the same, so the buttons are
    // worked out again.
    update();
}

// Else the list of those to delete seems to have lost some.
void clv_job_browser::tell_which()
{
    const char *const which =
        !(policy & CLV_JOB_BROWSER_SEVERAL) ? ""
        : shows_all
            ? lang_get_string("job-browser", "All jobs, also those that are not finalized")
            : lang_get_string("job-browser", "Only finalized jobs. \"Show all\" lists the others, too.");
    clv_dialog_set_status_line(self, 0, which);
}

// ---- what can be done ----

unsigned clv_job_browser::find_actions(const listed_job &row) const
{
    // While finalize works on a job, or pauses, nothing may be done to it, whatever its other
    // state.
    if (row.status == FINALIZE_STATUS_RUNNING || row.status == FINALIZE_STATUS_PAUSE)
        return 0;
    // A waiting job can still be switched between the two kinds of finalize, but not opened,
    // edited or deleted. The job states below replace this set, not narrow it: a waiting job
    // without its capture directory gets DELETE | LOCATE.
    unsigned actions = row.status == FINALIZE_STATUS_WAIT ? FINALIZE | FINALIZE_DELETE : ACTIONS;
    if (row.job.state == JOB_NO_CAPTURE)
        actions = DELETE | LOCATE;
    if (row.job.state == JOB_NO_FILES || row.job.state == JOB_NEWER)
        actions = DELETE;
    if (row.job.state == JOB_OLD_FORMAT)
        actions = CONVERT;
    // Takes away what the user has no right to. Just these four are checked, since right_of()
    // gives null for the others.
    for (const unsigned action : {EDIT, FINALIZE, FINALIZE_DELETE, DELETE})
        if ((actions & action) && !modes_check(right_of(action)))
            actions &= ~action;
    return actions;
}

void clv_job_browser::apply_policy()
{
    for (const auto &[action, button] : buttons)
        if (action != LOCATE && action != CONVERT)
            gtk_widget_set_visible(button,
                                   action == CLV_JOB_BROWSER_BUTTON_CLOSE ? policy & action : wants(action));
    if (policy & CLV_JOB_BROWSER_SEVERAL)
        clv_dialog_set_title(self, lang_get_string("job-browser", "Delete jobs"));
    gtk_widget_set_visible(show_all, policy & CLV_JOB_BROWSER_SEVERAL);
    gtk_tree_selection_set_mode(table.selection(), policy & CLV_JOB_BROWSER_SEVERAL ? GTK_SELECTION_MULTIPLE
                                                                                    : GTK_SELECTION_BROWSE);
    update();
}

void clv_job_browser::update()
{
    unsigned actions = 0;
    // The union of what the rows allow: with one idle and one running job selected, DELETE stays
    // usable, and act_on() passes over the running one with a message.
    for (const listed_job &row : table.all_selected())
        actions |= find_actions(row);
    for (const unsigned action : {OPEN, EDIT, FINALIZE, FINALIZE_DELETE, DELETE})
        gtk_widget_set_sensitive(buttons[action], (actions & action) != 0);
    for (const unsigned action : {CONVERT, LOCATE})
        gtk_widget_set_visible(buttons[action], (actions & action) && !(policy & CLV_JOB_BROWSER_SEVERAL));
}

// ---- doing it ----

std::string deletion_question(const std::vector<listed_job> &rows)
{
    std::vector<job_row> jobs;
    std::string missing;
    for (const listed_job &row : rows) {
        jobs.push_back(row.job);
        // Jobs without their capture directory are listed by the path where it was expected, or by
        // their pointer file if no path is known.
        if (row.job.state == JOB_NO_CAPTURE)
            missing += '\n' + (row.job.place.capture.empty() ? row.job.place.pointer : row.job.place.capture);
    }
    const std::string question = clv_delete_job_question(jobs);
    return missing.empty()
               ? question
               : question + "\n\n" +
                     lang_get_string("job_browser",
                                     "These pages were not found. Only their entry is deleted:\n"
                                     "if they lie somewhere else, no window lists them any more.\n"
                                     "\"Locate\" makes them known again.") +
                     '\n' + missing;
}

// Runs an action on the selected rows, after the rights check and, for a deletion, one question
// for all of them together.
void clv_job_browser::act(unsigned action)
{
    // Copies of the rows: remove() and locate() refill the table while the loop is still going
    // through these.
    std::vector<listed_job> rows = table.all_selected();
    if (rows.empty() || is_busy)
        return;
    // Stands before the check and lives until the function returns, so it spans login and action
    // alike.
    const modes_guard login;
    if (const char *right = right_of(action); right && !modes_check_login(right))
        return;
    // Set before the question is asked, since the timer and other handlers may run while a dialog
    // is open. It keeps look() from refilling the list and a second act() from starting.
    is_busy = true;
    if (action == DELETE) // others may have scanned since they were listed
        for (listed_job &row : rows)
            row.job = job_row_read(row.job.place.pointer, row.job.version);
    if (action != DELETE || clv_yes_no(self, deletion_question(rows).c_str()))
        for (const listed_job &row : rows)
            if (!act_on(action, row))
                break;
    is_busy = false;
    look();
}

bool clv_job_browser::act_on(unsigned action, const listed_job &row)
{
    // Asked for again, because the status in the row comes from the last query and finalize may
    // have begun since.
    const int now = finalize_get_status(row.job.place.id);
    // A finalize that was left behind still has the status running or paused; it may be started
    // anew, but not deleted or opened.
    const bool is_anew =
        (action == FINALIZE || action == FINALIZE_DELETE) && finalize_is_left(row.job.place.id);
    if ((now == FINALIZE_STATUS_RUNNING || now == FINALIZE_STATUS_PAUSE) && !is_anew) {
        tell("dlg_info", lang_get_string("job-browser", "INFO: Finalize is running"));
        return true;
    }
    if (now == FINALIZE_STATUS_DELETED || now == FINALIZE_STATUS_FINALIZED_DELETED) {
        tell("dlg_info", lang_get_string("job-browser", "INFO: Job is deleted"));
        return true;
    }
    chosen = row.job.place;
    // The last job is forgotten only when finalize has really queued it; after a cancelled or
    // failed attempt it is kept.
    const auto forget_last = [](int result) {
        if (result == FINALIZE_JOB_QUEUED)
            job_store_forget_last();
    };
    switch (action) {
    case OPEN:
    case EDIT: clv_dialog_quit(self, action == OPEN ? JOB_BROWSER_OPEN : JOB_BROWSER_EDIT); return false;
    case FINALIZE:
    case FINALIZE_DELETE: {
        const int result = action == FINALIZE ? clv_finalize_job(chosen.pointer.c_str(), 0, false)
                                              : clv_finalize_delete_job(chosen.pointer.c_str(), 0);
        forget_last(result);
        // Finalize wants the job changed first: the window quits as if "Edit" had been pressed,
        // with the page of the image names preset for the caller.
        if (result == FINALIZE_JOB_EDIT) {
            page = IMAGE_NAMES_PAGE;
            clv_dialog_quit(self, JOB_BROWSER_EDIT);
        }
        return false;
    }
    case DELETE: remove(row); return true;
    case CONVERT: convert(row); return false;
    default: locate(row); return false;
    }
}

void clv_job_browser::remove(const listed_job &row)
{
    // With its capture directory present the job goes through the regular deletion. Its row is not
    // erased here; fill() hides it once its status says deleted.
    if (row.job.state != JOB_NO_CAPTURE) {
        if (clv_delete_job2(row.job.place.pointer.c_str(), &row.job) == FINALIZE_JOB_QUEUED)
            job_store_forget_last();
        return;
    }
    if (clv_unlink(row.job.place.pointer.c_str()) != 0) { // there is nothing else of it
        tell("dlg_error", lang_get_string("job-browser", "Permission denied"));
        return;
    }
    // No status will ever report this job as deleted, so its row is taken out directly. The row
    // passed in belongs to the copies in act() and stays valid while jobs shrinks.
    std::erase_if(jobs,
                  [&](const listed_job &other) { return other.job.place.pointer == row.job.place.pointer; });
    fill();
}

void clv_job_browser::convert(const listed_job &row)
{
    std::string error;
    // On success chosen moves from the old job to the newly written one, so the caller edits the
    // converted job. job_make_change() gets no changes and reports by its text: an empty one means
    // that it worked.
    if (convert_job(row.job.place.pointer) != 0)
        error = lang_get_string("job-browser", "ERROR: Open job file");
    else
        error = job_make_change(chosen = job_place_of(convert_job_new_file(row.job.place.pointer)), {});
    if (error.empty())
        clv_dialog_quit(self, JOB_BROWSER_EDIT);
    else
        tell("dlg_error", error.c_str());
}

// The capture directory lies somewhere else now.
void clv_job_browser::locate(const listed_job &row)
{
    const std::string title = std::string(lang_get_string("job-browser", "Search Capture Directory")) + " (" +
                              row.job.place.id + ')';
    const std::string found = clv_path_to_unix(dir_sel(self, title.c_str(), row.job.place.capture.c_str()));
    if (found.empty())
        return;
    // The last directory must bear the job id. The added slash makes parent_path() drop just the
    // slash: "/data/job7" becomes "/data/job7/", its parent "/data/job7" and the filename "job7".
    // Without it the parent would be "/data" and the comparison would fail.
    if (clv_str_trim(std::filesystem::path(found + '/').parent_path().filename().string()) !=
        clv_str_trim(row.job.place.id)) {
        tell("dlg_error", lang_get_string("job-browser", "ERROR:Job id doesn't match"));
        return;
    }
    const auto pointer = kvn_sym_open(row.job.place.pointer.c_str(), LOCK_MODE_WRITE);
    // The order matters: the pointer is tested before it is used, and the file is written only
    // after JOB_PATH was set.
    if (!pointer || pointer->error || kvn_sym_set(*pointer, SYM_PATH, "JOB_PATH", found.c_str()) != 0 ||
        kvn_sym_write(*pointer) != 0) {
        tell("dlg_error", lang_get_string("job-browser", "ERROR: Open job file"));
        return;
    }
    // Reads the row again from the changed file, so that state and capture path are up to date and
    // the buttons follow.
    for (listed_job &other : jobs)
        if (other.job.place.pointer == row.job.place.pointer)
            other.job = job_row_read(row.job.place.pointer, other.job.version);
    fill();
}

} // namespace

GType clv_job_browser_get_type()
{
    // Static, so the type is registered on the first call and the same one is returned afterwards.
    static const GType type = widget_class<clv_job_browser>("ClvJobBrowser", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_job_browser_new() { return widget_new(clv_job_browser_get_type()); }

void clv_job_browser_set_policy(GtkWidget *browser, unsigned bits)
{
    get(browser).policy |= bits;
    get(browser).apply_policy();
}

// The page travels through unchanged unless finalize asks for an edit, which sets it to
// IMAGE_NAMES_PAGE.
void clv_job_browser_set_page(GtkWidget *browser, int page) { get(browser).page = page; }
int clv_job_browser_get_page(GtkWidget *browser) { return get(browser).page; }
// Empty until an action has been started. Deleting and finalizing set it too, so a caller should
// go by the exit code of the window before using it.
std::string clv_job_browser_get_job_file(GtkWidget *browser) { return get(browser).chosen.pointer; }
