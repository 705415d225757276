/*
 * Runs compiled hotkey programs one after the other on a worker thread. start() puts a program
 * into a single slot and asks the current one to stop; serve() takes it out, steps through it and
 * passes signals and pauses to the GUI thread. A stop does not end a program at once: it goes on
 * at the catch of the innermost open block, and from there no further stop is heeded. mutex_
 * guards the slot and the stop source, while the counters that callers read are atomic.
 */
#include "hotkeys/signal_hotkey_run.h"

#include "commands/activity.h"
#include "commands/errand.h"
#include "commands/signal_hook.h"
#include "commands/user_talk.h"
#include "config/global_prop.h"
#include "foundation/clv_file.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "platform/gui_call.h"
#include "platform/run_work.h"
#include "script/signal_program.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>

namespace
{

using cmd = signal_hotkey_cmd;

// Read without a lock, so it has to be set before the first program starts. Without it a pause is
// passed over.
std::function<void(const char *text)> ask_pause;
// -1 while no program has set it, else 1 for on and 0 for off. serve() puts it back after each
// program.
std::atomic<int> interuptable = -1;
// Only ever rises, so two readings tell whether there was a stop in between.
std::atomic<unsigned> stops = 0;

// True for a program of signals alone; a single pause, loop or catch of the user makes it false.
// What the compiler added does not count.
bool goes_straight_to_its_end(const signal_hotkey &program)
{
    return std::ranges::all_of(program.cmds, [](const cmd &each) {
        return !each.user || each.cmd == cmd::SIGNAL || each.cmd == cmd::NOP;
    });
}

// Called for SIGNAL and PAUSE only, so what is no signal is a pause.
void do_step(const cmd &step)
{
    const char *argument = step.argument.empty() ? nullptr : step.argument.c_str();
    if (step.cmd == cmd::SIGNAL)
        signal_hook_send(step.text.c_str(), argument, SIGNAL_FROM_HOTKEY);
    else if (ask_pause)
        ask_pause(argument);
}

// As the log has it.
void log_step(size_t pc, const std::string &step)
{
    LogPrint(LOG_TIME, "INFO: Hotkey Execute:pc=%zu %s\n", pc, step.c_str());
}

class program_run
{
public:
    // rounds_ takes its size from program_, as the parameter has been moved from by then. program_
    // must stay declared before it.
    program_run(signal_hotkey_ptr program, std::stop_token stop)
        : program_(std::move(program)), stop_(std::move(stop)), rounds_(program_->cmds.size())
    {
    }

    void run()
    {
        log_step(0, "Start -------------- >" + program_->name + "<");
        size_t pc = 0;
        // execute() returns the instruction that was done last, and ++pc goes on from there. A
        // jump to a REPEAT thus continues right behind it.
        for (; program_->cmds[pc].cmd != cmd::EXIT; ++pc) {
            if (!handler_) {
                if (!broken_)
                    wait_for_turn(stop_);
                // Tested before each step until there is a handler. The CATCH chosen here is then
                // executed in the same round.
                if (broken_ || stop_.stop_requested() || global_prop.exiting)
                    pc = go_to_handler();
            }
            if (handler_) // also what the stop was meant for ends first
                wait_for_turn({});
            if (program_->cmds[pc].user)
                log_step(pc, hotkey_cmd_print(signal_hotkey_get_cmd(program_->cmds[pc])));
            pc = execute(pc);
        }
        log_step(pc, "EXIT(1) --------------");
    }

private:
    const signal_hotkey_ptr program_;
    const std::stop_token stop_;
    std::vector<int> rounds_;  // how often each UNTIL was reached
    std::vector<size_t> open_; // the catches of the blocks it is in
    bool broken_ = false;
    size_t handler_ = 0; // the catch where it went on after an interruption; 0: there was none

    static void wait_for_turn(const std::stop_token &stop)
    {
        // An exiting application ends the wait too, since the activity it waits for might not come
        // to an end any more.
        activity_wait([] { return activity_next_step() || global_prop.exiting; }, stop);
    }

    // Takes the innermost catch and removes it, so that the next call goes one block outwards:
    // with open catches at 9 and 5 it is first 5, then 9. A stop before the opening TRY has run
    // finds none open and goes to the last catch, so nothing of the user's program is run.
    size_t go_to_handler()
    {
        handler_ = program_->cmds.size() - 2; // the last catch, before the exit
        if (!open_.empty()) {
            handler_ = open_.back();
            open_.pop_back();
        }
        log_step(handler_, "CATCH: interrupted");
        return handler_;
    }

    // Where the next instruction follows.
    size_t execute(size_t pc)
    {
        const cmd &now = program_->cmds[pc];
        switch (now.cmd) {
        case cmd::SIGNAL:
        case cmd::PAUSE: {
            // Holds a share of the program, so the step stays valid even if it outlives this run.
            const auto step = [program = program_, pc] { do_step(program->cmds[pc]); };
            gui_ask(step, handler_ ? std::stop_token() : stop_);
            break;
        }
        case cmd::UNTIL: {
            // Counted before the test: with "until 3" the counts 1 and 2 go back and 3 leaves,
            // after three rounds.
            const bool again = ++rounds_[pc] < now.value;
            const auto start = static_cast<size_t>(now.jump);
            // What was stopped does not begin again, neither for ever nor by a jump back into it.
            if (again && (!handler_ || (start > handler_ && now.value < HOTKEY_ENDLESS)))
                return start;
            // An outer loop may come here again and must find the count at its start.
            rounds_[pc] = 0;
            break;
        }
        case cmd::TRY:
            // After an interruption no new block is entered: it goes on at the next catch
            // outwards, or at the last one.
            if (handler_)
                return go_to_handler();
            open_.push_back(static_cast<size_t>(now.value));
            break;
        case cmd::CATCH:
            // Tries without a catch of their own all have the last one, so several entries may end
            // here at once.
            while (!open_.empty() && open_.back() == pc)
                open_.pop_back();
            break;
        case cmd::CATCH_BREAK:
            // Takes effect before the next instruction, where run() treats it like a stop.
            broken_ = true;
            interuptable = 0;
            break;
        case cmd::INTERUPTABLE: interuptable = now.value; break;
        default: break;
        }
        return pc;
    }
};

class run_thread
{
public:
    // The slot is emptied before the thread is joined, because the wait in serve() still succeeds
    // with a program in it, even when its end is requested.
    ~run_thread() { stop(); }

    // A program that still waits in the slot is replaced and never runs.
    void start(signal_hotkey_ptr program)
    {
        std::lock_guard lock(mutex_);
        running_.request_stop();
        next_ = std::move(program);
        next_errand_ = errand_of_program();
        // Marked here and not in the worker, so that signal_hotkey_wait() right after a start
        // already finds the activity.
        next_active_ = running(ACTIVE_HOTKEY);
        next_active_.is_single(goes_straight_to_its_end(*next_));
        if (!thread_.joinable())
            thread_ = std::jthread([this](const std::stop_token &end) { serve(end); });
        changed_.notify_all();
    }

    // Drops the waiting program along with stopping the current one. The thread itself stays and
    // waits for the next.
    void stop()
    {
        std::lock_guard lock(mutex_);
        running_.request_stop();
        next_ = nullptr;
        next_errand_ = nullptr;
        next_active_ = {};
    }

private:
    std::mutex mutex_;
    std::condition_variable_any changed_;
    signal_hotkey_ptr next_;
    errand_ptr next_errand_;
    running next_active_;
    std::stop_source running_;
    std::jthread thread_; // the last member: it uses the others

    void serve(const std::stop_token &end)
    {
        std::unique_lock lock(mutex_);
        while (changed_.wait(lock, end, [&] { return next_ != nullptr; })) {
            // A stop source cannot be reset once it was used, so each program gets a new one. This
            // happens under the lock, so a stop() meets the program either in the slot or through
            // this source.
            running_ = {};
            running active = std::move(next_active_);
            {
                program_run program(std::exchange(next_, nullptr), running_.get_token());
                const errand_turn turn(std::exchange(next_errand_, nullptr));
                lock.unlock();
                // Runs without the lock, or start() and stop() would block until the program has
                // ended.
                run_work([&program] { program.run(); });
            }
            interuptable = -1;
            // The activity ends only after the program and its turn are gone, so that nobody
            // waiting for it goes on too early.
            active = {};
            lock.lock();
        }
    }
};

run_thread &thread()
{
    // Made on first use, even by a mere stop; the thread itself begins with the first program.
    static run_thread one;
    return one;
}

} // namespace

int signal_hotkey_thread_start(signal_hotkey_ptr program)
{
    if (!program) {
        user_message(lang_get_string("hotkey", "The hotkey program has an \"until\" without a \"repeat\"."));
        return 1;
    }
    thread().start(std::move(program));
    return 0;
}

void signal_hotkey_set_stop()
{
    ++stops;
    thread().stop();
}

unsigned signal_hotkey_stops() { return stops; }

void signal_hotkey_wait()
{
    activity_wait([] { return !(activities() & ACTIVE_HOTKEY); }, {});
}

// Null counts as an empty text, which compiles to the compiler's own instructions and succeeds
// without doing anything.
int signal_hotkey_execute_str(const char *text)
{
    return signal_hotkey_thread_start(signal_hotkey_parse_str("Execute String", text ? text : ""));
}

// Returns 1 both for a file that cannot be read and for an "until" without a "repeat"; each has
// its own message. 0 means started, not finished.
int signal_hotkey_execute_file(const char *path)
{
    if (const auto text = clv_read_file(path))
        return signal_hotkey_execute_str(text->c_str());
    user_message(
        (lang_get_string("signal-edit", "The file cannot be read or written:") + ("\n" + std::string(path)))
            .c_str());
    return 1;
}

int signal_hotkey_get_interuptable() { return interuptable; }

void signal_hotkey_thread_init(std::function<void(const char *text)> pause)
{
    ask_pause = std::move(pause);
    // Lets script programs start and stop hotkey programs through these two functions.
    signal_program_set({signal_hotkey_execute_str, signal_hotkey_set_stop});
}
