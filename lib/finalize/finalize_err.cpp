#include "finalize/finalize_err.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"

// Translations know the texts as they are, misspelt ones too.
const char *finalize_err_str(int code)
{
    switch (code) {
    case 0: return lang_get_string("finalize", "Ok");
    case 1: return lang_get_string("finalize", "ERROR: Allocate finalize job");
    case 2: return lang_get_string("finalize", "ERROR: No file list");
    case 3: return lang_get_string("finalize", "ERROR: No kvn job file");
    case 4: return lang_get_string("finalize", "ERROR: No finalize job file");
    case 5: return lang_get_string("finalize", "ERROR: Not enogh memory");
    case 6: return lang_get_string("finalize", "ERROR: Open kvn job file");
    case 7: return lang_get_string("finalize", "ERROR: Read source list header");
    case 8: return lang_get_string("finalize", "ERROR: Create destination directory");
    case 9: return lang_get_string("finalize", "ERROR: Rename file list");
    case 10: return lang_get_string("finalize", "ERROR: Rename trace file list");
    case 11: return lang_get_string("finalize", "ERROR: Rename directory");
    case 12: return lang_get_string("finalize", "ERROR: Invalid file list name");
    case 14: return lang_get_string("finalize", "ERROR: No thread available");
    case 15: return lang_get_string("finalize", "ERROR: Create log directory");
    case 16:
    case 94:
    case 95:
    case 96: return lang_get_string("finalize", "ERROR: Open cmd file");
    case 17: return lang_get_string("finalize", "ERROR: Init lexical scanner");
    case 18: return lang_get_string("finalize", "ERROR: Init lexical scanner buffer");
    case 19: return lang_get_string("finalize", "ERROR: Invalid finalize job file");
    case 20: return lang_get_string("finalize", "ERROR: Open file list");
    case 21: return lang_get_string("finalize", "ERROR: Read file list");
    case 22: return lang_get_string("finalize", "ERROR: Parse error in finalize job file");
    case 23: return lang_get_string("finalize", "ERROR: Wrong version");
    case 24: return lang_get_string("finalize", "ERROR: Create file list");
    case 25: return lang_get_string("finalize", "ERROR: Append file list");
    case 26: return lang_get_string("finalize", "ERROR: Rename file list");
    case 28: return lang_get_string("finalize", "ERROR: Create image dir");
    case 29: return lang_get_string("finalize", "ERROR: Delete directory");
    case 30: return lang_get_string("finalize", "ERROR: Read source list");
    case 31: return lang_get_string("finalize", "ERROR: Unlink file list");
    case 32: return lang_get_string("finalize", "ERROR: Write position file");
    case 33: return lang_get_string("finalize", "ERROR: Read position file");
    case 34: return lang_get_string("finalize", "ERROR: Open position file");
    case 35: return lang_get_string("finalize", "WARNING: Job stopped by user");
    case 36: return lang_get_string("finalize", "ERROR: Read destination list");
    case 38: return lang_get_string("finalize", "ERROR: File list dirty");
    case 39: return lang_get_string("finalize", "ERROR: Job file is locked");
    case 40: return lang_get_string("finalize", "ERROR: Job file");
    case 41: return lang_get_string("finalize", "ERROR: Create destination dir");
    case 42: return lang_get_string("finalize", "ERROR: Open numbering script");
    case 43: return lang_get_string("finalize", "ERROR: Copy file");
    case 44: return lang_get_string("finalize", "ERROR: Move file");
    case 45: return lang_get_string("finalize", "ERROR: Starting finalize thread");
    case 46: return lang_get_string("finalize", "ERROR: Execute script");
    case 47: return lang_get_string("finalize", "ERROR: Script");
    case 48: return lang_get_string("finalize", "ERROR: Open batch log file");
    case 49: return lang_get_string("finalize", "ERROR: Missing file/s");
    case 50: return lang_get_string("finalize", "ERROR: Missing src image");
    case 53: return lang_get_string("finalize", "ERROR: Environment variable not found");
    case 54: return lang_get_string("finalize", "ERROR: reading info file");
    case 55: return lang_get_string("finalize", "ERROR: open trace file");
    case 57: return lang_get_string("finalize", "Cancel finalize job");
    case 58: return lang_get_string("finalize", "ERROR: Write text file");
    case 59: return lang_get_string("finalize", "ERROR: Copy file, dst exist");
    case 60: return lang_get_string("finalize", "ERROR: Move file, dst exist");
    case 61: return lang_get_string("finalize", "ERROR: Open log file");
    case 62: return lang_get_string("finalize", "ERROR: No job capture path");
    case 63: return lang_get_string("finalize", "ERROR: Invalid job capture path");
    case 64: return lang_get_string("finalize", "ERROR: No image path");
    case 65: return lang_get_string("finalize", "ERROR: Finalize path+image name to long");
    case 66: return lang_get_string("finalize", "ERROR: Finalize path+text file name to long");
    case 67: return lang_get_string("finalize", "ERROR: Invalid image path");
    case 68: return lang_get_string("finalize", "ERROR: Invalid image name");
    case 69: return lang_get_string("finalize", "ERROR: Trace log filename to long");
    case 70: return lang_get_string("finalize", "ERROR: Invalid trace log filename");
    case 71: return lang_get_string("finalize", "ERROR: Create trace log filename");
    case 72: return lang_get_string("finalize", "ERROR: Invalid text filename");
    case 73: return lang_get_string("finalize", "ERROR: double file name");
    case 74: return lang_get_string("finalize", "ERROR: open rename files");
    case 75: return lang_get_string("finalize", "ERROR: open kvn finalize file");
    case 76: return lang_get_string("finalize", "ERROR: no jobid");
    case 77: return lang_get_string("finalize", "ERROR: open finalize job file");
    case 78: return lang_get_string("finalize", "ERROR: read finalize job file");
    case 79: return lang_get_string("finalize", "ERROR: create script file");
    case 80: return lang_get_string("finalize", "INFO: pause");
    case 81: return lang_get_string("finalize", "INFO: destroy");
    case 82: return lang_get_string("finalize", "ERROR: to much images for multi page files");
    case 83: return lang_get_string("finalize", "ERROR: External programm, cmd line to long");
    case 84: return lang_get_string("finalize", "ERROR: No images available");
    case 85: return lang_get_string("finalize", "ERROR: Destination directory not empty");
    case 86: return lang_get_string("finalize", "ERROR: Limit check failed");
    case 87: return lang_get_string("finalize", "ERROR: Open file");
    case 88: return lang_get_string("finalize", "ERROR: Create paramter file");
    case 89: return lang_get_string("finalize", "ERROR: Create job files path");
    case 90: return lang_get_string("finalize", "INTERNAL ERROR: Missing parameter");
    case 91: return lang_get_string("finalize", "INTERNAL ERROR: Process state");
    case 92: return lang_get_string("finalize", "ERROR: Execute external programm");
    case 93: return lang_get_string("finalize", "ERROR: Possible multiple errors");
    case 97: return lang_get_string("finalize", "ERROR: Read file");
    case 98: return lang_get_string("finalize", "ERROR: Write file");
    case 99: return lang_get_string("finalize", "ERROR: Invalid path");
    case 100: return lang_get_string("finalize", "ERROR: Invalid path. Systemdrive");
    case 101: return lang_get_string("finalize", "ERROR: Null PTR");
    case 102: return lang_get_string("finalize", "ERROR: Exec function");
    case 103: return lang_get_string("finalize", "ERROR: Create file");
    case 104: return lang_get_string("finalize", "ERROR: Spawn process");
    case 105: return lang_get_string("finalize", "ERROR: File length 0. No content.");
    case 106: return lang_get_string("finalize", "ERROR: Create dir");
    case 107: return lang_get_string("finalize", "ERROR: No such file or directory");
    case 108: return lang_get_string("finalize", "ERROR: Nothing to make: the job has no output format");
    case 109: return lang_get_string("finalize", "The job has changed and was not deleted");
    case 110:
        return lang_get_string("finalize", "Bar codes and texts of its pages are still to be read: open the "
                                           "job, and they are read");
    default:
        LogPrint(LOG_TIME, "finalize_err_str: %d unknown ERROR\n", code);
        return lang_get_string("finalize", "Unknown ERROR");
    }
}

std::string finalize_at_page(int page, const std::string &what)
{
    return page ? clv_strdup_printf(lang_get_string_fmt("finalize", "Page %d"), page) + ": " + what : what;
}

const char *finalize_status_str(int request)
{
    switch (request) {
    case FINALIZE_THREAD_STOP: return "FINALIZE_THREAD_STOP";
    case FINALIZE_THREAD_PAUSE: return "FINALIZE_THREAD_PAUSE";
    case FINALIZE_THREAD_DESTROY: return "FINALIZE_THREAD_DESTROY";
    default: return "FinalizeStatus: unknown STATUS";
    }
}
