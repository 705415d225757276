/*
 * Shows a searchable table of what a hotkey can be made of, and gives the selected row as a
 * command. Loading fills one full list, first with fixed commands and then with the signals. The
 * table only gets the rows that pass the policy bits and the program chosen with the radio
 * buttons, and show() fills it anew when either changes. Activating a row or a menu entry only
 * emits a signal without data; the receiver then has to ask for the selection with
 * clv_signal_list_get.
 */
#include "hotkeys/clv_signal_list.h"

#include "config/global_prop.h"
#include "dialog/icon.h"
#include "dialog/record_table.h"
#include "dialog/table_menu.h"
#include "foundation/lang.h"
#include "script/signal_properties.h"

namespace
{

// One line of the table. Its texts are made at loading, and show() copies rows without changing
// them.
struct list_row {
    int count; // 0: a command
    int typ;
    signal_description signal;
    std::string function;
};

struct clv_signal_list {
    explicit clv_signal_list(GtkWidget *self);
    void show();

    // Unfiltered and in the order of loading, so that a wider filter can bring rows back without
    // another load.
    std::vector<list_row> all;
    // A row needs at least one bit in common with this. 13 is 8 + 4 + 1, so a signal whose only
    // flag is 2 stays hidden.
    unsigned policy = 13;
    int app = APP_ALL;
    record_table<list_row> table{columns(), [](const list_row &row) { return row.signal.name; },
                                 [](const list_row &row) { return row.signal.name + " " + row.function; }};

    // Static, because it already runs while the members are being initialised, before the body of
    // the constructor.
    static std::vector<record_column<list_row>> columns();
};

std::vector<record_column<list_row>> clv_signal_list::columns()
{
    // Read once for each new list: a later change of the flags neither adds columns to it nor
    // takes them away.
    const bool for_developers = global_prop.debug_flags != 0;
    std::vector<record_column<list_row>> columns;
    if (for_developers)
        columns.push_back({lang_get_string("signal-edit", "Cnt"), 40,
                           [](const list_row &row) { return std::to_string(row.count); },
                           [](const list_row &row) { return row.count; }});
    columns.push_back({lang_get_string("signal-edit", "Function"),
                       240,
                       &list_row::function,
                       {},
                       [](const list_row &row) {
                           // Null leaves the cell without a picture, and no icon is looked up
                           // under an empty name.
                           return row.signal.icon.empty() ? nullptr
                                                          : icon_get_pixbuf(row.signal.icon.c_str());
                       },
                       {},
                       {},
                       true});
    columns.push_back({lang_get_string("signal-edit", "App"), 80, [](const list_row &row) {
                           return std::string(
                               lang_get_string("signal-app", kvn_script_app_id_to_str(row.signal.app)));
                       }});
    if (for_developers) {
        columns.push_back({lang_get_string("signal-edit", "Version"), 50,
                           [](const list_row &row) { return std::to_string(row.signal.since_version); }});
        columns.push_back({lang_get_string("signal-edit", "Signal"), 200,
                           [](const list_row &row) { return row.signal.name; }});
        columns.push_back({lang_get_string("signal-edit", "Msg"), 40,
                           [](const list_row &row) { return std::to_string(row.signal.message_editable); }});
    }
    return columns;
}

clv_signal_list::clv_signal_list(GtkWidget *self)
{
    GtkWidget *apps = gtk_hbox_new(FALSE, 8), *radio = nullptr;
    // These are the keys of the labels; the loop has them translated under the same context as the
    // App column.
    constexpr struct {
        const char *label;
        int app;
    } APPS[] = {{lang_dummy("", "signal-app", "ALL"), APP_ALL},
                {lang_dummy("", "signal-app", "KVN"), APP_KVN},
                {lang_dummy("", "signal-app", "TOOL"), APP_TOOL},
                {lang_dummy("", "signal-app", "PAD"), APP_PAD}};
    for (const auto &one : APPS) {
        // The first call gets null and so starts a group, which each later button joins through
        // the one before it. GTK makes the first button of a group active, which fits APP_ALL as
        // the initial value of app.
        radio = gtk_radio_button_new_with_label_from_widget(GTK_RADIO_BUTTON(radio),
                                                            lang_get_string("signal-app", one.label));
        on_signal(radio, "toggled", [this, radio, chosen = one.app] {
            // One click emits "toggled" twice, from the button that goes off and from the one that
            // goes on. Only the second may set the filter.
            if (gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(radio))) {
                app = chosen;
                show();
            }
        });
        gtk_box_pack_start(GTK_BOX(apps), radio, FALSE, FALSE, 0);
    }
    gtk_box_set_spacing(GTK_BOX(self), 4);
    gtk_box_pack_start(GTK_BOX(self), table.search_new(), FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), apps, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), table.scrolled, TRUE, TRUE, 0);

    on_signal(table.view(), "row-activated", [self] { g_signal_emit_by_name(self, "signal-append"); });
    on_table_menu(table.view(), [this, self](GtkMenuShell *menu) {
        // Without a selection the menu gets no entries from here, as there would be nothing to
        // insert.
        if (!table.selected())
            return;
        for (const auto &[label, signal] : {std::pair(lang_get_string("common", "Insert"), "signal-insert"),
                                            {lang_get_string("common", "Append"), "signal-append"}}) {
            GtkWidget *entry = gtk_menu_item_new_with_label(label);
            on_signal(entry, "activate", [self, name = signal] { g_signal_emit_by_name(self, name); });
            gtk_menu_shell_append(menu, entry);
        }
    });
}

void clv_signal_list::show()
{
    std::vector<list_row> shown;
    for (const list_row &row : all) {
        const int owner = row.signal.app;
        // The policy counts under every choice of program, also APP_ALL. With APP_KVN chosen, a
        // row of APP_TOOL drops out, while those of APP_COMMON, APP_FOCUS and APP_COMMAND stay.
        if (row.signal.flags & policy && (app == APP_ALL || owner == app || owner == APP_COMMON ||
                                          owner == APP_FOCUS || owner == APP_COMMAND))
            shown.push_back(row);
    }
    table.set(std::move(shown));
}

// Dresses a command up as a signal, so that it goes through the same columns and filter. It
// therefore needs flags that the policy can match: without SIGNAL_IS_COMMAND in the policy, it is
// not shown.
list_row command(hotkey_cmd_typ typ, const char *word, int message_editable)
{
    signal_description row;
    row.name = word;
    row.app = APP_COMMAND;
    row.since_version = 560;
    row.flags = SIGNAL_IS_COMMAND;
    row.message_editable = message_editable;
    return {0, typ, std::move(row), hotkey_cmd_label(typ)};
}

clv_signal_list &self_of(GtkWidget *list) { return members<clv_signal_list>(list); }

} // namespace

GtkWidget *clv_signal_list_new()
{
    // Static, because GObject accepts a type name only once: the first call registers it, and
    // later ones reuse it.
    static const GType type =
        widget_class<clv_signal_list>("ClvSignalList", GTK_TYPE_VBOX, [](GtkWidgetClass *klass) {
            for (const char *name : {"signal-insert", "signal-append"})
                g_signal_new(name, G_TYPE_FROM_CLASS(klass),
                             GSignalFlags(G_SIGNAL_RUN_LAST | G_SIGNAL_ACTION), 0, nullptr, nullptr,
                             g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return widget_new(type);
}

void clv_signal_list_load(GtkWidget *list, std::vector<signal_description> signals)
{
    clv_signal_list &self = self_of(list);
    // Replaces the whole list, so that loading twice leaves no rows of the first time.
    self.all = {command(CMD_TRY, "try", 0),       command(CMD_CATCH, "catch", 0),
                command(CMD_REPEAT, "repeat", 0), command(CMD_UNTIL, "until", 1),
                command(CMD_PAUSE, "pause", 1),   command(CMD_INTERUPTABLE, "interuptable", 1)};
    int count = 0;
    for (signal_description &signal : signals) {
        // Has to be made before the signal is moved into the row, which may leave its texts empty.
        std::string function = signal_button_text(signal);
        // The count goes up first, so signals are numbered from 1, and 0 remains for the commands.
        self.all.push_back({++count, CMD_SIGNAL, std::move(signal), std::move(function)});
    }
    self.show();
}

void clv_signal_list_set_policy(GtkWidget *list, unsigned flags)
{
    // With 0 the table becomes empty, commands included, since no flag can share a bit with it.
    self_of(list).policy = flags;
    self_of(list).show();
}

std::optional<hotkey_cmd> clv_signal_list_get(GtkWidget *list)
{
    const list_row *row = self_of(list).table.selected();
    // The last field is left empty here. The row of CMD_REPEAT, for example, gives {CMD_REPEAT,
    // "repeat", ""}.
    return row ? std::optional(hotkey_cmd{row->typ, row->signal.name, ""}) : std::nullopt;
}
