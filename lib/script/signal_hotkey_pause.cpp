#include "script/signal_hotkey_pause.h"

#include "dialog/clv_dialog.h"
#include "dialog/dialog_rows.h"
#include "foundation/lang.h"
#include "platform/gui_call.h"
#include "script/script_signal.h"

namespace
{

enum { GO_ON = 0, ABORT = 1, STOPPED = 2 };

int ask(const char *text)
{
    GtkWidget *dialog = clv_dialog_new();
    gtk_widget_set_name(dialog, "HotkeyPause");
    clv_dialog_set_title(dialog, lang_get_string("hotkey", "HotkeyPause"));
    clv_dialog_clr_policy(dialog, DIALOG_NO_RETURN);
    clv_dialog_set_policy(dialog, DIALOG_CENTER);
    clv_dialog_add_label(dialog, nullptr, nullptr,
                         text ? text : lang_get_string("hotkey", "Hotkey execution paused"),
                         GTK_JUSTIFY_CENTER);
    clv_dialog_add_button(dialog, nullptr, lang_get_string("hotkey", "_Continue"), nullptr,
                          [dialog] { clv_dialog_quit(dialog, GO_ON); });
    clv_dialog_add_button(dialog, nullptr, lang_get_string("hotkey", "_Abort"), nullptr,
                          [dialog] { clv_dialog_quit(dialog, ABORT); });
    kvn_script_signal_add(nullptr, dialog, nullptr, "signal-stop", [dialog](const script_signal_call &) {
        clv_dialog_quit(dialog, STOPPED);
        return 0;
    });
    gtk_widget_show(dialog);
    g_object_ref(dialog); // it may be closed
    const int answer = clv_dialog_run(dialog);
    gtk_widget_destroy(dialog);
    g_object_unref(dialog);
    return answer;
}

} // namespace

void signal_hotkey_pause(const char *text)
{
    gui_call([text] {
        if (ask(text) == ABORT)
            kvn_script_signal_send("signal-stop");
    });
}
