#include "foundation/clv_file.h"

#include "foundation/log.h"
#include "platform/descriptor.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <fcntl.h>
#include <memory>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace
{

// All of `from`, as long as it was when the copy began, so that a file can be appended to itself. 0 or 1.
int copy_bytes(int from, int to, const char *destination)
{
    struct stat status;
    if (fstat(from, &status) != 0)
        return 1;
    off_t left = status.st_size;
    // The kernel copies by itself where both files allow it; otherwise it says so at the first call.
    while (left > 0) {
        ssize_t copied = copy_file_range(from, nullptr, to, nullptr, static_cast<size_t>(left), 0);
        if (copied <= 0)
            break;
        left -= copied;
    }
    auto buffer = std::make_unique<char[]>(1 << 20);
    for (;;) {
        ssize_t size = read(from, buffer.get(), left > 0 ? std::min<off_t>(left, 1 << 20) : 0);
        if (size < 0) {
            LogPrint(LOG_TIME, "clv_copy_file: ERROR, read src file >%s<\n", strerror(errno));
            return 1;
        }
        if (size == 0)
            return 0;
        for (ssize_t done = 0; done < size;) {
            ssize_t written = write(to, buffer.get() + done, static_cast<size_t>(size - done));
            if (written <= 0) {
                LogPrint(LOG_TIME, "clv_copy_file: ERROR, write dst file >%s< >%s<\n", destination,
                         strerror(errno));
                return 1;
            }
            done += written;
        }
        left -= size;
    }
}

int append_file(int source, const char *destination)
{
    descriptor to(open(destination, O_WRONLY | O_CREAT | O_CLOEXEC, 0666));
    if (to.fd < 0) {
        LogPrint(LOG_TIME, "clv_copy_file: ERROR open dst file >%s<\n", destination);
        return -1;
    }
    off_t end = lseek(to.fd, 0, SEEK_END);
    if (copy_bytes(source, to.fd, destination) == 0 && fsync(to.fd) == 0)
        return 0;
    if (ftruncate(to.fd, end) != 0)
        LogPrint(LOG_TIME, "clv_copy_file: ERROR >%s< keeps half of what was appended\n", destination);
    return 1;
}

// To another file system: the copy is whole before it gets its name, and the old file goes last.
int move_file(const char *from, const char *to)
{
    std::string moving = std::string(to) + ".moving";
    if (clv_copy_file(from, moving.c_str()) != 0)
        return -1;
    if (renameat2(AT_FDCWD, moving.c_str(), AT_FDCWD, to, RENAME_NOREPLACE) != 0) {
        int error = errno;
        unlink(moving.c_str());
        errno = error;
        return -1;
    }
    return unlink(from);
}

int rename_once(const char *from, const char *to)
{
    if (renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE) == 0)
        return 0;
    if (errno == EXDEV && !clv_is_dir(from) && !clv_exists(to))
        return move_file(from, to);
    if (errno == EINVAL && !clv_exists(to)) // a file system that cannot promise it
        return rename(from, to);
    return -1;
}

} // namespace

std::optional<std::string> clv_read_file(const char *path, int64_t start, int64_t end)
{
    descriptor file(path ? open(path, O_RDONLY | O_CLOEXEC) : -1);
    struct stat status;
    if (file.fd < 0 || fstat(file.fd, &status) != 0) {
        LogPrint(LOG_TIME, "clv_read_file: ERROR open file >%s<\n", path ? path : "");
        return {};
    }
    if (end <= 0 || end > status.st_size)
        end = status.st_size;
    if (start < 0 || start > end) {
        LogPrint(LOG_TIME, "clv_read_file: ERROR s > e %lld > %lld\n", static_cast<long long>(start),
                 static_cast<long long>(end));
        return {};
    }
    std::string text(static_cast<size_t>(end - start), '\0');
    size_t done = 0;
    while (done < text.size()) {
        ssize_t size = pread(file.fd, text.data() + done, text.size() - done, start + static_cast<off_t>(done));
        if (size < 0) {
            LogPrint(LOG_TIME, "clv_read_file: ERROR read file >%s< >%s<\n", path, strerror(errno));
            return {};
        }
        if (size == 0)
            break;
        done += static_cast<size_t>(size);
    }
    text.resize(done);
    return text;
}

int clv_copy_file(const char *source, const char *destination, unsigned flags)
{
    if (!source || !destination) {
        LogPrint(LOG_TIME, "clv_copy_file: ERROR null ptr\n");
        return -1;
    }
    descriptor from(open(source, O_RDONLY | O_CLOEXEC));
    if (from.fd < 0) {
        LogPrint(LOG_TIME, "clv_copy_file: ERROR open src file >%s<\n", source);
        return -1;
    }
    if (flags & CLV_COPY_APPEND)
        return append_file(from.fd, destination);
    if ((flags & CLV_COPY_KEEP_EXISTING) && clv_exists(destination))
        return 0;
    replace_result result = replace_file(
        destination, [&](FILE *out) { return copy_bytes(from.fd, fileno(out), destination); });
    if (result == REPLACE_OK)
        return 0;
    LogPrint(LOG_TIME, "clv_copy_file: ERROR %s dst file >%s< >%s<\n",
             result == REPLACE_NOT_WRITTEN ? "write" : "open", destination, strerror(errno));
    return result == REPLACE_NOT_WRITTEN ? 1 : -1;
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
                 from ? from : "", from && clv_exists(from) ? "no read write permission" : "file doesn't exist");
        return -1;
    }
    for (int attempt = 1; attempt <= ATTEMPTS; ++attempt) {
        if (rename_once(from, to) == 0)
            return 0;
        LogPrint(LOG_TIME, "clv_rename: dst >%s< src >%s< errno %d >%s<\n", to, from, errno, strerror(errno));
        // Only a name or a file in use can become free by waiting.
        if (errno != EEXIST && errno != EBUSY && errno != ETXTBSY)
            break;
        if (attempt < ATTEMPTS)
            std::this_thread::sleep_for(PAUSE);
    }
    LogPrint(LOG_TIME | LOG_STDOUT, "clv_rename: ERROR: Rename file >%s< to >%s<\n", from, to);
    misc_io_print_access(from);
    misc_io_print_access(to);
    return -1;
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
        if (std::string_view("\n\r\"'*<>?").find(path[i]) != std::string_view::npos || (path[i] == ':' && i != 1))
            return i + 1;
    return 0;
}
