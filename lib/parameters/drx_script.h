#pragma once

#include "scanner/drx_req.h"

// Scanner scripts: plain texts of commands that drive one scanner step by step, to try a scanner or to repeat
// what a log shows:
//     open  set "dpi:300"  scan  path "pages"  image  close

struct drx_script_word; // a row of the table of commands, in drx_script_cmd.cpp

struct drx_script_cmd_rec {
    const drx_script_word *word;
    int line;
    std::string argument = {}, second_argument = {}; // empty: not given
};

struct drx_script {
    std::shared_ptr<drx_req> req = drx_new_req();
    std::vector<drx_script_cmd_rec> commands;
    std::string path = ".";                 // where images go that are given no name
    int image_count = 0, preview_count = 0; // the numbers of the next of these
    int loops = 1;                          // how often a run goes through the commands
    int verbose = 0;                        // else only results are shown
    bool has_sheet = false;                 // the scanner has one whose image is in no file yet
    bool goes_on = false; // with a session that it was given: "close" closes that, the end of a run does not
};

std::shared_ptr<drx_script> drx_script_new(const char *host, const char *proxy);
// Null: the file cannot be read, or has an error, which standard error tells.
std::shared_ptr<drx_script> drx_script_file(const char *host, const char *proxy, const char *file);
std::shared_ptr<drx_script> drx_script_mem(const char *host, const char *proxy, std::string_view text);

// Adds the commands of the text. False: it has an error.
bool drx_script_parse(drx_script &script, std::string_view text);

// Runs the commands on standard output. The first that fails ends the run, and its result is returned
// (drx_error_code); a stop does so within milliseconds.
int drx_script_exec(drx_script &script, std::stop_token stop = {});
// Closes the session, which would keep all others out. A scanner that does not answer is soon given up.
int drx_script_close(drx_script &script);

void drx_script_print_commands(); // a line for each

// Makes a script of the requests that a log shows. Without `script_file` it goes to standard output. 0, or 1.
int drx_script_gen(const char *log_file, const char *script_file);
