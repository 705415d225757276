/*
 * Reads script text into a tree of items and attributes, checking it against prototypes on the way
 * if asked. Both load functions wrap their input in a lexer buffer and go through load, which
 * makes or reuses the script and runs a parser over it. The parser descends recursively with one
 * token of look-ahead; parse_item and parse_body call each other for nested items. An error is
 * first recorded in the script, then thrown as parse_failed, which load turns into a null result.
 * Prototypes have to come before the items that use them, since the look-up happens while an item
 * is being read.
 */
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/name_table.h"
#include "script/kvn_script.h"

#include <algorithm>
#include <utility>

namespace
{

// Punctuation arrives as its character code, such as '{', so the words are numbered far above that
// range. The gap from WORD_FIRST_NUMBER to WORD_FIXED must stay as wide as word_numbers is long.
enum keyword {
    WORD_VERSION = 20000,
    WORD_PARSE_EXIT,
    WORD_VARIABLE,
    WORD_PROTO,
    WORD_PROTOTYPE,
    WORD_ATTRIBUTE,
    WORD_REQUIRED,
    WORD_OPTIONAL,
    WORD_ITEM = 20014,
    WORD_LANG_GET_STRING,
    WORD_LANG_GET,
    WORD_GET_ENV,
    WORD_NO_CHECK,
    WORD_FIRST_NUMBER, // the words from here to FIXED stand for numbers
    WORD_FIXED = 20030,
    WORD_NULL,
    WORD_CHECK_STOP,
    WORD_CHECK_START,
};

// A word in this table is no longer a plain name: a script that wants it as an id or attribute
// name must put it in quotes. kvn_script_name_text uses the same table to decide that when
// writing.
constexpr name_id keywords[] = {
    {"version", WORD_VERSION},
    {"parse_exit", WORD_PARSE_EXIT},
    {"variable", WORD_VARIABLE},
    {"proto", WORD_PROTO},
    {"prototype", WORD_PROTOTYPE},
    {"attribute", WORD_ATTRIBUTE},
    {"item", WORD_ITEM},
    {"lang_get_string", WORD_LANG_GET_STRING},
    {"lang_get", WORD_LANG_GET},
    {"get_env", WORD_GET_ENV},
    {"required", WORD_REQUIRED},
    {"optional", WORD_OPTIONAL},
    {"no_check", WORD_NO_CHECK},
    {"fixed", WORD_FIXED},
    {"SCALE_MODE_INT", 20019},
    {"SCALE_MODE_DIV", 20020},
    {"SCALE_MODE_MULT", 20021},
    {"SCALE_MODE_PERCENT", 20022},
    {"SCALE_MODE_UNIT", 20023},
    {"MOD_TYP_CTRL", 20024},
    {"MOD_TYP_ALT", 20025},
    {"MOD_TYP_CTRL_ALT", 20026},
    {"MOD_TYP_ALT_GR", 20027},
    {"MOD_TYP_SHIFT", 20028},
    {"MOD_TYP_CTRL_SHIFT", 20029},
    {"NULL", WORD_NULL},
    {"CLV_LANGUAGE_CHECK_STOP", WORD_CHECK_STOP},
    {"CLV_LANGUAGE_CHECK_START", WORD_CHECK_START},
};
// Indexed by token id minus WORD_FIRST_NUMBER, in the order of the ids 20019 to 20029.
// MOD_TYP_CTRL is 20024, so index 5 and "4"; MOD_TYP_CTRL_ALT is 20026, index 7 and "12", the sum
// of 4 and 8.
constexpr const char *word_numbers[] = {"0", "1", "2", "3", "4", "4", "8", "12", "16", "1", "5"};

constexpr int deepest = 200; // items in items; more is no window

// A lexer without input, made at the first call and kept, that serves only to ask whether a name
// is a keyword.
const clv_lex &words()
{
    static const clv_lex lex(keywords, 0);
    return lex;
}

// Thrown after the error has been told.
struct parse_failed {
};

// Holds the script by reference, so the script has to outlive it. One parser reads one input: load
// makes it as a temporary and calls parse once.
class parser
{
public:
    parser(kvn_script &script, std::shared_ptr<clv_lex_buf> input)
        : script_(script), lex_(clv_lex_new(keywords, LEX_ESCAPES | LEX_NEWLINE_BLANK | LEX_LINE_MARKERS))
    {
        clv_lex_set_buf(*lex_, std::move(input));
    }

    // Reads the statements at the head of the script. The first plain name hands everything that
    // follows to parse_body, which does not know version, proto, prototype, no_check or
    // parse_exit; these must therefore stand before the first attribute of the script itself. A
    // closing brace or parse_exit ends the reading without error, and what comes after it is
    // ignored.
    void parse()
    {
        for (;;) {
            const clv_token &token = clv_token_look_ahead(*lex_);
            switch (token.id) {
            case LEX_END:
            case '}':
            case WORD_PARSE_EXIT: return;
            case LEX_ID:
            case LEX_STRING: // the rest are attributes and items of the script itself
                return parse_body(script_.root, 0);
            // Skips the word and the token after it; the version number has no influence on the
            // reading.
            case WORD_VERSION:
                clv_next_token(*lex_);
                clv_next_token(*lex_);
                break;
            case WORD_VARIABLE: parse_variable(); break;
            case WORD_PROTO: parse_proto(); break;
            case WORD_PROTOTYPE: {
                // The definitions inside a prototype have no prototypes of their own, so checking
                // them would fail. The former setting comes back afterwards for the items that
                // follow.
                const bool check = std::exchange(script_.check, false);
                parse_item(script_.prototypes, 0);
                script_.check = check;
                break;
            }
            case WORD_ITEM:
            case WORD_ATTRIBUTE: parse_item(script_.root, 0); break;
            case WORD_NO_CHECK:
                // Works from here on: items already read have been checked. It also overrules the
                // check that the loader's options asked for.
                script_.check = false;
                clv_next_token(*lex_);
                break;
            case WORD_CHECK_STOP:
            case WORD_CHECK_START: clv_next_token(*lex_); break;
            default: fail("kvn_script_parse: ERROR: %s unexpected  token %d", here().c_str(), token.id);
            }
        }
    }

private:
    // The arguments go on to a printf-style function, so strings must be passed with c_str().
    // Because this does not return, callers may use an optional straight after testing it.
    template <class... Arguments>
    [[noreturn]] void fail(const char *format, Arguments... arguments)
    {
        kvn_script_printf_error(script_, format, arguments...);
        throw parse_failed();
    }

    std::string position(const clv_token &token) const { return clv_lex_linemarker_info(*lex_, token); }
    std::string here() { return position(clv_token_look_ahead(*lex_)); }

    void expect(int id, const char *what)
    {
        if (!lex_take(*lex_, id))
            fail("ERROR: %s expected %s", here().c_str(), what);
    }

    std::string expect_string(const char *what = "string")
    {
        std::optional<std::string> text = lex_get_str(*lex_);
        if (!text)
            fail("ERROR: line %s expected %s", here().c_str(), what);
        return clv_str_valid(*text);
    }

    // Names may stand with or without quotes.
    std::optional<std::string> take_name()
    {
        // Nothing is consumed when there is no name, so callers can report the place or fall back
        // to a default. A bare keyword such as item has its own token id and is refused, while
        // "item" in quotes is accepted.
        const int id = clv_token_look_ahead(*lex_).id;
        if (id != LEX_ID && id != LEX_STRING)
            return {};
        return clv_str_valid(clv_next_token(*lex_).text);
    }

    void parse_variable()
    {
        // The word itself has only been looked at by the caller and is taken here. The same holds
        // for parse_proto and parse_item.
        clv_next_token(*lex_);
        const std::string type = expect_string("typ"), id = expect_string("identifier");
        expect(';', "';'");
        kvn_script_var_add(script_, type.c_str(), id.c_str());
    }

    // An older form of prototypes, which never said anything.
    void parse_proto()
    {
        clv_next_token(*lex_);
        if (!take_name())
            fail("parse: ERROR: line %s expected  identifier", here().c_str());
        expect('{', "'{'");
        expect('}', "'}'");
    }

    void parse_item(kvn_script_item &parent, int depth)
    {
        // Items nest by recursion, so this bounds the stack that a script can use up. A depth of
        // 200 still passes and 201 fails.
        if (depth > deepest)
            fail("ERROR: %s more than %d items in one another", here().c_str(), deepest);
        // The line is that of the keyword, while the position below is taken at the element name,
        // after any check marks between the two.
        const int line = clv_next_token(*lex_).at.line;
        while (lex_take(*lex_, WORD_CHECK_STOP) || lex_take(*lex_, WORD_CHECK_START))
            ;
        const std::string where = here();
        const std::optional<std::string> element = take_name();
        if (!element)
            fail(clv_token_look_ahead(*lex_).id == LEX_END ? "ERROR: %s unexpected EOF"
                                                           : "ERROR: %s expected item name",
                 where.c_str());

        // The item joins the tree before its contents are read, so after an error the parent
        // already has it, half filled.
        kvn_script_item &item =
            kvn_script_item_add_child(parent, std::make_unique<kvn_script_item>(&script_));
        item.element = *element;
        item.prototype = kvn_script_search_prototype(script_.prototypes, element->c_str());
        item.position = where;
        item.line = line;
        // The id is optional: item box { } gets the id "box".
        item.id = take_name().value_or(*element);
        expect('{', "'{'");
        parse_body(item, depth);
        // Checked only after the closing brace, when it is known which required attributes are
        // there. Nested items have been through this by then, each at its own end.
        if (script_.check)
            check_item(item);
    }

    void parse_body(kvn_script_item &item, int depth)
    {
        for (;;) {
            const clv_token &token = clv_token_look_ahead(*lex_);
            switch (token.id) {
            // Takes the closing brace itself, so parse_item does not expect one after the call.
            case '}': clv_next_token(*lex_); return;
            case LEX_END: // a missing end is forgiven
                return;
            case LEX_ID:
            case LEX_STRING: parse_attribute(item); break;
            case WORD_ITEM:
            case WORD_ATTRIBUTE: parse_item(item, depth + 1); break;
            case WORD_VARIABLE: parse_variable(); break;
            case WORD_CHECK_STOP:
            case WORD_CHECK_START: clv_next_token(*lex_); break;
            default: fail("parse_item_attr: ERROR: line %s unexpected token %d", here().c_str(), token.id);
            }
        }
    }

    void parse_attribute(kvn_script_item &item)
    {
        kvn_script_attr attribute;
        attribute.position = here();
        // The dereference relies on parse_body, which calls this only when a name or string is
        // next.
        attribute.name = *take_name();
        if (!lex_take(*lex_, '='))
            fail("parse_get_values: ERROR: %s expected '=' for id %s", here().c_str(),
                 attribute.name.c_str());
        parse_value(attribute);
        if (!lex_take(*lex_, ';'))
            fail("parse_get_values: ERROR %s expected ';' id=%d", here().c_str(),
                 clv_token_look_ahead(*lex_).id);
        item.attributes.push_back(std::move(attribute));
    }

    // Sets the kind and keeps the value as text, whatever the kind. NULL and get_env leave the
    // kind as the attribute was created with, and differ in whether the value is empty.
    void parse_value(kvn_script_attr &attribute)
    {
        const bool minus = lex_take(*lex_, '-');
        switch (const int id = clv_token_look_ahead(*lex_).id) {
        case LEX_ID:
        case LEX_STRING: // and the strings that follow it
            attribute.kind = ATTR_STRING;
            // Neighbouring strings are joined: "ab" "cd" becomes abcd. The first piece may be a
            // bare name, the others must be quoted. clv_str_valid sees the joined text, not the
            // pieces.
            do
                attribute.value += clv_next_token(*lex_).text;
            while (clv_token_look_ahead(*lex_).id == LEX_STRING);
            attribute.value = clv_str_valid(attribute.value);
            break;
        case LEX_DECIMAL:
        case LEX_OCTAL:
        case LEX_HEX:
        case LEX_NUMBER: {
            const std::optional<unsigned> number = lex_get_int(*lex_);
            if (!number)
                fail("parse_get_values: ERROR: %s no number of 32 bits (%s)", here().c_str(),
                     attribute.name.c_str());
            attribute.kind = ATTR_INT;
            // Negated as unsigned, where wrapping is defined, then turned into an int. For -5 that
            // is 0 - 5 = 4294967291, which becomes -5; 0xFFFFFFFF without a sign becomes -1, and
            // 3000000000 becomes -1294967296.
            attribute.value = std::to_string(static_cast<int>(minus ? 0 - *number : *number));
            break;
        }
        case LEX_FLOAT:
            attribute.kind = ATTR_DOUBLE;
            // Kept as written, so no digits are lost by converting to a double and back.
            attribute.value = (minus ? "-" : "") + clv_next_token(*lex_).text;
            break;
        case WORD_LANG_GET_STRING:
        case WORD_LANG_GET:
            clv_next_token(*lex_);
            expect('(', "'('");
            // lang_get takes a context before the group and the text. The test uses the id saved
            // by the switch, as the look-ahead has moved on.
            if (id == WORD_LANG_GET) {
                attribute.lang_context = expect_string();
                expect(',', "','");
            }
            attribute.lang_group = expect_string();
            expect(',', "','");
            attribute.lang_text = expect_string();
            expect(')', "')'");
            attribute.kind = ATTR_LANG;
            // The text is looked up once, while loading. Group, text and context stay beside it so
            // that printing can write the call again instead of its result.
            attribute.value = lang_get_string(attribute.lang_group.c_str(), attribute.lang_text.c_str());
            break;
        case WORD_GET_ENV:
            clv_next_token(*lex_);
            expect('(', "'('");
            // Stores the name of the variable; its value is not read here.
            attribute.value = expect_string();
            expect(')', "')'");
            break;
        case WORD_NULL: clv_next_token(*lex_); break;
        default:
            // Among the keywords only those standing for numbers pass, ids 20019 to 20029. This
            // test is what keeps the index into word_numbers within its 11 entries.
            if (id < WORD_FIRST_NUMBER || id >= WORD_FIXED)
                fail("parse_get_values: ERROR: %s id=%d expected value (%s)", here().c_str(), id,
                     attribute.name.c_str());
            clv_next_token(*lex_);
            attribute.kind = ATTR_INT;
            attribute.value = word_numbers[id - WORD_FIRST_NUMBER];
        }
    }

    void check_item(const kvn_script_item &item);

    kvn_script &script_;
    std::unique_ptr<clv_lex> lex_;
};

// The numbers are those that scripts write in data_typ, so they must not be shifted. 7 is left
// out, hence the explicit 8.
enum attribute_type {
    TYPE_INT = 1,
    TYPE_DOUBLE,
    TYPE_STRING,
    TYPE_ENUM,
    TYPE_BOOLEAN,
    TYPE_ICON,
    TYPE_IMAGE = 8,
    TYPE_SIGNAL,
    TYPE_LANG,
    TYPE_KEY,
    TYPE_MODIFIER
};

// Only whole numbers and strings are held to the type; the other kinds, such as doubles and
// translated texts, pass with any. Type 0 counts as a number: it lets 5 through and refuses "5". A
// type outside both lists, such as 7, refuses the two kinds alike.
bool may_be(int kind, int type)
{
    const bool is_number = type == 0 || type == TYPE_INT || type == TYPE_DOUBLE || type == TYPE_ENUM ||
                           type == TYPE_BOOLEAN || type == TYPE_KEY || type == TYPE_MODIFIER;
    const bool is_text = type == TYPE_STRING || type == TYPE_ICON || type == TYPE_IMAGE ||
                         type == TYPE_SIGNAL || type == TYPE_LANG;
    return (kind != ATTR_INT || is_number) && (kind != ATTR_STRING || is_text);
}

// An item against the prototype of its element.
void parser::check_item(const kvn_script_item &item)
{
    // Goes both ways: each attribute of the item needs a fitting definition among the children of
    // the prototype, then each definition of level 1 needs an attribute in the item. The first
    // mismatch ends the load.
    const kvn_script_item *prototype = item.prototype;
    if (!prototype)
        fail("ERROR: line %s: no prototype found for >%s<", item.position.c_str(), item.element.c_str());
    // A prototype with check = 0 frees the items of its element from the check; without that
    // attribute they are checked.
    if (kvn_script_get_int(*prototype, "check", 1) == 0)
        return;
    for (const kvn_script_attr &attribute : item.attributes) {
        const kvn_script_item *definition = kvn_script_search_prototype(*prototype, attribute.name.c_str());
        if (!definition)
            fail("ERROR: line %s: no prototype found for attribute >%s:%s<, see line %s",
                 attribute.position.c_str(), prototype->id.c_str(), attribute.name.c_str(),
                 prototype->position.c_str());
        // Asked separately because get_int gives 0 both for a missing data_typ and for one that is
        // 0, and 0 is a type that may_be accepts.
        if (!kvn_script_get_attr(*definition, "data_typ"))
            fail("ERROR: line %s: no data_typ found for attribute >%s:%s<, see line %s",
                 attribute.position.c_str(), prototype->id.c_str(), attribute.name.c_str(),
                 definition->position.c_str());
        const int type = kvn_script_get_int(*definition, "data_typ", 0);
        if (!may_be(attribute.kind, type))
            fail("ERROR: line %s attribute wrong type >%s< %d:%d, see line %s", attribute.position.c_str(),
                 attribute.name.c_str(), type, attribute.kind, definition->position.c_str());
    }
    for (const auto &definition : prototype->children) {
        // A definition without a level is an error even if the item does not use that attribute.
        if (!kvn_script_get_attr(*definition, "level"))
            fail("ERROR: near line %s: no level found for attribute >%s:%s<, see line %s",
                 item.position.c_str(), prototype->id.c_str(), definition->id.c_str(),
                 definition->position.c_str());
        if (kvn_script_get_int(*definition, "level", 0) == 1 &&
            !kvn_script_get_attr(item, definition->id.c_str()))
            fail("ERROR: near line %s attribute >%s< for element >%s< required, see line %s",
                 item.position.c_str(), definition->id.c_str(), item.id.c_str(),
                 definition->position.c_str());
    }
}

kvn_script_ptr load(std::shared_ptr<clv_lex_buf> input, const char *source,
                    const kvn_script_load_options &options, std::vector<std::string> *errors)
{
    // With options.into the text is added to an existing script. If that fails, the caller's
    // script keeps the items read before the error.
    kvn_script_ptr script = options.into ? options.into : kvn_script_new(options.name);
    script->source = source;
    script->check = options.check;
    script->verbose = options.verbose;
    try {
        // An input that could not be opened takes the same way out as a syntax error, so its
        // message reaches the caller's list too.
        if (!input) {
            kvn_script_printf_error(*script, "ERROR: open script file >%s<", source);
            throw parse_failed();
        }
        parser(*script, std::move(input)).parse();
    } catch (const parse_failed &) {
        LogPrint(LOG_TIME, "ERROR: Load script >%s<\n", source);
        if (errors)
            *errors = script->errors;
        return nullptr;
    }
    // A "group" attribute at the top of the script replaces the name given in the options.
    if (const char *group = kvn_script_get_str(script->root, "group"))
        script->name = group;
    return script;
}

} // namespace

std::string kvn_script_name_text(const std::string &name)
{
    // all_of is true for an empty name, which is why the next test asks for that before looking at
    // name[0]. So width stays bare, while 2nd, my-id, the keyword item and the empty name get
    // quotes.
    const bool is_word =
        std::all_of(name.begin(), name.end(), [](char c) { return g_ascii_isalnum(c) || c == '_'; });
    if (is_word && !name.empty() && !g_ascii_isdigit(name[0]) && words().keyword(name) == LEX_ID)
        return name;
    return '"' + lex_esc_str(name) + '"';
}

kvn_script_ptr kvn_script_load_from_file(const char *path, const kvn_script_load_options &options,
                                         std::vector<std::string> *errors)
{
    // A null path gives no input, so load returns null and the log line below is not reached
    // without a path.
    const kvn_script_ptr script =
        load(path ? clv_lex_buf_file_new(path) : nullptr, path ? path : "none", options, errors);
    if (script)
        LogPrint(LOG_TIME, "Load script >%s<\n", path);
    return script;
}

kvn_script_ptr kvn_script_load_from_mem(std::string_view text, const char *source,
                                        const kvn_script_load_options &options,
                                        std::vector<std::string> *errors)
{
    return load(clv_lex_buf_mem_new(text, source), source, options, errors);
}
