#pragma once

#include <gtk/gtk.h>

// The frame of the small windows that tell or ask something: an icon on the left, the content beside it, and
// a row of buttons below.
struct ClvEdit {
    GtkWindow window;
    GtkWidget *frame, *vbox, *top_hbox;
    GtkWidget *icon; // null: none
    GtkWidget *icon_box, *content_box, *button_box;
    int policy; // 0x1: it only tells
};
struct ClvEditClass {
    GtkWindowClass parent_class;
};

GType clv_popup_get_type();
#define CLV_POPUP(object) G_TYPE_CHECK_INSTANCE_CAST((object), clv_popup_get_type(), ClvEdit)
#define CLV_IS_POPUP(object) G_TYPE_CHECK_INSTANCE_TYPE((object), clv_popup_get_type())

GtkWidget *clv_popup_new();
void clv_popup_set_policy(GtkWidget *popup, int bits);
int clv_popup_set_icon(GtkWidget *popup, GtkWidget *icon); // null: none

// The one message box of the program, and the modal question. `parent` may be null.
GtkWidget *clv_msg_box(GtkWidget *parent, const char *text);
bool clv_yes_no(GtkWidget *parent, const char *text);
