#pragma once

#include "scanner/drx_info.h"

// What differs from model to model: the signals that make sense, and switches of the program. From now on
// they are those of this scanner.
void scanner_model_use(const drx_scanner_info &info);
