#include "script/clv_status_signal.h"

#include "foundation/clv_str.h"
#include "foundation/min_lex.h"
#include "script/script_signal.h"

#include <string>

namespace
{

int app_of(const std::string &name)
{
    return clv_str_same(name, "quickscan")  ? STATUS_APP_QUICK_SCAN
           : clv_str_same(name, "scantool") ? STATUS_APP_SCAN_TOOL
           : clv_str_same(name, "finalize") ? STATUS_APP_FINALIZE
                                            : STATUS_APP_KVN;
}

int put_message(GtkWidget *status, const char *message)
{
    std::string app, text;
    int flags = 0;
    if (!min_lex_split_msg_get_ext(message, '&', '=',
                                   {msg_request::str("app", app), msg_request::str("msg", text),
                                    msg_request::integer("flags", flags)}) ||
        !(app_of(app) & clv_status_get_app(status)))
        return 0;
    return clv_status_put(status, text.empty() ? nullptr : text.c_str(), static_cast<uint32_t>(flags));
}

} // namespace

void clv_status_follow_signal(GtkWidget *status, const char *signal)
{
    kvn_script_signal_listen(nullptr, status, signal, [status](const script_signal_call &call) {
        if (const auto *record = call.record.get<clv_status_record>())
            return clv_status_put(status, record->text, record->flags);
        return call.message ? put_message(status, call.message) : 0;
    });
}
