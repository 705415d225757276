#pragma once

#include <functional>
#include <stop_token>

// Work that a function cannot go on without, such as a question to a scanner. On the GUI thread it runs on
// one of its own: the windows are drawn and other threads served meanwhile, but nothing can be clicked or
// typed except Escape, which asks the work to stop, as the end of the program does. Other threads just do it.
//
// False: it was stopped, or has failed in a way that nobody expected, which has been told.
bool wait_for(const std::function<void(const std::stop_token &stop)> &work);
