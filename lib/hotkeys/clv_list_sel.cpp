/*
 * Runs a dialog with the command list being built on the left, the offered commands on the right,
 * and the buttons that move entries between them. The vector of command strings is the real state;
 * the left list only draws it through callbacks, so each change edits the vector first and then
 * has the list show itself again. The user's edits also mark the dialog as changed. The caller
 * fills in the list and a completing function before the run, and reads the joined text
 * afterwards.
 */
#include "hotkeys/clv_list_sel.h"

#include "dialog/dialog_rows.h"
#include "dialog/record_table.h"
#include "foundation/lang.h"
#include "hotkeys/order_list.h"

#include <algorithm>

namespace
{

// Members are initialised in the order they are declared. The callbacks of the list read composed
// and offered, so these two stand before it.
struct clv_list_sel {
    explicit clv_list_sel(GtkWidget *self);

    GtkWidget *const self;
    std::vector<std::string> composed;
    std::vector<list_sel_choice> offered;
    std::function<std::optional<std::string>(const std::string &command)> complete;
    order_list list{[this] { return static_cast<int>(composed.size()); },
                    {{lang_get_string("list_sel", "Command list"),
                      340,
                      [this](int row) { return shown(composed[static_cast<size_t>(row)]); },
                      {},
                      {},
                      true}}};
    record_table<list_sel_choice> choices{
        {{.title = lang_get_string("list_sel", "Commands"),
          .width = 320,
          .text = &list_sel_choice::description,
          .expands = true}},
        [](const list_sel_choice &one) { return one.command + one.description; },
        [](const list_sel_choice &one) { return one.description + " " + one.command; }};

    // As the user has chosen it; one that was completed stands as it is.
    std::string shown(const std::string &command) const
    {
        // Looks for an exact match among the offered commands. One that was completed with
        // arguments no longer matches and is shown as its raw text.
        const auto found = std::ranges::find(offered, command, &list_sel_choice::command);
        return found == offered.end() ? command : found->description;
    }
    void add(bool append);
    void remove();
};

clv_list_sel::clv_list_sel(GtkWidget *widget) : self(widget)
{
    gtk_window_set_resizable(GTK_WINDOW(self), TRUE);
    gtk_window_set_default_size(GTK_WINDOW(self), 960, 600);
    GtkWidget *row = gtk_hbox_new(FALSE, 6), *between = gtk_vbox_new(FALSE, 6),
              *choices_place = gtk_vbox_new(FALSE, 4);
    const auto button = [between](const char *label, std::function<void()> clicked) {
        GtkWidget *added = gtk_button_new_with_mnemonic(label);
        on_signal(added, "clicked", std::move(clicked));
        gtk_box_pack_start(GTK_BOX(between), added, FALSE, FALSE, 0);
    };
    button(lang_get_string("list_sel", "_Append"), [this] { add(true); });
    button(lang_get_string("list_sel", "_Insert"), [this] { add(false); });
    button(lang_get_string("list_sel", "_Remove"), [this] { remove(); });
    gtk_box_pack_start(GTK_BOX(choices_place), choices.search_new(), FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(choices_place), choices.scrolled, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), list.scrolled, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), between, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(row), choices_place, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(clv_dialog_get_user_area(self)), row, TRUE, TRUE, 0);
    gtk_widget_show_all(row);

    list.remove = [this] { remove(); };
    // The rows are the old indices in their new order: with a, b, c composed, the rows 2, 0, 1
    // give c, a, b.
    list.reordered = [this](const std::vector<int> &rows) {
        std::vector<std::string> moved;
        for (int one : rows)
            moved.push_back(composed[static_cast<size_t>(one)]);
        composed = std::move(moved);
        clv_dialog_set_changed(self, true);
    };
    on_signal(list.view(), "row-activated", [this] { remove(); });
    on_signal(choices.view(), "row-activated", [this] { add(true); });
    clv_dialog_add_button(self, nullptr, lang_get_string("list_sel", "_Select"),
                          lang_get_string("list_sel", "Select current list"),
                          [this] { clv_dialog_quit(self, 0); });
    clv_dialog_add_button(self, nullptr, lang_get_string("list_sel", "_Cancel"),
                          lang_get_string("list_sel", "Close this window"),
                          [this] { clv_dialog_cancel(self); });
}

void clv_list_sel::add(bool append)
{
    const list_sel_choice *choice = choices.selected();
    if (!choice)
        return;
    // Copied, so that the text does not depend on the pointer into the table while complete()
    // runs.
    const std::string chosen = choice->command;
    // Without a completing function the command is taken as it is. An empty result means that it
    // is not to be added, and the list stays untouched.
    const std::optional<std::string> command = complete ? complete(chosen) : chosen;
    if (!command)
        return;
    // Without a selected row, inserting works like appending. With three commands and row 1
    // selected, inserting gives place 1 and appending gives place 3.
    const int count = static_cast<int>(composed.size()), selected = list.selected(),
              place = append || selected < 0 ? count : selected;
    composed.insert(composed.begin() + place, *command);
    // After an insertion the row passed on is the one that was selected, now one further down, so
    // repeated insertions come before it in the order they were made. After appending it is the
    // new last row.
    list.show(append || selected < 0 ? place : place + 1);
    clv_dialog_set_changed(self, true);
}

void clv_list_sel::remove()
{
    const int row = list.selected();
    if (row < 0)
        return;
    composed.erase(composed.begin() + row);
    // The row that moves up into the gap is shown next, or the new last one if the end was
    // removed. Taking away the only command gives min(0, -1), which is -1, the same value that
    // clv_list_sel_set_list() passes for a fresh list.
    list.show(std::min(row, static_cast<int>(composed.size()) - 1));
    clv_dialog_set_changed(self, true);
}

} // namespace

GtkWidget *clv_list_sel_new(std::vector<list_sel_choice> choices)
{
    static const GType type = widget_class<clv_list_sel>("ClvListSel", clv_dialog_get_type());
    GtkWidget *dialog = widget_new(type);
    // Two copies are kept: this one lets shown() find descriptions, and the table owns the other.
    // The copy has to come before the move.
    members<clv_list_sel>(dialog).offered = choices;
    members<clv_list_sel>(dialog).choices.set(std::move(choices));
    return dialog;
}

void clv_list_sel_set_list(GtkWidget *dialog, std::vector<std::string> commands)
{
    clv_list_sel &self = members<clv_list_sel>(dialog);
    self.composed = std::move(commands);
    self.list.show(-1);
}

std::string clv_list_sel_get_str(GtkWidget *dialog)
{
    std::string text;
    // A space follows each command, the last one included. The semicolons are part of the commands
    // themselves, and an empty list gives an empty text.
    for (const std::string &command : members<clv_list_sel>(dialog).composed)
        text += command + " ";
    return text;
}

void clv_list_sel_set_add(GtkWidget *dialog,
                          std::function<std::optional<std::string>(const std::string &command)> complete)
{
    members<clv_list_sel>(dialog).complete = std::move(complete);
}
