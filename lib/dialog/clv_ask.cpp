#include "dialog/clv_ask.h"

#include "dialog/clv_popup.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/modal_loop.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "foundation/log.h"

#include <gdk/gdkkeysyms.h>

#include <cerrno>
#include <cstring>
#include <memory>

namespace
{

constexpr int closed = -1;

// A pop-up with its buttons. `answer` is told which one was pressed; the window is then gone.
GtkWidget *new_popup(const char *type, GtkWidget *icon, const char *text,
                     const std::vector<clv_answer> &answers, const std::function<void(int)> &answer)
{
    GtkWidget *popup = widget_new(widget_subclass(type, clv_popup_get_type()));
    gtk_window_set_position(GTK_WINDOW(popup), GTK_WIN_POS_CENTER_ON_PARENT);
    gtk_window_set_resizable(GTK_WINDOW(popup), FALSE);
    clv_popup_set_icon(popup, icon);

    GtkWidget *label = gtk_label_new(text);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    gtk_label_set_line_wrap(GTK_LABEL(label), TRUE);
    gtk_label_set_selectable(GTK_LABEL(label), TRUE); // to be copied into a mail
    gtk_widget_set_can_focus(label, FALSE);
    gtk_box_pack_start(GTK_BOX(CLV_POPUP(popup)->content_box), label, FALSE, FALSE, 2);

    for (const clv_answer &row : answers) {
        GtkWidget *button = gtk_button_new_with_mnemonic(row.label);
        gtk_widget_set_size_request(button, 80, -1);
        gtk_box_pack_start(GTK_BOX(CLV_POPUP(popup)->button_box), button, FALSE, FALSE, 2);
        on_signal(button, "clicked", [popup, answer, id = row.id] {
            answer(id);
            gtk_widget_destroy(popup);
        });
        if (&row == &answers.front()) {
            gtk_widget_set_can_default(button, TRUE);
            gtk_window_set_default(GTK_WINDOW(popup), button);
            gtk_widget_grab_focus(button);
        }
    }
    on_event(popup, "key-press-event", [popup](GdkEvent *event) {
        if (event->key.keyval != GDK_KEY_Escape)
            return false;
        gtk_widget_destroy(popup);
        return true;
    });
    return popup;
}

// Waits for the answer; `closed` when the window, or that of the parent, went without one.
int ask(const char *type, GtkWidget *parent, GtkWidget *icon, const char *text,
        const std::vector<clv_answer> &answers)
{
    int answer = closed;
    GtkWidget *popup = new_popup(type, icon, text, answers, [&answer](int id) { answer = id; });
    g_object_ref(popup);
    {
        modal_loop loop(popup, parent);
        gtk_widget_show_all(popup);
        loop.run();
    }
    gtk_widget_destroy(popup); // the program ends: its button must not answer any more
    g_object_unref(popup);
    return answer;
}

enum { OK, SAVE_LOG };

void save_log(GtkWidget *parent)
{
    const std::string log = LogGetFile(), name = log.substr(log.rfind('/') + 1);
    const std::string path = file_sel_write(parent, lang_get_string("status", "Save Log File"), nullptr,
                                            name.c_str(), {{"Log file (*.log)", "*.log"}});
    if (!path.empty() && clv_copy_file(log.c_str(), path.c_str()) != 0)
        clv_status_msg(parent, icon_get("dlg_error"), (path + "\n" + strerror(errno)).c_str());
}

} // namespace

void clv_status_msg(GtkWidget *parent, GtkWidget *icon, const char *text, const clv_msg_options &options)
{
    LogPrint(LOG_TIME, "Message >%s< %s\n", text, options.info ? options.info : "");
    std::vector<clv_answer> answers = {{lang_get_string("common", "Ok"), OK}};
    if (options.save_log && !LogGetFile().empty())
        answers.push_back({lang_get_string("common", "Save log file"), SAVE_LOG});
    if (!parent) {
        gtk_widget_show_all(new_popup("ClvMsg", icon, text, answers, [](int id) {
            if (id == SAVE_LOG)
                save_log(nullptr);
        }));
    } else if (ask("ClvMsg", parent, icon, text, answers) == SAVE_LOG) {
        save_log(parent);
    }
}

int clv_status_yes_no(GtkWidget *parent, GtkWidget *icon, const char *text, int otherwise)
{
    const std::vector<clv_answer> answers = {{lang_get_string("common", "Yes"), ANSWER_YES},
                                             {lang_get_string("common", "No"), ANSWER_NO}};
    if (!parent) {
        gtk_widget_show_all(new_popup("ClvYesNo", icon, text, answers, [](int) {}));
        return otherwise;
    }
    return ask("ClvYesNo", parent, icon, text, answers) == ANSWER_YES ? ANSWER_YES : ANSWER_NO;
}

int clv_status_ask(GtkWidget *parent, GtkWidget *icon, const char *text,
                   const std::vector<clv_answer> &answers)
{
    return ask("ClvAsk", parent, icon, text, answers);
}
