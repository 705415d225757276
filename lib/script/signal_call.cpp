#include "script/signal_call.h"

#include "commands/activity.h"
#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status.h"
#include "dialog/modal_loop.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "parameters/drx_par_str.h"
#include "platform/gui_call.h"
#include "platform/run_work.h"
#include "script/script_module.h"
#include "script/script_record.h"
#include "script/signal_command.h"
#include "script/signal_entries.h"
#include "script/signal_program.h"
#include "script/signal_properties.h"
#include "users/modes.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace
{

const char *text_or_empty(const char *text) { return text ? text : ""; }

// The signals whose handlers run, the outermost first: each for as long as it lives.
struct sent {
    sent(std::string_view its_name, std::string_view its_message, int its_origin);
    ~sent();
    sent(const sent &) = delete;
    sent &operator=(const sent &) = delete;

    const std::string_view name, message;
    const int origin;                                   // what they send on the way is of the same
    const size_t windows = modal_loop_windows().size(); // that waited for an answer before
    const int depth = g_main_depth(); // what the user does in a window that has come up lies deeper
    bool recorded = false;
    mutable bool has_failed = false;
};
std::vector<sent *> running;
// Layouts can name signals that set off one another without end. From the first of such a row on nothing more
// is sent until that has ended.
constexpr size_t NO_LOOP = SIZE_MAX;
size_t loop = NO_LOOP;

sent::sent(std::string_view its_name, std::string_view its_message, int its_origin)
    : name(its_name), message(its_message), origin(its_origin)
{
    running.push_back(this);
}

sent::~sent()
{
    running.pop_back();
    if (running.size() <= loop)
        loop = NO_LOOP;
    if (has_failed && !running.empty() && running.back()->name.empty()) // the press of a button
        running.back()->has_failed = true;
}

bool is_in_loop(const std::string &name)
{
    constexpr int most = 20; // a dialog may send the signal that has opened it
    if (loop == NO_LOOP && std::ranges::count(running, name, &sent::name) >= most) {
        loop = static_cast<size_t>(std::ranges::find(running, name, &sent::name) - running.begin());
        LogPrint(LOG_TIME, "Signal >%s< ERROR: it sets off itself, and is stopped\n", name.c_str());
    }
    return running.size() > loop;
}

// Another program, a script or a hotkey asks again for what has its window open: that comes to the front.
bool is_open(const std::string &name, const std::string &message, int origin)
{
    if (!(origin & (SIGNAL_FROM_OUTSIDE | SIGNAL_FROM_SCRIPT)))
        return false;
    const std::vector<GtkWidget *> windows = modal_loop_windows();
    const auto is_shown = [](GtkWidget *window) { return window && gtk_widget_get_visible(window); };
    const auto waits = [&](size_t at) {
        return at < windows.size() && is_shown(windows[at]) && !clv_status_is_msg(windows[at]);
    };
    if (std::ranges::none_of(running, [&](const sent *each) {
            return each->name == name && each->message == message && waits(each->windows);
        }))
        return false;
    LogPrint(LOG_TIME, "Signal >%s< has its window open\n", name.c_str());
    if (is_shown(windows.back()))
        gtk_window_present(GTK_WINDOW(windows.back()));
    user_messages_kept::keep(lang_get_string("common", "The window of this command is open already"));
    return true;
}

// ---- the right moment ----

unsigned own_kinds(int origin)
{
    int all = origin;
    for (const sent *const each : running)
        all |= each->origin;
    return (all & SIGNAL_FROM_OUTSIDE ? unsigned{ACTIVE_HOTKEY} : 0u) |
           (all & ~SIGNAL_FROM_OUTSIDE & SIGNAL_FROM_SCRIPT ? unsigned{ACTIVE_LUA} : 0u);
}

// What may run beside a command that comes from there. A person sees the page that he leafs to or marks,
// whatever comes meanwhile. A program's next step is for the pages that are being made; and another program
// cannot know which page a batch has on show.
unsigned may_run_beside(unsigned beside, int origin)
{
    const unsigned own = own_kinds(origin);
    const bool is_other_program = (origin & (SIGNAL_FROM_SCRIPT | SIGNAL_FROM_HOTKEY)) == SIGNAL_FROM_OUTSIDE;
    const unsigned hinders = (own && beside < FINDS_ITS_MOMENT ? unsigned{ACTIVE_PAGES} : 0u) |
                             (is_other_program && beside != BESIDE_ANYTHING ? unsigned{ACTIVE_SCAN} : 0u);
    return (beside & ~hinders) | own;
}

// The handler may go while it waits.
bool is_there(const std::string &name, const std::shared_ptr<const kvn_script_signal_func> &handler)
{
    return signal_bus.find(name, [&](const signal_entry &each) { return each.handler == handler; });
}

bool is_login_open() { return modes_check_enabled() && modes_get_mode() == MODE_NOBODY; }

// Of one send. However many listen, the user is asked for his right once, and told once.
struct permission {
    const std::string &name;
    std::optional<bool> has_right = {};
    std::string told = {};

    // A button that is grey keeps nobody from sending its command in another way.
    std::string refusal(const signal_moment &moment)
    {
        if (!modes_check_enabled())
            return {};
        if (moment.beside != BESIDE_ANYTHING && is_login_open())
            return lang_get_string("common", "Please log in first");
        if (!has_right)
            has_right = modes_may_send(name);
        return *has_right ? "" : lang_get_string("common", "You do not have the right to do this");
    }
};

bool refuses(permission &asked, const signal_entry &listener, int origin)
{
    const std::string &name = asked.name;
    const auto handler = listener.handler;
    const signal_moment moment = listener.moment;
    std::string why = asked.refusal(moment);
    if (why.empty())
        why = signal_wait_for_turn(may_run_beside(moment.beside, origin));
    if (!is_there(name, handler))
        return true;
    if (why.empty())
        return false;
    LogPrint(LOG_TIME, "Signal >%s< refused: %s\n", name.c_str(), why.c_str());
    if (std::exchange(asked.told, why) == why)
        return true;
    if (is_login_open()) // a message above it would take the keys of whoever logs in
        clv_status_put(nullptr, why.c_str(), CLV_STATUS_DISPLAY | CLV_STATUS_INFO);
    else if (moment.refuse)
        moment.refuse(why.c_str());
    else
        clv_status_put(nullptr, why.c_str(), CLV_STATUS_TELL_INFO);
    return true;
}

int send(const script_signal &signal, bool from_thread = false)
{
    // Copies: a handler may end the button whose texts these are.
    const std::string name = signal.name, group = text_or_empty(signal.group),
                      message = text_or_empty(signal.message);
    if (is_in_loop(name) || is_open(name, message, signal.origin))
        return 1;
    script_signal copy = signal;
    copy.name = name.c_str();
    copy.group = group.c_str();
    copy.message = signal.message ? message.c_str() : nullptr;
    if (!signal.is_frequent) {
        std::string trace;
        lex_write_strh(trace, name);
        if (copy.message)
            lex_write_strh(trace, message);
        LogPrint(LOG_TIME, "SCRIPT_SIGNAL_SEND:%s\n", trace.c_str());
    }

    int result = 0;
    bool refused = false, heard = false;
    permission asked{name};
    sent now(name, message, signal.origin);
    // What a recorded signal sends itself comes again when that is played.
    const auto is_recorded = [&now] {
        return std::ranges::any_of(
            running, [&now](const sent *each) { return each->recorded && each->depth == now.depth; });
    };
    signal_bus.each(name, [&](const signal_entry &listener) {
        if (!listener.handler || listener.group != group || (signal.owner && signal.owner != listener.owner))
            return;
        heard = true;
        // A refusal may take a while, and the listener may go.
        const script_signal_call call{copy, listener.owner, listener.object, from_thread,
                                      own_kinds(signal.origin)};
        const auto handler = listener.handler;
        const signal_properties &properties = *listener.properties;
        if (refuses(asked, listener, signal.origin)) {
            refused = true;
            return;
        }
        if (kvn_script_signal_get_record() && properties.flags & SIGNAL_RECORD && !is_recorded()) {
            now.recorded = true;
            kvn_script_signal_record_add(copy.name, copy.message);
            if (properties.flags & SIGNAL_WAIT_READY)
                kvn_script_signal_record_add_command("wait scan_ready");
        }
        result = 1; // one that throws has failed, and ends no more than itself
        run_work([&] { result = (*handler)(call); });
        if (result != 0)
            LogPrint(LOG_TIME, "Signal >%s< failed: %d\n", name.c_str(), result);
    });
    if (!heard && signal.origin & SIGNAL_FROM_OUTSIDE) // what the program only announces needs no listener
        LogPrint(LOG_TIME, "INFO: signal_send: signal >%s< not send: nobody listens\n", name.c_str());
    if (refused)
        result = 1;
    now.has_failed = result != 0;
    // What a hotkey program does next would meet the page before the one that does not come.
    if ((signal.origin & SIGNAL_FROM_HOTKEY) == SIGNAL_FROM_HOTKEY &&
        (refused || (result != 0 && script_signal_get_properties(name.c_str()).flags & SIGNAL_WAIT_READY)))
        signal_program_stop();
    return result;
}

// For another program, which hears what has come of it.
signal_remote_result press(const char *id)
{
    const sent button("", "", SIGNAL_FROM_PROGRAM);
    const bool is_pressed = kvn_script_remote_id_call(id);
    return !is_pressed ? REMOTE_NOT_PRESSED : button.has_failed ? REMOTE_FAILED : REMOTE_PRESSED;
}

// Commands of other programs come behind what the command before has begun, as long as that goes on by
// itself: the scan of a single page, or a job that is being opened. A batch, or a question, makes nobody
// wait. A script may wait for the program that has sent this.
bool has_to_wait(const char *name) // null: the command of a button
{
    const bool may_wait = !name || signal_bus.find(name, [](const signal_entry &each) {
        return each.handler && each.moment.beside != BESIDE_ANYTHING;
    });
    const bool is_opening =
        !modal_loop_windows().empty() && !(activities() & ACTIVE_LUA) && !modal_loop_asks();
    return may_wait && (activity_is_single_scan() || is_opening);
}

// A send that nobody waits for owns what it carries.
int send_later(const script_signal &signal)
{
    struct posted {
        script_signal signal;
        std::string name, message, group;
    };
    const auto later = std::make_shared<posted>(
        posted{signal, signal.name, text_or_empty(signal.message), text_or_empty(signal.group)});
    later->signal.name = later->name.c_str();
    later->signal.message = signal.message ? later->message.c_str() : nullptr;
    later->signal.group = later->group.c_str();
    later->signal.sender = nullptr; // may be gone by then, as may be the record
    later->signal.record = {};
    later->signal.result = nullptr;
    gui_post([later] {
        if (!global_prop.exiting)
            send(later->signal);
    });
    return 0;
}

} // namespace

int kvn_script_signal_send(const script_signal &signal)
{
    if (!signal.name || !*signal.name) {
        LogPrint(LOG_TIME, "A signal without a name is not sent\n");
        return 1;
    }
    if (signal.origin & SIGNAL_NO_WAIT)
        return send_later(signal);
    int result = 0;
    const bool sent = gui_call(
        [&, from_thread = !g_main_context_is_owner(nullptr)] { result = send(signal, from_thread); });
    return sent ? result : 1; // the program ends
}

int kvn_script_signal_send(const char *name, const char *message)
{
    return kvn_script_signal_send({.name = name, .message = message});
}

std::string kvn_script_signal_refusal(const char *name, int origin)
{
    std::string why;
    gui_call([&] {
        signal_bus.each(text_or_empty(name), [&](const signal_entry &listener) {
            if (!listener.handler || !why.empty())
                return;
            why = permission{listener.name}.refusal(listener.moment);
            if (why.empty())
                why = activity_refusal(may_run_beside(listener.moment.beside, origin));
        });
    });
    return why;
}

signal_hooks signal_call_hooks()
{
    return {[](const char *name, const char *message, int origin) {
                return kvn_script_signal_send({.name = name, .message = message, .origin = origin});
            },
            [](const char *id, const char *) { return press(id); },
            [](const char *name) {
                return signal_bus.find(name, [](const signal_entry &each) {
                    return each.handler && each.group.empty();
                }) != nullptr;
            },
            has_to_wait};
}

std::string signal_msg_to_drx_par_str(const char *message)
{
    return drx_gen_str_from_par_list(drx_gen_par_list_from_str(message, '&', '='));
}

bool script_signal_check_on_off(const char *message)
{
    for (const char *on : {"1", "on", "state=on"})
        if (message && clv_str_same(message, on))
            return true;
    return false;
}
