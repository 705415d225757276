/*
 * Asks for a name with an entry and a list that are kept in step, the entry being what counts: a
 * chosen row is copied into it, and each change of it sets the confirming button anew. Names are
 * compared without regard to case, against the list and, on confirming, against those the caller's
 * function reports then. An overwriting needs the user's consent, otherwise the dialog stays open.
 * Callers set the list first and then a name, since setting the list chooses its first row.
 */
#include "dialog/clv_select_name.h"

#include "dialog/clv_ask.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

#include <algorithm>

namespace
{

// The constructor does nothing because the caption is not known to it; clv_select_name_new calls
// build directly afterwards, and until then the widget pointers are null.
struct clv_select_name {
    explicit clv_select_name(GtkWidget *) {}
    void build(GtkWidget *self, const char *caption);
    GtkWidget *combo = nullptr, *entry = nullptr, *ok = nullptr;
    std::vector<std::string> names; // of the list, for comparing
    // May be empty; then only the names of the list count.
    std::function<std::vector<std::string>()> taken_now;
    bool select_only = false;
};

clv_select_name &self_of(GtkWidget *dialog) { return members<clv_select_name>(dialog); }

// "Plan" and "PLAN" give the same string. The name is made valid UTF-8 first, as the folding needs
// it.
std::string for_comparing(const std::string &name)
{
    g_autofree char *folded = g_utf8_casefold(clv_str_valid(name).c_str(), -1);
    return folded;
}

// Where only a listed name can be chosen, being in the list is no overwriting.
bool is_overwritten(GtkWidget *dialog)
{
    const clv_select_name &self = self_of(dialog);
    return !self.select_only &&
           std::ranges::find(self.names, for_comparing(clv_select_name_get_name(dialog))) != self.names.end();
}

// With "Plan" in the list, typing "plan" offers to overwrite and "plan2" to save. A name of blanks
// alone is trimmed to nothing and disables the button.
void show_button(GtkWidget *dialog)
{
    const clv_select_name &self = self_of(dialog);
    gtk_widget_set_sensitive(self.ok, !clv_select_name_get_name(dialog).empty());
    gtk_button_set_label(GTK_BUTTON(self.ok), self.select_only ? lang_get_string("common", "_Select")
                                              : is_overwritten(dialog)
                                                  ? lang_get_string("common", "_Overwrite")
                                                  : lang_get_string("common", "_Save"));
    clv_dialog_set_changed(dialog, false); // no question for a name that was only chosen
}

// The signals are connected last, since their handlers use the entry, the list and the button,
// which must all exist by then.
void clv_select_name::build(GtkWidget *self, const char *caption)
{
    entry = clv_dialog_add_entry(self, nullptr, caption);
    combo = clv_dialog_add_combo_box(self, nullptr, lang_get_string("common", "Kept so far"));
    for (GtkWidget *const value : {entry, combo}) // the list decides which rows there are
        gtk_widget_set_no_show_all(gtk_widget_get_parent(value), TRUE);
    gtk_widget_set_size_request(combo, dialog_get_entry_x_size(), -1);
    ok = clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Select"), nullptr, [this, self] {
        const auto agrees = [self] {
            const std::string question =
                clv_strdup_printf(lang_get_string_fmt("common", "Overwrite %s? What it holds now is lost."),
                                  clv_select_name_get_name(self).c_str());
            return clv_yes_no(self, question.c_str());
        };
        // Adds to the names and drops none: one that has gone meanwhile still counts as taken.
        // Duplicates do no harm, as the names are only searched.
        if (taken_now)
            for (const std::string &name : taken_now())
                names.push_back(for_comparing(name));
        // Asked anew after the names were refreshed, so a name that somebody took while the dialog
        // was open leads to the question, though the button still said "Save".
        if (!is_overwritten(self) || agrees())
            clv_dialog_quit(self, 0);
    });
    clv_dialog_set_default_button(ok);
    gtk_widget_set_sensitive(ok, FALSE);
    clv_dialog_add_button(self, nullptr, lang_get_string("common", "_Cancel"),
                          lang_get_string("common", "Close this window"),
                          [self] { clv_dialog_quit(self, 1); });

    // No row is active after -1 was set, and then the entry keeps what was typed.
    on_signal(combo, "changed", [self] {
        if (const clv_combo_row *row = clv_dialog_combo_get(self_of(self).combo))
            gtk_entry_set_text(GTK_ENTRY(self_of(self).entry), row->string.c_str());
    });
    // Choosing "A" writes "A" into the entry, which equals the row, so the row stays. Typing on to
    // "AB" differs and clears the choice; the "changed" of the list that follows finds no row and
    // leaves "AB" alone.
    on_signal(entry, "changed", [this, self] {
        const clv_combo_row *row = clv_dialog_combo_get(combo);
        if (row && row->string != gtk_entry_get_text(GTK_ENTRY(entry)))
            clv_dialog_combo_set_active(combo, -1); // so that this row can be chosen again
        show_button(self);
    });
}

} // namespace

GtkWidget *clv_select_name_new(const char *type, const char *caption)
{
    // The base class is registered once; a given `type` makes a subclass of it.
    static const GType base = widget_class<clv_select_name>("ClvSelectName", clv_dialog_get_type());
    GtkWidget *dialog = widget_new(type ? widget_subclass(type, base) : base);
    self_of(dialog).build(dialog, caption ? caption : lang_get_string("common", "Name"));
    return dialog;
}

void clv_select_name_set_list(GtkWidget *dialog, std::vector<clv_combo_row> rows, bool select_only,
                              std::function<std::vector<std::string>()> now)
{
    clv_select_name &self = self_of(dialog);
    self.select_only = select_only;
    // Also forgets the names that a confirming added, so the dialog can be given a new list.
    self.names.clear();
    self.taken_now = std::move(now);
    clv_dialog_combo_clr(self.combo);
    // The name is taken before the row is moved into the list, which may leave its string empty.
    for (clv_combo_row &row : rows) {
        if (!row.string.empty()) // that one stands for a new name
            self.names.push_back(for_comparing(row.string));
        clv_dialog_combo_add_entry(self.combo, std::move(row));
    }
    // Moving the rows out did not change their number, so `rows` still tells whether there were
    // any. Activating row 0 copies its name into the entry by the "changed" signal.
    clv_dialog_combo_set_active(self.combo, rows.empty() ? -1 : 0);
    gtk_widget_set_visible(gtk_widget_get_parent(self.entry), !select_only);
    // A single row with an empty string adds no name, so the list is hidden and only the entry is
    // left.
    gtk_widget_set_visible(gtk_widget_get_parent(self.combo), select_only || !self.names.empty());
    gtk_widget_grab_focus(select_only ? self.combo : self.entry);
    // Needed even if the entry did not change: its handler has not run then, but the names or the
    // mode may be new.
    show_button(dialog);
}

// A listed name chooses its row. One that is not listed goes into the entry only where new names
// are allowed; null empties the entry in both modes.
void clv_select_name_set_name(GtkWidget *dialog, const char *name)
{
    const clv_select_name &self = self_of(dialog);
    if (name)
        clv_dialog_combo_set_entry_by_string(self.combo, name);
    if (!name || !self.select_only) // a new name is in no list
        gtk_entry_set_text(GTK_ENTRY(self.entry), name ? name : "");
}

// The trimmed name is used for comparing, for the question and for the caller, so " Plan " is
// "Plan" throughout.
std::string clv_select_name_get_name(GtkWidget *dialog)
{
    return clv_str_trim(gtk_entry_get_text(GTK_ENTRY(self_of(dialog).entry)));
}
