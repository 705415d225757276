/*
 * Puts up the main window with its toolbar, settings, pages and status line, and turns clicks and
 * function keys into work on one open job. Once a job is chosen in a dialog, a worker asks the
 * scanner for its settings, and connected() takes the answer. Scan and rescan commands given in
 * between wait in next_ and run from there. Scanning itself is left to classic_scan, which shares
 * job_ and the widgets with the window. window_scan() builds the window, posts begin() to the main
 * loop, and calls end() once that loop has returned.
 */
#include "classic_window.h"

#include "classic_par.h"
#include "classic_scan.h"
#include "clv_disp.h"
#include "dlg_job.h"
#include "dlg_settings.h"

#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "dialog/app_running_widget.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status.h"
#include "dialog/icon.h"
#include "dialog/kvn_gtk.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/status_text.h"
#include "parameters/drx_par_entry.h"
#include "parameters/drx_par_update.h"
#include "platform/gui_call.h"
#include "platform/worker.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "settings/clv_settings.h"
#include "windows/clv_about.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <optional>
#include <unistd.h>

namespace
{

// In the order in which change_grid() steps through them, as columns and rows. The display cuts
// sizes to its own limits, so a larger grid added here must stay within those.
constexpr disp_size GRIDS[] = {{1, 1}, {2, 1}, {2, 2}, {3, 2}, {4, 2}};
constexpr disp_size FIRST_GRID = GRIDS[1];
constexpr unsigned READY = 20008;

// The order of the members matters: disp_ is built on job_, and scan_ on job_ and three of the
// widgets, so these have to be declared before what uses them.
class classic_window
{
public:
    explicit classic_window(const classic_options &options);
    void begin();
    void end();

private:
    void add_buttons(GtkWidget *column);
    void press(unsigned key);
    void tell(const char *text) { clv_msg_box(window_, text); }
    void tell_step(unsigned code, uint32_t flags = CLV_STATUS_WORK);

    // ---- commands ----
    void scan(classic_scan::scan_kind kind);
    void rescan();
    void remove();
    void wait_for_button();
    void stop();
    void change_grid();
    void choose_job(); // first that of the last time
    void properties();

    bool has_job(); // else the user is told
    std::optional<scan_files> ask_page(const char *question, const char *no_pages, bool otherwise);
    void open_job();
    void connected(const classic_par &answer);
    bool waits_for_scanner(std::function<void()> command); // then it comes a moment later
    void show_wait(const drx_par &par);
    void show_parbox();
    void open_places();
    void save_places();

    classic_options options_;
    classic_job job_;
    // Set by open_places(); save_places() writes it to disk and empties it.
    std::optional<ini_file> places_; // where the windows of the open job are

    GtkWidget *window_ = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget *settings_ = clv_settings_new(0);
    GtkWidget *disp_ = clv_disp_new(job_, FIRST_GRID);
    GtkWidget *status_ = clv_status_new();
    // By key value, such as GDK_KEY_F1. A button that is left out in remote mode has no entry, and
    // its key then does nothing.
    std::map<unsigned, GtkWidget *> keys_; // the buttons that they press
    GtkWidget *wait_button_ = nullptr;     // null: the scanner is worked at its own panel
    std::unique_ptr<classic_scan> scan_ =
        std::make_unique<classic_scan>(job_, classic_scan::shown_in{disp_, settings_, status_});
    bool is_connecting_ = false;                                   // the scanner is telling its settings
    // Holds one command: a later one replaces it. stop() and choose_job() drop it, and so does a
    // failed connection.
    std::function<void()> next_;                                   // what the user wants to do then
    std::unique_ptr<worker> scanner_ = std::make_unique<worker>(); // asks it
};

// ---- the window ----

classic_window::classic_window(const classic_options &options) : options_(options)
{
    job_.home = kvn_env_get("KVN_HOME");
    default_init(job_);
    // These come after default_init(), so that the options have the last word over whatever it
    // sets.
    job_.addresse = options.addresse;
    job_.proxy = options.proxy;
    scan_->is_remote = options.is_remote;
    scan_->fetches_only = options.no_drx_scan;
    // At the panel the run is all there is to do, so its end there ends the program, by the same
    // call as the exit button.
    if (options.is_remote)
        scan_->stop_pressed = [] { misc_destroy(); };

    gtk_window_set_default_size(GTK_WINDOW(window_), 800, 600);
    gtk_window_set_position(GTK_WINDOW(window_), GTK_WIN_POS_CENTER);
    GtkWidget *column = gtk_vbox_new(FALSE, 2);
    gtk_container_add(GTK_CONTAINER(window_), column);
    add_buttons(column);
    gtk_box_pack_start(GTK_BOX(column), settings_, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(column), disp_, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(column), status_, FALSE, TRUE, 0);
    // True keeps GTK from destroying the window by itself: end() still has to read its place and
    // size, and destroys it afterwards.
    on_event(window_, "delete-event", [](GdkEvent *) { return misc_destroy(), true; });
    on_event(window_, "key-press-event", [this](GdkEvent *event) {
        if (event->key.state & gtk_accelerator_get_default_mod_mask())
            return false; // Alt+F4 deletes no page
        // Function keys work wherever the focus is. Page keys, Home and End reach the pages only
        // while the focus is outside the settings, where an entry needs them for itself.
        press(event->key.keyval);
        const GtkWidget *focus = gtk_window_get_focus(GTK_WINDOW(window_));
        const bool is_setting = focus && gtk_widget_is_ancestor(const_cast<GtkWidget *>(focus), settings_);
        return !is_setting && clv_disp_key(disp_, event->key.keyval);
    });
    kvn_script_signal_follow(window_, {{"signal-kvn-exit", [] { misc_destroy(); }}});
    gtk_window_set_title(GTK_WINDOW(window_), (std::string("Korvane Classic ") + KVN_VERSION).c_str());
    gtk_widget_show_all(window_);
    gtk_window_set_focus(GTK_WINDOW(window_), nullptr); // else Return would press the first button
    set_app_running_widget(window_);
}

void classic_window::add_buttons(GtkWidget *column)
{
    enum { ALWAYS, NOT_REMOTE };
    // The row decides the key: the first is F1, the eleventh F11. A row put in between shifts the
    // keys of those behind it, and the test for F5 below has to move along.
    const struct {
        const char *text, *icon;
        std::function<void()> clicked;
        int when = ALWAYS;
        int spaces = 0; // behind it
    } BUTTONS[] = {
        // F1, F2 and so on
        {lang_get_string("toolbar 0", "Batch scan"), "save_to_file", [this] { scan(classic_scan::BATCH); },
         NOT_REMOTE},
        {lang_get_string("toolbar 0", "Single scan"), "save_one_to_file",
         [this] { scan(classic_scan::SINGLE); }, NOT_REMOTE, 1},
        {lang_get_string("toolbar 0", "Rescan"), "insert_file", [this] { rescan(); }, ALWAYS, 1},
        {lang_get_string("toolbar 0", "Delete"), "delete_file", [this] { remove(); }, ALWAYS, 1},
        {lang_get_string("toolbar 0", "Wait for start button"), "start", [this] { wait_for_button(); },
         NOT_REMOTE, 1},
        {lang_get_string("toolbar 0", "Stop immediately"), "stop", [this] { stop(); }, NOT_REMOTE, 1},
        {lang_get_string("toolbar 0", "Change window counter"), "window_count", [this] { change_grid(); }},
        {lang_get_string("toolbar 0", "Setup tools"), "tool", [this] { choose_job(); }, NOT_REMOTE},
        {lang_get_string("toolbar 0", "Properties"), "scanner_settings", [this] { properties(); }, ALWAYS, 1},
        {lang_get_string("toolbar 0", "Help"), "clv_fragezeichen", [this] { clv_about(window_); }, ALWAYS, 2},
        {lang_get_string("toolbar 0", "Exit program"), "exit", [] { misc_destroy(); }},
    };
    GtkWidget *frame = gtk_frame_new(nullptr), *bar = gtk_toolbar_new();
    gtk_toolbar_set_style(GTK_TOOLBAR(bar), GTK_TOOLBAR_ICONS);
    gtk_container_add(GTK_CONTAINER(frame), bar);
    gtk_box_pack_start(GTK_BOX(column), frame, FALSE, TRUE, 0);
    const auto add = [bar](clv_toolbar_element type, const char *tooltip, GtkWidget *icon) {
        return GTK_WIDGET(clv_toolbar_append_element(GTK_TOOLBAR(bar), type, nullptr, nullptr, tooltip, icon,
                                                     nullptr, nullptr));
    };
    for (unsigned key = GDK_KEY_F1; const auto &each : BUTTONS) {
        // Counted before a row can be skipped, so that keys mean the same in both modes: Rescan is
        // F3 in remote mode too, although F1 and F2 are missing there.
        const unsigned own_key = key++;
        if (each.when == NOT_REMOTE && options_.is_remote)
            continue;
        const bool is_toggle = own_key == GDK_KEY_F5;
        GtkWidget *button = add(is_toggle ? TOOLBAR_TOGGLE : TOOLBAR_BUTTON,
                                clv_strdup_printf("%s (F%u)", each.text, own_key - GDK_KEY_F1 + 1).c_str(),
                                icon_get(each.icon));
        // "toggled" also comes when the program itself sets the button, not just from a click;
        // wait_for_button() has to cope with that.
        on_signal(button, is_toggle ? "toggled" : "clicked", each.clicked);
        keys_[own_key] = button;
        for (int i = 0; i < each.spaces; ++i)
            add(TOOLBAR_SEPARATOR, nullptr, nullptr);
    }
    // Asked with contains() first, because keys_[GDK_KEY_F5] alone would add an entry with a null
    // button in remote mode, and press() would find it.
    wait_button_ = keys_.contains(GDK_KEY_F5) ? keys_[GDK_KEY_F5] : nullptr;
}

// Goes through the button instead of calling the command, so a key takes the same path as a click.
// The toggle button is switched over, which sends its "toggled" signal.
void classic_window::press(unsigned key)
{
    const auto button = keys_.find(key);
    if (button == keys_.end())
        return;
    if (button->second == wait_button_)
        gtk_toggle_tool_button_set_active(
            GTK_TOGGLE_TOOL_BUTTON(wait_button_),
            !gtk_toggle_tool_button_get_active(GTK_TOGGLE_TOOL_BUTTON(wait_button_)));
    else
        g_signal_emit_by_name(button->second, "clicked");
}

void classic_window::tell_step(unsigned code, uint32_t flags)
{
    clv_status_put(status_, status_get_str(code).text.c_str(), CLV_STATUS_DISPLAY | flags);
}

// ---- commands ----

bool classic_window::has_job()
{
    if (!job_.valid)
        tell(lang_get_string("toolbar 0", "Please select scanner"));
    return job_.valid;
}

// True tells the caller to return at once. The command kept here is the whole caller, so when
// connected() runs it, its checks are made afresh, and by then is_connecting_ is false.
bool classic_window::waits_for_scanner(std::function<void()> command)
{
    if (is_connecting_)
        next_ = std::move(command);
    return is_connecting_;
}

void classic_window::scan(classic_scan::scan_kind kind)
{
    if (!has_job() || waits_for_scanner([this, kind] { scan(kind); }))
        return;
    cfg_write_job(job_);
    if (!scan_->start(kind))
        tell(lang_get_string("toolbar 0", "Scan in progress"));
}

// Asks about the page that the user has turned to. Nothing: he is told why not, or does not want it.
std::optional<scan_files> classic_window::ask_page(const char *question, const char *no_pages, bool otherwise)
{
    if (!has_job())
        return std::nullopt;
    // A scan in progress is named first, even if there are no pages yet. A scan_file_nr below 0
    // means that the job has none.
    const char *refused = !scan_->may_change()    ? lang_get_string("toolbar 0", "Scan in progress")
                          : job_.scan_file_nr < 0 ? no_pages
                                                  : nullptr;
    if (refused)
        return tell(refused), std::nullopt;
    // Fetched before the question is put, so the answer is for the page named in it, even if the
    // display has turned to another by then.
    const scan_files page = job_page(job_, clv_disp_get_current(disp_));
    const std::string text = clv_strdup_printf(question, page.image.c_str());
    return clv_yes_no(window_, text.c_str(), {.return_means_yes = otherwise}) ? std::optional(page)
                                                                              : std::nullopt;
}

void classic_window::rescan()
{
    if (waits_for_scanner([this] { rescan(); }))
        return;
    const std::shared_ptr<void> question = scan_->question();
    const auto page = ask_page(lang_get_string_fmt("toolbar 0", "Rescan %s?"),
                               lang_get_string("toolbar 0", "First page, nothing to rescan"), true);
    if (page && !scan_->start(classic_scan::SINGLE, page->number))
        tell(lang_get_string("toolbar 0", "Scan in progress"));
}

void classic_window::remove()
{
    // Held until the function returns, thus over the deletion as well as the question: a page that
    // began in between would get a number while the pages are changing.
    const std::shared_ptr<void> question = scan_->question();
    const auto page = ask_page(lang_get_string_fmt("disp", "Delete %s?"),
                               lang_get_string("toolbar 0", "First page. No images available."), false);
    if (!page)
        return;
    if (!job_delete_page(job_, *page))
        tell(lang_get_string("toolbar 0", "The page cannot be deleted"));
    // After a failure too, so that the display shows what is really there.
    clv_disp_update(disp_);
}

// Carries the state of the button into the scanner's settings; show_wait() goes the other way.
void classic_window::wait_for_button()
{
    const std::shared_ptr<drx_par> par = clv_settings_get(settings_);
    if (!par)
        return;
    const bool waits = gtk_toggle_tool_button_get_active(GTK_TOGGLE_TOOL_BUTTON(wait_button_));
    // show_wait() may have set the button from these settings, which leads here through "toggled".
    // Equal states end the circle; without this test each side would set off the other.
    if (drx_par_is_set(*par, "scanmode", "wait") == waits)
        return;
    drx_par_set_par_enum(*par, "scanmode", waits ? "wait" : "direct");
    drx_par_do_update(*par, DRX_PAR_CHECK_CHANGED);
}

void classic_window::stop()
{
    // Before the check for a job, so that a scan still waiting for the connection is called off as
    // well.
    next_ = {};
    if (has_job())
        scan_->stop();
}

void classic_window::change_grid()
{
    const disp_size now = clv_disp_get_xy(disp_);
    const auto *row = std::ranges::find_if(
        GRIDS, [now](disp_size grid) { return grid.columns == now.columns && grid.rows == now.rows; });
    // From 2 x 1 it goes to 2 x 2, and from 4 x 2, the last, back to 1 x 1. A size that is not in
    // the table, as the job's file may hold, also leads to 1 x 1. The test for the end comes
    // first, since row + 1 may not be formed there.
    clv_disp_set_xy(disp_, row == std::end(GRIDS) || row + 1 == std::end(GRIDS) ? GRIDS[0] : row[1]);
}

void classic_window::properties()
{
    if (!has_job() || !dlg_settings(window_, job_, *places_))
        return;
    // The dialog works on job_, so the views are given its display_preview again, and
    // show_parbox() follows its display_parameter_box.
    clv_disp_refresh(disp_);
    show_parbox();
}

// ---- the job ----

void classic_window::begin()
{
    // Empty if no job file was given; choose_job() then offers the last job.
    job_.job = clv_split_path_file(options_.job_file).file;
    choose_job();
}

void classic_window::choose_job()
{
    if (scan_->is_running())
        return tell(lang_get_string("toolbar 0", "Scan active"));
    // Ends what was under way for the previous job. Its waiting command has to go too, or it would
    // run on the job that is chosen now.
    scanner_->stop();
    is_connecting_ = false;
    next_ = {};
    clv_status_put(status_, "", CLV_STATUS_DISPLAY | CLV_STATUS_ANIMATE_OFF);
    // While job_ still describes the old job: the dialog below may change it.
    cfg_write_job(job_);
    save_places();
    clv_settings_set(settings_, nullptr);
    if (job_.job.empty())
        job_.job = cfg_get_last_job(job_.home);
    const dlg_job_result result = dlg_job(window_, job_, options_);
    if (result != DLG_JOB_CANCEL)
        cfg_read_last(job_);
    clv_disp_set_job(disp_);
    gtk_window_set_title(GTK_WINDOW(window_),
                         (std::string("Korvane Classic ") + KVN_VERSION + " - " + job_.job).c_str());
    // There are results besides OK and cancel: for those the job's configuration is read, but no
    // connection is made. In remote mode the button for choosing a job is left out, so after a
    // cancel nothing could be done but leave.
    if (result == DLG_JOB_OK)
        open_job();
    else if (options_.is_remote && result == DLG_JOB_CANCEL)
        misc_destroy();
}

void classic_window::open_job()
{
    options_.scan_dir.clear(); // they were for one job: others have folders of their own
    options_.scan_file.clear();
    open_places();
    cfg_write_job(job_);
    // Set before the worker starts, so that from here on commands are kept for connected().
    is_connecting_ = true;
    clv_status_put(status_, nullptr, CLV_STATUS_ANIMATE_ON);
    // The first function works on its own copy of the job, so changes made to job_ meanwhile do
    // not reach it. The second gets its result.
    scanner_->run(
        [this, job = job_](const std::stop_token &stop) {
            const auto status = [&](unsigned code) { worker_show(stop, [this, code] { tell_step(code); }); };
            return dlg_par_init(job, options_.is_remote, status, stop);
        },
        [this](const classic_par &answer) { connected(answer); });
}

void classic_window::connected(const classic_par &answer)
{
    // Cleared before the kept command runs, or waits_for_scanner() would put it back into next_
    // and it would never be carried out. Taking it out here also drops it when there is an error.
    is_connecting_ = false;
    clv_status_put(status_, nullptr, CLV_STATUS_ANIMATE_OFF);
    const auto next = std::exchange(next_, {});
    if (answer.error) {
        job_.valid = false;
        return tell_step(unsigned(answer.error), CLV_STATUS_ERROR);
    }
    tell_step(READY, CLV_STATUS_IDLE);
    job_.preview_scale = answer.preview_scale;
    // Remote runs start by themselves, and return before anything below touches wait_button_,
    // which is null then.
    if (options_.is_remote) {
        scan_->start(options_.loop ? classic_scan::BATCH : classic_scan::SINGLE);
        return;
    }
    clv_settings_set(settings_, answer.par);
    // Keeps the wait button in step when the setting is changed elsewhere, as in the parameter
    // box. The call after it sets the button for the first time.
    drx_par_set_update_func(*answer.par, this, [this](drx_par &par) { show_wait(par); });
    show_wait(*answer.par);
    show_parbox();
    cfg_write_job(job_);
    // Last, when settings, button and configuration are those of the new scanner.
    if (next)
        next();
}

// Needs wait_button_, so it must not be reached in remote mode.
void classic_window::show_wait(const drx_par &par)
{
    gtk_toggle_tool_button_set_active(GTK_TOGGLE_TOOL_BUTTON(wait_button_),
                                      drx_par_is_set(par, "scanmode", "wait"));
}

// All settings of the scanner. Unless the user wants them in front, the pages and the keys stay where they
// are.
void classic_window::show_parbox()
{
    clv_settings_parbox(settings_, nullptr, true, job_.display_parameter_box);
    if (!job_.display_parameter_box)
        gtk_window_present(GTK_WINDOW(window_));
}

// Place and size are saved while the window is still shown. The worker goes before the scan is
// ended, and scan_ before the window, whose widgets it uses.
void classic_window::end()
{
    constexpr std::chrono::seconds PATIENCE{3}; // with a scanner that does not answer
    cfg_write_job(job_);
    save_places();
    clv_settings_parbox(settings_, nullptr, false);
    gtk_widget_hide(window_);
    scanner_.reset();
    if (scan_->end(PATIENCE)) {
        scan_.reset();
        kvn_script_signal_rem_obj(window_);
        gtk_widget_destroy(window_);
        return;
    }
    LogPrint(LOG_TIME, "prg_exit: the scanner does not answer\n");
    kvn_env_cfg_close();
    LogClose();
    // Leaves without running destructors, since they would take away what the scan engine may
    // still be using. That is why configuration and log are closed by hand just before.
    _exit(0); // the connection is still in use
}

// ---- where the windows of the job are ----

void classic_window::open_places()
{
    // What a job's file gets where it has no entry yet. An x or y of -1 stands for no place
    // chosen.
    const struct {
        const char *section, *key;
        int first;
    } PLACES[] = {
        {"mainWin", "x", -1},
        {"mainWin", "y", -1},
        {"mainWin", "w", 800},
        {"mainWin", "h", 600},
        {"bookFoldWin", "x", -1},
        {"bookFoldWin", "y", -1},
        {"bookFoldWin", "status", 0},
        {"winCount", "x", FIRST_GRID.columns},
        {"winCount", "y", FIRST_GRID.rows},
        {"dlgPar", "x", -1},
        {"dlgPar", "y", -1},
        {"dlgSettings", "x", -1},
        {"dlgSettings", "y", -1},
        {"userFormat", "x", -1},
        {"userFormat", "y", -1},
        {"userFormat", "w", 800},
        {"userFormat", "h", 600},
    };
    const std::string folder = gen_path({job_.home, "cfg"});
    cre_dir(nullptr, folder.c_str());
    places_ = ini_file_open((folder + "/" + job_.job + ".kvn-ini").c_str());
    ini_file_set_int(*places_, "", "version", ini_file_get_int(*places_, "", "version", 0));
    ini_file_set_text(*places_, "language", "language_file",
                      ini_file_get_text(*places_, "language", "language_file", "english.lang"));
    // Reads each value with its default and writes it back, so the file has all entries
    // afterwards: a new one gets 2 and 1 for winCount, an old one keeps its own.
    for (const auto &[section, key, first] : PLACES)
        ini_file_set_int(*places_, section, key, ini_file_get_int(*places_, section, key, first));

    const auto get = [this](const char *section, const char *key) {
        return ini_file_get_int(*places_, section, key, 0);
    };
    if (const int x = get("mainWin", "x"), y = get("mainWin", "y"); x != -1 && y != -1) {
        // The screen may have been larger then.
        GdkScreen *screen = gtk_widget_get_screen(window_);
        // Size first, as the place depends on it. On a screen 1280 wide, a saved width of 1900
        // becomes 1280 and x becomes 0; with a width of 800, an x of 1000 becomes 480.
        const int width = std::clamp(get("mainWin", "w"), 320, gdk_screen_get_width(screen)),
                  height = std::clamp(get("mainWin", "h"), 240, gdk_screen_get_height(screen));
        gtk_window_resize(GTK_WINDOW(window_), width, height);
        gtk_window_move(GTK_WINDOW(window_), std::clamp(x, 0, gdk_screen_get_width(screen) - width),
                        std::clamp(y, 0, gdk_screen_get_height(screen) - height));
    }
    // Also done when the window has no saved place. Odd values do no harm, as the display cuts
    // them to its limits.
    clv_disp_set_xy(disp_, {get("winCount", "x"), get("winCount", "y")});
}

// Does nothing when called again before the next open_places(), as when the program ends after a
// cancelled job dialog. Entries not listed here are written as places_ holds them.
void classic_window::save_places()
{
    if (!places_)
        return;
    int x, y, width, height;
    gtk_window_get_position(GTK_WINDOW(window_), &x, &y);
    gtk_window_get_size(GTK_WINDOW(window_), &width, &height);
    const disp_size grid = clv_disp_get_xy(disp_);
    const struct {
        const char *section, *key;
        int value;
    } PLACES[] = {{"mainWin", "x", x},
                  {"mainWin", "y", y},
                  {"mainWin", "w", width},
                  {"mainWin", "h", height},
                  {"winCount", "x", grid.columns},
                  {"winCount", "y", grid.rows}};
    for (const auto &[section, key, value] : PLACES)
        ini_file_set_int(*places_, section, key, value);
    ini_file_write(*places_);
    places_.reset();
}

} // namespace

void window_scan(const classic_options &options)
{
    classic_window window(options);
    // begin() opens the job dialog, which should come up over a window that is already being
    // served. The reference stays good because window outlives the main loop.
    gui_post([&window] { window.begin(); }, G_PRIORITY_DEFAULT_IDLE); // once the main loop runs
    kvn_gtk_main();
    window.end();
    widgets_end();
}
