#include "config/global_prop.h"

global_properties global_prop;
activity<uint32_t> global_flags = 0;

void global_set_workspace(const char *id)
{
    global_prop.workspace = id ? id : "00";
}
