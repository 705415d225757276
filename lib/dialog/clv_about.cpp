#include "dialog/clv_about.h"

#include "dialog/icon.h"
#include "dialog/modal_run.h"
#include "dialog/widget_class.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "start/kvn_start.h"

#include <string>

namespace
{

// The text is read as Pango markup, so a literal & or < in it has to be escaped.
GtkWidget *add_line(GtkWidget *box, const std::string &markup)
{
    GtkWidget *label = gtk_label_new(nullptr);
    gtk_label_set_markup(GTK_LABEL(label), markup.c_str());
    gtk_label_set_justify(GTK_LABEL(label), GTK_JUSTIFY_CENTER);
    gtk_box_pack_start(GTK_BOX(box), label, FALSE, FALSE, 0);
    return label;
}

} // namespace

void clv_about(GtkWidget *parent)
{
    GtkWidget *dialog = gtk_dialog_new();
    gtk_window_set_title(GTK_WINDOW(dialog), lang_get_string("common", "About"));
    gtk_window_set_resizable(GTK_WINDOW(dialog), FALSE);
    gtk_widget_set_size_request(dialog, 400, -1);

    GtkWidget *box = gtk_vbox_new(FALSE, 10);
    gtk_container_set_border_width(GTK_CONTAINER(box), 20);
    gtk_container_add(GTK_CONTAINER(gtk_dialog_get_content_area(GTK_DIALOG(dialog))), box);
    // Takes the last picture of the list. For an empty list g_list_last() gives null, and the
    // dialog goes without a logo.
    if (GList *largest = g_list_last(kvn_get_logo_list()))
        gtk_box_pack_start(GTK_BOX(box), gtk_image_new_from_pixbuf(GDK_PIXBUF(largest->data)), FALSE, FALSE,
                           0);
    add_line(box, clv_strdup_printf("<big><b>Korvane Version %s</b></big>", KVN_VERSION));
    // Date and time are those at which this source was compiled, not those of the whole program's
    // build. The bits come from the size of a pointer: 8 bytes make 64.
    add_line(box, clv_strdup_printf("%s %s\nLinux %d Bit GTK-%d", __DATE__, __TIME__,
                                    static_cast<int>(8 * sizeof(void *)), GTK_MAJOR_VERSION));
    // __DATE__ begins with a month of three letters, a space, a day of two characters and a space.
    // Skipping these 7 leaves the year.
    add_line(box, clv_strdup_printf("© %s Calvora\nAll rights reserved.", __DATE__ + 7));
    gtk_box_pack_start(GTK_BOX(box),
                       gtk_link_button_new_with_label("https://calvora.example", "calvora.example"), FALSE,
                       FALSE, 0);
    add_line(box, "<small>Made with GTK, ImageMagick, Little CMS and QPDF.\n"
                  "Text recognition by Tesseract.</small>");

    GtkWidget *ok = gtk_dialog_add_button(GTK_DIALOG(dialog), GTK_STOCK_OK, GTK_RESPONSE_OK);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog), GTK_RESPONSE_OK);
    // The response is not looked at: OK and closing the window both end with 0.
    on_signal(dialog, "response", [dialog] { modal_end(dialog, 0); });
    gtk_widget_show_all(gtk_dialog_get_content_area(GTK_DIALOG(dialog)));
    gtk_widget_grab_focus(ok);
    modal_set_parent(dialog, parent);
    modal_ask(dialog, 0);
}
