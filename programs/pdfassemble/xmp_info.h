#pragma once

#include "image/pdfassemble.h"

#include <string>

// What a ready XMP packet says, for the document's own dictionary: some viewers read only that. Both say the
// same, or the document is no PDF/A.
void add_info_of(const std::string &xmp_packet, pdfassemble &pdf);
