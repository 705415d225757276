#include "script/signal_hotkey_pause.h"

#include "dialog/clv_popup.h"
#include "dialog/icon.h"
#include "foundation/lang.h"
#include "platform/gui_call.h"
#include "script/signal_command.h"

namespace
{

enum { GO_ON, ABORT };

void ask(const char *text)
{
    GtkWidget *popup = clv_popup_new();
    gtk_widget_set_name(popup, "HotkeyPause");
    clv_popup_set_icon(popup, icon_get("dlg_question"));
    clv_popup_add_text(popup, text ? text : lang_get_string("hotkey", "Hotkey execution paused"));
    clv_popup_add_button(popup, lang_get_string("hotkey", "_Continue"), GO_ON, true);
    clv_popup_add_button(popup, lang_get_string("hotkey", "_Abort"), ABORT, false);
    bool stopped = false;
    const auto stop = [&] {
        stopped = true;
        gtk_widget_destroy(popup);
    };
    kvn_script_signal_follow(popup, {{"signal-stop", stop}});
    const int answer = clv_popup_run(popup, nullptr);
    if (answer != GO_ON && !stopped)
        kvn_script_signal_send("signal-stop");
}

} // namespace

void signal_hotkey_pause(const char *text)
{
    gui_call([text] { ask(text); });
}
