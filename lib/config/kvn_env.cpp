/*
 * Keeps the environment of the process and guards its changing parts, the tools, the variables and
 * the settings, with one mutex. A variable names the settings file, so the variables must be in
 * place before kvn_env_cfg_open, which loads the file, adapts it to the home, publishes it and
 * then has the properties read. While no settings are open, getters hand back the caller's default
 * and setters return 1.
 */
#include "config/kvn_env.h"

#include "commands/user_talk.h"
#include "config/cfg.h"
#include "config/global_prop.h"
#include "config/kvn_sym.h"
#include "config/moved_folder.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/clv_sym_file.h"
#include "foundation/disk_trouble.h"
#include "foundation/log.h"

#include <cstdlib>
#include <glib.h>
#include <mutex>

kvn_env KVN_ENV;

// sym is not null even here, so kvn_env_get works before the environment is built. path_tmp copies
// path_drx_tmp, which must stay declared before it.
kvn_env::kvn_env() : sym(std::make_shared<kvn_sym>()), path_drx_tmp(g_get_tmp_dir()), path_tmp(path_drx_tmp)
{
}

namespace
{
// Not recursive: code that holds it must not call kvn_env_get, the cfg getters or others that lock
// it themselves.
std::mutex mutex; // guards the tools, the variables and the settings
kvn_tools tools;
} // namespace

kvn_tools kvn_env_get_tools()
{
    std::lock_guard lock(mutex);
    return tools;
}

void kvn_env_set_tools(kvn_tools chosen)
{
    std::lock_guard lock(mutex);
    tools = std::move(chosen);
}

void kvn_env_fatal(const std::string &text)
{
    user_message(text.c_str());
    LogClose(); // the next start need not ask about a crash
    // exit does not destroy the local objects of callers, so a caller must drop its lock file
    // first, as kvn_env_cfg_open does.
    exit(EXIT_FAILURE);
}

std::string kvn_env_get(const char *name)
{
    std::lock_guard lock(mutex);
    return kvn_sym_get(*KVN_ENV.sym, name);
}

int kvn_env_set(clv_sym_type type, const char *name, const char *value)
{
    std::lock_guard lock(mutex);
    return kvn_sym_set(*KVN_ENV.sym, type, name, value);
}

int kvn_env_volatile_set(clv_sym_type type, const char *name, const char *value)
{
    std::lock_guard lock(mutex);
    return kvn_sym_volatile_set(*KVN_ENV.sym, type, name, value);
}

std::string kvn_read_env_var(const char *name, bool fatal)
{
    std::string value = kvn_env_get(name);
    if (value.empty()) {
        const std::string text = clv_strdup_printf("ERROR: in kvn.cfg \"%s\" not set", name);
        fatal ? kvn_env_fatal(text + " -> exit") : user_message(text.c_str());
    }
    return value;
}

std::string kvn_env_log_file(const char *variable)
{
    return variable ? kvn_read_env_var(variable, true) : "";
}

int kvn_write_env()
{
    std::lock_guard lock(mutex);
    return KVN_ENV.sym->file.empty() ? 1 : kvn_sym_write(*KVN_ENV.sym);
}

void kvn_env_log()
{
    std::lock_guard lock(mutex);
    LogPrint(LOG_TIME, "kvn-env:\n%s\n", clv_sym_file_print(KVN_ENV.sym->table).c_str());
}

namespace
{

// Settings name folders of the home, and what it was called when they were written.
void follow_home(kvn_cfg_item &settings)
{
    constexpr char HOME[] = "KvnProperties.PortableHome";
    const std::string &home = KVN_ENV.home;
    std::string before = kvn_cfg_id_get_str(settings, HOME, "");
    constexpr struct {
        const char *id, *leaf;
    } FIRST[] = {{"KvnProperties.FinalizePath", "images"}, {"KvnProperties.CapturePath", "capture"}};
    for (const auto &row : FIRST) { // it was not always kept: these folders lie in the home at first
        const path_parts chosen = clv_split_path_file(kvn_cfg_id_get_str(settings, row.id, ""));
        // With the home "/new/Dravex", a capture path "/old/Dravex/capture" ends in the expected
        // leaf and its parent has the home's last name, so "/old/Dravex" is taken as the former
        // home. The first row that fits decides.
        const bool is_first = clv_split_path_file(chosen.directory).file == clv_split_path_file(home).file;
        if (before.empty() && chosen.file == row.leaf && is_first)
            before = chosen.directory;
    }
    if (before != home)
        moved_folder(before, home).follow(settings);
    kvn_cfg_id_set_str(settings, HOME, home.c_str());
}

} // namespace

void kvn_env_cfg_open(const char *variable, lock_mode mode)
{
    if (KVN_ENV.cfg)
        return;
    const std::string path = kvn_env_get(variable);
    if (path.empty())
        return;
    auto cfg = kvn_cfg_new(path.c_str(), mode);
    if (const int error = cfg->read_error) {
        cfg.reset(); // and its lock file
        const std::string trouble = disk_trouble(clv_split_path_file(path).directory);
        kvn_env_fatal("Error: read cfg file >" + path + "<\n" +
                      (error == CFG_LOCKED     ? "Another program is using it"
                       : error == CFG_NOT_READ ? "It is damaged. Rename it to start with new settings"
                       : trouble.empty()       ? "Check permissions"
                                               : trouble));
    }
    // Done on the local object: it needs no lock yet, and other threads get the settings only once
    // their folders are adapted.
    follow_home(cfg->root);
    {
        std::lock_guard lock(mutex);
        KVN_ENV.cfg = std::move(cfg);
    }
    // Outside the lock, so that it can use the getters.
    kvn_env_read_properties();
}

int kvn_env_cfg_write()
{
    std::lock_guard lock(mutex);
    return KVN_ENV.cfg ? kvn_cfg_write(*KVN_ENV.cfg) : 1;
}

void kvn_env_cfg_close()
{
    // Takes and frees the mutex itself; below the lock_guard it would lock it twice.
    kvn_env_cfg_write();
    std::lock_guard lock(mutex);
    KVN_ENV.cfg.reset();
}

namespace
{

// `value` is the getter's own return type, so a const char default becomes a std::string and both
// branches agree. The nullptr is spelled out because a function passed as an argument loses its
// default arguments. One lock covers the test and the read, so closing cannot come between.
auto cfg_get(auto get, const char *id, auto otherwise)
{
    using value = decltype(get(KVN_ENV.cfg->root, id, otherwise, nullptr));
    std::lock_guard lock(mutex);
    return KVN_ENV.cfg ? get(KVN_ENV.cfg->root, id, otherwise, nullptr) : value(otherwise);
}

int cfg_set(auto set, const char *id, auto value)
{
    std::lock_guard lock(mutex);
    return KVN_ENV.cfg ? set(KVN_ENV.cfg->root, id, value) : 1;
}

} // namespace

int kvn_env_cfg_get_int(const char *id, int otherwise) { return cfg_get(kvn_cfg_id_get_int, id, otherwise); }
unsigned kvn_env_cfg_get_uint(const char *id, unsigned otherwise)
{
    return cfg_get(kvn_cfg_id_get_uint, id, otherwise);
}
std::string kvn_env_cfg_get_str(const char *id, const char *otherwise)
{
    // cfg_get may build a std::string from the default, which a null pointer does not allow.
    return cfg_get(kvn_cfg_id_get_str, id, otherwise ? otherwise : "");
}
int kvn_env_cfg_set_int(const char *id, int value) { return cfg_set(kvn_cfg_id_set_int, id, value); }
int kvn_env_cfg_set_uint(const char *id, unsigned value) { return cfg_set(kvn_cfg_id_set_uint, id, value); }
int kvn_env_cfg_set_str(const char *id, const char *value) { return cfg_set(kvn_cfg_id_set_str, id, value); }

namespace
{

// The user's choice from the settings; one that was never made is the variable's, and is kept.
std::string chosen_path(const char *id, const char *variable)
{
    std::string path = kvn_env_cfg_get_str(id, "");
    if (path.empty()) {
        path = kvn_env_get(variable);
        // From now on the stored path wins over later changes of the variable. Without settings
        // nothing is kept, and the variable is asked each time.
        kvn_env_cfg_set_str(id, path.c_str());
    }
    return path;
}

} // namespace

std::string kvn_env_get_global_capture_path()
{
    // A portable program passes over the stored capture path, while the finalize path below comes
    // from the settings in both cases.
    return global_prop.portable ? KVN_ENV.home + "/Dravex/capture"
                                : chosen_path("KvnProperties.CapturePath", "DEFAULT_IMAGE_PATH");
}

std::string kvn_env_get_global_finalize_path()
{
    return chosen_path("KvnProperties.FinalizePath", "DEFAULT_FINALIZED_IMAGES_PATH");
}
