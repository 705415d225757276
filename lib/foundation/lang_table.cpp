#include "foundation/lang_table.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_lex.h"
#include "foundation/log.h"
#include "foundation/name_table.h"

#include <algorithm>
#include <glib.h>

namespace
{

enum lang_keyword { GROUP = 20001, FORMAT, ASCII, UTF8, LANGUAGE, POSNR, CTIME, DEFAULT, SRC_MTIME };

constexpr name_id KEYWORDS[] = {
    {"format", FORMAT}, {"ascii", ASCII},       {"utf8", UTF8},
    {"group", GROUP},   {"language", LANGUAGE}, {"posnr", POSNR},
    {"ctime", CTIME},   {"default", DEFAULT},   {"src_mtime", SRC_MTIME},
};

class lang_reader
{
public:
    explicit lang_reader(lang_table &table) : table_(table) {}

    void read(const std::string &path)
    {
        LogPrint(LOG_TIME, "_lang_load: open file ->%s<-\n", path.c_str());
        clv_lex_set_buf(lex_, clv_lex_buf_file_new(path.c_str()));
        std::string group;
        while (lex_.buf && read_statement(group)) {
        }
    }

private:
    lang_table &table_;
    clv_lex lex_{KEYWORDS, LEX_ONE_NUMBER | LEX_NO_CASE | LEX_ESCAPES | LEX_NEWLINE_BLANK};
    bool drops_positions_ = false;

    // False ends the file; what was read before stays.
    bool read_statement(std::string &group)
    {
        const clv_token &token = clv_next_token(lex_);
        switch (token.id) {
        case LEX_END: return false;
        case LEX_ID:
        case LEX_STRING:
            if (!group.empty())
                return read_entry(group + ':' + token.text);
            failed("missing group", token);
            return true;
        case GROUP: read_name(group); return true;
        case LANGUAGE: read_name(table_.language); return true;
        case FORMAT:
            if (lex_take(lex_, ASCII))
                table_.format = lang_table::ASCII;
            else if (lex_take(lex_, UTF8))
                table_.format = lang_table::UTF8;
            return true;
        case POSNR: drops_positions_ = table_.is_import; return true;
        case CTIME:
        case SRC_MTIME:
            if (auto time = lex_get_int(lex_))
                table_.ctime = *time;
            else
                failed("expected NUMERIC", clv_token_look_ahead(lex_));
            return true;
        default: failed("illegal token", token); return true;
        }
    }

    // After the name of an entry: its strings in braces are one text.
    bool read_entry(std::string key)
    {
        if (!lex_take(lex_, '{'))
            return failed("'{' expected", clv_token_look_ahead(lex_));
        lang_entry entry{std::move(key), {}, false};
        for (bool is_first = true; !lex_take(lex_, '}');) {
            if (lex_take(lex_, DEFAULT)) {
                entry.is_default = true;
            } else if (auto text = lex_get_str(lex_)) {
                bool is_position = is_first && drops_positions_ && text->size() > 1 && text->ends_with(':');
                if (!is_position)
                    entry.text += *text;
                is_first = false;
            } else {
                return failed("string expected", clv_token_look_ahead(lex_));
            }
        }
        table_.entries.push_back(std::move(entry));
        return true;
    }

    void read_name(std::string &name)
    {
        const clv_token &token = clv_next_token(lex_);
        if (token.id == LEX_ID || token.id == LEX_STRING)
            name = token.text;
        else
            failed("expected STRING", token);
    }

    bool failed(const char *why, const clv_token &token)
    {
        LogPrint(LOG_TIME, "_lang_load: ERROR: %s line %d: %s, not (%d) >%s<\n",
                 clv_lex_get_file_name(lex_).c_str(), token.at.line, why, token.id, token.text.c_str());
        return false;
    }
};

// Like strcmp with "group:text", which is never put together.
int compare_key(const std::string &key, std::string_view group, std::string_view text)
{
    if (int order = key.compare(0, group.size(), group))
        return order;
    if (int order = key.compare(group.size(), 1, ":"))
        return order;
    return key.compare(group.size() + 1, key.npos, text);
}

std::unique_ptr<lang_table> new_table(const char *path, bool is_import)
{
    if (!path) {
        LogPrint(LOG_TIME, "_lang_new: ERROR: no file name given\n");
        return nullptr;
    }
    auto table = std::make_unique<lang_table>(is_import);
    table->load(path);
    return table;
}

} // namespace

int lang_table::load(const char *path)
{
    language.clear();
    format = UNKNOWN;
    ctime = 0;
    entries.clear();
    if (!path) {
        LogPrint(LOG_TIME, "_lang_load: entry no file name given > exit\n");
        return 1;
    }
    std::vector<std::string> files = {path};
    if (clv_is_dir(path)) {
        files = dir_list(path, ".lang");
        std::sort(files.begin(),
                  files.end()); // of two texts for one key, the same one wins on every computer
        for (std::string &file : files)
            file = std::string(path) + '/' + file;
    }
    lang_reader reader(*this);
    for (const std::string &file : files)
        reader.read(file);
    if (entries.empty()) {
        LogPrint(LOG_TIME, "_lang_load: ERROR no texts in >%s<\n", path);
        return -1;
    }
    std::stable_sort(entries.begin(), entries.end(),
                     [](const lang_entry &a, const lang_entry &b) { return a.key < b.key; });
    return 0;
}

const lang_entry *lang_table::find(std::string_view group, std::string_view text) const
{
    auto before = [&](const lang_entry &entry, std::nullptr_t) {
        return compare_key(entry.key, group, text) < 0;
    };
    auto found = std::lower_bound(entries.begin(), entries.end(), nullptr, before);
    return found != entries.end() && compare_key(found->key, group, text) == 0 ? &*found : nullptr;
}

std::unique_ptr<lang_table> lang_new(const char *path) { return new_table(path, false); }
std::unique_ptr<lang_table> lang_import_new(const char *path) { return new_table(path, true); }

const char *lang_get_str(const lang_table &table, const char *group, const char *text,
                         std::source_location caller)
{
    const lang_entry *entry = table.find(group, text);
    if (table.is_import)
        return entry && !entry->is_default && !entry->text.empty() ? entry->text.c_str() : nullptr;
    if (!entry && !table.entries.empty())
        LogPrint(LOG_TIME, "lang_get_string: INFO not translated file %s line %u missing ->%s<>%s<-\n",
                 caller.file_name(), caller.line(), group, text);
    return entry && !entry->text.empty() ? entry->text.c_str() : text;
}
