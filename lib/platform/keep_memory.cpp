#include "platform/keep_memory.h"

#include <malloc.h>

void keep_memory()
{
    mallopt(M_MMAP_THRESHOLD, 32 << 20); // what is larger goes back at once
    mallopt(M_TRIM_THRESHOLD, 64 << 20);
}
