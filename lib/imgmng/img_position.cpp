/*
 * Finds pages in a job's list and puts positions into words for the user. img_search counts
 * positions while it walks the list and lets matches judge the pages; img_next_older goes from
 * slot to slot instead.
 */
#include "imgmng/img_position.h"

#include "foundation/clv_file.h"
#include "scan/img_list.h"

#include <cstdlib>

int img_next_older(file_list &list, int slot, int changes)
{
    do
        slot = std::max(file_list_next(list, slot), 0);
    // The sign of brought_by does not matter here: -34 counts as change 34. Slot 0 ends the loop
    // before any data is read.
    while (slot &&
           std::abs(img_list_record<img_list_entry>(file_list_get_data(list, slot)).brought_by) > changes);
    return slot;
}

std::string img_positions_text(std::vector<int> positions)
{
    constexpr int MOST = 40;
    std::ranges::sort(positions);
    std::string text;
    int parts = 0;
    for (size_t first = 0, next; first < positions.size(); first = next) {
        if (++parts > MOST)
            return text + ", …";
        // Sorted neighbours join into one range. A duplicate starts a part of its own: 3, 3 gives
        // "3, 3".
        for (next = first + 1; next < positions.size() && positions[next] == positions[next - 1] + 1;)
            ++next;
        text += (text.empty() ? "" : ", ") + std::to_string(positions[first]);
        if (next > first + 1)
            text += '-' + std::to_string(positions[next - 1]);
    }
    return text;
}

namespace
{

bool matches(const img_store &store, img_search_kind kind, int slot, const img_list_entry &entry)
{
    switch (kind) {
    case SEARCH_IMAGE: return entry.flags & (IMAGE_PRESENT | PREVIEW_PRESENT);
    case SEARCH_MARKED: return entry.mark & 1;
    case SEARCH_PLACE_HOLDER: return entry.flags & PLACEHOLDER_PRESENT;
    case SEARCH_MESSAGE: break;
    }
    if (entry.flags & TODO_PRESENT)
        return true;
    const std::string id = img_page_id(slot, entry);
    return std::ranges::any_of(IMG_FILE_KINDS, [&](const img_file_kind &file) {
        return file.flag == MESSAGE_PRESENT && clv_exists(store.paths.file(file, id).c_str());
    });
}

} // namespace

int img_search(const img_store &store, img_search_kind kind, int from, bool back)
{
    // Forward starts behind `from` and stops at the first match; backward starts at 1, stops at
    // `from` and keeps the last match.
    int position = back ? 0 : std::max(from, 0), found = 0;
    file_list_foreach(*store.list, position + 1, [&](int slot, const std::string &data) {
        ++position;
        if (back && position >= from)
            return 1;
        if (matches(store, kind, slot, img_list_record<img_list_entry>(data)))
            found = position;
        return found && !back ? 1 : 0;
    });
    return found;
}
