/*
 * Turns captured pages into files in the user's image directory. pad_save_plan() gives each page a
 * target, pad_save_check() lists what is in the way, and pad_save() moves or copies and notes the
 * outcome in the same entries. From these, pad_list_saved() marks the pages and
 * pad_save_names_after() finds the names to go on with. The entries refer to pages by index, so
 * the list must keep its order from the plan until then.
 */
#include "quickscan/pad_save.h"

#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "image/img_type.h"
#include "platform/replace_file.h"
#include "platform/sync_files.h"
#include "quickscan/pad_record.h"

#include <cerrno>
#include <cstring>
#include <glib.h>

namespace
{

// "Image09" and "Image10". What ends in a year or a date gets a number of its own: "2027-01-05_02".
std::string name_after(std::string name)
{
    size_t first = name.size();
    while (first > 0 && g_ascii_isdigit(name[first - 1]))
        --first;
    // A name of digits alone is treated as if "_" stood before it, so "0099" becomes "0100". Bytes
    // from 0x80 are parts of non-ASCII letters and count as letters; the cast is needed because
    // char may be signed.
    const unsigned char before = first > 0 ? static_cast<unsigned char>(name[first - 1]) : '_';
    if (first == name.size() || !(g_ascii_isalpha(before) || before == '_' || before >= 0x80))
        return name + "_02";
    size_t digit = name.size();
    // Carries by hand, which keeps leading zeros and works for any length: "Image199" becomes
    // "Image100" here, and the 1 before the zeros then goes up to give "Image200".
    while (digit > first && name[digit - 1] == '9')
        name[--digit] = '0';
    // There were only nines: "Image99" is "Image00" by now and becomes "Image100".
    if (digit == first)
        return name.insert(first, 1, '1');
    ++name[digit - 1];
    return name;
}

} // namespace

pad_naming::pad_naming(const pad_session &session, bool is_chosen)
    : directory_(session.image_path), names_(session.names)
{
    // With a chosen name, the first page of each view may replace a file; next() withdraws this
    // once it is used.
    stays_.fill(is_chosen);
}

pad_save_file pad_naming::next(size_t view, int format)
{
    std::string &name = names_[view];
    pad_save_file file;
    // Also fills in `file.to` and `file.replaces`, so after the loop they fit the accepted name.
    // Names are compared without extension, so pages of different formats do not share one either.
    const auto is_taken = [&] {
        file.to = gen_path({directory_, name + "." + clv_get_img_ext(format)});
        file.replaces = clv_exists(file.to.c_str());
        return given_.contains(name) || (file.replaces && !stays_[view]);
    };
    // If "Image01" exists and was not chosen, the first page gets "Image02". The next page of the
    // view starts from there, finds it given and gets "Image03".
    while (is_taken())
        name = name_after(name);
    stays_[view] = false;
    given_.insert(name);
    file.name = name;
    return file;
}

std::vector<pad_save_file> pad_save_plan(const pad_list &pages, const pad_session &session, bool is_chosen)
{
    const bool all = pad_list_unsaved(pages) == 0;
    pad_naming naming(session, is_chosen);
    std::vector<pad_save_file> files;
    for (size_t page = 0; page < pages.size(); ++page) {
        if (!all && pages[page].is_saved)
            continue;
        const std::string &from = pages[page].file();
        const int read = clv_read_img_format(from.c_str()); // none while its disk is away
        pad_save_file &file = files.emplace_back(
            naming.next(pages[page].view, read > IMG_TYPE_NONE ? read : pages[page].format));
        file.page = page;
        file.from = from;
        file.record = pages[page].record;
        file.is_proposed = !is_chosen;
    }
    return files;
}

pad_session_names pad_save_propose(const pad_list &pages, const pad_session &session)
{
    pad_session_names names = session.names;
    const std::vector<pad_save_file> files = pad_save_plan(pages, session, false);
    // Runs backwards, so the first page of a view writes last and its name stays.
    for (auto file = files.rbegin(); file != files.rend(); ++file) // the first one of each view counts
        names[pages[file->page].view] = file->name;
    return names;
}

pad_session_names pad_save_names_after(const pad_list &pages, const std::vector<pad_save_file> &files,
                                       pad_session_names names)
{
    std::set<std::string> taken;
    std::array<bool, std::tuple_size_v<pad_session_names>> waits = {};
    for (const pad_save_file &file : files) {
        const size_t view = pages[file.page].view;
        taken.insert(file.name);
        // The first file of a view that failed fixes the name, and later ones no longer change it.
        if (!waits[view])
            names[view] = file.name;
        waits[view] |= !file.is_saved;
    }
    for (size_t view = 0; view < names.size(); ++view) {
        // After "Image01" and "Image03" were saved, the view goes on with "Image04". Names already
        // settled for earlier views count as taken too.
        while (!waits[view] && taken.contains(names[view]))
            names[view] = name_after(names[view]);
        taken.insert(names[view]);
    }
    return names;
}

pad_save_obstacles pad_save_check(const std::vector<pad_save_file> &files)
{
    pad_save_obstacles found;
    for (const pad_save_file &file : files) {
        if (!file.replaces)
            continue;
        found.existing.push_back(file.to);
        // A locked file stands in both lists, since it exists as well.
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
    // Cleared first, so that an old value is not reported when creating the directory fails
    // without setting errno.
    errno = 0;
    if (cre_dir(nullptr, clv_split_path_file(file.to).directory.c_str()) != CRE_DIR_OK)
        return errno ? errno : EACCES;
    // Others may save there too, also since it was planned.
    if (moves) {
        // rename() asks for rights to the directory, not to the file it replaces, so a
        // write-protected target has to be caught here.
        if (write_protected(file.to.c_str()))
            return EACCES;
        if ((file.replaces ? rename : rename_new)(file.from.c_str(), file.to.c_str()) == 0)
            return 0;
        // EXDEV means another file system, where renaming is impossible; the file is then copied
        // and the captured one removed afterwards.
        if (errno != EXDEV)
            return errno;
    }
    const auto copy = [&file](FILE *out) { return clv_copy_to_stream(file.from.c_str(), out); };
    if (replace_file(file.to.c_str(), copy, 0666, file.replaces ? REPLACE_WRITABLE : REPLACE_NONE) !=
        REPLACE_OK)
        return errno ? errno : EIO;
    if (moves)
        clv_unlink(file.from.c_str());
    return 0;
}

int save_recorded(const pad_save_file &file, bool moves)
{
    // The link must be there before the file. After a kill in between it leads nowhere, and the
    // page still counts as not saved.
    if (!file.record.empty())
        pad_record_save(file.record, file.to);
    return save(file, moves);
}

} // namespace

void pad_save(std::vector<pad_save_file> &files, bool moves)
{
    std::vector<std::string> moved;
    for (pad_save_file &file : files) {
        int error = save_recorded(file, moves);
        // Only proposed names give way: if "Image05" has been taken meanwhile, "Image06" is tried.
        // A chosen name keeps its error for the user. Each attempt renews the link in the record.
        while (error == EEXIST && file.is_proposed && clv_exists(file.to.c_str())) {
            const path_parts taken = clv_split_path_file(file.to);
            file.name = name_after(file.name);
            file.to = gen_path({taken.directory, file.name + "." + clv_split_ext(taken.file)});
            error = save_recorded(file, moves);
        }
        file.is_saved = error == 0;
        if (error) {
            file.error = strerror(error);
            LogPrint(LOG_TIME, "pad_save: ERROR >%s< as >%s<: %s\n", file.from.c_str(), file.to.c_str(),
                     file.error.c_str());
        } else if (moves) {
            // After a move no captured file is left to fall back on, so these records stay until
            // sync_files() has run. A copy leaves the original, and its record can go at once.
            moved.push_back(file.to);
        } else {
            pad_record_end(file.record);
        }
    }
    if (!moved.empty() && !sync_files(moved))
        LogPrint(LOG_TIME, "pad_save: WARNING the disk has not confirmed the images: %s\n", strerror(errno));
    for (const pad_save_file &file : files)
        if (moves && file.is_saved)
            pad_record_end(file.record);
}

void pad_list_saved(pad_list &pages, const std::vector<pad_save_file> &files, bool moves)
{
    for (const pad_save_file &file : files) {
        if (!file.is_saved || file.page >= pages.size())
            continue;
        pad_list_entry &page = pages[file.page];
        page.is_saved = true;
        // pad_save() has already removed the record from disk.
        page.record.clear();
        page.name = file.name;
        if (moves)
            (page.special.empty() ? page.image : page.special) = file.to;
    }
}
