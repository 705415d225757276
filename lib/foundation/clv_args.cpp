#include "foundation/clv_args.h"

#include "foundation/clv_str.h"
#include "foundation/name_table.h"
#include "platform/descriptor.h"

#include <cctype>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <glib.h>
#include <memory>
#include <unistd.h>

namespace
{

constexpr std::string_view BLANKS = " \t\n\v\f\r";
constexpr std::string_view BLANKS_AND_COMMENT = " \t\n\v\f\r#";

// In a command-line file, an argument that plain quotes cannot hold stands as "\%..." with its awkward
// characters as %XX.
constexpr std::string_view ENCODED = "\\%";

// What stands between quotes in a command-line file.
std::string quoted_argument(std::string argument)
{
    if (argument.starts_with(ENCODED)) {
        std::unique_ptr<char, decltype(&g_free)> decoded(
            g_uri_unescape_string(argument.c_str() + ENCODED.size(), nullptr), g_free);
        if (decoded)
            return decoded.get();
    }
    clv_str_replace_char(argument, '\r', ' ');
    clv_str_replace_char(argument, '\n', ' ');
    return argument;
}

// Nothing: a file ends within quotes, and so without its rest.
std::optional<std::vector<std::string>> split(std::string_view text, bool is_file)
{
    std::vector<std::string> arguments;
    size_t at = 0;
    while ((at = text.find_first_not_of(BLANKS, at)) != std::string_view::npos) {
        if (is_file && text[at] == '#') {
            at = text.find('\n', at);
        } else if (text[at] == '"') {
            size_t end = ++at;
            while (end < text.size() && !(text[end] == '"' && text[end - 1] != '\\'))
                ++end;
            if (is_file && end == text.size())
                return {};
            std::string argument(text.substr(at, end - at));
            arguments.push_back(is_file ? quoted_argument(std::move(argument)) : std::move(argument));
            at = end + 1;
        } else {
            size_t end = text.find_first_of(is_file ? BLANKS_AND_COMMENT : BLANKS, at);
            arguments.emplace_back(text.substr(at, end - at));
            at = end;
        }
    }
    return arguments;
}

bool starts_with_digit(const arg_cursor &cursor)
{
    return cursor.left() && isdigit(static_cast<unsigned char>(cursor.peek()[0]));
}

} // namespace

int check_argv_str_to_num(arg_cursor &cursor, std::span<const name_id> table, int none)
{
    if (!cursor.left())
        return 0;
    cursor.last = cursor.peek();
    for (const name_id &row : table)
        if (cursor.last == row.name) {
            ++cursor.next;
            return row.id;
        }
    return none;
}

argv_result argv_get_str(arg_cursor &cursor, std::string &out)
{
    if (!cursor.left())
        return ARGV_NO_STRING;
    out = cursor.arguments[cursor.next++];
    return ARGV_OK;
}

argv_result argv_get_int(arg_cursor &cursor, int &out)
{
    if (!starts_with_digit(cursor))
        return ARGV_NO_INTEGER;
    errno = 0;
    char *end = nullptr;
    unsigned long long value = strtoull(cursor.peek(), &end, 0);
    // A mask such as 0xFFFFFFFF is -1 in an int; a decimal number that large is a mistake.
    if (*end || errno || value > (cursor.peek()[0] == '0' ? UINT_MAX : INT_MAX))
        return ARGV_NO_INTEGER;
    out = static_cast<int>(static_cast<unsigned>(value));
    ++cursor.next;
    return ARGV_OK;
}

argv_result argv_get_double(arg_cursor &cursor, double &out)
{
    if (!starts_with_digit(cursor))
        return ARGV_NO_DOUBLE;
    out = clv_atof(cursor.peek());
    ++cursor.next;
    return ARGV_OK;
}

argv_result argv_get_width_height(arg_cursor &cursor, int &width, int &height)
{
    std::string text = cursor.peek();
    clv_str_replace_char(text, 'X', 'x');
    auto size = clv_str_get_width_height(text.c_str());
    if (!size)
        return ARGV_NO_WIDTH_HEIGHT;
    width = size->width;
    height = size->height;
    ++cursor.next;
    return ARGV_OK;
}

argv_result argv_get_flags_by_str(arg_cursor &cursor, std::span<const name_id> table, unsigned &out)
{
    unsigned flags = 0;
    size_t taken = 0;
    for (; cursor.left(); ++cursor.next, ++taken) {
        int id = trans_str_id(table, cursor.peek(), 0);
        if (id == 0)
            break;
        flags |= static_cast<unsigned>(id);
    }
    if (!taken)
        return ARGV_NO_FLAGS;
    out = flags;
    return ARGV_OK;
}

std::vector<std::string> gen_argv(std::string_view text) { return *split(text, false); }

std::optional<std::string> argv_read_file(const char *path)
{
    const descriptor file(open(path, O_RDONLY | O_CLOEXEC));
    std::string text, block(1 << 16, '\0');
    ssize_t size = -1;
    while (file.fd >= 0 && (size = read(file.fd, block.data(), block.size())) > 0)
        text.append(block, 0, static_cast<size_t>(size));
    return size == 0 ? std::optional(text) : std::nullopt;
}

std::optional<std::vector<std::string>> gen_argv_from_file(const char *path)
{
    auto text = argv_read_file(path);
    if (!text)
        return {};
    auto arguments = split(*text, true);
    if (!arguments) {
        fprintf(stderr, "ERROR: >%s< ends within quotes: its rest is missing\n", path);
        errno = EBADMSG;
    }
    return arguments;
}

std::string gen_argv_escape(std::string_view argument)
{
    constexpr auto none = std::string_view::npos;
    if (!argument.empty() && argument.front() != '"' && argument.find_first_of(BLANKS_AND_COMMENT) == none)
        return std::string(argument);
    if (argument.find_first_of("\"\r\n") == none && !argument.ends_with('\\') &&
        !argument.starts_with(ENCODED))
        return '"' + std::string(argument) + '"';
    std::string out = '"' + std::string(ENCODED);
    for (char c : argument) {
        if (std::string_view("%\"\\\r\n").find(c) != none)
            out += clv_strdup_printf("%%%02X", static_cast<unsigned char>(c));
        else
            out += c;
    }
    return out + '"';
}

int run_with_arguments(int argc, char **argv, int (*program)(int argc, char **argv))
{
    if (argc < 3 || strcmp(argv[1], "--cmd-line-file") != 0)
        return program(argc, argv);
    fprintf(stderr, "%s: InputFile >%s<\n", program_invocation_short_name, argv[2]);
    auto arguments = gen_argv_from_file(argv[2]);
    if (!arguments) {
        fprintf(stderr, "%s: ERROR: open InputFile >%s<: %s\n", program_invocation_short_name, argv[2],
                strerror(errno));
        return 1;
    }
    std::vector<char *> words;
    for (std::string &argument : *arguments)
        words.push_back(argument.data());
    words.push_back(nullptr);
    return program(static_cast<int>(arguments->size()), words.data());
}
