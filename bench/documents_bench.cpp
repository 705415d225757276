/*
 * Runs several commands over the same pages and times each from its start to its end, some with a
 * flush to the disk. The commands are registered while the static objects are initialised, and
 * on_jpegs then runs each of them.
 */
#include "a4_pages.h"
#include "bin_path.h"
#include "platform/process.h"

#include <benchmark/benchmark.h>
#include <unistd.h>

// 200 scanned A4 pages become one document, as in a finished job: the program's start counts too.

namespace
{

using words = std::vector<std::string>;

struct document_pages {
    a4_pages page;
    words jpegs;

    document_pages()
    {
        for (int i = 0; i < 200; ++i) {
            // Starting at 1000 gives all names four digits, 1000.jpg to 1199.jpg, so they also
            // sort in page order.
            jpegs.push_back(page.folder / (std::to_string(1000 + i) + ".jpg"));
            std::filesystem::copy_file(page.jpeg, jpegs.back());
        }
    }
};

// The command writes "out"; all pages are its last arguments.
void on_jpegs(benchmark::State &state, words command, bool then_sync)
{
    // Made at the first call and shared by all the commands.
    static const document_pages pages;
    const std::string out = pages.page.folder / "out";
    command.insert(command.end(), pages.jpegs.begin(), pages.jpegs.end());
    for (auto _ : state) {
        state.PauseTiming();
        // The old output and unwritten data go while the clock stands, so no round pays for the
        // one before.
        std::filesystem::remove(out);
        sync();
        state.ResumeTiming();
        // The commands name "out" relative to this directory.
        const process_options options = {.directory = pages.page.folder.path(), .log_file = out + ".log"};
        if (!process_run(command, options).ok() || (then_sync && !process_run({"sync", out}).ok()))
            state.SkipWithError("no document");
    }
    state.SetBytesProcessed(state.iterations() * 200 *
                            static_cast<int64_t>(std::filesystem::file_size(pages.page.jpeg)));
}

// The last "sh" becomes $0. Without it the first page would be missing from "$@".
const words CAT = {"sh", "-c", "exec cat \"$@\" >out", "sh"};

void add(const char *name, const words &command, bool then_sync)
{
    benchmark::RegisterBenchmark(name, on_jpegs, command, then_sync)
        ->UseRealTime()
        ->Unit(benchmark::kMillisecond);
}

const bool registered = [] {
    // Left to the system to write when it likes.
    add("jpegs_cat", CAT, false);
    add("jpegs_pdfassemble_to_stdout",
        {"sh", "-c", "exec " + bin_path("pdfassemble") + " -outfile - \"$@\" >out", "sh"}, false);
    // Safe on the disk.
    add("jpegs_cat_and_sync", CAT, true);
    add("jpegs_pdfassemble", {bin_path("pdfassemble"), "-outfile", "out"}, false);
    // Registered only where the tool can be run.
    if (process_run({"img2pdf", "--version"}, {.directory = "", .log_file = "/dev/null"}).ok())
        add("jpegs_img2pdf_and_sync", {"img2pdf", "-o", "out"}, true);
    return true;
}();

} // namespace
