// Ten thousand jobs listed beside `cat` of the same files, and a job of a thousand pages exported beside
// `cp`.

#include "config/kvn_env.h"
#include "config/kvn_home.h"
#include "job/job_exchange.h"
#include "job/job_list.h"
#include "job/job_store.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>
#include <cstdlib>

namespace
{

// A home with count readable jobs. Only the first goes through job_store_create; the others are
// copies of its capture folder, each with a job file written here that points at its own copy.
struct jobs {
    explicit jobs(int count)
    {
        // KVN_ENV is global and outlives this object, so what an earlier benchmark put there is
        // cleared before the new paths go in.
        KVN_ENV = {};
        const std::pair<std::string kvn_env::*, const char *> directories[] = {
            {&kvn_env::path_drx_jobs, "jobs"},
            {&kvn_env::path_drx_tmp, "tmp"},
            {&kvn_env::path_drx_finalize, "finalize"}};
        for (const auto &[path, name] : directories)
            std::filesystem::create_directory(KVN_ENV.*path = home / name);
        setenv("KVN_HOME", home.path().c_str(), 1);
        std::filesystem::create_directories(kvn_get_home());
        const job_files files;
        std::ofstream(files.file("job-index")) << "version=1\n";
        job_record record;
        record.name = "Letters";
        job_store_create(files, record, home / "capture", first);
        // Starts at 1 because the first job exists already: a count of 10000 adds 9999 copies, and
        // a count of 1 adds none.
        for (int i = 1; i < count; ++i) {
            const std::string id = std::to_string(i), capture = home / "capture/" + id;
            std::filesystem::copy(first.capture, capture, std::filesystem::copy_options::recursive);
            std::ofstream(home / "jobs/" + id + ".kvn-job")
                << "version 1\nstring JOB_VERSION = \"600\"\npath JOB_PATH = \"" << capture << "\"\n";
        }
    }

    const temp_folder home;
    job_place first;
};

void run(benchmark::State &state, const std::string &command)
{
    if (system(command.c_str()) != 0)
        state.SkipWithError(command.c_str());
}

constexpr int JOBS = 10000, PAGES = 1000;

void list(benchmark::State &state)
{
    const jobs all(JOBS);
    for (auto _ : state) {
        int count = 0;
        // Only rows in state JOB_READABLE count, so a job that is listed but cannot be read makes
        // the check below fail.
        job_list([&](const job_row &row) { count += row.state == JOB_READABLE; });
        if (count != JOBS)
            state.SkipWithError("not all jobs are there");
    }
}
BENCHMARK(list)->Unit(benchmark::kMillisecond);

void list_cat(benchmark::State &state)
{
    const jobs all(JOBS);
    // The names are gathered once, before the clock runs, so that the loop times only the reading.
    // In find, -type f binds to the name job alone.
    run(state, "find '" + all.home.path() +
                   "' -name '*.kvn-job' -o -name job -type f -o -name 'job-*info' > '" + all.home / "names" +
                   "'");
    for (auto _ : state)
        run(state, "xargs cat < '" + all.home / "names" + "' > /dev/null");
}
BENCHMARK(list_cat)->Unit(benchmark::kMillisecond)->UseRealTime();

void add_pages(const jobs &all)
{
    std::filesystem::create_directories(all.first.capture + "/images/0000");
    for (int i = 0; i < PAGES; ++i)
        std::ofstream(all.first.capture + "/images/0000/" + std::to_string(i)) << std::string(400000, 'x');
}

void export_job(benchmark::State &state)
{
    const jobs all(1);
    add_pages(all);
    // An empty answer from job_export counts as success.
    for (auto _ : state)
        if (!job_export(all.first, all.home / "stick").empty())
            state.SkipWithError("not exported");
}
BENCHMARK(export_job)->Unit(benchmark::kMillisecond)->UseRealTime();

void export_cp(benchmark::State &state)
{
    const jobs all(1);
    add_pages(all);
    const std::string to = "'" + all.home / "stick" + "'";
    // The old copy has to go first: into an existing folder, cp -r would put the tree one level
    // deeper. With sync -f the time includes the writing to the disk.
    for (auto _ : state)
        run(state, "rm -rf " + to + " && cp -r '" + all.first.capture + "' " + to + " && sync -f " + to);
}
BENCHMARK(export_cp)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
