#pragma once

#include "scan/file_list.h"

#include <cstdio>

// A page list as text, for people who look for a fault in one.

void file_list_print_head(file_list &list, FILE *out);
// Every entry in list order, its data as text; `verbose` adds its record.
void file_list_print(file_list &list, FILE *out, bool verbose);

void file_list_debug_list(file_list &list, FILE *out); // every slot, in file order
void file_list_debug_links(file_list &list, FILE *out,
                           bool reverse);                         // the chain, from its first or last entry
void file_list_debug_print_log(const file_list &list, FILE *out); // its journal
