/*
 * Turns a list of naming entries into the text of a job's naming script and writes it beside a
 * list of the variables in use. Functions are generated first, because splitting their index
 * strings shows which variables they need and sets declare on those entries; only then can the
 * init section be made from the flags. index_build_name_script keeps to this order, and callers
 * that use the parts by themselves must do so too.
 */
#include "naming/clv_index_script.h"

#include "config/kvn_cfg_whole.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/replace_file.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdlib>
#include <cstring>

namespace
{

// The length of the escape that begins the text; 0: the backslash is only a character.
size_t escape_length(std::string_view text)
{
    constexpr std::string_view ESCAPES = "\"\\ntr0ab";
    auto is_hex = [&](size_t at) { return isxdigit(static_cast<unsigned char>(text[at])); };
    if (text.size() < 2 || text[0] != '\\')
        return 0;
    if (ESCAPES.find(text[1]) != text.npos)
        return 2;
    // \x41 and \X41 count as one escape of four characters; \xg1 gives 0. The size is tested
    // before the digits are read.
    return text.size() >= 4 && (text[1] | 0x20) == 'x' && is_hex(2) && is_hex(3) ? 4 : 0;
}

// Users write "\n" where they want a new line, and a quote without knowing that it needs an escape.
std::string first_text(std::string_view text)
{
    std::string out = "\"";
    while (!text.empty()) {
        size_t length = escape_length(text);
        // A finished escape is copied untouched, since writing it character by character would
        // escape its backslash again. A lone backslash at the end has length 0 and goes through
        // lex_write_char.
        if (length)
            out += text.substr(0, length);
        else
            lex_write_char(out, text[0]);
        text.remove_prefix(std::max<size_t>(length, 1));
    }
    return out + '"';
}

std::string first_number(const std::string &text)
{
    // Yields a plain decimal whatever the text holds: "007" gives 7, "12abc" gives 12, and empty
    // text or letters give 0.
    return std::to_string(static_cast<int>(strtoll(text.c_str(), nullptr, 10)));
}

std::string declaration(const clv_index_entry &entry)
{
    constexpr const char *STORAGE[] = {"", "persistent ", "local ", "evolving "};
    // The range test guards the index into STORAGE; other numbers give no keyword. With 1,
    // INDEX_INT, var n and def "007" the line is "persistent int n = 7;".
    std::string storage =
        entry.storage_class >= 1 && entry.storage_class <= 3 ? STORAGE[entry.storage_class] : "";
    switch (entry.data_typ) {
    case INDEX_INT: return storage + "int " + entry.var + " = " + first_number(entry.def) + ";\n";
    case INDEX_STRING: return storage + "string " + entry.var + " = " + first_text(entry.def) + ";\n";
    case INDEX_INT_FUNCTION: return "prototype int " + entry.func + "();\n";
    case INDEX_STRING_FUNCTION: return "prototype string " + entry.func + "();\n";
    default: return "";
    }
}

// Script text grows at both ends: declarations come first.
void add_statements(std::string &script, const clv_index_entry &entry)
{
    // Inserting at the front puts the init of later entries before that of earlier ones, while the
    // functions keep the list's order.
    if (!entry.init.empty())
        script.insert(0, "init\n{\n" + entry.init + "\n}  /* */\n");
    // A line marker as C preprocessors write it: 1 enters the named file, and the 2 below returns,
    // so that messages about later functions don't name this source.
    if (!entry.source.empty())
        script += "# 1 \"" + lex_esc_str(entry.source) + "\" 1\n";
    if (!entry.body.empty())
        script += "function " + entry.func + "\n{\n" + entry.body + "\n}  /* " + entry.func + " */\n";
    if (!entry.source.empty())
        script += "# 1 \"num-script\" 2\n";
}

void declare_used(clv_index_list &list, const clv_index_part &part)
{
    // Compares with regard to case, unlike index_list_search_entry_by_id, and flags only the first
    // match.
    auto entry = std::find_if(list.begin(), list.end(),
                              [&](const clv_index_entry &other) { return other.func == part.var; });
    if (entry != list.end() && !entry->predeclared)
        entry->declare = 1;
}

void add_index_string(std::string &script, clv_index_list &list, const clv_index_entry &entry,
                      std::vector<clv_index_part> &parts)
{
    clv_index_split split = clv_index_string_split(&list, entry.body.c_str(), INDEX_FOR_ALL);
    // A faulty index string costs only its own function: it is logged, declares nothing, and the
    // caller goes on with the next entry.
    if (split.error) {
        LogPrint(LOG_TIME, "%s: %s %s\n", __func__, entry.func.c_str(),
                 index_select_first_error(split).c_str());
        return;
    }
    script += "function " + entry.func + "\n{\n" + entry.body_pre +
              clv_index_string_gen_call(split.parts, entry.var, entry.call_typ) + entry.body_post + "}\n\n";
    for (clv_index_part &part : split.parts)
        if (part.data_typ != INDEX_TEXT && !part.error) {
            // Must come before the move, which may empty part.var. It changes a flag but never the
            // list's size, as the caller is still looping over the list and `entry` refers into
            // it.
            declare_used(list, part);
            parts.push_back(std::move(part));
        }
}

// A function that a user chose for the numbering or the metadata is there once more, under its purpose.
bool is_chosen(const clv_index_entry &entry)
{
    return entry.index_typ == INDEX_USER && entry.data_typ == INDEX_STRING_FUNCTION &&
           entry.func != entry.var;
}

int write_used_variables(const std::vector<clv_index_part> &parts, const clv_index_list &list,
                         const std::string &path)
{
    auto cfg = kvn_cfg_from_mem("");
    const auto add = [&cfg](const std::string &name) {
        kvn_cfg_id_set_int(cfg->root, kvn_cfg_build_name({"UsedVariables", name, "used"}), 1);
    };
    for (const clv_index_part &part : parts)
        add(part.var);
    // Chosen functions are called under another name, so their var is recorded here in addition to
    // what the index strings mention.
    for (const clv_index_entry &entry : list)
        if (is_chosen(entry))
            add(entry.var);
    return kvn_cfg_write_whole(*cfg, path);
}

} // namespace

std::vector<std::string> clv_index_gen_init_section(const clv_index_list &list)
{
    std::vector<std::string> lines;
    // Depends on the flags that clv_index_gen_functions sets; called before it, variables used
    // only in index strings would be missing.
    for (const clv_index_entry &entry : list)
        if (entry.declare && !entry.predeclared)
            lines.push_back(declaration(entry));
    return lines;
}

std::vector<std::string> clv_index_gen_cmds(const clv_index_list &list)
{
    std::vector<std::string> lines;
    for (const clv_index_entry &entry : list)
        if (std::string line = clv_index_parse(entry.var, entry.body, entry.call_typ); !line.empty())
            lines.push_back(line);
    return lines;
}

std::string clv_index_gen_functions(clv_index_list &list, std::vector<clv_index_part> &parts)
{
    std::string script;
    for (const clv_index_entry &entry : list) {
        if (entry.hide)
            continue;
        switch (entry.call_typ) {
        // Such a body brings its own function heads, so it is appended bare, with its declarations
        // put before all that was collected so far.
        case INDEX_CALL_KOMPLETTE: script.insert(0, entry.init) += entry.body; break;
        case INDEX_CALL_NONE:
        case INDEX_CALL_PRINTF_DATA_FILE: add_statements(script, entry); break;
        default: add_index_string(script, list, entry, parts);
        }
    }
    return script;
}

// The list is taken by value because generating sets declare in it; the caller's entries stay as
// they were. An empty result means success, other text is a message for the user.
std::string index_build_name_script(clv_index_list list, const std::string &directory,
                                    const std::string &name)
{
    std::vector<clv_index_part> parts;
    std::string functions = clv_index_gen_functions(list, parts);
    // Of several variables with one name the first one's value holds: it is declared last.
    std::string script = "init {\n";
    std::vector<std::string> declarations = clv_index_gen_init_section(list);
    for (auto line = declarations.rbegin(); line != declarations.rend(); ++line)
        script += *line;
    script += "}\n" + functions;

    // Written before the script: if this fails, the old script stays in place. If the script fails
    // afterwards, the list of used variables is already the new one.
    if (write_used_variables(parts, list, gen_path({directory, "used-var"})))
        return lang_get_string("job", "ERROR: open used var list file");
    std::string path = gen_path({directory, name});
    if (replace_file(path.c_str(), script) == REPLACE_OK)
        return "";
    LogPrint(LOG_TIME, "%s: ERROR write >%s< %s\n", __func__, path.c_str(), strerror(errno));
    return lang_get_string("job", "ERROR: open name script");
}
