/*
 * The list of images that the panels share, and the reader for the signals about them. A GTK list
 * store holds name, image position and list position; callers use row numbers, which are turned
 * into iterators for each call. When the user moves the cursor, a signal asks for that image to be
 * shown. The methods that could move the cursor by themselves block this handler, so that a change
 * made by the program does not switch the image on the screen.
 */
#include "script-widgets/scr_img_rows.h"

#include "script/signal_call.h"

namespace
{

// The order must match the types given to gtk_list_store_new() and the order of the titles,
// because a title's index is taken as its column.
enum { NAME, IMAGE_POS, LIST_POS, COLUMNS };

void show_image(GtkWidget *view, img_row image)
{
    // The text made for the message is a temporary that lives until this whole statement ends, so
    // it is valid during the call only.
    kvn_script_signal_send({.name = "signal-img-mng-goto-image",
                            .message = ("pos=" + std::to_string(image.pos.image_pos)).c_str(),
                            .sender = view,
                            .record = &image.pos});
}

} // namespace

std::optional<img_news> img_news_read(const script_signal_call &call)
{
    int kind = 0;
    img_row image;
    call.read({msg_request::integer("cmd", kind), msg_request::integer("pos_list", image.pos.list_pos, -1),
               msg_request::integer("pos_image", image.pos.image_pos),
               msg_request::str("image_name", image.name)});
    // The list position falls back to -1 if the message has none, which marks news about something
    // else. Zero passes: it stands for no image on the screen.
    if (image.pos.list_pos < 0)
        return std::nullopt;
    return img_news{kind, std::move(image)};
}

scr_img_rows::scr_img_rows(std::initializer_list<const char *> titles)
    : view(gtk_tree_view_new()),
      scrolled(gtk_scrolled_window_new(nullptr, nullptr)),
      rows_(gtk_list_store_new(COLUMNS, G_TYPE_STRING, G_TYPE_INT, G_TYPE_INT))
{
    GtkTreeView *list = GTK_TREE_VIEW(view);
    gtk_tree_view_set_model(list, model());
    // From here on the store lives as long as the view, and rows_ is a plain pointer without a
    // reference of its own.
    g_object_unref(rows_); // the view has it
    int column = 0;
    // The number of titles decides what is visible: one title shows the names only, three show
    // both positions as well. The hidden values are in the store all the same.
    for (const char *title : titles) {
        gtk_tree_view_insert_column_with_attributes(list, -1, title, gtk_cell_renderer_text_new(), "text",
                                                    column, nullptr);
        gtk_tree_view_column_set_resizable(gtk_tree_view_get_column(list, column++), TRUE);
    }
    gtk_tree_view_set_search_column(list, NAME);
    gtk_tree_view_set_reorderable(list, TRUE);
    gtk_tree_view_set_rules_hint(list, TRUE);
    // The handler id is kept so that the methods below can block it.
    chosen_ = on_signal(view, "cursor-changed", [this] {
        if (const int row = selected(); row >= 0)
            show_image(view, at(row));
    });

    gtk_scrolled_window_set_policy(GTK_SCROLLED_WINDOW(scrolled), GTK_POLICY_AUTOMATIC, GTK_POLICY_ALWAYS);
    gtk_scrolled_window_set_shadow_type(GTK_SCROLLED_WINDOW(scrolled), GTK_SHADOW_IN);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
}

int scr_img_rows::count() const { return gtk_tree_model_iter_n_children(model(), nullptr); }

// The row must exist, from 0 to count() - 1; for another one the iterator comes back invalid.
GtkTreeIter scr_img_rows::iter(int row) const
{
    GtkTreeIter found = {};
    gtk_tree_model_iter_nth_child(model(), &found, nullptr, row);
    return found;
}

img_row scr_img_rows::at(int row) const
{
    GtkTreeIter place = iter(row);
    gchar *name = nullptr;
    img_row image;
    gtk_tree_model_get(model(), &place, NAME, &name, IMAGE_POS, &image.pos.image_pos, LIST_POS,
                       &image.pos.list_pos, -1);
    // GTK hands out a copy of the name, which is null if none was set and has to be freed here.
    image.name = name ? name : "";
    g_free(name);
    return image;
}

int scr_img_rows::find(int list_pos) const
{
    GtkTreeIter place;
    int row = 0, here = 0;
    for (bool more = gtk_tree_model_get_iter_first(model(), &place); more;
         more = gtk_tree_model_iter_next(model(), &place), ++row) {
        gtk_tree_model_get(model(), &place, LIST_POS, &here, -1);
        if (here == list_pos)
            return row;
    }
    return -1;
}

void scr_img_rows::append(const img_row &image)
{
    gtk_list_store_insert_with_values(rows_, nullptr, -1, NAME, image.name.c_str(), IMAGE_POS,
                                      image.pos.image_pos, LIST_POS, image.pos.list_pos, -1);
}

// Leaves the list position alone: it is the key by which callers found this row.
void scr_img_rows::update(int row, const img_row &image)
{
    GtkTreeIter place = iter(row);
    gtk_list_store_set(rows_, &place, NAME, image.name.c_str(), IMAGE_POS, image.pos.image_pos, -1);
}

void scr_img_rows::remove(int row)
{
    GtkTreeIter place = iter(row);
    // Removing the row under the cursor can put the cursor on another one, which would call up
    // that image.
    g_signal_handler_block(view, chosen_);
    gtk_list_store_remove(rows_, &place);
    g_signal_handler_unblock(view, chosen_);
}

void scr_img_rows::move(int row, int to)
{
    // The two rows change places, which equals a move only for neighbours: sending row 0 to row 2
    // would also bring row 2 to the top.
    GtkTreeIter first = iter(row), second = iter(to);
    gtk_list_store_swap(rows_, &first, &second);
}

void scr_img_rows::clear()
{
    g_signal_handler_block(view, chosen_);
    gtk_list_store_clear(rows_);
    g_signal_handler_unblock(view, chosen_);
}

int scr_img_rows::selected() const
{
    GtkTreeIter place;
    if (!gtk_tree_selection_get_selected(gtk_tree_view_get_selection(GTK_TREE_VIEW(view)), nullptr, &place))
        return -1;
    GtkTreePath *path = gtk_tree_model_get_path(model(), &place);
    const int row = gtk_tree_path_get_indices(path)[0];
    gtk_tree_path_free(path);
    return row;
}

void scr_img_rows::select(int row)
{
    GtkTreePath *path = gtk_tree_path_new_from_indices(row, -1);
    // Blocked, as setting the cursor would otherwise show the image of this row.
    g_signal_handler_block(view, chosen_);
    gtk_tree_view_set_cursor(GTK_TREE_VIEW(view), path, nullptr, FALSE);
    g_signal_handler_unblock(view, chosen_);
    gtk_tree_path_free(path);
}
