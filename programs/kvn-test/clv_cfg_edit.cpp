/*
 * Shows a configuration as a tree beside a form, and lets the user edit, insert, move and save its
 * items. The rows hold bare pointers to items that cfg owns, so show() replaces rows and cfg
 * together. Selecting a row hands its item to the form, and the rows read their texts from the
 * items when they are drawn. Moving touches the rows alone, so their order and groups can differ
 * from those in cfg; saving therefore builds a new tree from the rows.
 */
#include "clv_cfg_edit.h"
#include "clv_cfg_edit_entry.h"

#include "config/cfg.h"
#include "config/kvn_cfg_text.h"
#include "dialog/clv_dialog.h"
#include "dialog/table_menu.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

#include <gdk/gdkkeysyms.h>

#include <ranges>

namespace
{

// ---- rows: each points to its item ----

kvn_cfg_item &item_at(GtkTreeModel *rows, GtkTreeIter *place)
{
    gpointer item = nullptr;
    gtk_tree_model_get(rows, place, 0, &item, -1);
    return *static_cast<kvn_cfg_item *>(item);
}

// The tree store's own version of the interface, to which may_drop() hands on.
GtkTreeDragDestIface *tree_store_drops;

// Only groups take rows.
gboolean may_drop(GtkTreeDragDest *rows, GtkTreePath *path, GtkSelectionData *row)
{
    // `path` is where the row would be inserted, so its parent decides: for 2:0 that is row 2,
    // which must be a group. A path of depth 1, such as 3, lies at the top and goes straight to
    // the store's own check.
    GtkTreeModel *model = GTK_TREE_MODEL(rows);
    GtkTreePath *above = gtk_tree_path_copy(path);
    GtkTreeIter place;
    const bool into_item = gtk_tree_path_get_depth(above) > 1 && gtk_tree_path_up(above) &&
                           gtk_tree_model_get_iter(model, &place, above) &&
                           item_at(model, &place).type != KVN_CFG_TYP_GROUP;
    gtk_tree_path_free(above);
    return !into_item && tree_store_drops->row_drop_possible(rows, path, row);
}

GtkTreeStore *rows_new()
{
    static const GType type = [] {
        // The subclass gets the interface again with one function changed; the others stay those
        // of the tree store. tree_store_drops is set at the same moment, before a drop can need
        // it.
        const GType rows = widget_subclass("ClvCfgRows", GTK_TYPE_TREE_STORE);
        const GInterfaceInfo drops = {
            [](gpointer iface, gpointer) {
                tree_store_drops = static_cast<GtkTreeDragDestIface *>(g_type_interface_peek_parent(iface));
                static_cast<GtkTreeDragDestIface *>(iface)->row_drop_possible = may_drop;
            },
            nullptr, nullptr};
        g_type_add_interface_static(rows, GTK_TYPE_TREE_DRAG_DEST, &drops);
        return rows;
    }();
    GtkTreeStore *rows = GTK_TREE_STORE(g_object_new(type, nullptr));
    GType column = G_TYPE_POINTER;
    gtk_tree_store_set_column_types(rows, 1, &column);
    return rows;
}

// From the last to the first: a tree store appends by walking past all rows.
void add_rows(GtkTreeStore *rows, GtkTreeIter *above, const kvn_cfg_item &group)
{
    // Inserting at position 0 from the back keeps the order: of a, b, c first c goes in, then b
    // above it, then a. An unlinked item is left out with what is below it.
    for (const auto &item : std::views::reverse(group.children()))
        if (!item->unlinked()) {
            GtkTreeIter row;
            gtk_tree_store_insert_with_values(rows, &row, above, 0, 0, item.get(), -1);
            add_rows(rows, &row, *item);
        }
}

// The way back from rows to items, group by group. The rows give the order, since moving or
// inserting a row does not rearrange cfg.
void copy_items(GtkTreeModel *rows, GtkTreeIter *above, kvn_cfg_item &group)
{
    GtkTreeIter row;
    for (bool more = gtk_tree_model_iter_children(rows, &row, above); more;
         more = gtk_tree_model_iter_next(rows, &row)) {
        const kvn_cfg_item &item = item_at(rows, &row);
        kvn_cfg_item &copy = group.append(kvn_cfg_dup_item(item));
        copy.mask = item.mask;
        copy_items(rows, &row, copy);
    }
}

// ---- the widget ----

struct clv_cfg_edit {
    explicit clv_cfg_edit(GtkWidget *self);

    void add_column(const char *title, int width, const char *(*text)(const kvn_cfg_item &item));
    bool selected(GtkTreeIter &row) const
    {
        return gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(view)), nullptr,
                                               &row);
    }
    void show(std::shared_ptr<kvn_cfg> shown);
    void show_selected();
    void changed();
    bool open_group(guint key);
    bool move(guint key);
    bool move_to(GtkTreePath *from, GtkTreePath *to);

    GtkWidget *self, *view, *form;
    GtkTreeModel *rows;
    std::shared_ptr<kvn_cfg> cfg; // owns the items; their order and groups are those of the rows
};

clv_cfg_edit::clv_cfg_edit(GtkWidget *self_)
    : self(self_), view(gtk_tree_view_new()), form(clv_cfg_edit_entry_new())
{
    // The columns come before the fixed height mode below, which GTK allows only if their sizing
    // is fixed, as add_column() makes it.
    add_column(lang_get_string("common", "Identifier"), 160,
               [](const kvn_cfg_item &item) { return item.name().c_str(); });
    add_column(lang_get_string("common", "Type"), 75, [](const kvn_cfg_item &item) {
        return item.type == KVN_CFG_TYP_ENABLE    ? "enable"
               : item.type == KVN_CFG_TYP_DISABLE ? "disable"
                                                  : kvn_cfg_get_typ_str(item);
    });
    add_column(lang_get_string("common", "Class"), 85, kvn_cfg_get_class_str);
    add_column(lang_get_string("common", "Access"), 70, kvn_cfg_get_access_str);
    gtk_tree_view_column_set_expand(gtk_tree_view_get_column(GTK_TREE_VIEW(view), 0), TRUE);
    GtkTreeView *tree = GTK_TREE_VIEW(view);
    gtk_tree_view_set_fixed_height_mode(tree, TRUE); // else each of ten thousand rows is measured
    gtk_tree_view_set_enable_tree_lines(tree, TRUE);
    gtk_tree_view_set_reorderable(tree, TRUE);
    gtk_tree_view_set_enable_search(tree, FALSE);

    GtkWidget *scrolled = gtk_scrolled_window_new(nullptr, nullptr), *paned = gtk_hpaned_new();
    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_AUTOMATIC);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    gtk_paned_pack1(GTK_PANED(paned), scrolled, TRUE, FALSE);
    gtk_paned_pack2(GTK_PANED(paned), form, TRUE, FALSE);
    gtk_box_pack_start(GTK_BOX(self), paned, TRUE, TRUE, 0);
    gtk_widget_show_all(paned);
    on_signal(self, "realize", [this, paned] {
        gtk_paned_set_position(GTK_PANED(paned), gtk_widget_get_toplevel(self)->allocation.width / 2);
    });

    on_signal(gtk_tree_view_get_selection(tree), "changed", [this] { show_selected(); });
    on_signal(form, "changed", [this] { changed(); });
    on_table_menu(tree, [this](GtkMenuShell *menu) {
        GtkWidget *insert = gtk_menu_item_new_with_label(lang_get_string("common", "Insert"));
        on_signal(insert, "activate", [this] { clv_cfg_edit_insert(self); });
        gtk_menu_shell_append(menu, insert);
    });
    // The mask drops Num Lock and the like, so plain Left and Right open and close groups, and Alt
    // with an arrow moves the row. False leaves the key to the tree view.
    on_event(view, "key-press-event", [this](GdkEvent *event) {
        const guint modifiers = event->key.state & gtk_accelerator_get_default_mod_mask();
        return modifiers == 0               ? open_group(event->key.keyval)
               : modifiers == GDK_MOD1_MASK ? move(event->key.keyval)
                                            : false;
    });
    show(std::make_shared<kvn_cfg>());
}

void clv_cfg_edit::add_column(const char *title, int width, const char *(*text)(const kvn_cfg_item &item))
{
    GtkTreeViewColumn *column = gtk_tree_view_column_new();
    GtkCellRenderer *cell = gtk_cell_renderer_text_new();
    gtk_tree_view_column_set_title(column, title);
    gtk_tree_view_column_pack_start(column, cell, TRUE);
    gtk_tree_view_column_set_cell_data_func(
        column, cell,
        [](GtkTreeViewColumn *, GtkCellRenderer *renderer, GtkTreeModel *model, GtkTreeIter *row,
           gpointer get) {
            const auto get_text = reinterpret_cast<const char *(*)(const kvn_cfg_item &)>(get);
            g_object_set(renderer, "text", clv_str_valid(get_text(item_at(model, row))).c_str(), nullptr);
        },
        reinterpret_cast<gpointer>(text), nullptr);
    gtk_tree_view_column_set_sizing(column, GTK_TREE_VIEW_COLUMN_FIXED);
    gtk_tree_view_column_set_fixed_width(column, width);
    gtk_tree_view_column_set_resizable(column, TRUE);
    gtk_tree_view_append_column(GTK_TREE_VIEW(view), column);
}

void clv_cfg_edit::show(std::shared_ptr<kvn_cfg> shown)
{
    // The form lets go of its item first, as that belongs to the configuration given up below.
    clv_cfg_edit_entry_set_item(form, nullptr);
    GtkTreeStore *store = rows_new();
    add_rows(store, nullptr, shown->root);
    rows = GTK_TREE_MODEL(store);
    gtk_tree_view_set_model(GTK_TREE_VIEW(view), rows);
    g_object_unref(store); // the view holds it
    // Done after the view has changed its model: the old rows point into the old configuration,
    // which this may free.
    cfg = std::move(shown);
    GtkTreePath *first = gtk_tree_path_new_first();
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(view), first, nullptr, FALSE);
    gtk_tree_path_free(first);
    // Connected once the rows are in, so that loading does not count as a change.
    for (const char *signal : {"row-inserted", "row-deleted"})
        on_signal(rows, signal, [this] {
            show_selected(); // a group that has got its first item keeps its type from now on
            changed();
        });
}

void clv_cfg_edit::show_selected()
{
    GtkTreeIter row;
    if (selected(row))
        clv_cfg_edit_entry_set_item(form, &item_at(rows, &row), gtk_tree_model_iter_has_child(rows, &row));
    else
        clv_cfg_edit_entry_set_item(form, nullptr);
}

void clv_cfg_edit::changed()
{
    // Drawing again is enough: the cells fetch their text from the items, and the store itself
    // holds none.
    gtk_widget_queue_draw(view);
    GtkWidget *window = gtk_widget_get_toplevel(self);
    if (CLV_IS_DIALOG(window))
        clv_dialog_set_changed(window, true);
}

// Right opens it; left closes it, and from one of its items leads to it.
bool clv_cfg_edit::open_group(guint key)
{
    GtkTreeIter row;
    if ((key != GDK_KEY_Left && key != GDK_KEY_Right) || !selected(row))
        return false;
    // collapse_row() gives false for a closed group or a plain item, and Left then goes to the
    // parent: from 1:2 to 1. At the top nothing happens, but the key still counts as used.
    GtkTreeView *tree = GTK_TREE_VIEW(view);
    GtkTreePath *path = gtk_tree_model_get_path(rows, &row);
    if (key == GDK_KEY_Right)
        gtk_tree_view_expand_row(tree, path, FALSE);
    else if (!gtk_tree_view_collapse_row(tree, path) && gtk_tree_path_get_depth(path) > 1 &&
             gtk_tree_path_up(path))
        gtk_tree_view_set_cursor(tree, path, nullptr, FALSE);
    gtk_tree_path_free(path);
    return true;
}

// ---- moving rows by keys, as the mouse does ----

// Up and down among those of its group; right: into the group above it; left: out of its own.
bool clv_cfg_edit::move(guint key)
{
    GtkTreeIter row;
    if (!selected(row))
        return false;
    // `to` is the place to insert before, counted while the old row is still there. Down therefore
    // goes two on: row 1 aims at 3, behind row 2, and ends as 2 once the old one is gone. Left
    // aims behind the parent, from 1:2 to 2. Right aims at the end of the row above: 3 goes to 2:4
    // if row 2 has four below it, and may_drop() refuses when that is no group.
    GtkTreePath *from = gtk_tree_model_get_path(rows, &row), *to = gtk_tree_path_copy(from);
    bool possible = false;
    switch (key) {
    case GDK_KEY_Up: possible = gtk_tree_path_prev(to); break;
    case GDK_KEY_Down:
        gtk_tree_path_next(to);
        gtk_tree_path_next(to);
        possible = true;
        break;
    case GDK_KEY_Left:
        possible = gtk_tree_path_get_depth(to) > 1 && gtk_tree_path_up(to);
        gtk_tree_path_next(to);
        break;
    case GDK_KEY_Right: {
        GtkTreeIter group;
        possible = gtk_tree_path_prev(to) && gtk_tree_model_get_iter(rows, &group, to);
        if (possible)
            gtk_tree_path_append_index(to, gtk_tree_model_iter_n_children(rows, &group));
        break;
    }
    default: break;
    }
    const bool moved = possible && move_to(from, to);
    gtk_tree_path_free(from);
    gtk_tree_path_free(to);
    return moved;
}

// Plays a drag and drop without the mouse, so that keys obey may_drop(), too. The store copies the
// row with those below it, and removing the old one is left to this function. The copied rows
// point to the same items.
bool clv_cfg_edit::move_to(GtkTreePath *from, GtkTreePath *to)
{
    GtkSelectionData data = {};
    data.target = gdk_atom_intern_static_string("GTK_TREE_MODEL_ROW");
    gtk_tree_set_row_drag_data(&data, rows, from);
    // Paths shift as rows come and go, while references follow. Moving row 1 to 0 pushes the old
    // row to 2, and that is the one to delete; new_row follows the copy in the same way during the
    // deletion.
    GtkTreeRowReference *old_row = gtk_tree_row_reference_new(rows, from);
    const bool moved = gtk_tree_drag_dest_row_drop_possible(GTK_TREE_DRAG_DEST(rows), to, &data) &&
                       gtk_tree_drag_dest_drag_data_received(GTK_TREE_DRAG_DEST(rows), to, &data);
    g_free(data.data);
    if (moved) {
        GtkTreeRowReference *new_row = gtk_tree_row_reference_new(rows, to);
        GtkTreePath *old_path = gtk_tree_row_reference_get_path(old_row);
        gtk_tree_drag_source_drag_data_delete(GTK_TREE_DRAG_SOURCE(rows), old_path);
        gtk_tree_path_free(old_path);
        GtkTreePath *new_path = gtk_tree_row_reference_get_path(new_row);
        gtk_tree_row_reference_free(new_row);
        gtk_tree_view_expand_to_path(GTK_TREE_VIEW(view), new_path);
        gtk_tree_view_set_cursor(GTK_TREE_VIEW(view), new_path, nullptr, FALSE);
        gtk_tree_path_free(new_path);
    }
    gtk_tree_row_reference_free(old_row);
    return moved;
}

clv_cfg_edit &self_of(GtkWidget *edit) { return members<clv_cfg_edit>(edit); }

} // namespace

GType clv_cfg_edit_get_type()
{
    static const GType type = widget_class<clv_cfg_edit>("ClvCfgEdit", GTK_TYPE_VBOX);
    return type;
}

GtkWidget *clv_cfg_edit_new() { return widget_new(clv_cfg_edit_get_type()); }

bool clv_cfg_edit_load(GtkWidget *edit, const char *path)
{
    // A file that cannot be read leaves an empty tree to work with.
    auto cfg = kvn_cfg_read(path);
    const bool read = cfg != nullptr;
    self_of(edit).show(read ? std::move(cfg) : std::make_shared<kvn_cfg>());
    gtk_widget_grab_focus(self_of(edit).view);
    return read;
}

void clv_cfg_edit_create(GtkWidget *edit)
{
    self_of(edit).show(std::make_shared<kvn_cfg>());
    gtk_widget_grab_focus(self_of(edit).view); // where items are inserted
}

bool clv_cfg_edit_is_empty(GtkWidget *edit)
{
    return gtk_tree_model_iter_n_children(self_of(edit).rows, nullptr) == 0;
}

bool clv_cfg_edit_is_valid(GtkWidget *edit) { return clv_cfg_edit_entry_is_valid(self_of(edit).form); }

int clv_cfg_edit_save(GtkWidget *edit, const char *path)
{
    // An empty tree is not written, and that counts as success.
    if (clv_cfg_edit_is_empty(edit))
        return CFG_OK;
    const clv_cfg_edit &self = self_of(edit);
    // A read error at the path ends the save before anything is written there. Otherwise the old
    // contents make way for copies made from the rows; cfg stays as it is, so editing can go on.
    const auto target = kvn_cfg_new(path, LOCK_MODE_NONE);
    if (target->read_error)
        return target->read_error;
    target->root.clear();
    target->version = self.cfg->version;
    target->content_version = self.cfg->content_version;
    target->keeps_words = true;
    copy_items(self.rows, nullptr, target->root);
    return kvn_cfg_write(*target);
}

void clv_cfg_edit_insert(GtkWidget *edit)
{
    clv_cfg_edit &self = self_of(edit);
    // The root owns the new item even when its row goes into a group; saving goes by the rows.
    kvn_cfg_item &item = self.cfg->root.append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_VOID, "NewItem"));
    GtkTreeStore *store = GTK_TREE_STORE(self.rows);
    GtkTreeIter at, row;
    // With a null parent the store takes that of the sibling, so the row comes right before the
    // selected one, in the same group.
    if (self.selected(at))
        gtk_tree_store_insert_before(store, &row, nullptr, &at);
    else
        gtk_tree_store_append(store, &row, nullptr);
    gtk_tree_store_set(store, &row, 0, &item, -1);
    GtkTreePath *path = gtk_tree_model_get_path(self.rows, &row);
    // This moves the selection, too, which puts the new item into the form before the focus goes
    // there.
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(self.view), path, nullptr, FALSE);
    gtk_tree_path_free(path);
    gtk_widget_child_focus(self.form, GTK_DIR_TAB_FORWARD); // its name comes next
}
