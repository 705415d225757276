#pragma once

#include <functional>
#include <string>
#include <vector>

// How the library tells its caller, or the user, what went wrong.

enum clv_info_kind { CLV_INFO_NOTE = 1, CLV_INFO_WARNING = 2, CLV_INFO_ERROR = 3 };

struct clv_info_entry {
    int kind = 0;
    int code = 0;
    std::string module = "unknown";
    std::string activity = "unknown", message = "unknown";                           // translated
    std::string untranslated_activity = "unknown", untranslated_message = "unknown"; // for the log
};
using clv_info = std::vector<clv_info_entry>; // in the order in which things happened

// What the caller shows first: the first entry of the highest kind. Null when none is above 0.
const clv_info_entry *clv_info_top(const clv_info &info);
void clv_info_log_print(const clv_info &info);

// Reports a message that no caller waits for. The program shows it in a window once it has one; until
// then it goes to the log. The function is set at start-up, before other threads report.
using clv_info_msg_cb = std::function<int(int kind, const char *text)>;
void clv_info_set_internal_msg_cb(clv_info_msg_cb show); // none: back to the log
int clv_info_msg(int kind, const char *text);
