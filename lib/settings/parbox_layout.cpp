/*
 * Turns the layout text into a list of statements, which others carry out. The lexer gives each
 * keyword its command as the token id, and read_argument then takes what that command needs. The
 * readers look ahead before they take a token, so one that does not fit stays for the main loop.
 */
#include "settings/parbox_layout.h"

#include "foundation/clv_lex.h"
#include "foundation/name_table.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <limits>

namespace
{

constexpr name_id KEYWORDS[] = {
    {"setting", PARBOX_CMD_SETTING},
    {"separator", PARBOX_CMD_SEPARATOR},
    {"notebook", PARBOX_CMD_NOTEBOOK},
    {"page", PARBOX_CMD_PAGE},
    {"page_other", PARBOX_CMD_PAGE_OTHER},
    {"page_all", PARBOX_CMD_PAGE_ALL},
    {"label_size", PARBOX_CMD_LABEL_SIZE},
    {"settings_size", PARBOX_CMD_SETTINGS_SIZE},
    {"fixed_size", PARBOX_CMD_FIXED_SIZE},
    {"frame", PARBOX_CMD_FRAME},
    {"all_settings", PARBOX_CMD_ALL_SETTINGS},
    {"display_only_list", PARBOX_CMD_DISPLAY_ONLY_LIST},
    {"display_list", PARBOX_CMD_DISPLAY_ONLY_LIST},
    {"lang_get", PARBOX_CMD_LANG_GET},
    {"halt", PARBOX_CMD_HALT},
    {"debug", PARBOX_CMD_DEBUG},
    {"nop", PARBOX_CMD_NOP},
};

std::optional<std::string> read_word(clv_lex &lex)
{
    const int id = clv_token_look_ahead(lex).id;
    // A keyword has an id of its own and is no word here: in `page "Scan" setting dpi` the title
    // ends before `setting`.
    return id == LEX_ID || id == LEX_STRING ? std::optional(clv_next_token(lex).text) : std::nullopt;
}

std::optional<std::string> read_title(clv_lex &lex)
{
    const std::optional<std::string> title =
        lex_take(lex, PARBOX_CMD_LANG_GET) ? clv_lex_lang_get_string(lex) : read_word(lex);
    if (title)
        read_word(lex); // old layouts have a second one, which has no use
    return title;
}

std::optional<int> read_number(clv_lex &lex)
{
    const int id = clv_token_look_ahead(lex).id;
    if (id != LEX_NUMBER && id != LEX_STRING)
        return {};
    // Text without leading digits gives 0. Too large a number is cut to the range of int:
    // 5000000000 becomes 2147483647.
    const long long number = strtoll(clv_next_token(lex).text.c_str(), nullptr, 10);
    return static_cast<int>(
        std::clamp<long long>(number, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

// False: its argument does not stand there.
bool read_argument(clv_lex &lex, parbox_statement &statement)
{
    // If nothing was read, the field keeps its default and the statement is reported as
    // incomplete.
    const auto take = [](auto &into, const auto &read) {
        if (read)
            into = *read;
        return read.has_value();
    };
    switch (statement.command) {
    case PARBOX_CMD_SETTING: return take(statement.text, read_word(lex));
    case PARBOX_CMD_PAGE:
    case PARBOX_CMD_PAGE_OTHER:
    case PARBOX_CMD_PAGE_ALL: return take(statement.text, read_title(lex));
    case PARBOX_CMD_LABEL_SIZE:
    case PARBOX_CMD_SETTINGS_SIZE:
    case PARBOX_CMD_FIXED_SIZE:
    case PARBOX_CMD_DEBUG: return take(statement.number, read_number(lex));
    default: return true;
    }
}

} // namespace

std::vector<parbox_statement> parbox_parse_layout(const char *text)
{
    std::vector<parbox_statement> program;
    if (!text)
        return program;
    const auto lex = clv_lex_new(KEYWORDS, LEX_ONE_NUMBER | LEX_ESCAPES | LEX_NEWLINE_BLANK);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text, "parbox_parse_layout"));
    for (clv_token token; (token = clv_next_token(*lex)).id != LEX_END;) {
        parbox_statement statement = {token.id};
        // Ids below the first command are the lexer's own, such as words, numbers and strings.
        // They get here when no statement took them.
        if (token.id < PARBOX_CMD_SETTING)
            continue;
        // After a failure the loop goes on with the token that did not fit. `setting 12 separator`
        // reports the setting, passes over 12 and keeps the separator.
        if (read_argument(*lex, statement)) {
            program.push_back(std::move(statement));
        } else {
            printf("parbox_parse_layout: ERROR: %s >%s<\n", token.text.c_str(),
                   clv_token_look_ahead(*lex).text.c_str());
            fflush(stdout);
        }
    }
    return program;
}
