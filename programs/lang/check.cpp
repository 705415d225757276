/*
 * Finds the translatable texts in source files and enters them in a group table, marking those in
 * use. check takes a file or walks a folder and gives each file a source_parser of its own, which
 * reads tokens and follows the marker names to record, where an item is found or inserted. String
 * literals are joined and parsed once more as sources in their own right, with source_text leading
 * their offsets back to lines of the file. Symbols from #define are shared with those inner texts
 * but not with the next file.
 */
#include "check.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lex_buf.h"
#include "foundation/log.h"
#include "foundation/name_table.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <map>
#include <utility>

namespace
{

// These ids meet plain characters such as '#' and the LEX_ values in one switch, so they start
// high enough to stay apart from the characters.
enum marker {
    GET_STRING = 20000,
    TOOLTIP,
    GET_STR,
    GET,
    GET_PARBOX,
    SYM,
    CHECK_STOP,
    CHECK_START,
    APP,
    DEFINE,
};

constexpr name_id MARKERS[] = {
    {"CLV_LANGUAGE_CHECK_STOP", CHECK_STOP},
    {"CLV_LANGUAGE_CHECK_START", CHECK_START},
    {"CLV_LANGUAGE_APP", APP},
    {"lang_get_string", GET_STRING},
    {"lang_get_string_fmt", GET_STRING},
    {"lang_get_str", GET_STR},
    {"lang_get_parbox", GET_PARBOX},
    {"lang_get", GET},
    {"lang_get_fmt", GET},
    {"lang_sym", SYM},
    {"lang_dummy", GET},
    {"lang_tooltip", TOOLTIP},
    {"define", DEFINE},
};

constexpr int TYP_TEXT = 1, TYP_TOOLTIP = 2;
constexpr int MOST_NESTED = 32; // strings in strings

// R"x(...)x", after its opening quote: no escapes, and as many lines as it likes.
int read_raw_string(clv_lex_buf &in, std::string &text)
{
    // Collects the closing sequence first: for R"x(ab)x" it grows from ) to )x and then gets the
    // quote. The text is read up to and including that sequence, which is cut off at the end,
    // leaving ab.
    std::string end = ")";
    for (int c = in.next(); c != '('; c = in.next()) {
        // The size counts the ')' as well, so 17 means sixteen delimiter characters, the most that
        // C++ allows; one more gives up.
        if (c < 0 || c == '\n' || end.size() > 16) // no raw string at all
            return LEX_STRING_NOT_CLOSED;
        end += static_cast<char>(c);
    }
    end += '"';
    for (text.clear(); !text.ends_with(end);) {
        const int c = in.next();
        // An unclosed raw string has used up the input, so the caller is told that the text is at
        // its end.
        if (c < 0)
            return LEX_END;
        text += static_cast<char>(c);
    }
    text.resize(text.size() - end.size());
    return LEX_STRING;
}

// Stands in for the lexer's own scanner. The quote is only peeked at until the word before it
// proves to be a raw prefix, so a name such as FOO_R before a quote stays a plain identifier. The
// reference word is not used after read_raw_string, which overwrites the same string.
int get_source_token(clv_lex &lex)
{
    const int id = clv_get_token(lex);
    const std::string &word = lex.working.text;
    if (id != LEX_ID || !word.ends_with('R') || lex.buf->peek() != '"' ||
        (word != "R" && word != "LR" && word != "uR" && word != "UR" && word != "u8R"))
        return id;
    lex.buf->next();
    return read_raw_string(*lex.buf, lex.working.text);
}

// Literals that follow one another are one text. Where its bytes stand in the file:
struct text_piece {
    size_t start;
    int line;
    bool is_raw; // its line breaks are those of the file
};

struct source_text {
    std::string text;
    std::vector<text_piece> pieces;

    int line_at(size_t offset) const
    {
        const auto behind = std::ranges::upper_bound(pieces, offset, {}, &text_piece::start);
        if (behind == pieces.begin())
            return 1;
        const text_piece &piece = *std::prev(behind);
        const auto from = text.begin() + static_cast<ptrdiff_t>(piece.start);
        const auto to = text.begin() + static_cast<ptrdiff_t>(std::min(offset, text.size()));
        return piece.line + (piece.is_raw ? static_cast<int>(std::count(from, to, '\n')) : 0);
    }
};

class source_parser
{
public:
    source_parser(item_index &index, group_t &table, std::string path)
        : index_(index), table_(table), path_(std::move(path))
    {
    }

    // Calls itself through parse_token and parse_string while the outer loop is still running. So
    // the outer lexer and source are put aside and restored at the end; otherwise the outer loop
    // would go on reading a lexer that no longer exists.
    void check_parse(const source_text &source, int depth = 0)
    {
        clv_lex lex(MARKERS,
                    LEX_ONE_NUMBER | LEX_NO_CASE | LEX_ESCAPES | LEX_KEEP_ESCAPES | LEX_NEWLINE_BLANK);
        lex.scanner = get_source_token;
        clv_lex_set_buf(lex, clv_lex_buf_mem_new(source.text));
        const outer state{std::exchange(lex_, &lex), std::exchange(source_, &source)};
        while (next() != LEX_END)
            parse_token(depth);
        lex_ = state.lex;
        source_ = state.source;
    }

private:
    struct outer {
        clv_lex *lex;
        const source_text *source;
    };

    item_index &index_;
    group_t &table_;
    const std::string path_;
    std::map<std::string, std::string> symbols_; // of this file
    clv_lex *lex_ = nullptr;
    const source_text *source_ = nullptr;

    int next() { return clv_next_token(*lex_).id; }
    int ahead() { return clv_token_look_ahead(*lex_).id; }
    // The offset counts within the text of source_, so the token has to come from the lexer that
    // belongs to it.
    int line_of(const clv_token &token) const
    {
        return source_->line_at(static_cast<size_t>(token.at.offset));
    }

    void parse_token(int depth)
    {
        switch (lex_->current.id) {
        // The next() steps onto the '('. From lang_get_string("common", "Find") the entry then
        // takes group common and text Find, and stops before the ')'.
        case GET_STRING: next(); return parse_lang_entry(TYP_TEXT);
        case TOOLTIP: next(); return parse_lang_entry(TYP_TOOLTIP);
        case GET_STR:
            // Passes over the first argument, whatever it is, up to the first comma.
            while (ahead() != LEX_END && next() != ',') {
            }
            return parse_lang_entry(TYP_TEXT);
        case GET:
        case GET_PARBOX:
        case SYM: return parse_lang_entry2(lex_->current.id);
        case CHECK_STOP:
            printf("language_check stop file >%s< line >%d<\n", path_.c_str(), line_of(lex_->current));
            // Nothing between the two marks is recorded, so an item that occurs only there stays
            // unused. Without a start mark the rest of this text is skipped. A stop inside a
            // string literal ends with that literal's text, since the outer lexer does not see it.
            while (ahead() != LEX_END && next() != CHECK_START) {
            }
            printf("language_check start file >%s< line >%d<\n", path_.c_str(), line_of(lex_->current));
            return;
        case '#':
            // A define of another marker is left unread by parse_define, so the main loop meets
            // that marker as its next token and acts on it.
            if (lex_take(*lex_, DEFINE))
                parse_define();
            return;
        case LEX_STRING: return parse_string(depth);
        default: return;
        }
    }

    void parse_define()
    {
        if (lex_take(*lex_, APP)) {
            // Takes just one literal, as the following ones belong behind the colon: "a" "b"
            // becomes a:b.
            const auto first = lex_get_str(*lex_);
            if (!first)
                return error("missing first string");
            table_.app = *first + ':' + joined_text();
        } else if (ahead() == LEX_ID || ahead() == LEX_STRING) {
            next();
            // Copied, because reading the value moves the current token on.
            const std::string name = lex_->current.text;
            lex_take(*lex_, '\\'); // the value is on the next line
            // Defines without a string value are not kept. When a name comes twice, emplace keeps
            // the first value and the second is only reported.
            if (ahead() == LEX_STRING)
                if (auto value = lex_get_concat_str(*lex_); !symbols_.emplace(name, *value).second)
                    printf("symtab_add: duplicate key >%s<\n", name.c_str());
        }
    }

    // A program's strings may hold layout scripts, which have texts of their own.
    void parse_string(int depth)
    {
        source_text inner;
        while (true) {
            const clv_token &token = lex_->current;
            // A plain literal starts with a quote in the source and a raw one with its prefix,
            // which tells whether line breaks in it are lines of the file.
            const char first = source_->text[static_cast<size_t>(token.at.offset)];
            inner.pieces.push_back({inner.text.size(), line_of(token), first != '"'});
            inner.text += token.text;
            if (ahead() != LEX_STRING)
                break;
            next();
        }
        // Without a quote in it there is no group and no text.
        if (depth < MOST_NESTED && inner.text.find('"') != inner.text.npos)
            check_parse(inner, depth + 1);
    }

    // ("group", "text")
    void parse_lang_entry(int typ)
    {
        int line = 0;
        const auto group = group_string(line);
        if (!group)
            return;
        // The type is set at every use, so for a text used both ways the last one read decides.
        if (item_t *item = record(*group, joined_text(), line))
            item->typ = typ;
    }

    // ("description", "group", "text" ...), after a key or symbol in some; lang_get may do without the first.
    void parse_lang_entry2(int word)
    {
        next();
        if (word != GET) {
            if (next() != (word == SYM ? int(LEX_ID) : int(LEX_STRING)))
                return error(word == SYM ? "missing symbol id" : "missing key");
            if (!lex_take(*lex_, ','))
                return error("expected ','");
        }
        int line = 0;
        const auto description = group_string(line);
        if (!description)
            return;
        // Taken before joined_text moves past it, so that the reference names the line of the
        // group.
        const int second_line = line_of(clv_token_look_ahead(*lex_));
        const std::string second = joined_text();
        // With two strings the first was the group after all: lang_get("common", "Find") records
        // Find in common. With three, as in lang_get("about", "common", "Find"), about becomes the
        // description.
        if (word == GET && ahead() != ',') {
            record(*description, second, line);
            return;
        }
        if (!lex_take(*lex_, ','))
            return error("expected ','");
        if (item_t *item = record(second, joined_text(true), second_line))
            item->description = *description;
    }

    // Reads the literals and the comma behind them. An empty result has been reported already, so
    // callers just return.
    std::optional<std::string> group_string(int &line)
    {
        line = line_of(clv_token_look_ahead(*lex_));
        auto group = lex_get_concat_str(*lex_);
        if (!group)
            error("missing group string");
        else if (!lex_take(*lex_, ','))
            error("expected ','"), group.reset();
        return group;
    }

    // Literals and the names that stand for some. `to_end`: up to the closing ')', whatever else stands
    // there.
    std::string joined_text(bool to_end = false)
    {
        std::string text;
        while (true) {
            // Looks without taking, so the token that ends the text is left for the caller. In
            // lang_get_string_fmt("g", "%d files", n) the text ends at the second comma.
            const int id = ahead();
            if (id == ')' || id == LEX_END || (!to_end && id != LEX_STRING && id != LEX_ID))
                break;
            next();
            const auto symbol = symbols_.find(lex_->current.text);
            if (id == LEX_STRING) {
                text += lex_->current.text;
            } else if (id == LEX_ID && symbol != symbols_.end()) {
                text += symbol->second;
            } else if (to_end) {
                // Reports the stray token and goes on, so the literals after it still join the
                // text.
                error("string or id expected");
            } else {
                // Drops the whole text, since the half read so far would otherwise enter the table
                // as an item of its own.
                error("symbol not found", "WARNING");
                return "";
            }
        }
        if (text.empty())
            error("string or id expected");
        return text;
    }

    item_t *record(const std::string &group, const std::string &text, int line)
    {
        if (text.empty())
            return nullptr;
        item_t *item = index_.get_item_ptr(group, text);
        const bool is_new = !item;
        if (is_new) {
            item = &index_.insert_group_item(group, text);
            // Set on insertion only, so a text that is already known keeps its date.
            item->ctime = time(nullptr);
        }
        item->used = true;
        // One reference for each use, such as 00042:dir/a.c; the padding makes references sort by
        // line number as plain text.
        item->refs.push_back(clv_strdup_printf("%05d:%s", line, path_.c_str()));
        printf("%s%s: ->%s<->%s<-\n", is_new ? "not found, insert item " : "    found ",
               item->refs.back().c_str(), group.c_str(), text.c_str());
        return item;
    }

    void error(const char *what, const char *kind = "ERROR")
    {
        // The line is that of the last token taken, so a missing token is reported where the one
        // before it stands.
        printf("%s: syntax %s line %d %s\n", kind, path_.c_str(), line_of(lex_->current), what);
    }
};

bool has_texts(const std::string &name)
{
    // .kvn-scr needs its own entry: such a name ends in -scr, not in .scr.
    constexpr const char *ENDINGS[] = {".c", ".h", ".scr", ".kvn-scr", ".kvn-signals"};
    constexpr const char *NAMES[] = {"kvn-hotkeys",       "pad-hotkeys",      "tool-hotkeys",
                                     "page-index-script", "job-index-script", "modes-list"};
    return std::ranges::any_of(ENDINGS, [&](const char *ending) { return name.ends_with(ending); }) ||
           std::ranges::find(NAMES, name) != std::end(NAMES);
}

bool not_read(const std::string &path, const std::string &why)
{
    printf("ERROR: unable to open %s: %s\n", path.c_str(), why.c_str());
    LogPrint(LOG_TIME, "check: ERROR open >%s< %s\n", path.c_str(), why.c_str());
    return false;
}

} // namespace

// Clears the marks of the whole table, so one checker has to see all paths of a run; a second one
// would forget what the first found. Items that are not met again stay in the table with used
// false.
source_checker::source_checker(group_t &table) : table_(table), index_(table)
{
    for (edit_t &group : table.groups)
        for (item_t &item : group.items) {
            item.used = item.changed = false;
            item.refs.clear();
        }
}

bool source_checker::check(const std::string &path)
{
    if (!clv_is_dir(path.c_str()))
        return check_c_file(path);
    // Texts of a folder that is passed over would count as no longer used, and lose their translations.
    std::vector<std::string> files;
    // Remembers the last path reached, because after a failed step the iterator no longer points
    // at an entry that could be named.
    std::string at = path;
    std::error_code error;
    std::filesystem::recursive_directory_iterator entry(path, error), end;
    for (; !error && entry != end; entry.increment(error)) {
        at = entry->path();
        // Uses an error code of its own, so an entry that cannot be examined does not end the
        // walk. If its name fits it is still listed, and reading it reports the trouble.
        if (std::error_code gone; !entry->is_directory(gone) && has_texts(entry->path().filename()))
            files.push_back(at);
    }
    // Comes before any parsing, so a folder that cannot be walked completely adds nothing to the
    // table.
    if (error)
        return not_read(at, error.message());
    std::ranges::sort(files); // the same texts in the same order on every computer
    // Stops at the first file that cannot be read; what earlier files recorded remains.
    return std::ranges::all_of(files, [this](const std::string &file) { return check_c_file(file); });
}

bool source_checker::check_c_file(const std::string &path)
{
    const auto text = clv_read_file(path.c_str());
    // errno is used at once, before another call can change it.
    if (!text)
        return not_read(path, strerror(errno));
    source_text source{*text, {{0, 1, true}}};
    source_parser(index_, table_, clv_path_to_unix(path)).check_parse(source);
    return true;
}
