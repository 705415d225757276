/*
 * Asks the user for a mask name in a dialog, for saving or for restoring. Both ways go through
 * browse(), which returns an empty string when no job is open or the dialog is given up, so an
 * empty name is the callers' only sign that there is nothing to do. Saving repeats the dialog
 * until the name is acceptable and then stores the mask; the other two entry points hand back the
 * name or load the mask at once.
 */
#include "masks/clv_mask_browser.h"

#include "dialog/clv_ask.h"
#include "dialog/clv_select_name.h"
#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "masks/mask_file.h"

namespace
{

// Names that mean something else in a command or a job: nobody would find a mask under them.
bool is_taken(const std::string &name)
{
    // Not the same set as in tool_misc_mask_is_command(): "current" is only here, "__BROWSER__"
    // only there. Saving therefore checks both.
    return clv_str_same(name, "__ASK__") || clv_str_same(name, "__TMP__") || clv_str_same(name, "current");
}

void show_error(GtkWidget *parent, const char *text) { clv_status_msg(parent, icon_get("dlg_error"), text); }

std::string browse(GtkWidget *parent, const char *job, int typ, bool restore)
{
    if (tool_misc_save_restore_mask_gen_file(job, typ).empty()) {
        show_error(parent, lang_get_string("mask-browser", "No job is open"));
        return {};
    }
    std::vector<clv_combo_row> rows;
    for (const std::string &name : tool_misc_mask_names(job, typ))
        if (!is_taken(name))
            rows.push_back({name, name});

    GtkWidget *dialog = clv_select_name_new("ClvMaskBrowser", lang_get_string("mask-browser", "Mask name"));
    const char *title = restore ? lang_get_string("mask-browser", "Mask restore")
                                : lang_get_string("mask-browser", "Mask save");
    clv_dialog_set_title(dialog,
                         ((typ == MASK_TOOL ? "ScanTool: " : "Korvane: ") + std::string(title)).c_str());
    gtk_window_set_resizable(GTK_WINDOW(dialog), FALSE);
    // An empty list is a dead end only for restoring; a mask to be saved may get a name that is
    // not listed.
    if (rows.empty() && restore)
        clv_dialog_set_hint(dialog, lang_get_string("mask-browser",
                                                    "This job has no masks yet. Draw the tools on a page; "
                                                    "\"Save\" in the menu Pages, Masks keeps them."));
    // Moves the rows away, so the test for an empty list has to come first. The callback keeps the
    // bare pointer `job`, which must stay valid until the dialog is destroyed.
    clv_select_name_set_list(dialog, std::move(rows), restore,
                             [=] { return tool_misc_mask_names(job, typ); });
    const std::string name =
        clv_dialog_run_with_toplevel(dialog, parent, false) == 0 ? clv_select_name_get_name(dialog) : "";
    gtk_widget_destroy(dialog);
    return name;
}

} // namespace

std::string tool_misc_save_mask_browse(GtkWidget *parent, const char *job, const char *mask, int typ)
{
    std::string name;
    // The comma runs the dialog first and then tests its name: "current" brings the error and the
    // dialog again, while an empty name ends the loop.
    while (name = browse(parent, job, typ, false), is_taken(name) || tool_misc_mask_is_command(name))
        show_error(parent, lang_get_string("mask-browser", "A mask cannot have this name"));
    if (name.empty() || tool_misc_save_mask(job, name.c_str(), mask, typ) == 0)
        return name;
    show_error(parent, lang_get_string("mask-browser", "The mask cannot be saved"));
    return {};
}

std::string tool_misc_mask_browse_name(GtkWidget *parent, const char *job, int typ)
{
    return browse(parent, job, typ, true);
}

std::optional<std::string> tool_misc_load_mask_browse(GtkWidget *parent, const char *job, int typ)
{
    return tool_misc_load_mask(job, browse(parent, job, typ, true).c_str(), typ);
}
