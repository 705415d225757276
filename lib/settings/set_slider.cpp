#include "settings/set_slider.h"

#include "settings/set_value_dialog.h"

#include <gdk/gdkkeysyms.h>

namespace
{

struct clv_set_slider {
    explicit clv_set_slider(GtkWidget *widget);
    double number() const { return gtk_range_get_value(GTK_RANGE(self)); }
    // The user has moved it, which is reported when he pauses.
    bool is_moving() const { return number() != settled; }
    void ask(const char *typed);
    bool key_pressed(const GdkEventKey &event);

    GtkWidget *const self;
    std::function<settings_label()> label;
    int digits = 0;
    double settled = 0; // where it has been put, or reported to be
    bool is_typed = false;
    double pressed_at = 0; // where on it, in pixels
    bool only_clicked = false;
};

clv_set_slider::clv_set_slider(GtkWidget *widget) : self(widget)
{
    gtk_scale_set_value_pos(GTK_SCALE(self), GTK_POS_BOTTOM);
    on_signal(self, "value-changed", [this] { settled = number(); });
    on_signal(self, "unrealize", [this] { // the window closes before that
        if (is_moving())
            gtk_adjustment_value_changed(gtk_range_get_adjustment(GTK_RANGE(self)));
    });
    on_event(self, "key-press-event", [this](GdkEvent *event) { return key_pressed(event->key); });
    on_event(self, "button-press-event", [this](GdkEvent *event) {
        pressed_at = event->button.x;
        only_clicked = false;
        if (event->button.button != 3)
            return false;
        gtk_widget_grab_focus(self); // keys go on here afterwards
        ask(nullptr);
        return true;
    });
    on_event(self, "button-release-event", [this](GdkEvent *event) {
        only_clicked = event->button.x == pressed_at;
        return false;
    });
    // GTK takes the number anew from the place of the button, a pixel of which stands for several.
    const auto change = [](GtkRange *, GtkScrollType how, double, gpointer slider) -> gboolean {
        return how == GTK_SCROLL_JUMP && static_cast<clv_set_slider *>(slider)->only_clicked;
    };
    g_signal_connect(self, "change-value", G_CALLBACK(+change), this);
}

// `typed` is the digit that the user has begun with; null: the present number is offered.
void clv_set_slider::ask(const char *typed)
{
    char present[64];
    g_snprintf(present, sizeof present, "%.*f", digits, number());
    if (const auto answer = set_value_dialog(self, label(), typed ? typed : present, typed)) {
        is_typed = true;
        gtk_range_set_value(GTK_RANGE(self), *answer);
        is_typed = false;
    }
}

bool clv_set_slider::key_pressed(const GdkEventKey &event)
{
    if (event.state & (GDK_CONTROL_MASK | GDK_MOD1_MASK))
        return false;
    const guint32 character = gdk_keyval_to_unicode(event.keyval);
    const char typed[] = {static_cast<char>(character), 0};
    if (character >= '0' && character <= '9')
        ask(typed);
    else if (event.keyval == GDK_KEY_Return || event.keyval == GDK_KEY_KP_Enter)
        ask(nullptr);
    else
        return false;
    return true;
}

} // namespace

GtkWidget *set_slider_new(std::function<settings_label()> label)
{
    static const GType type = widget_class<clv_set_slider>("ClvSetSlider", GTK_TYPE_HSCALE);
    GtkWidget *slider = widget_new(type);
    members<clv_set_slider>(slider).label = std::move(label);
    return slider;
}

void set_slider_show(GtkWidget *slider, const drx_par_entry &entry, const set_range &range)
{
    clv_set_slider &self = members<clv_set_slider>(slider);
    // It stays where the user has moved it as long as that stands for the value.
    double number = self.number();
    if (!self.is_moving() && (self.is_typed || range.to_value(entry, number) != entry.range_val))
        number = range.to_shown(entry, entry.range_val);
    set_slider_show_number(slider, number, range.to_shown(entry, entry.range_min),
                           range.to_shown(entry, entry.range_max), range);
}

void set_slider_show_number(GtkWidget *slider, double number, double lower, double upper,
                            const set_range &range)
{
    members<clv_set_slider>(slider).digits = range.digits;
    gtk_scale_set_digits(GTK_SCALE(slider), range.digits);
    const double page = range.mode == SET_PERCENT ? 10 : range.step;
    gtk_adjustment_configure(gtk_range_get_adjustment(GTK_RANGE(slider)), number, lower,
                             upper + range.step, // it ends a step before
                             range.step, page, range.step);
}
