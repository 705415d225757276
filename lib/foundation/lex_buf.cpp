/*
 * Feeds a lexer with bytes from a text in memory, a stdio stream or a callback. Each source hands
 * out its next block through read(), and the base class walks through that block and asks again
 * only when it is used up; an empty block means the end. The base keeps bare pointers into the
 * block, so its bytes must stay in place until the next read().
 */
#include "foundation/lex_buf.h"

#include "foundation/log.h"
#include "platform/regular_file.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

namespace
{

// Keeps only a view: the text must outlive the buffer. The first read() gives all of it, the next
// one nothing.
class text_buf : public clv_lex_buf
{
public:
    text_buf(std::string_view text, const char *its_name) : clv_lex_buf(its_name), text_(text), unread_(text)
    {
    }

private:
    std::string_view text_, unread_;

    std::string_view read() override { return std::exchange(unread_, {}); }
    bool go_to(int64_t offset) override
    {
        if (offset < 0)
            return false;
        // An offset past the end is cut to the length, because substr would throw; the next read()
        // then reports the end.
        unread_ = text_.substr(std::min(static_cast<size_t>(offset), text_.size()));
        return true;
    }
};

class file_buf : public clv_lex_buf
{
public:
    file_buf(std::shared_ptr<FILE> stream, const char *its_name, bool follow)
        : clv_lex_buf(its_name), stream_(std::move(stream)), follow_(follow)
    {
    }

private:
    std::shared_ptr<FILE> stream_;
    bool follow_;
    std::array<char, 32768> bytes_;

    std::string_view read() override
    {
        while (true) {
            size_t size = fread(bytes_.data(), 1, bytes_.size(), stream_.get());
            if (ferror(stream_.get()))
                LogPrint(LOG_TIME, "clv_lex_buf: ERROR read %s\n", name.c_str());
            // An error ends the wait even when following, or the loop would go on for ever with a
            // broken stream.
            if (size || !follow_ || ferror(stream_.get()))
                return {bytes_.data(), size};
            clearerr(stream_.get()); // the end is remembered otherwise
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
    }
    bool go_to(int64_t offset) override { return fseeko(stream_.get(), offset, SEEK_SET) == 0; }
};

class function_buf : public clv_lex_buf
{
public:
    function_buf(std::function<int()> read, const char *its_name)
        : clv_lex_buf(its_name), read_(std::move(read))
    {
    }

private:
    std::function<int()> read_;
    char byte_ = 0;

    // One byte at a time: a line that is still being typed must not be waited for.
    std::string_view read() override
    {
        int byte = read_();
        byte_ = static_cast<char>(byte);
        // A negative result of the callback is the end; a zero byte is an ordinary character.
        return {&byte_, byte >= 0 ? 1u : 0u};
    }
};

} // namespace

std::shared_ptr<clv_lex_buf> clv_lex_buf_file_new(const char *path)
{
    FILE *stream = path ? regular_file_open(path) : nullptr;
    if (!stream) {
        LogPrint(LOG_TIME, "clv_lex_buf_file_new: ERROR open file >%s<\n", path ? path : "");
        return nullptr;
    }
    std::string name = "filebuf(" + std::string(path) + ")";
    return std::make_shared<file_buf>(std::shared_ptr<FILE>(stream, fclose), name.c_str(), false);
}

std::shared_ptr<clv_lex_buf> clv_lex_buf_file_set_fp(FILE *stream, const char *name, bool follow)
{
    // The empty deleter leaves the stream open: it stays the caller's, who may close it only when
    // the buffer is done with it.
    return std::make_shared<file_buf>(std::shared_ptr<FILE>(stream, [](FILE *) {}), name, follow);
}

std::shared_ptr<clv_lex_buf> clv_lex_buf_mem_new(std::string_view text, const char *name)
{
    return std::make_shared<text_buf>(text, name);
}

std::shared_ptr<clv_lex_buf> clv_lex_buf_set_read_char(std::function<int()> read, const char *name)
{
    return std::make_shared<function_buf>(std::move(read), name);
}

int clv_lex_buf_next_char(clv_lex_buf &buf) { return buf.next(); }
lex_position clv_lex_buf_position(const clv_lex_buf &buf) { return buf.position(); }
