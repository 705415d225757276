/*
 * Joins the hotkeys of a window to what can press them: the keyboard, the remote control and
 * buttons of the program itself. Each way makes a hotkey_find, which looks the key up in the
 * shared file_ when it is run, and find() makes the action of it. A press that waits therefore
 * meets the keys as they are by then, even after a set(). end() takes listener and remote buttons
 * away when the window is destroyed or the table is, whichever comes first.
 */
#include "hotkeys/hotkey_table.h"

#include "commands/activity.h"
#include "dialog/widget_class.h"
#include "hotkeys/hotkey_translate.h"
#include "hotkeys/signal_hotkey_run.h"
#include "platform/gui_call.h"
#include "remote/kvn_remote_ctrl.h"
#include "script/signal_call.h"

#include <algorithm>
#include <utility>

namespace
{

template <class Wanted>
hotkey_action find(const std::shared_ptr<hotkey_file> &file, const Wanted &is_wanted)
{
    const auto key = std::ranges::find_if(file->keys, is_wanted);
    if (key == file->keys.end())
        return {};
    // Parsed at the first press and kept with the key until set() replaces the list. A null
    // program is tried again at the next press.
    if (!key->program)
        key->program = signal_hotkey_parse_str(key->button_text.c_str(),
                                               convert_hotkey_gen_str(key->command, file->app));
    const auto commands = key->program ? signal_hotkey_get_cmds(*key->program) : std::vector<hotkey_cmd>();
    // A lone signal that steers is sent directly; anything else goes to
    // signal_hotkey_thread_start(). The captures are copies, as `commands` ends with this call.
    if (commands.size() == 1 && commands[0].typ == CMD_SIGNAL && hotkey_steers(commands[0].command))
        return {[signal = commands[0].command, message = commands[0].argument] {
                    kvn_script_signal_send(signal.c_str(), message.empty() ? nullptr : message.c_str());
                },
                true};
    return {[program = key->program] { signal_hotkey_thread_start(program); }};
}

hotkey_find by_key(const std::shared_ptr<hotkey_file> &file, unsigned value, unsigned state)
{
    return [=] {
        return find(file,
                    [=](const hotkey_key &one) { return one.key_value == value && one.state == state; });
    };
}

// For what presses one without its key, which several may not have.
hotkey_find the_same(const std::shared_ptr<hotkey_file> &file, const hotkey_key &key)
{
    // Holds a copy of the key, since set() may replace the list under a waiting press. Such a
    // press then finds an equal key in the new list, or none.
    return [file, key] {
        return find(file, [&key](const hotkey_key &one) {
            return one.key_value == key.key_value && one.state == key.state && one.command == key.command &&
                   one.remote_id == key.remote_id;
        });
    };
}

} // namespace

hotkey_table::hotkey_table(GtkWidget *window)
    : window_(window),
      file_(std::make_shared<hotkey_file>()),
      listener_(hotkey_listen(
          window, [file = file_](unsigned value, unsigned state) { return by_key(file, value, state)(); })),
      destroyed_(on_signal(window, "destroy", [this] { end(); }))
{
}

hotkey_table::~hotkey_table() { end(); }

void hotkey_table::end()
{
    // Zero means that this has run already: once the window is destroyed, the destructor must not
    // touch window_ again.
    const gulong destroyed = std::exchange(destroyed_, 0);
    if (destroyed == 0)
        return;
    set({});
    hotkey_unlisten(window_, listener_);
    g_signal_handler_disconnect(window_, destroyed);
}

bool hotkey_table::load(const char *path)
{
    std::optional<hotkey_file> file = hotkey_read_file(path);
    if (file)
        set(std::move(*file));
    return file.has_value();
}

void hotkey_table::set(hotkey_file file)
{
    // The old buttons go first, as they belong to the old list. The new list is moved into the
    // shared object, because the listener and waiting presses hold that object.
    kvn_remote_ctrl_rem_obj_all(this);
    *file_ = std::move(file);
    for (const hotkey_key &key : file_->keys) {
        if (key.remote_id.empty())
            continue;
        remote_ctrl_obj object;
        object.id = key.remote_id;
        object.kind = REMOTE_BUTTON;
        object.object = this;
        object.set = [window = window_, press = the_same(file_, key)](int code, const char *) -> std::string {
            if (code != REMOTE_SET_CLICK)
                return "ERROR \"no button\"";
            if (activities() & ACTIVE_HOTKEY)
                return "ERROR \"not active\" " + std::to_string(REMOTE_NOT_SET) + ";";
            // Not at once: a window that the key opens would keep the peer waiting.
            gui_post(unless_gone(window, [window, press] { hotkey_dispatch(window, press); }));
            return {};
        };
        kvn_remote_ctrl_add_obj(std::move(object));
    }
}

void hotkey_table::press(const hotkey_key &key) { hotkey_dispatch(window_, the_same(file_, key)); }
