#pragma once

#include "script/kvn_script.h"

// Fields of a page's form that count by themselves. They go into the field's item: its element, its numbers,
// and the pieces of the job's naming script that count, "init" and "body". `name` is its variable.

// From `start`, by `steps` at each page where the operator has begun a new chapter.
void index_misc_element_chapter_counter(kvn_script_item &item, const std::string &name, int start, int pages,
                                        int steps);
// From `start`, by one after so many pages.
void index_misc_element_count_every_n_image(kvn_script_item &item, const std::string &name, int start,
                                            int pages);
