#include "job/trace_log.h"

#include "foundation/lang.h"

#include <algorithm>

namespace
{

constexpr job_text_field FIELDS[] = {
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

} // namespace

const job_text_field &trace_log_get_field(trace_log_text text) { return FIELDS[text]; }

const char *trace_log_get_label(trace_log_text text)
{
    const char *const LABELS[] = {
        lang_get_string("job", "Trace log path"),    lang_get_string("job", "Trace log file name"),
        lang_get_string("job", "Trace log prefix"),  lang_get_string("job", "Trace log entry prefix"),
        lang_get_string("job", "Trace log entry"),   lang_get_string("job", "Trace log entry postfix"),
        lang_get_string("job", "Trace log postfix"),
    };
    return LABELS[text];
}

trace_log::trace_log() { std::ranges::transform(FIELDS, text.begin(), &job_text_field::otherwise); }

trace_log clv_trace_log_read_index_strings(kvn_cfg &index_strings)
{
    trace_log log;
    log.on = job_text_read_number(index_strings, "__var_trace_log_on__") != 0;
    log.schema = std::clamp(job_text_read_number(index_strings, "__var_trace_log_schema__"), 1, 1000);
    log.entry_schema =
        std::clamp(job_text_read_number(index_strings, "__var_trace_log_entry_schema__"), 0, 1000);
    for (int i = 0; i < TRACE_LOG_TEXTS; ++i)
        log.text[i] = job_text_read(index_strings, FIELDS[i]);
    return log;
}

std::string clv_trace_log_check_error(const trace_log &log, trace_log_text text, const clv_index_list &list)
{
    return job_text_check_error(FIELDS[text], trace_log_get_label(text), log.text[text], list);
}

void clv_trace_log_get_function_list(const trace_log &log, clv_index_list &list)
{
    for (int i = 0; i < TRACE_LOG_TEXTS; ++i)
        job_text_add_function(list, FIELDS[i], log.text[i]);
    job_text_add_number(list, "__var_trace_log_on__", log.on);
    job_text_add_number(list, "__var_trace_log_schema__", log.schema);
    job_text_add_number(list, "__var_trace_log_entry_schema__", log.entry_schema);

    clv_index_entry full_path;
    full_path.func = "__func_trace_log_full_path__";
    full_path.index_typ = INDEX_BUILTIN;
    full_path.data_typ = INDEX_STRING_FUNCTION;
    full_path.body = FULL_PATH;
    clv_index_list_append(list, std::move(full_path));
}
