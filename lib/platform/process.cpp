#include "platform/process.h"

#include "platform/descriptor.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdint>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <optional>
#include <poll.h>
#include <spawn.h>
#include <sys/eventfd.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

extern char **environ;

namespace
{

using clock_type = std::chrono::steady_clock;
constexpr std::chrono::seconds TERM_TO_KILL{2};

std::mutex environment_mutex;

std::function<void(const std::string &document)> tell_unopened;

// Whatever a program starts inherits this variable, and nobody has to write down what runs before it does.
std::string owner_variable(const std::string &owner) { return "KVN_PROCESS_OWNER=" + owner; }

// A name that is taken while a program starts, which does not carry the variable until then: should we be
// killed meanwhile, its process still holds the name. -1: somebody has it.
int start_mark(const std::string &owner)
{
    sockaddr_un address = {AF_UNIX, ""}; // an abstract name begins with a 0
    snprintf(address.sun_path + 1, sizeof address.sun_path - 1, "kvn-start-%016zx",
             std::hash<std::string>()(owner));
    const int mark = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (mark < 0 || bind(mark, reinterpret_cast<sockaddr *>(&address), sizeof address) == 0)
        return mark;
    close(mark);
    return -1;
}

// A document of 120,000 pages names them all in its command line, which may take a quarter of the stack, and
// 6 MB.
bool allow_long_commands()
{
    constexpr rlim_t ENOUGH = 24 << 20;
    rlimit stack = {};
    if (getrlimit(RLIMIT_STACK, &stack) != 0 || stack.rlim_cur >= ENOUGH)
        return false;
    stack.rlim_cur = std::min(ENOUGH, stack.rlim_max);
    return setrlimit(RLIMIT_STACK, &stack) == 0;
}

enum class speaks { as_the_user, as_programs_do };

// Of several variables with one name, the first counts.
std::vector<std::string> environment_for(const std::string &program, speaks language,
                                         const std::string &owner, bool is_one_of_many)
{
    std::vector<std::string> variables;
    if (!owner.empty())
        variables.push_back(owner_variable(owner));
    // Commas in numbers, and a Turkish "I" that is none to "TIFF", are for people.
    const bool is_neutral = language == speaks::as_programs_do;
    if (is_neutral)
        variables.emplace_back("LC_ALL=C.UTF-8");
    for (char **variable = environ; *variable; ++variable)
        if (!is_neutral || !std::string_view(*variable).starts_with("LC_ALL="))
            variables.emplace_back(*variable);
    // Text recognition on several threads takes a minute a page, not two seconds, where others work, too.
    if (is_one_of_many || std::filesystem::path(program).filename() == "tesseract")
        variables.emplace_back("OMP_THREAD_LIMIT=1"); // unless the user has a limit of his own
    return variables;
}

std::vector<char *> pointers_to(const std::vector<std::string> &texts) // with a null behind the last
{
    std::vector<char *> pointers;
    for (const std::string &text : texts)
        pointers.push_back(const_cast<char *>(text.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

// The child gets a group of its own, no input, default signals and, when asked for, a log.
int spawn(const std::vector<std::string> &arguments, const char *directory, int log, pid_t &pid,
          speaks language, const std::string &owner = {}, bool is_one_of_many = false)
{
    if (arguments.empty())
        return EINVAL;
    // Where our own starter left this signal ignored, the system forgets how a child ended.
    struct sigaction child_ended;
    if (sigaction(SIGCHLD, nullptr, &child_ended) == 0 && child_ended.sa_handler == SIG_IGN)
        signal(SIGCHLD, SIG_DFL);

    const std::lock_guard lock(environment_mutex); // until the program has its copy
    const descriptor mark(owner.empty() ? -1 : start_mark(owner));
    const std::vector<std::string> variables = environment_for(arguments[0], language, owner, is_one_of_many);
    const std::vector<char *> argv = pointers_to(arguments), environment = pointers_to(variables);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    if (log >= 0) {
        posix_spawn_file_actions_adddup2(&files, log, STDOUT_FILENO);
        posix_spawn_file_actions_adddup2(&files, log, STDERR_FILENO);
    }
    if (directory && *directory)
        posix_spawn_file_actions_addchdir_np(&files, directory);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t none, all;
    sigemptyset(&none);
    sigfillset(&all);
    posix_spawnattr_setpgroup(&attributes, 0);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &all);
    posix_spawnattr_setflags(&attributes,
                             POSIX_SPAWN_SETPGROUP | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    const auto start = [&] {
        return posix_spawnp(&pid, argv[0], &files, &attributes, argv.data(), environment.data());
    };
    int error = start();
    if (error == E2BIG && allow_long_commands())
        error = start();
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    return error;
}

enum class woken { child, stop, time };

woken wait_child(int child, int stopped, std::optional<clock_type::time_point> until)
{
    // Without a descriptor to wait on (too many are open), only waitpid can tell the child's end.
    if (child < 0)
        return woken::child;
    for (;;) {
        int wait = -1;
        if (until) {
            auto left = std::chrono::ceil<std::chrono::milliseconds>(*until - clock_type::now()).count();
            if (left <= 0)
                return woken::time;
            wait = static_cast<int>(std::min<long long>(left, 60 * 60 * 1000));
        }
        pollfd waiting[] = {{child, POLLIN, 0}, {stopped, POLLIN, 0}};
        if (poll(waiting, 2, wait) > 0)
            return waiting[0].revents ? woken::child : woken::stop;
    }
}

bool is_running(const std::filesystem::path &process)
{
    std::ifstream file(process / "stat");
    std::string stat;
    std::getline(file, stat);
    const size_t name_end = stat.rfind(") ");
    return name_end != stat.npos && (stat[name_end + 2] == 'R' || stat[name_end + 2] == 'D');
}

// While a process starts another program, it shows no environment for a moment, which is long when the
// machine is busy. Some have none at all.
bool has_variable(const std::filesystem::path &process, const std::string &variable)
{
    std::error_code error;
    for (int tries = 0; tries < 20 || (tries < 2000 && is_running(process)); ++tries) {
        std::ifstream environment(process / "environ");
        bool is_empty = true;
        for (std::string each; std::getline(environment, each, '\0'); is_empty = false)
            if (each == variable)
                return true;
        if (!is_empty || std::filesystem::read_symlink(process / "exe", error).empty())
            return false; // without a program it has ended, or is not ours to look at
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return false;
}

} // namespace

void process_setenv(const char *name, const std::string &value)
{
    const std::lock_guard lock(environment_mutex);
    setenv(name, value.c_str(), 1);
}

process_result process_run(const std::vector<std::string> &arguments, const process_options &options)
{
    if (options.stop.stop_requested())
        return {process_end::stopped, 0};
    descriptor log(-1);
    if (!options.log_file.empty()) {
        log.fd = make_file(options.log_file, O_WRONLY | O_APPEND);
        if (log.fd < 0)
            return {process_end::not_started, errno};
    }
    pid_t pid = 0;
    if (int error = spawn(arguments, options.directory.c_str(), log.fd, pid, speaks::as_programs_do,
                          options.owner, options.is_one_of_many))
        return {process_end::not_started, error};
    // At 10, eight of them would get less than one alone where much else is going on.
    constexpr int BEHIND_OTHERS = 5;
    if (options.is_one_of_many)
        setpriority(PRIO_PROCESS, static_cast<id_t>(pid), BEHIND_OTHERS);

    descriptor child(static_cast<int>(syscall(SYS_pidfd_open, pid, 0)));
    descriptor stopped(eventfd(0, EFD_CLOEXEC));
    std::stop_callback wake(options.stop, [&] {
        uint64_t one = 1;
        (void)!write(stopped.fd, &one, sizeof one);
    });
    std::optional<clock_type::time_point> until;
    if (options.timeout.count() > 0)
        until = clock_type::now() + options.timeout;

    woken reason = wait_child(child.fd, stopped.fd, until);
    if (reason != woken::child) {
        // The child is not yet waited for, so its group's number cannot have gone to anybody else.
        kill(-pid, SIGTERM);
        wait_child(child.fd, -1, clock_type::now() + TERM_TO_KILL);
        kill(-pid, SIGKILL);
    }
    int status = W_EXITCODE(255, 0); // no success, should somebody else have taken note of the end
    while (waitpid(pid, &status, 0) < 0 && errno == EINTR) {
    }
    if (reason != woken::child)
        return {reason == woken::stop ? process_end::stopped : process_end::timed_out, 0};
    if (WIFSIGNALED(status))
        return {process_end::killed, WTERMSIG(status)};
    return {process_end::exited, WEXITSTATUS(status)};
}

bool process_end_owned(const std::string &owner)
{
    constexpr int LONGEST_END = 10'000; // ms; a program that waits for a dead server's disk cannot be ended
    const std::string variable = owner_variable(owner);
    for (int wait = LONGEST_END; wait > 0 && descriptor(start_mark(owner)).fd < 0; --wait)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    constexpr int LOOKS = 3; // one may have started another meanwhile, or changed under our eyes
    for (int left = LOOKS; left > 0; --left) {
        std::error_code error;
        for (const auto &entry : std::filesystem::directory_iterator("/proc", error)) {
            const pid_t pid = atoi(entry.path().filename().c_str());
            if (pid <= 0 || pid == getpid())
                continue;
            // Opened before the look at it, so that its number cannot go to another process meanwhile.
            descriptor process(static_cast<int>(syscall(SYS_pidfd_open, pid, 0)));
            if (process.fd < 0 || !has_variable(entry.path(), variable))
                continue;
            left = LOOKS + 1;
            syscall(SYS_pidfd_send_signal, process.fd, SIGKILL, nullptr, 0);
            pollfd ended = {process.fd, POLLIN, 0};
            if (poll(&ended, 1, LONGEST_END) == 0)
                return false;
        }
    }
    return true;
}

int process_start(const std::vector<std::string> &arguments, const char *directory)
{
    pid_t pid = 0;
    if (int error = spawn(arguments, directory, -1, pid, speaks::as_the_user))
        return error;
    // Somebody has to take note of its end, or it stays in the process table until ours.
    std::thread([pid] { waitpid(pid, nullptr, 0); }).detach();
    return 0;
}

int open_document(const char *path_or_url)
{
    if (!path_or_url || !*path_or_url)
        return EINVAL;
    // A name like "-x.pdf" is a document, not an option of the opener.
    const std::string document = *path_or_url == '-' ? std::string("./") + path_or_url : path_or_url;
    pid_t pid = 0;
    if (const int error = spawn({"xdg-open", document}, nullptr, -1, pid, speaks::as_the_user))
        return error;
    std::thread([pid, document, tell = tell_unopened] {
        constexpr std::chrono::seconds QUICK(10); // later it is the end of the program that was found
        const auto start = clock_type::now();
        int status = 0;
        if (waitpid(pid, &status, 0) == pid && WIFEXITED(status) && WEXITSTATUS(status) != 0 && tell &&
            clock_type::now() - start < QUICK)
            tell(document);
    }).detach();
    return 0;
}

void open_document_set_failed(std::function<void(const std::string &document)> tell)
{
    tell_unopened = std::move(tell);
}
