/*
 * Runs the command file of a finalize job, and goes on behind the last recorded command when an
 * earlier run was cut short. perform() opens the file and prepares the journal, then perform_all()
 * reads command by command, looks up its row in ROWS, gathers the commands of a page for pages_
 * and performs the lone ones directly. Both ways lead through perform_next(), which asks whether
 * to stop, to perform_one(), which compares the command with the journal's recorded position and
 * performs, skips or puts it off. Commands put off wait in page_.state until load_page() replays
 * them into the naming script. end_run() settles the journal and picks the result.
 */
#include "finalize/finalize_exec_run.h"

#include "config/kvn_cfg_job_dir.h"
#include "finalize/finalize_infos.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_misc.h"
#include "finalize/finalize_pages.h"
#include "finalize/finalize_path.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/disk_trouble.h"
#include "naming/name_image_info.h"
#include "naming/name_sym_cfg.h"
#include "platform/sync_files.h"
#include "scan/img_list.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>
#include <utility>

using run = finalize_exec_run;

namespace
{

// Whether the naming script does something at each page. Most only number it, which can wait until a command
// asks for a value.
bool has_page_commands(const std::string &script_file)
{
    // White space is removed before the search, so the layout of the script does not matter: a
    // body of nothing but "__func_numbering_order__();" counts as mere numbering however it is
    // spread over lines. A script that cannot be read gives an empty text and so false, as does
    // one without the function.
    const std::string function = "function__func_finalize_exec_cmds__{";
    std::string text = clv_read_file(script_file.c_str()).value_or("");
    // Taken as unsigned char, since isspace() is undefined for the negative values that a plain
    // char can have beyond ASCII.
    std::erase_if(text, [](unsigned char each) { return isspace(each); });
    return text.find(function) != text.npos &&
           text.find(function + "__func_numbering_order__();}") == text.npos;
}

} // namespace

// Behind the argument letters of a form stand the places that the command's source and target come
// from: "start" has NOWHERE and CAPTURE_0, and start() finds its list in command.target. AGAIN
// suits commands that set something in memory, which a resumed run has lost; SKIP suits those
// whose result is on disk. A new command needs a row here, or perform_all() takes it for an
// unknown token.
const run::command_row run::ROWS[] = {
    // word, arguments, when finished, recorded, pages beside it, what it does
    {CMD_START, {"S", NOWHERE, CAPTURE_0}, AGAIN, true, ALONE, &run::start},
    {CMD_FINISH, {"S"}, SKIP, true, ALONE, &run::finish},
    {CMD_ABORT_LOCK, {""}, SKIP, true, ALONE, &run::abort_lock},
    {CMD_POSITION, {"N"}, PAGE_STATE, false, AMONG, &run::set_position},
    {CMD_SRCID, {"S"}, AGAIN, false, AMONG, &run::set_srcid},
    {CMD_SINGLE, {""}, AGAIN, false, ALONE, &run::nothing},
    {CMD_MULTI, {""}, AGAIN, false, ALONE, &run::nothing},
    {CMD_BLOCK, {"B"}, AGAIN, false, ALONE, &run::nothing},
    {CMD_INFO, {"S"}, AGAIN, true, AMONG, &run::info},
    {CMD_READ_CUSTOM_INFO, {""}, PAGE_STATE, false, AMONG, &run::read_custom_info},
    {CMD_CUSTOM_PREFIX, {"S"}, PAGE_STATE, false, AMONG, &run::custom_prefix},

    {CMD_COPY, {"SS", TEXT_0, TEXT_1}, SKIP, true, AMONG, &run::copy_or_move},
    {CMD_MOVE, {"SS", TEXT_0, TEXT_1}, SKIP, true, ALONE, &run::copy_or_move},
    {CMD_COPY_IMAGE, {"SSN", PAGE, IMAGE_1}, SKIP, true, AMONG, &run::copy_or_move},
    {CMD_MOVE_IMAGE, {"SSN", PAGE, IMAGE_1}, SKIP, true, ALONE, &run::copy_or_move},
    {CMD_MOVE_FILE, {"SS", CAPTURE_0, IMAGE_1}, SKIP, true, ALONE, &run::copy_or_move},
    {CMD_MOVE_FILE_DST, {"SS", IMAGE_0, IMAGE_1}, SKIP, true, ALONE, &run::copy_or_move},
    {CMD_COPY_DIR, {"SS", TEXT_0, TEXT_1}, SKIP, false, ALONE, &run::copy_dir},

    {CMD_CREATE_DIR, {"S", NOWHERE, TEXT_0}, SKIP, true, ALONE, &run::create_dir},
    {CMD_DELETE_DIR, {"S", TEXT_0}, AGAIN, true, ALONE, &run::delete_dir},
    {CMD_DELETE_EMPTY_DIR, {"S", TEXT_0}, SKIP, true, ALONE, &run::delete_empty_dir},
    {CMD_DELETE_DST_DIR, {"S", TEXT_0}, SKIP, true, ALONE, &run::clean_dst_dir},
    {CMD_CLEAN_DST_DIR, {"S", TEXT_0}, SKIP, true, ALONE, &run::clean_dst_dir},
    {CMD_DELETE_LIST, {"S", CAPTURE_0}, SKIP, true, ALONE, &run::delete_list},
    {CMD_DELETE_FILE, {"S", TEXT_0}, SKIP, true, AMONG, &run::delete_file},

    {CMD_ECHO, {"EUSS", NOWHERE, TEXT_1}, SKIP, true, ALONE, &run::echo},
    {CMD_TEXT_FILE, {"SC", NOWHERE, TEXT_0}, SKIP, true, AMONG, &run::text_file},
    {CMD_CREATE_TEXT_FILE, {"S", NOWHERE, TEXT_0}, SKIP, true, IN_TURN, &run::create_text_file},
    {CMD_CREATE_TRACE_LOG, {"STS", NOWHERE, TEXT_1}, SKIP, true, IN_TURN, &run::create_trace_log},
    {CMD_EXEC, {"SS", NOWHERE, TEXT_1}, SKIP, true, IN_TURN, &run::exec},
    {CMD_JOINFILES, {"SS", TEXT_1, TEXT_0}, SKIP, true, ALONE, &run::joinfiles},

    {CMD_CALL, {"UNNXSS"}, SKIP, true, AMONG, &run::call},
    {CMD_CALLPF, {"UNNXSSSS"}, SKIP, true, AMONG, &run::call},
    {CMD_CALLEXT, {"P"}, SKIP, true, AMONG, &run::call},
    {CMD_CALL_BUILTIN, {"P"}, SKIP, true, ALONE, &run::call_builtin},
    {CMD_FINALIZE_BATCH, {"SSN", PAGE, IMAGE_1}, SKIP, true, ALONE, &run::finalize_batch},
    {CMD_FINALIZE_BATCH_CMD, {"SSN", PAGE, IMAGE_1}, SKIP, true, ALONE, &run::finalize_batch},

    {CMD_MOVE_LOG_FILES, {""}, AGAIN, false, ALONE, &run::keep_logs},
    {CMD_MOVE_LOG_FILES_TMP, {""}, AGAIN, false, ALONE, &run::keep_logs},
    {CMD_DELETED, {""}, AGAIN, false, ALONE, &run::set_status},
    {CMD_FINALIZED_DELETED, {""}, AGAIN, false, ALONE, &run::set_status},
};

const run::command_row *run::find_row(int word)
{
    // Words without a row give null, among them CMD_EOF, CMD_STOP, LEX_END and the closing brace,
    // so a caller must test the result unless it knows that the word has one.
    const auto found = std::ranges::find(ROWS, word, &command_row::word);
    return found == std::end(ROWS) ? nullptr : found;
}

// Members are initialised in the order of their declaration, not of this list: head_ and journal_
// read from commands_, and pages_ takes journal_ and callbacks that use this object. Moving them
// in the class would use one before it exists. The job, the control and the log are held by
// reference and must outlive the run.
run::finalize_exec_run(const finalize_job_request &job, bool collects_errors, const finalize_control &control,
                       clv_log &log)
    : job_(job),
      collects_errors_(collects_errors),
      control_(control),
      log_(log),
      commands_(job.capture_path),
      head_(commands_.head()),
      journal_(commands_.path(), job),
      pages_(page_, job.capture_path, journal_, log,
             {.perform = [this](finalize_command &next) { return perform_next(next); },
              .use_script =
                  [this](const finalize_command &next) {
                      // No test for null is needed: perform_all() puts into a page just those
                      // commands that have a row.
                      return find_row(next.word)->pages == IN_TURN ||
                             (next.word == CMD_POSITION && has_page_commands_);
                  }})
{
}

std::string run::work_directory() const
{
    return head_.kvn_tmp_dir.empty() ? "" : gen_path({head_.kvn_tmp_dir, job_.job_id});
}

// ---- what goes wrong ----

// That of errno. The system's own words do not say which disk is full.
std::string run::reason_text(const std::string &written) const
{
    if (errno != ENOSPC)
        return strerror(errno);
    const std::string directory = written.empty() ? head_.image_path : clv_split_path_file(written).directory;
    // The folder that was written to is asked first, then the capture folder, and the first one
    // that disk_full() has words for is named.
    for (const std::string &folder : {directory, job_.capture_path})
        if (std::string full = disk_full(folder); !full.empty())
            return full;
    return disk_full(directory, INT64_MAX);
}

std::string run::others_text(const std::string &file) const
{
    const std::string name = finalize_maker_name(file);
    return "another job" + (name.empty() ? "" : " >" + name + '<') + " makes or has made " + file;
}

int run::unreadable(int error, const std::string &message)
{
    clv_log_print(log_, "ERROR(%d): %s\n", error, message.c_str());
    return error;
}

// errno, when it is not 0, tells the reason.
int run::fail(int error, const finalize_command &command, const std::string &what)
{
    // perform_one() sets errno to 0 before it performs a command, so that a leftover from an
    // earlier one is not given as the reason here.
    return refuse(error, command, errno ? what + ": " + reason_text(command.target) : what);
}

int run::refuse(int error, const finalize_command &command, std::string text)
{
    for (const std::string &path : {command.source, command.target})
        if (!path.empty())
            text += " >" + path + '<';
    clv_log_print(log_, "ERROR(%d): line %d %s\n", error, command.line, text.c_str());
    // Pages count from 0 inside and from 1 for the reader: position 4 is told as page 5. Without a
    // srcid the error belongs to no page, and 0 is passed.
    page_.reason = finalize_at_page(page_.srcid.empty() ? 0 : page_.position + 1, text);
    return error;
}

// A full disk is what most jobs fail of: the one that their files go to, or of the first folder above that is
// there.
void run::log_free_space(const char *when)
{
    const std::string directory = existing_dir(head_.image_path);
    std::error_code error;
    const auto space = std::filesystem::space(directory, error);
    // Shifting by 20 turns bytes into units of 1024 * 1024: 5368709120 bytes are logged as 5120
    // MB. If the space cannot be found out, nothing is logged and the run goes on.
    if (!error)
        clv_log_print(log_, "%s: free disk space %ju MB >%s<\n", when, space.available >> 20,
                      directory.c_str());
}

// ---- the loop ----

int run::stop_test()
{
    // A code from the callback goes before the stop token. Without a callback, a requested stop is
    // FINALIZE_STOPPED; with one that gives 0, it is FINALIZE_DESTROYED, which perform_next()
    // obeys even when pages are already being given up.
    int code = control_.stop_test ? control_.stop_test({head_.images, pages_.position(), errors_}) : 0;
    // Asked to stop, but not told why: so that nothing is given up, the next start goes on.
    if (!code && control_.stop.stop_requested())
        code = control_.stop_test ? FINALIZE_DESTROYED : FINALIZE_STOPPED;
    return code;
}

int run::perform()
{
    std::string message;
    // A file that cannot be opened returns without end_run(), as the journal has not been started
    // yet and there is nothing to settle.
    if (int error = commands_.open(message))
        return unreadable(error, message);
    if (int error = begin_run())
        return end_run(error);
    // Lives until perform() returns, and so beyond the settling of the journal in end_run().
    const auto turn = pages_.begin();
    int error = perform_all();
    if (const int failed = pages_.finish())
        error = failed; // it comes before whatever ended the loop
    // finish_infos() stands in the init part, so it is called whatever the loop gave; its result
    // counts only if nothing else went wrong.
    if (const int unwritten = finish_infos(); !error)
        error = unwritten;
    const bool is_interrupted =
        error == FINALIZE_STOPPED || error == FINALIZE_PAUSED || error == FINALIZE_DESTROYED;
    // Pages that were changed explain other failures, so this code replaces the one found before.
    // After finish() has let go of the list, the check gives false and the error stays as it is.
    if (error && !is_interrupted && pages_have_changed()) // one that has gone fails of something else first
        error = FINALIZE_ERR_PAGES_CHANGED;
    return end_run(error);
}

int run::begin_run()
{
    log_free_space("Start");
    // Checked before any folder is created or the journal started. The reason is kept in page_,
    // from where end_run() hands it to the user; for a disk that is there it is left empty.
    for (const std::string &path : job_.dst_paths)
        if (page_.reason = disk_missing(path); !page_.reason.empty())
            return unreadable(FINALIZE_ERR_IMAGE_DIR, page_.reason);
    for (const std::string &directory : {head_.tmp_dir, head_.kvn_tmp_dir})
        cre_dir(nullptr, directory.c_str());
    if (int error = journal_.start()) {
        clv_log_print(log_, "ERROR(%d): position file\n", error);
        return error;
    }
    is_repeating_ = journal_.resumed();
    if (is_repeating_) {
        // An errors file left by the earlier run counts as one error. Even if nothing more goes
        // wrong, errors_ is then 1 and end_run() gives FINALIZE_ERR_COLLECTED.
        errors_ = clv_exists(finalize_errors_file(commands_.path()).c_str());
        clv_log_print(log_, "crash pos %d\n", journal_.recorded());
        // With an error the job fails, whatever is there; and a batch file may have put its pages elsewhere.
        const bool may_miss_files = errors_ || !head_.batch_file.empty();
        if (int error = may_miss_files ? 0 : look_back())
            return error;
    }
    // Without a launch policy the library may start a thread or wait until get() is called;
    // finish_infos() works with both. It comes after the steps that can fail, so a run that ends
    // in them has no info files to wait for.
    infos_ = std::async(finalize_write_infos, finalize_infos_file(commands_.path()));
    has_page_commands_ = has_page_commands(kvn_gen_num_script_path(job_.capture_path.c_str()));
    return 0;
}

// The commands from "srcid" to the next one that stands alone are a page, which may be worked at beside
// others.
int run::perform_all()
{
    std::vector<finalize_command> page; // its commands so far
    for (;;) {
        finalize_command next;
        const int unread = read_next(next);
        const command_row *const row = unread ? nullptr : find_row(next.word);
        // With srcid a, position, copy, srcid b, position, copy, finish, the second srcid hands
        // page a to pages_ and then opens page b, and finish hands on page b before it is
        // performed itself. Unreadable commands and words without a row end a page, too.
        const bool ends_page = unread || !row || row->pages == ALONE || next.word == CMD_SRCID;
        if (ends_page && !page.empty())
            if (int error = pages_.perform(std::exchange(page, {})))
                return error;
        // Reported after the commands gathered before it have been handed on, so that the page in
        // front of the unreadable command is not lost.
        if (unread)
            return unread;
        // Commands that may run beside pages, but stand before the first srcid, find no open page
        // here and are performed below like lone ones.
        if (!page.empty() || next.word == CMD_SRCID) {
            page.push_back(std::move(next));
            continue;
        }
        // A lone command may remove or move what pages still read, so those handed on must have
        // ended, and an error of theirs keeps it from being performed.
        if (int error = pages_.finish())
            return error;
        const bool ends = next.word == CMD_EOF || next.word == CMD_STOP;
        // CMD_EOF and CMD_STOP have no row, so perform_next() merely tests for a stop once more
        // before the loop ends.
        if (int error = row || ends ? perform_next(next) : pass_over(next); error || ends)
            return error;
    }
}

int run::read_next(finalize_command &next)
{
    next = commands_.next();
    std::string message;
    const command_row *const row = find_row(next.word);
    // Arguments are read by the form of the row; a word without one is passed on as it is, for
    // perform_all() to judge.
    const int error = row ? commands_.read(row->form, next, message) : 0;
    return error ? unreadable(error, message) : 0;
}

// A token that is no command.
int run::pass_over(const finalize_command &token)
{
    // A complete file ends with CMD_EOF or CMD_STOP. Coming to the end of the text without either
    // means that the rest is missing, so the job must not count as done.
    if (token.word == LEX_END)
        return refuse(FINALIZE_ERR_PARSE, token, "the command file is not complete");
    if (token.word == '}') // of a "block"
        return 0;
    // Counted and logged, but the run goes on behind it.
    ++unknown_;
    clv_log_print(log_, "ERROR(%d): line %d unexpected token %d >%s<\n", FINALIZE_ERR_PARSE, token.line,
                  token.word, commands_.word().c_str());
    return 0;
}

// What was done before an error or a stop counts.
int run::end_run(int error)
{
    const int unsettled = journal_.settle();
    const int reason = errno;
    journal_.hidden().close();
    // Closing the hidden files may change errno, while reason_text() below still needs the one
    // that settle() left.
    errno = reason;
    // Logged when it is the sole error or the very one that ended the run, as when abort_lock()
    // returned it from settle(). Behind a different error it stays silent, so that page_.reason
    // keeps the first cause.
    if (unsettled && (!error || error == unsettled)) {
        const std::string what =
            journal_.refused().empty()
                ? "the results could not be written: " + reason_text("") + journal_.failed_copy()
                : others_text(journal_.refused());
        clv_log_print(log_, "ERROR(%d): %s\n", unsettled, what.c_str());
        page_.reason = what;
    }
    if (control_.explain && !page_.reason.empty())
        control_.explain(page_.reason);
    // The error of the run goes before that of the journal, and both before collected ones: with
    // 0, 0 and three collected errors the result is FINALIZE_ERR_COLLECTED.
    if (error || unsettled)
        return error ? error : unsettled;
    if (errors_)
        clv_log_print(log_, "ERROR(%d) Error count %d\n", FINALIZE_ERR_COLLECTED, errors_);
    return errors_ ? FINALIZE_ERR_COLLECTED : 0;
}

// One for the user, and not only on the way to it.
bool run::is_for_user(const std::string &file)
{
    const std::string directory = directory_of(file);
    // The answer for a folder is worked out once and kept, since pages tend to share their
    // folders. The test for devices below depends on the file and is made each time.
    const auto [place, is_new] = for_user_.try_emplace(directory);
    // The image folder may lie inside the capture folder: a file there is for the user, while
    // others below the capture folder are not, nor is anything below kvn_tmp_dir.
    if (is_new)
        place->second = !finalize_path_holds(head_.kvn_tmp_dir, directory) &&
                        (!finalize_path_holds(job_.capture_path, directory) ||
                         finalize_path_holds(head_.image_path, directory));
    std::error_code error;
    return place->second && !std::filesystem::is_other(file, error); // such as a device
}

bool run::makes_file(const command_row &row, const finalize_command &command)
{
    // The target of "start" is the page list and that of "create_dir" a folder, so neither shows
    // that the job makes a file.
    return std::ranges::any_of(command.call.outputs,
                               [this](const std::string &output) { return is_for_user(output); }) ||
           (!command.target.empty() && row.perform != &run::start && row.perform != &run::create_dir &&
            is_for_user(command.target));
}

int run::perform_next(finalize_command &next)
{
    int error = stop_test();
    // Half a job is of no use to anybody: the user's stop comes too late.
    if ((error == FINALIZE_STOPPED || error == FINALIZE_PAUSED) && gives_up_pages_)
        error = 0;
    if (error)
        clv_log_print(log_, "INFO: Stop pressed at pos %d\n", next.at);
    const command_row *const row = find_row(next.word);
    return error || !row ? error : perform_one(*row, next);
}

int run::perform_one(const command_row &row, finalize_command &command)
{
    // Positions up to and including the recorded one are finished. The flags below are set for
    // finished commands as well, or a resumed run would fail in finish() for making no files.
    const bool is_finished = command.at <= journal_.recorded();
    if (!makes_pages_ && makes_file(row, command)) {
        makes_files_ = true;
        constexpr int TEXTS[] = {CMD_CREATE_TEXT_FILE, CMD_CREATE_TRACE_LOG, CMD_JOINFILES, CMD_COPY_DIR};
        // Those of the job itself, and not of an output format.
        makes_pages_ =
            head_.active_finalize_programs != 0 || std::ranges::find(TEXTS, row.word) == std::end(TEXTS);
    }
    if (row.when_finished == PAGE_STATE) {
        command.source = page_.srcid;
        if (command.word == CMD_POSITION) {
            has_pages_ = true;
            page_.state.clear(); // that of the page before
            page_.position = command.numbers[0];
            if (!is_finished)
                clv_log_print(log_, "finalize_exec_position %d\n", page_.position);
        }
        // Few jobs ask for the values of a page, and reading them takes half as long as copying it. What the
        // programs of a page tell of it is read now: the next one may write over it.
        const bool begins = command.word == CMD_POSITION;
        // Put off, to be replayed in this order by load_page(). Finished ones are kept as well,
        // because a later command of the same page may still need its values. A position waits
        // even on a page that is asked for when the script does nothing but number it.
        if (is_finished || !page_.is_asked || (begins && !has_page_commands_)) {
            page_.state.push_back(command);
            return 0;
        }
        // load_page() may have to start the script, so a page without a custom-info file is left
        // before that.
        if (!begins &&
            !clv_exists(gen_path({work_directory(), "info", page_.srcid + ".custom-info"}).c_str()))
            return 0;
        // What was put off for this page, its position first, must be in the script before the
        // command at hand is performed below.
        if (int error = load_page())
            return error;
    } else if (int error = is_info(command.source) ? finish_infos() : 0) {
        return error;
    }
    // A finished command is AGAIN or SKIP by here, since those of PAGE_STATE have returned above.
    // The journal is told of the files of a skipped command all the same.
    if ((is_finished && row.when_finished != AGAIN) || has_changed_others(command)) {
        for (const std::string &path : command.call.outputs)
            journal_.used(path);
        journal_.used(command.source);
        journal_.used(command.target);
        return 0;
    }
    // Cleared for each command, so that neither a failure nor an errno of the one before is taken
    // for its own.
    page_.is_failed = false;
    errno = 0;
    if (int error = (this->*row.perform)(command))
        return error;
    // A command may return 0, so that the run goes on, and yet have marked its page as failed; its
    // position is then not recorded.
    return row.recorded && !page_.is_failed ? journal_.done(command.at) : 0;
}

// ---- going on where an earlier run was ----

// What somebody has taken away since, the job makes again, and all of its files with it: what this one was
// made of may have gone, too. Once the pages go, every file had been there.
int run::look_back()
{
    // A file also counts as gone when it is there but its maker is given as MAKER_ANOTHER or
    // MAKER_NAMED, since it is then not what this job had made.
    const auto has_gone = [this](const std::string &file) {
        if (!journal_.is_own(file))
            return false;
        const finalize_maker maker = finalize_maker_of(file, job_);
        return maker == MAKER_ANOTHER || maker == MAKER_NAMED || !clv_exists(file.c_str());
    };
    std::string gone;
    bool has_moves = false;
    finalize_command each;
    while (!each.ends()) {
        if (int error = read_next(each))
            return error;
        // Noted before the test of the position, so that moves still to come count, too.
        has_moves |= each.moves();
        // With a recorded position of 40, the files of commands at 10 and 40 must be there, while
        // those of one at 55 are not looked for.
        if (each.at > journal_.recorded())
            continue;
        for (const std::string &file : each.files())
            if (has_gone(file))
                gone = file;
        // From here on pages are removed on purpose, so what is missing from the commands before
        // is no loss.
        if (each.word == CMD_ABORT_LOCK)
            gone.clear();
    }
    // The search has read the file to its end; it is opened anew so that perform_all() begins with
    // the first command.
    std::string message;
    if (int error = commands_.open(message))
        return unreadable(error, message);
    if (gone.empty())
        return 0;
    if (has_moves) // what was moved cannot be made again, and is all that there is of some pages
        return refuse(FINALIZE_ERR_MISSING_FILES, {}, "a finished file has gone: " + gone);
    clv_log_print(log_, "RECOVERY all files are made again, since one has gone >%s<\n", gone.c_str());
    const int error = journal_.begin_anew();
    return error ? unreadable(error, "position file") : 0;
}

// What is not the job's own, such as a register, is changed only once, also when all files are made again.
bool run::has_changed_others(const finalize_command &command)
{
    // Looks at performed() and not at recorded(), because it must still hold after look_back() has
    // had the journal begin anew. One file that is the job's own is enough for the command to be
    // performed again.
    return command.at <= journal_.performed() && command.changes_in_place() &&
           std::ranges::all_of(command.files(), [this](const std::string &file) {
               return is_for_user(file) && !journal_.is_own(file);
           });
}

bool run::is_info(const std::string &path) const
{
    // Compares the beginning of the text, so a neighbour such as "info2" matches, too; that merely
    // waits for the info files sooner than needed.
    return path.starts_with(gen_path({job_.capture_path, "info"}));
}

// Before anything reads the info files of the pages, or removes them.
int run::finish_infos()
{
    // get() may be called once and leaves the future invalid, so the result is kept in
    // infos_failed_. Later calls skip this block and give the same answer again without a second
    // log entry.
    if (infos_.valid() && (infos_failed_ = infos_.get()) != 0) {
        const std::string what = std::string("info files of the pages: ") + strerror(infos_failed_);
        clv_log_print(log_, "ERROR(%d): %s\n", FINALIZE_ERR_WRITE_FILE, what.c_str());
        page_.reason = what;
    }
    errno = infos_failed_;
    return infos_failed_ ? FINALIZE_ERR_WRITE_FILE : 0;
}

// Before the naming script is used.
int run::load_page()
{
    if (int error = start_script())
        return error;
    // The handlers are called directly, past perform_one(), which would put the commands off
    // again. Emptying page_.state first means that a second call for the same page replays
    // nothing.
    for (finalize_command &command : std::exchange(page_.state, {}))
        if (int error = (this->*find_row(command.word)->perform)(command))
            return error;
    return 0;
}

// ---- the naming script ----

int run::start_script()
{
    // A job that only deletes leaves script_ null and still gets 0, which is why the page commands
    // test script_ before they use it.
    if (script_ || head_.delete_only)
        return 0;
    if (int error = finish_infos())
        return error;
    const std::string active = kvn_cfg_get_active_template(job_.capture_path.c_str());
    const std::string path = kvn_gen_num_script_path(job_.capture_path.c_str());
    const name_job job = {.project = nullptr,
                          .capture_path = job_.capture_path.c_str(),
                          .caller_text = active.empty() ? "default" : active.c_str(),
                          .writes = true,
                          .asks_disk = true};
    auto [error, script] =
        name_init_script(path.c_str(), job, [this](const char *text) { clv_log_puts(log_, text); });
    if (error) {
        clv_log_print(log_, "ERROR(%d): Unable to init numbering script >%s<\n", FINALIZE_ERR_SCRIPT_OPEN,
                      path.c_str());
        return FINALIZE_ERR_SCRIPT_OPEN;
    }
    script_ = script;
    script_->stop = control_.stop;
    script_->process_owner = job_.capture_path;
    name_symtab_add_put_val(script_->symtab, "capture_path", job_.capture_path);
    name_symtab_add_put_val(script_->symtab, "capture_path_tmp", gen_path({head_.kvn_tmp_dir, job_.job_id}));
    // Others may be logged in by now.
    name_symtab_add_put_val(script_->symtab, "finalize_user", job_.finalize_user);
    name_symtab_add_put_val(script_->symtab, "kvn_finalize_user", job_.kvn_finalize_user);
    if (head_.active_finalize_programs)
        name_symtab_add_put_val(script_->symtab, "__var_active_finalize_programs__",
                                *head_.active_finalize_programs);
    name_get_job_indexe(*script_, gen_path({job_.capture_path, "info", "info.main"}));
    if (commands_.images)
        name_set_first_page(*script_, *commands_.images);
    // Run in this order, once for the job, with page 0 as their page. Functions that the script
    // lacks are passed over by run_function().
    for (const char *function : {"__func_image_path__", "__func_trace_log_path__", "__format_init__",
                                 "__custom_format_init__", "__func_generate_multi_page_names__"})
        if (int failed = run_function(function, {.image_pos = 0, .images = head_.images}))
            return failed;
    return 0;
}

// A function that the job does not have is no failure.
int run::run_function(const char *function, const name_page &page)
{
    const name_sym *sym = name_symtab_get(script_->symtab, function);
    if (!sym || sym->value.type != NAME_FUNCTION)
        return 0;
    name_exec_script(*script_, function, page);
    if (!script_->error)
        return 0;
    clv_log_print(log_, "ERROR(%d): exec function >%s< %s", FINALIZE_ERR_FUNCTION, function,
                  name_err_str(script_->error));
    return FINALIZE_ERR_FUNCTION;
}

std::string run::script_text(const char *variable) const
{
    // Needs a started script, as script_ is not tested here. An unknown variable gives the same
    // empty text as an empty one.
    const name_sym *sym = name_symtab_get(script_->symtab, variable);
    return sym ? sym->text : "";
}

// ---- pages and lists ----

int run::start(finalize_command &command)
{
    // Opened in a resumed run as well, since later commands use commands_.images. If the command
    // is recorded, a list that is missing is accepted and the pointer stays null.
    commands_.images = file_list_open(command.target.c_str());
    if (command.at <= journal_.recorded())
        return 0; // it may be gone already
    if (!commands_.images)
        return fail(FINALIZE_ERR_OPEN_LIST, command, "open file list");
    return set_list_flags(FINALIZE_RUNNING, 0) == 0 ? 0 : FINALIZE_ERR_READ_LIST;
}

int run::finish(finalize_command &command)
{
    // The order matters: the pages are compared while the list is still open, then its flags are
    // cleared, and only then is it let go. makes_nothing() comes last, and a job without any
    // position command passes it.
    if (const int unsettled = begin(finalize_journal::REMOVE)) // all pages have been read then
        return unsettled;
    if (pages_have_changed())
        return FINALIZE_ERR_PAGES_CHANGED;
    const int error = set_list_flags(0, FINALIZE_RUNNING | ABORT_LOCK);
    commands_.images = nullptr;
    return !error && makes_nothing() ? fail(FINALIZE_ERR_NOTHING, command, "the job makes no files") : error;
}

// Since the job was asked for. What was made of them is not the job as anybody has seen it.
bool run::pages_have_changed()
{
    // A copy of the control with its own explain(), so that the text goes to the log and into
    // page_.reason; end_run() passes it on to the caller.
    finalize_control control = control_;
    control.explain = [this](const std::string &what) {
        clv_log_print(log_, "ERROR(%d): %s\n", FINALIZE_ERR_PAGES_CHANGED, what.c_str());
        page_.reason = what;
    };
    return commands_.images &&
           finalize_pages_changed(*commands_.images, job_.capture_path, job_.without_drawing, control);
}

// Begins the end of a job whose pages go. A run that goes on behind it must not look for them.
int run::abort_lock(finalize_command &command)
{
    if (const int error = may_give_up_pages(command))
        return error;
    if (const int error = set_list_flags(ABORT_LOCK, 0))
        return error;
    // Settled at once instead of at the end of the run, so that the position is kept before any
    // page goes. look_back() relies on it to forgive missing files.
    journal_.done(command.at);
    return journal_.settle();
}

int run::set_list_flags(uint32_t set, uint32_t clear)
{
    // A list that is not open gives the same empty text, and so the same error, as one whose head
    // cannot be read.
    const std::string data = commands_.images ? file_list_get_head_data(*commands_.images) : "";
    if (data.empty()) {
        clv_log_print(log_, "ERROR(%d): read file list head\n", FINALIZE_ERR_LIST_HEAD);
        return FINALIZE_ERR_LIST_HEAD;
    }
    auto head = img_list_record<img_list_head>(data);
    // Clearing comes after setting, so a bit in both ends up cleared. Flags 1 with set 4 and clear
    // 0 give 5; flags 5 with set 0 and clear 5 give 0.
    head.flags = (head.flags | set) & ~clear;
    file_list_begin(*commands_.images);
    // Cut to the length that was read, so that the head in the list does not grow when the record
    // is longer here.
    file_list_set_head_data(*commands_.images, img_list_data(head).substr(0, data.size()));
    return file_list_commit(*commands_.images) == FILE_LIST_UNWRITTEN ? FINALIZE_ERR_LIST_HEAD : 0;
}

int run::set_position(finalize_command &command)
{
    if (!script_)
        return 0;
    if (int error = finalize_misc_read_info_and_index_file(script_.get(), job_.job_id.c_str(),
                                                           command.source.c_str(), &log_))
        return error;
    const std::string metadata = gen_path({work_directory(), "info", command.source + ".xmp"});
    name_symtab_add_put_val(script_->symtab, "meta_data_file", metadata);
    // A page without this file gets an empty text, and that is no error.
    name_symtab_add_put_val(script_->symtab, "meta_data_string",
                            clv_read_file(metadata.c_str()).value_or(""));
    return run_function("__func_finalize_exec_cmds__", {.image_pos = page_.position, .images = head_.images});
}

int run::set_srcid(finalize_command &command)
{
    // The word "null" stands for no srcid. The empty text then makes refuse() report errors
    // without a page number.
    page_.srcid = command.texts[0] == "null" ? "" : command.texts[0];
    if (page_.srcid.empty())
        return 0;
    clv_log_print(log_, "finalize_exec_srcid \"%s\"\n", lex_esc_str(page_.srcid).c_str());
    return 0;
}

int run::info(finalize_command &command)
{
    clv_log_print(log_, "finalize_exec_info >%s<\n", command.texts[0].c_str());
    return 0;
}

int run::set_status(finalize_command &command)
{
    status_ = command.word == CMD_DELETED ? FINALIZE_STATUS_DELETED : FINALIZE_STATUS_FINALIZED_DELETED;
    return 0;
}

int run::keep_logs(finalize_command &command)
{
    logs_to_ = command.word == CMD_MOVE_LOG_FILES ? gen_path({head_.image_path, "log"})
                                                  : gen_path({head_.kvn_tmp_dir, job_.job_id});
    // The capture folder is to be removed after the run, and logs moved into it would go with it.
    // The test comes before gives_up_capture_ is set, so a refused command leaves the folder in
    // place.
    if (finalize_path_holds(job_.capture_path, logs_to_))
        return fail(FINALIZE_ERR_PATH, command, "the logs cannot go into the directory that goes");
    gives_up_capture_ = true;
    return may_give_up_pages(command);
}

int run::read_custom_info(finalize_command &command)
{
    // The source is the srcid of the page, filled in by perform_one(). Without a script there is
    // nothing to read the values into, and the command counts as done.
    if (script_)
        finalize_misc_read_custom_info(script_.get(), command.source.c_str(), &log_);
    return 0;
}

int run::custom_prefix(finalize_command &command)
{
    if (script_)
        finalize_misc_read_custom_info_with_prefix(script_.get(), command.source.c_str(),
                                                   command.texts[0].c_str(), &log_);
    return 0;
}
