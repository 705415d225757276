/*
 * Splits index strings into parts and turns parts back into statements of the naming language. The
 * split walks the text with one cursor, piece by piece: a fault in the form is thrown as a
 * split_error and ends the walk, while a wrong name or type is noted in its part and the walk goes
 * on. Errors therefore lie in two places, which index_select_first_error brings together. The
 * other direction takes the parts, or a single entry, and builds a format with the names of its
 * values.
 */
#include "naming/clv_index_string.h"

#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"

namespace
{

// These numbers leave in clv_index_split::error and clv_index_part::error and come back through
// clv_index_error_string. One added here needs a sentence in error_format, or the user sees just a
// position.
enum split_error : int {
    NO_CONVERSION = 1,
    NOT_CLOSED = 2,
    WIDTH = 3,
    NO_NAME = 4,
    UNKNOWN_VARIABLE = INDEX_UNKNOWN_VARIABLE,
    NOT_INT = 6,
    NOT_STRING = 7,
    NOT_INT_FUNCTION = 8,
    NOT_STRING_FUNCTION = 9,
    NO_TEXT = 10,
    FUNCTION_NOT_CLOSED = 11,
    NOT_IN_PATHS = 12,
    COLON_IN_PATH = 13,
    ESCAPE = 14,
};

constexpr size_t LONGEST_ESCAPE = 29; // "%:", its name, ":" and the conversion: 33 characters
constexpr int WIDEST = 65'535;        // as far as the naming language goes

bool is_function(const clv_index_entry &entry) { return entry.data_typ >= INDEX_INT_FUNCTION; }
bool is_number(const clv_index_entry &entry)
{
    return entry.data_typ == INDEX_INT || entry.data_typ == INDEX_INT_FUNCTION;
}

struct cursor {
    std::string_view text;
    size_t at = 0;
    int line = 0, column = 0;

    char peek() const { return at < text.size() ? text[at] : 0; } // 0: the end
    bool is_next(std::string_view characters) const { return peek() && characters.find(peek()) != text.npos; }
    // Needs a character to take: callers peek first. A line feed still counts to the line it ends.
    char next()
    {
        ++column;
        if (text[at] == '\n') {
            ++line;
            column = 0;
        }
        return text[at++];
    }
};

// Throws the error of a next character that no path may hold.
void check_path(const cursor &in)
{
    // The character is not yet taken, so clv_index_string_split can still peek at it to fill
    // `refused`.
    if (in.is_next("\n\r\"*<>?|"))
        throw NOT_IN_PATHS;
    if (in.peek() == ':' && in.at >= 2) // before that, it ends a drive
        throw COLON_IN_PATH;
}

void read_escape(cursor &in, std::string &name)
{
    // The first step takes the opening ':'. The length is tested before a character is added, so a
    // name of 29 passes when ':' follows, and a 30th character throws.
    for (in.next(); in.peek() != ':'; name += in.next())
        if (!in.peek() || name.size() == LONGEST_ESCAPE)
            throw ESCAPE;
    in.next();
}

// What stands between the digits and the conversion is passed over.
void read_width(cursor &in, int &width)
{
    // The limit is tested after each digit, so the width cannot overflow: it is at most 65,535
    // before a digit and 655,359 after it. In "%12ld(n)" it grows from 1 to 12, the 'l' is
    // skipped, and the 'd' is left for read_token.
    for (; !in.is_next("dxXs"); in.next()) {
        if (in.is_next("0123456789"))
            width = width * 10 + (in.peek() - '0');
        if (!in.peek() || in.peek() == '(' || width > WIDEST)
            throw WIDTH;
    }
}

// Up to the ')' that ends the token.
void read_name(cursor &in, clv_index_part &part)
{
    // Leaves the ')' untaken, or stops at the end of the string; read_part tells the two apart.
    while (in.peek() && in.peek() != ')')
        if (in.peek() != '(' || is_function(part)) {
            part.var += in.next();
        } else {
            in.next();
            if (in.peek() != ')')
                throw FUNCTION_NOT_CLOSED;
            in.next();
            // Turns number into number function and text into text function, which needs the same
            // distance between both pairs of constants.
            part.data_typ += INDEX_INT_FUNCTION - INDEX_INT;
        }
}

// After its '%'.
void read_token(cursor &in, clv_index_part &part)
{
    // "%:name:04d(n)" goes through these steps in order: escape "name", zero fill, width 4,
    // conversion 'd'. The '0' must be taken before the width, which begins with another digit.
    if (in.peek() == ':')
        read_escape(in, part.esc);
    if (in.peek() == '0') {
        part.zero_fill = true;
        in.next();
    }
    if (in.is_next("123456789"))
        read_width(in, part.len);
    if (!in.is_next("dxXRs"))
        throw NO_CONVERSION;
    char conversion = in.next();
    part.data_typ = conversion == 's' ? INDEX_STRING : INDEX_INT;
    if (conversion != 's' && conversion != 'd')
        part.conversion = conversion;
    if (in.peek() != '(')
        throw NO_NAME;
    in.next();
    read_name(in, part);
}

int wrong_type(const clv_index_entry &wanted)
{
    // The error says what the entry needs, not what the token has: "%d" with a text variable gives
    // NOT_STRING.
    switch (wanted.data_typ) {
    case INDEX_STRING: return NOT_STRING;
    case INDEX_INT_FUNCTION: return NOT_INT_FUNCTION;
    case INDEX_STRING_FUNCTION: return NOT_STRING_FUNCTION;
    default: return NOT_INT;
    }
}

void look_up(const clv_index_list &list, unsigned mask, clv_index_part &part)
{
    const clv_index_entry *entry = index_list_search_entry_by_id(list, part.var, mask);
    // Kept in the part and not thrown, so that the rest of the string is still read. The name then
    // stays as it was typed.
    part.error = !entry ? UNKNOWN_VARIABLE : entry->data_typ != part.data_typ ? wrong_type(*entry) : 0;
    if (part.error)
        return;
    part.var = entry->func; // scripts tell upper case from lower case
    part.prompt = entry->prompt;
    part.index_typ = entry->index_typ;
    part.storage_class = entry->storage_class;
    part.min = entry->min;
    part.max = entry->max;
}

// The string ended in the token's name.
split_error unfinished(const clv_index_list *list, unsigned mask, const clv_index_part &part)
{
    const clv_index_entry *entry = list ? index_list_search_entry_by_id(*list, part.var, mask) : nullptr;
    if (!entry)
        return UNKNOWN_VARIABLE;
    // In "%d(count", with `count` a function, the '(' of its "()" is missing first; a plain
    // variable, or a function that has its "()", lacks the closing ')'.
    return is_function(*entry) && !is_function(part) ? NO_NAME : NOT_CLOSED;
}

clv_index_part read_part(cursor &in, const clv_index_list *list, unsigned mask, bool is_path)
{
    clv_index_part part;
    part.line = in.line;
    part.column = in.column;
    if (in.peek() == '%') {
        in.next();
        if (in.peek() != '%') {
            read_token(in, part);
            if (!in.peek())
                throw unfinished(list, mask, part);
            in.next();
            if (list)
                look_up(*list, mask, part);
            return part;
        }
    }
    // The first character is taken without a look at it, so there must be one. "50%% off" gives
    // two texts, "50" and "% off", as a text ends before the next '%'.
    do { // a '%' that comes first is the second of two
        if (is_path)
            check_path(in);
        part.var += in.next();
    } while (in.peek() && in.peek() != '%');
    return part;
}

// Each format takes the line and then the column, as clv_index_error_string passes them.
const char *error_format(int error)
{
    switch (error) {
    case NO_CONVERSION: return lang_get_string_fmt("index", "ERROR: at pos %d:%d Formater");
    case NOT_CLOSED:
    case FUNCTION_NOT_CLOSED: return lang_get_string_fmt("index", "ERROR: at pos %d:%d missing ')'");
    case WIDTH: return lang_get_string_fmt("index", "ERROR: at pos %d:%d Formater length");
    case NO_NAME: return lang_get_string_fmt("index", "ERROR: at pos %d:%d missing '('");
    case UNKNOWN_VARIABLE: return lang_get_string_fmt("index", "ERROR: at pos %d:%d unknown variable");
    case NOT_INT: return lang_get_string_fmt("index", "ERROR: at pos %d:%d wrong format string. Must be %%d");
    case NOT_STRING:
        return lang_get_string_fmt("index", "ERROR: at pos %d:%d wrong format string. Must be %%s");
    case NOT_INT_FUNCTION:
        return lang_get_string_fmt("index", "ERROR: at pos %d:%d Syntax error. Integer function");
    case NOT_STRING_FUNCTION:
        return lang_get_string_fmt("index", "ERROR: at pos %d:%d Syntax error.  String function");
    case NO_TEXT: return lang_get_string_fmt("index", "ERROR: at pos %d:%d no index string");
    case NOT_IN_PATHS: return lang_get_string_fmt("index", "ERROR: at pos %d:%d cr in path");
    case COLON_IN_PATH: return lang_get_string_fmt("index", "ERROR: at pos %d:%d illegal path");
    case ESCAPE: return lang_get_string_fmt("index", "ERROR: at pos %d:%d wrong escape string");
    default: return lang_get_string_fmt("index", "ERROR: at pos %d:%d");
    }
}

// "%04d" for the naming language, which an index string follows with the name.
std::string conversion(const clv_index_entry &entry, bool zero_fill)
{
    // A width of 0 is left out. Numbers drop the escape and texts drop the zero fill: a text with
    // the escape "name" gives "%:name:s".
    std::string width = entry.len ? std::to_string(entry.len) : "";
    if (is_number(entry))
        return (zero_fill ? "%0" : "%") + width + (entry.conversion ? entry.conversion : 'd');
    return '%' + (entry.esc.empty() ? "" : ':' + entry.esc + ':') + width + 's';
}

std::string name_of(const clv_index_entry &entry) { return entry.var + (is_function(entry) ? "()" : ""); }

} // namespace

clv_index_split clv_index_string_split(const clv_index_list *list, const char *text, unsigned mask,
                                       unsigned flags)
{
    clv_index_split split;
    if (!text) {
        split.error = flags & INDEX_SPLIT_REQUIRED ? NO_TEXT : 0;
        return split;
    }
    cursor in{text};
    try {
        while (in.peek())
            split.parts.push_back(read_part(in, list, mask, flags & INDEX_SPLIT_PATH));
    } catch (split_error error) {
        // The parts read so far stay; the broken one was not yet added. The cursor stands where
        // reading stopped and gives the position below.
        split.error = error;
        if (error == NOT_IN_PATHS || error == COLON_IN_PATH)
            split.refused = in.peek();
    }
    split.line = in.line;
    split.column = in.column;
    return split;
}

std::string clv_index_error_string(int line, int column, int error)
{
    return error ? clv_strdup_printf(error_format(error), line + 1, column) : "";
}

std::string index_select_first_error(const clv_index_split &split)
{
    // A line break cannot be shown inside the sentence, so it gets the general one for its error.
    if (split.refused > ' ')
        return clv_strdup_printf(lang_get_string_fmt("index", "ERROR: at pos %d:%d not in a path: %c"),
                                 split.line + 1, split.column, split.refused);
    if (split.error)
        return clv_index_error_string(split.line, split.column, split.error);
    for (const clv_index_part &part : split.parts)
        if (part.error)
            return clv_index_error_string(part.line, part.column, part.error);
    return "";
}

std::string clv_index_string_gen_call(const std::vector<clv_index_part> &parts, const std::string &name,
                                      int call_typ)
{
    std::string format, values;
    // A copy, as the escape may be changed for this call alone.
    for (clv_index_part part : parts)
        if (part.data_typ == INDEX_TEXT) {
            // A percent sign in a text must be escaped, or the format would take it for a
            // conversion. The joined format is then escaped once more, as a string literal.
            format += clv_string_set_escape_char(part.var, '%');
        } else {
            if (call_typ == INDEX_CALL_SPRINTF_PATH && part.esc.empty())
                part.esc = "name";
            format += conversion(part, part.zero_fill);
            values += ", " + name_of(part);
        }
    // Each value brings its own comma: the text "a" and the token "%04d(n)" become "a%04d" , n.
    std::string arguments = '"' + lex_esc_str(format) + '"' + (values.empty() ? "" : ' ' + values);

    switch (call_typ) {
    case INDEX_CALL_NONE:
    case INDEX_CALL_KOMPLETTE:
    case INDEX_CALL_PRINTF_DATA_FILE: return "";
    case INDEX_CALL_SPRINTF: return "  sprintf(" + name + ", " + arguments + ");\n";
    case INDEX_CALL_MSPRINTF: return "  return(msprintf(" + arguments + "));\n";
    case INDEX_CALL_FPRINTF: return "  fprintf(" + name + ", " + arguments + ");\n";
    case PRINTF_META_DATA_FILE: return "  __func_printf_meta_data_file__(" + arguments + ");\n";
    case PRINTF_TAG_DATA_FILE: return "  __func_printf_tag_data_file__(" + arguments + ");\n";
    // Here and in the default case `name` goes in as a quoted text, not as a variable to write to.
    case INDEX_CALL_PREPEND_MULTI_PAGE_LIST:
        return "  __prepend_multi_page_list__(\"" + name + "\", " + arguments + ");\n";
    // The finished path is then written over itself through the escape "unixpath".
    case INDEX_CALL_SPRINTF_PATH:
        return "  sprintf(" + name + ", " + arguments + ");\n  sprintf(" + name + ", \"%:unixpath:s\", " +
               name + ");\n";
    default: return "  __append_multi_page_list__(\"" + name + "\", " + arguments + ");\n";
    }
}

std::string clv_index_parse(const std::string &name, const std::string &text, int call_typ)
{
    // Without a list, names are neither checked nor brought to their proper case; just faults of
    // form stop the call.
    clv_index_split split = clv_index_string_split(nullptr, text.c_str(), INDEX_FOR_ALL);
    if (!split.error)
        return clv_index_string_gen_call(split.parts, name, call_typ);
    LogPrint(LOG_TIME, "%s: %s >%s<\n", __func__, index_select_first_error(split).c_str(), text.c_str());
    return "";
}

std::string clv_index_gen_string(const clv_index_entry &entry)
{
    if (entry.data_typ == INDEX_TEXT)
        return clv_string_set_escape_char(entry.var, '%');
    // Zeros need a width above 1 to show: width 4 gives "%04d(n)", but width 1 gives "%1d(n)".
    return conversion(entry, entry.zero_fill && entry.len > 1) + '(' + name_of(entry) + ')';
}
