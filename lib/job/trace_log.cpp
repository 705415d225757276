#include "job/trace_log.h"

#include "foundation/lang.h"
#include "naming/clv_index_string.h"

#include <algorithm>
#include <cstdlib>

namespace
{

constexpr trace_log_field FIELDS[] = {
    {INDEX_FOR_TRACE_PATH, true, "trace_log_path", "%s(finalize_path)/%s(job_name)"},
    {INDEX_FOR_TRACE_FILE, true, "trace_log_file", "%s(job_name).idx"},
    {INDEX_FOR_TRACE_PREFIX, false, "trace_log_prefix", ""},
    {INDEX_FOR_TRACE_ENTRY_PREFIX, false, "trace_log_entry_prefix", ""},
    {INDEX_FOR_TRACE_ENTRY | 1u << 28, false, "trace_log_entry", ""},
    {INDEX_FOR_TRACE_ENTRY_POSTFIX, false, "trace_log_entry_postfix", ""},
    {INDEX_FOR_TRACE_POSTFIX, false, "trace_log_postfix", ""},
};

constexpr char FULL_PATH[] =
    " __func_trace_log_file__();\n"
    " __func_trace_log_path__();\n"
    R"(  sprintf(__var_trace_log_full_path__, "%s/%s",  __var_trace_log_path__ , __var_trace_log_file__ );)"
    "\n"
    "  return(__var_trace_log_full_path__);\n";

std::string stored(kvn_cfg &cfg, const std::string &name, const char *key, const char *otherwise)
{
    return kvn_cfg_id_get_str(cfg.root, kvn_cfg_build_name({"IndexStrings.Default", name, key}), otherwise);
}

std::string label_of(trace_log_text text)
{
    const char *const LABELS[] = {
        lang_get_string("job", "Trace log path"),    lang_get_string("job", "Trace log file name"),
        lang_get_string("job", "Trace log prefix"),  lang_get_string("job", "Trace log entry prefix"),
        lang_get_string("job", "Trace log entry"),   lang_get_string("job", "Trace log entry postfix"),
        lang_get_string("job", "Trace log postfix"),
    };
    return LABELS[text];
}

int stored_number(kvn_cfg &cfg, const char *name) { return atoi(stored(cfg, name, "def", "0").c_str()); }

void add_variable(clv_index_list &list, const char *name, int value)
{
    clv_index_entry entry;
    entry.var = name;
    entry.def = std::to_string(value);
    entry.index_typ = INDEX_BUILTIN;
    entry.data_typ = INDEX_INT;
    entry.declare = 1;
    clv_index_list_append(list, std::move(entry));
}

} // namespace

const trace_log_field &trace_log_get_field(trace_log_text text) { return FIELDS[text]; }

trace_log::trace_log() { std::ranges::transform(FIELDS, text.begin(), &trace_log_field::otherwise); }

trace_log clv_trace_log_read_index_strings(kvn_cfg &index_strings)
{
    trace_log log;
    log.on = stored_number(index_strings, "__var_trace_log_on__") != 0;
    log.schema = std::clamp(stored_number(index_strings, "__var_trace_log_schema__"), 1, 1000);
    log.entry_schema = std::clamp(stored_number(index_strings, "__var_trace_log_entry_schema__"), 0, 1000);
    for (int i = 0; i < TRACE_LOG_TEXTS; ++i)
        log.text[i] = stored(index_strings, std::string("__func_") + FIELDS[i].name + "__", "body",
                             FIELDS[i].otherwise);
    return log;
}

std::string clv_trace_log_check_error(const trace_log &log, trace_log_text text, const clv_index_list &list)
{
    const trace_log_field &field = FIELDS[text];
    std::string error = index_select_first_error(clv_index_string_split(
        &list, log.text[text].c_str(), field.wise, field.path ? +INDEX_SPLIT_PATH : 0u));
    return error.empty() ? "" : label_of(text) + ':' + error;
}

void clv_trace_log_get_function_list(const trace_log &log, clv_index_list &list)
{
    clv_index_entry entry;
    entry.index_typ = INDEX_BUILTIN;
    entry.data_typ = INDEX_INT_FUNCTION;
    for (int i = 0; i < TRACE_LOG_TEXTS; ++i) {
        entry.func = std::string("__func_") + FIELDS[i].name + "__";
        entry.var = std::string("__var_") + FIELDS[i].name + "__";
        entry.body = log.text[i];
        entry.call_typ = FIELDS[i].path ? INDEX_CALL_SPRINTF_PATH : INDEX_CALL_SPRINTF;
        clv_index_list_append(list, entry);
    }
    add_variable(list, "__var_trace_log_on__", log.on);
    add_variable(list, "__var_trace_log_schema__", log.schema);
    add_variable(list, "__var_trace_log_entry_schema__", log.entry_schema);

    clv_index_entry full_path;
    full_path.func = "__func_trace_log_full_path__";
    full_path.index_typ = INDEX_BUILTIN;
    full_path.data_typ = INDEX_STRING_FUNCTION;
    full_path.body = FULL_PATH;
    clv_index_list_append(list, std::move(full_path));
}
