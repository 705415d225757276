#include "config/kvn_cfg_text.h"

#include "config/settings_key.h"
#include "foundation/az_001.h"
#include "foundation/clv_str.h"
#include "foundation/lex_name.h"
#include "foundation/log.h"
#include "foundation/name_table.h"

#include <cmath>
#include <cstdlib>
#include <stdexcept>
#include <system_error>

namespace
{

// Keywords with a number of their own family: a type word is TYPE and the type's code, and so on.
constexpr int TYPE = 20100, STORAGE_CLASS = 20200, ACCESS = 20300;
enum { VERSION = 20001, CONTENT_VERSION, EDITABLE, LANG_GET };
constexpr name_id KEYWORDS[] = {
    {"version", VERSION},
    {"content", CONTENT_VERSION},
    {"content_version", CONTENT_VERSION},
    {"editable", EDITABLE},
    {"lang_get", LANG_GET},
    {"lang_get_string", LANG_GET},
    {"void", TYPE + KVN_CFG_TYP_VOID},
    {"char", TYPE + KVN_CFG_TYP_CHAR},
    {"int", TYPE + KVN_CFG_TYP_INT},
    {"uint", TYPE + KVN_CFG_TYP_UINT},
    {"int64", TYPE + KVN_CFG_TYP_INT64},
    {"uint64", TYPE + KVN_CFG_TYP_UINT64},
    {"string", TYPE + KVN_CFG_TYP_STRING},
    {"str", TYPE + KVN_CFG_TYP_STRING},
    {"double", TYPE + KVN_CFG_TYP_DOUBLE},
    {"group", TYPE + KVN_CFG_TYP_GROUP},
    {"crypt", TYPE + KVN_CFG_TYP_CRYPT},
    {"lang", TYPE + KVN_CFG_TYP_LANG},
    {"enable", TYPE + KVN_CFG_TYP_ENABLE},
    {"disable", TYPE + KVN_CFG_TYP_DISABLE},
    {"persistent", STORAGE_CLASS + 1},
    {"local", STORAGE_CLASS + 2},
    {"evolving", STORAGE_CLASS + 3},
    {"previous", STORAGE_CLASS + 4},
    {"rw", ACCESS + 6},
    {"ro", ACCESS + 4},
    {"wo", ACCESS + 2},
};
constexpr unsigned LEX_FLAGS = LEX_ESCAPES | LEX_NEWLINE_BLANK | LEX_LINE_MARKERS;

// As the writer names the types.
constexpr const char *TYPE_WORDS[] = {"void",   "char",  "int",   "uint", "int64",  "uint64", "string",
                                      "double", "group", "crypt", "lang", "enable", "disable"};

constexpr int READ_ONLY = 4;
constexpr unsigned EDITABLE_MASK = 2;
constexpr int DEEPEST_GROUP = 500; // a damaged file must not exhaust the stack

bool is_name(int token) { return token == LEX_ID || token == LEX_STRING; }

// ---- reading ----

// Reads one text into a handle. A fault is thrown as the sentence that names it.
class text_reader
{
public:
    explicit text_reader(clv_lex &lex) : lex_(lex) {}

    void read(kvn_cfg &cfg)
    {
        for (int id = next(); id == VERSION || id == CONTENT_VERSION; id = next()) {
            clv_next_token(lex_);
            expect('=', "'='");
            (id == VERSION ? cfg.version : cfg.content_version) = read_number<int>(false);
        }
        do // a brace too many ends nothing: the next write would drop all that follows it
            read_group(cfg.root, 0);
        while (lex_take(lex_, '}'));
        // The same goes for a text or a comment without an end, which reaches up to here.
        if (clv_lex_buf_position(*lex_.buf).offset != lex_.ahead.at.offset)
            fail("the end of a text or comment");
    }

private:
    clv_lex &lex_;

    int next() { return clv_token_look_ahead(lex_).id; }

    // The token itself is not named: it may be a password.
    [[noreturn]] void fail(const char *expected)
    {
        throw std::runtime_error(clv_lex_get_file_name(lex_) + ":" +
                                 clv_lex_linemarker_info(lex_, clv_token_look_ahead(lex_)) + ": " + expected +
                                 " expected");
    }

    void expect(int id, const char *name)
    {
        if (!lex_take(lex_, id))
            fail(name);
    }

    std::string expect_string()
    {
        auto text = lex_get_concat_str(lex_);
        if (!text)
            fail("text in quotes");
        return *text;
    }

    // The code of a word of that family, or `none`.
    int take_word(int family, int none)
    {
        int code = next() - family;
        if (code < 0 || code > 99)
            return none;
        clv_next_token(lex_);
        return code;
    }

    void read_group(kvn_cfg_item &group, int depth)
    {
        unsigned mask = 0;
        for (int id = next(); id != '}' && id != LEX_END; id = next()) {
            if (lex_take(lex_, EDITABLE)) {
                mask = EDITABLE_MASK;
                continue;
            }
            if (is_name(id) || lex_take(lex_, TYPE + KVN_CFG_TYP_GROUP)) {
                kvn_cfg_item &inner = append(group, KVN_CFG_TYP_GROUP);
                expect('{', "'{'");
                if (depth == DEEPEST_GROUP)
                    fail("an end of groups in groups");
                read_group(inner, depth + 1);
                lex_take(lex_, '}'); // at the end of the text it may be missing
            } else {
                read_item(group, mask);
            }
            mask = 0;
        }
    }

    kvn_cfg_item &append(kvn_cfg_item &group, KVN_CFG_TYP type)
    {
        if (!is_name(next()) && next() < VERSION) // after a type, a keyword is a name too
            fail("name");
        return group.append(std::make_unique<kvn_cfg_item>(type, clv_next_token(lex_).text));
    }

    void read_item(kvn_cfg_item &group, unsigned mask)
    {
        int access = take_word(ACCESS, 0);
        int storage_class = take_word(STORAGE_CLASS, 0);
        int type = take_word(TYPE, KVN_CFG_TYP_GROUP);
        if (type == KVN_CFG_TYP_GROUP)
            fail("type");
        kvn_cfg_item &item = append(group, static_cast<KVN_CFG_TYP>(type));
        item.access = access || type >= KVN_CFG_TYP_LANG ? access : READ_ONLY;
        item.storage_class = storage_class;
        item.mask = mask;
        item.value = read_value(item.type, lex_take(lex_, '-'));
    }

    kvn_cfg_item::value_type read_value(KVN_CFG_TYP type, bool is_negative)
    {
        switch (type) {
        case KVN_CFG_TYP_CHAR: return read_number<char>(is_negative);
        case KVN_CFG_TYP_INT: return read_int(is_negative);
        case KVN_CFG_TYP_UINT: return read_number<uint32_t>(false);
        case KVN_CFG_TYP_INT64: return read_number<int64_t>(is_negative);
        case KVN_CFG_TYP_UINT64: return read_number<uint64_t>(false);
        case KVN_CFG_TYP_STRING: return expect_string();
        case KVN_CFG_TYP_CRYPT: return az_001_decrypt(settings_key(), expect_string());
        case KVN_CFG_TYP_LANG: return read_lang_text();
        case KVN_CFG_TYP_DOUBLE: {
            expect(LEX_FLOAT, "number with a point");
            double value = clv_atof(lex_.current.text.c_str());
            return is_negative ? -value : value;
        }
        default: return {};
        }
    }

    template <class T>
    T read_number(bool is_negative)
    {
        int id = next();
        if (id != LEX_DECIMAL && id != LEX_OCTAL && id != LEX_HEX && id != LEX_CHARACTER)
            fail("number");
        uint64_t value = strtoull(clv_next_token(lex_).text.c_str(), nullptr, 0);
        return static_cast<T>(is_negative && id != LEX_HEX ? -value : value);
    }

    // The word of a type stands for its code.
    int32_t read_int(bool is_negative)
    {
        int type = next() - TYPE;
        if (type > KVN_CFG_TYP_VOID && type <= KVN_CFG_TYP_DISABLE && type != KVN_CFG_TYP_GROUP)
            return take_word(TYPE, 0);
        return read_number<int32_t>(is_negative);
    }

    kvn_cfg_lang_text read_lang_text()
    {
        kvn_cfg_lang_text text;
        expect(LANG_GET, "lang_get_string");
        expect('(', "'('");
        text.group = expect_string();
        expect(',', "','");
        text.text = expect_string();
        if (lex_take(lex_, ','))
            text = {text.group, text.text, expect_string()};
        expect(')', "')'");
        return text;
    }
};

// ---- writing ----

std::string double_text(double value)
{
    if (!std::isfinite(value))
        value = 0; // the reader knows no such number, and one bad item must not cost the whole file
    std::string text = clv_ftoa(value);
    // Six decimals, and more only for a value that they would change.
    for (int decimals = 7; decimals <= 100 && clv_atof(text.c_str() + std::signbit(value)) != std::abs(value);
         ++decimals)
        text = clv_ftoa(value, decimals);
    return text;
}

std::string number_text(const kvn_cfg_item &item)
{
    if (item.type == KVN_CFG_TYP_DOUBLE) {
        const double *value = std::get_if<double>(&item.value);
        return double_text(value ? *value : 0);
    }
    return std::visit(
        [](const auto &held) -> std::string {
            if constexpr (std::is_integral_v<std::decay_t<decltype(held)>>)
                return std::to_string(held);
            else
                return "0";
        },
        item.value);
}

// A string's text; an enciphered one's in the form that the file shows. Throws as settings_key does.
std::string file_text(const kvn_cfg_item &item)
{
    const std::string *text = std::get_if<std::string>(&item.value);
    if (!text || text->empty())
        return {};
    return item.type == KVN_CFG_TYP_CRYPT ? az_001_encrypt(settings_key(), *text) : *text;
}

// Room for the whole text at once: growing megabytes step by step costs more than writing them.
size_t expected_size(const kvn_cfg_item &group)
{
    constexpr size_t PER_ITEM = 40; // of everything but names and texts
    size_t size = 0;
    for (const auto &item : group.children()) {
        const std::string *text = std::get_if<std::string>(&item->value);
        size += PER_ITEM + 2 * item->name().size() + (text ? text->size() : 0) + expected_size(*item);
    }
    return size;
}

class text_writer
{
public:
    explicit text_writer(kvn_cfg &cfg) : cfg_(cfg), lex_(clv_lex_new(KEYWORDS, LEX_FLAGS))
    {
        cfg.groups = cfg.elements = 0;
        out.reserve(expected_size(cfg.root));
        out += "/* do not edit */\nversion=" + std::to_string(std::max(cfg.version, 1)) + "\n";
        if (cfg.content_version)
            out += "content_version=" + std::to_string(cfg.content_version) + "\n";
        write_children(cfg.root, 0);
    }

    std::string out;

private:
    kvn_cfg &cfg_;
    std::unique_ptr<clv_lex> lex_; // knows which names need quotes

    void write_children(const kvn_cfg_item &group, size_t indent)
    {
        for (const auto &item : group.children())
            if (!item->unlinked()) {
                ++cfg_.elements;
                write_item(*item, indent);
            }
    }

    void write_item(const kvn_cfg_item &item, size_t indent)
    {
        size_t line = out.size();
        out.append(indent, ' ');
        if (cfg_.keeps_words && item.type != KVN_CFG_TYP_GROUP)
            write_words(item);
        out += TYPE_WORDS[item.type];
        switch (item.type) {
        case KVN_CFG_TYP_GROUP: write_group(item, indent); break;
        case KVN_CFG_TYP_ENABLE:
        case KVN_CFG_TYP_DISABLE: lex_write_strh(out, item.name()); break;
        case KVN_CFG_TYP_STRING:
        case KVN_CFG_TYP_CRYPT:
            (out += ' ') += lex_name(*lex_, item.name()) + "  ";
            lex_write_split_str_by_sep(out, static_cast<int>(out.size() - line), file_text(item), '\n', true);
            return;
        case KVN_CFG_TYP_LANG:
            (out += ' ') += lex_name(*lex_, item.name()) + "  ";
            write_lang_text(std::get_if<kvn_cfg_lang_text>(&item.value));
            break;
        case KVN_CFG_TYP_VOID: (out += ' ') += lex_name(*lex_, item.name()); break;
        default: (out += ' ') += lex_name(*lex_, item.name()) + ' ' + number_text(item);
        }
        out += '\n';
    }

    void write_words(const kvn_cfg_item &item)
    {
        if (item.mask & EDITABLE_MASK)
            out += "editable ";
        if (item.type >= KVN_CFG_TYP_LANG)
            return;
        for (const char *word :
             {item.access == READ_ONLY ? "" : kvn_cfg_get_access_str(item), kvn_cfg_get_class_str(item)})
            if (*word)
                (out += word) += ' ';
    }

    void write_group(const kvn_cfg_item &group, size_t indent)
    {
        ++cfg_.groups;
        out += ' ';
        lex_write_strh(out, group.name());
        out += " {\n";
        write_children(group, indent + 2);
        // The name again, for people; it must not end the comment.
        std::string name = group.name();
        for (size_t at = name.find("*/"); at != name.npos; at = name.find("*/", at))
            name.insert(at + 1, 1, ' ');
        out.append(indent, ' ') += "}  /* ";
        lex_write_strh(out, name);
        out += " */";
    }

    void write_lang_text(const kvn_cfg_lang_text *text)
    {
        if (!text) {
            out += "lang_get_string(\"unknown-group\",\"unknown-string\")";
            return;
        }
        out += text->context.empty() ? "lang_get_string(" : "lang_get(";
        if (!text->context.empty()) {
            lex_write_strh(out, text->context);
            out += ", ";
        }
        lex_write_strh(out, text->group);
        out += ", ";
        lex_write_strh(out, text->text);
        out += ')';
    }
};

} // namespace

int kvn_cfg_read_text(kvn_cfg &cfg, std::shared_ptr<clv_lex_buf> text)
{
    auto lex = clv_lex_new(KEYWORDS, LEX_FLAGS);
    clv_lex_set_buf(*lex, std::move(text));
    try {
        text_reader(*lex).read(cfg);
        return KVN_CFG_OK;
    } catch (const std::exception &fault) {
        LogPrint(LOG_TIME, "kvn_cfg_read: ERROR %s\n", fault.what());
        return KVN_CFG_SYNTAX;
    }
}

std::string kvn_cfg_write_text(kvn_cfg &cfg) { return std::move(text_writer(cfg).out); }

std::string kvn_cfg_get_val_str(const kvn_cfg_item &item)
{
    auto quoted = [](std::string_view text) { return '"' + lex_esc_str(text) + '"'; };
    switch (item.type) {
    case KVN_CFG_TYP_VOID: return "";
    case KVN_CFG_TYP_CHAR:
    case KVN_CFG_TYP_GROUP: return TYPE_WORDS[item.type];
    case KVN_CFG_TYP_STRING: return quoted(file_text(item));
    case KVN_CFG_TYP_CRYPT: try { return quoted(file_text(item));
        } catch (const std::system_error &) {
            return quoted("");
        }
    case KVN_CFG_TYP_LANG: {
        const auto *text = std::get_if<kvn_cfg_lang_text>(&item.value);
        return text ? "lang_get(" + quoted(text->context) + ", " + quoted(text->group) + ", " +
                          quoted(text->text) + ")"
                    : "lang_get(\"\", \"\", \"\")";
    }
    case KVN_CFG_TYP_ENABLE:
    case KVN_CFG_TYP_DISABLE: return "unknown";
    default: return number_text(item);
    }
}

const char *kvn_cfg_get_typ_str(const kvn_cfg_item &item)
{
    return item.type > KVN_CFG_TYP_LANG ? "unknown" : TYPE_WORDS[item.type];
}

const char *kvn_cfg_get_access_str(const kvn_cfg_item &item)
{
    return trans_id_str(KEYWORDS, ACCESS + item.access, "");
}

const char *kvn_cfg_get_class_str(const kvn_cfg_item &item)
{
    return trans_id_str(KEYWORDS, STORAGE_CLASS + item.storage_class, "");
}
