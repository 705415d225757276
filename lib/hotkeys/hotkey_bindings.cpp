/*
 * Turns keys and MIDI events into presses of the buttons that the active view binds to them. One
 * table in memory serves both directions: from the name of an event to a button, and from the id
 * of a button to its labels. Either kind of event goes through find(), whose action is started by
 * the dispatcher and not here. A learning callback gets MIDI presses before that.
 */
#include "hotkeys/hotkey_bindings.h"

#include "config/kvn_env.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "hotkeys/hotkey_dispatch.h"
#include "hotkeys/hotkey_keys.h"
#include "script-widgets/scr_binding.h"
#include "script/script_module.h"
#include "script/signal_command.h"

#include <chrono>
#include <map>
#include <utility>

namespace
{

hotkey_db bindings;
std::function<void(const midi_message &message)> learn_midi;

hotkey_action find(const std::string &name)
{
    const hotkey_db_entry *entry = name.empty() ? nullptr : hotkey_db_find(bindings, name);
    if (!entry)
        return {};
    // Holds copies of the id and the label, because the entry belongs to a table that a reload
    // replaces.
    const auto press = [id = entry->id, pressed = hotkey_labels_text({entry->key_label, entry->midi_label})] {
        if (!kvn_script_remote_id_call(id.c_str()))
            hotkey_tell(clv_strdup_printf(lang_get_string_fmt("hotkey", "%s: its button cannot be used now"),
                                          pressed.c_str())
                            .c_str());
    };
    GtkWidget *const button = kvn_script_remote_id_get(entry->id.c_str());
    // Without such a button the press is still returned, so that starting it can tell the user; it
    // just does not steer.
    return {press, button && hotkey_steers(scr_binding_get(button).signal)};
}

// Pedals and faders send all values on their way, a thousand a second, and often two of them at once. The way
// up is one press; the way down lets go, also where it does not end at 0.
bool goes_on(const std::string &control, int value)
{
    using clock = std::chrono::steady_clock;
    struct heard {
        int value = 0;
        clock::time_point at;
    };
    static std::map<std::string, heard> last;
    const heard now{value, clock::now()}, before = std::exchange(last[control], now);
    // If 0, 40, 90 and 60 come within 250 ms, 40 is the press: 90 follows too soon, and 60 falls.
    // A rise to 120 after 300 ms of rest is a press again.
    return value < before.value || (before.value > 0 && now.at - before.at < std::chrono::milliseconds(250));
}

} // namespace

void hotkey_db_init(GtkWidget *window)
{
    hotkey_db_load();
    hotkey_listen(window, [](unsigned value, unsigned state) {
        return find(hotkey_db_key_name(static_cast<int>(value), state));
    });
    kvn_script_signal_follow(window, {{"signal-kvn-load-user-view", hotkey_db_load}});
    kvn_script_remote_id_keys = [](const std::string &id) {
        return hotkey_labels_text(hotkey_db_get_label(bindings, id));
    };
}

void hotkey_db_load()
{
    const std::string path = kvn_env_check_view_file("scripte-src", "kvn-hotkey-db.kvn-cfg");
    // A missing or unreadable file empties the table, so that keys of the view before do not stay
    // in force.
    bindings = path.empty() ? hotkey_db() : hotkey_db_read(path.c_str()).value_or(hotkey_db());
    for (hotkey_db_entry &entry : bindings)
        if (unsigned value, state;
            entry.key_label.empty() && sscanf(entry.name.c_str(), "key-todo-%8x-%8x", &value, &state) == 2)
            entry.key_label = hotkey_gen_key_label(state, value);
}

bool hotkey_db_midi_event(const midi_message &message)
{
    const std::string name = hotkey_db_midi_name(message);
    // Comes before the test for a press, because goes_on has to record falling values and zeros,
    // too; otherwise the next rise would be compared with an old value.
    const bool is_same_press = (message.status & 0xF0) == 0xB0 && goes_on(name, message.data2);
    if (is_same_press || !midi_is_press(message))
        return false;
    if (learn_midi) {
        learn_midi(message);
        return true;
    }
    // The name is captured by value, as the dispatcher may keep the function and look the button
    // up again later.
    return hotkey_dispatch(nullptr, [name] { return find(name); });
}

void hotkey_db_set_midi_callback(std::function<void(const midi_message &message)> learn)
{
    learn_midi = std::move(learn);
}
