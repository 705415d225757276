/*
 * Shows and edits a tree of hotkeys in three lists side by side: pages, the buttons of the current
 * page, and the commands of the current button. The tree holds the data and the current page and
 * button; the lists ask it for their rows through functions. A choice in one list stores the focus
 * and refreshes the lists that depend on it. An edit changes the tree first, then shows it, then
 * emits "changed", so that listeners find the new state. The functions at the end are the way in
 * for the dialogs, including learning a key or MIDI message.
 */
#include "hotkeys/clv_hotkey_list.h"

#include "config/global_prop.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_dialog.h"
#include "dialog/clv_status_line.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/table_menu.h"
#include "foundation/lang.h"
#include "hotkeys/hotkey_db.h"
#include "hotkeys/hotkey_keys.h"
#include "hotkeys/hotkey_message.h"
#include "hotkeys/name_dialogs.h"
#include "hotkeys/order_list.h"
#include "hotkeys/signal_hotkey.h"
#include "platform/gui_call.h"
#include "script/button_id.h"

#include <algorithm>
#include <utility>

namespace
{

// ---- what a side bar can hold beside buttons ----

std::string widget_script(const char *element, const char *attributes, size_t indent)
{
    const std::string outer(indent, ' '), inner(indent + 2, ' ');
    std::string text = outer + "item " + element + " {\n";
    // Puts each attribute on a line of its own. In `add = "box"; expand = 1;` the first semicolon
    // is at 11, so 12 characters are copied and 13 dropped, the blank included. Each attribute has
    // to end with a semicolon, as the search depends on it.
    for (std::string_view rest = attributes; !rest.empty();) {
        const size_t end = rest.find(';');
        text += inner + std::string(rest.substr(0, end + 1)) + "\n";
        // The last semicolon has no blank behind it, so end + 2 would be one more than what is
        // left; the minimum lets the loop end on an empty rest.
        rest.remove_prefix(std::min(end + 2, rest.size()));
    }
    return text + outer + "}  /* " + element + " */\n";
}

std::vector<widget_choice> page_widgets()
{
    constexpr char FILLS[] = "add = \"box\"; homogeneous = 0; expand = 1; fill = 1;";
    return {{"Image List", widget_script("img_list", FILLS, 12)},
            {"DebugMsg", widget_script("dbg", FILLS, 12)}};
}

std::vector<widget_choice> button_widgets()
{
    constexpr struct {
        // What stands in `more` is put behind the common attributes and must begin with a blank:
        // widget_script drops one character after each semicolon and would otherwise eat the first
        // letter.
        const char *name, *element, *more;
    } WIDGETS[] = {
        {"Mask Combo", "mask_combo", ""},
        {"Template Combo", "templ_combo", ""},
        {"Scanner Combo", "scanner_combo", ""},
        {"Image Select", "img_select", " height = 640;"},
        {"User Format Combo", "user_format_combo", ""},
        {"Image Manager Debug", "img_mng_dbg", ""},
        {"Viewer Debug", "view_dbg", ""},
    };
    const std::string place = "add = \"box\"; homogeneous = 0; expand = 0;";
    std::vector<widget_choice> all = {{lang_get_string("widget-select", "Separator"),
                                       widget_script("frame", (place + " height = 20;").c_str(), 16)}};
    for (const auto &one : WIDGETS)
        all.push_back({one.name, widget_script(one.element, (place + one.more).c_str(), 16)});
    return all;
}

// ---- the widget ----

enum part { NONE, PAGES, BUTTONS, COMMANDS };

struct clv_hotkey_list {
    explicit clv_hotkey_list(GtkWidget *self);

    GtkWidget *const self;
    // The focus in the tree and in each page says what is current, so every page remembers its own
    // button. The current command is not stored here; it is only the selection of the command
    // list.
    hotkey_src src;
    // Searched by may_learn for bindings that are already taken, and neither shown nor edited.
    std::vector<hotkey_src> others;
    std::vector<signal_description> signals;
    std::vector<int> levels; // of the commands shown
    part focused = NONE;     // what had the focus last
    order_list pages, buttons, commands;
    GtkWidget *places = gtk_hbox_new(FALSE, 4); // of the pages and the buttons

    hotkey_page *page();      // the selected one; null: none
    hotkey_button *button();  // that of the selected page
    hotkey_page *need_page(); // makes one if there is none
    std::vector<hotkey_cmd> *need_commands();

    void pack(GtkWidget *box, order_list &list, part its, const char *add_label, std::function<void()> add);
    void show();
    void show_buttons();
    void show_commands(int selected = -1);
    void changed();
    void rename(hotkey_element &element, const std::string &name);

    void add_page(bool append, bool is_widget);
    void add_button(bool append, bool is_widget);
    void add_command(hotkey_cmd command, bool append);
    void remove(part what);
    void edit_message();
    void fill_element_menu(GtkMenuShell *menu, part what);
    void fill_command_menu(GtkMenuShell *menu);
    bool is_widget();
    bool refuse();

    void tell(int type, const std::string &text) const;
    bool may_learn(const std::string &name) const;

    const signal_description *find_signal(const hotkey_cmd &command) const;
    std::string command_text(int row);
    void add_group_column(std::vector<order_column> &columns,
                          const std::function<hotkey_element &(int row)> &element);
    std::vector<order_column> page_columns();
    std::vector<order_column> button_columns();
    std::vector<order_column> command_columns();
};

clv_hotkey_list &self_of(GtkWidget *list) { return members<clv_hotkey_list>(list); }

size_t at(int row) { return static_cast<size_t>(row); }

template <class List>
auto *element_at(List &list, int row)
{
    // A focus can be used unchecked through this: of three rows, 2 gives the last one, while -1
    // and 3 give null. The pointer is good only until the vector grows, shrinks or is replaced.
    return row < 0 || at(row) >= list.size() ? nullptr : &list[at(row)];
}

// How keys and devices press it, for one narrow column.
std::string binding_text(const hotkey_element &element)
{
    // A key value or a MIDI status of 0 means that nothing is bound, so a label that is still
    // there is not shown then.
    return hotkey_labels_text({element.key_value == 0 ? "" : element.key_label,
                               element.midi.status == 0 ? "" : midi_gen_label(element.midi)});
}

template <class List>
void permute(List &list, int &focus, const std::vector<int> &rows)
{
    // rows[i] is the old place of what now stands at i. With rows {2, 0, 1}, the list a, b, c
    // becomes c, a, b, and a focus of 0 moves to 1. Each old place must occur exactly once, or
    // elements would be lost or moved from twice. A focus that is not found becomes the number of
    // rows, for which element_at gives null.
    List moved;
    for (int row : rows)
        moved.push_back(std::move(list[at(row)]));
    list = std::move(moved);
    focus = static_cast<int>(std::ranges::find(rows, focus) - rows.begin());
}

// For developers: in which group the name of a page or button is translated.
void clv_hotkey_list::add_group_column(std::vector<order_column> &columns,
                                       const std::function<hotkey_element &(int row)> &element)
{
    // The columns are built once, in the constructor, so the flag counts as it stands when the
    // widget is created.
    if (!global_prop.debug_flags)
        return;
    const auto change = [this, element](int row, const std::string &group) {
        // The new group is written in any case, but only one that differs from the old is
        // reported.
        if (std::exchange(element(row).language_group, group) != group)
            changed();
    };
    columns.push_back({lang_get_string("signal-edit", "Language group"),
                       80,
                       [element](int row) { return element(row).language_group; },
                       {},
                       change,
                       false,
                       true});
}

std::vector<order_column> clv_hotkey_list::page_columns()
{
    // Elements are looked up by row at each call rather than kept, since the vectors move their
    // contents when something is inserted and clv_hotkey_list_set replaces the whole tree.
    const auto element = [this](int row) -> hotkey_element & { return src.pages[at(row)]; };
    std::vector<order_column> columns = {
        {lang_get_string("signal-edit", "Page name"),
         120,
         [element](int row) { return element(row).language_text; },
         {},
         [this, element](int row, const std::string &text) { rename(element(row), text); },
         true}};
    add_group_column(columns, element);
    return columns;
}

std::vector<order_column> clv_hotkey_list::button_columns()
{
    // page() may be used without a check here, because the button list has no rows as long as
    // there is no page.
    const auto element = [this](int row) -> hotkey_element & { return page()->buttons[at(row)]; };
    std::vector<order_column> columns = {
        {lang_get_string("signal-edit", "Hotkey name"),
         130,
         [element](int row) { return element(row).language_text; },
         {},
         [this, element](int row, const std::string &text) { rename(element(row), text); },
         true},
        {lang_get_string("signal-edit", "Hotkey"), 100,
         [element](int row) { return binding_text(element(row)); }}};
    add_group_column(columns, element);
    return columns;
}

std::vector<order_column> clv_hotkey_list::command_columns()
{
    const auto command = [this](int row) -> const hotkey_cmd & { return button()->commands[at(row)]; };
    std::vector<order_column> columns = {
        {lang_get_string("signal-edit", "Function"),
         190,
         [this](int row) { return command_text(row); },
         [this, command](int row) -> GdkPixbuf * {
             const signal_description *signal = find_signal(command(row));
             return signal && !signal->icon.empty() ? icon_get_pixbuf(signal->icon.c_str()) : nullptr;
         },
         {},
         true},
        {lang_get_string("signal-edit", "Msg"), 80, [command](int row) {
             // The readable form of the message comes first; it is empty when it would be the same
             // as the argument, as edit_message leaves it.
             const hotkey_cmd &its = command(row);
             return its.msg_translated.empty() ? its.argument : its.msg_translated;
         }}};
    if (global_prop.debug_flags)
        columns.push_back({lang_get_string("signal-edit", "Signal"),
                           160,
                           [command](int row) { return command(row).command; },
                           {},
                           {},
                           false,
                           true});
    return columns;
}

// The functions given to the lists capture this and read the tree later, so `src` and `levels` are
// declared before the lists and exist by then.
clv_hotkey_list::clv_hotkey_list(GtkWidget *widget)
    : self(widget),
      pages([this] { return static_cast<int>(src.pages.size()); }, page_columns()),
      buttons([this] { return page() ? static_cast<int>(page()->buttons.size()) : 0; }, button_columns()),
      commands(
          [this] {
              // A command can be inserted or erased before show_commands has computed the levels
              // anew. The smaller count keeps command_text from reading past the end of either
              // vector in between.
              return button() ? static_cast<int>(std::min(levels.size(), button()->commands.size())) : 0;
          },
          command_columns())
{
    GtkWidget *row = gtk_hbox_new(FALSE, 4), *page_place = gtk_vbox_new(FALSE, 4),
              *button_place = gtk_vbox_new(FALSE, 4), *command_place = gtk_vbox_new(FALSE, 4);
    pack(page_place, pages, PAGES, lang_get_string("hotkey", "Append Page"),
         [this] { add_page(true, false); });
    pack(button_place, buttons, BUTTONS, lang_get_string("hotkey", "Append Key"),
         [this] { add_button(true, false); });
    pack(command_place, commands, COMMANDS, nullptr, {});
    gtk_box_pack_start(GTK_BOX(places), page_place, FALSE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(places), button_place, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), places, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), command_place, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self), row, TRUE, TRUE, 0);

    pages.chosen = [this] {
        // A name still being typed belongs to the page that is being left. It has to be kept
        // before the focus moves, because the column finds its element through page() and would
        // then rename a button of the new page.
        buttons.keep_typed();
        src.focus = pages.selected();
        show_buttons();
    };
    buttons.chosen = [this] {
        if (hotkey_page *its = page())
            its->focus = buttons.selected();
        show_commands();
    };
    pages.reordered = [this](const std::vector<int> &rows) {
        permute(src.pages, src.focus, rows);
        changed();
    };
    buttons.reordered = [this](const std::vector<int> &rows) {
        permute(page()->buttons, page()->focus, rows);
        changed();
    };
    commands.reordered = [this](const std::vector<int> &rows) {
        // Commands have no stored focus that would have to move along, so permute gets a variable
        // that is thrown away.
        int none = 0;
        permute(button()->commands, none, rows);
        // The indentation depends on which block commands stand before a row, so a new order needs
        // new levels.
        levels = signal_hotkey_get_levels(button()->commands);
        changed();
    };
    on_signal(commands.view(), "row-activated", [this] { edit_message(); });
    on_table_menu(pages.view(), [this](GtkMenuShell *menu) { fill_element_menu(menu, PAGES); });
    on_table_menu(buttons.view(), [this](GtkMenuShell *menu) { fill_element_menu(menu, BUTTONS); });
    on_table_menu(commands.view(), [this](GtkMenuShell *menu) { fill_command_menu(menu); });
}

void clv_hotkey_list::pack(GtkWidget *box, order_list &list, part its, const char *add_label,
                           std::function<void()> add)
{
    gtk_box_pack_start(GTK_BOX(box), list.scrolled, TRUE, TRUE, 0);
    list.remove = [this, its] { remove(its); };
    on_event(list.view(), "focus-in-event", [this, its](GdkEvent *) {
        // Remembered even after the focus has left for a button of the dialog, so that
        // clv_hotkey_list_remove_main still knows which list is meant. Returning false lets GTK
        // handle the event as usual.
        focused = its;
        return false;
    });
    if (add_label)
        clv_box_add_button(box, add_label, nullptr, std::move(add));
}

// ---- what is selected ----

hotkey_page *clv_hotkey_list::page() { return element_at(src.pages, src.focus); }

hotkey_button *clv_hotkey_list::button()
{
    // A button exists only within the current page, so without a page there is none, whatever was
    // chosen before.
    hotkey_page *its = page();
    return its ? element_at(its->buttons, its->focus) : nullptr;
}

template <class Element>
Element element_new(const char *name)
{
    Element element;
    element.language_group = "user-view";
    element.language_text = name;
    element.remote_id = kvn_script_gen_button_id("np");
    return element;
}

hotkey_page *clv_hotkey_list::need_page()
{
    // The new page becomes the current one, so page() cannot give null at the end.
    if (!page()) {
        src.pages.push_back(element_new<hotkey_page>("page-name"));
        src.focus = static_cast<int>(src.pages.size()) - 1;
    }
    return page();
}

std::vector<hotkey_cmd> *clv_hotkey_list::need_commands()
{
    // Asked first, so that nothing is created when a widget is selected; callers get null and have
    // to stop. Otherwise a missing page and button are made, and a command can be added even to an
    // empty tree.
    if (refuse())
        return nullptr;
    hotkey_page *its = need_page();
    if (!button()) {
        its->buttons.push_back(element_new<hotkey_button>("hotkey-name"));
        its->focus = static_cast<int>(its->buttons.size()) - 1;
        show();
    }
    return &button()->commands;
}

// A widget stands there: it has no buttons or commands.
bool clv_hotkey_list::is_widget()
{
    const auto is = [](const hotkey_element *one) { return one && one->typ == hotkey_element::WIDGET; };
    return is(page()) || is(button());
}

bool clv_hotkey_list::refuse()
{
    // Test and message in one: true means that the user has been told and the caller should leave
    // the tree alone.
    if (!is_widget())
        return false;
    clv_status_msg(self, icon_get("dlg_info"), lang_get_string("hotkey-list", "Cant't add to widget"));
    return true;
}

// ---- showing ----

void clv_hotkey_list::show()
{
    // Repairs a focus that points at no page, as after loading: the first page is taken, or -1 if
    // there is none. From here the refresh runs on through the buttons to the commands.
    if (!page())
        src.focus = src.pages.empty() ? -1 : 0;
    pages.show(src.focus);
    show_buttons();
}

void clv_hotkey_list::show_buttons()
{
    hotkey_page *its = page();
    if (its && !button())
        its->focus = its->buttons.empty() ? -1 : 0;
    buttons.show(its ? its->focus : -1);
    show_commands();
}

void clv_hotkey_list::show_commands(int selected)
{
    const hotkey_button *its = button();
    // The levels must be ready before the list is shown, as its row count and the indentation are
    // taken from them.
    levels = its ? signal_hotkey_get_levels(its->commands) : std::vector<int>();
    commands.show(selected);
    // Wipes the previous message. As every refresh ends up here, a method that has something to
    // say must call tell after showing, not before.
    tell(LINE_DEFAULT, "");
    g_signal_emit_by_name(self, "label-changed");
}

void clv_hotkey_list::changed() { g_signal_emit_by_name(self, "changed"); }

void clv_hotkey_list::tell(int type, const std::string &text) const
{
    // The list can also stand in a window that is not one of these dialogs; the message is dropped
    // then.
    GtkWidget *dialog = gtk_widget_get_toplevel(self);
    if (CLV_IS_DIALOG(dialog))
        clv_dialog_set_status_line(dialog, type, text.c_str());
}

const signal_description *clv_hotkey_list::find_signal(const hotkey_cmd &command) const
{
    const auto found = std::ranges::find(signals, command.command, &signal_description::name);
    // The type decides as well as the name, so a block command that is called like a signal gets
    // null. The pointer leads into `signals` and is void once clv_hotkey_list_set_signals replaces
    // them.
    return command.typ != CMD_SIGNAL || found == signals.end() ? nullptr : &*found;
}

std::string clv_hotkey_list::command_text(int row)
{
    const hotkey_cmd &command = button()->commands[at(row)];
    const signal_description *signal = find_signal(command);
    const char *label = hotkey_cmd_label(command.typ);
    // Four blanks for each level, up to 16 levels: level 2 gives 8 blanks, level 20 gives 64. The
    // text is that of the signal if it is known, else the fixed label of the command type, else
    // the raw command.
    return std::string(at(std::min(levels[at(row)], 16)) * 4, ' ') + (signal  ? signal_button_text(*signal)
                                                                      : label ? label
                                                                              : command.command);
}

// ---- changing ----

void clv_hotkey_list::rename(hotkey_element &element, const std::string &name)
{
    // An empty name is refused and the old one stays. The same name again is no change and emits
    // nothing.
    if (name.empty() || std::exchange(element.language_text, name) == name)
        return;
    changed();
    g_signal_emit_by_name(self, "label-changed");
}

// The place before the selected element, or the end.
int place_of(int selected, size_t count, bool append)
{
    // Of three elements with 1 selected, inserting gives 1 and appending gives 3; with nothing
    // selected both give 3.
    return append || selected < 0 ? static_cast<int>(count) : selected;
}

template <class Element>
bool choose_widget(GtkWidget *self, const std::vector<widget_choice> &widgets, Element &element)
{
    // Null means that the user chose nothing; the element is then untouched and the caller gives
    // it up.
    const widget_choice *chosen = clv_widget_select(self, widgets);
    if (!chosen)
        return false;
    element.typ = hotkey_element::WIDGET;
    element.language_text = element.widget_name = chosen->name;
    element.widget_str = chosen->script;
    return true;
}

void clv_hotkey_list::add_page(bool append, bool is_widget)
{
    hotkey_page added = element_new<hotkey_page>("page-name");
    // The choice is made before the tree is touched, so cancelling leaves no trace.
    if (is_widget && !choose_widget(self, page_widgets(), added))
        return;
    src.focus = place_of(src.focus, src.pages.size(), append);
    src.pages.insert(src.pages.begin() + src.focus, std::move(added));
    show();
    changed();
    // The new row has to be shown before its name can be edited in place. A widget already has its
    // name from the choice.
    if (!is_widget)
        pages.edit(src.focus);
}

void clv_hotkey_list::add_button(bool append, bool is_widget)
{
    hotkey_button added = element_new<hotkey_button>("hotkey-name");
    // Only the page counts here, not the selected button: another button may well be added beside
    // a widget.
    if (hotkey_page *its = page(); its && its->typ == hotkey_element::WIDGET) {
        refuse();
        return;
    }
    if (is_widget && !choose_widget(self, button_widgets(), added))
        return;
    // A missing page is made only now, after the choice, so that a cancelled one does not leave an
    // empty page behind.
    hotkey_page *its = need_page();
    its->focus = place_of(its->focus, its->buttons.size(), append);
    its->buttons.insert(its->buttons.begin() + its->focus, std::move(added));
    show();
    changed();
    if (!is_widget)
        buttons.edit(its->focus);
}

void clv_hotkey_list::add_command(hotkey_cmd command, bool append)
{
    std::vector<hotkey_cmd> *all = need_commands();
    if (!all)
        return;
    // With A, B, C and B selected, inserting X gives A, X, B, C and selects row 2, which is still
    // B. Y then goes to place 2 and gives A, X, Y, B, C, so a series of commands keeps its order.
    const int selected = commands.selected(), place = place_of(selected, all->size(), append);
    all->insert(all->begin() + place, std::move(command));
    show_commands(append || selected < 0 ? place : selected + 1); // the next one is inserted behind this one
    changed();
}

void clv_hotkey_list::remove(part what)
{
    const auto erase = [](auto &list, int row) {
        const bool is_there = element_at(list, row) != nullptr;
        if (is_there)
            list.erase(list.begin() + row);
        return is_there;
    };
    // The next one is selected, or the last.
    const auto next = [](const auto &list, int row) {
        // After the last of three rows is removed, row 2 becomes 1. After the only row is removed,
        // 0 becomes -1, which selects nothing.
        return std::min(row, static_cast<int>(list.size()) - 1);
    };
    // The conditions themselves erase. If there is nothing to erase, or no list has had the focus
    // yet, the chain ends in the return and no change is reported.
    if (what == PAGES && erase(src.pages, src.focus)) {
        src.focus = next(src.pages, src.focus);
        show();
    } else if (what == BUTTONS && page() && erase(page()->buttons, page()->focus)) {
        page()->focus = next(page()->buttons, page()->focus);
        show_buttons();
    } else if (const int row = commands.selected();
               what == COMMANDS && button() && erase(button()->commands, row)) {
        show_commands(next(button()->commands, row));
    } else {
        return;
    }
    changed();
}

void clv_hotkey_list::edit_message()
{
    const int row = commands.selected();
    const hotkey_cmd *command = button() ? element_at(button()->commands, row) : nullptr;
    if (!command)
        return;
    // A copy, because the tree may change while the dialog is open and a pointer into it would
    // then lead nowhere.
    const hotkey_cmd asked = *command;
    const auto message = hotkey_message_edit({self, asked, find_signal(asked)});
    // The window was free to change meanwhile: only the command that was asked about gets its message.
    hotkey_cmd *now = button() ? element_at(button()->commands, row) : nullptr;
    if (!message || !now || now->command != asked.command)
        return;
    now->argument = message->text;
    // Kept only where it differs from the message itself; the column falls back to the argument
    // when it is empty.
    now->msg_translated = message->shown == message->text ? "" : message->shown;
    show_commands(row);
    changed();
    gtk_widget_grab_focus(GTK_WIDGET(commands.view()));
}

// ---- menus ----

void add_entry(GtkMenuShell *menu, const char *label, std::function<void()> act)
{
    GtkWidget *entry = gtk_menu_item_new_with_label(label);
    on_signal(entry, "activate", std::move(act));
    gtk_menu_shell_append(menu, entry);
}

void add_separator(GtkMenuShell *menu) { gtk_menu_shell_append(menu, gtk_separator_menu_item_new()); }

void clv_hotkey_list::fill_element_menu(GtkMenuShell *menu, part what)
{
    const bool is_page = what == PAGES;
    // Only a widget as page stops the menu of the buttons; the menu of the pages still opens, so
    // that the widget can be removed. The message is posted, so it comes after this handler has
    // returned, and not at all if the list is gone by then.
    if (!is_page && page() && page()->typ == hotkey_element::WIDGET)
        return gui_post(unless_gone(self, [this] { refuse(); })); // no menu opens
    const auto add = [this, is_page](bool append, bool is_widget) {
        // Nothing is looked up before the entry is activated, so the place is that of the
        // selection at that moment.
        return [=, this] { is_page ? add_page(append, is_widget) : add_button(append, is_widget); };
    };
    const auto clear = [this, is_page](auto change) {
        return [=, this] {
            // Both kinds share the base hotkey_element, but the conditional needs one common type,
            // hence the cast of the first.
            hotkey_element *element = is_page ? static_cast<hotkey_element *>(page()) : button();
            if (!element)
                return;
            change(*element);
            is_page ? show() : show_buttons();
            changed();
        };
    };
    add_entry(menu, lang_get_string("common", "Remove"), [this, what] { remove(what); });
    add_separator(menu);
    add_entry(menu,
              is_page ? lang_get_string("hotkey", "Insert Page") : lang_get_string("hotkey", "Insert Key"),
              add(false, false));
    add_entry(menu,
              is_page ? lang_get_string("hotkey", "Append Page") : lang_get_string("hotkey", "Append Key"),
              add(true, false));
    add_separator(menu);
    add_entry(menu, lang_get_string("hotkey", "Insert Widget"), add(false, true));
    add_entry(menu, lang_get_string("hotkey", "Append Widget"), add(true, true));
    add_separator(menu);
    add_entry(menu, lang_get_string("hotkey", "Clear Key hotkey"), clear([](hotkey_element &element) {
                  element.key_value = 0;
                  element.key_state = 0;
                  element.key_label.clear();
              }));
    add_entry(menu, lang_get_string("hotkey", "Clear Midi hotkey"),
              clear([](hotkey_element &element) { element.midi = {}; }));
}

void clv_hotkey_list::fill_command_menu(GtkMenuShell *menu)
{
    if (is_widget())
        return gui_post(unless_gone(self, [this] { refuse(); }));
    add_entry(menu, lang_get_string("common", "Remove"), [this] { remove(COMMANDS); });
    add_separator(menu);
    const auto add_block = [this, menu](const char *label, hotkey_cmd command) {
        // The command is held by value: Duplicate inserts the row as it was when the menu opened,
        // even if the tree has changed since. It goes before the selected row, or to the end if
        // there is none.
        add_entry(menu, label, [this, command] { add_command(command, false); });
    };
    add_block(lang_get_string("hotkey", "Insert Try"), {CMD_TRY, "try", ""});
    add_block(lang_get_string("hotkey", "Insert Catch"), {CMD_CATCH, "catch", ""});
    add_block(lang_get_string("hotkey", "Insert Repeat"), {CMD_REPEAT, "repeat", ""});
    add_block(lang_get_string("hotkey", "Insert Until"), {CMD_UNTIL, "until", "2"});
    // Without a selected command the menu ends after the blocks, as there is nothing to duplicate
    // or edit.
    const hotkey_cmd *command = button() ? element_at(button()->commands, commands.selected()) : nullptr;
    if (!command)
        return;
    add_separator(menu);
    add_block(lang_get_string("hotkey", "Duplicate"), *command);
    if (hotkey_message_editable({self, *command, find_signal(*command)})) {
        add_separator(menu);
        add_entry(menu, lang_get_string("common", "Edit"), [this] { edit_message(); });
    }
}

// ---- learning ----

// Where the tree binds it: "page -> button".
std::optional<std::string> name_in(const hotkey_src &src, const std::string &binding)
{
    // A page can carry a binding too and is then named alone. The key is compared only if one is
    // set, so that an unbound element does not match through the name of key 0.
    const auto has = [&](const hotkey_element &element) {
        return hotkey_db_midi_name(element.midi) == binding ||
               (element.key_value != 0 &&
                hotkey_db_key_name(element.key_value, element.key_state) == binding);
    };
    for (const hotkey_page &page : src.pages) {
        if (has(page))
            return page.language_text;
        for (const hotkey_button &button : page.buttons)
            if (has(button))
                return page.language_text + " -> " + button.language_text;
    }
    return {};
}

bool clv_hotkey_list::may_learn(const std::string &name) const
{
    // The own tree is searched first, then the others until one has the binding. True means that
    // it is free; otherwise the status line says where it is used.
    std::optional<std::string> bound = name_in(src, name);
    for (const hotkey_src &other : others)
        if (!bound)
            bound = name_in(other, name);
    if (bound)
        tell(LINE_INFO, lang_get_string("hotkey-edit", "Hotkey already defined") + (": " + *bound));
    return !bound;
}

} // namespace

GtkWidget *clv_hotkey_list_new()
{
    // Static, because a GType may be registered only once under its name. The two signals belong
    // to the class: "changed" reports an edit of the tree, "label-changed" a refresh of the
    // selection or a new name.
    static const GType type =
        widget_class<clv_hotkey_list>("ClvHotkeyList", GTK_TYPE_VBOX, [](GtkWidgetClass *klass) {
            for (const char *name : {"changed", "label-changed"})
                g_signal_new(name, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_LAST, 0, nullptr, nullptr,
                             g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return widget_new(type);
}

void clv_hotkey_list_show_commands_only(GtkWidget *list)
{
    // Hiding alone would not last: a later gtk_widget_show_all on the window would bring the lists
    // back.
    gtk_widget_set_no_show_all(self_of(list).places, TRUE);
    gtk_widget_hide(self_of(list).places);
}

void clv_hotkey_list_set_signals(GtkWidget *list, std::vector<signal_description> signals)
{
    self_of(list).signals = std::move(signals);
    // The text and icon functions look the signals up by name, so drawing again is enough and the
    // selection stays.
    gtk_widget_queue_draw(list);
}

void clv_hotkey_list_set(GtkWidget *list, hotkey_src src)
{
    // Fills in labels for keys that come without one, while a label that is there is kept. Setting
    // the tree does not emit "changed", since it is not an edit.
    const auto name_key = [](hotkey_element &element) {
        if (element.key_value != 0 && element.key_label.empty())
            element.key_label =
                hotkey_gen_key_label(element.key_state, static_cast<unsigned>(element.key_value));
    };
    for (hotkey_page &page : src.pages) {
        name_key(page);
        std::ranges::for_each(page.buttons, name_key);
    }
    self_of(list).src = std::move(src);
    self_of(list).show();
}

// This is the live tree, not a copy: later edits show through the reference.
const hotkey_src &clv_hotkey_list_get(GtkWidget *list) { return self_of(list).src; }

void clv_hotkey_list_set_others(GtkWidget *list, std::vector<hotkey_src> others)
{
    self_of(list).others = std::move(others);
}

std::string clv_hotkey_list_get_label(GtkWidget *list)
{
    clv_hotkey_list &self = self_of(list);
    const hotkey_page *page = self.page();
    const hotkey_button *button = self.button();
    return page ? page->language_text + (button ? " -> " + button->language_text : "") : "";
}

const std::vector<hotkey_cmd> &clv_hotkey_list_get_commands(GtkWidget *list)
{
    // Gives the returned reference something to refer to when no button is selected.
    static const std::vector<hotkey_cmd> none;
    const hotkey_button *button = self_of(list).button();
    return button ? button->commands : none;
}

void clv_hotkey_list_set_commands(GtkWidget *list, std::vector<hotkey_cmd> commands)
{
    clv_hotkey_list &self = self_of(list);
    // If a widget is selected, the commands are dropped and the status line says so. Even an empty
    // list creates the page and button if they are missing.
    if (std::vector<hotkey_cmd> *its = self.need_commands()) {
        *its = std::move(commands);
        self.show_commands();
        self.changed();
    }
}

void clv_hotkey_list_insert(GtkWidget *list, hotkey_cmd command)
{
    self_of(list).add_command(std::move(command), false);
}

void clv_hotkey_list_append(GtkWidget *list, hotkey_cmd command)
{
    self_of(list).add_command(std::move(command), true);
}

void clv_hotkey_list_remove_main(GtkWidget *list) { self_of(list).remove(self_of(list).focused); }

bool clv_hotkey_list_set_key(GtkWidget *list, const GdkEventKey &key)
{
    clv_hotkey_list &self = self_of(list);
    hotkey_button *button = self.button();
    // False leaves the key to the caller. Everything below returns true, even if nothing is
    // learned, so the key counts as used up.
    if (if_gdk_key_reserved(key.keyval) || key.is_modifier)
        return false;
    const unsigned state = hotkey_get_state(key);
    const int value = static_cast<int>(key.keyval);
    // The button's own key is sorted out before may_learn, which searches this button too and
    // would report it as already defined.
    if (!button || (button->key_value == value && button->key_state == state) ||
        !self.may_learn(hotkey_db_key_name(value, state)))
        return true;
    button->key_value = value;
    button->key_state = state;
    button->key_label = hotkey_gen_key_label(state, key.keyval);
    // Shows the new label but also clears the status line and the command selection, so the
    // message comes after it.
    self.show_buttons();
    self.tell(LINE_READY, button->key_label + " -> " + button->language_text);
    self.changed();
    return true;
}

void clv_hotkey_list_set_midi(GtkWidget *list, const midi_message &message)
{
    clv_hotkey_list &self = self_of(list);
    hotkey_button *button = self.button();
    const std::string name = hotkey_db_midi_name(message);
    // The same order as for keys, but compared by name: messages with equal names count as one
    // binding. One without a name cannot be bound and is ignored.
    if (!button || name.empty() || hotkey_db_midi_name(button->midi) == name || !self.may_learn(name))
        return;
    button->midi = message;
    self.show_buttons();
    self.tell(LINE_READY, hotkey_labels_text({"", midi_gen_label(message)}) + " -> " + button->language_text);
    self.changed();
}
