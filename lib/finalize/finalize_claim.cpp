#include "finalize/finalize_claim.h"

#include "finalize/finalize_aside.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_maker.h"
#include "foundation/clv_file.h"
#include "platform/descriptor.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <climits>
#include <fcntl.h>
#include <unistd.h>

namespace
{

// Three texts with a null byte between them: the request, the computer, the command file.
struct claim {
    std::string request, computer, command_file;

    std::string text() const { return request + '\0' + computer + '\0' + command_file; }
    bool operator==(const claim &) const = default;
    // It may go on at another computer, or have been asked for anew.
    bool is_same_job(const claim &other) const
    {
        return command_file == other.command_file && (request == other.request || computer == other.computer);
    }
};

std::string this_computer()
{
    char name[HOST_NAME_MAX + 1] = "";
    gethostname(name, sizeof name - 1);
    return name;
}

// What a power failure leaves: a claim is whole from its first moment on, but not on the disk at once.
const claim LOST;

// None: there is no claim.
std::optional<claim> read_claim(const std::string &path)
{
    if (!clv_exists(path.c_str()))
        return {};
    const auto read = clv_read_file(path.c_str());
    if (!read) // not for this user; or it has gone just now
        return clv_exists(path.c_str()) ? std::optional(claim{"?", "?", "?"}) : std::nullopt;
    const std::string &text = *read;
    const size_t first = text.find('\0'), second = text.find('\0', first + 1);
    if (first == text.npos || second == text.npos)
        return LOST;
    return claim{text.substr(0, first), text.substr(first + 1, second - first - 1), text.substr(second + 1)};
}

// Its job has ended or was given up, or somebody has deleted it. Where nothing else is there either, the disk
// may be away.
bool is_left_over(const claim &old)
{
    if (old == LOST)
        return true;
    std::error_code error;
    const std::filesystem::path capture = std::filesystem::path(old.command_file).parent_path();
    return old.computer == this_computer() && finalize_read_pos(old.command_file.c_str()) < 0 &&
           !std::filesystem::is_empty(capture.parent_path(), error) && !error;
}

// Or may be.
bool is_held_by(const std::optional<claim> &old, const std::string &command_file)
{
    return old && (old->command_file == command_file || old == LOST);
}

bool write_new(const std::string &path, const std::string &text)
{
    unlink(path.c_str());
    const descriptor out(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
    return out.fd >= 0 && write(out.fd, text.data(), text.size()) == static_cast<ssize_t>(text.size());
}

} // namespace

std::string finalize_claim_file(const std::string &file) { return name_beside(file, ".", ".claim"); }

finalize_claimed finalize_claim(const std::string &file, const finalize_job_request &job,
                                const std::string &command_file)
{
    const claim mine = {finalize_mark_text(job), this_computer(), command_file};
    const std::string path = finalize_claim_file(file),
                      beside = name_beside(file, ".", ".claim-" + name_of_place(command_file));
    for (finalize_claimed claimed = CLAIM_NEW;;) {
        const bool is_written = write_new(beside, mine.text());
        if (is_written && rename_new(beside.c_str(), path.c_str()) == 0)
            return claimed;
        const bool is_taken = is_written && errno == EEXIST; // else the program will say what is wrong there
        unlink(beside.c_str());
        if (!is_taken)
            return claimed;
        const auto old = read_claim(path);
        if (!old)
            continue;
        if (old->is_same_job(mine))
            return CLAIM_AGAIN;
        if (!is_left_over(*old))
            return CLAIM_ANOTHERS;
        if (old == LOST) // it may have been this job's
            claimed = CLAIM_AGAIN;
        rename(path.c_str(), beside.c_str());
        if (read_claim(beside) != old) // another job was faster
            rename_new(beside.c_str(), path.c_str());
        else if (old != LOST && finalize_return_after(old->command_file, file))
            claimed = CLAIM_RETURNED;
    }
}

std::optional<std::filesystem::file_time_type> finalize_claimed_at(const std::string &file,
                                                                   const std::string &command_file)
{
    const std::string path = finalize_claim_file(file);
    const auto old = read_claim(path);
    std::error_code error;
    const auto time = std::filesystem::last_write_time(path, error);
    return is_held_by(old, command_file) && !error ? std::optional(time) : std::nullopt;
}

void finalize_release(const std::string &file, const std::string &command_file)
{
    const std::string path = finalize_claim_file(file);
    if (is_held_by(read_claim(path), command_file))
        unlink(path.c_str());
}

std::string finalize_claimed_by(const std::string &file, const finalize_job_request &job,
                                const std::string &command_file)
{
    const auto old = read_claim(finalize_claim_file(file));
    if (!old || old->is_same_job({finalize_mark_text(job), this_computer(), command_file}) ||
        is_left_over(*old))
        return {};
    const std::string name = old->request.substr(old->request.find(' ') + 1);
    return name.empty() ? "?" : name;
}
