#pragma once

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>

// What users' scripts ask of the main window and of the open job. From any thread: the work is done on the
// GUI thread, and waited for until `stop`. Results are 0 when it was done, and 1 when not, such as without
// the window or the job that it needs.

int KvnIfJobOpen(const std::stop_token &stop = {});  // 1: there is one
int KvnSingleScan(const std::stop_token &stop = {}); // off the GUI thread with its page
std::string KvnGetScannerID(const std::stop_token &stop = {});
int KvnSelectScanner(const char *id, const std::stop_token &stop = {});
// 1: this version is as new as the script wants it. Else the user is told, and 0.
int KvnCheckVersion(int wanted, const std::stop_token &stop = {});

int KvnMiscSleep(int seconds, const std::stop_token &stop = {});

// Variables that scripts keep with the job. They are written when it is closed, and by the last of these. A
// missing one gets the value that was asked for it.
int KvnIoJobVarSaveInt(const char *name, int64_t value, const std::stop_token &stop = {});
int KvnIoJobVarSaveStr(const char *name, const char *text, const std::stop_token &stop = {});
int64_t KvnIoJobVarReadInt(const char *name, int64_t otherwise, const std::stop_token &stop = {});
std::optional<std::string> KvnIoJobVarReadStr(const char *name, const char *otherwise,
                                              const std::stop_token &stop = {});
int KvnIoJobVarFlush(const std::stop_token &stop = {});

void embedded_job_vars_close(); // for the main window, when another job is opened or none
