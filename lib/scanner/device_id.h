#pragma once

#include <array>
#include <string>

// The numbers by which a scanner tells its model.
using device_numbers = std::array<int, 3>;

// "UserFormat-007-000-00" and, with a suffix, "...-suffix". The name may be absent.
std::string gen_device_id(const char *name, const device_numbers &model, const char *suffix = nullptr);

// The file of that kind ("par-check", "model-cfg") that fits a scanner best: the newest that is not newer
// than its firmware, and there the one for its exact model before those for its model group, its model series
// and for all. They lie in <base>/<area>/<firmware version>/<device id>. Empty when there is none.
std::string gen_check_cfg_file_name(const char *base, const char *area, const std::array<int, 2> &firmware,
                                    const device_numbers &model, const char *kind);
