/*
 * Defines the switches shared program-wide, and sets the workspace name.
 */
#include "config/global_prop.h"

global_properties global_prop;

void global_set_workspace(const char *id) { global_prop.workspace = id ? id : "00"; }
