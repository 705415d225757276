/*
 * Edits three settings of a job in a popup: preview or image, the parameter box and the batch
 * delay. The handlers of the rows write into a copy of the job, and the three fields go back into
 * the caller's job after Ok alone. The window's place is kept in `places` as it moves, whichever
 * button ends the popup.
 */
#include "dlg_settings.h"

#include "dialog/clv_popup.h"
#include "foundation/lang.h"

namespace
{

constexpr char SECTION[] = "dlgSettings";

void add_row(GtkWidget *popup, const char *caption, GtkWidget *value)
{
    GtkWidget *row = gtk_hbox_new(FALSE, 24), *label = gtk_label_new(caption);
    gtk_box_pack_start(GTK_BOX(row), label, FALSE, FALSE, 0);
    gtk_box_pack_end(GTK_BOX(row), value, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(clv_popup_get_content_box(popup)), row, FALSE, TRUE, 2);
    gtk_widget_show_all(row);
}

GtkWidget *add_switch(GtkWidget *popup, const char *caption, GtkWidget *button, bool on,
                      const std::function<void(bool on)> &changed)
{
    // Set before the handler is connected, so that showing the present state does not count as a
    // change.
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(button), on);
    on_signal(button, "toggled",
              [button, changed] { changed(gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(button))); });
    add_row(popup, caption, button);
    return button;
}

void keep_place(GtkWidget *popup, ini_file &places)
{
    // -1 stands for a place not kept yet; the window is then not moved from here.
    const int x = ini_file_get_int(places, SECTION, "x", -1), y = ini_file_get_int(places, SECTION, "y", -1);
    if (x >= 0 && y >= 0)
        gtk_window_move(GTK_WINDOW(popup), x, y);
    on_event(popup, "configure-event", [popup, &places](GdkEvent *) {
        int now_x, now_y;
        gtk_window_get_position(GTK_WINDOW(popup), &now_x, &now_y);
        ini_file_set_int(places, SECTION, "x", now_x);
        ini_file_set_int(places, SECTION, "y", now_y);
        // False lets GTK go on with the event.
        return false;
    });
}

} // namespace

bool dlg_settings(GtkWidget *parent, classic_job &job, ini_file &places)
{
    enum { CANCEL, OK };
    classic_job changed = job;
    GtkWidget *popup = clv_popup_new();
    gtk_window_set_title(GTK_WINDOW(popup), lang_get_string("toolbar 0", "Properties"));
    // The two radio buttons form a group, so one click sets off both handlers, and they agree:
    // choosing the image gives false from this one and !true from the other.
    GtkWidget *preview =
        add_switch(popup, lang_get_string("dlg_settings", "Display preview"), gtk_radio_button_new(nullptr),
                   job.display_preview, [&](bool on) { changed.display_preview = on; });
    add_switch(popup, lang_get_string("dlg_settings", "Display image"),
               gtk_radio_button_new_from_widget(GTK_RADIO_BUTTON(preview)), !job.display_preview,
               [&](bool on) { changed.display_preview = !on; });
    add_switch(popup, lang_get_string("dlg_settings", "Display paramter box"), gtk_check_button_new(),
               job.display_parameter_box, [&](bool on) { changed.display_parameter_box = on; });
    GtkWidget *wait = gtk_spin_button_new_with_range(0, MOST_BATCH_WAIT, 1);
    gtk_spin_button_set_value(GTK_SPIN_BUTTON(wait), job.batch_wait_time);
    // Enter in the number presses the window's default button.
    gtk_entry_set_activates_default(GTK_ENTRY(wait), TRUE);
    on_signal(wait, "value-changed", [&changed, wait] {
        changed.batch_wait_time = gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(wait));
    });
    add_row(popup, lang_get_string("dlg_settings", "Batch scan delay time (sec.)"), wait);
    clv_popup_add_button(popup, lang_get_string("common", "Ok"), OK, true);
    clv_popup_add_button(popup, lang_get_string("common", "Cancel"), CANCEL, false);
    keep_place(popup, places);
    if (clv_popup_run(popup, parent) != OK)
        return false;
    // Field by field, so that nothing else in the job is touched.
    job.display_preview = changed.display_preview;
    job.display_parameter_box = changed.display_parameter_box;
    job.batch_wait_time = changed.batch_wait_time;
    return true;
}
