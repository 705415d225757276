#include "foundation/clv_str.h"
#include "foundation/lex_buf.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "parameters/drx_par_entry.h"

#include <algorithm>

// The lines in which scanners describe their settings, read and written.

namespace
{

enum par_word : int { WORD_OTHER = 20001, WORD_OK, WORD_NOT, WORD_FOUND };
constexpr name_id WORDS[] = {
    {"OK", WORD_OK},           {"not", WORD_NOT},      {"found", WORD_FOUND}, {"Status", WORD_OTHER},
    {"ERROR", WORD_OTHER},     {"enum", WORD_OTHER},   {"range", WORD_OTHER}, {"string", WORD_OTHER},
    {"separator", WORD_OTHER}, {"update", WORD_OTHER},
};
constexpr name_id TYPES[] = {
    {"enum", DRX_PAR_ENUM},           {"range", DRX_PAR_RANGE},   {"string", DRX_PAR_STRING},
    {"separator", DRX_PAR_SEPARATOR}, {"update", DRX_PAR_UPDATE},
};
constexpr int UNKNOWN = 1;
constexpr int WORD_CHARACTERS = LEX_WORD | LEX_POINT;

// A run of digits is a number, any other run a word, and a text in quotes has no escapes.
int drx_par_lex(clv_lex &lex)
{
    clv_lex_buf &in = *lex.buf;
    std::string &text = lex.working.text;
    in.skip(LEX_BLANK);
    lex.working.at = in.position();
    if (lex_is(in.peek(), WORD_CHARACTERS)) {
        in.take(text, WORD_CHARACTERS);
        bool is_number = std::ranges::all_of(text, [](char c) { return lex_is(c, LEX_DIGIT); });
        return is_number ? LEX_NUMBER : lex.keyword(text);
    }
    int c = in.next();
    if (c == '"') {
        while ((c = in.next()) >= 0 && c != '"')
            text += static_cast<char>(c);
        return LEX_ID;
    }
    return c < 0 || std::string_view(",-:[]\n").find(static_cast<char>(c)) != std::string_view::npos
               ? c
               : UNKNOWN;
}

bool is_text(const clv_token &token)
{
    return token.id == LEX_ID || token.id == LEX_NUMBER || token.id == WORD_OK;
}

class line_reader
{
public:
    line_reader(std::string_view line, drx_par_entry &entry) : entry_(entry), lex_(WORDS, 0)
    {
        lex_.scanner = drx_par_lex;
        clv_lex_set_buf(lex_, clv_lex_buf_mem_new(line));
    }

    bool read(unsigned set_mask)
    {
        if (!read_start())
            return false;
        while (token_->id != '[') {
            if (token_->id < 0 || token_->id == '\n' || token_->id == UNKNOWN)
                return fault("\"[\" expected");
            next();
        }
        return read_type() && read_values(set_mask);
    }

    std::optional<msg_entry> read_setting()
    {
        if (!read_start() || (!is_known_ && token_->id != '['))
            return {};
        msg_entry setting{entry_.name, {}};
        if (is_known_)
            setting.value = (is_negative_ ? "-" : "") + entry_.value;
        return setting;
    }

private:
    const clv_token &next() { return *(token_ = &clv_next_token(lex_)); }

    bool fault(const char *what)
    {
        LogPrint(LOG_TIME, "drx_par_parse: ERROR %s: %s at >%s<\n", entry_.name.c_str(), what,
                 token_->text.c_str());
        return false;
    }

    // Name and value. False: the scanner's status, or nothing that has a name.
    bool read_start()
    {
        if (next().id != LEX_ID)
            return false;
        entry_.name = token_->text;
        if (next().id == ':')
            next();
        read_value();
        return true;
    }

    void read_value()
    {
        entry_.value.clear();
        if (token_->id == '-') {
            is_negative_ = true;
            next();
        }
        is_known_ = token_->id == WORD_NOT || is_text(*token_);
        if (!is_known_)
            return;
        bool is_not = token_->id == WORD_NOT;
        entry_.value = token_->text;
        if (next().id == WORD_FOUND && is_not) { // the scanner has no value for it
            entry_.value.clear();
            is_known_ = false;
            next();
        }
    }

    // "enum]", "range, spin]"
    bool read_type()
    {
        unsigned typ = static_cast<unsigned>(trans_str_id(TYPES, next().text.c_str(), 0));
        if (!typ)
            LogPrint(LOG_TIME, "drx_par_parse: %s: unknown type >%s<\n", entry_.name.c_str(),
                     token_->text.c_str());
        next();
        if (token_->id != ']' && (!typ || token_->id != ','))
            return fault("\"]\" expected");
        entry_.attr_list.clear();
        while (token_->id != ']') {
            if (token_->id < 0)
                return fault("\"]\" expected");
            if (next().id == LEX_ID)
                entry_.attr_list.push_back(token_->text);
        }
        entry_.typ = typ ? typ : DRX_PAR_ENUM;
        entry_.typ_mask |= entry_.typ;
        return true;
    }

    bool read_values(unsigned set_mask)
    {
        if (entry_.typ == DRX_PAR_RANGE)
            read_range();
        else if (entry_.typ == DRX_PAR_ENUM)
            read_enum(set_mask);
        return true;
    }

    void read_range()
    {
        std::vector<int> bounds;
        for (bool is_negative = false; next().id >= 0; is_negative = token_->id == '-')
            if (token_->id == LEX_NUMBER)
                bounds.push_back(drx_par_to_int((is_negative ? "-" : "") + token_->text).value_or(0));
        entry_.range_min = bounds.empty() ? 0 : bounds.front();
        entry_.range_max = bounds.size() < 2 ? 0 : bounds.back();
        entry_.range_val = is_known_ ? drx_par_to_int((is_negative_ ? "-" : "") + entry_.value).value_or(0)
                                     : static_cast<int>((int64_t{entry_.range_min} + entry_.range_max) / 2);
        entry_.value = std::to_string(entry_.range_val);
        if (entry_.range_min == entry_.range_max) { // nothing to choose
            entry_.sensitive = false;
            entry_.set_mask = 0;
        }
    }

    void read_enum(unsigned set_mask)
    {
        entry_.enum_list.clear();
        while (next().id >= 0)
            if (is_text(*token_))
                entry_.enum_list.push_back({token_->text, true, set_mask});
        entry_.dirty |= DRX_PAR_DIRTY_ENUM;
        if (entry_.enum_list.empty()) {
            fault("no values");
            entry_.value = entry_.name + ":ERROR:list";
            entry_.set_mask = 0;
        } else if (!drx_par_entry_enum_exist(entry_, entry_.value)) {
            if (is_known_)
                fault("the value is none of those listed");
            entry_.value = entry_.enum_list.front().text;
        }
        entry_.enum_value = entry_.value;
    }

    drx_par_entry &entry_;
    clv_lex lex_;
    const clv_token *token_ = nullptr;
    bool is_negative_ = false;
    bool is_known_ = false; // the line has a value
};

// Quoted unless it reads back as one token. The format has no form for a quote in a text.
std::string written(std::string text)
{
    bool is_plain = std::ranges::all_of(text, [](unsigned char c) { return lex_is(c, WORD_CHARACTERS); });
    if (is_plain && !text.empty() && trans_str_id(WORDS, text.c_str(), 0) == 0)
        return text;
    clv_str_replace_char(text, '"', '\'');
    return '"' + text + '"';
}

std::string typed_line(const drx_par_entry &entry, const name_id &typ)
{
    std::string value = entry.typ == DRX_PAR_RANGE ? entry.value : written(entry.value);
    std::string line = written(entry.name) + ": " + value + " [" + typ.name + "]";
    if (typ.id == DRX_PAR_RANGE)
        line += " " + std::to_string(entry.range_min) + " " + std::to_string(entry.range_max);
    if (typ.id == DRX_PAR_ENUM) {
        line += ' ';
        for (const drx_par_enum_entry &each : entry.enum_list)
            line += written(each.text) + " ";
    }
    return line + "\n";
}

} // namespace

bool drx_par_parse(drx_par_entry &entry, std::string_view line, unsigned set_mask)
{
    return line_reader(line, entry).read(set_mask);
}

std::optional<msg_entry> drx_par_parse_setting(std::string_view line)
{
    drx_par_entry entry;
    return line_reader(line, entry).read_setting();
}

void drx_par_print_file(const drx_par &par, FILE *file, unsigned set_mask, bool with_masks)
{
    for (const auto &entry : par.entries) {
        if (!(entry->set_mask & set_mask))
            continue;
        std::string lines;
        for (const name_id &typ : TYPES)
            if (entry->typ_mask & static_cast<unsigned>(typ.id))
                lines += typed_line(*entry, typ);
        if (lines.empty())
            lines = typed_line(*entry, {"unknown", 0});
        if (with_masks)
            fprintf(file, "%08x:", entry->set_mask);
        fputs(lines.c_str(), file);
        if (with_masks && !entry->set_list.empty())
            fprintf(file, "/* set-list: >%s< */\n", entry->set_list.c_str());
    }
    fflush(file);
}
