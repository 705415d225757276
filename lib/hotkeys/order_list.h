#pragma once

#include "dialog/widget_class.h"

#include <string>
#include <vector>

// A list whose order belongs to the user: he drags its rows, or moves them with Alt and the arrow keys. The
// rows are known by their places, and their content is asked for whenever they are drawn.

struct order_column {
    const char *title;
    int width; // at least
    std::function<std::string(int row)> text;
    std::function<GdkPixbuf *(int row)> icon{};                     // before the text; it may give null
    std::function<void(int row, const std::string &text)> edited{}; // none: it cannot be
    bool expands = false;
    bool is_extra = false; // the window grows no wider for it: one scrolls there
};

// It lives as long as its widgets.
class order_list
{
public:
    order_list(std::function<int()> count, std::vector<order_column> columns);
    order_list(const order_list &) = delete;
    order_list &operator=(const order_list &) = delete;

    GtkWidget *const scrolled;
    GtkTreeView *view() const { return GTK_TREE_VIEW(gtk_bin_get_child(GTK_BIN(scrolled))); }

    void show(int selected); // whenever the rows have changed; -1: none is selected
    int selected() const;
    void edit(int row); // its first text that can be
    // What is being typed, before the rows become others. GTK drops it when the user clicks elsewhere.
    void keep_typed();

    std::function<void()> chosen;                                // the user has selected another row, or none
    std::function<void(const std::vector<int> &rows)> reordered; // where each row was before
    std::function<void()> remove;                                // the Delete key

private:
    void add_column(const order_column &column);
    bool press(const GdkEventKey &key);
    void move(int from, int to);
    void read_order();

    const std::function<int()> count_;
    std::vector<order_column> columns_;
    GtkListStore *const rows_ = gtk_list_store_new(1, G_TYPE_INT); // its place before it was dragged
    std::function<void()> typed_; // takes over what is being typed; none: nothing is
    int selected_ = -1;
    bool busy_ = false; // what happens is not the user's doing
};
