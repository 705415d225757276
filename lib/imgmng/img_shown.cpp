/*
 * Gathers what the screen shows of one page of a job: its list entry, texts, files with their
 * times and sizes, and what is wrong with it. img_show gets the page from find_page, which looks
 * at it once and, if something seems absent, looks again while it holds a turn aside, since
 * another thread or program may be exchanging the files. The drawings are checked last, and just
 * for a page without an error so far.
 */
#include "imgmng/img_shown.h"

#include "foundation/lang.h"
#include "imgmng/img_transaction.h"
#include "imgmng/img_turn.h"

#include <sys/stat.h>

namespace
{

// A file that lies there counts even if its flag is not set. An absent one is missing if the flag
// promised it; otherwise its path stays empty.
img_shown_file look_at(const std::string &path, bool expected)
{
    struct stat found;
    if (stat(path.c_str(), &found) == 0)
        return {path, found.st_mtim.tv_sec * int64_t{1'000'000'000} + found.st_mtim.tv_nsec, found.st_size};
    return expected ? img_shown_file{.path = path, .is_missing = true} : img_shown_file();
}

std::string tell_missing(bool preview, bool image)
{
    if (preview && image)
        return lang_get_string("img_mng", "ERROR: image and preview missing");
    if (image)
        return lang_get_string("img_mng", "ERROR: image missing");
    return preview ? lang_get_string("img_mng", "ERROR: preview missing") : "";
}

img_shown look_at_page(const img_store &store, img_names &names, int position)
{
    img_shown page;
    file_list &list = *store.list;
    page.pages = file_list_used(list);
    const int slot = position >= 1 && position <= page.pages ? file_list_nth(list, position) : 0;
    const img_list_entry entry = slot > 0 ? store.entry(slot) : img_list_entry();
    // A position outside 1 to pages, or an entry without an image id, gives slot 0, at which both
    // callers stop.
    if (!*entry.image)
        return {};

    page.position = position;
    page.slot = slot;
    page.id = img_page_id(slot, entry);
    page.flags = entry.flags;
    page.format = entry.format;
    page.version = entry.version;
    page.brought_by = entry.brought_by;
    page.is_marked = entry.mark & 1;
    page.uses_masking_name = names.uses("masking_name");
    page.sign = img_page_get_sign(store, slot);
    page.texts = img_page_get_texts(store, slot);
    page.capture = store.paths.capture;
    page.info = store.paths.file(INFO_FILE, page.id);
    page.index = img_put_place(store.paths, PUT_CMD, page.id);
    page.name = names.name(position, entry, page.texts.user_name.c_str());
    // A placeholder has no files, so it leaves before they are looked for and gets no error.
    if (entry.flags & PLACEHOLDER_PRESENT) {
        page.name.name = lang_get_string("img_mng", "Place holder");
        return page;
    }
    page.preview = look_at(store.paths.file(PREVIEW_FILE, page.id), entry.flags & PREVIEW_PRESENT);
    page.image = look_at(store.paths.file(IMAGE_FILE, page.id), entry.flags & IMAGE_PRESENT);
    page.special = look_at(img_put_place(store.paths, PUT_SPECIAL, page.id), entry.flags & SPECIAL_PRESENT);
    page.error = tell_missing(page.preview.is_missing, page.image.is_missing || page.special.is_missing);
    return page;
}

img_shown find_page(const img_store &store, img_names &names, int position)
{
    constexpr uint32_t HAS_COME = PREVIEW_PRESENT | IMAGE_PRESENT | SPECIAL_PRESENT | PLACEHOLDER_PRESENT;
    img_shown page = look_at_page(store, names, position);
    // An entry with none of the HAS_COME flags has no error, but may stand between two steps of a
    // change, so it gets the second look as well.
    if (!page.slot || (page.error.empty() && page.flags & HAS_COME))
        return page;
    // Whoever changes a page takes its files away for a moment.
    if (const auto turn = img_turn::take_aside(store))
        return look_at_page(store, names, position);
    // Without the turn a missing file proves nothing, so the error is taken back.
    page.is_changing = true;
    page.error.clear();
    return page;
}

} // namespace

img_shown img_show(const img_store &store, img_names &names, int position)
{
    img_shown page = find_page(store, names, position);
    if (page.slot && page.error.empty() && !img_page_get_mask(store, page.slot, page.version))
        page.error = img_page_unknown_drawing();
    return page;
}
