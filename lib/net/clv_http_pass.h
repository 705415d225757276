#pragma once

#include "net/clv_http.h"

// The two transports. Each sends the request once and reads the reply's head; redirects are the caller's.
std::unique_ptr<clv_http_response> clv_http_own_pass(const clv_http_req &req);
std::unique_ptr<clv_http_response> clv_http_curl_pass(const clv_http_req &req);

// What the request line names: a proxy needs the server too.
std::string clv_http_target(const clv_http_req &req);
