#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Which of the scanner's lists show a parameter.
enum parameter_lists : unsigned { SCAN_LIST = 1, IMAGE_LIST = 2, SERVICE_LIST = 4 };

struct parameter {
    std::string name, value;
    std::string type;                // enum, range or string, and attributes: "range, spin"
    std::vector<std::string> values; // of an enum
    int minimum = 0, maximum = 0;    // of a range
    unsigned lists = 0;

    bool is(const char *kind) const { return type.starts_with(kind); }
    std::string line() const; // "dpi: 300 [range] 50 600", as the scanner describes it
    // Takes a value that it allows, in its own spelling. False for any other.
    bool take(std::string_view text);
};

struct value_pair {
    std::string name, value;
};
using value_pairs = std::vector<value_pair>;
// "dpi:300+colormode:lineart", as clients send it.
value_pairs split_value_string(std::string_view text);

// The settings of a scanner: described by a table of lines, changed by pairs, and kept consistent. What
// one setting allows can hang on another.
class parameter_set
{
public:
    // The table's lines are parameter lines, each after the letters of its lists: s, i, d.
    explicit parameter_set(std::string_view table);

    const std::vector<parameter> &all() const { return parameters_; }
    std::string describe(unsigned lists) const; // every line of these lists
    const parameter *find(std::string_view name) const;

    // Sets what it can, in any order that works, and gives back the pairs that it cannot have.
    value_pairs set(value_pairs wanted);

    std::string operator[](std::string_view name) const { return find(name) ? find(name)->value : ""; }
    int number(std::string_view name) const;

private:
    parameter *own(std::string_view name);
    bool set_one(const value_pair &wanted);

    std::vector<parameter> parameters_;
};

extern const char *const SCANNER_PARAMETERS;
