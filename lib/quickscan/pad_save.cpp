#include "quickscan/pad_save.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "image/img_type.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <set>

std::vector<pad_save_file> pad_save_plan(const pad_list &pages, const pad_session &session, size_t views)
{
    std::vector<pad_save_file> files;
    for (const size_t page : pad_list_next(pages, std::min(views, session.names.size()))) {
        const std::string &from = pages[page].file();
        const std::string name =
            session.names[files.size()] + "." + clv_get_img_ext(clv_read_img_format(from.c_str()));
        files.push_back({page, from, gen_path({session.image_path, name})});
    }
    return files;
}

pad_save_obstacles pad_save_check(const std::vector<pad_save_file> &files)
{
    pad_save_obstacles found;
    std::set<std::string> names;
    for (const pad_save_file &file : files) {
        if (!names.insert(file.to).second)
            found.doubles.push_back(file.to);
        if (file.to == file.from || !clv_exists(file.to.c_str())) // saved before, and still there
            continue;
        found.existing.push_back(file.to);
        if (write_protected(file.to.c_str()) || clv_is_dir(file.to.c_str()))
            found.locked.push_back(file.to);
    }
    return found;
}

namespace
{

// 0, or the errno.
int save(const pad_save_file &file, bool moves)
{
    errno = 0;
    if (cre_dir(nullptr, clv_split_path_file(file.to).directory.c_str()) != CRE_DIR_OK)
        return errno ? errno : EACCES;
    if (file.from == file.to)
        return 0;
    if (moves) {
        if (write_protected(file.to.c_str()))
            return EACCES;
        if (rename(file.from.c_str(), file.to.c_str()) == 0)
            return 0;
        if (errno != EXDEV)
            return errno;
    }
    const auto copy = [&file](FILE *out) { return clv_copy_to_stream(file.from.c_str(), out); };
    if (replace_file(file.to.c_str(), copy) != REPLACE_OK)
        return errno ? errno : EIO;
    if (moves)
        clv_unlink(file.from.c_str());
    return 0;
}

} // namespace

void pad_save(std::vector<pad_save_file> &files, bool moves)
{
    std::vector<std::string> moved;
    for (pad_save_file &file : files) {
        if (const int error = save(file, moves)) {
            file.error = strerror(error);
            LogPrint(LOG_TIME, "pad_save: ERROR >%s< as >%s<: %s\n", file.from.c_str(), file.to.c_str(),
                     file.error.c_str());
        } else if (moves) {
            moved.push_back(file.to);
        }
    }
    if (!moved.empty() && !sync_files(moved))
        LogPrint(LOG_TIME, "pad_save: WARNING the disk has not confirmed the images: %s\n", strerror(errno));
}

void pad_list_saved(pad_list &pages, const std::vector<pad_save_file> &files, bool moves)
{
    for (const pad_save_file &file : files) {
        if (!file.error.empty() || file.page >= pages.size())
            continue;
        pad_list_entry &page = pages[file.page];
        page.is_saved = true;
        if (moves)
            (page.special.empty() ? page.image : page.special) = file.to;
    }
}
