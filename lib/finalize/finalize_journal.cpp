#include "finalize/finalize_journal.h"

#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_err.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_path.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "platform/descriptor.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"

#include <algorithm>
#include <fcntl.h>
#include <memory>
#include <set>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace
{

using clock_type = std::chrono::steady_clock;

constexpr std::chrono::seconds LONGEST_GROUP{2}; // a crash never costs more

bool on_one_disk(const std::string &a, const std::string &b)
{
    struct stat first, second;
    return stat(a.c_str(), &first) == 0 && stat(b.c_str(), &second) == 0 && first.st_dev == second.st_dev;
}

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

} // namespace

finalize_journal::finalize_journal(std::string command_file, finalize_job_request job)
    : command_file_(std::move(command_file)),
      temporary_end_(finalize_copies_end(command_file_)),
      job_(std::move(job)),
      due_(clock_type::now() + LONGEST_GROUP)
{
}

std::string finalize_copies_end(const std::string &command_file)
{
    return ".tmp-" + name_of_place(command_file);
}

std::string finalize_journal::temporary_of(const std::string &path) const
{
    return name_beside(path, ".", temporary_end_);
}

int finalize_journal::start()
{
    for (std::string &file : finalize_own_files(directory_of(command_file_)))
        own_.insert(std::move(file));
    group_began_ = file_time();
    const int position = finalize_read_pos(command_file_.c_str());
    resumed_ = position >= 0;
    recorded_ = done_ = std::max(position, 0);
    // The first command must not move a page before the next run can know that there was this one.
    if (!resumed_)
        return finalize_write_pos(command_file_.c_str(), 0);
    const std::string settled = finalize_settled_file(command_file_.c_str());
    in_doubt_ = unlink(settled.c_str()) != 0;
    if (!in_doubt_ && !sync_files({settled}))
        return FINALIZE_ERR_WRITE_POS;

    const std::string record_file = finalize_append_file(command_file_.c_str());
    if (!clv_exists(record_file.c_str()))
        return 0;
    int of = 0, path_at = 0;
    long long length = 0;
    const std::string record = clv_read_file(record_file.c_str()).value_or("");
    if (sscanf(record.c_str(), "%d %lld %n", &of, &length, &path_at) == 2 && of == recorded_) {
        appended_ = again_ = record.substr(static_cast<size_t>(path_at));
        again_at_ = length;
    } else {
        unlink(record_file.c_str());
    }
    return 0;
}

// Other jobs may have added to the file since then: nothing of it is taken back but half a text at its end.
bool finalize_journal::is_appended(int file, std::string_view text)
{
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
    if (size > 0 && text.starts_with(there))
        (void)!ftruncate(file, again_at_);
    return false;
}

void finalize_journal::end()
{
    sync_files({finalize_returned_file(command_file_.c_str())});
    if (!failed_ && done_ <= recorded_) // without it, the next run looks twice
        descriptor(
            open(finalize_settled_file(command_file_.c_str()).c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666));
}

bool finalize_journal::writes_over(const std::vector<std::string> &outputs) const
{
    return std::ranges::any_of(outputs, [this](const std::string &path) {
        return used_.contains(path) && clv_exists(path.c_str());
    });
}

int finalize_journal::begin(kind next, const std::vector<std::string> &outputs)
{
    const bool ends = failed_ || (kind_ != NONE && kind_ != next) || !waiting_.empty();
    if (int error = ends || writes_over(outputs) ? settle() : 0)
        return error;
    kind_ = next;
    return 0;
}

int finalize_journal::begin_beside(const std::vector<std::string> &files)
{
    const bool ends = failed_ || (kind_ != NONE && kind_ != CREATE) ||
                      std::ranges::any_of(files, [this](const std::string &file) { return awaits(file); });
    if (int error = ends ? settle() : 0)
        return error;
    kind_ = CREATE;
    return 0;
}

bool finalize_journal::may_end_beside(const std::vector<std::string> &reads,
                                      const std::vector<std::string> &writes) const
{
    std::set<std::string> directories;
    for (const std::string &name : waiting_names_)
        directories.insert(directory_of(name));
    const auto holds_waiting = [&](const std::string &path) {
        return awaits(path) || (path.starts_with('/') &&
                                std::ranges::any_of(directories, [&path](const std::string &directory) {
                                    return finalize_path_holds(path, directory);
                                }));
    };
    return kind_ == CREATE && !writes_over(writes) && std::ranges::none_of(reads, holds_waiting);
}

finalize_claimed finalize_journal::claim(const std::string &file)
{
    const finalize_claimed claimed = finalize_claim(file, job_, command_file_);
    if (claimed != CLAIM_ANOTHERS)
        ++claims_[file];
    return claimed;
}

void finalize_journal::release(const std::string &file)
{
    const auto claimed = claims_.find(file);
    if (claimed == claims_.end() || --claimed->second > 0)
        return;
    claims_.erase(claimed);
    finalize_release(file, command_file_);
}

// Until the position behind it is recorded, only its mark tells the next run that a file is its own.
void finalize_journal::release_made()
{
    std::erase_if(released_, [this](const std::string &file) {
        if (held_ && finalize_maker_of(file, job_) != MAKER_THIS)
            return false;
        release(file);
        return true;
    });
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
    std::timespec &first = around_.try_emplace(directory_of(path), since).first->second;
    if (is_before(since, first))
        first = since;
}

void finalize_journal::find_new_files(const std::string &directory, std::timespec since)
{
    for (const std::string &name : dir_list(directory.c_str())) {
        const std::string path = gen_path({directory, name});
        struct stat status;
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
        return next == MOVE ? FINALIZE_ERR_MOVE : FINALIZE_ERR_COPY;
    const bool meets_another = waiting_names_.contains(from) || waiting_names_.contains(to) ||
                               (used_.contains(to) && clv_exists(to.c_str()));
    if (int error = (kind_ != NONE && kind_ != next) || meets_another ? settle() : 0)
        return error;
    kind_ = next;
    used(from);
    return 0;
}

int finalize_journal::copy(const kvn_copy &page)
{
    if (int error = begin_file(CREATE, page.source, page.destination))
        return error;
    const std::string copy = temporary_of(page.destination);
    errno = EINVAL;
    if (page.source == copy)
        return FINALIZE_ERR_COPY;
    copies_.add(page, copy);
    wait_with(page, copy, false);
    return 0;
}

int finalize_journal::copy_now(const kvn_copy &page)
{
    const int error = begin_file(CREATE, page.source, page.destination);
    return error ? error : write_copy(page, false);
}

finalize_journal::version finalize_journal::version_of(const std::string &path)
{
    struct stat status;
    if (lstat(path.c_str(), &status) != 0)
        return errno == ENOENT ? version() : version(1, 0, 0);
    return {status.st_ino, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

int finalize_journal::move(const std::string &from, const std::string &to)
{
    if (int error = begin_file(MOVE, from, to))
        return error;
    waiting_names_.insert(from);
    if (!on_one_disk(from, directory_of(to)))
        return write_copy({from, to}, true);
    waiting_names_.insert(to);
    waiting_.push_back({from, to, false, version_of(to), ""});
    return 0;
}

int finalize_journal::write_copy(const kvn_copy &page, bool then_remove)
{
    const std::string copy = temporary_of(page.destination);
    errno = EINVAL;
    if (page.source == copy || !page.write_new(copy))
        return then_remove ? FINALIZE_ERR_MOVE : FINALIZE_ERR_COPY;
    wait_with(page, copy, then_remove);
    return 0;
}

void finalize_journal::wait_with(const kvn_copy &page, const std::string &copy, bool then_remove)
{
    waiting_names_.insert(page.destination);
    waiting_.push_back(
        {copy, page.destination, true, version_of(page.destination), then_remove ? page.source : ""});
}

int finalize_journal::write(const std::string &path, std::string_view text)
{
    const std::string temporary = temporary_of(path);
    unlink(temporary.c_str());
    std::unique_ptr<FILE, int (*)(FILE *)> out(fopen(temporary.c_str(), "wxe"), fclose);
    bool is_written =
        out && fwrite(text.data(), 1, text.size(), out.get()) == text.size() && fclose(out.release()) == 0;
    if (is_written && own_.contains(path))
        finalize_mark(temporary, job_, path); // others may look before the group ends
    is_written = is_written && rename(temporary.c_str(), path.c_str()) == 0;
    if (!is_written) {
        const int error = errno;
        unlink(temporary.c_str());
        errno = error;
        return FINALIZE_ERR_OPEN_FILE;
    }
    made(path);
    return 0;
}

int finalize_journal::append(const std::string &path, std::string_view text)
{
    if (int error = appended_ != path && !appended_.empty() ? settle() : begin(CREATE))
        return error;
    kind_ = CREATE;
    descriptor file(open(path.c_str(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC, 0666));
    if (again_ == path && file.fd >= 0 && is_appended(file.fd, text)) {
        changed(path);
        return 0;
    }
    struct stat before;
    if (file.fd < 0 || fstat(file.fd, &before) != 0)
        return FINALIZE_ERR_OPEN_FILE;
    if (appended_.empty()) {
        const std::string record =
            clv_strdup_printf("%d %lld ", recorded_, static_cast<long long>(before.st_size)) + path;
        if (replace_file(finalize_append_file(command_file_.c_str()).c_str(), record) != REPLACE_OK)
            return FINALIZE_ERR_OPEN_FILE;
        appended_ = path;
    }
    changed(path);
    const ssize_t written = ::write(file.fd, text.data(), text.size());
    if (written == static_cast<ssize_t>(text.size()))
        return 0;
    const int error = written < 0 ? errno : ENOSPC;
    struct stat after; // half a text goes, unless others have added to it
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
    return clock_type::now() >= due_ && !looks_back ? settle() : 0;
}

int finalize_journal::settle()
{
    if (failed_) {
        errno = reason_;
        return failed_;
    }
    failed_ = end_group();
    reason_ = errno;
    if (failed_)
        drop_copies();
    due_ = clock_type::now() + LONGEST_GROUP;
    group_began_ = file_time();
    return failed_;
}

int finalize_journal::end_group()
{
    if (!copies_.wait())
        return FINALIZE_ERR_COPY;
    for (const waiting &entry : waiting_)
        changed_.push_back(entry.file);
    for (const auto &[directory, since] : std::exchange(around_, {}))
        find_new_files(directory, since);
    if (!sync_files(changed_))
        return kind_ == MOVE ? FINALIZE_ERR_MOVE : FINALIZE_ERR_COPY;
    changed_.clear();
    // Not before: some disks give a file its time when it is synced.
    for (const waiting &entry : waiting_)
        if (own_.contains(entry.to))
            finalize_mark(entry.file, job_, entry.to);
    if (int error = mark_made())
        return error;
    if (int error = waiting_.empty() ? 0 : give_names())
        return error;
    for (const std::string &path : std::exchange(replaced_, {}))
        unlink(path.c_str());
    kind_ = NONE;
    if (const int counts = held_ ? std::min(done_, held_ - 1) : done_; counts > recorded_) {
        if (int error = finalize_write_pos(command_file_.c_str(), counts))
            return error;
        recorded_ = counts;
    }
    if (!appended_.empty())
        unlink(finalize_append_file(command_file_.c_str()).c_str());
    appended_.clear();
    release_made();
    return 0;
}

int finalize_journal::mark_made()
{
    for (const std::string &path : std::exchange(made_, {})) {
        const finalize_maker maker = own_.contains(path) ? finalize_maker_of(path, job_) : MAKER_THIS;
        if (maker == MAKER_ANOTHER || (maker != MAKER_THIS && is_claimed(path))) {
            errno = EEXIST;
            return FINALIZE_ERR_DOUBLE_NAME;
        }
        if (maker != MAKER_THIS)
            finalize_mark(path, job_);
        if (claims_.contains(path))
            released_.push_back(path);
    }
    return 0;
}

// By another job, which has looked just before the file had its name.
bool finalize_journal::is_claimed(const std::string &path) const
{
    return !finalize_claimed_by(path, job_, command_file_).empty();
}

int finalize_journal::give_names()
{
    const int failed = kind_ == MOVE ? FINALIZE_ERR_MOVE : FINALIZE_ERR_COPY;
    std::vector<std::string> directories, sources;
    for (const waiting &entry : waiting_) {
        // What has taken the name meanwhile is another job's.
        const version now = version_of(entry.to);
        errno = EEXIST;
        if (now != version() && now != entry.before)
            return FINALIZE_ERR_DOUBLE_NAME;
        if ((now == version() ? rename_new : rename)(entry.file.c_str(), entry.to.c_str()) != 0)
            return errno == EEXIST ? FINALIZE_ERR_DOUBLE_NAME : failed;
        if (own_.contains(entry.to) && is_claimed(entry.to))
            return FINALIZE_ERR_DOUBLE_NAME;
        directories.insert(directories.end(), {directory_of(entry.to), directory_of(entry.file)});
    }
    if (!sync_files(directories))
        return failed;
    for (const waiting &entry : waiting_)
        if (!entry.remove.empty()) {
            if (unlink(entry.remove.c_str()) != 0 && errno != ENOENT)
                return failed;
            sources.push_back(directory_of(entry.remove));
        }
    for (const waiting &entry : waiting_)
        used_.insert(entry.to);
    waiting_.clear();
    waiting_names_.clear();
    return sync_files(sources) ? 0 : failed;
}

void finalize_journal::drop_copies()
{
    const int error = errno;
    copies_.wait();
    for (const waiting &entry : waiting_)
        if (entry.is_copy)
            unlink(entry.file.c_str());
    waiting_.clear();
    waiting_names_.clear();
    errno = error;
}
