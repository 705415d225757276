#include "foundation/clv_info.h"

#include "foundation/log.h"

#include <algorithm>

static clv_info_msg_cb internal_msg;

const clv_info_entry *clv_info_top(const clv_info &info)
{
    auto lower = [](const clv_info_entry &a, const clv_info_entry &b) { return a.kind < b.kind; };
    auto top = std::max_element(info.begin(), info.end(), lower);
    return top == info.end() || top->kind <= 0 ? nullptr : &*top;
}

void clv_info_log_print(const clv_info &info)
{
    for (const clv_info_entry &entry : info)
        LogPrint(LOG_TIME,
                 "clv_info: kind %d code %d\nmodul     : %s\nactivity  : %s\nmsg       : %s\no_activity: "
                 "%s\no_msg     : %s\n",
                 entry.kind, entry.code, entry.module.c_str(), entry.activity.c_str(), entry.message.c_str(),
                 entry.untranslated_activity.c_str(), entry.untranslated_message.c_str());
}

void clv_info_set_internal_msg_cb(clv_info_msg_cb show) { internal_msg = std::move(show); }

int clv_info_msg(int kind, const char *text)
{
    if (internal_msg)
        return internal_msg(kind, text);
    LogPrint(LOG_TIME, "%s", text);
    return 0;
}
