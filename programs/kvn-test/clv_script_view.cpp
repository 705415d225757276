/*
 * Edits a layout script as a tree of items, with a panel for the selected item's attributes, a
 * list of prototypes to make new items from, and a help text. The loaded script owns the items,
 * while the rows of both tree stores and the widgets of the panel only point to them, so these
 * have to go before an item or the script does. Selecting a row rebuilds the panel, and edits set
 * is_changed, which is asked about before another script is loaded. Structural changes are made in
 * the script and in the tree store together, keeping both in the same order. A trial run works on
 * a copy that is printed and parsed again.
 */
#include "clv_script_view.h"
#include "clv_script_attr.h"
#include "script/script_state.h"

#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "dialog/clv_top.h"
#include "dialog/dialog_rows.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/modal_loop.h"
#include "dialog/table_menu.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/replace_file.h"
#include "script/kvn_script.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <utility>

namespace
{

// What parse loads when the file does not exist, so that a new script begins with one top item.
constexpr char NEW_SCRIPT[] = R"(item top "script-main" {
  x_pos = 10;
  y_pos = 20;
  width = 600;
  height = 500;
  default_destroy = 1;
  allow_grow = 1;
  allow_shrink = 0;
  auto_shrink = 0;
  title = "Kvn Script Test";
  name = "KvnScriptTest";
  signal_setup = "signal-setup";
}
)";
constexpr char PANED[] = "ScriptView.PanedMain";

enum { COLUMN_ELEMENT, COLUMN_ID, COLUMN_ITEM };

struct clv_script_view {
    explicit clv_script_view(GtkWidget *self);
    GtkWidget *new_columns();
    GtkWidget *new_buttons();
    void enable_drag();

    bool load(const char *path);
    kvn_script_ptr parse(const char *path);
    void show_prototypes();
    void add_rows(GtkTreeIter *parent, kvn_script_item &item, int position);
    void changed()
    {
        is_changed = true;
        gtk_widget_queue_draw(tree); // which shows the captions
    }

    kvn_script_item *selected(GtkTreeIter *row = nullptr) const;
    const kvn_script_item *prototype() const; // the one selected in the list; null: none
    void show_item();
    void show_help(const kvn_script_item *element, const kvn_script_item *attribute = nullptr) const;
    void add_attribute(kvn_script_item &item, const char *name, const kvn_script_item *definition);

    enum place { CHILD, BEFORE, AFTER };
    void put(GtkTreeIter *at, place where, std::unique_ptr<kvn_script_item> item);
    void add_new(place where);
    void remove();
    void fill_menu(GtkMenuShell *menu, bool of_tree);
    // The row is a path that belongs to whoever called find_place, who has to free it.
    struct drop_place {
        GtkTreePath *row; // null: none is there
        GtkTreeViewDropPosition position;
    };
    drop_place find_place(int x, int y) const;
    void drop(int x, int y);

    std::string text() const;
    void save();
    void choose();
    void run();
    void tell(const char *icon, const char *text) const { clv_status_msg(self, icon_get(icon), text); }
    void status(int type, const char *text) const { clv_status_line_set_text(line, type, text); }

    GtkWidget *self;
    // Declared before the views, as members are initialised in this order and each view takes its
    // store as the model. The item column holds a bare pointer, which keeps no item alive.
    GtkTreeStore *items = gtk_tree_store_new(3, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_POINTER);
    GtkTreeStore *elements = gtk_tree_store_new(3, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_POINTER);
    GtkWidget *tree = gtk_tree_view_new_with_model(GTK_TREE_MODEL(items));
    GtkWidget *list = gtk_tree_view_new_with_model(GTK_TREE_MODEL(elements));
    GtkWidget *help = gtk_text_view_new(), *panel = gtk_vbox_new(FALSE, 2), *paned = gtk_hpaned_new();
    GtkWidget *verbose, *start, *reorder, *line = clv_status_line_new();

    kvn_script_ptr script; // null: none, or it did not load, and is not written over
    std::string path, prototype_file;
    // Set by changed(), and cleared by a load or a successful save.
    bool is_changed = false;
    // Set when a drag begins. find_place and drop read it to tell a new item from one that is
    // moved.
    bool from_list = false; // what is dragged
};

clv_script_view &view_of(GtkWidget *view) { return members<clv_script_view>(view); }

// ---- the widgets ----

GtkWidget *scrolled(GtkWidget *content, bool with_viewport = false)
{
    GtkWidget *window = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(window), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    // The panel is a plain box that cannot scroll by itself and needs a viewport, whereas the tree
    // views and the text view can be added directly.
    if (with_viewport) {
        gtk_scrolled_window_add_with_viewport(GTK_SCROLLED_WINDOW(window), content);
    } else {
        gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(window), GTK_SHADOW_IN);
        gtk_container_add(GTK_CONTAINER(window), content);
    }
    return window;
}

void add_column(GtkWidget *table, const char *title, int column)
{
    gtk_tree_view_insert_column_with_attributes(GTK_TREE_VIEW(table), -1, title, gtk_cell_renderer_text_new(),
                                                "text", column, nullptr);
    // The number serves both as the column of the model and as the position in the view, so
    // columns have to be added in the order of the model, beginning with 0.
    gtk_tree_view_column_set_resizable(gtk_tree_view_get_column(GTK_TREE_VIEW(table), column), TRUE);
}

kvn_script_item *item_of(GtkTreeModel *model, GtkTreeIter *row)
{
    gpointer item;
    gtk_tree_model_get(model, row, COLUMN_ITEM, &item, -1);
    return static_cast<kvn_script_item *>(item);
}

// What the window will show tells items apart that have no id of their own.
std::string caption_of(const kvn_script_item &item)
{
    // The first of the three that is set wins, even if its text is empty. A label "_File" gives
    // "File".
    for (const char *name : {"label", "title", "text"})
        if (const kvn_script_attr *attribute = kvn_script_get_attr(item, name)) {
            std::string text = attribute->kind == ATTR_LANG ? attribute->lang_text : attribute->value;
            std::erase(text, '_'); // before the letter of its key
            return text;
        }
    return "";
}

void show_captions(GtkWidget *tree)
{
    GtkTreeViewColumn *column = gtk_tree_view_get_column(GTK_TREE_VIEW(tree), COLUMN_ELEMENT);
    g_autoptr(GList) cells = gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(column));
    // Runs whenever a cell is drawn and reads the item itself, not the store, so a redraw is
    // enough to show an edited label. Its markup replaces the text that the column's attribute has
    // set just before. It captures nothing, since GTK takes it as a plain function pointer.
    const auto show = [](GtkTreeViewColumn *, GtkCellRenderer *cell, GtkTreeModel *model, GtkTreeIter *row,
                         gpointer) {
        const kvn_script_item &item = *item_of(model, row);
        // Escapes both arguments, so a caption with < or & cannot break the markup.
        g_autofree char *text =
            g_markup_printf_escaped("%s  <i>%s</i>", item.element.c_str(), caption_of(item).c_str());
        g_object_set(cell, "markup", text, nullptr);
    };
    g_object_set(cells->data, "ellipsize", PANGO_ELLIPSIZE_END, nullptr);
    gtk_tree_view_column_set_cell_data_func(column, GTK_CELL_RENDERER(cells->data), show, nullptr, nullptr);
    gtk_tree_view_column_set_min_width(column, 250);
}

clv_script_view::clv_script_view(GtkWidget *self_) : self(self_)
{
    gtk_box_pack_start(GTK_BOX(self), new_columns(), TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(self), line, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), new_buttons(), FALSE, FALSE, 0);
    status(LINE_READY, lang_get_string("status-line", "Ready"));

    // Connected only now that the panel and the help exist, because show_item fills both.
    on_signal(gtk_tree_view_get_selection(GTK_TREE_VIEW(tree)), "changed", [this] { show_item(); });
    on_signal(gtk_tree_view_get_selection(GTK_TREE_VIEW(list)), "changed",
              [this] { show_help(prototype()); });
    for (GtkWidget *table : {tree, list})
        on_table_menu(GTK_TREE_VIEW(table),
                      [this, table](GtkMenuShell *menu) { fill_menu(menu, table == tree); });
    // Has to follow new_buttons, which creates the "Reorder" button that this connects to.
    enable_drag();
    // GTK can emit "destroy" more than once, and setting paned to null makes the position be
    // stored only the first time. The null also tells run() that the view went away during a
    // trial.
    on_signal(self, "destroy", [this] {
        if (paned)
            kvn_env_cfg_set_int(PANED, gtk_paned_get_position(GTK_PANED(paned)));
        paned = nullptr;
    });
    gtk_widget_show_all(self);
}

GtkWidget *clv_script_view::new_columns()
{
    add_column(tree, lang_get_string("script-view", "Item name"), COLUMN_ELEMENT);
    add_column(tree, lang_get_string("script-view", "Item id"), COLUMN_ID);
    show_captions(tree);
    add_column(list, lang_get_string("script-view", "Item name"), COLUMN_ELEMENT);
    gtk_tree_view_set_enable_tree_lines(GTK_TREE_VIEW(tree), TRUE);
    // Typing in the tree searches the ids, not the element names.
    gtk_tree_view_set_search_column(GTK_TREE_VIEW(tree), COLUMN_ID);

    gtk_text_view_set_editable(GTK_TEXT_VIEW(help), FALSE);
    gtk_text_view_set_cursor_visible(GTK_TEXT_VIEW(help), FALSE);
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(help), GTK_WRAP_WORD);
    gtk_text_view_set_left_margin(GTK_TEXT_VIEW(help), 4);
    gtk_text_view_set_right_margin(GTK_TEXT_VIEW(help), 4);
    // Keeps Tab from stopping in the help text while it walks through the attributes.
    gtk_widget_set_can_focus(help, FALSE);

    gtk_paned_pack1(GTK_PANED(paned), scrolled(tree), FALSE, FALSE);
    GtkWidget *attributes = scrolled(panel, true);
    gtk_container_set_focus_vadjustment( // Tab leads to rows that are out of sight, too
        GTK_CONTAINER(panel), gtk_scrolled_window_get_vadjustment(GTK_SCROLLED_WINDOW(attributes)));
    gtk_paned_pack2(GTK_PANED(paned), attributes, TRUE, FALSE);
    gtk_paned_set_position(GTK_PANED(paned), kvn_env_cfg_get_int(PANED, 340));

    GtkWidget *right = gtk_vbox_new(FALSE, 4), *help_area = scrolled(help), *columns = gtk_hbox_new(FALSE, 4);
    gtk_widget_set_size_request(help_area, -1, 240);
    gtk_widget_set_size_request(right, 280, -1);
    gtk_box_pack_start(GTK_BOX(right), help_area, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(right), scrolled(list), TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(columns), paned, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(columns), right, FALSE, FALSE, 2);
    return columns;
}

GtkWidget *clv_script_view::new_buttons()
{
    GtkWidget *row = gtk_hbox_new(FALSE, 0);
    const auto add = [row](GtkWidget *widget, int width) {
        widget_at_least(widget, width);
        gtk_box_pack_start(GTK_BOX(row), widget, FALSE, FALSE, 2);
        return widget;
    };
    // Hands the callback on to the signal, so the actions below may capture this but nothing local
    // to new_buttons.
    const auto button = [&](const char *label, std::function<void()> clicked) {
        on_signal(add(gtk_button_new_with_label(label), 120), "clicked", std::move(clicked));
    };
    verbose = add(gtk_toggle_button_new_with_label(lang_get_string("script-view", "Verbose")), 120);
    button(lang_get_string("script-view", "Run script"), [this] { run(); });
    start = add(gtk_entry_new(), 240);
    gtk_widget_set_tooltip_text(start, lang_get_string("script-view", "Script root: Starting point"));
    button(lang_get_string("script-view", "Load"), [this] { choose(); });
    button(lang_get_string("script-view", "Save"), [this] { save(); });
    reorder = add(gtk_toggle_button_new_with_label(lang_get_string("script-view", "Reorder")), 120);
    gtk_widget_set_tooltip_text(reorder,
                                lang_get_string("script-view", "Drag the items of the tree to other places"));
    return clv_frame_new(nullptr, row);
}

// ---- the script and its tree ----

kvn_script_ptr clv_script_view::parse(const char *file)
{
    // A prototype file that was set for this view takes the place of the shipped one.
    const std::string shipped = gen_path({KVN_ENV.path_scripte, "prototypes.scr-inc"});
    const std::string &known = prototype_file.empty() ? shipped : prototype_file;
    std::vector<std::string> errors;
    kvn_script_load_options options;
    // The prototypes are read first and the script is then loaded into the same object, which is
    // how script->prototypes gets filled. If there is no such file, the script is loaded without
    // them.
    if (clv_exists(known.c_str()))
        options.into = kvn_script_load_from_file(known.c_str(), {}, &errors);
    kvn_script_ptr loaded;
    // Errors in the prototypes keep the script from being loaded at all, and the result is then
    // null.
    if (errors.empty())
        loaded = clv_exists(file) ? kvn_script_load_from_file(file, options, &errors)
                                  : kvn_script_load_from_mem(NEW_SCRIPT, file, options, &errors);
    // Only the first error fits into the status line. load() returns before it would set the line
    // to the path, so the error stays visible after a failure.
    if (!errors.empty())
        status(LINE_ERROR, errors.front().c_str());
    return loaded;
}

bool clv_script_view::load(const char *file)
{
    // Without a file the name "noname.scr" is used like any other path: if it exists it is loaded,
    // otherwise NEW_SCRIPT is taken, and a save writes there.
    path = file ? file : "noname.scr";
    gtk_tree_store_clear(items); // its rows and the panel know the items
    gtk_tree_store_clear(elements);
    // With the rows gone nothing is selected, so this empties the panel, whose handlers still
    // refer to items of the old script.
    show_item();
    // Lets go of the previous script, so it has to come after the rows and the panel have been
    // cleared.
    script = parse(path.c_str());
    is_changed = false;
    if (!script) {
        tell("dlg_error", lang_get_string("script-view", "ERROR: load kvn script"));
        return false;
    }
    status(LINE_READY, path.c_str());
    show_prototypes();
    add_rows(nullptr, script->root, -1);
    gtk_tree_view_expand_all(GTK_TREE_VIEW(tree));
    // "0" is the root and "0:0" its first child. Placing the cursor also selects the row, and that
    // fills the panel.
    GtkTreePath *first = gtk_tree_path_new_from_string(script->root.children.empty() ? "0" : "0:0");
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(tree), first, nullptr, FALSE);
    gtk_tree_path_free(first);
    gtk_widget_grab_focus(tree);
    return true;
}

void clv_script_view::show_prototypes()
{
    // Only the top level is listed. The children of a prototype are the definitions of its
    // attributes, which show_item uses.
    for (const auto &one : script->prototypes.children) {
        GtkTreeIter row;
        gtk_tree_store_insert_with_values(elements, &row, nullptr, -1, COLUMN_ELEMENT, one->element.c_str(),
                                          COLUMN_ID, one->id.c_str(), COLUMN_ITEM, one.get(), -1);
    }
}

// The position applies to the row of the item itself. Its descendants are appended one after the
// other, so the rows take the order of the children; -1 appends the item's row, too.
void clv_script_view::add_rows(GtkTreeIter *parent, kvn_script_item &item, int position)
{
    GtkTreeIter row;
    gtk_tree_store_insert_with_values(items, &row, parent, position, COLUMN_ELEMENT, item.element.c_str(),
                                      COLUMN_ID, item.id.c_str(), COLUMN_ITEM, &item, -1);
    for (const auto &child : item.children)
        add_rows(&row, *child, -1);
}

// Gives null if nothing is selected and leaves the row untouched then, so callers have to check
// the result before they use the row.
kvn_script_item *clv_script_view::selected(GtkTreeIter *row) const
{
    GtkTreeIter its;
    GtkTreeModel *model;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(tree)), &model, &its))
        return nullptr;
    if (row)
        *row = its;
    return item_of(model, &its);
}

const kvn_script_item *clv_script_view::prototype() const
{
    GtkTreeIter row;
    GtkTreeModel *model;
    return gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(list)), &model, &row)
               ? item_of(model, &row)
               : nullptr;
}

// ---- the panel of attributes ----

void clv_script_view::show_help(const kvn_script_item *element, const kvn_script_item *attribute) const
{
    // Either argument may be null and is left out then. If both are, the help is emptied.
    std::string text;
    for (const kvn_script_item *one : {element, attribute})
        if (one)
            text += one->id + "\n" + kvn_script_get_str(*one, "help", "") + "\n\n";
    gtk_text_buffer_set_text(gtk_text_view_get_buffer(GTK_TEXT_VIEW(help)), text.c_str(), -1);
}

void clv_script_view::add_attribute(kvn_script_item &item, const char *name,
                                    const kvn_script_item *definition)
{
    // The file name points into a temporary that lasts until the end of this statement, which is
    // enough because clv_script_attr_new copies it.
    GtkWidget *row = clv_script_attr_new(item, name,
                                         {.definition = definition,
                                          .file = clv_split_path_file(path).file.c_str(),
                                          .changed = [this] { changed(); }});
    gtk_box_pack_start(GTK_BOX(panel), row, FALSE, FALSE, 0);
    // Tab walks through the attributes, and each explains itself.
    on_signal(row, "set-focus-child", [this, row, &item, definition] {
        // The signal also comes when the focus leaves the row, which then has no focus child. The
        // help stays as it is in that case.
        if (gtk_container_get_focus_child(GTK_CONTAINER(row)))
            show_help(kvn_script_search_prototype(script->prototypes, item.element.c_str()), definition);
    });
}

void clv_script_view::show_item()
{
    // Destroys the old rows together with their handlers, which refer to the item that was shown
    // before.
    gtk_container_foreach(
        GTK_CONTAINER(panel), [](GtkWidget *child, gpointer) { gtk_widget_destroy(child); }, nullptr);
    GtkTreeIter row;
    kvn_script_item *item = selected(&row);
    if (!item)
        return show_help(nullptr);
    // The id stands in the store as a copy, so it has to be set there as well. The comparison
    // makes sure that the selected row is the one of this item.
    GtkWidget *id = clv_script_item_id_new(*item, [this, &shown = *item] {
        GtkTreeIter now;
        if (selected(&now) == &shown)
            gtk_tree_store_set(items, &now, COLUMN_ID, shown.id.c_str(), -1);
        changed();
    });
    // The root is the only item without a parent, and its id cannot be edited.
    gtk_widget_set_sensitive(id, item->parent != nullptr);
    gtk_box_pack_start(GTK_BOX(panel), id, FALSE, FALSE, 0);
    GtkWidget *separator = gtk_hseparator_new();
    gtk_box_pack_start(GTK_BOX(panel), separator, FALSE, FALSE, 4);
    // The show_all of the constructor has long passed, so whatever is added later has to be shown
    // by itself.
    gtk_widget_show(separator);

    const kvn_script_item *known = kvn_script_search_prototype(script->prototypes, item->element.c_str());
    // All the attributes that the prototype defines get a row, in its order and whether or not the
    // item sets them, so that they can be found and filled in.
    if (known)
        for (const auto &definition : known->children)
            add_attribute(*item, definition->id.c_str(), definition.get());
    std::vector<std::string> others; // a copy: what is edited may leave the item
    for (const kvn_script_attr &attribute : item->attributes)
        if (!known || !kvn_script_search_prototype(*known, attribute.name.c_str()))
            others.push_back(attribute.name);
    for (const std::string &name : others)
        add_attribute(*item, name.c_str(), nullptr);
    show_help(known);
}

// ---- changes of the tree ----

void clv_script_view::put(GtkTreeIter *at, place where, std::unique_ptr<kvn_script_item> item)
{
    kvn_script_item &neighbour = *item_of(GTK_TREE_MODEL(items), at);
    // BEFORE and AFTER need a neighbour that has a parent, so callers must not ask for a sibling
    // of the root.
    kvn_script_item &parent = where == CHILD ? neighbour : *neighbour.parent;
    auto &siblings = parent.children;
    auto position = static_cast<long>(siblings.size());
    if (where != CHILD) {
        const auto found = std::ranges::find(siblings, &neighbour, [](const auto &one) { return one.get(); });
        // Among A, B and C, BEFORE B gives 1 and AFTER B gives 2, while CHILD keeps the 3 from
        // above and appends. The position is kept as a number because adding a child can move the
        // vector's storage and invalidate iterators.
        position = found - siblings.begin() + (where == AFTER);
    }
    kvn_script_item &added = kvn_script_item_add_child(parent, std::move(item));
    // The new child arrives at the end, and the rotation brings it to its place without changing
    // the order of the others: with position 2, A B C X becomes A B X C.
    std::rotate(siblings.begin() + position, siblings.end() - 1, siblings.end());

    GtkTreeIter parent_row = *at;
    if (where != CHILD)
        gtk_tree_model_iter_parent(GTK_TREE_MODEL(items), &parent_row, at);
    // Uses the same position as in the script, so that rows and children stay in step.
    add_rows(&parent_row, added, static_cast<int>(position));
    GtkTreeIter row;
    gtk_tree_model_iter_nth_child(GTK_TREE_MODEL(items), &row, &parent_row, static_cast<int>(position));
    GtkTreePath *there = gtk_tree_model_get_path(GTK_TREE_MODEL(items), &row);
    // The first call opens the ancestors and the second one everything below the new row. The
    // cursor can then be set on a visible row, which selects it and shows its attributes.
    gtk_tree_view_expand_to_path(GTK_TREE_VIEW(tree), there);
    gtk_tree_view_expand_row(GTK_TREE_VIEW(tree), there, TRUE);
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(tree), there, nullptr, FALSE);
    gtk_tree_path_free(there);
    changed();
}

std::unique_ptr<kvn_script_item> new_item(const kvn_script_item &prototype)
{
    auto item = std::make_unique<kvn_script_item>();
    // The id of a prototype is the name of its element, and by that name show_item finds the
    // prototype again. The new item has the same id until the user gives it another.
    item->element = item->id = prototype.id;
    return item;
}

void clv_script_view::add_new(place where)
{
    GtkTreeIter row;
    const kvn_script_item *item = selected(&row), *element = prototype();
    // Needs a selection in both the tree and the list. Siblings are allowed only below the root,
    // as put() would go through a null parent otherwise.
    if (item && element && (where == CHILD || item->parent))
        put(&row, where, new_item(*element));
}

void clv_script_view::remove()
{
    GtkTreeIter row;
    kvn_script_item *item = selected(&row);
    // The root stays: the script holds it as a member, not as somebody's child that could be
    // unlinked.
    if (!item || !item->parent)
        return;
    const auto gone = kvn_script_item_unlink(*item); // ends after its row and its panel
    gtk_tree_store_remove(items, &row);
    show_item();
    changed();
}

void clv_script_view::fill_menu(GtkMenuShell *menu, bool of_tree)
{
    // Both menus act on the row selected in the tree, even the one opened over the list. Without
    // such a row the menu stays empty.
    const kvn_script_item *item = selected(), *element = prototype();
    const auto add = [menu](const std::string &label, std::function<void()> act) {
        GtkWidget *entry = gtk_menu_item_new_with_label(label.c_str());
        on_signal(entry, "activate", std::move(act));
        gtk_menu_shell_append(menu, entry);
    };
    if (!item)
        return;
    if (element) {
        const std::string name = "[" + element->element + "]        ";
        add(name + lang_get_string("script-view", "Append child"), [this] { add_new(CHILD); });
        if (item->parent) {
            add(name + lang_get_string("script-view", "Prepend sibling"), [this] { add_new(BEFORE); });
            add(name + lang_get_string("script-view", "Append sibling"), [this] { add_new(AFTER); });
        }
    }
    if (item->parent && of_tree) { // elements cannot be removed
        if (element)
            gtk_menu_shell_append(menu, gtk_separator_menu_item_new());
        add(lang_get_string("script-view", "Remove"), [this] { remove(); });
    }
}

// ---- drag and drop: new items out of the list, and with "Reorder" those of the tree ----

void clv_script_view::enable_drag()
{
    // Static because the "toggled" handler below uses the target after this function has returned.
    static char type[] = "kvn-script-item";
    static const GtkTargetEntry target = {type, GTK_TARGET_SAME_APP, 0};
    gtk_tree_view_enable_model_drag_source(GTK_TREE_VIEW(list), GDK_BUTTON1_MASK, &target, 1,
                                           GDK_ACTION_COPY);
    // Only the motion defaults are asked for, as the drop is handled below. The tree accepts
    // copies from the list and moves of its own rows.
    gtk_drag_dest_set(tree, GTK_DEST_DEFAULT_MOTION, &target, 1,
                      GdkDragAction(GDK_ACTION_COPY | GDK_ACTION_MOVE));
    on_signal(reorder, "toggled", [this] {
        if (gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(reorder)))
            gtk_tree_view_enable_model_drag_source(GTK_TREE_VIEW(tree), GDK_BUTTON1_MASK, &target, 1,
                                                   GDK_ACTION_MOVE);
        else
            gtk_tree_view_unset_rows_drag_source(GTK_TREE_VIEW(tree));
    });
    on_signal(list, "drag-begin", [this] { from_list = true; });
    on_signal(tree, "drag-begin", [this] { from_list = false; });
    // The drop itself says all that is wanted; no data travel.
    g_signal_connect(
        tree, "drag-motion",
        G_CALLBACK(+[](GtkWidget *rows, GdkDragContext *, gint x, gint y, guint, gpointer view) -> gboolean {
            const drop_place there = static_cast<clv_script_view *>(view)->find_place(x, y);
            // A null row, where the pointer is over none, takes the mark of the last place away.
            gtk_tree_view_set_drag_dest_row(GTK_TREE_VIEW(rows), there.row, there.position);
            gtk_tree_path_free(there.row);
            // FALSE lets the emission go on to the handler of the tree view itself.
            return FALSE;
        }),
        this);
    g_signal_connect(tree, "drag-drop",
                     G_CALLBACK(+[](GtkWidget *rows, GdkDragContext *context, gint x, gint y, guint time,
                                    gpointer view) -> gboolean {
                         g_signal_stop_emission_by_name(rows, "drag-drop"); // the tree has a way of its own
                         // The third argument says that the source is not to delete its data.
                         // drop() takes a moved row out by itself, and a deletion by GTK would
                         // come on top of that.
                         gtk_drag_finish(context, TRUE, FALSE, time);
                         static_cast<clv_script_view *>(view)->drop(x, y);
                         return TRUE;
                     }),
                     this);
}

bool lies_in(const kvn_script_item *item, const kvn_script_item *other)
{
    // Climbs the parents until it meets the other item or goes past the root. An item counts as
    // lying in itself.
    while (item && item != other)
        item = item->parent;
    return item;
}

// A new item that is dropped on another one goes before that, a moved one into it.
clv_script_view::drop_place clv_script_view::find_place(int x, int y) const
{
    // The path stays null where there is no row. For an item from the list, both "into" positions
    // become BEFORE and only AFTER is kept, so find_place never offers to put it inside another
    // item.
    drop_place there{nullptr, GTK_TREE_VIEW_DROP_BEFORE};
    gtk_tree_view_get_dest_row_at_pos(GTK_TREE_VIEW(tree), x, y, &there.row, &there.position);
    if (from_list && there.position != GTK_TREE_VIEW_DROP_AFTER)
        there.position = GTK_TREE_VIEW_DROP_BEFORE;
    return there;
}

void clv_script_view::drop(int x, int y)
{
    const auto [there, position] = find_place(x, y);
    if (!there)
        return;
    GtkTreeIter at;
    gtk_tree_model_get_iter(GTK_TREE_MODEL(items), &at, there);
    // The iterator is all that is needed from here on, so the path can be freed before any of the
    // returns below.
    gtk_tree_path_free(there);
    const kvn_script_item *target = item_of(GTK_TREE_MODEL(items), &at);
    const bool into =
        position == GTK_TREE_VIEW_DROP_INTO_OR_BEFORE || position == GTK_TREE_VIEW_DROP_INTO_OR_AFTER;
    const place where = into ? CHILD : position == GTK_TREE_VIEW_DROP_AFTER ? AFTER : BEFORE;
    // Nothing can stand beside the root. As an item from the list is never dropped into another,
    // dropping one on the root ends here, too.
    if (!target->parent && where != CHILD)
        return tell("dlg_info", lang_get_string("script-view", "INFO: new item can't be root"));
    if (from_list) {
        if (const kvn_script_item *element = prototype())
            return put(&at, where, new_item(*element));
        return tell("dlg_info", lang_get_string("script-view", "INFO: no selection"));
    }
    GtkTreeIter row;
    kvn_script_item *moved = selected(&row);
    // An item cannot go into itself or one of its descendants, since the unlinking would take the
    // target out of the tree along with it.
    if (!moved || !moved->parent || lies_in(target, moved))
        return;
    // Taken out before put() counts, so the position refers to the shortened list. Moving A behind
    // C in A B C leaves B C, gives position 2 and ends as B C A. The unique_ptr keeps the item
    // alive in between.
    auto item = kvn_script_item_unlink(*moved);
    gtk_tree_store_remove(items, &row); // the other rows stay valid
    put(&at, where, std::move(item));
}

// ---- files ----

std::string clv_script_view::text() const
{
    char *text = nullptr;
    size_t size = 0;
    FILE *memory = open_memstream(&text, &size);
    kvn_script_print_script(*script, memory);
    // Closing the stream flushes it, and only then are the pointer and the size final. The buffer
    // comes from malloc and has to be released with free.
    fclose(memory);
    const std::string result(text, size);
    free(text);
    return result;
}

void clv_script_view::save()
{
    // A script that failed to load leaves null here, which keeps its file from being replaced.
    if (!script)
        return tell("dlg_info", lang_get_string("script-view", "INFO: nothing to do"));
    // On failure is_changed stays set, so closing still asks about the edits.
    if (replace_file(path.c_str(), text()) != REPLACE_OK)
        return tell("dlg_error", (std::string(lang_get_string("script-view", "ERROR: open script file")) +
                                  "\n" + path + "\n" + strerror(errno))
                                     .c_str());
    is_changed = false;
    status(LINE_READY,
           clv_strdup_printf("%s: %s", lang_get_string("script-view", "Saved"), path.c_str()).c_str());
}

void clv_script_view::choose()
{
    const path_parts now = clv_split_path_file(path);
    const std::string chosen =
        file_sel_read(self, lang_get_string("script-view", "Load script"), now.directory.c_str(), nullptr);
    // The question about unsaved changes comes after a file has been chosen, so cancelling the
    // file dialog never asks. Answering no keeps the current script.
    if (!chosen.empty() && clv_script_view_may_close(self))
        load(chosen.c_str());
}

// ---- trying it ----

// A window that ends the program would end the editor, too.
void keep_program(kvn_script_item &item)
{
    // Goes through all descendants, as any of them may carry the attribute. It is meant for the
    // copy of a trial run only, since it changes the items it is given.
    std::erase_if(item.attributes, [](const kvn_script_attr &one) { return one.name == "default_destroy"; });
    for (const auto &child : item.children)
        keep_program(*child);
}

void clv_script_view::run()
{
    if (!script || script->root.children.empty())
        return tell("dlg_info", lang_get_string("script-view", "INFO: nothing to do"));
    std::vector<std::string> errors;
    // Printing and parsing again gives a copy that includes unsaved edits, and whatever the trial
    // does to its items does not reach the edited ones. Being local, it outlives the window, which
    // is gone before this function returns.
    const kvn_script_ptr copy = kvn_script_load_from_mem(text(), path.c_str(), {}, &errors);
    if (!copy) {
        status(LINE_ERROR, errors.front().c_str());
        return tell("dlg_error", lang_get_string("script-view", "ERROR: load kvn script"));
    }
    keep_program(copy->root);
    copy->verbose = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(verbose));
    copy->image_directory = clv_split_path_file(path).directory;
    // The entry names the id to start from. If it is empty, the first child of the root is taken,
    // which exists because an empty root was turned away above.
    const std::string wanted = gtk_entry_get_text(GTK_ENTRY(start)),
                      id = wanted.empty() ? copy->root.children.front()->id : wanted;

    // Some items make a window of their own, all others stand in ours.
    GtkWidget *window = clv_top_new(600, 480);
    gtk_widget_set_name(window, "ClvScriptTest");
    GtkWidget *built = kvn_script_exec(*copy, id.c_str(), window);
    if (!built) { // which has been told
        LogPrint(LOG_TIME, "ERROR: Execute script\n");
        status(LINE_ERROR, copy->errors.empty() ? "" : copy->errors.front().c_str());
        gtk_widget_destroy(window);
        return;
    }
    // If the script built a toplevel of its own, that becomes the window of the trial and the
    // prepared one is destroyed: exchange returns the old pointer while storing the new one.
    if (built != window && gtk_widget_is_toplevel(built))
        gtk_widget_destroy(std::exchange(window, built));
    else if (copy->top && !gtk_widget_get_parent(built))
        gtk_container_add(GTK_CONTAINER(window), built);
    // Remembered because the trial switches to "state-test", and the editor has to get its own
    // state back afterwards.
    const unsigned state = kvn_script_signal_get_current_state();
    {
        modal_loop loop(window, self);
        kvn_script_change_state(nullptr, "state-test");
        gtk_widget_show(window);
        loop.run();
        // The user may have closed the window already, and destroying it a second time would touch
        // a dead widget.
        if (!loop.window_gone())
            gtk_widget_destroy(window);
    }
    kvn_script_change_state_by_id(nullptr, state);
    // The editor itself can be destroyed while the loop runs. Its destroy handler sets paned to
    // null, and the status line must not be used then.
    if (paned)
        status(LINE_READY, lang_get_string("status-line", "Ready"));
}

} // namespace

GType clv_script_view_get_type()
{
    // The type is registered on the first call only, and later calls return the same one.
    static const GType type = widget_class<clv_script_view>("ClvScriptView", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_script_view_new() { return widget_new(clv_script_view_get_type()); }

// Takes effect at the next load, so it has to be called before clv_script_view_set_file. Null goes
// back to the shipped prototypes.
void clv_script_view_set_prototype_file(GtkWidget *view, const char *path)
{
    view_of(view).prototype_file = path ? path : "";
}

bool clv_script_view_set_file(GtkWidget *view, const char *path) { return view_of(view).load(path); }

bool clv_script_view_may_close(GtkWidget *view)
{
    // Asks only if there is something to lose; without changes the answer is true at once.
    return !view_of(view).is_changed || clv_yes_no(view, lang_get_string("common", "Discard changes Y/N ?"),
                                                   {.icon = icon_get("dlg_warning")});
}
