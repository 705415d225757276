#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdio>
#include <memory>
#include <source_location>
#include <string>

// The process log: one text file a program, written by all threads, closed with an end marker. A log
// without that marker tells the next start that this run crashed.

enum log_open_flags : unsigned {
    LOG_APPEND = 1,
    LOG_ROTATE = 2, // the last run's log becomes "<path>.old"
    LOG_TO_STDOUT = 4,
    LOG_TO_STDERR = 8,
};

enum log_print_flags : unsigned {
    LOG_TIME = 1, // the line begins with the time and the thread
    LOG_STDOUT = 2,
    LOG_STDERR = 4,
};

// A log that cannot be opened leaves a console-only log. An open log stays as it is. Always 0.
int LogOpen(const char *path, unsigned flags, const char *version);
int LogClose();

// Writes one text; the caller ends the line. Silent while the log is closed. Always 0.
[[gnu::format(printf, 2, 3)]] int LogPrint(unsigned flags, const char *format, ...);
int vfLogPrint(unsigned flags, const char *format, va_list arguments);

// Bytes as a hex dump, 16 a line.
void LogPrintData(unsigned flags, const void *data, size_t size);

enum log_speed { SPEED_ENTRY, SPEED_EXIT, SPEED_CYCLE_START, SPEED_CYCLE_END, SPEED_URL, SPEED_ERROR };

// A timing line for the speed-log analyser: milliseconds since LogOpen and a text. Only with debug output on:
// each page has some thirty of them.
void LogSpeed(log_speed type, const char *text);

std::string LogGetFile(); // empty: none
FILE *LogGetFd();         // null: none

// The log at `path` was opened by a run that has ended and never closed it.
bool LogCheckCrash(const char *path);

// "ERROR: file:line message" on standard error and in the log. The program goes on.
void clv_error(const char *message, std::source_location caller = std::source_location::current());

// Debug output on standard output: the first only when switched on, the second always, with its place.
[[gnu::format(printf, 1, 2)]] int dbg_printf(const char *format, ...);
void dbg_printf_on(bool on);
[[gnu::format(printf, 3, 4)]] int debug_printf(const char *function, int line, const char *format, ...);

// A log stream of its own that a module keeps for one job; one thread at a time.
enum clv_log_flags : unsigned { CLV_LOG_TIME = 1, CLV_LOG_THREAD = 2, CLV_LOG_HEADER = 4 };

struct clv_log;
std::shared_ptr<clv_log> clv_log_open(const char *path, const char *version, unsigned flags); // null: failed
[[gnu::format(printf, 2, 3)]] void clv_log_print(clv_log &log, const char *format, ...);
void clv_log_puts(clv_log &log, const char *text);
// What is logged from now on goes to the end of `text`. Null: into the file again.
void clv_log_collect(clv_log &log, std::string *text);
