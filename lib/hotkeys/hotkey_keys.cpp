/*
 * Brings the state of a key press into the form that files hold, and turns such a state and key
 * into text for ids or for the user. It also tells which keys write text and which are reserved.
 * The bit 0x10 needs care throughout: it means AltGr in files but Num Lock on the display.
 */
#include "hotkeys/hotkey_keys.h"

#include "foundation/name_table.h"

#include <algorithm>
#include <gdk/gdkkeysyms.h>
#include <gtk/gtk.h>

namespace
{

constexpr unsigned ALT_GR = 0x10, ALT_GR_OF_DISPLAY = GDK_MOD5_MASK, NUM_LOCK = GDK_MOD2_MASK;

constexpr name_id MODIFIERS[] = {
    {"Ctrl+", 0x04},       {"Alt+", 0x08},       {"Alt-Gr+", ALT_GR},  {"Shift+", 0x01},
    {"Mod-3+", 0x20},      {"Mod-4+", 0x40},     {"Mod-5+", 0x80},     {"Lock+", 0x02},
    {"Button-1+", 0x100},  {"Button-2+", 0x200}, {"Button-3+", 0x400}, {"Button-4+", 0x800},
    {"Button-5+", 0x1000},
};

constexpr unsigned RESERVED[] = {
    GDK_KEY_slash,     GDK_KEY_backslash, GDK_KEY_ISO_Left_Tab, GDK_KEY_ISO_Enter, GDK_KEY_BackSpace,
    GDK_KEY_Tab,       GDK_KEY_Escape,    GDK_KEY_Home,         GDK_KEY_Left,      GDK_KEY_Up,
    GDK_KEY_Right,     GDK_KEY_Down,      GDK_KEY_Page_Up,      GDK_KEY_Page_Down, GDK_KEY_End,
    GDK_KEY_Begin,     GDK_KEY_Insert,    GDK_KEY_KP_Tab,       GDK_KEY_KP_Enter,  GDK_KEY_KP_Home,
    GDK_KEY_KP_Left,   GDK_KEY_KP_Up,     GDK_KEY_KP_Right,     GDK_KEY_KP_Down,   GDK_KEY_KP_End,
    GDK_KEY_KP_Insert, GDK_KEY_KP_Delete, GDK_KEY_Delete,
};

} // namespace

unsigned hotkey_get_state(const GdkEventKey &key)
{
    // Num Lock has to go before AltGr is put in, as both use 0x10. Ctrl with AltGr and Num Lock
    // arrives as 0x94, is cut to 0x04 and ends as 0x14.
    const unsigned state = key.state & 0x1fff & ~(NUM_LOCK | ALT_GR_OF_DISPLAY);
    return key.state & ALT_GR_OF_DISPLAY ? state | ALT_GR : state;
}

std::string hotkey_gen_text(unsigned state, unsigned key_value)
{
    if (key_value == 0)
        return {};
    std::string text;
    // The order and names in MODIFIERS are part of the generated ids: changing them would change
    // the ids of existing keys.
    for (const name_id &modifier : MODIFIERS)
        if (state & static_cast<unsigned>(modifier.id))
            text += modifier.name;
    if (const char *name = gdk_keyval_name(key_value))
        return text + name;
    char number[16];
    snprintf(number, sizeof number, "%04x", key_value);
    return text + number;
}

std::string hotkey_gen_key_label(unsigned state, unsigned key_value)
{
    if (key_value == 0)
        return {};
    // GTK names only the modifiers of its own accelerators.
    g_autofree char *label = gtk_accelerator_get_label(key_value, GdkModifierType(state & ~ALT_GR));
    // AltGr is added by hand, because GTK would read its bit as Mod2.
    return (state & ALT_GR ? "AltGr+" : "") + std::string(label);
}

bool hotkey_writes_text(const GdkEventKey &key)
{
    const unsigned letter = gdk_keyval_to_unicode(key.keyval);
    // AltGr and Shift do not count against it, since they are used to write characters; a space
    // counts as printable too.
    return letter && g_unichar_isprint(letter) && !(key.state & (GDK_CONTROL_MASK | GDK_MOD1_MASK));
}

bool if_gdk_key_reserved(unsigned key_value)
{
    // Only the key is compared, so it is reserved with every modifier.
    return std::find(std::begin(RESERVED), std::end(RESERVED), key_value) != std::end(RESERVED);
}
