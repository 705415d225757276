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
#include <functional>
#include <map>
#include <set>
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

bool finalize_in_place::keep(const finalize_job_request &job) const
{
    for (const std::string &file : files_) {
        if (!clv_exists(file.c_str()))
            continue;
        const std::string copy = hidden_.place_of(file, below_);
        if (!hidden_.open(file, below_) || clv_copy_file(file.c_str(), copy.c_str()) != 0)
            return false;
        finalize_mark_copy(file, copy, job);
    }
    return true;
}

void finalize_in_place::restore() const
{
    for (const std::string &file : files_)
        if (const std::string copy = hidden_.place_of(file, below_); clv_exists(copy.c_str()))
            clv_copy_file(copy.c_str(), file.c_str());
}

void finalize_in_place::put_back() const
{
    for (const std::string &file : files_)
        rename(hidden_.place_of(file, below_).c_str(), file.c_str());
    forget();
}

void finalize_in_place::forget() const
{
    for (const std::string &file : files_) {
        const std::string copy = hidden_.place_of(file, below_);
        unlink(copy.c_str());
        hidden_.leave(copy);
    }
}

// ---- after a kill ----

namespace
{

// What a killed program was at gets its old state back, unless another job has the name now. Of several
// commands, the first has found what was there before all of them.
void put_back_in(const std::string &folder, int position, const std::string &job_name)
{
    const std::string directory = directory_of(folder);
    std::map<int, std::string, std::greater<>> changed;
    for (const auto &entry : std::filesystem::directory_iterator(folder))
        if (const std::string name = entry.path().filename(); name.ends_with(".before"))
            changed[atoi(name.c_str())] = entry.path();
    for (const auto &[at, before] : changed)
        for (const std::string &name :
             at > position ? dir_list(before.c_str()) : std::vector<std::string>()) {
            const std::string file = directory + name, maker = finalize_maker_name(file);
            for (const std::string &half : finalize_halves(file))
                unlink(half.c_str());
            if (maker.empty() || maker == job_name)
                rename(gen_path({before, name}).c_str(), file.c_str());
        }
    sync_files({directory});
}

} // namespace

void finalize_put_back(const std::string &capture_path)
{
    finalize_command_reader reader(capture_path);
    const int position = finalize_read_pos(reader.path().c_str());
    std::string message;
    if (position < 0 || reader.open(message) != 0) // it has not begun
        return;
    process_end_owned(capture_path); // or what a killed run had started goes on writing
    const finalize_hidden hidden(reader.path());
    std::set<std::string> folders;
    for (finalize_command next; reader.next(next, message) == 0 && !next.ends();) {
        for (const std::string &file : next.files())
            folders.insert(hidden.folder_of(file));
        if (next.word == CMD_COPY_DIR)
            for (const std::string &file : dir_list_rec(next.source.c_str()))
                folders.insert(hidden.folder_of(gen_path({next.target, file})));
    }
    for (const std::string &folder : folders)
        if (clv_is_dir(folder.c_str())) {
            put_back_in(folder, position, reader.head().job_name);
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
