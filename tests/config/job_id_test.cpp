/*
 * Checks that processes making job ids at the same time never make the same one, and that the id
 * can be read back from a job file's path.
 */
#include "config/job_id.h"
#include "config/kvn_home.h"

#include "temp_folder.h"

#include <gtest/gtest.h>
#include <set>
#include <sys/wait.h>
#include <unistd.h>

TEST(job_id, never_comes_twice)
{
    constexpr int PROGRAMS = 4, IDS = 100;
    temp_folder folder;
    kvn_set_home(folder.path().c_str());
    for (int program = 0; program < PROGRAMS; ++program)
        if (fork() == 0) {
            std::ofstream out(folder / std::to_string(program));
            for (int i = 0; i < IDS; ++i)
                out << clv_kvn_create_job_id() << '\n';
            // _exit runs no destructors, so ids still in the stream's buffer would be lost without
            // this.
            out.close();
            _exit(0);
        }
    while (wait(nullptr) > 0) {
    }
    std::set<std::string> ids;
    for (int program = 0; program < PROGRAMS; ++program) {
        std::ifstream in(folder / std::to_string(program));
        for (std::string id; std::getline(in, id); ids.insert(id))
            EXPECT_EQ(id.size(), 10u);
    }
    // The set drops duplicates, so a single repeated id leaves fewer than 400.
    EXPECT_EQ(ids.size(), size_t{PROGRAMS * IDS});
    // With equal lengths the first string is also the smallest number, and it must lie within the
    // last minute or later.
    EXPECT_GE(std::stol(*ids.begin()), time(nullptr) - 60);
}

TEST(job_id, is_the_name_of_its_job_file)
{
    constexpr struct {
        const char *path, *id;
    } CASES[] = {
        {"/home/jobs/1798734000.kvn-job", "1798734000"},
        {"C:\\jobs\\1798734000.kvn-job", "1798734000"},
        {"1798734000", "1798734000"},
        {"a.b.c", "a.b"},
        {"/jobs/ab", ""},
        {"", ""},
        {nullptr, ""},
    };
    for (const auto &[path, id] : CASES)
        EXPECT_EQ(clv_kvn_extract_job_id(path), id);
}
