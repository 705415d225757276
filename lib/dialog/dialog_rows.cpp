#include "dialog/dialog_rows.h"

#include "config/global_prop.h"
#include "platform/process.h"

namespace
{

int scaled(int width) { return static_cast<int>(width * global_prop.dialog_scale); }

// A row with the caption and the value widget. The widget: for callers that go on with it.
GtkWidget *add_row(GtkWidget *box, const char *caption, GtkWidget *value)
{
    GtkWidget *row = gtk_hbox_new(FALSE, 2);
    if (caption) {
        GtkWidget *label = gtk_label_new_with_mnemonic(caption);
        gtk_label_set_mnemonic_widget(GTK_LABEL(label), value);
        gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
        gtk_widget_set_size_request(label, dialog_get_label_x_size(), -1);
        gtk_box_pack_start(GTK_BOX(row), label, FALSE, FALSE, 2);
    }
    gtk_box_pack_start(GTK_BOX(row), value, FALSE, FALSE, 2);
    gtk_box_pack_start(GTK_BOX(box), row, FALSE, FALSE, 2);
    gtk_widget_show_all(row);
    return value;
}

GtkWidget *content_of(GtkWidget *dialog, GtkWidget *box)
{
    return box ? box : clv_dialog_get_user_area(dialog);
}

GtkWidget *buttons_of(GtkWidget *dialog, GtkWidget *box)
{
    return box ? box : clv_dialog_get_button_area(dialog);
}

GtkWidget *marks_changed(GtkWidget *dialog, GtkWidget *widget, const char *signal)
{
    on_signal(widget, signal, [dialog] { clv_dialog_set_changed(dialog, true); });
    return widget;
}

GtkWidget *add_to_row(GtkWidget *box, GtkWidget *button, const char *tooltip)
{
    if (tooltip)
        gtk_widget_set_tooltip_text(button, tooltip);
    gtk_widget_set_size_request(button, dialog_get_button_x_size(), -1);
    gtk_box_pack_start(GTK_BOX(box), button, FALSE, FALSE, 2);
    gtk_widget_show(button);
    return button;
}

} // namespace

int dialog_get_label_x_size() { return scaled(240); }

int dialog_get_entry_x_size() { return scaled(380); }

int dialog_get_combo_x_size() { return scaled(140); }

int dialog_get_button_x_size() { return scaled(160); }

// ---- in any box ----

GtkWidget *clv_box_add_button(GtkWidget *box, const char *label, const char *tooltip,
                              std::function<void()> clicked)
{
    GtkWidget *button = gtk_button_new_with_mnemonic(label);
    if (clicked)
        on_signal(button, "clicked", std::move(clicked));
    return add_to_row(box, button, tooltip);
}

GtkWidget *clv_box_add_spin_button(GtkWidget *box, const char *caption, double value, double minimum,
                                   double maximum, int digits)
{
    GtkObject *range = gtk_adjustment_new(value, minimum, maximum, 1, 0, 0);
    return add_row(box, caption, gtk_spin_button_new(GTK_ADJUSTMENT(range), 1, static_cast<guint>(digits)));
}

GtkWidget *clv_box_add_check_button(GtkWidget *box, const char *caption, const char *tooltip)
{
    GtkWidget *check = add_row(box, caption, gtk_check_button_new());
    if (tooltip)
        gtk_widget_set_tooltip_text(check, tooltip);
    return check;
}

// ---- in a dialog ----

GtkWidget *clv_dialog_add_widget(GtkWidget *dialog, GtkWidget *box, GtkWidget *widget, const char *caption)
{
    gtk_widget_set_size_request(widget, dialog_get_entry_x_size(), -1);
    return add_row(content_of(dialog, box), caption, widget);
}

GtkWidget *clv_dialog_add_label(GtkWidget *dialog, GtkWidget *box, const char *caption, const char *text,
                                GtkJustification justification)
{
    GtkWidget *label = gtk_label_new(text);
    gtk_label_set_justify(GTK_LABEL(label), justification);
    gtk_label_set_selectable(GTK_LABEL(label), TRUE);
    gtk_misc_set_alignment(GTK_MISC(label),
                           justification == GTK_JUSTIFY_RIGHT    ? 1
                           : justification == GTK_JUSTIFY_CENTER ? 0.5F
                                                                 : 0,
                           0.5);
    return clv_dialog_add_widget(dialog, box, label, caption);
}

GtkWidget *clv_dialog_add_entry(GtkWidget *dialog, GtkWidget *box, const char *caption, bool visible)
{
    GtkWidget *entry = clv_dialog_add_widget(dialog, box, gtk_entry_new(), caption);
    gtk_entry_set_visibility(GTK_ENTRY(entry), visible);
    return marks_changed(dialog, entry, "changed");
}

GtkWidget *clv_dialog_add_spin_button(GtkWidget *dialog, GtkWidget *box, const char *caption, double value,
                                      double minimum, double maximum, int digits)
{
    return marks_changed(
        dialog, clv_box_add_spin_button(buttons_of(dialog, box), caption, value, minimum, maximum, digits),
        "value-changed");
}

GtkWidget *clv_dialog_add_check_button(GtkWidget *dialog, GtkWidget *box, const char *caption,
                                       const char *tooltip)
{
    return marks_changed(dialog, clv_box_add_check_button(buttons_of(dialog, box), caption, tooltip),
                         "toggled");
}

GtkWidget *clv_dialog_add_button(GtkWidget *dialog, GtkWidget *box, const char *label, const char *tooltip,
                                 std::function<void()> clicked)
{
    return clv_box_add_button(buttons_of(dialog, box), label, tooltip, std::move(clicked));
}

GtkWidget *clv_dialog_add_link_button(GtkWidget *dialog, GtkWidget *box, const char *label,
                                      const char *address, const char *tooltip)
{
    GtkWidget *link = gtk_link_button_new_with_label(address, label);
    // GTK would ask the desktop for a handler of its own.
    g_signal_connect_data(link, "clicked", G_CALLBACK(+[](GtkLinkButton *button, gpointer) {
                              g_signal_stop_emission_by_name(button, "clicked");
                              open_document(gtk_link_button_get_uri(button));
                          }),
                          nullptr, nullptr, GConnectFlags(0));
    return add_to_row(buttons_of(dialog, box), link, tooltip);
}

// ---- combos ----

namespace
{

// The rows, and those of them that are shown. GTK's list holds the texts of the shown ones in their order.
struct combo_rows {
    std::vector<std::unique_ptr<clv_combo_row>> all;
    std::vector<const clv_combo_row *> shown;
    unsigned mask = ~0u;
    bool filtered = false;
};

combo_rows &rows_of(GtkWidget *combo)
{
    return *static_cast<combo_rows *>(g_object_get_data(G_OBJECT(combo), "clv-combo-rows"));
}

bool is_shown(const combo_rows &rows, const clv_combo_row &row)
{
    return !rows.filtered || row.mask == 0 || row.mask & rows.mask;
}

void show_row(GtkWidget *combo, combo_rows &rows, const clv_combo_row &row)
{
    rows.shown.push_back(&row);
    gtk_combo_box_append_text(GTK_COMBO_BOX(combo), row.display.c_str());
}

template <class Wanted>
void select(GtkWidget *combo, Wanted wanted)
{
    const combo_rows &rows = rows_of(combo);
    int active = 0;
    for (size_t i = 0; i < rows.shown.size(); ++i)
        if (wanted(*rows.shown[i])) {
            active = static_cast<int>(i);
            break;
        }
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), rows.shown.empty() ? -1 : active);
}

} // namespace

GtkWidget *clv_dialog_add_combo_box(GtkWidget *dialog, GtkWidget *box, const char *caption)
{
    GtkWidget *combo = gtk_combo_box_new_text();
    g_object_set_data_full(G_OBJECT(combo), "clv-combo-rows", new combo_rows,
                           [](gpointer rows) { delete static_cast<combo_rows *>(rows); });
    return marks_changed(dialog, add_row(content_of(dialog, box), caption, combo), "changed");
}

void clv_dialog_combo_add_entry(GtkWidget *combo, clv_combo_row row)
{
    combo_rows &rows = rows_of(combo);
    const clv_combo_row &added = *rows.all.emplace_back(std::make_unique<clv_combo_row>(std::move(row)));
    if (is_shown(rows, added))
        show_row(combo, rows, added);
}

void clv_dialog_combo_clr(GtkWidget *combo)
{
    combo_rows &rows = rows_of(combo);
    rows.shown.clear();
    gtk_list_store_clear(GTK_LIST_STORE(gtk_combo_box_get_model(GTK_COMBO_BOX(combo))));
    rows.all.clear();
}

void clv_dialog_combo_box_refilter(GtkWidget *combo, unsigned mask)
{
    combo_rows &rows = rows_of(combo);
    const clv_combo_row *active = clv_dialog_combo_get(combo);
    rows.mask = mask;
    rows.filtered = true;
    rows.shown.clear();
    gtk_list_store_clear(GTK_LIST_STORE(gtk_combo_box_get_model(GTK_COMBO_BOX(combo))));
    for (const auto &row : rows.all)
        if (is_shown(rows, *row)) {
            show_row(combo, rows, *row);
            if (row.get() == active)
                clv_dialog_combo_set_active(combo, static_cast<int>(rows.shown.size()) - 1);
        }
}

const clv_combo_row *clv_dialog_combo_get(GtkWidget *combo)
{
    const combo_rows &rows = rows_of(combo);
    const int active = gtk_combo_box_get_active(GTK_COMBO_BOX(combo));
    return active >= 0 && static_cast<size_t>(active) < rows.shown.size()
               ? rows.shown[static_cast<size_t>(active)]
               : nullptr;
}

void clv_dialog_combo_set_entry_by_string(GtkWidget *combo, const char *string)
{
    if (string)
        select(combo, [string](const clv_combo_row &row) { return row.string == string; });
}

void clv_dialog_combo_set_entry_by_id(GtkWidget *combo, int id)
{
    select(combo, [id](const clv_combo_row &row) { return row.id == id; });
}

void clv_dialog_combo_set_active(GtkWidget *combo, int index)
{
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), index);
}
