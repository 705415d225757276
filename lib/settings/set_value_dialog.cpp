/*
 * Asks for a number in a popup and returns it, or nothing if the user cancels, leaves an offered
 * number as it was, or types something that is no number. set_value_dialog builds the popup and
 * follows its text, run shows it and keeps the settings window open meanwhile, and number_of reads
 * the text at the end.
 */
#include "settings/set_value_dialog.h"

#include "dialog/clv_int_str_entry.h"
#include "dialog/clv_popup.h"
#include "foundation/lang.h"
#include "settings/clv_parbox_top.h"

#include <algorithm>
#include <cmath>

namespace
{

enum { OK, CANCEL };

std::optional<double> number_of(std::string text)
{
    // g_ascii_strtod knows only the point, whatever the locale: "2,5" and "2.5" both give 2.5.
    std::ranges::replace(text, ',', '.'); // either may be the user's
    char *end;
    const double number = g_ascii_strtod(text.c_str(), &end);
    // Nothing was read if `end` has not moved. "inf" and "nan" are read as numbers, but refused
    // here. Text after the number is ignored: "12 mm" gives 12.
    if (end == text.c_str() || !std::isfinite(number))
        return {};
    return number;
}

int run(GtkWidget *popup, GtkWidget *slider)
{
    GtkWidget *window = gtk_widget_get_toplevel(slider);
    if (!CLV_IS_PARBOX_TOP(window))
        return clv_popup_run(popup, slider, true);
    // Set before the popup takes the focus, and taken back only when the window is in front again:
    // the focus moves both times.
    clv_parbox_top_set_stop_focus_out(window, true); // some close when the user turns away
    const int answer = clv_popup_run(popup, slider, true);
    // The window may have been hidden while the popup ran, and presenting it would bring it back.
    if (gtk_widget_get_visible(window))
        gtk_window_present(GTK_WINDOW(window));
    clv_parbox_top_set_stop_focus_out(window, false);
    return answer;
}

} // namespace

std::optional<double> set_value_dialog(GtkWidget *slider, const settings_label &label,
                                       const std::string &start, bool typed)
{
    GtkWidget *popup = clv_popup_new();
    gtk_window_set_title(GTK_WINDOW(popup),
                         label.text.empty() ? lang_get_string("setting", "Scale Value") : label.text.c_str());
    GtkWidget *entry = clv_int_str_entry_new();
    clv_int_str_entry_set_policy(entry, INT_STR_DECIMAL);
    gtk_entry_set_activates_default(GTK_ENTRY(entry), TRUE);
    gtk_entry_set_text(GTK_ENTRY(entry), start.c_str());
    if (!label.description.empty())
        gtk_widget_set_tooltip_text(entry, label.description.c_str());
    gtk_container_add(GTK_CONTAINER(clv_popup_get_content_box(popup)), entry);
    gtk_widget_show(entry);
    clv_popup_add_button(popup, lang_get_string("common", "_Ok"), OK, true);
    clv_popup_add_button(popup, lang_get_string("common", "_Cancel"), CANCEL, false);
    gtk_widget_grab_focus(entry); // selects the text
    // A selected digit would be replaced by the next key: with the cursor behind it, 1 and then 5
    // make 15.
    if (typed)
        gtk_editable_set_position(GTK_EDITABLE(entry), -1);

    std::string text = start; // the entry goes with the window
    on_signal(entry, "changed", [&] { text = gtk_entry_get_text(GTK_ENTRY(entry)); });
    // If the slider goes while the popup is open, the popup goes too. The connection ends by
    // itself with the popup.
    g_signal_connect_object(slider, "destroy", G_CALLBACK(gtk_widget_destroy), popup, G_CONNECT_SWAPPED);
    const int answer = run(popup, slider);
    // If 0.33 stands for a finer value, Return alone must not set it to 0.33. A digit that opened
    // the dialog counts as new even if nothing follows it.
    const bool is_new = typed || text != start; // the number shown may be a rounded one
    return answer == OK && is_new ? number_of(text) : std::nullopt;
}
