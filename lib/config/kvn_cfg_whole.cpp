/*
 * Moves whole settings files between disk and cfg objects, and logs a damaged file or a failed
 * write with its path.
 */
#include "config/kvn_cfg_whole.h"

#include "config/kvn_cfg_text.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <cstring>

int kvn_cfg_read_whole(const std::string &path, std::shared_ptr<kvn_cfg> &cfg)
{
    // A file that exists but cannot be read gives 1 too.
    std::optional<std::string> text = clv_exists(path.c_str()) ? clv_read_file(path.c_str()) : std::nullopt;
    if (!text)
        return 1;
    cfg = kvn_cfg_from_mem(*text);
    if (cfg)
        return 0;
    LogPrint(LOG_TIME, "%s: ERROR damaged file >%s<\n", __func__, path.c_str());
    return 2;
}

int kvn_cfg_write_whole(kvn_cfg &cfg, const std::string &path)
{
    // The text is complete before replace_file starts, so an exception while enciphering leaves
    // the old file untouched.
    if (replace_file(path.c_str(), kvn_cfg_write_text(cfg), 0666, REPLACE_PROTECTED) == REPLACE_OK)
        return 0;
    LogPrint(LOG_TIME, "%s: ERROR write >%s< %s\n", __func__, path.c_str(), strerror(errno));
    return 1;
}
