#pragma once

#include "foundation/name_table.h"

#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>

// The command file of a job, "finalize.job" in its capture directory: the generator writes it once, the
// executor performs it command by command and, after a crash, a pause or an error, goes on where it was.
//
//     finalize_job_file_version 1
//     head { ... }
//     commands
//     eof
//
// Naming scripts print most of the commands. A file counts only when its last word is "eof": it gets
// its name, by a rename, when all of it is on the disk.

inline constexpr char FINALIZE_JOB_FILE[] = "finalize.job";
inline constexpr int FINALIZE_JOB_FILE_VERSION = 1;

enum finalize_word : int {
    CMD_NONE = 20000,
    // the head
    CMD_VERSION,
    CMD_HEAD,
    CMD_IMAGES,
    CMD_CAPTURE_PATH,
    CMD_IMAGE_PATH,
    CMD_INDEX_FILE,
    CMD_TRACE_LOG_FILE,
    CMD_TEXT_PATH,
    CMD_TMP_DIR,
    CMD_KVN_TMP_DIR,
    CMD_TOP_DIR,
    CMD_JOB_NAME,
    CMD_BATCH_FILE,
    CMD_MULTI_PAGE_STATUS_FILE,
    CMD_DELETE_ONLY,
    CMD_ACTIVE_FINALIZE_PROGRAMS,
    // commands
    CMD_COPY_IMAGE,
    CMD_MOVE_IMAGE,
    CMD_MOVE_FILE,
    CMD_MOVE,
    CMD_COPY,
    CMD_COPY_DIR,
    CMD_POSITION,
    CMD_MOVE_FILE_DST,
    CMD_FINALIZE_BATCH,
    CMD_FINALIZE_BATCH_CMD,
    CMD_CREATE_DIR,
    CMD_MOVE_DST_DIR,
    CMD_DELETE_DIR,
    CMD_DELETE_EMPTY_DIR,
    CMD_DELETE_DST_DIR,
    CMD_CLEAN_DST_DIR,
    CMD_DELETE_LIST,
    CMD_DELETE_FILE,
    CMD_ABORT_LOCK,
    CMD_MOVE_LOG_FILES,
    CMD_MOVE_LOG_FILES_TMP,
    CMD_TEXT_FILE,
    CMD_START,
    CMD_FINISH,
    CMD_CALL,
    CMD_CALLPF,
    CMD_CALLEXT,
    CMD_CALL_BUILTIN,
    CMD_INFO,
    CMD_DELETED,
    CMD_FINALIZED_DELETED,
    CMD_ECHO,
    CMD_SRCID,
    CMD_SINGLE,
    CMD_MULTI,
    CMD_CREATE_TEXT_FILE,
    CMD_CREATE_TRACE_LOG,
    CMD_READ_CUSTOM_INFO,
    CMD_CUSTOM_PREFIX,
    CMD_EXEC,
    CMD_JOINFILES,
    CMD_BLOCK,
    CMD_STOP,
    CMD_EOF,
    // parameters of callext
    CMD_WITHEXT,
    CMD_ENCODING,
    CMD_RETVALOK,
    CMD_NO_DST_CHECK,
    CMD_DSTFILE,
    CMD_TMPFILE,
    CMD_SRCFILE,
    CMD_PRG,
    CMD_PARH,
    CMD_PAR,
    CMD_PARAMETER,
    CMD_PARFILE,
    CMD_CONTENT,
    CMD_PARFILECONTENT,
    CMD_LOGFILE,
    CMD_TESTFILE,
    CMD_STATUSCHECK,
    CMD_STATUSFILE,
    CMD_TESTREGEX,
    CMD_RETRY,
    CMD_LOG,
    CMD_PAR_VERSION,
    CMD_DELETE_DST,
    CMD_CHECK_LEN,
    CMD_DEBUG,
    // other words
    CMD_UTF8,
    CMD_UNICODE,
    CMD_APPEND,
    CMD_OVERWRITE,
    CMD_NULL,
    CMD_YES,
    CMD_NO,
    CMD_PREFIX,
    CMD_ENTRY_PREFIX,
    CMD_ENTRY,
    CMD_ENTRY_POSTFIX,
    CMD_POSTFIX,
};

// For clv_lex, with LEX_NEWLINE_BLANK | LEX_ESCAPES.
std::span<const name_id> finalize_words();

struct finalize_head {
    std::string job_name;
    std::string capture_path; // required
    int images = 0;           // entries of the page list
    std::optional<int> active_finalize_programs;
    std::string image_path; // where the job's files go; required
    std::string trace_log_file;
    std::string text_path;
    std::string tmp_dir;
    std::string multi_page_status_file;
    std::string kvn_tmp_dir; // holds a folder for each job
    std::string batch_file;
    bool delete_only = false; // no naming script is run
};

// The version line and the head; what is empty is left out. The paths are taken as they are: they have passed
// name_path_valid, and image_path also finalize_check_finalize_path.
std::string finalize_write_head(const finalize_head &head);

// A command with its arguments and a line end: finalize_write_cmd(CMD_COPY_DIR, {from, to}). Texts may hold
// anything.
using finalize_argument = std::variant<std::string_view, int, finalize_word>;
std::string finalize_write_cmd(finalize_word command,
                               std::initializer_list<finalize_argument> arguments = {});

// The file is there and ends in "eof": whatever was asked for is to be executed as it stands.
bool finalize_cmd_file_complete(const std::string &path);

// ---- how far the executor came ----

// "finalize.job.pos": four bytes, the offset of the last command whose results are on the disk. -1: none yet.
int finalize_read_pos(const std::string &command_file);
// On the disk when it returns. 0, or FINALIZE_ERR_WRITE_POS.
int finalize_write_pos(const std::string &command_file, int position);
// When the command file is not gone on with, and before another one takes its name.
void finalize_remove_pos(const std::string &command_file);
// "finalize.job.errors": there once an error was collected, for a later run that goes on behind it.
std::string finalize_errors_file(const std::string &command_file);
// "finalize.job.append", there while a group of commands appends to a file: see finalize_journal.h.
std::string finalize_append_file(const std::string &command_file);
// "finalize.job.infos": see finalize_infos.h.
std::string finalize_infos_file(const std::string &command_file);
// "finalize.job.done", there once all files are made anew: the last command that had been performed before.
std::string finalize_done_file(const std::string &command_file);
