#pragma once

#include "pdf_options.h"

#include <stop_token>

// The first option of the signer that is switched on. 0: none, and the document stays unsigned.
int active_signer(const pdf_options &options);

// Has the finished document signed by one of two Java programs, under the name of the output file. False,
// with the reason in the log: then the unsigned document stays where it is.
bool sign_document(const pdf_options &options, int signer, const std::string &document,
                   const std::stop_token &stop);
