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

struct answering_files::look {
    static constexpr size_t AHEAD = 16; // a disk that answered long ago may have gone since

    const std::vector<std::string> paths;
    std::mutex mutex = {};
    std::condition_variable_any changed = {};
    size_t answered = 0, wanted = 0;
    bool is_over = false;

    void run()
    {
        for (const std::string &path : paths) {
            if (FILE *const file = regular_file_open(path.c_str())) {
                getc(file);
                fclose(file);
            }
            std::unique_lock lock(mutex);
            ++answered;
            changed.notify_all();
            changed.wait(lock, [this] { return is_over || answered < wanted + AHEAD; });
            if (is_over)
                return;
        }
    }
};

answering_files::answering_files(std::vector<std::string> paths) : look_(new look{std::move(paths)})
{
    try {
        std::thread([its = look_] { its->run(); }).detach(); // left behind when it gets no answer
    } catch (const std::system_error &) { // no thread to be had: whoever reads the files finds out
        look_->answered = look_->paths.size();
    }
}

answering_files::~answering_files()
{
    const std::lock_guard lock(look_->mutex);
    look_->is_over = true;
    look_->changed.notify_all();
}

bool answering_files::wait(size_t number, const std::stop_token &stop)
{
    std::unique_lock lock(look_->mutex);
    look_->wanted = number + 1;
    look_->changed.notify_all();
    return look_->changed.wait(lock, stop, [&] { return look_->answered > number; });
}
