#pragma once

#include <functional>
#include <string>

// The fields of a page that wait for what is read from it are empty. They stand in this group of the ".vr"
// file beside its info file, as long as its entry has the flag ZONES_UNREAD.
inline constexpr char PAGE_INDEX_UNREAD[] = "AfterScan.Fields";

class kvn_cfg;
class kvn_cfg_item;
struct file_list;
struct name_script;

// The index fields of a page may go on from those of the page before it, such as a counter. Their values are
// kept for each page in "cmd/<image>" of the capture directory. This works them out for one page: for
// file_list_set_nth_func, which walks the pages in their order. `declared`: the values that the script begins
// with, before any page. 0, or 1, logged: a file cannot be written.
int img_mng_file_list_nth_func(name_script &script, kvn_cfg &declared, const std::string &job_id,
                               file_list &list, int previous, int slot, int position);

// What somebody has typed into a form whose fields the script does not know: it stays with the page, though
// no name has it. Each with its id in the file of the page's values.
void page_index_unknown(kvn_cfg &values, const name_script &script,
                        const std::function<void(const std::string &id, const kvn_cfg_item &value)> &visit);
