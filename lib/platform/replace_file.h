#pragma once

#include <cstdio>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <sys/types.h>

enum replace_result {
    REPLACE_OK = 0,
    REPLACE_NO_TEMPORARY, // the target is write-protected, or the temporary file cannot be created
    REPLACE_NOT_WRITTEN,  // the writer said no, or a write, the sync or the close failed (a full disk)
    REPLACE_NO_RENAME,    // the new text was whole, but could not take the target's place
};

// What the new file may take the place of.
enum replace_over {
    REPLACE_WRITABLE,  // as cp does, no file that this user may not write
    REPLACE_PROTECTED, // any: settings are the program's own, whoever has saved them last
    REPLACE_NONE,      // nothing: the name has to be free, else EEXIST
};

// The file is there, and this user may not write it: EACCES.
bool write_protected(const char *path);

// Writes a file so that a reader, a full disk or a crash never meets half of it. `write` fills a
// temporary file beside the target (".<name>.tmp") and returns 0 when all went well; the text is then
// synced and renamed over the target in one step. On any failure the target stays as it was, the
// temporary file is gone and errno tells the reason.
//
// An existing target keeps its permissions and, as far as the system allows, its owner; a new one gets
// `mode` under the umask. A symbolic link of this user or root is followed, not replaced; anybody else's is
// refused. Writers of one target, in this or another process, wait for each other.
replace_result replace_file(const char *path, const std::function<int(FILE *)> &write, mode_t mode = 0666,
                            replace_over over = REPLACE_WRITABLE);
replace_result replace_file(const char *path, std::string_view text, mode_t mode = 0666,
                            replace_over over = REPLACE_WRITABLE);

// The same for many files of the program's own, by their paths: they are synced together, which takes little
// longer than for one. After a failure, some have their new text and the others are as they were.
//
// The old texts stay beside the new ones, under the name that replaced_text gives. Whoever called removes
// them when there is time: some disks take a millisecond or more to take back the room of each.
replace_result replace_files(const std::map<std::string, std::string> &texts, mode_t mode = 0666);
std::string replaced_text(const std::string &path);

// As long as one lives, what its thread writes is not synced: for working copies, which nobody needs after a
// crash.
class replace_unsynced
{
public:
    replace_unsynced();
    ~replace_unsynced();
    replace_unsynced(const replace_unsynced &) = delete;
    replace_unsynced &operator=(const replace_unsynced &) = delete;
};

// Renames a file, but never over another one: -1 then, and EEXIST.
int rename_new(const char *from, const char *to);

// Removes the temporary files of all that is being written, for a program that a signal is about to end.
void replace_file_abandon();
