#pragma once

#include "job/job_files.h"

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

// The jobs on disk. A job is its capture directory, with the pages, and in its "job/<template>" the files
// that say how they are named; a pointer file in the jobs directory makes it known. That comes last when a
// job is made and goes first when it ends: whatever happens, each job that is listed is whole.
//
// What goes wrong comes back as a sentence for the user; empty: nothing.

struct job_place {
    std::string id;
    std::string pointer; // <jobs>/<id>.kvn-job
    std::string capture;
};

struct job_record {
    std::string name, info;                             // as the user called it, and his remark
    std::string template_id, template_name;             // what it was made from
    std::string user;                                   // who is logged in
    bool has_job_index = false, has_page_index = false; // forms with values of its own
};

std::string kvn_job_split_job_id(const std::string &pointer);
std::string
clv_job_get_template_path(const std::string &template_id); // "default" when there is none of that id
job_place job_place_of(const std::string &pointer);        // no capture: it cannot be read

// ---- a job's life ----

// The files must have their naming script already. `capture_top`: where pages are captured.
std::string job_store_create(const job_files &files, const job_record &record, const std::string &capture_top,
                             job_place &made);
// What was changed of an open job.
std::string job_store_save(const job_files &files, const job_record &record, const job_place &job);
// As a template of that name, in place of an older one.
std::string job_store_save_template(const job_files &files, const job_record &record,
                                    const std::string &name);
// The user's own one makes room for one that comes with the programs. Its new name; empty: it cannot be
// moved.
std::string job_store_rename_template(const std::string &name);
// No two files of a job may come from, or go to, the same folder.
bool job_store_same_directory(const std::string &one, const std::string &other);

// The next start opens none: the user is done with the last one.
void job_store_forget_last();

// ---- to other machines ----

struct job_copy {
    std::stop_token stop = {};
    std::function<void(int percent)> progress = {};
};
// Into DIRECTORY/<workstation>/<id>; where that is another's, into <id>.2 and so on.
std::string job_store_export(const job_place &job, const std::string &directory, const job_copy &copy = {});
std::string job_store_import(const std::string &source, const std::string &capture_top, job_place &made,
                             const job_copy &copy = {});

// ---- what is wrong with a job's directories ----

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

// ---- all of them ----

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
    int version = 0;
    job_state state = JOB_READABLE;
};
// The newest first, one by one as they are read: a disk that does not answer holds up only what follows.
void job_store_list(const std::function<void(const job_row &row)> &found, const std::stop_token &stop = {});
job_row job_store_read(const std::string &pointer, int version);
