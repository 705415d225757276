#pragma once

#include "http_server.h"

// What can go wrong with a scanner, by name: "paperjam" and so on. "none" is the first.
struct scanner_fault {
    const char *name;
    const char *meaning; // for the user
    const char *at;      // the commands that it strikes, as words; empty: all
    const char *status;  // in place of the command's own status line; null: that one stays
    int http = 200;      // in place of everything
    http_reply::ending end = http_reply::WHOLE;
};

constexpr scanner_fault SCANNER_FAULTS[] = {
    {"none", "all is well", "", nullptr},
    {"paperjam", "error 18", "scan",
     "ERROR 18 Paper%20jam Open%20the%20cover%20and%20take%20the%20sheet%20out"},
    {"cover", "an error that only the scanner has a text for", "scan",
     "ERROR 24 The%20cover%20is%20open Please%20close%20it"},
    {"nopaper", "error 15", "scan", "ERROR 15 No%20document Put%20a%20document%20on%20the%20glass"},
    {"warmup", "error 9", "scan", "ERROR 9 The%20lamp%20is%20warming%20up Please%20wait"},
    {"camera", "critical error 23", "scan", "CRITICAL 23 Camera%20failure Please%20call%20the%20service"},
    {"whitebalance", "warning 144; the page is scanned all the same", "scan",
     "WARNING 144 The%20white%20balance%20is%20old"},
    {"noimage", "error 33", "check image preview", "ERROR 33 No%20image%20available"},
    {"busy", "error 1", "drxopen", "ERROR 1 The%20scanner%20is%20in%20use"},
    {"lost", "error 2: the session is forgotten", "scan", "ERROR 2 Unknown%20session"},
    {"nostatus", "a reply without its status line", "scan", ""},
    {"cut", "the connection ends halfway", "image preview download", nullptr, 200, http_reply::CUT},
    {"reset", "the connection is reset halfway", "image preview download", nullptr, 200, http_reply::RESET},
    {"silent", "no answer at all", "", nullptr, 200, http_reply::SILENT},
    {"redirect", "HTTP 302, to the same address", "", nullptr, 302},
    {"foreign", "HTTP 404 from another maker's server", "", nullptr, 404},
    {"http401", "HTTP 401", "", nullptr, 401},
    {"http404", "HTTP 404", "", nullptr, 404},
    {"http500", "HTTP 500", "", nullptr, 500},
    {"http503", "HTTP 503", "", nullptr, 503},
};

// What only a simulation has: each is an option of the program, and can be changed while it runs.
struct scanner_control {
    const char *line; // as a parameter; an enum without values has the faults' names
    const char *meaning;
};
constexpr scanner_control SCANNER_CONTROLS[] = {
    {"fault: none [enum]", "what goes wrong, see below"},
    {"fault_at: default [string]",
     "the commands that it strikes (\"scan image\"), in place of the usual ones"},
    {"fault_after: 0 [range] 0 1000000", "how often all goes well before"},
    {"fault_count: 0 [range] 0 1000000", "how often it strikes; 0: until it is \"none\" again"},
    {"delay: 100 [range] 0 1000", "percent of the time that a real scanner takes; 0 is what -fast sets"},
    {"answer_time: 0 [range] 0 60000", "milliseconds that every request takes, besides what it does"},
    {"sessions: yielding [enum] yielding strict",
     "strict: a session that only listens for events keeps others out, too"},
    {"head: whole [enum] whole lines", "lines: the head of a reply comes line by line"},
    {"flash_time: 0 [range] 0 60000",
     "milliseconds that it takes nothing more, halfway through an upload: slow flash memory"},
    {"rate: 0 [range] 0 1000000", "kilobytes a second for images; 0: as fast as it goes"},
    {"sheets: 5 [range] 1 1000000", "sheets in the tray, for scanmode:continuous"},
    {"document: yes [enum] yes no", "whether a document lies on the glass"},
    {"hostname: scan01-001122AABBCC [string]", "its name, with its hardware address at the end"},
    {"firmware: 6.98 [string]", "its firmware version"},
};
