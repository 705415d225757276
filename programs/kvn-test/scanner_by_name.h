#pragma once

#include "scanner/kvn_scanner_cfg.h"

// The scanners of a directory by the names that the user sees: "Reading room - 00:11:22:33:44:55". Each
// search renews "scanner-name-list.kvn-cfg" there, in which other programs find the id to a name.

// In any case of letters; the name alone will do where only one has it. Empty: no such scanner.
std::string kvn_scanner_cfg_get_id(const std::string &directory, const char *name);
kvn_scanner_cfg kvn_scanner_cfg_get_scanner(const std::string &directory,
                                            const char *name); // as ..._read_file
