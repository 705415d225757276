/*
 * Brings writes into the list file and repairs what an interrupted change left behind.
 * journal_commit() runs the steps for a new change; a list_file opens and locks the list and,
 * where a journal stands, lets replay() repeat the list and trace steps from its records. Both use
 * add_to_trace(), but only replay() calls cut_torn_trace() before it. Small reads of a list_file
 * come from a block in memory that grows while reading goes forward.
 */
#include "scan/file_list_journal.h"

#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "platform/file_lock.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace
{

bool write_journal(const std::string &list, const std::vector<log_record> &writes)
{
    auto write = [&](FILE *out) { return clv_log_file_put(out, writes) ? 0 : 1; };
    if (replace_file(clv_log_file_journal(list).c_str(), write) == REPLACE_OK)
        return true;
    LogPrint(LOG_TIME, "file_list_commit: ERROR write log file of %s >%s<\n", list.c_str(), strerror(errno));
    // Without a new journal in its place, the removal of the last one has to be certain.
    std::filesystem::path folder = std::filesystem::path(list).parent_path();
    descriptor directory(open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    // Otherwise a power failure could bring the old journal back, to be replayed over the change
    // that now goes in without one.
    fsync(directory.fd);
    return false;
}

// All of the transaction or nothing. A trace that is not there is not begun in the middle.
void add_to_trace(const std::string &list, const std::vector<log_record> &writes)
{
    const std::string trace = clv_log_file_trace(list);
    std::unique_ptr<FILE, decltype(&fclose)> out(fopen(trace.c_str(), "r+be"), fclose);
    int64_t now = time(nullptr), end = -1;
    if (out) {
        fseeko(out.get(), 0, SEEK_END);
        end = ftello(out.get());
        if (clv_log_file_put(out.get(), writes, {reinterpret_cast<const char *>(&now), sizeof now}) &&
            fdatasync(fileno(out.get())) == 0)
            return;
    }
    LogPrint(LOG_TIME, "file_list_commit: ERROR write trace %s >%s<\n", trace.c_str(), strerror(errno));
    out.reset(); // closing may write once more
    if (end >= 0 && truncate(trace.c_str(), end) != 0)
        LogPrint(LOG_TIME, "file_list_commit: ERROR half a transaction in the trace %s\n", trace.c_str());
}

// Takes from the end of the trace what the crashed commit had already added: some or all of the transaction
// that the journal holds. Blocks that never reached the disk read as zeros.
void cut_torn_trace(const std::string &trace, const std::string &journal)
{
    constexpr size_t RECORD = 16, TIME = sizeof(int64_t);
    std::string added = clv_read_file(journal.c_str()).value_or("");
    std::error_code error;
    uintmax_t size = std::filesystem::file_size(trace, error);
    if (error || added.size() < 2 * RECORD)
        return;
    const std::string end_record = added.substr(added.size() - RECORD);
    // The trace has the time behind the START record and the journal has not, so room for its 8
    // bytes is made here. Byte 16 - 4 = 12, set next, is the lowest of the length on a
    // little-endian machine.
    added.insert(RECORD, TIME, '\0');
    added[RECORD - sizeof(int32_t)] = TIME; // the length in its START record

    uintmax_t most = std::min<uintmax_t>(size, RECORD + added.size());
    std::string tail = clv_read_file(trace.c_str(), static_cast<int64_t>(size - most)).value_or("");
    // Looks for the beginning of the transaction, right behind an END record, from the longest
    // possible piece to the shortest. A journal of 100 bytes makes 108 in the trace, so the last
    // 124 are read; if only 30 were added, `at` stops at 94, all 30 match, and the trace loses 30.
    for (size_t at = RECORD; at < tail.size(); ++at) {
        if (tail.compare(at - RECORD, RECORD, end_record) != 0)
            continue;
        size_t i = 0;
        // For i below 16 the subtraction wraps to a huge number, so the last test lets only bytes
        // 16 to 23 pass, which are the time.
        while (at + i < tail.size() && (tail[at + i] == added[i] || tail[at + i] == 0 || i - RECORD < TIME))
            ++i;
        if (at + i == tail.size())
            return std::filesystem::resize_file(trace, size - i, error);
    }
}

// Whoever had the lock before may have put another list in this place.
int open_locked(const std::string &path)
{
    int tries = 10; // some network file systems number a file anew each time
    int fd;
    while ((fd = open(path.c_str(), O_RDWR | O_CLOEXEC)) >= 0) {
        file_lock_wait(fd);
        struct stat locked, there;
        // The file is opened before its lock is had, so the name may lead to another file by then,
        // and the lock would be on the wrong one. The tenth round takes what it has.
        if (--tries == 0 || (fstat(fd, &locked) == 0 && stat(path.c_str(), &there) == 0 &&
                             locked.st_ino == there.st_ino && locked.st_dev == there.st_dev))
            break;
        close(fd);
    }
    return fd;
}

// False: the journal that stands there could not be applied.
bool replay(const std::string &list)
{
    const std::string journal = clv_log_file_journal(list);
    auto records = clv_log_file_read(journal);
    if (!records)
        return false;
    if (records->empty() || records->back().kind != LOG_END) {
        LogPrint(LOG_TIME, "file_list_open: the log file of %s is not complete, the list stays as it was\n",
                 list.c_str());
        return clv_unlink(journal.c_str()) == 0;
    }
    LogPrint(LOG_TIME, "file_list_open: write log file of %s\n", list.c_str());
    if (clv_log_file_write(list, *records) != LOG_WRITTEN)
        return false;
    // The cut comes before the addition, or the trace would hold the transaction twice, or behind
    // a torn piece of itself.
    cut_torn_trace(clv_log_file_trace(list), journal);
    add_to_trace(list, *records);
    return clv_unlink(journal.c_str()) == 0;
}

} // namespace

file_list_commit_result journal_commit(const std::string &list, const std::vector<log_record> &writes,
                                       bool traced)
{
    const std::string journal = clv_log_file_journal(list);
    bool journaled = write_journal(list, writes);
    log_write_result written = clv_log_file_write(list, writes);
    if (written != LOG_WRITTEN) {
        // An untraced change that did not touch the list must not come back at the next opening,
        // after its caller was told that it failed, so its journal goes.
        bool keep = journaled && (traced || written == LOG_TORN); // a torn list needs it
        if (journaled && !keep)
            clv_unlink(journal.c_str());
        return keep ? FILE_LIST_KEPT : FILE_LIST_UNWRITTEN;
    }
    if (traced)
        add_to_trace(list, writes);
    if (journaled)
        clv_unlink(journal.c_str());
    return FILE_LIST_COMMITTED;
}

list_file::list_file(const std::string &path) : file_(open_locked(path))
{
    // Looked for only under the lock, so that the journal of a running commit is not taken for one
    // left behind. Without a journal whole() stays true even if the open failed: is_open() tells
    // that.
    if (!clv_exists(clv_log_file_journal(path).c_str()))
        return;
    whole_ = is_open() && replay(path);
}

file_time list_file::changed() const
{
    struct stat status;
    if (fstat(file_.fd, &status) != 0)
        return {};
    return file_time(std::chrono::seconds(status.st_mtim.tv_sec) +
                     std::chrono::nanoseconds(status.st_mtim.tv_nsec));
}

file_time list_file::stamp()
{
    // Leaves the access time alone and sets the full clock time. The result is read back, since a
    // file system may store it less finely.
    timespec times[2] = {{0, UTIME_OMIT}, {}};
    clock_gettime(CLOCK_REALTIME, &times[1]);
    futimens(file_.fd, times); // only its owner may: the others have the tick
    return changed();
}

size_t list_file::fetch(int64_t offset, char *to, size_t length)
{
    size_t done = 0;
    while (done < length) {
        ssize_t got = pread(file_.fd, to + done, length - done, offset + static_cast<off_t>(done));
        if (got <= 0)
            break;
        done += static_cast<size_t>(got);
    }
    return done;
}

size_t list_file::read(int64_t offset, void *to, size_t length)
{
    constexpr size_t LARGEST = 256 * 1024;
    if (length > sizeof first_block_)
        return fetch(offset, static_cast<char *>(to), length);
    if (offset < block_start_ || offset + static_cast<int64_t>(length) > block_end_) {
        // A read that starts in the block, or less than 8192 bytes behind its end, reads on. After
        // a block from 0 to 8192, a read at 8200 doubles it to 16384 bytes, up to 24584; a read at
        // 20000 would go back to the small block.
        const bool reads_on =
            block_end_ > 0 && offset >= block_start_ && offset < block_end_ + int64_t{sizeof first_block_};
        if (reads_on && block_.size() < LARGEST) {
            large_block_.resize(block_.size() * 2);
            block_ = large_block_;
        } else if (!reads_on) {
            block_ = first_block_;
        }
        block_start_ = offset;
        block_end_ = offset + static_cast<int64_t>(fetch(offset, block_.data(), block_.size()));
    }
    length = std::min(length, static_cast<size_t>(block_end_ - offset));
    memcpy(to, block_.data() + (offset - block_start_), length);
    return length;
}
