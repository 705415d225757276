#include "bin_path.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>
#include <unistd.h>
#include <vector>

namespace
{

using words = std::vector<std::string>;

// 1000 pages of 1 MB, gone with the program.
struct page_files {
    temp_folder folder;
    words pages;

    page_files()
    {
        for (int i = 0; i < 1000; ++i)
            pages.push_back(folder.file(std::to_string(i), std::string(1 << 20, static_cast<char>(i))));
    }
};

// Runs a command with all pages as its last arguments, then perhaps another, from a clean start each time.
void on_pages(benchmark::State &state, words command, const words &then = {})
{
    static const page_files files;
    const std::string joined = files.folder / "joined";
    command.insert(command.end(), files.pages.begin(), files.pages.end());
    for (auto _ : state) {
        state.PauseTiming();
        std::filesystem::remove(joined);
        sync();
        state.ResumeTiming();
        bool ok = process_run(command, {files.folder.path(), joined + ".out"}).ok() &&
                  (then.empty() || process_run(then, {files.folder.path(), ""}).ok());
        if (!ok || std::filesystem::file_size(joined) != 1000u << 20)
            state.SkipWithError("the pages were not joined");
    }
    state.SetBytesProcessed(state.iterations() * (1000ll << 20));
}

// cat leaves the text in memory, for the system to write when it likes; joinfiles answers for the disk.
const words CAT = {"sh", "-c", "exec cat \"$@\" >joined", "sh"};

BENCHMARK_CAPTURE(on_pages, joinfiles, words{bin_path("joinfiles"), "-dst-file", "joined"})->UseRealTime();
BENCHMARK_CAPTURE(on_pages, cat_and_sync, CAT, words{"sync", "joined"})->UseRealTime();
BENCHMARK_CAPTURE(on_pages, cat, CAT)->UseRealTime();

// One page at a time, as a finished job copies them.
void copy_page(benchmark::State &state, words command, const words &then = {})
{
    static const page_files files;
    const std::string copy = files.folder / "copy";
    command.insert(command.end(), {files.pages.front(), copy});
    sync(); // the pages themselves
    for (auto _ : state)
        if (!process_run(command, {files.folder.path(), copy + ".out"}).ok() ||
            (!then.empty() && !process_run(then, {files.folder.path(), ""}).ok()))
            state.SkipWithError("the page was not copied");
}

BENCHMARK_CAPTURE(copy_page, kvn_copy, words{bin_path("kvn-copy")})->UseRealTime();
BENCHMARK_CAPTURE(copy_page, cp_and_sync, words{"cp"}, words{"sync", "copy"})->UseRealTime();
BENCHMARK_CAPTURE(copy_page, cp, words{"cp"})->UseRealTime();

} // namespace
