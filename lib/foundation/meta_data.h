#pragma once

#include <string>
#include <string_view>

// UTF-8 throughout, with U+FFFD where the text was damaged. Control characters, which XML has no form for,
// become blanks: bar codes hold them.
std::string meta_data_valid_text(std::string_view text);

// The text as XML carries it, valid as above.
std::string meta_data_xml_escape(std::string_view text);

// A new id for a document: a UUID of the time-based kind that ends in `node`, such as a scanner's MAC
// address.
std::string meta_data_gen_uuid(const char *node = nullptr);
