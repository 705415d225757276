/*
 * Loads and saves the settings of the main window's bar in a job template. Two signals start it:
 * each lets the user choose a template in the browser, then calls template_settings_read() or
 * template_settings_write() with its id. The settings are kept as one string under a single key of
 * the template's "settings" file.
 */
#include "jobs/template_settings.h"

#include "config/kvn_cfg.h"
#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "job/job_files.h"
#include "job/job_template.h"
#include "job/scan_sets.h"
#include "jobs/clv_job_templ_browser.h"
#include "script/signal_command.h"
#include "settings/clv_settings.h"

namespace
{

constexpr char LAST[] = "Kvn.SettingsLast";

std::string path_of(const std::string &id)
{
    job_template found;
    found.id = id;
    return found.path();
}

std::string choose(GtkWidget *settings, clv_job_templ_browser_mode mode) // empty: none
{
    GtkWidget *browser = clv_job_templ_browser_new();
    clv_job_templ_browser_set_mode(browser, mode);
    // The browser opens with the template that the bar remembers, which is the one loaded last if
    // load() set it.
    clv_job_templ_browser_set_templ_id(browser, clv_settings_get_templ_id(settings).c_str());
    const bool is_chosen = clv_dialog_run_with_toplevel(browser, settings, false) == 0;
    const std::string id = is_chosen ? clv_job_templ_browser_get_templ_id(browser) : "";
    gtk_widget_destroy(browser);
    return id;
}

int load(GtkWidget *settings)
{
    const std::string id = choose(settings, TEMPL_BROWSER_LOAD_SETTINGS);
    if (id.empty())
        return SIGNAL_GIVEN_UP;
    // Set only after a template was chosen, so giving up leaves both the remembered id and the
    // settings as they were.
    clv_settings_set_templ_id(settings, id.c_str());
    clv_settings_merge_par_str(settings, template_settings_read(id).c_str(), "a template");
    return 0;
}

int save(GtkWidget *settings)
{
    const std::string id = choose(settings, TEMPL_BROWSER_SAVE_SETTINGS);
    if (id.empty())
        return SIGNAL_GIVEN_UP;
    const int error = template_settings_write(id, clv_settings_get_par_str_ext(settings, DRX_PAR_ALL));
    if (error)
        clv_status_msg(settings, icon_get("dlg_error"),
                       lang_get_string("settings", "The settings cannot be saved"));
    return error;
}

// Those of a scanner that is connected.
auto if_there(GtkWidget *settings, int (*act)(GtkWidget *settings))
{
    // The check runs each time the signal comes, not when the listener is set up, so a scanner may
    // connect or go in between.
    return
        [=] { return clv_settings_get(settings) ? act(settings) : signal_fails("no scanner is connected"); };
}

} // namespace

void template_settings_listen(GtkWidget *settings)
{
    kvn_script_signal_listen(settings, {{"signal-kvn-load-template-settings", if_there(settings, load)},
                                        {"signal-kvn-save-template-settings", if_there(settings, save)}});
}

int template_settings_write(const std::string &id, const std::string &settings)
{
    job_files files; // a template that root has copied for the user lies in a folder of root
    // The work is done on loaded files and reaches the template only through store() at the end.
    if (id.empty() || settings.empty() || !files.load(path_of(id)))
        return 1;
    const auto cfg = kvn_cfg_new(files.file("settings").c_str(), LOCK_MODE_NONE);
    // The first step that fails ends the chain, so store() runs only after the key is set, the
    // config is written and the scanners are forgotten. The result is 0 if all went well,
    // otherwise 1.
    return kvn_cfg_id_set_str(cfg->root, LAST, settings.c_str()) || kvn_cfg_write(*cfg) ||
           scan_sets_forget_scanners(files.path()) || !files.store(path_of(id));
}

std::string template_settings_read(const std::string &id)
{
    const auto cfg = id.empty() ? nullptr : kvn_cfg_read(gen_path({path_of(id), "settings"}).c_str());
    return cfg ? kvn_cfg_id_get_str(cfg->root, LAST, nullptr) : "";
}
