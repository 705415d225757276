#pragma once

#include "job/image_files.h"

// The functions that finalize and the image manager call in a job's naming script, made from the job's output
// formats: they name each page's files, list what is to be checked and shown, and print the commands. Their
// names and texts are kept in jobs.

// Appends them, after saving and loading the job's files. 0, or 1, logged: the list is incomplete and must
// not be used.
int clv_image_files_get_function_list(image_files &files, clv_index_list &list);
