#include "parameters/drx_script.h"

#include "foundation/clv_lex.h"
#include "foundation/min_lex.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <glib.h>

namespace
{

// What a line of the log records. The mark counts at its start, or behind the time and the thread: anywhere
// else it is part of what somebody said.
std::optional<std::string> recorded(std::string_view line)
{
    constexpr std::string_view MARK = "DRX_SCRIPT:", STAMP = "00:00:00:000-0000000000000000 ";
    const auto is_like = [](char c, char stamp) { return stamp == '0' ? g_ascii_isxdigit(c) : c == stamp; };
    if (std::ranges::equal(line.substr(0, STAMP.size()), STAMP, is_like))
        line.remove_prefix(STAMP.size());
    if (!line.starts_with(MARK))
        return {};
    return std::string(line.substr(MARK.size()));
}

// "  set  "dpi:300"": as every script has been written.
std::string write_command(std::string_view words)
{
    auto lex = clv_lex_new({}, LEX_ESCAPES | LEX_NO_COMMENTS);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(words));
    std::string out;
    for (clv_token token; (token = clv_next_token(*lex)).id != LEX_END;) {
        out += token.id == LEX_STRING ? " " : "  ";
        if (token.id == LEX_STRING)
            lex_write_strh(out, token.text);
        else
            out += token.text;
    }
    return out + "\n";
}

} // namespace

int drx_script_gen(const char *log_file, const char *script_file)
{
    constexpr std::string_view REPEATED = "cmd_repeated";
    const char *path = log_file ? log_file : "scan.log";
    std::unique_ptr<FILE, int (*)(FILE *)> log(fopen(path, "re"), fclose);
    if (!log) {
        fprintf(stderr, "drx_script_gen: ERROR open log >%s<: %s\n", path, strerror(errno));
        return 1;
    }
    std::string script, last;
    bool is_repeated = false; // the next command is the last one once more: the run does that by itself
    while (std::optional<std::string> line = clv_min_lex_fget_line(log.get())) {
        const std::optional<std::string> words = recorded(*line);
        if (!words)
            continue;
        bool is_mark = words->find(REPEATED) != words->npos;
        if (!is_mark && !(is_repeated && *words == last))
            script += write_command(*words);
        if (!is_mark)
            last = *words;
        is_repeated = is_mark;
    }
    if (!script_file)
        fputs(script.c_str(), stdout);
    else if (replace_file(script_file, script) != REPLACE_OK) {
        fprintf(stderr, "drx_script_gen: ERROR open dst >%s<: %s\n", script_file, strerror(errno));
        return 1;
    }
    return 0;
}
