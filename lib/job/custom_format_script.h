#pragma once

#include "naming/clv_index_list.h"

#include <array>
#include <string>
#include <string_view>

// The functions of the naming language that a custom format is made of, while they are being written.
// Finalize runs them for every page; most of their statements print lines of the finalize command file.

enum custom_function {
    GEN_INIT,
    GEN_TMP_FILE_NAMES,
    GEN_PAGE_FILE_NAMES,
    GEN_PAGE_VARS,
    GEN_PAGE_FINALIZE_CMDS,
    GEN_MPAGE_FILE_NAMES,
    GEN_FILE_CHECK,
    GEN_EXIFTOOL_OPTIONS,
    GEN_TEXT_FILE,
    GEN_PATH_CHECK_LIST,
    GEN_MPAGE_PREFIX,
    GEN_MPAGE_ENTRY,
    GEN_MPAGE_POSTFIX,
    GEN_TRACE_PREFIX,
    GEN_TRACE_ENTRY_PREFIX,
    GEN_TRACE_ENTRY,
    GEN_TRACE_ENTRY_POSTFIX,
    GEN_TRACE_POSTFIX,
    GEN_FINALIZE_CREATE_POSTFIX,
    CUSTOM_FUNCTIONS
};

struct custom_format_script {
    struct function {
        clv_index_list variables; // set at the function's start
        std::string body;         // then these statements run
    };

    std::string prefix; // begins the names of all variables and functions
    std::array<function, CUSTOM_FUNCTIONS> functions;

    std::string name(std::string_view variable) const { return prefix + '_' + std::string(variable); }
    // Gives the variable the value of an index string. It may have been declared before. Its full name.
    std::string variable(custom_function where, std::string_view variable, const std::string &value,
                         const std::string &first, int call_typ = INDEX_CALL_SPRINTF);
    std::string path_variable(custom_function where, std::string_view variable, const std::string &value,
                              const std::string &first)
    {
        return this->variable(where, variable, value, first, INDEX_CALL_SPRINTF_PATH);
    }
    void number(custom_function where, std::string_view variable, const std::string &value);
    std::string tmp_file(std::string_view variable); // beside the page's other temporary files
    // A line of the function. Every "<P>" in it is the prefix.
    void line(custom_function where, std::string_view statement);
};

// A statement that calls a printing function with a format and the values in it. Texts are escaped for the
// places that they pass: the script, its printf and, where wanted, a string in the command file.
class custom_printf
{
public:
    // "fprintf(__var_finalize_cmd_fp__, ": all that comes before the format.
    explicit custom_printf(std::string call) : call_(std::move(call)) {}

    custom_printf &text(std::string_view text);
    custom_printf &value(std::string_view conversion, std::string_view variable); // "%:str:s"
    std::string statement() const;

private:
    std::string call_, format_, values_;
};

// A line of the command file that runs a program. Values are variables; each is one argument or part of one,
// whatever it holds.
class custom_command
{
public:
    // `keys`: more for the line's head, such as " check_len=0". `debug` names the command in the log.
    explicit custom_command(std::string_view debug, std::string_view keys = "");

    custom_command &program(std::string_view name) { return key("prg", name); } // one of the suite
    custom_command &program_of(std::string_view variable) { return key("prg", "", variable); }
    custom_command &source(std::string_view variable, std::string_view ending = "")
    {
        return key("srcfile", "", variable, ending);
    }
    custom_command &output(std::string_view variable, std::string_view ending = "")
    {
        return key("dstfile", "", variable, ending);
    }
    custom_command &options(std::string_view words) { return key("par", words); } // blanks separate them
    custom_command &argument(std::string_view text) { return key("parh", text); }
    custom_command &argument(std::string_view before, std::string_view variable, std::string_view after = "")
    {
        return key("parh", before, variable, after);
    }
    std::string statement() const;

private:
    custom_command &key(std::string_view key, std::string_view before, std::string_view variable = "",
                        std::string_view after = "");

    custom_printf line_;
};

// The image-format file: what the job's list of formats reads, and the functions.
struct custom_format_file {
    std::string source; // the settings string
    std::string label, image_src, ext;
    bool intermediate = false, multi_page = false;
    bool has_ext = true;     // names end in `ext`
    bool has_picture = true; // the format writes one under its name
    bool recovers = false;   // it takes corrected pages as what they were
};
std::string custom_format_file_text(const custom_format_file &format, const custom_format_script &script);
