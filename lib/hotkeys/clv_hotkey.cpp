/*
 * Lets the user edit a list of hotkeys in a GTK widget whose rows hold the live state. Loading a
 * file turns its keys into rows; a key press, typing or the command dialogs change a row;
 * clv_hotkey_get builds the keys anew from the rows, and writing a file goes through it. Each
 * change by the user ends in the "hotkey_changed" signal, while filling rows from a file is
 * silent. The commands offered depend on the application that clv_hotkey_new stores in the widget,
 * so it is set before a command dialog can open.
 */
#include "hotkeys/clv_hotkey.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "hotkeys/clv_hotkey_edit.h"
#include "hotkeys/clv_list_sel.h"
#include "hotkeys/hotkey_keys.h"
#include "hotkeys/hotkey_misc.h"
#include "hotkeys/hotkey_translate.h"
#include "platform/replace_file.h"
#include "script/hotkey_cmd_list.h"

#include <algorithm>
#include <gdk/gdkkeysyms.h>

namespace
{

// ---- what is offered ----

struct offer {
    unsigned apps; // a bit for each hotkey_app
    const char *label, *command;
};
// One bit per application, so that an offer can belong to several: KVN | PAD shows it in two of
// them. select_commands tests the bit of the editor's own application.
constexpr unsigned KVN = 1u << HOTKEY_APP_KVN, TOOL = 1u << HOTKEY_APP_SCANTOOL,
                   PAD = 1u << HOTKEY_APP_QUICKSCAN, ALL = KVN | TOOL | PAD;
// The labels stay untranslated here, since the table is a constant; select_commands translates
// them when it builds the list. A command without a closing semicolon is not final: complete()
// compares it word for word and asks for the missing part, so such a text must be changed in both
// places.
constexpr offer OFFERS[] = {
    {KVN, lang_dummy("", "hotkey", "Open job dialog"), "ctrl kvn setup;"},
    {KVN, lang_dummy("", "hotkey", "Open create job dialog"), "ctrl kvn create;"},
    {KVN, lang_dummy("", "hotkey", "Create job with current template"), "ctrl kvn create_quick;"},
    {KVN, lang_dummy("", "hotkey", "Finalize job"), "ctrl kvn finalize;"},
    {KVN, lang_dummy("", "hotkey", "Finalize and delete job"), "ctrl kvn finalize_and_delete;"},
    {KVN, lang_dummy("", "hotkey", "Finalize marked images"), "ctrl kvn finalize_marked;"},
    {KVN, lang_dummy("", "hotkey", "Finalize marked images in normal order"),
     "ctrl kvn finalize_marked_normal;"},
    {KVN, lang_dummy("", "hotkey", "Finalize_without placeholder"), "ctrl kvn finalize_without_placeholder;"},
    {KVN | PAD, lang_dummy("", "hotkey", "Info"), "ctrl kvn info;"},
    {KVN | PAD, lang_dummy("", "hotkey", "Help"), "ctrl kvn help;"},
    {KVN | PAD, lang_dummy("", "hotkey", "Close Korvane"), "ctrl kvn exit;"},
    {KVN | PAD, lang_dummy("", "hotkey", "Start single scan"), "ctrl scan single;"},
    {KVN, lang_dummy("", "hotkey", "Start batch scan"), "ctrl scan batch;"},
    {KVN, lang_dummy("", "hotkey", "Scan stop"), "ctrl scan scan_stop;"},
    {KVN, lang_dummy("", "hotkey", "Pause hotkey execution"), "pause"},
    {KVN, lang_dummy("", "hotkey", "Append placeholder"), "ctrl scan placeholder append;"},
    {KVN | PAD, lang_dummy("", "hotkey", "Set wait on start button"), "ctrl scan wait on;"},
    {KVN | PAD, lang_dummy("", "hotkey", "Clear wait on Start button"), "ctrl scan wait off;"},
    {KVN, lang_dummy("", "hotkey", "Open quickscan"), "ctrl scan quickscan;"},
    {KVN, lang_dummy("", "hotkey", "Open scantool"), "ctrl scan scantool;"},
    {KVN | PAD, lang_dummy("", "hotkey", "Stop scanning"), "ctrl scan stop;"},
    {KVN | PAD, lang_dummy("", "hotkey", "Rescan modus on"), "ctrl scan rescan on;"},
    {KVN | PAD, lang_dummy("", "hotkey", "Rescan modus off"), "ctrl scan rescan off;"},
    {KVN, lang_dummy("", "hotkey", "Wait for scan stop"), "wait scan_stop;"},
    {KVN, lang_dummy("", "hotkey", "Wait for scan ready"), "wait scan_ready;"},
    {KVN, lang_dummy("", "hotkey", "Pause in sec. between scans in batch mode"), "set batch_delay n"},
    {KVN, lang_dummy("", "hotkey", "Delete selected image"), "ctrl img delete;"},
    {KVN, lang_dummy("", "hotkey", "Insert last deleted image"), "ctrl img insert_deleted;"},
    {KVN, lang_dummy("", "hotkey", "Toggle insert mode"), "ctrl img insert;"},
    {KVN, lang_dummy("", "hotkey", "Insert mode on"), "ctrl img insert on;"},
    {KVN, lang_dummy("", "hotkey", "Insert mode off"), "ctrl img insert off;"},
    {KVN, lang_dummy("", "hotkey", "Toggle replace mode"), "ctrl img replace;"},
    {KVN, lang_dummy("", "hotkey", "Replace mode on"), "ctrl img replace on;"},
    {KVN, lang_dummy("", "hotkey", "Replace mode off"), "ctrl img replace off;"},
    {KVN, lang_dummy("", "hotkey", "Append mode on/off"), "ctrl img append;"},
    {KVN, lang_dummy("", "hotkey", "Change image view window count"), "ctrl img windows;"},
    {KVN, lang_dummy("", "hotkey", "Save selected image"), "ctrl img save;"},
    {KVN, lang_dummy("", "hotkey", "Move to first image"), "move pos1;"},
    {KVN, lang_dummy("", "hotkey", "Move to last image"), "move end;"},
    {KVN, lang_dummy("", "hotkey", "Move one image forward"), "move forward;"},
    {KVN, lang_dummy("", "hotkey", "Move one image back"), "move back;"},
    {KVN, lang_dummy("", "hotkey", "Move to image position"), "move goto;"},
    {TOOL, lang_dummy("", "hotkey", "Start single scan"), "ctrl tool single;"},
    {TOOL, lang_dummy("", "hotkey", "Switch to rescan mode"), "ctrl tool rescan;"},
    {TOOL, lang_dummy("", "hotkey", "Single rescan"), "ctrl tool single_rescan;"},
    {TOOL, lang_dummy("", "hotkey", "Save to KVN"), "ctrl tool save_to_kvn;"},
    {TOOL, lang_dummy("", "hotkey", "Stop scanning"), "ctrl tool stop;"},
    {TOOL, lang_dummy("", "hotkey", "Switch to kvn"), "ctrl tool kvn;"},
    {TOOL, lang_dummy("", "hotkey", "Switch to Scantool"), "ctrl tool tool;"},
    {TOOL, lang_dummy("", "hotkey", "Move image"), "ctrl tool move;"},
    {TOOL, lang_dummy("", "hotkey", "Change selected tool"), "ctrl tool change;"},
    {TOOL, lang_dummy("", "hotkey", "Delete selected tool"), "ctrl tool destroy;"},
    {TOOL, lang_dummy("", "hotkey", "Delete all tools"), "ctrl tool destroy_all;"},
    {TOOL, lang_dummy("", "hotkey", "Split image vertical"), "ctrl tool vsplit;"},
    {TOOL, lang_dummy("", "hotkey", "Split image horizontal"), "ctrl tool hsplit;"},
    {TOOL, lang_dummy("", "hotkey", "Rectangles"), "ctrl tool rect;"},
    {TOOL, lang_dummy("", "hotkey", "About"), "ctrl tool info;"},
    {TOOL, lang_dummy("", "hotkey", "Help"), "ctrl tool help;"},
    {TOOL, lang_dummy("", "hotkey", "Exit ScanTool"), "ctrl tool exit;"},
    {TOOL, lang_dummy("", "hotkey", "Zoom in"), "view zoom_in;"},
    {TOOL, lang_dummy("", "hotkey", "Original size"), "view zoom_121;"},
    {TOOL, lang_dummy("", "hotkey", "Zoom out"), "view zoom_out;"},
    {TOOL, lang_dummy("", "hotkey", "X fit"), "view x_fit;"},
    {TOOL, lang_dummy("", "hotkey", "Full fit"), "view full_fit;"},
    {TOOL, lang_dummy("", "hotkey", "Y fit"), "view y_fit;"},
    {PAD, lang_dummy("", "hotkey", "Save image/s to kvn"), "save image;"},
    {ALL, lang_dummy("", "hotkey", "Settings list"), "setting_list"},
    {ALL, lang_dummy("", "hotkey", "Settings from settings file"), "setting_file"},
    {ALL, lang_dummy("", "hotkey", "Repeat the following statements (Until file end. Indefinitely)"),
     "repeat;"},
    {ALL, lang_dummy("", "hotkey", "Repeat the following statements (Until file end.)"), "repeat n"},
};

// "repeat n" and the like are completed by what the user answers.
std::optional<std::string> complete(GtkWidget *dialog, const std::string &command)
{
    // Gives nothing if the user cancels, so that no command is added. An answer of 5 to "repeat n"
    // makes "repeat 5;". Zero is the least that is accepted.
    const auto number = [&](const char *words, const char *prompt, int maximum) {
        const auto answer = clv_hotkey_misc_get_integer(dialog, prompt, 0, maximum);
        return answer ? std::optional(words + std::to_string(*answer) + ";") : std::nullopt;
    };
    if (command == "repeat n")
        return number("repeat ", lang_get_string("hotkey", "Please insert repeat count"), 1'000'000);
    if (command == "set batch_delay n")
        return number("set batch_delay ", lang_get_string("hotkey", "Please insert batch delay time (Sec.)"),
                      60);
    if (command == "setting_list") {
        const auto settings =
            clv_hotkey_misc_get_string(dialog, lang_get_string("hotkey", "Please insert settings string"));
        return settings ? std::optional("setting " + *settings + ";") : std::nullopt;
    }
    // The message is optional, so an empty answer and a cancelled question differ: the first still
    // gives a pause, with an empty text in quotes, the second gives no command.
    if (command == "pause") {
        const auto message = clv_hotkey_misc_get_string(
            dialog, lang_get_string("hotkey", "Please insert message text (Optional)"));
        if (!message)
            return {};
        return message->empty() ? "pause \"\";" : hotkey_cmd_print({CMD_PAUSE, "pause", *message});
    }
    if (command == "setting_file") {
        const std::string path = file_sel_read(dialog, lang_get_string("hotkey", "Load Settings File"),
                                               kvn_env_get("KVN_PATH_SET_TEMPL").c_str(), nullptr,
                                               {file_filter_of("Settings template (*.drx-set-templ)")});
        if (path.empty())
            return {};
        // The path goes between quotes, so a quote or backslash within it gets a backslash before
        // it. A file named a"b.drx-set-templ is written as a\"b.drx-set-templ.
        std::string quoted = "setting_file \"";
        for (char c : path)
            (quoted += c == '"' || c == '\\' ? "\\" : "") += c;
        return quoted + "\";";
    }
    // What needs no answer is taken as it was offered.
    return command;
}

// ---- the widget ----

constexpr int KEY_WIDTH = 14, BUTTON_TEXT_WIDTH = 18; // in characters

// One hotkey as it is being edited. The key entry only displays key_value and state, which are
// what counts when keys are compared and saved; command and button text are read from their
// entries. An empty remote_id means that clv_hotkey_get generates one from the key.
struct hotkey_row {
    GtkWidget *box, *key, *command, *button_text;
    unsigned key_value, state;
    std::string remote_id;
};

// The state behind one editor widget, reached through self_of(). The signal handlers hold plain
// pointers to it and to its rows, so neither may move while their widgets live.
struct clv_hotkey {
    explicit clv_hotkey(GtkWidget *self);

    GtkWidget *const self;
    GtkWidget *const rows_box = gtk_vbox_new(FALSE, 2);
    // One group for each column: key, command, button text and edit button. The titles and all
    // rows join the same groups, which keeps the columns aligned although each row is a box of its
    // own. A new size group comes with a reference that the destructor gives back.
    GtkSizeGroup *const widths[4] = {
        gtk_size_group_new(GTK_SIZE_GROUP_HORIZONTAL), gtk_size_group_new(GTK_SIZE_GROUP_HORIZONTAL),
        gtk_size_group_new(GTK_SIZE_GROUP_HORIZONTAL), gtk_size_group_new(GTK_SIZE_GROUP_HORIZONTAL)};
    // Held by pointer because the handlers of a row capture its address: the vector may move its
    // elements when it grows, the rows themselves stay where they are.
    std::vector<std::unique_ptr<hotkey_row>> rows;
    // clv_hotkey_new sets the real value after construction, so the constructor must not depend on
    // it.
    hotkey_app app = HOTKEY_APP_KVN;
    // False after a file was found that could not be read. Writing is then skipped, so that the
    // empty editor does not replace its content.
    bool readable = true;

    ~clv_hotkey()
    {
        for (GtkSizeGroup *width : widths)
            g_object_unref(width);
    }
    GtkWidget *row_new(GtkWidget *key, GtkWidget *command, GtkWidget *button_text, GtkWidget *edit);
    hotkey_row &add(const hotkey_key &key);
    void clear();
    void changed() { g_signal_emit_by_name(self, "hotkey_changed"); }
    bool press(hotkey_row &row, const GdkEventKey &key);
    void edit(hotkey_row &row);
    std::optional<std::string> edit_program(const std::string &command);
    std::optional<std::string> select_commands(const std::string &command);
};

clv_hotkey::clv_hotkey(GtkWidget *widget) : self(widget)
{
    const auto title = [](const char *label, int width = -1) { // as wide as below it, also without a row
        GtkWidget *shown = gtk_label_new(label);
        gtk_label_set_width_chars(GTK_LABEL(shown), width);
        gtk_misc_set_alignment(GTK_MISC(shown), 0, 0.5);
        return shown;
    };
    gtk_box_set_spacing(GTK_BOX(self), 4);
    GtkWidget *titles = row_new(title(lang_get_string("hotkey", "Hotkey"), KEY_WIDTH),
                                title(lang_get_string("hotkey", "Command string")),
                                title(lang_get_string("hotkey", "Button text"), BUTTON_TEXT_WIDTH),
                                title(lang_get_string("hotkey", "Edit")));
    gtk_box_pack_start(GTK_BOX(self), titles, FALSE, FALSE, 0);

    GtkWidget *window = gtk_scrolled_window_new(nullptr, nullptr);
    // The vertical bar is there even with few rows, so the width left for the columns does not
    // jump when rows are added.
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(window), GTK_POLICY_AUTOMATIC, GTK_POLICY_ALWAYS);
    gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(window), rows_box);
    GtkWidget *above_bar = gtk_label_new(nullptr); // the titles end where the rows do
    // The width of the bar is known only once it is laid out and may change with the theme, so the
    // spacer follows each allocation. Connecting with the spacer as object ends the handler when
    // the spacer goes.
    g_signal_connect_object(gtk_scrolled_window_get_vscrollbar(GTK_SCROLLED_WINDOW(window)), "size-allocate",
                            G_CALLBACK(+[](GtkWidget *, GtkAllocation *bar, GtkWidget *above) {
                                gtk_widget_set_size_request(above, bar->width, -1);
                            }),
                            above_bar, GConnectFlags(0));
    gtk_box_pack_end(GTK_BOX(titles), above_bar, FALSE, FALSE, 0);
    // The row that gets the focus scrolls into sight.
    gtk_container_set_focus_vadjustment(GTK_CONTAINER(rows_box),
                                        gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(window)));
    widget_at_least(window, 600, 260);
    gtk_box_pack_start(GTK_BOX(self), window, TRUE, TRUE, 0);

    GtkWidget *buttons = gtk_hbox_new(FALSE, 4);
    // A new row starts without key and command, with the focus in its key field, so the next key
    // pressed defines it. No change is signalled yet, because clv_hotkey_get leaves out a row
    // without a command.
    clv_box_add_button(buttons, lang_get_string("hotkey", "_Add"), lang_get_string("hotkey", "Add new entry"),
                       [this] { gtk_widget_grab_focus(add({}).key); });
    gtk_box_pack_start(GTK_BOX(self), buttons, FALSE, FALSE, 0);
    // Only the parts are shown here; the owner shows the editor itself once it is in place.
    gtk_widget_show_all(titles);
    gtk_widget_show_all(window);
    gtk_widget_show(buttons);
}

// Lays out the titles and the hotkeys alike. The order of the parts is the order of the columns,
// and the index of a part picks its size group.
GtkWidget *clv_hotkey::row_new(GtkWidget *key, GtkWidget *command, GtkWidget *button_text, GtkWidget *edit)
{
    GtkWidget *row = gtk_hbox_new(FALSE, 4);
    GtkWidget *const parts[] = {key, command, button_text, edit};
    for (size_t i = 0; i < std::size(parts); ++i) {
        gtk_size_group_add_widget(widths[i], parts[i]);
        // Only the command, at index 1, takes the spare width; the others keep the width of their
        // column.
        gtk_box_pack_start(GTK_BOX(row), parts[i], i == 1, TRUE, 0);
    }
    return row;
}

// Appends a row filled from the key and returns it, so that the caller can set the focus. It does
// not emit "hotkey_changed": loading a file must not count as an edit, and a caller that adds on
// behalf of the user signals the change itself.
hotkey_row &clv_hotkey::add(const hotkey_key &key)
{
    const auto entry = [](const std::string &content, int width) {
        GtkWidget *made = gtk_entry_new();
        gtk_entry_set_width_chars(GTK_ENTRY(made), width);
        gtk_entry_set_text(GTK_ENTRY(made), content.c_str());
        return made;
    };
    rows.push_back(std::make_unique<hotkey_row>());
    hotkey_row &row = *rows.back();
    row.key = entry(hotkey_gen_text(key.state, key.key_value), KEY_WIDTH);
    row.command = entry(key.command, 30);
    row.button_text = entry(key.button_text, BUTTON_TEXT_WIDTH);
    row.key_value = key.key_value;
    row.state = key.state;
    row.remote_id = key.remote_id;
    // Typing would put characters into the field; its text comes from the key that press()
    // accepts.
    gtk_editable_set_editable(GTK_EDITABLE(row.key), FALSE);
    gtk_widget_set_tooltip_text(row.key, lang_get_string("hotkey", "Press the key here"));
    GtkWidget *edit_button = gtk_button_new_with_label(lang_get_string("hotkey", "Edit"));
    row.box = row_new(row.key, row.command, row.button_text, edit_button);
    gtk_box_pack_start(GTK_BOX(rows_box), row.box, FALSE, FALSE, 0);
    gtk_widget_show_all(row.box);
    // Connected after the entries have got their text, as setting it would otherwise emit
    // "hotkey_changed" for each row that is loaded.
    on_signal(row.command, "changed", [this] { changed(); });
    on_signal(row.button_text, "changed", [this] { changed(); });
    on_signal(edit_button, "clicked", [this, &row] { edit(row); });
    on_event(row.key, "key-press-event", [this, &row](GdkEvent *event) { return press(row, event->key); });
    return row;
}

// The widgets go first, while the rows that their handlers point to still exist.
void clv_hotkey::clear()
{
    for (const auto &row : rows)
        gtk_widget_destroy(row->box);
    rows.clear();
}

// Takes a key pressed in the key field as the new hotkey of the row. True means that the event is
// used up, also when the key is refused; false lets GTK handle it, as it must for moving the focus
// and for Escape. A modifier alone is no hotkey, so holding Ctrl and then pressing F5 is judged at
// F5, with Ctrl in the state.
bool clv_hotkey::press(hotkey_row &row, const GdkEventKey &key)
{
    constexpr guint PASS[] = {GDK_KEY_Tab,   GDK_KEY_ISO_Left_Tab, GDK_KEY_Left,  GDK_KEY_Up,
                              GDK_KEY_Right, GDK_KEY_Down,         GDK_KEY_Escape}; // Escape always stops
    if (key.is_modifier || std::ranges::find(PASS, key.keyval) != std::end(PASS))
        return false;
    const unsigned state = hotkey_get_state(key);
    GtkWidget *dialog = gtk_widget_get_toplevel(self);
    const auto tell = [dialog](int type, const std::string &what) {
        // The editor may also sit in a window that is no such dialog; then there is no status line
        // and the message is dropped.
        if (CLV_IS_DIALOG(dialog))
            clv_dialog_set_status_line(dialog, type, what.c_str());
    };
    // A key with its modifiers may belong to one row only. The row itself is left out, so pressing
    // its present key again is no conflict. Rows without a command count too, until the editor is
    // loaded anew.
    for (const auto &other : rows)
        if (other.get() != &row && other->key_value == key.keyval && other->state == state) {
            tell(LINE_INFO, lang_get_string("hotkey-edit", "Hotkey already defined") +
                                (": " + std::string(gtk_entry_get_text(GTK_ENTRY(other->command)))));
            return true;
        }
    // Removes the message of an earlier refused key.
    tell(LINE_DEFAULT, "");
    // The same key again changes nothing, so it must not mark the file as changed.
    if (row.key_value == key.keyval && row.state == state)
        return true;
    // This has to run before the new key is stored, because it compares with the id that the old
    // key generates. If they match, the id is emptied and clv_hotkey_get makes one for the new
    // key; an id that was given otherwise stays with the row.
    if (row.remote_id == hotkey_gen_remote_ctrl_id(app, row.state, row.key_value))
        row.remote_id.clear(); // it goes with the key
    row.key_value = key.keyval;
    row.state = state;
    gtk_entry_set_text(GTK_ENTRY(row.key), hotkey_gen_text(state, key.keyval).c_str());
    changed();
    return true;
}

// Lets the user compose the command in a dialog, and puts the result back into the entry, whose
// "changed" handler then signals it. No result means that the dialog was cancelled, and the entry
// stays as it is.
void clv_hotkey::edit(hotkey_row &row)
{
    // The dialog runs a main loop of its own, in which the row may be removed. After it only the
    // held widget is used, not the row.
    const widget_hold held = hold_widget(row.command);
    const std::string present = gtk_entry_get_text(GTK_ENTRY(row.command));
    const auto command = global_prop.debug_flags ? edit_program(present) : select_commands(present);
    if (command)
        gtk_entry_set_text(GTK_ENTRY(held.get()), command->c_str());
}

// For developers: as a program of signals.
std::optional<std::string> clv_hotkey::edit_program(const std::string &command)
{
    GtkWidget *dialog = clv_hotkey_edit_new();
    clv_dialog_set_title(dialog, lang_get_string("hotkey", "Select Hotkey Commands"));
    clv_hotkey_edit_set_hotkey_str(dialog, convert_hotkey_gen_str(command, app));
    std::optional<std::string> result;
    // Only the answer 0 takes the result over; any other leaves it unset. The text is fetched
    // before the dialog is destroyed.
    if (clv_dialog_run_with_toplevel(dialog, self, false) == 0) {
        result = clv_hotkey_edit_get_hotkey_str(dialog);
        // The program may span lines, but the command entry has just one.
        std::ranges::replace(*result, '\n', ' ');
    }
    gtk_widget_destroy(dialog);
    return result;
}

// The present command is split into single commands, which fill the list on the chosen side, and
// the result is joined again by the dialog. Each command that is added passes through complete(),
// with this dialog as the parent of the question.
std::optional<std::string> clv_hotkey::select_commands(const std::string &command)
{
    std::vector<list_sel_choice> choices;
    // Shift binds tighter than the bit test: with app as HOTKEY_APP_SCANTOOL this keeps the offers
    // marked TOOL or ALL.
    for (const offer &one : OFFERS)
        if (one.apps & 1u << app)
            choices.push_back({one.command, lang_get_string("hotkey", one.label)});
    GtkWidget *dialog = clv_list_sel_new(std::move(choices));
    clv_dialog_set_title(dialog, lang_get_string("hotkey", "Select Hotkey Commands"));
    clv_list_sel_set_list(dialog, hotkey_split_cmds(command));
    clv_list_sel_set_add(dialog, [dialog](const std::string &chosen) { return complete(dialog, chosen); });
    std::optional<std::string> result;
    if (clv_dialog_run_with_toplevel(dialog, self, false) == 0)
        result = clv_list_sel_get_str(dialog);
    gtk_widget_destroy(dialog);
    return result;
}

clv_hotkey &self_of(GtkWidget *editor) { return members<clv_hotkey>(editor); }

} // namespace

GtkWidget *clv_hotkey_new(hotkey_app app)
{
    // GLib takes a type name once per process, hence the static. The signal is made with the
    // class, so it exists before the first editor can emit it.
    static const GType type = widget_class<clv_hotkey>("ClvHotkey", GTK_TYPE_VBOX, [](GtkWidgetClass *klass) {
        g_signal_new("hotkey_changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                     g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
    });
    GtkWidget *editor = widget_new(type);
    self_of(editor).app = app;
    return editor;
}

// Replaces all rows by those of the file, without emitting "hotkey_changed".
bool clv_hotkey_load_file(GtkWidget *editor, const char *path)
{
    clv_hotkey &self = self_of(editor);
    self.clear();
    const std::optional<hotkey_file> file = hotkey_read_file(path);
    // Reading gives nothing both for a missing and for a damaged file; only the check for
    // existence tells them apart. The first gives an empty editor that can be used and saved, the
    // second one that is greyed out.
    self.readable = file || !clv_exists(path);
    gtk_widget_set_sensitive(editor, self.readable);
    for (const hotkey_key &key : file.value_or(hotkey_file()).keys)
        self.add(key);
    return self.readable;
}

int clv_hotkey_write_file(GtkWidget *editor, const char *path)
{
    return self_of(editor).readable ? hotkey_write_file(clv_hotkey_get(editor), path) : int{REPLACE_OK};
}

// Collects the hotkeys in the order of the rows. It reads the widgets, so it also holds what is
// not saved yet.
hotkey_file clv_hotkey_get(GtkWidget *editor)
{
    const clv_hotkey &self = self_of(editor);
    hotkey_file file;
    file.app = self.app;
    for (const auto &row : self.rows) {
        const char *command = gtk_entry_get_text(GTK_ENTRY(row->command));
        if (!*command)
            continue; // that is how one is removed
        hotkey_key key;
        key.key_value = row->key_value;
        key.state = row->state;
        key.command = command;
        key.button_text = gtk_entry_get_text(GTK_ENTRY(row->button_text));
        key.remote_id = row->remote_id.empty() // as the file is read
                            ? hotkey_gen_remote_ctrl_id(self.app, row->state, row->key_value)
                            : row->remote_id;
        file.keys.push_back(std::move(key));
    }
    return file;
}

void clv_hotkey_set_hotkey_str(GtkWidget *editor, std::string command)
{
    // An entry shows one line, so a recorded program is joined with spaces: "pause;\nrepeat;"
    // becomes "pause; repeat;".
    for (char &c : command)
        if (c == '\r' || c == '\n')
            c = ' ';
    hotkey_key key;
    key.command = std::move(command);
    // The focus goes to the key field, where the next key pressed is taken by press(). add() is
    // silent, hence the explicit signal after it.
    gtk_widget_grab_focus(self_of(editor).add(key).key);
    self_of(editor).changed();
}
