#pragma once

#include <string>

struct drx_scanner_info;

// The settings of a scan as XML, for the metadata of its files. Settings whose names XML does not allow get
// a similar one: "300dpi" becomes _300dpi.

constexpr char DRX_XMP_NAME_SPACE[] = "http://ns.korvane.example/scanner/1.0/";

// A block of RDF with an element for each setting of the value string, and what is known of the scanner
// (null: nothing). `name_space` is the URI behind the prefix "drx".
std::string drx_par_str_xmp_name_space(const char *settings, const drx_scanner_info *scanner,
                                       const char *name_space = DRX_XMP_NAME_SPACE);

// Only the elements, without a prefix, one a line. Null: an element that says that there are no settings.
std::string drx_par_str_to_xml(const char *settings);
