/*
 * Tries out scanners and other running programs from the console: a plain HTTP request, a scan, a
 * listener for events, a lookup by name and a command to another program. Each function is bound
 * to its command word in ROWS and makes its own request or connection, so the commands do not
 * depend on each other.
 */
#include "scanner_by_name.h"
#include "test_row.h"

#include "commands/app_running.h"
#include "config/kvn_env.h"
#include "foundation/clv_time.h"
#include "foundation/log.h"
#include "scanner/clv_events.h"
#include "scanner/drx_image.h"
#include "scanner/drx_req.h"

#include <curl/curl.h>
#include <memory>
#include <thread>

// Scanners, and other programs that run.

namespace
{

// libcurl calls this for each block of the answer. The data has no terminating zero, hence the
// explicit length. The full byte count must be returned, since libcurl takes any other number as
// an error and ends the transfer. Blocks stay separate so that the printout shows where the answer
// was split.
size_t receive(const char *data, size_t size, size_t count, void *pieces)
{
    static_cast<std::vector<std::string> *>(pieces)->emplace_back(data, size * count);
    return size * count;
}

// What a scanner interface on this machine says about itself, without our own client.
int main_curl(int, char **)
{
    const std::unique_ptr<CURL, void (*)(CURL *)> curl(curl_easy_init(), curl_easy_cleanup);
    puts("curl: entry");
    if (!curl) {
        puts("curl: error init curl");
        return 1;
    }
    std::vector<std::string> pieces;
    curl_easy_setopt(curl.get(), CURLOPT_URL, "http://127.0.0.1:8081/cgi/drxinfo");
    curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, receive);
    // libcurl keeps only the pointer, so pieces must live until curl_easy_perform has returned.
    curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, &pieces);
    curl_easy_setopt(curl.get(), CURLOPT_VERBOSE, 1L);
    const clv_time watch;
    const CURLcode result = curl_easy_perform(curl.get());
    const double time = clv_time_get_runtime_msec(watch);
    size_t bytes = 0;
    for (const std::string &piece : pieces)
        bytes += piece.size();
    // time is in milliseconds, so the quotient is multiplied by 1000 to get bytes per second: 5000
    // bytes in 2 ms give 2500 and then 2500000.
    fprintf(stderr, "curl runtime %lf bytes %zu  bps %ld\n", time, bytes,
            static_cast<long>(static_cast<double>(bytes) / time) * 1000);
    printf("curl exit %d:%s\n\n\n\n\n\n----------------------\n", result, curl_easy_strerror(result));
    for (const std::string &piece : pieces)
        printf("\nTEST%s", piece.c_str());
    puts("----------------------");
    return 0;
}

int main_scan_stop(int, char **)
{
    const auto req = drx_new_req();
    drx_set_host(*req, "127.0.0.1");
    drx_open(*req);
    drx_scan(*req);
    drx_close(*req);
    return 0;
}

int main_scanner(int, char **)
{
    // The search also rewrites the list of scanner names in that directory. An empty id means that
    // no scanner matched, and then nothing is printed.
    const kvn_scanner_cfg scanner = kvn_scanner_cfg_get_scanner(KVN_ENV.path_cfg_scanner, "DrxSim");
    if (!scanner.id.empty())
        kvn_scanner_cfg_fprint(scanner, stdout);
    return 0;
}

int main_send_to_kvn_signal(int argc, char **argv)
{
    if (argc > 1) {
        if (app_command_send("ClvKorvane", argv[1]) == -1)
            fputs("kvn-test: ERROR: Korvane does not run\n", stderr);
        printf("send signal >%s<\n", argv[1]);
    }
    return 0;
}

// The log tells how it went.
int main_events(int, char **)
{
    clv_events events;
    clv_events_start(events, "127.0.0.1:8081", nullptr);
    // Events can only arrive while the local object exists, so the function stays for a second
    // before it returns.
    std::this_thread::sleep_for(std::chrono::seconds(1));
    return 0;
}

constexpr test_row ROWS[] = {
    {"scanner", CONSOLE, main_scanner},
    {"scan-stop", CONSOLE, main_scan_stop},
    {"events", CONSOLE, main_events},
    {"curl", CONSOLE, main_curl},
    {"drx-script", CONSOLE, main_under_construction},
    {"drx-shell", CONSOLE, main_under_construction},
    {"send-to-kvn-signal", CONSOLE, main_send_to_kvn_signal},
};

} // namespace

int main_under_construction(int, char **argv)
{
    // argv[0] stands where other commands pass __func__, because several command words share this
    // function.
    debug_printf(argv[0], __LINE__, "Under construction\n");
    return 0;
}

const std::span<const test_row> SCANNER_TESTS = ROWS;
