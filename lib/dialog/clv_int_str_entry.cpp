#include "dialog/clv_int_str_entry.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <iterator>

namespace
{

bool is_admitted(guint key)
{
    static constexpr guint others[] = {
        GDK_KEY_slash,     GDK_KEY_backslash, GDK_KEY_BackSpace, GDK_KEY_Tab,       GDK_KEY_ISO_Left_Tab,
        GDK_KEY_ISO_Enter, GDK_KEY_Escape,    GDK_KEY_Home,      GDK_KEY_Left,      GDK_KEY_Up,
        GDK_KEY_Right,     GDK_KEY_Down,      GDK_KEY_Page_Up,   GDK_KEY_Page_Down, GDK_KEY_End,
        GDK_KEY_Insert,    GDK_KEY_Delete,    GDK_KEY_KP_Tab,    GDK_KEY_KP_Enter,  GDK_KEY_KP_Home,
        GDK_KEY_KP_Left,   GDK_KEY_KP_Up,     GDK_KEY_KP_Right,  GDK_KEY_KP_Down,   GDK_KEY_KP_End,
        GDK_KEY_KP_Insert, GDK_KEY_KP_Delete};
    return (key >= GDK_KEY_0 && key <= GDK_KEY_9) || (key >= GDK_KEY_KP_0 && key <= GDK_KEY_KP_9) ||
           std::find(std::begin(others), std::end(others), key) != std::end(others);
}

struct clv_int_str_entry {
    explicit clv_int_str_entry(GtkWidget *self)
    {
        on_event(self, "key-press-event", [this](GdkEvent *event) {
            return policy & INT_STR_DIGITS && !is_admitted(event->key.keyval);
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
