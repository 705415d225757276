#pragma once

#include <string>

// Makes the folders of a page's file, "<job>/<kind>/<block>/<page>", but never the job's own: where its disk
// has gone for a moment, that would lie in the empty mount point. 0, or a cre_dir_result.
int make_page_folder(const std::string &file);
