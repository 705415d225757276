#pragma once

#include <optional>
#include <stop_token>
#include <string>

// The settings of the main window for users' scripts. From any thread: the work is done on the GUI thread,
// and waited for until `stop`. Without a scanner, nothing happens.

int SettingsSet(const std::string &name, const std::string &value,
                const std::stop_token &stop = {}); // 0, or 1: not set
std::optional<std::string> SettingsGet(const std::string &name, const std::stop_token &stop = {});

// All of them, as a value string (parameters/drx_par_str.h).
void SettingsSetStr(const std::string &settings, const std::stop_token &stop = {});
std::string SettingsGetStr(const std::stop_token &stop = {});

// Under a name in the open job, where the user finds them too.
void SettingsSave(const std::string &name, const std::stop_token &stop = {});
void SettingsRestore(const std::string &name, const std::stop_token &stop = {});
