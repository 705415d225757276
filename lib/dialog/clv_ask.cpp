/*
 * Shows messages and asks questions in popups. A text first passes is_kept() or, for a question,
 * is_answered(), which can divert it so that no popup appears. Otherwise a message is built by
 * new_message(), which logs it and registers it for the remote control, while a question is run at
 * once and logged with its answer. popup_tell() and popup_ask() take the same paths from inside
 * gui_call(), with the active window as parent.
 */
#include "dialog/clv_ask.h"

#include "commands/errand.h"
#include "commands/user_talk.h"
#include "dialog/clv_popup.h"
#include "dialog/clv_status.h"
#include "dialog/destroy_from_thread.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/gui_call.h"
#include "remote/kvn_remote_ctrl.h"
#include "start/log_collection.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <utility>

namespace
{

GtkWidget *new_popup(const char *type, GtkWidget *icon, const char *text)
{
    GtkWidget *popup = widget_new(widget_subclass(type, clv_popup_get_type()));
    clv_popup_set_icon(popup, icon);
    clv_popup_add_text(popup, text);
    return popup;
}

// Told again, a message takes the place of the one that nobody has closed yet.
void show_once(GtkWidget *popup, const std::string &text)
{
    // Keyed by the text, so messages that differ can be open side by side. There is no lock: use
    // it from the GUI thread.
    static std::map<std::string, GtkWidget *> shown;
    if (const auto before = shown.find(text); before != shown.end())
        gtk_widget_destroy(before->second);
    shown[text] = popup;
    // The popup is compared as well, so that the end of an earlier one cannot remove the entry of
    // its successor with the same text.
    on_signal(popup, "destroy", [popup, text] {
        if (const auto its = shown.find(text); its != shown.end() && its->second == popup)
            shown.erase(its);
    });
}

// The scanner's touch panel can close a message, too.
void add_remote_ok(GtkWidget *popup)
{
    remote_ctrl_obj ok;
    ok.id = "remote-msg-box-ok";
    ok.kind = REMOTE_BUTTON;
    ok.object = popup;
    ok.set = [popup](int, const char *) {
        gtk_widget_destroy(popup);
        return std::string();
    };
    kvn_remote_ctrl_add_obj(std::move(ok));
    // The remote control's object holds a plain pointer to the popup, so it has to go when the
    // popup does, however that was closed.
    on_signal(popup, "destroy", [popup] { kvn_remote_ctrl_rem_obj_all(popup); });
}

GtkWidget *new_message(GtkWidget *icon, const char *text, const clv_msg_options &options = {})
{
    LogPrint(LOG_TIME, "Message >%s< %s\n", text, options.info ? options.info : "");
    GtkWidget *popup = new_popup("ClvMsg", icon, text);
    // The button needs both the caller's wish and a log that is written to a file.
    if (options.save_log && !LogGetFile().empty()) {
        GtkWidget *save = gtk_button_new_with_label(lang_get_string("common", "Save log file"));
        gtk_widget_set_tooltip_text(save, lang_get_string("status", "Save information for support request"));
        on_signal(save, "clicked", [popup] { clv_save_log(popup); });
        gtk_container_add(GTK_CONTAINER(clv_popup_get_button_box(popup)), save);
        gtk_widget_show(save);
    }
    clv_popup_add_button(popup, lang_get_string("common", "Ok"), ANSWER_OK, true);
    add_remote_ok(popup);
    show_once(popup, text);
    return popup;
}

// What another program has begun waits for nobody: a message goes to that program, and into the status line.
bool is_kept(const char *text)
{
    if (!user_messages_kept::keep(text))
        return false;
    clv_status_put(nullptr, text, CLV_STATUS_DISPLAY | CLV_STATUS_INFO);
    return true;
}

// Nor does it ask anybody: then nothing is done that somebody would have to agree to.
bool is_answered(const char *question) { return is_unattended() && is_kept(question); }

} // namespace

void clv_save_log(GtkWidget *parent)
{
    // "/tmp/a.log" gives "a.log". Without a slash rfind() returns npos, and npos + 1 is 0, so the
    // whole name is kept.
    const std::string log = LogGetFile(), name = log.substr(log.rfind('/') + 1);
    const std::string path =
        file_sel_write(parent, lang_get_string("status", "Save Log File"), nullptr, name.c_str(),
                       {{lang_get_string("status", "Log file (*.log)"), "*.log"}});
    if (path.empty())
        return;
    if (const int error = log_save(log, path))
        clv_status_msg(parent, icon_get("dlg_error"), (path + "\n" + strerror(error)).c_str());
}

void clv_status_msg(GtkWidget *parent, GtkWidget *icon, const char *text, const clv_msg_options &options)
{
    if (is_kept(text))
        return;
    GtkWidget *popup = new_message(icon, text, options);
    // The callback runs in the thread that requests the stop, or right here if that has already
    // happened, hence destroy_from_thread(). It is taken back when this function returns.
    const std::stop_callback at_stop(options.stop, [popup] { destroy_from_thread(popup); });
    if (parent)
        clv_popup_run(popup, parent);
    else
        clv_popup_show(popup, nullptr);
}

void clv_msg_box(GtkWidget *parent, const char *text)
{
    if (!text)
        text = "Info";
    if (!is_kept(text))
        clv_popup_show(new_message(icon_get("dlg_info"), text), parent);
}

// Compares with the type name that new_message() hands to new_popup(), so the two must be changed
// together.
bool clv_status_is_msg(GtkWidget *window) { return !strcmp(G_OBJECT_TYPE_NAME(window), "ClvMsg"); }

// Only the id YES gives true, any other end of the popup counts as no. A question that is kept for
// another program is a no as well, without a popup.
bool clv_yes_no(GtkWidget *parent, const char *text, const clv_question &question)
{
    enum { YES, NO };
    if (!text)
        text = "message";
    if (is_answered(text))
        return false;
    GtkWidget *popup = new_popup("ClvYesNo", question.icon ? question.icon : icon_get("dlg_question"), text);
    if (question.title)
        gtk_window_set_title(GTK_WINDOW(popup), question.title);
    clv_popup_add_yes_no(popup, text, YES, NO, question.return_means_yes);
    const bool yes = clv_popup_run(popup, parent) == YES;
    LogPrint(LOG_TIME, "Question >%s< %s\n", text, yes ? "yes" : "no");
    return yes;
}

// Returns the id of the chosen answer, or -1 if the question was kept and nobody asked. An answer
// should therefore not use -1 as its id.
int clv_status_ask(GtkWidget *parent, GtkWidget *icon, const char *text,
                   const std::vector<clv_answer> &answers)
{
    if (is_answered(text))
        return -1;
    GtkWidget *popup = new_popup("ClvAsk", icon, text);
    // Comparing addresses picks out the first answer, which gets the same flag as the Ok of a
    // message. With no answers the loop does not run, so front() is not called on an empty list.
    for (const clv_answer &row : answers)
        clv_popup_add_button(popup, row.label, row.id, &row == &answers.front());
    const int answer = clv_popup_run(popup, parent);
    // The search is for the log alone: an id that fits no answer is logged as closed and still
    // returned unchanged.
    const auto chosen = std::ranges::find(answers, answer, &clv_answer::id);
    LogPrint(LOG_TIME, "Question >%s< %s\n", text, chosen == answers.end() ? "closed" : chosen->label);
    return answer;
}

// Code without windows mostly has bad news.
void popup_tell(const char *text)
{
    // Only the pointer is captured, so the text has to live until the call has run.
    gui_call([text] {
        if (!is_kept(text))
            clv_popup_run(new_message(icon_get("dlg_warning"), text), clv_active_window());
    });
}

bool popup_ask(const char *text, bool return_means_yes)
{
    bool yes = false;
    // The answer is written into a local variable by reference, which relies on gui_call() coming
    // back only after the question is answered.
    gui_call([&] { yes = clv_yes_no(clv_active_window(), text, {.return_means_yes = return_means_yes}); });
    return yes;
}
