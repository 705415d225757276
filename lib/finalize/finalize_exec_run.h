#pragma once

#include "finalize/finalize_command_reader.h"
#include "finalize/finalize_control.h"
#include "finalize/finalize_err.h"
#include "finalize/finalize_hidden.h"
#include "finalize/finalize_job_request.h"
#include "finalize/finalize_journal.h"
#include "finalize/finalize_new_files.h"
#include "finalize/finalize_page_work.h"
#include "finalize/finalize_program.h"
#include "foundation/log.h"
#include "naming/name_job.h"
#include "platform/process.h"

#include <future>
#include <unordered_map>

// One run of the executor over a command file. finalize_exec_run.cpp has the table of the commands and the
// loop, the other files of that name have what the commands do.
class finalize_exec_run
{
public:
    // `collects_errors`: see finalize_exec.h.
    finalize_exec_run(const finalize_job_request &job, bool collects_errors, const finalize_control &control,
                      clv_log &log);

    int perform(); // 0 or a finalize_err
    int stop_test();
    void log_free_space(const char *when);

    int position() const { return page_.position; }
    finalize_status status() const { return status_; }
    // All is done, and the capture directory is no longer needed; where its logs go.
    bool gives_up_capture() const { return gives_up_capture_; }
    const std::string &logs_to() const { return logs_to_; }
    bool gives_up_pages() const { return gives_up_pages_; }
    std::string work_directory() const; // the job's own, with copies of its pages; empty: none

private:
    // What becomes of a command that an earlier run has finished.
    enum finished {
        AGAIN,      // performed: it only sets something in this run
        PAGE_STATE, // the same, but only once the naming script needs the page
        SKIP
    };
    // What a command means for the pages beside its own.
    enum beside {
        ALONE,  // they have ended before it, and begin behind it
        AMONG,  // they go on
        IN_TURN // the same, but those before this one need the naming script no more
    };
    struct command_row {
        finalize_word word;
        finalize_form form;
        finished when_finished;
        bool recorded; // its position
        beside pages;
        int (finalize_exec_run::*perform)(finalize_command &);
    };
    static const command_row ROWS[];
    static const command_row *find_row(int word);

    int unreadable(int error, const std::string &message); // the error
    std::string reason_text(const std::string &written) const;
    std::string others_text(const std::string &file) const; // that another job has its name
    int fail(int error, const finalize_command &command, const std::string &what);
    int refuse(int error, const finalize_command &command, std::string text); // for a reason of our own

    bool has_changed_others(const finalize_command &command);
    int look_back();
    int begin_run();
    int read_next(finalize_command &next);
    int perform_all();
    int pass_over(const finalize_command &token);
    int end_run(int error);
    int perform_next(finalize_command &next); // unless the run is to stop
    int perform_one(const command_row &row, finalize_command &command);
    bool is_for_user(const std::string &file);
    bool makes_file(const command_row &row, const finalize_command &command);
    bool makes_nothing() const { return has_pages_ && !makes_files_; }
    int load_page();
    int finish_infos();
    bool is_info(const std::string &path) const;

    // ---- the naming script ----
    int start_script(); // once
    int run_function(const char *function, const name_page &page);
    std::string script_text(const char *variable) const;

    // ---- commands: pages and lists ----
    int start(finalize_command &);
    int finish(finalize_command &);
    bool pages_have_changed();
    int abort_lock(finalize_command &);
    int set_list_flags(uint32_t set, uint32_t clear);
    int set_position(finalize_command &);
    int set_srcid(finalize_command &);
    int nothing(finalize_command &) { return 0; }
    int info(finalize_command &);
    int set_status(finalize_command &);
    int keep_logs(finalize_command &);
    int read_custom_info(finalize_command &);
    int custom_prefix(finalize_command &);

    // ---- commands: files (finalize_exec_files.cpp) ----
    int copy_or_move(finalize_command &);
    int copy_dir(finalize_command &);
    int create_dir(finalize_command &);
    int delete_dir(finalize_command &);
    int delete_empty_dir(finalize_command &);
    int clean_dst_dir(finalize_command &);
    int delete_list(finalize_command &);
    int delete_file(finalize_command &);
    int echo(finalize_command &);
    int text_file(finalize_command &);
    int create_text_file(finalize_command &);
    int create_trace_log(finalize_command &);
    int exec(finalize_command &);
    int joinfiles(finalize_command &);
    bool create_directory_of(const std::string &path);
    int log_done(const char *what, const std::string &path); // 0
    int write_text(const finalize_command &command, const std::string &text, int error);
    int begin(finalize_journal::kind kind, const std::vector<std::string> &outputs = {},
              bool is_known = false); // what it reads: then the caller begins with the journal
    int may_give_up_pages(const finalize_command &command);
    int close_list(const finalize_command &command);
    bool keeps_earlier();

    // ---- commands: programs (finalize_exec_call.cpp) ----
    int call(finalize_command &);
    std::optional<int> copy_page(const finalize_command &);
    int call_builtin(finalize_command &);
    int finalize_batch(finalize_command &);
    int begin_call(const finalize_call &call, bool is_plain);
    int write_inputs(finalize_command &command);
    finalize_program::surroundings surroundings();
    std::vector<std::string> working_folders() const; // of its programs
    int report(const finalize_command &command, const finalize_program::outcome &last,
               const finalize_new_files &files);
    std::string keep_output_of(const finalize_call &call, bool has_failed); // gives what it said
    std::string page_log() const;
    int keep(const finalize_in_place &files);
    int end_in_place(const finalize_command &command, const finalize_in_place &files);
    bool tell(finalize_new_files &files, finalize_call &call);
    process_result run_child(const std::vector<std::string> &arguments, const std::string &log_file);
    int collect_error(int error, const std::string &text); // 0: the job goes on
    void copy_to_log(const std::string &file, const char *title);

    const finalize_job_request &job_;
    const bool collects_errors_;
    const finalize_control &control_;
    clv_log &log_;
    finalize_command_reader commands_;
    const finalize_head &head_; // theirs
    finalize_journal journal_;
    std::shared_ptr<name_script> script_; // none for a job that is only deleted
    finalize_page page_;
    int errors_ = 0;  // collected
    int unknown_ = 0; // tokens that are no command; one may have been meant for a page
    finalize_status status_ = FINALIZE_STATUS_READY;
    std::string logs_to_;
    bool gives_up_capture_ = false;
    bool gives_up_pages_ = false; // has begun to remove what belongs to them
    bool is_list_closed_ = false; // to others who have the job open
    bool has_pages_ = false, makes_files_ = false;
    bool makes_pages_ = false;                       // files that may take their place
    std::unordered_map<std::string, bool> for_user_; // directories
    bool has_page_commands_ = false;                 // in the naming script
    std::future<int> infos_;                         // see finalize_infos.h; gives 0 or the errno
    int infos_failed_ = 0;                           // the same, once it is known
    bool is_repeating_ = false; // the next commands may have been performed by the run before

    finalize_page_work pages_; // the last member: its threads use the others
};
