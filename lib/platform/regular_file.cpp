#include "platform/regular_file.h"

#include "platform/descriptor.h"

#include <condition_variable>
#include <fcntl.h>
#include <memory>
#include <mutex>
#include <sys/stat.h>
#include <system_error>
#include <thread>
#include <utility>

int regular_file_descriptor(const char *path)
{
    constexpr int FLAGS = O_RDONLY | O_CLOEXEC;
    descriptor file(open(path, FLAGS | O_NONBLOCK)); // which means nothing for a file itself
    if (file.fd < 0 && errno == EWOULDBLOCK)         // but one that a file server has lent to another machine
        file.fd = open(path, FLAGS);
    struct stat status;
    if (file.fd < 0 || fstat(file.fd, &status) != 0)
        return -1;
    if (!S_ISREG(status.st_mode)) {
        errno = S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
        return -1;
    }
    return std::exchange(file.fd, -1);
}

FILE *regular_file_open(const char *path)
{
    const int fd = regular_file_descriptor(path);
    return fd < 0 ? nullptr : fdopen(fd, "rb");
}

bool regular_file_answers(const std::string &path, const std::stop_token &stop)
{
    struct look {
        std::mutex mutex;
        std::condition_variable_any changed;
        bool is_over = false;
    };
    const auto first = std::make_shared<look>();
    try {
        std::thread([path, first] { // left behind when it gets no answer
            if (FILE *const file = regular_file_open(path.c_str())) {
                getc(file);
                fclose(file);
            }
            std::lock_guard lock(first->mutex);
            first->is_over = true;
            first->changed.notify_all();
        })
            .detach();
    } catch (const std::system_error &) {
        return true; // no thread to be had: whoever reads the file finds out
    }
    std::unique_lock lock(first->mutex);
    return first->changed.wait(lock, stop, [&first] { return first->is_over; });
}
