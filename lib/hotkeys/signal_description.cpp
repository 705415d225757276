/*
 * Reads descriptions of signals from a configuration file into plain structs and writes their
 * editable part back. Reading takes the groups under the root that have a name; writing opens the
 * file anew, finds each group by the signal's name and sets only flags, button text and tooltip.
 * The structs therefore hold no tie to the file between the two calls. Two further functions
 * supply the wording for a signal and for the commands of a hotkey program.
 */
#include "hotkeys/signal_description.h"

#include "config/cfg.h"
#include "config/kvn_cfg.h"
#include "foundation/lang.h"

namespace
{

signal_description read_signal(kvn_cfg_item &group)
{
    const auto number = [&](const char *id) { return kvn_cfg_id_get_int(group, id, 0); };
    const auto mask = [&](const char *id) { return kvn_cfg_id_get_uint(group, id, 0); };
    const auto text = [&](const char *id) { return kvn_cfg_id_get_str(group, id, ""); };
    signal_description signal;
    signal.name = group.name();
    signal.icon = text("icon");
    signal.app = number("app");
    signal.since_version = number("since_version");
    // Read as unsigned and kept in an int with the same bits: 0x80000000 turns into -2147483648.
    // Test bits in these fields, do not compare their size.
    signal.default_active = static_cast<int>(mask("default_active"));
    signal.active = static_cast<int>(mask("active"));
    signal.default_sensitive = number("default_sensitive");
    signal.typ = static_cast<int>(mask("typ"));
    signal.states = mask("states");
    signal.flags = mask("flags");
    signal.key = number("key");
    signal.modifier = number("modifier");
    // Without the entry both fields stay empty, which signal_button_text() and write_text() take
    // to mean that there is no text.
    if (const kvn_cfg_lang_text *button = kvn_cfg_id_get_lang(group, "button_text")) {
        signal.button_group = button->group;
        signal.button_text = button->text;
    }
    if (const kvn_cfg_lang_text *tooltip = kvn_cfg_id_get_lang(group, "tooltip_text")) {
        signal.tooltip_group = tooltip->group;
        signal.tooltip_text = tooltip->text;
    }
    signal.message_editable = number("message_editable");
    signal.messages = text("messages");
    signal.settings = text("settings");
    signal.layout = text("layout");
    signal.check = text("check");
    signal.translate = text("translate");
    return signal;
}

void write_text(kvn_cfg_item &group, const char *id, const char *context, const std::string &text_group,
                const std::string &text)
{
    // An empty text takes the entry out instead of storing an empty one. A text without a group
    // gets "kvn-signals".
    if (!text.empty())
        kvn_cfg_id_set_lang(group, id, {context, text_group.empty() ? "kvn-signals" : text_group, text});
    else if (kvn_cfg_search_item(group, id))
        kvn_cfg_unlink_item_by_id(group, id);
}

} // namespace

std::optional<std::vector<signal_description>> signal_descriptions_read(const char *path)
{
    const std::shared_ptr<kvn_cfg> cfg = kvn_cfg_read(path);
    // No value means the file could not be read; a file without named groups gives an empty vector
    // instead.
    if (!cfg)
        return {};
    std::vector<signal_description> signals;
    kvn_cfg_group_foreach(cfg->root, "", [&](kvn_cfg_item &group) {
        // A group without a name is left out, since the name is what leads back to it when
        // writing.
        if (!group.name().empty())
            signals.push_back(read_signal(group));
    });
    return signals;
}

int signal_descriptions_write(const std::vector<signal_description> &signals, const char *path)
{
    const std::shared_ptr<kvn_cfg> cfg = kvn_cfg_open(path, LOCK_MODE_NONE);
    if (!cfg)
        return CFG_NOT_OPENED;
    // A signal whose group is not in the file is passed over without an error, and no group is
    // created for it.
    for (const signal_description &signal : signals)
        if (kvn_cfg_item *group = cfg->root.child(signal.name)) {
            kvn_cfg_id_set_uint(*group, "flags", signal.flags);
            write_text(*group, "button_text", "button;", signal.button_group, signal.button_text);
            write_text(*group, "tooltip_text", "tooltip;", signal.tooltip_group, signal.tooltip_text);
        }
    // Everything is changed in memory first and written in one go, so failing to open the file
    // leaves it untouched.
    return kvn_cfg_write(*cfg);
}

std::string signal_button_text(const signal_description &signal)
{
    return signal.button_text.empty()
               ? signal.name
               : lang_get_string(signal.button_group.c_str(), signal.button_text.c_str());
}

// Gives null for each type not listed, signals among them, so test the result before using it as a
// text.
const char *hotkey_cmd_label(int typ)
{
    switch (typ) {
    case CMD_TRY: return lang_get_string("hotkey-cmd", "Try");
    case CMD_CATCH: return lang_get_string("hotkey-cmd", "Catch");
    case CMD_CATCH_BREAK: return lang_get_string("hotkey-cmd", "Break off");
    case CMD_REPEAT: return lang_get_string("hotkey-cmd", "Repeat");
    case CMD_UNTIL: return lang_get_string("hotkey-cmd", "Until");
    case CMD_PAUSE: return lang_get_string("hotkey-cmd", "Pause");
    case CMD_INTERUPTABLE: return lang_get_string("hotkey-cmd", "Hotkey Sequence Interuptable on/off");
    default: return nullptr;
    }
}
