#include "foundation/joinfiles.h"

#include "foundation/clv_file.h"
#include "foundation/name_table.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace
{

enum option { SOURCE, HELP, SRC_PATH, DST_FILE, CMD_FILE, VERBOSE };

constexpr name_id OPTIONS[] = {
    {"-?", HELP},
    {"-h", HELP},
    {"-v", VERBOSE},
    {"-verbose", VERBOSE},
    {"@", CMD_FILE},
    {"-@", CMD_FILE},
    {"-cmd-file", CMD_FILE},
    {"-src-path", SRC_PATH},
    {"-dst-file", DST_FILE},
};

constexpr int MOST_COMMAND_FILES = 100; // one that names itself must end too

constexpr const char *USAGE = "joinfiles: Usage\n\n"
                              "Joins files into one, whole or not at all.\n\n"
                              "joinfiles options file1 file2....filen\n"
                              "Options:\n"
                              "-src-path path    -  Use path as src path for files. (path/fileN)\n"
                              "-dst-file file    -  File with all given single files\n"
                              "-cmd-file file    -  Read the rest of the arguments from file\n"
                              "-verbose          -  List the files\n";

struct job {
    std::string source_directory, destination;
    std::vector<std::string> sources;
    bool verbose = false;
};

// At once, so that a log shows how far it came.
void say(const std::string &text)
{
    fputs(text.c_str(), stdout);
    fflush(stdout);
}

// False when there is nothing to do but to explain.
bool read_arguments(arg_cursor arguments, job &wanted)
{
    if (!arguments.left())
        return false;
    int command_files = 0;
    while (arguments.left()) {
        const int option = check_argv_str_to_num(arguments, OPTIONS, SOURCE);
        std::string value;
        if (option != HELP && option != VERBOSE) {
            argv_get_str(arguments, value);
            if (value.empty()) { // such as a variable of a script that was never set
                say("joinfiles: ERROR " + (option == SOURCE ? "a file" : arguments.last) +
                    " without a name\n");
                return false;
            }
        }
        switch (option) {
        case HELP: return false;
        case VERBOSE: wanted.verbose = true; break;
        case SRC_PATH: wanted.source_directory = value; break;
        case DST_FILE: wanted.destination = value; break;
        case CMD_FILE: {
            errno = ELOOP;
            auto rest =
                ++command_files > MOST_COMMAND_FILES ? std::nullopt : gen_argv_from_file(value.c_str());
            if (!rest) {
                say("joinfiles: ERROR open argv file >" + value + "<: " + strerror(errno) + "\n");
                return false;
            }
            arguments = arg_cursor(std::move(*rest));
            break;
        }
        default: wanted.sources.push_back(value);
        }
    }
    return true;
}

int join(const job &wanted)
{
    const bool has_sources = !wanted.sources.empty();
    std::string step = (has_sources ? "write >" : "no files to join into >") + wanted.destination + "<";
    auto copy_sources = [&](FILE *out) {
        for (const std::string &source : wanted.sources)
            if (int result = clv_copy_to_stream(source.c_str(), out)) {
                step = (result < 0 ? "open >" : "copy >") + source + "<";
                return 1;
            }
        return 0;
    };
    const replace_result result = replace_file(wanted.destination.c_str(), copy_sources, 0666,
                                               has_sources ? REPLACE_WRITABLE : REPLACE_NONE);
    if (result == REPLACE_OK) {
        say("joinfiles: exit\n");
        return 0;
    }
    const char *reason = strerror(errno);
    if (result == REPLACE_NO_TEMPORARY)
        step = "open >" + wanted.destination + "<";
    say("joinfiles: ERROR " + step + ": " + reason + "\n");
    return 1;
}

} // namespace

int main_joinfiles(arg_cursor arguments)
{
    say("joinfiles: entry\n");
    job wanted;
    if (!read_arguments(std::move(arguments), wanted)) {
        say(USAGE);
        return 1;
    }
    if (!wanted.source_directory.empty())
        say("joinfiles:    src_path     >" + wanted.source_directory + "<\n");
    if (wanted.destination.empty()) {
        say("joinfiles: ERROR no dst file\n");
        return 1;
    }
    say("joinfiles:    dst_file     >" + wanted.destination + "<\n");
    for (std::string &source : wanted.sources) {
        if (wanted.verbose)
            say("joinfiles:      file    >" + source + "<\n");
        if (!wanted.source_directory.empty())
            source = wanted.source_directory + "/" + source;
    }
    return join(wanted);
}
