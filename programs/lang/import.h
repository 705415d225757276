#pragma once

#include "foundation/lang_table.h"
#include "group.h"

// Takes over the translations of a .lang file, which somebody has made or mended elsewhere: `imported` comes
// from lang_import_new and names its language. What the file does not translate stays as it is.
// False: the name of the language cannot be that of a file.
bool lang_import(group_t &table, const lang_table &imported);

// The keys of all items for a spreadsheet: twice in each row, separated by tabs. False: not written.
bool to_excel_unicode_text(const group_t &table, const char *path);
