#pragma once

#include "finalize/finalize_err.h"

#include <map>
#include <string>
#include <vector>

// Every job that was given to finalize has one file "<job id>.<marker>" in the finalize directory: the
// request. Its extension tells how far the job is, so that every program can see it.

enum finalize_marker {
    MARKER_NEW, // requested, not yet taken by a queue
    MARKER_JOB, // waits or runs
    MARKER_PAUSE,
    MARKER_READY,
    MARKER_MODIFIED,
    MARKER_ERROR,
    MARKER_DELETED,
    MARKER_DELETED2, // finalized, then deleted
    MARKERS
};

std::string finalize_marker_file(const std::string &job_id, finalize_marker marker);
std::string finalize_request_file(const std::string &job_id); // whichever it has; empty: none
// The jobs that have it, the oldest request first.
std::vector<std::string> finalize_marker_jobs(finalize_marker marker);

// The job's file gets this marker, in place of the one that it had; all others of the job are removed. On the
// disk when it returns. 0, or -1: nothing has changed.
int finalize_marker_change(const std::string &job_id, finalize_marker from, finalize_marker to);
void finalize_marker_remove(const std::string &job_id); // all but MARKER_NEW

// A job id comes from file names and files: it must not lead anywhere else.
bool finalize_job_id_valid(const std::string &job_id);

int finalize_active(const std::string &job_id); // how many of new, job and pause; 0: nothing is going on
finalize_status finalize_file_get_status(const std::string &path_without_marker);
finalize_status finalize_get_status(const std::string &job_id);
std::map<std::string, finalize_status> finalize_get_all_status(); // of every job that has one, at one look
const char *finalize_get_status_str(int status);                  // translated
