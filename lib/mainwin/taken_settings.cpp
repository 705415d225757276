/*
 * Finds out which of three settings deserve a word when a job takes over those of the job before.
 * The configuration holds two values for each: from the last such job begun and from the last
 * scan. begin() notes a setting that differs from either, and text() words what was noted.
 */
#include "mainwin/taken_settings.h"

#include "config/kvn_env.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "parameters/drx_par_entry.h"
#include "settings/settings_lang.h"

namespace
{

constexpr struct {
    const char *name;
    const char *expected; // by whoever has not scanned yet: others may have used the scanner. Empty: anything
} SETTINGS[] = {{"docsize", ""}, {"duplex", "off"}, {"scanmode", "direct"}};
constexpr char BEGUN[] = "SettingsBegun.", SCANNED[] = "SettingsScanned.";

std::string value_of(const drx_par &par, const char *name)
{
    const drx_par_entry *const entry = drx_par_get_entry(par, name);
    return entry ? entry->value : "";
}

bool is_new(const std::string &id, const std::string &value, const char *expected)
{
    // With nothing kept, the expected value stands in: duplex "on" is new against "off". An empty
    // one compares the value with itself, so docsize is not new the first time.
    return kvn_env_cfg_get_str(id.c_str(), *expected ? expected : value.c_str()) != value;
}

} // namespace

void taken_settings::begin(const std::shared_ptr<drx_par> &par)
{
    told_.clear();
    par_.hold(par);
    if (!par)
        return;
    for (const auto &[name, expected] : SETTINGS) {
        const std::string value = value_of(*par, name), begun = std::string(BEGUN) + name;
        if (!value.empty() &&
            (is_new(begun, value, expected) || is_new(std::string(SCANNED) + name, value, expected)))
            told_.emplace_back(name, value);
        // Must follow the comparison, which would otherwise find the value equal to itself.
        kvn_env_cfg_set_str(begun.c_str(), value.c_str());
    }
}

void taken_settings::scans(const drx_par &par)
{
    for (const auto &[name, expected] : SETTINGS)
        kvn_env_cfg_set_str((std::string(SCANNED) + name).c_str(), value_of(par, name).c_str());
}

std::string taken_settings::text() const
{
    std::string all;
    // A setting changed since then drops out, and returns if it is set back. Entries exist only if
    // begin() was given settings, so there is something to compare with.
    for (const auto &[name, value] : told_)
        if (value_of(*par_.par(), name) == value)
            all += (all.empty() ? "" : ", ") + settings_lang_get_short(name, nullptr).text + " " +
                   settings_lang_get_short(name, value.c_str()).text;
    return all.empty()
               ? ""
               : clv_strdup_printf(lang_get_string_fmt("scan_status", "As in the last job: %s"), all.c_str());
}
