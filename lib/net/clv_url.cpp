#include "net/clv_url.h"

#include <algorithm>
#include <charconv>

namespace
{
bool breaks_a_line(unsigned char character) { return character <= ' ' || character == 127; }

// A blank would end the request line's target, and a line feed the line. All else goes out as it is written.
std::string encode_breaks(std::string_view text)
{
    std::string out;
    for (char character : text)
        if (breaks_a_line(static_cast<unsigned char>(character)))
            out.append({'%', "01234567"[character >> 4], "0123456789ABCDEF"[character & 15]});
        else
            out += character;
    return out;
}
} // namespace

bool clv_http_parse_url(std::string_view text, clv_url &url)
{
    if (size_t at = text.find("://"); at < text.find_first_of("/?") && at + 3 < text.size()) {
        url.scheme = text.substr(0, at);
        text.remove_prefix(at + 3);
    }
    std::string_view server = text.substr(0, text.find_first_of("/?"));
    text.remove_prefix(server.size());
    if (!server.empty()) {
        size_t colon = std::min(server.find(':'), server.size());
        url.port = url.scheme == "https" ? 443 : 80;
        if (colon > 0)
            url.host = server.substr(0, colon);
        if (colon + 1 < server.size()) {
            const char *end = server.data() + server.size();
            auto [stopped, error] = std::from_chars(server.data() + colon + 1, end, url.port);
            if (error != std::errc() || stopped != end)
                return false;
        }
    }
    size_t query = std::min(text.find('?'), text.size());
    if (query > 0)
        url.resource = encode_breaks(text.substr(0, query));
    if (query < text.size())
        url.par = encode_breaks(text.substr(query));
    return !url.host.empty() && std::none_of(url.host.begin(), url.host.end(), breaks_a_line);
}
