#pragma once

#include <string>

struct file_list;
struct name_script;

// The index fields of a page may go on from those of the page before it, such as a counter. Their values are
// kept for each page in "cmd/<image>" of the capture directory. This works them out for one page: for
// file_list_set_nth_func, which walks the pages in their order. 0, or 1, logged: a file cannot be written.
int img_mng_file_list_nth_func(name_script &script, const std::string &job_id, file_list &list, int previous,
                               int slot, int position);
