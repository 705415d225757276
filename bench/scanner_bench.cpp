/*
 * Times image downloads, short commands and the stopping of a waiting request against a server on
 * the loopback address within the same process. The client cases build a request, point it at the
 * server's port and run with use_curl off and on; two further cases drive a libcurl handle
 * directly. Downloads and commands are judged by real time, stops by a time that is set by hand.
 */
#include "net/clv_inet.h"
#include "scanner/drx_image.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>
#include <curl/curl.h>
#include <sys/resource.h>
#include <thread>

// The scanner client beside libcurl used as the curl program does: an image of 100 MB into a file, and small
// commands, each on a connection of its own.
namespace
{
// Answers one connection after another on its own thread until accept returns something other than
// CLV_INET_OK. Listening starts before the thread does, so the port can be read as soon as the
// object exists.
class fast_scanner
{
public:
    fast_scanner()
    {
        clv_inet_listen(inet_, 0);
        thread_ = std::jthread([this] {
            while (clv_inet_accept(inet_) == CLV_INET_OK) {
                // A request with "/image" anywhere in it gets the large answer, any other the 11
                // bytes of "Status: OK" and its newline.
                bool is_image = clv_inet_rec(inet_).find("/image") != std::string_view::npos;
                clv_inet_snd(inet_, is_image ? image_
                                             : "HTTP/1.0 200 OK\r\nContent-Type: text/plain\r\n"
                                               "Content-Length: 11\r\n\r\nStatus: OK\n");
                inet_.data.reset();
            }
        });
    }
    // The thread is joined when its member is destroyed, right after this body. Without the stop,
    // accept could go on waiting and the join would not end.
    ~fast_scanner() { stop_.request_stop(); }
    std::string address() const { return "127.0.0.1:" + std::to_string(inet_.port); }

private:
    static constexpr size_t SIZE = 100'000'000;
    // The three leading bytes count towards Content-Length, hence SIZE - 3 filler bytes after
    // them.
    std::string image_ =
        "HTTP/1.0 200 OK\r\nContent-Type: image/jpeg\r\nContent-Length: " + std::to_string(SIZE) +
        "\r\n\r\n\xff\xd8\xff" + std::string(SIZE - 3, 'x');
    // The order of these members matters: inet_ takes its token from stop_, and thread_ comes last
    // so that it is joined before anything it uses is destroyed.
    std::stop_source stop_;
    clv_inet inet_{"", 0, stop_.get_token()};
    std::jthread thread_;
};

// The highest resident size of the process so far, which Linux gives in kilobytes. It never falls.
long peak_kilobytes()
{
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}

// Reports how far the peak rose between construction and destruction. A run that stays below an
// earlier peak shows 0. It is made after the server, so the server's image in memory is already
// part of the starting value.
class measured
{
public:
    explicit measured(benchmark::State &state) : state_(state) {}
    ~measured() { state_.counters["more_memory_kB"] = double(peak_kilobytes() - before_); }

private:
    benchmark::State &state_;
    long before_ = peak_kilobytes();
};

// Images go into new files, as scans do: one that is written over is sent to the disk at once.
void remove_untimed(benchmark::State &state, const std::string &path)
{
    state.PauseTiming();
    // In the first round there is no such file; remove then just returns false.
    std::filesystem::remove(path);
    state.ResumeTiming();
}

void fetch_image(benchmark::State &state, bool use_curl)
{
    fast_scanner scanner;
    temp_folder folder;
    drx_req req;
    req.use_curl = use_curl;
    drx_set_host(req, scanner.address().c_str());
    drx_set_id(req, "1");
    measured memory(state);
    for (auto _ : state) {
        remove_untimed(state, folder / "image");
        if (drx_image_to_file(req, (folder / "image").c_str()) != 0)
            state.SkipWithError("failed");
    }
    state.SetBytesProcessed(state.iterations() * req.image.size);
}

void send_command(benchmark::State &state, bool use_curl)
{
    fast_scanner scanner;
    drx_req req;
    req.use_curl = use_curl;
    drx_set_host(req, scanner.address().c_str());
    drx_set_id(req, "1");
    for (auto _ : state)
        if (drx_scan(req) != 0)
            state.SkipWithError("failed");
}

// From the stop to the end of a request that waits for a silent scanner.
void stop_request(benchmark::State &state, bool use_curl)
{
    // Connections are accepted and read on this thread but never answered, which keeps drx_open
    // waiting.
    clv_inet silent("", 0);
    clv_inet_listen(silent, 0);
    drx_req req;
    req.use_curl = use_curl;
    drx_set_host(req, ("127.0.0.1:" + std::to_string(silent.port)).c_str());
    for (auto _ : state) {
        // Clears the stop that the round before left set in the same request.
        drx_set_stop(req, false);
        std::jthread waiting([&] { drx_open(req); });
        // These two calls hold this thread until the request has arrived; the short sleep then
        // lets the client go from sending to waiting.
        clv_inet_accept(silent);
        clv_inet_rec(silent);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        auto start = std::chrono::steady_clock::now();
        drx_stop(req);
        // The join ends when drx_open has returned, so the measured span covers the whole way out
        // of the request.
        waiting.join();
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
}

// libcurl passes a size of 1, so count is the number of bytes. Returning any other number would
// make it abort the transfer.
size_t ignore(char *, size_t, size_t count, void *) { return count; }

void curl_image(benchmark::State &state)
{
    fast_scanner scanner;
    temp_folder folder;
    CURL *curl = curl_easy_init();
    // libcurl copies the string, so the temporary may end here.
    curl_easy_setopt(curl, CURLOPT_URL, ("http://" + scanner.address() + "/image").c_str());
    curl_easy_setopt(curl, CURLOPT_BUFFERSIZE, 102400L); // as the curl program has it
    measured memory(state);
    curl_off_t size = 0;
    for (auto _ : state) {
        remove_untimed(state, folder / "image");
        FILE *file = fopen((folder / "image").c_str(), "wb");
        // Without a write function of its own, libcurl writes to this FILE with fwrite. It is set
        // anew each round because the file is new.
        curl_easy_setopt(curl, CURLOPT_WRITEDATA, file);
        if (curl_easy_perform(curl) != CURLE_OK)
            state.SkipWithError("failed");
        // Closing flushes what stdio still holds, and it is part of the measured time.
        fclose(file);
        curl_easy_getinfo(curl, CURLINFO_SIZE_DOWNLOAD_T, &size);
    }
    state.SetBytesProcessed(state.iterations() * size);
    curl_easy_cleanup(curl);
}

void curl_command(benchmark::State &state)
{
    fast_scanner scanner;
    CURL *curl = curl_easy_init();
    curl_easy_setopt(curl, CURLOPT_URL, ("http://" + scanner.address() + "/cgi/scan?1").c_str());
    curl_easy_setopt(curl, CURLOPT_FRESH_CONNECT, 1L);
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, ignore);
    for (auto _ : state)
        if (curl_easy_perform(curl) != CURLE_OK)
            state.SkipWithError("failed");
    curl_easy_cleanup(curl);
}
} // namespace

BENCHMARK_CAPTURE(fetch_image, own_client, false)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(fetch_image, with_libcurl, true)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(curl_image)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(send_command, own_client, false)->Iterations(1000)->UseRealTime();
BENCHMARK_CAPTURE(send_command, with_libcurl, true)->Iterations(1000)->UseRealTime();
BENCHMARK(curl_command)->Iterations(1000)->UseRealTime();
// Manual time takes the values from SetIterationTime, which leaves out the thread start and the
// sleep.
BENCHMARK_CAPTURE(stop_request, own_client, false)->Iterations(200)->UseManualTime();
BENCHMARK_CAPTURE(stop_request, with_libcurl, true)->Iterations(200)->UseManualTime();
