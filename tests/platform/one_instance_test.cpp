/*
 * Lets one process hold a name through a socket below XDG_RUNTIME_DIR, while others ask it or tell
 * it texts. The tests fork real processes for the other side. Where the holder has to answer, a
 * thread waits for the results and the main thread serves the GLib context. Pipes settle who goes
 * first.
 */
#include "platform/one_instance.h"

#include "temp_folder.h"

#include <atomic>
#include <csignal>
#include <cstring>
#include <glib.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace
{

void serve_until(const std::atomic<bool> &done)
{
    while (!done)
        g_main_context_iteration(nullptr, FALSE);
}

class one_instance_test : public testing::Test
{
protected:
    // Puts the socket into the test's own folder; forked children inherit the setting.
    one_instance_test() { setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1); }

    // Another process; its exit status.
    template <class Work>
    static pid_t start(Work work)
    {
        const pid_t child = fork();
        // The child leaves by _exit, which skips destructors, or it would run those of the fixture
        // that its parent still uses.
        if (child == 0)
            _exit(work());
        return child;
    }
    static int status_of(pid_t child)
    {
        int status = -1;
        waitpid(child, &status, 0);
        // A child ended by a signal gives -1, which none of the expected statuses equals.
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    temp_folder folder;
    // Declared after the folder from which it is made.
    const std::string socket = folder / "korvane/name";
};

std::string no_answer(const std::string &, const one_instance::sender &) { return "-"; }

} // namespace

TEST_F(one_instance_test, the_holder_answers_texts_of_other_processes)
{
    std::string received;
    one_instance holder;
    // The handler keeps the text and, through the comma operator, returns 42 as the answer.
    ASSERT_EQ(
        holder.take("name", [&](const std::string &text, const auto &) { return received += text, "42"; }),
        one_instance::HELD);
    const std::string text(100'000, 'x');
    const pid_t child = start([&] { return one_instance_ask("name", text) == "42" ? 42 : 99; });
    std::atomic<bool> done = false;
    // Waits in a thread of its own, since the holder can answer only while the main thread serves
    // the context.
    std::thread waiter([&] {
        EXPECT_EQ(status_of(child), 42);
        EXPECT_TRUE(one_instance_tell("name", "!"));
        EXPECT_EQ(one_instance_ask("name", "?"), "42"); // in their order
        done = true;
    });
    serve_until(done);
    waiter.join();
    EXPECT_EQ(received, text + "!?");

    holder.release();
    EXPECT_FALSE(std::filesystem::exists(socket));
    EXPECT_FALSE(one_instance_tell("name", "text"));
    EXPECT_FALSE(one_instance_ask("name", "text"));
}

TEST_F(one_instance_test, one_of_many_that_start_at_once_gets_the_name)
{
    // From the second round on, the socket of the last holder is still there and has to be taken
    // over.
    for (int round = 0; round < 5; ++round) {
        int go[2], end[2], held = 0;
        ASSERT_TRUE(pipe(go) == 0 && pipe(end) == 0);
        std::vector<pid_t> children;
        for (int i = 0; i < 8; ++i)
            children.push_back(start([&] {
                char byte;
                // Nothing is ever written to the pipes: a read returns once the last writing end
                // is closed. So each child closes its copies, or closing them in the parent would
                // wake nobody.
                close(go[1]);
                close(end[1]);
                [[maybe_unused]] ssize_t at_go = read(go[0], &byte, 1);
                one_instance mine;
                const int result = mine.take("name", no_answer);
                std::ofstream(folder / std::to_string(getpid())) << result;
                [[maybe_unused]] ssize_t at_end = read(end[0], &byte, 1);
                _exit(result); // as if killed: nobody removes the socket
                return 0;
            }));
        close(go[1]);
        // The holder stays alive until all eight have written a result, so none can win merely
        // because an earlier one has ended.
        for (pid_t child : children)
            while (read_text(folder / std::to_string(child)).empty())
                usleep(1000);
        close(end[1]);
        for (pid_t child : children)
            held += status_of(child) == one_instance::HELD;
        EXPECT_EQ(held, 1);
        EXPECT_TRUE(std::filesystem::exists(socket));
        close(go[0]);
        close(end[0]);
    }
}

TEST_F(one_instance_test, a_sender_is_told_when_the_holder_dies)
{
    int ready[2];
    char byte;
    ASSERT_EQ(pipe(ready), 0);
    const pid_t holder = start([&] { // it never looks at what comes
        one_instance mine;
        [[maybe_unused]] ssize_t ignored =
            write(ready[1], mine.take("name", no_answer) == one_instance::HELD ? "y" : "n", 1);
        return pause();
    });
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    ASSERT_EQ(byte, 'y');
    EXPECT_EQ(one_instance().take("name", no_answer), one_instance::HELD_BY_ANOTHER);
    // Telling succeeds without a reader. Asking waits for an answer, and that wait has to end with
    // the holder.
    EXPECT_TRUE(one_instance_tell("name", "text"));
    std::thread killer([&] {
        usleep(50'000);
        kill(holder, SIGKILL);
    });
    EXPECT_FALSE(one_instance_ask("name", "text"));
    killer.join();
    status_of(holder);
    EXPECT_EQ(one_instance().take("name", no_answer), one_instance::HELD);
}

TEST_F(one_instance_test, other_users_are_kept_out)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "only root can be somebody else";
    std::string received;
    one_instance holder;
    ASSERT_EQ(
        holder.take("name", [&](const std::string &text, const auto &) { return received += text, "-"; }),
        one_instance::HELD);
    struct stat made;
    ASSERT_EQ(stat(socket.c_str(), &made), 0);
    EXPECT_EQ(made.st_mode & 0777, 0600);
    ASSERT_EQ(stat((folder / "korvane").c_str(), &made), 0);
    EXPECT_EQ(made.st_mode & 0777, 0700);

    // Even where the folders let them in.
    for (const std::string &path : {folder.path(), folder / "korvane", socket})
        chmod(path.c_str(), 0777);
    // Exits with 1 if it cannot connect, 2 if it gets an answer and 0 if the connection ends
    // without a byte. The modes opened above let it connect, so it is the holder that has to turn
    // it away.
    const pid_t child = start([&] {
        sockaddr_un address{AF_UNIX, {}};
        strcpy(address.sun_path, socket.c_str());
        // The colons are needed, as the fixture's member socket hides the function.
        const int fd = ::socket(AF_UNIX, SOCK_SEQPACKET, 0);
        char byte;
        if (setuid(65534) != 0 || connect(fd, reinterpret_cast<sockaddr *>(&address), sizeof address) != 0)
            return 1;
        // The holder may have closed already; without the flag, SIGPIPE would then kill the child
        // and its status would be -1.
        send(fd, "text", 4, MSG_NOSIGNAL);
        return recv(fd, &byte, 1, 0) > 0 ? 2 : 0;
    });
    std::atomic<bool> done = false;
    std::thread waiter([&] {
        EXPECT_EQ(status_of(child), 0);
        done = true;
    });
    serve_until(done);
    waiter.join();
    EXPECT_EQ(received, "");
}
