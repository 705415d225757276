#include "classic_job.h"

#include "config/kvn_version.h"
#include "config/moved_folder.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "image/img_type.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstring>

namespace
{

constexpr const char *JOB_ENDING = ".kvn-job", *OLD_ENDING = ".job";
constexpr std::string_view LAST_JOB = "job"; // its counter would be the file that names the last job

// The lines of a job file, in their order.
struct row {
    const char *key;
    std::string classic_job::*text;
    int classic_job::*number = nullptr;
    int least = 0, most = 1;
    bool only_if_set = false;
};
constexpr int ANY = 1 << 20;
const row ROWS[] = {
    {"scanDir", &classic_job::scan_dir},
    {"traceDir", &classic_job::trace_dir},
    {"image", &classic_job::scan_file},
    {"addresse", &classic_job::addresse},
    {"proxy", &classic_job::proxy},
    {.key = "settings", .text = &classic_job::settings, .only_if_set = true},
    {.key = "dir_form", .text = &classic_job::dir_form, .only_if_set = true},
    {"startFileNr", nullptr, &classic_job::start_file_nr},
    {"displayPreview", nullptr, &classic_job::display_preview},
    {"stretchFast", nullptr, &classic_job::stretch_fast, -ANY, ANY},
    {"batchWaitTime", nullptr, &classic_job::batch_wait_time, 0, MOST_BATCH_WAIT},
    {"traceDir", &classic_job::trace_dir}, // twice: older releases look for it here
    {"previewScale", nullptr, &classic_job::preview_scale, 0, ANY},
    {"fileNumLen", nullptr, &classic_job::file_num_len, 2, 5},
    {"displayParameterBox", nullptr, &classic_job::display_parameter_box},
};

std::string job_file(const classic_job &job, const char *ending)
{
    return gen_path({job.home, "jobs", job.job + ending});
}

// Jobs whose names differ only behind the last point share one.
std::string last_file(const classic_job &job)
{
    const std::string name = clv_del_file_ext(job.job);
    return name == LAST_JOB ? "" : gen_path({job.home, "jobs", name + ".last"});
}

std::string last_job_file(const std::string &home) { return gen_path({home, "jobs", "job.last"}); }

std::string first_line(std::string_view text)
{
    return std::string(text.substr(0, text.find_first_of("\r\n")));
}

int to_int(std::string_view text, int otherwise)
{
    int value = otherwise;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

int write(const std::string &path, const std::string &text, int failure)
{
    if (clv_same_text(path.c_str(), text) || replace_file(path.c_str(), text) == REPLACE_OK)
        return JOB_FILE_OK; // each scan asks for it
    LogPrint(LOG_TIME, "classic_job: ERROR write >%s< %s\n", path.c_str(), strerror(errno));
    return failure;
}

void remove(const std::string &path)
{
    if (!path.empty())
        clv_unlink(path.c_str());
}

int most_pages(const classic_job &job)
{
    constexpr int MOST[] = {99, 999, 9999, 60000};
    return MOST[std::clamp(job.file_num_len, 2, 5) - 2];
}

std::string number_text(const classic_job &job, int number)
{
    return clv_strdup_printf("%0*d", std::clamp(job.file_num_len, 2, 5), number + job.start_file_nr);
}

// The page that a file belongs to; -1: none of this job.
int page_of(const classic_job &job, std::string_view file)
{
    if (!file.starts_with(job.scan_file))
        return -1;
    file.remove_prefix(job.scan_file.size());
    const std::string_view digits = file.substr(0, file.find('.'));
    const int number = to_int(digits, -1) - job.start_file_nr;
    const bool is_ours = digits.size() < file.size() && number >= 0 && number < most_pages(job) &&
                         digits == number_text(job, number);
    return is_ours ? number : -1;
}

const std::vector<std::string> &image_endings()
{
    static const std::vector<std::string> endings = [] {
        std::vector<std::string> all = {".jpg"}; // the usual one first
        for (int type = IMG_TYPE_PNM_P4; type <= IMG_TYPE_TIFF64; ++type)
            if (std::string ending = std::string(".") + clv_get_img_ext(type);
                !std::ranges::count(all, ending))
                all.push_back(std::move(ending));
        return all;
    }();
    return endings;
}

// Its folders are called as the home was when they were written. The one for traces always lies in there.
void follow_home(classic_job &job)
{
    const std::string before = clv_split_path_file(job.trace_dir).directory;
    if (before.empty() || clv_exists(before.c_str()))
        return;
    const moved_folder moved(before, job.home);
    for (std::string *const path : {&job.scan_dir, &job.trace_dir})
        *path = moved.follow(*path);
}

} // namespace

// ---- the job ----

void default_init(classic_job &job)
{
    job.job.clear();
    job.scan_file.clear();
    job.settings.clear();
    job.dir_form.clear();
    job.valid = false;
    job.start_file_nr = 0;
    job.file_num_len = 5;
    job.display_preview = 1;
    job.batch_wait_time = 0;
    job.scan_file_nr = -1;
}

void misc_gen_default_dirs(classic_job &job)
{
    job.scan_dir = job.job.empty() ? "" : gen_path({job.home, "images", job.job});
    job.trace_dir = job.job.empty() ? "" : gen_path({job.home, "trace"});
    job.scan_file = job.job;
}

int cfg_write_job(const classic_job &job)
{
    if (!job.valid)
        return JOB_NOT_VALID;
    cre_dir(nullptr, gen_path({job.home, "jobs"}).c_str());
    cfg_put_last_job(job);
    std::string text = std::string("version=") + KVN_VERSION + "\n";
    for (const row &each : ROWS) {
        std::string value = each.text ? job.*each.text : std::to_string(job.*each.number);
        if (each.only_if_set && value.empty())
            continue;
        for (char line_end : {'\n', '\r'})
            clv_str_replace_char(value, line_end, ' ');
        text += std::string(each.key) + "=" + value + "\n";
    }
    const int result = write(job_file(job, JOB_ENDING), text + "\n", JOB_FILE_NOT_OPENED);
    if (result == JOB_FILE_OK)
        remove(job_file(job, OLD_ENDING));
    return result;
}

int cfg_read_job(classic_job &job)
{
    auto text = clv_read_file(job_file(job, JOB_ENDING).c_str());
    if (!text)
        text = clv_read_file(job_file(job, OLD_ENDING).c_str());
    if (!text) {
        LogPrint(LOG_TIME, "cfg_read_job: ERROR opening >%s<\n", job_file(job, JOB_ENDING).c_str());
        return JOB_FILE_NOT_OPENED;
    }
    for (std::string_view rest = *text; !rest.empty();) {
        const std::string line = first_line(rest);
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
        const size_t equals = line.find('=');
        if (equals == line.npos || equals + 1 == line.size())
            continue;
        const std::string key = line.substr(0, equals), value = line.substr(equals + 1);
        const row *found =
            std::ranges::find_if(ROWS, [&key](const row &each) { return clv_str_same(each.key, key); });
        if (found == std::end(ROWS))
            continue;
        if (found->text)
            job.*found->text = value;
        else
            job.*found->number = std::clamp(to_int(value, job.*found->number), found->least, found->most);
    }
    follow_home(job);
    return JOB_FILE_OK;
}

int cfg_del_job(const classic_job &job)
{
    remove(job_file(job, JOB_ENDING));
    remove(job_file(job, OLD_ENDING));
    if (cfg_exist_job(job))
        return 1;
    remove(last_file(job));
    remove(last_job_file(job.home));
    return 0;
}

bool cfg_exist_job(const classic_job &job)
{
    return !job.job.empty() &&
           (clv_exists(job_file(job, JOB_ENDING).c_str()) || clv_exists(job_file(job, OLD_ENDING).c_str()));
}

std::vector<std::string> cfg_get_jobs(const std::string &home)
{
    std::vector<std::string> names;
    for (const std::string &file : dir_list(gen_path({home, "jobs"}).c_str()))
        for (std::string_view ending : {JOB_ENDING, OLD_ENDING})
            if (file.size() > ending.size() &&
                clv_str_same(std::string_view(file).substr(file.size() - ending.size()), ending)) {
                names.push_back(file.substr(0, file.size() - ending.size()));
                break;
            }
    std::ranges::sort(names);
    const auto [same, end] = std::ranges::unique(names); // one that both releases have written
    names.erase(same, end);
    return names;
}

int cfg_put_last_job(const classic_job &job)
{
    return write(last_job_file(job.home), job.job + "\n", JOB_FILE_NOT_OPENED);
}

std::string cfg_get_last_job(const std::string &home)
{
    const auto text = clv_read_file(last_job_file(home).c_str());
    if (!text)
        return {};
    classic_job last = {.home = home, .job = first_line(*text)};
    if (last.job.empty())
        return "unnamed";
    // Older releases wrote the name of the file. Names may hold points, too.
    for (int cuts = 0; cuts < 2 && !cfg_exist_job(last); ++cuts)
        last.job = clv_del_file_ext(last.job);
    return last.job;
}

const char *page_name_fault(std::string_view name)
{
    if (name.find_first_of("/\\\n\r") != name.npos)
        return lang_get_string("dlg_job", "This name is not possible");
    return nullptr;
}

const char *job_name_fault(std::string_view name)
{
    if (name == "." || name == ".." || clv_del_file_ext(name) == LAST_JOB)
        return lang_get_string("dlg_job", "This name is not possible");
    return page_name_fault(name);
}

// ---- its pages ----

scan_files job_page(const classic_job &job, int number)
{
    const std::string digits = number_text(job, number);
    return {number, job.scan_file + digits, job.scan_dir + "/" + job.scan_file + digits,
            job.scan_dir + "/previews/preview" + digits + ".dat"};
}

std::string job_page_image(const scan_files &page)
{
    for (const std::string &ending : image_endings())
        if (clv_exists((page.image + ending).c_str()))
            return page.image + ending;
    return {};
}

void cfg_read_last(classic_job &job)
{
    job.scan_file_nr = -1;
    if (const std::string path = last_file(job); !path.empty())
        if (const auto text = clv_read_file(path.c_str())) {
            const std::string line = first_line(*text);
            const size_t digits = std::min(line.find_first_of("0123456789"), line.size());
            job.scan_file_nr = std::min(to_int(line.substr(digits), -1), most_pages(job) - 1);
        }
    for (const std::string &file : dir_list(job.scan_dir.c_str()))
        job.scan_file_nr = std::max(job.scan_file_nr, page_of(job, file));
    LogPrint(LOG_TIME, "cfg_read_last scanFileNr=%d\n", job.scan_file_nr);
}

int cfg_write_last(const classic_job &job)
{
    const std::string path = last_file(job);
    if (path.empty())
        return JOB_FILE_OK;
    if (job.scan_file_nr < 0)
        return remove(path), JOB_FILE_OK;
    const replace_unsynced quick; // after a crash the pages themselves tell
    return write(path, clv_strdup_printf("%05d", job.scan_file_nr), JOB_FILE_NOT_WRITTEN);
}

std::optional<scan_files> job_next_page(classic_job &job)
{
    while (job.scan_file_nr + 1 < most_pages(job)) {
        scan_files page = job_page(job, ++job.scan_file_nr);
        // Somebody else may have put one there, or another job that has the same folder.
        if (job_page_image(page).empty() && !clv_exists(page.preview.c_str()))
            return page;
    }
    return std::nullopt;
}

void job_drop_page(classic_job &job, int number)
{
    if (number >= 0 && number == job.scan_file_nr) {
        --job.scan_file_nr;
        cfg_write_last(job);
    }
}

bool job_delete_page(classic_job &job, const scan_files &page)
{
    for (std::string image; !(image = job_page_image(page)).empty();)
        if (clv_unlink(image.c_str()) != 0)
            return false;
    clv_unlink(page.preview.c_str());
    job_drop_page(job, page.number);
    return true;
}

int job_put_page(classic_job &job, scan_files &page, bool replaces, const std::string &image,
                 const char *extension, const std::string &preview)
{
    const std::string old = replaces ? job_page_image(page) : "";
    std::string target = page.image + "." + extension;
    if (target == old) {
        if (rename(image.c_str(), target.c_str()) != 0)
            return errno;
    } else {
        for (;;) {
            const std::string there = job_page_image(page); // somebody else's, perhaps in another format
            if (there.empty() || there == old) {
                if (rename_new(image.c_str(), target.c_str()) == 0)
                    break;
                if (errno != EEXIST)
                    return errno;
            }
            const auto next = job_next_page(job);
            if (!next)
                return EEXIST;
            page = *next;
            target = page.image + "." + extension;
        }
        remove(old);
    }
    if (!preview.empty() && rename(preview.c_str(), page.preview.c_str()) != 0)
        LogPrint(LOG_TIME, "classic_job: ERROR >%s< %s\n", page.preview.c_str(), strerror(errno));
    cfg_write_last(job);
    return 0;
}
