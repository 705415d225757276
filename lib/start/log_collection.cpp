/*
 * Copies logs and settings into one text file, or just the two logs into files of their own. Both
 * public functions first ask is_log whether the target is the log itself, then give replace_file a
 * callback that writes the new content. The file contents pass through append_file, which hides
 * secrets line by line. A source that cannot be opened adds nothing and does not stop the bundle.
 */
#include "start/log_collection.h"

#include "config/kvn_cfg.h"
#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/hide_secrets.h"
#include "foundation/log.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <memory>

namespace
{

void append_file(FILE *out, const std::string &path)
{
    // On Linux fopen opens a directory for reading without an error, so directories are ruled out
    // first. The "e" keeps child processes from inheriting the descriptor over exec.
    const std::unique_ptr<FILE, int (*)(FILE *)> in(clv_is_dir(path.c_str()) ? nullptr
                                                                             : fopen(path.c_str(), "re"),
                                                    [](FILE *file) { return file ? fclose(file) : 0; });
    if (!in)
        return;
    hide_secrets hide;
    char *line = nullptr;
    size_t size = 0;
    // The length counts the newline: "abc" with its newline gives 4, so hide.line gets the 3
    // characters before it and the newline is put back afterwards. A last line without one stays
    // without.
    for (ssize_t length; (length = getline(&line, &size, in.get())) > 0;) {
        const bool ended = line[length - 1] == '\n';
        const std::string text = hide.line({line, static_cast<size_t>(length - ended)});
        fwrite(text.data(), 1, text.size(), out);
        if (ended)
            putc('\n', out);
    }
    free(line);
}

void append_job(FILE *out, const char *job_capture_path)
{
    const std::string directory = gen_path({job_capture_path, "job"});
    for (const std::string &name : dir_list(directory.c_str())) {
        fprintf(out, "\nLOG_FILE_NAME_TEMPL: \"%s\"\n", name.c_str());
        append_file(out, gen_path({directory, name}));
    }
}

void append_failed_jobs(FILE *out)
{
    const std::string &directory = KVN_ENV.path_drx_finalize;
    for (const std::string &name : dir_list(directory.c_str())) {
        if (name.find("finalize-error") == name.npos)
            continue;
        // A request that cannot be read, or that names no job directory, is skipped.
        const auto request = kvn_cfg_read(gen_path({directory, name}).c_str());
        const std::string job =
            request ? kvn_cfg_id_get_str(request->root, "FinalizeJob.JobCapturePath", "") : "";
        if (job.empty())
            continue;
        constexpr struct {
            const char *header, *file;
        } FILES[] = {
            {"\nLOG_FILE_NAME: finalize.job\n", "finalize.job"},
            {"\nLOG_FILE_NAME: create.log\n", "create.log"},
            {"LOG_FILE_NAME: exec.log\n", "exec.log"},
        };
        // A file may lie in the job directory or in its "log" subdirectory. Where both exist, both
        // are written, each behind the header; a missing one leaves no header here.
        for (const auto &row : FILES)
            for (const std::string &path : {gen_path({job, row.file}), gen_path({job, "log", row.file})})
                if (clv_exists(path.c_str())) {
                    fputs(row.header, out);
                    append_file(out, path);
                }
    }
}

// The running program would go on writing into the file that has gone.
bool is_log(const std::string &log, const std::string &target)
{
    // The files themselves are compared, not their names, so a link or another spelling of the
    // path is recognised. With an error code the call returns false instead of throwing, as for a
    // target that does not exist yet.
    std::error_code none;
    return std::filesystem::equivalent(log, target, none) ||
           std::filesystem::equivalent(name_beside(log, "", ".old"), target, none);
}

} // namespace

int log_collection_write(const char *log_file, const char *target, const char *job_capture_path,
                         const char *note)
{
    const std::string log = log_file;
    if (is_log(log, target))
        return EEXIST;
    const replace_result result = replace_file(
        target,
        [&](FILE *out) {
            fputs("LOG_FILE_NAME: scan.log\n", out);
            append_file(out, log);
            fputs("\nLOG_FILE_NAME: scan.log.old\n", out);
            append_file(out, name_beside(log, "", ".old"));
            fputs("\nLOG_FILE_NAME: Dump file\n", out);
            append_file(out, clv_del_cmp_file_ext(log, "log") + ".dump");
            if (job_capture_path && *job_capture_path)
                append_job(out, job_capture_path);
            append_failed_jobs(out);
            fputs(note ? note : "LOG_FILE_EOF: Saved by user\n", out);
            return 0;
        },
        0600);
    // Taken before LogPrint, which could change errno.
    const int error = result == REPLACE_OK ? 0 : errno;
    LogPrint(LOG_TIME, "log_collection: >%s< %s\n", target, error ? strerror(error) : "written");
    return error;
}

int log_save(const std::string &log_file, const std::string &target)
{
    if (is_log(log_file, target))
        return EEXIST;
    // The log itself has to exist, which is found out before anything is written. The older one
    // may be missing and is then passed over.
    for (const std::string ending : {"", ".old"}) {
        const std::string from = name_beside(log_file, "", ending), to = name_beside(target, "", ending);
        const auto copy = [&from](FILE *out) { return append_file(out, from), 0; };
        const bool is_there = clv_exists(from.c_str());
        if (!is_there && ending.empty())
            return ENOENT;
        // If errno is 0 after a failure, EIO is returned, or the caller would take it for success.
        if (is_there && replace_file(to.c_str(), copy, 0600) != REPLACE_OK)
            return errno ? errno : EIO;
    }
    return 0;
}
