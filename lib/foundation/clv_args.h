#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct name_id;

// Arguments on their way through a program's option table. A reader takes an argument that it can use
// and leaves any other, so that the caller can name it or try something else.
struct arg_cursor {
    std::vector<std::string> arguments;
    size_t next = 0;
    std::string last; // the option looked up last, for error messages

    arg_cursor() = default;
    explicit arg_cursor(std::vector<std::string> all) : arguments(std::move(all)) {}
    // The program's own arguments, without its name.
    arg_cursor(int argc, char *const *argv) : arguments(argv + (argc > 0), argv + argc) {}

    size_t left() const { return arguments.size() - next; }
    // The argument that comes next; the empty text at the end.
    const char *peek() const { return left() ? arguments[next].c_str() : ""; }
};

enum argv_result {
    ARGV_OK = 0,
    ARGV_NO_STRING = 2,
    ARGV_NO_INTEGER = 3,
    ARGV_NO_DOUBLE = 5,
    ARGV_NO_WIDTH_HEIGHT = 6,
    ARGV_NO_FLAGS = 7,
};

// The next argument's row in the table: taken, and its number given. Any other argument stays, and
// `none` is given. Names are stored as they are typed, dashes included. 0 at the end.
int check_argv_str_to_num(arg_cursor &cursor, std::span<const name_id> table, int none);

// The value of an option. On a failure `out` stays as it was and the argument is not taken.
argv_result argv_get_str(arg_cursor &cursor, std::string &out);
argv_result argv_get_int(arg_cursor &cursor, int &out); // decimal, 0x hexadecimal or 0 octal; no sign
argv_result argv_get_double(arg_cursor &cursor, double &out);
argv_result argv_get_width_height(arg_cursor &cursor, int &width, int &height); // 640x480
// One or more names of the table, OR-ed.
argv_result argv_get_flags_by_str(arg_cursor &cursor, std::span<const name_id> table, unsigned &out);

// A command-line text as arguments: blanks separate them, double quotes hold one together. A backslash
// keeps a quote inside the argument, and stays there itself.
std::vector<std::string> gen_argv(std::string_view text);

// All of a file that the user names, which may be a pipe: /dev/stdin, <(...). Nothing: errno says why.
std::optional<std::string> argv_read_file(const char *path);
// The arguments in a command-line file: "#" outside quotes begins a comment, line ends are blanks.
// What gen_argv_escape wrote reads back the same. Nothing when the file cannot be read, or was cut off within
// quotes: pages would be missing, or a value wrong. errno says why.
std::optional<std::vector<std::string>> gen_argv_from_file(const char *path);
// One argument as it stands in such a file, whatever characters it holds.
std::string gen_argv_escape(std::string_view argument);

// Runs a program with its own arguments or, after "--cmd-line-file", with those in the file named next, whose
// first stands for the program. 1, which standard error explains: there is no such file.
int run_with_arguments(int argc, char **argv, int (*program)(int argc, char **argv));
