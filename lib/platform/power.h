#pragma once

#include "platform/descriptor.h"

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

// Held by a program that works for somebody who need not be there any more. Whoever would switch the computer
// off asks whether another one does, of any user.
class power_needed
{
public:
    power_needed();
    static bool by_another();

private:
    const descriptor file_;
};
extern std::string power_needed_file; // tests have their own
