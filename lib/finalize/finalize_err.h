#pragma once

#include <string>

// The numbers that a finalize job ends with, its states and the requests to its worker: logs, marker files
// and users show them.

enum finalize_err : int {
    FINALIZE_OK = 0,
    FINALIZE_ERR_MEMORY = 5,
    FINALIZE_ERR_LIST_HEAD = 7,
    FINALIZE_ERR_LOG_DIR = 15,
    FINALIZE_ERR_OPEN_CMD = 16, // the pieces of the command file: also 94 to 96
    FINALIZE_ERR_LEX = 17,
    FINALIZE_ERR_LEX_BUF = 18,
    FINALIZE_ERR_VERSION = 19, // of the command file
    FINALIZE_ERR_OPEN_LIST = 20,
    FINALIZE_ERR_READ_LIST = 21,
    FINALIZE_ERR_PARSE = 22,
    FINALIZE_ERR_IMAGE_DIR = 28,
    FINALIZE_ERR_DELETE_DIR = 29,
    FINALIZE_ERR_SRC_LIST = 30,
    FINALIZE_ERR_UNLINK = 31,
    FINALIZE_ERR_WRITE_POS = 32,
    FINALIZE_STOPPED = 35, // by the user: the job will not go on
    FINALIZE_ERR_SCRIPT_OPEN = 42,
    FINALIZE_ERR_COPY = 43,
    FINALIZE_ERR_MOVE = 44,
    FINALIZE_ERR_THREAD = 45,
    FINALIZE_ERR_EXECUTE = 46,
    FINALIZE_ERR_MISSING_FILES = 49,
    FINALIZE_ERR_NO_IMAGE = 50,
    FINALIZE_ERR_INFO_FILE = 54,
    FINALIZE_ERR_TEXT_FILE = 58,
    FINALIZE_ERR_OPEN_LOG = 61,
    FINALIZE_ERR_NO_CAPTURE_PATH = 62,
    FINALIZE_ERR_INVALID_CAPTURE_PATH = 63,
    FINALIZE_ERR_NO_IMAGE_PATH = 64,
    FINALIZE_ERR_IMAGE_NAME_LENGTH = 65,
    FINALIZE_ERR_TEXT_NAME_LENGTH = 66,
    FINALIZE_ERR_IMAGE_PATH = 67,
    FINALIZE_ERR_IMAGE_NAME = 68,
    FINALIZE_ERR_TRACE_LENGTH = 69,
    FINALIZE_ERR_TRACE_NAME = 70,
    FINALIZE_ERR_TRACE_CREATE = 71,
    FINALIZE_ERR_TEXT_NAME = 72,
    FINALIZE_ERR_DOUBLE_NAME = 73,
    FINALIZE_ERR_RENAME = 74,
    FINALIZE_ERR_KVN_FINALIZE = 75,
    FINALIZE_ERR_NO_JOB_ID = 76,
    FINALIZE_ERR_OPEN_REQUEST = 77,
    FINALIZE_ERR_READ_REQUEST = 78,
    FINALIZE_PAUSED = 80,    // goes on with the next start
    FINALIZE_DESTROYED = 81, // the program ends; goes on with the next start
    FINALIZE_ERR_CMD_LENGTH = 83,
    FINALIZE_ERR_NO_PAGES = 84,
    FINALIZE_ERR_LIMIT = 86,
    FINALIZE_ERR_OPEN_FILE = 87,
    FINALIZE_ERR_PARFILE = 88,
    FINALIZE_ERR_JOB_FILES_PATH = 89,
    FINALIZE_ERR_PARAMETER = 90,
    FINALIZE_ERR_PROCESS_STATE = 91,
    FINALIZE_ERR_PROGRAM = 92,
    FINALIZE_ERR_COLLECTED = 93, // one or more, in error collection mode
    FINALIZE_ERR_WRITE_FILE = 98,
    FINALIZE_ERR_PATH = 99,
    FINALIZE_ERR_SYSTEM_PATH = 100,
    FINALIZE_ERR_FUNCTION = 102,
    FINALIZE_ERR_CREATE_FILE = 103,
    FINALIZE_ERR_SPAWN = 104,
    FINALIZE_ERR_EMPTY_FILE = 105,
    FINALIZE_ERR_CREATE_DIR = 106,
    FINALIZE_ERR_NO_FILE = 107,
    FINALIZE_ERR_NOTHING = 108, // the job has pages, and makes nothing of them
    FINALIZE_ERR_CHANGED = 109, // others have brought or changed pages since: the job stays
    FINALIZE_ERR_UNREAD = 110,  // a page still waits for its bar codes and texts
    FINALIZE_ERR_UNEXPECTED = 111,
    FINALIZE_ERR_PAGES_CHANGED = 112, // others have deleted or replaced pages while they were finalized
};

// The translated sentence for the user. It lives as long as the language table.
const char *finalize_err_str(int code);
// "Page 3: what". The page from 1; 0: it is none's.
std::string finalize_at_page(int page, const std::string &what);

enum finalize_status : int {
    FINALIZE_STATUS_NONE = 0,
    FINALIZE_STATUS_WAIT = 1,
    FINALIZE_STATUS_RUNNING = 2, // or requested
    FINALIZE_STATUS_READY = 4,
    FINALIZE_STATUS_ERROR = 8,
    FINALIZE_STATUS_MODIFIED = 16, // edited after it was ready
    FINALIZE_STATUS_PAUSE = 32,
    FINALIZE_STATUS_DELETE = 64,
    FINALIZE_STATUS_ABORTED = 128,
    FINALIZE_STATUS_DELETED = 256,
    FINALIZE_STATUS_FINALIZED_DELETED = 512,
};

// What the queue asks of a worker.
enum finalize_request : int {
    FINALIZE_THREAD_NONE = 0,
    FINALIZE_THREAD_STOP = 1,
    FINALIZE_THREAD_PAUSE = 2,
    FINALIZE_THREAD_DESTROY = 3,
};
const char *finalize_status_str(int request); // its name, for logs
