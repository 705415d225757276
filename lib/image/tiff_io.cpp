/*
 * Gives libtiff files that are read and written in large blocks, however small its own requests
 * are. The callbacks in open() pass each request to a tiff_io object, which keeps the position
 * itself, since pread and pwrite do not move that of the descriptor. Closing the TIFF deletes the
 * object, and for a writer this puts the last block into the file and sets `is_written`. The
 * caller's flag must therefore outlive the TIFF, and tells the outcome only after closing.
 */
#include "image/tiff_io.h"

#include "foundation/log.h"
#include "platform/descriptor.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <vector>

namespace
{

// What libtiff asks of a file.
class tiff_io
{
public:
    virtual ~tiff_io() = default;
    virtual tmsize_t read(char *to, tmsize_t size) = 0;
    virtual tmsize_t write(const char *from, tmsize_t size) = 0;
    virtual toff_t size() const = 0;

    toff_t at = 0;
};

tiff_io &io(thandle_t handle) { return *static_cast<tiff_io *>(handle); }

clv_tiff open(std::unique_ptr<tiff_io> file, const char *name, const char *mode)
{
    // Without the two mapping functions at the end libtiff cannot map the file, and goes through
    // read. If opening fails, `file` still owns the object and deletes it.
    TIFF *const tiff = TIFFClientOpen(
        name, mode, file.get(),
        [](thandle_t handle, void *to, tmsize_t size) {
            return io(handle).read(static_cast<char *>(to), size);
        },
        [](thandle_t handle, void *from, tmsize_t size) {
            return io(handle).write(static_cast<const char *>(from), size);
        },
        [](thandle_t handle, toff_t offset, int from) {
            return io(handle).at = offset + (from == SEEK_SET   ? 0
                                             : from == SEEK_CUR ? io(handle).at
                                                                : io(handle).size());
        },
        [](thandle_t handle) {
            delete &io(handle);
            return 0;
        },
        [](thandle_t handle) { return io(handle).size(); }, nullptr, nullptr);
    if (tiff) // it closes the file
        (void)file.release();
    return clv_tiff(tiff);
}

// Gives how much there was, or -1.
tmsize_t fetch(int fd, toff_t from, char *to, size_t length)
{
    size_t done = 0;
    while (done < length) {
        const ssize_t got = pread(fd, to + done, length - done, static_cast<off_t>(from + done));
        // An error after some bytes counts as a short read, and those bytes are given.
        if (got < 0 && done == 0)
            return -1;
        if (got <= 0)
            break;
        done += static_cast<size_t>(got);
    }
    return static_cast<tmsize_t>(done);
}

toff_t size_of(int fd)
{
    struct stat status;
    return fstat(fd, &status) == 0 ? static_cast<toff_t>(status.st_size) : 0;
}

class reader : public tiff_io
{
public:
    explicit reader(int fd) : file_(fd) {}

    tmsize_t read(char *to, tmsize_t size) override
    {
        constexpr size_t BLOCK = 1 << 16;
        const auto length = static_cast<size_t>(size);
        tmsize_t got = 0;
        if (length >= BLOCK) {
            got = fetch(file_.fd, at, to, length);
        } else {
            // A request that runs over the end of the block loads a new one from its own start:
            // with 65536 bytes from 0, reading 100 at 65500 loads from 65500.
            if (at < start_ || at + length > start_ + block_.size()) {
                block_.resize(BLOCK);
                start_ = at;
                got = fetch(file_.fd, at, block_.data(), BLOCK);
                // Empty after an error, so that stale bytes are not taken for the file's.
                block_.resize(static_cast<size_t>(std::max<tmsize_t>(got, 0)));
            }
            if (got >= 0) {
                // Less than asked at the end of the file: 200 bytes at 900 of 1000 give 100.
                got = static_cast<tmsize_t>(std::min<toff_t>(length, start_ + block_.size() - at));
                memcpy(to, block_.data() + (at - start_), static_cast<size_t>(got));
            }
        }
        at += static_cast<toff_t>(std::max<tmsize_t>(got, 0));
        return got;
    }
    tmsize_t write(const char *, tmsize_t) override { return -1; }
    toff_t size() const override { return size_of(file_.fd); }

private:
    const descriptor file_;
    std::vector<char> block_;
    toff_t start_ = 0; // of the block in the file
};

class writer : public tiff_io
{
public:
    writer(int fd, bool &is_written) : file_(fd), is_written_(is_written) {}
    ~writer() override { is_written_ = flush(); }

    tmsize_t read(char *to, tmsize_t size) override
    {
        // What is still buffered must reach the file first, or the read would miss it.
        const tmsize_t got = flush() ? fetch(file_.fd, at, to, static_cast<size_t>(size)) : -1;
        at += static_cast<toff_t>(std::max<tmsize_t>(got, 0));
        return got;
    }
    tmsize_t write(const char *from, tmsize_t size) override
    {
        constexpr size_t LARGEST = 1 << 20;
        const auto length = static_cast<size_t>(size);
        // The block is one run without gaps. If it covers 1000 to 1500, a write at 1200 replaces
        // bytes and one at 1500 appends, but one at 1501 has to flush first. The size is tested
        // before adding, so a block can outgrow LARGEST by one write.
        if ((at < start_ || at > start_ + block_.size() || block_.size() > LARGEST) && !flush())
            return -1;
        if (block_.empty())
            start_ = at;
        const size_t place = at - start_;
        // Keeps what lies behind a write into the middle: 4 bytes at 200 leave a block of 500 at
        // 500.
        block_.resize(std::max(block_.size(), place + length));
        memcpy(block_.data() + place, from, length);
        at += length;
        return size;
    }
    // Counts the buffered bytes too, since seeking from the end relies on it.
    toff_t size() const override { return std::max(size_of(file_.fd), start_ + block_.size()); }

private:
    bool flush()
    {
        for (size_t done = 0; done < block_.size() && !has_failed_;) {
            const ssize_t put = pwrite(file_.fd, block_.data() + done, block_.size() - done,
                                       static_cast<off_t>(start_ + done));
            // Stays set, so that a later flush fails as well and `is_written` ends up false. An
            // accepted write may thus fail only at a later flush.
            has_failed_ = put <= 0;
            done += static_cast<size_t>(std::max<ssize_t>(put, 0));
        }
        block_.clear();
        return !has_failed_;
    }

    const descriptor file_;
    bool &is_written_;
    bool has_failed_ = false;
    std::vector<char> block_; // not yet in the file
    toff_t start_ = 0;
};

clv_tiff no_file(const char *path)
{
    // Reads errno, so no other call may come between the failed open and this one.
    LogPrint(LOG_TIME, "loadTiff: ERROR open >%s<: %s\n", path, strerror(errno));
    return {};
}

} // namespace

clv_tiff tiff_read_blocks(const char *path, const char *mode)
{
    const int fd = ::open(path, O_RDONLY | O_CLOEXEC);
    return fd < 0 ? no_file(path) : open(std::make_unique<reader>(fd), path, mode);
}

clv_tiff tiff_write_blocks(const char *path, const char *mode, bool &is_written)
{
    is_written = false;
    // Open for reading too, as libtiff may read back what it wrote.
    const int fd = make_file(path, O_RDWR | O_TRUNC);
    return fd < 0 ? no_file(path) : open(std::make_unique<writer>(fd, is_written), path, mode);
}
