#pragma once

#include "pdf_options.h"

#include <cstdio>
#include <stop_token>

// Writes the document that the options describe, with its pages up to the first that fails; the log tells
// why. Gives their number. Throws std::exception when there is no document: it cannot be written, or was
// stopped.
size_t write_document(FILE *out, const pdf_options &options, const std::stop_token &stop);
