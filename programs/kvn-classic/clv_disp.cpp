/*
 * Shows the pages of a job in a grid of views with a scroll bar below. The current page decides
 * which stretch of pages the grid holds, and each slot remembers the page it shows, so show()
 * redraws just the slots whose page has changed or which are marked is_new. Most changes therefore
 * take the same path: set the state, turn_to() a page, mark what is stale, then show(). During a
 * scan, the page being made is announced, may get a preview from the scanner, and is at last shown
 * from its files.
 */
#include "clv_disp.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "script/signal_properties.h"
#include "view/clv_view.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <array>
#include <utility>

namespace
{

// The slots are a fixed array of 8 x 6 = 48, and clamp() keeps every grid within it.
constexpr int MOST_COLUMNS = 8, MOST_ROWS = 6;

struct slot {
    GtkWidget *view = nullptr;
    // -1: the view is empty, as behind the last page.
    int page = -1;
    bool is_new = true;       // its page has to be shown, whatever is there
    bool has_preview = false; // it shows that of the page being scanned
};

struct clv_disp {
    explicit clv_disp(GtkWidget *self);

    void build();
    void show();
    void show_page(slot &slot, int page);
    void turn_to(int page);
    // With a 2 x 2 grid and page 6 current, this is 6 - 6 % 4 = 4, and the grid shows pages 4 to
    // 7.
    int first() const { return current - current % count(); } // page of the grid
    int count() const { return size.columns * size.rows; }
    bool is_seen(int page) const { return page >= first() && page < first() + count(); }
    // Null for -1 and for pages that are not on the grid.
    slot *find(int page) { return page >= 0 && is_seen(page) ? &slots[size_t(page - first())] : nullptr; }

    GtkWidget *self, *grid_place = gtk_vbox_new(FALSE, 0), *grid = nullptr;
    // Counts from 1: its value is the page number plus one.
    GtkAdjustment *position = GTK_ADJUSTMENT(gtk_adjustment_new(1, 1, 2, 1, 1, 1));
    // Not owned, and has to outlive the widget. clv_disp_new() sets it before the first build().
    const classic_job *job = nullptr;
    disp_size size = {1, 1};
    std::array<slot, MOST_COLUMNS * MOST_ROWS> slots;
    int current = 0, scanning = -1;
    bool follows = true; // new pages are turned to
    // The program itself is setting the scroll bar, so its signal is not the user's.
    bool is_moving = false;
    bool is_active = false;
};

clv_disp::clv_disp(GtkWidget *self_) : self(self_)
{
    GtkWidget *column = gtk_vbox_new(FALSE, 2), *bar = gtk_hscrollbar_new(position);
    // The signal waits until the slider rests, so pages that are merely dragged past are not
    // loaded.
    gtk_range_set_update_policy(GTK_RANGE(bar), GTK_UPDATE_DELAYED);
    gtk_box_pack_start(GTK_BOX(column), grid_place, TRUE, TRUE, 0);
    gtk_box_pack_end(GTK_BOX(column), bar, FALSE, TRUE, 0);
    gtk_container_add(GTK_CONTAINER(self), column);
    on_signal(position, "value-changed", [this] {
        if (is_moving)
            return;
        current = std::max(int(gtk_adjustment_get_value(position)) - 1, 0);
        // Turning away from the last page stops the following, and turning back to it starts it
        // again, so a running scan does not pull the user off an older page.
        follows = is_seen(std::max(job->scan_file_nr, 0));
        show();
    });
}

void clv_disp::build()
{
    if (grid)
        gtk_widget_destroy(grid);
    // The old views died with the grid. Fresh slots hold no pointers to them and are all marked
    // new, so a show() has to follow.
    slots = {};
    grid = gtk_vbox_new(TRUE, 2);
    for (int row = 0; row < size.rows; ++row) {
        GtkWidget *line = gtk_hbox_new(TRUE, 2);
        gtk_box_pack_start(GTK_BOX(grid), line, TRUE, TRUE, 0);
        for (int column = 0; column < size.columns; ++column) {
            const int index = row * size.columns + column;
            GtkWidget *view =
                clv_view_new(clv_strdup_printf("disp.view%02d", index).c_str(), SELECT_MAGNIFIER);
            clv_view_set_app(view, APP_KVN_CLASSIC);
            clv_view_set_kvn_classic(view, true);
            clv_view_edit_del(view); // pages have no other names
            clv_view_set_kvn_script_common(view);
            clv_view_set_x_y(view, size.columns, size.rows);
            clv_view_set_scan_active(view, is_active);
            clv_view_set_display_preview(view, job->display_preview);
            clv_view_set_focus_cb(view, [this](int page) {
                // Before turn_to(), as is_seen() depends on the current page. Choosing a view can
                // start the following but not end it.
                follows = follows || is_seen(std::max(job->scan_file_nr, 0));
                turn_to(page);
                show();
            });
            gtk_box_pack_start(GTK_BOX(line), view, TRUE, TRUE, 0);
            slots[size_t(index)].view = view;
        }
    }
    gtk_box_pack_start(GTK_BOX(grid_place), grid, TRUE, TRUE, 0);
    gtk_widget_show_all(grid);
}

// Puts the scroll bar there.
void clv_disp::turn_to(int page)
{
    current = std::clamp(page, 0, std::max(job->scan_file_nr, 0));
    is_moving = true;
    // The bar ends one page size before its upper bound: with 9 as the last page that is 11 - 1 =
    // 10, which stands for page 9. Setting it may send "value-changed", which is_moving keeps from
    // changing follows and drawing too early.
    gtk_adjustment_configure(position, current + 1, 1, std::max(job->scan_file_nr, 0) + 2, 1, count(), 1);
    is_moving = false;
}

void clv_disp::show()
{
    for (int i = 0; i < count(); ++i) {
        slot &each = slots[size_t(i)];
        // Slots behind the last page get -1: on a 2 x 2 grid with 5 as the last page, pages 4 and
        // 5 are followed by two empty views.
        const int page = first() + i <= job->scan_file_nr ? first() + i : -1;
        if (each.page != page || each.is_new)
            show_page(each, page);
        clv_view_set_active(each.view, page >= 0 && page == current);
    }
}

void clv_disp::show_page(slot &slot, int page)
{
    GtkWidget *const view = slot.view;
    const bool is_same = slot.page == page;
    // Worked out before slot.page is overwritten. The mark is used up whatever comes of it: a
    // preview serves only for the same page, and only while the view still wants one.
    const bool has_preview =
        std::exchange(slot.has_preview, false) && is_same && clv_disp_wants_preview(self, page);
    slot.page = page;
    slot.is_new = false;
    clv_view_set_image_pos(view, page);
    const bool is_scanned = page >= 0 && page == scanning;
    clv_view_set_lock_reload(view, is_scanned);
    if (page < 0 || is_scanned) {
        clv_view_put_none(view);
        clv_view_set_name(view, is_scanned ? lang_get_string("disp", "Scanning ...") : "     ");
        return;
    }
    const scan_files files = job_page(*job, page);
    const std::string image = job_page_image(files);
    if (image.empty()) {
        clv_view_put_none(view);
        clv_view_set_name(view, (files.name + " " + lang_get_string("disp", "Deleted")).c_str());
        return;
    }
    const std::string name = clv_split_path_file(image).file;
    if (has_preview) { // from the scanner: the files are for what comes
        clv_view_set_preview_name(view, files.preview.c_str());
        clv_view_set_image_name(view, image.c_str());
        clv_view_set_name(view, name.c_str());
        return;
    }
    // Without a preview file the image itself serves. A slot redrawn for the same page forces
    // loading, since a rescan may have put new contents under the same names.
    const std::string preview = clv_exists(files.preview.c_str()) ? files.preview : image;
    clv_view_put_preview(view, {.file = preview, .name = name, .force = is_same});
    clv_view_put_image(view, {.file = image, .name = name, .force = is_same});
}

clv_disp &self_of(GtkWidget *disp) { return members<clv_disp>(disp); }

disp_size clamp(disp_size size)
{
    return {std::clamp(size.columns, 1, MOST_COLUMNS), std::clamp(size.rows, 1, MOST_ROWS)};
}

} // namespace

GType clv_disp_get_type()
{
    // A type may be registered with GObject just once, which the static variable sees to.
    static const GType type = widget_class<clv_disp>("ClvDisp", GTK_TYPE_FRAME);
    return type;
}

GtkWidget *clv_disp_new(const classic_job &job, disp_size size)
{
    GtkWidget *disp = widget_new(clv_disp_get_type());
    self_of(disp).job = &job;
    self_of(disp).size = clamp(size);
    // Needs job and size, so both are set before it.
    self_of(disp).build();
    clv_disp_set_job(disp);
    return disp;
}

void clv_disp_set_xy(GtkWidget *disp, disp_size size)
{
    clv_disp &self = self_of(disp);
    const disp_size wanted = clamp(size);
    if (wanted.columns == self.size.columns && wanted.rows == self.size.rows)
        return;
    self.size = wanted;
    // Replaces all views, hence the early return for an unchanged size. The current page stays:
    // page 5 is seen with 4 in a 2 x 1 grid, and with 4 to 7 in a 2 x 2 one.
    self.build();
    self.turn_to(self.current);
    self.show();
}

disp_size clv_disp_get_xy(GtkWidget *disp) { return self_of(disp).size; }

void clv_disp_set_job(GtkWidget *disp)
{
    clv_disp &self = self_of(disp);
    self.follows = true;
    self.turn_to(self.job->scan_file_nr);
    clv_disp_refresh(disp);
}

bool clv_disp_key(GtkWidget *disp, unsigned key)
{
    clv_disp &self = self_of(disp);
    const int last = std::max(self.job->scan_file_nr, 0);
    int page = 0;
    switch (key) {
    case GDK_KEY_Page_Up: page = self.current - self.count(); break;
    case GDK_KEY_Page_Down: page = self.current + self.count(); break;
    case GDK_KEY_Home: page = 0; break;
    case GDK_KEY_End: page = last; break;
    default: return false;
    }
    // The handler of the scroll bar does the turning and drawing. With a 2 x 2 grid, page 6
    // current and 8 the last, Page Down asks for 10, is held to 8 and sets 9. The key counts as
    // used even at the end, where nothing moves.
    gtk_adjustment_set_value(self.position, std::clamp(page, 0, last) + 1);
    return true;
}

int clv_disp_get_current(GtkWidget *disp) { return self_of(disp).current; }

void clv_disp_update(GtkWidget *disp)
{
    clv_disp &self = self_of(disp);
    // Its number may be the same as before although its files are gone, so show() would not notice
    // by itself.
    if (slot *deleted = self.find(self.current))
        deleted->is_new = true;
    self.turn_to(self.current);
    self.show();
}

void clv_disp_refresh(GtkWidget *disp)
{
    clv_disp &self = self_of(disp);
    for (int i = 0; i < self.count(); ++i) {
        self.slots[size_t(i)].is_new = true;
        clv_view_set_display_preview(self.slots[size_t(i)].view, self.job->display_preview);
    }
    self.show();
}

// ---- while scans run ----

void clv_disp_set_scan_active(GtkWidget *disp, bool on)
{
    clv_disp &self = self_of(disp);
    // Kept for the views that build() makes later in the run.
    self.is_active = on;
    self.follows = true;
    for (int i = 0; i < self.count(); ++i)
        clv_view_set_scan_active(self.slots[size_t(i)].view, on);
}

// The last page stays on show until there is something to see of the next one.
void clv_disp_set_scanning(GtkWidget *disp, int page)
{
    clv_disp &self = self_of(disp);
    const int before = std::exchange(self.scanning, page);
    // The page stays, but the scroll bar is fitted to the job's present number of pages.
    self.turn_to(self.current);
    for (int changed : {before, page})
        if (slot *place = self.find(changed))
            place->is_new = true;
    self.show();
}

bool clv_disp_wants_preview(GtkWidget *disp, int page)
{
    const clv_disp &self = self_of(disp);
    // The page may not be on the grid yet. Grids start at multiples of count(), so its slot is
    // known beforehand: page 7 of a 2 x 2 grid comes into slot 3.
    GtkWidget *const view = self.slots[size_t(page % self.count())].view; // once it is turned to
    return (self.follows || self.is_seen(page)) && clv_view_get_page(view).display_preview &&
           clv_view_get_fit(view) != FIT_ZOOM;
}

void clv_disp_put_preview(GtkWidget *disp, int page, std::shared_ptr<clv_img> preview)
{
    clv_disp &self = self_of(disp);
    if (self.follows)
        self.turn_to(page);
    // Before the preview is put in, as redrawing the slot afterwards would wipe it and clear
    // has_preview.
    self.show();
    slot *const place = self.find(page);
    if (!place)
        return;
    clv_view_put_image(place->view, std::move(preview), VIEW_PREVIEW);
    clv_view_set_name(place->view, job_page(*self.job, page).name.c_str());
    place->has_preview = true;
}

void clv_disp_put_page(GtkWidget *disp, int page)
{
    clv_disp &self = self_of(disp);
    // Before show(), or the finished page would still be shown as being scanned. Its slot already
    // has this number, so it must also be marked as new.
    self.scanning = -1;
    self.turn_to(self.follows ? page : self.current);
    if (slot *place = self.find(page))
        place->is_new = true;
    self.show();
}
