/*
 * Forks real processes that each keep a working folder, lets some end without tidying up and
 * others run on, and checks which folders the test's own process can then take over. The fixture
 * points the temporary path at a folder of its own, and a pipe brings the name of each child's
 * folder back to the test.
 */
#include "config/working_folder.h"

#include "../dialog/settings.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace testing;

namespace
{

class working_folders : public Test, protected settings
{
protected:
    working_folders() { KVN_ENV.path_drx_tmp = folder.path(); }
    // By a program that was killed, or still runs.
    std::string make(bool is_killed) const
    {
        int path[2];
        EXPECT_EQ(pipe(path), 0);
        const pid_t child = fork();
        if (child == 0) {
            const working_folder its = working_folder::keep("work");
            // The stream is a temporary, so the page is complete and closed before the name goes
            // into the pipe.
            std::ofstream(its.path() + "/page") << its.path();
            if (write(path[1], its.path().data(), its.path().size()) < 0 || !is_killed)
                pause();
            // Runs no destructors, so the folder stays behind as it would after a kill.
            _exit(0);
        }
        char name[1000];
        // Blocks until the child has written, so the folder and its page exist from here on.
        const std::string made(name, static_cast<size_t>(read(path[0], name, sizeof name)));
        close(path[0]);
        close(path[1]);
        if (is_killed)
            waitpid(child, nullptr, 0);
        else
            running.push_back(child);
        return made;
    }
    ~working_folders() override
    {
        // These children sit in pause() and would outlive the test.
        for (const pid_t child : running) {
            kill(child, SIGKILL);
            waitpid(child, nullptr, 0);
        }
    }

    mutable std::vector<pid_t> running;
};

} // namespace

TEST_F(working_folders, only_what_a_killed_program_has_left_is_taken_over_and_by_one)
{
    const std::string living = make(false), killed = make(true), text = read_text(killed + "/page");
    // The number of the program is in use again, since the machine was switched on.
    const size_t start = living.rfind('.') + 1;
    // Only the part between the last dot and the last dash changes: a name ending in pc-41.900-7
    // would become pc-41.1-7.
    const std::string before = std::string(living).replace(start, living.rfind('-') - start, "1");
    std::filesystem::create_directory(before);
    // "pc" and "pc-2" share a home.
    std::string other_machine = killed;
    // Goes in before the last dash but one: pc-41.900-7 would become pc-2-41.900-7.
    other_machine.insert(killed.rfind('-', killed.rfind('-') - 1), "-2");
    std::filesystem::create_directory(other_machine);

    const working_folder own = working_folder::keep("work");
    std::vector<working_folder> left = working_folder::take_over("work");
    ASSERT_EQ(left.size(), 2);
    EXPECT_TRUE(read_text(left[0].path() + "/page") == text || read_text(left[1].path() + "/page") == text);
    // The vector left still holds both folders, so there is nothing more to take.
    EXPECT_THAT(working_folder::take_over("work"), IsEmpty());
    for (working_folder &each : left)
        each.leave();
    EXPECT_EQ(working_folder::take_over("work").size(), 2) << "also in the same program";
    // The vector of the line before was a temporary and ended with its statement.
    EXPECT_THAT(working_folder::take_over("work"), IsEmpty()) << "they have gone with their holder";
    for (const std::string &path : {living, other_machine, own.path()})
        EXPECT_TRUE(std::filesystem::exists(path)) << path;
}
