#pragma once

#include <optional>
#include <string>

// Numbers of jobs. Each counter has a file of its own in the environment, shared by all programs, so that a
// job counts on from the last one, whoever made it. No job is given the number of another.

// What the next job can expect: the number after the last one, or `first`.
int job_counter_next(const std::string &name, int first = 0);
// Takes a number for a new job: the expected one, or the one after the last if another program was faster.
// Nothing: the counter cannot be read or written.
std::optional<int> job_counter_take(const std::string &name, int expected);
// The user wants to count on from here. False: it cannot be written.
bool job_counter_set(const std::string &name, int value);
