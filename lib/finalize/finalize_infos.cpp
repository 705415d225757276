/*
 * Packs many texts with their paths into one file, and later writes each to its place. The second
 * step can be repeated after a kill. It removes the packed file last, and a packed file that is
 * missing counts as done.
 */
#include "finalize/finalize_infos.h"

#include "foundation/clv_file.h"
#include "platform/at_once.h"
#include "platform/replace_file.h"

#include <cerrno>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace
{

bool is_newer(const std::string &path, const struct stat &than)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && std::pair(status.st_mtim.tv_sec, status.st_mtim.tv_nsec) >
                                                   std::pair(than.st_mtim.tv_sec, than.st_mtim.tv_nsec);
}

} // namespace

// Each path and each text ends with a zero, which neither of them holds.
bool finalize_keep_infos(const std::string &file, const std::map<std::string, std::string> &texts)
{
    std::string all;
    for (const auto &[path, text] : texts)
        all.append(path).append(1, '\0').append(text).append(1, '\0');
    const replace_unsynced together;
    return replace_file(file.c_str(), all) == REPLACE_OK;
}

int finalize_write_infos(const std::string &file)
{
    struct stat made;
    if (stat(file.c_str(), &made) != 0)
        return errno == ENOENT ? 0 : errno;
    const auto all = clv_read_file(file.c_str());
    if (!all)
        return errno ? errno : EIO;
    std::map<std::string, std::string> texts;
    std::vector<std::string> old;
    // For "p\0ab\0" the path has 1 byte and the text 2, so `at` moves on by 5, over both zeros.
    for (size_t at = 0; at < all->size();) {
        const std::string path = all->c_str() + at, text = all->c_str() + at + path.size() + 1;
        at += path.size() + text.size() + 2;
        // Noted before the check below, so that this name is unlinked also for a path that is
        // skipped.
        old.push_back(replaced_text(path));
        if (!is_newer(path, made)) // nor written by the run before
            texts.emplace(path, text);
    }
    if (replace_files(texts) != REPLACE_OK)
        return errno;
    at_once(old.size(), [&old](size_t i) { unlink(old[i].c_str()); });
    unlink(file.c_str());
    return 0;
}
