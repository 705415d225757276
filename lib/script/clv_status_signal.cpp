/*
 * Passes signals on to a status widget. A signal carries either a ready record, which is shown as
 * it is, or a message text, which is first split into its fields and checked for the program it is
 * meant for.
 */
#include "script/clv_status_signal.h"

#include "foundation/clv_str.h"
#include "script/signal_command.h"

#include <string>

namespace
{

// Any other name, or none, means the main program.
int app_of(const std::string &name)
{
    return clv_str_same(name, "quickscan")  ? STATUS_APP_QUICK_SCAN
           : clv_str_same(name, "scantool") ? STATUS_APP_SCAN_TOOL
           : clv_str_same(name, "finalize") ? STATUS_APP_FINALIZE
                                            : STATUS_APP_KVN;
}

int put_message(GtkWidget *status, const script_signal_call &call)
{
    std::string app, text;
    int flags = 0;
    // The apps are bits, so one status widget may serve several programs. Messages for others are
    // ignored with 0.
    if (!call.read({msg_request::str("app", app), msg_request::str("msg", text),
                    msg_request::integer("flags", flags)}) ||
        !(app_of(app) & clv_status_get_app(status)))
        return 0;
    // "flags=0x11" without "msg" passes a null text, which differs from an empty one.
    const bool tells = min_lex_split_msg_find(min_lex_split_msg(call.message, '&', '='), "msg");
    return clv_status_put(status, tells ? text.c_str() : nullptr, static_cast<uint32_t>(flags));
}

} // namespace

void clv_status_follow_signal(GtkWidget *status, const char *signal)
{
    const auto show = [status](const script_signal_call &call) {
        if (const auto *record = call.record.get<clv_status_record>())
            return clv_status_put(status, record->text, record->flags);
        return put_message(status, call);
    };
    kvn_script_signal_follow(status, {{signal, show}});
}
