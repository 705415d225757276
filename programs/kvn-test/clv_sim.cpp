/*
 * Fetches a dialog description from a scanner, builds its settings box and script from it, and
 * sends changed values and commands back. Network work goes through ask(), which queues it on the
 * worker; its `done` part then updates the widgets. get() downloads two texts and show() puts them
 * in place; from then on a changed setting leads to set(), and a signal from the script to send().
 * The flags is_loading and is_setting tie these together, so whatever cancels the queue has to go
 * through end_requests(), which resets them.
 */
#include "clv_sim.h"

#include "config/kvn_cfg.h"
#include "dialog/clv_status_line.h"
#include "foundation/lang.h"
#include "foundation/status_text.h"
#include "net/clv_http.h"
#include "parameters/drx_par_req.h"
#include "platform/worker.h"
#include "scanner/drx_command.h"
#include "scanner/drx_receive.h"
#include "scanner/drx_transfer.h"
#include "script/clv_script.h"
#include "script/script_signal.h"
#include "script/signal_command.h"
#include "settings/clv_parbox.h"

namespace
{

struct scanner_dialog { // as the scanner describes it; empty: it has none
    std::string settings, script;
};

struct clv_sim {
    explicit clv_sim(GtkWidget *self);

    GtkWidget *add_button(GtkWidget *row, const char *label, std::function<void()> clicked);
    void show_status(int type, const std::string &text);

    // Asks the scanner, after all that was asked before, while the window goes on; then `done` runs here. A
    // request gives what went wrong, if anything.
    void ask(std::function<std::string(drx_req &req)> request, std::function<void()> done = {});

    void end_requests(); // none of them comes back
    void get();
    void set();
    void send(const std::string &command);
    void stop();

    void set_loading(bool on);
    void show(const scanner_dialog &dialog);
    void show_settings(const std::string &file);
    void show_script(const std::string &text);

    GtkWidget *parbox, *script, *status_line;
    GtkWidget *get_button, *set_button, *start_button, *reset_button;
    std::string group; // in which the script's signals are heard

    // Shared with the requests under way: each holds its own reference, so a new scanner can take
    // its place while an old request is still ending.
    std::shared_ptr<drx_req> scanner = drx_new_req();
    bool is_loading = false;
    bool is_setting = false;  // one of them brings the values
    // Set by set() when it is called during a transfer, and read when that transfer ends.
    bool has_changed = false; // since it left
    std::string values;       // the last that the box had
    // Declared last, so it is destroyed first, while the members that its callbacks use still
    // exist.
    worker requests;
};

clv_sim &self_of(GtkWidget *sim) { return members<clv_sim>(sim); }

clv_sim::clv_sim(GtkWidget *self)
    : parbox(clv_parbox_new(PARBOX_HIDE_ALL | PARBOX_HIDE_SEARCH | PARBOX_HIDE_CLOSE | PARBOX_HIDE_INFO)),
      script(clv_script_new()),
      status_line(clv_status_line_new())
{
    gtk_box_set_spacing(GTK_BOX(self), 5);
    gtk_container_set_border_width(GTK_CONTAINER(self), 5);
    gtk_box_pack_start(GTK_BOX(self), parbox, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self), script, FALSE, TRUE, 0);
    gtk_frame_set_shadow_type(GTK_FRAME(status_line), GTK_SHADOW_NONE); // mostly it is empty
    gtk_box_pack_start(GTK_BOX(self), status_line, FALSE, TRUE, 0);

    // The row gives its buttons equal widths, and the alignment with scale 0 keeps it from being
    // stretched across the panel.
    GtkWidget *row = gtk_hbox_new(TRUE, 5), *on_the_left = gtk_alignment_new(0, 0, 0, 0);
    gtk_container_add(GTK_CONTAINER(on_the_left), row);
    gtk_box_pack_start(GTK_BOX(self), on_the_left, FALSE, TRUE, 0);
    get_button = add_button(row, lang_get_string("sim", "Get"), [this] { get(); });
    set_button = add_button(row, lang_get_string("sim", "Set"), [this] { set(); });
    start_button = add_button(row, lang_get_string("sim", "Start"), [this] { send("DrxSim+Start"); });
    add_button(row, lang_get_string("sim", "Stop"), [this] { stop(); });
    reset_button = add_button(row, lang_get_string("sim", "Reset Session ID"),
                              [this] { send("DrxSim+ResetSessionID"); });
    // Shows the parts but not the panel itself, which is left to whoever places it.
    gtk_container_foreach(
        GTK_CONTAINER(self), [](GtkWidget *part, gpointer) { gtk_widget_show_all(part); }, nullptr);

    // The `done` parts hold this struct's address and touch its widgets, so none may run once the
    // panel is going away.
    on_signal(self, "destroy", [this] { requests.stop(); });
}

GtkWidget *clv_sim::add_button(GtkWidget *row, const char *label, std::function<void()> clicked)
{
    GtkWidget *button = gtk_button_new_with_label(label);
    gtk_box_pack_start(GTK_BOX(row), button, TRUE, TRUE, 0);
    on_signal(button, "clicked", [this, act = std::move(clicked)] {
        // Without a host there is nobody to ask, and the click does nothing. The host is looked up
        // at each click because clv_sim_set_host() may have replaced the scanner.
        if (!drx_get_host(*scanner).address.empty())
            act();
    });
    return button;
}

void clv_sim::show_status(int type, const std::string &text)
{
    clv_status_line_set_text(status_line, type, text.c_str());
}

// ---- requests ----

std::string error_text(const drx_req &req, int result)
{
    // An empty text stands for success throughout. Otherwise the parts that are present are
    // joined: a status "Failed" with status1 "busy" and an empty status2 gives "Failed, busy".
    if (result == DRX_OK)
        return {};
    std::string text = status_get_str(static_cast<unsigned>(result)).text;
    for (const std::string &said : {req.status1, req.status2})
        if (!said.empty())
            text += ", " + said;
    return text;
}

void clv_sim::ask(std::function<std::string(drx_req &req)> request, std::function<void()> done)
{
    requests.run(
        [req = scanner, request = std::move(request)](const std::stop_token &stop) {
            // Ties the worker's stop to this request for as long as it runs, so that a transfer
            // under way can be ended too.
            const drx_stop_with stopped(*req, stop);
            return request(*req);
        },
        [this, done = std::move(done)](const std::string &error) {
            // The status comes before `done`, so a message that `done` shows itself, such as the
            // one about a bad settings file, is not wiped by the default line.
            show_status(error.empty() ? LINE_DEFAULT : LINE_ERROR, error);
            if (done)
                done();
        });
}

// Stopped requests do not run their `done`, which would have reset the flags. Left set, is_setting
// would make set() return early for good, and is_loading would keep the buttons insensitive.
void clv_sim::end_requests()
{
    requests.stop();
    is_setting = false;
    if (is_loading)
        set_loading(false);
}

std::string download(drx_req &req, const char *name, std::string &content)
{
    const int result = drx_download_with_cb(
        req, name, [&](clv_http_response &reply) { return drx_receive_text(req, reply, content); });
    // Part of a text may have arrived before the failure. Cleared, it counts as absent, and show()
    // skips it.
    if (result != DRX_OK)
        content.clear();
    return error_text(req, result);
}

void clv_sim::get()
{
    // Filled on the worker and read by `done` afterwards; the shared pointer keeps it alive for
    // both.
    const auto dialog = std::make_shared<scanner_dialog>();
    set_loading(true);
    ask(
        [dialog](drx_req &req) {
            // Both downloads are tried even if the first fails, so a script can appear without
            // settings. The error of the settings is the one reported if both fail.
            const std::string settings_error = download(req, "DlgPar", dialog->settings),
                              script_error = download(req, "DlgScr", dialog->script);
            return settings_error.empty() ? script_error : settings_error;
        },
        [this, dialog] {
            show(*dialog);
            set_loading(false);
        });
}

// While a slider moves, only the newest values follow those under way.
void clv_sim::set()
{
    // Five calls in a row make two requests: the first sends, the next four only set has_changed,
    // and when the first returns, set() runs once more and reads the newest values.
    has_changed = is_setting;
    // Read here rather than in the request, because the box is a widget and the request runs on
    // the worker.
    const std::string text = clv_parbox_get_par_str(parbox);
    if (is_setting || text.empty())
        return;
    is_setting = true;
    ask(
        [text](drx_req &req) {
            std::string error = error_text(req, drx_open(req));
            if (error.empty()) {
                error = error_text(req, drx_par_set(req, text.c_str()));
                // Closed only after a successful open, and also when setting the parameters
                // failed.
                drx_close(req);
            }
            return error;
        },
        [this] {
            // Has to be cleared before the next set(), which would otherwise take the finished
            // request for one under way.
            is_setting = false;
            if (has_changed)
                set();
        });
}

void clv_sim::send(const std::string &command)
{
    ask([command](drx_req &req) { return error_text(req, drx_sendcmd(req, false, command)); });
}

void clv_sim::stop()
{
    // While a dialog loads, this button cancels the loading instead of sending a command; that is
    // why set_loading() leaves it sensitive.
    if (!is_loading)
        return send("DrxSim+Stop");
    end_requests();
    // Needed after end_requests(), because set_loading(false) leaves the "Loading the dialog" text
    // standing.
    show_status(LINE_DEFAULT, lang_get_string("sim", "Loading stopped"));
}

// ---- the scanner's dialog ----

void clv_sim::set_loading(bool on)
{
    is_loading = on;
    for (GtkWidget *button : {get_button, set_button, start_button, reset_button})
        gtk_widget_set_sensitive(button, !on);
    GtkWidget *window = gtk_widget_get_toplevel(get_button);
    // A button made insensitive loses the focus. It is given back only if nothing else in the
    // window has taken it meanwhile.
    if (on)
        show_status(LINE_WORK, lang_get_string("sim", "Loading the dialog"));
    else if (GTK_IS_WINDOW(window) && !gtk_window_get_focus(GTK_WINDOW(window)))
        gtk_widget_grab_focus(get_button); // which lost it
}

void clv_sim::show(const scanner_dialog &dialog)
{
    // Everything is emptied first, so a part that the new dialog lacks does not keep showing the
    // one before.
    clv_parbox_set_drx_par(parbox, nullptr);
    clv_parbox_set_layout(parbox, nullptr);
    clv_parbox_set_trans_table(parbox, nullptr);
    clv_script_set_file(script, nullptr, nullptr, nullptr);
    if (!dialog.settings.empty())
        show_settings(dialog.settings);
    if (!dialog.script.empty())
        show_script(dialog.script);
}

void clv_sim::show_settings(const std::string &file)
{
    const std::shared_ptr<kvn_cfg> cfg = kvn_cfg_from_mem(file);
    if (!cfg)
        return show_status(LINE_ERROR, lang_get_string("sim", "DlgPar is no settings file"));
    // The strings stay in texts because given only points into them, and they must last until
    // clv_parbox_set() returns. An entry that is missing or empty is passed as null.
    std::string texts[4];
    const char *given[4] = {};
    static constexpr const char *IDS[] = {"DlgPar.par", "DlgPar.layout", "DlgPar.check", "DlgPar.translate"};
    for (size_t i = 0; i < std::size(IDS); ++i) {
        texts[i] = kvn_cfg_id_get_str(cfg->root, IDS[i], nullptr);
        given[i] = texts[i].empty() ? nullptr : texts[i].c_str();
    }
    clv_parbox_set(parbox, given[0], given[1], given[2], given[3]);
    // Taken before the update function is set, as the state to compare with. An update that leaves
    // the string the same sends nothing; a real change is remembered first and then sent.
    values = clv_parbox_get_par_str(parbox);
    clv_parbox_set_update_func(parbox, this, [this](drx_par &par) {
        if (std::string now = drx_par_gen_str(par); now != values) {
            values = std::move(now);
            set();
        }
    });
}

void clv_sim::show_script(const std::string &text)
{
    std::vector<std::string> errors;
    // The script gets the group that clv_sim_set_signal_group() listens in, which is how its
    // signals reach this panel. A script already shown is not loaded again when the group changes.
    const kvn_script_ptr loaded = kvn_script_load_from_mem(text, "DlgScr", {.name = group.c_str()}, &errors);
    if (!loaded)
        return show_status(LINE_ERROR, errors.back());
    clv_script_set_script(script, loaded, "dlg-scr");
    clv_script_set_drx_par(script, "connected:yes");
    clv_script_drx_par_update(script);
}

} // namespace

GType clv_sim_get_type()
{
    static const GType type = widget_class<clv_sim>("ClvSim", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_sim_new()
{
    GtkWidget *sim = widget_new(clv_sim_get_type());
    clv_sim_set_signal_group(sim, kvn_script_get_signal_group_id("Sim").c_str());
    return sim;
}

void clv_sim_set_host(GtkWidget *sim, const char *host, const char *proxy)
{
    clv_sim &self = self_of(sim);
    // Requests meant for the former host are dropped before the scanner is exchanged. The dialog
    // on show stays until the next get().
    self.end_requests();
    self.scanner = drx_new_req(); // the old one may have to end a request yet
    drx_set_host(*self.scanner, host);
    drx_set_proxy(*self.scanner, proxy);
}

void clv_sim_set_signal_group(GtkWidget *sim, const char *group)
{
    static constexpr char SIGNAL[] = "signal-sim-set";
    clv_sim &self = self_of(sim);
    // The old connection goes first, so the panel does not hear two groups at once. With a null or
    // empty group it then hears none.
    kvn_script_signal_rem(sim, SIGNAL);
    self.group = group ? group : "";
    if (self.group.empty())
        return;
    const auto set = [&self](const script_signal_call &call) {
        // The signal's message is sent as the command, word for word. Signals without a message,
        // or while no host is set, are ignored.
        if (call.message && !drx_get_host(*self.scanner).address.empty())
            self.send(call.message);
    };
    kvn_script_signal_follow(sim, {{SIGNAL, set}}, {.group = group});
}
