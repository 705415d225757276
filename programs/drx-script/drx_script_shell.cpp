#include "drx_script_shell.h"

#include "foundation/clv_args.h"
#include "foundation/clv_str.h"
#include "parameters/drx_script.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <editline/readline.h>
#include <functional>
#include <poll.h>
#include <termios.h>
#include <thread>
#include <unistd.h>

namespace
{

constexpr const char *RULE = "-------------------------------------------------------\n";
constexpr const char *EXAMPLE = R"(host "127.0.0.1:8080"
open
preview
preview
close
)";

void help(const drx_script *script)
{
    printf("%s", RULE);
    printf("help                         - this help\n"
           "quit                         - quits the programm\n"
           "run    filename              - Runs an drx-scan-scr file\n");
    if (script) {
        const drx_host &host = drx_get_host(*script->req);
        auto text = [](const std::string &value) { return value.empty() ? "none" : value.c_str(); };
        auto on = [](bool value) { return value ? "on" : "off"; };
        printf("%shost      %s\nproxy     %s\nuse_curl  %s\nuse_https %s\n", RULE, text(host.address),
               text(host.proxy), on(script->req->use_curl), on(script->req->use_https));
    }
    printf("%sexample                      - Print an example\n", RULE);
    drx_script_print_commands();
    printf("%s", RULE);
}

bool is_pressed(int milliseconds)
{
    pollfd input = {STDIN_FILENO, POLLIN, 0};
    return poll(&input, 1, milliseconds) > 0;
}

// The line editor's way to a key has no room for anything else.
std::stop_token the_end;
int next_key(FILE *)
{
    while (!is_pressed(100))
        if (the_end.stop_requested())
            return EOF;
    unsigned char key = 0;
    return read(STDIN_FILENO, &key, 1) == 1 ? key : EOF; // past the buffer, which is_pressed does not see
}

// Gives keys to the program one by one, and stops the run at the first.
class key_watch
{
public:
    key_watch()
    {
        if (tcgetattr(STDIN_FILENO, &before_) != 0)
            return; // no terminal: what comes there are further commands
        termios keys = before_;
        keys.c_lflag &= ~tcflag_t(ICANON | ECHO | ISIG);
        tcsetattr(STDIN_FILENO, TCSADRAIN, &keys);
        if (is_pressed(0)) // so are lines that were pasted
            tcsetattr(STDIN_FILENO, TCSADRAIN, &before_);
        else
            thread_ = std::jthread([this](std::stop_token end) { watch(end); });
    }
    ~key_watch()
    {
        if (!thread_.joinable())
            return;
        thread_.request_stop();
        thread_.join();
        tcsetattr(STDIN_FILENO, TCSADRAIN, &before_);
    }
    key_watch(const key_watch &) = delete;
    key_watch &operator=(const key_watch &) = delete;

    std::stop_token token() const { return stop_.get_token(); }

private:
    void watch(const std::stop_token &end)
    {
        constexpr int INTERVAL = 20; // milliseconds; also how long the end of a run can wait for this
        while (!end.stop_requested())
            if (is_pressed(INTERVAL)) {
                tcflush(STDIN_FILENO, TCIFLUSH);
                printf("        drx_script_exec: Stopped by kbhit\n\n");
                stop_.request_stop();
                return;
            }
    }

    termios before_;
    std::stop_source stop_;
    std::stop_callback<std::function<void()>> at_end_{the_end, [this] { stop_.request_stop(); }};
    std::jthread thread_;
};

bool run(drx_script &script, const std::string &text)
{
    script.commands.clear();
    if (!drx_script_parse(script, text)) {
        printf("ERROR: parse\n");
        return false;
    }
    key_watch keys;
    return drx_script_exec(script, keys.token()) == DRX_OK;
}

bool run_file(drx_script &script, const std::string &name)
{
    if (std::optional<std::string> text = argv_read_file(name.c_str()))
        return run(script, *text);
    printf("ERROR: open >%s<: %s\n", name.c_str(), strerror(errno));
    return false;
}

} // namespace

int drx_script_shell(const char *host, const char *proxy, bool use_https, const std::stop_token &stop)
{
    the_end = stop;
    rl_getc_function = next_key;
    // The editor shows its prompt first: a Ctrl-D that comes before the terminal hands over single keys is
    // lost.
    rl_pre_input_hook = [] { return rl_prep_terminal(1), 0; };
    help(nullptr);
    auto script = drx_script_new(host, proxy);
    script->verbose = 1;
    script->req->use_https = use_https;
    for (bool went_well = true; went_well || isatty(STDIN_FILENO);) {
        fflush(stdout);
        std::unique_ptr<char, void (*)(void *)> read(readline("cmd > "), free);
        std::string line = clv_str_trim(read && !stop.stop_requested() ? read.get() : "quit");
        if (line.empty())
            continue;
        add_history(line.c_str());
        std::string first = line.substr(0, line.find_first_of(" \t;"));
        std::string rest = clv_str_trim(line.substr(first.size()));
        if (first == "quit") {
            printf("Exit shell by quit\n");
            return drx_script_close(*script) != DRX_OK;
        }
        if (first == "help")
            help(script.get());
        else if (first == "example")
            printf("%s", EXAMPLE);
        else if (first == "run" || first == "script")
            went_well = run_file(*script, rest);
        else
            went_well = run(*script, line);
    }
    drx_script_close(*script);
    return 1;
}
