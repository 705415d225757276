/*
 * A panel for collecting images of the job and moving them to a destination. "Add" and "Select
 * destination" ask the image manager which image is on the screen; the answer goes into the list
 * or becomes the destination, but one image cannot be both. "Move" sends the destination and the
 * images, in the order of the list, as one record. Signals about images keep the collected entries
 * up to date, and another job clears them. After a change to the list or the destination,
 * refresh() sets the label and the "Move" button.
 */
#include "script-widgets/scr_img_select.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_status_line.h"
#include "foundation/lang.h"
#include "foundation/min_lex.h"
#include "script-widgets/scr_img_rows.h"
#include "script-widgets/scr_panel.h"
#include "script/signal_command.h"
#include "script/signal_properties.h"

#include <gdk/gdkkeysyms.h>

namespace
{

// Where to go after an image was added.
constexpr struct {
    const char *arrow, *signal; // null: it stays
} DIRECTIONS[] = {
    {"<-", "signal-img-mng-image-back"},
    {"--", nullptr},
    {"->", "signal-img-mng-image-forward"},
};
// Index into DIRECTIONS, chosen at the start, so that pressing "Add" repeatedly collects one image
// after the other.
constexpr int FORWARD = 2;

struct scr_img_select {
    explicit scr_img_select(GtkWidget *self);
    void add_navigation(GtkWidget *row, const char *stock, const char *tooltip, const char *signal);
    void add_collecting();
    void add_destination();

    std::optional<img_row> current_image(GtkWidget *sender);
    void collect();
    void set_destination();
    void remove_selected();
    void clear();
    void move_images();
    bool list_key(const GdkEventKey &key);
    void changed_outside(const img_news &news);

    void refresh();
    void tell(int type, const char *text) { clv_status_line_set_text(line, type, text); }

    GtkWidget *self, *box;
    scr_img_rows rows;
    GtkWidget *line = clv_status_line_new(); // what was refused, and why
    GtkWidget *add, *direction, *destination_label, *select, *move;
    // Not among the rows as well: collect() and set_destination() each refuse an image that the
    // other has taken.
    std::optional<img_row> destination;
    // Set when an image is collected; after an attempt to move, it tells whether images were left
    // over.
    bool changed = false;
};

void send(GtkWidget *sender, const char *signal)
{
    kvn_script_signal_send({.name = signal, .sender = sender});
}

// ---- what it looks like ----

GtkWidget *add_row(GtkWidget *box)
{
    GtkWidget *row = gtk_hbox_new(FALSE, 4);
    gtk_box_pack_start(GTK_BOX(box), row, FALSE, FALSE, 2);
    return row;
}

GtkWidget *add_button(GtkWidget *box, const char *stock, const char *label, const std::string &tooltip,
                      std::function<void()> clicked = {})
{
    GtkWidget *button = label ? gtk_button_new_with_mnemonic(label) : gtk_button_new();
    gtk_button_set_image(GTK_BUTTON(button), gtk_image_new_from_stock(stock, GTK_ICON_SIZE_MENU));
    gtk_widget_set_tooltip_text(button, tooltip.c_str());
    gtk_box_pack_start(GTK_BOX(box), button, TRUE, TRUE, 0);
    if (clicked)
        on_signal(button, "clicked", std::move(clicked));
    return button;
}

GtkWidget *add_frame(GtkWidget *box, const char *title)
{
    GtkWidget *frame = gtk_frame_new(title);
    gtk_box_pack_start(GTK_BOX(box), frame, FALSE, FALSE, 2);
    return scr_panel_box(frame);
}

// One title makes one visible column. It is empty because a label takes its place in the header.
scr_img_select::scr_img_select(GtkWidget *self_) : self(self_), box(scr_panel_box(self)), rows({""})
{
    GtkWidget *title = gtk_label_new(lang_get_string("img-list", "Images to move"));
    gtk_widget_show(title);
    gtk_tree_view_column_set_widget(gtk_tree_view_get_column(GTK_TREE_VIEW(rows.view), 0), title);
    // The header's button is an ancestor of the label only after the label was put into the
    // column, so the order of these calls matters.
    gtk_widget_set_tooltip_text(
        gtk_widget_get_ancestor(title, GTK_TYPE_BUTTON),
        lang_get_string("img-list",
                        "They are moved in this order.\nDrag an image, or press Alt+Up and Alt+Down, to "
                        "change it.\nDelete removes an image."));
    on_event(rows.view, "key-press-event", [this](GdkEvent *event) { return list_key(event->key); });
    gtk_box_pack_start(GTK_BOX(box), rows.scrolled, TRUE, TRUE, 2);
    gtk_frame_set_shadow_type(GTK_FRAME(line), GTK_SHADOW_NONE); // mostly it is empty
    gtk_box_pack_start(GTK_BOX(box), line, FALSE, FALSE, 0);
    add_collecting();
    add_destination();
    GtkWidget *clear_all = gtk_button_new_with_label(lang_get_string("common", "Clear all"));
    gtk_box_pack_start(GTK_BOX(box), clear_all, FALSE, FALSE, 2);
    on_signal(clear_all, "clicked", [this] {
        if (clv_yes_no(self, lang_get_string("img_mng", "Clear all? Y/N")))
            clear();
    });
    // Needs the label and the "Move" button, which add_destination() creates.
    refresh();
    gtk_widget_show_all(box);

    on_signal(self, "grab-focus", [this] { gtk_widget_grab_focus(add); });
    const auto follow_images = [this](const script_signal_call &call) {
        if (const auto news = img_news_read(call))
            changed_outside(*news);
    };
    // List positions mean something only within one job, so nothing collected is kept when it
    // changes.
    kvn_script_signal_follow(self, {{"signal-kvn-job-changed", [this] { clear(); }},
                                    {"signal-intern-img-mng-changed", follow_images}});
}

// A button, and the key that the signal has in the image manager's window: the panel may have one of its own.
void scr_img_select::add_navigation(GtkWidget *row, const char *stock, const char *tooltip,
                                    const char *signal)
{
    // Key and modifiers are copied into the handler below. The signal name is kept as a bare
    // pointer, so it must be a literal or live as long as the panel.
    const signal_properties &known = script_signal_get_properties(signal);
    const guint key = known.key, modifiers = known.modifier;
    gchar *key_name = gtk_accelerator_get_label(key, GdkModifierType(modifiers));
    GtkWidget *button = add_button(row, stock, nullptr, std::string(tooltip) + " (" + key_name + ")");
    g_free(key_name);
    on_signal(button, "clicked", [button, signal] { send(button, signal); });
    on_event(self, "key-press-event", [=](GdkEvent *event) {
        // Only the modifiers of the default mask are compared, so Caps Lock does not get in the
        // way, while an extra Ctrl or Shift makes it another key.
        const bool pressed = event->key.keyval == key &&
                             (event->key.state & gtk_accelerator_get_default_mod_mask()) == modifiers;
        if (pressed)
            send(button, signal);
        return pressed;
    });
}

void scr_img_select::add_collecting()
{
    GtkWidget *frame = add_frame(box, nullptr), *row = add_row(frame);
    add_navigation(row, "gtk-goto-first", lang_get_string("common", "Goto first image"),
                   "signal-img-mng-move-pos1");
    add_navigation(row, "gtk-go-back", lang_get_string("common", "Image back"), "signal-img-mng-image-back");
    add_navigation(row, "gtk-go-forward", lang_get_string("common", "Image forward"),
                   "signal-img-mng-image-forward");
    add_navigation(row, "gtk-goto-last", lang_get_string("common", "Goto last image"),
                   "signal-img-mng-move-end");

    row = add_row(frame);
    add = add_button(row, "gtk-add", lang_get_string("img-list", "_Add"),
                     lang_get_string("common", "Add image"), [this] { collect(); });
    direction = gtk_combo_box_new_text();
    for (const auto &one : DIRECTIONS)
        gtk_combo_box_append_text(GTK_COMBO_BOX(direction), one.arrow);
    gtk_combo_box_set_active(GTK_COMBO_BOX(direction), FORWARD);
    gtk_widget_set_tooltip_text(
        direction, lang_get_string("common", "What to do after selecting the image.\n<- Image back\n"
                                             "-- Stay\n-> Image forward\n"));
    gtk_box_pack_start(GTK_BOX(row), direction, FALSE, FALSE, 0);
    add_button(row, "gtk-delete", lang_get_string("img-list", "_Remove"),
               lang_get_string("common", "Remove selected form list"), [this] { remove_selected(); });
}

void scr_img_select::add_destination()
{
    GtkWidget *frame = add_frame(box, lang_get_string("img-list", "Move to"));
    destination_label = gtk_label_new(nullptr);
    gtk_misc_set_alignment(GTK_MISC(destination_label), 0, 0.5);
    gtk_misc_set_padding(GTK_MISC(destination_label), 4, 4);
    gtk_label_set_ellipsize(GTK_LABEL(destination_label), PANGO_ELLIPSIZE_MIDDLE);
    GtkWidget *around = gtk_frame_new(nullptr);
    gtk_container_add(GTK_CONTAINER(around), destination_label);
    gtk_box_pack_start(GTK_BOX(frame), around, FALSE, FALSE, 2);
    GtkWidget *row = add_row(frame);
    select = add_button(row, "gtk-add", lang_get_string("img-list", "Select _destination"),
                        lang_get_string("common", "Select destination"), [this] { set_destination(); });
    move = add_button(row, "gtk-execute", lang_get_string("img-list", "_Move"),
                      lang_get_string("common", "Move selected images"), [this] { move_images(); });
}

// To be called after each change of the rows or the destination. "Move" can be pressed only with a
// destination and at least one image, and move_images() relies on that.
void scr_img_select::refresh()
{
    gtk_label_set_text(GTK_LABEL(destination_label), destination ? destination->name.c_str() : "");
    gtk_widget_set_sensitive(move, destination && rows.count() > 0);
}

// ---- what the user does ----

// The one on the screen.
std::optional<img_row> scr_img_select::current_image(GtkWidget *sender)
{
    std::string answer;
    kvn_script_signal_send({.name = "signal-img-mng-intern-get",
                            .message = "image_list_pos&image_pos&image_name",
                            .sender = sender,
                            .result = &answer});
    // An answer such as "image_list_pos=7&image_pos=3&image_name=A" is split at "&" and "=". A
    // missing position stays below 1 or a missing name stays empty, and then the user is warned
    // and the caller gets nothing.
    img_row image;
    min_lex_split_msg_get_ext(answer.c_str(), '&', '=',
                              {msg_request::integer("image_list_pos", image.pos.list_pos),
                               msg_request::integer("image_pos", image.pos.image_pos),
                               msg_request::str("image_name", image.name)});
    if (image.pos.list_pos > 0 && !image.name.empty())
        return image;
    tell(LINE_WARNING, lang_get_string("img_mng", "No image present"));
    return std::nullopt;
}

// Refuses the destination and any image already in the list. Only after an image was really added
// does the screen go on to the next one.
void scr_img_select::collect()
{
    const auto image = current_image(add);
    if (!image)
        return;
    if (destination && destination->pos.list_pos == image->pos.list_pos)
        return tell(LINE_WARNING, lang_get_string("img-list", "This image is the destination"));
    // Known by list position, not by name. Selecting the row shows the user where the image
    // already is.
    if (const int row = rows.find(image->pos.list_pos); row >= 0) {
        rows.select(row);
        return tell(LINE_WARNING, lang_get_string("img-list", "This image is already in the list"));
    }
    rows.append(*image);
    rows.select(rows.count() - 1);
    changed = true;
    tell(LINE_DEFAULT, nullptr);
    refresh();
    // The combo was filled from DIRECTIONS in the same order, so its active row is the index here;
    // "--" has no signal and leaves the screen as it is.
    if (const char *next = DIRECTIONS[gtk_combo_box_get_active(GTK_COMBO_BOX(direction))].signal)
        send(add, next);
}

void scr_img_select::set_destination()
{
    const auto image = current_image(select);
    if (!image)
        return;
    // The counterpart of the check in collect(): an image cannot be moved behind or before itself.
    // The destination chosen earlier stays.
    if (const int row = rows.find(image->pos.list_pos); row >= 0) {
        rows.select(row);
        return tell(LINE_WARNING, lang_get_string("img-list", "This image is to be moved itself"));
    }
    destination = image;
    tell(LINE_DEFAULT, nullptr);
    refresh();
}

void scr_img_select::remove_selected()
{
    const int row = rows.selected();
    if (row < 0)
        return tell(LINE_WARNING, lang_get_string("img-list", "No image is selected in the list"));
    rows.remove(row);
    // Selects the row that moved up, or the new last one: after removing row 3 of four, three are
    // left and row 2 is selected. With no row left, nothing is selected.
    if (const int left = rows.count())
        rows.select(std::min(row, left - 1));
    tell(LINE_DEFAULT, nullptr);
    refresh();
}

// Leaves the changed flag as it is; scr_img_select_get_changed() also asks for rows, so an empty
// list does not count as changed.
void scr_img_select::clear()
{
    rows.clear();
    destination.reset();
    tell(LINE_DEFAULT, nullptr);
    refresh();
}

void scr_img_select::move_images()
{
    // The first entry is the destination, the ones after it are the images from top to bottom. The
    // destination must be set here.
    scr_img_select_list list{destination->pos};
    for (int row = 0; row < rows.count(); ++row)
        list.push_back(rows.at(row).pos);
    const int result =
        kvn_script_signal_send({.name = "signal-img-mng-intern-exec-move-list", .record = &list});
    // The panel may have been taken out of its window while the signal was handled; then there is
    // nothing to report to.
    if (gtk_widget_get_parent(self)) {
        // The list tells the outcome: empty means that the images were taken over, entries left in
        // it mean that they were not. If the signal was given up, no error is shown.
        changed = !list.empty();
        if (result == SIGNAL_GIVEN_UP)
            tell(LINE_DEFAULT, nullptr);
        else if (changed)
            tell(LINE_ERROR, lang_get_string("img-list", "The images cannot be moved now"));
        else
            tell(LINE_INFO, lang_get_string("img-list", "The images are being moved"));
    }
}

// Returns true for the keys it uses, so that the list does not handle them as well. Other keys,
// and arrows without Alt, stay with the list and move its cursor.
bool scr_img_select::list_key(const GdkEventKey &key)
{
    const guint modifiers = key.state & gtk_accelerator_get_default_mod_mask();
    if (key.keyval == GDK_KEY_Delete && !modifiers)
        return remove_selected(), true;
    const int step = key.keyval == GDK_KEY_Up ? -1 : key.keyval == GDK_KEY_Down ? 1 : 0;
    if (!step || modifiers != GDK_MOD1_MASK)
        return false;
    const int row = rows.selected();
    // At either end the image stays: Up on row 0 would give -1. The key still counts as used.
    if (row >= 0 && row + step >= 0 && row + step < rows.count())
        rows.move(row, row + step);
    return true;
}

// An image that was collected may have another place and name by now, or be gone.
void scr_img_select::changed_outside(const img_news &news)
{
    const int row = rows.find(news.image.pos.list_pos);
    const bool is_destination = destination && destination->pos.list_pos == news.image.pos.list_pos;
    // Leaving early also keeps the status line: without this, each image of a listing would wipe
    // the message.
    if (news.kind == IMG_LISTED && row < 0 && !is_destination) // a move lists all images anew
        return;
    const bool gone = news.kind == IMG_DELETED;
    // A deleted image must go from the list at once, because its list position may be given to a
    // new image, which would then be moved in its place.
    if (row >= 0)
        gone ? rows.remove(row) : rows.update(row, news.image);
    // The news replaces the stored destination, so that the label shows its present name and the
    // move uses its present position.
    if (is_destination)
        destination = gone ? std::nullopt : std::optional(news.image);
    tell(LINE_DEFAULT, nullptr);
    refresh();
}

} // namespace

GType scr_img_select_get_type()
{
    static const GType type = widget_class<scr_img_select>("ScrImgSelect", GTK_TYPE_FRAME);
    return type;
}

GtkWidget *scr_img_select_new() { return widget_new(scr_img_select_get_type()); }

// True while collected images wait to be moved. With the flag set but the rows removed or cleared,
// the answer is false.
bool scr_img_select_get_changed(GtkWidget *panel)
{
    const auto &self = members<scr_img_select>(panel);
    return self.changed && self.rows.count() > 0;
}
