/*
 * Serves the pages of the job window with what they share: error messages above the dialog, config
 * files read from the draft, and rows that only show a text.
 */
#include "jobs/job_page_host.h"

#include "config/kvn_cfg_text.h"
#include "config/kvn_cfg_whole.h"
#include "dialog/clv_ask.h"
#include "dialog/dialog_rows.h"
#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"

void job_page_host::tell(const char *text) const { clv_status_msg(dialog, icon_get("dlg_error"), text); }

std::shared_ptr<kvn_cfg> job_page_host::read(const char *name) const
{
    std::shared_ptr<kvn_cfg> cfg;
    if (kvn_cfg_read_whole(draft.files.file(name), cfg) == 2)
        tell((lang_get_string("job", "ERROR: open job file") + (std::string(" >") + name + '<')).c_str());
    // Only result 2 is told to the user. Whenever no config came back, the page gets one made from
    // an empty text, so it needs no null check.
    return cfg ? cfg : kvn_cfg_from_mem("");
}

GtkWidget *job_page_add_text(GtkWidget *dialog, GtkWidget *box, const char *caption)
{
    GtkWidget *const label = clv_dialog_add_label(dialog, box, caption, "");
    gtk_label_set_ellipsize(GTK_LABEL(label), PANGO_ELLIPSIZE_MIDDLE);
    return label;
}

void job_page_show_text(GtkWidget *label, const std::string &text)
{
    gtk_label_set_text(GTK_LABEL(label), clv_str_valid(text).c_str());
    gtk_widget_set_tooltip_text(label, text.empty() ? nullptr : clv_str_valid(text).c_str());
}
