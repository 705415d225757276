/*
 * Collects, for the folders that the programs write to, where the user lacks permission to read or
 * write.
 */
#include "start/check_permissions.h"

#include "config/kvn_env.h"
#include "foundation/clv_file.h"

std::vector<dir_check_entry> check_permissions_neg(unsigned flags, bool recurse)
{
    constexpr struct {
        // A member, not a path, so that the table can be constexpr while KVN_ENV is read at the
        // call; it must be filled by then.
        std::string kvn_env::*directory;
        // False wins over the caller's wish: path_drx_tmp is never searched in depth.
        bool recurse;
    } DIRECTORIES[] = {
        {&kvn_env::path_drx_add_ons, true},       {&kvn_env::path_custom, true},
        {&kvn_env::path_drx_finalize, true},      {&kvn_env::path_drx_jobs, true},
        {&kvn_env::path_drx_job_templates, true}, {&kvn_env::path_drx_pad_sessions, true},
        {&kvn_env::path_drx_share, true},         {&kvn_env::path_drx_templates, true},
        {&kvn_env::path_drx_tmp, false},          {&kvn_env::path_user_cfg, true},
        {&kvn_env::path_all_user_cfg, true},      {&kvn_env::path_log, true},
    };
    std::vector<dir_check_entry> list;
    for (const auto &row : DIRECTORIES)
        dir_check_neg(list, (KVN_ENV.*row.directory).c_str(), CLV_READ | CLV_WRITE, recurse && row.recurse,
                      flags);
    return list;
}
