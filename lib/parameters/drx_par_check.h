#pragma once

#include "parameters/drx_par.h"

// Settings depend on each other: a colour mode allows only some file formats, a format makes a compression
// meaningful or not. Such rules are written in a small language, one program for each kind of scanner:
//
//     version 2
//     save_par colormode : lineart "fileformat:tiff+tiff_compr:g4"
//     parameter_check
//     if (fileformat == tiff) { show tiff_compr } else { hide tiff_compr }
//     switch (docmode) {
//       case "5": disable_all docsize enable docsize auto validate docsize auto break;
//       default:  enable_all docsize
//     }
//
// A setting alone is a condition too: it has changed. && and || group to the right: a && b || c is
// a && (b || c). A set without a program has built-in rules.

enum drx_par_check_mode { DRX_PAR_CHECK_ALL = 0, DRX_PAR_CHECK_CHANGED = 1 }; // the built-in rules to apply

// Makes the set consistent. 0, or what went wrong when the program wanted to talk to the scanner.
int drx_par_check(drx_par &par, drx_par_check_mode mode);

enum drx_par_check_result {
    DRX_PAR_CHECK_OK = 0,
    DRX_PAR_CHECK_SYNTAX = 1, // said in the log and on standard output; the set has the program it had before
    DRX_PAR_CHECK_NO_SOURCE = 2005,
};
// Compiles a program into the set. Its statements on the description of the settings act at once. Without
// the file: "default.par-check" in the home path, then in ../drx.
int drx_par_check_parse_file(drx_par &par, const char *path, const std::string &home_path);
int drx_par_check_parse_mem(drx_par &par, const char *text);

void drx_par_check_print_code(const drx_par &par); // the program as it was compiled, on standard output
