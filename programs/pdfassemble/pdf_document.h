#pragma once

#include "pdf_options.h"

#include <cstdio>
#include <stop_token>

// Writes the document that the options describe, with its pages up to the first that fails, and gives their
// number. Throws std::exception when there is no document: it cannot be written, or a stop came first.
size_t write_document(FILE *out, const pdf_options &options, const std::stop_token &stop);
