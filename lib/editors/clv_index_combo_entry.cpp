/*
 * Builds a dialog with a table in which each choice has a label, a value and a button to remove
 * it. The settings for type and folders act while a row is built, so they must be made before
 * choices are added. Removing only marks a row, and the list is put together from the unmarked
 * ones when the caller asks for it. The button handlers hold references to their rows, which is
 * why rows are added at the end and never erased.
 */
#include "editors/clv_index_combo_entry.h"

#include "dialog/dialog_rows.h"
#include "dialog/entry_text.h"
#include "dialog/file_sel.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "naming/clv_index_list.h"

#include <cstdlib>
#include <deque>
#include <limits>

namespace
{

// Columns of the table, with their count at the end. BROWSE stays empty in rows whose value is
// typed.
enum { LABEL, VALUE, BROWSE, REMOVE, COLUMNS };

// A removed row keeps its widgets and its place, so that it can be restored and the rows after it
// keep their numbers.
struct choice_row {
    GtkWidget *label, *value, *browse = nullptr; // null: the value is typed
    bool removed = false;
};

struct clv_index_combo_entry {
    explicit clv_index_combo_entry(GtkWidget *self);
    GtkWidget *attach(GtkWidget *widget, int column) const;
    choice_row &add(const index_choice &choice);
    void remove(choice_row &row, GtkWidget *button) const;
    void choose_folder(const choice_row &row);

    GtkWidget *self, *table = gtk_table_new(1, COLUMNS, FALSE);
    std::deque<choice_row> rows; // buttons keep their row
    int data_typ = 0;
    bool paths = false;
    // Where the folder selection starts for a row that has no value yet.
    std::string last_folder;
};

clv_index_combo_entry::clv_index_combo_entry(GtkWidget *self_) : self(self_)
{
    clv_dialog_set_title(self, lang_get_string("index-combo-entry", "Add Combo/Radio Box entrys"));
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 640, 400);

    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_ALWAYS);
    gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(scrolled), table);
    // Lets the view scroll along when the focus moves to a row that is out of sight.
    gtk_container_set_focus_vadjustment(GTK_CONTAINER(table),
                                        gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(scrolled)));
    gtk_container_set_border_width(GTK_CONTAINER(table), 4);
    gtk_table_set_col_spacings(GTK_TABLE(table), 6);
    gtk_table_set_row_spacings(GTK_TABLE(table), 4);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), scrolled, TRUE, TRUE, 0);
    // The titles have to be attached while `rows` is still empty, since that puts them into table
    // row 0.
    for (const auto &[column, title] : {std::pair{LABEL, lang_get_string("index-combo-entry", "Label")},
                                        std::pair{VALUE, lang_get_string("index-combo-entry", "Value")}})
        gtk_misc_set_alignment(GTK_MISC(attach(gtk_label_new(title), column)), 0, 0.5);
    gtk_widget_show_all(scrolled);

    GtkWidget *ok =
        clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Ok"),
                              lang_get_string("common", "Ok"), [this] { clv_dialog_quit(self, 0); });
    clv_dialog_set_default_button(ok);
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Cancel"),
                          lang_get_string("common", "Close this window"),
                          [this] { clv_dialog_cancel(self); });
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Add"),
                          lang_get_string("index-combo-entry", "Add a new entry"), [this] {
                              // Starts with an empty choice. If both fields stay blank, a text row
                              // is left out of the result, while a number row yields 0 as value
                              // and label.
                              GtkWidget *label = add({}).label;
                              gtk_container_check_resize(GTK_CONTAINER(gtk_widget_get_parent(table)));
                              gtk_widget_grab_focus(label); // has its place now, and is scrolled to
                          });
}

// Into the last row of the table, whose first one has the titles.
GtkWidget *clv_index_combo_entry::attach(GtkWidget *widget, int column) const
{
    // add() appends to `rows` before it attaches widgets, so the first choice lands in table row 1
    // and the third in row 3. The table grows as needed. Only label and value share out spare
    // width; the buttons keep their size.
    const guint x = static_cast<guint>(column), y = static_cast<guint>(rows.size());
    const GtkAttachOptions wide = GtkAttachOptions(GTK_EXPAND | GTK_FILL);
    gtk_table_attach(GTK_TABLE(table), widget, x, x + 1, y, y + 1, column <= VALUE ? wide : GTK_FILL,
                     GTK_FILL, 0, 0);
    gtk_widget_show(widget);
    return widget;
}

choice_row &clv_index_combo_entry::add(const index_choice &choice)
{
    // Growing a deque at its end leaves references to its elements valid. The handlers below
    // capture `row` by reference and would be left dangling by a vector that moves its elements.
    choice_row &row = rows.emplace_back();
    row.label = attach(gtk_entry_new(), LABEL);
    gtk_entry_set_text(GTK_ENTRY(row.label), choice.label.c_str());
    if (data_typ == INDEX_INT) { // layout scripts have no larger numbers
        using limits = std::numeric_limits<int>;
        row.value = attach(gtk_spin_button_new_with_range(limits::min(), limits::max(), 1), VALUE);
        gtk_spin_button_set_numeric(GTK_SPIN_BUTTON(row.value), TRUE);
        // An empty value becomes 0.
        gtk_spin_button_set_value(GTK_SPIN_BUTTON(row.value), atoi(choice.value.c_str()));
    } else {
        row.value = attach(gtk_entry_new(), VALUE);
        entry_set_text(row.value, choice.value);
    }
    // Connected after the fields are filled, so the initial contents do not count as a change.
    for (GtkWidget *typed : {row.label, row.value})
        on_signal(typed, "changed", [this] { clv_dialog_set_changed(self, true); });

    // The value can then be changed only through the folder selection, whose result still sets off
    // "changed" and marks the dialog. Numbers are never folders, whatever `paths` says.
    if (paths && data_typ != INDEX_INT) {
        gtk_widget_set_sensitive(row.value, FALSE);
        row.browse = attach(gtk_button_new_with_label(lang_get_string("common", "Browse")), BROWSE);
        on_signal(row.browse, "clicked", [this, &row] { choose_folder(row); });
    }
    GtkWidget *button = attach(gtk_button_new_with_label(lang_get_string("common", "Remove")), REMOVE);
    on_signal(button, "clicked", [this, &row, button] { remove(row, button); });
    return row;
}

// Or takes that back.
void clv_index_combo_entry::remove(choice_row &row, GtkWidget *button) const
{
    // Works as a switch: the first click marks the row and turns the button into "Undo", the
    // second clears the mark and brings "Remove" back.
    row.removed = !row.removed;
    gtk_widget_set_sensitive(row.label, !row.removed);
    // With a browse button the value field is insensitive anyway and must stay so after an undo,
    // so the button is switched in its place.
    gtk_widget_set_sensitive(row.browse ? row.browse : row.value, !row.removed);
    gtk_button_set_label(GTK_BUTTON(button), row.removed ? lang_get_string("common", "Undo")
                                                         : lang_get_string("common", "Remove"));
}

void clv_index_combo_entry::choose_folder(const choice_row &row)
{
    // The selection opens at the row's own folder, or at the one chosen last if the row has none.
    const std::string value = entry_text(row.value);
    const std::string chosen = dir_sel(self, lang_get_string("common", "Select Folder"),
                                       value.empty() ? last_folder.c_str() : value.c_str());
    // Without a choice, both the value and the remembered folder stay as they are.
    if (chosen.empty())
        return;
    entry_set_text(row.value, chosen);
    last_folder = chosen;
}

clv_index_combo_entry &self_of(GtkWidget *dialog) { return members<clv_index_combo_entry>(dialog); }

} // namespace

GType clv_index_combo_entry_get_type()
{
    static const GType type =
        widget_class<clv_index_combo_entry>("ClvIndexComboEntry", clv_dialog_get_type());
    return type;
}

GtkWidget *clv_index_combo_entry_new() { return widget_new(clv_index_combo_entry_get_type()); }

void clv_index_combo_entry_set_data_typ(GtkWidget *dialog, int type) { self_of(dialog).data_typ = type; }

void clv_index_combo_entry_set_path_browser(GtkWidget *dialog, bool paths) { self_of(dialog).paths = paths; }

void clv_index_combo_entry_add_child(GtkWidget *dialog, const index_choice &choice)
{
    self_of(dialog).add(choice);
}

std::vector<index_choice> clv_index_combo_get_entry_list(GtkWidget *dialog)
{
    std::vector<index_choice> choices;
    for (const choice_row &row : self_of(dialog).rows) {
        if (row.removed)
            continue;
        index_choice choice{gtk_entry_get_text(GTK_ENTRY(row.label)), {}};
        if (GTK_IS_SPIN_BUTTON(row.value)) {
            gtk_spin_button_update(GTK_SPIN_BUTTON(row.value)); // what is typed but not yet taken
            choice.value = std::to_string(gtk_spin_button_get_value_as_int(GTK_SPIN_BUTTON(row.value)));
        } else {
            // Only the value is trimmed; the label is taken as typed.
            choice.value = clv_str_trim(entry_text(row.value));
        }
        // The label "Red" without a value gives "Red" for both, and so does the value "Red"
        // without a label. A number is never empty, so a missing label becomes its digits.
        if (choice.label.empty())
            choice.label = choice.value;
        if (choice.value.empty())
            choice.value = choice.label;
        // Still empty only if both were, and such a row is dropped.
        if (!choice.label.empty())
            choices.push_back(std::move(choice));
    }
    return choices;
}
