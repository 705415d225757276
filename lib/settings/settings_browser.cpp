/*
 * Runs the dialogs in which the user picks where settings are saved or loaded, then calls the
 * functions that write or read them. For a job, choose_name() asks for a name; for a template
 * file, a file chooser gives the path. An empty name or path means that none was chosen: both save
 * functions then return 1 without a message, whereas a failed write is shown to the user first and
 * then also returns 1.
 */
#include "settings/settings_browser.h"

#include "config/kvn_env.h"
#include "dialog/clv_ask.h"
#include "dialog/clv_select_name.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "foundation/lang.h"
#include "settings/saved_settings.h"

namespace
{

void show_error(GtkWidget *parent, const char *text) { clv_status_msg(parent, icon_get("dlg_error"), text); }

std::string choose_name(GtkWidget *parent, const char *job, int kind, bool save) // empty: none
{
    std::vector<clv_combo_row> rows;
    for (const std::string &name : settings_misc_names(job, kind))
        rows.push_back({name, name});
    GtkWidget *dialog = clv_select_name_new("ClvSettingsBrowser", lang_get_string("settings", "Name"));
    clv_dialog_set_title(dialog, save ? lang_get_string("settings", "Save settings")
                                      : lang_get_string("settings", "Load settings"));
    gtk_window_set_resizable(GTK_WINDOW(dialog), FALSE);
    // Only for loading does an empty list leave nothing to choose. The check has to come before
    // `rows` is moved away below.
    if (rows.empty() && !save)
        clv_dialog_set_hint(dialog,
                            lang_get_string("settings", "No settings are kept yet. \"Keep settings\" in "
                                                        "the menu Settings keeps those of now."));
    // The lambda holds `job` as a bare pointer, which is enough since the dialog is destroyed
    // before this function returns.
    clv_select_name_set_list(dialog, std::move(rows), !save, [=] { return settings_misc_names(job, kind); });
    // Zero is the answer that counts; any other leaves the name empty. The name is read before the
    // dialog is destroyed, as its widgets go with it.
    const std::string name =
        clv_dialog_run_with_toplevel(dialog, parent, false) == 0 ? clv_select_name_get_name(dialog) : "";
    gtk_widget_destroy(dialog);
    return name;
}

std::vector<file_filter> file_filters()
{
    return {{lang_get_string("settings", "Settings template (*.drx-set-templ)"), "*.drx-set-templ"}};
}

} // namespace

// ---- in a job ----

int settings_misc_save_settings_browse(GtkWidget *parent, const char *job, const char *settings, int kind)
{
    const std::string name = choose_name(parent, job, kind, true);
    if (name.empty())
        return 1;
    if (settings_misc_save_settings(job, name.c_str(), settings, kind) == 0)
        return 0;
    show_error(parent, lang_get_string("settings", "The settings cannot be saved"));
    return 1;
}

std::optional<std::string> settings_misc_load_settings_browse(GtkWidget *parent, const char *job, int kind)
{
    return settings_misc_load_settings(job, choose_name(parent, job, kind, false).c_str(), kind);
}

// ---- in a file ----

int settings_file_save_browse(GtkWidget *widget, const scan_set &set)
{
    GtkWidget *const parent =
        gtk_widget_get_toplevel(widget); // the user's file is written, whatever goes in it
    const std::string path =
        file_sel_write(parent, lang_get_string("toolbar 1", "Save Settings As Template"),
                       kvn_env_get("KVN_PATH_SET_TEMPL").c_str(), nullptr, file_filters());
    if (path.empty())
        return 1;
    if (settings_file_write(path.c_str(), set) == 0)
        return 0;
    show_error(parent, (lang_get_string("common", "ERROR: write file") + ("\n" + path)).c_str());
    return 1;
}

std::optional<scan_set> settings_file_load_browse(GtkWidget *parent)
{
    const std::string path = file_sel_read(
        parent, lang_get_string("toolbar 1", "Load Settings Template File"),
        kvn_env_get("KVN_PATH_SET_TEMPL").c_str(), kvn_env_get("SET_TEMPL").c_str(), file_filters());
    if (path.empty())
        return {};
    // Tells two failures apart: a file that was read but holds no valid settings, and one that
    // could not be opened.
    bool is_read;
    const std::optional<scan_set> set = settings_file_read(path.c_str(), &is_read);
    if (!set)
        show_error(parent, is_read ? lang_get_string("common", "ERROR: invalid setting file")
                                   : lang_get_string("common", "ERROR: open setting file"));
    return set;
}
