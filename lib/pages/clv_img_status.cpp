/*
 * Forms the footer of a page, with its position, two names to type in, page numbers, a sign and a
 * star to mark it. What the user does ends in edited, which collects bits in `changed` and emits
 * "user-name-changed"; the listener then asks clv_img_status_get_changed_mask what it was. The
 * setters of the two names and the star mute edited and clear their own bits, so that values set
 * by the program do not look like edits. The page's own name is never typed text: it is painted as
 * a hint into the field for the user's name.
 */
#include "pages/clv_img_status.h"

#include "dialog/clv_name_entry.h"
#include "dialog/entry_text.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

#include <algorithm>
#include <utility>

namespace
{

// What an entry has to say besides what is typed in it.
struct entry_hint {
    std::string text;
    bool is_value; // that counts as long as nothing is typed: the page's name as the job has it
};

struct clv_img_status {
    explicit clv_img_status(GtkWidget *self);
    GtkWidget *add_entry(GtkWidget *box, const entry_hint &hint, const char *tooltip, unsigned bit);
    void edited(unsigned bit);
    void set_mark(bool on);
    void show_masking_name();

    GtkWidget *self;
    GtkWidget *position = gtk_label_new(nullptr), *numbers = gtk_label_new(nullptr);
    GtkWidget *sign = gtk_image_new();
    GtkWidget *mark = gtk_button_new(), *star = gtk_label_new(nullptr);
    // The entries' paint handlers keep pointers to these two, so they have to live as long as the
    // entries, and a new name is written into the same object.
    entry_hint name = {"", true}, masking_hint = {lang_get_string("view", "Masking name"), false};
    GtkWidget *user_name, *masking_name;
    int name_width = 0; // at least that of the page's name, in steps: few names ask for another layout
    bool is_marked = false, has_masks = false, is_narrow = false;
    unsigned changed = 0; // img_status_change
    // While it is on, edited ignores the signals that the entries emit.
    bool is_setting = false;
};

clv_img_status &self_of(GtkWidget *footer) { return members<clv_img_status>(footer); }

const char *tell_user_name()
{
    return lang_get_string("view", "User defined image name (variable user_name)");
}

// Alone in its place, else behind the text, if there is room.
gboolean paint_hint(GtkWidget *widget, GdkEventExpose *event, const entry_hint *hint)
{
    constexpr int GAP = 16;
    GdkWindow *const area = gtk_entry_get_text_window(GTK_ENTRY(widget));
    // An entry has more than one window, each with its own expose events; the hint belongs only to
    // the one with the text.
    if (event->window != area || hint->text.empty())
        return FALSE;
    // A field that has the focus is not counted as empty, so that the hint does not stand where
    // the cursor is.
    const bool is_alone = gtk_entry_get_text_length(GTK_ENTRY(widget)) == 0 && !gtk_widget_has_focus(widget);
    PangoLayout *const layout = gtk_widget_create_pango_layout(widget, clv_str_valid(hint->text).c_str());
    // Two pixels stay free on each side: an area of 100 leaves 96, and a hint of 30 behind typed
    // text starts at 96 + 2 - 30 = 68.
    const int room = gdk_window_get_width(area) - 4;
    int width = 0, height = 0, typed = 0;
    pango_layout_get_pixel_size(gtk_entry_get_layout(GTK_ENTRY(widget)), &typed, nullptr);
    if (is_alone) {
        pango_layout_set_width(layout, room * PANGO_SCALE);
        pango_layout_set_ellipsize(layout, PANGO_ELLIPSIZE_START); // the end tells pages apart
    }
    pango_layout_get_pixel_size(layout, &width, &height);
    // With 96 of room and a hint of 30, typed text of 50 just fits, as 50 + 16 + 30 = 96; with 51
    // the hint is left out rather than cut.
    if (is_alone || typed + GAP + width <= room) {
        cairo_t *const cairo = gdk_cairo_create(area);
        const GtkStyle *const style = gtk_widget_get_style(widget);
        // Only a page's name in an empty field is painted like real text, because it counts as the
        // value; other hints are grey.
        gdk_cairo_set_source_color(
            cairo, &style->text[is_alone && hint->is_value ? GTK_STATE_NORMAL : GTK_STATE_INSENSITIVE]);
        cairo_move_to(cairo, is_alone ? 2 : room + 2 - width, (gdk_window_get_height(area) - height) / 2);
        pango_cairo_show_layout(cairo, layout);
        cairo_destroy(cairo);
    }
    g_object_unref(layout);
    return FALSE;
}

GtkWidget *clv_img_status::add_entry(GtkWidget *box, const entry_hint &hint, const char *tooltip,
                                     unsigned bit)
{
    GtkWidget *entry = clv_name_entry_new();
    gtk_entry_set_width_chars(GTK_ENTRY(entry), 4); // at least; many pages leave little room
    gtk_widget_set_tooltip_text(entry, tooltip);
    // Connected after the entry's own handler, which would otherwise paint its background over the
    // hint.
    g_signal_connect_after(entry, "expose-event", G_CALLBACK(paint_hint), const_cast<entry_hint *>(&hint));
    gtk_box_pack_start(GTK_BOX(box), entry, TRUE, TRUE, 0);
    on_signal(entry, "changed", [this, bit] { edited(bit); });
    return entry;
}

clv_img_status::clv_img_status(GtkWidget *widget) : self(widget)
{
    GtkWidget *const row = gtk_hbox_new(FALSE, 4);
    gtk_box_pack_start(GTK_BOX(row), position, FALSE, FALSE, 6);
    gtk_widget_set_tooltip_text(
        position, lang_get_string("img-status", "Image of images (Variable image_pos/images)."));
    gtk_widget_set_tooltip_text(
        numbers, lang_get_string("img-status", "Variable page_number and page_number_reverse"));
    user_name = add_entry(row, name, tell_user_name(), IMG_STATUS_USER_NAME);
    masking_name = add_entry(row, masking_hint,
                             lang_get_string("view", "Masking name (Scan Tool) (variable masking_name)"),
                             IMG_STATUS_MASKING_NAME);
    gtk_box_pack_start(GTK_BOX(row), numbers, FALSE, FALSE, 2);
    gtk_box_pack_start(GTK_BOX(row), sign, FALSE, FALSE, 0);
    gtk_container_add(GTK_CONTAINER(mark), star);
    gtk_widget_set_name(mark, "page-star"); // for themes
    gtk_button_set_relief(GTK_BUTTON(mark), GTK_RELIEF_NONE);
    gtk_button_set_focus_on_click(GTK_BUTTON(mark), FALSE); // typing goes on
    gtk_widget_set_tooltip_text(mark, lang_get_string("view", "Mark image"));
    gtk_box_pack_start(GTK_BOX(row), mark, FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(self), row, FALSE, FALSE, 2);
    gtk_widget_show_all(row);
    // show_all has just shown the masking name as well; this hides it again as long as there is no
    // reason for it.
    show_masking_name();

    set_mark(false);
    on_signal(mark, "clicked", [this] {
        set_mark(!is_marked);
        edited(IMG_STATUS_MARK);
    });
    // The press comes before "clicked", so the run bit is already right when edited emits its
    // signal. Shift must be the only modifier: with Ctrl and Shift it is a plain click, which also
    // clears a run bit left from before.
    on_event(mark, "button-press-event", [this](GdkEvent *event) {
        const bool only_shift = event->button.state == GDK_SHIFT_MASK;
        changed = only_shift ? changed | IMG_STATUS_MARK_RUN : changed & ~unsigned{IMG_STATUS_MARK_RUN};
        return false;
    });
}

void clv_img_status::show_masking_name()
{
    // A field in use never vanishes while somebody types in it. Otherwise a narrow footer hides it
    // even if it has text, and a wide one shows it when there are masks or a text.
    const bool on = gtk_widget_is_focus(masking_name) ||
                    (!is_narrow && (has_masks || gtk_entry_get_text_length(GTK_ENTRY(masking_name)) > 0));
    // Kept in step with the visibility, so that a show_all from outside does not bring the hidden
    // field back.
    gtk_widget_set_no_show_all(masking_name, !on);
    gtk_widget_set_visible(masking_name, on);
}

void clv_img_status::edited(unsigned bit)
{
    if (is_setting)
        return;
    // Added before the signal, because the handler asks for the mask.
    changed |= bit;
    g_signal_emit_by_name(self, "user-name-changed");
}

void clv_img_status::set_mark(bool on)
{
    is_marked = on;
    gtk_label_set_markup(GTK_LABEL(star), on ? "<span size='large' foreground='#eda100'>\u2605</span>"
                                             : "<span size='large' foreground='#8a949c'>\u2606</span>");
}

// For a setter: nothing that it changes counts as an edit, and what was edited before is over.
template <class function>
void set(GtkWidget *footer, unsigned bits, function change)
{
    clv_img_status &self = self_of(footer);
    self.is_setting = true;
    change(self);
    self.is_setting = false;
    // Only the setter's own bits go: setting the user's name leaves a pending edit of the masking
    // name.
    self.changed &= ~bits;
}

void set_text(GtkWidget *entry, const std::string &text)
{
    // The same text is not set again, which leaves the cursor and selection of the entry alone.
    if (text != entry_text(entry))
        entry_set_text(entry, text);
}

} // namespace

GType clv_img_status_get_type()
{
    static const GType type =
        widget_class<clv_img_status>("ClvImgStatus", GTK_TYPE_VBOX, [](GtkWidgetClass *klass) {
            g_signal_new("user-name-changed", G_TYPE_FROM_CLASS(klass), G_SIGNAL_RUN_FIRST, 0, nullptr,
                         nullptr, g_cclosure_marshal_VOID__VOID, G_TYPE_NONE, 0);
        });
    return type;
}

GtkWidget *clv_img_status_new() { return widget_new(clv_img_status_get_type()); }

void clv_img_status_set_narrow(GtkWidget *footer, bool on)
{
    self_of(footer).is_narrow = on;
    self_of(footer).show_masking_name();
}

void clv_img_status_set_n_m(GtkWidget *footer, int position, int count)
{
    // If either number is 0 the label is empty; position 3 of 12 gives a bold 3 followed by "/12".
    gtk_label_set_markup(GTK_LABEL(self_of(footer).position),
                         position && count ? clv_strdup_printf("<b>%d</b>/%d", position, count).c_str() : "");
}

void clv_img_status_set_page_numbers(GtkWidget *footer, bool show, int number, int reverse)
{
    gtk_label_set_text(GTK_LABEL(self_of(footer).numbers),
                       show ? clv_strdup_printf("%d  %d", number, reverse).c_str() : "");
}

void clv_img_status_set_name(GtkWidget *footer, const std::string &name)
{
    clv_img_status &self = self_of(footer);
    if (self.name.text == name)
        return;
    self.name.text = name;
    // The name is only painted, so a redraw is enough as long as the footer is wide; the layout
    // depends on its width only when narrow.
    gtk_widget_queue_draw(self.user_name);
    if (!self.is_narrow)
        return;
    constexpr int STEP = 16;
    PangoLayout *const layout = gtk_widget_create_pango_layout(self.user_name, clv_str_valid(name).c_str());
    int width = 0;
    pango_layout_get_pixel_size(layout, &width, nullptr);
    g_object_unref(layout);
    // Rounded to the next step above: 15 gives 16, 16 gives 32 and 40 gives 48. Names of 33 to 47
    // pixels thus share one width, and going from one to another asks for no new layout.
    width = (width / STEP + 1) * STEP;
    if (std::exchange(self.name_width, width) != width)
        gtk_widget_queue_resize(footer);
}

int clv_img_status_get_whole_width(GtkWidget *footer)
{
    constexpr int AROUND = 20; // the text in its field
    GtkRequisition all, field;
    gtk_widget_get_child_requisition(footer, &all);
    gtk_widget_get_child_requisition(self_of(footer).user_name, &field);
    // Replaces the field's small request by what the name needs. With 300 in all, a name of 96 and
    // a field of 50 this gives 300 + 96 + 20 - 50 = 366; a field of 130 is wide enough already and
    // adds nothing.
    return all.width + std::max(self_of(footer).name_width + AROUND - field.width, 0);
}

void clv_img_status_set_display_list(GtkWidget *footer, const std::vector<std::string> &lines)
{
    std::string all = tell_user_name();
    for (const std::string &line : lines)
        all += "\n" + line;
    gtk_widget_set_tooltip_text(self_of(footer).user_name, clv_str_valid(all).c_str());
}

void clv_img_status_set_sign(GtkWidget *footer, int sign)
{
    constexpr const char *ICONS[] = {nullptr, GTK_STOCK_DIALOG_QUESTION, GTK_STOCK_DIALOG_INFO,
                                     GTK_STOCK_DIALOG_WARNING, GTK_STOCK_DIALOG_ERROR};
    GtkImage *image = GTK_IMAGE(self_of(footer).sign);
    // 0 means no sign, so the null at the start of the table is never used. Numbers outside 1 to
    // 3, negative ones included, show the error icon.
    if (sign == 0)
        gtk_image_clear(image);
    else
        gtk_image_set_from_stock(image, ICONS[sign >= 1 && sign <= 3 ? sign : 4], GTK_ICON_SIZE_MENU);
}

void clv_img_status_set_user_name(GtkWidget *footer, const std::string &name)
{
    set(footer, IMG_STATUS_USER_NAME, [&](const clv_img_status &self) { set_text(self.user_name, name); });
}

std::string clv_img_status_get_user_name(GtkWidget *footer)
{
    return entry_text(self_of(footer).user_name);
}

void clv_img_status_set_masking_name(GtkWidget *footer, const std::string &name)
{
    set(footer, IMG_STATUS_MASKING_NAME,
        [&](const clv_img_status &self) { set_text(self.masking_name, name); });
    // Called after the text is set, since whether the field is shown depends on whether it has
    // any.
    self_of(footer).show_masking_name();
}

void clv_img_status_set_masks(GtkWidget *footer, bool in_use)
{
    self_of(footer).has_masks = in_use;
    self_of(footer).show_masking_name();
}

std::string clv_img_status_get_masking_name(GtkWidget *footer)
{
    return entry_text(self_of(footer).masking_name);
}

void clv_img_status_set_mark(GtkWidget *footer, bool on)
{
    set(footer, IMG_STATUS_MARK | IMG_STATUS_MARK_RUN, [on](clv_img_status &self) { self.set_mark(on); });
}

bool clv_img_status_get_mark(GtkWidget *footer) { return self_of(footer).is_marked; }

unsigned clv_img_status_get_changed_mask(GtkWidget *footer)
{
    clv_img_status &self = self_of(footer);
    const unsigned changed = self.changed;
    // The run bit holds for one query only. A star pressed with the keyboard has no button press
    // that could clear it, and would otherwise count as a run again. The other bits stay until
    // their setter is called.
    self.changed &= ~unsigned{IMG_STATUS_MARK_RUN};
    return changed;
}
