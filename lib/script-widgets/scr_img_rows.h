#pragma once

#include "script-widgets/scr_img_select.h"
#include "script/signal_call.h"

#include <initializer_list>
#include <optional>
#include <string>

struct img_row {
    std::string name; // as the user sees it
    img_select_entry pos;
};

// What "signal-intern-img-mng-changed" says of an image.
enum img_news_kind {
    IMG_LISTED = 3, // of a job that is being opened, one after the other
    IMG_SHOWN = 4,  // on the screen; list position 0: there is none
    IMG_DELETED = 5 // a new image may get its list position
};
struct img_news {
    int kind;
    img_row image;
};
std::optional<img_news> img_news_read(const script_signal_call &call); // nothing: it is about something else

// The list of images in the panels of the job: who goes to a row sees its image. An image is known by its
// place in the page list, which it keeps when others are moved, deleted or renamed.
class scr_img_rows
{
public:
    // Titles for the name, the image position and the list position; columns without one are not shown.
    explicit scr_img_rows(std::initializer_list<const char *> titles);
    scr_img_rows(const scr_img_rows &) = delete;
    scr_img_rows &operator=(const scr_img_rows &) = delete;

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
