/*
 * Opens a small dialog that asks a scanner in the background whether it answers, and steers it as
 * a state machine until one status is settled. connect() and wake() each enter a progress state
 * and start the background work; both answers come back to show(), which picks the next state or
 * ends the dialog. enter() draws a state from its row in row_of(), and the buttons start the next
 * step or call end(). The outcome gathers in the result member, which clv_try_drx_connect hands to
 * its caller. The host, the proxy and the hardware address must be set before connect(), since the
 * background work takes copies.
 */
#include "settings/clv_drx_connect.h"

#include "commands/errand.h"
#include "config/global_prop.h"
#include "dialog/dialog_rows.h"
#include "dialog/modal_loop.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/status_text.h"
#include "net/wake_on_lan.h"
#include "platform/stop.h"
#include "platform/worker.h"
#include "scanner/ask_scanner.h"

#include <array>

namespace
{

// Shared by all these dialogs and read at the moment of a click or an answer, so a change also
// reaches a dialog that is already open.
bool standalone = false, auto_close = false;
constexpr int WIDTH = 540; // room for three buttons, so that it does not grow with them

// Each value is both an index into the buttons array and a bit in state_row::shown, so
// BUTTON_COUNT has to stay last. With 7 buttons they take bits 0 to 6, PROGRESS is 1 << 7 = 128
// and MAC is 256.
enum button { OK, RETRY, CLOSE, ABORT, YES, NO, CHANGE_MAC, BUTTON_COUNT };
constexpr unsigned bit(button its) { return 1u << its; }
constexpr unsigned PROGRESS = 1u << BUTTON_COUNT, MAC = PROGRESS << 1;
constexpr unsigned MAY_WAKE = bit(YES) | bit(NO) | bit(CHANGE_MAC) | MAC;

enum state {
    CONNECTING,
    TIMED_OUT,
    CONNECTED,
    FAILED,
    WAKING,
    NOT_WOKEN,
    INVALID_MAC,
    WARNING,
    NOT_CONNECTED
};

struct state_row {
    const char *text;
    unsigned shown;
    button focus;
};
// The texts are looked up on each call. NOT_CONNECTED leaves the switch and gets the last row, so
// there is a return on every path.
state_row row_of(state its)
{
    switch (its) {
    case CONNECTING:
        return {lang_get_string("drx_connect", "Connecting to scanner."), bit(ABORT) | PROGRESS, ABORT};
    case TIMED_OUT: return {lang_get_string("drx_connect", "Timeout, wakeup ?"), MAY_WAKE, YES};
    case CONNECTED: return {lang_get_string("drx_connect", "Connection successfull"), 0, OK};
    case FAILED: return {lang_get_string("drx_connect", "Connection failed, wakeup ?"), MAY_WAKE, YES};
    case WAKING:
        return {lang_get_string("drx_connect", "Wakeup scanner."), bit(ABORT) | PROGRESS | MAC, ABORT};
    case NOT_WOKEN:
        return {lang_get_string("drx_connect", "Wakeup failed !"), bit(RETRY) | bit(CLOSE) | MAC, RETRY};
    case INVALID_MAC:
        return {lang_get_string("drx_connect", "Invalid mac address, retry ?"), MAY_WAKE, CHANGE_MAC};
    case WARNING: return {lang_get_string("drx_connect", "Warning !"), bit(OK), OK};
    case NOT_CONNECTED: break;
    }
    return {lang_get_string("drx_connect", "Connection failed."), bit(CLOSE), CLOSE};
}

struct clv_drx_connect {
    explicit clv_drx_connect(GtkWidget *its);
    void enter(state next, const std::string &text = {});
    void connect();
    void wake();
    void show(state during, const scanner_answer &answer);
    void end(DRX_CONNECT_STATUS status, int result);

    GtkWidget *const self;
    GtkWidget *title, *detail, *mac, *progress;
    std::array<GtkWidget *, BUTTON_COUNT> buttons;
    std::string host, proxy;
    drx_connect_result result{DRX_CONNECT_STATUS_ABORT, {}, {}}; // unless something else happens
    bool caller_tells = false;
    guint timer = 0;
    worker background;
};

clv_drx_connect::clv_drx_connect(GtkWidget *its) : self(its)
{
    widget_at_least(self, WIDTH, 200);
    clv_dialog_set_policy(self, DIALOG_CENTER);
    GtkWidget *area = clv_dialog_get_user_area(self);
    for (GtkWidget **label : {&title, &detail}) {
        *label = gtk_label_new(nullptr);
        gtk_misc_set_alignment(GTK_MISC(*label), 0, 0);
        gtk_label_set_line_wrap(GTK_LABEL(*label), TRUE);
        gtk_widget_set_size_request(*label, WIDTH - 40, -1);
        gtk_box_pack_start(GTK_BOX(area), *label, FALSE, FALSE, 2);
    }
    PangoAttrList *bold = pango_attr_list_new();
    pango_attr_list_insert(bold, pango_attr_weight_new(PANGO_WEIGHT_BOLD));
    gtk_label_set_attributes(GTK_LABEL(title), bold);
    pango_attr_list_unref(bold);
    mac =
        clv_dialog_add_widget(self, nullptr, gtk_entry_new(), lang_get_string("drx_connect", "Mac address"));
    gtk_widget_set_size_request(mac, 150, -1);

    const auto add = [this](button which, const char *label, const char *tooltip,
                            std::function<void()> clicked) {
        buttons[which] = clv_dialog_add_button(self, nullptr, label, tooltip, std::move(clicked));
    };
    add(OK, lang_get_string("drx_connect", "Ok"), lang_get_string("drx_connect", "Exit this box"),
        [this] { end(DRX_CONNECT_STATUS_CONNECTED, 0); });
    add(RETRY, lang_get_string("drx_connect", "Retry"),
        lang_get_string("drx_connect", "Retry connect to scanner"), [this] { connect(); });
    add(CLOSE, lang_get_string("drx_connect", "Close"), lang_get_string("drx_connect", "Close dialog"),
        [this] {
            // Both endings mean that the user closed the box; only a standalone program is told so
            // with a status of its own.
            if (standalone)
                end(DRX_CONNECT_STATUS_CLOSED, 2);
            else
                end(DRX_CONNECT_STATUS_ABORT, 1);
        });
    add(ABORT, lang_get_string("drx_connect", "Abort"), lang_get_string("drx_connect", "Abort connection"),
        [this] { end(DRX_CONNECT_STATUS_ABORT, 1); });
    add(YES, lang_get_string("drx_connect", "Y_es"), lang_get_string("drx_connect", "Yes, try to wakeup"),
        [this] { wake(); });
    add(NO, lang_get_string("drx_connect", "_No"), lang_get_string("drx_connect", "No, exit dialog"),
        [this] { end(DRX_CONNECT_STATUS_FAILED, 1); });
    add(CHANGE_MAC, lang_get_string("drx_connect", "_Change mac."),
        lang_get_string("drx_connect", "Change mac address"), [this] {
            // The entry stays open only until the next enter(), which locks it again. "Y_es" then
            // takes whatever stands in it.
            gtk_editable_set_editable(GTK_EDITABLE(mac), TRUE);
            gtk_widget_grab_focus(mac);
        });
    progress = gtk_progress_bar_new();
    gtk_progress_bar_set_pulse_step(GTK_PROGRESS_BAR(progress), 0.075);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_button_area(self)), progress, FALSE, TRUE, 2);

    // The timer runs for the whole life of the dialog, also while the bar is hidden, and moves it
    // by 0.075 of its length ten times a second.
    timer = g_timeout_add(
        100,
        [](gpointer bar) -> gboolean {
            gtk_progress_bar_pulse(GTK_PROGRESS_BAR(bar));
            return G_SOURCE_CONTINUE;
        },
        progress);
    // Both the background work and the timer hold bare pointers into this dialog, so they must end
    // before its widgets and members go. GTK may emit "destroy" more than once; the exchange to 0
    // keeps the source from being removed twice.
    on_signal(self, "destroy", [this] {
        background.stop();
        if (timer)
            g_source_remove(std::exchange(timer, 0));
    });
}

// The status is what the caller of clv_try_drx_connect gets; run_result only ends the dialog's
// loop and is ignored there.
void clv_drx_connect::end(DRX_CONNECT_STATUS status, int run_result)
{
    background.stop();
    result.status = status;
    clv_dialog_quit(self, run_result);
}

void clv_drx_connect::enter(state next, const std::string &text)
{
    const state_row row = row_of(next);
    // Without a user, each state that would wait for a button ends at once. A warning still counts
    // as connected, anything else as failed, and the error falls back to the state's own text when
    // the scanner gave none. CONNECTED is left out because show() ends it itself.
    if (!(row.shown & PROGRESS) && next != CONNECTED && is_unattended()) { // nobody presses its buttons
        result.error = text.empty() ? row.text : text;
        return next == WARNING ? end(DRX_CONNECT_STATUS_CONNECTED, 0) : end(DRX_CONNECT_STATUS_FAILED, 1);
    }
    modal_loop_shows_work(self, row.shown & PROGRESS);
    gtk_label_set_text(GTK_LABEL(title), row.text);
    gtk_label_set_text(GTK_LABEL(detail), clv_str_valid(text).c_str());
    gtk_editable_set_editable(GTK_EDITABLE(mac), FALSE);
    const auto show_widget = [&row](GtkWidget *widget, unsigned its_bit) {
        // Without this, a gtk_widget_show_all on the dialog would bring back the widgets that this
        // state hides.
        gtk_widget_set_no_show_all(widget, TRUE);
        gtk_widget_set_visible(widget, (row.shown & its_bit) != 0);
    };
    for (int i = 0; i < BUTTON_COUNT; ++i)
        show_widget(buttons[size_t(i)], bit(button(i)));
    show_widget(progress, PROGRESS);
    // The parent is hidden, not the entry alone, so that whatever else stands in its row goes with
    // it.
    show_widget(gtk_widget_get_parent(mac), MAC);
    // CONNECTED names OK as its focus but shows no button at all.
    if (gtk_widget_get_visible(buttons[row.focus]))
        gtk_widget_grab_focus(buttons[row.focus]);
}

// The first function runs in the background and therefore works on copies of host and proxy, not
// on members or widgets. The second one calls show(), which touches widgets.
void clv_drx_connect::connect()
{
    enter(CONNECTING);
    background.run(
        [host = host, proxy = proxy](const std::stop_token &stop) {
            scanner_answer answer = ask_scanner(host, proxy, stop);
            if (answer.error == DRX_OK)
                stop_wait(stop, std::chrono::milliseconds(500)); // a window that only flashes frightens
            return answer;
        },
        [this](const scanner_answer &answer) { show(CONNECTING, answer); });
}

void clv_drx_connect::wake()
{
    // The entry is read here because the background work must not touch widgets. An unusable
    // address starts nothing: the user lands in INVALID_MAC with the focus on the button that
    // unlocks the entry, and can try again from there.
    const std::string address = wake_on_lan_mac_of(gtk_entry_get_text(GTK_ENTRY(mac)));
    if (!wake_on_lan_mac_valid(address.c_str()))
        return enter(INVALID_MAC);
    enter(WAKING);
    background.run(
        [host = host, proxy = proxy, address](const std::stop_token &stop) {
            return await_scanner(host, proxy, stop, [&address] { wake_on_lan(address.c_str()); });
        },
        [this](const scanner_answer &answer) { show(WAKING, answer); });
}

// The order of the tests matters: success first, then a failed wakeup whatever its code, then mere
// warnings, and only then the choice between giving up and offering to wake.
void clv_drx_connect::show(state during, const scanner_answer &answer)
{
    result.mac = answer.info.mac;
    if (answer.error == DRX_OK) {
        enter(CONNECTED);
        return end(DRX_CONNECT_STATUS_CONNECTED, 0);
    }
    const unsigned code = static_cast<unsigned>(answer.error);
    // Cuts the newlines at the end: in "down\n\n" the last other character is at 3, so substr(0,
    // 4) leaves "down". For a text that is empty or all newlines, npos + 1 wraps to 0 and nothing
    // is left.
    const std::string text = clv_str_trim(answer.text.substr(0, answer.text.find_last_not_of("\n") + 1));
    if (during == WAKING) {
        enter(NOT_WOKEN, text);
        // Quits without end(), so result.status keeps its initial ABORT.
        if (auto_close)
            clv_dialog_quit(self, 2);
    } else if (status_has_text(code) && status_get_str(code).severity != SEVERITY_ERROR) {
        // The code is known and is less than an error, so the scanner counts as reached: OK ends
        // with CONNECTED, and the id stored above is kept.
        enter(WARNING, text);
    } else if (!global_prop.scanner_wakeup && caller_tells) {
        // Nothing is shown to the user here; the text travels to the caller in result.error.
        result.error = text;
        end(DRX_CONNECT_STATUS_FAILED, 1);
    } else if (!global_prop.scanner_wakeup) {
        enter(NOT_CONNECTED, text);
        if (auto_close)
            clv_dialog_quit(self, 2);
    } else if (answer.error != DRX_API_ERR_CONNECT_TIMEOUT) {
        // Other errors than a timeout wait for the user's decision even with auto_close; only
        // silence is answered by waking on its own.
        enter(FAILED, text);
    } else {
        enter(TIMED_OUT, text);
        if (auto_close)
            wake();
    }
}

} // namespace

GType clv_drx_connect_get_type()
{
    // A GType name can be registered only once per process, hence the static.
    static const GType type = widget_class<clv_drx_connect>("ClvDrxConnect", clv_dialog_get_type());
    return type;
}

void clv_drx_connect_set_standalone(bool on) { standalone = on; }
void clv_drx_connect_set_auto_close(bool on) { auto_close = on; }

drx_connect_result clv_try_drx_connect(GtkWidget *parent, const char *host, const char *proxy,
                                       const char *mac, bool caller_tells)
{
    GtkWidget *dialog = widget_new(clv_drx_connect_get_type());
    clv_drx_connect &self = members<clv_drx_connect>(dialog);
    // A std::string must not be built from a null pointer. In the title below, a null host appears
    // as "nirvana" instead.
    self.host = host ? host : "";
    self.proxy = proxy ? proxy : "";
    self.caller_tells = caller_tells;
    gtk_entry_set_text(GTK_ENTRY(self.mac), mac ? mac : "");
    const std::string title =
        std::string(lang_get_string("drx_connect", "Connect To Scanner")) + " - " + (host ? host : "nirvana");
    clv_dialog_set_title(dialog, title.c_str());
    // Starts before the loop runs, so the window already has its first state when it appears. All
    // fields have to be filled by now.
    self.connect();
    clv_dialog_run_with_toplevel(dialog, parent, true);

    // Indexed by the status value. No status has the value 4, and its empty string keeps "CLOSED"
    // at 5; a new status needs its entry here.
    constexpr const char *NAMES[] = {"UNKNOWN", "CONNECTED", "FAILED", "ABORT", "", "CLOSED"};
    LogPrint(LOG_TIME, "drx_connect_close: DRX_CONNECT_STATUS_%s\n", NAMES[self.result.status]);
    // show() stores the id for failed answers too, but a caller may rely on it only after a
    // connection.
    if (self.result.status != DRX_CONNECT_STATUS_CONNECTED)
        self.result.mac.clear();
    return self.result;
}
