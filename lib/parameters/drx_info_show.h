#pragma once

#include <stop_token>

// Writes all that a scanner says about itself and its settings into a text file, for the user to look at or
// to send in. What the scanner does not answer stands there as an error. 0; 1 no path or address; 2 the file
// cannot be written.
int drx_info_show(const char *path, const char *address, const char *proxy, const std::stop_token &stop = {});
