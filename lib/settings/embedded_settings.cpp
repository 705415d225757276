/*
 * Gives scripts access to the settings in SLOT_MAIN. Each function packs its work into a lambda,
 * which with_settings passes to the GUI thread with the set. Results come back through locals
 * captured by reference, and these start out with the answer for the case that the lambda does not
 * run.
 */
#include "settings/embedded_settings.h"

#include "foundation/log.h"
#include "parameters/drx_par_update.h"
#include "platform/gui_call.h"
#include "script/script_module.h"
#include "settings/saved_settings.h"

namespace
{

template <class Work>
void with_settings(const std::stop_token &stop, Work work)
{
    gui_call(
        [&work] {
            // The shared pointer keeps the set alive until the work is done, even if the slot
            // changes meanwhile.
            if (const std::shared_ptr<drx_par> par = script_module_get_drx_par(SLOT_MAIN))
                work(*par);
        },
        stop);
}

} // namespace

int SettingsSet(const std::string &name, const std::string &value, const std::stop_token &stop)
{
    int result = 1;
    with_settings(stop, [&](drx_par &par) {
        // Taken before the pass, so it tells of the assignment alone.
        result = drx_par_set_par(par, name, value);
        drx_par_do_update(par, DRX_PAR_CHECK_CHANGED);
    });
    return result;
}

std::optional<std::string> SettingsGet(const std::string &name, const std::stop_token &stop)
{
    std::optional<std::string> value;
    with_settings(stop, [&](drx_par &par) {
        // An unknown name leaves the value empty, the same answer as without a set.
        if (const drx_par_entry *entry = drx_par_get_entry(par, name))
            value = entry->value;
    });
    return value;
}

void SettingsSetStr(const std::string &settings, const std::stop_token &stop)
{
    with_settings(stop, [&](drx_par &par) { drx_par_change(par, settings, "a Lua script"); });
}

std::string SettingsGetStr(const std::stop_token &stop)
{
    std::string settings;
    with_settings(stop, [&](drx_par &par) { settings = drx_par_gen_str_ext(par, DRX_PAR_ALL); });
    return settings;
}

void SettingsSave(const std::string &name, const std::stop_token &stop)
{
    with_settings(stop, [&](drx_par &par) {
        const std::string job = script_module_get_job_capture_path();
        // Without a job nothing is tried, and the caller learns of either failure only from the
        // log.
        if (job.empty() ||
            settings_misc_save_settings(job.c_str(), name.c_str(),
                                        drx_par_gen_str_ext(par, DRX_PAR_ALL).c_str(), SETTINGS_OF_MAIN) != 0)
            LogPrint(LOG_TIME, "SettingsSave: ERROR not saved: >%s<\n", name.c_str());
    });
}

void SettingsRestore(const std::string &name, const std::stop_token &stop)
{
    with_settings(stop, [&](drx_par &par) {
        const std::string job = script_module_get_job_capture_path();
        // No job and no such name both end as an empty optional, and the settings then stay as
        // they are.
        if (const auto settings =
                job.empty() ? std::nullopt
                            : settings_misc_load_settings(job.c_str(), name.c_str(), SETTINGS_OF_MAIN))
            drx_par_change(par, *settings, "a Lua script");
        else
            LogPrint(LOG_TIME, "SettingsRestore: ERROR there is no >%s<\n", name.c_str());
    });
}
