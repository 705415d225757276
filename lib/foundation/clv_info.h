#pragma once

#include <functional>

// How the library tells the user what went wrong.

enum clv_info_kind { CLV_INFO_NOTE = 1, CLV_INFO_WARNING = 2, CLV_INFO_ERROR = 3 };

// Reports a message that no caller waits for. The program shows it in a window once it has one; until
// then it goes to the log. The function is set at start-up, before other threads report.
using clv_info_msg_cb = std::function<int(int kind, const char *text)>;
void clv_info_set_internal_msg_cb(clv_info_msg_cb show); // none: back to the log
int clv_info_msg(int kind, const char *text);
