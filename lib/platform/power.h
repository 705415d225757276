#pragma once

#include <functional>
#include <string>

// Puts the computer to sleep or switches it off, as the system's login manager allows it to this user. Empty,
// or why it does not.
std::string clv_hibernate();
std::string clv_shutdown(); // in ten seconds, so that every program can end
bool clv_can_hibernate();

// Asks the login manager: "Hibernate", "ScheduleShutdown" or "CanHibernate". Tests put their own in its
// place.
struct power_answer {
    std::string error, text;
};
extern std::function<power_answer(const char *method)> power_ask;
