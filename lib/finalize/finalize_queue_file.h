#pragma once

#include "finalize/finalize_err.h"
#include "finalize/finalize_thread.h"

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

    bool has_ended() const
    {
        return !(status & (FINALIZE_STATUS_WAIT | FINALIZE_STATUS_RUNNING | FINALIZE_STATUS_PAUSE));
    }
    bool operator==(const finalize_row &) const = default;
};

// "job-list" in the finalize directory keeps the rows from one run of the program to the next; the version
// before the last change is "job-list-undo" in the temporary directory. How far a job is, its marker says:
// this file may be older.
int finalize_queue_read(std::vector<finalize_row> &rows);        // 0, or 1: it is damaged
int finalize_queue_write(const std::vector<finalize_row> &rows); // 0, or errno: it stays as it was

// How a job is doing that another program works at, by its id and capture path: the files that this one
// leaves to the next run tell. FINALIZE_STATUS_NONE: no queue knows it any more.
void finalize_row_look(finalize_row &row);
