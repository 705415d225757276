#pragma once

#include <cstdint>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>

// Whole files: reading, writing beside one another, renaming, removing. Failures are logged with the
// function's name and the path. A file that somebody may be reading, or that must survive a crash, is
// written with replace_file.

// The bytes from `start` up to `end` (0: the end of the file). Nothing, and the reason in errno, when the
// file cannot be read or ends before `start`.
std::optional<std::string> clv_read_file(const char *path, int64_t start = 0, int64_t end = 0);
// The file is there and holds exactly this text: it need not be written again.
bool clv_same_text(const char *path, std::string_view text);

enum clv_copy_flags : unsigned { CLV_COPY_APPEND = 1, CLV_COPY_KEEP_EXISTING = 2 };
// 0; 1 when reading or writing failed on the way; -1 when a file could not be opened. A copy that failed
// leaves no half file behind.
int clv_copy_file(const char *source, const char *destination, unsigned flags = 0);
// Adds the file, from `start` on, to a stream that the caller writes. The same results; errno says why, no
// log line.
int clv_copy_to_stream(const char *source, FILE *out, int64_t start = 0);

// It has come, or was changed, later than the other one.
bool clv_is_newer(const char *file, const char *than);

// 0, or -1. A file that is not there counts as removed.
int clv_unlink(const char *path);

// Gives the file a new name, never over an existing file. A file that is busy is tried again for two
// seconds. 0, or -1 with the reason in the log.
int clv_rename(const char *from, const char *to);

// What a path allows: 2 may be written, 4 may be read.
enum clv_rights : unsigned { CLV_WRITE = 2, CLV_READ = 4 };
unsigned clv_access(const char *path);
bool clv_exists(const char *path);
bool clv_is_dir(const char *path);
void misc_io_print_access(const char *path); // writes them to the log

// The 1-based position of the first character that no file name may hold; 0 when there is none.
size_t clv_path_invalid_at(std::string_view path);
