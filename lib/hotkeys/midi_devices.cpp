#include "hotkeys/midi_devices.h"

#include "config/cfg.h"
#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "platform/gui_call.h"

#include <algorithm>
#include <condition_variable>
#include <cstdlib>
#include <map>
#include <memory>
#include <mutex>
#include <rtmidi_c.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace
{

constexpr size_t MOST_DEVICES = 64, LONGEST_NAME = 63, MOST_WAITING = 256;

// ---- what devices send ----

// Filled by the threads of the devices, which never wait, and emptied by the GUI thread.
class midi_queue
{
public:
    std::function<void(const midi_message &message)> heard; // GUI thread

    void add(const midi_message &message)
    {
        std::lock_guard lock(mutex_);
        // Of a fader that moves, only the last value counts: several of them leave room for a pedal.
        const auto before = std::find_if(waiting_.rbegin(), waiting_.rend(), [&](const midi_message &one) {
            return one.status == message.status && one.data1 == message.data1;
        });
        if ((message.status & 0xF0) == 0xB0 && before != waiting_.rend() && before->data2 != 0 &&
            message.data2 != 0)
            before->data2 = message.data2;
        else if (waiting_.size() < (midi_is_press(message) ? MOST_WAITING : MOST_WAITING / 2))
            waiting_.push_back(message);
        if (!std::exchange(is_posted_, true))
            gui_post([this] { hand_over(); });
    }

private:
    std::mutex mutex_;
    std::vector<midi_message> waiting_;
    bool is_posted_ = false;

    void hand_over()
    {
        std::vector<midi_message> messages;
        {
            std::lock_guard lock(mutex_);
            messages.swap(waiting_);
            is_posted_ = false;
        }
        for (const midi_message &message : messages)
            if (const auto tell = heard) // a message may end it
                tell(message);
    }
};

midi_queue &queue()
{
    static auto *const one = new midi_queue; // what was posted may come after all else has ended
    return *one;
}

void receive(double, const unsigned char *message, size_t size, void *)
{
    if (size > 0 && message[0] < 0xF0) // a device's own data and clock press nothing
        queue().add({message[0], size > 1 ? message[1] : 0, size > 2 ? message[2] : 0});
}

// ---- the library's handles ----

struct handle_end {
    midi_direction direction;
    void operator()(RtMidiWrapper *handle) const
    {
        if (direction == MIDI_OUT)
            return rtmidi_out_free(handle);
        // The library would free what its thread calls receive() by before it ends that thread.
        void *const call = std::exchange(handle->data, nullptr);
        rtmidi_in_free(handle);
        operator delete(call);
    }
};
using midi_handle = std::unique_ptr<RtMidiWrapper, handle_end>;

// Where an interface is missing, each try writes lines of complaint to the program's output.
bool is_there(RtMidiApi api)
{
    if (api == RTMIDI_API_LINUX_ALSA)
        return clv_exists("/dev/snd/seq");
    if (api != RTMIDI_API_UNIX_JACK)
        return false;
    // Its server listens there, of whichever version, and alone or for all users.
    const char *const named = getenv("JACK_DEFAULT_SERVER");
    const std::string server = named && *named ? named : "default", user = std::to_string(getuid());
    return clv_exists(("/dev/shm/jack_" + server + "_" + user + "_0").c_str()) ||
           clv_exists(("/dev/shm/jack_" + server + "_0").c_str()) ||
           clv_exists(("/dev/shm/jack-" + user + "/" + server).c_str());
}

// The first interface that works: a machine may have JACK and no ALSA sequencer. Null: none does. A handle
// that failed has no `ptr`, and its `msg` must not be read.
midi_handle handle_new(midi_direction direction, const char *client)
{
    RtMidiApi apis[RTMIDI_API_NUM] = {};
    const int count = rtmidi_get_compiled_api(apis, RTMIDI_API_NUM);
    for (int i = 0; i < count; ++i) {
        if (!is_there(apis[i]))
            continue;
        midi_handle handle(direction == MIDI_IN ? rtmidi_in_create(apis[i], client, 3)
                                                : rtmidi_out_create(apis[i], client),
                           handle_end{direction});
        if (handle && handle->ptr)
            return handle;
    }
    return {nullptr, handle_end{direction}};
}

struct midi_port {
    std::string name, full_name;
    int number;
};

// ALSA ends a name with " 20:0", others with " 1".
std::string device_name(const std::string &port)
{
    size_t end = port.find_last_not_of("0123456789");
    if (end != std::string::npos && port[end] == ':' && end + 1 < port.size())
        end = port.find_last_not_of("0123456789", end - 1);
    const bool has_number = end != std::string::npos && end > 0 && port[end] == ' ' &&
                            end + 1 < port.size() && port[end + 1] != ':';
    return clv_str_valid((has_number ? port.substr(0, end) : port).substr(0, LONGEST_NAME));
}

std::vector<midi_port> ports_of(RtMidiWrapper *handle)
{
    std::vector<midi_port> ports;
    const unsigned count = handle ? rtmidi_get_port_count(handle) : 0;
    for (unsigned i = 0; i < count; ++i) {
        char name[256] = "";
        int size = sizeof name;
        if (rtmidi_get_port_name(handle, i, name, &size) >= 0 && *name)
            ports.push_back({device_name(name), name, static_cast<int>(i)});
    }
    return ports;
}

// ---- the devices ----

using device_list = std::vector<midi_device>;

device_list::iterator find(device_list &devices, const std::string &name)
{
    return std::find_if(devices.begin(), devices.end(),
                        [&](const midi_device &one) { return clv_str_same(one.name, name); });
}

midi_device *find_or_add(device_list &devices, const std::string &name)
{
    if (const auto known = find(devices, name); known != devices.end())
        return &*known;
    return devices.size() < MOST_DEVICES ? &devices.emplace_back(midi_device{.name = name}) : nullptr;
}

std::mutex mutex; // of the lists; the handles belong to the monitor's thread
std::condition_variable_any changed;
bool choice_changed = false;
device_list lists[2];

void update_list(midi_direction direction, const std::vector<midi_port> &ports)
{
    std::lock_guard lock(mutex);
    for (midi_device &device : lists[direction])
        device.port = -1;
    for (const midi_port &port : ports)
        if (midi_device *device = find_or_add(lists[direction], port.name); device && device->port < 0)
            device->port = port.number;
}

class midi_monitor
{
public:
    midi_monitor() : thread_([this](const std::stop_token &stop) { watch(stop); }) {}

private:
    struct open_input {
        std::string full_name; // another one: it was plugged in again
        midi_handle handle;
    };
    std::map<std::string, open_input> inputs_; // by the device's name
    std::jthread thread_;                      // the last member: it uses the others

    void watch(const std::stop_token &stop)
    {
        const char *const client = "midi-monitor";
        midi_handle in{nullptr, handle_end{MIDI_IN}}, out{nullptr, handle_end{MIDI_OUT}};
        while (!stop.stop_requested()) {
            // The sound system may start later than this program, or end before it.
            if (!is_there(RTMIDI_API_LINUX_ALSA) && !is_there(RTMIDI_API_UNIX_JACK))
                in.reset(), out.reset();
            else if (!in)
                in = handle_new(MIDI_IN, client), out = handle_new(MIDI_OUT, client);
            const std::vector<midi_port> ports = ports_of(in.get());
            update_list(MIDI_IN, ports);
            update_list(MIDI_OUT, ports_of(out.get()));
            open_chosen(ports);
            std::unique_lock lock(mutex);
            changed.wait_for(lock, stop, std::chrono::seconds(1), [] { return choice_changed; });
            choice_changed = false;
        }
        inputs_.clear(); // waits for the devices' threads, which wait for nobody
    }

    void open_chosen(const std::vector<midi_port> &ports)
    {
        std::map<std::string, midi_port> wanted;
        {
            std::lock_guard lock(mutex);
            for (const midi_device &device : lists[MIDI_IN])
                for (const midi_port &port : ports)
                    if (device.selected && device.port == port.number)
                        wanted.emplace(device.name, port);
        }
        std::erase_if(inputs_, [&](const auto &input) {
            const auto still = wanted.find(input.first);
            return still == wanted.end() || still->second.full_name != input.second.full_name;
        });
        for (const auto &[name, port] : wanted)
            if (!inputs_.contains(name))
                open(name, port);
        std::lock_guard lock(mutex);
        for (midi_device &device : lists[MIDI_IN])
            device.open = inputs_.contains(device.name);
    }

    void open(const std::string &name, const midi_port &port)
    {
        midi_handle handle = handle_new(MIDI_IN, name.c_str());
        if (!handle)
            return;
        rtmidi_in_set_callback(handle.get(), receive, nullptr);
        handle->ok = true; // only a failure sets it
        rtmidi_open_port(handle.get(), static_cast<unsigned>(port.number), name.c_str());
        if (handle->ok) // else it is tried again with the next look
            inputs_.emplace(name, open_input{port.full_name, std::move(handle)});
    }
};

std::unique_ptr<midi_monitor> monitor;

constexpr const char *GROUPS[] = {"midi-devices-in", "midi-devices-out"};

} // namespace

void midi_monitor_init(std::function<void(const midi_message &message)> heard)
{
    queue().heard = std::move(heard);
    if (!monitor)
        monitor = std::make_unique<midi_monitor>();
}

void midi_monitor_deinit()
{
    queue().heard = nullptr;
    monitor = nullptr;
    std::lock_guard lock(mutex);
    for (device_list &devices : lists)
        devices.clear();
}

std::vector<midi_device> midi_device_list_get(midi_direction direction)
{
    std::vector<midi_device> devices;
    const midi_handle handle = handle_new(direction, "midi-devices-list-get");
    for (const midi_port &port : ports_of(handle.get()))
        devices.push_back({port.name, port.number});
    return devices;
}

std::vector<midi_device> midi_devices_get(midi_direction direction)
{
    std::lock_guard lock(mutex);
    return lists[direction];
}

void midi_devices_set_selected(const std::string &name, bool selected, midi_direction direction)
{
    std::lock_guard lock(mutex);
    if (midi_device *device = find_or_add(lists[direction], name))
        device->selected = selected;
    choice_changed = true;
    changed.notify_all();
}

void midi_devices_remove(const std::string &name, midi_direction direction)
{
    std::lock_guard lock(mutex);
    if (const auto device = find(lists[direction], name); device != lists[direction].end())
        lists[direction].erase(device);
    choice_changed = true;
    changed.notify_all();
}

int midi_devices_load_file(const char *path)
{
    const std::shared_ptr<kvn_cfg> cfg = kvn_cfg_new(path, LOCK_MODE_NONE);
    if (!cfg || cfg->read_error != CFG_OK)
        return cfg ? cfg->read_error : CFG_NO_FILE;
    std::lock_guard lock(mutex);
    for (const midi_direction direction : {MIDI_IN, MIDI_OUT})
        kvn_cfg_group_foreach(cfg->root, GROUPS[direction], [&](kvn_cfg_item &group) {
            if (midi_device *device = find_or_add(lists[direction], group.name()))
                device->selected = kvn_cfg_id_get_int(group, "selected", 0) != 0;
        });
    choice_changed = true;
    changed.notify_all();
    return 0;
}

int midi_devices_save_file(const char *path)
{
    const std::shared_ptr<kvn_cfg> cfg = kvn_cfg_new(path, LOCK_MODE_NONE);
    if (!cfg)
        return CFG_NO_FILE;
    for (const midi_direction direction : {MIDI_IN, MIDI_OUT}) {
        kvn_cfg_item &group = *kvn_cfg_get_add_group(cfg->root, GROUPS[direction]);
        group.clear();
        for (const midi_device &device : midi_devices_get(direction)) // names hold points: they are no ids
            kvn_cfg_id_set_int(group.append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_GROUP, device.name)),
                               "selected", device.selected);
    }
    return kvn_cfg_write(*cfg);
}
