/*
 * Runs a piece of work behind a catch-all and hands whatever it throws to one replaceable handler
 * that all threads share.
 */
#include "platform/run_work.h"

#include <cstdio>
#include <stdexcept>
#include <utility>

// Never destroyed: threads still work while the program ends.
static auto &failed = *new std::function<void(const std::exception &fault)>(
    [](const std::exception &fault) { fprintf(stderr, "ERROR: %s\n", fault.what()); });

// No lock guards the handler: set it before other threads run work.
void run_work_set_failed(std::function<void(const std::exception &fault)> tell) { failed = std::move(tell); }

bool run_work(const std::function<void()> &work)
{
    try {
        work();
        return true;
    } catch (const std::exception &fault) {
        failed(fault);
    } catch (...) {
        failed(std::runtime_error("unknown"));
    }
    return false;
}
