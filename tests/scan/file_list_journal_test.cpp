/*
 * Captures the bytes of a list and its trace before and after one transaction, stages a disaster
 * with them and checks what opening the list makes of it. The fixture writes the old bytes back,
 * on request together with the journal that a commit leaves when it cannot reach the list. Tests
 * then kill the process, cut the journal or the trace, mix old and new blocks or limit file sizes.
 * The list has to equal the old or the new bytes, and several tests rebuild it from the trace to
 * see that both agree. prepare has to run first, because the other helpers use what it stores.
 */
#include "scan/file_list_journal.h"

#include "foundation/clv_file.h"
#include "scan/file_list.h"
#include "scan/file_list_files.h"
#include "temp_folder.h"

#include <chrono>
#include <csignal>
#include <gtest/gtest.h>
#include <random>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>

namespace
{

// The tests of this program make lists by the thousand. In memory their syncs cost nothing, and a kill, a cut
// file or a missing byte is the same there.
const bool in_memory = std::filesystem::is_directory("/dev/shm") && setenv("TMPDIR", "/dev/shm", 0) == 0;

// A list before and after one transaction, to be put back before each disaster.
class transaction_test : public testing::Test
{
protected:
    void prepare(int entries, int added)
    {
        // change() reads this number, so it is set before the first call and stays the same for
        // every later replay of the transaction.
        added_ = added;
        auto list = file_list_create(path.c_str(), 0, 32);
        file_list_begin(*list);
        for (int i = 0; i < entries; ++i)
            file_list_append(*list, "old " + std::to_string(i));
        file_list_commit(*list);
        old_list = read_text(path);
        old_trace = read_text(path + "-trace");
        change(*list);
        ASSERT_EQ(file_list_commit(*list), FILE_LIST_COMMITTED);
        new_list = read_text(path);
        new_trace = read_text(path + "-trace");
        put_back();
    }

    void put_back(const std::string &journal = "")
    {
        folder.file("L", old_list);
        folder.file("L-trace", old_trace);
        // Without a journal argument there is no -log file at all, so one left by the round before
        // cannot leak into the next.
        std::filesystem::remove(path + "-log");
        if (!journal.empty())
            folder.file("L-log", journal);
    }

    void change(file_list &list) const
    {
        file_list_begin(list);
        for (int i = 0; i < added_; ++i)
            file_list_append(list, "new " + std::to_string(i));
        // Moves the last entry in front of the first, so that the transaction also rewrites links
        // of old entries. An empty list has 0 for both, and with nothing added a single entry is
        // its own neighbour, so then there is no move.
        if (int first = file_list_first(list); first != file_list_last(list))
            file_list_move(list, file_list_last(list), first, true);
    }

    std::string rebuilt() const
    {
        // Removing the earlier result keeps a failed rebuild from passing with the bytes of the
        // last good one.
        std::filesystem::remove(folder / "rebuilt");
        EXPECT_EQ(clv_file_list_re_construct(path + "-trace", folder / "rebuilt"), 0);
        return clv_read_file((folder / "rebuilt").c_str()).value_or("");
    }

    // The journal of that transaction, as a crash behind step 1 leaves it.
    std::string journal()
    {
        auto list = file_list_open(path.c_str());
        change(*list);
        // With the list out of the way the commit can write its journal but not the list, which
        // gives FILE_LIST_KEPT and leaves the -log file to be read.
        std::filesystem::rename(path, path + ".away");
        EXPECT_EQ(file_list_commit(*list), FILE_LIST_KEPT);
        std::filesystem::rename(path + ".away", path);
        std::string text = read_text(path + "-log");
        put_back();
        return text;
    }

    temp_folder folder;
    const std::string path = folder / "L";
    std::string old_list, old_trace, new_list, new_trace;

private:
    int added_ = 0;
};

} // namespace

// 200 kills, shared by ten processes.
class kill_test : public transaction_test, public testing::WithParamInterface<unsigned>
{
};
// The parameter seeds the random moments, so each of the ten instances kills at other times and
// makes 20 of the 200 kills.
INSTANTIATE_TEST_SUITE_P(seed, kill_test, testing::Range(0u, 10u));

TEST_P(kill_test, killed_at_any_moment_it_is_whole_or_not_there)
{
    prepare(1000, 20000);
    using clock = std::chrono::steady_clock;
    auto start_child = [&] {
        pid_t child = fork();
        if (child == 0) {
            auto list = file_list_open(path.c_str());
            change(*list);
            // _exit ends the child without exit handlers and without flushing buffers copied from
            // the parent, and it never returns into the rest of the test. The commit result
            // becomes the exit status.
            _exit(file_list_commit(*list));
        }
        return child;
    };
    // One run without a kill measures the time from fork to exit. If it takes 40 ms, the kills
    // below fall anywhere between 0 and 40 ms, so they hit the changes as well as the commit.
    auto start = clock::now();
    int status = 1;
    waitpid(start_child(), &status, 0);
    ASSERT_EQ(status, 0);
    std::chrono::duration<double> whole = clock::now() - start;
    std::uniform_real_distribution<double> moment(0, whole.count());
    std::mt19937 random(GetParam());

    int committed = 0, replayed = 0;
    for (int kills = 0; kills < 20; ++kills) {
        put_back();
        pid_t child = start_child();
        std::this_thread::sleep_for(std::chrono::duration<double>(moment(random)));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);

        // This has to be looked at before the list is opened, since opening removes the journal,
        // as the last check of the loop demands.
        replayed += std::filesystem::exists(path + "-log");
        ASSERT_TRUE(file_list_open(path.c_str()));
        std::string list = *clv_read_file(path.c_str());
        committed += list == new_list;
        ASSERT_TRUE(list == old_list || list == new_list) << "after kill " << kills;
        ASSERT_TRUE(rebuilt() == list) << "after kill " << kills;
        ASSERT_FALSE(std::filesystem::exists(path + "-log"));
    }
    printf("20 kills: %d left the new list, %d of them from the journal\n", committed, replayed);
}

TEST_F(transaction_test, a_journal_cut_at_any_byte_is_dropped)
{
    prepare(3, 2);
    std::string whole = journal();
    // Starts at 1 because put_back takes an empty text as no journal. Every shorter piece must
    // leave the old list, and the complete journal alone brings the new one.
    for (size_t size = 1; size <= whole.size(); ++size) {
        put_back(whole.substr(0, size));
        ASSERT_TRUE(file_list_open(path.c_str()));
        ASSERT_EQ(read_text(path), size < whole.size() ? old_list : new_list) << size;
        ASSERT_EQ(rebuilt(), read_text(path)) << size;
        ASSERT_FALSE(std::filesystem::exists(path + "-log"));
    }
}

TEST_F(transaction_test, a_trace_cut_at_any_byte_is_mended_from_the_journal)
{
    prepare(3, 2);
    std::string whole = journal();
    // From a trace without the transaction to one that has it whole, always beside the old list
    // and a complete journal. In the last round the trace needs no mending, and the replay must
    // not spoil it by adding the transaction again.
    for (size_t size = old_trace.size(); size <= new_trace.size(); ++size) {
        put_back(whole);
        folder.file("L-trace", new_trace.substr(0, size));
        ASSERT_EQ(rebuilt(), size < new_trace.size() ? old_list : new_list) << size;
        auto list = file_list_open(path.c_str());
        file_list_begin(*list);
        // One more transaction shows that the mended trace can be continued: a torn piece left in
        // the middle would make the rebuilt list differ from the real one.
        file_list_append(*list, "later");
        ASSERT_EQ(file_list_commit(*list), FILE_LIST_COMMITTED);
        ASSERT_EQ(rebuilt(), read_text(path)) << size;
    }
}

TEST_F(transaction_test, a_power_failure_behind_the_journal_loses_nothing)
{
    prepare(40, 60);
    std::string whole = journal();
    std::mt19937 random(4);
    // Of what was written since the last sync, any block may have reached the disk or not.
    auto after_failure = [&](const std::string &before, const std::string &after) {
        constexpr size_t BLOCK = 64;
        // Picks a length from the old size up to the new one. The sum needs the new text to be at
        // least as long as the old, or the unsigned difference would wrap.
        std::string found = after.substr(0, before.size() + random() % (after.size() - before.size() + 1));
        // Each block is lost or kept as a whole, by one draw. With 100 old bytes, losing the block
        // at 64 gives bytes 64 to 99 their old content and zeros from 100 to 127.
        for (size_t at = 0; at < found.size(); at += BLOCK)
            for (size_t i = at, lost = random() % 2; lost && i < std::min(at + BLOCK, found.size()); ++i)
                found[i] = i < before.size() ? before[i] : '\0';
        return found;
    };
    for (int failure = 0; failure < 300; ++failure) {
        put_back(whole);
        folder.file("L", after_failure(old_list, new_list));
        folder.file("L-trace", after_failure(old_trace, new_trace));
        ASSERT_TRUE(file_list_open(path.c_str()));
        ASSERT_EQ(read_text(path), new_list) << failure;
        // The size shows that the replay neither left out a part of the transaction nor appended
        // it a second time.
        ASSERT_EQ(std::filesystem::file_size(path + "-trace"), new_trace.size()) << failure;
        ASSERT_EQ(rebuilt(), new_list) << failure;
    }
}

TEST_F(transaction_test, a_full_disk_leaves_the_old_list_and_keeps_the_pages)
{
    // Growing a file past the limit raises SIGXFSZ, which by default ends the process. Ignored, it
    // lets the write fail with an error, much as on a full disk.
    signal(SIGXFSZ, SIG_IGN);
    rlimit room;
    getrlimit(RLIMIT_FSIZE, &room);
    int seen[3] = {};
    for (int entries : {0, 100}) { // the journal is larger than the list, or smaller
        prepare(entries, 50);
        for (rlim_t size = 0; size < 12000; size += 97) {
            put_back();
            auto list = file_list_open(path.c_str());
            change(*list);
            // The hard limit stays as it was, so the soft one can be raised again after the
            // commit.
            rlimit full{size, room.rlim_max};
            setrlimit(RLIMIT_FSIZE, &full);
            file_list_commit_result result = file_list_commit(*list);
            std::string found = read_text(path);
            // While room is still short, a second handle tries a small change: -1 means refused, a
            // positive number is the slot it got. After FILE_LIST_KEPT it must be refused, because
            // the journal has to go in first.
            int refused =
                result == FILE_LIST_COMMITTED ? 0 : file_list_append(*file_list_open(path.c_str()), "x");
            setrlimit(RLIMIT_FSIZE, &room);

            ++seen[result];
            ASSERT_EQ(found, result == FILE_LIST_COMMITTED ? new_list : old_list) << size;
            size_t trace = std::filesystem::file_size(path + "-trace");
            ASSERT_TRUE(trace == old_trace.size() || trace == new_trace.size()) << "half a transaction";
            ASSERT_TRUE(result != FILE_LIST_KEPT || refused == -1) << "a change went past the journal";
            if (refused > 0)
                continue; // one small enough for the room there was
            // The same handle still has its pages, so with room again a second commit completes
            // the transaction. Where the first one had succeeded, nothing is left to do and the
            // result is the same.
            ASSERT_EQ(file_list_commit(*list), FILE_LIST_COMMITTED);
            ASSERT_TRUE(file_list_open(path.c_str()));
            ASSERT_EQ(read_text(path), new_list) << size;
        }
    }
    // Makes sure that the sizes tried were small and large enough to meet all three results.
    for (int result : {FILE_LIST_COMMITTED, FILE_LIST_KEPT, FILE_LIST_UNWRITTEN})
        EXPECT_GT(seen[result], 0) << result;
}

TEST_F(transaction_test, a_kept_journal_goes_in_before_the_next_change)
{
    prepare(3, 2);
    auto list = file_list_open(path.c_str());
    change(*list);
    std::filesystem::rename(path, path + ".away");
    EXPECT_EQ(file_list_commit(*list), FILE_LIST_KEPT);
    EXPECT_EQ(file_list_used(*list), 3);
    std::filesystem::rename(path + ".away", path);
    // The list had slots 1 to 3 and the journal brings 4 and 5. Getting 6 here proves that the
    // journal went in before the append.
    EXPECT_EQ(file_list_append(*list, "next"), 6);
    EXPECT_EQ(file_list_used(*list), 6);
    EXPECT_EQ(file_list_get_data(*list, 5), "new 1");
}

TEST_F(transaction_test, a_journal_stays_with_its_list)
{
    prepare(3, 2);
    std::string whole = journal(), to = folder / "M";
    put_back(whole);
    folder.file("M-log", whole); // of a list that is long gone
    EXPECT_EQ(file_list_rename(path.c_str(), to.c_str()), 0);
    EXPECT_TRUE(file_list_open(to.c_str()));
    EXPECT_EQ(read_text(to), new_list);
    EXPECT_FALSE(std::filesystem::exists(path + "-log"));
    EXPECT_FALSE(std::filesystem::exists(path + "-trace"));

    put_back(whole);
    EXPECT_EQ(file_list_rename(path.c_str(), to.c_str()), 1) << "over an existing list";
    EXPECT_EQ(read_text(to), new_list);
    // put_back had written the old list, so the new bytes show that the journal was applied
    // although the rename was refused.
    EXPECT_EQ(read_text(path), new_list);
    EXPECT_TRUE(std::filesystem::exists(path + "-trace"));

    // A journal is waiting again, and it must go with the list, or a later list of the same name
    // would find it.
    put_back(whole);
    EXPECT_EQ(file_list_unlink(path.c_str()), 0);
    EXPECT_FALSE(std::filesystem::exists(path + "-log"));
}

TEST_F(transaction_test, a_list_without_its_trace_can_be_changed_and_backed_up)
{
    prepare(3, 2);
    std::filesystem::remove(path + "-trace");
    auto list = file_list_open(path.c_str());
    change(*list);
    EXPECT_EQ(file_list_commit(*list), FILE_LIST_COMMITTED);
    EXPECT_EQ(read_text(path), new_list);
    EXPECT_FALSE(std::filesystem::exists(path + "-trace"))
        << "a trace that begins in the middle rebuilds nothing";

    EXPECT_EQ(file_list_backup(path.c_str(), false), 0);
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_EQ(file_list_backup(path.c_str(), false), 0) << "there is nothing to back up";
    int backups = 0;
    // Counting by content shows that the first call saved the changed list and the second did not
    // save it again.
    for (auto &entry : std::filesystem::directory_iterator(folder.path()))
        if (entry.path().string().ends_with("-bak"))
            backups += read_text(entry.path()) == new_list;
    EXPECT_EQ(backups, 1);
}
