#pragma once

#include <string>
#include <string_view>

// Takes passwords out of a text that leaves the house, line by line: what settings files keep enciphered, and
// what logs, settings and command lines give under a name such as "proxy_password". Each becomes "***".
class hide_secrets
{
public:
    std::string line(std::string_view text);
    std::string text(std::string_view lines);

private:
    bool continues_ = false; // a value may go on, in quotes, on the next line
};
