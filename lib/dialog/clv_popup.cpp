/*
 * Builds a small window of fixed size from an icon column, a content column and a row of buttons,
 * and shows it either with a wait for the answer or without. The caller makes the window, fills it
 * with texts and buttons, and then runs or shows it. An answering button writes its number into
 * the window's own state and destroys the window; clv_popup_run takes the number from there once
 * its loop has ended. Every other way of closing leaves that number at -1.
 */
#include "dialog/clv_popup.h"

#include "dialog/modal_loop.h"
#include "dialog/scrolled.h"
#include "dialog/window_place.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/lang_letters.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <cstring>

namespace
{

struct clv_popup {
    explicit clv_popup(GtkWidget *self);
    GtkWidget *icon_box, *content_box, *button_box;
    // The icon now packed in icon_box, kept so that the next clv_popup_set_icon can remove it.
    GtkWidget *icon = nullptr;
    // Stays -1 until an answering button is clicked, so Escape or the window's close button need
    // no code to report "no answer".
    int answer = -1;
};

clv_popup::clv_popup(GtkWidget *self)
{
    GtkWindow *window = GTK_WINDOW(self);
    gtk_window_set_type_hint(window, GDK_WINDOW_TYPE_HINT_DIALOG);
    gtk_window_set_title(window, g_get_application_name());
    gtk_window_set_resizable(window, FALSE);

    GtkWidget *column = gtk_vbox_new(FALSE, 0);
    gtk_container_set_border_width(GTK_CONTAINER(column), 4);
    gtk_container_add(GTK_CONTAINER(self), column);

    GtkWidget *row = gtk_hbox_new(FALSE, 5);
    gtk_box_pack_start(GTK_BOX(column), row, TRUE, TRUE, 0);
    icon_box = gtk_vbox_new(FALSE, 5);
    gtk_container_set_border_width(GTK_CONTAINER(icon_box), 10);
    gtk_box_pack_start(GTK_BOX(row), icon_box, FALSE, FALSE, 0);
    content_box = gtk_vbox_new(FALSE, 5);
    gtk_container_set_border_width(GTK_CONTAINER(content_box), 10);
    gtk_box_pack_start(GTK_BOX(row), content_box, TRUE, TRUE, 0);

    button_box = gtk_hbutton_box_new();
    gtk_button_box_set_layout(GTK_BUTTON_BOX(button_box), GTK_BUTTONBOX_END);
    gtk_box_set_spacing(GTK_BOX(button_box), 8);
    gtk_container_set_border_width(GTK_CONTAINER(button_box), 10);
    // Packed from the end: the buttons come first and so lie at the very bottom, the separator
    // lands above them.
    gtk_box_pack_end(GTK_BOX(column), button_box, FALSE, TRUE, 0);
    gtk_box_pack_end(GTK_BOX(column), gtk_hseparator_new(), FALSE, TRUE, 0);
    gtk_widget_show_all(column);
    gtk_widget_hide(icon_box); // until it has one

    // Escape destroys the window without touching `answer`. Other keys give false, so that the
    // handlers connected later by clv_popup_add_text and clv_popup_add_yes_no, and then the
    // buttons, still get them.
    on_event(self, "key-press-event", [self](GdkEvent *event) {
        if (event->key.keyval != GDK_KEY_Escape)
            return false;
        gtk_widget_destroy(self);
        return true;
    });
    // Waits for "realize" because the GdkWindow does not exist before. Only moving and closing are
    // asked of the window manager, so resizing, minimizing and maximizing are left out.
    on_signal(self, "realize", [self] {
        gdk_window_set_functions(gtk_widget_get_window(self), GdkWMFunction(GDK_FUNC_MOVE | GDK_FUNC_CLOSE));
    });
}

void place(GtkWidget *popup, GtkWidget *parent)
{
    gtk_window_set_position(GTK_WINDOW(popup), parent ? GTK_WIN_POS_CENTER_ON_PARENT : GTK_WIN_POS_CENTER);
}

} // namespace

GType clv_popup_get_type()
{
    static const GType type = widget_class<clv_popup>("ClvEdit", GTK_TYPE_WINDOW);
    return type;
}

GtkWidget *clv_popup_new() { return widget_new(clv_popup_get_type()); }

void clv_popup_set_icon(GtkWidget *popup, GtkWidget *icon)
{
    // The old icon is destroyed before the new one is packed, so the new one must be another
    // widget.
    clv_popup &self = members<clv_popup>(popup);
    if (self.icon)
        gtk_widget_destroy(self.icon);
    self.icon = icon;
    if (icon) {
        gtk_box_pack_start(GTK_BOX(self.icon_box), icon, FALSE, FALSE, 0);
        gtk_widget_show(icon);
    }
    // A hidden box takes no room in the row, not even its border, and the content moves to the
    // left edge.
    gtk_widget_set_visible(self.icon_box, icon != nullptr);
}

GtkWidget *clv_popup_get_content_box(GtkWidget *popup) { return members<clv_popup>(popup).content_box; }

GtkWidget *clv_popup_get_button_box(GtkWidget *popup) { return members<clv_popup>(popup).button_box; }

// Measures the label twice: unwrapped to choose its width, then wrapped to see whether it needs
// scrolling. The label is returned also when a scrolled widget around it is what was packed.
GtkWidget *clv_popup_add_text(GtkWidget *popup, const char *text)
{
    GtkWidget *label = gtk_label_new(clv_str_valid(text).c_str()); // it may name files
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    // A label that may wrap asks for an odd shape: it is given its width, which a line of text fills well.
    GtkRequisition natural;
    // Must come before wrapping is turned on: only then is this the width of the longest line.
    gtk_widget_size_request(label, &natural);
    gtk_label_set_selectable(GTK_LABEL(label), TRUE); // to be copied into a mail
    gtk_widget_set_can_focus(label, FALSE);
    gtk_label_set_line_wrap(GTK_LABEL(label), TRUE);
    gtk_label_set_line_wrap_mode(GTK_LABEL(label), PANGO_WRAP_WORD_CHAR); // paths have no blanks
    // Natural widths of 100, 400 and 900 become 280, 401 and 560; -1 leaves the height to the
    // wrapped text.
    gtk_widget_set_size_request(label, std::clamp(natural.width + 1, 280, 560), -1);
    gtk_widget_show(label);
    GtkRequisition wrapped;
    gtk_widget_size_request(label, &wrapped);
    GtkWidget *content = label;
    // A text 500 high is packed as it is, one of 501 goes into a scrolled widget.
    if (constexpr int most_height = 500; wrapped.height > most_height) { // such as a list of files
        content = scrolled_new(label, most_height);
        // The label cannot take the focus, so no key would scroll it. The popup offers its keys to
        // the key bindings of the scrolled widget instead; a key without a binding gives false and
        // goes on to the buttons.
        on_event(popup, "key-press-event", [content](GdkEvent *event) {
            return gtk_bindings_activate_event(GTK_OBJECT(content), &event->key);
        });
    }
    gtk_box_pack_start(GTK_BOX(clv_popup_get_content_box(popup)), content, TRUE, TRUE, 0);
    return label;
}

// `label` may mark its mnemonic letter with an underscore. Several buttons may share one answer.
GtkWidget *clv_popup_add_button(GtkWidget *popup, const char *label, int answer, bool is_default)
{
    GtkWidget *button = gtk_button_new_with_mnemonic(label);
    gtk_widget_set_can_default(button, TRUE);
    gtk_container_add(GTK_CONTAINER(clv_popup_get_button_box(popup)), button);
    gtk_widget_show(button);
    // Only a widget that can be default and already lies in a window can become the default one,
    // hence after the two steps above.
    if (is_default) {
        gtk_widget_grab_default(button);
        gtk_widget_grab_focus(button);
    }
    // The answer is stored before the window is destroyed, because the destroying is what ends the
    // wait in clv_popup_run.
    on_signal(button, "clicked", [popup, answer] {
        members<clv_popup>(popup).answer = answer;
        gtk_widget_destroy(popup);
    });
    return button;
}

void clv_popup_add_yes_no(GtkWidget *popup, const char *text, int yes, int no, bool yes_is_default)
{
    const char *yes_label = lang_get_string("common", "Yes"), *no_label = lang_get_string("common", "No");
    GtkWidget *yes_button = clv_popup_add_button(popup, yes_label, yes, yes_is_default),
              *no_button = clv_popup_add_button(popup, no_label, no, !yes_is_default);
    // Built from the first letters of the translated labels: "Yes" and "No" give "Y/N", "Ja" and
    // "Nein" give "J/N". The 0 ends the string for the conversion.
    const gunichar letters[] = {g_utf8_get_char(yes_label), '/', g_utf8_get_char(no_label), 0};
    g_autofree char *offer = g_ucs4_to_utf8(letters, -1, nullptr, nullptr, nullptr);
    if (!text || !(strstr(text, offer) || lang_offers_letters(text)))
        return; // some questions come while the user types: no letter must answer them
    // The letters of the labels are tried before the English ones. With "Ja" and "Nein", J and Y
    // both mean yes and N means no. The typed letter is raised to upper case and the labels are
    // not, so they have to begin with a capital.
    on_event(popup, "key-press-event", [=](GdkEvent *event) {
        const gunichar letter = g_unichar_toupper(gdk_keyval_to_unicode(event->key.keyval));
        GtkWidget *button = letter == letters[0]   ? yes_button
                            : letter == letters[2] ? no_button
                            : letter == 'Y'        ? yes_button
                            : letter == 'N'        ? no_button
                                                   : nullptr;
        // Goes through the "clicked" handler, so a letter stores the answer and closes just as the
        // mouse does.
        if (button)
            gtk_button_clicked(GTK_BUTTON(button));
        return button != nullptr;
    });
}

int clv_popup_run(GtkWidget *popup, GtkWidget *parent, bool at_user)
{
    if (at_user)
        window_place_at_user(popup);
    else
        place(popup, parent);
    gtk_window_set_modal(GTK_WINDOW(popup), TRUE);
    // Replaced only when the loop reports success; otherwise the caller gets -1.
    int answer = -1;
    {
        modal_loop loop(popup, parent);
        gtk_widget_show(popup);
        if (loop.run())
            answer = members<clv_popup>(popup).answer;
    }
    gtk_widget_destroy(popup);
    return answer;
}

// Returns at once, so the answer of a button reaches nobody here; callers connect to the buttons
// themselves.
void clv_popup_show(GtkWidget *popup, GtkWidget *parent)
{
    place(popup, parent);
    gtk_window_set_modal(GTK_WINDOW(popup), TRUE);
    // Centring on the parent works by the transient parent, so this is set before the window is
    // presented. The popup also goes when that window is destroyed.
    if (parent) {
        gtk_window_set_transient_for(GTK_WINDOW(popup), GTK_WINDOW(gtk_widget_get_toplevel(parent)));
        gtk_window_set_destroy_with_parent(GTK_WINDOW(popup), TRUE);
    }
    gtk_window_present(GTK_WINDOW(popup));
}

// The list belongs to the caller and is freed, the windows in it are not referenced and must not
// be released.
GtkWidget *clv_active_window()
{
    GtkWidget *active = nullptr;
    GList *windows = gtk_window_list_toplevels();
    for (GList *one = windows; one; one = one->next)
        if (gtk_window_is_active(GTK_WINDOW(one->data)))
            active = GTK_WIDGET(one->data);
    g_list_free(windows);
    return active;
}
