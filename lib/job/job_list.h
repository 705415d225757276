#pragma once

#include "job/job_place.h"

#include <cstdint>
#include <functional>
#include <stop_token>
#include <string>

// All jobs, as lists show them, and what is wrong with some.

enum job_check_code {
    JOB_CHECK_OK = 0,
    JOB_CHECK_NO_CAPTURE = 0x4020001,
    JOB_CHECK_CAPTURE_RIGHTS = 0x4020002,
    JOB_CHECK_NO_FILES = 0x4020003,
    JOB_CHECK_FILES_RIGHTS = 0x4020004,
    JOB_CHECK_NO_PATH = 0x4020005,
    JOB_CHECK_NO_INFO = 0x4020006,
    JOB_CHECK_INFO_RIGHTS = 0x4020007,
};
job_check_code kvn_check_job_files(const std::string &capture);
// 2: it needs a newer program; 4: a newer one has written it; both added up. 1: it cannot be read.
int clv_job_check_version(const std::string &capture);

enum job_state {
    JOB_READABLE = 0,
    JOB_OLD_FORMAT = 1, // of version 4, not yet converted
    JOB_UNKNOWN = 2,
    JOB_NO_RIGHTS = 3,
    JOB_NO_FILES = 4,
    JOB_CAPTURE_RIGHTS = 5,
    JOB_NO_CAPTURE = 6,
    JOB_NEWER = 7, // written by a newer program
};
struct job_row {
    job_place place;
    std::string name, info; // or what is wrong with it
    std::string template_id, user, kvn_user;
    int64_t created = 0, modified = 0; // seconds since 1970
    int images = 0;
    int changes = 0; // of its page list until then (img_list_head::trans_count)
    int version = 0;
    job_state state = JOB_READABLE;
};
// The newest first, one by one as they are read: a disk that does not answer holds up only what follows.
void job_list(const std::function<void(const job_row &row)> &found, const std::stop_token &stop = {});
job_row job_row_read(const std::string &pointer, int version);
