#include "finalize/finalize_marks.h"

#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "platform/descriptor.h"
#include "platform/share_with_group.h"

#include <fcntl.h>
#include <filesystem>
#include <functional>
#include <glib.h>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>
#include <unordered_map>

// Each directory of finished files has a file of its own here: pairs of texts, each with a null byte behind
// it. The first pair is nothing and the directory, the others are the name and version of a file, and its
// mark.

namespace
{

std::string marks_folder() { return gen_path({KVN_ENV.path_drx_finalize, "finished"}); }

struct place {
    std::string directory, name, marks_file;
};

place place_of(const std::string &file)
{
    const path_parts parts = clv_split_path_file(file);
    std::error_code error;
    std::string directory = std::filesystem::canonical(parts.directory, error); // whatever leads there
    const std::string number = clv_strdup_printf("%016zx", std::hash<std::string>()(directory));
    // To most of these disks "A.jpg" is "a.jpg".
    g_autofree char *name = g_utf8_strdown(clv_str_valid(parts.file).c_str(), -1);
    return {std::move(directory), name, gen_path({marks_folder(), number})};
}

// What takes a marked file's place has no mark, even within the same second; nor does the mark of a file that
// is to take its place hide its own.
std::string version_of(const std::string &file)
{
    struct stat status;
    return stat(file.c_str(), &status) != 0
               ? ""
               : clv_strdup_printf("/%llx.%llx.%lx", static_cast<unsigned long long>(status.st_size),
                                   static_cast<unsigned long long>(status.st_mtim.tv_sec),
                                   status.st_mtim.tv_nsec);
}

using mark_texts = std::unordered_map<std::string, std::string>;

// From there on. Gives where the last whole pair ends.
int64_t read_marks(const std::string &marks_file, int64_t start, mark_texts &texts)
{
    const std::string all = clv_read_file(marks_file.c_str(), start).value_or("");
    size_t at = 0;
    for (size_t name_end, end;
         (name_end = all.find('\0', at)) != all.npos && (end = all.find('\0', name_end + 1)) != all.npos;
         at = end + 1)
        texts[all.substr(at, name_end - at)] = all.substr(name_end + 1, end - name_end - 1);
    return start + static_cast<int64_t>(at);
}

// Thousands of files of one directory are asked for one after the other, while more are marked.
struct {
    std::mutex mutex;
    std::string file;
    ino_t number;
    int64_t end;
    mark_texts texts;
} last_read;

} // namespace

void finalize_marks_put(const std::string &file, const std::string &name, const std::string &text)
{
    if (KVN_ENV.path_drx_finalize.empty() || cre_dir(nullptr, marks_folder().c_str()) != CRE_DIR_OK)
        return;
    const place where = place_of(name);
    const descriptor out(make_file(where.marks_file, O_WRONLY | O_APPEND));
    struct stat status;
    if (out.fd < 0 || fstat(out.fd, &status) != 0)
        return;
    const std::string begin = status.st_size ? "" : '\0' + where.directory + '\0',
                      pair = begin + where.name + version_of(file) + '\0' + text + '\0';
    (void)!write(out.fd, pair.data(), pair.size()); // without it, the file is nobody's that we know
}

std::string finalize_marks_get(const std::string &file)
{
    if (KVN_ENV.path_drx_finalize.empty())
        return {};
    const place where = place_of(file);
    struct stat status;
    if (stat(where.marks_file.c_str(), &status) != 0)
        return {};
    const std::lock_guard lock(last_read.mutex);
    if (last_read.file != where.marks_file || last_read.end > status.st_size ||
        last_read.number != status.st_ino) {
        last_read.texts.clear();
        last_read.file = where.marks_file;
        last_read.number = status.st_ino;
        last_read.end = 0;
    }
    if (last_read.end < status.st_size)
        last_read.end = read_marks(where.marks_file, last_read.end, last_read.texts);
    const auto found = last_read.texts.find(where.name + version_of(file));
    return found == last_read.texts.end() ? "" : found->second;
}

void finalize_marks_tidy()
{
    for (const std::string &name : dir_list(marks_folder().c_str())) {
        const std::string marks_file = gen_path({marks_folder(), name});
        mark_texts texts;
        read_marks(marks_file, 0, texts);
        if (const std::string &directory = texts[""];
            !clv_exists(directory.c_str()) && !disk_may_be_away(directory))
            unlink(marks_file.c_str());
    }
}
