#pragma once

#include <gtk/gtk.h>

// Lets the user type only what every file system takes into an entry for a file name: letters, digits,
// blanks,
// "#" and "-". Text that is set or pasted stays as it is.
void entry_file_char_event(GtkWidget *entry);
