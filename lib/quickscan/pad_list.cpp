#include "quickscan/pad_list.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "platform/replace_file.h"
#include "scan/image_info.h"

#include <algorithm>
#include <sys/stat.h>

size_t pad_list_unsaved(const pad_list &pages)
{
    return static_cast<size_t>(std::ranges::count(pages, false, &pad_list_entry::is_saved));
}

std::vector<size_t> pad_list_next(const pad_list &pages, size_t views)
{
    const bool all = pad_list_unsaved(pages) == 0;
    std::vector<size_t> next;
    for (size_t i = 0; i < pages.size() && next.size() < views; ++i)
        if (all || !pages[i].is_saved)
            next.push_back(i);
    return next;
}

// ---- pages outlive a crash ----

namespace
{

std::string note_of(const std::string &directory) { return gen_path({directory, "quick-scan.not-saved"}); }

// Files of an older scan lie among them, which were saved or given up.
bool is_older(const std::string &file, const std::string &than)
{
    struct stat a = {}, b = {};
    if (stat(file.c_str(), &a) != 0 || stat(than.c_str(), &b) != 0)
        return true;
    return std::pair(a.st_mtim.tv_sec, a.st_mtim.tv_nsec) < std::pair(b.st_mtim.tv_sec, b.st_mtim.tv_nsec);
}

} // namespace

bool pad_list_mark(const std::string &directory, const std::string &image_directory)
{
    const replace_unsynced fast; // a scan waits for it
    return replace_file(note_of(directory).c_str(), image_directory) == REPLACE_OK;
}

void pad_list_unmark(const std::string &directory) { clv_unlink(note_of(directory).c_str()); }

pad_list pad_list_find(const std::string &directory)
{
    const std::string note = note_of(directory);
    if (!clv_exists(note.c_str()))
        return {};
    const std::string images = clv_read_file(note.c_str()).value_or(directory);
    std::vector<std::string> names = dir_list(directory.c_str(), ".info"); // written last: the page is whole
    std::ranges::sort(names);
    pad_list pages;
    for (const std::string &name : names) {
        pad_list_entry page{.info = gen_path({directory, name})};
        const std::string stem = clv_del_file_ext(name);
        page.image = gen_path({images, stem + ".image"});
        const auto info = image_info_read(page.info.c_str());
        if (!info || !clv_exists(page.image.c_str()) || is_older(page.info, note))
            continue;
        const auto file_if_there = [&stem](const std::string &where, const char *extension) {
            const std::string path = gen_path({where, stem + extension});
            return clv_exists(path.c_str()) ? path : "";
        };
        page.preview = file_if_there(directory, ".preview");
        page.special = file_if_there(images, ".pdf");
        page.format = info->format_id;
        page.side = info->side;
        page.split_page = info->split_page;
        page.scan_time = static_cast<int>(info->scan_time);
        pages.push_back(std::move(page));
    }
    return pages;
}
