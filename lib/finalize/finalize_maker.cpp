/*
 * Ties finished files to the job and request that made them, by a short text put on each file. The
 * text is an extended attribute, or goes to a store of marks where the file system has none.
 * Reading it back compares it with the file's present time, and the result is judged against a job
 * to tell its own files from those of others. The search through a directory rests on that
 * judgement, while the lists of files and requests come from the job's removal commands instead.
 */
#include "finalize/finalize_maker.h"

#include "finalize/finalize_command.h"
#include "finalize/finalize_marks.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "platform/sync_files.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <optional>
#include <sys/stat.h>
#include <sys/xattr.h>

namespace
{

constexpr char MARK[] = "user.korvane"; // short: with a short text it lies within the file's own record

struct file_mark {
    std::string request, name;
    std::string folder; // in which it was made; empty: it is there
};

// Requests are compared as text, here and with those in `earlier`, so a changed format would no
// longer match the marks that are already on the disk.
std::string request_text(const finalize_job_request &job)
{
    return clv_strdup_printf("%x.%x", static_cast<unsigned>(job.asked),
                             static_cast<unsigned>(job.asked_nanoseconds));
}

// The folder of a file, also when it is called otherwise at another computer.
std::string folder_text(const std::string &file)
{
    // The inode number stays the same however the path is written. Empty when the folder cannot be
    // looked at, which finalize_find takes for a file that is in its place.
    struct stat status;
    return stat(directory_of(file).c_str(), &status) == 0
               ? clv_strdup_printf("%llx", static_cast<unsigned long long>(status.st_ino))
               : "";
}

std::string time_text(const struct stat &status)
{
    // Whole seconds only: a change within the second of the mark leaves the mark valid.
    return clv_strdup_printf("%llx", static_cast<unsigned long long>(status.st_mtim.tv_sec));
}

// "6776d1c0 6776d1b2.1f3a/2c01 Akte 12": when the file was written, the request, the folder, the job's name.
std::optional<file_mark> read_mark(const std::string &file)
{
    std::array<char, 4096> bytes;
    const ssize_t size = getxattr(file.c_str(), MARK, bytes.data(), bytes.size());
    if (size < 0 && errno == EACCES && clv_exists(file.c_str())) // who may not even read it has not made it
        return file_mark{"", "?", ""};
    const bool is_home_s = size < 0 && errno == ENOTSUP; // which knows the folder
    const std::string text = size > 0    ? std::string(bytes.data(), static_cast<size_t>(size))
                             : is_home_s ? finalize_marks_get(file)
                                         : "";
    if (text.empty())
        return {};
    const size_t time_end = text.find(' '), request_end = text.find(' ', time_end + 1);
    struct stat status;
    // A file written since has another time, and its mark counts no more: it is then as if it had
    // none.
    if (time_end == text.npos || request_end == text.npos || stat(file.c_str(), &status) != 0 ||
        text.substr(0, time_end) != time_text(status))
        return {};
    // The name is all behind the second space, so it may have spaces itself. The example gives
    // "Akte 12", and its middle part is cut at the slash into request "6776d1b2.1f3a" and folder
    // "2c01".
    file_mark mark{text.substr(time_end + 1, request_end - time_end - 1), text.substr(request_end + 1), ""};
    if (const size_t folder = mark.request.find('/'); folder != text.npos) {
        mark.folder = is_home_s ? "" : mark.request.substr(folder + 1);
        mark.request.resize(folder);
    }
    return mark;
}

finalize_maker maker_of(const std::optional<file_mark> &mark, const finalize_job_request &job)
{
    if (!mark)
        return MAKER_UNKNOWN;
    const bool is_this = mark->request == request_text(job);
    // An earlier request outweighs both the name and `only_own`. Without it, a mark with the job's
    // name but another request gives MAKER_NAMED, or MAKER_ANOTHER if `only_own` is set.
    const bool is_earlier = std::ranges::find(job.earlier, mark->request) != job.earlier.end();
    if (!is_earlier && (mark->name != job.job_name || (job.only_own && !is_this)))
        return MAKER_ANOTHER;
    if (is_this)
        return MAKER_THIS;
    return mark->name.empty() ? MAKER_UNKNOWN : MAKER_NAMED;
}

} // namespace

// Comes after the last write, since the mark holds the file's time; for a directory, after its
// last entry. `name` is what a file still under a hidden name will be called, and gives the
// folder.
void finalize_mark(const std::string &file, const finalize_job_request &job, const std::string &name)
{
    struct stat status;
    if (stat(file.c_str(), &status) != 0 || !(S_ISREG(status.st_mode) || S_ISDIR(status.st_mode)))
        return;
    const std::string text = time_text(status) + ' ' + request_text(job) + '/' +
                             folder_text(name.empty() ? file : name) + ' ' + job.job_name;
    if (setxattr(file.c_str(), MARK, text.data(), text.size(), 0) != 0 && errno == ENOTSUP)
        finalize_marks_put(file, name.empty() ? file : name, text);
}

void finalize_mark_copy(const std::string &file, const std::string &copy, const finalize_job_request &job)
{
    struct stat status;
    // The times go onto the copy before its mark, which would otherwise hold a time that the file
    // no longer has. The copy gets the request of this job, even if the original is from an
    // earlier one.
    const finalize_maker maker = finalize_maker_of(file, job);
    if (stat(file.c_str(), &status) != 0)
        return;
    const std::array<timespec, 2> times = {status.st_atim, status.st_mtim};
    utimensat(AT_FDCWD, copy.c_str(), times.data(), 0);
    if (maker == MAKER_THIS || maker == MAKER_NAMED)
        finalize_mark(copy, job, file);
}

finalize_maker finalize_maker_of(const std::string &file, const finalize_job_request &job)
{
    return maker_of(read_mark(file), job);
}

std::string finalize_maker_name(const std::string &file)
{
    const auto mark = read_mark(file);
    return mark ? mark->name : "";
}

std::string finalize_finished_in(const std::string &directory)
{
    for (const std::string &file : dir_list_rec(directory.c_str())) {
        if (!std::filesystem::path(file).has_extension()) // a page, perhaps from a folder of finished files
            continue;
        const std::string path = gen_path({directory, file});
        // An empty request is what read_mark gives for a file that may not be read, and tells
        // nothing about it being finished.
        if (const auto mark = read_mark(path); mark && !mark->request.empty())
            return path;
    }
    return {};
}

finalize_found finalize_find(const std::string &directory, const finalize_job_request &job,
                             std::chrono::steady_clock::time_point until)
{
    finalize_found found;
    std::error_code error;
    std::filesystem::recursive_directory_iterator at(
        directory, std::filesystem::directory_options::skip_permission_denied, error);
    for (; !error && at != std::filesystem::recursive_directory_iterator(); at.increment(error)) {
        // Apart from `error`, so that an entry that vanishes meanwhile does not end the whole
        // search.
        std::error_code gone;
        const std::string path = at->path().string();
        const bool is_hidden = at->path().filename().string().starts_with('.');
        const auto type = is_hidden ? std::filesystem::file_type::none : at->symlink_status(gone).type();
        const bool is_file = type == std::filesystem::file_type::regular;
        const auto mark =
            is_file || type == std::filesystem::file_type::directory ? read_mark(path) : std::nullopt;
        if (is_file || mark) {
            // A mark of folder "2c01" on a file that now lies in folder "2c07" was copied or moved
            // along with it. Such a file is not listed as earlier, but counts as unknown unless
            // its maker is another.
            const bool is_there = mark && (mark->folder.empty() || mark->folder == folder_text(path));
            const finalize_maker maker = maker_of(mark, job);
            if (is_there && maker == MAKER_NAMED && mark->name == job.job_name)
                found.earlier.push_back(path);
            else if (maker != MAKER_ANOTHER) // such as a copy that somebody has put aside
                found.has_unknown = true;
        }
        // A marked directory is a result as a whole, so what lies in it is not judged file by
        // file.
        if (is_hidden || mark)
            at.disable_recursion_pending();
        // Looked at after each entry, so even a time that is already over lets one through.
        found.is_complete = std::chrono::steady_clock::now() < until;
        if (!found.is_complete)
            break;
    }
    return found;
}

std::string finalize_removal_file(const std::string &capture_path)
{
    return gen_path({capture_path, "log", "finalize-rem.job-pre"});
}

// What the commands of this kind name there.
static std::vector<std::string> named_in_removal(const std::string &capture_path, int wanted)
{
    std::vector<std::string> all;
    const std::string removal = finalize_removal_file(capture_path);
    auto list = clv_exists(removal.c_str()) ? clv_lex_buf_file_new(removal.c_str()) : nullptr;
    if (!list)
        return all;
    auto lex = finalize_lex_new();
    clv_lex_set_buf(*lex, std::move(list));
    for (int word; (word = clv_next_token(*lex).id) != LEX_END;)
        if (finalize_command command; word == wanted && !finalize_read_arguments(*lex, "S", command))
            all.push_back(command.texts[0]);
    return all;
}

std::vector<std::string> finalize_own_files(const std::string &capture_path)
{
    // The removal deletes what the job has finished, so its delete commands are the list of these
    // files.
    return named_in_removal(capture_path, CMD_DELETE_FILE);
}

std::vector<std::string> finalize_own_requests(const std::string &capture_path)
{
    return named_in_removal(capture_path, CMD_INFO);
}

std::string finalize_removal_head(const finalize_job_request &job)
{
    constexpr size_t MOST = 100;
    std::vector<std::string> all = job.earlier;
    all.push_back(request_text(job));
    std::string text = "\n";
    // The oldest go first when there are too many: of 120 earlier requests and this one, i starts
    // at 21, and the last 100 are written, this one at the end.
    for (size_t i = all.size() > MOST ? all.size() - MOST : 0; i < all.size(); ++i)
        text += finalize_write_cmd(CMD_INFO, {all[i]});
    return text;
}
