#include "start/crash_dump.h"

#include <csignal>
#include <cstring>
#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

namespace
{

constexpr int CRASHES[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

std::string dump_file;
// An overflown stack is no place for a handler.
alignas(16) char handler_stack[64 * 1024];

// Only what is safe in a program whose memory may be damaged.
void dump(int signal)
{
    int fd = open(dump_file.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (fd >= 0) {
        char head[] = "signal 00\n";
        head[7] = static_cast<char>('0' + signal / 10);
        head[8] = static_cast<char>('0' + signal % 10);
        [[maybe_unused]] ssize_t written = write(fd, head, sizeof head - 1);
        void *calls[64];
        backtrace_symbols_fd(calls, backtrace(calls, std::size(calls)), fd);
        close(fd);
    }
    raise(signal); // its default action now: SA_RESETHAND
}

} // namespace

void crash_dump_install(const std::string &file)
{
    dump_file = file;
    void *loaded[1];
    backtrace(loaded, 1); // the first call loads a library, which a crashed program no longer can

    stack_t stack = {};
    stack.ss_sp = handler_stack;
    stack.ss_size = sizeof handler_stack;
    sigaltstack(&stack, nullptr);
    struct sigaction action = {};
    action.sa_handler = dump;
    action.sa_flags = SA_ONSTACK | static_cast<int>(SA_RESETHAND);
    for (int signal : CRASHES)
        sigaction(signal, &action, nullptr);
}
