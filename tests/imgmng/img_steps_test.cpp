#include "bin_path.h"
#include "job_folder.h"
#include "platform/data_path.h"
#include "platform/process.h"

#include <gmock/gmock.h>

// Whatever ends a program, or fills the disk, at whatever moment: the next one finds each page with all its
// old files or all its new ones.

namespace
{

using words = std::vector<std::string>;

// Thousands of programs run, and nothing here depends on a real disk.
const int IN_MEMORY = std::filesystem::exists("/dev/shm") && setenv("TMPDIR", "/dev/shm", 1);

class img_steps : public testing::TestWithParam<words>
{
protected:
    img_steps() : library(std::filesystem::path(program_path()).parent_path() / "end-at.so")
    {
        folder.file("a", "P5 2 2 255 aaaa");
        folder.file("b", "P5 2 2 255 bbbb");
        folder.file("c", "P5 2 2 255 cccc");
        std::filesystem::current_path(folder.path());
        setenv("KVN_HOME", (folder / "home").c_str(), 1);
        setenv("KVN_DATA", (folder / "data").c_str(), 1);
        EXPECT_EQ(run("start", {"append", "a", "append", "b", "append", "c", "rescan", "2", "a", "delete",
                                "3", "append", "c"}),
                  0);
    }
    ~img_steps() override { std::filesystem::current_path("/"); }

    int run(const std::string &job, const words &what, const words &environment = {})
    {
        words line = {"env"};
        line.insert(line.end(), environment.begin(), environment.end());
        line.insert(line.end(), {bin_path("kvn-test"), "img-store", job});
        line.insert(line.end(), what.begin(), what.end());
        return process_run(line, {"", "said"}).status;
    }
    std::map<std::string, std::string> pages(const std::string &job)
    {
        const img_store_result opened = img_store_open(job);
        EXPECT_EQ(opened.error, "");
        auto all = opened.store ? pages_of(*opened.store) : std::map<std::string, std::string>();
        for (auto &[name, text] : all)
            if (name.find(" info") != name.npos) // of an import, with the time of day
                text = text.substr(0, 20);
        return all;
    }
    void copy(const char *to)
    {
        std::filesystem::remove_all(to);
        std::filesystem::copy("start", to, std::filesystem::copy_options::recursive);
    }

    const temp_folder folder;
    const std::string library;
};

} // namespace

TEST_P(img_steps, leave_the_old_pages_or_the_new_ones)
{
    const auto before = pages("start");
    copy("whole");
    ASSERT_EQ(run("whole", GetParam()), 0) << read_text("said");
    const auto after = pages("whole");
    ASSERT_NE(before, after);

    for (const char *fault : {"KVN_END_AT=", "KVN_FAIL_AT="}) {
        int steps = 0, old = 0;
        for (bool got_through = false; !got_through; ++steps) {
            ASSERT_LT(steps, 1000);
            copy("job");
            const int status = run("job", GetParam(),
                                   {"LD_PRELOAD=" + library, "ASAN_OPTIONS=verify_asan_link_order=0",
                                    "KVN_STEPS_IN=job", fault + std::to_string(steps + 1)});
            const bool done = status == 0;
            const auto found = pages("job");
            const std::string when = fault + std::to_string(steps + 1) + ": " + read_text("said");
            if (done)
                ASSERT_EQ(found, after) << when;
            else
                ASSERT_TRUE(found == before || found == after) << when;
            old += found == before;
            for (const auto &left : std::filesystem::directory_iterator("job/tmp")) {
                const std::string name = left.path().filename();
                ASSERT_TRUE(name.ends_with(".deleted") || name.starts_with("capture")) << name << ' ' << when;
            }
            got_through = done && found == after && (fault[4] == 'E' || steps > 60);
        }
        EXPECT_TRUE(old > 0 || fault[4] == 'F') << "a full disk may be too late to prevent it";
    }
}

INSTANTIATE_TEST_SUITE_P(actions, img_steps,
                         testing::Values(words{"append", "a"}, words{"insert", "1", "b"},
                                         words{"replace", "2", "c"}, words{"rescan", "2", "c"},
                                         words{"duplicate", "1"}, words{"delete", "2"},
                                         words{"insert-deleted", "1"}, words{"undo", "2"},
                                         words{"move", "1", "3"}, words{"import", "b"}),
                         [](const auto &row) {
                             std::string name = row.param[0];
                             std::ranges::replace(name, '-', '_');
                             return name;
                         });
