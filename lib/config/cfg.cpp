/*
 * Opens one settings file under its lock, hands the stream to a reader, and later replaces that
 * file or another with the text of a writer. The outcome of open stays in error_, and write_as
 * refuses while it is a failure. Without an open before it, write_as returns CFG_NOT_OPEN.
 */
#include "config/cfg.h"

#include "foundation/clv_file.h"
#include "foundation/clv_lock.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "platform/regular_file.h"
#include "platform/replace_file.h"
#include "platform/share_with_group.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>

namespace
{

using file_stream = std::unique_ptr<FILE, decltype(&fclose)>;

cfg_error from_lock(clv_lock_error error)
{
    switch (error) {
    case LOCK_ERR_NONE: return CFG_OK;
    case LOCK_ERR_LOCKED: return CFG_LOCKED;
    case LOCK_ERR_NO_FILE: return CFG_MISSING;
    case LOCK_ERR_NO_READ: return CFG_NO_READ_RIGHT;
    default: return CFG_NO_LOCK;
    }
}

} // namespace

bool cfg_create(const char *path) { return file_stream(make_stream(path, O_EXCL), fclose) != nullptr; }

cfg::cfg(const char *path, lock_mode lock) : path_(path), mode_(lock), lock_(std::make_unique<clv_lock>()) {}

cfg::~cfg() = default;

cfg_error cfg::open(const reader &read)
{
    if (open_)
        return error_;
    auto failed = [&](cfg_error error, const char *reason) {
        LogPrint(LOG_TIME, "cfg_open: ERROR %d >%s< %s\n", error, path_.c_str(), reason);
        return error_ = error;
    };
    // EEXIST is no failure: another program created the file between the test and the call.
    if (!clv_exists(path_.c_str()) && !cfg_create(path_.c_str()) && errno != EEXIST)
        return failed(CFG_NOT_CREATED, strerror(errno));
    // The lock is taken before the file is read, so that the text is not read first and locked too
    // late.
    if (mode_ != LOCK_MODE_NONE)
        if (cfg_error error = from_lock(lock_->take(path_.c_str(), mode_)))
            return failed(error, "not locked");
    file_stream in(regular_file_open(path_.c_str()), fclose);
    if (!in)
        return failed(CFG_NOT_OPENED, strerror(errno));
    // Set before the reader runs: after a damaged text, a second open returns the same error
    // without reading again. The failures above leave it unset, and open can be tried anew.
    open_ = true;
    // A disk or network error looks like the end of the file to the reader.
    if (read(in.get()) != 0 || ferror(in.get()))
        return failed(CFG_NOT_READ, "not read whole");
    return error_ = CFG_OK;
}

cfg_error cfg::write_as(const char *path, const writer &write)
{
    if (error_)
        return CFG_REFUSED;
    if (!open_)
        return CFG_NOT_OPEN;
    std::string text;
    // The text is complete in memory before any file is touched, so a writer that fails costs
    // nothing.
    if (write(text) != 0)
        return CFG_NOT_WRITTEN;
    // Every program writes its settings when it ends, mostly as they were: no reason to wait for the disk.
    if (clv_same_text(path, text))
        return CFG_OK;
    replace_result result = replace_file(path, text, 0666, REPLACE_PROTECTED);
    if (result == REPLACE_OK)
        return CFG_OK;
    LogPrint(LOG_TIME, "cfg_write: ERROR write >%s< %s\n", path, strerror(errno));
    return result == REPLACE_NO_TEMPORARY ? CFG_NO_TEMPORARY
           : result == REPLACE_NO_RENAME  ? CFG_NO_RENAME
                                          : CFG_NOT_WRITTEN;
}

std::string cfg::file() const { return clv_split_path_file(path_).file; }
