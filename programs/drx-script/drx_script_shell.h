#pragma once

#include <stop_token>

// Reads commands from standard input, a line at a time, and runs them at once. While one runs on a terminal,
// any key stops it. Returns when the user leaves or at a stop, and closes the session. What comes from a pipe
// or a file is a script: the first line that fails ends it, and gives 1.
int drx_script_shell(const char *host, const char *proxy, bool use_https, const std::stop_token &stop);
