#include "finalize/finalize_leftovers.h"

#include "finalize/finalize_aside.h"
#include "finalize/finalize_claim.h"
#include "finalize/finalize_command_reader.h"
#include "finalize/finalize_journal.h"
#include "finalize/finalize_maker.h"
#include "finalize/finalize_program.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "platform/name_beside.h"
#include "platform/process.h"
#include "platform/sync_files.h"

#include <chrono>
#include <ranges>
#include <unistd.h>
#include <utility>

namespace
{

// Of a program that began when the job took the name. What is younger by more may be somebody's own, who has
// helped himself when the job was cut off, and so may what seems to come from the future.
bool may_be_half(const std::string &file, std::filesystem::file_time_type claimed)
{
    constexpr std::chrono::minutes LONGEST{2};
    std::error_code error;
    const auto written = std::filesystem::last_write_time(file, error);
    return !error && written >= claimed && written <= claimed + LONGEST &&
           written <= std::filesystem::file_time_type::clock::now();
}

} // namespace

finalize_leftovers::finalize_leftovers(std::string command_file)
    : command_file_(std::move(command_file)), copies_end_(finalize_copies_end(command_file_))
{
}

const std::unordered_set<std::string> &finalize_leftovers::hidden_beside(const std::string &file)
{
    const std::string directory = directory_of(file);
    const auto [its, is_new] = hidden_.try_emplace(directory);
    if (is_new && clv_exists(directory.c_str()))
        for (std::string &name : dir_list(directory.c_str()))
            if (name.starts_with('.'))
                its->second.insert(std::move(name));
    return its->second;
}

bool finalize_leftovers::is_there(const std::string &hidden)
{
    return hidden_beside(hidden).contains(hidden.substr(hidden.rfind('/') + 1));
}

void finalize_leftovers::remove(const finalize_command &finished)
{
    for (const std::string &file : finished.files()) {
        if (hidden_beside(file).empty())
            continue;
        if (const std::string aside = finalize_aside_name(command_file_, file, finished.at); is_there(aside))
            unlink(aside.c_str());
        release(file);
    }
}

void finalize_leftovers::put_back(const finalize_command &unfinished, const std::string &job_name)
{
    for (const std::string &file : unfinished.files()) {
        if (hidden_beside(file).empty())
            continue;
        if (const std::string copy = name_beside(file, ".", copies_end_); is_there(copy))
            unlink(copy.c_str());
        const auto claimed = has_claim(file) ? finalize_claimed_at(file, command_file_) : std::nullopt;
        for (const std::string &half : claimed ? finalize_halves(file) : std::vector<std::string>())
            unlink(half.c_str());
        const std::string aside = finalize_aside_name(command_file_, file, unfinished.at),
                          maker = claimed || is_there(aside) ? finalize_maker_name(file) : "";
        const bool is_ours = !maker.empty() && maker == job_name;
        if (is_there(aside)) {
            // A new one with our mark is whole, and only did not count yet. One that is changed in place may
            // have the mark of before, within the same second.
            if (is_ours && !unfinished.changes_in_place())
                unlink(aside.c_str());
            else if (is_ours || maker.empty())
                finalize_return(command_file_, aside, file);
        } else if (claimed && maker.empty() && may_be_half(file, *claimed)) {
            unlink(file.c_str()); // there was none before: else it would have its name again, and be older
        }
    }
}

void finalize_leftovers::release(const std::string &file)
{
    if (has_claim(file))
        finalize_release(file, command_file_);
}

bool finalize_leftovers::has_claim(const std::string &file)
{
    return !hidden_beside(file).empty() && is_there(finalize_claim_file(file));
}

namespace
{

void put_back(const std::string &capture_path, bool gives_up)
{
    finalize_command_reader reader(capture_path);
    const int position = finalize_read_pos(reader.path().c_str());
    std::string message;
    if (position < 0 || reader.open(message) != 0) // it has not begun
        return;
    process_end_owned(capture_path); // or what a killed run had started goes on writing
    finalize_leftovers leftovers(reader.path());
    std::vector<finalize_command> unfinished;
    for (finalize_command next; reader.next(next, message) == 0 && !next.ends();)
        if (next.at > position)
            unfinished.push_back(std::move(next));
        else
            leftovers.remove(next);
    for (const finalize_command &each : std::views::reverse(unfinished)) {
        leftovers.put_back(each, reader.head().job_name);
        for (const std::string &file : gives_up ? each.files() : std::vector<std::string>())
            leftovers.release(file);
    }
}

} // namespace

void finalize_put_back(const std::string &capture_path) { put_back(capture_path, false); }

void finalize_give_up(const std::string &capture_path, const std::string &keep_as)
{
    const std::string command_file = gen_path({capture_path, FINALIZE_JOB_FILE});
    put_back(capture_path, true);
    // They have their names on the disk before nothing tells any more how they were called.
    if (const auto returned = finalize_read_returned(command_file.c_str()); !returned.empty())
        sync_files({returned.begin(), returned.end()});
    if (!clv_exists(command_file.c_str()) || keep_as.empty() ||
        rename(command_file.c_str(), keep_as.c_str()) != 0)
        clv_unlink(command_file.c_str());
    finalize_remove_pos(command_file.c_str());
}
