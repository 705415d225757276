#include "scanner/drx_encode.h"

std::string drx_encode(std::string_view text)
{
    static constexpr std::string_view UNRESERVED =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~";
    static constexpr char HEX[] = "0123456789ABCDEF";
    std::string out;
    for (unsigned char character : text)
        if (UNRESERVED.find(char(character)) != UNRESERVED.npos)
            out += char(character);
        else
            out.append({'%', HEX[character >> 4], HEX[character & 15]});
    return out;
}

std::string drx_encode_querry_fmt_strdup(char separator, std::initializer_list<drx_query_pair> pairs)
{
    std::string out;
    for (const drx_query_pair &pair : pairs) {
        if (&pair != pairs.begin())
            out += separator;
        out += pair.key;
        if (!pair.value.empty())
            out.append("=").append(drx_encode(pair.value));
    }
    return out;
}
