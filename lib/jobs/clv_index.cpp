/*
 * Keeps the fields of an index form in a table that can be edited and reordered, and reads and
 * writes the script behind it. The tree in form owns the fields while the rows hold bare pointers
 * to them, so both must change together. Creating, editing, adding, removing and moving a field
 * end in set_changed(), which sorts the tree by the rows, renews the shared list of variables and
 * tells the owner's dialog. Reading empties the panel first, then fills tree and rows, the marks
 * of use and the shared list. The functions at the end find the state by its widget.
 */
#include "jobs/clv_index.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_dialog.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "dialog/table_menu.h"
#include "editors/clv_index_browser.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "jobs/clv_index_edit.h"
#include "jobs/index_element.h"
#include "jobs/index_script.h"
#include "naming/function_file.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>

namespace
{

// The state behind one panel widget. A field belongs to the tree in form, and its row stores its
// address, so a row has to be removed or pointed elsewhere before the field is unlinked.
struct clv_index {
    explicit clv_index(GtkWidget *self);
    void add_column(int column, const char *title, int width) const;
    void add_buttons();
    void fill_menu(GtkMenuShell *menu);
    void show_buttons() const;

    bool of_pages() const { return index_typ == INDEX_PAGE; }
    // Needs form, which clv_index_new() sets after the constructor has run. Nothing that the
    // constructor calls may therefore use this.
    kvn_script_item &fields() const { return *index_script_get_fields(*form, of_pages()); }
    void arrange(); // the fields, as the table shows them

    kvn_script_item *selected(GtkTreeIter *row = nullptr) const;
    bool may_edit() const;
    bool may_remove() const;
    void show(kvn_script_item &field);
    void select(GtkTreeIter &row);
    bool move_selected(guint key);
    void create();
    void edit();
    void add();
    void remove();
    void end(GtkWidget *its_dialog) const;
    void set_changed();
    void make_known();

    bool read(const std::string &directory);
    bool write(const std::string &directory);
    void renew_use(const std::string &directory);
    void clear();
    const char *file() const { return of_pages() ? "page-index-script" : "job-index-script"; }
    void tell(const char *text) const { clv_status_msg(self, icon_get("dlg_error"), text); }

    GtkWidget *self, *view = gtk_tree_view_new();
    GtkListStore *rows = gtk_list_store_new(1, G_TYPE_POINTER); // the view's; each holds one of the fields
    GtkWidget *edit_button = nullptr, *remove_button = nullptr, *dialog = nullptr;

    int index_typ = INDEX_JOB;
    kvn_script_ptr form;
    // Not null at any time: clv_index_set_index_list() puts an empty list in place of a null one,
    // so make_known() can use it without a test.
    std::shared_ptr<clv_index_list> variables = std::make_shared<clv_index_list>();
    // The names that make_known() put into the shared list the last time. Without them it could
    // not tell its own old entries from those of others.
    std::vector<std::string> known; // those of the list that are fields here
    // busy is set while this code deletes rows itself, so that the handler of "row-deleted" does
    // not take that for a finished drag.
    bool changed = false, busy = false;
    // The full path of that file, set by read() and emptied by clear(). As long as it stands here,
    // write() refuses this path and the file keeps its contents.
    std::string unreadable; // a file with fields that are not shown
};

kvn_script_item *field_of(GtkTreeModel *rows, GtkTreeIter *row)
{
    gpointer field = nullptr;
    gtk_tree_model_get(rows, row, 0, &field, -1);
    return static_cast<kvn_script_item *>(field); // null while the row is being moved
}

// ---- what the columns show ----

std::string data_typ_text(int value)
{
    switch (value) {
    case INDEX_TEXT: return lang_get_string("index", "None");
    case INDEX_INT: return lang_get_string("index", "Integer");
    case INDEX_STRING: return lang_get_string("index", "String");
    case INDEX_INT_FUNCTION: return lang_get_string("index", "Integer function");
    case INDEX_STRING_FUNCTION: return lang_get_string("index", "String function");
    default: return "";
    }
}

std::string storage_class_text(int value)
{
    switch (value) {
    case 0: return lang_get_string("index", "None");
    case 1: return lang_get_string("index", "Persistent");
    case 2: return lang_get_string("index", "Local");
    case 3: return lang_get_string("index", "Evolving");
    default: return "";
    }
}

// The numbers are also the positions of the columns in the view, as add_column() relies on.
// REMOTE_ID comes last because its column exists only with debug flags; anywhere else its absence
// would shift those after it.
enum {
    ELEMENT,
    LABEL,
    DATA_TYPE,
    STORAGE_CLASS,
    VARIABLE,
    DEFAULT,
    MIN_LENGTH,
    MAX_LENGTH,
    EDITABLE,
    IN_USE,
    REMOTE_ID
};

// Works out a cell from the attributes of the field at the moment of drawing. A missing attribute
// shows its default: without "editable" the cell says Yes, without "used" it says No.
std::string text_of(const kvn_script_item &field, int column)
{
    const auto text = [&field](const char *name) { return kvn_script_get_str(field, name, ""); };
    const auto number = [&field](const char *name, int otherwise) {
        return kvn_script_get_int(field, name, otherwise);
    };
    const auto yes_no = [](bool yes) {
        return yes ? lang_get_string("common", "Yes") : lang_get_string("common", "No");
    };
    switch (column) {
    case ELEMENT: return index_element_get_name(number("element", 0));
    case LABEL: return text("label");
    case DATA_TYPE: return data_typ_text(number("data_typ", 0));
    case STORAGE_CLASS: return storage_class_text(number("storage_class", 0));
    case VARIABLE: return text("var");
    case DEFAULT: return text("default_value");
    case MIN_LENGTH: return text("min");
    case MAX_LENGTH: return text("max");
    case EDITABLE: return yes_no(number("editable", 1) != 0);
    case IN_USE: return yes_no(number("used", 0) != 0);
    default: return text("remote_id");
    }
}

// GTK calls this for a cell that it draws, with the column number packed into the pointer. No text
// is kept in the store, so a redraw is enough to show changed attributes.
void show_cell(GtkTreeViewColumn *, GtkCellRenderer *cell, GtkTreeModel *rows, GtkTreeIter *row,
               gpointer column)
{
    if (const kvn_script_item *field = field_of(rows, row))
        g_object_set(cell, "text", clv_str_valid(text_of(*field, GPOINTER_TO_INT(column))).c_str(), nullptr);
}

// ---- the panel ----

clv_index::clv_index(GtkWidget *its_self) : self(its_self)
{
    GtkTreeView *const table = GTK_TREE_VIEW(view);
    gtk_tree_view_set_model(table, GTK_TREE_MODEL(rows));
    // The view took its own reference when the model was set. Dropping this one leaves the store
    // to live exactly as long as the view holds it, and rows stays a borrowed pointer.
    g_object_unref(rows);
    gtk_tree_view_set_reorderable(table, TRUE);
    gtk_tree_view_set_enable_search(table, FALSE);
    gtk_tree_view_set_rules_hint(table, TRUE);

    add_column(ELEMENT, lang_get_string("index", "Element"), 150);
    add_column(LABEL, lang_get_string("index", "Label"), 130);
    add_column(DATA_TYPE, lang_get_string("index", "Data type"), 70);
    add_column(STORAGE_CLASS, lang_get_string("index", "Storage class"), 80);
    add_column(VARIABLE, lang_get_string("index", "Variable"), 110);
    add_column(DEFAULT, lang_get_string("index", "Default"), 80);
    add_column(MIN_LENGTH, lang_get_string("index", "Min. length"), 60);
    add_column(MAX_LENGTH, lang_get_string("index", "Max. length"), 60);
    add_column(EDITABLE, lang_get_string("index", "Editable"), 60);
    add_column(IN_USE, lang_get_string("index", "In use"), 60);
    if (global_prop.debug_flags)
        add_column(REMOTE_ID, "Remote ID", 120);

    // GTK drags a row by inserting a copy and then deleting the old one. Only at the deletion does
    // the moved field have a single row again, so the order is taken over here and not at the
    // insertion.
    on_signal(rows, "row-deleted", [this] { // from where it was dragged
        if (!busy)
            set_changed();
    });
    on_signal(gtk_tree_view_get_selection(table), "changed", [this] { show_buttons(); });
    on_signal(view, "row-activated", [this] { edit(); });
    // A true result stops the event, so that the arrow does not move the cursor as well.
    on_event(view, "key-press-event", [this](GdkEvent *event) {
        return (event->key.state & GDK_MOD1_MASK) && move_selected(event->key.keyval);
    });
    on_table_menu(table, [this](GtkMenuShell *menu) { fill_menu(menu); });

    GtkBox *const box = GTK_BOX(self);
    gtk_box_set_spacing(box, 6);
    GtkWidget *const scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    gtk_box_pack_start(box, scrolled, TRUE, TRUE, 0);
    gtk_widget_show_all(scrolled);
    // Must come before show_buttons(), which sets the sensitivity of the Edit and Remove buttons
    // that are made here.
    add_buttons();
    show_buttons();
}

void clv_index::add_column(int column, const char *title, int width) const
{
    GtkCellRenderer *const cell = gtk_cell_renderer_text_new();
    g_object_set(cell, "ellipsize", PANGO_ELLIPSIZE_END, nullptr);
    // The position -1 appends, and the column is then fetched back by its number. This fits as
    // long as the calls follow the order of the enum: LABEL is 1 and must be the second column
    // added.
    gtk_tree_view_insert_column_with_data_func(GTK_TREE_VIEW(view), -1, title, cell, show_cell,
                                               GINT_TO_POINTER(column), nullptr);
    GtkTreeViewColumn *const added = gtk_tree_view_get_column(GTK_TREE_VIEW(view), column);
    gtk_tree_view_column_set_resizable(added, TRUE);
    gtk_tree_view_column_set_min_width(added, width);
    gtk_tree_view_column_set_expand(added, column == LABEL || column == VARIABLE);
}

void clv_index::add_buttons()
{
    GtkWidget *const row = gtk_hbox_new(FALSE, 2);
    gtk_box_pack_end(GTK_BOX(self), row, FALSE, FALSE, 0);
    gtk_widget_show(row);
    // Alt and the first letter press it.
    const auto add_button = [row](const char *label, const char *tooltip, std::function<void()> clicked) {
        return clv_box_add_button(row, ("_" + std::string(label)).c_str(), tooltip, std::move(clicked));
    };
    add_button(lang_get_string("index", "New"), lang_get_string("index", "A field of your own"),
               [this] { create(); });
    edit_button = add_button(lang_get_string("index", "Edit"), nullptr, [this] { edit(); });
    add_button(lang_get_string("index", "Add"),
               lang_get_string("index",
                               "A ready-made field: what the program knows of a job or a page, and counters"),
               [this] { add(); });
    remove_button = add_button(lang_get_string("index", "Remove"), nullptr, [this] { remove(); });
}

// What is possible is decided when the menu is filled, from the row selected then. The same two
// tests grey the buttons, so menu and buttons agree.
void clv_index::fill_menu(GtkMenuShell *menu)
{
    const auto add_entry = [menu](const char *label, bool possible, std::function<void()> act) {
        GtkWidget *item = gtk_menu_item_new_with_label(label);
        gtk_widget_set_sensitive(item, possible);
        on_signal(item, "activate", std::move(act));
        gtk_menu_shell_append(menu, item);
    };
    add_entry(lang_get_string("index", "New"), true, [this] { create(); });
    add_entry(lang_get_string("index", "Edit"), may_edit(), [this] { edit(); });
    add_entry(lang_get_string("index", "Add"), true, [this] { add(); });
    add_entry(lang_get_string("index", "Remove"), may_remove(), [this] { remove(); });
}

// Gives the field of the selected row, or null if no row is selected. A caller that wants to
// change the row passes an iterator to be filled; otherwise a local one serves, as field_of()
// needs one in either case.
kvn_script_item *clv_index::selected(GtkTreeIter *row) const
{
    GtkTreeIter place;
    GtkTreeSelection *const selection = gtk_tree_view_get_selection(GTK_TREE_VIEW(view));
    return gtk_tree_selection_get_selected(selection, nullptr, row ? row : &place)
               ? field_of(GTK_TREE_MODEL(rows), row ? row : &place)
               : nullptr;
}

bool clv_index::may_edit() const
{
    const kvn_script_item *field = selected();
    return field && kvn_script_get_int(*field, "index_typ", 0) != INDEX_BUILTIN;
}

// A field must stay if it is both declared by the form and used in a name. A missing "declare"
// counts as 1 and a missing "used" as 0: declare 1 with used 1 is refused, while declare 0 with
// used 1 may go.
bool clv_index::may_remove() const
{
    const kvn_script_item *field = selected();
    return field && !(kvn_script_get_int(*field, "declare", 1) && kvn_script_get_int(*field, "used", 0));
}

void clv_index::show_buttons() const
{
    gtk_widget_set_sensitive(edit_button, may_edit());
    gtk_widget_set_sensitive(remove_button, may_remove());
}

// The field must already be a child of fields(), since its address goes into the row. The position
// G_MAXINT lies past the end and so appends.
void clv_index::show(kvn_script_item &field)
{
    GtkTreeIter row;
    gtk_list_store_insert_with_values(rows, &row, G_MAXINT, 0, &field, -1);
    select(row);
}

// Setting the cursor also selects the row and scrolls to it. The selection then reports its
// change, which brings the buttons up to date.
void clv_index::select(GtkTreeIter &row)
{
    GtkTreePath *const path = gtk_tree_model_get_path(GTK_TREE_MODEL(rows), &row);
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(view), path, nullptr, FALSE);
    gtk_tree_path_free(path);
}

// As dragging does, with Alt and an arrow.
bool clv_index::move_selected(guint key)
{
    GtkTreeModel *const model = GTK_TREE_MODEL(rows);
    GtkTreeIter row, other;
    if ((key != GDK_KEY_Up && key != GDK_KEY_Down) || !selected(&row))
        return false;
    GtkTreePath *const path = gtk_tree_model_get_path(model, &row);
    // The first row with Up gives -1 and the last row with Down gives the number of rows; neither
    // is a place, and nothing is swapped. The key still counts as handled.
    const int place = gtk_tree_path_get_indices(path)[0] + (key == GDK_KEY_Up ? -1 : 1);
    gtk_tree_path_free(path);
    if (place >= 0 && gtk_tree_model_iter_nth_child(model, &other, nullptr, place)) {
        // A swap reports reordered rows, not a deleted one, so the drag handler does not see it
        // and set_changed() has to be called here.
        gtk_list_store_swap(rows, &row, &other);
        set_changed();
    }
    return true;
}

// ---- the fields ----

void clv_index::arrange()
{
    std::map<const kvn_script_item *, int> places;
    GtkTreeModel *const model = GTK_TREE_MODEL(rows);
    GtkTreeIter row;
    for (bool more = gtk_tree_model_get_iter_first(model, &row); more;
         more = gtk_tree_model_iter_next(model, &row))
        places.emplace(field_of(model, &row), static_cast<int>(places.size()));
    // With the rows C, A, B the map holds C 0, A 1 and B 2, and the children A, B, C are sorted to
    // C, A, B. The children are held by pointer, so sorting leaves the addresses in the rows
    // valid. A child without a row would count as 0, which is why callers bring the rows up to
    // date first.
    std::ranges::stable_sort(fields().children, {}, [&](const auto &field) { return places[field.get()]; });
}

void clv_index::end(GtkWidget *its_dialog) const
{
    gtk_widget_destroy(its_dialog);
    if (gtk_widget_get_parent(self)) // else it went with its window
        gtk_widget_grab_focus(view);
}

// The result 0 is what the editor's Ok gives. The item is built from the editor's widgets, so the
// editor may be destroyed only afterwards.
void clv_index::create()
{
    GtkWidget *const editor = clv_index_edit_new(index_typ, variables);
    if (clv_dialog_run_with_toplevel(editor, self, false) == 0) {
        show(kvn_script_item_add_child(fields(), clv_index_edit_get_script_item(editor)));
        set_changed();
    }
    end(editor);
}

void clv_index::edit()
{
    GtkTreeIter row;
    kvn_script_item *const old = selected(&row);
    // A double click or Enter on a row comes here without the button, so the test is made again.
    if (!old || !may_edit())
        return;
    GtkWidget *const editor = clv_index_edit_new(index_typ, variables);
    clv_index_edit_set_script_item(editor, *old, kvn_script_get_int(*old, "used", 0) != 0);
    if (clv_dialog_run_with_toplevel(editor, self, false) == 0) {
        // The old field is replaced, not altered. The new one joins the tree at its end, the row
        // is pointed at it, and only then is the old one unlinked, so that the row at no time
        // points at a field that is gone. set_changed() then sorts the new field into the old
        // one's place.
        kvn_script_item &field = kvn_script_item_add_child(fields(), clv_index_edit_get_script_item(editor));
        gtk_list_store_set(rows, &row, 0, &field, -1);
        kvn_script_item_unlink(*old);
        set_changed();
    }
    end(editor);
}

// One of the variables that the program knows.
void clv_index::add()
{
    const auto offered = std::make_shared<clv_index_list>();
    clv_index_get_predefined_index_list(*offered, KVN_ENV.path_scripte);
    clv_index_get_builtin_list(*offered);
    for (const auto &field : fields().children) // of two with one name, one would be dropped
        std::erase_if(*offered, [name = kvn_script_get_str(*field, "var", "")](const clv_index_entry &entry) {
            return entry.var == name;
        });
    GtkWidget *const browser = clv_index_browser_new();
    clv_index_browser_set_wise(browser, of_pages() ? INDEX_FOR_PAGE_INDEX : INDEX_FOR_JOB_INDEX);
    clv_index_browser_set_list(browser, offered, 0);
    if (clv_dialog_run_with_toplevel(browser, self, false) == 0)
        if (auto field = clv_index_browser_get_script_item(browser)) {
            const std::string variable = kvn_script_get_str(*field, "var", "");
            const clv_index_entry *const its = index_list_search_entry_by_id(*offered, variable, ~0u);
            // A built-in variable is marked as not declared by the form, which lets may_remove()
            // release it even while it is in use. One that is not found in the offer counts as
            // declared.
            kvn_script_set_int(*field, "declare", !its || its->index_typ != INDEX_BUILTIN);
            if (of_pages())
                index_element_add_code(*field, kvn_script_get_int(*field, "element", 0), variable,
                                       kvn_script_get_int(*field, "data_typ", 0), {.pages = 2});
            kvn_script_set_int(*field, "editable", 1);
            show(kvn_script_item_add_child(fields(), std::move(field)));
            set_changed();
        }
    end(browser);
}

void clv_index::remove()
{
    GtkTreeIter row;
    kvn_script_item *const field = selected(&row);
    if (!field || !may_remove())
        return;
    // Removing the row reports a deletion while the field is still in the tree without a row. The
    // handler is kept quiet, and set_changed() runs once at the end, when tree and rows agree.
    busy = true;
    GtkTreeModel *const model = GTK_TREE_MODEL(rows);
    const bool more = gtk_list_store_remove(rows, &row);
    kvn_script_item_unlink(*field);
    const int left = gtk_tree_model_iter_n_children(model, nullptr);
    // After a removal the iterator stands on the next row, if there is one. Otherwise the new last
    // row is selected: of three rows the third goes, two are left, and the row with index 1 is
    // chosen. An empty table selects nothing.
    if (more || (left && gtk_tree_model_iter_nth_child(model, &row, nullptr, left - 1)))
        select(row);
    busy = false;
    set_changed();
}

void clv_index::set_changed()
{
    changed = true;
    // Sorting comes first, so that make_known() reads the fields in the order that the user sees.
    arrange();
    make_known();
    show_buttons();
    if (dialog)
        clv_dialog_set_changed(dialog, true);
}

// In the list that others use, too.
void clv_index::make_known()
{
    // Takes out what this panel added before, then adds its fields as they are now. If a field was
    // renamed from a to b, known still holds a, so a disappears and b comes in. An entry of the
    // same name from elsewhere gives way to the field.
    const auto forget = [this](const std::string &name) {
        std::erase_if(*variables, [&](const clv_index_entry &entry) { return entry.func == name; });
    };
    std::ranges::for_each(known, forget);
    known.clear();
    job_index_fields own;
    index_script_add(fields(), of_pages(), *variables, own);
    for (clv_index_entry &entry : of_pages() ? own.page : own.job) {
        forget(entry.func);
        // The name is copied before the entry is moved into the list, as it may be empty after the
        // move.
        known.push_back(entry.func);
        variables->push_back(std::move(entry));
    }
}

// ---- files ----

void clv_index::clear()
{
    // The rows go before the fields they point at. With no fields left, make_known() withdraws
    // this panel's names from the shared list.
    busy = true;
    gtk_list_store_clear(rows);
    busy = false;
    fields().children.clear();
    unreadable.clear();
    make_known();
    changed = false;
    show_buttons();
}

bool clv_index::read(const std::string &directory)
{
    // Whatever happens next, the former fields are gone: a missing or unreadable file leaves an
    // empty form.
    clear();
    const std::string path = gen_path({directory, file()});
    if (!clv_exists(path.c_str())) {
        LogPrint(LOG_TIME, "clv_index_read_templ_file: WARNING file >%s<does not exist\n", path.c_str());
        return false;
    }
    const kvn_script_ptr script = kvn_script_load_from_file(path.c_str());
    kvn_script_item *const found = script ? index_script_get_fields(*script, of_pages()) : nullptr;
    if (!found) {
        unreadable = path;
        tell((std::string(lang_get_string("job", "ERROR: open job file")) + " >" + file() + '<').c_str());
        return false;
    }
    // Each round takes the first child out of the loaded script and gives it to this form, so the
    // loop ends when the script has none left. What remains of the script is dropped on return.
    while (!found->children.empty()) {
        kvn_script_item &field =
            kvn_script_item_add_child(fields(), kvn_script_item_unlink(*found->children.front()));
        gtk_list_store_insert_with_values(rows, nullptr, G_MAXINT, 0, &field, -1);
    }
    renew_use(directory);
    make_known();
    if (GtkTreeIter first; gtk_tree_model_get_iter_first(GTK_TREE_MODEL(rows), &first))
        select(first);
    return true;
}

// Marks a field with 1 if the directory's "used-var" names its variable, else with 0. This does
// not count as a change by the user, so changed stays as it is.
void clv_index::renew_use(const std::string &directory)
{
    std::map<std::string, int> used;
    function_file_read_used(used, gen_path({directory, "used-var"}));
    for (const auto &field : fields().children)
        kvn_script_set_int(*field, "used",
                           static_cast<int>(used.count(kvn_script_get_str(*field, "var", ""))));
    // The attributes changed without the store knowing, so no row reports it and the view must be
    // told to repaint.
    gtk_widget_queue_draw(view);
    show_buttons();
}

// On failure changed keeps its value, so the owner still sees that there is something to write.
bool clv_index::write(const std::string &directory)
{
    const std::string path = gen_path({directory, file()});
    if (path == unreadable || !index_script_write(*form, of_pages(), path)) {
        tell((std::string(lang_get_string("common", "ERROR: write file")) + " >" + file() + '<').c_str());
        return false;
    }
    changed = false;
    return true;
}

clv_index &self_of(GtkWidget *panel) { return members<clv_index>(panel); }

} // namespace

GType clv_index_get_type()
{
    static const GType type = widget_class<clv_index>("ClvIndex", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_index_new(int index_typ)
{
    GtkWidget *panel = widget_new(clv_index_get_type());
    // The constructor has run inside widget_new() without knowing the kind of form. Kind and form
    // are set here, before a caller can get hold of the panel.
    self_of(panel).index_typ = index_typ;
    self_of(panel).form = index_script_new(index_typ == INDEX_PAGE);
    return panel;
}

void clv_index_set_dialog(GtkWidget *panel, GtkWidget *dialog) { self_of(panel).dialog = dialog; }

void clv_index_set_index_list(GtkWidget *panel, std::shared_ptr<clv_index_list> variables)
{
    self_of(panel).variables = variables ? std::move(variables) : std::make_shared<clv_index_list>();
    self_of(panel).make_known();
}

bool clv_index_read_templ_file(GtkWidget *panel, const std::string &directory)
{
    return self_of(panel).read(directory);
}

bool clv_index_write_templ_file(GtkWidget *panel, const std::string &directory)
{
    return self_of(panel).write(directory);
}

void clv_index_renew_use(GtkWidget *panel, const std::string &directory)
{
    self_of(panel).renew_use(directory);
}

bool clv_index_is_changed(GtkWidget *panel) { return self_of(panel).changed; }

void clv_index_clr(GtkWidget *panel) { self_of(panel).clear(); }
