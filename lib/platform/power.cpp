/*
 * Sends requests to the login manager over the system bus, and marks with a file lock that a
 * program is at work. The clv_ functions go through the replaceable power_ask. Each power_needed
 * tries for a shared lock, so many can hold it together; by_another tries for the exclusive one,
 * which any of them prevents.
 */
#include "platform/power.h"

#include <cstring>
#include <fcntl.h>
#include <gio/gio.h>
#include <memory>
#include <sys/file.h>

namespace
{

power_answer ask_login_manager(const char *method)
{
    GError *failed = nullptr;
    auto reason = [&] {
        const std::unique_ptr<GError, void (*)(GError *)> error(failed, g_error_free);
        return power_answer{error->message, {}};
    };
    const std::unique_ptr<GDBusConnection, void (*)(void *)> bus(
        g_bus_get_sync(G_BUS_TYPE_SYSTEM, nullptr, &failed), g_object_unref);
    if (!bus)
        return reason();
    const bool is_question = strncmp(method, "Can", 3) == 0;
    constexpr gint64 notice = 10 * G_USEC_PER_SEC;
    // The new variant is floating: the call below takes it over, so nothing here frees it. The
    // time for ScheduleShutdown is absolute, in microseconds of the wall clock.
    GVariant *arguments =
        is_question ? nullptr
        : strcmp(method, "ScheduleShutdown") == 0
            ? g_variant_new("(st)", "poweroff", static_cast<guint64>(g_get_real_time() + notice))
            : g_variant_new("(b)", FALSE); // asks for no password
    const std::unique_ptr<GVariant, void (*)(GVariant *)> answer(
        g_dbus_connection_call_sync(bus.get(), "org.freedesktop.login1", "/org/freedesktop/login1",
                                    "org.freedesktop.login1.Manager", method, arguments, nullptr,
                                    G_DBUS_CALL_FLAGS_NONE, 10'000, nullptr, &failed),
        g_variant_unref);
    if (!answer)
        return reason();
    const char *text = "";
    if (is_question && g_variant_is_of_type(answer.get(), G_VARIANT_TYPE("(s)")))
        g_variant_get(answer.get(), "(&s)", &text);
    // `text` points into the answer, and is copied here before that is freed.
    return {{}, text};
}

} // namespace

std::function<power_answer(const char *method)> power_ask = ask_login_manager;

std::string clv_hibernate() { return power_ask("Hibernate").error; }

std::string clv_shutdown() { return power_ask("ScheduleShutdown").error; }

bool clv_can_hibernate() { return power_ask("CanHibernate").text == "yes"; }

std::string power_needed_file = "/run/lock/korvane-works";

// Users cannot write one another's files there, but lock them.
static int open_needed_file()
{
    constexpr int FLAGS = O_RDONLY | O_NOFOLLOW | O_CLOEXEC;
    // Linux can refuse O_CREAT for another user's file in a sticky folder, so one that exists is
    // opened without it.
    const int made = open(power_needed_file.c_str(), FLAGS | O_CREAT | O_EXCL, 0644);
    return made < 0 ? open(power_needed_file.c_str(), FLAGS) : made;
}

// Gives up after 100 pauses of a millisecond, and then goes on without the lock.
power_needed::power_needed() : file_(open_needed_file())
{
    // Who asks holds it alone for a moment. One who kept it would not keep us.
    for (int tries = 100; flock(file_.fd, LOCK_SH | LOCK_NB) != 0 && errno == EWOULDBLOCK && tries > 0;
         --tries)
        g_usleep(1000);
}

bool power_needed::by_another()
{
    const descriptor file(open_needed_file());
    // flock tells separate opens apart, so a power_needed held by this very process counts as
    // well.
    return flock(file.fd, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
}
