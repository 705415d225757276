/*
 * Turns the text of a hotkey file into a hotkey_file and back. Reading goes token by token: a
 * hotkey line puts its names into a pending key, and the hex numbers and the command after it
 * complete that key and add it to the list. Writing lays the same parts down in the order in which
 * the reader needs them. Both use the APPS table, where the number of the app is the index of the
 * row.
 */
#include "hotkeys/hotkey_file.h"

#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "hotkeys/hotkey_keys.h"
#include "platform/replace_file.h"
#include "script/signal_properties.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>

namespace
{

enum keyword {
    // The reader compares these ids and the lexer's own, such as LEX_HEX and LEX_END, in one
    // variable, so the two ranges must not meet.
    HOTKEY = 20000,
    VERSION,
    APP,
    APP_SCANTOOL,
    APP_QUICKSCAN,
    APP_KVN,
    REMOTE,
    LANG,
    LANG_STRING
};
constexpr name_id KEYWORDS[] = {
    {"hotkey", HOTKEY},
    {"version", VERSION},
    {"app", APP},
    {"app_scantool", APP_SCANTOOL},
    {"app_quickscan", APP_QUICKSCAN},
    {"app_kvn", APP_KVN},
    {"remote_ctrl", REMOTE},
    {"lang_get", LANG},
    {"lang_get_string", LANG_STRING},
};

struct app_row {
    const char *word, *id_prefix;
    int token;
};
constexpr app_row APPS[] = {
    // by hotkey_app
    {nullptr, "", 0},
    {"app_kvn", "kvn-hotkey-", APP_KVN},
    {"app_scantool", "tool-hotkey-", APP_SCANTOOL},
    {"app_quickscan", "pad-hotkey-", APP_QUICKSCAN},
};

unsigned take_hex(clv_lex &lex)
{
    return static_cast<unsigned>(strtoul(clv_next_token(lex).text.c_str(), nullptr, 16));
}

void read_app(clv_lex &lex, hotkey_file &file)
{
    const int token = clv_next_token(lex).id;
    // Starts behind the row for no app, whose token 0 stands for no keyword. An unknown word
    // leaves file.app as it was.
    for (int app = HOTKEY_APP_KVN; app <= HOTKEY_APP_QUICKSCAN; ++app)
        if (APPS[app].token == token)
            file.app = app;
}

// The button's text and id stand before the key.
void read_names(clv_lex &lex, hotkey_key &key)
{
    const int next = clv_token_look_ahead(lex).id;
    if (next == LANG || next == LANG_STRING) {
        clv_next_token(lex);
        key.button_text = clv_lex_lang_get_string(lex).value_or("");
    } else {
        key.button_text = lex_get_str(lex).value_or("");
    }
    if (lex_take(lex, REMOTE))
        key.remote_id = lex_get_str(lex).value_or("");
}

} // namespace

std::optional<hotkey_file> hotkey_read_file(const char *path)
{
    const auto buf = clv_exists(path) ? clv_lex_buf_file_new(path) : nullptr; // most jobs have no keys
    if (!buf)
        return {};
    const auto lex = clv_lex_new(KEYWORDS, LEX_ESCAPES | LEX_NEWLINE_BLANK);
    clv_lex_set_buf(*lex, buf);
    hotkey_file file;
    hotkey_key key;
    // Each round takes at least one token, so words that mean nothing here are passed over until
    // LEX_END.
    while (true) {
        const int next = clv_token_look_ahead(*lex).id;
        if (next == LEX_HEX) {
            key.key_value = take_hex(*lex);
            if (clv_token_look_ahead(*lex).id == LEX_HEX)
                key.state = take_hex(*lex);
            key.command = lex_get_concat_str(*lex).value_or("");
            // Uses the app read so far, so the app line has to stand before the keys.
            if (key.remote_id.empty() && file.app != HOTKEY_APP_NONE)
                key.remote_id = hotkey_gen_remote_ctrl_id(file.app, key.state, key.key_value);
            if (!key.command.empty())
                file.keys.push_back(std::move(key));
            // A moved key has unspecified contents, and the next key must not inherit a name, id
            // or state from this one.
            key = {};
            continue;
        }
        clv_next_token(*lex);
        if (next == LEX_END)
            return file;
        if (next == APP)
            read_app(*lex, file);
        if (next == HOTKEY) {
            key = {};
            read_names(*lex, key);
        }
    }
}

int hotkey_write_file(const hotkey_file &file, const char *path)
{
    std::string text = "version 1\n";
    if (const char *word = APPS[file.app].word)
        text += std::string("app ") + word + "\n";
    for (const hotkey_key &key : file.keys) {
        if (key.command.empty())
            continue;
        text += "hotkey ";
        if (key.button_text.empty())
            text += "\"\"";
        else
            lex_write_strh(text, key.button_text);
        text += "\n";
        if (!key.remote_id.empty()) {
            text += "        remote_ctrl ";
            lex_write_strh(text, key.remote_id);
            text += "\n";
        }
        char numbers[48];
        // Ctrl+F5, key 0xffc2 with state 4, becomes "0xffc2 0x00000004". The reader takes the
        // first number as the key and the second as the state.
        snprintf(numbers, sizeof numbers, "        0x%04x 0x%08x\n", key.key_value, key.state);
        text += numbers;
        lex_write_split_str_by_sep(text, 8, key.command, ';', false);
        text += "\n";
    }
    const int result = replace_file(path, text);
    if (result != REPLACE_OK)
        LogPrint(LOG_TIME, "hotkey_write_file: ERROR open file %s: %s\n", path, strerror(errno));
    return result;
}

// App 3 with state 5 and key 0x61 gives "pad-hotkey-Ctrl+Shift+a". The app must be a hotkey_app,
// as it is the index into APPS; HOTKEY_APP_NONE adds no prefix.
std::string hotkey_gen_remote_ctrl_id(int app, unsigned state, unsigned key_value)
{
    return APPS[app].id_prefix + hotkey_gen_text(state, key_value);
}
