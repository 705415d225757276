#include "dialog/clv_ask.h"

#include "dialog/clv_popup.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "foundation/log.h"

#include <cerrno>
#include <cstring>
#include <utility>

namespace
{

GtkWidget *new_popup(const char *type, GtkWidget *icon, const char *text,
                     const std::vector<clv_answer> &answers)
{
    GtkWidget *popup = widget_new(widget_subclass(type, clv_popup_get_type()));
    clv_popup_set_icon(popup, icon);
    clv_popup_add_text(popup, text);
    for (const clv_answer &row : answers)
        clv_popup_add_button(popup, row.label, row.id, &row == &answers.front());
    return popup;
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
        GtkWidget *popup = new_popup("ClvMsg", icon, text, answers);
        on_signal(popup, "destroy", [popup] {
            if (std::exchange(CLV_POPUP(popup)->answer, OK) == SAVE_LOG) // a widget may be destroyed twice
                save_log(nullptr);
        });
        gtk_window_present(GTK_WINDOW(popup));
    } else if (clv_popup_run(new_popup("ClvMsg", icon, text, answers), parent) == SAVE_LOG) {
        save_log(parent);
    }
}

int clv_status_yes_no(GtkWidget *parent, GtkWidget *icon, const char *text, int otherwise)
{
    const std::vector<clv_answer> answers = {{lang_get_string("common", "Yes"), ANSWER_YES},
                                             {lang_get_string("common", "No"), ANSWER_NO}};
    if (!parent) {
        gtk_window_present(GTK_WINDOW(new_popup("ClvYesNo", icon, text, answers)));
        return otherwise;
    }
    return clv_popup_run(new_popup("ClvYesNo", icon, text, answers), parent) == ANSWER_YES ? ANSWER_YES
                                                                                           : ANSWER_NO;
}

int clv_status_ask(GtkWidget *parent, GtkWidget *icon, const char *text,
                   const std::vector<clv_answer> &answers)
{
    return clv_popup_run(new_popup("ClvAsk", icon, text, answers), parent);
}
