/*
 * Performs the file commands of a finalize run: copy, move, write, join and remove. A command
 * method checks its paths, opens a step in the journal with begin where needed, does the work,
 * reports the names that changed, and returns 0 or an error code. Removing whatever holds the
 * job's pages goes through may_give_up_pages, which also closes the job's list to others. The
 * methods share flags on what has been given up and on whether the run is still repeating an
 * earlier one, so the order of the commands matters.
 */
#include "finalize/finalize_exec_run.h"

#include "config/kvn_cfg_job_dir.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_path.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lock.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/joinfiles.h"
#include "foundation/name_table.h"
#include "imgmng/img_page.h"
#include "platform/replace_file.h"
#include "scan/file_list_files.h"
#include "scan/img_list.h"

#include <cstring>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

// The commands that copy, write and remove files.

using run = finalize_exec_run;

// A page's file may be a folder.
static bool remove_made(const std::string &path)
{
    // A path that does not exist counts as removed. The reason of a failure is put into errno,
    // where rmdir and the other system calls leave theirs.
    std::error_code error;
    std::filesystem::remove_all(path, error);
    errno = error.value();
    return !error;
}

// The outputs are all checked before the journal hears of the step, so a refused command leaves no
// new step behind. With is_known the checks still run, but no step is recorded.
int run::begin(finalize_journal::kind kind, const std::vector<std::string> &outputs, bool is_known)
{
    // A new step lies beyond the point where an earlier run was cut off. From here on copy_or_move
    // no longer takes a missing source for a finished move.
    is_repeating_ = false;
    for (const std::string &output : outputs) {
        if (write_protected(output.c_str())) {
            clv_log_print(log_, "ERROR(%d): write-protected >%s<\n", FINALIZE_ERR_OPEN_FILE, output.c_str());
            return FINALIZE_ERR_OPEN_FILE;
        }
        if (is_for_user(output) && journal_.is_others(output))
            return refuse(FINALIZE_ERR_DOUBLE_NAME, {}, others_text(output));
    }
    const int error = is_known ? 0 : journal_.begin(kind, outputs);
    if (error)
        clv_log_print(log_, "ERROR(%d): what was done before could not be written: %s\n", error,
                      strerror(errno));
    return error;
}

bool run::create_directory_of(const std::string &path)
{
    const std::string directory = clv_split_path_file(path).directory;
    std::vector<std::string> created; // their names have to reach the disk too
    // This has to be collected before cre_dir, as afterwards they all exist. If /a is there and
    // /a/b/c is wanted, the list becomes /a/b/c, /a/b.
    for (std::string each = directory; !each.empty() && !clv_exists(each.c_str());
         each = clv_split_path_file(each).directory)
        created.push_back(each);
    if (cre_dir(nullptr, directory.c_str()) != CRE_DIR_OK)
        return false;
    for (const std::string &each : created)
        journal_.changed(each);
    return true;
}

// There is no begin here: the journal's own copy and move take both names.
int run::copy_or_move(finalize_command &command)
{
    const bool is_copy = !command.moves();
    const std::string &from = command.source, &to = command.target;
    if (from.empty())
        return fail(FINALIZE_ERR_SRC_LIST, command, "read source list");
    // The source may be the result of an earlier command that the journal has not put in place
    // yet. It is settled first, and only then is a missing source believed.
    if (!clv_exists(from.c_str()))
        if (int error = journal_.settle()) // it may be on its way there
            return error;
    if (!clv_exists(from.c_str())) {
        // Moved by the run before, which was cut off. Whatever else it means, what is there stays.
        if (!is_copy && is_repeating_ && clv_exists(to.c_str())) {
            clv_log_print(log_, "RECOVERY move >%s<\n", to.c_str());
            return 0;
        }
        // No system call has failed here, so the reason is set by hand.
        errno = ENOENT;
        return fail(is_copy ? FINALIZE_ERR_COPY : FINALIZE_ERR_MOVE, command, "no source");
    }
    if (!create_directory_of(to))
        return fail(FINALIZE_ERR_IMAGE_DIR, command, "create dir");
    // A move leaves the flag alone, so that several moves in a row which the earlier run had done
    // can be recognized one after the other.
    if (is_copy)
        is_repeating_ = false;
    if (int error = is_copy ? journal_.copy({from, to}) : journal_.move(from, to))
        return fail(error, command, is_copy ? "copy file" : "move file");
    clv_log_print(log_, "%s >%s<->%s<\n", is_copy ? "copy" : "move", from.c_str(), to.c_str());
    return 0;
}

// What cannot be copied is in the log, and the job goes on without it.
int run::copy_dir(finalize_command &command)
{
    // The step is begun without outputs, as they are not known yet; the loop asks for each target
    // whether it belongs to another job.
    if (int error = begin(finalize_journal::CREATE))
        return error;
    for (const std::string &file : dir_list_rec(command.source.c_str())) {
        const std::string to = gen_path({command.target, file});
        // The order counts: for a target that is another job's, no folder is created and nothing
        // is copied. The result of fail is dropped, so the loop goes on with the next file.
        if (journal_.is_others(to) || !create_directory_of(to) ||
            journal_.copy_now({gen_path({command.source, file}), to}))
            fail(FINALIZE_ERR_COPY, command, file);
    }
    return 0;
}

int run::create_dir(finalize_command &command)
{
    if (int error = begin(finalize_journal::CREATE))
        return error;
    journal_.changed(command.target);
    return cre_dir(nullptr, command.target.c_str()) == CRE_DIR_OK
               ? 0
               : fail(FINALIZE_ERR_IMAGE_DIR, command, "create dir");
}

// ---- removing ----

int run::log_done(const char *what, const std::string &path)
{
    // Returns 0 so that a command can log its success and end in one statement.
    clv_log_print(log_, "%s >%s<\n", what, path.c_str());
    return 0;
}

// Asked before anything that holds the job's pages is removed: all that was made of them must be there.
int run::may_give_up_pages(const finalize_command &command)
{
    // What is still open is finished first. The list is closed last, when nothing else speaks
    // against removing, because that shuts others out of the job.
    if (int error = finish_infos())
        return error;
    const bool has_nothing = has_pages_ && !makes_pages_;
    // The first that applies wins: errors, then a job with pages that makes no files of them, then
    // pages that are unknown. The caller gets this code, not the result of refuse.
    const int error = errors_       ? FINALIZE_ERR_COLLECTED
                      : has_nothing ? FINALIZE_ERR_NOTHING
                      : unknown_    ? FINALIZE_ERR_PARSE
                                    : 0;
    if (error)
        refuse(error, command,
               has_nothing ? "the pages stay: the job makes no files of them"
                           : "the pages stay: not all could be finalized");
    return error ? error : close_list(command);
}

// Others may have the job open. What they have brought since is in none of the finished files, and keeps the
// job. From here on it takes nothing more (img_work).
int run::close_list(const finalize_command &command)
{
    // Several commands of a run may come here; only the first call does the work, the later ones
    // get 0 at once.
    if (std::exchange(is_list_closed_, true))
        return 0;
    if (const std::string file = finalize_finished_in(job_.capture_path); !file.empty())
        return refuse(FINALIZE_ERR_DELETE_DIR, command,
                      "the job stays: with its folder this finished file would go: " + file);
    const std::string path = kvn_gen_file_list_path(job_.capture_path.c_str());
    clv_lock lock;
    // Waiting for the list can be broken off by the stop control; stop_test then gives the result.
    // The lock is a local variable and spans both the comparison and the closing.
    if (!file_list_hold(path, lock, control_.stop))
        return stop_test();
    const auto list = file_list_open(path.c_str());
    const std::string data = list ? file_list_get_head_data(*list) : "";
    auto head = img_list_record<img_list_head>(data);
    if (data.empty() || head.flags & ABORT_LOCK) // there is none; or the run before has closed it
        return 0;
    // -1 means that there is no count to compare with, and then nothing counts as changed.
    // Otherwise a known count of 7 and a present one of 8 means that somebody has worked on the
    // job.
    int known = -1;
    if (head_.delete_only)
        known = job_.changes;
    else if (commands_.images)
        known = img_list_record<img_list_head>(file_list_get_head_data(*commands_.images)).trans_count;
    errno = 0;
    const auto has_changed = [&] { return known >= 0 && known != img_page_changes(job_.capture_path, head); };
    const auto set_closed = [&](bool on) {
        // Only this one bit is set or cleared; the other flags keep their values.
        head.flags = on ? head.flags | ABORT_LOCK : head.flags & ~uint32_t{ABORT_LOCK};
        // No more is written than was read: if the list has a head of 40 bytes and the record here
        // takes 48, the last 8 are left out and the head keeps its size.
        return file_list_set_head_data(*list, img_list_data(head).substr(0, data.size())) > 0;
    };
    // Asked before closing and again after it. The second time catches a change made between the
    // first look and the closing; the list is then opened again and the job stays.
    if (!has_changed()) {
        if (!set_closed(true))
            return fail(FINALIZE_ERR_LIST_HEAD, command, "the job cannot be closed to others");
        if (!has_changed())
            return 0;
        set_closed(false); // somebody was just writing a value
    }
    return refuse(FINALIZE_ERR_CHANGED, command,
                  "others have scanned into it or changed it: finalize it again");
}

int run::delete_dir(finalize_command &command)
{
    const std::string &directory = command.source;
    // A step up to the last recorded one was done by an earlier run and is not done again.
    const bool is_finished = command.at <= journal_.recorded();
    const bool is_capture = finalize_path_holds(job_.capture_path, directory);
    // True for a folder within the capture directory that also holds the command list this run is
    // reading.
    const bool is_all = is_capture && finalize_path_holds(directory, commands_.path());
    // The capture directory itself and its logs go when the run has ended.
    if (is_all || (is_capture && finalize_path_holds(directory, gen_path({job_.capture_path, "log"})))) {
        // Nothing is removed at this point: it is only noted and asked whether the pages may go.
        gives_up_capture_ |= is_all;
        return may_give_up_pages(command);
    }
    // Whatever lies in the capture directory counts as pages, except its tmp folder: with /c as
    // the capture path, /c/images does and /c/tmp/x does not.
    const bool has_pages =
        is_capture && !finalize_path_holds(gen_path({job_.capture_path, "tmp"}), directory);
    if (is_finished || !clv_exists(directory.c_str())) {
        // This run has to know that the pages are gone, even though it did not remove them itself.
        gives_up_pages_ |= has_pages && is_finished; // an earlier run did
        return 0;
    }
    // A folder without pages must pass the path check and must not contain the capture directory,
    // or the job would go with it.
    if (!has_pages && (finalize_check_finalize_path(directory.c_str()) ||
                       finalize_path_holds(directory, job_.capture_path)))
        return fail(FINALIZE_ERR_DELETE_DIR, command, "not a directory to delete");
    if (int error = has_pages ? may_give_up_pages(command) : 0)
        return error;
    if (int error = begin(finalize_journal::REMOVE))
        return error;
    // The exchange makes this happen only before the first folder with pages goes. What the batch
    // file's programs wrote may still be in the system's buffers, and the pages are its only
    // source.
    if (has_pages && !std::exchange(gives_up_pages_, true) && !head_.batch_file.empty())
        sync(); // only the user knows where his batch file writes
    // Removing a folder changes its parent, so that is the name the journal gets.
    journal_.changed(clv_split_path_file(directory).directory);
    return remove_made(directory) ? log_done("delete_dir", directory)
                                  : fail(FINALIZE_ERR_DELETE_DIR, command, "delete dir");
}

int run::delete_empty_dir(finalize_command &command)
{
    if (!clv_exists(command.source.c_str()))
        return 0;
    if (int error = begin(finalize_journal::REMOVE))
        return error;
    journal_.hidden().close();
    if (if_files_in_dir(command.source.c_str())) // once the moves out of it are done
        return 0;
    journal_.changed(clv_split_path_file(command.source).directory);
    if (rmdir(command.source.c_str()) == 0)
        return log_done("delete_empty_dir", command.source);
    // Somebody may have put a file there between the look above and rmdir. The folder then stays,
    // and that is no error.
    return errno == ENOTEMPTY ? 0 : fail(FINALIZE_ERR_DELETE_DIR, command, "delete empty dir");
}

// What earlier runs have made may be all that there is of some pages.
bool run::keeps_earlier()
{
    // A job that only deletes never keeps them. Any other does after an error, with unknown pages,
    // or when it makes no files itself.
    const bool keeps = !head_.delete_only && (errors_ || unknown_ || !makes_files_);
    if (keeps)
        clv_log_puts(log_, "INFO: the files of earlier runs stay: not all could be finalized\n");
    return keeps;
}

// Only what earlier jobs of this name have made goes, and was there when that was asked for.
int run::clean_dst_dir(finalize_command &command)
{
    const std::string &directory = command.source;
    if (!clv_exists(directory.c_str()) || keeps_earlier())
        return 0;
    // Emptying a folder that contains the capture directory could take the job's own pages.
    if (finalize_check_finalize_path(directory.c_str()) || finalize_path_holds(directory, job_.capture_path))
        return fail(FINALIZE_ERR_DELETE_DIR, command, "not a directory to empty");
    if (int error = begin(finalize_journal::REMOVE))
        return error;
    journal_.changed(directory);
    // Must come before the search, so that finalize_find sees the folder without unfinished work
    // in it.
    journal_.hidden().close();
    const finalize_found found = finalize_find(directory, job_);
    // For /d as the directory and /d/a/b/x.jpg as the file, /d/a/b and then /d/a are tried. The
    // first folder that is not empty ends it, and the comparison of lengths spares /d itself.
    for (const std::string &file : found.earlier) {
        // The file is newer than the request, so whoever asked for the job could not have meant
        // it.
        if (finalize_request_is_older(job_, file))
            continue;
        if (!remove_made(file))
            return fail(FINALIZE_ERR_DELETE_DIR, command, "empty dir");
        clv_log_print(log_, "delete >%s<\n", file.c_str());
        // Folders that are empty now go too.
        for (std::string parent = clv_split_path_file(file).directory;
             parent.size() > directory.size() && rmdir(parent.c_str()) == 0;)
            parent = clv_split_path_file(parent).directory;
    }
    return log_done("clean_dst_dir", directory);
}

int run::delete_list(finalize_command &command)
{
    // Without the list the pages can no longer be found as a job, so it goes under the same
    // conditions as they do.
    if (int error = may_give_up_pages(command))
        return error;
    if (int error = begin(finalize_journal::REMOVE))
        return error;
    return file_list_unlink(command.source.c_str()) == 0 ? log_done("delete_list", command.source)
                                                         : fail(FINALIZE_ERR_UNLINK, command, "unlink list");
}

int run::delete_file(finalize_command &command)
{
    const std::string &file = command.source;
    if (file.empty())
        clv_log_puts(log_, "finalize_exec_delete_file WARNING no file\n");
    // A file that the journal still has to put in place is not visible yet, but has to be removed
    // all the same.
    if (!clv_exists(file.c_str()) && !journal_.awaits(file))
        return 0;
    if (int error = begin(finalize_journal::REMOVE))
        return error;
    // What another job of this name has made since was never ours to remove, nor what somebody has changed
    // since the job was asked for. What this run has made stays, too: to some disks "A.jpg" is "a.jpg". And a
    // folder only goes with all that it holds when it surely is ours.
    finalize_job_request own = job_;
    // Set on a copy, so that other questions about the job are not narrowed.
    own.only_own = true;
    const finalize_maker maker = finalize_maker_of(file, own);
    // Age does not protect a file that this run has used, nor anything once the capture directory
    // is given up.
    const bool is_new =
        !gives_up_capture_ && !journal_.has_used(file) && finalize_request_is_older(job_, file);
    const bool stays = maker == MAKER_THIS || maker == MAKER_ANOTHER || is_new || journal_.is_own(file);
    // Folders are treated more strictly than files. A folder of unknown maker stays, while an old
    // file of unknown maker goes; and a file that is not for the user goes even if one of the
    // reasons to stay holds.
    if (clv_is_dir(file.c_str()) ? stays || maker == MAKER_UNKNOWN : stays && is_for_user(file))
        return log_done("a job has made and keeps", file);
    if (maker == MAKER_NAMED && keeps_earlier())
        return 0;
    journal_.changed(clv_split_path_file(file).directory);
    return remove_made(file) ? log_done("delete_file", file)
                             : fail(FINALIZE_ERR_UNLINK, command, "unlink file");
}

// ---- writing ----

int run::write_text(const finalize_command &command, const std::string &text, int error)
{
    // The caller's error code stands for a failure to create the folder or to write; an error from
    // begin is passed on as it is.
    if (!create_directory_of(command.target))
        return fail(error, command, "create dir");
    // A target that this run has already made needs no second step in the journal, but is still
    // checked for write protection.
    if (int unsettled = begin(finalize_journal::CREATE, {command.target}, journal_.is_own(command.target)))
        return unsettled;
    return journal_.write(command.target, text) == 0 ? 0 : fail(error, command, "write file");
}

int run::echo(finalize_command &command)
{
    const std::string &text = command.texts[0];
    if (command.choice != CMD_APPEND)
        return write_text(command, text, FINALIZE_ERR_OPEN_FILE);
    // Appending does not pass through begin, so the end of repeating is noted here.
    is_repeating_ = false;
    return journal_.append(command.target, text) == 0 ? 0
                                                      : fail(FINALIZE_ERR_OPEN_FILE, command, "append to");
}

int run::text_file(finalize_command &command)
{
    return write_text(command, command.texts[1], FINALIZE_ERR_TEXT_FILE);
}

int run::create_text_file(finalize_command &command)
{
    if (head_.delete_only)
        return 0;
    if (int error = load_page())
        return error;
    // The script counts from 1 here: the page at position 0 is passed as 1. The function leaves
    // its text in a variable, which is read afterwards.
    if (int error =
            run_function("__func_text_entry__", {.image_pos = page_.position + 1, .images = head_.images}))
        return error;
    const std::string text = script_text("__var_text_entry__");
    return write_text(command, text.empty() ? "Missing text entry in numbering script." : text,
                      FINALIZE_ERR_TEXT_FILE);
}

int run::create_trace_log(finalize_command &command)
{
    if (head_.delete_only)
        return 0;
    if (int error = load_page())
        return error;
    // With "x" as the text and k as the kind, the function is __func_x_trace_log_k__; without a
    // text it is __func_trace_log_k__. The variable differs only in its first word.
    const std::string name = command.texts[0].empty() ? "" : command.texts[0] + '_';
    const char *const kind = trans_id_str(finalize_words(), command.choice, "");
    auto named = [&](const char *what) {
        return clv_strdup_printf("__%s_%strace_log_%s__", what, name.c_str(), kind);
    };
    // A function that fails leaves the file empty.
    const int error =
        run_function(named("func").c_str(), {.image_pos = page_.position, .images = head_.images});
    return write_text(command, error ? "" : script_text(named("var").c_str()) + '\n', FINALIZE_ERR_OPEN_FILE);
}

int run::exec(finalize_command &command)
{
    if (int error = load_page())
        return error;
    if (!script_)
        return fail(FINALIZE_ERR_FUNCTION, command, "no naming script");
    if (int error = begin(finalize_journal::CREATE, {command.target}))
        return error;
    name_exec_script(*script_, command.texts[0].c_str(),
                     {.image_pos = page_.position, .images = head_.images});
    // Asked before the script's error is looked at, so that a stopped run is reported as stopped
    // and not as a failed function.
    if (int stopped = stop_test())
        return stopped;
    // The script writes by itself, so the journal is told to look around the target for what has
    // changed since the group began.
    journal_.changed_around(command.target, journal_.group_began());
    if (script_->error)
        return refuse(FINALIZE_ERR_FUNCTION, command,
                      finalize_full_disk({}, {command.target}, working_folders()) + command.texts[0]);
    // A script that ends without an error has still failed if its file is not there.
    return clv_exists(command.target.c_str()) ? log_done("exec", command.target)
                                              : fail(FINALIZE_ERR_CREATE_FILE, command, "create file");
}

int run::joinfiles(finalize_command &command)
{
    if (!create_directory_of(command.target))
        return fail(FINALIZE_ERR_CREATE_DIR, command, "create dir");
    // Has to precede the look for the command file, which may come from a copy that is not in
    // place until then.
    if (int error = begin(finalize_journal::CREATE, {command.target}))
        return error;
    if (!clv_exists(command.source.c_str())) // a copy made just before has its name by now
        return fail(FINALIZE_ERR_NO_FILE, command, "no command file");
    finalize_call call;
    call.arguments = {"joinfiles", "-cmd-file", command.source};
    call.outputs = {command.target};
    finalize_new_files files(journal_.hidden(), command.at);
    // The output may get another path here, which is why the code below asks for call.outputs[0]
    // and not for the target.
    tell(files, call); // or it takes its place in one step, and is not told who else wants that
    if (!files.open())
        return fail(FINALIZE_ERR_COPY, command, "make a folder for what is not finished");
    // The first argument is the program's name and is skipped: the function gets -cmd-file and the
    // path.
    if (main_joinfiles(arg_cursor({call.arguments.begin() + 1, call.arguments.end()})) != 0)
        return fail(FINALIZE_ERR_FUNCTION, command, "joinfiles");
    if (!clv_exists(call.outputs[0].c_str()))
        return fail(FINALIZE_ERR_CREATE_FILE, command, "create file");
    // If the output kept its path, the file is already in place and is only reported. Files made
    // under another path are handed over with the names they are to get.
    if (call.outputs[0] == command.target)
        journal_.made(command.target);
    for (const auto &[made, name] : files.made())
        journal_.take(made, name);
    return log_done("joinfiles", command.target);
}
