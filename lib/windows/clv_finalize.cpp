/*
 * Shows a finalize_queue as a menu, a row of buttons, a table and a status line, and passes what
 * the user does back to it. Changes in the queue arrive in show_rows, which refills the table,
 * works out anew what can be done and compares the running job with the previous one, to call
 * ended and then started. An action goes the other way: it clears the status line and hands the id
 * of the selected row to the queue. Script signals come in through listen and meet the same queue.
 * A null `queue` marks the time before it is made and after the widget is destroyed, so code that
 * can run then, or after a dialog, has to test it.
 */
#include "windows/clv_finalize.h"

#include "commands/activity.h"
#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_show_file.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/record_table.h"
#include "dialog/table_menu.h"
#include "dialog/window_front.h"
#include "finalize/finalize_log.h"
#include "finalize/finalize_marker.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "foundation/sprintf_date.h"
#include "platform/gui_call.h"
#include "platform/process.h"
#include "script/clv_script.h"
#include "script/clv_status_signal.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"
#include "windows/clv_finalize_prop.h"
#include "windows/clv_list_path.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <cstring>
#include <ranges>
#include <utility>

namespace
{

// Both are used in two directions: listen receives the user's choice under these names, and
// show_power sends the state back to the menu under them.
constexpr char SHUT_DOWN[] = "signal-finalize-shutdown-after-finalize",
               HIBERNATE[] = "signal-finalize-hibernation-after-finalize";

// The colour is read as red, green, blue, alpha, so 0x00ff00ff is green; the last byte has no
// effect, since the pixbuf is made without alpha. The caller owns the reference.
GdkPixbuf *square(guint32 colour)
{
    GdkPixbuf *pixbuf = gdk_pixbuf_new(GDK_COLORSPACE_RGB, FALSE, 8, 12, 12);
    gdk_pixbuf_fill(pixbuf, colour);
    return pixbuf;
}

std::string date_of(const finalize_row &row)
{
    // A time of 0 counts as unknown and leaves the cell empty; formatted, it would appear as a day
    // around the start of 1970.
    return row.create_time > 0 ? sprintf_date("%Y-%m-%d %H:%M", row.create_time) : "";
}

std::string status_of(const finalize_row &row)
{
    const char *status = finalize_get_status_str(row.status);
    // The inner parentheses make a std::string first: two plain C strings could not be joined with
    // +.
    return row.account.empty() ? status : status + (" (" + clv_str_valid(row.account) + ')');
}

const char *process_of(const finalize_row &row)
{
    // The phase counts only while the job runs; a row in any other state shows nothing, whatever
    // its phase still says.
    if (row.status != FINALIZE_STATUS_RUNNING)
        return "";
    return row.phase == PHASE_CREATE    ? lang_get_string("finalize", "Create job")
           : row.phase == PHASE_EXECUTE ? lang_get_string("finalize", "Execute job")
                                        : "";
}

std::string images_of(const finalize_row &row)
{
    // Apart from leaving the cell empty, this keeps the call of std::clamp below valid, which
    // needs an upper bound that is not under the lower one.
    if (row.total <= 0)
        return {};
    // While the files are made, the position is that of the page in work, from 0.
    const int image = row.phase == PHASE_EXECUTE ? row.position + 1 : row.position;
    // With 5 pages, position 0 in PHASE_EXECUTE gives "1/5" and position 4 gives "5/5"; a position
    // of 5 would make 6 and is held at "5/5". In another phase position 0 stays "0/5".
    return clv_strdup_printf("%d/%d", std::clamp(image, 0, row.total), row.total);
}

// In the menu, once the choice that led to it has been handled: until then, a menu item keeps what was
// chosen.
void show_power(power_action action)
{
    // The closure holds only the value of the action and no pointer to the widget, so it can still
    // run when the widget has gone.
    gui_post(
        [action] {
            // Both entries are sent each time, because the queue keeps one power action: choosing
            // one has to unmark the other, and POWER_NONE unmarks both.
            kvn_script_signal_update(nullptr, SHUT_DOWN, UPDATE_OFF, action == POWER_SHUT_DOWN ? "1" : "0");
            kvn_script_signal_update(nullptr, HIBERNATE, UPDATE_OFF, action == POWER_HIBERNATE ? "1" : "0");
        },
        G_PRIORITY_DEFAULT_IDLE);
}

// What has no window of its own speaks where the user looks: in the main program that is not this window,
// which is hidden most of the time.
GtkWidget *new_status()
{
    GtkWidget *status =
        global_prop.finalize_standalone ? clv_status_new() : widget_new(clv_status_get_type());
    clv_status_follow_signal(status);
    return status;
}

// The state behind one widget. Members are initialised in the order of their declaration, and
// columns() is called for `table`, so it must not read what is declared further down. Its closures
// and the signal handlers keep `this`, so the object has to stay at its address.
struct clv_finalize {
    explicit clv_finalize(GtkWidget *widget);
    ~clv_finalize();

    std::vector<record_column<finalize_row>> columns() const;
    void add_action(finalize_action action, const char *button, const char *menu,
                    std::function<void(const std::string &job_id)> act);
    void add_actions();
    void clear_status();
    void say(const std::string &text, unsigned kind = CLV_STATUS_INFO);
    void arrange();
    void follow_user();
    void listen(); // to signals

    std::string selected() const; // the job id; empty: none
    void show_rows();
    void update_actions();
    void started();
    void ended(const std::string &job_id);
    void present();

    void show_log(const std::string &job_id);
    void save_log_files(const std::string &job_id);
    void open(const std::string &job_id);

    GtkWidget *const self;
    GdkPixbuf *const ready_icon = square(0x00ff00ff), *const error_icon = square(0xff0000ff);
    record_table<finalize_row> table{columns(), &finalize_row::job_id, &finalize_row::job_name};
    GtkWidget *const buttons, *const status;
    // Each pair holds the bit that finalize_get_actions uses for the action, and one reference to
    // the action, given back in the destructor.
    std::vector<std::pair<finalize_action, GtkAction *>> actions; // in the order of the buttons
    GtkWidget *log_window = nullptr;                              // null: none
    // Bits of clv_finalize_policy, collected over the calls of clv_finalize_set_policy.
    int policy = 0;
    std::string running; // the job that ran when the list was last shown
    // The job id that was selected by ended(), or that started() took over as no longer wanted by
    // the user; empty: none. While it equals the selection, the program may move the selection and
    // scroll; otherwise the choice is the user's and is left alone.
    std::string selected_by_us;

    std::unique_ptr<finalize_queue> queue; // null: it is being made, or the widget has gone
};

clv_finalize &self_of(GtkWidget *widget) { return members<clv_finalize>(widget); }

clv_finalize::clv_finalize(GtkWidget *widget)
    : self(widget), buttons(gtk_hbox_new(FALSE, 4)), status(new_status())
{
    clv_status_set_app(status, STATUS_APP_FINALIZE);
    clear_status();
    add_actions();
    arrange();
    follow_user();
    listen();
    // The widget is destroyed before its members are freed, so the work is stopped here and not in
    // the destructor. Assigning null clears the pointer before the queue is deleted, and events
    // that the queue still sends meanwhile find `queue` null. Closing the log window runs the
    // handler set in show_log, which clears `log_window`.
    on_signal(self, "destroy", [this] {
        queue = nullptr; // a running job ends at its next command
        if (log_window)
            gtk_widget_destroy(log_window);
    });
    // Made last, because its events write to the table, the actions and the status line. An event
    // sent from within the constructor still finds `queue` null and show_rows ignores it, hence
    // the explicit call afterwards.
    queue = std::make_unique<finalize_queue>(finalize_queue_events{
        .changed = [this] { show_rows(); },
        .message = [this](const char *message,
                          bool is_error) { say(message, is_error ? CLV_STATUS_ERROR : CLV_STATUS_INFO); },
        .settled = [this] { clear_status(); },
        .failed = [this] { present(); },
        .power_changed = show_power,
    });
    show_rows();
    update_actions();
}

clv_finalize::~clv_finalize()
{
    // These are the references from gtk_action_new; the buttons and menu items made from an action
    // hold their own.
    for (auto &[bit, action] : actions)
        g_object_unref(action);
    for (GdkPixbuf *icon : {ready_icon, error_icon})
        g_object_unref(icon);
}

std::vector<record_column<finalize_row>> clv_finalize::columns() const
{
    // The order here is the order on the screen. Rank 0 gives an empty cell.
    std::vector<record_column<finalize_row>> all = {
        {.title = lang_get_string("finalize", "Rank"),
         .width = 40,
         .text = [](const finalize_row &row) { return row.rank ? std::to_string(row.rank) : ""; },
         .number = &finalize_row::rank},
        {.title = lang_get_string("finalize", "Job id"), .width = 90, .text = &finalize_row::job_id},
        {.title = lang_get_string("finalize", "Job name"),
         .width = 160,
         .text = &finalize_row::job_name,
         .expands = true},
        {.title = lang_get_string("finalize", "Create date"),
         .width = 130,
         .text = date_of,
         .number = &finalize_row::create_time},
        {.title = lang_get_string("finalize", "Status"), .width = 80, .text = status_of},
        {.title = "",
         .width = 24,
         .icon =
             [this](const finalize_row &row) {
                 // Other states have no icon, and null leaves the cell blank. The icons belong to
                 // this object, and the table only gets the pointers.
                 return row.status == FINALIZE_STATUS_READY   ? ready_icon
                        : row.status == FINALIZE_STATUS_ERROR ? error_icon
                                                              : nullptr;
             }},
        {.title = lang_get_string("finalize", "Image path"),
         .width = 120,
         .text = &finalize_row::image_path,
         .expands = true,
         .shorten = PANGO_ELLIPSIZE_START},
        {.title = lang_get_string("finalize", "Process"), .width = 95, .text = process_of},
        {.title = lang_get_string("finalize", "Image/Total"), .width = 95, .text = images_of},
        {.title = lang_get_string("finalize", "Progress"),
         .width = 100,
         .number = &finalize_row::progress,
         .cell = gtk_cell_renderer_progress_new(),
         .show = [](GtkCellRenderer *cell,
                    const finalize_row &row) { g_object_set(cell, "value", row.progress, nullptr); }},
    };
    // Two before the end is the place in front of "Image/Total", so the errors stand between it
    // and "Process". A column added at the end of the list above would shift this.
    if (global_prop.debug_flags & DEBUG_FINALIZE_ERRORS)
        all.insert(all.end() - 2, {.title = lang_get_string("finalize", "Errors"),
                                   .width = 60,
                                   .text = [](const finalize_row &row) { return std::to_string(row.errors); },
                                   .number = &finalize_row::errors});
    return all;
}

// The menu, the buttons, the list and the status line, one below the other.
void clv_finalize::arrange()
{
    GtkBox *column = GTK_BOX(self);
    const std::string menu = gen_path({KVN_ENV.path_scripte, "finalize-menu.kvn-scr"});
    GtkAccelGroup *keys = gtk_accel_group_new();
    gtk_box_pack_start(column, clv_script_from_file(menu.c_str(), nullptr, "finalize-menu", keys), FALSE,
                       FALSE, 0);
    // The window is known only now: while arrange runs, the widget has no parent yet, and its
    // toplevel would be the widget itself. Without the group in the window, the shortcuts of the
    // menu would not work.
    on_signal(self, "realize", [this, keys] {
        gtk_widget_grab_focus(GTK_WIDGET(table.view())); // or the first key press could clear the list
        if (GtkWidget *top = gtk_widget_get_toplevel(self); GTK_IS_WINDOW(top))
            gtk_window_add_accel_group(GTK_WINDOW(top), keys);
    });
    // Hands the reference from gtk_accel_group_new to the widget, which keeps the group alive for
    // the handler above and gives it back when it goes.
    g_object_set_data_full(G_OBJECT(self), "accel-group", keys, g_object_unref);

    gtk_container_set_border_width(GTK_CONTAINER(buttons), 4);
    gtk_box_pack_start(column, buttons, FALSE, FALSE, 0);
    gtk_box_pack_start(column, table.scrolled, TRUE, TRUE, 0);
    gtk_box_pack_start(column, status, FALSE, FALSE, 0);
    // Leaves the children visible and the widget itself hidden, so that whoever places it in a
    // window needs a single gtk_widget_show on it.
    gtk_widget_show_all(self);
    gtk_widget_hide(self);
}

void clv_finalize::follow_user()
{
    // This also comes when the program moves the selection, as ended() does, so the buttons follow
    // without a further call.
    on_signal(table.selection(), "changed", [this] { update_actions(); });
    on_signal(table.view(), "row-activated", [this] { open(selected()); });
    on_table_menu(table.view(), [this](GtkMenuShell *menu) {
        // The numbers are positions in `actions`, as add_actions fills it: 1 is Start, 0 is Pause
        // and 7 is Open. Adding or moving an action there means adapting this list. The items
        // share their actions with the buttons, so they are greyed out together.
        constexpr int ORDER[] = {1, 0, -1, 2, 3, 4, 5, 6, -1, 7}; // -1: a separator
        for (int index : ORDER)
            gtk_menu_shell_append(
                menu, index < 0 ? gtk_separator_menu_item_new()
                                : gtk_action_create_menu_item(actions[static_cast<size_t>(index)].second));
    });
}

// ---- the rows ----

std::string clv_finalize::selected() const
{
    const finalize_row *row = table.selected();
    return row ? row->job_id : "";
}

void clv_finalize::show_rows()
{
    if (!queue)
        return;
    const std::vector<finalize_row> &rows = queue->rows();
    table.set(rows);
    update_actions();
    // Only the user's own jobs count: a row with an account belongs to a colleague, and its start
    // should neither scroll the list nor bring up the window.
    const auto runs = std::ranges::find_if(rows, [](const finalize_row &row) {
        return row.status == FINALIZE_STATUS_RUNNING && row.account.empty();
    });
    // The new id is stored before the handlers run, as started() reads it. From "A" to "B" both
    // are called, from "A" to none only ended("A"), and with "A" again neither, however often the
    // progress changes. ended() comes first: it may select "A" as our choice, and started() then
    // sees that it may scroll to "B".
    const std::string before = std::exchange(running, runs == rows.end() ? "" : runs->job_id);
    if (!before.empty() && running != before)
        ended(before);
    if (!running.empty() && running != before)
        started();
}

// What the user wants to open or read now is selected, unless he has chosen another.
void clv_finalize::ended(const std::string &job_id)
{
    // Nothing selected, or what we selected ourselves, may be replaced. If the job is no longer in
    // the table, select() fails and the memory is cleared, so that no stale id is taken for our
    // choice.
    if (const std::string now = selected(); now.empty() || now == selected_by_us)
        selected_by_us = table.select(job_id) ? job_id : "";
}

// The running job is in sight, and its window, if it was hidden or lay behind others, too: without taking the
// keys from whatever the user is typing into. One that he has minimized stays so.
void clv_finalize::started()
{
    // Outside a window this gives the topmost container instead, hence the tests with
    // GTK_IS_WINDOW before it is used as one.
    GtkWidget *top = gtk_widget_get_toplevel(self);
    // Who has gone on scanning is done with what he chose here, and would open the wrong folder.
    if (GTK_IS_WINDOW(top) && !gtk_window_has_toplevel_focus(GTK_WINDOW(top)) && !log_window)
        selected_by_us = selected();
    // Two empty strings are equal as well, so the list also follows the running job when nothing
    // is selected.
    if (selected() == selected_by_us) // else the row that the user is about to click would move away
        table.scroll_to(running);
    if (!(policy & FINALIZE_SHOW_WINDOW) || !GTK_IS_WINDOW(top))
        return;
    gtk_window_set_focus_on_map(GTK_WINDOW(top), TRUE); // the change tells the window manager, each time
    gtk_window_set_focus_on_map(GTK_WINDOW(top), FALSE);
    // Showing and raising are used instead of window_present, which serves for failures: this
    // window should come into sight without asking for the keyboard. It has to be shown first,
    // since raising needs the GDK window that showing creates.
    gtk_widget_show(top);
    gdk_window_raise(gtk_widget_get_window(top));
    if (GtkWidget *modal =
            gtk_grab_get_current()) // such as "Open a job": this one could not be used above it
        gdk_window_raise(gtk_widget_get_window(gtk_widget_get_toplevel(modal)));
}

// Who comes to see what is wrong with a job of his finds it at once.
void clv_finalize::present()
{
    // Goes from the end of the list, so the failed job nearest the end is taken. A selection that
    // is already there stays, whoever made it.
    if (queue && selected().empty())
        for (const finalize_row &row : queue->rows() | std::views::reverse)
            if (row.status == FINALIZE_STATUS_ERROR) {
                // Called for its selecting: the row is remembered as our choice, and the next job
                // that ends may replace it.
                ended(row.job_id);
                break;
            }
    // A job may fail while the window is being destroyed.
    if (GtkWidget *top = gtk_widget_get_toplevel(self); queue && GTK_IS_WINDOW(top))
        window_present(top);
}

// ---- what can be done ----

void clv_finalize::add_action(finalize_action bit, const char *button, const char *menu,
                              std::function<void(const std::string &job_id)> act)
{
    // One action serves a button and a menu item: the button takes the short label, the menu item
    // the long one, and sensitivity is set once for both.
    GtkAction *action = gtk_action_new(button, menu, nullptr, nullptr);
    gtk_action_set_short_label(action, button);
    // The line is cleared before the act, or the message that the act itself puts there would be
    // lost. selected() returns a copy, so the act keeps its job id even if the list or the
    // selection changes while a dialog is open.
    on_signal(action, "activate", [this, act = std::move(act)] {
        clear_status(); // of what an earlier action or job said
        act(selected());
    });
    actions.emplace_back(bit, action);

    GtkWidget *widget = gtk_button_new();
    // From here on a click activates the action, and the button takes over its label and
    // sensitivity.
    gtk_activatable_set_related_action(GTK_ACTIVATABLE(widget), action);
    widget_at_least(widget, 120, 36);
    gtk_button_set_focus_on_click(GTK_BUTTON(widget), FALSE); // the keys go on working in the list
    gtk_box_pack_start(GTK_BOX(buttons), widget, FALSE, FALSE, 0);
}

void clv_finalize::add_actions()
{
    using id = const std::string &;
    // The order of these calls gives the order of the buttons and the positions that the context
    // menu refers to. Clearing concerns the whole list and ignores the job id.
    add_action(ACTION_PAUSE, lang_get_string("finalize", "Pause job"), lang_get_string("finalize", "Pause"),
               [this](id job) { queue->pause(job); });
    add_action(ACTION_START, lang_get_string("finalize", "Start job"), lang_get_string("finalize", "Start"),
               [this](id job) { queue->start(job); });
    add_action(ACTION_ABORT, lang_get_string("finalize", "Abort job"), lang_get_string("finalize", "Abort"),
               [this](id job) { queue->abort(job); });
    add_action(ACTION_REMOVE, lang_get_string("finalize", "Remove job"),
               lang_get_string("finalize", "Remove"), [this](id job) { queue->remove(job); });
    add_action(ACTION_CLEAR, lang_get_string("finalize", "Clear list"),
               lang_get_string("finalize", "Clear list"), [this](id) { queue->clear(); });
    add_action(ACTION_SHOW_LOG, lang_get_string("finalize", "Show log"),
               lang_get_string("finalize", "Show log"), [this](id job) { show_log(job); });
    add_action(ACTION_SAVE_LOG, lang_get_string("finalize", "Save log files"),
               lang_get_string("finalize", "Save log files"), [this](id job) { save_log_files(job); });
    add_action(ACTION_OPEN, lang_get_string("finalize", "Open"), lang_get_string("finalize", "Open"),
               [this](id job) { open(job); });
}

// Puts the idle text back, both before a new action and when the queue reports that things have
// settled.
void clv_finalize::clear_status()
{
    clv_status_put(status, lang_get_string("status", "Ready"), CLV_STATUS_DISPLAY | CLV_STATUS_IDLE);
}

void clv_finalize::say(const std::string &text, unsigned kind)
{
    clv_status_put(status, text.c_str(), CLV_STATUS_DISPLAY | kind);
}

void clv_finalize::update_actions()
{
    // Starts from what the state of the row permits, or FINALIZE_STATUS_NONE if no row is
    // selected, and then only takes bits away. A queue that does not work leaves the logs and
    // opening; a colleague's row leaves clearing. If both apply, the two masks have no bit in
    // common and everything is greyed out.
    const finalize_row *row = queue ? queue->find(selected()) : nullptr;
    const bool is_empty = !queue || queue->rows().empty();
    unsigned possible = is_empty ? 0 : finalize_get_actions(row ? row->status : FINALIZE_STATUS_NONE);
    if (queue && !queue->works())
        possible &= ACTION_SHOW_LOG | ACTION_SAVE_LOG | ACTION_OPEN;
    if (row && !row->account.empty()) // a colleague's
        possible &= ACTION_CLEAR;
    for (auto &[bit, action] : actions)
        gtk_action_set_sensitive(action, (possible & bit) != 0);
}

void clv_finalize::show_log(const std::string &job_id)
{
    const finalize_row *found = queue->find(job_id);
    if (!found)
        return;
    const finalize_row row = *found; // the list may change while the next call tells the user something
    const std::string file = queue->get_log_file(job_id);
    // Without a file the user learns why: the job has not ended, it has ended without a log, or
    // its folder cannot be found. A deleted job is not checked for its folder, whose absence would
    // be no error.
    if (file.empty()) {
        if (!row.has_ended())
            say(lang_get_string("finalize", "INFO: The log can be read when the job has ended."));
        else if (row.is_deleted() || clv_exists(row.capture_path.c_str()))
            say(lang_get_string("finalize", "INFO: This job has no log."));
        else // a disk that is not there: most likely the job's own error
            say(lang_get_string("finalize", "ERROR: path does not exist.") + (" " + row.capture_path),
                CLV_STATUS_ERROR);
        return;
    }
    // There is one log window at a time. The old one has to go before the new pointer is stored,
    // because its destroy handler sets `log_window` to null and would otherwise wipe out the new
    // one.
    if (log_window)
        gtk_widget_destroy(log_window);
    const finalize_log_range range = finalize_parse_show_logfile(file.c_str());
    const std::string title = row.job_name.empty() ? file : row.job_name + " - " + file;
    log_window = clv_show_file(file.c_str(), title.c_str(), SHOW_FILE_LOG, range.start, range.end);
    on_signal(log_window, "destroy", [this] { log_window = nullptr; });
}

void clv_finalize::save_log_files(const std::string &job_id)
{
    // The list can change and the widget can be destroyed while the folder is being chosen, so the
    // queue is tested afterwards. An empty folder means that none was chosen.
    const std::string folder = dir_sel(self, lang_get_string("finalize", "Select Folder"), nullptr);
    if (!folder.empty() && queue)
        queue->save_log_files(job_id, folder);
}

void clv_finalize::open(const std::string &job_id)
{
    // Serves the button and a double click alike. As the double click does not pass through the
    // sensitivity of the action, the permission is tested again below. For a failed job the log is
    // shown in place of its result.
    const finalize_row *row = queue->find(job_id);
    if (row && row->status == FINALIZE_STATUS_ERROR)
        return show_log(job_id);
    if (!row || !(finalize_get_actions(row->status) & ACTION_OPEN))
        return;
    // With several destinations the user picks from a list, a single one is opened at once, and
    // with none nothing happens.
    const std::vector<std::string> paths = queue->get_destinations(job_id);
    if (paths.size() > 1) {
        GtkWidget *dialog = clv_list_path_file_new();
        gtk_widget_set_name(dialog, "FinalizeBrowse");
        clv_dialog_set_title(dialog, lang_get_string("finalize", "Finalize"));
        clv_list_path_file_set_msg(dialog, lang_get_string("finalize", "Open Directory"));
        clv_list_path_file_set_list(dialog, paths);
        clv_list_path_file_set_policy(dialog, LIST_PATH_CLOSE);
        clv_dialog_run_with_toplevel(dialog, self, true);
    } else if (paths.size() == 1) {
        // Asked before the test for existence, so that the message about the disk is shown and not
        // that the path is missing.
        if (const std::string silent = disk_silent(paths[0]); !silent.empty())
            return say(silent, CLV_STATUS_ERROR);
        // Stays null if all went well. open_document gives 0 or an error number that strerror can
        // put into words.
        const char *failure = nullptr;
        if (!clv_exists(paths[0].c_str()))
            failure = lang_get_string("finalize", "ERROR: path does not exist.");
        else if (const int error = open_document(paths[0].c_str()))
            failure = strerror(error);
        if (failure)
            say(failure + (" " + paths[0]), CLV_STATUS_ERROR);
    }
}

// ---- signals ----

void clv_finalize::listen()
{
    // Gives no value when there is a queue, and 1 when there is none. It accompanies every signal
    // below, whose handlers use the queue without a test of their own.
    const auto ready = [this](const auto &) { return queue ? std::nullopt : std::optional(1); };
    // Builds the handler for one power action, which is captured by value because the handler
    // outlives this call. The message "1" selects the action and any other text selects
    // POWER_NONE; without a message the answer is 1 and nothing changes.
    const auto set_power = [this](power_action action) {
        return [this, action](const script_signal_call &call) {
            if (!call.message)
                return 1;
            queue->set_power(strcmp(call.message, "1") == 0 ? action : POWER_NONE);
            return 0;
        };
    };
    // Automatic start is switched on first, so that the update which follows already works with
    // it.
    const auto start = [this] {
        queue->set_start_auto(true);
        queue->update();
    };
    // The dialog runs its own loop, in which the widget may be destroyed, so the queue is tested
    // again before it reads the settings.
    const auto ask_properties = [this] {
        if (clv_finalize_prop(self) == 0 && queue)
            queue->read_properties();
    };
    // The layout script of the properties dialog names this signal as its signal_changed, so
    // changed settings also arrive by this way.
    const auto read_properties = [this] {
        queue->read_properties();
        clear_status();
    };
    kvn_script_signal_follow(self, {{"signal-finalize-present", ready, [this] { present(); }},
                                    {SHUT_DOWN, ready, set_power(POWER_SHUT_DOWN)},
                                    {HIBERNATE, ready, set_power(POWER_HIBERNATE)},
                                    {"signal-finalize-start", ready, start},
                                    {"signal-finalize-properties", ready, ask_properties},
                                    {"signal-finalize-properties-changed", ready, read_properties}});
}

// Delete removes the chosen job.
void add_keys(GtkWidgetClass *klass)
{
    // The key is bound once for the class, so the closure captures nothing and finds its object
    // through the widget. With no row selected the key does nothing.
    widget_class_add_key(klass, "signal-remove", GDK_KEY_Delete, 0, [](GtkWidget *widget) {
        clv_finalize &self = self_of(widget);
        if (const std::string job_id = self.selected(); !job_id.empty()) {
            self.clear_status();
            self.queue->remove(job_id);
        }
    });
}

} // namespace

GType clv_finalize_get_type()
{
    // A type name can be registered only once in a process; the static variable sees to that and
    // keeps the result for later calls.
    static const GType type = widget_class<clv_finalize>("ClvFinalize", GTK_TYPE_VBOX, add_keys);
    return type;
}

GtkWidget *clv_finalize_new() { return widget_new(clv_finalize_get_type()); }

finalize_queue &clv_finalize_get_queue(GtkWidget *widget) { return *self_of(widget).queue; }

void clv_finalize_set_policy(GtkWidget *widget, int bits)
{
    clv_finalize &self = self_of(widget);
    // Bits are added and not taken back: 2 and later 1 give 3, and 0 changes nothing. The queue is
    // therefore told from the collected bits, so that a later call without FINALIZE_REMOVE_READY
    // does not switch it off.
    self.policy |= bits;
    self.queue->set_remove_ready(self.policy & FINALIZE_REMOVE_READY);
}

bool clv_finalize_ask(GtkWidget *widget, const char *question)
{
    // Whatever else comes back than ANSWER_YES counts as a no.
    return clv_status_put(self_of(widget).status, question, CLV_STATUS_ASK) == ANSWER_YES;
}
