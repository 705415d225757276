/*
 * Brings messages from any thread to a status line, to a popup, or to both. clv_status_put is the
 * crossing: on the thread that owns the main context it calls put directly, from elsewhere it
 * posts the message, or waits where the user has to react. put chooses the widget, falling back to
 * the newest one, sets the line and its moving bar, opens a popup if the flags ask for one, and
 * afterwards restores the line. The functions that touch a widget directly, such as
 * clv_status_take_back, belong on the GUI thread.
 */
#include "dialog/clv_status.h"

#include "commands/activity.h"
#include "commands/user_talk.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/gui_call.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace
{

// Filled by clv_status_new and emptied by the "destroy" handler. A message without a widget goes
// to the last one.
std::vector<GtkWidget *> statuses; // that live; the newest is the last one

struct clv_status {
    explicit clv_status(GtkWidget *self);
    // Does nothing if the "destroy" handler has already stopped the timer.
    ~clv_status() { animate(false); }

    // `timer` is 0 while none runs, so turning it on twice starts only one. The timer holds a bare
    // pointer to the bar and has to be removed before the bar goes.
    void animate(bool on)
    {
        if (on && !timer)
            timer = g_timeout_add(
                100,
                [](gpointer moving) -> gboolean {
                    gtk_progress_bar_pulse(GTK_PROGRESS_BAR(moving));
                    return G_SOURCE_CONTINUE;
                },
                bar);
        if (!on && timer) {
            g_source_remove(timer);
            timer = 0;
            gtk_progress_bar_set_fraction(GTK_PROGRESS_BAR(bar), 0); // or it would look as if it hung
        }
    }

    // Sets the line and remembers what it was told. `ready` outlives later messages, so that the
    // line can return to it; `said` holds the text as given, even if the line shows it altered.
    void show(int its_type, const char *text)
    {
        type = its_type;
        said = text ? text : "";
        is_ready = type == LINE_READY && text;
        if (is_ready)
            ready = text;
        // "Ready" with the next step "Insert paper" is shown as "Ready  ·  Insert paper" in the
        // look of a warning. `type` remains LINE_READY, so the line still counts as ready.
        if (is_ready && !next.empty())
            return clv_status_line_set_text(line, LINE_WARNING, (ready + "  ·  " + next).c_str());
        // "Scanner Error:\nPaper jam" becomes "Scanner Error: Paper jam", while a line break
        // without a colon before it stays.
        std::string shown = said;
        // The line has room for the first one only: "Scanner Error:" alone says nothing.
        if (const size_t end = shown.find('\n'); end != shown.npos && end > 0 && shown[end - 1] == ':')
            shown[end] = ' ';
        clv_status_line_set_text(line, type, shown.c_str());
    }

    GtkWidget *line, *bar; // no line: the window has gone
    guint timer = 0;       // runs only while the bar moves
    std::string work = {}; // what the line said last of something under way
    std::string ready = {}, next = {};
    std::string said = {}; // what the line says
    int type = LINE_READY;
    bool is_ready = false; // it says so
    int app = STATUS_APP_KVN;
};

clv_status::clv_status(GtkWidget *self) : line(clv_status_line_new()), bar(gtk_progress_bar_new())
{
    GtkWidget *row = gtk_hbox_new(FALSE, 2);
    gtk_container_add(GTK_CONTAINER(self), row);
    gtk_widget_set_size_request(line, 20, -1); // long texts do not widen the window
    gtk_box_pack_start(GTK_BOX(row), line, TRUE, TRUE, 2);
    // With a pulse each 100 ms the block moves by a quarter of the bar in a second.
    gtk_progress_bar_set_pulse_step(GTK_PROGRESS_BAR(bar), 0.025);
    gtk_widget_set_size_request(bar, 160, -1);
    gtk_box_pack_start(GTK_BOX(row), bar, FALSE, TRUE, 2);
    gtk_widget_show_all(row);
    // Set past show(), so `ready` stays empty and the plain word "Ready" is used until a real text
    // has come.
    clv_status_line_set_text(line, LINE_READY, " ");

    // The members can outlive this signal while somebody holds the widget; a null `line` tells put
    // and the others to leave it alone.
    on_signal(self, "destroy", [self] {
        members<clv_status>(self).animate(false);
        members<clv_status>(self).line = nullptr;
        std::erase(statuses, self);
    });
}

// The gravest flag wins: an error that also carries the info flag is shown as an error.
int line_type(uint32_t flags)
{
    return flags & CLV_STATUS_ERROR      ? LINE_ERROR
           : flags & CLV_STATUS_WARNING  ? LINE_WARNING
           : flags & CLV_STATUS_QUESTION ? LINE_QUESTION
           : flags & CLV_STATUS_INFO     ? LINE_INFO
           : flags & CLV_STATUS_WORK     ? LINE_WORK
           : flags & CLV_STATUS_IDLE     ? LINE_READY
                                         : LINE_DEFAULT;
}

bool asks(uint32_t flags) { return flags & (CLV_STATUS_POPUP_YES_NO | CLV_STATUS_POPUP_OK); }

// Without a line, each text that is not empty goes to the user directly, also one that would only
// have changed the line.
int put_without_widget(const char *text, uint32_t flags)
{
    if (!text || !*text)
        return ANSWER_OK;
    if (flags & CLV_STATUS_POPUP_YES_NO)
        return popup_ask(text, false) ? ANSWER_YES : ANSWER_NO;
    popup_tell(text);
    return ANSWER_OK;
}

// On the GUI thread.
int put(GtkWidget *status, const char *text, uint32_t flags)
{
    GtkWidget *widget = status ? status : statuses.empty() ? nullptr : statuses.back();
    // Holds the last message of all widgets together. Of the sequence A, A, B, A the second A
    // alone is not logged.
    static std::pair<std::string, uint32_t> logged; // each step of a scan tells the same once more
    if (text && std::exchange(logged, {text, flags}) != std::pair<std::string, uint32_t>(text, flags))
        LogPrint(LOG_TIME, "Status >%s< %03x\n", text, flags);
    if (!widget)
        return put_without_widget(text, flags);
    clv_status &self = members<clv_status>(widget);
    // The widget was destroyed while the message was on its way: a question counts as refused.
    if (!self.line)
        return flags & CLV_STATUS_POPUP_YES_NO ? ANSWER_NO : ANSWER_OK;
    // If both flags are set, the bar stops. They are then removed, and a call that carried nothing
    // else leaves the line as it is.
    if (constexpr uint32_t moves = CLV_STATUS_ANIMATE_ON | CLV_STATUS_ANIMATE_OFF; flags & moves) {
        self.animate(!(flags & CLV_STATUS_ANIMATE_OFF));
        flags &= ~moves;
        if (!flags) // the text stays
            return ANSWER_OK;
    }
    if (!text)
        return ANSWER_OK;
    // A message that gives way: it is shown only while the line says nothing graver than work,
    // which relies on the order of the LINE_ values. With the idle flag the earlier ready text
    // returns and `text` serves only if there was none. It is not stored in `work`.
    if (flags & CLV_STATUS_BESIDE) {
        const std::string before = self.ready.empty() ? text : self.ready;
        if (self.type <= LINE_WORK && flags & CLV_STATUS_IDLE)
            self.show(LINE_READY, before.c_str());
        else if (self.type <= LINE_WORK)
            self.show(LINE_WORK, text);
        return ANSWER_OK;
    }
    // An empty text clears the line in the default look, whatever the flags say.
    const int type = *text ? line_type(flags) : LINE_DEFAULT;
    self.show(type, text);
    if (type == LINE_WORK)
        self.work = text;
    if (flags & CLV_STATUS_NOTICE)
        return clv_msg_box(widget, text), ANSWER_OK;
    constexpr uint32_t TELLS = CLV_STATUS_POPUP_OK | CLV_STATUS_INFO | CLV_STATUS_WARNING | CLV_STATUS_ERROR;
    const bool is_question = flags & CLV_STATUS_POPUP_YES_NO;
    // The order matters: keep() is offered a plain info, warning or error too, although asks()
    // would open no popup for it. A message that it keeps opens none; a question is never offered
    // to it.
    if (!*text || (!is_question && flags & TELLS && user_messages_kept::keep(text)) || !asks(flags))
        return ANSWER_OK;

    int answer = ANSWER_OK;
    if (is_question)
        answer = clv_yes_no(widget, text, {.icon = clv_status_get_icon(flags)}) ? ANSWER_YES : ANSWER_NO;
    else
        clv_status_msg(widget, clv_status_get_icon(flags), text, {nullptr, (flags & CLV_STATUS_ERROR) != 0});
    // Other events are handled while the popup is open, so the window may have gone by now.
    if (!self.line)
        return answer;
    // Work still going on gets its last text back. Otherwise the plain "Ready" also replaces the
    // ready text remembered so far.
    if (activities() && !self.work.empty()) // that may have been what refused a command
        self.show(LINE_WORK, self.work.c_str());
    else
        self.show(LINE_READY, lang_get_string("status", "Ready"));
    return answer;
}

// The same for later: it holds on to what it uses, since whoever asked for it may go first.
std::function<int()> put_later(GtkWidget *status, const char *text, uint32_t flags)
{
    // The text is copied, and null stays apart from the empty string: null leaves the line alone,
    // an empty text clears it.
    return [held = hold_widget(status), text = text ? std::optional<std::string>(text) : std::nullopt,
            flags] { return put(held.get(), text ? text->c_str() : nullptr, flags); };
}

} // namespace

GType clv_status_get_type()
{
    static const GType type = widget_class<clv_status>("ClvStatusWidget", GTK_TYPE_FRAME);
    return type;
}

GtkWidget *clv_status_new() { return statuses.emplace_back(widget_new(clv_status_get_type())); }

// A message that needs no reaction is only posted from another thread, so ANSWER_OK comes back
// before it is shown. One with a popup blocks the calling thread until it is answered or `stop`
// ends the wait, which counts as No for a question.
int clv_status_put(GtkWidget *status, const char *text, uint32_t flags, const std::stop_token &stop)
{
    if (g_main_context_is_owner(nullptr))
        return put(status, text, flags);
    if (!asks(flags)) {
        gui_post(put_later(status, text, flags));
        return ANSWER_OK;
    }
    // Shared with the posted call, which may still run after a stop has ended this function.
    const auto answer = std::make_shared<int>();
    const bool is_answered =
        gui_ask([answer, show = put_later(status, text, flags)] { *answer = show(); }, stop);
    return is_answered ? *answer : flags & CLV_STATUS_POPUP_YES_NO ? ANSWER_NO : ANSWER_OK;
}

// Resets only the lines that still say exactly this, so a newer message is not lost. `text` must
// not be null, as it is compared with a string.
void clv_status_take_back(const char *text)
{
    for (GtkWidget *const each : statuses)
        if (clv_status &self = members<clv_status>(each); self.line && self.said == text)
            self.show(LINE_READY, self.ready.empty() ? lang_get_string("status", "Ready")
                                                     : std::string(self.ready).c_str());
}

void clv_status_set_app(GtkWidget *status, int mask) { members<clv_status>(status).app = mask; }

void clv_status_set_next(GtkWidget *status, const std::string &next)
{
    clv_status &self = members<clv_status>(status);
    // Redraws only if the step is new and the line says it is ready; otherwise the step appears
    // with the next ready text. show() gets a copy because it assigns to `ready` while using the
    // text.
    if (std::exchange(self.next, next) != next && self.line && self.is_ready)
        self.show(LINE_READY, std::string(self.ready).c_str());
}

int clv_status_get_app(GtkWidget *status) { return members<clv_status>(status).app; }

// For 3 new pages of 12 the English text is "Ready  ·  New pages in the job: 3 of 12".
std::string clv_status_ready_text(size_t new_pages, int all_pages)
{
    return lang_get_string("scan_status", "Ready") +
           ("  ·  " + clv_strdup_printf(lang_get_string_fmt("scantool", "New pages in the job: %zu of %d"),
                                        new_pages, all_pages));
}

GtkWidget *clv_status_get_icon(uint32_t flags)
{
    // The gravest flag wins, as in line_type; here the fatal flag counts as an error, too.
    return icon_get(flags & (CLV_STATUS_ERROR | CLV_STATUS_FATAL) ? "dlg_error"
                    : flags & CLV_STATUS_WARNING                  ? "dlg_warning"
                    : flags & CLV_STATUS_QUESTION                 ? "dlg_question"
                                                                  : "dlg_info");
}

// Without a function the message goes to the newest status widget. In pedantic mode an internal
// error is shown in its place and 0 returned; the setting is read once, at the first such call.
int clv_status_func_call(const clv_status_func &status, const char *text, uint32_t flags)
{
    if (status)
        return status(text, flags);
    LogPrint(LOG_TIME, "Status >%s<: nobody listens\n", text ? text : "");
    static const bool pedantic = kvn_env_cfg_get_int("DebugFlags.PedanticMode", 0);
    if (!pedantic)
        return clv_status_put(nullptr, text, flags);
    clv_status_put(nullptr, "INTERNAL ERROR: clv_status_func_call, no status func", CLV_STATUS_TELL_ERROR);
    return 0;
}

int status_teller::tell(const char *text, uint32_t flags) const
{
    // The widget is preferred if both are set. With neither, clv_status_func_call falls back to
    // the newest status widget.
    return status ? clv_status_put(status, text, flags) : clv_status_func_call(status_func, text, flags);
}

int status_teller::tell_info(const std::string &text) const
{
    return tell(text.c_str(), CLV_STATUS_TELL_INFO);
}

int status_teller::tell_error(const std::string &text) const
{
    return tell(text.c_str(), CLV_STATUS_TELL_ERROR);
}

void status_teller::tell_working(const std::string &text) const { tell(text.c_str(), CLV_STATUS_WORKING); }

void status_teller::tell_ready() const { tell(lang_get_string("scan_status", "Ready"), CLV_STATUS_READY); }
