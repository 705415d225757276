/*
 * Carries out a job's file operations in groups, so that a finished name shows up after its
 * content is on the disk. Copies, moves and new files wait in waiting_ until settle() ends the
 * group. end_group() then finishes the copies, syncs, marks the job's files, gives the names and
 * records the position, from which a run after a kill goes on. enter_group() settles early when
 * the kind changes or a command needs what still waits, and done() when time or bytes run high.
 * The first failure is kept, and later steps get it again.
 */
#include "finalize/finalize_journal.h"

#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_err.h"
#include "finalize/finalize_maker.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "platform/at_once.h"
#include "platform/descriptor.h"
#include "platform/file_turn.h"
#include "platform/replace_file.h"
#include "platform/share_with_group.h"
#include "platform/sync_files.h"

#include <algorithm>
#include <atomic>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace
{

using clock_type = std::chrono::steady_clock;

constexpr std::chrono::seconds LONGEST_GROUP{2}; // a crash never costs more
// Bytes of pages: so many are copied at once, and with so many behind them the job waits. Then it can be
// stopped, and shows how far it is.
constexpr int64_t ENOUGH_TO_COPY = 8 << 20, MOST_TO_COPY = 128 << 20;

// A rename works within one disk only. When either path cannot be asked the answer is false, and
// move() takes the way of a copy.
bool on_one_disk(const std::string &a, const std::string &b)
{
    struct stat first, second;
    return stat(a.c_str(), &first) == 0 && stat(b.c_str(), &second) == 0 && first.st_dev == second.st_dev;
}

// The kernel stamps files with this coarse clock; the fine one may be ahead of it, and a file made
// right after would seem older than the group.
std::timespec file_time()
{
    std::timespec now;
    clock_gettime(CLOCK_REALTIME_COARSE, &now);
    return now;
}

bool is_before(const std::timespec &a, const std::timespec &b)
{
    return std::pair(a.tv_sec, a.tv_nsec) < std::pair(b.tv_sec, b.tv_nsec);
}

int failure_of(finalize_journal::kind kind)
{
    return kind == finalize_journal::MOVE ? FINALIZE_ERR_MOVE : FINALIZE_ERR_COPY;
}

// No folder can take the place of another one that holds something.
bool change_places(const std::string &a, const std::string &b)
{
    if (renameat2(AT_FDCWD, a.c_str(), AT_FDCWD, b.c_str(), RENAME_EXCHANGE) == 0)
        return true;
    const std::string between = a + ".old"; // for disks that cannot do it at once
    return errno == EINVAL && rename(b.c_str(), between.c_str()) == 0 && rename(a.c_str(), b.c_str()) == 0 &&
           rename(between.c_str(), a.c_str()) == 0;
}

} // namespace

finalize_journal::finalize_journal(std::string command_file, finalize_job_request job)
    : command_file_(std::move(command_file)),
      hidden_(command_file_, job.job_id),
      job_(std::move(job)),
      due_(clock_type::now() + LONGEST_GROUP)
{
}

int finalize_journal::start()
{
    for (std::string &file : finalize_own_files(directory_of(command_file_)))
        own_.insert(std::move(file));
    group_began_ = file_time();
    const int position = finalize_read_pos(command_file_);
    resumed_ = position >= 0;
    recorded_ = done_ = std::max(position, 0);
    // After begin_anew() the position is 0 while the done file still holds how far the job had
    // come: with 40 there, performed_ is 40.
    performed_ = std::max(
        recorded_, atoi(clv_read_file(finalize_done_file(command_file_).c_str()).value_or("").c_str()));
    // The first command must not move a page before the next run can know that there was this one.
    if (!resumed_)
        return finalize_write_pos(command_file_, 0);
    const std::string record_file = finalize_append_file(command_file_);
    if (!clv_exists(record_file.c_str()))
        return 0;
    int of = 0, path_at = 0;
    long long length = 0;
    const std::string record = clv_read_file(record_file.c_str()).value_or("");
    // In "12 3400 /a/log" 12 is the position, 3400 the size before the group's first text, and
    // path_at becomes 8. %n does not add to the result, hence 2. With another position than the
    // recorded one the record is void.
    if (sscanf(record.c_str(), "%d %lld %n", &of, &length, &path_at) == 2 && of == recorded_) {
        appended_ = again_ = record.substr(static_cast<size_t>(path_at));
        again_at_ = length;
    } else {
        unlink(record_file.c_str());
    }
    return 0;
}

int finalize_journal::begin_anew()
{
    if (replace_file(finalize_done_file(command_file_).c_str(), std::to_string(performed_)) != REPLACE_OK)
        return FINALIZE_ERR_WRITE_POS;
    recorded_ = done_ = 0;
    return finalize_write_pos(command_file_, 0);
}

// Other jobs may have added to the file since then: nothing of it is taken back but half a text at its end.
bool finalize_journal::is_appended(int file, std::string_view text)
{
    // With again_at_ at 100 and a text of 20 bytes, bytes 100 to 119 are compared. The same text
    // is not written twice, and again_at_ goes on to 120; once that is the end of the file, later
    // texts are new.
    std::string there(text.size(), '\0');
    const ssize_t size = pread(file, there.data(), there.size(), again_at_);
    there.resize(static_cast<size_t>(std::max<ssize_t>(size, 0)));
    if (there == text) {
        again_at_ += size;
        if (lseek(file, 0, SEEK_END) == again_at_)
            again_.clear();
        return true;
    }
    again_.clear(); // the run before did not come further
    // Fewer bytes than the text, and its beginning: the write was cut off at the end of the file,
    // so the file goes back to again_at_.
    if (size > 0 && text.starts_with(there))
        (void)!ftruncate(file, again_at_);
    return false;
}

// A run after a kill repeats what came after the recorded position. It must find the files as
// these commands have read them, so the group ends before one of them is overwritten.
bool finalize_journal::writes_over(const std::vector<std::string> &outputs) const
{
    return std::ranges::any_of(outputs, [this](const std::string &path) {
        return used_.contains(path) && clv_exists(path.c_str());
    });
}

int finalize_journal::enter_group(kind next, bool needs_new)
{
    if (int error = failed_ || needs_new || (kind_ != NONE && kind_ != next) ? settle() : 0)
        return error;
    kind_ = next;
    return 0;
}

// The program is not asked what it reads, so nothing may wait here; begin_beside() is told the
// files and settles when one of them waits.
int finalize_journal::begin(kind next, const std::vector<std::string> &outputs)
{
    return enter_group(next, !waiting_.empty() || writes_over(outputs));
}

int finalize_journal::begin_beside(const std::vector<std::string> &files,
                                   const std::vector<std::string> &outputs)
{
    const auto is_awaited = [this](const std::string &path) { // or something in this folder
        // For /a/b, a waiting /a/b/c.tif counts and /a/bc.tif does not, thanks to the slash.
        const auto is_below = [&path](const std::string &name) { return name.starts_with(path + '/'); };
        return awaits(path) || (path.starts_with('/') && std::ranges::any_of(waiting_names_, is_below));
    };
    return enter_group(CREATE, std::ranges::any_of(files, is_awaited) || writes_over(outputs));
}

void finalize_journal::changed(const std::string &path)
{
    changed_.push_back(path);
    used_.insert(path);
}

void finalize_journal::made(const std::string &path)
{
    changed(path);
    made_.push_back(path);
}

void finalize_journal::changed_around(const std::string &path, std::timespec since)
{
    made(path);
    // For each directory the earliest time counts, so that one search finds the files of several
    // programs that wrote there.
    std::timespec &first = around_.try_emplace(directory_of(path), since).first->second;
    if (is_before(since, first))
        first = since;
}

void finalize_journal::find_new_files(const std::string &directory, std::timespec since)
{
    for (const std::string &name : dir_list(directory.c_str())) {
        const std::string path = gen_path({directory, name});
        struct stat status;
        // lstat does not follow a link, so links are left out below. The time of the status change
        // is compared, which a program cannot set as it can the time of writing.
        if (lstat(path.c_str(), &status) != 0 || !(clv_access(path.c_str()) & CLV_READ) ||
            is_before(status.st_ctim, since))
            continue;
        if (S_ISREG(status.st_mode))
            changed_.push_back(path);
        else if (S_ISDIR(status.st_mode))
            find_new_files(path, since);
    }
}

int finalize_journal::begin_file(kind next, const std::string &from, const std::string &to)
{
    if (write_protected(to.c_str()))
        return failure_of(next);
    if (int error = enter_group(next, awaits(from) || awaits(to) || writes_over({to})))
        return error;
    used(from);
    return 0;
}

int finalize_journal::copy(const kvn_copy &page)
{
    if (int error = begin_file(CREATE, page.source, page.destination))
        return error;
    // The folder is made here and not by the copying threads: these just work out place_of(), and
    // open_ and the list are left to this thread.
    if (!hidden_.open(page.destination))
        return FINALIZE_ERR_COPY;
    std::error_code unknown; // then the copy fails, too
    if (const auto size = std::filesystem::file_size(page.source, unknown); !unknown)
        copies_size_ += static_cast<int64_t>(size);
    copies_.push_back(page);
    wait_with(hidden_.place_of(page.destination), page.destination);
    if (copies_size_ >= ENOUGH_TO_COPY)
        write_copies(false);
    return 0;
}

// Copies are on their way while the job goes on, and those behind them wait until these are written.
void finalize_journal::write_copies(bool all)
{
    // One batch is written at a time, while copies_ gathers the next. With `all` the loop waits
    // until both are done; without it, it returns as long as a batch is under way.
    while (!copy_error_ && (writing_.valid() || !copies_.empty())) {
        if (writing_.valid()) {
            if (!all && writing_.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
                return;
            copy_error_ = writing_.get();
            continue;
        }
        copies_size_ = 0;
        // The first error wins the exchange, so one thread alone writes failed_copy_, and pages
        // not yet begun are passed over.
        writing_ = std::async([this, pages = std::exchange(copies_, {})] {
            std::atomic<int> error = 0;
            at_once(pages.size(), [&](size_t i) {
                const kvn_copy &page = pages[i];
                if (error || page.write_new(hidden_.place_of(page.destination)))
                    return;
                if (int none = 0; error.compare_exchange_strong(none, errno ? errno : EIO))
                    failed_copy_ = " >" + page.source + "< >" + page.destination + '<';
            });
            return error.load();
        });
    }
}

int finalize_journal::copy_now(const kvn_copy &page)
{
    const int error = begin_file(CREATE, page.source, page.destination);
    return error ? error : write_copy(page);
}

int finalize_journal::move(const std::string &from, const std::string &to)
{
    if (int error = begin_file(MOVE, from, to))
        return error;
    waiting_names_.insert(from);
    // On another disk the file is copied, and give_names() removes the source once the new name is
    // on the disk.
    if (!on_one_disk(from, directory_of(to)))
        return write_copy({from, to});
    waiting_names_.insert(to);
    waiting_.push_back({from, to, false, ""});
    return 0;
}

int finalize_journal::write_copy(const kvn_copy &page)
{
    const std::string copy = hidden_.place_of(page.destination);
    if (!hidden_.open(page.destination) || !page.write_new(copy))
        return failure_of(kind_);
    wait_with(copy, page.destination, kind_ == MOVE ? page.source : "");
    return 0;
}

void finalize_journal::wait_with(const std::string &made, const std::string &name,
                                 const std::string &then_remove)
{
    waiting_names_.insert(name);
    waiting_.push_back({made, name, true, then_remove});
}

void finalize_journal::take(const std::string &made, const std::string &name)
{
    std::error_code error; // of a folder, all
    // For a plain file the iterator fails at once and the loop has no turn; end_group() adds
    // `made` itself to what is synced.
    share_file(made);
    for (std::filesystem::recursive_directory_iterator at(made, error), end; !error && at != end;
         at.increment(error)) {
        share_file(at->path());
        changed_.push_back(at->path());
    }
    wait_with(made, name);
}

int finalize_journal::write(const std::string &path, std::string_view text)
{
    // A file that the job finishes waits for the group's end. Another text gets its name right
    // away, and its content is synced with the group.
    const bool is_finished = own_.contains(path);
    if (int error = is_finished ? begin_file(CREATE, "", path) : 0)
        return error;
    const std::string place = hidden_.place_of(path);
    // O_EXCL fails on a file that a run before has left.
    unlink(place.c_str());
    std::unique_ptr<FILE, int (*)(FILE *)> out(hidden_.open(path) ? make_stream(place, O_EXCL) : nullptr,
                                               fclose);
    const bool is_written =
        out && fwrite(text.data(), 1, text.size(), out.get()) == text.size() && fclose(out.release()) == 0;
    if (is_written && is_finished) {
        wait_with(place, path);
        return 0;
    }
    if (!is_written || rename(place.c_str(), path.c_str()) != 0) {
        const int error = errno;
        unlink(place.c_str());
        errno = error;
        return FINALIZE_ERR_OPEN_FILE;
    }
    changed(path);
    return 0;
}

int finalize_journal::append(const std::string &path, std::string_view text)
{
    const bool is_another = !appended_.empty() && appended_ != path;
    if (int error = enter_group(CREATE, is_another || !waiting_.empty()))
        return error;
    descriptor file(make_file(path, O_RDWR | O_APPEND));
    if (again_ == path && file.fd >= 0 && is_appended(file.fd, text)) {
        changed(path);
        return 0;
    }
    struct stat before;
    if (file.fd < 0 || fstat(file.fd, &before) != 0)
        return FINALIZE_ERR_OPEN_FILE;
    // Before the group's first text its place is written down, so that a run after a kill can tell
    // which texts are there already.
    if (appended_.empty()) {
        const std::string record =
            clv_strdup_printf("%d %lld ", recorded_, static_cast<long long>(before.st_size)) + path;
        if (replace_file(finalize_append_file(command_file_).c_str(), record) != REPLACE_OK)
            return FINALIZE_ERR_OPEN_FILE;
        appended_ = path;
    }
    changed(path);
    const ssize_t written = ::write(file.fd, text.data(), text.size());
    if (written == static_cast<ssize_t>(text.size()))
        return 0;
    const int error = written < 0 ? errno : ENOSPC;
    struct stat after; // half a text goes, unless others have added to it
    // With 500 bytes before and 7 written, the file is cut back to 500 just when it has 507 now.
    if (written > 0 && fstat(file.fd, &after) == 0 && after.st_size == before.st_size + written)
        (void)!ftruncate(file.fd, before.st_size);
    errno = error;
    return FINALIZE_ERR_OPEN_FILE;
}

int finalize_journal::done(int position)
{
    done_ = std::max(done_, position);
    // While texts may be there from the run before, their record has to stay, and it goes with the group.
    const bool looks_back = !again_.empty() && appended_ == again_;
    const bool is_due = clock_type::now() >= due_ || copies_size_ > MOST_TO_COPY;
    return is_due && !looks_back ? settle() : 0;
}

int finalize_journal::settle()
{
    if (failed_) {
        errno = reason_;
        return failed_;
    }
    failed_ = end_group();
    reason_ = errno;
    due_ = clock_type::now() + LONGEST_GROUP;
    group_began_ = file_time();
    return failed_;
}

int finalize_journal::end_group()
{
    write_copies(true);
    if (copy_error_) {
        errno = copy_error_;
        return FINALIZE_ERR_COPY;
    }
    // The content has to be on the disk before the names are given; otherwise a power failure
    // could leave a finished name on an empty file.
    for (const waiting &entry : waiting_)
        changed_.push_back(entry.file);
    for (const auto &[directory, since] : std::exchange(around_, {}))
        find_new_files(directory, since);
    if (!sync_files(changed_))
        return failure_of(kind_);
    changed_.clear();
    // Not before: some disks give a file its time when it is synced.
    for (const waiting &entry : waiting_)
        if (own_.contains(entry.to))
            finalize_mark(entry.file, job_, entry.to);
    if (int error = mark_made())
        return error;
    if (int error = give_names())
        return error;
    kind_ = NONE;
    // A position that is held back stays below held_: with held_ 8 and done_ 11, 7 is recorded.
    if (const int counts = held_ ? std::min(done_, held_ - 1) : done_; counts > recorded_) {
        if (int error = finalize_write_pos(command_file_, counts))
            return error;
        recorded_ = counts;
    }
    // After the position: when that has moved and a kill comes between, start() finds another
    // position in the record and drops it.
    if (!appended_.empty())
        unlink(finalize_append_file(command_file_).c_str());
    appended_.clear();
    return 0;
}

int finalize_journal::mark_made()
{
    for (const std::string &path : std::exchange(made_, {})) {
        const finalize_maker maker = own_.contains(path) ? finalize_maker_of(path, job_) : MAKER_THIS;
        if (maker == MAKER_ANOTHER) {
            refused_ = path;
            return FINALIZE_ERR_DOUBLE_NAME;
        }
        if (maker != MAKER_THIS)
            finalize_mark(path, job_);
    }
    return 0;
}

bool finalize_journal::is_others(const std::string &path) const
{
    if (used_.contains(path))
        return false;
    const finalize_maker maker = finalize_maker_of(path, job_);
    if (maker == MAKER_ANOTHER || maker == MAKER_THIS)
        return maker == MAKER_ANOTHER;
    // For the other answers time decides: a file that has changed since the request was decided
    // counts as another's.
    return (maker == MAKER_NAMED || own_.contains(path)) && finalize_request_is_older(job_, path);
}

int finalize_journal::give_name(const waiting &entry)
{
    const int failed = failure_of(kind_);
    share_file(entry.file); // programs do not know that
    if (rename_new(entry.file.c_str(), entry.to.c_str()) == 0)
        return 0;
    if (errno != EEXIST)
        return failed;
    // The turn lasts to the end of the function, so that nobody who also takes turns replaces the
    // file between the look and the rename.
    const file_turn turn = file_turn::at_file(entry.to); // others look and replace it one after the other
    if (is_others(entry.to)) {
        refused_ = entry.to;
        return FINALIZE_ERR_DOUBLE_NAME;
    }
    // rename() replaces a file in one step but no folder that holds something, so a copied folder
    // changes places with the old one, which is then removed from the hidden place.
    if (!entry.is_copy || !clv_is_dir(entry.file.c_str()))
        return rename(entry.file.c_str(), entry.to.c_str()) == 0 ? 0 : failed;
    std::error_code stays; // until the run ends
    return change_places(entry.file, entry.to) ? std::filesystem::remove_all(entry.file, stays), 0 : failed;
}

int finalize_journal::give_names()
{
    const int failed = failure_of(kind_);
    std::vector<std::string> directories, sources;
    for (const waiting &entry : waiting_) {
        if (int error = give_name(entry))
            return error;
        directories.push_back(directory_of(entry.to));
        if (!entry.is_copy)
            directories.push_back(directory_of(entry.file));
    }
    // The new names are synced before a source goes: the other way round, a power failure could
    // take both.
    if (!sync_files(directories))
        return failed;
    for (const waiting &entry : waiting_)
        if (!entry.remove.empty()) {
            if (unlink(entry.remove.c_str()) != 0 && errno != ENOENT)
                return failed;
            sources.push_back(directory_of(entry.remove));
        }
    // From now on writes_over() knows these names as used, and is_others() does not refuse them.
    for (const waiting &entry : std::exchange(waiting_, {}))
        used_.insert(entry.to);
    waiting_names_.clear();
    return sync_files(sources) ? 0 : failed;
}
