/*
 * Finds the part of a job's log to show by lexing it once and keeping the line starts of two kinds
 * of entry. The last position entry gives the start, the last error exit the end.
 */
#include "finalize/finalize_log.h"

#include "finalize/finalize_err.h"
#include "foundation/clv_lex.h"
#include "foundation/name_table.h"

namespace
{

// These ids begin high, so that one comparison passes over whatever else the log holds.
enum log_key { LOG_SRCID = 20000, LOG_POSITION, LOG_EXIT_POSITION, LOG_ERROR_EXIT_POSITION };

constexpr name_id KEYS[] = {
    {"finalize_exec_srcid", LOG_SRCID},
    {"finalize_exec_position", LOG_POSITION},
    {"finalize_exec_exit_position", LOG_EXIT_POSITION},
    {"finalize_exec_error_exit_position", LOG_ERROR_EXIT_POSITION},
};

} // namespace

finalize_log_range finalize_parse_show_logfile(const char *path)
{
    finalize_log_range range;
    auto lex = clv_lex_new(KEYS, LEX_NEWLINE_BLANK | LEX_ESCAPES | LEX_NO_COMMENTS);
    auto buf = clv_lex_buf_file_new(path);
    if (!buf)
        return range;
    clv_lex_set_buf(*lex, std::move(buf));
    for (clv_token token; (token = clv_next_token(*lex)).id != LEX_END;) {
        if (token.id < LOG_SRCID) // the commands, and what their programs say
            continue;
        if (token.id == LOG_SRCID ? !lex_get_str(*lex) : !lex_get_int(*lex))
            return {FINALIZE_ERR_PARSE, 0, 0};
        if (token.id == LOG_POSITION)
            range.start = token.at.line_start;
        if (token.id == LOG_ERROR_EXIT_POSITION)
            range.end = token.at.line_start;
    }
    // An end of 0 means that no error line came, so a start found on the way is dropped too.
    return range.end ? range : finalize_log_range();
}
