#include "script/script_signal.h"

#include "config/activity.h"
#include "config/global_prop.h"
#include "config/user_talk.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status.h"
#include "dialog/modal_loop.h"
#include "dialog/widget_class.h"
#include "foundation/app_stop.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "parameters/drx_par_str.h"
#include "platform/gui_call.h"
#include "script/script_module.h"
#include "script/script_record.h"
#include "script/signal_command.h"
#include "script/signal_program.h"
#include "script/signal_properties.h"
#include "users/modes.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>
#include <strings.h>
#include <unordered_map>
#include <utility>

namespace
{

struct attachment {
    GtkWidget *widget;
    int kinds;
    kvn_script_signal_update_func update; // empty: its sensitivity follows the signal
};

// A registration. Without a handler it only holds the widgets that wait for one.
struct entry {
    std::string name, group;
    const void *owner;
    void *object;
    std::shared_ptr<const kvn_script_signal_func> handler; // null: none. Shared with a call that runs it
    signal_moment moment;
    const signal_properties *properties;
    bool sensitive;
    std::vector<attachment> widgets;
};

// Handlers are called in the order of their slots. A new entry takes the lowest free one.
std::vector<std::unique_ptr<entry>> slots;
std::set<size_t> free_slots;
std::unordered_map<std::string, std::set<size_t>> slots_of; // of each name
bool ready = false;

const char *text_or_empty(const char *text) { return text ? text : ""; }

const std::set<size_t> &slots_named(const std::string &name)
{
    static const std::set<size_t> none;
    const auto found = slots_of.find(name);
    return found == slots_of.end() ? none : found->second;
}

// Calls `act` for each entry of that name, in the order of the slots. It may add and free any: what is added
// behind has its turn too.
template <class Act>
void each_entry(const std::string &name, Act act)
{
    for (size_t next = 0;;) {
        const std::set<size_t> &named = slots_named(name);
        const auto found = named.lower_bound(next);
        if (found == named.end())
            return;
        next = *found + 1;
        act(*slots[*found]);
    }
}

// Of a signal with one handler it is the only one.
template <typename F>
entry *find_entry(const std::string &group, const std::string &name, F is_meant)
{
    for (size_t slot : slots_named(name)) {
        entry &candidate = *slots[slot];
        if (candidate.properties->flags & SIGNAL_SINGLE || (candidate.group == group && is_meant(candidate)))
            return &candidate;
    }
    return nullptr;
}

entry &new_entry(const std::string &group, const std::string &name, const signal_properties &properties)
{
    size_t slot = slots.size();
    if (free_slots.empty()) {
        slots.emplace_back();
    } else {
        slot = *free_slots.begin();
        free_slots.erase(free_slots.begin());
    }
    slots[slot] = std::make_unique<entry>(entry{
        name, group, nullptr, nullptr, nullptr, {}, &properties, properties.default_sensitive != 0, {}});
    slots_of[name].insert(slot);
    return *slots[slot];
}

void free_slot(size_t slot)
{
    const auto named = slots_of.find(slots[slot]->name);
    named->second.erase(slot);
    if (named->second.empty())
        slots_of.erase(named);
    slots[slot].reset();
    free_slots.insert(slot);
}

// Calls `change` for each slot in use. It may free the slot.
template <class Change>
void each_slot(Change change)
{
    for (size_t slot = 0; slot < slots.size(); ++slot)
        if (slots[slot])
            change(slot, *slots[slot]);
}

void update_widget(const entry &signal, const attachment &attached, int kinds, const char *message)
{
    const signal_update update{kinds, message, *signal.properties, signal.sensitive};
    const widget_hold held = hold_widget(attached.widget); // GTK works on it when the update has ended it
    if (attached.update)
        attached.update(attached.widget, update);
    else if (kinds & UPDATE_ON)
        kvn_script_update_states(attached.widget, update);
}

// Calls `act` with each attachment and the entry that has it now. It may end widgets, and attach others: each
// is looked up again before its turn.
template <class Act>
void each_widget(const entry &signal, Act act)
{
    const std::string name = signal.name;
    for (const attachment &attached : std::vector(signal.widgets))
        for (size_t slot : slots_named(name)) {
            const auto &now = slots[slot]->widgets;
            if (std::any_of(now.begin(), now.end(), [&](const attachment &other) {
                    return other.widget == attached.widget && other.kinds == attached.kinds;
                })) {
                act(*slots[slot], attached);
                break;
            }
        }
}

void update_widgets(const entry &signal, int kinds, const char *message, const GtkWidget *source = nullptr)
{
    each_widget(signal, [&](const entry &now, const attachment &attached) {
        if (attached.widget != source && attached.kinds & kinds)
            update_widget(now, attached, kinds, message);
    });
}

// `group` is a copy: an update may end the entry that it comes from.
void set_sensitive(std::string group, const std::string &name, bool on)
{
    each_entry(name, [&](entry &signal) {
        if (signal.group != group && !(signal.properties->flags & SIGNAL_SINGLE))
            return;
        signal.sensitive = on;
        update_widgets(signal, UPDATE_ON, nullptr);
    });
}

// The handler of a slot has gone. Its widgets follow another one of that name, or wait.
void leave_slot(size_t slot)
{
    entry &left = *slots[slot];
    const auto ended = std::exchange(left.handler, nullptr); // what it holds may end with it, and say so here
    left.object = nullptr;
    if (left.widgets.empty())
        return free_slot(slot);
    for (size_t other : slots_named(left.name))
        if (slots[other]->handler && slots[other]->group == left.group) {
            auto &widgets = slots[other]->widgets;
            widgets.insert(widgets.end(), left.widgets.begin(), left.widgets.end());
            free_slot(slot);
            return update_widgets(*slots[other], UPDATE_ON, nullptr);
        }
    left.sensitive = false;
    if (!global_prop.exiting)
        update_widgets(left, UPDATE_ON, nullptr);
}

void forget_widget(const GtkWidget *widget, const char *name)
{
    each_slot([&](size_t slot, entry &signal) {
        if (name && signal.name != name)
            return;
        std::erase_if(signal.widgets, [&](const attachment &attached) { return attached.widget == widget; });
        if (signal.widgets.empty() && !signal.handler)
            free_slot(slot);
    });
}

// The signals whose handlers run, the outermost first.
struct sent {
    std::string_view name, message;
    size_t windows; // that waited for an answer before
    int depth;      // of the main loops: what the user does in a window that has come up lies deeper
    bool recorded = false;
};
std::vector<sent> running;
// Layouts can name signals that set off one another without end. From the first of such a row on nothing more
// is sent until that has ended.
constexpr size_t NO_LOOP = SIZE_MAX;
size_t loop = NO_LOOP;

bool is_in_loop(const std::string &name)
{
    constexpr int most = 20; // a dialog may send the signal that has opened it
    if (loop == NO_LOOP && std::ranges::count(running, name, &sent::name) >= most) {
        loop = static_cast<size_t>(std::ranges::find(running, name, &sent::name) - running.begin());
        LogPrint(LOG_TIME, "Signal >%s< ERROR: it sets off itself, and is stopped\n", name.c_str());
    }
    return running.size() > loop;
}

// The button that another program presses.
struct {
    size_t at = SIZE_MAX; // how many signals ran before
    bool has_failed = false;
} pressed;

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
    if (std::ranges::none_of(running, [&](const sent &each) {
            return each.name == name && each.message == message && waits(each.windows);
        }))
        return false;
    LogPrint(LOG_TIME, "Signal >%s< has its window open\n", name.c_str());
    if (is_shown(windows.back()))
        gtk_window_present(GTK_WINDOW(windows.back()));
    user_messages_kept::keep(lang_get_string("common", "The window of this command is open already"));
    return true;
}

// ---- the right moment ----

// Of the commands whose handlers run: what they send on the way is theirs, too.
int origins = SIGNAL_FROM_PROGRAM;

unsigned own_kinds(int origin)
{
    const int all = origin | origins;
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
    const std::set<size_t> &named = slots_named(name);
    return std::ranges::any_of(named, [&](size_t slot) { return slots[slot]->handler == handler; });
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

bool refuses(permission &asked, const entry &listener, int origin)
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
    running.push_back({name, message, modal_loop_windows().size(), g_main_depth()});
    // What a recorded signal sends itself comes again when that is played.
    const auto is_recorded = [] {
        return std::ranges::any_of(
            running, [](const sent &each) { return each.recorded && each.depth == running.back().depth; });
    };
    each_entry(name, [&](const entry &listener) {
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
            running.back().recorded = true;
            kvn_script_signal_record_add(copy.name, copy.message);
            if (properties.flags & SIGNAL_WAIT_READY)
                kvn_script_signal_record_add_command("wait scan_ready");
        }
        const int before = std::exchange(origins, origins | signal.origin);
        result = (*handler)(call);
        origins = before;
        if (result != 0)
            LogPrint(LOG_TIME, "Signal >%s< failed: %d\n", name.c_str(), result);
    });
    running.pop_back();
    if (running.size() <= loop)
        loop = NO_LOOP;
    if (!heard && signal.origin & SIGNAL_FROM_OUTSIDE) // what the program only announces needs no listener
        LogPrint(LOG_TIME, "INFO: signal_send: signal >%s< not send: nobody listens\n", name.c_str());
    if (refused)
        result = 1;
    if (running.size() == pressed.at)
        pressed.has_failed |= result != 0;
    // What a hotkey program does next would meet the page before the one that does not come.
    if ((signal.origin & SIGNAL_FROM_HOTKEY) == SIGNAL_FROM_HOTKEY &&
        (refused || (result != 0 && script_signal_get_properties(name.c_str()).flags & SIGNAL_WAIT_READY)))
        signal_program_stop();
    return result;
}

// For another program, which hears what has come of it.
signal_remote_result press(const char *id)
{
    const auto before = std::exchange(pressed, {.at = running.size()});
    const bool is_pressed = kvn_script_remote_id_call(id);
    const bool has_failed = std::exchange(pressed, before).has_failed;
    return !is_pressed ? REMOTE_NOT_PRESSED : has_failed ? REMOTE_FAILED : REMOTE_PRESSED;
}

// Commands of other programs come behind what the command before has begun, as long as that goes on by
// itself: the scan of a single page, or a job that is being opened. A batch, or a question, makes nobody
// wait. A script may wait for the program that has sent this.
bool has_to_wait(const char *name) // null: the command of a button
{
    const bool may_wait = !name || std::ranges::any_of(slots_named(name), [](size_t slot) {
        return slots[slot]->handler && slots[slot]->moment.beside != BESIDE_ANYTHING;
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

void print_added(const script_signal_call &call)
{
    std::string wanted;
    call.read({msg_request::str("signal", wanted)});
    each_slot([&](size_t, const entry &signal) {
        if (wanted.empty() || wanted == signal.name)
            printf(">%-16s<>%-32s< %p\n", signal.group.c_str(), signal.name.c_str(), signal.object);
    });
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
    const bool sent = gui_call([&, from_thread = !g_main_context_is_owner(nullptr), program = program_now()] {
        const program_turn turn(program);
        result = send(signal, from_thread);
    });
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
        for (size_t slot : slots_named(text_or_empty(name)))
            if (const entry &listener = *slots[slot]; listener.handler && why.empty()) {
                why = permission{listener.name}.refusal(listener.moment);
                if (why.empty())
                    why = activity_refusal(may_run_beside(listener.moment.beside, origin));
            }
    });
    return why;
}

int kvn_script_signal_add(const void *owner, void *object, const char *group, const char *name,
                          kvn_script_signal_func handler, const signal_properties *properties,
                          signal_moment moment)
{
    kvn_script_signal_init();
    if (!name || !*name) {
        LogPrint(LOG_TIME, "A handler without a signal is not added\n");
        return 1;
    }
    const signal_properties &row = script_signal_add_properties(name, properties);
    entry *signal = find_entry(text_or_empty(group), name, [object](const entry &candidate) {
        return !candidate.handler || candidate.object == object; // none is one, too: that of the programs
    });
    if (signal && signal->handler) {
        if (!(row.flags & SIGNAL_SINGLE)) // of that, the first window has the handler, the others need none
            LogPrint(LOG_TIME, "Signal >%s< has that handler already\n", name);
        return 1;
    }
    if (!signal)
        signal = &new_entry(text_or_empty(group), name, row);
    signal->group = text_or_empty(group); // of a signal with one handler, widgets of any group wait
    signal->owner = owner;
    signal->object = object;
    signal->handler = std::make_shared<const kvn_script_signal_func>(std::move(handler));
    signal->moment = std::move(moment);
    set_sensitive(signal->group, name, true);
    return 0;
}

void kvn_script_signal_rem(void *object, const char *name)
{
    each_slot([&](size_t slot, entry &signal) {
        if (signal.handler && signal.object == object && signal.name == text_or_empty(name))
            leave_slot(slot);
    });
}

void kvn_script_signal_rem_obj(void *object)
{
    if (!object) // the handlers of the programs themselves have none
        return;
    each_slot([&](size_t slot, entry &signal) {
        std::erase_if(signal.widgets, [&](const attachment &attached) { return attached.widget == object; });
        if ((signal.handler && signal.object == object) || (!signal.handler && signal.widgets.empty()))
            leave_slot(slot);
    });
}

void kvn_script_signal_end_with(GtkWidget *widget)
{
    static const GQuark ends = g_quark_from_static_string("kvn-script-signal");
    if (g_object_get_qdata(G_OBJECT(widget), ends))
        return;
    g_object_set_qdata(G_OBJECT(widget), ends, widget);
    g_signal_connect(widget, "destroy", G_CALLBACK(+[](GtkWidget *gone) { kvn_script_signal_rem_obj(gone); }),
                     nullptr);
}

void kvn_script_signal_add_widget(const void *owner, GtkWidget *widget, const char *group, const char *name,
                                  int kinds, kvn_script_signal_update_func update)
{
    kvn_script_signal_init();
    if (!name || !*name)
        return;
    entry *signal = find_entry(text_or_empty(group), name, [](const entry &) { return true; });
    if (!signal) {
        signal = &new_entry(text_or_empty(group), name, script_signal_get_properties(name));
        signal->owner = owner;
        signal->sensitive = false; // until somebody listens
    }
    for (const attachment &attached : signal->widgets)
        if (attached.widget == widget && attached.kinds == kinds)
            return;
    const attachment added{widget, kinds, std::move(update)};
    signal->widgets.push_back(added);

    kvn_script_signal_end_with(widget);
    if (kinds & UPDATE_ON)
        update_widget(*signal, added, UPDATE_ON, nullptr);
}

void kvn_script_signal_rem_widget(GtkWidget *widget, const char *name) { forget_widget(widget, name); }

bool kvn_script_signal_update_widget(GtkWidget *widget, const char *name)
{
    bool follows = false;
    each_entry(name, [&](const entry &signal) {
        for (const attachment &attached : std::vector(signal.widgets))
            if (!follows && attached.widget == widget && attached.kinds & UPDATE_ON) {
                follows = true;
                update_widget(signal, attached, UPDATE_ON, nullptr);
            }
    });
    return follows;
}

// A button that cannot be used does not hear that the pointer leaves it. Later it would look as if it was on.
static void let_pointer_leave(GtkWidget *widget)
{
    GtkWidget *const button = GTK_IS_TOOL_ITEM(widget) ? gtk_bin_get_child(GTK_BIN(widget)) : widget;
    if (!GTK_IS_BUTTON(button) || !gtk_widget_get_realized(button))
        return;
    int x = 0, y = 0;
    gtk_widget_get_pointer(button, &x, &y);
    GtkAllocation place = {};
    gtk_widget_get_allocation(button, &place);
    if (x < 0 || y < 0 || x >= place.width || y >= place.height)
        gtk_button_leave(GTK_BUTTON(button));
}

// GTK takes the keyboard from what can't be used for a moment. It comes back: the next scan is one more
// Return on the same button.
static void set_sensitive_keep_focus(GtkWidget *widget, bool on)
{
    static const GQuark left =
        g_quark_from_static_string("kvn-focus-left"); // only compared, it may have gone
    GtkWidget *const top = gtk_widget_get_toplevel(widget);
    GtkWidget *const focus = GTK_IS_WINDOW(top) ? gtk_window_get_focus(GTK_WINDOW(top)) : nullptr;
    if (!on && focus && (focus == widget || gtk_widget_is_ancestor(focus, widget)))
        g_object_set_qdata(G_OBJECT(top), left, widget);
    const bool comes_back = on && !gtk_widget_get_sensitive(widget);
    gtk_widget_set_sensitive(widget, on);
    if (comes_back)
        let_pointer_leave(widget);
    if (!on || g_object_get_qdata(G_OBJECT(top), left) != widget)
        return;
    g_object_set_qdata(G_OBJECT(top), left, nullptr);
    if (!focus)
        gtk_widget_child_focus(widget, GTK_DIR_TAB_FORWARD);
}

void kvn_script_update_states(GtkWidget *widget, const signal_update &update)
{
    const bool while_recording = update.properties.flags & (SIGNAL_RECORD | SIGNAL_RECORD_KEY);
    const bool has_work = !(update.properties.flags & SIGNAL_ENDS_WORK) || activities();
    set_sensitive_keep_focus(widget, update.sensitive && has_work &&
                                         (update.properties.states & kvn_script_signal_get_current_state()) &&
                                         (while_recording || !kvn_script_signal_get_record()));
}

bool kvn_script_signal_update(GtkWidget *source, const char *name, int kinds, const char *message)
{
    bool known = false;
    each_entry(text_or_empty(name), [&](entry &signal) {
        known = true;
        if (signal.sensitive)
            update_widgets(signal, kinds, message, source);
    });
    return known;
}

void kvn_script_signal_set_sensitive(const char *group, const char *name, bool on)
{
    gui_call([&] {
        if (!global_prop.exiting)
            set_sensitive(text_or_empty(group), text_or_empty(name), on);
    });
}

void kvn_script_signal_update_sensitive(const char *name)
{
    const std::string wanted = text_or_empty(name);
    each_slot([&](size_t, entry &signal) {
        if (!signal.widgets.empty() && (wanted.empty() || signal.name == wanted))
            update_widgets(signal, UPDATE_ON, nullptr);
    });
}

void kvn_script_signal_update_active(const char *name)
{
    const std::string wanted = text_or_empty(name);
    each_slot([&](size_t, const entry &signal) {
        if (wanted.empty() || signal.name == wanted)
            each_widget(signal, [](const entry &now, const attachment &attached) {
                (now.properties->active ? gtk_widget_show : gtk_widget_hide)(attached.widget);
            });
    });
}

// ---- texts ----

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

std::string kvn_script_get_signal_group_id(const char *prefix)
{
    static unsigned number = 0;
    char id[16];
    snprintf(id, sizeof id, "-%04x", number++);
    return std::string(prefix ? prefix : "pre-") + id;
}

// ---- the life of the bus ----

void kvn_script_signal_init()
{
    if (ready)
        return;
    ready = true;
    signal_hook_set({[](const char *name, const char *message, int origin) {
                         return kvn_script_signal_send({.name = name, .message = message, .origin = origin});
                     },
                     [](const char *id, const char *) { return press(id); },
                     [](const char *name) {
                         return std::ranges::any_of(slots_named(name), [](size_t slot) {
                             return slots[slot]->handler && slots[slot]->group.empty();
                         });
                     },
                     has_to_wait});

    const auto done = [] {};
    kvn_script_signal_follow(
        nullptr, {{"signal-state-ready-viewer", done},
                  {"signal-state-job-ready-viewer", done},
                  {"signal-state-none-ready-viewer", done},
                  {"signal-prg-vr-before-scan", done},
                  {"signal-prg-vr-after-scan", done},
                  {"signal-script-change-state",
                   [](const auto &call) { kvn_script_change_state(call.handler_owner, call.message); }},
                  {"signal-stop",
                   [] {
                       signal_program_stop();
                       app_stop_set();
                   }},
                  {"signal-script-print-added-signals", print_added}});
    script_record_init();
    script_state_init();
}

void kvn_script_signal_deinit()
{
    signal_hook_set({});
    const auto gone = std::exchange(slots, {}); // what handlers hold may end with them, and say so here
    free_slots.clear();
    slots_of.clear();
    ready = false;
}

void kvn_script_print_signals(FILE *file)
{
    each_slot([&](size_t, const entry &signal) {
        fprintf(file, "signal: %-48s%s\n", signal.name.c_str(), signal.handler ? "" : "nobody listens");
    });
}
