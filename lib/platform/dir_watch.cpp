#include "platform/dir_watch.h"

#include <glib-unix.h>
#include <sys/inotify.h>
#include <utility>

dir_watch::dir_watch(const std::string &directory, std::function<void()> changed)
    : events_(inotify_init1(IN_NONBLOCK | IN_CLOEXEC)), changed_(std::move(changed))
{
    if (events_.fd < 0 ||
        inotify_add_watch(events_.fd, directory.c_str(), IN_CLOSE_WRITE | IN_MOVED_TO | IN_ONLYDIR) < 0)
        return;
    source_ = g_unix_fd_add(
        events_.fd, G_IO_IN,
        [](int fd, GIOCondition, void *self) -> gboolean {
            for (char events[4096]; read(fd, events, sizeof events) > 0;) // which do not matter one by one
                ;
            static_cast<dir_watch *>(self)->changed_();
            return G_SOURCE_CONTINUE;
        },
        this);
}

dir_watch::~dir_watch()
{
    if (source_)
        g_source_remove(source_);
}
