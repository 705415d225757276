/*
 * Keeps the scanner's settings as parameters parsed from lines of text and changes them from value
 * strings such as "dpi:300+duplex:on". split_value_string() makes pairs of such a string; set()
 * offers them to set_one(), where parameter::take() checks and stores the value, and returns the
 * pairs that were refused. Two tables tie settings together: DESCRIPTIONS replaces what one
 * setting allows when another changes, and RULES, applied after the pairs, corrects combinations
 * that do not go together. describe() writes the current state out as lines again.
 */
#include "parameter_set.h"

#include "foundation/clv_str.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <sstream>

// A value string of all of them has to fit into a request line and into the 2047 characters that
// clients keep of it.
const char *const SCANNER_PARAMETERS = R"(
si colormode:            truecolor [enum] truecolor indexed8 grayscale photo lineart
si dpi_mode:             fixed     [enum] fixed flexible
si dpi:                  300       [enum] 75 100 150 200 300 400 600
s  docsize:              a4p       [enum] auto crop_deskew user maxl maxp a2l a3l a3p a4l a4p a5l a5p a6l a6p b4l b4p b5l b5p letl letp legl legp
s  docmode:              0         [enum] 0 1 2 3 4 5 6
s  docheight:            0         [range] 0 100
s  scanmode:             direct    [enum] direct wait alwaysready quick continuous multiframe
s  starttimeout:         10        [range] 1 60
s  speed:                1         [enum] 1 2
s  duplex:               off       [enum] on off
s  bidirectional:        off       [enum, check_button] on off
s  docoutput:            eject     [enum] rewind eject hold
s  splitting:            off       [enum] off auto left right
s  splitting_startpage:  left      [enum] left right
si rotation:             0         [enum] 0 90 180 270
si mirror:               off       [enum] off horizontal vertical
s  autoformat_maxskew:   0         [range] 0 45
s  autoformat_density:   128       [range] 0 255
s  autoformat_extra:     0         [range] 0 50
s  autoformat_docsize:   auto      [enum] auto a3 a4 a5
s  tr_removalmode:       off       [enum] on off auto
s  tr_removalleft:       20        [range] 0 100
s  tr_removalright:      20        [range] 0 100
s  tr_removalheight:     50        [range] 0 100
s  tr_fillmode:          auto      [enum] white black auto
s  user_unit:            mil       [enum] mil mm
s  user_x:               0         [range, spin] 0 23386
s  user_y:               0         [range, spin] 0 16535
s  user_w:               8268      [range, spin] 0 23386
s  user_h:               11693     [range, spin] 0 16535
s  bfc_threshold:        50        [range] 0 100
s  bfc_topmargin:        0         [range] 0 100
s  bfc_bottommargin:     0         [range] 0 100
s  bfc_leftmargin:       0         [range] 0 100
s  bfc_rightmargin:      0         [range] 0 100
s  bfc_bcorr:            50        [range] 0 100
s  bfc_retouchshadow:    auto      [enum] on off man auto
s  bfc_retouchpattern:   auto      [enum] white black auto
s  bfc_leftcenter:       10        [range] 0 100
s  bfc_rightcenter:      10        [range] 0 100
si image_x:              0         [range, spin] 0 20000
si image_y:              0         [range, spin] 0 20000
si image_w:              0         [range, spin] 0 20000
si image_h:              0         [range, spin] 0 20000
si fileformat:           jpeg      [enum] jpeg tiff tf8 bmp pdf png pnm
si jpeg_quality:         85        [range] 1 100
si tiff_compr:           none      [enum] none g4 jpeg lzw
si pdf_compr:            jpeg      [enum] none g4 jpeg
si preview_scale:        4         [range] 1 16
si preview_jpeg_quality: 75        [range] 1 100
si bright:               128       [range] 0 255
si contr:                128       [range] 0 255
si gamma:                100       [range] 50 250
si invert:               off       [enum, check_button] on off
si sharpen:              0         [range] 0 10
si despeckle:            off       [enum] off 4x4p
si dyn_bright:           off       [enum, check_button] on off
si descreening:          0         [range] 0 10
s  backlight:            0         [range] 0 100
s  aexp:                 off       [enum] auto off blackcut
s  aexp_black:           10        [range] 0 255
s  imprint:              none      [string]
)";

namespace
{

struct description {
    const char *name, *value; // while this setting has this value,
    const char *line;         // that one is described so
};
// Read by parse() like the table above but without the list letters, which set_one() carries over.
// The value given here counts where the old one is not allowed.
constexpr description DESCRIPTIONS[] = {
    {"dpi_mode", "fixed", "dpi: 300 [enum] 75 100 150 200 300 400 600"},
    {"dpi_mode", "flexible", "dpi: 300 [range] 50 600"},
};

struct rule {
    const char *name, *values;   // when this has one of the values
    const char *name2, *values2; // and that one too (null: no matter),
    const char *target, *allowed, *otherwise;
};
// Applied from top to bottom, so the rule that changes the file format stands before those that
// look at it. With lineart, tiff and jpeg compression, jpeg is not among "none g4 lzw" and becomes
// g4.
constexpr rule RULES[] = {
    {"colormode", "indexed8", "fileformat", "jpeg pnm", "fileformat", "", "tiff"},
    {"colormode", "truecolor grayscale", "fileformat", "tiff", "tiff_compr", "none jpeg lzw", "jpeg"},
    {"colormode", "indexed8", "fileformat", "tiff", "tiff_compr", "none lzw", "none"},
    {"colormode", "photo lineart", "fileformat", "tiff", "tiff_compr", "none g4 lzw", "g4"},
    {"colormode", "truecolor grayscale", "fileformat", "pdf", "pdf_compr", "none jpeg", "jpeg"},
    {"colormode", "indexed8", "fileformat", "pdf", "pdf_compr", "none", "none"},
    {"colormode", "photo", "fileformat", "pdf", "pdf_compr", "none g4", "none"},
    {"colormode", "lineart", "fileformat", "pdf", "pdf_compr", "none g4", "g4"},
    {"docmode", "5 6", nullptr, nullptr, "docsize", "auto maxl maxp", "auto"},
};

std::vector<std::string> words(const std::string &text)
{
    std::istringstream stream(text);
    return {std::istream_iterator<std::string>(stream), {}};
}

// Whole words in exact spelling, which suits stored enum values because take() keeps the spelling
// of the list.
bool contains(const char *list, const std::string &word) { return std::ranges::count(words(list), word) > 0; }

// The entire text has to be a number: "12x", " 12", "+12", an empty text and a number too large
// for int give nothing.
std::optional<int> to_number(std::string_view text)
{
    int value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size())
        return {};
    return value;
}

// The line must have a name with its colon, a value, both brackets and, for a range, two numbers.
// "dpi: 300 [range] 50 600" gives the name dpi, the value 300, the type range, the minimum 50 and
// the maximum 600.
parameter parse(const std::string &line)
{
    size_t open = line.find('['), close = line.find(']');
    std::vector<std::string> start = words(line.substr(0, open)), values = words(line.substr(close + 1));
    parameter one;
    one.name = start[0].substr(0, start[0].size() - 1);
    one.value = start[1];
    one.type = line.substr(open + 1, close - open - 1);
    if (one.is("range")) {
        one.minimum = std::stoi(values[0]);
        one.maximum = std::stoi(values[1]);
    } else {
        one.values = values;
    }
    return one;
}

// One pair of a value string, taken off its front. A doubled "+" is one that belongs to the value, and
// so is whatever stands in double quotes.
value_pair take_pair(std::string_view &text)
{
    value_pair out;
    // Points to the half being filled; the first colon outside quotes moves it to the value, where
    // later colons are ordinary characters. "a:b++c+d:e" gives a with "b+c" and leaves "d:e" in
    // `text`.
    std::string *part = &out.name;
    bool quoted = false;
    while (!text.empty()) {
        char character = text.front();
        text.remove_prefix(1);
        if (character == '"') {
            quoted = !quoted;
        } else if (quoted && character == '\\' && !text.empty()) {
            *part += text.front();
            text.remove_prefix(1);
        } else if (!quoted && character == ':' && part == &out.name) {
            part = &out.value;
        } else if (!quoted && character == '+' && part == &out.value) {
            if (!text.starts_with('+'))
                break;
            text.remove_prefix(1);
            *part += character;
        } else {
            *part += character;
        }
    }
    return out;
}

} // namespace

value_pairs split_value_string(std::string_view text)
{
    value_pairs pairs;
    // Each round uses up at least one character, so this ends. A pair without a name is dropped,
    // one without a colon is kept with an empty value, and repeated names stay in their order.
    while (!text.empty()) {
        if (text.starts_with('+')) // left over before a pair
            text.remove_prefix(1);
        if (value_pair next = take_pair(text); !next.name.empty())
            pairs.push_back(next);
    }
    return pairs;
}

std::string parameter::line() const
{
    // Letters, digits and underscores go bare; other values, and an empty one, are quoted. The
    // unsigned char keeps isalnum() defined for bytes above 127.
    bool word =
        !value.empty() && std::ranges::all_of(value, [](unsigned char c) { return isalnum(c) || c == '_'; });
    std::string text = name + ": " + (word ? value : '"' + value + '"') + " [" + type + "]";
    for (const std::string &each : values)
        text += " " + each;
    if (is("range"))
        text += " " + std::to_string(minimum) + " " + std::to_string(maximum);
    return text + "\n";
}

// On false the old value stays. An enum stores the list's spelling and not the client's, and a
// number is written anew, so "007" becomes "7"; the tables above can therefore compare exactly.
// Types other than enum and range take any text.
bool parameter::take(std::string_view text)
{
    if (is("enum")) {
        auto same =
            std::ranges::find_if(values, [&](const std::string &each) { return clv_str_same(each, text); });
        if (same == values.end())
            return false;
        value = *same;
    } else if (is("range")) {
        std::optional<int> number = to_number(text);
        if (!number || *number < minimum || *number > maximum)
            return false;
        value = std::to_string(*number);
    } else {
        value = text;
        // Its description is one line, with the value in quotes.
        std::erase_if(value, [](unsigned char c) { return c < ' ' || c == '"'; });
    }
    return true;
}

parameter_set::parameter_set(std::string_view table)
{
    std::istringstream lines{std::string(table)};
    // `>>` skips the line break at the start of the table and takes the list letters; getline()
    // leaves the rest for parse(). "si" sets both the scan and the image bit, a letter other than
    // these two the service bit.
    for (std::string lists, line; lines >> lists && std::getline(lines, line);) {
        parameters_.push_back(parse(line));
        for (char list : lists)
            parameters_.back().lists |= list == 's' ? SCAN_LIST : list == 'i' ? IMAGE_LIST : SERVICE_LIST;
    }
}

std::string parameter_set::describe(unsigned lists) const
{
    std::string text;
    for (const parameter &each : parameters_)
        if (each.lists & lists)
            text += each.line();
    return text;
}

const parameter *parameter_set::find(std::string_view name) const
{
    // own() changes nothing itself and the pointer goes out as const, so the cast lets both share
    // one search.
    return const_cast<parameter_set *>(this)->own(name);
}

parameter *parameter_set::own(std::string_view name)
{
    for (parameter &each : parameters_)
        if (clv_str_same(each.name, name))
            return &each;
    return nullptr;
}

int parameter_set::number(std::string_view name) const { return to_number((*this)[name]).value_or(0); }

value_pairs parameter_set::set(value_pairs wanted)
{
    // A value may be allowed only once a later pair is set, as in "dpi:240+dpi_mode:flexible".
    for (size_t before = wanted.size() + 1; wanted.size() < before;) {
        before = wanted.size();
        std::erase_if(wanted, [this](const value_pair &each) { return set_one(each); });
    }
    // After the pairs, so that the rules judge the final combination and not a passing one.
    for (const rule &each : RULES) {
        bool holds = contains(each.values, (*this)[each.name]) &&
                     (!each.name2 || contains(each.values2, (*this)[each.name2]));
        if (holds && !contains(each.allowed, (*this)[each.target]))
            set_one({each.target, each.otherwise});
    }
    return wanted;
}

bool parameter_set::set_one(const value_pair &wanted)
{
    parameter *target = own(wanted.name);
    if (!target || !target->take(wanted.value))
        return false;
    // dpi has a list of values in one mode and a range in the other, so its parameter is exchanged
    // as a whole. Going back to fixed with dpi at 240, take() refuses that and the 300 of the
    // description stays; 200 would be kept.
    for (const description &each : DESCRIPTIONS)
        if (target->name == each.name && target->value == each.value) {
            parameter described = parse(each.line);
            // Overwritten in place below, so the parameter keeps its position in what describe()
            // writes.
            parameter &old = *own(described.name);
            described.lists = old.lists;
            described.take(old.value); // kept where it is allowed
            old = described;
        }
    return true;
}
