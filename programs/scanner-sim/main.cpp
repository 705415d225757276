/*
 * Runs one simulated scanner behind an HTTP server on the loopback interface until a signal
 * arrives or, with -panel, standard input ends. The arguments are applied to the scanner first, so
 * it is set up before a client can connect. From then on the server calls answer() and manners()
 * while the main thread sleeps in poll() and passes panel lines to press(). Signals are read from
 * a descriptor, so both ways of ending meet in one loop and the clean-up after it runs in order.
 */
#include "scanner.h"
#include "scanner_controls.h"

#include "foundation/clv_args.h"
#include "foundation/log.h"
#include "foundation/name_table.h"

#include <cairo.h>
#include <csignal>
#include <cstring>
#include <fontconfig/fontconfig.h>
#include <poll.h>
#include <sys/signalfd.h>
#include <system_error>
#include <unistd.h>

namespace
{

enum option { NONE, HELP, PORT, FAST, PANEL, LOG_FILE, CONTROL };

constexpr name_id OPTIONS[] = {{"-h", HELP},    {"-help", HELP},   {"--help", HELP},  {"-port", PORT},
                               {"-fast", FAST}, {"-panel", PANEL}, {"-log", LOG_FILE}};

constexpr const char *USAGE =
    R"(scanner-sim - a simulated scanner on this machine, for trying, testing and demonstrating

scanner-sim [-port N] [-fast] [-panel] [-log FILE] [-CONTROL VALUE]...

  -port N       listens on 127.0.0.1:N (8080); 0 takes a free port. The address is the first line printed.
  -fast         scans take no time
  -panel        reads the scanner's panel from standard input and ends with it: a line is start, stop, pedal,
                forget (the session), or controls such as fault:paperjam+fault_count:1
  -log FILE     every request, with the status of its reply

Controls are options, and can be changed while it runs: through the panel, on the scanner's page in a browser,
or by /cgi/sendcmd?0000000000+DrxSim+fault:paperjam

)";

void usage()
{
    fputs(USAGE, stdout);
    for (const scanner_control &each : SCANNER_CONTROLS)
        printf("  -%-12.*s %s\n", static_cast<int>(strcspn(each.line, ":")), each.line, each.meaning);
    printf("\nFaults:\n\n");
    for (const scanner_fault &each : SCANNER_FAULTS)
        printf("  %-13s %s%s%s\n", each.name, each.meaning, *each.at ? "; at " : "", each.at);
}

// The next line of standard input, without waiting; nothing more at its end.
bool read_panel(scanner &device)
{
    // A read can end in the middle of a line, so the rest is kept between calls: "sta" and then
    // "rt\n" still make one "start".
    static std::string pending;
    char block[1024];
    ssize_t count = read(STDIN_FILENO, block, sizeof block);
    if (count <= 0)
        return false;
    pending.append(block, static_cast<size_t>(count));
    for (size_t end; (end = pending.find('\n')) != pending.npos; pending.erase(0, end + 1))
        if (std::string line = pending.substr(0, end); !line.empty() && !device.press(line))
            fprintf(stderr, "scanner-sim: the panel has no \"%s\"\n", line.c_str());
    return true;
}

} // namespace

int main(int argc, char **argv)
{
    // Blocked before any thread starts, so that only the loop below sees them.
    sigset_t signals;
    sigemptyset(&signals);
    for (int each : {SIGTERM, SIGINT, SIGHUP})
        sigaddset(&signals, each);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    signal(SIGPIPE, SIG_IGN); // clients leave in the middle of a picture
    int ended = signalfd(-1, &signals, SFD_CLOEXEC);

    // The callback's SIGTERM is blocked like one from outside and turns up at the descriptor
    // above, so the scanner can end the loop below in the same way.
    scanner device([] { kill(getpid(), SIGTERM); });
    int port = 8080;
    bool panel = false;
    std::string log_file;
    arg_cursor arguments(argc, argv);
    while (arguments.left()) {
        std::string name = arguments.peek(), value;
        argv_result result = ARGV_OK;
        switch (check_argv_str_to_num(arguments, OPTIONS, CONTROL)) {
        case HELP: usage(); return 0;
        case PORT: result = argv_get_int(arguments, port); break;
        case FAST: device.press("delay:0"); break;
        case PANEL: panel = true; break;
        case LOG_FILE: result = argv_get_str(arguments, log_file); break;
        default: // a control
            ++arguments.next;
            // The option becomes a panel line: "-fault paperjam" is pressed as "fault:paperjam".
            // substr(1) is reached only when there was a dash to take off.
            result = name.starts_with("-") ? argv_get_str(arguments, value) : ARGV_NO_STRING;
            if (result == ARGV_OK && !device.press(name.substr(1) + ":" + value))
                result = ARGV_NO_STRING;
        }
        if (result != ARGV_OK) {
            fprintf(stderr, "scanner-sim: cannot use \"%s %s\"; see scanner-sim -h\n", name.c_str(),
                    value.empty() ? arguments.peek() : value.c_str());
            return 2;
        }
    }
    if (port > 65535) {
        fprintf(stderr, "scanner-sim: %d is no port\n", port);
        return 2;
    }
    if (!log_file.empty())
        LogOpen(log_file.c_str(), LOG_ROTATE, "scanner-sim");
    try {
        // Declared after the scanner that its lambdas refer to. Its destructor, at the end of the
        // try block, waits for the handlers, so none is still drawing when the fonts are released
        // below.
        http_server server(
            port, [&device](const http_request &request) { return device.answer(request); },
            [&device] { return device.manners(); });
        printf("127.0.0.1:%d\n", server.port());
        // Into a pipe stdout is buffered in blocks; without the flush a program waiting for the
        // address would see nothing.
        fflush(stdout);
        // Without -panel poll() gets one entry and the second one's revents keeps its zero, so
        // standard input is left alone.
        pollfd events[] = {{ended, POLLIN, 0}, {STDIN_FILENO, POLLIN, 0}};
        do
            poll(events, panel ? 2 : 1, -1);
        while (!events[0].revents && (!events[1].revents || read_panel(device)));
        device.end();
    } catch (const std::system_error &error) {
        fprintf(stderr, "scanner-sim: port %d cannot be used: %s\n", port, error.code().message().c_str());
        return 1;
    }
    LogClose();
    cairo_debug_reset_static_data(); // fonts still held would count as leaks
    FcFini();
    return 0;
}
