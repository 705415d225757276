/*
 * Stores changes to a list file as records, each with a kind, an offset in the list and the bytes
 * that belong there, and applies them to it. clv_log_file_put writes one transaction between a
 * START and an END, clv_log_file_read brings it back, and clv_log_file_write carries it out in the
 * list. A trace has the same format but may hold many transactions, which
 * clv_file_list_re_construct replays in order. Reading goes through log_reader, and writing into a
 * list through write_range, which leaves out the marks.
 */
#include "scan/clv_log_file.h"

#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "platform/descriptor.h"
#include "platform/replace_file.h"
#include "scan/file_list.h"

#include <algorithm>
#include <bit>
#include <cerrno>
#include <climits>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>

static_assert(std::endian::native == std::endian::little, "the records are written as they lie in memory");

namespace
{

// Packed, since natural alignment would put four bytes of padding before the 64-bit offset and
// more at the end. The 16 bytes are 4 + 8 + 4, and existing files depend on this layout.
struct [[gnu::packed]] record_head {
    int32_t kind;
    int64_t offset;
    int32_t length;
};
static_assert(sizeof(record_head) == 16);

constexpr size_t BLOCK = 1 << 20;

// A journal or trace being read, record by record.
class log_reader
{
public:
    // If the file cannot be opened, left_ stays 0 and next() returns false at once.
    explicit log_reader(const std::string &path) : file_(fopen(path.c_str(), "rbe"), fclose)
    {
        struct stat status;
        if (!file_ || fstat(fileno(file_.get()), &status) != 0)
            return;
        left_ = status.st_size;
        // The buffer has to be set before the first read from the stream.
        setvbuf(file_.get(), block_.get(), _IOFBF, BLOCK);
    }

    // False at the end, in a record that was cut short, and in what is none.
    bool next(log_record &record)
    {
        record_head head;
        if (left_ < static_cast<int64_t>(sizeof head) || fread(&head, sizeof head, 1, file_.get()) != 1)
            return false;
        left_ -= sizeof head;
        // The length is checked first, against the bytes left, so a damaged head cannot cause a
        // huge allocation, and the subtraction cannot overflow. With a length of 100 the highest
        // offset accepted is 2147483547.
        if (head.length < 0 || head.length > left_ || head.offset < 0 || head.offset > INT_MAX - head.length)
            return false;
        left_ -= head.length;
        record.kind = head.kind;
        record.offset = head.offset;
        record.data.resize(static_cast<size_t>(head.length));
        // A record without data, like END, reads 0 of 0 bytes and counts as good.
        return fread(record.data.data(), 1, record.data.size(), file_.get()) == record.data.size();
    }

    bool is_open() const { return file_ != nullptr; }
    // Tells a read error from a plain end, as next() returns false for both. It needs an open
    // file.
    bool failed() const { return ferror(file_.get()) != 0; }

private:
    // Declared before file_, so that the stream is closed while its buffer still exists.
    const std::unique_ptr<char[]> block_ = std::make_unique_for_overwrite<char[]>(BLOCK);
    std::unique_ptr<FILE, decltype(&fclose)> file_;
    int64_t left_ = 0;
};

// The data of a mark is not content of the list and must not be written there.
bool is_mark(const log_record &record) { return record.kind == LOG_START || record.kind == LOG_END; }

void put_record(std::string &block, int32_t kind, int64_t offset, std::string_view data)
{
    const record_head head{kind, offset, static_cast<int32_t>(data.size())};
    block.append(reinterpret_cast<const char *>(&head), sizeof head).append(data);
}

bool write_at(int fd, int64_t offset, std::string_view data)
{
    while (!data.empty()) {
        ssize_t written = pwrite(fd, data.data(), data.size(), offset);
        // pwrite may take fewer bytes than asked, so the loop goes on with the rest. A result of 0
        // counts as an error, or the loop might never end.
        if (written <= 0) {
            LogPrint(LOG_TIME, "clv_log_file_write: ERROR: write file %d >%s<\n", errno, strerror(errno));
            return false;
        }
        offset += written;
        data.remove_prefix(static_cast<size_t>(written));
    }
    return true;
}

// The part of the records that lies from `from` up to `to` in the list file. Records that touch, as those of
// new entries do, go out together.
bool write_range(int fd, const std::vector<log_record> &records, int64_t from, int64_t to)
{
    std::string run;
    int64_t start = 0;
    for (const log_record &record : records) {
        // Cuts the record to the range. With a list of 1000 bytes, a record at 990 with 30 bytes
        // gives 10 bytes to the range that ends at 1000, and 20 to the one that starts there.
        int64_t begin = std::max(from, record.offset);
        int64_t end = std::min(to, record.offset + static_cast<int64_t>(record.data.size()));
        if (is_mark(record) || begin >= end)
            continue;
        // `start` + run.size() is where the next byte would go. Records at 100 with 20 bytes and
        // at 120 with 8 become one write of 28. Runs go out in the order of the records, so where
        // two overlap the later one wins.
        if (begin != start + static_cast<int64_t>(run.size()) || run.size() >= BLOCK) {
            if (!write_at(fd, start, run))
                return false;
            run.clear();
            start = begin;
        }
        run.append(record.data, static_cast<size_t>(begin - record.offset), static_cast<size_t>(end - begin));
    }
    return write_at(fd, start, run);
}

void print_head(FILE *out, const std::string &data)
{
    // The struct is zeroed and at most its own size is copied, so a short record prints zeros for
    // what it lacks.
    file_list_head head{};
    memcpy(&head, data.data(), std::min(data.size(), sizeof head));
    fprintf(out,
            "      head_version : %i\n      entry_version: %i\n      head_size    : %i\n"
            "      data_size    : %i\n      entry_size   : %i\n      used         : %i\n"
            "      count        : %i\n      free         : %i\n      first        : %i\n"
            "      last         : %i\n",
            head.head_version, head.entry_version, head.head_size, head.data_size, head.entry_size, head.used,
            head.count, head.free, head.first, head.last);
}

void print_entry(FILE *out, const std::string &data)
{
    file_list_entry entry{};
    memcpy(&entry, data.data(), std::min(data.size(), sizeof entry));
    fprintf(out,
            "      pos   : %u\n      size  : %u\n      flag  : %u\n      free  : %u\n      next  : %u\n"
            "      prev  : %u\n",
            entry.pos, entry.size, entry.flag, entry.free, entry.next, entry.prev);
}

void print_start(FILE *out, const std::string &data)
{
    uint64_t time = 0;
    if (data.size() != sizeof time) {
        fputs("START\n", out);
        return;
    }
    memcpy(&time, data.data(), sizeof time);
    fprintf(out, "START time %llu\n", static_cast<unsigned long long>(time));
}

} // namespace

std::string clv_log_file_journal(std::string_view list) { return std::string(list) + "-log"; }
std::string clv_log_file_trace(std::string_view list) { return std::string(list) + "-trace"; }

// Reads up to the first END and includes it. A journal that was cut short still gives the records
// before the cut, so the caller must look whether the last one is LOG_END. Empty only if the file
// cannot be opened or a read fails.
std::optional<std::vector<log_record>> clv_log_file_read(const std::string &journal)
{
    log_reader in(journal);
    if (!in.is_open()) {
        LogPrint(LOG_TIME, "clv_log_file_read: ERROR open log file %s >%s<\n", journal.c_str(),
                 strerror(errno));
        return {};
    }
    std::vector<log_record> records;
    for (log_record record; in.next(record);) {
        records.push_back(std::move(record));
        if (records.back().kind == LOG_END)
            break;
    }
    if (in.failed())
        return {};
    return records;
}

// The list must exist already. LOG_REFUSED means that it is as it was, LOG_TORN that it may hold
// part of the change.
log_write_result clv_log_file_write(const std::string &list, const std::vector<log_record> &records)
{
    descriptor file(open(list.c_str(), O_RDWR | O_CLOEXEC));
    struct stat status;
    if (file.fd < 0 || fstat(file.fd, &status) != 0) {
        LogPrint(LOG_TIME, "clv_log_file_write: ERROR open file %s >%s<\n", list.c_str(), strerror(errno));
        return LOG_REFUSED;
    }
    // What lies past the present end is written first, because cutting the file back undoes it. A
    // full disk thus shows up before any old byte is overwritten.
    if (!write_range(file.fd, records, status.st_size, INT64_MAX))
        return ftruncate(file.fd, status.st_size) == 0 ? LOG_REFUSED : LOG_TORN;
    // From here on old content is replaced and there is no way back, so a failure, also that of
    // the sync, leaves the list torn.
    if (!write_range(file.fd, records, 0, status.st_size) || fdatasync(file.fd) != 0)
        return LOG_TORN;
    return LOG_WRITTEN;
}

bool clv_log_file_put(FILE *out, const std::vector<log_record> &records, std::string_view start)
{
    std::string block; // the thousands of small writes of a long transaction go out together
    put_record(block, LOG_START, 0, start);
    for (const log_record &record : records) {
        // Marks among the records are skipped, as this function writes its own pair; what
        // clv_log_file_read returned can be passed on as it is.
        if (!is_mark(record))
            put_record(block, record.kind, record.offset, record.data);
        if (block.size() >= BLOCK) {
            fwrite(block.data(), 1, block.size(), out);
            block.clear();
        }
    }
    put_record(block, LOG_END, 0, {});
    fwrite(block.data(), 1, block.size(), out);
    // The results of the fwrite calls are not looked at: the error flag of the stream stays set,
    // so one check at the end covers them all.
    return fflush(out) == 0 && !ferror(out);
}

int clv_file_list_re_construct(const std::string &trace, const std::string &list)
{
    dbg_printf("trace-log-file  ->%s<-\nfile-list-file  ->%s<-\n", trace.c_str(), list.c_str());
    log_reader in(trace);
    if (!in.is_open()) {
        LogPrint(LOG_TIME, "clv_file_list_re_construct: ERROR open trace log file %s\n", trace.c_str());
        return 1;
    }
    // If there is no list yet, the trace is replayed onto an empty one.
    std::string old = clv_exists(list.c_str()) ? clv_read_file(list.c_str()).value_or("") : "";
    auto rebuild = [&](FILE *out) {
        if (!write_at(fileno(out), 0, old))
            return 1;
        std::vector<log_record> transaction;
        for (log_record record; in.next(record);) {
            // A transaction without its END was still made when another follows it.
            if (is_mark(record)) {
                // Either mark closes what has been collected. At a START right after an END that
                // is nothing, and write_range then succeeds without writing.
                if (!write_range(fileno(out), transaction, 0, INT64_MAX))
                    return 1;
                transaction.clear();
            } else {
                transaction.push_back(std::move(record));
            }
        }
        // Records after the last mark are dropped here, since neither an END nor a following
        // transaction shows that they were made.
        return in.failed() ? 1 : 0;
    };
    if (replace_file(list.c_str(), rebuild) == REPLACE_OK)
        return 0;
    LogPrint(LOG_TIME, "clv_file_list_re_construct: ERROR write file list file %s >%s<\n", list.c_str(),
             strerror(errno));
    return 1;
}

int clv_log_file_print(const std::string &path, FILE *out, const log_data_printer &print_data)
{
    fputs("clv_log_file_print: entry\n", out);
    log_reader in(path);
    if (!in.is_open()) {
        fprintf(out, "clv_log_file_print: ERROR open log file %s\n", path.c_str());
        return 1;
    }
    struct kind_print {
        int32_t kind;
        const char *name;
        void (*print)(FILE *, const std::string &);
    };
    // DATA has no printer of its own; its bytes go to print_data, if the caller gave one. Marks
    // match no row and are printed above.
    static constexpr kind_print WRITES[] = {
        {LOG_HEAD, "HEAD", print_head}, {LOG_ENTRY, "ENTRY", print_entry}, {LOG_DATA, "DATA", nullptr}};
    for (log_record record; in.next(record);) {
        if (record.kind == LOG_START)
            print_start(out, record.data);
        else if (record.kind == LOG_END)
            fputs("END\n", out);
        for (const kind_print &row : WRITES) {
            if (row.kind != record.kind)
                continue;
            fprintf(out, "  %s\n    offs: %llu\n    len:  %zu\n", row.name,
                    static_cast<unsigned long long>(record.offset), record.data.size());
            if (row.print)
                row.print(out, record.data);
            else if (print_data)
                print_data(out, record.data);
        }
    }
    fputs("clv_log_file_print: exit(1)\n", out);
    return 0;
}
