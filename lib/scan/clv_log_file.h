#pragma once

#include <cstdint>
#include <cstdio>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The two files that keep the changes of a page list (file_list.h) beside it: the journal "<list>-log", one
// transaction while it is on its way into the list, and the trace "<list>-trace", every transaction since the
// list was made. A transaction is a START record, its writes and an END record.

enum log_kind : int32_t { LOG_START = 1, LOG_END = 2, LOG_HEAD = 101, LOG_ENTRY = 102, LOG_DATA = 103 };

struct log_record {
    int32_t kind;
    int64_t offset; // where in the list file the data belongs
    std::string data;
};

std::string clv_log_file_journal(std::string_view list);
std::string clv_log_file_trace(std::string_view list);

// A journal's records up to END; one that was cut short ends without it. Nothing when it cannot be read.
std::optional<std::vector<log_record>> clv_log_file_read(const std::string &journal);

enum log_write_result {
    LOG_WRITTEN = 0,
    LOG_REFUSED, // no room, or no file: the list is as it was
    LOG_TORN,    // the disk failed half-way: writing all of it again mends the list
};
// Puts the records' data into the list file and on the disk.
log_write_result clv_log_file_write(const std::string &list, const std::vector<log_record> &records);

// Writes one transaction. The START record of a trace carries the time of the commit, a journal's nothing.
bool clv_log_file_put(FILE *out, const std::vector<log_record> &records, std::string_view start = {});

// Makes the list anew from its trace, over the list file that is there. The transaction at the end of a
// trace that was cut short is left out. 0; 1 when a file cannot be read or written: the list is as it was.
int clv_file_list_re_construct(const std::string &trace, const std::string &list);

// Prints a journal or a trace; `print_data` is called after the lines of each DATA record. 0, or 1 when the
// file cannot be opened.
using log_data_printer = std::function<void(FILE *out, std::string_view data)>;
int clv_log_file_print(const std::string &path, FILE *out, const log_data_printer &print_data = {});
