/*
 * Swallows key presses that do not belong in a number and leaves the rest to a plain GTK entry.
 * One handler decides by the policy bits, which can change at any time and count from the next key
 * on. It judges keys, not the text, so what the program sets is not filtered.
 */
#include "dialog/clv_int_str_entry.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <iterator>

namespace
{

template <size_t count>
bool is_one_of(const guint (&keys)[count], guint key)
{
    return std::find(std::begin(keys), std::end(keys), key) != std::end(keys);
}

// The keypad's digits have key values of their own, hence two ranges. Tab and Escape are let
// through, so that the user can still leave the entry or close its window.
bool is_digits_key(guint key)
{
    static constexpr guint others[] = {
        GDK_KEY_slash,     GDK_KEY_backslash, GDK_KEY_BackSpace, GDK_KEY_Tab,       GDK_KEY_ISO_Left_Tab,
        GDK_KEY_ISO_Enter, GDK_KEY_Escape,    GDK_KEY_Home,      GDK_KEY_Left,      GDK_KEY_Up,
        GDK_KEY_Right,     GDK_KEY_Down,      GDK_KEY_Page_Up,   GDK_KEY_Page_Down, GDK_KEY_End,
        GDK_KEY_Insert,    GDK_KEY_Delete,    GDK_KEY_KP_Tab,    GDK_KEY_KP_Enter,  GDK_KEY_KP_Home,
        GDK_KEY_KP_Left,   GDK_KEY_KP_Up,     GDK_KEY_KP_Right,  GDK_KEY_KP_Down,   GDK_KEY_KP_End,
        GDK_KEY_KP_Insert, GDK_KEY_KP_Delete};
    return (key >= GDK_KEY_0 && key <= GDK_KEY_9) || (key >= GDK_KEY_KP_0 && key <= GDK_KEY_KP_9) ||
           is_one_of(others, key);
}

bool is_decimal_key(const GdkEventKey &event)
{
    static constexpr guint with_control[] = {GDK_KEY_a, GDK_KEY_v, GDK_KEY_x};
    static constexpr guint others[] = {GDK_KEY_plus,  GDK_KEY_minus,      GDK_KEY_period,
                                       GDK_KEY_comma, GDK_KEY_KP_Decimal, GDK_KEY_KP_Separator,
                                       GDK_KEY_Return};
    // The mask drops Caps Lock and Num Lock, which would spoil the comparison below. That wants
    // Control alone: with Shift held as well, it fails.
    const guint modifiers = event.state & gtk_accelerator_get_default_mod_mask();
    return is_one_of(others, event.keyval) ||
           (modifiers == GDK_CONTROL_MASK && is_one_of(with_control, event.keyval));
}

struct clv_int_str_entry {
    explicit clv_int_str_entry(GtkWidget *self)
    {
        on_event(self, "key-press-event", [this](GdkEvent *event) {
            // True swallows the key. With policy 0 all pass; with INT_STR_DIGITS "7" passes and
            // "." does not; with INT_STR_DECIMAL added, "." passes too. Any bit turns the filter
            // on, so INT_STR_DECIMAL alone also takes digits.
            return policy && !is_digits_key(event->key.keyval) &&
                   !(policy & INT_STR_DECIMAL && is_decimal_key(event->key));
        });
    }
    int policy = 0;
};

} // namespace

GType clv_int_str_entry_get_type()
{
    static const GType type = widget_class<clv_int_str_entry>("ClvIntStrEntry", GTK_TYPE_ENTRY);
    return type;
}

GtkWidget *clv_int_str_entry_new() { return widget_new(clv_int_str_entry_get_type()); }

void clv_int_str_entry_set_policy(GtkWidget *entry, int bits)
{
    members<clv_int_str_entry>(entry).policy |= bits;
}

void clv_int_str_entry_clr_policy(GtkWidget *entry, int bits)
{
    members<clv_int_str_entry>(entry).policy &= ~bits;
}
