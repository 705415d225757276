#pragma once

#include <lua.h>

// Gives a script the functions that drive the programs, and `kvn_lib`, the path of a file that offers them
// under friendlier names.
void lua_functions_add(lua_State *state);
