/*
 * Mirrors the tools of a tool_root in a list, with a column for the kind and one for the name, and
 * sends what the user does there back to the root. Order, selection and names belong to the root
 * and its tools: handlers here change them there, and the events that reach hear() bring the list
 * up to date. While the code itself fills the list or selects a row, showing keeps the selection
 * signal from going back to the root. A layout script can add a pop-up menu, which update_menu()
 * keeps in step with the chosen tool and the image.
 */
#include "view/clv_tool_box.h"

#include "dialog/dialog_rows.h"
#include "dialog/typed_cell.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "script/kvn_script.h"
#include "script/script_module.h"
#include "script/script_signal.h"
#include "script/signal_command.h"

#include <algorithm>
#include <utility>

namespace
{

struct clv_tool_box {
    explicit clv_tool_box(GtkWidget *self);
    GtkCellRenderer *add_column(const char *title, GtkTreeCellDataFunc show);
    void follow(tool_root *its_root);
    void hear(tool_event event);

    tool *selected() const; // null: none
    void show_selected();
    void show_order();
    void move(int step);
    void rename(const char *path, const char *text);

    bool press(const GdkEventButton &event);
    void pop_up(guint button, guint32 time);
    void set_script(bool is_text, const char *script_text, const char *group);
    void update_menu();

    GtkWidget *self, *view;                                     // view is null once it has been destroyed
    // The rows hold plain pointers to tools that the root owns, so they have to be emptied when
    // the root ends or is replaced.
    GtkListStore *rows = gtk_list_store_new(1, G_TYPE_POINTER); // the view's: a tool each
    tool_root *root = nullptr;                                  // null: none, or it has ended
    bool showing = false;
    kvn_script_ptr script; // of the menu
    GtkWidget *menu = nullptr;
    bool is_image = false, is_version = false;
};

clv_tool_box &get(GtkWidget *box) { return members<clv_tool_box>(box); }

// Callers use the result unchecked. That holds because show_order() inserts a row together with
// its tool.
tool *tool_at(GtkTreeModel *rows, GtkTreeIter &row)
{
    gpointer which = nullptr;
    gtk_tree_model_get(rows, &row, 0, &which, -1);
    return static_cast<tool *>(which);
}

std::string kind_of(const tool &which) { return lang_get_string("tool", which.info.row); }
std::string name_of(const tool &which) { return clv_str_valid(which.name); }

void show_kind(GtkTreeViewColumn *, GtkCellRenderer *cell, GtkTreeModel *rows, GtkTreeIter *row, gpointer)
{
    g_object_set(cell, "text", kind_of(*tool_at(rows, *row)).c_str(), nullptr);
}

void show_name(GtkTreeViewColumn *, GtkCellRenderer *cell, GtkTreeModel *rows, GtkTreeIter *row, gpointer)
{
    const tool &which = *tool_at(rows, *row);
    // The cell can be edited if this kind of tool has a name and the name is not a chosen one; in
    // other rows it is just shown.
    const gboolean is_typed = which.info.name && !which.info.name_is_chosen;
    g_object_set(cell, "text", name_of(which).c_str(), "editable", is_typed, nullptr);
}

// Leaves 8 pixels of the column for what surrounds the text: in a column 100 wide, 92 still fits
// and 93 counts as cut. The full text is measured, not the ellipsized one on the screen.
bool is_cut(GtkWidget *view, int column, const std::string &text)
{
    constexpr int AROUND = 8;
    const int width = gtk_tree_view_column_get_width(gtk_tree_view_get_column(GTK_TREE_VIEW(view), column));
    return text_width(view, text.c_str()) > width - AROUND;
}

// Both texts of a tool, when one of them has no room.
gboolean show_whole(GtkWidget *view, int x, int y, gboolean by_key, GtkTooltip *tooltip, gpointer)
{
    GtkTreeModel *rows = nullptr;
    GtkTreeIter row;
    // Fails where there is no row, and then there is no tip. Otherwise it fills in the model and
    // the row.
    if (!gtk_tree_view_get_tooltip_context(GTK_TREE_VIEW(view), &x, &y, by_key, &rows, nullptr, &row))
        return FALSE;
    const tool &which = *tool_at(rows, row);
    const std::string kind = kind_of(which), name = name_of(which);
    gtk_tooltip_set_text(tooltip, (name.empty() ? kind : kind + '\n' + name).c_str());
    // The return value decides whether the tip appears, whatever text was set above. The columns 0
    // and 1 follow the order of the add_column() calls in the constructor.
    return is_cut(view, 0, kind) || is_cut(view, 1, name);
}

clv_tool_box::clv_tool_box(GtkWidget *its_self) : self(its_self)
{
    view = gtk_tree_view_new_with_model(GTK_TREE_MODEL(rows));
    // The view has its own reference, so the rows end with it.
    g_object_unref(rows);
    gtk_tree_view_set_enable_search(GTK_TREE_VIEW(view), FALSE); // its keys are commands of the window
    add_column(lang_get_string("tool", "Tools"), show_kind);
    // Without a capture the lambda can become a plain C function; the object comes as the signal's
    // user data instead.
    const auto edited = [](GtkCellRendererText *, const char *path, const char *text, gpointer box) {
        static_cast<clv_tool_box *>(box)->rename(path, text);
    };
    GtkCellRenderer *const name = add_column(lang_get_string("tool", "Masking name"), show_name);
    g_signal_connect(name, "edited", G_CALLBACK(+edited), this);
    typed_cell_keep(name);
    gtk_box_pack_start(GTK_BOX(self), view, TRUE, TRUE, 0);
    gtk_widget_show(view);

    gtk_widget_set_has_tooltip(view, TRUE);
    g_signal_connect(view, "query-tooltip", G_CALLBACK(+show_whole), nullptr);
    // Clearing the rows in show_order() changes the list's selection as well. Passed on, that
    // would take away the root's selection before show_selected() reads it.
    on_signal(gtk_tree_view_get_selection(GTK_TREE_VIEW(view)), "changed", [this] {
        if (!showing && root)
            tool_root_set_selected(*root, selected());
    });
    on_event(view, "button-press-event", [this](GdkEvent *event) { return press(event->button); });
    on_event(view, "popup-menu",
             [this](GdkEvent *) { return pop_up(0, gtk_get_current_event_time()), true; });
    // GTK can emit "destroy" more than once; a null view marks that the work is done. follow() has
    // to run before view is cleared, as it still empties the list and sets the view's focus.
    on_signal(self, "destroy", [this] {
        if (!view)
            return;
        follow(nullptr);
        set_script(true, nullptr, nullptr);
        view = nullptr;
    });
}

GtkCellRenderer *clv_tool_box::add_column(const char *title, GtkTreeCellDataFunc show)
{
    GtkCellRenderer *const cell = gtk_cell_renderer_text_new();
    g_object_set(cell, "ellipsize", PANGO_ELLIPSIZE_END, "width-chars", 13, nullptr);
    GtkTreeViewColumn *const column = gtk_tree_view_column_new();
    gtk_tree_view_column_set_title(column, title);
    gtk_tree_view_column_set_expand(column, TRUE);
    gtk_tree_view_column_set_resizable(column, TRUE);
    gtk_tree_view_column_pack_start(column, cell, TRUE);
    // The text is fetched from the tool when the cell is drawn and is not stored in the row. So
    // hear() answers TOOL_CHANGED with a redraw and leaves the rows alone.
    gtk_tree_view_column_set_cell_data_func(column, cell, show, nullptr, nullptr);
    gtk_tree_view_append_column(GTK_TREE_VIEW(view), column);
    return cell;
}

// ---- the tools ----

void clv_tool_box::follow(tool_root *its_root)
{
    // The old root is left first, with the same key, this, that it was listened to with; else it
    // could go on calling this object.
    if (root)
        tool_root_unlisten(*root, this);
    root = its_root;
    if (root)
        tool_root_listen(*root, this, [this](tool_event event, tool *) { hear(event); });
    show_order();
}

// An event without a case of its own rebuilds the list. When the root ends, root becomes null
// before show_order() runs, so the list is emptied and no tool is touched.
void clv_tool_box::hear(tool_event event)
{
    switch (event) {
    case TOOL_SELECTED: show_selected(); break;
    case TOOL_CHANGED: gtk_widget_queue_draw(view); break;
    case TOOL_UNDO: break;
    case TOOL_ROOT_ENDS: root = nullptr; [[fallthrough]];
    default: show_order();
    }
}

// What the list has selected, which can be ahead of root->selected: the "changed" handler uses it
// to tell the root.
tool *clv_tool_box::selected() const
{
    GtkTreeIter row;
    GtkTreeSelection *const selection = gtk_tree_view_get_selection(GTK_TREE_VIEW(view));
    return gtk_tree_selection_get_selected(selection, nullptr, &row) ? tool_at(GTK_TREE_MODEL(rows), row)
                                                                     : nullptr;
}

void clv_tool_box::show_order()
{
    showing = true;
    // The rows are made anew in the order of root->tools, with the pointer set in the same call as
    // the row. A row without its tool would make show_kind() and show_name() follow a null
    // pointer.
    gtk_list_store_clear(rows);
    if (root)
        for (const auto &which : root->tools)
            gtk_list_store_insert_with_values(rows, nullptr, -1, 0, which.get(), -1);
    gtk_widget_set_can_focus(view, root && !root->tools.empty()); // else it is one large focus frame
    showing = false;
    // Clearing took the selection away; it is set again from the root. This comes after showing is
    // reset, as show_selected() sets and resets that flag itself.
    show_selected();
}

void clv_tool_box::show_selected()
{
    showing = true;
    GtkTreeSelection *const selection = gtk_tree_view_get_selection(GTK_TREE_VIEW(view));
    // The index in root->tools is also the row, since show_order() fills the list in that order:
    // the third tool has the path index 2. The selected tool must be one of root->tools.
    if (tool *const which = root ? root->selected : nullptr) {
        const auto at = std::ranges::find(root->tools, which, &std::unique_ptr<tool>::get);
        GtkTreePath *const path =
            gtk_tree_path_new_from_indices(static_cast<int>(at - root->tools.begin()), -1);
        gtk_tree_view_set_cursor(GTK_TREE_VIEW(view), path, nullptr, FALSE);
        gtk_tree_path_free(path);
    } else {
        gtk_tree_selection_unselect_all(selection);
    }
    showing = false;
    // Needed without a selection, too: the menu depends on the kind of the chosen tool, or on
    // there being none.
    update_menu();
}

// One place up or down in the list, which is the order of masks and parameters.
void clv_tool_box::move(int step)
{
    if (!root || !root->selected)
        return;
    std::vector<tool *> order;
    for (const auto &which : root->tools)
        order.push_back(which.get());
    // With tools a, b, c and c chosen, a step of -1 gives from 2 and to 1, hence a, c, b. At
    // either end, to falls outside the list and nothing moves.
    const auto from = std::ranges::find(order, root->selected) - order.begin(), to = from + step;
    if (to < 0 || to >= std::ssize(order))
        return;
    std::swap(order[static_cast<size_t>(from)], order[static_cast<size_t>(to)]);
    // root->tools is not touched here, as it owns the tools: the root gets the wanted order as
    // plain pointers.
    tool_root_set_order(*root, order);
}

void clv_tool_box::rename(const char *path, const char *text)
{
    GtkTreeIter row;
    // The path is the row's number as text. If there is no such row any more, the edit is dropped.
    if (!gtk_tree_model_get_iter_from_string(GTK_TREE_MODEL(rows), &row, path))
        return;
    tool &which = *tool_at(GTK_TREE_MODEL(rows), row);
    // The name goes into the tool, as the row has no copy of it; tool_changed() then makes the
    // change known.
    which.name = text;
    tool_changed(which);
}

// ---- the mouse and the menu ----

bool clv_tool_box::press(const GdkEventButton &event)
{
    g_signal_emit_by_name(self, "activity");
    // Other presses go on to the tree view, which selects the row by itself.
    if (event.type != GDK_BUTTON_PRESS || event.button != 3)
        return false;
    // Stays null when the press hits no row; the menu then means the tool that was chosen before.
    GtkTreePath *path = nullptr;
    if (gtk_tree_view_get_path_at_pos(GTK_TREE_VIEW(view), static_cast<int>(event.x),
                                      static_cast<int>(event.y), &path, nullptr, nullptr, nullptr))
        gtk_tree_view_set_cursor(GTK_TREE_VIEW(view), path, nullptr, FALSE); // its commands mean this one
    gtk_tree_path_free(path);
    pop_up(event.button, event.time);
    return true;
}

void clv_tool_box::pop_up(guint button, guint32 time)
{
    if (menu)
        gtk_menu_popup(GTK_MENU(menu), nullptr, nullptr, nullptr, nullptr, button, time);
}

void clv_tool_box::set_script(bool is_text, const char *script_text, const char *group)
{
    // The old menu goes before its script does, and menu is already null while it is being
    // destroyed.
    if (menu)
        gtk_widget_destroy(std::exchange(menu, nullptr));
    script = nullptr;
    // A null script just takes the menu away, as "destroy" does.
    if (!script_text)
        return;
    script = is_text ? kvn_script_load_from_mem(script_text, "tool box", {.name = group})
                     : kvn_script_load_from_file(script_text, {.name = group});
    // If the script cannot be loaded or the item is not a menu, menu stays null, and pop_up() and
    // update_menu() do nothing.
    GtkWidget *const built = script ? kvn_script_exec(*script, "view-tool-box-menu", nullptr) : nullptr;
    if (!built || !GTK_IS_MENU(built))
        return;
    menu = built;
    gtk_menu_attach_to_widget(GTK_MENU(menu), view, nullptr);
    kvn_script_update_list_drx_par_update(*script);
    update_menu();
}

void clv_tool_box::update_menu()
{
    if (!menu)
        return;
    const auto yes_no = [](bool on) { return on ? "yes" : "no"; };
    // With an image, no version and no tool chosen, this says yes, no and the text for TOOL_NONE.
    // The script can be used unchecked below, because set_script() sets menu only after it has
    // loaded one.
    const std::string parameters = clv_strdup_printf(
        "\"tool-menu:active_tool\":%s+\"tool-menu:image_avail\":%s+\"tool-menu:image_version\":%s",
        tool_get_active_tool_str(root && root->selected ? root->selected->info.kind : TOOL_NONE),
        yes_no(is_image), yes_no(is_version));
    kvn_script_update_list_set_drx_par(*script, parameters.c_str());
}

void add_signal(GtkWidgetClass *klass)
{
    g_signal_new("activity", G_TYPE_FROM_CLASS(klass), GSignalFlags(G_SIGNAL_RUN_LAST | G_SIGNAL_ACTION), 0,
                 nullptr, nullptr, g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
}

} // namespace

GType clv_tool_box_get_type()
{
    static const GType type = widget_class<clv_tool_box>("ClvToolBox", GTK_TYPE_VBOX, add_signal);
    return type;
}

GtkWidget *clv_tool_box_new() { return widget_new(clv_tool_box_get_type()); }

void clv_tool_box_set_tool_root(GtkWidget *box, tool_root *root) { get(box).follow(root); }

void clv_tool_box_set_image_avail(GtkWidget *box, bool available)
{
    get(box).is_image = available;
    get(box).update_menu();
}

// A version of 0 or less counts as none.
void clv_tool_box_set_image_version(GtkWidget *box, int version)
{
    get(box).is_version = version > 0;
    get(box).update_menu();
}

void clv_tool_box_set_signal_group(GtkWidget *box, const char *group)
{
    constexpr char SIGNAL[] = "signal-tool-box-cmd";
    // The old follower goes first, so that another call replaces the group and one command does
    // not move the tool twice.
    kvn_script_signal_rem(box, SIGNAL);
    if (!group)
        return;
    const auto command = [&self = get(box)](const script_signal_call &call) {
        // A command other than the two below is ignored.
        std::string cmd;
        call.read({msg_request::str("cmd", cmd)});
        if (clv_str_same(cmd, "toolup"))
            self.move(-1);
        if (clv_str_same(cmd, "tooldown"))
            self.move(1);
    };
    kvn_script_signal_follow(box, {{SIGNAL, command}}, {.group = group});
}

void clv_tool_box_set_kvn_script(GtkWidget *box, bool is_text, const char *script, const char *group)
{
    // The script and the signal get the same group, so that commands sent from the menu can reach
    // this box.
    clv_tool_box_set_signal_group(box, group);
    get(box).set_script(is_text, script, group);
}
