#include "finalize/finalize_exec_run.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "image/clv_img_check.h"

#include <algorithm>
#include <fstream>
#include <utility>

// Several pages at once.
//
// What programs do for a page, such as reading its text, takes seconds of one processor. So each page whose
// programs touch nothing but its own files gets a thread, which performs its commands one by one, and as many
// pages are worked at as there are processors and memory. Only the thread that holds the run's mutex goes
// through the run; it hands it on while it waits for a program.
//
// Such a page counts when all of it is done, and those before it are. A run that goes on after a crash makes
// the others anew: what a page changes or removes is therefore made by itself.

using run = finalize_exec_run;

namespace
{

// They write what they are told, and nothing else that another page may need.
constexpr std::string_view PROGRAMS[] = {"convert",   "exiftool", "kvn-convert",  "kvn-copy", "pdfassemble",
                                         "tesseract", "vips",     "tiffassemble", "magick",   "xmp-rewrite"};

std::string program_name(const std::string &program)
{
    return clv_del_cmp_file_ext(clv_split_path_file(program).file, "exe");
}

// What the program that needs most takes for the picture.
int64_t memory_for(const std::string &picture)
{
    constexpr int64_t LEAST = 64 << 20, PIXEL = 20;
    const clv_img_header header = clv_img_check_get_wh(picture.c_str());
    return LEAST + PIXEL * header.width * header.height;
}

int64_t free_memory()
{
    std::ifstream file("/proc/meminfo");
    std::string key, unit;
    for (int64_t kilobytes; file >> key >> kilobytes && std::getline(file, unit);)
        if (key == "MemAvailable:")
            return kilobytes << 10;
    return 0;
}

constexpr size_t MOST_BEGUN = 3; // pages a processor, from the first that has not ended

size_t processors() { return std::max(std::thread::hardware_concurrency(), 1u); }

bool meet(const std::set<std::string> &files, const std::set<std::string> &others)
{
    return std::ranges::any_of(files, [&others](const std::string &file) { return others.contains(file); });
}

} // namespace

run::others_turn::others_turn(run &all) : all_(all), page_(std::exchange(all.page_, {}))
{
    all_.mutex_.unlock();
}

run::others_turn::~others_turn()
{
    all_.mutex_.lock();
    all_.go_on_with(std::move(page_));
}

// The log has the lines of each page together, as if it had been alone.
void run::go_on_with(current_page page)
{
    page_ = std::move(page);
    clv_log_collect(log_, page_.at_work ? &page_.log : nullptr);
}

void run::wait_until(const std::function<bool()> &holds)
{
    current_page mine = std::exchange(page_, {});
    changed_.wait(mutex_, holds);
    go_on_with(std::move(mine));
}

int run::perform_page(std::vector<step> steps)
{
    page_at_work next;
    next.steps = std::move(steps);
    if (!may_work_beside(next)) {
        if (int error = finish_pages())
            return error;
        for (step &each : next.steps)
            if (int error = perform_next(each))
                return error;
        return 0;
    }
    const bool meets_another = std::ranges::any_of(pages_, [&next](const page_at_work &page) {
        return meet(next.makes, page.touches) || meet(page.makes, next.touches);
    });
    if (int error = meets_another ? finish_pages() : 0)
        return error;
    next.number = ++begun_;
    wait_until([&] { return has_failed_before(next) || has_room_for(next); });
    if (has_failed_before(next))
        return finish_pages();
    take_ended_pages();
    page_at_work &page = pages_.emplace_back(std::move(next));
    page.page.at_work = &page;
    journal_.hold(pages_.front().steps.front().command.at);
    try {
        page.thread = std::jthread([this, &page] { work_at(page); });
    } catch (const std::system_error &) { // too many threads
        const others_turn turn(*this);
        work_at(page);
    }
    return 0;
}

bool run::may_work_beside(page_at_work &page) const
{
    bool has_program = false;
    std::vector<std::string> removes;
    for (size_t i = 0; i < page.steps.size(); ++i) {
        const auto &[row, command] = page.steps[i];
        const finalize_call &call = command.call;
        if (command.at <= journal_.recorded())
            return false;
        if (row->pages == IN_TURN || (command.word == CMD_POSITION && has_page_commands_))
            page.script_until = i + 1;
        if (command.word == CMD_POSITION)
            page.page.position = command.numbers[0];
        if (command.word == CMD_DELETE_FILE)
            removes.push_back(command.source);
        page.touches.insert(command.source);
        page.makes.insert(command.target);
        if (call.arguments.empty())
            continue;
        const std::string program = program_name(call.arguments[0]);
        const auto is_made = [&page](const std::string &file) { return page.makes.contains(file); };
        // What kvn-convert tells of a picture is the same when it is told twice.
        if (std::ranges::find(PROGRAMS, program) == std::end(PROGRAMS) ||
            (!call.delete_dst && program != "kvn-convert" && !std::ranges::all_of(call.outputs, is_made)))
            return false;
        has_program |= program != "kvn-copy";
        page.touches.insert(call.source);
        page.touches.insert(call.arguments.begin() + 1, call.arguments.end());
        page.makes.insert(call.outputs.begin(), call.outputs.end());
        page.makes.insert({call.source_copy, call.parameter_file, call.log_file});
    }
    page.touches.insert(page.makes.begin(), page.makes.end());
    for (std::set<std::string> *files : {&page.touches, &page.makes})
        files->erase("");
    const auto is_needed = [this](const std::string &file) {
        return journal_.has_used(file) && clv_exists(file.c_str());
    };
    const auto is_others = [&page](const std::string &file) {
        return !page.makes.contains(file) && clv_exists(file.c_str());
    };
    if (!has_program || std::ranges::any_of(page.makes, is_needed) || std::ranges::any_of(removes, is_others))
        return false;
    page.memory = memory_for(gen_path({job_.capture_path, "images", page.steps.front().command.texts[0]}));
    return true;
}

bool run::has_room_for(const page_at_work &page) const
{
    const auto first = std::ranges::find(pages_, false, &page_at_work::has_ended);
    if (first == pages_.end())
        return true;
    size_t working = 0;
    int64_t memory = page.memory;
    for (const page_at_work &each : pages_)
        if (!each.has_ended) {
            ++working;
            memory += each.memory;
        }
    // A crash costs what has been done behind the first of them.
    const auto begun = static_cast<size_t>(pages_.end() - first);
    return working < processors() && begun < MOST_BEGUN * processors() && memory <= free_memory();
}

void run::work_at(page_at_work &page)
{
    const std::lock_guard turn(mutex_);
    go_on_with(page.page);
    try {
        for (; page.done < page.steps.size() && !page.error; ++page.done) {
            page_.is_asked = page.done < page.script_until;
            if (page_.is_asked) // each after the other: a script may count
                wait_until([&] {
                    return std::ranges::all_of(pages_, [&page](const page_at_work &each) {
                        return each.number >= page.number || each.has_ended || each.done >= each.script_until;
                    });
                });
            if (has_failed_before(page))
                break;
            page.error = perform_next(page.steps[page.done]);
            changed_.notify_all();
        }
    } catch (const std::exception &error) {
        clv_log_print(log_, "ERROR(%d): %s\n", FINALIZE_ERR_MEMORY, error.what());
        page.error = FINALIZE_ERR_MEMORY;
    }
    page.page = std::exchange(page_, {});
    page.has_ended = true;
    changed_.notify_all();
}

bool run::has_failed_before(const page_at_work &page) const
{
    return std::ranges::any_of(
        pages_, [&page](const page_at_work &each) { return each.error && each.number < page.number; });
}

void run::take_ended_pages()
{
    while (!pages_.empty() && pages_.front().has_ended && !pages_.front().error)
        take_first_page();
}

void run::take_first_page()
{
    page_ = std::move(pages_.front().page);
    page_.at_work = nullptr;
    clv_log_puts(log_, page_.log.c_str());
    pages_.pop_front();
}

int run::finish_pages()
{
    if (pages_.empty())
        return 0;
    wait_until([this] { return std::ranges::all_of(pages_, &page_at_work::has_ended); });
    take_ended_pages();
    journal_.hold(0);
    if (pages_.empty())
        return 0;
    // Whoever looks for the error finds its page at the end of the log.
    const int error = pages_.front().error;
    journal_.hold(pages_.front().steps.front().command.at);
    std::ranges::rotate(pages_, std::next(pages_.begin()));
    while (!pages_.empty())
        take_first_page();
    return error;
}
