/*
 * Keeps a record on disk for each captured page, so that a later start can find the pages that
 * were not saved. A record is written once the page is there, gets a link to its target before
 * saving, and goes when the page is saved. pad_record_read() compares recorded sizes with the
 * files to tell pages that are cut off, already saved or still open. Then it clears left-over
 * captures from the linked places.
 */
#include "quickscan/pad_record.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"
#include "quickscan/pad_session.h"
#include "scanner/drx_encode.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <set>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace
{

constexpr char PAGE[] = "page-", TO[] = ".to", PLACE[] = "place-";
constexpr int LAST_VIEW = std::tuple_size_v<pad_session_names> - 1;

// A folder "/w/pad-Ab3dE9" gives "quick-scan-Ab3dE9-". A name shorter than seven characters is
// taken whole.
std::string prefix_of(const std::string &folder)
{
    constexpr size_t UNIQUE = 7; // "-Ab3dE9", which stays when others take the folder over
    return "quick-scan" + folder.substr(folder.size() - std::min(folder.size(), UNIQUE)) + "-";
}

// Links and records need paths that do not depend on the current directory. An empty path stays
// empty: the page has no such file.
std::string absolute(const std::string &path)
{
    std::error_code ignored;
    return path.empty() ? "" : std::filesystem::absolute(path, ignored).string();
}

// Bytes; "": there is no such file.
std::string size_of(const std::string &file)
{
    struct stat found;
    return stat(file.c_str(), &found) == 0 ? std::to_string(found.st_size) : "";
}

// Tells whether a save that was broken off had in fact finished. stat() follows the link, so a
// missing link or target gives "", which never equals the recorded size.
bool is_saved(const pad_list_entry &page, const std::string &size)
{
    const std::string to = page.record + TO;
    if (size_of(to) != size)
        return false;
    if (!clv_exists(page.file().c_str())) // it has moved there
        return true;
    // Both files exist, as after a copy. Equal size is not enough, since the target may be another
    // file that was there before, so the contents decide.
    const auto text = clv_read_file(page.file().c_str());
    return text && clv_same_text(to.c_str(), *text);
}

} // namespace

std::string pad_record_begin(const std::string &folder, const std::vector<std::string> &places)
{
    for (const std::string &place : places) { // those of earlier scans stay known
        // The link is named by the hash of the path, so the same place gets the same link at each
        // scan, and EEXIST is the normal case.
        const std::string path = absolute(place),
                          link = gen_path({folder, PLACE + std::to_string(std::hash<std::string>()(path))});
        if (place != folder && symlink(path.c_str(), link.c_str()) != 0 && errno != EEXIST)
            LogPrint(LOG_TIME, "pad_record: WARNING >%s<: %s\n", link.c_str(), strerror(errno));
    }
    return prefix_of(folder);
}

void pad_record_add(pad_list_entry &page, const std::string &folder, int number)
{
    const auto path = [&folder](const std::string &file) { // the folder may get another name
        // With the folder "/w/a", "/w/a/x.jpg" is recorded as "x.jpg", and pad_record_read() puts
        // the folder's present name in front.
        return file.starts_with(folder + "/") ? file.substr(folder.size() + 1) : absolute(file);
    };
    // Six digits with leading zeros let the sorted names follow the order of scanning: 000009
    // comes before 000010.
    page.record = gen_path({folder, clv_strdup_printf("%s%06d", PAGE, number)});
    std::ofstream out(page.record, std::ios::binary);
    out << drx_encode_querry_fmt_strdup('&', {{"image", path(page.image)},
                                              {"preview", path(page.preview)},
                                              {"special", path(page.special)},
                                              {"info", path(page.info)},
                                              {"size", size_of(page.file())},
                                              {"view", std::to_string(page.view)},
                                              {"format", std::to_string(page.format)},
                                              {"side", std::to_string(page.side)},
                                              {"split_page", std::to_string(page.split_page)},
                                              {"split_count", std::to_string(page.split_count)},
                                              {"scan_time", std::to_string(page.scan_time)}});
    // Closing writes out what is still buffered; only after it does the stream tell whether the
    // disk took everything.
    out.close();
    if (out)
        return;
    LogPrint(LOG_TIME, "pad_record: ERROR >%s<: %s\n", page.record.c_str(), strerror(errno));
    // Takes away the incomplete record and leaves `page.record` empty, which the other functions
    // take as "no record".
    pad_record_end(std::exchange(page.record, {}));
}

void pad_record_save(const std::string &record, const std::string &to)
{
    const std::string link = record + TO;
    clv_unlink(link.c_str()); // of an attempt that failed
    // The target must be absolute, because a relative one would count from the folder that holds
    // the link.
    if (symlink(absolute(to).c_str(), link.c_str()) != 0)
        LogPrint(LOG_TIME, "pad_record: WARNING >%s<: %s\n", link.c_str(), strerror(errno));
}

void pad_record_end(const std::string &record)
{
    if (record.empty())
        return;
    // The record goes before its link. A link left alone is skipped by pad_record_read(), but a
    // record without its link would bring a saved page back.
    clv_unlink(record.c_str());
    clv_unlink((record + TO).c_str());
}

pad_list pad_record_read(const std::string &folder)
{
    std::vector<std::string> names = dir_list(folder.c_str());
    std::ranges::sort(names);
    pad_list pages;
    for (const std::string &name : names) {
        if (!name.starts_with(PAGE) || name.ends_with(TO))
            continue;
        pad_list_entry page;
        page.record = gen_path({folder, name});
        std::string size;
        int view = 0;
        const std::string text = clv_read_file(page.record.c_str()).value_or("");
        min_lex_split_msg_get_ext(
            text.c_str(), '&', '=',
            {msg_request::str("image", page.image), msg_request::str("preview", page.preview),
             msg_request::str("special", page.special), msg_request::str("info", page.info),
             msg_request::str("size", size), msg_request::integer("view", view),
             msg_request::integer("format", page.format), msg_request::integer("side", page.side),
             msg_request::integer("split_page", page.split_page),
             msg_request::integer("split_count", page.split_count),
             msg_request::integer("scan_time", page.scan_time)});
        // The number comes from a file and later serves as an index into the names of the views,
        // so it is forced into their range.
        page.view = static_cast<size_t>(std::clamp(view, 0, LAST_VIEW));
        for (std::string *file : {&page.image, &page.preview, &page.special, &page.info})
            if (!file->empty() && !file->starts_with('/'))
                *file = gen_path({folder, *file});
        // Without its file the page still counts: a disk may be away for a while.
        const std::string now = size_of(page.file());
        // With 5000 recorded, a file of 4096 bytes was cut off, while a missing one goes on to the
        // next test. An empty size means that the record is incomplete or had no file to measure.
        if (size.empty() || (!now.empty() && now != size))
            LogPrint(LOG_TIME, "pad_record: ERROR >%s< was cut off\n", page.file().c_str());
        else if (is_saved(page, size))
            pad_record_end(page.record);
        else
            pages.push_back(page);
    }
    // Only now are all open pages known; tidying earlier would delete files of pages not yet read.
    pad_record_tidy(folder, pages);
    return pages;
}

void pad_record_tidy(const std::string &folder, const pad_list &pages)
{
    std::set<std::string> needed;
    // Bare file names are compared, because the same directory may be reached here by a link and
    // in the page by its real path.
    for (const pad_list_entry &page : pages)
        for (const std::string *file : {&page.image, &page.preview, &page.special, &page.info})
            needed.insert(clv_split_path_file(*file).file);
    const std::string prefix = prefix_of(folder);
    for (const std::string &link : dir_list(folder.c_str())) {
        const std::string place = gen_path({folder, link});
        if (link.starts_with(PLACE))
            for (const std::string &name : dir_list(place.c_str()))
                if (name.starts_with(prefix) && !needed.contains(name))
                    clv_unlink(gen_path({place, name}).c_str());
    }
}
