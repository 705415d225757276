#pragma once

#include <functional>
#include <stop_token>
#include <string>
#include <utility>

// How embedded scripts send signals. From any thread: one that is not the GUI's goes on when the scan that
// the signal may have started has ended. The text that the handler left, empty: none; and 0 when it
// was done, which a scan is with its last page.
std::pair<std::string, int> ScriptSignalSend(const char *group, const char *name, const char *message,
                                             const std::stop_token &stop = {});

int embedded_send(const std::function<int()> &send, const std::stop_token &stop); // the same, by any function

// 0 when no scan runs and the image manager is at rest, 1 after a stop.
int embedded_wait_for_scan_ready(const std::stop_token &stop);
