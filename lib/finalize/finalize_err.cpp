/*
 * Turns the numbers that finalizing works with into text for people and logs. A result code is
 * looked up in one constant table, which holds both today's named codes and bare numbers from
 * earlier days, and the text found there is translated only when it is asked for. A text can then
 * be given the page it belongs to, so a caller may pass the result of the code lookup on to the
 * page prefix. Requests to a finalize thread are a separate set of values with their own function,
 * and their names are not translated. Nothing here changes shared state, so the functions need no
 * order of calls.
 */
#include "finalize/finalize_err.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"

namespace
{

// Translations know the texts as they are, misspelt ones too.
constexpr struct {
    // Rows are searched from the top and the first match wins, so a code should have one row only:
    // a named constant that took the value of a bare number further down, say 59, would hide that
    // row, and old logs with 59 would then be explained with the new meaning. A new code therefore
    // needs a number that neither part of the table uses.
    int code;
    // Untranslated text, which is also the key for the lookup in finalize_err_str; the table is
    // fixed at compile time, so it cannot hold a translation. Texts are not unique (94, 95 and 96
    // share one, as do 9 and 26), so a code cannot be recovered from its text. Nor does every
    // failure start with "ERROR:", so the prefix does not tell success from failure.
    const char *text;
} ERRORS[] = {
    {FINALIZE_OK, lang_dummy("", "finalize", "Ok")},
    {FINALIZE_ERR_MEMORY, lang_dummy("", "finalize", "ERROR: Not enogh memory")},
    {FINALIZE_ERR_LIST_HEAD, lang_dummy("", "finalize", "ERROR: Read source list header")},
    {FINALIZE_ERR_LOG_DIR, lang_dummy("", "finalize", "ERROR: Create log directory")},
    {FINALIZE_ERR_OPEN_CMD, lang_dummy("", "finalize", "ERROR: Open cmd file")},
    {FINALIZE_ERR_LEX, lang_dummy("", "finalize", "ERROR: Init lexical scanner")},
    {FINALIZE_ERR_LEX_BUF, lang_dummy("", "finalize", "ERROR: Init lexical scanner buffer")},
    {FINALIZE_ERR_VERSION, lang_dummy("", "finalize", "ERROR: Invalid finalize job file")},
    {FINALIZE_ERR_OPEN_LIST, lang_dummy("", "finalize", "ERROR: Open file list")},
    {FINALIZE_ERR_READ_LIST, lang_dummy("", "finalize", "ERROR: Read file list")},
    {FINALIZE_ERR_PARSE, lang_dummy("", "finalize", "ERROR: Parse error in finalize job file")},
    {FINALIZE_ERR_IMAGE_DIR, lang_dummy("", "finalize", "ERROR: Create image dir")},
    {FINALIZE_ERR_DELETE_DIR, lang_dummy("", "finalize", "ERROR: Delete directory")},
    {FINALIZE_ERR_SRC_LIST, lang_dummy("", "finalize", "ERROR: Read source list")},
    {FINALIZE_ERR_UNLINK, lang_dummy("", "finalize", "ERROR: Unlink file list")},
    {FINALIZE_ERR_WRITE_POS, lang_dummy("", "finalize", "ERROR: Write position file")},
    {FINALIZE_STOPPED, lang_dummy("", "finalize", "WARNING: Job stopped by user")},
    {FINALIZE_ERR_SCRIPT_OPEN, lang_dummy("", "finalize", "ERROR: Open numbering script")},
    {FINALIZE_ERR_COPY, lang_dummy("", "finalize", "ERROR: Copy file")},
    {FINALIZE_ERR_MOVE, lang_dummy("", "finalize", "ERROR: Move file")},
    {FINALIZE_ERR_THREAD, lang_dummy("", "finalize", "ERROR: Starting finalize thread")},
    {FINALIZE_ERR_EXECUTE, lang_dummy("", "finalize", "ERROR: Execute script")},
    {FINALIZE_ERR_MISSING_FILES, lang_dummy("", "finalize", "ERROR: Missing file/s")},
    {FINALIZE_ERR_NO_IMAGE, lang_dummy("", "finalize", "ERROR: Missing src image")},
    {FINALIZE_ERR_INFO_FILE, lang_dummy("", "finalize", "ERROR: reading info file")},
    {FINALIZE_ERR_TEXT_FILE, lang_dummy("", "finalize", "ERROR: Write text file")},
    {FINALIZE_ERR_OPEN_LOG, lang_dummy("", "finalize", "ERROR: Open log file")},
    {FINALIZE_ERR_NO_CAPTURE_PATH, lang_dummy("", "finalize", "ERROR: No job capture path")},
    {FINALIZE_ERR_INVALID_CAPTURE_PATH, lang_dummy("", "finalize", "ERROR: Invalid job capture path")},
    {FINALIZE_ERR_NO_IMAGE_PATH, lang_dummy("", "finalize", "ERROR: No image path")},
    {FINALIZE_ERR_IMAGE_NAME_LENGTH, lang_dummy("", "finalize", "ERROR: Finalize path+image name to long")},
    {FINALIZE_ERR_TEXT_NAME_LENGTH,
     lang_dummy("", "finalize", "ERROR: Finalize path+text file name to long")},
    {FINALIZE_ERR_IMAGE_PATH, lang_dummy("", "finalize", "ERROR: Invalid image path")},
    {FINALIZE_ERR_IMAGE_NAME, lang_dummy("", "finalize", "ERROR: Invalid image name")},
    {FINALIZE_ERR_TRACE_LENGTH, lang_dummy("", "finalize", "ERROR: Trace log filename to long")},
    {FINALIZE_ERR_TRACE_NAME, lang_dummy("", "finalize", "ERROR: Invalid trace log filename")},
    {FINALIZE_ERR_TRACE_CREATE, lang_dummy("", "finalize", "ERROR: Create trace log filename")},
    {FINALIZE_ERR_TEXT_NAME, lang_dummy("", "finalize", "ERROR: Invalid text filename")},
    {FINALIZE_ERR_DOUBLE_NAME, lang_dummy("", "finalize", "ERROR: double file name")},
    {FINALIZE_ERR_RENAME, lang_dummy("", "finalize", "ERROR: open rename files")},
    {FINALIZE_ERR_KVN_FINALIZE, lang_dummy("", "finalize", "ERROR: open kvn finalize file")},
    {FINALIZE_ERR_NO_JOB_ID, lang_dummy("", "finalize", "ERROR: no jobid")},
    {FINALIZE_ERR_OPEN_REQUEST, lang_dummy("", "finalize", "ERROR: open finalize job file")},
    {FINALIZE_ERR_READ_REQUEST, lang_dummy("", "finalize", "ERROR: read finalize job file")},
    {FINALIZE_PAUSED, lang_dummy("", "finalize", "INFO: pause")},
    {FINALIZE_DESTROYED, lang_dummy("", "finalize", "INFO: destroy")},
    {FINALIZE_ERR_CMD_LENGTH, lang_dummy("", "finalize", "ERROR: External programm, cmd line to long")},
    {FINALIZE_ERR_NO_PAGES, lang_dummy("", "finalize", "ERROR: No images available")},
    {FINALIZE_ERR_LIMIT, lang_dummy("", "finalize", "ERROR: Limit check failed")},
    {FINALIZE_ERR_OPEN_FILE, lang_dummy("", "finalize", "ERROR: Open file")},
    {FINALIZE_ERR_PARFILE, lang_dummy("", "finalize", "ERROR: Create paramter file")},
    {FINALIZE_ERR_JOB_FILES_PATH, lang_dummy("", "finalize", "ERROR: Create job files path")},
    {FINALIZE_ERR_PARAMETER, lang_dummy("", "finalize", "INTERNAL ERROR: Missing parameter")},
    {FINALIZE_ERR_PROCESS_STATE, lang_dummy("", "finalize", "INTERNAL ERROR: Process state")},
    {FINALIZE_ERR_PROGRAM, lang_dummy("", "finalize", "ERROR: Execute external programm")},
    {FINALIZE_ERR_COLLECTED, lang_dummy("", "finalize", "ERROR: Possible multiple errors")},
    {FINALIZE_ERR_WRITE_FILE, lang_dummy("", "finalize", "ERROR: Write file")},
    {FINALIZE_ERR_PATH, lang_dummy("", "finalize", "ERROR: Invalid path")},
    {FINALIZE_ERR_SYSTEM_PATH, lang_dummy("", "finalize", "ERROR: Invalid path. Systemdrive")},
    {FINALIZE_ERR_FUNCTION, lang_dummy("", "finalize", "ERROR: Exec function")},
    {FINALIZE_ERR_CREATE_FILE, lang_dummy("", "finalize", "ERROR: Create file")},
    {FINALIZE_ERR_SPAWN, lang_dummy("", "finalize", "ERROR: Spawn process")},
    {FINALIZE_ERR_EMPTY_FILE, lang_dummy("", "finalize", "ERROR: File length 0. No content.")},
    {FINALIZE_ERR_CREATE_DIR, lang_dummy("", "finalize", "ERROR: Create dir")},
    {FINALIZE_ERR_NO_FILE, lang_dummy("", "finalize", "ERROR: No such file or directory")},
    {FINALIZE_ERR_NOTHING,
     lang_dummy("", "finalize", "ERROR: Nothing to make: the job has no output format")},
    {FINALIZE_ERR_CHANGED, lang_dummy("", "finalize", "The job has changed and was not deleted")},
    {FINALIZE_ERR_UNREAD, lang_dummy("", "finalize",
                                     "Bar codes and texts of its pages are still to be read: open the "
                                     "job, and they are read")},
    {FINALIZE_ERR_UNEXPECTED, lang_dummy("", "finalize", "Unknown ERROR")},
    {FINALIZE_ERR_PAGES_CHANGED,
     lang_dummy("", "finalize", "Pages have changed while their files were made: finalize the job again")},

    // Of older versions: logs and marker files still have them.
    {1, lang_dummy("", "finalize", "ERROR: Allocate finalize job")},
    {2, lang_dummy("", "finalize", "ERROR: No file list")},
    {3, lang_dummy("", "finalize", "ERROR: No kvn job file")},
    {4, lang_dummy("", "finalize", "ERROR: No finalize job file")},
    {6, lang_dummy("", "finalize", "ERROR: Open kvn job file")},
    {8, lang_dummy("", "finalize", "ERROR: Create destination directory")},
    {9, lang_dummy("", "finalize", "ERROR: Rename file list")},
    {10, lang_dummy("", "finalize", "ERROR: Rename trace file list")},
    {11, lang_dummy("", "finalize", "ERROR: Rename directory")},
    {12, lang_dummy("", "finalize", "ERROR: Invalid file list name")},
    {14, lang_dummy("", "finalize", "ERROR: No thread available")},
    {23, lang_dummy("", "finalize", "ERROR: Wrong version")},
    {24, lang_dummy("", "finalize", "ERROR: Create file list")},
    {25, lang_dummy("", "finalize", "ERROR: Append file list")},
    {26, lang_dummy("", "finalize", "ERROR: Rename file list")},
    {33, lang_dummy("", "finalize", "ERROR: Read position file")},
    {34, lang_dummy("", "finalize", "ERROR: Open position file")},
    {36, lang_dummy("", "finalize", "ERROR: Read destination list")},
    {38, lang_dummy("", "finalize", "ERROR: File list dirty")},
    {39, lang_dummy("", "finalize", "ERROR: Job file is locked")},
    {40, lang_dummy("", "finalize", "ERROR: Job file")},
    {41, lang_dummy("", "finalize", "ERROR: Create destination dir")},
    {47, lang_dummy("", "finalize", "ERROR: Script")},
    {48, lang_dummy("", "finalize", "ERROR: Open batch log file")},
    {53, lang_dummy("", "finalize", "ERROR: Environment variable not found")},
    {55, lang_dummy("", "finalize", "ERROR: open trace file")},
    {57, lang_dummy("", "finalize", "Cancel finalize job")},
    {59, lang_dummy("", "finalize", "ERROR: Copy file, dst exist")},
    {60, lang_dummy("", "finalize", "ERROR: Move file, dst exist")},
    {79, lang_dummy("", "finalize", "ERROR: create script file")},
    {82, lang_dummy("", "finalize", "ERROR: to much images for multi page files")},
    {85, lang_dummy("", "finalize", "ERROR: Destination directory not empty")},
    {94, lang_dummy("", "finalize", "ERROR: Open cmd file")},
    {95, lang_dummy("", "finalize", "ERROR: Open cmd file")},
    {96, lang_dummy("", "finalize", "ERROR: Open cmd file")},
    {97, lang_dummy("", "finalize", "ERROR: Read file")},
    {101, lang_dummy("", "finalize", "ERROR: Null PTR")},
};

} // namespace

// Gets the text by a linear search through ERRORS and translates it on each call. For 59 it passes
// the named rows, stops at the row {59, ...} and returns the translation of "ERROR: Copy file, dst
// exist". Any int may be passed, as a code without a row still gets a general text.
const char *finalize_err_str(int code)
{
    // By reference, so that no row is copied; the order of the rows decides if two have the same
    // code.
    for (const auto &row : ERRORS)
        if (row.code == code)
            return lang_get_string("finalize", row.text);
    // Reached only when no row has the code. The number is logged because the text returned below
    // does not contain it, and the reader could not find out otherwise which code it was.
    LogPrint(LOG_TIME, "finalize_err_str: %d unknown ERROR\n", code);
    // The same words as in the row of FINALIZE_ERR_UNEXPECTED, so one translation serves both; a
    // change to one has to be made to the other. In the returned text the two cases look alike,
    // and only the log line above tells them apart.
    return lang_get_string("finalize", "Unknown ERROR");
}

// Puts the page in front of a message: untranslated, page 3 and "ERROR: Copy file" give "Page 3:
// ERROR: Copy file". Page 0 means that the message belongs to no page, and it comes back
// unchanged. The message is not translated here, so it has to be in the user's language already.
std::string finalize_at_page(int page, const std::string &what)
{
    // The additions bind tighter than ?:, so the whole "Page 3: ..." is one branch and the bare
    // message the other. The translated "Page %d" is used as a format with page as its only
    // argument, so a translation must keep that one %d. The message is appended afterwards and
    // never goes through the format, so a % in it, as in a file name, does no harm.
    return page ? clv_strdup_printf(lang_get_string_fmt("finalize", "Page %d"), page) + ": " + what : what;
}

// Takes a request to a finalize thread, not a result code: FINALIZE_THREAD_STOP belongs here,
// FINALIZE_STOPPED to finalize_err_str. The results are string literals, which stay valid for the
// whole run and must not be freed or changed.
const char *finalize_status_str(int request)
{
    // The parameter is a plain int, so the compiler does not point out a request that has no case
    // here; a new one has to be added by hand or it ends in the default.
    switch (request) {
    case FINALIZE_THREAD_STOP: return "FINALIZE_THREAD_STOP";
    case FINALIZE_THREAD_PAUSE: return "FINALIZE_THREAD_PAUSE";
    case FINALIZE_THREAD_DESTROY: return "FINALIZE_THREAD_DESTROY";
    // Any other value gets this fixed text, so the result is never null and can go straight into a
    // log line; unlike finalize_err_str, it does not log the number.
    default: return "FinalizeStatus: unknown STATUS";
    }
}
