#pragma once

#include <exception>
#include <functional>

// Whatever work a thread is given, it runs here: an exception that it lets out ends this work, and not the
// program. False: so it was, and it has been told.
bool run_work(const std::function<void()> &work);

// Who tells it, on the thread that did the work. Until it is set: standard error.
void run_work_set_failed(std::function<void(const std::exception &fault)> tell);
