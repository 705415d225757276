#pragma once

#include "finalize/finalize_command.h"
#include "finalize/finalize_control.h"
#include "finalize/finalize_err.h"
#include "finalize/finalize_job_request.h"
#include "finalize/finalize_journal.h"
#include "foundation/log.h"
#include "naming/name_job.h"
#include "platform/process.h"
#include "scan/file_list.h"

#include <future>
#include <unordered_map>

struct finalize_exec_job {
    std::string job_id;
    std::string capture_path;
    bool error_collection = false;
    finalize_job_request request = {}; // when it was asked for
};

// One run of the executor over a command file. finalize_exec_run.cpp has the table of the commands and the
// loop, the other files of that name what the commands do.
class finalize_exec_run
{
public:
    finalize_exec_run(const finalize_exec_job &job, const finalize_control &control, clv_log &log);

    int perform(); // 0 or a finalize_err
    int stop_test();
    void log_free_space(const char *when);

    int position() const { return position_; }
    finalize_status status() const { return status_; }
    // All is done, and the capture directory is no longer needed; where its logs go.
    bool gives_up_capture() const { return gives_up_capture_; }
    const std::string &logs_to() const { return logs_to_; }
    bool gives_up_pages() const { return gives_up_pages_; }
    std::string work_directory() const; // the job's own, with copies of its pages; empty: none

private:
    // Which path a command means: its text in that place, alone or below a directory.
    enum place { NOWHERE, TEXT_0, TEXT_1, CAPTURE_0, IMAGE_0, IMAGE_1, PAGE };
    // What becomes of a command that an earlier run has finished.
    enum finished {
        AGAIN,      // performed: it only sets something in this run
        PAGE_STATE, // the same, but only once the naming script needs the page
        SKIP,
        IF_MISSING, // done again when its file has gone
    };
    struct command_row {
        finalize_word word;
        const char *arguments; // see finalize_read_arguments
        place source, target;
        finished when_finished;
        bool recorded; // its position
        int (finalize_exec_run::*perform)(finalize_command &);
    };
    static const command_row ROWS[];
    static const command_row *find_row(int word);

    // ---- reading ----
    int open(clv_lex &lex, finalize_head &head);
    int read(clv_lex &lex, finalize_command &command, const command_row *&row);
    std::string path_of(place where, const finalize_command &command);
    int fail(int error, const finalize_command &command, const std::string &what);

    // ---- going on where an earlier run was ----
    struct event {
        int at;
        bool removed;
    };
    int look_back();
    bool happened_later(const std::string &path, int at) const;
    bool removed_later(const std::string &path, int at) const;
    bool must_run_again(const command_row &row, const finalize_command &command);
    int perform_one(const command_row &row, finalize_command &command);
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
    int create_directory_of(const std::string &path, int error);
    int log_done(const char *what, const std::string &path); // 0
    int write_text(const finalize_command &command, const std::string &text, int error);
    int begin(finalize_journal::kind kind, const std::vector<std::string> &outputs = {},
              bool ends_beside = false); // true: the caller ends the group before
    bool is_shared(const std::string &file) const;
    bool is_anothers(const std::string &file, bool unmarked) const;
    bool is_anothers(const kvn_copy &page) const;
    int refuse(const std::string &file); // the error of one that is another's
    int may_give_up_pages(const finalize_command &command);
    int close_list(const finalize_command &command);

    // ---- commands: programs (finalize_exec_call.cpp) ----
    int call(finalize_command &);
    std::optional<int> copy_page(const finalize_command &);
    int call_builtin(finalize_command &);
    int finalize_batch(finalize_command &);
    int keep(const std::vector<std::string> &outputs, int at);
    void put_back(const std::vector<std::string> &outputs, int at, bool is_last);
    void forget(const std::vector<std::string> &outputs, int at);
    process_result run_child(const std::vector<std::string> &arguments, const std::string &log_file);
    void log_parameters(const finalize_call &call);
    int run_program(const finalize_call &call);
    int check_outputs(const finalize_call &call);
    void remove_outputs(const finalize_call &call);
    int collect_error(int error, const std::string &text); // 0: the job goes on
    void copy_to_log(const std::string &file, const char *title);

    const finalize_exec_job &job_;
    const finalize_control &control_;
    clv_log &log_;
    const std::string command_file_;
    finalize_journal journal_;
    finalize_head head_;
    std::shared_ptr<file_list> images_;
    std::shared_ptr<name_script> script_; // none for a job that is only deleted
    std::string srcid_;                   // file id of the current page; empty: none
    int position_ = 0;                    // of the current page
    int errors_ = 0;                      // collected
    std::string word_;                    // the last one read
    int unknown_ = 0;                     // tokens that are no command; one may have been meant for a page
    bool is_failed_ = false;              // the current command, and its error was collected
    finalize_status status_ = FINALIZE_STATUS_READY;
    std::string logs_to_;
    bool gives_up_capture_ = false;
    bool gives_up_pages_ = false; // has begun to remove what belongs to them
    bool is_list_closed_ = false; // to others who have the job open
    bool has_pages_ = false, makes_files_ = false;
    bool makes_pages_ = false; // files that may take their place
    bool makes_file(const command_row &row, const finalize_command &command) const;
    bool makes_nothing() const { return has_pages_ && !makes_files_; }

    std::unordered_map<std::string, event> events_; // the last of each path in the finished part
    bool has_page_commands_ = false;                // in the naming script
    std::vector<finalize_command> page_state_;      // commands that set the page, not yet performed
    std::vector<std::string> made_again_;
    std::future<int> infos_;    // see finalize_infos.h; gives 0 or the errno
    int infos_failed_ = 0;      // the same, once it is known
    int lost_ = 0;              // finished files that have gone and cannot be made again
    bool is_repeating_ = false; // the next commands may have been performed by the run before
};
