#pragma once

#include "foundation/clv_args.h"

#include <cstdint>
#include <cstdio>
#include <optional>
#include <string>

// The copy of a page at its destination, perhaps with an XMP packet.
struct kvn_copy {
    std::string source, destination;
    std::string head = {}; // stands in the place of
    int64_t head_size = 0; // so many bytes of the source
    std::string tail = {}; // comes behind it

    int write(FILE *out) const; // as clv_copy_to_stream
    // Into a new file, not yet synced. False: there is none, and errno tells why.
    bool write_new(const std::string &file) const;
};

// What a command line of kvn-copy asks for, the program's name left out. Nothing is written but, where it is
// asked for, the destination's directory. None: it cannot be done. `said` gets what the program tells.
std::optional<kvn_copy> kvn_copy_read(arg_cursor arguments, std::string &said);

// The whole command: 0, or 1: then the destination is as it was.
int main_clv_copy(arg_cursor arguments);
