#pragma once

#include "config/kvn_cfg.h"
#include "naming/clv_index_list.h"

// The texts that a job names and fills its files with. Each is an index string; the job keeps it, in its file
// "index-strings", as a function of its naming script that gives the text to a variable.

struct job_text_field {
    unsigned wise; // which variables it may use
    bool path;
    const char *name; // of its function, __func_<name>__, and its variable, __var_<name>__
    const char *otherwise;
    const char *variable = nullptr; // where that has another name
};

// Also the numbers that go with them, which are variables.
std::string job_text_read(kvn_cfg &index_strings, const job_text_field &field);
int job_text_read_number(kvn_cfg &index_strings, const char *variable);
void job_text_add_function(clv_index_list &list, const job_text_field &field, const std::string &text);
void job_text_add_number(clv_index_list &list, const char *variable, int value);

// Keeps functions and numbers in a job's file, in place of those of the same names. 0, or 1, logged: it is as
// before.
int job_text_write(const std::string &directory, const clv_index_list &list);

// What is wrong with the text: a sentence for the user; empty: nothing.
std::string job_text_check_error(const job_text_field &field, const char *label, const std::string &text,
                                 const clv_index_list &list);
