#include "script/script_record.h"

#include "config/global_prop.h"
#include "dialog/clv_ask.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/min_lex.h"
#include "platform/replace_file.h"
#include "script/hotkey_cmd_list.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <strings.h>
#include <utility>

// ---- recording ----

namespace
{

bool is_on = false;
std::vector<std::string> recorded;

void add_line(std::string line)
{
    if (is_on)
        recorded.push_back(std::move(line) + "\n");
}

std::string program_of(const std::vector<std::string> &lines)
{
    std::string text;
    for (const std::string &line : lines)
        text += line;
    return text;
}

int record(const script_signal_call &call)
{
    constexpr std::array OFF{"0", "off", "state=off"};
    const std::string_view message = call.message ? call.message : "";
    if (script_signal_check_on_off(call.message)) {
        recorded.clear();
        kvn_script_signal_set_record(true);
    } else if (std::ranges::any_of(OFF, [&](const char *off) { return clv_str_same(message, off); })) {
        kvn_script_signal_set_record(false);
        std::vector<std::string> lines = std::exchange(recorded, {});
        const std::string text = " " + program_of(lines);
        if (text.size() > 1 &&
            kvn_script_signal_send(
                {.name = "signal-hotkey-edit", .message = text.c_str(), .owner = call.handler_owner}) != 0)
            recorded = std::move(lines); // while a scan runs nobody edits: it waits for the next "off"
    } else {
        return signal_fails("its message is \"on\" or \"off\"");
    }
    return 0;
}

void record_repeat()
{
    if (is_on) {
        kvn_script_signal_set_sensitive(nullptr, "signal-script-record-repeat", false);
        add_line("repeat;");
    }
}

void record_catch()
{
    if (is_on) {
        kvn_script_signal_set_sensitive(nullptr, "signal-script-record-repeat", false);
        kvn_script_signal_set_sensitive(nullptr, "signal-script-record-catch", false);
        add_line("catch;");
    }
}

int record_save(const script_signal_call &call)
{
    if (recorded.empty())
        return 0;
    const std::string path = file_sel_write(
        call.sender, lang_get_string("hotkey", "Select kvn signal file"), nullptr, nullptr,
        {{lang_get_string("hotkey", "Korvane signal script (*.kvn-signal-script)"), "*.kvn-signal-script"}});
    if (path.empty())
        return 0;
    if (replace_file(path.c_str(), program_of(recorded)) != REPLACE_OK) {
        clv_status_msg(call.sender, icon_get("dlg_error"), (path + "\n" + strerror(errno)).c_str());
        return 1;
    }
    return 0;
}

void command(const script_signal_call &call)
{
    const std::string message = call.message ? call.message : "";
    if (message == "record-catch")
        record_catch();
    if (message == "record-try")
        add_line("try;");
}

int change_workspace(const char *id, const char *then)
{
    global_set_workspace(id);
    return kvn_script_signal_send(then);
}

} // namespace

void kvn_script_signal_set_record(bool on)
{
    if (on == is_on)
        return;
    is_on = on;
    kvn_script_signal_update_sensitive();
    for (const char *name : {"signal-script-settings-record", "signal-script-settings-record-save",
                             "signal-script-settings-record-restore", "signal-script-record-repeat",
                             "signal-script-record-catch"})
        kvn_script_signal_set_sensitive(nullptr, name, on);
}

bool kvn_script_signal_get_record() { return is_on; }

void kvn_script_signal_record_add(const char *name, const char *message)
{
    add_line(hotkey_cmd_print({CMD_SIGNAL, name, message ? message : ""}));
}

void kvn_script_signal_record_add_command(const char *text) { add_line(std::string(text) + ";"); }

const std::vector<std::string> &kvn_script_signal_record_list() { return recorded; }

void script_record_init()
{
    const auto change_to = [](const char *id) {
        return [id] { return change_workspace(id, "signal-workspace-load"); };
    };
    const auto change_and = [](const char *then) {
        return [then](const script_signal_call &call) {
            std::string name;
            call.read({msg_request::str("name", name, "01")});
            return change_workspace(name.c_str(), then);
        };
    };
    kvn_script_signal_follow(nullptr,
                             {{"signal-script-record", record},
                              {"signal-script-record-save", record_save},
                              {"signal-script-record-repeat", record_repeat},
                              {"signal-script-record-catch", record_catch},
                              {"signal-cmd", command},
                              {"signal-workspace-change-01", change_to("01")},
                              {"signal-workspace-change-02", change_to("02")},
                              {"signal-workspace-change-03", change_to("03")},
                              {"signal-workspace-change-04", change_to("04")},
                              {"signal-workspace-change-05", change_to("05")},
                              {"signal-workspace-load-with-name", change_and("signal-workspace-load")},
                              {"signal-workspace-save-with-name", change_and("signal-workspace-save")}});
    kvn_script_signal_set_sensitive(nullptr, "signal-script-record-repeat", false);
    kvn_script_signal_set_sensitive(nullptr, "signal-script-record-catch", false);
}
