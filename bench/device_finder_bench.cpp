/*
 * Measures how long a search takes when every address connects and then says nothing. One
 * listening socket stands for the whole range, and nobody accepts from it, so each client waits
 * until its own time limit ends. Both searches get the port from that socket.
 */
#include "platform/descriptor.h"
#include "platform/gui_call.h"
#include "platform/process.h"
#include "scanner/device_finder.h"
#include "temp_folder.h"

#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <glib.h>
#include <sys/socket.h>

// A search for scanners through 254 addresses that accept a call and never answer, beside curl, which asks
// them with the same patience and as many at once as it can.

namespace
{

class silent_network
{
public:
    silent_network()
    {
        // The zeroed address means every local address, and port 0 lets the system choose a free
        // one, which getsockname reads back.
        sockaddr_in here{};
        here.sin_family = AF_INET;
        socklen_t size = sizeof here;
        bind(listener_.fd, reinterpret_cast<sockaddr *>(&here), size); // all of 127.0.0.0/8
        // The kernel completes connections by itself while this queue has room.
        listen(listener_.fd, 4096);
        getsockname(listener_.fd, reinterpret_cast<sockaddr *>(&here), &size);
        port = std::to_string(ntohs(here.sin_port));
    }
    std::string port;

private:
    descriptor listener_{socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)};
};

void search_with_finder(benchmark::State &state)
{
    gui_call_begin();
    const silent_network network;
    const temp_folder folder;
    device_finder finder(folder.path(), folder / "undo", [] {});
    for (auto _ : state) {
        finder.search({ip_range_get_ip_entry("127.0.0.1-254", network.port)}, true);
        // TRUE sleeps until an event is ready, so waiting does not spin.
        while (finder.is_searching())
            g_main_context_iteration(nullptr, TRUE);
    }
}

void search_with_curl(benchmark::State &state)
{
    const silent_network network;
    for (auto _ : state)
        process_run({"curl", "--silent", "--parallel", "--parallel-max", "300", "--connect-timeout", "1",
                     "--max-time", "3", "http://127.0.0.[1-254]:" + network.port + "/cgi/drxinfo"});
}

} // namespace

// The time passes in waiting, so the wall clock counts.
BENCHMARK(search_with_finder)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(1);
BENCHMARK(search_with_curl)->Unit(benchmark::kSecond)->UseRealTime()->Iterations(1);
