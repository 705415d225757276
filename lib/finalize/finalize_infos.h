#pragma once

#include <map>
#include <string>

// The names of the finished files go into the info files of all pages. The generator puts these texts into
// one file beside the command file, which the disk takes at once. The executor brings them to their places
// while it works on the pages, and a run that goes on after a kill does so again.

// `texts` by their paths. The file is not yet synced.
bool finalize_keep_infos(const std::string &file, const std::map<std::string, std::string> &texts);

// 0 when all of them are on the disk, and the file is gone; else the errno. What others have changed since
// the texts were made stays as it is.
int finalize_write_infos(const std::string &file);
