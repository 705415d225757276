/*
 * Makes ids from a prefix, "p" for null, the time in seconds and a counter, both in hex.
 */
#include "script/button_id.h"

#include <cstdint>
#include <cstdio>
#include <ctime>

std::string kvn_script_gen_button_id(const char *prefix)
{
    static uint16_t number = 0;
    char id[32];
    snprintf(id, sizeof id, "-%08x-%02x", static_cast<unsigned>(time(nullptr)), ++number);
    return std::string("id-") + (prefix ? prefix : "p") + id;
}
