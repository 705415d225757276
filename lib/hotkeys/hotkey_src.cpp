#include "hotkeys/hotkey_src.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/log.h"
#include "platform/replace_file.h"
#include "script/button_id.h"

#include <cstdlib>
#include <cstring>

namespace
{

// ---- reading ----

void read_element(kvn_cfg_item &group, hotkey_element &element)
{
    const auto text = [&](const char *id) { return kvn_cfg_id_get_str(group, id, ""); };
    const auto number = [&](const char *id) { return kvn_cfg_id_get_int(group, id, 0); };
    element.typ = number("typ");
    element.language_group = text("language_group");
    element.language_text = text("language_text");
    element.remote_id = text("remote_id");
    element.widget_name = text("widget_name");
    element.widget_str = text("widget_str");
    element.states = text("states");
    element.key_value = number("key_value");
    element.key_state = kvn_cfg_id_get_uint(group, "key_state", 0);
    element.key_label = text("key_label");
    element.midi = {number("midi_status"), number("midi_data1"), number("midi_data2")};
    if (element.remote_id.size() < 2)
        element.remote_id = kvn_script_gen_button_id("np");
}

hotkey_cmd read_command(kvn_cfg_item &group)
{
    return {kvn_cfg_id_get_int(group, "typ", 0), kvn_cfg_id_get_str(group, "cmd", ""),
            kvn_cfg_id_get_str(group, "msg", ""), kvn_cfg_id_get_str(group, "msg_translated", "")};
}

// Groups are named "page-3": what the focus of the one above them means.
int group_number(const kvn_cfg_item &group)
{
    const size_t dash = group.name().rfind('-');
    return dash == std::string::npos ? -1 : atoi(group.name().c_str() + dash + 1);
}

// ---- writing ----

class writer
{
public:
    std::string text;

    void line(const std::string &words) { text.append(indent_, ' ') += words + "\n"; }
    void begin(const std::string &name)
    {
        line("group \"" + name + "\" {");
        indent_ += 2;
    }
    void end(const std::string &name)
    {
        indent_ -= 2;
        line("}  /* group \"" + name + "\" */");
    }
    void number(const char *name, int value)
    {
        line(std::string("int    ") + name + " " + std::to_string(value));
    }
    void number_if(const char *name, int value)
    {
        if (value != 0)
            number(name, value);
    }
    void str(const char *name, const std::string &value)
    {
        std::string quoted;
        lex_write_strh(quoted, value);
        line(std::string("string ") + name + quoted);
    }
    void str_if(const char *name, const std::string &value)
    {
        if (!value.empty())
            str(name, value);
    }

private:
    size_t indent_ = 0;
};

void write_element(writer &out, const hotkey_element &element)
{
    out.number("typ", element.typ);
    out.str("language_group", element.language_group);
    out.str("language_text", element.language_text);
    if (element.key_state != 0)
        out.line("uint   key_state " + std::to_string(element.key_state));
    out.number_if("key_value", element.key_value);
    out.number_if("midi_status", element.midi.status);
    out.number_if("midi_data1", element.midi.data1);
    out.number_if("midi_data2", element.midi.data2);
    out.str_if("remote_id", element.remote_id);
    out.str_if("widget_name", element.widget_name);
    out.str_if("widget_str", element.widget_str);
    out.str_if("states", element.states);
    if (element.key_value != 0)
        out.str("key_label", element.key_label);
    if (element.midi.status != 0)
        out.str("midi_label", midi_gen_label(element.midi));
}

void write_commands(writer &out, const std::vector<hotkey_cmd> &commands)
{
    if (commands.empty())
        return;
    out.begin("cmd-list");
    int number = 0;
    for (const hotkey_cmd &command : commands) {
        const std::string name = "cmd-" + std::to_string(++number);
        out.begin(name);
        out.number("typ", command.typ);
        out.str_if("cmd", command.command);
        out.str_if("msg", command.argument);
        out.str_if("msg_translated", command.msg_translated);
        out.end(name);
    }
    out.end("cmd-list");
}

} // namespace

std::optional<hotkey_src> clv_hotkey_list_load(const char *path)
{
    hotkey_src src;
    if (!clv_exists(path))
        return src;
    const std::shared_ptr<kvn_cfg> cfg = kvn_cfg_read(path);
    if (!cfg) {
        LogPrint(LOG_TIME, "%s: ERROR: Open file >%s<\n", __func__, path);
        return {};
    }
    const int page_focus = kvn_cfg_id_get_int(cfg->root, "user-view-src.page_focus", 0);
    kvn_cfg_group_foreach(cfg->root, "user-view-src", [&](kvn_cfg_item &page_group) {
        hotkey_page &page = src.pages.emplace_back();
        read_element(page_group, page);
        if (group_number(page_group) == page_focus)
            src.focus = static_cast<int>(src.pages.size()) - 1;
        const int key_focus = kvn_cfg_id_get_int(page_group, "key_focus", 0);
        kvn_cfg_group_foreach(page_group, "", [&](kvn_cfg_item &key_group) {
            hotkey_button &button = page.buttons.emplace_back();
            read_element(key_group, button);
            if (group_number(key_group) == key_focus)
                page.focus = static_cast<int>(page.buttons.size()) - 1;
            kvn_cfg_group_foreach(key_group, "", [&](kvn_cfg_item &list) {
                kvn_cfg_group_foreach(list, "", [&](kvn_cfg_item &command) {
                    button.commands.push_back(read_command(command));
                });
            });
        });
    });
    return src;
}

int clv_hotkey_list_save(const hotkey_src &src, const char *path)
{
    writer out;
    out.text = "/* do not edit */\nversion=0\n\n";
    out.begin("user-view-src");
    out.number("page_focus", src.focus + 1);
    int page_id = 0, key_id = 0;
    for (const hotkey_page &page : src.pages) {
        const std::string page_name = "page-" + std::to_string(++page_id);
        out.begin(page_name);
        write_element(out, page);
        out.number("key_focus", page.focus < 0 ? 0 : key_id + page.focus + 1);
        for (const hotkey_button &button : page.buttons) {
            const std::string key_name = "key-" + std::to_string(++key_id);
            out.begin(key_name);
            write_element(out, button);
            write_commands(out, button.commands);
            out.end(key_name);
        }
        out.end(page_name);
    }
    out.end("user-view-src");
    out.text += "/* EOF */\n";
    const replace_result result = replace_file(path, out.text);
    if (result != REPLACE_OK)
        LogPrint(LOG_TIME, "%s: ERROR: Open file >%s< %s\n", __func__, path, strerror(errno));
    return result;
}
