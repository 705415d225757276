#include "lang_src.h"

#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "foundation/sprintf_date.h"
#include "platform/name_beside.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <ctime>
#include <glib.h>
#include <stdexcept>
#include <sys/stat.h>

namespace
{

enum keyword {
    ITEM = 20000,
    LANG,
    DEFINE,
    FILE_,
    DEFAULT,
    SIZE,
    COLWIDTH,
    ROWHEIGHT,
    COMMENT,
    VERSION,
    GROUP,
    FORMAT,
    ASCII,
    UTF8,
    USED,
    CHANGED,
    CTRL,
    VISIBLE,
    YES,
    READY,
    NO,
    SCREEN_SHOT,
    CREATE_DATE,
    CATEGORY,
    DESCRIPTION,
    TYP,
    POS,
    APP,
    WHATSNEW,
    CTIME,
    MTIME,
};

constexpr name_id KEYWORDS[] = {
    {"item", ITEM},
    {"lang", LANG},
    {"define", DEFINE},
    {"file", FILE_},
    {"default", DEFAULT},
    {"size", SIZE},
    {"colwidth", COLWIDTH},
    {"rowheight", ROWHEIGHT},
    {"comment", COMMENT},
    {"version", VERSION},
    {"group", GROUP},
    {"format", FORMAT},
    {"ascii", ASCII},
    {"utf8", UTF8},
    {"used", USED},
    {"changed", CHANGED},
    {"ctrl", CTRL},
    {"yes", YES},
    {"no", NO},
    {"visible", VISIBLE},
    {"ready", READY},
    {"screen_shot", SCREEN_SHOT},
    {"create_date", CREATE_DATE},
    {"category", CATEGORY},
    {"description", DESCRIPTION},
    {"typ", TYP},
    {"pos", POS},
    {"app", APP},
    {"whatsnew", WHATSNEW},
    {"ctime", CTIME},
    {"mtime", MTIME},
};

constexpr char NO_DESCRIPTION[] = "none";

// Statements may come in any order and more than once: the last one holds. An error ends the reading.
class source_reader
{
public:
    source_reader(group_t &table, std::shared_ptr<clv_lex_buf> file) : table_(table)
    {
        clv_lex_set_buf(lex_, std::move(file));
    }

    void read()
    {
        while (!lex_take(lex_, LEX_END))
            read_statement(take());
        for (edit_t &group : table_.groups)
            for (item_t &item : group.items)
                for (auto *entries : {&item.langs, &item.comments})
                    name_as_defined(*entries);
    }

private:
    group_t &table_;
    clv_lex lex_{KEYWORDS, LEX_ONE_NUMBER | LEX_NO_CASE | LEX_ESCAPES | LEX_NEWLINE_BLANK};
    const int64_t now_ = time(nullptr);

    // What a text calls "German" is of the language that the file defines as "german".
    void name_as_defined(std::vector<lang_entry_t> &entries) const
    {
        for (lang_entry_t &entry : entries) {
            const auto is_its = [&entry](const lang_t &lang) {
                return g_ascii_strcasecmp(lang.language.c_str(), entry.language.c_str()) == 0;
            };
            const auto defined = std::ranges::find_if(table_.langs, is_its);
            if (defined != table_.langs.end() && !misc_select_lang_entry(entries, defined->language))
                entry.language = defined->language;
        }
    }

    int take() { return clv_next_token(lex_).id; }

    [[noreturn]] void fail(const char *why)
    {
        const clv_token &token = clv_token_look_ahead(lex_);
        throw std::runtime_error(clv_strdup_printf("line %d:%d %s, not (%d) >%s<", token.at.line,
                                                   token.at.column, why, token.id, token.text.c_str()));
    }
    void expect(int id, const char *what)
    {
        if (!lex_take(lex_, id))
            fail(what);
    }
    std::string text()
    {
        auto its = lex_get_str(lex_);
        if (!its)
            fail("expected string");
        return std::move(*its);
    }
    template <class Number>
    bool read_number(Number &value)
    {
        const clv_token &token = clv_token_look_ahead(lex_);
        if (token.id != LEX_NUMBER)
            return false;
        const char *end = token.text.data() + token.text.size();
        Number read = 0;
        if (std::from_chars(token.text.data(), end, read).ptr != end)
            fail("expected numeric");
        value = read;
        take();
        return true;
    }
    void number(auto &value)
    {
        if (!read_number(value))
            fail("expected numeric");
    }
    void flag(bool &value)
    {
        int read = 0;
        number(read);
        value = read != 0;
    }
    void yes_or_no(bool &value)
    {
        value = lex_take(lex_, YES);
        if (!value)
            expect(NO, "expected YES or NO");
    }

    void read_statement(int word)
    {
        switch (word) {
        case VERSION:
            table_.version = 0;
            read_number(table_.version);
            return;
        case DEFINE: return read_define();
        case DEFAULT:
            expect(LANG, "expected lang");
            table_.default_lang = text();
            return;
        case COLWIDTH: return read_colwidth();
        case CREATE_DATE: table_.create_date = text(); return;
        case APP: table_.app = text(); return;
        case WHATSNEW: return number(table_.whatsnew);
        case CTIME: return number(table_.ctime);
        case MTIME: return number(table_.mtime);
        case GROUP: return read_group();
        default:
            throw std::runtime_error(clv_strdup_printf("line %d:%d unexpected token %d >%s<",
                                                       lex_.current.at.line, lex_.current.at.column, word,
                                                       lex_.current.text.c_str()));
        }
    }

    void read_define()
    {
        while (true)
            if (lex_take(lex_, FORMAT))
                read_format();
            else if (lex_take(lex_, FILE_))
                read_file();
            else
                return;
    }

    void read_format()
    {
        const int word = take();
        if (table_.format)
            printf("\nWARNING: line %d format already defined, ignored\n", lex_.current.at.line);
        else if (word == ASCII || word == UTF8)
            table_.format = word == ASCII ? group_t::ASCII : group_t::UTF8;
    }

    void read_file()
    {
        lang_t lang;
        lang.file = text();
        expect(LANG, "expected lang");
        lang.language = text();
        if (int edit = 1; read_number(lang.value_a) && read_number(lang.value_b)) {
            read_number(edit); // older files have no third number, and show all their languages
            lang.edit = edit != 0;
        }
        if (!lang.language.empty() || !lang.file.empty()) // added once, and never named
            table_.langs.push_back(std::move(lang));
    }

    void read_colwidth()
    {
        switch (take()) {
        case GROUP: return number(table_.colwidth_group);
        case ITEM: return number(table_.colwidth_item);
        case CTRL: return number(table_.colwidth_ctrl);
        default: fail("expected group, item or ctrl before this");
        }
    }

    void read_group()
    {
        edit_t &group = table_.groups.emplace_back();
        group.name = text();
        expect('{', "expected '{'");
        while (!lex_take(lex_, '}'))
            if (lex_take(lex_, USED)) { // counted anew from the items
                bool ignored;
                yes_or_no(ignored);
            } else if (lex_take(lex_, VISIBLE)) {
                number(group.visible);
            } else if (lex_take(lex_, SCREEN_SHOT)) {
                group.screen_shot = text();
            } else if (lex_take(lex_, ITEM)) {
                read_item(group.items.emplace_back());
            } else {
                fail("expected item or '}'");
            }
    }

    void read_item(item_t &item)
    {
        item.name = text();
        expect('{', "expected '{'");
        while (!lex_take(lex_, '}'))
            read_item_part(item);
        if (!item.ctime)
            item.ctime = now_;
    }

    void read_item_part(item_t &item)
    {
        int ignored;
        if (lex_take(lex_, SIZE)) {
            number(ignored);
            read_number(ignored);
        } else if (lex_take(lex_, POS)) {
            number(ignored);
        } else if (lex_take(lex_, ROWHEIGHT)) {
            number(item.rowheight);
        } else if (lex_take(lex_, USED)) {
            yes_or_no(item.used);
            if (clv_token_look_ahead(lex_).id == '{')
                read_lines(item.refs);
        } else if (lex_take(lex_, CHANGED)) {
            item.changed = true;
        } else if (lex_take(lex_, VISIBLE)) {
            number(item.visible);
        } else if (lex_take(lex_, READY)) {
            flag(item.ready);
        } else if (lex_take(lex_, CATEGORY) || lex_take(lex_, DESCRIPTION)) {
            item.description = text();
            if (item.description == NO_DESCRIPTION)
                item.description.clear();
        } else if (lex_take(lex_, TYP)) {
            number(item.typ);
        } else if (lex_take(lex_, CTIME)) {
            number(item.ctime);
        } else if (lex_take(lex_, LANG)) {
            parse_lang_text(item.langs);
        } else if (lex_take(lex_, COMMENT)) {
            parse_lang_text(item.comments);
        } else {
            fail("unexpected token in an item");
        }
    }

    void parse_lang_text(std::vector<lang_entry_t> &entries)
    {
        lang_entry_t &entry = entries.emplace_back();
        entry.language = text();
        read_lines(entry.lines);
    }

    void read_lines(std::vector<std::string> &lines)
    {
        expect('{', "expected '{'");
        while (!lex_take(lex_, '}')) {
            lines.push_back(text());
            if (!misc_is_utf8(lines.back()))
                printf("INFO: line %d invalid utf8 >%s<, not shown\n", lex_.current.at.line,
                       clv_str_valid(lines.back()).c_str());
        }
    }
};

// ---- writing ----

[[gnu::format(printf, 2, 3)]] void add(std::string &out, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    out += clv_strdup_vprintf(format, arguments);
    va_end(arguments);
}

void write_lines(std::string &out, const std::vector<std::string> &lines)
{
    out += " {\n";
    for (const std::string &line : lines) {
        misc_write_lang_string(out, 6, line);
        out += '\n';
    }
    out += "    }\n";
}

void write_lang_entry(std::string &out, const char *word, const lang_entry_t &entry,
                      const std::vector<std::string> &lines)
{
    add(out, "    %s ", word);
    misc_write_lang_string(out, 0, entry.language);
    write_lines(out, lines);
}

std::string escaped(const std::string &text, const char *otherwise)
{
    return text.empty() ? otherwise : lex_esc_str(text);
}

void write_item(std::string &out, const edit_t &group, const item_t &item, const auto &has_lang)
{
    out += "\n  ITEM ";
    misc_write_lang_string(out, 0, item.name);
    out += "  { /* group  =";
    misc_write_lang_string(out, 0, misc_comment_text(group.name));
    add(out,
        " */\n    DESCRIPTION  \"%s\"\n    TYP       %d\n    ROWHEIGHT %d\n    CTIME     %lli\n"
        "    VISIBLE   %d\n    READY     %d\n",
        escaped(item.description, NO_DESCRIPTION).c_str(), item.typ, item.rowheight,
        static_cast<long long>(item.ctime), item.visible, item.ready);
    if (item.changed)
        out += "    CHANGED\n";
    if (item.used) {
        out += "    USED YES";
        write_lines(out, item.refs);
    } else {
        out += "    USED NO\n";
    }
    for (const lang_entry_t &entry : item.langs)
        if (has_lang(entry.language))
            write_lang_entry(out, "LANG", entry, misc_end_as(entry.lines, item.name));
    for (const lang_entry_t &entry : item.comments)
        if (has_lang(entry.language))
            write_lang_entry(out, "COMMENT", entry, misc_end_as(entry.lines, ""));
    out += "  }\n";
}

// Under a name that no other backup has: two saves may come within one second.
bool write_backup(const char *path)
{
    const auto old = clv_read_file(path);
    struct stat status;
    if (!old || stat(path, &status) != 0)
        return !clv_exists(path);
    const std::string date = sprintf_date("%Y-%m-%d-%H-%M-%S", time(nullptr));
    std::string name;
    for (int number = 1; number < 1000; ++number) {
        name = name_beside(path, "", "-" + date + (number > 1 ? "-" + std::to_string(number) : "") + ".bak");
        if (replace_file(name.c_str(), *old, status.st_mode & 0777, REPLACE_NONE) == REPLACE_OK)
            return true;
        if (errno != EEXIST)
            break;
    }
    printf("lang_write_file(1): error(%d) copy %s to %s\n", errno, path, name.c_str());
    return false;
}

} // namespace

std::unique_ptr<group_t> lang_read_file(const char *path)
{
    LogPrint(LOG_TIME, "lang_read_file: entry\n");
    if (const auto text = clv_read_file(path))
        return lang_read_text(*text, path);
    printf("ERROR open ->%s<-\n", path);
    return nullptr;
}

std::unique_ptr<group_t> lang_read_text(const std::string &text, const char *path)
{
    auto table = std::make_unique<group_t>();
    try {
        source_reader(*table, clv_lex_buf_mem_new(text, path)).read();
    } catch (const std::exception &error) {
        printf("\nERROR: %s %s\n", path, error.what());
        LogPrint(LOG_TIME, "lang_read_file: ERROR(exit) %s %s\n", path, error.what());
        return nullptr;
    }
    LogPrint(LOG_TIME, "lang_read_file: exit\n");
    return table;
}

std::string lang_text(const std::string &path, const group_t &table, const lang_write_options &options)
{
    const bool selected = !options.only.first.empty() && !options.only.second.empty();
    const auto has_lang = [&](const std::string &language) {
        return !selected || language == options.only.first || language == options.only.second;
    };
    std::string out = "/* !!!! DO NOT EDIT !!!!! */\n\nversion 1\n";
    if (!table.create_date.empty())
        add(out, "create_date \"%s\"\n", lex_esc_str(table.create_date).c_str());
    add(out, "whatsnew %lli\nctime %lli\nmtime %lli\n", static_cast<long long>(table.whatsnew),
        static_cast<long long>(table.ctime), static_cast<long long>(table.mtime));
    add(out, "define format %s\napp \"%s\"\ndefault lang \"%s\"\n\n\n",
        table.format == group_t::UTF8 ? "utf8" : "ascii", escaped(table.app, "unknown").c_str(),
        escaped(table.default_lang, "english").c_str());
    for (const lang_t &lang : table.langs)
        if (has_lang(lang.language))
            add(out, "define file \"%s\" lang \"%s\" %d %d %d\n", lex_esc_str(lang.file).c_str(),
                lex_esc_str(lang.language).c_str(), lang.value_a, lang.value_b, selected || lang.edit);
    add(out, "\n\ncolwidth group %d\ncolwidth item  %d\ncolwidth ctrl  %d\n\n\n", table.colwidth_group,
        table.colwidth_item, table.colwidth_ctrl);
    for (const edit_t &group : table.groups) {
        add(out, "\n\nGROUP \"%s\" {\n  VISIBLE      %d\n  SCREEN_SHOT", lex_esc_str(group.name).c_str(),
            group.visible);
        misc_write_lang_string(out, 0, group.screen_shot);
        out += '\n';
        for (const item_t &item : group.items)
            if (item.used || !options.only_used)
                write_item(out, group, item, has_lang);
        add(out, "}  /* end GROUP \"%s\" */\n", misc_comment_text(group.name).c_str());
    }
    add(out, "\n\n/* EOF %s */\n", misc_comment_text(path).c_str());
    return out;
}

int lang_write_text(const char *path, const std::string &text)
{
    if (!write_backup(path))
        return 1;
    if (replace_file(path, text) == REPLACE_OK)
        return 0;
    printf("ERROR write %s: %s\n", path, strerror(errno));
    return 1;
}

int lang_write_file(const char *path, group_t &table, const lang_write_options &options)
{
    table.mtime = time(nullptr);
    return lang_write_text(path, lang_text(path, table, options));
}

void misc_write_lang_string(std::string &out, int indent, std::string_view text)
{
    out.append(indent + 2, ' ');
    (out += '"') += lex_esc_str(text);
    out += '"';
}

std::string misc_comment_text(std::string text)
{
    for (size_t at; (at = text.find("*/")) != text.npos;)
        text.insert(at + 1, " ");
    return text;
}
