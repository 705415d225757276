#include "dialog/user.h"
#include "editors/clv_index_build.h"

#include <gmock/gmock.h>

namespace
{

class clv_index_build_widget : public testing::Test
{
protected:
    clv_index_build_widget()
    {
        gtk_container_add(GTK_CONTAINER(window), builder);
        gtk_widget_show_all(window);
        on_signal(builder, "index-string-changed", [this] { ++changes; });
    }
    ~clv_index_build_widget() override { gtk_widget_destroy(window); }

    void add(const char *var, int data_typ, index_build_mode mode = INDEX_BUILD_APPEND, int len = 0,
             bool zero_fill = false)
    {
        clv_index_entry entry;
        entry.var = var;
        entry.data_typ = data_typ;
        entry.len = len;
        entry.zero_fill = zero_fill;
        clv_index_build_set_index_entry(builder, std::move(entry), mode);
    }
    void select(int row) const
    {
        GtkTreePath *path = gtk_tree_path_new_from_indices(row, -1);
        gtk_tree_view_set_cursor(view(), path, nullptr, FALSE);
        gtk_tree_path_free(path);
    }
    void edit(int column, const char *signal, auto... arguments) const
    {
        g_autoptr(GList) cells =
            gtk_cell_layout_get_cells(GTK_CELL_LAYOUT(gtk_tree_view_get_column(view(), column)));
        g_signal_emit_by_name(cells->data, signal, arguments...);
    }
    // As GTK does when a row is dragged and dropped.
    void drag(int from, int to) const
    {
        GtkTreeModel *rows = gtk_tree_view_get_model(view());
        GtkTreePath *source = gtk_tree_path_new_from_indices(from, -1),
                    *target = gtk_tree_path_new_from_indices(to, -1);
        GtkTreeRowReference *moved = gtk_tree_row_reference_new(rows, source);
        GtkSelectionData data = {};
        data.target = gdk_atom_intern_static_string("GTK_TREE_MODEL_ROW");
        gtk_tree_set_row_drag_data(&data, rows, source);
        gtk_tree_drag_dest_drag_data_received(GTK_TREE_DRAG_DEST(rows), target, &data);
        g_free(data.data);
        gtk_tree_path_free(source);
        source = gtk_tree_row_reference_get_path(moved);
        gtk_tree_drag_source_drag_data_delete(GTK_TREE_DRAG_SOURCE(rows), source);
        gtk_tree_path_free(source);
        gtk_tree_path_free(target);
        gtk_tree_row_reference_free(moved);
    }
    GtkTreeView *view() const { return GTK_TREE_VIEW(clv_index_build_get_view(builder)); }
    std::string string() const { return clv_index_build_get_string(builder); }

    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *builder = clv_index_build_new();
    int changes = 0;
};

} // namespace

TEST_F(clv_index_build_widget, puts_pieces_where_the_user_wants_them)
{
    add("a", INDEX_TEXT, INDEX_BUILD_REPLACE);
    EXPECT_EQ(string(), "") << "there is no row to replace";
    add("50%", INDEX_TEXT, INDEX_BUILD_INSERT);
    add("job_name", INDEX_STRING);
    add("md5sum", INDEX_STRING_FUNCTION, INDEX_BUILD_PREPEND);
    EXPECT_EQ(string(), "%s(md5sum())50%%%s(job_name)");
    select(1);
    add("-", INDEX_TEXT, INDEX_BUILD_INSERT);
    EXPECT_EQ(string(), "%s(md5sum())-50%%%s(job_name)");
    for (const char *text : {"x", "y"}) // the new one is selected
        add(text, INDEX_TEXT, INDEX_BUILD_REPLACE);
    EXPECT_EQ(string(), "%s(md5sum())-y%s(job_name)");
    changes = 0;
    for (const char *left : {"%s(md5sum())-%s(job_name)", "%s(md5sum())-", "%s(md5sum())", "", ""}) {
        clv_index_build_remove_curr_entry(builder);
        EXPECT_EQ(string(), left);
    }
    EXPECT_EQ(changes, 4);
}

TEST_F(clv_index_build_widget, formats_numbers)
{
    add("scan-", INDEX_TEXT);
    add("page_number", INDEX_INT, INDEX_BUILD_APPEND, 4, true);
    EXPECT_EQ(string(), "scan-%04d(page_number)");
    edit(5, "edited", "1", "1");
    EXPECT_EQ(string(), "scan-%1d(page_number)");
    edit(5, "edited", "1", "12");
    EXPECT_EQ(string(), "scan-%012d(page_number)");
    edit(6, "toggled", "1");
    EXPECT_EQ(string(), "scan-%12d(page_number)");
    edit(5, "edited", "7", "3"); // a row that went while it was edited
    EXPECT_EQ(string(), "scan-%12d(page_number)");
}

TEST_F(clv_index_build_widget, moves_pieces)
{
    for (const char *text : {"a", "b", "c"})
        add(text, INDEX_TEXT);
    changes = 0;
    drag(2, 0);
    EXPECT_EQ(string(), "cab");
    EXPECT_EQ(changes, 1);
    select(0);
    gtk_widget_grab_focus(GTK_WIDGET(view()));
    for (const char *moved : {"acb", "abc", "abc"}) {
        press(window, GDK_KEY_Down, GDK_MOD1_MASK);
        EXPECT_EQ(string(), moved);
    }
}

TEST_F(clv_index_build_widget, starts_anew)
{
    const std::string text(700, 'x');
    add(text.c_str(), INDEX_TEXT);
    changes = 0;
    clv_index_build_clean(builder);
    EXPECT_EQ(changes, 0);
    EXPECT_EQ(string(), text) << "until the first new piece";
    add("a", INDEX_TEXT);
    EXPECT_EQ(string(), "a");
}
