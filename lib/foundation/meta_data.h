#pragma once

#include <string>
#include <string_view>

// The text as XML carries it. Control characters, which XML has no form for, become blanks: bar codes hold
// them.
std::string meta_data_xml_escape(std::string_view text);

// A new id for a document: a UUID of the time-based kind that ends in `node`, such as a scanner's MAC
// address.
std::string meta_data_gen_uuid(const char *node = nullptr);
