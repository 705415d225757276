/*
 * Finds the homes, the program directory and the settings folders and remembers them in one shared
 * store. A getter works its place out on the first request and returns the stored text afterwards,
 * so later changes to the environment go unnoticed. The setters write to the same store, and
 * marker files beside the program use them to redirect places. A place set after it was read
 * changes only the answers that follow.
 */
#include "config/kvn_home.h"

#include "config/global_prop.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "platform/data_path.h"

#include <cstdlib>
#include <filesystem>
#include <glib.h>
#include <optional>

namespace
{

using known_place = std::optional<std::string>; // nothing: not asked for yet

struct known_places {
    known_place drive, home, home_560, home_510, home_500, home_classic, exe, cfg, user_cfg;
};
known_places known;

// The environment file keeps it for the next start, which may be in another folder.
std::string whole_path(const char *path)
{
    // With this argument a failure gives an empty path instead of an exception.
    std::error_code error;
    return path && *path ? std::filesystem::absolute(clv_path_to_unix(path), error).string() : "";
}

// As a shell would have it, also where none has read the value. A disk such as "D:" is none here.
std::string environment(const char *name)
{
    const char *value = getenv(name);
    if (!value || (g_ascii_isalpha(value[0]) && value[1] == ':'))
        return "";
    // Only a lone "~" or "~/" is replaced: "~/scans" lands in the home directory, while
    // "~other/scans" is taken as a relative path.
    const bool in_home = value[0] == '~' && (value[1] == '/' || !value[1]);
    return whole_path(in_home ? (std::string(g_get_home_dir()) + (value + 1)).c_str() : value);
}

const std::string &once(known_place &place, const auto &work_out)
{
    // An empty string counts as worked out too. The reference returned points into known, so it
    // must not be kept across kvn_home_free.
    if (!place)
        place = work_out();
    return *place;
}

void set(known_place &place, const char *path)
{
    // Null changes nothing, but an empty text is stored and stops the environment from being
    // asked.
    if (path)
        place = whole_path(path);
}

const std::string &versioned_home(known_place &place, const char *name)
{
    return once(place, [&] {
        // KVN_HOME names the folder above the versions: "/data" gives "/data/Dravex 6.00".
        const std::string base = environment("KVN_HOME");
        return (base.empty() ? kvn_get_dravex_drive() : base) + "/" + name;
    });
}

// Empty: nobody has named one.
const std::string &settings_directory(known_place &place, const char *variable)
{
    return once(place, [&] {
        for (const char *moved : {"KVN_DATA", "KVN_CFG"})
            if (std::string base = environment(moved); !base.empty())
                return base + "/DravexData";
        return environment(variable);
    });
}

kvn_portable find_markers()
{
    std::string root = std::filesystem::path(program_path()).parent_path();
    // "/bin" has 4 characters. A program directly in "/bin" is turned away, as cutting would leave
    // an empty root.
    if (!clv_str_same(clv_split_path_file(root).file, "bin") || root.size() <= 4)
        return {};
    root.resize(root.size() - 4);
    auto marked = [&](const char *name) { return clv_exists((root + "/" + name).c_str()); };

    kvn_portable found;
    if (marked("kvn-to-go")) {
        found = {true, true, true, true};
        global_prop.portable = true;
    } else {
        found = {marked("kvn-root"), marked("kvn-home"), marked("kvn-data"), marked("kvn-user")};
    }
    // Set before root is shortened, as the program directory is the folder with the markers, not
    // the one above.
    if (found.root)
        kvn_set_exe_path(root.c_str());
    // The data lies beside the program directory where that has a folder of its own.
    if (root.size() > 8 && clv_str_same(clv_split_path_file(root).file, "Program"))
        root.resize(root.size() - 8);
    // For "/usb/Program/bin/scan" root is "/usb" by now, and the home becomes "/usb/Dravex".
    if (found.home)
        kvn_set_home((root + "/Dravex").c_str());
    if (found.data)
        kvn_set_cfg_path((root + "/ProgramData").c_str());
    // A user marker alone moves nothing, though the result still reports it.
    if (found.user && (found.home || found.data))
        kvn_set_user_cfg_path((root + "/ProgramData").c_str());
    return found;
}

} // namespace

std::string kvn_get_home() { return versioned_home(known.home, "Dravex 6.00"); }
std::string kvn_get_home_560() { return versioned_home(known.home_560, "Dravex 5.60"); }
std::string kvn_get_home_510() { return versioned_home(known.home_510, "Dravex 5.10"); }
std::string kvn_get_home_500() { return versioned_home(known.home_500, "Dravex"); }
std::string kvn_get_home_classic()
{
    return once(known.home_classic, [] { return kvn_get_dravex_drive() + "/DRX"; });
}

std::string kvn_get_dravex_drive()
{
    return once(known.drive, [] {
        const char *drive = getenv("KVN_DRAVEX_DRIVE"); // "C:" is none here
        return drive && *drive == '/' ? drive : g_get_home_dir();
    });
}

void kvn_set_dravex_drive(const char *directory)
{
    // Homes that have already been worked out do not follow this change.
    if (directory && *directory == '/' && clv_is_dir(directory))
        known.drive = directory;
}

std::string kvn_get_exe_path()
{
    return once(known.exe, [] {
        const std::string root = environment("KVN_ROOT");
        return root.empty() ? environment("KVN_PROGRAM_FILES") : root;
    });
}

bool kvn_has_cfg_path() { return !settings_directory(known.cfg, "ALLUSERSPROFILE").empty(); }
// kvn_has_cfg_path has filled known.cfg by the time it is dereferenced.
std::string kvn_get_cfg_path() { return kvn_has_cfg_path() ? *known.cfg : kvn_get_home(); }
std::string kvn_get_user_cfg_path()
{
    const std::string &directory = settings_directory(known.user_cfg, "USERPROFILE");
    return directory.empty() ? kvn_get_home() : directory;
}

void kvn_set_home(const char *path) { set(known.home, path); }
void kvn_set_exe_path(const char *path) { set(known.exe, path); }
void kvn_set_cfg_path(const char *path) { set(known.cfg, path); }
void kvn_set_user_cfg_path(const char *path) { set(known.user_cfg, path); }
void kvn_home_free() { known = {}; }

const kvn_portable &kvn_env_check_home_file()
{
    // The search, with the places it sets, runs once per process and is not repeated after
    // kvn_home_free.
    static const kvn_portable found = find_markers();
    return found;
}
