#pragma once

#include "image/clv_img_load.h"
#include "platform/worker.h"
#include "view/view_picture.h"

#include <gtk/gtk.h>

#include <atomic>
#include <functional>
#include <optional>
#include <string>

// What a view was given to show: the files of a page, its small preview and its image, of which one is on
// show. Files are loaded in the background; until the next page has come, the last one stays.

enum view_kind { VIEW_NONE = 0, VIEW_PREVIEW = 2, VIEW_IMAGE = 3, VIEW_PLACE_HOLDER = 5 };

// One file of a page. Its preview and its image are put one after the other.
struct view_put_struct {
    std::string file = {};              // empty: there is none
    std::string name = {};              // of the page, as the user sees it
    int version = 0;                    // of the image
    bool force = false;                 // show it again, though it has the same name: its content has changed
    view_size preview = {}, image = {}; // 0: as the files say
    int dpi = 0;                        // of the image; the same
};

struct page_size {
    view_size size;
    int dpi = 0;
};

enum view_page_event {
    VIEW_LOAD_BEGINS,
    VIEW_LOAD_ENDS, // see `error`
    VIEW_SHOWS,     // another picture, or none
};

class view_page
{
public:
    explicit view_page(GtkWidget *draw); // a ClvDraw, which lives at least as long
    ~view_page();
    view_page(const view_page &) = delete;
    view_page &operator=(const view_page &) = delete;

    void put_preview(const view_put_struct &put);
    void put_image(const view_put_struct &put);
    void put_place_holder(const view_put_struct &put); // of a page that has no image yet
    void put_none();
    void put_picture(std::shared_ptr<clv_img> image, view_kind kind); // handed over; null: none

    // Shows the page's preview or image in place of the other one. False: it may not, or there is no such
    // file.
    bool reload(view_kind kind);
    void set_image_name(const char *file); // of a picture that was handed over; null: none
    void stop();                           // gives up what is being loaded
    // From any thread: a file is still on its way to the screen; or only more pixels of it.
    bool is_busy() const { return is_busy_; }
    bool is_refining() const { return is_refining_; }

    // ---- to read ----
    std::string preview_name, image_name;
    view_kind wanted = VIEW_NONE, shown = VIEW_NONE;
    int version = 0;
    clv_img_load_error error = CLV_IMG_LOAD_OK; // of the last load
    // ---- to set ----
    bool display_preview = true; // in place of the image, while all of the page is on show
    bool lock_reload = false;    // reload() may not
    std::function<void(view_page_event event)> changed;

private:
    bool is_same(const view_put_struct &put, const std::string &file) const;
    void put(const view_put_struct &put, view_kind kind);
    void load(view_kind kind);
    void refine(view_size size);
    void trim();
    void use_image_size();
    void expect() const;
    void show(view_picture_ptr picture);
    void tell(view_page_event event) const
    {
        if (changed)
            changed(event);
    }

    GtkWidget *draw_;
    page_size image_;                       // 0: not known
    page_size loading_;                     // of the file that is being loaded; 0: it does not tell
    bool is_new_ = false;                   // what is being loaded is another page
    bool is_loading_ = false;               // a page, or its other picture
    std::atomic<bool> is_refining_ = false; // the picture on show is being loaded larger
    std::optional<view_size> refined_;      // to which it was last tried
    std::atomic<bool> is_busy_ = false;
    worker worker_; // the last member: it ends before the others
};

// For a program that knows its picture before it has a window: loads it meanwhile, for the view that shows
// it.
void view_page_prepare(const std::string &file);

// For threads. Pages may be named without their ending.
clv_img_load_result view_page_load(const std::string &file, const clv_img_load_options &options = {});

// What a user reads in place of a page that could not be loaded. Null: nothing.
const char *view_page_get_error_text(clv_img_load_error error, view_kind kind);
