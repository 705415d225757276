/*
 * Replaces "$(NAME)" in a text by values from a symbol table. Two methods call each other for it:
 * append copies the text and hands each reference to append_value, which looks the name up and
 * runs append over the value, into the same output.
 */
#include "foundation/clv_sym_file.h"
#include "foundation/log.h"

#include <algorithm>

namespace
{

class composer
{
public:
    explicit composer(const clv_sym_file &symbols) : symbols_(symbols) {}

    // False for a malformed reference, in a value too. Any other '$' is part of a name, as in "scans$".
    bool append(std::string &out, std::string_view text)
    {
        for (size_t at = 0; at < text.size(); ++at) {
            if (text.substr(at, 2) == "$(") {
                size_t end = text.find_first_of("$()/\\\r\n", at + 2);
                // Malformed are an empty name, a text that ends before the ')', and a separator,
                // line end or second "$" or "(" within the name.
                if (end == at + 2 || end == std::string_view::npos || text[end] != ')')
                    return false;
                if (!append_value(out, text.substr(at + 2, end - at - 2)))
                    return false;
                at = end;
            } else if (text[at] != '\r' && text[at] != '\n') {
                out += text[at] == '\\' ? '/' : text[at];
            }
        }
        return true;
    }

private:
    bool append_value(std::string &out, std::string_view name)
    {
        const clv_sym *symbol = clv_sym_file_select(symbols_, name);
        bool refers_to_itself = std::find(open_.begin(), open_.end(), symbol) != open_.end();
        // A symbol that is still open is written as a reference, which ends the recursion: with A
        // = "$(B)" and B = "$(A)", "$(A)" comes out as "$(A)".
        if (!symbol || symbol->value.empty() || refers_to_itself) {
            out.append("$(").append(name).append(")");
            return true;
        }
        open_.push_back(symbol);
        bool sound = append(out, symbol->value);
        open_.pop_back();
        return sound;
    }

    const clv_sym_file &symbols_;
    std::vector<const clv_sym *> open_; // those whose values are being written
};

} // namespace

std::optional<std::string> clv_path_comp(const clv_sym_file &symbols, const char *text)
{
    std::string out;
    if (!text)
        return {};
    // After a failure the output may hold the beginning of the path, so it is dropped whole.
    if (composer(symbols).append(out, text))
        return out;
    LogPrint(LOG_TIME, "clv_path_comp: syntax error >%s<\n", text);
    return {};
}
