/*
 * Shows the version in a popup and opens the PDF manual. The two functions share no state; what
 * the manual path needs is the documentation folder in KVN_ENV, and the result of opening it goes
 * back to the caller as an error number.
 */
#include "windows/clv_about.h"

#include "config/kvn_env.h"
#include "config/kvn_version.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_popup.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "platform/process.h"

void clv_about(GtkWidget *parent)
{
    GtkWidget *popup = clv_popup_new();
    gtk_window_set_title(GTK_WINDOW(popup), lang_get_string("common", "About"));
    // An empty list gives null here, and the popup then simply gets no icon.
    if (GList *largest = g_list_last(kvn_get_logo_list()))
        clv_popup_set_icon(popup, gtk_image_new_from_pixbuf(GDK_PIXBUF(largest->data)));

    const std::string version = clv_strdup_printf("Korvane Version %s", KVN_VERSION);
    GtkWidget *title = clv_popup_add_text(popup, version.c_str());
    gtk_label_set_markup(GTK_LABEL(title), ("<big><b>" + version + "</b></big>").c_str());
    // Date and time are those of the moment this source was compiled, not of the whole program.
    // Eight bits times the size of a pointer gives the word size: 8 * 8 is 64.
    clv_popup_add_text(popup, clv_strdup_printf("%s %s\nLinux %d Bit GTK-%d", __DATE__, __TIME__,
                                                static_cast<int>(8 * sizeof(void *)), GTK_MAJOR_VERSION)
                                  .c_str());
    // __DATE__ has the fixed form "Mmm dd yyyy", so skipping 7 characters leaves the year.
    clv_popup_add_text(popup, clv_strdup_printf("© %s Calvora. All rights reserved.", __DATE__ + 7).c_str());
    clv_popup_add_text(popup,
                       "Made with GTK, ImageMagick, Little CMS and QPDF.\nText recognition by Tesseract.");
    GtkWidget *link = gtk_link_button_new_with_label("https://calvora.example", "calvora.example");
    gtk_button_set_alignment(GTK_BUTTON(link), 0, 0.5);
    gtk_box_pack_start(GTK_BOX(clv_popup_get_content_box(popup)), link, FALSE, FALSE, 0);
    gtk_widget_show(link);

    clv_popup_add_button(popup, lang_get_string("common", "Ok"), 0, true);
    clv_popup_run(popup, parent);
}

int clv_manual(GtkWidget *parent, bool choose)
{
    constexpr char NAME[] = "Korvane Manual.pdf";
    const std::string &folder = KVN_ENV.path_docu;
    std::string manual = gen_path({folder, NAME});
    // Tested even with `choose`: without the standard manual there is no file selection either.
    if (!clv_exists(manual.c_str())) {
        clv_status_msg(parent, icon_get("dlg_info"),
                       (lang_get_string("common", "The manual is not installed. It would be here:") +
                        ("\n" + clv_str_valid(manual)))
                           .c_str());
        // The user has already been told, so the caller gets no error to report.
        return 0;
    }
    if (choose)
        manual = file_sel_read(parent, lang_get_string("toolbar 1", "Load KVN Manual"), folder.c_str(), NAME,
                               {{"PDF (*.pdf)", "*.pdf"}});
    // An empty path means that no file was chosen, which is no error.
    return manual.empty() ? 0 : open_document(manual.c_str());
}
