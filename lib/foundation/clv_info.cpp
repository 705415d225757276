#include "foundation/clv_info.h"

#include "foundation/log.h"

static clv_info_msg_cb internal_msg;

void clv_info_set_internal_msg_cb(clv_info_msg_cb show) { internal_msg = std::move(show); }

int clv_info_msg(int kind, const char *text)
{
    if (internal_msg)
        return internal_msg(kind, text);
    LogPrint(LOG_TIME, "%s", text);
    return 0;
}
