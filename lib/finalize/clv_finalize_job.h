#pragma once

#include "finalize/finalize_job_request.h"
#include "job/job_list.h"

#include <functional>
#include <string>
#include <vector>

// Gives a job to finalize: checks it, asks the user where something is in the way, and leaves a request in
// the finalize directory, where a queue picks it up. On the GUI thread. `job_file` is the job's pointer file.

enum finalize_job_result {
    FINALIZE_JOB_QUEUED = 0,  // or it was before
    FINALIZE_JOB_REFUSED = 1, // no right; the user does not want to; or the request got no name
    FINALIZE_JOB_FAILED = 6,  // or cancelled
    FINALIZE_JOB_EDIT = 9,    // the job's paths have to be changed first
};

// `no_checks`: nothing is asked, and what earlier jobs of this name have made goes.
int clv_finalize_job(const char *job_file, int flags, bool no_checks);
int clv_finalize_marked_images(const char *job_file, int flags, bool no_checks);
int clv_finalize_marked_images_normal(const char *job_file, int flags, bool no_checks);
int clv_finalize_without_placeholder(const char *job_file, int flags, bool no_checks);
int clv_finalize_job_merge(const char *job_file, int flags); // adds to the directories, without a question
// The two that cost pages ask first. Then `leave` closes the job where it is open; false: it stays.
int clv_finalize_delete_job(const char *job_file, int flags, const std::function<bool()> &leave = {});
int clv_delete_job(const char *job_file, const std::function<bool()> &leave = {});
// For a caller that has asked himself. `asked`: the job as his question had it: pages that have come since
// keep it, and the user is told.
int clv_delete_job2(const char *job_file, const job_row *asked = nullptr);
std::string clv_delete_job_question(const std::vector<job_row> &jobs); // by name, and what is lost

// What windows answer. Without them, whatever is in the way ends the request.
enum finalize_answer {
    ANSWER_CANCEL,
    ANSWER_DELETE,
    ANSWER_OVERWRITE,
    ANSWER_MERGE,
    ANSWER_EDIT,
    ANSWER_APPLY,
    ANSWER_LEAVE_OUT,
};
struct finalize_talk {
    // Any answer. `earlier`: what "Delete" removes, the files of earlier jobs of this name, or the
    // directories that may hold such; with none of them it is no answer. Nor is "Merge" when it can only
    // fail.
    std::function<finalize_answer(const std::vector<std::string> &paths,
                                  const std::vector<std::string> &earlier, bool can_merge)>
        directories_exist;
    // Overwrite, edit or cancel; `stay`: they are not overwritten, since another job has made them, or the
    // directories are to be kept as they are.
    std::function<finalize_answer(const std::vector<std::string> &paths, bool stay)> files_exist;
    // Shows the settings for signing, in that file, and stores them. False: cancelled.
    std::function<bool(const std::string &settings_file)> signing;
    // Something that text recognition needs is missing, and the user has been told. `pages`: for files of
    // several pages.
    std::function<bool(bool pages)> ocr_missing;
    // Reads the bar codes and texts that the pages of this job still wait for. What went wrong; empty: all
    // are read.
    std::function<std::string(const std::string &capture_path)> read_zones;
    // Something is drawn on pages that their pictures lack, and the question names them. Apply, leave out or
    // cancel.
    std::function<finalize_answer(const std::string &question)> pages_drawn;
    // Makes these pages anew, by their slots. What went wrong; empty: all are made.
    std::function<std::string(const std::string &capture_path, const std::vector<int> &slots)> apply_drawing;
    // A new request lies there: a queue in this program picks it up.
    std::function<void(const finalize_job_request &)> requested;
};
void finalize_talk_set(finalize_talk talk);
