/*
 * Finds out which tools are missing and tells the user, in a popup with a link for each or,
 * unattended, as a plain message. check_tesseract() looks for the tools afresh and passes the bits
 * on to check_tesseract_options(), which does the rest and also works with bits from elsewhere.
 * The result is 0, 1 or 2.
 */
#include "dialog/check_tesseract.h"

#include "commands/errand.h"
#include "commands/user_talk.h"
#include "config/kvn_env.h"
#include "dialog/clv_popup.h"
#include "dialog/icon.h"
#include "foundation/lang.h"

namespace
{

void add_tool(GtkWidget *popup, const char *text, const char *address)
{
    clv_popup_add_text(popup, text);
    GtkWidget *link = gtk_link_button_new(address);
    gtk_button_set_alignment(GTK_BUTTON(link), 0, 0.5);
    gtk_box_pack_start(GTK_BOX(clv_popup_get_content_box(popup)), link, TRUE, TRUE, 0);
}

} // namespace

int check_tesseract(GtkWidget *parent, bool needs_pdf)
{
    kvn_env_check_tesseract(); // they may have been installed since
    return check_tesseract_options(parent, needs_pdf, kvn_env_get_tools().tool_present);
}

int check_tesseract_options(GtkWidget *parent, bool needs_pdf, uint32_t present)
{
    // The PDF tool is missed only if it is needed: with no bits set, the count is 1 without
    // needs_pdf and 2 with it.
    const bool no_ocr = !(present & KVN_TOOL_OCR), no_pdf = needs_pdf && !(present & KVN_TOOL_PDF);
    if (!no_ocr && !no_pdf)
        return 0;

    if (is_unattended()) {
        // One message goes out, with text recognition first, while the count still covers both.
        user_message(no_ocr ? lang_get_string("kvn-options", "INFO: Please install tesseract")
                            : lang_get_string("kvn-options", "INFO: Please install PDFtk"));
        return no_ocr + no_pdf;
    }
    GtkWidget *popup = clv_popup_new();
    gtk_window_set_title(GTK_WINDOW(popup), lang_get_string("common", "Info"));
    clv_popup_set_icon(popup, icon_get("dlg_info"));
    if (no_ocr)
        add_tool(popup, lang_get_string("kvn-options", "INFO: Please install tesseract"),
                 "https://packages.debian.org/stable/tesseract-ocr");
    if (no_pdf)
        add_tool(popup, lang_get_string("kvn-options", "INFO: Please install PDFtk"),
                 "https://packages.debian.org/stable/pdftk-java");
    clv_popup_add_button(popup, lang_get_string("common", "Ok"), 0, true);
    // add_tool() packs its links without showing them.
    gtk_widget_show_all(clv_popup_get_content_box(popup));
    clv_popup_run(popup, parent);
    return no_ocr + no_pdf;
}
