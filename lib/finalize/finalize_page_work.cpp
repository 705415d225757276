/*
 * Performs the commands of several pages at once and takes in their results in page order.
 * perform() queues a page with a thread of its own when may_go_beside() allows it; otherwise it
 * empties the queue and performs the commands on the calling thread. One mutex decides whose turn
 * it is, and now_ belongs to its holder: a thread moves its page out of now_ before it lets go and
 * back in afterwards. Only finish() waits for the whole queue, so an error may show up there
 * first.
 */
#include "finalize/finalize_page_work.h"

#include "finalize/finalize_err.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "image/clv_img_check.h"

#include <algorithm>
#include <fstream>
#include <utility>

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
    // A picture of 2480 by 3508 pixels counts as 64 MiB + 20 * 8,699,840 bytes, about 230 MiB.
    // PIXEL comes first so that the product is formed in 64 bits.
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
    // With 0, has_room_for() lets a page start only when no other is being worked at.
    return 0;
}

constexpr size_t MOST_BEGUN = 3; // pages a processor, from the first that has not ended

size_t processors() { return std::max(std::thread::hardware_concurrency(), 1u); }

bool meet(const std::set<std::string> &files, const std::set<std::string> &others)
{
    return std::ranges::any_of(files, [&others](const std::string &file) { return others.contains(file); });
}

} // namespace

finalize_page_work::finalize_page_work(finalize_page &now, std::string capture_path,
                                       finalize_journal &journal, clv_log &log, commands its)
    : now_(now),
      capture_path_(std::move(capture_path)),
      journal_(journal),
      log_(log),
      commands_(std::move(its))
{
}

int finalize_page_work::position() const
{
    const auto first = std::ranges::find(pages_, false, &work::has_ended);
    return first == pages_.end() ? now_.position : first->page.position;
}

// now_ is emptied while the mutex is still held, as the next thread puts its own page there. The
// destructor locks first for the same reason.
finalize_page_work::others_turn::others_turn(finalize_page_work &all)
    : all_(all), page_(std::exchange(all.now_, {}))
{
    all_.mutex_.unlock();
}

finalize_page_work::others_turn::~others_turn()
{
    all_.mutex_.lock();
    all_.go_on_with(std::move(page_));
}

// The log has the lines of each page together, as if it had been alone.
void finalize_page_work::go_on_with(finalize_page page)
{
    now_ = std::move(page);
    clv_log_collect(log_, now_.is_beside_others() ? &now_.log : nullptr);
}

void finalize_page_work::wait_until(const std::function<bool()> &holds)
{
    finalize_page mine = std::exchange(now_, {});
    changed_.wait(mutex_, holds);
    go_on_with(std::move(mine));
}

int finalize_page_work::perform(std::vector<finalize_command> page_commands)
{
    work next;
    next.steps = std::move(page_commands);
    if (!may_go_beside(next)) {
        if (int error = finish())
            return error;
        for (finalize_command &each : next.steps)
            if (int error = commands_.perform(each))
                return error;
        return 0;
    }
    // touches contains makes, too, so this finds a file that one page writes and the other reads
    // or writes. Two pages that only read the same file may go on together.
    const bool meets_another = std::ranges::any_of(pages_, [&next](const work &page) {
        return meet(next.makes, page.touches) || meet(page.makes, next.touches);
    });
    if (int error = meets_another ? finish() : 0)
        return error;
    next.number = next.page.number = ++begun_;
    wait_until([&] { return has_failed_before(next) || has_room_for(next); });
    if (has_failed_before(next))
        return finish();
    take_ended();
    work &page = pages_.emplace_back(std::move(next));
    journal_.hold(pages_.front().steps.front().at);
    try {
        page.thread = std::jthread([this, &page] { work_at(page); });
    } catch (const std::system_error &) { // too many threads
        // work_at() locks the mutex itself, and that is not recursive, so this thread has to give
        // up its turn first.
        const others_turn turn(*this);
        work_at(page);
    }
    return 0;
}

// Besides the answer it fills in position, script_until, touches, makes and memory. After false
// they may be incomplete, but perform() then uses just the steps.
bool finalize_page_work::may_go_beside(work &page) const
{
    bool has_program = false;
    std::vector<std::string> removes;
    for (size_t i = 0; i < page.steps.size(); ++i) {
        const finalize_command &command = page.steps[i];
        const finalize_call &call = command.call;
        if (command.at <= journal_.recorded())
            return false;
        if (commands_.use_script(command))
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
        // Asked before the call's outputs are added below: without delete_dst, a program other
        // than kvn-convert may write only what the page made in an earlier step, or this command's
        // target.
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
    page.memory = memory_for(gen_path({capture_path_, "images", page.steps.front().texts[0]}));
    return true;
}

// With 4 processors at most 4 pages run, and at most 12 are queued from the first unfinished one
// on. Running pages count with their full estimate, although free memory may already be lower
// because of them, so this errs towards waiting. When nothing runs, a page of any size may start,
// or the run would stall.
bool finalize_page_work::has_room_for(const work &page) const
{
    const auto first = std::ranges::find(pages_, false, &work::has_ended);
    if (first == pages_.end())
        return true;
    size_t working = 0;
    int64_t memory = page.memory;
    for (const work &each : pages_)
        if (!each.has_ended) {
            ++working;
            memory += each.memory;
        }
    // A crash costs what has been done behind the first of them.
    const auto begun = static_cast<size_t>(pages_.end() - first);
    return working < processors() && begun < MOST_BEGUN * processors() && memory <= free_memory();
}

void finalize_page_work::work_at(work &page)
{
    const std::lock_guard turn(mutex_);
    go_on_with(page.page);
    try {
        for (; page.done < page.steps.size() && !page.error; ++page.done) {
            now_.is_asked = page.done < page.script_until;
            if (now_.is_asked) // each after the other: a script may count
                wait_until([&] {
                    // Page 5 waits while page 4 has done 2 steps and its script_until is 3; at 3,
                    // or once page 4 has ended, it goes on.
                    return std::ranges::all_of(pages_, [&page](const work &each) {
                        return each.number >= page.number || each.has_ended || each.done >= each.script_until;
                    });
                });
            if (has_failed_before(page))
                break;
            page.error = commands_.perform(page.steps[page.done]);
            changed_.notify_all();
        }
    } catch (const std::exception &error) {
        // An exception that left the thread's function would end the whole program.
        clv_log_print(log_, "ERROR(%d): %s\n", FINALIZE_ERR_MEMORY, error.what());
        page.error = FINALIZE_ERR_MEMORY;
    }
    page.page = std::exchange(now_, {});
    page.has_ended = true;
    changed_.notify_all();
}

bool finalize_page_work::has_failed_before(const work &page) const
{
    return std::ranges::any_of(pages_,
                               [&page](const work &each) { return each.error && each.number < page.number; });
}

// Stops at the first page that still runs or has failed: when 1 and 3 have ended but 2 has not,
// only 1 is taken.
void finalize_page_work::take_ended()
{
    while (!pages_.empty() && pages_.front().has_ended && !pages_.front().error)
        take_first();
}

void finalize_page_work::take_first()
{
    now_ = std::move(pages_.front().page);
    now_.number = 0;
    clv_log_puts(log_, now_.log.c_str());
    // This joins the page's thread. It cannot deadlock on the mutex held here: has_ended was set
    // under that mutex, which the thread kept until its work was over.
    pages_.pop_front();
}

int finalize_page_work::finish()
{
    if (pages_.empty())
        return 0;
    wait_until([this] { return std::ranges::all_of(pages_, &work::has_ended); });
    take_ended();
    journal_.hold(0);
    if (pages_.empty())
        return 0;
    // Whoever looks for the error finds its page at the end of the log.
    const int error = pages_.front().error;
    journal_.hold(pages_.front().steps.front().at);
    // The failed page goes from the front to the end, 2 3 4 becoming 3 4 2, so now_ is also left
    // with its reason.
    std::ranges::rotate(pages_, std::next(pages_.begin()));
    while (!pages_.empty())
        take_first();
    return error;
}
