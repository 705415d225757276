#pragma once

#include "script-widgets/scr_img_select.h"

#include <initializer_list>
#include <optional>
#include <string>

struct img_row {
    std::string name; // as the user sees it
    img_select_entry pos;
};

// What "signal-intern-img-mng-changed" says of an image.
struct img_news {
    img_row image; // list position 0: there is none on the screen
    bool listed;   // an image of the job that is being opened; else the one on the screen
};
std::optional<img_news> img_news_read(const char *message); // nothing: it is about something else

// The list of images in the panels of the job: who goes to a row sees its image. An image is known by its
// place in the page list, which it keeps when others are moved, deleted or renamed.
class img_rows
{
public:
    // Titles for the name, the image position and the list position; columns without one are not shown.
    explicit img_rows(std::initializer_list<const char *> titles);
    img_rows(const img_rows &) = delete;
    img_rows &operator=(const img_rows &) = delete;

    GtkWidget *view, *scrolled; // the list, and what goes into the window

    int count() const;
    img_row at(int row) const;
    int find(int list_pos) const; // -1: it is not here
    void append(const img_row &image);
    void update(int row, const img_row &image);
    void remove(int row);
    void move(int row, int to);
    void clear();

    int selected() const; // -1: none
    void select(int row); // without showing its image

private:
    GtkTreeModel *model() const { return GTK_TREE_MODEL(rows_); }
    GtkTreeIter iter(int row) const;

    GtkListStore *rows_;
    gulong chosen_;
};
