/*
 * Follows a MIDI pedal as it is plugged in, chosen, unplugged, plugged in again, saved and loaded.
 * The functions of RtMidi are defined here instead of taken from the library, and their ports are
 * a list that plug() replaces under a mutex. An opened port gets a thread that sends messages
 * without a pause. The test needs its order: the server file and the ports come before the monitor
 * starts, and the second half reads the file saved by the first.
 */
#include "hotkeys/midi_devices.h"

#include "hotkeys/clv_midi_select.h"
#include "temp_folder.h"

#include <atomic>
#include <gmock/gmock.h>
#include <mutex>
#include <rtmidi_c.h>
#include <thread>
#include <unistd.h>

using testing::ElementsAre;

// ---- the library's calls, with ports that come and go ----

namespace
{

std::mutex mutex;
std::vector<std::string> ports;
bool refuses = false;

struct call {
    RtMidiCCallback callback;
};
// The fakes cast between a pointer to the wrapper and one to the whole input, so wrapper must stay
// the first member. The thread comes last and so is destroyed first, which joins it while the
// other members still exist.
struct input {
    RtMidiWrapper wrapper = {};
    call *to = nullptr;
    std::jthread device; // sends without a pause until the port is closed, which waits for it
};
// Counted in one thread and read in another, hence atomic.
std::atomic<int> sent = 0, opened = 0;

void plug(std::vector<std::string> now)
{
    std::lock_guard lock(mutex);
    ports = std::move(now);
}

} // namespace

extern "C" {

int rtmidi_get_compiled_api(RtMidiApi *apis, unsigned)
{
    apis[0] = RTMIDI_API_LINUX_ALSA; // which this machine has not
    apis[1] = RTMIDI_API_UNIX_JACK;
    return 2;
}

// Serves inputs and outputs alike. A device for ALSA gets a null ptr, so the code under test has
// to go on to JACK.
RtMidiInPtr rtmidi_in_create(RtMidiApi api, const char *, unsigned)
{
    auto *one = new input;
    one->wrapper.msg = reinterpret_cast<const char *>(1); // must not be read
    one->wrapper.ptr = api == RTMIDI_API_UNIX_JACK ? one : nullptr;
    return &one->wrapper;
}
RtMidiOutPtr rtmidi_out_create(RtMidiApi api, const char *name) { return rtmidi_in_create(api, name, 0); }
void rtmidi_in_free(RtMidiInPtr device)
{
    if (auto *to = static_cast<call *>(device->data)) { // as the library does, while the device still sends
        to->callback = nullptr;
        delete to;
    }
    delete reinterpret_cast<input *>(device);
}
void rtmidi_out_free(RtMidiOutPtr device) { rtmidi_in_free(device); }

unsigned rtmidi_get_port_count(RtMidiPtr)
{
    std::lock_guard lock(mutex);
    return static_cast<unsigned>(ports.size());
}

int rtmidi_get_port_name(RtMidiPtr, unsigned number, char *name, int *size)
{
    // A port may go between the count and this call, so the number is checked again under the
    // lock. An old number gives -1.
    std::lock_guard lock(mutex);
    return number < ports.size() ? snprintf(name, static_cast<size_t>(*size), "%s", ports[number].c_str())
                                 : -1;
}

void rtmidi_in_set_callback(RtMidiInPtr device, RtMidiCCallback callback, void *)
{
    // The same object twice: rtmidi_in_free finds it through data, the sending thread through to.
    // It has to be set before the port is opened, because the thread uses it at once.
    device->data = reinterpret_cast<input *>(device)->to = new call{callback};
}

void rtmidi_open_port(RtMidiPtr device, unsigned, const char *)
{
    auto *one = reinterpret_cast<input *>(device);
    if (refuses) {
        device->ok = false;
        return;
    }
    ++opened;
    one->device = std::jthread([one](const std::stop_token &stop) {
        // The last byte changes between 0 and 0x7f, so no message equals the one before.
        for (unsigned char value = 0; !stop.stop_requested(); value ^= 0x7f, ++sent) {
            const unsigned char message[] = {0xb0, 0x40, value};
            one->to->callback(0, message, sizeof message, nullptr);
        }
    });
}
}

namespace
{

// The result points into the vector, which the caller has to keep.
const midi_device *find(const std::vector<midi_device> &devices, const char *name)
{
    for (const midi_device &device : devices)
        if (device.name == name)
            return &device;
    return nullptr;
}

void wait_for_open(bool open)
{
    // 6000 rounds of 10 ms give it about a minute. The list is fetched anew in each round, as it
    // changes meanwhile.
    for (int i = 0; i < 6000; ++i) {
        const auto devices = midi_devices_get();
        const midi_device *pedal = find(devices, "Pedal v1.5");
        if (pedal && pedal->open == open)
            return;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    ADD_FAILURE() << "not " << (open ? "opened" : "closed");
}

} // namespace

TEST(midi_devices, are_opened_whenever_they_are_there)
{
    const temp_folder folder;
    // With the process number in the name, test runs at the same time do not share a server file.
    // The variable set below must have the same name as the file.
    const std::string file = folder / "devices", name = "test" + std::to_string(getpid()),
                      server = "/dev/shm/jack_" + name + "_" + std::to_string(getuid()) + "_0";
    setenv("JACK_DEFAULT_SERVER", name.c_str(), 1);
    std::ofstream(server).put(' '); // JACK runs
    plug({"Pedal v1.5 20:0", "system:midi_capture_1", "Keys MIDI 2 24:1"});
    int heard = 0;
    midi_monitor_init([&](const midi_message &message) {
        ++heard;
        EXPECT_EQ(message.data1, 0x40);
    });
    while (midi_devices_get().size() < 3)
        std::this_thread::yield();
    std::vector<std::string> names;
    for (const midi_device &device : midi_devices_get())
        names.push_back(device.name);
    // The numbers at the end are cut off, "Pedal v1.5 20:0" to "Pedal v1.5", but the 2 of "Keys
    // MIDI 2" stays.
    EXPECT_THAT(names, ElementsAre("Pedal v1.5", "system:midi_capture_1", "Keys MIDI 2"));

    midi_devices_set_selected("Pedal v1.5", true);
    wait_for_open(true);
    while (heard < 100) // the windows stay alive in a flood
        g_main_context_iteration(nullptr, FALSE);
    plug({});
    wait_for_open(false);
    // The pedal comes back with another number, so it must be known by its name. One opening for
    // each time it was plugged in makes two.
    plug({"Pedal v1.5 28:0"});
    wait_for_open(true);
    EXPECT_EQ(opened, 2);
    ASSERT_EQ(midi_devices_save_file(file.c_str()), 0);
    midi_monitor_deinit();
    // After the end of the monitor no thread may send, so the count has to stand still.
    const int last = sent;
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(sent, last);
    EXPECT_TRUE(midi_devices_get().empty());

    // The choice is kept, for devices that are not there, too.
    plug({});
    midi_monitor_init({});
    ASSERT_EQ(midi_devices_load_file(file.c_str()), 0);
    const auto kept = midi_devices_get();
    const midi_device *pedal = find(kept, "Pedal v1.5");
    ASSERT_TRUE(pedal);
    EXPECT_TRUE(pedal->selected);
    // A device that is known but not there has port -1. The two that were not selected are kept as
    // well, which makes three.
    EXPECT_EQ(pedal->port, -1);
    EXPECT_EQ(kept.size(), 3u);

    GtkWidget *dialog = clv_midi_select_new();
    gtk_widget_show_all(dialog);
    gtk_widget_destroy(dialog);
    midi_monitor_deinit();
    // This lies outside the temporary folder, which does not remove it.
    std::filesystem::remove(server);
}
