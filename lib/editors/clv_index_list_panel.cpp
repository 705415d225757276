/*
 * Builds a GTK box with a searchable table of index variables and, below it, an optional field for
 * typed text or a folder. The owner sets masks and policy first and then hands in the list: fill()
 * copies the rows that is_listed() lets through, and they are not filtered again until the next
 * list. Double click, Return and the context menu emit signals without arguments. The owner
 * answers with clv_index_list_get_entry, which makes a new entry from the selected row or else
 * from the typed text. A selected row wins, so typing in the field clears the selection.
 */
#include "editors/clv_index_list_panel.h"

#include "dialog/entry_text.h"
#include "dialog/file_sel.h"
#include "dialog/search_table.h"
#include "dialog/table_menu.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"

#include <algorithm>
#include <map>

namespace
{

// Positions in the vector that columns() returns. VARIABLE and ESCAPE serve as column numbers for
// sorting and hiding, so moving a column there needs the same change here.
enum { TYPE, LABEL, VARIABLE, ESCAPE };

struct clv_index_list_panel {
    explicit clv_index_list_panel(GtkWidget *self);
    std::vector<record_column<clv_index_entry>> columns();
    GtkCellRenderer *escape_cell_new();
    std::string escape_of(const clv_index_entry &entry) const;
    void add_literal();
    void fill_menu(GtkMenuShell *menu) const;
    void fill();
    void apply_policy() const;
    bool is_listed(const clv_index_entry &entry) const;

    GtkWidget *self;
    // Built before `escapes`, and columns() runs for it: the callbacks made there read `escapes`
    // and may only be called once the constructor's body is reached.
    record_table<clv_index_entry> table;
    std::map<std::string, std::string> escapes; // chosen for a variable
    // Below the table, for what is no variable.
    GtkWidget *literal_frame, *caption, *literal, *browse;

    std::shared_ptr<const clv_index_list> list;
    int policy = 0;
    // With `wise` at 0 no row passes is_listed(); with `wise_rem` at 0 none is held back.
    unsigned wise = 0, wise_rem = 0;
    std::string ignored; // the func of a variable that is not listed
};

// ---- what the columns show ----

const char *text_of(std::initializer_list<const char *> texts, int value)
{
    // A value below 0 or past the end gives an empty text. The list itself dies with the call, but
    // what is returned is one of the pointers in it, not a pointer into it.
    return value >= 0 && static_cast<size_t>(value) < texts.size() ? texts.begin()[value] : "";
}

const char *type_text(const clv_index_entry &entry)
{
    // The place in the list is the value of index_typ: 4 gives "Job", 6 gives nothing. The order
    // must stay that of the values.
    return text_of({lang_get_string("index-list", "None"), lang_get_string("index-list", "System"),
                    lang_get_string("index-list", "User"), lang_get_string("index-list", "Built-in"),
                    lang_get_string("index-list", "Job"), lang_get_string("index-list", "Page")},
                   entry.index_typ);
}

const char *data_type_text(const clv_index_entry &entry)
{
    // Chosen by place as in type_text(): 2 gives "String", 5 nothing.
    return text_of({lang_get_string("index-list", "None"), lang_get_string("index-list", "Integer"),
                    lang_get_string("index-list", "String"),
                    lang_get_string("index-list", "Integer function"),
                    lang_get_string("index-list", "String function")},
                   entry.data_typ);
}

// Variables of the program have no label.
std::string label_or_explanation(const clv_index_entry &entry)
{
    return entry.prompt.empty() ? entry.help : entry.prompt;
}

const char *storage_class_text(const clv_index_entry &entry)
{
    return text_of({lang_get_string("index-list", "None"), lang_get_string("index-list", "Persistent"),
                    lang_get_string("index-list", "Local"), lang_get_string("index-list", "Evolving")},
                   entry.storage_class);
}

const char *access_text(const clv_index_entry &entry)
{
    // The mask leaves 0, 2, 4 or 6, so the odd places are just fillers. An access of 5 becomes 4
    // and shows "ro"; 7 becomes 6 and shows "rw".
    return text_of({"", "", "wo", "", "ro", "", "rw"}, entry.access & 6); // 4: read, 2: write
}

std::string clv_index_list_panel::escape_of(const clv_index_entry &entry) const
{
    // A lookup with find() adds no empty entry for a variable that is merely drawn.
    const auto chosen = escapes.find(entry.var);
    return chosen == escapes.end() ? "" : chosen->second;
}

std::vector<record_column<clv_index_entry>> clv_index_list_panel::columns()
{
    return {{.title = lang_get_string("index-list", "Typ"), .width = 60, .text = type_text},
            {.title = lang_get_string("index-list", "Label"),
             .width = 200,
             .text = label_or_explanation,
             .expands = true},
            {.title = lang_get_string("index-list", "Variable"), .width = 120, .text = &clv_index_entry::var},
            {.title = lang_get_string("index-list", "Escape String"),
             .width = 60,
             .text = [this](const clv_index_entry &entry) { return escape_of(entry); },
             .cell = escape_cell_new(),
             .show =
                 [](GtkCellRenderer *cell, const clv_index_entry &entry) {
                     // One renderer draws the whole column, so the property is set for every row,
                     // to true or false; otherwise a row would keep what the row before it had.
                     // Only texts take an escape, numbers do not.
                     g_object_set(cell, "editable",
                                  entry.data_typ == INDEX_STRING || entry.data_typ == INDEX_STRING_FUNCTION,
                                  nullptr);
                 }},
            {.title = lang_get_string("index", "Data typ"), .width = 60, .text = data_type_text},
            {.title = lang_get_string("index", "Storage class"), .width = 60, .text = storage_class_text},
            {.title = lang_get_string("index-list", "Details"), .width = 60, .text = access_text}};
}

clv_index_list_panel::clv_index_list_panel(GtkWidget *self_)
    : self(self_),
      table(columns(), &clv_index_entry::var,
            [](const clv_index_entry &entry) { return entry.prompt + "\n" + entry.var; }),
      literal_frame(gtk_frame_new(nullptr)),
      caption(gtk_label_new(nullptr)),
      literal(gtk_entry_new()),
      browse(gtk_button_new_with_label(lang_get_string("index-list", "Browse")))
{
    // The frame gets its content before search_table_fill() places it below the table.
    add_literal();
    search_table_fill(
        self, table, lang_get_string("index-list", "Index list"),
        [this] { return table.selected() ? table.selected()->help : ""; }, literal_frame);
    table.sort_by(VARIABLE);
    on_signal(table.view(), "row-activated", [this] { g_signal_emit_by_name(self, "index-list-select"); });
    on_table_menu(table.view(), [this](GtkMenuShell *menu) { fill_menu(menu); });
    // The policy is still 0, so this hides the frame, the browse button and the escape column
    // until bits are set.
    apply_policy();
}

GtkCellRenderer *clv_index_list_panel::escape_cell_new()
{
    GtkListStore *choices = gtk_list_store_new(1, G_TYPE_STRING);
    // The empty choice comes first and takes an escape back.
    for (const char *escape : {"", "xml", "htmlstr", "str", "path", "unixpath", "dospath", "excelxml"})
        gtk_list_store_insert_with_values(choices, nullptr, -1, 0, escape, -1);
    GtkCellRenderer *cell = gtk_cell_renderer_combo_new();
    g_object_set(cell, "model", choices, "text-column", 0, "has-entry", FALSE, nullptr);
    // The cell holds its own reference to the model, so the one from creation is dropped.
    g_object_unref(choices);
    // Connected by hand because it needs the arguments of "edited": the row's path and the text
    // chosen. The plus sign turns the lambda into a function pointer, as G_CALLBACK wants.
    const auto edited = +[](GtkCellRendererText *, char *path, char *escape, clv_index_list_panel *panel) {
        GtkTreePath *place = gtk_tree_path_new_from_string(path);
        GtkTreeView *view = panel->table.view(); // Return takes the row now, and does not edit again
        gtk_tree_view_set_cursor(view, place, gtk_tree_view_get_column(view, 0), FALSE);
        gtk_tree_path_free(place);
        // The cursor was moved to the edited row above, so the selected entry is the one whose
        // escape was chosen. It is stored under the variable's name, not the row, and so survives
        // sorting.
        if (const clv_index_entry *entry = panel->table.selected())
            panel->escapes[entry->var] = escape;
    };
    g_signal_connect(cell, "edited", G_CALLBACK(edited), this);
    for (const char *end : {"edited", "editing-canceled"})
        on_signal(cell, end,
                  [this] { gtk_widget_grab_focus(GTK_WIDGET(table.view())); }); // GTK leaves it nowhere
    return cell;
}

void clv_index_list_panel::add_literal()
{
    GtkWidget *row = gtk_hbox_new(FALSE, 6);
    gtk_container_set_border_width(GTK_CONTAINER(row), 4);
    gtk_box_pack_start(GTK_BOX(row), caption, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(row), literal, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(row), browse, FALSE, FALSE, 0);
    gtk_container_add(GTK_CONTAINER(literal_frame), row);
    gtk_widget_show_all(row);
    // From here on a gtk_widget_show_all() on a parent leaves these two alone, and what
    // apply_policy() has hidden stays hidden. It comes after the call above, which shows the other
    // children of the row.
    for (GtkWidget *optional : {literal_frame, browse})
        gtk_widget_set_no_show_all(optional, TRUE);

    for (const char *signal : {"notify::is-focus", "changed"})
        on_signal(literal, signal, [this] { // what is typed counts from now on
            // Both signals are needed, since the focus may come before or after the text. The
            // length check matters too: when clv_index_list_get_entry empties the field, the
            // selection stays.
            if (gtk_widget_is_focus(literal) && gtk_entry_get_text_length(GTK_ENTRY(literal)))
                gtk_tree_selection_unselect_all(table.selection());
        });
    on_signal(literal, "activate", [this] { g_signal_emit_by_name(self, "index-list-select"); });
    on_signal(browse, "clicked", [this] {
        const std::string folder = dir_sel(self, lang_get_string("index-list", "Select directory"), nullptr);
        // Without a folder the text already typed is kept.
        if (folder.empty())
            return;
        entry_set_text(literal, folder);
        // Taking the focus with a text in the field also clears the selection, so that the folder
        // is what the next entry is made of.
        gtk_widget_grab_focus(literal);
    });
}

void clv_index_list_panel::apply_policy() const
{
    // The caption names what may be given: with both bits it is "Chars/Directory". With neither it
    // reads "Chars", but the whole frame is hidden then.
    const bool chars = policy & INDEX_LIST_CHARS, directory = policy & INDEX_LIST_DIRECTORY;
    gtk_label_set_text(GTK_LABEL(caption), !directory ? lang_get_string("index-list", "Chars")
                                           : !chars   ? lang_get_string("index-list", "Directory")
                                                      : lang_get_string("index-list", "Chars/Directory"));
    gtk_widget_set_visible(browse, directory);
    gtk_widget_set_visible(literal_frame, chars || directory);
    gtk_tree_view_column_set_visible(gtk_tree_view_get_column(table.view(), ESCAPE),
                                     (policy & INDEX_LIST_ESCAPES) != 0);
}

// ---- the context menu ----

constexpr int ACTIONS = INDEX_LIST_INSERT | INDEX_LIST_APPEND | INDEX_LIST_PREPEND | INDEX_LIST_SELECT |
                        INDEX_LIST_REPLACE | INDEX_LIST_CANCEL;
// These bits are not among ACTIONS, so alone they bring up no menu.
constexpr int EDITING = INDEX_LIST_ADD | INDEX_LIST_EDIT | INDEX_LIST_DELETE;

// Serves both the menu, in this order, and the registration of the signals. No signal means a
// greyed item, no label a separator. A policy of 0x5c, for instance, gives Prepend, Insert, Append
// and Replace, and no separators, as these need one of the EDITING bits.
constexpr struct {
    int bits; // the entry is there with any of them
    const char *label, *signal;
} MENU[] = {
    {INDEX_LIST_PREPEND, "Prepend", "index-list-prepend"},
    {INDEX_LIST_INSERT, "Insert", "index-list-insert"},
    {INDEX_LIST_APPEND, "Append", "index-list-append"},
    {INDEX_LIST_REPLACE, "Replace", "index-list-replace"},
    {INDEX_LIST_SELECT, "Select", "index-list-select"},
    {EDITING, nullptr, nullptr},
    {INDEX_LIST_ADD, "Add", nullptr},
    {INDEX_LIST_EDIT, "Edit", nullptr},
    {INDEX_LIST_DELETE, "Delete", nullptr},
    {EDITING, nullptr, nullptr},
    {INDEX_LIST_CANCEL, "Cancel", "index-list-cancel"},
};

void clv_index_list_panel::fill_menu(GtkMenuShell *menu) const
{
    if (!(policy & ACTIONS))
        return;
    for (const auto &entry : MENU) {
        if (!(policy & entry.bits))
            continue;
        GtkWidget *item =
            entry.label ? gtk_menu_item_new_with_label(entry.label) : gtk_separator_menu_item_new();
        // The handler outlives this call, so it copies the widget pointer and the signal's name
        // instead of holding on to `this`.
        if (entry.signal)
            on_signal(item, "activate",
                      [self = self, signal = entry.signal] { g_signal_emit_by_name(self, signal); });
        else
            gtk_widget_set_sensitive(item, FALSE);
        gtk_menu_shell_append(menu, item);
    }
}

// ---- the rows ----

bool is_function(const clv_index_entry &entry)
{
    return entry.data_typ == INDEX_INT_FUNCTION || entry.data_typ == INDEX_STRING_FUNCTION;
}

bool clv_index_list_panel::is_listed(const clv_index_entry &entry) const
{
    // One common bit with `wise` is enough to be listed, and one with `wise_rem` is enough to be
    // left out. With `wise` 4 an entry of mask 6 is shown; with `wise_rem` 2 as well it is not.
    return (entry.wise & wise) && !(entry.wise & wise_rem) && (ignored.empty() || entry.func != ignored) &&
           !((policy & INDEX_LIST_NO_FUNCTIONS) && is_function(entry));
}

void clv_index_list_panel::fill()
{
    std::vector<clv_index_entry> entries;
    if (list)
        std::ranges::copy_if(*list, std::back_inserter(entries),
                             [this](const clv_index_entry &entry) { return is_listed(entry); });
    // Escapes are kept by name, so without this a variable that is in the old and the new list
    // would bring its old escape along. Without a list the table becomes empty.
    escapes.clear();
    table.set(std::move(entries));
}

// Runs for the widget class and registers each signal of MENU whatever the policy, because
// "index-list-select" is also emitted by the table and the text field.
void add_signals(GtkWidgetClass *klass)
{
    for (const auto &entry : MENU)
        if (entry.signal)
            g_signal_new(entry.signal, G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                         g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

clv_index_list_panel &self_of(GtkWidget *panel) { return members<clv_index_list_panel>(panel); }

} // namespace

GType clv_index_list_get_type()
{
    static const GType type = widget_class<clv_index_list_panel>("ClvIndexList", GTK_TYPE_VBOX, add_signals);
    return type;
}

GtkWidget *clv_index_list_new() { return widget_new(clv_index_list_get_type()); }

void clv_index_list_set_policy(GtkWidget *panel, int bits)
{
    // Visibility follows at once, but INDEX_LIST_NO_FUNCTIONS is read when the table is filled and
    // so shows with the next list.
    self_of(panel).policy |= bits;
    self_of(panel).apply_policy();
}

void clv_index_list_clr_policy(GtkWidget *panel, int bits)
{
    self_of(panel).policy &= ~bits;
    self_of(panel).apply_policy();
}

void clv_index_list_set_wise(GtkWidget *panel, unsigned mask) { self_of(panel).wise = mask; }

void clv_index_list_set_wise_rem(GtkWidget *panel, unsigned mask) { self_of(panel).wise_rem = mask; }

void clv_index_list_set_ignore_id(GtkWidget *panel, const char *id) { self_of(panel).ignored = id ? id : ""; }

void clv_index_list_set_list(GtkWidget *panel, std::shared_ptr<const clv_index_list> list)
{
    self_of(panel).list = std::move(list);
    self_of(panel).fill();
}

std::shared_ptr<const clv_index_list> clv_index_list_get_list(GtkWidget *panel)
{
    return self_of(panel).list;
}

std::optional<clv_index_entry> clv_index_list_get_entry(GtkWidget *panel)
{
    clv_index_list_panel &self = self_of(panel);
    // Needed even for a typed text: without a list the answer is empty and the field keeps its
    // content.
    if (!self.list) {
        LogPrint(LOG_TIME | LOG_STDOUT, "clv_index_list_get_entry: WARNING no entry\n");
        return {};
    }
    clv_index_entry entry;
    // Not the mask of the chosen variable: `wise` served to filter the rows, and the new entry is
    // not tied to it.
    entry.wise = INDEX_FOR_ALL;
    if (const clv_index_entry *chosen = self.table.selected()) {
        entry.var = chosen->var;
        entry.prompt = chosen->prompt;
        entry.help = chosen->help;
        entry.index_typ = chosen->index_typ;
        entry.data_typ = chosen->data_typ;
        entry.storage_class = chosen->storage_class;
        entry.access = chosen->access;
        entry.element = chosen->element;
        entry.min = chosen->min;
        entry.max = chosen->max;
        // The escape is read before it is erased. The redraw then shows the cell empty, and the
        // same variable given again starts without one.
        if (self.policy & INDEX_LIST_ESCAPES) {
            entry.esc = self.escape_of(*chosen);
            self.escapes.erase(chosen->var);
            gtk_widget_queue_draw(GTK_WIDGET(self.table.view()));
        }
        return entry;
    }
    entry.var = entry_text(self.literal);
    // This holds as well when plain characters are allowed beside a folder.
    if (self.policy & INDEX_LIST_DIRECTORY) // in any other text a '\\' is one
        entry.var = clv_path_to_unix(entry.var);
    if (entry.var.empty())
        return {};
    // Readable but not writable, as access_text() reads the bits.
    entry.access = 4;
    gtk_entry_set_text(GTK_ENTRY(self.literal), "");
    return entry;
}

GtkWidget *clv_index_list_get_view(GtkWidget *panel) { return GTK_WIDGET(self_of(panel).table.view()); }

void clv_index_list_grab_focus(GtkWidget *panel) { gtk_widget_grab_focus(clv_index_list_get_view(panel)); }
