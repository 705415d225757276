/*
 * Checks that the settings of the trace log survive being stored as index functions, and that
 * faulty texts are reported. The first test copies the function list into a configuration by hand
 * and reads it back.
 */
#include "job/trace_log.h"

#include <gmock/gmock.h>

TEST(trace_log, is_kept_in_its_functions)
{
    trace_log log;
    EXPECT_EQ(log.text[TRACE_LOG_FILE], "%s(job_name).idx");
    log.on = true;
    log.schema = 2;
    log.entry_schema = 3;
    log.text[TRACE_LOG_ENTRY] = "%s(image_name)\n";
    clv_index_list list;
    clv_trace_log_get_function_list(log, list);
    ASSERT_EQ(list.size(), 11u);
    EXPECT_EQ(list[0].call_typ, INDEX_CALL_SPRINTF_PATH);
    EXPECT_EQ(list[4].func, "__func_trace_log_entry__");

    auto cfg = kvn_cfg_from_mem("");
    for (const clv_index_entry &entry : list) {
        const std::string group = "IndexStrings.Default." + entry.func;
        // Only def and body are stored, so these two have to carry the switch, both schemas and
        // all texts.
        kvn_cfg_id_set_str(cfg->root, group + ".def", entry.def.c_str());
        kvn_cfg_id_set_str(cfg->root, group + ".body", entry.body.c_str());
    }
    trace_log read = clv_trace_log_read_index_strings(*cfg);
    EXPECT_EQ(read.on, log.on);
    EXPECT_EQ(read.schema, log.schema);
    EXPECT_EQ(read.entry_schema, log.entry_schema);
    EXPECT_EQ(read.text, log.text);
    // An empty configuration gives the default texts.
    EXPECT_EQ(clv_trace_log_read_index_strings(*kvn_cfg_from_mem("")).text, trace_log().text);
}

TEST(trace_log, tells_what_is_wrong_with_a_text)
{
    clv_index_list list;
    clv_index_get_builtin_list(list);
    trace_log log;
    // Every default text must pass before one is spoiled.
    for (int text = 0; text < TRACE_LOG_TEXTS; ++text)
        EXPECT_EQ(clv_trace_log_check_error(log, trace_log_text(text), list), "") << text;
    log.text[TRACE_LOG_PATH] = "%s(no_such)";
    // Position 0 means that the message starts with the name of the field.
    EXPECT_EQ(clv_trace_log_check_error(log, TRACE_LOG_PATH, list).find("Trace log path:ERROR"), 0u);
}
