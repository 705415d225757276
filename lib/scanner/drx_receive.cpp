/*
 * Passes a reply's body on block by block until an empty block or a refusal ends it, and writes
 * downloads to disk. drx_receive_text is drx_receive_blocks with a store that appends to a string.
 * A refusal by the store outranks what the reply itself reports.
 */
#include "scanner/drx_receive.h"

#include "foundation/clv_time.h"
#include "foundation/log.h"
#include "net/clv_http.h"
#include "platform/share_with_group.h"
#include "scanner/drx_status.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>
#include <utility>

int drx_receive_blocks(drx_req &req, clv_http_response &reply,
                       const std::function<bool(std::string_view block)> &store)
{
    clv_time watch;
    int result = DRX_OK;
    for (std::string_view block; result == DRX_OK && !(block = reply.rec()).empty();) {
        // Counted before the progress call, so that the function sees this block included.
        req.bytes_received += int64_t(block.size());
        if (req.progress)
            req.progress(req);
        if (!store(block))
            result = DRX_API_ERR_WRITE_FILE;
    }
    double seconds = clv_time_get_runtime_sec(watch);
    int64_t bytes = req.bytes_received;
    req.transfer_seconds = int(seconds);
    LogPrint(LOG_TIME, "drx_receive: %lld bytes in %.3f s, %.0f bytes/s\n", static_cast<long long>(bytes),
             seconds, seconds > 0 ? double(bytes) / seconds : 0);
    return result == DRX_OK ? clv_http_to_drx(req, reply) : result;
}

int drx_receive_text(drx_req &req, clv_http_response &reply, std::string &text)
{
    // 67108864 bytes. The block that crosses this is already appended when the store refuses, and
    // text that the caller passed in counts too.
    constexpr size_t LONGEST = 64 << 20;
    const int result = drx_receive_blocks(req, reply, [&](std::string_view block) {
        text += block;
        return text.size() <= LONGEST;
    });
    return result == DRX_API_ERR_WRITE_FILE ? int(DRX_API_ERR_MEMORY) : result;
}

drx_file::drx_file(const char *path) : file_(make_file(path, O_WRONLY | O_TRUNC))
{
    if (!is_open())
        LogPrint(LOG_TIME, "drx_file: ERROR open file >%s<: %s\n", path, strerror(errno));
}

bool drx_file::write(std::string_view bytes)
{
    // After 100 bytes written so, write_at(x, 0) can patch the start and the next write still goes
    // to 100.
    uint64_t at = std::exchange(end_, end_ + bytes.size());
    return write_at(bytes, at);
}

bool drx_file::write_at(std::string_view bytes, uint64_t at)
{
    while (!bytes.empty()) {
        ssize_t count = pwrite(file_.fd, bytes.data(), bytes.size(), off_t(at));
        if (count < 0 && errno == EINTR)
            continue;
        // Zero counts as a failure too, or the loop might not end.
        if (count <= 0) {
            LogPrint(LOG_TIME, "drx_file: ERROR write: %s\n", strerror(errno));
            return false;
        }
        // After a short write, say 600 of 1000 bytes at 0, the other 400 follow at 600.
        bytes.remove_prefix(size_t(count));
        at += uint64_t(count);
    }
    return true;
}

bool drx_file::close() { return ::close(std::exchange(file_.fd, -1)) == 0; }
