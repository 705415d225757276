#include "settings/saved_settings.h"

#include "config/kvn_cfg_job_dir.h"
#include "config/kvn_env.h"
#include "config/named_texts.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "platform/replace_file.h"

namespace
{

named_texts settings_of(const char *job, int kind)
{
    const bool is_quick_scan = kind == SETTINGS_OF_QUICK_SCAN;
    return {job ? kvn_cfg_gen_job_files_path(job, is_quick_scan ? "pad-settings" : "kvn-settings") : "",
            is_quick_scan ? "PadSettings" : "KvnSettings", "settings"};
}

constexpr char LAST[] = "Kvn.SettingsLast";

std::string job_templ_folder(const std::string &id) // empty: there is no such template
{
    const std::string folder = KVN_ENV && !id.empty() ? gen_path({KVN_ENV->path_drx_job_templates, id}) : "";
    return clv_is_dir(folder.c_str()) ? folder : "";
}

} // namespace

int settings_misc_save_settings(const char *job, const char *name, const char *settings, int kind)
{
    return named_text_save(settings_of(job, kind), name, settings);
}

std::optional<std::string> settings_misc_load_settings(const char *job, const char *name, int kind)
{
    return named_text_load(settings_of(job, kind), name);
}

std::vector<std::string> settings_misc_names(const char *job, int kind)
{
    return named_text_names(settings_of(job, kind));
}

int settings_file_write(const char *path, const std::string &settings)
{
    std::string line = "string SETTINGS =";
    lex_write_strh(line, settings);
    return replace_file(path, line + "\n", 0600) == REPLACE_OK ? 0 : 1;
}

std::optional<std::string> settings_file_read(const char *path, bool *is_read)
{
    clv_sym_file table;
    const bool done = clv_sym_file_read(table, path);
    if (is_read)
        *is_read = done;
    // As it stands there: "$(...)" in it belongs to a setting, and is not for us.
    const clv_sym *settings = clv_sym_file_select(table, "SETTINGS");
    return settings && !settings->value.empty() ? std::optional(settings->value) : std::nullopt;
}

int settings_job_templ_write(const std::string &id, const std::string &settings)
{
    const std::string folder = job_templ_folder(id);
    if (folder.empty())
        return 1;
    const auto cfg = kvn_cfg_new(gen_path({folder, "settings"}).c_str(), LOCK_MODE_NONE);
    return kvn_cfg_id_set_str(cfg->root, LAST, settings.c_str()) || kvn_cfg_write(*cfg);
}

std::string settings_job_templ_read(const std::string &id)
{
    const std::string folder = job_templ_folder(id);
    const auto cfg = folder.empty() ? nullptr : kvn_cfg_read(gen_path({folder, "settings"}).c_str());
    return cfg ? kvn_cfg_id_get_str(cfg->root, LAST, nullptr) : "";
}
