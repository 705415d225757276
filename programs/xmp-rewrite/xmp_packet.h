#pragma once

#include <map>
#include <string>
#include <string_view>

// What is to be changed in the XMP packet of a PDF document: all that is not named stays.
class xmp_packet
{
public:
    static bool has_option(std::string_view option); // such as "-title"
    void set(const std::string &option, const std::string &value) { values_[option] = value; } // empty: goes
    void set_test_values(); // every value names itself
    bool has_values() const { return !values_.empty(); }
    // Those that a document has in its own dictionary, too, by their names in it.
    std::map<std::string, std::string> info() const;

    // The packet with these values; without a packet, a new one.
    std::string change(std::string packet) const;

private:
    std::map<std::string, std::string> values_; // by their options

    std::map<std::string, std::string> meant() const;
};
