/*
 * Shows the pieces of an index string as table rows and joins them, from top to bottom, into one
 * string. The list store holds just a pointer per row, while `entries` owns what it points to, so
 * dragging a row moves a pointer and not the piece itself. After a change to an entry or to the
 * rows, generate() rebuilds `string` and emits "index-string-changed"; only
 * clv_index_build_clean() leaves that out. A drag is noticed by the store's "row-deleted", and
 * `busy` hides that signal while the code itself removes rows.
 */
#include "editors/clv_index_build.h"

#include "dialog/table_menu.h"
#include "dialog/typed_cell.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "naming/clv_index_string.h"

#include <gdk/gdkkeysyms.h>

#include <memory>

namespace
{

// Each number is the position of a column in the view and also the data by which show_cell() and
// text_of() choose what to show.
enum { TYPE, LABEL, VARIABLE, DATA_TYPE, STORAGE_CLASS, LENGTH, ZERO_FILL, MIN, MAX };

// The signal handlers keep `this`, so the object must stay where it is for as long as the widgets
// can emit.
struct index_build {
    explicit index_build(GtkWidget *self);
    void add_column(const char *title, GtkCellRenderer *cell, int column, int width);
    void generate();
    bool selected(GtkTreeIter &row) const;
    void select(GtkTreeIter &row) const;
    void add(clv_index_entry entry, index_build_mode mode);
    void remove_selected();
    bool move_selected(guint key);
    template <class Change>
    void edit(const char *path, Change change);

    GtkWidget *self, *view;
    GtkListStore *rows;                                    // the view's; each holds one of the entries
    // Owned one by one, so that an entry keeps its address when the vector grows: the rows hold
    // that address.
    std::vector<std::unique_ptr<clv_index_entry>> entries; // those of removed rows too, until all go
    std::string string;
    bool busy = false; // the rows change by themselves, not by drag and drop
};

bool is_number(const clv_index_entry &entry)
{
    return entry.data_typ == INDEX_INT || entry.data_typ == INDEX_INT_FUNCTION;
}

clv_index_entry *entry_of(GtkTreeModel *rows, GtkTreeIter *row)
{
    gpointer entry = nullptr;
    gtk_tree_model_get(rows, row, 0, &entry, -1);
    return static_cast<clv_index_entry *>(entry); // null while the row is being moved
}

// ---- what the columns show ----

const char *index_typ_text(int value)
{
    // A value outside the list gives an empty cell, not an error; the two functions below do the
    // same.
    switch (value) {
    case INDEX_NONE: return lang_get_string("index-build", "None");
    case INDEX_SYSTEM: return lang_get_string("index-build", "System");
    case INDEX_USER: return lang_get_string("index-build", "User");
    case INDEX_BUILTIN: return lang_get_string("index-build", "Built-in");
    case INDEX_JOB: return lang_get_string("index-build", "Job");
    case INDEX_PAGE: return lang_get_string("index-build", "Page");
    default: return "";
    }
}

const char *data_typ_text(int value)
{
    switch (value) {
    case INDEX_TEXT: return lang_get_string("index-build", "None");
    case INDEX_INT: return lang_get_string("index-build", "Integer");
    case INDEX_STRING: return lang_get_string("index-build", "String");
    case INDEX_INT_FUNCTION: return lang_get_string("index-build", "int function");
    case INDEX_STRING_FUNCTION: return lang_get_string("index-build", "String function");
    default: return "";
    }
}

const char *storage_class_text(int value)
{
    switch (value) {
    case 0: return lang_get_string("index-build", "None");
    case 1: return lang_get_string("index-build", "Persistent");
    case 2: return lang_get_string("index-build", "Local");
    case 3: return lang_get_string("index-build", "Evolving");
    default: return "";
    }
}

// A number that does not apply leaves its cell empty instead of showing 0.
std::string number_text(int value, bool shown) { return shown ? std::to_string(value) : ""; }

// Equal limits count as no range: 0 and 0 leave both cells blank, 1 and 10 show "1" and "10". MAX
// takes the default branch. ZERO_FILL does not come here, since show_cell() handles it as a check
// mark.
std::string text_of(const clv_index_entry &entry, int column)
{
    switch (column) {
    case TYPE: return index_typ_text(entry.index_typ);
    case LABEL: return entry.prompt;
    case VARIABLE: return entry.var;
    case DATA_TYPE: return data_typ_text(entry.data_typ);
    case STORAGE_CLASS: return storage_class_text(entry.storage_class);
    case LENGTH: return number_text(entry.len, entry.data_typ != INDEX_TEXT);
    case MIN: return number_text(entry.min, entry.min != entry.max);
    default: return number_text(entry.max, entry.min != entry.max);
    }
}

// GTK calls this when it needs the contents of a cell, so the store keeps no texts that would have
// to follow the entries.
void show_cell(GtkTreeViewColumn *, GtkCellRenderer *cell, GtkTreeModel *rows, GtkTreeIter *row,
               gpointer data)
{
    const clv_index_entry *entry = entry_of(rows, row);
    if (!entry)
        return;
    const int column = GPOINTER_TO_INT(data);
    // A toggle cell has no "text" property and is set apart from the others. It is hidden for
    // pieces that are not numbers.
    if (column == ZERO_FILL)
        g_object_set(cell, "active", entry->zero_fill, "visible", is_number(*entry), nullptr);
    else
        g_object_set(cell, "text", clv_str_valid(text_of(*entry, column)).c_str(), nullptr);
    // One renderer serves the whole column, so this has to be set anew for each row, or a row
    // would take over the state of the one drawn before it.
    if (column == LENGTH)
        g_object_set(cell, "editable", entry->data_typ != INDEX_TEXT, nullptr);
}

// ---- the table ----

index_build::index_build(GtkWidget *self_)
    : self(self_), view(gtk_tree_view_new()), rows(gtk_list_store_new(1, G_TYPE_POINTER))
{
    GtkTreeView *table = GTK_TREE_VIEW(view);
    gtk_tree_view_set_model(table, GTK_TREE_MODEL(rows));
    // The view took its own reference with the model, so the store now lives through the view and
    // `rows` owns nothing.
    g_object_unref(rows);
    gtk_tree_view_set_reorderable(table, TRUE);
    gtk_tree_view_set_enable_search(table, FALSE);
    gtk_tree_view_set_rules_hint(table, TRUE);

    GtkCellRenderer *length = gtk_cell_renderer_spin_new(), *zero_fill = gtk_cell_renderer_toggle_new();
    g_object_set(length, "adjustment", gtk_adjustment_new(0, 0, 124, 1, 2, 0), nullptr);
    const auto plain = gtk_cell_renderer_text_new;
    add_column(lang_get_string("index-build", "Typ"), plain(), TYPE, 60);
    add_column(lang_get_string("index-build", "Label"), plain(), LABEL, 80);
    add_column(lang_get_string("index-build", "Variable/String"), plain(), VARIABLE, 120);
    add_column(lang_get_string("index-build", "Data typ"), plain(), DATA_TYPE, 60);
    add_column(lang_get_string("index-build", "Storage class"), plain(), STORAGE_CLASS, 60);
    add_column(lang_get_string("index-build", "Length"), length, LENGTH, 60);
    add_column(lang_get_string("index-build", "Null"), zero_fill, ZERO_FILL, 40);
    add_column(lang_get_string("index-build", "Min."), plain(), MIN, 40);
    add_column(lang_get_string("index-build", "Max."), plain(), MAX, 40);

    // The plus sign turns the lambda into a plain function pointer that G_CALLBACK can cast. Such
    // a lambda captures nothing, so the object comes as the last argument. Text that does not
    // begin with a number gives length 0.
    const auto edited = +[](GtkCellRendererText *, char *path, char *text, index_build *build) {
        build->edit(path, [text](clv_index_entry &entry) { entry.len = atoi(text); });
    };
    const auto toggled = +[](GtkCellRendererToggle *, char *path, index_build *build) {
        build->edit(path, [](clv_index_entry &entry) { entry.zero_fill = !entry.zero_fill; });
    };
    g_signal_connect(length, "edited", G_CALLBACK(edited), this);
    typed_cell_keep(length);
    g_signal_connect(zero_fill, "toggled", G_CALLBACK(toggled), this);
    // A drag inserts a filled copy of the row first and deletes the old row last, so the order is
    // final here. Removals by the methods emit the same signal, and without `busy` the string
    // would be built and announced halfway through them.
    on_signal(rows, "row-deleted", [this] { // from where it was dragged
        if (!busy)
            generate();
    });
    // True marks the key as handled, so the table does not move its cursor as well. Without Alt
    // the arrows keep their usual use.
    on_event(view, "key-press-event", [this](GdkEvent *event) {
        return (event->key.state & GDK_MOD1_MASK) && move_selected(event->key.keyval);
    });
    on_table_menu(table, [this](GtkMenuShell *menu) {
        GtkWidget *remove = gtk_menu_item_new_with_label(lang_get_string("common", "Remove"));
        on_signal(remove, "activate", [this] { remove_selected(); });
        gtk_menu_shell_append(menu, remove);
    });

    GtkWidget *window = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(window), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_container_add(GTK_CONTAINER(window), view);
    gtk_box_pack_start(GTK_BOX(self), window, TRUE, TRUE, 0);
    gtk_widget_show_all(window);
}

void index_build::add_column(const char *title, GtkCellRenderer *cell, int column, int width)
{
    gtk_tree_view_insert_column_with_data_func(GTK_TREE_VIEW(view), -1, title, cell, show_cell,
                                               GINT_TO_POINTER(column), nullptr);
    // The column was appended but is fetched by its number, so the calls must come in the order of
    // the enum, beginning with 0.
    GtkTreeViewColumn *shown = gtk_tree_view_get_column(GTK_TREE_VIEW(view), column);
    gtk_tree_view_column_set_resizable(shown, TRUE);
    gtk_tree_view_column_set_min_width(shown, width);
}

void index_build::generate()
{
    // The string is complete before the signal goes out, so a handler can read it with
    // clv_index_build_get_string(). Without rows it is empty, and the signal is still sent.
    string.clear();
    GtkTreeModel *model = GTK_TREE_MODEL(rows);
    GtkTreeIter row;
    for (bool more = gtk_tree_model_get_iter_first(model, &row); more;
         more = gtk_tree_model_iter_next(model, &row))
        string += clv_index_gen_string(*entry_of(model, &row));
    g_signal_emit_by_name(self, "index-string-changed");
}

template <class Change>
void index_build::edit(const char *path, Change change)
{
    // The path is the position of the row as text, such as "2" for the third one. `change` alters
    // the entry in place, so the row keeps its pointer.
    GtkTreeModel *model = GTK_TREE_MODEL(rows);
    GtkTreeIter row;
    if (!gtk_tree_model_get_iter_from_string(model, &row, path)) {
        LogPrint(LOG_TIME, "Row %s of an index string is not there any more\n", path);
        return;
    }
    change(*entry_of(model, &row));
    generate();
}

bool index_build::selected(GtkTreeIter &row) const
{
    // `row` may be used only if this returns true.
    return gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(view)), nullptr, &row);
}

void index_build::select(GtkTreeIter &row) const
{
    // Setting the cursor also selects the row. The path is a copy that belongs to this method and
    // must be freed.
    GtkTreePath *path = gtk_tree_model_get_path(GTK_TREE_MODEL(rows), &row);
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(view), path, nullptr, FALSE);
    gtk_tree_path_free(path);
}

void index_build::add(clv_index_entry entry, index_build_mode mode)
{
    GtkTreeIter current, added;
    const bool before = (mode == INDEX_BUILD_INSERT || mode == INDEX_BUILD_REPLACE) && selected(current);
    // Leaves before anything is stored, so there is no entry without a row and no signal.
    if (mode == INDEX_BUILD_REPLACE && !before)
        return;
    entries.push_back(std::make_unique<clv_index_entry>(std::move(entry)));
    busy = true;
    // A position beyond the last row appends, which G_MAXINT does both for INDEX_BUILD_APPEND and
    // for an insert without a selection.
    if (before)
        gtk_list_store_insert_before(rows, &added, &current);
    else
        gtk_list_store_insert(rows, &added, mode == INDEX_BUILD_PREPEND ? 0 : G_MAXINT);
    gtk_list_store_set(rows, &added, 0, entries.back().get(), -1);
    if (mode == INDEX_BUILD_REPLACE) {
        // The new row stands just before the old one and takes over the selection while both
        // exist, so a further replace acts on the new row.
        select(added);
        gtk_list_store_remove(rows, &current);
    }
    // From here on drags count again, and the single generate() covers the whole change.
    busy = false;
    generate();
}

// The row after it is selected then, or the last one.
void index_build::remove_selected()
{
    GtkTreeIter row;
    if (!selected(row))
        return;
    busy = true;
    GtkTreeModel *model = GTK_TREE_MODEL(rows);
    // This moves `row` on to the next one, or returns false if there is none. Then the last
    // remaining row is taken: with the third of three removed, 2 are left and the one at index 1
    // is selected. An emptied table selects nothing.
    const bool more = gtk_list_store_remove(rows, &row);
    const int left = gtk_tree_model_iter_n_children(model, nullptr);
    if (more || (left && gtk_tree_model_iter_nth_child(model, &row, nullptr, left - 1)))
        select(row);
    busy = false;
    generate();
}

// As dragging does, with Alt and an arrow.
bool index_build::move_selected(guint key)
{
    GtkTreeModel *model = GTK_TREE_MODEL(rows);
    GtkTreeIter row, other;
    if ((key != GDK_KEY_Up && key != GDK_KEY_Down) || !selected(row))
        return false;
    GtkTreePath *path = gtk_tree_model_get_path(model, &row);
    // Up from index 2 gives 1. Up from index 0 gives -1, and down from the last row gives an index
    // without a row; in both cases nothing moves.
    const int place = gtk_tree_path_get_indices(path)[0] + (key == GDK_KEY_Up ? -1 : 1);
    gtk_tree_path_free(path);
    if (place >= 0 && gtk_tree_model_iter_nth_child(model, &other, nullptr, place)) {
        // A swap reorders the rows without "row-deleted", so the string has to be rebuilt
        // explicitly.
        gtk_list_store_swap(rows, &row, &other);
        generate();
    }
    // Also at either end of the table, where the key is used up without effect.
    return true;
}

void add_signals(GtkWidgetClass *klass)
{
    // The signal carries no arguments: listeners fetch the string themselves.
    g_signal_new("index-string-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr, nullptr,
                 g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

index_build &self_of(GtkWidget *builder) { return members<index_build>(builder); }

} // namespace

GType clv_index_build_get_type()
{
    // A type name can be registered only once, so the static keeps the result of the first call.
    static const GType type = widget_class<index_build>("ClvIndexBuild", GTK_TYPE_VBOX, add_signals);
    return type;
}

GtkWidget *clv_index_build_new() { return widget_new(clv_index_build_get_type()); }

void clv_index_build_set_index_entry(GtkWidget *builder, clv_index_entry entry, index_build_mode mode)
{
    self_of(builder).add(std::move(entry), mode);
}

void clv_index_build_remove_curr_entry(GtkWidget *builder) { self_of(builder).remove_selected(); }

void clv_index_build_clean(GtkWidget *builder)
{
    index_build &self = self_of(builder);
    // Clearing deletes row by row, and `busy` keeps generate() from running for each of them. The
    // rows go before the entries they point to.
    self.busy = true;
    gtk_list_store_clear(self.rows);
    self.busy = false;
    self.entries.clear();
}

std::string clv_index_build_get_string(GtkWidget *builder) { return self_of(builder).string; }

GtkWidget *clv_index_build_get_view(GtkWidget *builder) { return self_of(builder).view; }
