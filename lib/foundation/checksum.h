#pragma once

#include <string>

// Digests as lowercase hexadecimal text.

// Of a whole file. Empty when it cannot be opened or read to its end, which is said on standard output.
std::string clv_md5sum(const char *path);
std::string clv_sha256sum(const char *path);
std::string clv_sha512sum(const char *path);

// Of a text; without one, of this second and `number`, for names that must not come twice.
std::string pdfassemble_calc_md5sum(const char *text, int number = 0);
std::string pdfassemble_calc_sha256sum(const char *text, int number = 0);
std::string pdfassemble_calc_sha512sum(const char *text, int number = 0);
