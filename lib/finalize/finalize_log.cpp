#include "finalize/finalize_log.h"

#include "finalize/finalize_err.h"
#include "foundation/clv_lex.h"
#include "foundation/name_table.h"

namespace
{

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
    for (;;) {
        const clv_token token = clv_next_token(*lex);
        bool complete = true;
        switch (token.id) {
        case LEX_END:
            if (range.end == 0)
                range.start = 0;
            return range;
        case LOG_SRCID: complete = lex_get_str(*lex).has_value(); break;
        case LOG_POSITION:
            complete = lex_get_int(*lex).has_value();
            range.start = token.at.line_start;
            break;
        case LOG_EXIT_POSITION: complete = lex_get_int(*lex).has_value(); break;
        case LOG_ERROR_EXIT_POSITION:
            complete = lex_get_int(*lex).has_value();
            range.end = token.at.line_start;
            break;
        default: break;
        }
        if (!complete)
            return {FINALIZE_ERR_PARSE, 0, 0};
    }
}
