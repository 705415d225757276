#pragma once

#include <ctime>
#include <string>
#include <vector>

// What is asked of finalize for one job, as its request file (finalize_marker.h) holds it.

enum finalize_mode { FINALIZE_JOB = 0, FINALIZE_AND_DELETE = 1, DELETE_ONLY = 2 };
enum finalize_images {
    ALL_IMAGES = 0,
    MARKED_IMAGES = 4,
    MARKED_IMAGES_NORMAL = 5, // the others become placeholders, so that numbers stay
    WITHOUT_PLACEHOLDER = 6
};

struct finalize_job_request {
    std::string job_id, job_name;
    std::string capture_path; // the job's directory
    std::string job_file;     // its pointer file, "<job>.kvn-job"
    int mode = FINALIZE_JOB;
    int images = ALL_IMAGES;
    int flags = 0;                // the caller's
    bool del_dst_dir = false;     // first empties the directories that the job writes to
    bool merge = false;           // adds to them: none of the files may exist
    bool delete_previous = false; // first removes what the job's last finalize wrote
    bool only_own = false;        // replaces no files of other jobs of its name, since nobody was asked
    int without_drawing = 0;      // so many pages shall leave without what is drawn on them
    int create_time = 0;
    int asked = 0,
        asked_nanoseconds = 0; // when it was decided what becomes of the files that exist; 0: never
    // How often the pages of the job had changed (img_page_changes) when it was asked for, if it is only to
    // be deleted; of a finished job, when it was opened again. -1: unknown.
    int changes = -1;
    std::string finalize_user, kvn_finalize_user; // of the operating system and of the program
    std::vector<std::string> dst_paths;           // the directories that it writes to
    std::string image_path;                       // the job's own one; known once it runs
    std::vector<std::string> earlier;             // of this very job, by their times: see finalize_maker.h
};

// 0, or a finalize_err. A request that does not belong to this job id is refused.
int finalize_request_read(const std::string &path, const std::string &job_id, finalize_job_request &request);
std::string finalize_request_user(const std::string &path); // finalize_user; empty: it cannot be read
int finalize_request_write(const std::string &path, const finalize_job_request &request);
// By the clock of the disk that has the directory: a file server's may be minutes apart from ours.
std::timespec finalize_disk_time(const std::string &directory);
// The file has come, or has changed, since it was decided what becomes of those that exist. While the job
// waits, only others write.
bool finalize_request_is_older(const finalize_job_request &request, const std::string &file);
int finalize_request_set_image_path(const std::string &path, const std::string &image_path);

// The files of a finished job may be older than what it holds now.
void finalize_mark_modified(const std::string &job_id);
// A finished job counts as modified while it is open, so that nobody deletes what has been added when the
// power fails. Closed with the same pages, it is finished again.
void finalize_job_opens(const std::string &job_id, const std::string &capture_path);
void finalize_job_closes(const std::string &job_id, const std::string &capture_path);
