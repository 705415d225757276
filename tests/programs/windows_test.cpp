/*
 * Starts the window programs as child processes on the X display and judges them from outside: by
 * the windows that appear, the exit status, and the logs and files they leave in a home made for
 * the test. The class desktop polls the display and closes windows with the message a window
 * manager would send; the fixture adds the home, the start and the end by SIGTERM. The home lies
 * in environment variables, so new_user() has to come before a program is started. The last test
 * walks through a table of kvn-test rows, split among its parameters.
 */
#include "foundation/log.h"
#include "program_test.h"
#include "scanner_sim.h"

#include <future>
#include <set>
#include <sys/prctl.h>
#include <X11/Xlib.h>

using testing::AllOf;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using namespace std::chrono_literals;

namespace
{

// What users see of all programs, and close by the title bars.
class desktop
{
public:
    desktop()
    {
        // Xlib's default handler ends the whole process. A window can vanish between the listing
        // and the call that asks for its attributes; with this handler that call just returns
        // zero, and the window is skipped.
        XSetErrorHandler([](Display *, XErrorEvent *) { return 0; }); // of windows that have just gone
    }
    ~desktop() { XCloseDisplay(display_); }

    // Waits a moment, and gives the windows that have been there for that long.
    std::set<Window> windows()
    {
        // Two looks, 20 ms apart. If the first sees windows A and B and the second B and C, only B
        // is returned, so one that is just opening or closing is left out. The intersection needs
        // sorted input, which std::set gives.
        std::set<Window> there = shown(), still;
        std::this_thread::sleep_for(20ms);
        std::ranges::set_intersection(there, shown(), std::inserter(still, still.end()));
        return still;
    }
    void close(Window window)
    {
        // This asks the program to close the window itself, so its own handlers still run;
        // destroying the window from here would pass them by. The event starts zeroed, which
        // leaves CurrentTime as the time stamp in data.l[1].
        XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.window = window;
        event.xclient.message_type = XInternAtom(display_, "WM_PROTOCOLS", False);
        event.xclient.format = 32;
        event.xclient.data.l[0] = static_cast<long>(delete_window_);
        // With NoEventMask the event goes to the client that created the window, whatever events
        // it has selected. XSync then sends the buffer and waits until the server has worked
        // through it.
        XSendEvent(display_, window, False, NoEventMask, &event);
        XSync(display_, False);
    }

private:
    std::set<Window> shown()
    {
        Window root, parent, *all = nullptr;
        unsigned count = 0;
        // This gives the direct children of the root window alone. A window that a window manager
        // has put into a frame of its own would not be among them.
        XQueryTree(display_, DefaultRootWindow(display_), &root, &parent, &all, &count);
        std::set<Window> found;
        std::copy_if(all, all + count, std::inserter(found, found.end()),
                     [this](Window window) { return has_title_bar(window); });
        XFree(all);
        return found;
    }
    bool has_title_bar(Window window)
    {
        XWindowAttributes attributes;
        Atom *protocols = nullptr;
        int count = 0;
        // The order matters: protocols is only set when the last call succeeds, and a window
        // without that property makes it return zero. IsViewable leaves out windows that exist but
        // are not mapped.
        if (!XGetWindowAttributes(display_, window, &attributes) || attributes.map_state != IsViewable ||
            !XGetWMProtocols(display_, window, &protocols, &count))
            return false;
        const bool found = std::find(protocols, protocols + count, delete_window_) != protocols + count;
        XFree(protocols);
        return found;
    }

    // Has to stay above delete_window_, whose initializer uses the connection: members are
    // initialized in the order of their declaration.
    Display *const display_ = XOpenDisplay(nullptr);
    const Atom delete_window_ = XInternAtom(display_, "WM_DELETE_WINDOW", False);
};

// In a home of its own.
class programs_with_windows : public program_test
{
protected:
    void new_user()
    {
        // Static, so the number goes on over the tests of one process. The first user gets the
        // folders user1KVN_HOME, user1KVN_DATA and user1XDG_RUNTIME_DIR; children started later
        // inherit the three variables.
        static int users = 0;
        const std::string home = "user" + std::to_string(++users);
        for (const char *variable : {"KVN_HOME", "KVN_DATA", "XDG_RUNTIME_DIR"}) {
            const std::string path = folder / (home + variable);
            std::filesystem::create_directory(path);
            setenv(variable, path.c_str(), 1);
        }
    }
    pid_t start(const words &command)
    {
        // Both strings are made before the fork, so the child has nothing to allocate, which could
        // hang if another thread held the heap's lock at that moment. Just one argument is passed
        // on; without one, the null pointer ends the list for execl.
        const std::string path = bin_path(command[0]);
        const char *const argument = command.size() > 1 ? command[1].c_str() : nullptr;
        const pid_t child = fork();
        if (child == 0) {
            // The kernel kills the program when the thread that started it ends, and the setting
            // outlives execl. A test that breaks off leaves no windows behind for the next one.
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            execl(path.c_str(), path.c_str(), argument, nullptr);
            // Reached only when execl fails. Unlike exit(), this runs none of the exit handlers
            // copied from the test and writes none of its buffered output a second time.
            _exit(127);
        }
        return child;
    }
    std::set<Window> first_windows()
    {
        std::set<Window> found;
        while (found.empty())
            found = screen.windows();
        return found;
    }
    // Of what the end of the session does.
    static int end(pid_t program)
    {
        // A program that dies of the signal instead of handling it has no exit status and gives
        // -1, so a comparison with 0 tells an orderly end from a kill. The wait also removes the
        // zombie.
        int status = 0;
        kill(program, SIGTERM);
        waitpid(program, &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    bool asks_about_a_crash() const
    {
        // Goes through the whole folder, not just the home of the latest user, so a crash log of
        // an earlier program in the same folder counts as well.
        for (const auto &file : std::filesystem::recursive_directory_iterator(folder.path()))
            if (file.path().extension() == ".log" && LogCheckCrash(file.path().c_str()))
                return true;
        return false;
    }

    desktop screen;
};

constexpr const char *PROGRAMS[] = {KVN_WINDOW_PROGRAMS};

} // namespace

TEST_F(programs_with_windows, explain_themselves_without_a_display)
{
    // The fixture's own connection is open by now and stays so; only the programs started from
    // here on find no display.
    unsetenv("DISPLAY");
    new_user();
    for (const char *program : PROGRAMS) {
        run(program, {"-h"});
        EXPECT_THAT(said, AllOf(Not(IsEmpty()), Not(HasSubstr("needs a display")))) << program;
        for (const char *variable : {"KVN_HOME", "KVN_DATA", "XDG_RUNTIME_DIR"})
            EXPECT_TRUE(std::filesystem::is_empty(getenv(variable))) << program;
    }
}

TEST_F(programs_with_windows, end_with_the_session_at_any_moment)
{
    for (const char *program : PROGRAMS) {
        words command = {program};
        if (command[0] == "kvn-test")
            command.push_back("simple-window");
        new_user();
        pid_t process = start(command);
        first_windows(); // most ask a new user for the defaults
        EXPECT_EQ(end(process), 0) << program;
        EXPECT_FALSE(asks_about_a_crash()) << program;

        // The same home again, now no longer new. This time the first windows are closed, and the
        // signal meets the program in whatever follows them.
        process = start(command);
        const std::set<Window> first = first_windows();
        for (const Window window : first)
            screen.close(window);
        // Ends at the first difference: a window has gone or another has come. If the program has
        // ended by itself meanwhile, it stays a zombie until end() waits for it, so the signal
        // does no harm and its status can still be read.
        while (screen.windows() == first)
            ;
        EXPECT_EQ(end(process), 0) << program;
        EXPECT_FALSE(asks_about_a_crash()) << program;
    }
}

// Who is called for help looks for "ERROR" first.
TEST_F(programs_with_windows, a_good_day_leaves_no_error_in_the_log)
{
    const scanner_sim scanner;
    new_user();
    run("kvn-test", {"sizeof"}); // the defaults
    const auto files = [this](const std::string &ending) {
        std::vector<std::string> found;
        for (const auto &file : std::filesystem::recursive_directory_iterator(folder.path()))
            if (file.path().native().ends_with(ending))
                found.push_back(file.path());
        return found;
    };
    const auto wait_until = [](const std::function<bool()> &is_so) {
        bool is_there = false;
        // Looks before it sleeps, so what is already true costs no time. It gives up after 5000
        // pauses of 20 ms, at least 100 seconds.
        for (int i = 0; i < 5000 && !(is_there = is_so()); ++i)
            std::this_thread::sleep_for(20ms);
        EXPECT_TRUE(is_there);
    };
    const auto send = [this](const std::string &command) {
        return run("kvn-remote", {"send-to-kvn", command}) == 0;
    };
    const pid_t korvane = start({"Korvane"});
    // Repeats the command until it succeeds, as the program started a moment ago may not take
    // commands yet. The later ones are sent once.
    wait_until([&] { return send("signal-kvn-show-kvn"); });
    EXPECT_TRUE(send("signal-kvn-scanner-select ScannerAddress=" + scanner.address() + "&connect=yes"));
    EXPECT_TRUE(send("signal-kvn-job-create-with-template template=default&direct=1"));
    EXPECT_TRUE(send("signal-kvn-single-scan"));
    const auto logged = [&](const char *text) {
        return read_text(files("/scan.log").at(0)).find(text) != std::string::npos;
    };
    wait_until([&] { return logged("drx_scan: is over"); });
    scanner.press("delay:100");
    EXPECT_TRUE(send("signal-kvn-batch-scan"));
    wait_until([&] {
        // Looks for scans only behind the last start in the log, since the single scan before has
        // left lines of its own. Without any start rfind gives npos, the search from there finds
        // nothing, and the wait goes on.
        const std::string log = read_text(files("/scan.log").at(0));
        return log.find("drx_scan: scans", log.rfind("drx_scan_start: mode")) != log.npos;
    });
    EXPECT_TRUE(send("signal-stop")); // as batches end
    wait_until([&] { return logged("drx_scan: ended"); });
    EXPECT_TRUE(send("signal-kvn-finalize"));
    wait_until([&] { return !files(".finalize-ready").empty(); });
    EXPECT_EQ(end(korvane), 0);
    // The logs are read after the program has ended, so errors written on its way out count too.
    for (const std::string &log : files(".log"))
        EXPECT_THAT(read_text(log), Not(HasSubstr("ERROR"))) << log;
}

// The rows of kvn-test, in parts that run side by side.
class kvn_test_windows : public programs_with_windows, public testing::WithParamInterface<size_t>
{
};
constexpr size_t PARTS = 4;

TEST_P(kvn_test_windows, open_and_close_without_a_complaint)
{
    new_user();
    run("kvn-test", {"sizeof"});
    folder.file("layout", "version 1 item vbox \"script_main\" { item label { label = \"Reading room\"; } }");
    const words ROWS[] = {
        {"-mask"},
        {"cfg-edit"},
        {"ctrlbar-edit"},
        {"custom-format"},
        {"date-edit"},
        {"device-finder"},
        {"dialog-combo"},
        {"dialog-image-files"},
        {"dialog-trace-log"},
        {"dir-check"},
        {"draw"},
        {"file-name-select"},
        {"file-sel-multiple-unix"},
        {"file-sel-multiple-win"},
        {"font-select"},
        {"global-symbols"},
        {"global-vars"},
        {"hotkey-edit"},
        {"icon-view"},
        {"image-status"},
        {"img-list-view"},
        {"img-mng"},
        {"job", "-connect"},
        {"job", "-file-name-select"},
        {"job", "-function-edit"},
        {"job", "-image-index"},
        {"job", "-index-edit", "none"},
        {"job", "-job"},
        {"job", "-job-index"},
        {"job", "-job-templ-browser"},
        {"job", "-usr-var"},
        {"job-browser"},
        {"kvn-debug"},
        {"kvn-properties"},
        {"list-embedded"},
        {"list-path-file"},
        {"list-views"},
        {"meta-data-pdf"},
        {"midi-select"},
        {"modes"},
        {"move-images"},
        {"note-book"},
        {"parbox-dialog"},
        {"scanner-edit"},
        {"script-dialog"},
        {"script-show", "layout"},
        {"script-view", "layout"},
        {"select-name"},
        {"settings"},
        {"setup"},
        {"show-file", "layout"},
        {"sidebar-edit"},
        {"sim"},
        {"simple-window"},
        {"status-put"},
        {"tool-box"},
        {"user"},
        {"var-hbox"},
        {"var-vbox"},
        {"view"},
        {"wise-edit"},
    };
    // Parameter 1 takes the rows 1, 5, 9 and so on. As the parameters are 0 to PARTS - 1, no row
    // is left out or run twice.
    for (size_t row = GetParam(); row < std::size(ROWS); row += PARTS) {
        const std::string name = testing::PrintToString(ROWS[row]);
        // run() blocks until the program ends, and the program ends when its windows are closed,
        // so it needs a thread of its own. Xlib is used by this thread alone. The references stay
        // valid, as get() waits before the round is over.
        auto status = std::async(std::launch::async, [&] { return run("kvn-test", ROWS[row]); });
        size_t closed = 0;
        while (status.wait_for(0s) != std::future_status::ready)
            for (const Window window : screen.windows()) {
                screen.close(window);
                // Counts messages, not windows: one that is still there at the next look is asked
                // again. More than 0 proves that the row has shown a window at all.
                ++closed;
            }
        EXPECT_EQ(status.get(), 0) << name;
        EXPECT_GT(closed, 0) << name;
        // GLib puts these words into the lines of g_warning() and g_critical(). The text is read
        // after get(), when the program has finished.
        EXPECT_THAT(said, AllOf(Not(HasSubstr("WARNING **")), Not(HasSubstr("CRITICAL **")))) << name;
    }
}

INSTANTIATE_TEST_SUITE_P(part, kvn_test_windows, testing::Range(size_t{0}, PARTS));
