/*
 * Brings pages into the view and shows how far they are: on the drawing, in the status texts, on
 * the name line and on the button for the kind of picture. Puts from other threads are first taken
 * to the GUI thread, where the view_page gets them; its events come back through page_changed.
 * What is then shown depends on is_busy, a load that has outlasted PATIENCE, and is_other_page, a
 * load of another page and not of more pixels for this one. Further functions serve the name entry
 * and cut areas out of the page.
 */
#include "commands/activity.h"
#include "dialog/wait_for.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "image/clv_bitblt.h"
#include "platform/gui_call.h"
#include "platform/stop.h"
#include "view/clv_view_members.h"

// How a page comes into the view, and what the view says of it.

namespace
{

constexpr guint PATIENCE = 200; // ms: loads that are over by then change neither cursor nor texts

// At once on the GUI thread, else as soon as that comes to it. Nothing when the view has gone by then.
void put_page(GtkWidget *view, std::function<void(clv_view &self)> put)
{
    const auto put_now = [put = std::move(put)](clv_view &self) {
        // Asked at the moment of the put, since the view may go while the call waits in the queue.
        if (!is_gone(self.self))
            put(self);
    };
    if (g_main_context_is_owner(nullptr))
        return put_now(view_of(view));
    // Counted up before the post and down after the put, so clv_view_busy has no gap before the
    // page itself is busy. Holding the widget lets the count go down even when the view has gone
    // meanwhile.
    ++view_of(view).puts_on_the_way;
    gui_post([held = hold_widget(view), put_now] {
        put_now(view_of(held.get()));
        --view_of(held.get()).puts_on_the_way;
    });
}

} // namespace

void clv_view_put_preview(GtkWidget *view, view_put_struct put)
{
    put_page(view, [put = std::move(put)](clv_view &self) { self.put(&view_page::put_preview, put); });
}

void clv_view_put_image(GtkWidget *view, view_put_struct put)
{
    put_page(view, [put = std::move(put)](clv_view &self) { self.put(&view_page::put_image, put); });
}

void clv_view_put_place_holder(GtkWidget *view, view_put_struct put)
{
    put_page(view, [put = std::move(put)](clv_view &self) { self.put(&view_page::put_place_holder, put); });
}

void clv_view_put_none(GtkWidget *view)
{
    put_page(view, [](clv_view &self) {
        self.name.clear();
        self.page.put_none();
    });
}

bool clv_view_busy(GtkWidget *view)
{
    return view_of(view).puts_on_the_way > 0 || view_of(view).page.is_busy();
}

// Waits only while a TOOL_ASPLIT or TOOL_MSPLIT is there; without one it returns at once, however
// busy the page is. False means that wait_for gave up or the view has gone.
bool clv_view_wait_for_tools(GtkWidget *view)
{
    constexpr std::chrono::milliseconds PAUSE{2};
    const clv_view &self = view_of(view);
    const tool_root &tools = clv_draw_get_tool_root(self.draw);
    const auto comes = [&] { return clv_view_busy(view) || self.page.is_refining(); };
    const auto wait = [&](const std::stop_token &stop) {
        while (comes() && !stop_wait(stop, PAUSE))
            ;
    };
    // The page that has come may ask for more pixels.
    while (!is_gone(self.self) && comes() &&
           (tool_search_by_type(tools, TOOL_ASPLIT) || tool_search_by_type(tools, TOOL_MSPLIT)))
        if (!wait_for(wait))
            return false;
    return !is_gone(self.self);
}

void clv_view::put(void (view_page::*how)(const view_put_struct &), const view_put_struct &what)
{
    // Set before the page is told: its events may arrive during that call, and page_changed shows
    // both.
    name = what.name;
    is_other_page = true;
    (page.*how)(what);
    show_name();
}

void clv_view_put_image(GtkWidget *view, std::shared_ptr<clv_img> image, view_kind kind)
{
    put_page(view, [image = std::move(image), kind](clv_view &self) { self.page.put_picture(image, kind); });
}

void clv_view_set_preview_name(GtkWidget *view, const char *file)
{
    view_of(view).page.preview_name = file ? file : "";
}

void clv_view_set_image_name(GtkWidget *view, const char *file) { view_of(view).page.set_image_name(file); }

void clv_view_set_image_file(GtkWidget *view, const char *path)
{
    if (!path)
        return;
    LogPrint(LOG_TIME, "browse_image ->%s<-\n", path);
    view_page &page = view_of(view).page;
    page.preview_name.clear();                                      // of the page before
    const bool before = std::exchange(page.display_preview, false); // there is none: the image itself
    // On the GUI thread the put runs within this call, while display_preview is still off; only
    // afterwards does the former setting come back.
    clv_view_put_image(view, {.file = path, .name = path, .force = true});
    page.display_preview = before;
}

bool clv_view_reload(GtkWidget *view, view_kind kind)
{
    clv_view &self = view_of(view);
    // With nothing under way the load concerns the same page, so show_name says Reload and the
    // drawing is not set busy. During the load of another page the flag stays.
    if (!self.page.is_busy())
        self.is_other_page = false;
    return !is_gone(self.self) && self.page.reload(kind);
}

void clv_view_set_logo(GtkWidget *view, view_picture_ptr logo)
{
    clv_draw_set_logo(view_of(view).draw, std::move(logo));
}

void clv_view_cleanup(GtkWidget *view)
{
    clv_view_put_none(view);
    clv_view_edit_set(view, "");
}

view_page &clv_view_get_page(GtkWidget *view) { return view_of(view).page; }

// ---- what changes with it ----

void clv_view::page_changed(view_page_event event)
{
    switch (event) {
    case VIEW_LOAD_BEGINS:
        // A load that begins while the timer runs does not start the patience anew. One of 150 ms
        // ends before it fires and shows nothing; one of 500 ms shows as busy for its last 300.
        if (!busy_timer)
            busy_timer = g_timeout_add(
                PATIENCE,
                [](gpointer data) -> gboolean {
                    auto &view = *static_cast<clv_view *>(data);
                    // G_SOURCE_REMOVE ends the source, so its id is forgotten; else VIEW_LOAD_ENDS
                    // would remove it a second time.
                    view.busy_timer = 0;
                    view.set_busy(true);
                    return G_SOURCE_REMOVE;
                },
                this);
        return;
    case VIEW_LOAD_ENDS:
        if (busy_timer)
            g_source_remove(std::exchange(busy_timer, 0));
        set_busy(false);
        // Zoomed, all pages show their images. Where these cannot be read, the next ones have previews again:
        // without a picture, no button leaves the zoom.
        if (page.wanted == VIEW_IMAGE && page.shown == VIEW_NONE && page.error != CLV_IMG_LOAD_ERR_STOPPED &&
            page.display_preview && !page.preview_name.empty() && clv_draw_get_fit(draw) == FIT_ZOOM)
            zoom(ZOOM_WINDOW);
        return;
    case VIEW_SHOWS: break;
    }
    const bool is_there = clv_draw_get_image(draw) != nullptr;
    // The scripts are worked through again only when one of the values they test has changed.
    if (is_there != has_image || page.version != image_version) {
        has_image = is_there;
        image_version = page.version;
        show_states();
    }
    show_kind();
    show_name();
}

// The user waits: for another page, or for all pixels of this one.
void clv_view::set_busy(bool on)
{
    // After a load that ended within PATIENCE the view was not busy, so its set_busy(false) ends
    // here.
    if (std::exchange(is_busy, on) == on)
        return;
    clv_draw_set_busy(draw, on && is_other_page);
    show_name();
    if (classic || !tell_status || activities()) // a scan has more to say
        return;
    if (on)
        clv_status_func_call(tell_status, lang_get_string("scan_status", "Working"),
                             CLV_STATUS_WORKING | CLV_STATUS_BESIDE);
    else
        clv_status_func_call(tell_status, lang_get_string("scan_status", "Ready"),
                             CLV_STATUS_READY | CLV_STATUS_BESIDE);
}

// On the button that changes it.
void clv_view::show_kind()
{
    // Goes by the kind that is wanted, so the button changes while the picture is still on its
    // way.
    const char *text = lang_get_string("disp", "No image");
    if (page.wanted == VIEW_PREVIEW)
        text = lang_get_string("disp", "Preview");
    if (page.wanted == VIEW_IMAGE)
        text = lang_get_string("disp", "Image");
    if (page.wanted == VIEW_PLACE_HOLDER)
        text = lang_get_string("disp", "Place holder");
    show_control("tool-top:display-image", 0, text);
}

// ---- the line below ----

void clv_view::show_name()
{
    if (!classic)
        return;
    // The first that applies wins: error, reload, load, plain name. An error follows the name, so
    // the user sees which file it concerns; only the plain name is highlighted, and that in the
    // active view.
    if (const char *const error = view_page_get_error_text(page.error, page.wanted))
        return show_label(name.empty() ? error : name + " " + error, false);
    if (is_busy && !is_other_page)
        return show_label(lang_get_string("view", "Reload"), false);
    if (is_busy)
        return show_label(page.wanted == VIEW_IMAGE || policy & VIEW_SAYS_IMAGE
                              ? lang_get_string("disp", "Load image")
                              : lang_get_string("disp", "Load preview"),
                          false);
    show_label(name, is_active);
}

void clv_view::show_label(const std::string &name_or_message, bool highlight)
{
    if (!status)
        return;
    gtk_widget_show(name_row);
    const std::string text = clv_str_valid(name_or_message); // files have any names
    if (!highlight)
        return gtk_label_set_text(GTK_LABEL(name_label), text.empty() ? " " : text.c_str());
    // GdkColor has 16 bits a channel, the markup 8: 65535 >> 8 is 255, written FF.
    const auto color = [](const GdkColor &from) {
        return clv_strdup_printf("#%02X%02X%02X", from.red >> 8, from.green >> 8, from.blue >> 8);
    };
    const GtkStyle &style = *gtk_widget_get_style(self);
    // A name may hold & or <, which would spoil the markup; escaping needs the valid text made
    // above.
    g_autofree char *escaped =
        g_markup_escape_text(text.empty() ? lang_get_string("img-view", "No name") : text.c_str(), -1);
    const std::string markup = "<span background=\"" + color(style.bg[GTK_STATE_SELECTED]) +
                               "\" foreground=\"" + color(style.fg[GTK_STATE_SELECTED]) + "\"> " + escaped +
                               " </span>";
    gtk_label_set_markup(GTK_LABEL(name_label), markup.c_str());
}

void clv_view_set_kvn_classic(GtkWidget *view, bool on)
{
    view_of(view).classic = on;
    view_of(view).show_name();
}

void clv_view_set_name(GtkWidget *view, const char *name)
{
    clv_view &self = view_of(view);
    if (!self.classic)
        return;
    self.name = name ? name : "";
    self.show_name();
}

void clv_view_set_selected(GtkWidget *view, const char *text, bool highlight)
{
    clv_view &self = view_of(view);
    // show_label shows the row again, so hiding it for a null text comes after; an empty text
    // leaves it visible.
    self.show_label(text ? text : "", highlight);
    if (self.status && !text)
        gtk_widget_hide(self.name_row);
}

void clv_view_set_n_m(GtkWidget *view, int n, int m)
{
    if (!view_of(view).status)
        return;
    gtk_widget_show(view_of(view).name_row);
    gtk_label_set_text(GTK_LABEL(view_of(view).counter),
                       n && m ? clv_strdup_printf("%d/%d", n, m).c_str() : "");
}

void clv_view_status_del(GtkWidget *view)
{
    clv_view_edit_del(view);
    // The pointer is null before the destroy begins, so handlers that run during it find no
    // status.
    if (view_of(view).status)
        gtk_widget_destroy(std::exchange(view_of(view).status, nullptr));
}

// ---- the entry for the user's own name ----

void clv_view_edit_del(GtkWidget *view)
{
    if (view_of(view).edit)
        gtk_widget_destroy(std::exchange(view_of(view).edit, nullptr));
}

void clv_view_edit_set(GtkWidget *view, const char *text)
{
    if (!view_of(view).edit)
        return;
    gtk_entry_set_text(GTK_ENTRY(view_of(view).edit), text);
}

std::string clv_view_edit_get(GtkWidget *view)
{
    return view_of(view).edit ? gtk_entry_get_text(GTK_ENTRY(view_of(view).edit)) : "";
}

void clv_view_edit_active(GtkWidget *view, bool on)
{
    const clv_view &self = view_of(view);
    if (!self.edit)
        return;
    gtk_widget_set_sensitive(self.edit, on);
    // An insensitive entry cannot take the focus, hence the order. One that has it is left alone,
    // as another grab can select its text and the next key would replace it.
    if (on && self.is_active && !gtk_widget_has_focus(self.edit))
        gtk_widget_grab_focus(self.edit);
}

// ---- its pixels ----

std::shared_ptr<clv_img> clv_view_get_rectangle(GtkWidget *view, const view_area &area, bool gray)
{
    std::shared_ptr<clv_img> whole;
    std::string file;
    // Only the choice is made on the GUI thread; loading and cutting run on the caller's. The
    // shared pointer keeps the pixels alive when the view moves on to another page.
    gui_call([&] {
        const view_picture_ptr &picture = clv_draw_get_image(view_of(view).draw);
        const view_page &page = view_of(view).page;
        // A preview serves only where the page has no image name. With a preview on show and an
        // image named, the image file is read instead.
        const bool has_image = page.shown == VIEW_IMAGE || page.image_name.empty();
        if (picture && picture->is_whole() && has_image && !page.is_busy()) // with the next page, it is old
            whole = picture->levels.front();
        else
            file = page.image_name.empty() ? page.preview_name : page.image_name;
    });
    if (!whole && !file.empty())
        whole = view_page_load(file).image;
    return whole ? clv_img_cut(*whole, area.x, area.y, area.width, area.height, gray) : nullptr;
}
