/*
 * Times how a job of scanned pages becomes output files, and sets beside it shell commands that do
 * similar work. A scanned_job lays out its pages in a temporary home and writes the requests of
 * job 17; measure() then runs an untimed preparation and a timed step in each iteration. Some
 * benchmarks call the writer of the command file or the executor directly, others go through a
 * finalize_queue and turn the GLib main loop until the job's row has ended. A step that fails is
 * reported as an error in place of a time.
 */
#include "a4_pages.h"
#include "bin_path.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_create_job_file.h"
#include "finalize/finalize_exec.h"
#include "finalize/finalize_job.h"
#include "finalize/finalize_queue.h"
#include "platform/process.h"
#include "scanner_sim.h"

#include <benchmark/benchmark.h>
#include <glib.h>
#include <optional>

namespace
{

// A job of so many scanned pages, with a naming script as the job window builds it.
class scanned_job : public finalize_job
{
public:
    using finalize_job::home;

    // By default each page becomes a file of its own, and all of them one PDF.
    explicit scanned_job(int pages, const std::string &picture = read_text(a4_pages().fax),
                         const std::vector<std::string> &formats = {"image", "pdfassemble"})
    {
        make_pages(pages);
        const std::string page = home.file("page", picture);
        // The pages are hard links to one picture, so 5,000 of them take the disk space of a
        // single file. create_hard_link fails if the name is taken, so whatever make_pages() put
        // there has to go first.
        for (int i = 1; i <= pages; ++i) {
            std::filesystem::remove(home / ("c/images/" + id_of(i)));
            std::filesystem::create_hard_link(page, home / ("c/images/" + id_of(i)));
        }
        activate(formats);
        build();
        request_.job_id = "17";
        request_.capture_path = home / "c";
        request_.job_file = job();
        // Set once, an hour ahead of the clock; each request() written later carries this same
        // time.
        request_.asked = static_cast<int>(time(nullptr)) + 3600; // all that there is, the user has seen
    }
    void TestBody() override {}

    void request(finalize_marker marker = MARKER_JOB) const
    {
        finalize_request_write(finalize_marker_file("17", marker), request_);
    }
    bool generate() const
    {
        // The command file of the iteration before must not pass for the new one. The request
        // comes before finalize_create_job_file(), which gets nothing but the job's id.
        std::filesystem::remove(home / "c/finalize.job");
        request();
        return finalize_create_job_file("17") == 0;
    }
    static bool execute() { return finalize_exec_job_file("17").code == 0; }

private:
    finalize_job_request request_;
};

// `run` is timed, `prepare` is not.
template <typename prepare_function, typename run_function>
void measure(benchmark::State &state, const scanned_job &job, prepare_function prepare, run_function run)
{
    for (auto _ : state) {
        state.PauseTiming();
        std::filesystem::remove_all(job.home / "out");
        if (!prepare(job))
            return state.SkipWithError("not prepared");
        // Writes out what the preparation left in memory, so that the disk is not still busy with
        // it in the timed part.
        sync();
        state.ResumeTiming();
        if (!run(job))
            return state.SkipWithError("failed");
    }
}

// What a user would type instead.
void cp_sync_pdfassemble(benchmark::State &state)
{
    const std::string line = "mkdir -p out && cp c/images/0000/* out && sync && exec " +
                             bin_path("pdfassemble") + " -outfile out/all.pdf out/*";
    measure(
        state, scanned_job(static_cast<int>(state.range(0))), [](const scanned_job &) { return true; },
        [&line](const scanned_job &job) {
            return process_run({"sh", "-c", line}, {.directory = job.home.path(), .log_file = "/dev/null"})
                .ok();
        });
}

void finalize(benchmark::State &state)
{
    measure(
        state, scanned_job(static_cast<int>(state.range(0))),
        [](const scanned_job &job) { return job.generate(); },
        [](const scanned_job &job) { return job.execute(); });
}

// What comes before it: names and metadata of all pages.
void command_file(benchmark::State &state)
{
    measure(
        state, scanned_job(static_cast<int>(state.range(0))), [](const scanned_job &) { return true; },
        [](const scanned_job &job) { return job.generate(); });
}

// As the operator has it: from his request until the queue says that the files are there.
void through_the_queue(benchmark::State &state, const scanned_job &finished)
{
    // Filled anew by each preparation: emplace() destroys the queue of the iteration before, then
    // makes the next.
    std::optional<finalize_queue> queue;
    measure(
        state, finished,
        [&](const scanned_job &job) {
            // Command file and marker go before the new queue is made, so that it does not start
            // with the leftovers of the last iteration.
            std::filesystem::remove(job.home / "c/finalize.job");
            finalize_marker_remove("17");
            queue.emplace();
            return true;
        },
        [&](const scanned_job &job) {
            job.request(MARKER_NEW);
            const finalize_row *row = nullptr;
            // Each turn sleeps until the main context has something to do. The row is null until
            // the queue knows the job, and a failed job ends the loop too, so the status decides
            // in the end.
            do {
                g_main_context_iteration(nullptr, TRUE);
                row = queue->find("17");
            } while (!row || !row->has_ended());
            return row->status == FINALIZE_STATUS_READY;
        });
}

void through_the_queue(benchmark::State &state)
{
    through_the_queue(state, scanned_job(static_cast<int>(state.range(0))));
}

// The same job, cut off right before its last command.
void finalize_resumed(benchmark::State &state)
{
    const scanned_job job(static_cast<int>(state.range(0)));
    // One complete run leaves the command file in c/log, from where each iteration takes its copy.
    if (!job.generate() || !job.execute())
        return state.SkipWithError("not prepared");
    const std::string file = job.home / "c/finalize.job";
    for (auto _ : state) {
        state.PauseTiming();
        // copy_file() throws if the target exists, so this counts on execute() having taken
        // finalize.job out of the folder.
        std::filesystem::copy_file(job.home / "c/log/finalize.job", file);
        // For a file of 12,000 bytes the position becomes 11,997.
        finalize_write_pos(file.c_str(), static_cast<int>(std::filesystem::file_size(file)) - 3);
        job.request();
        sync();
        state.ResumeTiming();
        if (!job.execute())
            return state.SkipWithError("failed");
    }
}

void sizes(benchmark::internal::Benchmark *its)
{
    // The argument is the number of pages, read as state.range(0). Real time counts, since the
    // work of child processes and waiting for the disk do not show in this thread's CPU time.
    its->Arg(1'000)->Arg(5'000)->Unit(benchmark::kMillisecond)->UseRealTime();
}
BENCHMARK(cp_sync_pdfassemble)->Apply(sizes);
BENCHMARK(finalize)->Apply(sizes);
BENCHMARK(command_file)->Apply(sizes);
BENCHMARK(through_the_queue)->Apply(sizes);
BENCHMARK(finalize_resumed)->Apply(sizes);

// ---- text recognition: 24 pages, as scanned ----

constexpr int READ_PAGES = 24;

scanned_job job_to_read(const std::string &format)
{
    const scanner_sim scanner;
    const temp_folder folder;
    const std::string script =
        folder.file("script", "open\nset \"dpi:300+fileformat:jpeg\"\nscan preview \"" + folder / "preview" +
                                  "\" image \"" + folder / "image" + "\"\nclose\n");
    process_run({bin_path("drx-script"), "-ip", scanner.address(), "-drx-script", script},
                {"", folder / "log"});
    // The picture is read into memory here, before the temporary folder goes away at the return.
    return scanned_job(READ_PAGES, read_text(folder / "image"), {format});
}

void tesseract_side_by_side(benchmark::State &state, const char *then)
{
    // xargs starts one tesseract per processor, so each is held to a single thread. What `then`
    // adds runs before the sync and is timed with it.
    const std::string line = "mkdir -p out && ls c/images/0000 | OMP_THREAD_LIMIT=1 xargs -P $(nproc) -I{} "
                             "tesseract c/images/0000/{} out/{} -l eng+deu pdf" +
                             std::string(then) + " && sync";
    measure(
        state, job_to_read("tesseract"), [](const scanned_job &) { return true; },
        [&line](const scanned_job &job) {
            return process_run({"sh", "-c", line}, {.directory = job.home.path(), .log_file = "/dev/null"})
                .ok();
        });
}
BENCHMARK_CAPTURE(tesseract_side_by_side, pages, "")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(tesseract_side_by_side, document, " && pdfunite out/*.pdf out/all.pdf")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

void read_through_the_queue(benchmark::State &state, const char *format)
{
    through_the_queue(state, job_to_read(format));
}
BENCHMARK_CAPTURE(read_through_the_queue, pages, "tesseract")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(read_through_the_queue, document, "tesseract_mpage")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace
