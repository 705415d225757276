/*
 * Writes lines and heads of command files in their text form, and keeps the small files that lie
 * beside each of them. One table links the numbers used in the code to the words in the text. How
 * far a job has come is stored apart in `.pos`, so the command file itself need not change while
 * the job runs. Before a command file is used, finalize_cmd_file_complete can tell whether its
 * writer reached the end. finalize_remove_pos clears away everything that the functions here name
 * beside it.
 */
#include "finalize/finalize_cmd_file.h"

#include "finalize/finalize_err.h"
#include "foundation/clv_lex.h"
#include "foundation/name_table.h"
#include "platform/descriptor.h"
#include "platform/share_with_group.h"
#include "platform/sync_files.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/stat.h>

namespace
{

// These words are the file format: a changed one no longer fits files that were written before.
// Mind the two versions: CMD_VERSION is the long `finalize_job_file_version`, while plain
// `version` is CMD_PAR_VERSION.
constexpr name_id WORDS[] = {
    {"finalize_job_file_version", CMD_VERSION},
    {"head", CMD_HEAD},
    {"images", CMD_IMAGES},
    {"capture_path", CMD_CAPTURE_PATH},
    {"image_path", CMD_IMAGE_PATH},
    {"index_file", CMD_INDEX_FILE},
    {"trace_log_file", CMD_TRACE_LOG_FILE},
    {"text_path", CMD_TEXT_PATH},
    {"tmp_dir", CMD_TMP_DIR},
    {"kvn_tmp_dir", CMD_KVN_TMP_DIR},
    {"top_dir", CMD_TOP_DIR},
    {"job_name", CMD_JOB_NAME},
    {"batch_file", CMD_BATCH_FILE},
    {"multi_page_status_file", CMD_MULTI_PAGE_STATUS_FILE},
    {"delete_only", CMD_DELETE_ONLY},
    {"active_finalize_programs", CMD_ACTIVE_FINALIZE_PROGRAMS},
    {"copy_image", CMD_COPY_IMAGE},
    {"move_image", CMD_MOVE_IMAGE},
    {"move_file", CMD_MOVE_FILE},
    {"move", CMD_MOVE},
    {"copy", CMD_COPY},
    {"copy_dir", CMD_COPY_DIR},
    {"position", CMD_POSITION},
    {"move_file_dst", CMD_MOVE_FILE_DST},
    {"finalize_batch", CMD_FINALIZE_BATCH},
    {"finalize_batch_cmd", CMD_FINALIZE_BATCH_CMD},
    {"create_dir", CMD_CREATE_DIR},
    {"move_dst_dir", CMD_MOVE_DST_DIR},
    {"delete_dir", CMD_DELETE_DIR},
    {"delete_empty_dir", CMD_DELETE_EMPTY_DIR},
    {"delete_dst_dir", CMD_DELETE_DST_DIR},
    {"clean_dst_dir", CMD_CLEAN_DST_DIR},
    {"delete_list", CMD_DELETE_LIST},
    {"delete_file", CMD_DELETE_FILE},
    {"abort_lock", CMD_ABORT_LOCK},
    {"move_log_files", CMD_MOVE_LOG_FILES},
    {"move_log_files_tmp", CMD_MOVE_LOG_FILES_TMP},
    {"text_file", CMD_TEXT_FILE},
    {"start", CMD_START},
    {"finish", CMD_FINISH},
    {"call", CMD_CALL},
    {"callpf", CMD_CALLPF},
    {"callext", CMD_CALLEXT},
    {"call_builtin", CMD_CALL_BUILTIN},
    {"info", CMD_INFO},
    {"deleted", CMD_DELETED},
    {"finalized_deleted", CMD_FINALIZED_DELETED},
    {"echo", CMD_ECHO},
    {"srcid", CMD_SRCID},
    {"single", CMD_SINGLE},
    {"multi", CMD_MULTI},
    {"create_text_file", CMD_CREATE_TEXT_FILE},
    {"create_trace_log", CMD_CREATE_TRACE_LOG},
    {"read_custom_info", CMD_READ_CUSTOM_INFO},
    {"custom_prefix", CMD_CUSTOM_PREFIX},
    {"exec", CMD_EXEC},
    {"joinfiles", CMD_JOINFILES},
    {"block", CMD_BLOCK},
    {"stop", CMD_STOP},
    {"eof", CMD_EOF},
    {"withext", CMD_WITHEXT},
    {"encoding", CMD_ENCODING},
    {"retvalok", CMD_RETVALOK},
    {"no_dst_check", CMD_NO_DST_CHECK},
    {"dstfile", CMD_DSTFILE},
    {"tmpfile", CMD_TMPFILE},
    {"srcfile", CMD_SRCFILE},
    {"prg", CMD_PRG},
    {"parh", CMD_PARH},
    {"par", CMD_PAR},
    {"parameter", CMD_PARAMETER},
    {"parfile", CMD_PARFILE},
    {"content", CMD_CONTENT},
    {"parfilecontent", CMD_PARFILECONTENT},
    {"logfile", CMD_LOGFILE},
    {"testfile", CMD_TESTFILE},
    {"statuscheck", CMD_STATUSCHECK},
    {"statusfile", CMD_STATUSFILE},
    {"testregex", CMD_TESTREGEX},
    {"retry", CMD_RETRY},
    {"log", CMD_LOG},
    {"version", CMD_PAR_VERSION},
    {"delete_dst", CMD_DELETE_DST},
    {"check_len", CMD_CHECK_LEN},
    {"debug", CMD_DEBUG},
    {"utf8", CMD_UTF8},
    {"unicode", CMD_UNICODE},
    {"append", CMD_APPEND},
    {"overwrite", CMD_OVERWRITE},
    {"null", CMD_NULL},
    {"yes", CMD_YES},
    {"no", CMD_NO},
    {"prefix", CMD_PREFIX},
    {"entry_prefix", CMD_ENTRY_PREFIX},
    {"entry", CMD_ENTRY},
    {"entry_postfix", CMD_ENTRY_POSTFIX},
    {"postfix", CMD_POSTFIX},
};

std::string pos_file(const std::string &command_file) { return command_file + ".pos"; }

} // namespace

// The view points into a constant table, so it stays valid for the whole run.
std::span<const name_id> finalize_words() { return WORDS; }

// Makes one whole line with its line end: CMD_IMAGES with the number 12 gives `images 12`. Numbers
// and words are written bare after a blank, while text goes through lex_write_strh, so a value
// from outside belongs in a text argument.
std::string finalize_write_cmd(finalize_word command, std::initializer_list<finalize_argument> arguments)
{
    std::string line = trans_id_str(WORDS, command, "");
    for (const finalize_argument &argument : arguments) {
        if (const auto *text = std::get_if<std::string_view>(&argument))
            lex_write_strh(line, *text);
        else if (const int *number = std::get_if<int>(&argument))
            line += ' ' + std::to_string(*number);
        else
            line.append(" ").append(trans_id_str(WORDS, std::get<finalize_word>(argument), ""));
    }
    return line + '\n';
}

std::string finalize_write_head(const finalize_head &head)
{
    // The version stands before the block, so a reader meets it before any key whose meaning may
    // depend on it.
    std::string out = finalize_write_cmd(CMD_VERSION, {FINALIZE_JOB_FILE_VERSION}) + "head {\n";
    // An empty value leaves out its line, so in the file it cannot be told from one that was never
    // set.
    auto text = [&](finalize_word key, const std::string &value) {
        if (!value.empty())
            out += "  " + finalize_write_cmd(key, {value});
    };
    if (head.delete_only)
        out += "  " + finalize_write_cmd(CMD_DELETE_ONLY);
    text(CMD_JOB_NAME, head.job_name);
    text(CMD_CAPTURE_PATH, head.capture_path);
    // Written even when it is 0; only a job that just deletes has no such line.
    if (!head.delete_only)
        out += "  " + finalize_write_cmd(CMD_IMAGES, {head.images});
    // Here 0 is a value and is written; only an unset one is left out.
    if (head.active_finalize_programs)
        out += "  " + finalize_write_cmd(CMD_ACTIVE_FINALIZE_PROGRAMS, {*head.active_finalize_programs});
    text(CMD_IMAGE_PATH, head.image_path);
    text(CMD_TRACE_LOG_FILE, head.trace_log_file);
    text(CMD_TEXT_PATH, head.text_path);
    text(CMD_TMP_DIR, head.tmp_dir);
    text(CMD_MULTI_PAGE_STATUS_FILE, head.multi_page_status_file);
    text(CMD_KVN_TMP_DIR, head.kvn_tmp_dir);
    text(CMD_BATCH_FILE, head.batch_file);
    return out + "}\n";
}

// Takes a final `eof` as the sign that the writer got to the end. Only the last 64 bytes are read,
// so the check costs the same for a file of any length. A file that cannot be opened counts as
// incomplete.
bool finalize_cmd_file_complete(const std::string &path)
{
    descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    char last[64];
    const off_t size = file.fd < 0 ? 0 : lseek(file.fd, 0, SEEK_END);
    // A file of 1000 bytes is read from 936 on, one of 10 bytes from 0, since the offset must not
    // be negative. Without an open file pread gives -1, which becomes an empty text below.
    const ssize_t got = pread(file.fd, last, sizeof last, std::max<off_t>(size - off_t{sizeof last}, 0));
    std::string_view end(last, std::max<ssize_t>(got, 0));
    // Where there are only blanks, npos + 1 is 0 and nothing is left. Up to 61 blanks or line ends
    // may follow the three letters before they drop out of the 64 bytes.
    end = end.substr(0, end.find_last_not_of(" \t\r\n") + 1); // an editor ends its last line
    return end.ends_with("eof");
}

// Gives -1 when the file is missing, cannot be read or has fewer than four bytes.
// finalize_claim.cpp takes a negative position as a sign that the job has ended, so a valid
// position must not be negative.
int finalize_read_pos(const std::string &command_file)
{
    descriptor file(open(pos_file(command_file).c_str(), O_RDONLY | O_CLOEXEC));
    int32_t position = -1;
    return file.fd >= 0 && read(file.fd, &position, sizeof position) == sizeof position ? position : -1;
}

// Overwrites the same four bytes in place, in the machine's own byte order, and returns 0 only
// once they have been synced. After an error the new position may still be in the file, but it is
// not sure to outlast a power failure.
int finalize_write_pos(const std::string &command_file, int position)
{
    const std::string path = pos_file(command_file);
    const int32_t bytes = position;
    descriptor file(make_file(path, O_RDWR));
    struct stat before;
    // The size has to be taken before the write, since afterwards it is four bytes in either case.
    if (file.fd < 0 || fstat(file.fd, &before) != 0 ||
        pwrite(file.fd, &bytes, sizeof bytes, 0) != sizeof bytes)
        return FINALIZE_ERR_WRITE_POS;
    // Also true for an empty file that a run left when it was cut off before its first write.
    // Later calls change only the content, for which the cheaper fdatasync is enough.
    const bool is_new = before.st_size == 0; // its name has to reach the disk too
    return (is_new ? sync_files({path}) : fdatasync(file.fd) == 0) ? 0 : FINALIZE_ERR_WRITE_POS;
}

void finalize_remove_pos(const std::string &command_file)
{
    // `.pos` goes last: if this is cut off, the position can still be read, and the job does not
    // pass for ended while others of its files lie there. Files that do not exist are no matter,
    // since the results of unlink are not looked at.
    for (const auto &file :
         {finalize_errors_file, finalize_append_file, finalize_infos_file, finalize_done_file, pos_file})
        unlink(file(command_file).c_str());
}

// This name and the three below depend on the command file's path alone, so they can be found
// again after a restart. Another such file has to be added to the list in finalize_remove_pos, or
// it stays behind.
std::string finalize_errors_file(const std::string &command_file) { return command_file + ".errors"; }

std::string finalize_append_file(const std::string &command_file) { return command_file + ".append"; }

std::string finalize_infos_file(const std::string &command_file) { return command_file + ".infos"; }

std::string finalize_done_file(const std::string &command_file) { return command_file + ".done"; }
