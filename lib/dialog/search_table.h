#pragma once

#include "dialog/widget_class.h"

#include <string>
#include <vector>

// As searches compare it: in small letters.
std::string search_text(const std::string &text);
// Empties the entry of a search and leads back to it.
GtkWidget *search_clear_button_new(GtkWidget *entry);

// What panels that offer a long list are made of: the help of the selected row, a search, and the table.
// Return and Down lead from the search into the table.
class search_table
{
public:
    // Fills the box. Of the columns of `rows`, `help` has the help and `searched` are where a word is looked
    // for. `below` may be null: the panel's own part, under the table.
    search_table(GtkWidget *box, GtkListStore *rows, int help, std::vector<int> searched,
                 GtkWidget *below = nullptr);
    search_table(const search_table &) = delete;

    GtkTreeViewColumn *add_column(const char *title, int column, int min_width); // of texts; a click sorts
    void sort_by(int column) const;

    bool selected(GtkTreeIter &row) const; // a row of `rows`; false: none
    std::string text(GtkTreeIter &row, int column) const;
    GtkTreeView *view() const { return GTK_TREE_VIEW(view_); }
    GtkTreeSelection *selection() const { return gtk_tree_view_get_selection(view()); }

private:
    GtkWidget *add_help(GtkWidget *box);
    GtkWidget *add_search(GtkWidget *box);
    GtkWidget *add_table(GtkWidget *box);
    void enter_table() const;
    static gboolean is_shown(GtkTreeModel *model, GtkTreeIter *row, gpointer self);

    GtkWidget *view_, *search;
    GtkListStore *rows; // the view's, through a filter and a sorted model
    GtkTreeModelFilter *filter;
    int help;
    std::vector<int> searched;
    std::string wanted; // in small letters; empty: every row
};
