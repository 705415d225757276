#pragma once

#include "foundation/clv_args.h"

#include <map>

// The XMP packet that takes the place of a PDF document's own.
class xmp_packet
{
public:
    // The value of an option such as "-title". False: no such option, or the value is missing.
    bool read_option(arg_cursor &arguments);
    void set_test_values(); // every value names itself
    // Without a trailer and without room for changes. Only the document's maker knows whether it is PDF/A.
    std::string text(bool is_pdf_a) const;

private:
    std::map<std::string_view, std::string> values_; // by their names in the packet
};
