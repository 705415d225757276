#include "foundation/clv_file.h"

#include "foundation/log.h"
#include "platform/descriptor.h"
#include "platform/regular_file.h"
#include "platform/replace_file.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <fcntl.h>
#include <memory>
#include <sys/stat.h>
#include <thread>
#include <tuple>

namespace
{

// All that is left of `from`. 0, or 1 with the reason in errno.
int copy_bytes(int from, int to)
{
    struct stat source, target;
    if (fstat(from, &source) != 0 || fstat(to, &target) != 0)
        return 1;
    if (source.st_ino == target.st_ino && source.st_dev == target.st_dev) {
        errno = EINVAL; // it would grow for ever
        return 1;
    }
    // The kernel copies by itself where both files allow it, and the disk begins to write at once: the sync
    // at the end then waits a fourth less. Where the kernel will not, or sees no text in a file that has no
    // size (a pipe, /proc), reading finds out.
    while (copy_file_range(from, nullptr, to, nullptr, 1 << 23, 0) > 0)
        sync_file_range(to, 0, 0, SYNC_FILE_RANGE_WRITE);
    char buffer[1 << 17];
    for (;;) {
        ssize_t size = read(from, buffer, sizeof buffer);
        if (size <= 0)
            return size == 0 ? 0 : 1;
        for (ssize_t done = 0; done < size;) {
            ssize_t written = write(to, buffer + done, static_cast<size_t>(size - done));
            if (written < 0)
                return 1;
            done += written;
        }
    }
}

int append_file(int source, const char *destination)
{
    descriptor to(make_file(destination, O_WRONLY));
    if (to.fd < 0)
        return -1;
    off_t end = lseek(to.fd, 0, SEEK_END);
    if (copy_bytes(source, to.fd) == 0 && fsync(to.fd) == 0)
        return 0;
    int error = errno;
    if (ftruncate(to.fd, end) != 0)
        LogPrint(LOG_TIME, "clv_copy_file: ERROR >%s< keeps half of what was appended\n", destination);
    errno = error;
    return 1;
}

int copy_file(const char *source, const char *destination, unsigned flags)
{
    descriptor from(open(source, O_RDONLY | O_CLOEXEC));
    if (from.fd < 0)
        return -1;
    if (flags & CLV_COPY_APPEND)
        return append_file(from.fd, destination);
    if ((flags & CLV_COPY_KEEP_EXISTING) && clv_exists(destination))
        return 0;
    switch (replace_file(destination, [&](FILE *out) { return copy_bytes(from.fd, fileno(out)); })) {
    case REPLACE_OK: return 0;
    case REPLACE_NOT_WRITTEN: return 1;
    default: return -1;
    }
}

std::optional<std::string> read_file(const char *path, int64_t start, int64_t end)
{
    const descriptor file(regular_file_descriptor(path));
    struct stat status;
    if (file.fd < 0 || fstat(file.fd, &status) != 0)
        return {};
    const int64_t size = status.st_size;
    if (start > size || (end > 0 && start > end) || (start > 0 && lseek(file.fd, start, SEEK_SET) < 0)) {
        errno = EINVAL;
        return {};
    }
    size_t most = end > 0 ? static_cast<size_t>(end - start) : SIZE_MAX;
    // One byte more than there should be, so that the end shows without growing. A file without a size
    // (/proc) is read until it ends.
    std::string text(std::min(most, static_cast<size_t>(size - start) + 1), '\0');
    size_t done = 0;
    while (done < most) {
        if (done == text.size())
            text.resize(std::min(most, std::max<size_t>(2 * done, 1 << 16)));
        ssize_t got = read(file.fd, text.data() + done, text.size() - done);
        if (got < 0)
            return {};
        if (got == 0)
            break;
        done += static_cast<size_t>(got);
    }
    text.resize(done);
    return text;
}

// To another file system: the copy is whole before it gets its name, and the old file goes last.
int move_file(const char *from, const char *to)
{
    const descriptor source(open(from, O_RDONLY | O_CLOEXEC));
    if (source.fd < 0 || replace_file(
                             to, [&](FILE *out) { return copy_bytes(source.fd, fileno(out)); }, 0666,
                             REPLACE_NONE) != REPLACE_OK)
        return -1;
    if (unlink(from) == 0 || errno == ENOENT)
        return 0;
    const int error = errno;
    unlink(to);
    errno = error;
    return -1;
}

int rename_once(const char *from, const char *to)
{
    if (rename_new(from, to) == 0)
        return 0;
    return errno == EXDEV && !clv_is_dir(from) ? move_file(from, to) : -1;
}

} // namespace

std::optional<std::string> clv_read_file(const char *path, int64_t start, int64_t end)
{
    errno = EINVAL;
    auto text = path && start >= 0 ? read_file(path, start, end) : std::nullopt;
    if (!text && errno != ENOENT) // many files are made when they are needed first: the caller knows
        LogPrint(LOG_TIME, "clv_read_file: ERROR read file >%s<: %s\n", path ? path : "", strerror(errno));
    return text;
}

bool clv_same_text(const char *path, std::string_view text)
{
    struct stat status;
    return stat(path, &status) == 0 && status.st_size == static_cast<off_t>(text.size()) &&
           clv_read_file(path) == text;
}

int clv_copy_file(const char *source, const char *destination, unsigned flags)
{
    errno = EINVAL;
    int result = source && destination ? copy_file(source, destination, flags) : -1;
    if (result != 0)
        LogPrint(LOG_TIME, "clv_copy_file: ERROR copy >%s< to >%s<: %s\n", source ? source : "",
                 destination ? destination : "", strerror(errno));
    return result;
}

int clv_copy_to_stream(const char *source, FILE *out, int64_t start)
{
    descriptor from(open(source, O_RDONLY | O_CLOEXEC));
    if (from.fd < 0)
        return -1;
    return fflush(out) == 0 && (start == 0 || lseek(from.fd, start, SEEK_SET) == start)
               ? copy_bytes(from.fd, fileno(out))
               : 1;
}

bool clv_is_newer(const char *file, const char *than)
{
    struct stat a = {}, b = {};
    stat(file, &a);
    stat(than, &b);
    auto later = [](const timespec &x, const timespec &y) {
        return std::tie(x.tv_sec, x.tv_nsec) > std::tie(y.tv_sec, y.tv_nsec);
    };
    // An installed file keeps the time at which it was made, but is new here all the same.
    return later(a.st_ctim, b.st_ctim) || later(a.st_mtim, b.st_mtim);
}

int clv_unlink(const char *path)
{
    if (path && (unlink(path) == 0 || errno == ENOENT))
        return 0;
    LogPrint(LOG_TIME | LOG_STDERR, "clv_unlink: ERROR  errno %d >%s<>%s<\n", errno, path ? path : "",
             strerror(errno));
    return -1;
}

int clv_rename(const char *from, const char *to)
{
    constexpr int ATTEMPTS = 22;
    constexpr std::chrono::milliseconds PAUSE{100};

    if (!from || !to || clv_access(from) != (CLV_READ | CLV_WRITE)) {
        LogPrint(LOG_TIME | LOG_STDOUT, "clv_rename: ERROR: dst >%s< src >%s< %s\n", to ? to : "",
                 from ? from : "",
                 from && clv_exists(from) ? "no read write permission" : "file doesn't exist");
        return -1;
    }
    for (int attempt = 1; rename_once(from, to) != 0; ++attempt) {
        // Only a name or a file in use can become free by waiting.
        bool in_use = errno == EEXIST || errno == EBUSY || errno == ETXTBSY;
        if (!in_use || attempt == ATTEMPTS) {
            LogPrint(LOG_TIME | LOG_STDOUT, "clv_rename: ERROR: Rename file >%s< to >%s<: %s\n", from, to,
                     strerror(errno));
            misc_io_print_access(from);
            misc_io_print_access(to);
            return -1;
        }
        std::this_thread::sleep_for(PAUSE);
    }
    return 0;
}

unsigned clv_access(const char *path)
{
    if (!path)
        return 0;
    return (access(path, W_OK) == 0 ? CLV_WRITE : 0u) | (access(path, R_OK) == 0 ? CLV_READ : 0u);
}

bool clv_exists(const char *path) { return path && access(path, F_OK) == 0; }

bool clv_is_dir(const char *path)
{
    struct stat status;
    return path && stat(path, &status) == 0 && S_ISDIR(status.st_mode);
}

void misc_io_print_access(const char *path)
{
    if (!clv_exists(path)) {
        LogPrint(LOG_TIME, "misc_io_print_access: %s F_OK failed\n", path ? path : "");
        return;
    }
    unsigned rights = clv_access(path);
    LogPrint(LOG_TIME, "misc_io_print_access: %s F_OK\n", path);
    LogPrint(LOG_TIME, "misc_io_print_access: %s W_OK%s\n", path, rights & CLV_WRITE ? "" : " failed");
    LogPrint(LOG_TIME, "misc_io_print_access: %s R_OK%s\n", path, rights & CLV_READ ? "" : " failed");
}

size_t clv_path_invalid_at(std::string_view path)
{
    for (size_t i = 0; i < path.size(); ++i)
        if (std::string_view("\n\r\"*<>?").find(path[i]) != std::string_view::npos ||
            (path[i] == ':' && i != 1))
            return i + 1;
    return 0;
}
