#include "dialog/clv_popup.h"

#include "dialog/icon.h"
#include "dialog/modal_loop.h"
#include "dialog/widget_class.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/gui_call.h"

#include <gdk/gdkkeysyms.h>

#include <algorithm>
#include <string>

namespace
{

enum { NO, YES };

GtkWidget *open_message, *open_question; // null: none

gboolean close_on_escape(GtkWidget *popup, GdkEventKey *event, gpointer)
{
    if (event->keyval != GDK_KEY_Escape)
        return FALSE;
    gtk_widget_destroy(popup);
    return TRUE;
}

void clv_popup_init(GTypeInstance *instance, gpointer)
{
    auto *self = reinterpret_cast<ClvEdit *>(instance);
    self->answer = -1;
    GtkWindow *window = GTK_WINDOW(self);
    gtk_window_set_type_hint(window, GDK_WINDOW_TYPE_HINT_DIALOG);
    gtk_window_set_icon_list(window, kvn_get_logo_list());
    gtk_window_set_title(window, " ");
    gtk_window_set_resizable(window, FALSE);
    g_signal_connect(self, "key-press-event", G_CALLBACK(close_on_escape), nullptr);

    self->frame = gtk_frame_new(nullptr);
    gtk_frame_set_shadow_type(GTK_FRAME(self->frame), GTK_SHADOW_NONE);
    gtk_container_set_border_width(GTK_CONTAINER(self->frame), 4);
    gtk_container_add(GTK_CONTAINER(self), self->frame);
    self->vbox = gtk_vbox_new(FALSE, 0);
    gtk_container_add(GTK_CONTAINER(self->frame), self->vbox);

    self->top_hbox = gtk_hbox_new(FALSE, 5);
    gtk_box_pack_start(GTK_BOX(self->vbox), self->top_hbox, TRUE, TRUE, 0);
    self->icon_box = gtk_vbox_new(FALSE, 5);
    gtk_container_set_border_width(GTK_CONTAINER(self->icon_box), 10);
    gtk_box_pack_start(GTK_BOX(self->top_hbox), self->icon_box, FALSE, FALSE, 0);
    self->content_box = gtk_vbox_new(FALSE, 5);
    gtk_container_set_border_width(GTK_CONTAINER(self->content_box), 10);
    gtk_box_pack_start(GTK_BOX(self->top_hbox), self->content_box, TRUE, TRUE, 0);

    self->button_box = gtk_hbutton_box_new();
    gtk_button_box_set_layout(GTK_BUTTON_BOX(self->button_box), GTK_BUTTONBOX_END);
    gtk_box_set_spacing(GTK_BOX(self->button_box), 8);
    gtk_container_set_border_width(GTK_CONTAINER(self->button_box), 10);
    gtk_box_pack_end(GTK_BOX(self->vbox), self->button_box, FALSE, TRUE, 0);
    gtk_box_pack_end(GTK_BOX(self->vbox), gtk_hseparator_new(), FALSE, TRUE, 0);
    gtk_widget_show_all(self->frame);

    on_signal(self, "realize", [self] {
        gdk_window_set_functions(gtk_widget_get_window(GTK_WIDGET(self)),
                                 GdkWMFunction(GDK_FUNC_MOVE | GDK_FUNC_CLOSE));
    });
}

// Whoever asks without a window of its own asks above the one in use.
GtkWidget *active_window()
{
    GtkWidget *active = nullptr;
    GList *windows = gtk_window_list_toplevels();
    for (GList *one = windows; one; one = one->next)
        if (gtk_window_is_active(GTK_WINDOW(one->data)))
            active = GTK_WIDGET(one->data);
    g_list_free(windows);
    return active;
}

void place(GtkWidget *popup, GtkWidget *parent)
{
    gtk_window_set_position(GTK_WINDOW(popup), parent ? GTK_WIN_POS_CENTER_ON_PARENT : GTK_WIN_POS_CENTER);
}

GtkWidget *message(const char *text, const char *icon)
{
    GtkWidget *box = clv_popup_new();
    clv_popup_set_policy(box, 0x1);
    clv_popup_set_icon(box, icon_get(icon));
    clv_popup_add_text(box, text ? text : "Info");
    clv_popup_add_button(box, lang_get_string("common", "Ok"), YES, true);
    return box;
}

GtkWidget *question(const char *text, bool otherwise)
{
    GtkWidget *box = clv_popup_new();
    clv_popup_set_icon(box, icon_get("dlg_question"));
    clv_popup_add_text(box, text ? text : "message");
    clv_popup_add_button(box, lang_get_string("common", "Yes"), YES, otherwise);
    clv_popup_add_button(box, lang_get_string("common", "No"), NO, !otherwise);
    return box;
}

} // namespace

GType clv_popup_get_type()
{
    static const GType type =
        g_type_register_static_simple(GTK_TYPE_WINDOW, "ClvEdit", sizeof(ClvEditClass), nullptr,
                                      sizeof(ClvEdit), clv_popup_init, GTypeFlags(0));
    return type;
}

GtkWidget *clv_popup_new() { return GTK_WIDGET(g_object_new(clv_popup_get_type(), nullptr)); }

void clv_popup_set_policy(GtkWidget *popup, int bits)
{
    g_return_if_fail(CLV_IS_POPUP(popup));
    CLV_POPUP(popup)->policy |= bits;
}

int clv_popup_set_icon(GtkWidget *popup, GtkWidget *icon)
{
    g_return_val_if_fail(CLV_IS_POPUP(popup), 1);
    ClvEdit *self = CLV_POPUP(popup);
    if (self->icon)
        gtk_widget_destroy(self->icon);
    self->icon = icon;
    if (icon) {
        gtk_box_pack_start(GTK_BOX(self->icon_box), icon, FALSE, FALSE, 0);
        gtk_widget_show(icon);
    }
    return 0;
}

GtkWidget *clv_popup_add_text(GtkWidget *popup, const char *text)
{
    GtkWidget *label = gtk_label_new(text);
    gtk_misc_set_alignment(GTK_MISC(label), 0, 0.5);
    // A label that may wrap asks for an odd shape: it is given its width, which a line of text fills well.
    GtkRequisition natural;
    gtk_widget_size_request(label, &natural);
    gtk_label_set_selectable(GTK_LABEL(label), TRUE); // to be copied into a mail
    gtk_widget_set_can_focus(label, FALSE);
    gtk_label_set_line_wrap(GTK_LABEL(label), TRUE);
    gtk_label_set_line_wrap_mode(GTK_LABEL(label), PANGO_WRAP_WORD_CHAR); // paths have no blanks
    gtk_widget_set_size_request(label, std::clamp(natural.width + 1, 280, 560), -1);
    gtk_box_pack_start(GTK_BOX(CLV_POPUP(popup)->content_box), label, TRUE, TRUE, 0);
    gtk_widget_show(label);
    return label;
}

GtkWidget *clv_popup_add_button(GtkWidget *popup, const char *label, int answer, bool is_default)
{
    GtkWidget *button = gtk_button_new_with_mnemonic(label);
    gtk_widget_set_can_default(button, TRUE);
    gtk_container_add(GTK_CONTAINER(CLV_POPUP(popup)->button_box), button);
    gtk_widget_show(button);
    if (is_default) {
        gtk_widget_grab_default(button);
        gtk_widget_grab_focus(button);
    }
    on_signal(button, "clicked", [popup, answer] {
        CLV_POPUP(popup)->answer = answer;
        gtk_widget_destroy(popup);
    });
    return button;
}

int clv_popup_run(GtkWidget *popup, GtkWidget *parent)
{
    g_object_ref(popup); // the answer outlives the window
    place(popup, parent);
    {
        modal_loop loop(popup, parent);
        gtk_widget_show(popup);
        loop.run();
    }
    const int answer = CLV_POPUP(popup)->answer;
    gtk_widget_destroy(popup);
    g_object_unref(popup);
    return answer;
}

GtkWidget *clv_msg_box(GtkWidget *parent, const char *text)
{
    LogPrint(LOG_TIME, "clv_msg_box: >%s<\n", text ? text : "Info");
    if (!open_message) {
        open_message = message(text, "dlg_info");
        g_signal_connect(open_message, "destroy", G_CALLBACK(gtk_widget_destroyed), &open_message);
        place(open_message, parent);
        gtk_window_set_modal(GTK_WINDOW(open_message), TRUE);
        if (parent) {
            gtk_window_set_transient_for(GTK_WINDOW(open_message),
                                         GTK_WINDOW(gtk_widget_get_toplevel(parent)));
            gtk_window_set_destroy_with_parent(GTK_WINDOW(open_message), TRUE);
        }
    }
    gtk_window_present(GTK_WINDOW(open_message));
    return open_message;
}

bool clv_yes_no(GtkWidget *parent, const char *text)
{
    if (open_question) {
        gtk_window_present(GTK_WINDOW(open_question));
        return false;
    }
    open_question = question(text, true);
    g_signal_connect(open_question, "destroy", G_CALLBACK(gtk_widget_destroyed), &open_question);
    const bool yes = clv_popup_run(open_question, parent) == YES;
    LogPrint(LOG_TIME, "clv_yes_no: >%s< %s\n", text ? text : "message", yes ? "yes" : "no");
    return yes;
}

// Code without windows mostly has bad news.
void popup_tell(const char *text)
{
    gui_call([text] { clv_popup_run(message(text, "dlg_warning"), active_window()); });
}

bool popup_ask(const char *text, bool otherwise)
{
    bool yes = false;
    gui_call([&] { yes = clv_popup_run(question(text, otherwise), active_window()) == YES; });
    return yes;
}
