/*
 * Stores a quick scan session in a directory of its own, as two configuration files: one for
 * names, paths and options, the other for the scan settings. Callers get the directory from
 * pad_session_directory() and pass it to the other functions. The functions that write open their
 * file with a write lock and give up if it cannot be read, so a damaged file is not overwritten.
 */
#include "quickscan/pad_session.h"

#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"

namespace
{

constexpr char SETTINGS_LAST[] = "QuickScan.SettingsLast";

// Views count from 0, the keys from 1: view 0 is "ImageNames.image_01.name".
std::string name_id(size_t view) { return "ImageNames.image_0" + std::to_string(view + 1) + ".name"; }

std::string settings_file(const std::string &directory) { return gen_path({directory, "settings"}); }

} // namespace

std::string pad_session_directory(const std::string &name)
{
    return gen_path({KVN_ENV.path_drx_pad_sessions, name});
}

std::string pad_session_file(const std::string &directory) { return gen_path({directory, "pad-session"}); }

std::optional<pad_session> pad_session_read(const std::string &directory)
{
    // A new session has no directory yet.
    cre_dir(nullptr, directory.c_str());
    // Locked for writing although it is read, because the same file is written back at the end.
    const auto file = kvn_cfg_new(pad_session_file(directory).c_str(), LOCK_MODE_WRITE);
    if (!file || file->read_error)
        return std::nullopt;
    const auto text = [&file](const std::string &id, const std::string &otherwise) {
        // Trimmed, so a value of blanks counts as empty and the fallbacks below apply.
        return clv_str_trim(kvn_cfg_id_get_str(file->root, id, otherwise.c_str()));
    };
    const auto number = [&file](const char *id, int otherwise) {
        return kvn_cfg_id_get_int(file->root, id, otherwise);
    };
    pad_session session;
    session.auto_save = number("pad.auto_save", 0) != 0;
    session.panel_port = number("pad.edip_remote_port", session.panel_port);
    session.image_path = text("pad.image_path", "");
    session.image_viewer = text("pad.image_viewer", "");
    session.captures_there = number("pad.capture_to_image_path", 0) != 0;
    session.is_reverse = number("pad.display_direction", 0) != 0;
    for (size_t i = 0; i < session.names.size(); ++i)
        if (std::string name = text(name_id(i), session.names[i]); !name.empty())
            session.names[i] = std::move(name);
    // The fallbacks from the environment go into `session` alone and are not set in the file, so
    // they can differ at the next start.
    if (session.image_path.empty())
        session.image_path = kvn_env_get("MY_PICTURES_PATH");
    if (session.image_viewer.empty())
        session.image_viewer = clv_str_trim(kvn_env_get("USER_IMAGE_VIEWER"));
    // A session that cannot be written back counts as failed, even though its values were read.
    if (kvn_cfg_write(*file) != 0)
        return std::nullopt;
    return session;
}

bool pad_session_set_names(const std::string &directory, const pad_session_names &names)
{
    const auto file = kvn_cfg_new(pad_session_file(directory).c_str(), LOCK_MODE_WRITE);
    if (!file || file->read_error)
        return false;
    // Only the keys of the names are set; the other entries are written back as they were read.
    for (size_t i = 0; i < names.size(); ++i)
        kvn_cfg_id_set_str(file->root, name_id(i).c_str(), names[i].c_str());
    return kvn_cfg_write(*file) == 0;
}

std::string pad_session_get_settings(const std::string &directory)
{
    const auto file = kvn_cfg_read(settings_file(directory).c_str());
    // A session without stored settings gives "", the same as one whose entry is missing.
    return file ? kvn_cfg_id_get_str(file->root, SETTINGS_LAST, "") : "";
}

bool pad_session_set_settings(const std::string &directory, const std::string &settings)
{
    cre_dir(nullptr, directory.c_str());
    const auto file = kvn_cfg_new(settings_file(directory).c_str(), LOCK_MODE_WRITE);
    // Each step runs only if the one before succeeded, so true means that the settings have been
    // written.
    return file && !file->read_error &&
           kvn_cfg_id_set_str(file->root, SETTINGS_LAST, settings.c_str()) == KVN_CFG_OK &&
           kvn_cfg_write(*file) == 0;
}
