#pragma once

struct file_list;
struct name_script;

// Gives the script what the info file of an image says, and the paths of the image's files. `image` is its
// file id, "0000/0012", `tmp_directory` the folder with its working copies below the script's dravex_tmp_dir.
// An info file of an old version is brought up to date. 0, or 1 when it cannot be read: then nothing is set.
// An image without one has the defaults.
int name_get_image_info(name_script &script, const char *image, const char *tmp_directory);

// Documents of all pages are named by the first one: gives the script its index values, with which
// "__format_init__" then makes their names.
void name_set_first_page(name_script &script, file_list &pages);

// The dates of what is made now, for the metadata of documents that have no page of their own.
void name_set_dates(name_script &script);
