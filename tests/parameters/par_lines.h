/*
 * Gives tests a whole set, or one of its values, as text.
 */
#pragma once

#include "parameters/drx_par.h"

#include <cstdlib>

// A set as it describes itself.
inline std::string par_lines(const drx_par &par, unsigned set_mask = DRX_PAR_ALL, bool with_masks = false)
{
    char *text = nullptr;
    size_t size = 0;
    FILE *file = open_memstream(&text, &size);
    drx_par_print_file(par, file, set_mask, with_masks);
    fclose(file);
    // Text and size are final only after fclose, and the buffer is the caller's to free.
    std::string lines(text, size);
    free(text);
    return lines;
}

inline std::string par_value(const drx_par &par, const char *name)
{
    const drx_par_entry *entry = drx_par_get_entry(par, name, DRX_PAR_ALL);
    return entry ? entry->value : "(none)";
}
