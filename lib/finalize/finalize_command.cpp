/*
 * Parses the two parts of a job file, its head and the arguments of its commands, from a lexer
 * that the caller owns. A format string drives the arguments: each letter stands for one kind, and
 * the results gather in a finalize_command. The long parameter list of callext goes to a reader of
 * its own, which fills the command's finalize_call. A failure comes back as a text of what was
 * expected, or for the head as a code with a message, and the lexer stays where it stopped.
 */
#include "finalize/finalize_command.h"

#include "finalize/finalize_err.h"
#include "foundation/clv_args.h"
#include "foundation/clv_str.h"

namespace
{

// ---- the parameters of callext ----

std::optional<std::string> text_or_word(clv_lex &lex)
{
    const int id = clv_token_look_ahead(lex).id;
    // Only looked at so far, so a token that is neither a string nor a word stays unread.
    if (id != LEX_STRING && id < LEX_ID)
        return {};
    return clv_next_token(lex).text;
}

void add_word(std::string &text, std::string_view word)
{
    // Without this test an empty word would still add a blank; with it "a", "" and "b" become "a
    // b".
    if (!word.empty())
        text.append(text.empty() ? "" : " ").append(word);
}

// In the quotes that programs expect in their parameter files.
std::string quoted(const std::string &text)
{
    return text.find_first_of("\"\r\n") == text.npos ? '"' + text + '"' : gen_argv_escape(text);
}

// Keeps the program apart from its arguments until the list ends, since CMD_PRG may stand behind
// CMD_PAR.
struct parameter_reader {
    clv_lex &lex;
    finalize_call &call;
    std::string program = {};
    std::vector<std::string> arguments = {};

    bool number(int &out)
    {
        auto value = lex_get_int(lex);
        // A failed read leaves 0 here, not the earlier value.
        out = static_cast<int>(value.value_or(0));
        return value.has_value();
    }
    bool flag(bool &out)
    {
        int value = 0;
        const bool read = number(value);
        out = value != 0;
        return read;
    }
    bool text(std::string &out)
    {
        auto value = lex_get_str(lex);
        out = value.value_or("");
        return value.has_value();
    }

    // The value of one key. False: it is none that may stand here, or its value does not fit.
    bool value_of(int key)
    {
        std::string ignored;
        int ignored_number;
        switch (key) {
        case CMD_PAR_VERSION: return number(call.version);
        // Has to be a number, though nothing keeps it.
        case CMD_RETVALOK: return number(ignored_number);
        case CMD_NO_DST_CHECK: return flag(call.no_dst_check);
        case CMD_RETRY: return number(call.retry);
        case CMD_LOG: return flag(call.log);
        case CMD_DELETE_DST: return flag(call.delete_dst);
        case CMD_CHECK_LEN: return flag(call.check_len);
        case CMD_DSTFILE: return text(call.outputs.emplace_back());
        case CMD_SRCFILE: return text(call.source);
        case CMD_WITHEXT: return text(call.source_copy);
        case CMD_PRG: return text(program);
        case CMD_LOGFILE: return text(call.log_file);
        case CMD_TESTREGEX: return text(call.test_regex);
        case CMD_DEBUG: return text(call.debug);
        case CMD_TESTFILE:
        case CMD_STATUSFILE: return text(ignored);
        }
        const auto value = text_or_word(lex);
        if (!value)
            return false;
        switch (key) {
        case CMD_ENCODING: return true; // programs get their arguments as they are
        case CMD_PAR:
        case CMD_PARAMETER:
            // One value may hold several arguments: "-r 300" adds two, while CMD_PARH below adds
            // its value as one.
            for (std::string &word : gen_argv(*value))
                arguments.push_back(std::move(word));
            return true;
        case CMD_PARH:
            if (!value->empty())
                arguments.push_back(*value);
            return true;
        case CMD_PARFILE: add_word(call.parameter_file, *value); return true;
        case CMD_CONTENT:
        case CMD_PARFILECONTENT:
            // With version 2 the values a and b c become "a" "b c". CMD_PAR_VERSION has to come
            // before the contents, as values read earlier went in without quotes. An empty value
            // is not quoted, or it would add an empty pair of quotes.
            add_word(call.content, call.version == 2 && !value->empty() ? quoted(*value) : *value);
            return true;
        default: return false;
        }
    }

    const char *read()
    {
        while (!lex_take(lex, ';')) {
            // Looked at before it is taken, so that eof is left for whoever reads the next
            // command.
            const int key = clv_token_look_ahead(lex).id;
            if (key == CMD_EOF || key == LEX_END)
                break; // the call counts, and the job ends behind it
            clv_next_token(lex);
            // CMD_STATUSCHECK stands alone, without '=' and a value.
            if (key != CMD_STATUSCHECK && (!lex_take(lex, '=') || !value_of(key)))
                return "key=value";
        }
        // Without a program the collected arguments are dropped.
        if (!program.empty()) {
            call.arguments = {clv_str_trim_hk(program)};
            call.arguments.insert(call.arguments.end(), arguments.begin(), arguments.end());
        }
        // The program changes the file that it reads. This comes after the loop, as it overrides
        // CMD_DELETE_DST wherever that stood, and it makes changes_in_place true.
        if (!call.outputs.empty() && call.outputs.back() == call.source)
            call.delete_dst = false;
        return nullptr;
    }
};

// ---- arguments ----

int take_one_of(clv_lex &lex, std::initializer_list<int> words)
{
    for (int word : words)
        if (lex_take(lex, word))
            return word;
    // No word has the value 0, so it can say that none was there; the token stays unread.
    return 0;
}

const char *read_argument(clv_lex &lex, char kind, finalize_command &command)
{
    switch (kind) {
    case 'S':
    case 'C': {
        auto text = kind == 'S' ? lex_get_str(lex) : lex_get_concat_str(lex);
        command.texts.push_back(text.value_or(""));
        return text ? nullptr : "string";
    }
    case 'N': {
        auto number = lex_get_int(lex);
        command.numbers.push_back(static_cast<int>(number.value_or(0)));
        return number ? nullptr : "int";
    }
    // Optional: without either word choice is 0 and nothing is taken.
    case 'E': command.choice = take_one_of(lex, {CMD_APPEND, CMD_OVERWRITE}); return nullptr;
    case 'U': take_one_of(lex, {CMD_UTF8, CMD_UNICODE}); return nullptr;
    case 'T':
        command.choice =
            take_one_of(lex, {CMD_PREFIX, CMD_ENTRY_PREFIX, CMD_ENTRY, CMD_ENTRY_POSTFIX, CMD_POSTFIX});
        return command.choice ? nullptr : "prefix|entry_prefix|entry|entry_postfix|postfix";
    case 'X': {
        if (!lex_take(lex, CMD_WITHEXT))
            return nullptr;
        // Declarators are evaluated from left to right, so source gets the first string and copy
        // the second.
        auto source = lex_get_str(lex), copy = lex_get_str(lex);
        command.call.source = source.value_or("");
        command.call.source_copy = copy.value_or("");
        return source && copy ? nullptr : "string";
    }
    case 'P': return parameter_reader{lex, command.call}.read();
    case 'B':
        // Labels are checked but not kept. At least one is needed, and '{' has to follow the last.
        do
            if (!lex_get_str(lex))
                return "string";
        while (lex_take(lex, ','));
        return lex_take(lex, '{') ? nullptr : "'{'";
    default: return nullptr;
    }
}

// ---- the head ----

std::string message_at(const clv_token &token, const char *text)
{
    return clv_strdup_printf("line %d %s, found >%s<", token.at.line, text, token.text.c_str());
}

// Passes over what may stand before the word.
bool find_word(clv_lex &lex, int word, std::string &message)
{
    for (;;) {
        const clv_token &token = clv_next_token(lex);
        if (token.id == word)
            return true;
        if (token.id == LEX_END || token.id == CMD_EOF) {
            message = message_at(token, "expected head");
            return false;
        }
    }
}

} // namespace

std::vector<std::string> finalize_command::files() const
{
    std::vector<std::string> all = call.outputs;
    if (!target.empty())
        all.push_back(target);
    return all;
}

bool finalize_command::changes_in_place() const
{
    // delete_dst starts as true, so the first test does not catch commands that are no calls.
    return !call.delete_dst || choice == CMD_APPEND || word == CMD_FINALIZE_BATCH ||
           word == CMD_FINALIZE_BATCH_CMD;
}

bool finalize_command::moves() const
{
    return word == CMD_MOVE || word == CMD_MOVE_IMAGE || word == CMD_MOVE_FILE || word == CMD_MOVE_FILE_DST;
}

std::unique_ptr<clv_lex> finalize_lex_new()
{
    return clv_lex_new(finalize_words(), LEX_NEWLINE_BLANK | LEX_ESCAPES);
}

const char *finalize_read_arguments(clv_lex &lex, const char *format, finalize_command &command)
{
    // The order of the letters fixes the indices: "SSN" fills texts[0], texts[1] and numbers[0].
    // The first mismatch ends the loop, and what was read before it stays in the command.
    for (; *format; ++format)
        if (const char *expected = read_argument(lex, *format, command))
            return expected;
    return nullptr;
}

int finalize_read_head(clv_lex &lex, finalize_head &head, std::string &message)
{
    if (!find_word(lex, CMD_VERSION, message))
        return FINALIZE_ERR_PARSE;
    const auto version = lex_get_int(lex);
    if (!version || *version != FINALIZE_JOB_FILE_VERSION) {
        message = "Version doesn't match";
        // A file that says 2 gives FINALIZE_ERR_VERSION, one without a number FINALIZE_ERR_PARSE.
        return version ? FINALIZE_ERR_VERSION : FINALIZE_ERR_PARSE;
    }
    if (!find_word(lex, CMD_HEAD, message) || !lex_take(lex, '{')) {
        message = message_at(clv_token_look_ahead(lex), "expected '{'");
        return FINALIZE_ERR_PARSE;
    }
    // CMD_TRACE_LOG_FILE and CMD_INDEX_FILE fill the same field; the one that comes later in the
    // file wins.
    struct {
        int key;
        std::string *text;
    } const TEXTS[] = {
        {CMD_JOB_NAME, &head.job_name},         {CMD_CAPTURE_PATH, &head.capture_path},
        {CMD_IMAGE_PATH, &head.image_path},     {CMD_TRACE_LOG_FILE, &head.trace_log_file},
        {CMD_INDEX_FILE, &head.trace_log_file}, {CMD_TEXT_PATH, &head.text_path},
        {CMD_TMP_DIR, &head.tmp_dir},           {CMD_MULTI_PAGE_STATUS_FILE, &head.multi_page_status_file},
        {CMD_KVN_TMP_DIR, &head.kvn_tmp_dir},   {CMD_BATCH_FILE, &head.batch_file},
    };
    // A head that is cut short does not loop on: the end of the input is no known key and gives
    // FINALIZE_ERR_PARSE.
    while (!lex_take(lex, '}')) {
        // A copy, as the value is read from the lexer before message_at needs the key.
        const clv_token key = clv_next_token(lex);
        bool known = true;
        if (key.id == CMD_DELETE_ONLY) {
            head.delete_only = true;
        } else if (key.id == CMD_IMAGES || key.id == CMD_ACTIVE_FINALIZE_PROGRAMS) {
            const auto number = lex_get_int(lex);
            known = number.has_value();
            if (key.id == CMD_IMAGES)
                head.images = static_cast<int>(number.value_or(0));
            else
                head.active_finalize_programs = static_cast<int>(number.value_or(0));
        } else {
            known = false;
            for (const auto &[word, text] : TEXTS)
                if (word == key.id)
                    if (auto value = lex_get_str(lex)) {
                        *text = *value;
                        // Set only when a text follows, so a known key without its value fails
                        // like an unknown one.
                        known = true;
                    }
        }
        if (!known) {
            message = message_at(key, "unexpected token or value in the head");
            return FINALIZE_ERR_PARSE;
        }
    }
    // An empty text counts as missing, the same as no key.
    if (!head.capture_path.empty() && !head.image_path.empty())
        return 0;
    message = "the head has no capture_path or no image_path";
    return FINALIZE_ERR_PARSE;
}
