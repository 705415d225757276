#include "hotkeys/hotkey_bindings.h"

#include "config/kvn_env.h"
#include "hotkeys/hotkey_dispatch.h"
#include "script/script_module.h"
#include "script/signal_command.h"

#include <chrono>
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
    return [id = entry->id] { kvn_script_remote_id_call(id.c_str()); };
}

// A fader that moves sends a thousand values a second: all of them are one press.
bool goes_on(const std::string &name)
{
    using clock = std::chrono::steady_clock;
    static std::string last;
    static clock::time_point at;
    const clock::time_point before = std::exchange(at, clock::now());
    return std::exchange(last, name) == name && at - before < std::chrono::milliseconds(250);
}

} // namespace

void hotkey_db_init(GtkWidget *window)
{
    hotkey_db_load();
    hotkey_listen(window, [](unsigned value, unsigned state) {
        return find(hotkey_db_key_name(static_cast<int>(value), state));
    });
    kvn_script_signal_listen(window, {{"signal-kvn-load-user-view", hotkey_db_load}});
}

void hotkey_db_load()
{
    const std::string path = kvn_env_check_view_file("scripte-src", "kvn-hotkey-db.kvn-cfg");
    bindings = path.empty() ? hotkey_db() : hotkey_db_read(path.c_str()).value_or(hotkey_db());
}

const hotkey_db &hotkey_db_get() { return bindings; }

bool hotkey_db_midi_event(const midi_message &message)
{
    const std::string name = hotkey_db_midi_name(message);
    if (!midi_is_press(message)) {
        goes_on(""); // let go: the next one is another press
        return false;
    }
    if (learn_midi) {
        learn_midi(message);
        return true;
    }
    if ((message.status & 0xF0) == 0xB0 && goes_on(name))
        return false;
    return hotkey_dispatch(nullptr, [name] { return find(name); });
}

void hotkey_db_set_midi_callback(std::function<void(const midi_message &message)> learn)
{
    learn_midi = std::move(learn);
}
