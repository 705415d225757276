#pragma once

#include "classic_options.h"

// The main window of the program, from its start until the user ends it.
void window_scan(const classic_options &options);
