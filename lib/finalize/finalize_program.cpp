/*
 * Runs one outside program, repeats it after a failure as often as the call allows, and judges
 * success by how the process ended, by its files and by its log. Each attempt of run() goes
 * through run_once. After a failure the disks are asked first, then remains are removed and
 * changes in place put back, and only then may the next attempt begin.
 */
#include "finalize/finalize_program.h"

#include "finalize/finalize_err.h"
#include "finalize/finalize_pictures.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "platform/name_beside.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <glib.h>
#include <unistd.h>

finalize_program::outcome finalize_program::run(const finalize_in_place *changes)
{
    // With a retry of 2 there are at most three attempts, counted 2, 1, 0.
    for (int retry = call_.retry;; --retry) {
        outcome now;
        now.error = run_once(now.why);
        // A stop counts even if the program has just succeeded: its files are treated as after a
        // failure, while error stays 0.
        now.stopped = its_.stop_test();
        if (!now.error && !now.stopped)
            return now;
        // Has to come before remove_halves, which makes room again, so that the disk would no
        // longer look full.
        now.full = finalize_full_disk(call_.arguments, call_.outputs, its_.folders);
        const bool is_last = now.stopped || retry <= 0;
        remove_halves();
        if (changes)
            changes->put_back();
        clv_log_print(log_, "call returns %d retry=%d\n", now.error, retry);
        if (is_last || (changes && !changes->keep()))
            return now;
    }
}

int finalize_program::run_once(std::string &why)
{
    remove_halves();
    // If the program wrote no log, the checks below would otherwise read that of an earlier
    // attempt.
    if (call_.log)
        unlink(call_.log_file.c_str());
    const process_result child = its_.run(call_.arguments, call_.log ? call_.log_file : "/dev/null");
    if (child.end == process_end::stopped) {
        clv_log_puts(log_, "INFO: the program was stopped\n");
        return FINALIZE_ERR_EXECUTE;
    }
    if (!child.ok()) {
        // The status is an errno value, a signal number or an exit code, depending on how the
        // child ended.
        why = child.end == process_end::not_started ? strerror(child.status)
              : child.end == process_end::killed    ? "ended by signal " + std::to_string(child.status)
                                                    : "exit code " + std::to_string(child.status);
        clv_log_print(log_, "ERROR(%d): %s\n", FINALIZE_ERR_EXECUTE, why.c_str());
        return FINALIZE_ERR_EXECUTE;
    }
    if (int error = call_.no_dst_check ? 0 : check_outputs()) {
        why = "it made nothing";
        return error;
    }
    // What makes thousands of tiles does not tell that some of them found no room.
    if (call_.no_dst_check && !finalize_full_disk({}, call_.outputs, {}).empty()) {
        why = "it may not have made all";
        return FINALIZE_ERR_EMPTY_FILE;
    }
    if (call_.log && finalize_lacks_pixels(call_.arguments[0], call_.log_file)) {
        clv_log_puts(log_, "a part of the picture is missing\n");
        return FINALIZE_ERR_PROGRAM;
    }
    if (call_.log && !call_.test_regex.empty() &&
        g_regex_match_simple(call_.test_regex.c_str(),
                             clv_str_valid(clv_read_file(call_.log_file.c_str()).value_or("")).c_str(),
                             G_REGEX_CASELESS, GRegexMatchFlags(0))) {
        clv_log_puts(log_, "regex string found in log file\n");
        return FINALIZE_ERR_PROGRAM;
    }
    return 0;
}

int finalize_program::check_outputs() const
{
    for (const std::string &output : call_.outputs) {
        std::error_code missing;
        const auto size = std::filesystem::file_size(output, missing);
        // An empty file counts only as the last output and with check_len; the pages are checked
        // for each output.
        const bool is_empty = (!missing && size == 0 && call_.check_len && output == call_.outputs.back()) ||
                              !finalize_has_all_pages(call_.arguments, output);
        if (clv_exists(output.c_str()) && !is_empty)
            continue;
        clv_log_print(log_, "the program left no %s >%s<\n",
                      is_empty ? "content, or not all of it, in" : "file", output.c_str());
        return is_empty ? FINALIZE_ERR_EMPTY_FILE : FINALIZE_ERR_COPY;
    }
    return 0;
}

void finalize_program::remove_halves() const
{
    for (const std::string &output : call_.outputs) {
        // The output itself goes only with delete_dst, the leftovers beside it in either case.
        if (call_.delete_dst)
            clv_unlink(output.c_str());
        for (const std::string &half : finalize_halves(output))
            unlink(half.c_str());
    }
}

std::vector<std::string> finalize_halves(const std::string &file)
{
    return {name_beside(file, ".", ".tmp"), // of our own, by replace_file
            file + "_exiftool_tmp"};        // while it lies there, ExifTool refuses the file
}

std::string finalize_full_disk(const std::vector<std::string> &reads, const std::vector<std::string> &writes,
                               const std::vector<std::string> &folders)
{
    constexpr int64_t LEAST = 1 << 20;
    std::error_code error;
    int64_t needed = LEAST;
    for (const std::string &argument : reads)
        if (std::filesystem::is_regular_file(argument, error))
            needed = std::max(needed, static_cast<int64_t>(std::filesystem::file_size(argument, error)));
    std::string full;
    for (const std::string &output : writes)
        if (full.empty())
            full = disk_full(clv_split_path_file(output).directory, needed);
    for (const std::string &folder : folders)
        if (full.empty() && !folder.empty())
            full = disk_full(folder, LEAST);
    return full.empty() ? "" : full + ' ';
}
