#pragma once

#include "dialog/widget_class.h"
#include "job/trace_log.h"

#include <memory>

// The page of a job's trace log. Signals: "trace-log-index-test", when the user wants to see what its texts
// give; "trace-log-check-error", after each change.

GType clv_trace_log_get_type();

GtkWidget *clv_trace_log_new();
void clv_trace_log_set_index_list(GtkWidget *page, std::shared_ptr<const clv_index_list> variables);
void clv_trace_log_set(GtkWidget *page, const trace_log &log);
trace_log clv_trace_log_get(GtkWidget *page);
// The first text with an error: a sentence for the user, which names it; empty: none.
std::string clv_trace_log_check_error(GtkWidget *page);
