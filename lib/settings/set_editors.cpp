/*
 * Builds the editors for one line, a colour and a switch, and the way in which callers reach an
 * editor without knowing its widget. A table of functions hangs on the type of each editor class:
 * set_editor_offers puts it there, set_editor_functions fetches it. The colour and the switch pass
 * their own GTK signal on as "changed", while the line is a GTK entry and has that signal already.
 */
#include "settings/set_editors.h"

#include "dialog/dialog_rows.h"
#include "foundation/clv_str.h"
#include "settings/set_editor_class.h"

#include <algorithm>

namespace
{

GQuark functions_key() { return g_quark_from_static_string("set-functions"); }

// ---- one line ----

void set_str(GtkWidget *self, const char *text)
{
    gtk_entry_set_text(GTK_ENTRY(self), clv_str_valid(text ? text : "").c_str());
    if (gtk_widget_is_focus(self)) // after an undo, say: typing goes on at the end
        gtk_editable_set_position(GTK_EDITABLE(self), -1);
}

std::string get_str(GtkWidget *self) { return gtk_entry_get_text(GTK_ENTRY(self)); }

constexpr set_functions STR_FUNCTIONS = {.set_text = set_str, .get_text = get_str};

// ---- a colour ----

struct clv_set_color {
    explicit clv_set_color(GtkWidget *self)
    {
        // GTK emits "color-set" only when the user picks a colour, so set_color does not lead to
        // "changed".
        on_signal(self, "color-set", [self] { g_signal_emit_by_name(self, "changed"); });
    }
};

void set_color(GtkWidget *self, const char *text)
{
    // Null, or a text that GDK cannot parse, leaves the colour as it is.
    GdkColor color;
    if (text && gdk_color_parse(text, &color))
        gtk_color_button_set_color(GTK_COLOR_BUTTON(self), &color);
}

std::string get_color(GtkWidget *self)
{
    GdkColor color;
    gtk_color_button_get_color(GTK_COLOR_BUTTON(self), &color);
    // GDK writes four hex digits for each part: "red" comes back as "#ffff00000000". The result is
    // copied into the string before the buffer is freed.
    g_autofree char *text = gdk_color_to_string(&color);
    return text;
}

constexpr set_functions COLOR_FUNCTIONS = {.set_text = set_color, .get_text = get_color};

// ---- on and off ----

struct clv_set_check {
    explicit clv_set_check(GtkWidget *self)
    {
        // GTK emits "toggled" also when set_check flips the button, but not when the state stays
        // the same.
        on_signal(self, "toggled", [self] { g_signal_emit_by_name(self, "changed"); });
    }
    // What get_check returns for the two states.
    std::string off = "false", on = "true";
};

void set_check(GtkWidget *self, const char *text)
{
    // All other texts, and null, mean off.
    constexpr const char *ON[] = {"1", "yes", "on", "true"};
    const bool on =
        text && std::ranges::any_of(ON, [text](const char *one) { return clv_str_same(text, one); });
    gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(self), on);
}

std::string get_check(GtkWidget *self)
{
    const clv_set_check &check = members<clv_set_check>(self);
    return gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(self)) ? check.on : check.off;
}

constexpr set_functions CHECK_FUNCTIONS = {.set_text = set_check, .get_text = get_check};

} // namespace

GType set_editor_offers(GType type, const set_functions &functions)
{
    // The type keeps just the pointer, so the table must outlive all editors, as the constexpr
    // ones here do. GLib wants it without const; set_editor_functions puts the const back.
    g_type_set_qdata(type, functions_key(), const_cast<set_functions *>(&functions));
    return type;
}

void set_editor_add_entry(GtkWidget *editor, GtkWidget *entry, const char *label, std::function<void()> edit)
{
    // `editor` must be a GtkBox. The entry takes the spare width, and its changes are reported as
    // those of the editor, so that the two widgets act as one.
    gtk_box_set_spacing(GTK_BOX(editor), 2);
    gtk_box_pack_start(GTK_BOX(editor), entry, TRUE, TRUE, 0);
    gtk_widget_show(entry);
    on_signal(entry, "changed", [editor] { g_signal_emit_by_name(editor, "changed"); });
    GtkWidget *button = gtk_button_new_with_mnemonic(label); // as narrow as its text: so are the rows
    on_signal(button, "clicked", [editor, entry, edit = std::move(edit)] {
        // The settings may build their rows anew meanwhile.
        const widget_hold held[] = {hold_widget(editor), hold_widget(entry)};
        // Both widgets are held until this returns, since the dialog may still write its result
        // into the entry.
        edit();
    });
    gtk_box_pack_start(GTK_BOX(editor), button, FALSE, FALSE, 2);
    gtk_widget_show(button);
}

const set_functions &set_editor_functions(GtkWidget *editor)
{
    // Only for a widget whose own type went through set_editor_offers: type data is not inherited
    // from a parent class.
    return *static_cast<const set_functions *>(g_type_get_qdata(G_OBJECT_TYPE(editor), functions_key()));
}

GtkWidget *clv_set_str_new()
{
    // Static, because a type name can be registered only once in a program.
    static const GType type = set_editor_offers(widget_subclass("ClvSetStr", GTK_TYPE_ENTRY), STR_FUNCTIONS);
    return widget_new(type);
}

GtkWidget *clv_set_color_new()
{
    static const GType type =
        set_editor_class<clv_set_color>("ClvSetColor", GTK_TYPE_COLOR_BUTTON, COLOR_FUNCTIONS);
    return widget_new(type);
}

GtkWidget *clv_set_check_new()
{
    static const GType type =
        set_editor_class<clv_set_check>("ClvSetCheck", GTK_TYPE_CHECK_BUTTON, CHECK_FUNCTIONS);
    return widget_new(type);
}

void clv_set_check_set_false(GtkWidget *editor, const char *text)
{
    members<clv_set_check>(editor).off = text;
}

void clv_set_check_set_true(GtkWidget *editor, const char *text) { members<clv_set_check>(editor).on = text; }
