#include "finalize/finalize_hidden.h"

#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_command_reader.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_program.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "platform/name_beside.h"
#include "platform/process.h"
#include "platform/share_with_group.h"
#include "platform/sync_files.h"

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <ranges>
#include <unistd.h>

finalize_hidden::finalize_hidden(const std::string &command_file)
    : name_(".tmp-" + name_of_place(command_file))
{
}

std::string finalize_hidden::folder_of(const std::string &file) const { return directory_of(file) + name_; }

std::string finalize_hidden::place_of(const std::string &file, const std::string &below) const
{
    const std::string name = file.substr(directory_of(file).size());
    return gen_path({folder_of(file), below.empty() ? name : gen_path({below, name})});
}

bool finalize_hidden::open(const std::string &file, const std::string &below)
{
    const std::string folder = folder_of(file);
    if (!open_.contains(folder) && make_folder(folder) != 0 && errno != EEXIST)
        return false;
    open_.insert(folder);
    return below.empty() || make_folder(gen_path({folder, below})) == 0 || errno == EEXIST;
}

void finalize_hidden::leave(const std::string &place)
{
    if (const std::string folder = clv_split_path_file(place).directory; !open_.contains(folder))
        rmdir(folder.c_str());
}

void finalize_hidden::close()
{
    std::erase_if(open_,
                  [](const std::string &folder) { return rmdir(folder.c_str()) == 0 || errno == ENOENT; });
}

// ---- changed in place ----

namespace
{

std::string name_before(int at) { return std::to_string(at) + ".before"; }

void put_back(const std::string &before, const std::string &file)
{
    if (clv_is_dir(before.c_str()))
        unlink(file.c_str());
    else
        rename(before.c_str(), file.c_str());
}

} // namespace

finalize_in_place::finalize_in_place(finalize_hidden &hidden, const finalize_command &command)
    : hidden_(hidden), files_(command.files()), below_(name_before(command.at))
{
}

bool finalize_in_place::keep(const finalize_job_request &job) const
{
    for (const std::string &file : files_) {
        const std::string copy = hidden_.place_of(file, below_);
        if (!hidden_.open(file, below_))
            return false;
        if (!clv_exists(file.c_str())) {
            if (make_folder(copy) != 0 && errno != EEXIST)
                return false;
            continue;
        }
        if (clv_copy_file(file.c_str(), copy.c_str()) != 0)
            return false;
        finalize_mark_copy(file, copy, job);
    }
    return true;
}

void finalize_in_place::restore() const
{
    for (const std::string &file : files_)
        if (const std::string copy = hidden_.place_of(file, below_); clv_is_dir(copy.c_str()))
            unlink(file.c_str());
        else if (clv_exists(copy.c_str()))
            clv_copy_file(copy.c_str(), file.c_str());
}

void finalize_in_place::put_back() const
{
    for (const std::string &file : files_)
        ::put_back(hidden_.place_of(file, below_), file);
    forget();
}

void finalize_in_place::forget() const
{
    for (const std::string &file : files_) {
        const std::string copy = hidden_.place_of(file, below_);
        remove(copy.c_str());
        hidden_.leave(copy);
    }
}

// ---- after a kill ----

void finalize_put_back(const std::string &capture_path)
{
    finalize_command_reader reader(capture_path);
    const int position = finalize_read_pos(reader.path().c_str());
    std::string message;
    if (position < 0 || reader.open(message) != 0) // it has not begun
        return;
    process_end_owned(capture_path); // or what a killed run had started goes on writing
    const finalize_hidden hidden(reader.path());
    std::map<std::string, bool> is_there;                     // hidden folders
    std::vector<std::pair<std::string, std::string>> changed; // what was there before, and the file
    const auto look = [&](const std::string &file, int at) {
        const auto [folder, is_new] = is_there.try_emplace(hidden.folder_of(file));
        if (is_new)
            folder->second = clv_is_dir(folder->first.c_str());
        const std::string before = hidden.place_of(file, name_before(at));
        if (folder->second && at > position && clv_exists(before.c_str()))
            changed.emplace_back(before, file);
    };
    for (finalize_command next; reader.next(next, message) == 0 && !next.ends();) {
        for (const std::string &file : next.files())
            look(file, next.at);
        if (next.word == CMD_COPY_DIR)
            for (const std::string &file : dir_list_rec(next.source.c_str()))
                look(gen_path({next.target, file}), next.at);
    }
    // Unless another job has the name now. The first command has found what was there before all of them.
    for (const auto &[before, file] : std::ranges::reverse_view(changed)) {
        const std::string maker = finalize_maker_name(file);
        for (const std::string &half : finalize_halves(file))
            unlink(half.c_str());
        if (maker.empty() || maker == reader.head().job_name)
            put_back(before, file);
    }
    for (const auto &[folder, is] : is_there)
        if (is) {
            sync_files({directory_of(folder)});
            std::error_code stays;
            std::filesystem::remove_all(folder, stays);
        }
}

void finalize_give_up(const std::string &capture_path, const std::string &keep_as)
{
    finalize_put_back(capture_path);
    const std::string command_file = gen_path({capture_path, FINALIZE_JOB_FILE});
    if (!clv_exists(command_file.c_str()) || keep_as.empty() ||
        rename(command_file.c_str(), keep_as.c_str()) != 0)
        clv_unlink(command_file.c_str());
    finalize_remove_pos(command_file.c_str());
}
