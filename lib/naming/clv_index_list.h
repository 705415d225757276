#pragma once

#include <string>
#include <string_view>
#include <vector>

struct kvn_cfg;

// The naming variables and name functions that a job offers its users: built-in ones such as job_name, the
// index fields of the job and its pages, and functions that were written as an index string or as script
// text. Editors show and change them, the job's files keep them, and clv_index_script.h makes the job's
// naming script from them.

// Where a variable may be used: bits of clv_index_entry::wise.
enum index_wise : unsigned {
    INDEX_FOR_IMAGE_PATH = 0x1,
    INDEX_FOR_IMAGE_NAME = 0x2,
    INDEX_FOR_TRACE_PATH = 0x4,
    INDEX_FOR_TRACE_FILE = 0x8,
    INDEX_FOR_TRACE_ENTRY = 0x10,
    INDEX_FOR_TRACE_PREFIX = 0x20,
    INDEX_FOR_TRACE_POSTFIX = 0x40,
    INDEX_FOR_INDEX_PATH = 0x80,
    INDEX_FOR_CAPTURE_PATH = 0x100,
    INDEX_FOR_FINALIZE_BATCH = 0x200,
    INDEX_FOR_TEXT_PATH = 0x400,
    INDEX_FOR_TEXT_FILE = 0x800,
    INDEX_FOR_TEXT_ENTRY = 0x1000,
    INDEX_FOR_PDFASSEMBLE = 0x2000,
    INDEX_FOR_MPAGE_NAME = 0x4000,
    INDEX_FOR_TRACE_ENTRY_PREFIX = 0x8000,
    INDEX_FOR_TRACE_ENTRY_POSTFIX = 0x10000,
    INDEX_COMBO_PDF_META_DATA_SET = 0x20000,
    INDEX_FOR_JOB_INDEX = 0x40000,
    INDEX_FOR_PAGE_INDEX = 0x80000,
    INDEX_COMBO_NUMBERING_ORDER = 0x100000,
    INDEX_FOR_META_DATA_SET = 0x200000,
    INDEX_FOR_NUMBERING_ORDER = 0x400000,
    INDEX_FOR_JOB_NAME = 0x800000,
    INDEX_COMBO_TIF_META_DATA_SET = 0x1000000,
    INDEX_FOR_DATE_TIME = 0x2000000,
    INDEX_COMBO_TESS_META_DATA_SET = 0x4000000,
    INDEX_COMBO_TESS_MPAGE_META_DATA_SET = 0x8000000,
    INDEX_FOR_IMAGE_TEXT = 0x40000000,

    INDEX_FOR_ALL = 0x406dffff, // every field that takes an index string
};

// Files keep the numbers of these.
enum index_typ { INDEX_NONE, INDEX_SYSTEM, INDEX_USER, INDEX_BUILTIN, INDEX_JOB, INDEX_PAGE };
enum index_data_typ { INDEX_TEXT, INDEX_INT, INDEX_STRING, INDEX_INT_FUNCTION, INDEX_STRING_FUNCTION };

// How an entry's body becomes script code: as it stands, or as an index string whose text goes there.
enum index_call_typ {
    INDEX_CALL_NONE = 0,      // the statements of its function
    INDEX_CALL_SPRINTF = 1,   // into its variable
    INDEX_CALL_MSPRINTF = 2,  // the function's result
    INDEX_CALL_KOMPLETTE = 3, // whole functions
    INDEX_CALL_FPRINTF = 4,
    INDEX_CALL_APPEND_MULTI_PAGE_LIST = 5,
    PRINTF_META_DATA_FILE = 6,
    PRINTF_TAG_DATA_FILE = 7,
    INDEX_CALL_PREPEND_MULTI_PAGE_LIST = 8,
    INDEX_CALL_PRINTF_DATA_FILE = 9, // statements too
    INDEX_CALL_SPRINTF_PATH = 10,    // into its variable, as a path: see NAME_ESC_NAME
};

struct clv_index_entry {
    std::string func; // its identifier; as `var` when it was given none
    std::string var;  // a text's is the text itself
    std::string def;  // the variable's first value, with the escapes of a script's strings
    std::string prompt, help;
    std::string init; // declarations
    std::string body_pre, body, body_post;
    std::string source; // the file that its text comes from: compiler messages name it
    unsigned wise = 0;  // of index_wise
    int index_typ = INDEX_NONE;
    int data_typ = INDEX_TEXT;
    int storage_class = 0; // 1 persistent, 2 local, 3 evolving
    int access = 0;        // 4 read, 2 write; files have 4 for none
    int element = 0;       // what edits it in a form
    int call_typ = INDEX_CALL_NONE;
    int min = 0, max = 0;
    int declare = 0;          // the job's script declares the variable,
    bool predeclared = false; // but never one that every script has
    int hide = 0;             // the job's script gets no function of it
    int locked = 0;           // for the editors
    unsigned locked_flags = 0;

    // How an index string shows the value, see clv_index_string.h.
    int len = 0; // the least width; 0: none
    bool zero_fill = false;
    char conversion = 0; // of a number: 'x', 'X' or 'R'; 0: decimal
    std::string esc;     // of a text: its escape, such as "xml"
};

using clv_index_list = std::vector<clv_index_entry>;

// Adds the entry. One without func and var has no name to be found by: refused and logged.
void clv_index_list_append(clv_index_list &list, clv_index_entry entry);

// By func, without regard to case. The first of that name decides: null when it may not be used for `mask`.
const clv_index_entry *index_list_search_entry_by_id(const clv_index_list &list, std::string_view id,
                                                     unsigned mask);

// What a user typed, as a variable's name: no blanks around it, no digit first.
std::string clv_index_trim_var(std::string_view text);

// A list in a group of a settings file. Writing replaces the whole file; of several entries with one func it
// keeps the last. 0, or 1, logged, and the file or the list is as before.
int clv_index_list_write_file(clv_index_list &list, const std::string &path, const char *group);
int clv_index_list_read_file(clv_index_list &list, const std::string &path, const char *group); // appends
void clv_index_list_read(clv_index_list &list, kvn_cfg &from, const char *group);               // the same

// The variables, or the variables and functions, that come with the program in its scripts directory.
void clv_index_get_predefined_index_list(clv_index_list &list, const std::string &directory);
void clv_index_get_predefined_list(clv_index_list &list, const std::string &directory);

// The variables that every job has, with the values that they show until a page gives its own.
void clv_index_get_builtin_list(clv_index_list &list);
