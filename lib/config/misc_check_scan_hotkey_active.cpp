#include "config/misc_check_scan_hotkey_active.h"

#include "config/global_prop.h"
#include "foundation/lang.h"

std::string misc_check_scan_hotkey_active(bool scan_active, unsigned flags)
{
    if (global_flags & ACTIVE_HOTKEY && !(flags & MISC_HOTKEY_MAY_RUN))
        return lang_get_string("hotkey", "Hotkey script active");
    if (scan_active)
        return lang_get_string("scan_status", "Scan active");
    if (global_flags & ACTIVE_LUA && !(flags & MISC_LUA_MAY_RUN))
        return lang_get_string("hotkey", "Lua script active");
    return {};
}
