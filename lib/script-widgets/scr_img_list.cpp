/*
 * A panel with the images of the open job and, above them, the position and name of the one on the
 * screen. It asks for the list once when it is built; the images then come one by one as signals,
 * and changed() sorts these into listed, deleted and shown. Rows are found by list position, which
 * stays with an image. When names or places of other rows may be out of date, the whole list is
 * asked for again.
 */
#include "script-widgets/scr_img_list.h"

#include "foundation/lang.h"
#include "script-widgets/scr_img_rows.h"
#include "script-widgets/scr_panel.h"
#include "script/script_module.h"
#include "script/signal_command.h"

namespace
{

struct scr_img_list {
    explicit scr_img_list(GtkWidget *self);

    void changed(const script_signal_call &call);
    void show_current(const img_row &image);
    void ask_for_list() const;

    GtkWidget *box, *image_pos, *image_name;
    scr_img_rows rows;
    std::string job;        // whose images are listed
    bool is_behind = false; // an image has gone: those after it have other places and names
};

scr_img_list::scr_img_list(GtkWidget *self)
    : box(scr_panel_box(self)),
      image_pos(scr_panel_add_row(box, "Image pos", 60)),
      image_name(scr_panel_add_row(box, "Image name", -1)),
      rows({lang_get_string("img-list", "Image name"), lang_get_string("img-list", "Image pos"),
            lang_get_string("img-list", "List pos")})
{
    gtk_box_pack_start(GTK_BOX(box), rows.scrolled, TRUE, TRUE, 2);
    gtk_widget_show_all(box);

    const auto follow_job = [this] {
        if (script_module_get_job_capture_path() != job) { // the next one has no images, or there is none
            rows.clear();
            show_current({});
        }
    };
    const auto follow_images = [this](const script_signal_call &call) { changed(call); };
    kvn_script_signal_follow(
        self, {{"signal-intern-img-mng-changed", follow_images}, {"signal-kvn-job-changed", follow_job}});
    ask_for_list(); // a side bar may be loaded while a job is open
}

void scr_img_list::ask_for_list() const { kvn_script_signal_send("signal-img-mng-intern-get", "tell-list"); }

void scr_img_list::changed(const script_signal_call &call)
{
    const auto news = img_news_read(call);
    if (!news)
        return;
    const img_row &image = news->image;
    if (news->kind == IMG_LISTED) {
        // Image position 1 starts a new listing, so the old rows go and the job is noted. A
        // repeated listing thus replaces the rows and does not double them.
        if (image.pos.image_pos == 1) {
            rows.clear();
            job = script_module_get_job_capture_path();
        }
        return rows.append(image);
    }
    const int row = rows.find(image.pos.list_pos);
    if (news->kind == IMG_DELETED) {
        if (row >= 0)
            rows.remove(row);
        // True if rows followed the deleted one: of five rows, deleting row 2 leaves four, and 2 <
        // 4; deleting row 4 gives 4 < 4, so nothing is behind.
        is_behind |= row >= 0 && row < rows.count();
        return;
    }
    show_current(image);
    // The flag is cleared before asking, as the answer comes back through changed(). The new list
    // waits for the next image shown, so several deletions in a row cost one listing.
    if (std::exchange(is_behind, false))
        ask_for_list();
    if (row >= 0)
        rows.update(row, image);
    else if (image.pos.list_pos > 0) {
        rows.append(image);
        // Image position 3 appended as the tenth row gives 3 < 10, so it belongs further up.
        if (image.pos.image_pos < rows.count()) // it was inserted: the names behind it have changed
            ask_for_list();
    }
}

void scr_img_list::show_current(const img_row &image)
{
    gtk_entry_set_text(GTK_ENTRY(image_name), image.name.c_str());
    if (image.pos.image_pos)
        scr_panel_set_number(image_pos, image.pos.image_pos);
    else
        gtk_entry_set_text(GTK_ENTRY(image_pos), "");
}

} // namespace

GType scr_img_list_get_type()
{
    static const GType type = widget_class<scr_img_list>("ScrImgList", GTK_TYPE_FRAME);
    return type;
}

GtkWidget *scr_img_list_new() { return widget_new(scr_img_list_get_type()); }
