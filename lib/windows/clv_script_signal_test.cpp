/*
 * Builds a window with radio buttons for the script state beside columns of buttons made from the
 * named entries of the signal table. Active signals are bound to their buttons as these are made,
 * so clicks need no handler here. The caller gets the dialog with its contents shown and has to
 * show the dialog itself.
 */
#include "windows/clv_script_signal_test.h"

#include "dialog/clv_dialog.h"
#include "script-widgets/scr_binding.h"
#include "script-widgets/scr_button.h"
#include "script/signal_properties.h"

namespace
{

constexpr struct {
    const char *label, *state;
} STATES[] = {{"None", "state-none"},
              {"Test", "state-test"},
              {"Scan ready", "state-scan-ready"},
              {"Scan active", "state-scan-active"},
              {"Job mode", "state-job-mode"},
              {"Viewer", "state-viewer"}};

GtkWidget *new_states()
{
    GtkWidget *column = gtk_vbox_new(FALSE, 0), *radio = nullptr;
    for (const auto &row : STATES) {
        // The previous button hands on its group; the null of the first round starts a new one.
        radio = gtk_radio_button_new_with_label_from_widget(GTK_RADIO_BUTTON(radio), row.label);
        gtk_box_pack_start(GTK_BOX(column), radio, FALSE, FALSE, 2);
        // A change toggles two buttons, the one going off and the one going on; only the latter
        // sends its state.
        on_signal(radio, "toggled", [radio, &row] {
            if (gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(radio)))
                kvn_script_change_state(nullptr, row.state);
        });
    }
    return column;
}

GtkWidget *new_button(const signal_properties &signal)
{
    // An inactive signal is still listed by name, but its button is flat, insensitive and bound to
    // nothing.
    if (!signal.active) {
        GtkWidget *button = gtk_button_new_with_label(signal.name);
        gtk_button_set_relief(GTK_BUTTON(button), GTK_RELIEF_NONE);
        gtk_widget_set_sensitive(button, FALSE);
        return button;
    }
    // Types 2 and 3 get a toggle button; 3 also sets stays_on.
    const bool toggle = signal.typ == 2 || signal.typ == 3;
    GtkWidget *button = toggle ? scr_toggle_button_new() : scr_button_new();
    gtk_button_set_label(GTK_BUTTON(button), signal.name);
    scr_binding_get(button).stays_on = signal.typ == 3;
    scr_bind_signal(button, signal.name, nullptr, toggle ? BIND_SWITCH : BIND_PRESS);
    return button;
}

} // namespace

GtkWidget *clv_script_signal_test_new()
{
    constexpr int rows = 25;
    GtkWidget *dialog = clv_dialog_new(), *box = gtk_hbox_new(FALSE, 0), *columns = gtk_hbox_new(FALSE, 0),
              *scrolled = gtk_scrolled_window_new(nullptr, nullptr), *column = nullptr;
    gtk_widget_set_name(dialog, "ClvScriptSignalTest");
    clv_dialog_set_title(dialog, "Script Signal Test");
    gtk_window_set_resizable(GTK_WINDOW(dialog), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(dialog), 1000, 760);

    int count = 0;
    for (const signal_properties &signal : script_signal_get_properties_table()) {
        if (!signal.name)
            continue;
        // Counts named entries only, so a nameless one leaves no gap. 60 of them fill columns of
        // 25, 25 and 10. The first, at count 0, makes the column that the packing below needs.
        if (count++ % rows == 0) {
            column = gtk_vbox_new(FALSE, 0);
            gtk_box_pack_start(GTK_BOX(columns), column, FALSE, FALSE, 2);
        }
        gtk_box_pack_start(GTK_BOX(column), new_button(signal), FALSE, FALSE, 2);
    }
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_ALWAYS);
    gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(scrolled), columns);
    gtk_box_pack_start(GTK_BOX(box), new_states(), FALSE, FALSE, 2);
    gtk_box_pack_start(GTK_BOX(box), scrolled, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(dialog)), box, TRUE, TRUE, 0);
    gtk_widget_show_all(box);
    return dialog;
}
