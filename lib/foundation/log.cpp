/*
 * Writes the log of the whole process and the separate logs of single jobs, and tells from an old
 * log whether its run crashed. One global record under a mutex holds the file and the console
 * switches: LogOpen fills it, the print functions send their text through put_all, and LogClose
 * ends the file with a marker. While the log is open its file also carries a shared lock, by which
 * LogCheckCrash knows a run that still goes on from one that died. Each text is flushed at once,
 * so what was logged before a crash is in the file.
 */
#include "foundation/log.h"

#include "foundation/clv_str.h"
#include "foundation/os_info.h"
#include "platform/name_beside.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdarg>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <mutex>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

// Written without a line end, since LogCheckCrash compares exactly the last bytes of the file with
// it.
constexpr std::string_view END_MARKER = "________EOF________";
// A log of up to this size holds no more than a header, and says nothing about a crash.
constexpr off_t SMALLEST_LOG = 37;

struct process_log {
    std::mutex mutex;
    // Atomic, because vfLogPrint looks at it before it takes the mutex.
    std::atomic<bool> open = false;
    FILE *file = nullptr;
    std::string path;
    bool to_stdout = false, to_stderr = false;
    std::chrono::steady_clock::time_point start;
};
process_log process;
std::atomic<bool> debug_on{false};

struct local_time {
    tm day;
    unsigned milliseconds;
};

local_time now()
{
    timespec time;
    clock_gettime(CLOCK_REALTIME, &time);
    local_time local;
    localtime_r(&time.tv_sec, &local.day);
    local.milliseconds = static_cast<unsigned>(time.tv_nsec / 1000000);
    return local;
}

std::string clock_text(const local_time &time)
{
    return clv_strdup_printf("%02d:%02d:%02d:%03u", time.day.tm_hour, time.day.tm_min, time.day.tm_sec,
                             time.milliseconds);
}

std::string date_and_clock()
{
    local_time time = now();
    return clv_strdup_printf("%04d-%02d-%02d ", time.day.tm_year + 1900, time.day.tm_mon + 1,
                             time.day.tm_mday) +
           clock_text(time);
}

std::string thread_text()
{
    // Made once for each thread, whose id does not change while it runs.
    static thread_local const std::string text =
        clv_strdup_printf("-%016llx ", static_cast<unsigned long long>(gettid()));
    return text;
}

void put(FILE *stream, std::string_view text)
{
    fwrite(text.data(), 1, text.size(), stream);
    fflush(stream);
}

// To every open destination. The caller holds the lock.
void put_all(std::string_view text, bool to_stdout, bool to_stderr)
{
    if (process.file)
        put(process.file, text);
    if (to_stdout)
        put(stdout, text);
    if (to_stderr)
        put(stderr, text);
}

std::string header(const char *version)
{
    return clv_strdup_printf("Start logging Version %s  %s\n\n%s\n\n", version ? version : "",
                             date_and_clock().c_str(), get_os_string().c_str());
}

FILE *rotate(const char *path)
{
    struct stat status;
    // The rename has to come before the new file is made, or the last run's log would be lost. An
    // older ".old" file is replaced.
    if (stat(path, &status) == 0 && S_ISREG(status.st_mode)) // not /dev/null
        rename(path, name_beside(path, "", ".old").c_str());
    return make_stream(path);
}

} // namespace

int LogOpen(const char *path, unsigned flags, const char *version)
{
    std::unique_lock lock(process.mutex);
    if (process.open) {
        // LogPrint takes the same mutex, which is not recursive: calling it with the lock held
        // would hang.
        lock.unlock();
        LogPrint(LOG_TIME, "LogOpen: 0x%08x >%s< already open -> return\n", flags, path ? path : "");
        return 0;
    }
    process.start = std::chrono::steady_clock::now();
    // One that is closed now is the next file that the program opens, such as a document.
    auto is_open = [](int fd) { return fcntl(fd, F_GETFD) >= 0; };
    process.to_stdout = (flags & LOG_TO_STDOUT) && is_open(STDOUT_FILENO);
    process.to_stderr = (flags & LOG_TO_STDERR) && is_open(STDERR_FILENO);
    if (path && (flags & (LOG_ROTATE | LOG_APPEND))) {
        // LOG_ROTATE wins when both flags are given. The "e" closes the file in programs started
        // by exec; otherwise such a child would keep the lock alive after this process has died.
        process.file = flags & LOG_ROTATE ? rotate(path) : fopen(path, "a+e");
        if (!process.file)
            dbg_printf("LogOpen: errno %d >%s<  unable to open >%s<\n", errno, strerror(errno), path);
        else
            flock(fileno(process.file), LOCK_SH | LOCK_NB); // as long as the program runs
    }
    process.path = process.file ? path : "";
    process.open = true;
    // Still under the mutex, so no other thread can get a line in before the header.
    put_all(header(version), process.to_stdout, process.to_stderr);
    return 0;
}

int LogClose()
{
    std::lock_guard lock(process.mutex);
    if (!process.open)
        return 0;
    std::string end = "End logging " + date_and_clock() + "\n";
    put_all(end, process.to_stdout, process.to_stderr);
    if (process.file) {
        // Goes into the file alone, not to the console, and must be the last thing written there.
        put(process.file, END_MARKER);
        fclose(process.file);
    }
    // With all of this reset, a second LogClose does nothing and LogOpen can start a new log.
    process.file = nullptr;
    process.path.clear();
    process.open = process.to_stdout = process.to_stderr = false;
    return 0;
}

int LogPrint(unsigned flags, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    vfLogPrint(flags, format, arguments);
    va_end(arguments);
    return 0;
}

int vfLogPrint(unsigned flags, const char *format, va_list arguments)
{
    // If the log is closed just after this test, put_all finds no file and writes at most to the
    // streams that `flags` asks for.
    if (!process.open)
        return 0;
    int error = errno; // still what it was for the caller, who may yet have to act on it
    // Formatted before the lock is taken, so other threads wait only for the writing.
    std::string text = clv_strdup_vprintf(format, arguments);
    std::lock_guard lock(process.mutex);
    // The time is taken under the lock, so lines come in the order of their times. For thread 6699
    // a line begins like "14:03:07:052-0000000000001a2b ".
    if (flags & LOG_TIME)
        text = clock_text(now()) + thread_text() + text;
    put_all(text, process.to_stdout || (flags & LOG_STDOUT), process.to_stderr || (flags & LOG_STDERR));
    errno = error;
    return 0;
}

void LogPrintData(unsigned flags, const void *data, size_t size)
{
    std::string_view bytes(static_cast<const char *>(data), size);
    // 40 bytes give lines of 16, 16 and 8. Each line is a LogPrint of its own, so lines of other
    // threads may come between them.
    for (; !bytes.empty(); bytes.remove_prefix(std::min<size_t>(16, bytes.size())))
        LogPrint(flags, "%s\n", hex_dump_byte_line(bytes).c_str());
}

void LogSpeed(log_speed type, const char *text)
{
    // Indexed by log_speed: the order must be that of the enum.
    static constexpr const char *WORDS[] = {"SPEED_ENTRY",     "SPEED_EXIT", "SPEED_CYCLE_START",
                                            "SPEED_CYCLE_END", "SPEED_URL",  "SPEED_ERROR"};
    std::lock_guard lock(process.mutex);
    if (!process.open || !debug_on)
        return;
    auto since = std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() -
                                                                       process.start);
    put_all(clv_strdup_printf("%s %lld \"%s\"\n", WORDS[type], static_cast<long long>(since.count()),
                              text ? text : " "),
            process.to_stdout, process.to_stderr);
}

std::string LogGetFile()
{
    std::lock_guard lock(process.mutex);
    return process.path;
}

FILE *LogGetFd()
{
    std::lock_guard lock(process.mutex);
    // The log still owns the stream and LogClose closes it, so the caller must neither close it
    // nor use it after that.
    return process.file;
}

bool LogCheckCrash(const char *path)
{
    struct stat status;
    if (!path || stat(path, &status) != 0 || !S_ISREG(status.st_mode) || status.st_size <= SMALLEST_LOG)
        return false;
    // For writing, too: a network disk gives the lock to nobody else.
    std::unique_ptr<FILE, decltype(&fclose)> file(fopen(path, "r+be"), fclose);
    char end[END_MARKER.size()];
    // The size check above makes sure that the file is longer than the marker, so the seek cannot
    // go before its start.
    if (!file || fseek(file.get(), -static_cast<long>(sizeof end), SEEK_END) != 0 ||
        fread(end, 1, sizeof end, file.get()) != sizeof end) {
        dbg_printf("LogCheckCrash: unable to read %s errno(%d) >%s<\n", path, errno, strerror(errno));
        return false;
    }
    // The exclusive lock is refused while a running program holds the shared one from LogOpen. If
    // it is granted here, it goes again when `file` is closed on return.
    const bool runs = flock(fileno(file.get()), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    return !runs && std::string_view(end, sizeof end) != END_MARKER;
}

static void report(const char *kind, const char *message, const std::source_location &caller)
{
    std::string line = clv_strdup_printf("%s: %s:%u %s\n", kind, caller.file_name(), caller.line(), message);
    put(stderr, line);
    // Passed through "%s", since a percent sign in the message would otherwise be taken for a
    // format.
    LogPrint(LOG_TIME, "%s", line.c_str());
}

void clv_error(const char *message, std::source_location caller) { report("ERROR", message, caller); }

int dbg_printf(const char *format, ...)
{
    if (!debug_on)
        return 0;
    va_list arguments;
    va_start(arguments, format);
    int length = vprintf(format, arguments);
    va_end(arguments);
    fflush(stdout);
    return length;
}

void dbg_printf_on(bool on) { debug_on = on; }

int debug_printf(const char *function, int line, const char *format, ...)
{
    fflush(stderr);
    printf("%010lli:%s:%d: ", static_cast<long long>(time(nullptr)), function, line);
    va_list arguments;
    va_start(arguments, format);
    int length = vprintf(format, arguments);
    va_end(arguments);
    fflush(stdout);
    return length;
}

struct clv_log {
    unsigned flags;
    std::string path;
    FILE *file;
    // Belongs to the caller and must live until clv_log_collect sets another string or null.
    std::string *collected = nullptr; // instead of the file

    clv_log(unsigned log_flags, const char *log_path, FILE *opened)
        : flags(log_flags), path(log_path), file(opened)
    {
    }
    // The file is never null here, because clv_log_open makes no object without one. Copies are
    // forbidden since each would close the same file.
    ~clv_log() { fclose(file); }
    clv_log(const clv_log &) = delete;
    clv_log &operator=(const clv_log &) = delete;

    void write(const std::string &text)
    {
        if (collected)
            *collected += text;
        else
            put(file, text);
    }
};

std::shared_ptr<clv_log> clv_log_open(const char *path, const char *version, unsigned flags)
{
    FILE *file = path ? rotate(path) : nullptr;
    if (!file)
        return nullptr;
    if (flags & CLV_LOG_HEADER)
        put(file, header(version));
    return std::make_shared<clv_log>(flags, path, file);
}

void clv_log_print(clv_log &log, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::string text = clv_strdup_vprintf(format, arguments);
    va_end(arguments);
    // The thread is put in front first and the time before that, so the line reads time, thread,
    // text.
    if (log.flags & CLV_LOG_THREAD)
        text = thread_text() + text;
    if (log.flags & CLV_LOG_TIME)
        text = clock_text(now()) + " " + text;
    log.write(text);
}

void clv_log_puts(clv_log &log, const char *text)
{
    // The text is no format here, so percent signs come out as they are.
    log.write(log.flags & CLV_LOG_THREAD ? thread_text() + text : text);
}

void clv_log_collect(clv_log &log, std::string *text) { log.collected = text; }
