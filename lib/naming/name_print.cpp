#include "naming/name_print.h"

#include "foundation/clv_args.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/meta_data.h"
#include "foundation/name_table.h"
#include "naming/name_path.h"
#include "naming/name_words.h"
#include "platform/disk_names.h"

#include <algorithm>
#include <charconv>

namespace
{

constexpr name_id ESCAPES[] = {
    {"none", NAME_ESC_NONE},       {"str", NAME_ESC_STR},           {"xml", NAME_ESC_XML},
    {"htmlstr", NAME_ESC_HTMLSTR}, {"path", NAME_ESC_PATH},         {"unixpath", NAME_ESC_UNIXPATH},
    {"dospath", NAME_ESC_DOSPATH}, {"excelxml", NAME_ESC_EXCELXML}, {"arg", NAME_ESC_ARG},
    {"line", NAME_ESC_LINE},       {"name", NAME_ESC_NAME},
};

constexpr int WIDEST = 65'535; // of a field, so that a mistyped width cannot fill the disk

class printer
{
public:
    printer(name_script &script, int format, std::string &out, name_escape escape)
        : script_(script),
          out_(out),
          format_(name_stack_get_str(script, format)),
          argument_(format),
          default_escape_(escape)
    {
    }

    bool print()
    {
        const bool complete = print_all();
        if (!values_.empty())
            finish_path();
        return complete;
    }

private:
    bool print_all()
    {
        while (at_ < format_.size()) {
            size_t percent = std::min(format_.find('%', at_), format_.size());
            out_ += format_.substr(at_, percent - at_);
            at_ = percent + 1;
            if (percent < format_.size() && !conversion())
                return false;
        }
        return true;
    }

    // One conversion, whose '%' has been read.
    bool conversion()
    {
        size_t start = at_ - 1;
        escape_ = default_escape_;
        flags_.clear();
        for (char c = peek(); c == '0' || c == '-' || c == '+' || c == ' ' || c == '#'; c = peek()) {
            flags_ += c;
            ++at_;
        }
        width_ = number();
        precision_ = -1;
        if (peek() == '.') {
            ++at_;
            precision_ = number();
        }
        bits_ = 32;
        for (char c = peek(); c == 'l' || c == 'h' || c == 'j' || c == 'z' || c == 't'; c = peek()) {
            bits_ = c == 'h' ? bits_ / 2 : 64;
            ++at_;
        }
        if (!peek()) { // cut short: it stands for itself
            out_ += format_.substr(start);
            return true;
        }
        switch (char letter = format_[at_++]) {
        case '%': out_ += '%'; return true;
        case 's': return next_argument(NAME_STRING) && put_text(name_stack_get_str(script_, argument_));
        case 'R':
            return next_argument(NAME_INT) && put_text(int2roman(name_stack_get_int(script_, argument_)));
        case 'a':
        case 'A':
            return next_argument(NAME_INT) &&
                   put_text(int2letter(name_stack_get_int(script_, argument_), letter == 'A'));
        case 'c':
        case 'd':
        case 'i':
        case 'u':
        case 'x':
        case 'X': return next_argument(NAME_INT) && put_number(letter);
        default: return complain(lang_get_string("name", "argument list, unknown conversion."), nullptr);
        }
    }

    // The next character, 0 at the end. Escape selectors may stand anywhere in a conversion: they are read on
    // the way.
    char peek()
    {
        while (at_ < format_.size() && format_[at_] == ':') {
            size_t end = std::min(format_.find(':', at_ + 1), format_.size());
            std::string name(format_.substr(at_ + 1, end - at_ - 1));
            at_ = std::min(end + 1, format_.size());
            int id = trans_str_id(ESCAPES, name.c_str(), -1);
            if (id < 0)
                LogPrint(LOG_TIME, "name_print: WARNING Unknown escape >%s<\n", name.c_str());
            else
                escape_ = static_cast<name_escape>(id);
        }
        return at_ < format_.size() ? format_[at_] : 0;
    }

    int number()
    {
        int value = 0;
        for (char c = peek(); c >= '0' && c <= '9'; c = peek()) {
            value = std::min(value * 10 + (c - '0'), WIDEST);
            ++at_;
        }
        return value;
    }

    bool next_argument(name_type type)
    {
        if (argument_ >= name_stack_count(script_))
            return complain(lang_get_string("name", "argument list, wrong paramter count."), nullptr);
        if (name_stack_get_datatyp(script_, ++argument_) == type)
            return true;
        return complain(lang_get_string("name", "argument list, wrong data typ."),
                        type == NAME_STRING ? lang_get_string("name", "Must be a string")
                                            : lang_get_string("name", "Must be an integer or char"));
    }

    bool complain(const char *what, const char *expected)
    {
        const name_slot *slot = name_stack_get(script_, argument_);
        const name_sym *source = slot ? slot->source : nullptr;
        std::string detail = expected ? " " + (source ? source->name : "none") + " " + expected : "";
        name_error_printf(script_, "ERROR: line %d col %d %s%s\n", source ? source->line : 0,
                          source ? source->column : 0, what, detail.c_str());
        return false;
    }

    bool put_text(std::string_view text)
    {
        if (precision_ >= 0 && static_cast<size_t>(precision_) < text.size()) {
            size_t end = static_cast<size_t>(precision_);
            while (end > 0 && (text[end] & 0xC0) == 0x80) // half a character is none
                --end;
            text = text.substr(0, end);
        }
        size_t blanks = width_ - std::min<size_t>(width_, text.size());
        bool left = flags_.find('-') != flags_.npos;
        if (!left)
            out_.append(blanks, ' ');
        if (escape_ == NAME_ESC_NAME)
            put_name(text);
        else
            name_print_out(out_, text, escape_);
        if (left)
            out_.append(blanks, ' ');
        return true;
    }

    // A folder that begins a path stays as it is. Any other value may have its '/' there, too.
    void put_name(std::string_view text)
    {
        const size_t begin = out_.size();
        const bool is_first = begin == 0 && text.starts_with('/');
        const name_slot *const slot = name_stack_get(script_, argument_);
        const bool is_folder = is_first && slot->source && slot->source->name.ends_with("_path");
        const bool is_path = is_first && name_path_valid(text) && text.find_first_not_of('/') != text.npos;
        out_ += is_folder || is_path ? text : name_path_part(text);
        if (is_folder)
            folder_ = out_.size();
        values_.push_back({is_folder ? out_.size() : begin, out_.size()});
    }

    void finish_path()
    {
        constexpr size_t ENDING = 4; // ".jpg" follows, unless the format has it
        const bool is_whole = folder_ > 0 || format_.starts_with('/');
        // Of a value such as "Akte/": the ending behind it would be the whole name, and the file hidden.
        while (values_.back().begin < out_.size() && out_.ends_with('/'))
            out_.pop_back();
        const size_t point = format_.rfind('.');
        const bool has_ending =
            is_whole || (point != format_.npos && format_.find('%', point) == format_.npos);
        name_path_shorten(out_, values_, has_ending ? 0 : ENDING);
        if (script_.asks_disk)
            ask_disk(is_whole);
    }

    // A name that its disk takes stays: jobs may have files there already.
    void ask_disk(bool is_whole)
    {
        const name_sym *const images = is_whole ? nullptr : name_symtab_get(script_.symtab, "image_path");
        if (!is_whole && (!images || images->text.empty()))
            return;
        const std::string base = images ? images->text + '/' : "";
        for (size_t begin = folder_, end; begin < out_.size(); begin = end + 1) {
            end = std::min(out_.find('/', begin), out_.size());
            const std::string name = out_.substr(begin, end - begin),
                              plain = name_path_everywhere(name, !is_whole && end == out_.size());
            if (name == plain)
                continue;
            const std::string folder = base + out_.substr(0, begin);
            const auto [answer, is_new] = script_.disk_takes.try_emplace(folder + name);
            if (is_new)
                answer->second = disk_takes(folder, name);
            if (!answer->second)
                out_.replace(begin, name.size(), plain);
            end = begin + (answer->second ? name : plain).size();
        }
    }

    bool put_number(char letter)
    {
        int unused = 64 - std::max(bits_, 8);
        uint64_t value = static_cast<uint64_t>(name_stack_get_ptr(script_, argument_)) << unused;
        bool is_signed = letter == 'd' || letter == 'i';
        long long shown = is_signed ? static_cast<int64_t>(value) >> unused : value >> unused;

        if (letter != 'c' && letter != 'x' && letter != 'X' && precision_ < 0 &&
            (flags_.empty() || flags_ == "0"))
            return put_plain(shown, is_signed);
        char field[WIDEST + 32];
        if (letter == 'c')
            snprintf(field, sizeof field, ("%" + flags_ + "*c").c_str(), width_, static_cast<int>(shown));
        else
            snprintf(field, sizeof field, ("%" + flags_ + "*.*ll" + letter).c_str(), width_, precision_,
                     shown);
        out_ += field;
        return true;
    }

    // Nearly all numbers of all pages are "%d" or "%05d".
    bool put_plain(long long shown, bool is_signed)
    {
        char digits[24];
        const bool is_negative = is_signed && shown < 0;
        const uint64_t value = is_negative ? -static_cast<uint64_t>(shown) : static_cast<uint64_t>(shown);
        const std::string_view text(digits, std::to_chars(digits, std::end(digits), value).ptr);
        const size_t length = text.size() + is_negative, blanks = width_ - std::min<size_t>(width_, length);
        if (flags_.empty())
            out_.append(blanks, ' ');
        if (is_negative)
            out_ += '-';
        if (!flags_.empty())
            out_.append(blanks, '0');
        out_ += text;
        return true;
    }

    name_script &script_;
    std::string &out_;
    const std::string_view format_;
    size_t at_ = 0;
    int argument_; // the last one used
    const name_escape default_escape_;

    // of the conversion
    name_escape escape_ = NAME_ESC_NONE;
    std::string flags_;
    int width_ = 0, precision_ = -1;
    int bits_ = 32; // of a number, counted from the lowest, that are shown

    // of a path
    std::vector<name_path_value> values_;
    size_t folder_ = 0; // that it begins with: bytes
};

} // namespace

void name_print_out(std::string &out, std::string_view text, name_escape escape)
{
    switch (escape) {
    case NAME_ESC_NONE: out += text; break;
    case NAME_ESC_STR: out += lex_esc_str(text); break;
    case NAME_ESC_XML: out += meta_data_xml_escape(text); break;
    case NAME_ESC_HTMLSTR: // all but the tags
    case NAME_ESC_EXCELXML: {
        const bool html = escape == NAME_ESC_HTMLSTR;
        for (size_t end; (end = text.find_first_of(html ? "<>" : "\n")) != text.npos;
             text.remove_prefix(end + 1))
            out += meta_data_xml_escape(text.substr(0, end)) + (html ? std::string(1, text[end]) : "&#10;");
        out += meta_data_xml_escape(text);
        break;
    }
    case NAME_ESC_PATH:
    case NAME_ESC_DOSPATH: out += clv_path_to_dos(text); break;
    case NAME_ESC_UNIXPATH: out += clv_path_to_unix(text); break;
    case NAME_ESC_ARG: out += gen_argv_escape(text); break;
    case NAME_ESC_LINE:
        for (char c : text)
            out += c == '\n' || c == '\r' || c == '\0' ? ' ' : c;
        break;
    case NAME_ESC_NAME: out += name_path_part(text); break;
    }
}

bool name_print(name_script &script, int format, std::string &out, name_escape escape)
{
    if (name_stack_get_datatyp(script, format) != NAME_STRING) {
        dbg_printf("name_print: no format, type %d\n", name_stack_get_datatyp(script, format));
        return false;
    }
    return printer(script, format, out, escape).print();
}
