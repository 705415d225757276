#pragma once

#include "foundation/clv_args.h"

// The whole joinfiles command: joins files, byte for byte and in their order, into one. Other programs run
// it too, with the arguments that would follow its name. 0, or 1: then the destination is as it was.
int main_joinfiles(arg_cursor arguments);
