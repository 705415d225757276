/*
 * Sets up the environment of a program that keeps its data in one home directory. The record is
 * filled locally, its variables opened from a file in the home, and then moved into KVN_ENV,
 * because kvn_env_set and its like work on that. Missing variables get defaults afterwards, and
 * the file is written if is_new was set on the way.
 */
#include "config/kvn_env_build.h"
#include "config/kvn_home.h"
#include "config/kvn_sym.h"
#include "config/moved_folder.h"
#include "foundation/clv_sym_file.h"

#include <cstdlib>

// Everything lies in one directory, the environment file too.
void kvn_env_init_classic()
{
    kvn_env env;
    const std::string home = kvn_get_home_classic();
    env.home = env.home_start = env.path_userprofile = env.path_allusersprofile = home;
    kvn_env_set_paths(env);
    env.home_user = env.path_user_cfg = home;
    env.sym = kvn_env_open_variables(home + "/kvn.cfg");
    const clv_sym *const before = clv_sym_file_select(env.sym->table, "KVN_PATH_USER_CFG");
    bool is_new = before && moved_folder(before->value, home).follow(env.sym->table);
    setenv("TMP", env.path_drx_tmp.c_str(), 1);
    KVN_ENV = std::move(env);

    // Existing values stay, so what users changed survives; is_new notes that the file needs
    // writing.
    auto add = [&is_new](const char *name, const char *value) {
        if (!clv_sym_file_select(KVN_ENV.sym->table, name))
            is_new |= kvn_env_set(SYM_PATH, name, value) == 0;
    };
    for (const char *name : {"KVN_HOME", "KVN_HOME_USER", "KVN_PATH_USER_CFG"})
        add(name, home.c_str());
    kvn_env_set_machine_variables();
    add("KVN_LOG_PATH", "$(KVN_HOME)/log");
    add("KVN_LOG_FILE", "scan.log");
    add("KVN_PATH_CFG", "$(KVN_HOME)/cfg");
    add("KVN_PATH_IMAGE", "$(KVN_HOME)/images");
    add("KVN_PATH_TRACE", "$(KVN_HOME)/trace");
    add("IBROWSE_LIST", "$(KVN_PATH_CFG)/scanner.list");
    add("LANGUAGE_FILE", "english.lang");
    add("LANGUAGE_PATH", "$(EXE_DIR)/language");
    // With the home "/h" and the defaults above this expands to "/h/cfg/kvn.cfg", which is not the
    // environment file "/h/kvn.cfg".
    add("CLASSIC_CFG_FILE", "$(KVN_PATH_CFG)/kvn.cfg");
    add("KVN_PATH_SET_TEMPL", "$(KVN_HOME)/templates/set");
    add("USER_BROWSER", "");
    // Must exist before the variables are written into it.
    kvn_env_cre_dir(home);
    kvn_env_cre_dir(KVN_ENV.path_drx_tmp); // where "TMP" leads other programs
    if (is_new)
        kvn_write_env();
    kvn_env_cre_dir(kvn_read_env_var("KVN_PATH_SET_TEMPL", true));
    kvn_env_find_look();
    kvn_env_log();
}
