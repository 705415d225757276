#pragma once

#include "job/job_text.h"

#include <array>

// A job's trace log: a text file that finalize writes beside the output files, with a text before and after
// all pages, one for every `schema` pages, and one before and after every `entry_schema` of those.

enum trace_log_text {
    TRACE_LOG_PATH,
    TRACE_LOG_FILE,
    TRACE_LOG_PREFIX,
    TRACE_LOG_ENTRY_PREFIX,
    TRACE_LOG_ENTRY,
    TRACE_LOG_ENTRY_POSTFIX,
    TRACE_LOG_POSTFIX,
    TRACE_LOG_TEXTS,
};

struct trace_log {
    trace_log(); // as a new job has it

    bool on = false;
    int schema = 1;                                // 1 to 1000
    int entry_schema = 0;                          // 0 to 1000
    std::array<std::string, TRACE_LOG_TEXTS> text; // index strings
};

const job_text_field &trace_log_get_field(trace_log_text text);
const char *trace_log_get_label(trace_log_text text); // what the user knows it by

// From the job's file "index-strings", where the functions are kept.
trace_log clv_trace_log_read_index_strings(kvn_cfg &index_strings);

// What is wrong with the text: a sentence for the user; empty: nothing.
std::string clv_trace_log_check_error(const trace_log &log, trace_log_text text, const clv_index_list &list);

// Appends the functions and variables that finalize writes the trace log with.
void clv_trace_log_get_function_list(const trace_log &log, clv_index_list &list);
