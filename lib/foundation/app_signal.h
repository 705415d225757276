#pragma once

#include <stop_token>

// From now on a signal that asks the program to end (SIGTERM, SIGINT, SIGHUP) is an app_stop_set instead, so
// that loops can leave no half files behind. Called once, before any thread is started. The token is one that
// such a stop reaches.
std::stop_token app_stop_on_signal();
