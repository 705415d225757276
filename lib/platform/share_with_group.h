#pragma once

#include <cstdio>
#include <string>

// What is made in a folder that its group may write is the group's, too, whatever the umask: else the first
// user of a shared folder locks out all others. For a new file or folder, open here, of that path.
void share_with_group(int made, const std::string &path);
// open for a file that may be new, for everybody whom the umask lets in, and for the group: the same flags
// but O_CREAT. -1 with its errno.
int make_file(const std::string &path, int flags);
FILE *make_stream(const std::string &path, int flags = 0); // as fopen with "w+"
void share_file(const std::string &path);                  // which another program has made
// mkdir for everybody whom the umask lets in, and for the group. 0, or -1 with its errno.
int make_folder(const std::string &path);
// The same with a name that nobody has, as mkdtemp: "XXXXXX" at the path's end becomes it.
int make_unique_folder(std::string &path);
