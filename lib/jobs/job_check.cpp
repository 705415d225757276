#include "jobs/job_check.h"

#include "finalize/finalize_err.h"
#include "finalize/finalize_path.h"
#include "foundation/clv_lex.h"
#include "foundation/lang.h"
#include "naming/index_test.h"
#include "naming/name_path.h"
#include "platform/disk_answers.h"

#include <algorithm>

std::string job_check_name(const std::string &name)
{
    for (size_t start = 0; start <= name.size();) {
        const size_t end = std::min(name.find('/', start), name.size());
        if (end - start > NAME_LONGEST_PART) // its files would be called otherwise
            return lang_get_string("job", "ERROR: The job name is too long for a file name");
        start = end + 1;
    }
    return "";
}

std::string job_tell_name(const std::string &name)
{
    return name.empty()                  ? lang_get_string("job", "The job needs a name")
           : name.find('/') != name.npos ? lang_get_string("job", "Each / in the name makes a folder")
                                         : "";
}

std::string job_check_folder(const std::string &folder)
{
    const size_t invalid = name_path_invalid_at(folder), backslash = folder.find('\\');
    const size_t at = invalid ? invalid - 1 : backslash;
    return at == folder.npos ? ""
                             : std::string(lang_get_string(
                                   "job", "ERROR: A folder for jobs must not have this in its name:")) +
                                   ' ' + (folder[at] == '"' ? "\"" : lex_esc_str(folder.substr(at, 1)));
}

std::string job_check_files(const std::string &directory)
{
    const index_test test = index_test_run(directory, 1);
    const auto refused = [](int error, const std::string &path) {
        return std::string(finalize_err_str(error)) + ": " + path;
    };
    if (test.trace_log_on && finalize_path_too_long(test.trace_log))
        return refused(FINALIZE_ERR_TRACE_LENGTH, test.trace_log);
    if (test.text_files_on && !test.text_lines.empty() && finalize_path_too_long(test.text_lines[0]))
        return refused(FINALIZE_ERR_TEXT_NAME_LENGTH, test.text_lines[0]);
    // A function that needs a real page; or finalize looks at the folder when its server is on again.
    if (!test.why_not.empty() || !disk_answers(test.image_path))
        return "";
    const int error = finalize_check_finalize_path(test.image_path.c_str());
    return error ? refused(error, test.image_path) : "";
}
