#pragma once

#include "scanner/drx_req.h"

#include <string>

// What a scanner says about itself when it is asked at an address. Each call takes seconds where nobody
// answers: it belongs on a worker.

struct scanner_answer {
    int error = DRX_OK; // else it did not answer
    std::string text;   // for the user: why not, and the scanner's own lines
    drx_scanner_info info;
    std::string mac2; // of its second address
};
scanner_answer ask_scanner(const std::string &host, const std::string &proxy, const std::stop_token &stop);
// Asks at the second address, too, when the scanner has named one.
scanner_answer ask_scanner_all(const std::string &host, const std::string &proxy,
                               const std::stop_token &stop);

// The same for a scanner that has just been woken: it is asked up to 120 times, a second apart, until it
// answers. `before` runs before each question.
scanner_answer await_scanner(const std::string &host, const std::string &proxy, const std::stop_token &stop,
                             const std::function<void()> &before = {});
