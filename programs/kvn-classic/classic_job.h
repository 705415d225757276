#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A job of the classic program: a name, where its pages go, and how they are scanned. Its pages are numbered
// files in one folder, which is all that there is to know about them.
//
//     <home>/jobs/books.kvn-job               the settings below
//     <home>/jobs/books.last                  the highest page
//     <home>/jobs/job.last                    the name of the job that was open last
//     <home>/images/books/books00001.jpg
//     <home>/images/books/previews/preview00001.dat
//
// The files are those of all releases. Pages are counted from 0; the user sees `start_file_nr` added.
struct classic_job {
    std::string home;   // of the program
    std::string job;    // the name; empty: none
    bool valid = false; // the user has taken it, and its scanner answered: scans may begin

    std::string scan_dir = {}, trace_dir = {};
    std::string scan_file = {}; // how the pages' names begin
    std::string addresse = {}, proxy = {};
    std::string settings = {}; // of the scanner, as they were sent last
    std::string dir_form = {}; // of older releases, kept
    int start_file_nr = 0;
    int file_num_len = 5;          // digits of the numbers, 2 to 5
    int display_preview = 1;       // 0: the image
    int batch_wait_time = 0;       // seconds between the scans of a batch
    int preview_scale = 0;         // the smallest that the scanner is asked for
    int stretch_fast = 0;          // kept
    int display_parameter_box = 0; // 1: in front of the pages

    int scan_file_nr = -1; // the highest page; -1: there is none
};

constexpr int MOST_BATCH_WAIT = 60; // seconds

enum job_file_result {
    JOB_FILE_OK = 0,
    JOB_NOT_VALID = 1,
    JOB_FILE_NOT_WRITTEN = 10006,
    JOB_FILE_NOT_OPENED = 10007
};

// ---- the job ----

void default_init(classic_job &job); // before another one is read: what only belongs to this one goes
void misc_gen_default_dirs(classic_job &job); // of a new job: all that follows from its name

int cfg_write_job(const classic_job &job);
int cfg_read_job(classic_job &job);      // what the file leaves open stays as it is
int cfg_del_job(const classic_job &job); // its pages stay. 1: it is still there
bool cfg_exist_job(const classic_job &job);
std::vector<std::string> cfg_get_jobs(const std::string &home); // sorted

int cfg_put_last_job(const classic_job &job);
std::string cfg_get_last_job(const std::string &home); // empty: there was none

// Why no new job may have that name, or its pages names that begin so, for the user; null: they may.
const char *job_name_fault(std::string_view name);
const char *page_name_fault(std::string_view name);

// ---- its pages ----

struct scan_files {
    int number = -1;
    std::string name;  // "books00001"
    std::string image; // "/home/anna/DRX/images/books/books00001", without the extension
    std::string preview;
};
scan_files job_page(const classic_job &job, int number);
std::string job_page_image(const scan_files &page); // the file, with its extension; empty: it is not there

// The highest page: of those that lie there, or of the job's counter if that is higher. Pages that are lost
// or moved away keep their numbers.
void cfg_read_last(classic_job &job);
int cfg_write_last(const classic_job &job);

std::optional<scan_files> job_next_page(classic_job &job); // nothing: no number is left
// The number of a page that did not come, or that was deleted, is free again if it is the highest.
void job_drop_page(classic_job &job, int number);
bool job_delete_page(classic_job &job, const scan_files &page); // false: it is still there

// Takes a whole image and its preview (empty: it has none) into the job. A page never takes the place of
// another one, unless it `replaces` that. 0, or an errno: then both are where they were.
int job_put_page(classic_job &job, scan_files &page, bool replaces, const std::string &image,
                 const char *extension, const std::string &preview);
