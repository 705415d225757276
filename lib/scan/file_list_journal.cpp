#include "scan/file_list_journal.h"

#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>

namespace
{

constexpr size_t BLOCK = 16 << 10; // some 16 slots of a job's list

// Fewer calls for the thousands of small writes of a long transaction.
void write_in_blocks(FILE *out) { setvbuf(out, nullptr, _IOFBF, 1 << 20); }

bool write_journal(const std::string &list, const std::vector<log_record> &writes)
{
    auto write = [&](FILE *out) {
        write_in_blocks(out);
        return clv_log_file_put(out, writes) ? 0 : 1;
    };
    if (replace_file(clv_log_file_journal(list).c_str(), write, 0600) == REPLACE_OK)
        return true;
    LogPrint(LOG_TIME, "file_list_commit: ERROR write log file of %s >%s<\n", list.c_str(), strerror(errno));
    // Without a new journal in its place, the removal of the last one has to be certain.
    std::filesystem::path folder = std::filesystem::path(list).parent_path();
    descriptor directory(open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    fsync(directory.fd);
    return false;
}

// A trace that is not there is not begun in the middle.
void add_to_trace(const std::string &list, const std::vector<log_record> &writes)
{
    std::unique_ptr<FILE, decltype(&fclose)> out(fopen(clv_log_file_trace(list).c_str(), "r+be"), fclose);
    int64_t now = time(nullptr);
    if (out) {
        write_in_blocks(out.get());
        fseeko(out.get(), 0, SEEK_END);
        off_t end = ftello(out.get());
        if (clv_log_file_put(out.get(), writes, {reinterpret_cast<const char *>(&now), sizeof now}) &&
            fdatasync(fileno(out.get())) == 0)
            return;
        if (ftruncate(fileno(out.get()), end) != 0)
            LogPrint(LOG_TIME, "file_list_commit: ERROR half a transaction in the trace of %s\n",
                     list.c_str());
    }
    LogPrint(LOG_TIME, "file_list_commit: ERROR write trace of %s >%s<\n", list.c_str(), strerror(errno));
}

// The crash may have torn the trace in the transaction that the journal holds, but nowhere before that.
void cut_torn_trace(const std::string &list, const std::vector<log_record> &records)
{
    const std::string trace = clv_log_file_trace(list);
    int64_t torn = clv_log_file_torn(trace);
    if (torn == 0)
        return;
    int64_t most = sizeof(int64_t);
    for (const log_record &record : records)
        most += 16 + static_cast<int64_t>(record.data.size());
    std::error_code error;
    auto size = static_cast<int64_t>(std::filesystem::file_size(trace, error));
    if (!error && torn <= most)
        std::filesystem::resize_file(trace, static_cast<uintmax_t>(size - torn), error);
}

// False: the journal that stands there could not be applied. What the crashed commit had already done is done
// again, so the trace may name a commit twice, which rebuilds the same list.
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
    cut_torn_trace(list, *records);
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
        bool keep = journaled && (traced || written == LOG_TORN);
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

list_file::list_file(const std::string &path) : file_(open(path.c_str(), O_RDWR | O_CLOEXEC))
{
    while (is_open() && flock(file_.fd, LOCK_EX) != 0 && errno == EINTR) {
    }
    if (!clv_exists(clv_log_file_journal(path).c_str()))
        return;
    replayed_ = is_open() && replay(path);
    whole_ = replayed_;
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
    if (!ahead_)
        return fetch(offset, static_cast<char *>(to), length);
    int64_t behind = offset - block_start_;
    if (behind < 0 || behind + static_cast<int64_t>(length) > static_cast<int64_t>(block_.size())) {
        block_.resize(std::max(BLOCK, length));
        block_.resize(fetch(offset, block_.data(), block_.size()));
        block_start_ = offset;
        behind = 0;
    }
    length = std::min(length, block_.size());
    memcpy(to, block_.data() + behind, length);
    return length;
}
