/*
 * Builds the rows of dialogs and boxes, and combos whose rows can be filtered. The clv_dialog
 * functions choose the box, have a clv_box function or add_row pack the row, and connect the value
 * widget's signal so that a change marks the dialog changed. A combo shows a filter model over a
 * list store; the list holds bare pointers to rows that a combo_rows object owns, and that object
 * hangs on the filter. So adding, clearing and filtering must keep the list and its owner in step.
 */
#include "dialog/dialog_rows.h"

#include "config/global_prop.h"
#include "dialog/file_sel.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"

#include <algorithm>

namespace
{

// The fraction is cut off: with a scale of 1.33, 140 becomes 186.
int scaled(int width) { return static_cast<int>(width * global_prop.dialog_scale); }

// A row with the caption and the value widget. The widget: for callers that go on with it.
GtkWidget *add_row(GtkWidget *box, const char *caption, GtkWidget *value)
{
    GtkWidget *row = gtk_hbox_new(FALSE, 2);
    // Without a caption there is no label and no gap for one: the value starts at the left edge.
    if (caption) {
        GtkWidget *label = gtk_label_new(caption);
        gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
        gtk_label_set_line_wrap(GTK_LABEL(label), TRUE); // translations may be longer
        // The same width for each label puts the values of all rows below one another.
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

// The signals used here also come when the program sets a value, so filling in a widget after it
// was added marks the dialog changed as well. Values given at creation do not, since the handler
// is connected later.
GtkWidget *marks_changed(GtkWidget *dialog, GtkWidget *widget, const char *signal)
{
    on_signal(widget, signal, [dialog] { clv_dialog_set_changed(dialog, true); });
    return widget;
}

GtkWidget *add_to_row(GtkWidget *box, GtkWidget *button, const char *tooltip)
{
    if (tooltip)
        gtk_widget_set_tooltip_text(button, tooltip);
    // A minimum and not a fixed size, so that a long translated label is not cut off.
    widget_at_least(button, dialog_get_button_x_size());
    gtk_box_pack_start(GTK_BOX(box), button, FALSE, FALSE, 2);
    gtk_widget_show(button);
    return button;
}

} // namespace

int dialog_get_label_x_size() { return scaled(240); }

int dialog_get_entry_x_size() { return scaled(380); }

int dialog_get_combo_x_size() { return scaled(140); }

int dialog_get_button_x_size() { return scaled(160); }

// The handler runs before the combo's own one, which would move to another row; stopping the
// emission keeps that from happening, and the list pops up instead.
void combo_open_by_keys(GtkWidget *combo)
{
    const auto open = [](GtkComboBox *self, GtkScrollType) {
        g_signal_stop_emission_by_name(self, "move-active");
        gtk_combo_box_popup(self);
    };
    g_signal_connect(combo, "move-active", G_CALLBACK(+open), nullptr);
}

// gtk_widget_set_size_request would fix the size even where the text needs more. Here the widget
// first works out its own wish, and the handler then only raises it: with a minimum of 160, a
// button that asks for 70 gets 160, and one that asks for 190 keeps 190.
void widget_at_least(GtkWidget *widget, int width, int height)
{
    const auto grow = [](GtkWidget *, GtkRequisition *size, gpointer minimum) {
        const auto &[least_width, least_height] = *static_cast<GtkRequisition *>(minimum);
        *size = {std::max(size->width, least_width), std::max(size->height, least_height)};
    };
    // The minimum lives on the heap because the handler outlasts this call; it is deleted together
    // with the connection.
    g_signal_connect_data(
        widget, "size-request", G_CALLBACK(+grow), new GtkRequisition{width, height},
        [](gpointer minimum, GClosure *) { delete static_cast<GtkRequisition *>(minimum); }, GConnectFlags{});
}

// ---- in any box ----

GtkWidget *clv_box_add_button(GtkWidget *box, const char *label, const char *tooltip,
                              std::function<void()> clicked)
{
    GtkWidget *button = gtk_button_new_with_mnemonic(label);
    if (clicked)
        on_signal(button, "clicked", std::move(clicked));
    return add_to_row(box, button, tooltip);
}

GtkWidget *clv_box_add_widget(GtkWidget *box, const char *caption, GtkWidget *widget)
{
    // Sets the common entry width and leaves the height to the widget. Spin and check buttons go
    // straight to add_row and so keep their natural width.
    gtk_widget_set_size_request(widget, dialog_get_entry_x_size(), -1);
    return add_row(box, caption, widget);
}

GtkWidget *clv_box_add_spin_button(GtkWidget *box, const char *caption, double value, double minimum,
                                   double maximum, int digits)
{
    // The arrows step by 1 whatever `digits` is: with two digits, 0.25 has to be typed.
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

// The alignment's scales of 1 let the content fill the frame. Nothing is shown here; that is left
// to the caller.
GtkWidget *clv_frame_new(const char *title, GtkWidget *content)
{
    GtkWidget *frame = gtk_frame_new(title), *space = gtk_alignment_new(0, 0, 1, 1);
    gtk_container_set_border_width(GTK_CONTAINER(space), 4);
    gtk_container_add(GTK_CONTAINER(space), content);
    gtk_container_add(GTK_CONTAINER(frame), space);
    return frame;
}

// ---- in a dialog ----

int text_width(GtkWidget *widget, const char *text)
{
    // The layout takes the widget's font, and belongs to the caller, who must release it.
    PangoLayout *layout = gtk_widget_create_pango_layout(widget, text);
    int width;
    pango_layout_get_pixel_size(layout, &width, nullptr);
    g_object_unref(layout);
    return width;
}

GtkWidget *clv_dialog_add_widget(GtkWidget *dialog, GtkWidget *box, GtkWidget *widget, const char *caption)
{
    return clv_box_add_widget(content_of(dialog, box), caption, widget);
}

GtkWidget *clv_dialog_add_label(GtkWidget *dialog, GtkWidget *box, const char *caption, const char *text,
                                GtkJustification justification)
{
    GtkWidget *label = gtk_label_new(text);
    gtk_label_set_justify(GTK_LABEL(label), justification);
    gtk_label_set_selectable(GTK_LABEL(label), TRUE);
    // The justification only arranges the lines of a text among themselves. The alignment moves
    // the whole text within the label's width: 1 is right, 0.5 the middle, 0 left, also for
    // GTK_JUSTIFY_FILL.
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

// The button must already be packed into its window, since GTK looks for the window there, and it
// must be able to be the default before it can grab that role.
void clv_dialog_set_default_button(GtkWidget *button)
{
    gtk_widget_set_can_default(button, TRUE);
    gtk_widget_grab_default(button);
}

void clv_dialog_add_ok_cancel(GtkWidget *dialog, std::function<void()> ok)
{
    // Decided before the button is made, as an empty function would leave "Ok" without a handler.
    if (!ok)
        ok = [dialog] { clv_dialog_quit(dialog, 0); };
    GtkWidget *button =
        clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Ok"), nullptr, std::move(ok));
    clv_dialog_set_default_button(button);
    clv_dialog_add_button(dialog, nullptr, lang_get_string("common", "_Cancel"), nullptr,
                          [dialog] { clv_dialog_cancel(dialog); });
}

// ---- files for entries ----

void clv_dialog_read_file_sel(GtkWidget *parent, GtkWidget *entry, const char *title, const char *folder,
                              const char *file, const std::vector<file_filter> &filters, bool name_only)
{
    const std::string path = file_sel_read(parent, title, folder, file, filters);
    // An empty path leaves the entry as it was. A new text emits "changed", which marks the dialog
    // when clv_dialog_add_entry made the entry.
    if (!path.empty())
        gtk_entry_set_text(GTK_ENTRY(entry),
                           name_only ? clv_split_path_file(path).file.c_str() : path.c_str());
}

// ---- combos ----

namespace
{

// The rows that the combo's list points to, in its second column.
struct combo_rows {
    // Each row has its own allocation, so its address in the list still holds when the vector
    // grows.
    std::vector<std::unique_ptr<clv_combo_row>> all;
    // All bits set: until the first refilter, no row is hidden by its mask.
    unsigned mask = ~0u;
};
enum { DISPLAY, ROW };

// `filter` must be a model made by clv_dialog_add_combo_box, as others carry no such data.
combo_rows &rows_of(gpointer filter)
{
    return *static_cast<combo_rows *>(g_object_get_data(G_OBJECT(filter), "clv-combo-rows"));
}

GtkTreeModel *filter_of(GtkWidget *combo) { return gtk_combo_box_get_model(GTK_COMBO_BOX(combo)); }

// The combo's model is the filter, which takes no rows itself; they go into the list beneath it.
GtkListStore *list_of(GtkWidget *combo)
{
    return GTK_LIST_STORE(gtk_tree_model_filter_get_model(GTK_TREE_MODEL_FILTER(filter_of(combo))));
}

// Serves the list and the filter alike, as both have the same columns, but `place` must belong to
// `model`.
const clv_combo_row *row_at(GtkTreeModel *model, GtkTreeIter *place)
{
    gpointer row = nullptr;
    gtk_tree_model_get(model, place, ROW, &row, -1);
    return static_cast<const clv_combo_row *>(row);
}

// `model` is the list here, not the filter. A row with mask 0x2 is shown for 0x6, as they share
// 0x2, and hidden for 0x4.
gboolean is_shown(GtkTreeModel *model, GtkTreeIter *place, gpointer filter)
{
    const clv_combo_row *row = row_at(model, place); // null while it is being added
    return row && (row->mask == 0 || row->mask & rows_of(filter).mask);
}

template <class Wanted>
void select(GtkWidget *combo, Wanted wanted)
{
    // Walks the filter, so that hidden rows are neither found nor counted. Of several matches the
    // first wins; without one, `active` stays 0. What is_shown let through has a row, so the
    // pointer is not null.
    GtkTreeModel *model = filter_of(combo);
    GtkTreeIter place;
    int active = 0, index = 0;
    for (bool more = gtk_tree_model_get_iter_first(model, &place); more;
         more = gtk_tree_model_iter_next(model, &place), ++index)
        if (wanted(*row_at(model, &place))) {
            active = index;
            break;
        }
    clv_dialog_combo_set_active(combo, active);
}

} // namespace

GtkWidget *clv_dialog_add_combo_box(GtkWidget *dialog, GtkWidget *box, const char *caption)
{
    GtkListStore *list = gtk_list_store_new(2, G_TYPE_STRING, G_TYPE_POINTER);
    GtkTreeModel *filter = gtk_tree_model_filter_new(GTK_TREE_MODEL(list), nullptr);
    // The filter holds its own reference to the list, and later the combo one to the filter; so
    // everything goes when the combo lets go of its model.
    g_object_unref(list);
    g_object_set_data_full(G_OBJECT(filter), "clv-combo-rows", new combo_rows,
                           [](gpointer rows) { delete static_cast<combo_rows *>(rows); });
    gtk_tree_model_filter_set_visible_func(GTK_TREE_MODEL_FILTER(filter), is_shown, filter, nullptr);

    GtkWidget *combo = gtk_combo_box_new_with_model(filter);
    g_object_unref(filter);
    GtkCellRenderer *text = gtk_cell_renderer_text_new();
    gtk_cell_layout_pack_start(GTK_CELL_LAYOUT(combo), text, TRUE);
    gtk_cell_layout_add_attribute(GTK_CELL_LAYOUT(combo), text, "text", DISPLAY);
    return marks_changed(dialog, add_row(content_of(dialog, box), caption, combo), "changed");
}

// The owner takes the row first, and the list then gets its final address. Position -1 appends.
void clv_dialog_combo_add_entry(GtkWidget *combo, clv_combo_row row)
{
    const auto &added =
        rows_of(filter_of(combo)).all.emplace_back(std::make_unique<clv_combo_row>(std::move(row)));
    gtk_list_store_insert_with_values(list_of(combo), nullptr, -1, DISPLAY, added->display.c_str(), ROW,
                                      added.get(), -1);
}

// The list goes first: the other way round, it would for a while point to deleted rows that
// is_shown could still read. Rows got from clv_dialog_combo_get are gone afterwards; the mask
// stays.
void clv_dialog_combo_clr(GtkWidget *combo)
{
    gtk_list_store_clear(list_of(combo));
    rows_of(filter_of(combo)).all.clear();
}

void clv_dialog_combo_box_refilter(GtkWidget *combo, unsigned mask)
{
    // Set first, because the refilter calls is_shown, which reads it. With 0, only rows whose own
    // mask is 0 remain. If the active row gets hidden, none is active.
    rows_of(filter_of(combo)).mask = mask;
    gtk_tree_model_filter_refilter(GTK_TREE_MODEL_FILTER(filter_of(combo)));
}

// The row still belongs to the combo: it must not be freed, nor kept beyond clv_dialog_combo_clr.
const clv_combo_row *clv_dialog_combo_get(GtkWidget *combo)
{
    GtkTreeIter place;
    return gtk_combo_box_get_active_iter(GTK_COMBO_BOX(combo), &place) ? row_at(filter_of(combo), &place)
                                                                       : nullptr;
}

// Compares `string`, not the text on display. Null keeps the choice as it is.
void clv_dialog_combo_set_entry_by_string(GtkWidget *combo, const char *string)
{
    if (string)
        select(combo, [string](const clv_combo_row &row) { return row.string == string; });
}

void clv_dialog_combo_set_entry_by_id(GtkWidget *combo, int id)
{
    select(combo, [id](const clv_combo_row &row) { return row.id == id; });
}

// Counts the rows shown: with the first of three hidden, 0 is the second. -1 leaves none active.
void clv_dialog_combo_set_active(GtkWidget *combo, int index)
{
    gtk_combo_box_set_active(GTK_COMBO_BOX(combo), index);
}
