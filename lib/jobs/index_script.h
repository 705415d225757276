#pragma once

#include "job/job_names.h"
#include "job/page_index.h"
#include "script/kvn_script.h"

// The index forms of a job and of its pages are layout scripts, "job-index-script" and "page-index-script":
// each field is an item with its variable, and says how a page gets its value from the page before.

// The item that holds the fields. Null: the script has none.
kvn_script_item *index_script_get_fields(kvn_script &script, bool of_pages);
// The variables of all fields by the id that each keeps, whatever is changed of it.
std::map<std::string, std::string> index_script_variables(const std::string &directory, bool of_pages);
// Those that have another one now, by the old one.
index_renamed index_script_renamed(const std::map<std::string, std::string> &before,
                                   const std::map<std::string, std::string> &now);
// What the fields add to the job's names; `list` has the variables that every job knows already.
void index_script_add(kvn_script_item &fields, bool of_pages, const clv_index_list &list,
                      job_index_fields &out);

kvn_script_ptr index_script_new(bool of_pages); // a form without fields
// A form without fields has no file. False: it is as before.
bool index_script_write(kvn_script &script, bool of_pages, const std::string &path);

// Both scripts of a folder with a job's files. A script that is missing has no fields.
job_index_fields index_script_read(const std::string &directory);
