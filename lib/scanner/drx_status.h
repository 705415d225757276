#pragma once

#include "scanner/drx_req.h"

// The scanner's replies: lines of a keyword, a colon and values, closed by a "Status:" line that says how the
// command went. All of them end up in the connection.

// Reads one line. True for the status line, with which the reply ends.
bool drx_parse_status_line(drx_req &req, const std::string &line);

// Reads a reply up to its status line; lines before it go to `take_line`, when there is one. The result of
// the command: DRX_API_ERR_STATUS_MISSING when nothing says how it went.
int drx_parse_status(drx_req &req, clv_http_response &reply,
                     const std::function<int(const std::string &line)> &take_line = {});

// The reply is a status text, or a page for browsers: not the file that was asked for.
bool drx_is_status_reply(const clv_http_response &reply);

// The result of a status reply that came in place of a file. That all is well, or nearly, does not make up
// for it.
int drx_refusal(drx_req &req, clv_http_response &reply);

// What the reply's own failure is in the client's numbers. Its status text is kept for the user.
int clv_http_to_drx(drx_req &req, const clv_http_response &reply);

// `text` and the scanner's two texts, as the user sees them together.
std::string drx_build_status_text(const drx_req &req, const char *text);
void drx_set_status_str(drx_req &req, const std::string &text); // into the first that is empty
