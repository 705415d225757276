/*
 * Builds the text of an image-format file from the parts of one custom format. Variables and
 * statements are collected per function in custom_format_script, and custom_printf and
 * custom_command compose statements that print when the script runs. Their statement() only
 * returns text, which still has to be passed to line() to become part of a function. The prefix
 * has to be set before that, because names and lines take it in at the moment of the call.
 * custom_format_file_text comes last and turns everything collected into configuration groups.
 */
#include "job/custom_format_script.h"

#include "config/kvn_cfg_text.h"
#include "foundation/clv_lex.h"
#include "foundation/clv_str.h"
#include "naming/clv_index_script.h"

namespace
{

// Indexed by custom_function, so the order must be that of the enum. The assertion below compares
// only the counts; two swapped names would pass it.
constexpr const char *FUNCTION_NAMES[] = {
    "init",
    "gen_tmp_file_names",
    "gen_page_file_names",
    "gen_page_vars",
    "gen_page_finalize_cmds",
    "gen_mpage_file_names",
    "gen_file_check",
    "gen_exiftool_options",
    "gen_text_file",
    "gen_path_check_list",
    "gen_mpage_prefix",
    "gen_mpage_entry",
    "gen_mpage_postfix",
    "gen_trace_prefix",
    "gen_trace_entry_prefix",
    "gen_trace_entry",
    "gen_trace_entry_postfix",
    "gen_trace_postfix",
    "finalize_create_postfix",
};
static_assert(std::size(FUNCTION_NAMES) == CUSTOM_FUNCTIONS);

constexpr unsigned WISE = 0x80000000;

// Puts nothing between the lines, so each has to bring its own line end.
std::string joined(const std::vector<std::string> &lines)
{
    std::string text;
    for (const std::string &line : lines)
        text += line;
    return text;
}

// Jobs call some functions only when the format needs them.
bool is_left_out(const custom_format_script &script, int function)
{
    // Only the body counts: variables alone do not keep one of these functions. The three mpage
    // functions stand or fall together with the entry, so a prefix with statements is dropped too
    // when the entry has none.
    switch (function) {
    case GEN_EXIFTOOL_OPTIONS: return script.functions[GEN_EXIFTOOL_OPTIONS].body.empty();
    case GEN_MPAGE_PREFIX:
    case GEN_MPAGE_ENTRY:
    case GEN_MPAGE_POSTFIX: return script.functions[GEN_MPAGE_ENTRY].body.empty();
    default: return false;
    }
}

// With the prefix "abc" and the short name "init", the group, its "func", "id" and "var" are all
// "__abc_init__", and the source is "function:__abc_init__".
void add_function(kvn_cfg_item &list, const std::string &prefix, const char *short_name,
                  const custom_format_script::function &function)
{
    const std::string name = "__" + prefix + '_' + short_name + "__";
    kvn_cfg_item &group = *kvn_cfg_get_add_group(list, name);
    kvn_cfg_id_set_str(group, "source", ("function:" + name).c_str());
    for (const char *key : {"func", "id", "var"})
        kvn_cfg_id_set_str(group, key, name.c_str());
    kvn_cfg_id_set_str(group, "prompt", prefix.c_str());
    // The same variables are used twice: here for the init section, and below as commands that go
    // ahead of the statements, which can then rely on the values.
    kvn_cfg_id_set_str(group, "init", joined(clv_index_gen_init_section(function.variables)).c_str());
    // A function without statements is one too: the blank keeps it.
    kvn_cfg_id_set_str(group, "body",
                       (joined(clv_index_gen_cmds(function.variables)) + function.body + " ").c_str());
    kvn_cfg_id_set_str(group, "help", "");
    kvn_cfg_id_set_int(group, "typ", INDEX_USER);
    kvn_cfg_id_set_int(group, "data_typ", INDEX_STRING_FUNCTION);
    for (const char *key : {"storage_class", "declare", "call_typ"})
        kvn_cfg_id_set_int(group, key, 0);
    kvn_cfg_id_set_int(group, "locked", 1);
    kvn_cfg_id_set_uint(group, "wise", WISE);
}

} // namespace

// ---- functions ----

std::string custom_format_script::variable(custom_function where, std::string_view variable,
                                           const std::string &value, const std::string &first, int call_typ)
{
    clv_index_entry entry;
    entry.func = entry.var = name(variable);
    entry.def = first;
    entry.body = value;
    entry.index_typ = INDEX_BUILTIN;
    entry.data_typ = INDEX_STRING;
    entry.call_typ = call_typ;
    entry.declare = 1;
    // Entries are appended without a look at earlier ones, so a name given twice has two entries,
    // in the order of the calls.
    functions[where].variables.push_back(entry);
    return entry.var;
}

void custom_format_script::number(custom_function where, std::string_view variable, const std::string &value)
{
    // The value goes in as the first value and the index string stays empty. The entry is made as
    // a string, and the next line changes the type of the last entry, so nothing may be added to
    // this function in between.
    this->variable(where, variable, "", value, INDEX_CALL_NONE);
    functions[where].variables.back().data_typ = INDEX_INT;
}

std::string custom_format_script::tmp_file(std::string_view variable)
{
    // The full name serves as the ending, which keeps the files of different variables apart:
    // "ocr" with the prefix "abc" gives "%s(image_tmp).abc_ocr".
    return this->variable(GEN_TMP_FILE_NAMES, variable, "%s(image_tmp)." + name(variable), "");
}

void custom_format_script::line(custom_function where, std::string_view statement)
{
    std::string &body = functions[where].body;
    // Each round copies what stands before the mark, adds the prefix and drops both from the view,
    // so an inserted prefix is not searched again. With "abc", "<P>_a = <P>_b;" becomes "abc_a =
    // abc_b;".
    for (size_t at; (at = statement.find("<P>")) != statement.npos; statement.remove_prefix(at + 3))
        body.append(statement.substr(0, at)).append(prefix);
    body.append(statement) += '\n';
}

// ---- statements ----

custom_printf &custom_printf::text(std::string_view text)
{
    // The order matters: first the percent signs for the printf, then the whole for the string
    // literal that statement() puts it in.
    format_ += lex_esc_str(clv_string_set_escape_char(std::string(text), '%'));
    return *this;
}

custom_printf &custom_printf::value(std::string_view conversion, std::string_view variable)
{
    // The conversion goes in unescaped, or it would be printed as text. Adding the variable in the
    // same call keeps conversions and values in step.
    format_ += conversion;
    values_.append(", ").append(variable);
    return *this;
}

std::string custom_printf::statement() const { return "  " + call_ + '"' + format_ + '"' + values_ + ");"; }

custom_command::custom_command(std::string_view debug, std::string_view keys)
    : line_("fprintf(__var_finalize_cmd_fp__, ")
{
    // `keys` follows without a separator and therefore has to begin with a blank.
    line_.text("callext version=2 encoding=unicode retvalok=0" + std::string(keys));
    key("debug", debug);
}

custom_command &custom_command::key(std::string_view key, std::string_view before, std::string_view variable,
                                    std::string_view after)
{
    // Text is escaped here for the quoted string in the command file and again by text() for the
    // script. The key "srcfile" with a variable and the ending ".tif" prints
    // srcfile="%:str:s.tif", the conversion standing inside the quotes.
    line_.text(' ' + std::string(key) + "=\"" + lex_esc_str(before));
    if (!variable.empty())
        line_.value("%:str:s", variable);
    line_.text(lex_esc_str(after) + '"');
    return *this;
}

// The end of the line is added to a copy, so the command can be asked for its statement again or
// be given more keys afterwards.
std::string custom_command::statement() const { return custom_printf(line_).text(";\n").statement(); }

// ---- the file ----

std::string custom_format_file_text(const custom_format_file &format, const custom_format_script &script)
{
    auto cfg = kvn_cfg_from_mem("");
    kvn_cfg_item &group = *kvn_cfg_get_add_group(cfg->root, "ImageFormats.NewFormat");
    auto number = [&](const char *key, int value) { kvn_cfg_id_set_int(group, key, value); };
    auto text = [&](const char *key, const std::string &value) {
        kvn_cfg_id_set_str(group, key, value.c_str());
    };
    if (!format.source.empty())
        text("source", format.source);
    number("custom_format", format.intermediate ? 2 : 1);
    number("vr_recover", format.recovers);
    number("declare", 1);
    number("multipage", format.multi_page ? 3 : 0);
    number("repl_img_ext", format.has_ext);
    number("set_img_ext", format.has_ext);
    number("org_img_ext", 0);
    text("prefix", script.prefix);
    text("image_src", format.image_src);
    text("ext", format.ext);
    text("label_text", format.label);
    text("default_name", "%s(job_name)-%04d(page_number)");
    text("cmd_entry", " ");

    kvn_cfg_item &list = *kvn_cfg_get_add_group(cfg->root, "FunctionList");
    // The index selects both the name and the function. Functions that are not left out get a
    // group even when nothing was written to them.
    for (int function = 0; function < CUSTOM_FUNCTIONS; ++function)
        if (!is_left_out(script, function))
            add_function(list, script.prefix, FUNCTION_NAMES[function], script.functions[function]);
    return kvn_cfg_write_text(*cfg);
}
