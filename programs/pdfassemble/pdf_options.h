#pragma once

#include <array>
#include <cstdlib>
#include <string>
#include <vector>

// Everything that a command line can say, in the order of the table of options.
enum pdf_option {
    OUTFILE,
    VERBOSE,
    HASPDF,
    HASXMP,
    MAC,
    TITLE,
    HELP,
    SERIAL,
    DEVICENAME,
    AUTHOR,
    SUBJECT,
    RIGHTS,
    VERSION,
    KEYWORDS,
    WEBSTATEMENT,
    MARKER,
    PROFILE,
    IMAGES,
    INFOS,
    SPECIAL,
    CAPTUREPATH,
    CAPTUREPATH_TMP,
    PARAMETERFILE,
    STATUS_FILE,
    TOTAL,
    XMP_FILE,
    COMPR,
    RESAMPLE,
    IMAGE_MAGICK,
    PORTABLE_SIGNER, // the first of what a signer needs
    JSIGN_PDF = PORTABLE_SIGNER + 6,
    TMP_PATH = JSIGN_PDF + 6,
    DESCRIPTION,
    COPYRIGHT,
    PDF_OPTIONS
};

// To be added to the first option of a signer.
constexpr int SIGNER_JAR = 0, SIGNER_KEY_FILE = 1, SIGNER_ACTIVE = 2, SIGNER_PASSWORD = 3, SIGNER_JAVA = 4,
              SIGNER_PAR_FILE = 5;

struct pdf_options {
    std::array<std::string, PDF_OPTIONS> texts;
    std::vector<std::string> pages;
    bool understood = true; // else standard error tells what was not

    const std::string &operator[](int option) const { return texts[static_cast<size_t>(option)]; }
    std::string &operator[](int option) { return texts[static_cast<size_t>(option)]; }
    int number(int option) const { return atoi((*this)[option].c_str()); } // 0 when it is not given
};

// Options can be shortened as long as they are clear: command lines say -info for -infos. Passwords are wiped
// from the arguments. `echo` gets what the log shall tell of them.
pdf_options read_options(int argc, char **argv, std::string &echo);
std::string usage();

// Takes metadata from the parameter file, where one is named, and sets what is still missing. False: there is
// no such file.
bool complete_metadata(pdf_options &options);
// Takes what the signers' parameter files say. False: one of them is there, but cannot be read.
bool read_signer_files(pdf_options &options);
