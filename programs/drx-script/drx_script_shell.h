#pragma once

// Reads commands from standard input, a line at a time, and runs them at once. While one runs on a terminal,
// any key stops it. Returns when the user leaves, and closes the session.
void drx_script_shell(const char *host, const char *proxy, bool use_https);
