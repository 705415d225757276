#pragma once

#include <gtk/gtk.h>

#include <optional>
#include <stop_token>
#include <string>

// The open job window for users' scripts. From any thread: the work is done on the GUI thread, and waited for
// until `stop`. Without a job window, nothing happens.

int JobSetJobIndexStr(const std::string &name, const std::string &value,
                      const std::stop_token &stop = {}); // 0, or 1: not set
std::optional<std::string> GetJobIndexStr(const std::string &name, const std::stop_token &stop = {});
int SetJobMsg(int type, const std::string &text, const std::stop_token &stop = {}); // a clv_status_line_type
bool IfJobWidgetOpen();

// By the job window: the first one that is open.
void embedded_job_init(GtkWidget *window);
void embedded_job_deinit(GtkWidget *window);
