#include "config/kvn_env_build.h"
#include "config/kvn_sym.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "foundation/clv_sym_file.h"
#include "foundation/disk_trouble.h"
#include "foundation/log.h"

#include <cerrno>
#include <cstring>
#include <unistd.h>

namespace
{

bool usable(const char *path) { return clv_is_dir(path) && access(path, R_OK | W_OK | X_OK) == 0; }

// 1: it cannot be made, 2: nor used.
int cre_usable_dir(const std::string &path)
{
    if (usable(path.c_str()))
        return 0;
    if (cre_dir(nullptr, path.c_str()) != CRE_DIR_OK)
        return 1;
    return usable(path.c_str()) ? 0 : 2;
}

void take_over(const std::string &from, const std::string &to)
{
    if (clv_is_dir(from.c_str()))
        copy_dir(from.c_str(), to.c_str(), CLV_COPY_KEEP_EXISTING);
}

// Only what is new: other programs may have changed theirs since.
void keep_variables()
{
    clv_sym_file kept;
    clv_sym_file_read(kept, KVN_ENV.sym->file.c_str());
    for (const clv_sym &symbol : KVN_ENV.sym->table.entries)
        if (const clv_sym *old = clv_sym_file_select(kept, symbol.name);
            symbol.persistent && (!old || old->value != symbol.value)) {
            kvn_write_env();
            return;
        }
}

} // namespace

void kvn_env_cre_dir(const std::string &path)
{
    switch (cre_usable_dir(path)) {
    case 0: return;
    case 1:
        kvn_env_fatal(
            clv_strdup_printf("ERROR:(1) can't create dir >%s< exit\n%s", path.c_str(), strerror(errno)));
    default: kvn_env_fatal(clv_strdup_printf("ERROR:(2) permission denied >%s< exit", path.c_str()));
    }
}

void kvn_env_cre_dirs()
{
    const kvn_env &env = KVN_ENV;
    if (const std::string missing = disk_missing(env.home); !missing.empty()) // all jobs would seem to have gone
        kvn_env_fatal(missing);
    // Settings of an older release are taken over once: what the user deletes here must not come back.
    const bool new_settings = !clv_is_dir(env.path_all_user_cfg.c_str());
    const bool new_scanners = !clv_is_dir(env.path_cfg_scanner.c_str());
    for (auto path :
         {&kvn_env::path_all_user_cfg, &kvn_env::path_user_cfg, &kvn_env::path_log,
          &kvn_env::path_drx_tmp_job, &kvn_env::path_drx_jobs, &kvn_env::path_drx_templates,
          &kvn_env::path_drx_job_templates, &kvn_env::path_drx_pad_sessions, &kvn_env::path_drx_add_ons,
          &kvn_env::path_custom_functions, &kvn_env::path_custom_misc, &kvn_env::path_custom_image_formats,
          &kvn_env::path_custom_watermarks, &kvn_env::path_custom_profiles, &kvn_env::path_settings_files,
          &kvn_env::path_cfg_scanner, &kvn_env::path_cfg_job_counter, &kvn_env::path_drx_finalize})
        kvn_env_cre_dir(env.*path);
    for (const kvn_share_path *share : {&env.view, &env.icon, &env.theme, &env.language})
        kvn_env_cre_dir(share->custom);
    for (const char *name : {"KVN_HOME", "KVN_PATH_CFG", "KVN_PATH_IMAGE", "KVN_PATH_TRACE",
                             "DEFAULT_TEMPL_PATH", "KVN_PATH_JOB_TEMPL", "KVN_PATH_SET_TEMPL",
                             "KVN_PATH_KVN_HOTKEY_FILES", "KVN_PATH_PAD_HOTKEY_FILES",
                             "KVN_PATH_TOOL_HOTKEY_FILES", "KVN_PATH_FINALIZE_BATCH_FILES", "PRUNE_JOB_PATH"})
        kvn_env_cre_dir(kvn_read_env_var(name, true));
    // May lie on a network share that is away today: scanning goes on without it.
    const std::string finalized = kvn_env_get("KVN_PATH_FINALIZED_IMAGES");
    if (cre_usable_dir(finalized) != 0)
        LogPrint(LOG_TIME | LOG_STDOUT, "kvn_env_cre_dirs: ERROR can't use >%s<\n", finalized.c_str());
    if (new_settings)
        take_over(env.path_allusersprofile + "/Calvora/Dravex 5.10/cfg", env.path_all_user_cfg);
    if (new_scanners)
        take_over(env.path_cfg_scanner_old, env.path_cfg_scanner);
    keep_variables(); // now: a first start that was refused its folders is still to come
}
