#include "foundation/clv_dir.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/disk_trouble.h"
#include "foundation/lasting_folder.h"
#include "foundation/log.h"
#include "foundation/min_lex.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <functional>

namespace
{

using dir_entry = std::filesystem::directory_entry;

bool for_each_entry(const char *directory, const std::function<void(const dir_entry &)> &visit)
{
    if (!directory)
        return false;
    std::error_code error;
    std::filesystem::directory_iterator entry(directory, error), end;
    for (; !error && entry != end; entry.increment(error))
        visit(*entry);
    if (error && error != std::errc::no_such_file_or_directory) // the caller knows whether it has to be
        LogPrint(LOG_TIME, "dir_list: ERROR %d >%s< read dir >%s<\n", error.value(), error.message().c_str(),
                 directory);
    return !error;
}

// Not for a directory behind a symbolic link, which may lead back up. The directory itself tells the kind of
// its entries: asking for each one would take a network share minutes.
bool may_enter(const dir_entry &entry)
{
    std::error_code gone;
    return !entry.is_symlink(gone) && entry.is_directory(gone);
}

class name_filter
{
public:
    explicit name_filter(const char *endings) : endings_(min_lex_split_str_by_sep(endings, ';'))
    {
        std::erase(endings_, "");
    }
    bool passes(std::string_view name) const
    {
        return endings_.empty() ||
               std::any_of(endings_.begin(), endings_.end(),
                           [&](const std::string &ending) { return name.ends_with(ending); });
    }

private:
    std::vector<std::string> endings_;
};

void list_files(std::vector<std::string> &files, const std::string &directory, const std::string &below,
                const name_filter &filter)
{
    for_each_entry((directory + "/" + below).c_str(), [&](const dir_entry &entry) {
        std::error_code gone;
        std::string name = entry.path().filename();
        if (!filter.passes(name))
            return;
        if (may_enter(entry))
            list_files(files, directory, below + name + "/", filter);
        else if (!entry.is_directory(gone))
            files.push_back(below + name);
    });
}

bool same_text(const char *source, const char *target)
{
    if (!clv_exists(target))
        return false;
    auto text = clv_read_file(source);
    return text && clv_same_text(target, *text);
}

bool remove_entry(const std::string &path)
{
    std::error_code error;
    std::filesystem::remove(path, error);
    if (error)
        LogPrint(LOG_TIME, "del_dir: ERROR delete >%s< %s\n", path.c_str(), error.message().c_str());
    return !error;
}

// False when something stays.
bool clear_dir(const std::string &directory, bool keeps_files)
{
    bool is_clear = true;
    bool is_read = for_each_entry(directory.c_str(), [&](const dir_entry &entry) {
        bool may_go = may_enter(entry) ? clear_dir(entry.path(), keeps_files) : !keeps_files;
        if (!may_go || !remove_entry(entry.path()))
            is_clear = false;
    });
    return is_read && is_clear;
}

enum class find { PRESENT, MISSING };

void check_path(std::vector<dir_check_entry> &list, const char *path, unsigned rights, unsigned flags,
                find wanted)
{
    if (!path)
        return;
    if (rights == 0)
        rights = CLV_READ | CLV_WRITE;
    unsigned present = clv_access(path);
    unsigned access = rights & (wanted == find::PRESENT ? present : ~present);
    if (clv_exists(path))
        flags |= DIR_CHECK_EXISTS;
    if (access || (flags & DIR_CHECK_ALL))
        list.push_back({path, flags, access, {}});
}

void check_tree(std::vector<dir_check_entry> &list, const char *directory, unsigned rights, bool recurse,
                unsigned flags, find wanted)
{
    const auto before = static_cast<std::ptrdiff_t>(list.size());
    for_each_entry(directory, [&](const dir_entry &entry) {
        check_path(list, entry.path().c_str(), rights, flags, wanted);
        if (recurse && may_enter(entry))
            check_tree(list, entry.path().c_str(), rights, recurse, flags, wanted);
    });
    std::ranges::sort(list.begin() + before, list.end(), {}, &dir_check_entry::path);
}

} // namespace

std::vector<std::string> dir_list(const char *directory, const char *endings)
{
    std::vector<std::string> names;
    name_filter filter(endings);
    for_each_entry(directory, [&](const dir_entry &entry) {
        std::string name = entry.path().filename();
        if (filter.passes(name))
            names.push_back(std::move(name));
    });
    return names;
}

std::vector<std::string> dir_list_rec(const char *directory, const char *endings)
{
    std::vector<std::string> files;
    if (directory)
        list_files(files, directory, "", name_filter(endings));
    return files;
}

bool if_files_in_dir(const char *directory)
{
    std::error_code unreadable;
    return directory && std::filesystem::directory_iterator(directory, unreadable) !=
                            std::filesystem::directory_iterator();
}

std::string existing_dir(const std::string &path)
{
    std::filesystem::path there = path;
    while (there.has_relative_path() && !clv_is_dir(there.c_str()))
        there = there.parent_path();
    return there;
}

static std::string lasting_folder; // empty: none

void set_lasting_folder(const std::string &folder) { lasting_folder = folder; }

bool is_away_with_lasting_folder(const std::string &path)
{
    return !lasting_folder.empty() && path.starts_with(lasting_folder + "/") &&
           !clv_is_dir(lasting_folder.c_str());
}

int cre_dir(const char *base, const char *path)
{
    if (!path || !*path)
        return CRE_DIR_OK;
    std::string whole = clv_path_to_unix(path);
    size_t end = 0;
    if (base && *base) {
        end = strlen(base);
        whole = base + ("/" + whole);
    }
    if (clv_is_dir(whole.c_str()))
        return CRE_DIR_OK;
    if (is_away_with_lasting_folder(whole) || !disk_missing(whole).empty()) {
        LogPrint(LOG_TIME, "cre_dir: ERROR the disk of >%s< is away\n", whole.c_str());
        errno = ENOENT;
        return CRE_DIR_FAILED;
    }
    while ((end = whole.find_first_not_of('/', end)) != std::string::npos) {
        end = std::min(whole.find('/', end), whole.size());
        std::string directory = whole.substr(0, end);
        int error = make_folder(directory) == 0 ? 0 : errno;
        if (error == 0 || clv_is_dir(directory.c_str()))
            continue;
        LogPrint(LOG_TIME, "cre_dir: ERROR %d >%s< create dir >%s<\n", error, strerror(error),
                 directory.c_str());
        errno = error;
        return error == EACCES || error == EROFS ? CRE_DIR_NO_WRITE_RIGHT : CRE_DIR_FAILED;
    }
    return CRE_DIR_OK;
}

int copy_dir(const char *source, const char *target, unsigned flags)
{
    std::vector<dir_entry> entries; // all of them before the first copy: the target may lie in the source
    if (!target || !for_each_entry(source, [&](const dir_entry &entry) { entries.push_back(entry); }) ||
        cre_dir(nullptr, target) != CRE_DIR_OK) {
        LogPrint(LOG_TIME, "copy_dir: ERROR >%s< to >%s<\n", source ? source : "", target ? target : "");
        return 1;
    }
    int failures = 0;
    for (const dir_entry &entry : entries) {
        const std::string from = entry.path(), to = target + ("/" + entry.path().filename().string());
        if (may_enter(entry))
            failures += copy_dir(from.c_str(), to.c_str(), flags);
        else if (flags || !same_text(from.c_str(), to.c_str()))
            failures += clv_copy_file(from.c_str(), to.c_str(), flags) != 0;
    }
    return failures;
}

int del_dir(const char *directory, unsigned flags)
{
    std::string path = directory ? directory : "";
    while (path.size() > 1 && path.ends_with('/')) // behind which a link counts as what it leads to
        path.pop_back();
    std::error_code missing;
    if (!may_enter(dir_entry(path, missing))) {
        LogPrint(LOG_TIME, "del_dir: ERROR no directory >%s<\n", path.c_str());
        return 1;
    }
    bool is_clear = clear_dir(path, flags & DEL_DIR_EMPTY);
    if (flags & DEL_DIR_EMPTY)
        return 0;
    return is_clear && (flags & DEL_DIR_KEEP || remove_entry(path)) ? 0 : 1;
}

void dir_check(std::vector<dir_check_entry> &list, const char *directory, unsigned rights, bool recurse,
               unsigned flags)
{
    check_tree(list, directory, rights, recurse, flags, find::PRESENT);
}

void dir_check_neg(std::vector<dir_check_entry> &list, const char *directory, unsigned rights, bool recurse,
                   unsigned flags)
{
    check_tree(list, directory, rights, recurse, flags, find::MISSING);
}

void dir_check_path(std::vector<dir_check_entry> &list, const char *path, unsigned rights, unsigned flags)
{
    check_path(list, path, rights, flags, find::PRESENT);
}

void dir_check_print(FILE *out, const std::vector<dir_check_entry> &list)
{
    for (const dir_check_entry &entry : list)
        fprintf(out, "%-5s%-5s >%s<\n", entry.access & CLV_WRITE ? "W_OK" : "",
                entry.access & CLV_READ ? "R_OK" : "", entry.path.c_str());
}
