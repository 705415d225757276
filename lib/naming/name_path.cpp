/*
 * Turns values into path text that disks and printed commands can take, and tests paths that are
 * already made. name_path_part() cleans a value and cuts its long parts; name_path_shorten() works
 * later, on the joined path. Both cut through cut_with_sum(), which keeps UTF-8 characters whole
 * and appends a checksum of the uncut text. The two tests change nothing.
 */
#include "naming/name_path.h"

#include "foundation/clv_str.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace
{

constexpr std::string_view REFUSED = ":?\"*<>|\\"; // by some disk

// The text cut to so many bytes. Half a character is none.
std::string_view cut(std::string_view text, size_t size)
{
    // Bytes of the form 10xxxxxx continue a UTF-8 character, so the cut moves back to where one
    // begins. "aé" has three bytes; cut to 2, it becomes "a".
    if (size < text.size())
        while (size > 0 && (text[size] & 0xC0) == 0x80)
            --size;
    return text.substr(0, size);
}

// So cut, two texts that only differ behind it still do.
constexpr size_t SUM = 9;
// The result may have size + SUM bytes: the '-' and eight hex digits come on top, and callers
// allow for them.
std::string cut_with_sum(std::string_view text, size_t size)
{
    return std::string(cut(text, size)) +
           clv_strdup_printf("-%08x", static_cast<unsigned>(std::hash<std::string_view>()(text)));
}

} // namespace

size_t name_path_invalid_at(std::string_view path)
{
    // Unsigned, or the bytes of UTF-8 characters could count as negative and thus as control
    // characters.
    const auto ends_argument = [](unsigned char c) { return c < ' ' || c == '"' || c == 0x7f; };
    const auto found = std::ranges::find_if(path, ends_argument);
    if (found != path.end())
        return static_cast<size_t>(found - path.begin()) + 1;
    return path.ends_with('\\') ? path.size() : 0;
}

bool name_path_valid(std::string_view path)
{
    if (name_path_invalid_at(path))
        return false;
    // Only a whole part counts: "a/../b" is refused and "a..b" is not. An empty path passes.
    for (size_t start = 0; start <= path.size();) {
        size_t end = std::min(path.find_first_of("/\\", start), path.size());
        if (path.substr(start, end - start) == "..")
            return false;
        start = end + 1;
    }
    return true;
}

std::string name_path_part(std::string_view value)
{
    std::string path, part;
    const auto end_part = [&] {
        if (part == "." || part == "..") // they would lead to another folder
            part.assign(part.size(), '_');
        path += part.size() > NAME_LONGEST_PART ? cut_with_sum(part, NAME_LONGEST_PART - SUM) : part;
        part.clear();
    };
    bool is_blank = false; // line ends and the like: they separate words, and are nothing at the end
    for (const char c : value) {
        const auto code = static_cast<unsigned char>(c);
        if (code < ' ' || code == 0x7f) {
            is_blank = true;
            continue;
        }
        // "A\nB" becomes "A B", while a line end at the start, at the end or beside a '/' or space
        // adds nothing.
        if (std::exchange(is_blank, false) && !part.empty() && !part.ends_with(' ') && c != ' ' && c != '/')
            part += ' ';
        if (c == '/') {
            end_part();
            path += c;
        } else {
            part += REFUSED.find(c) == REFUSED.npos ? c : '_';
        }
    }
    end_part();
    // "//" becomes "__"; an empty value stays empty.
    if (path.find_first_not_of('/') == path.npos) // it would lead to the folder that holds all
        std::ranges::replace(path, '/', '_');
    return path;
}

namespace
{

// One part of a path, which may have so many bytes.
void shorten_part(std::string &path, size_t begin, size_t end, size_t most,
                  const std::vector<name_path_value> &values)
{
    constexpr size_t LEAST = 20; // bytes that stay of a value
    std::vector<name_path_value> its;
    for (const name_path_value &value : values)
        if (std::max(value.begin, begin) < std::min(value.end, end))
            its.push_back({std::max(value.begin, begin), std::min(value.end, end)});
    while (end - begin > most && !its.empty()) {
        name_path_value &longest = *std::ranges::max_element(
            its, {}, [](const name_path_value &each) { return each.end - each.begin; });
        const std::string text = path.substr(longest.begin, longest.end - longest.begin);
        if (text.size() <= LEAST + SUM)
            return;
        // The checksum needs room too. If a part has 300 bytes of 255 and its longest value 100,
        // 54 are too many: 46 stay, and with the sum the value has 55.
        const size_t too_many = end - begin - most + SUM;
        const std::string stays =
            cut_with_sum(text, text.size() > LEAST + too_many ? text.size() - too_many : LEAST);
        path.replace(longest.begin, text.size(), stays);
        const size_t less = text.size() - stays.size(), at = longest.begin;
        end -= less;
        longest.end -= less;
        // Values behind the cut have moved to the left with their text.
        for (name_path_value &value : its)
            if (value.begin > at)
                value = {value.begin - less, value.end - less};
    }
}

} // namespace

void name_path_shorten(std::string &path, const std::vector<name_path_value> &values, size_t ending)
{
    constexpr size_t LONGEST = 255; // bytes of a name
    if (path.size() + ending <= LONGEST)
        return;
    // Going backwards keeps the positions in `values` right for the parts still to come. Only the
    // last part has to leave room for `ending`, which must not exceed 255, as the subtraction is
    // unsigned.
    for (size_t end = path.size(), most = LONGEST - ending;; most = LONGEST) { // the last part first
        // With a leading '/' the last turn has end 0, where end - 1 would wrap around and search
        // the whole path.
        const size_t slash = end ? path.rfind('/', end - 1) : path.npos,
                     begin = slash == path.npos ? 0 : slash + 1;
        shorten_part(path, begin, end, most, values);
        if (slash == path.npos)
            return;
        end = slash;
    }
}

std::string name_path_everywhere(std::string_view name, bool is_file)
{
    std::string taken(name);
    for (char &c : taken)
        if (REFUSED.find(c) != REFUSED.npos)
            c = '_';
    if (!is_file)
        for (size_t at = taken.size(); at > 0 && (taken[at - 1] == '.' || taken[at - 1] == ' '); --at)
            taken[at - 1] = '_';
    constexpr const char *DEVICES[] = {"con", "prn", "aux", "nul"}, *const NUMBERED[] = {"com", "lpt"};
    const std::string device = taken.substr(0, taken.find('.'));
    const auto is = [](std::string_view wanted) {
        return [wanted](const char *each) { return clv_str_same(wanted, each); };
    };
    // The mark goes before the first point: "aux.txt" becomes "aux_.txt", and "com1" becomes
    // "com1_".
    if (std::ranges::any_of(DEVICES, is(device)) ||
        (device.size() == 4 && device[3] >= '1' && device[3] <= '9' &&
         std::ranges::any_of(NUMBERED, is(device.substr(0, 3)))))
        taken.insert(device.size(), 1, '_');
    return taken;
}
