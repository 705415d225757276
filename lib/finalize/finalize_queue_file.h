#pragma once

#include "finalize/finalize_err.h"
#include "finalize/finalize_thread.h"

#include <map>
#include <string>
#include <vector>

// A job in the finalize queue.
struct finalize_row {
    std::string job_id, job_name, capture_path;
    std::string image_path; // where its files went; known at the end
    int rank = 0;           // the order in which jobs start, from 1; 0: it has ended
    int create_time = 0;    // of the request
    finalize_status status = FINALIZE_STATUS_WAIT;
    finalize_phase phase = PHASE_NONE; // which log is the last one
    int position = 0, total = 0;       // images
    int progress = 0;                  // percent
    int errors = 0;
    std::string account; // of a colleague, in a shared home, who has asked for it; empty: this one

    bool has_ended() const
    {
        return !(status & (FINALIZE_STATUS_WAIT | FINALIZE_STATUS_RUNNING | FINALIZE_STATUS_PAUSE));
    }
    bool is_deleted() const // and its capture path with it
    {
        return status & (FINALIZE_STATUS_DELETED | FINALIZE_STATUS_FINALIZED_DELETED);
    }
    bool operator==(const finalize_row &) const = default;
};

// "job-list" in the finalize directory keeps the rows from one run of the program to the next, for each
// account its own; the version before the last change is "job-list-undo" in the temporary directory. How far
// a job is, its marker says: this file may be older.
int finalize_queue_read(std::vector<finalize_row> &rows);        // 0, or 1: it is damaged
int finalize_queue_write(const std::vector<finalize_row> &rows); // 0, or errno: it stays as it was

// How a job is doing that another program works at, by its id and capture path: the files that this one
// leaves to the next run tell. FINALIZE_STATUS_NONE: no queue knows it any more.
void finalize_row_look(finalize_row &row);

// 0, or a finalize_err: what the request says of the job.
int finalize_row_read(const std::string &request_file, finalize_row &row);
// What colleagues have asked for, of these jobs that are still to be done; and how that is doing now.
std::vector<finalize_row> finalize_rows_of_others(const std::map<std::string, finalize_status> &jobs);
void finalize_rows_follow(std::vector<finalize_row> &others);
