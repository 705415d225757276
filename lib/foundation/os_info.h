#pragma once

#include <string>

// The operating system in one line, such as "Debian GNU/Linux 12 (bookworm), Linux 6.1.0-18-amd64, x86_64".
// It stands at the head of every process log, and naming scripts can read it.
const std::string &get_os_string();
