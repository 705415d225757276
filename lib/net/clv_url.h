#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Where a request goes. A scanner's address ("192.0.2.10:8080"), a proxy's and a redirect's are all read by
// the same rules.
struct clv_url {
    std::string scheme = "http";
    std::string host;
    uint16_t port = 80;
    std::string resource; // with its "/"
    std::string par;      // the query with its "?"
};

// Reads the text into the record. Parts that it lacks keep their values, so that a redirect can name just a
// path. False when there is no host after that, or the port is no port.
bool clv_http_parse_url(std::string_view text, clv_url &url);
