#include "script/script_record.h"

#include "config/global_prop.h"
#include "dialog/clv_ask.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"
#include "platform/replace_file.h"
#include "script/script_signal.h"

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
        recorded.push_back(std::move(line) + ";\n");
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
    const char *message = call.message ? call.message : "";
    if (clv_str_same(message, "on") || strcmp(message, "1") == 0) {
        recorded.clear();
        kvn_script_signal_set_record(true);
    } else if (clv_str_same(message, "off") || strcmp(message, "0") == 0) {
        kvn_script_signal_set_record(false);
        const std::string text = " " + program_of(std::exchange(recorded, {}));
        if (text.size() > 1)
            kvn_script_signal_send(
                {.name = "signal-hotkey-edit", .message = text.c_str(), .owner = call.handler_owner});
    }
    return 0;
}

int record_repeat(const script_signal_call &)
{
    if (is_on) {
        kvn_script_signal_set_sensitive(nullptr, "signal-script-record-repeat", false);
        add_line("repeat");
    }
    return 0;
}

int record_catch(const script_signal_call &)
{
    if (is_on) {
        kvn_script_signal_set_sensitive(nullptr, "signal-script-record-repeat", false);
        kvn_script_signal_set_sensitive(nullptr, "signal-script-record-catch", false);
        add_line("catch");
    }
    return 0;
}

int record_save(const script_signal_call &call)
{
    if (recorded.empty())
        return 0;
    const std::string path =
        file_sel_write(call.sender, lang_get_string("hotkey", "Select kvn signal file"), nullptr, nullptr,
                       {{"Korvane signal script (*.kvn-signal-script)", "*.kvn-signal-script"}});
    if (path.empty())
        return 0;
    if (replace_file(path.c_str(), program_of(recorded)) != REPLACE_OK) {
        clv_status_msg(call.sender, icon_get("dlg_error"), (path + "\n" + strerror(errno)).c_str());
        return 1;
    }
    return 0;
}

int command(const script_signal_call &call)
{
    const std::string message = call.message ? call.message : "";
    if (message == "record-catch")
        return record_catch(call);
    if (message == "record-try")
        add_line("try");
    return 0;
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
    std::string line = "signal";
    lex_write_strh(line, name);
    if (message)
        lex_write_strh(line, message);
    add_line(line);
}

void kvn_script_signal_record_add_command(const char *text) { add_line(text); }

const std::vector<std::string> &kvn_script_signal_record_list() { return recorded; }

void script_record_init()
{
    const auto add = [](const char *name, kvn_script_signal_func handler) {
        kvn_script_signal_add(nullptr, nullptr, nullptr, name, std::move(handler));
    };
    add("signal-script-record", record);
    add("signal-script-record-save", record_save);
    add("signal-script-record-repeat", record_repeat);
    add("signal-script-record-catch", record_catch);
    kvn_script_signal_set_sensitive(nullptr, "signal-script-record-repeat", false);
    kvn_script_signal_set_sensitive(nullptr, "signal-script-record-catch", false);
    add("signal-cmd", command);
    for (const char *id : {"01", "02", "03", "04", "05"})
        add((std::string("signal-workspace-change-") + id).c_str(),
            [id](const script_signal_call &) { return change_workspace(id, "signal-workspace-load"); });
    for (const char *what : {"load", "save"})
        add((std::string("signal-workspace-") + what + "-with-name").c_str(),
            [then = std::string("signal-workspace-") + what](const script_signal_call &call) {
                std::string name;
                min_lex_split_msg_get_ext(call.message, '&', '=', {msg_request::str("name", name, "01")});
                return change_workspace(name.c_str(), then.c_str());
            });
}
