#include "job/job_paths.h"

#include "foundation/lang.h"

#include <algorithm>

namespace
{

constexpr char DIRECTORY[] = "%s(finalize_path)/%s(job_name)";
constexpr char TEXT_FILES[] = "__var_text_file_on__";

constexpr job_text_field FIELDS[] = {
    {INDEX_FOR_TEXT_PATH, true, "text_path", DIRECTORY},
    {INDEX_FOR_TEXT_FILE, true, "text_file", "%s(job_name)-%04d(page_number).txt"},
    {INDEX_FOR_TEXT_ENTRY | 1u << 28, false, "text_entry", "%s(job_name)-%04d(page_number).%s(image_ext)"},
    {INDEX_FOR_IMAGE_PATH, true, "image_path", DIRECTORY, "image_path"},
};

const char *label_of(job_path path)
{
    switch (path) {
    case JOB_TEXT_PATH: return lang_get_string("job", "Text file path");
    case JOB_TEXT_FILE: return lang_get_string("job", "Text file name");
    case JOB_TEXT_ENTRY: return lang_get_string("job", "Text entry");
    default: return lang_get_string("common", "Image path");
    }
}

} // namespace

job_paths::job_paths() { std::ranges::transform(FIELDS, text.begin(), &job_text_field::otherwise); }

const job_text_field &job_paths_get_field(job_path path) { return FIELDS[path]; }

job_paths job_paths_read_index_strings(kvn_cfg &index_strings)
{
    job_paths paths;
    paths.text_files = job_text_read_number(index_strings, TEXT_FILES) != 0;
    for (int i = 0; i < JOB_PATHS; ++i)
        paths.text[i] = job_text_read(index_strings, FIELDS[i]);
    return paths;
}

std::string job_paths_check_error(const job_paths &paths, job_path path, const clv_index_list &list)
{
    return job_text_check_error(FIELDS[path], label_of(path), paths.text[path], list);
}

void job_paths_get_function_list(const job_paths &paths, clv_index_list &list)
{
    for (int i = 0; i < JOB_PATHS; ++i)
        job_text_add_function(list, FIELDS[i], paths.text[i]);
    job_text_add_number(list, TEXT_FILES, paths.text_files);
}
