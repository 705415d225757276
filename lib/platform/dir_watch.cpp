/*
 * Watches a directory through inotify and calls back from the GLib main loop. If the watch cannot
 * be set up, source_ stays 0 and changed_ is never called.
 */
#include "platform/dir_watch.h"

#include <glib-unix.h>
#include <sys/inotify.h>
#include <utility>

dir_watch::dir_watch(const std::string &directory, std::string ending, std::function<void()> changed)
    : events_(inotify_init1(IN_NONBLOCK | IN_CLOEXEC)),
      ending_(std::move(ending)),
      changed_(std::move(changed))
{
    if (events_.fd < 0 ||
        inotify_add_watch(events_.fd, directory.c_str(), IN_CLOSE_WRITE | IN_MOVED_TO | IN_ONLYDIR) < 0)
        return;
    source_ = g_unix_fd_add(
        events_.fd, G_IO_IN,
        [](int, GIOCondition, void *self) -> gboolean {
            if (static_cast<dir_watch *>(self)->read_events())
                static_cast<dir_watch *>(self)->changed_();
            return G_SOURCE_CONTINUE;
        },
        this);
}

bool dir_watch::read_events()
{
    bool is_told = false;
    alignas(inotify_event) char events[4096];
    // The descriptor does not block, so this loop empties the queue, and many events lead to one
    // call.
    for (ssize_t size; (size = read(events_.fd, events, sizeof events)) > 0;)
        for (const char *at = events; at < events + size;) {
            const auto &event = *reinterpret_cast<const inotify_event *>(at);
            const std::string_view name = event.len ? event.name : "";
            // An overflow event has no name but stands for events that were lost, so it counts as
            // well.
            is_told |= name.ends_with(ending_) || event.mask & IN_Q_OVERFLOW;
            at += sizeof event + event.len;
        }
    return is_told;
}

dir_watch::~dir_watch()
{
    // The source has to go before events_ closes its descriptor.
    if (source_)
        g_source_remove(source_);
}
