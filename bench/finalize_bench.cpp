#include "a4_pages.h"
#include "bin_path.h"
#include "finalize/finalize_cmd_file.h"
#include "finalize/finalize_create_job_file.h"
#include "finalize/finalize_exec.h"
#include "finalize/finalize_job.h"
#include "platform/process.h"

#include <benchmark/benchmark.h>
#include <cstdlib>

// A job of 1,000 scanned pages: each is copied by a program of its own, then every 100 become a PDF. Beside
// it the same programs, started one after the other by nobody who could go on after a crash.

namespace
{

using words = std::vector<std::string>;

constexpr int PAGES = 1000, DOCUMENTS = 10;

struct job {
    a4_pages page;
    std::vector<std::vector<std::string>> programs;
    std::string commands;
    const temp_folder &folder = page.folder;

    job()
    {
        std::filesystem::create_directories(folder / "c/images");
        auto call = [&](const std::string &output, std::vector<std::string> arguments) {
            commands += "callext dstfile=\"" + output + "\" prg=\"" + arguments[0] + '"';
            for (size_t i = 1; i < arguments.size(); ++i)
                commands += " parh=\"" + arguments[i] + '"';
            commands += ";\n";
            programs.push_back(std::move(arguments));
        };
        std::vector<std::string> copies;
        for (int i = 0; i < PAGES; ++i) {
            const std::string from = folder / ("c/images/" + std::to_string(i)),
                              to = folder / ("o/" + std::to_string(i) + ".jpg");
            std::filesystem::copy_file(page.jpeg, from);
            call(to, {bin_path("kvn-copy"), from, to});
            copies.push_back(to);
        }
        for (int i = 0; i < DOCUMENTS; ++i) {
            const std::string to = folder / ("o/" + std::to_string(i) + ".pdf");
            std::vector<std::string> arguments = {bin_path("pdfassemble"), "-outfile", to};
            arguments.insert(arguments.end(), copies.begin() + i * PAGES / DOCUMENTS,
                             copies.begin() + (i + 1) * PAGES / DOCUMENTS);
            call(to, arguments);
        }
        commands += "eof";
    }

    void begin() const { begin(commands); }
    void begin(const std::string &body) const
    {
        for (const char *old : {"o", "c/finalize.job.pos"})
            std::filesystem::remove_all(folder / old);
        std::filesystem::create_directory(folder / "o");
        finalize_head head;
        head.delete_only = true; // which only means that there is no naming script
        head.capture_path = folder / "c";
        head.image_path = folder / "o";
        folder.file("c/finalize.job", finalize_write_head(head) + body);
        folder.file("1.finalize-job",
                    "version=1\ngroup \"FinalizeJob\" { string JobId \"1\" string JobCapturePath \"" +
                        head.capture_path + "\" }\n");
        sync();
    }
};

const job &the_job()
{
    static const job one;
    return one;
}

void programs_alone(benchmark::State &state)
{
    for (auto _ : state) {
        state.PauseTiming();
        the_job().begin();
        state.ResumeTiming();
        for (const auto &program : the_job().programs)
            if (!process_run(program, {.directory = "", .log_file = "/dev/null"}).ok())
                return state.SkipWithError("a program failed");
    }
}
BENCHMARK(programs_alone)->Unit(benchmark::kMillisecond)->UseRealTime();

void finalize(benchmark::State &state)
{
    for (auto _ : state) {
        state.PauseTiming();
        the_job().begin();
        state.ResumeTiming();
        if (finalize_exec_request(the_job().folder / "1.finalize-job").code != 0)
            return state.SkipWithError("the job failed");
    }
}
BENCHMARK(finalize)->Unit(benchmark::kMillisecond)->UseRealTime();

// The pages copied by the engine itself, beside one program that copies them all and then syncs the disk.
void cp_and_sync(benchmark::State &state)
{
    const std::string line = "cp images/* ../o && sync ../o/*";
    for (auto _ : state) {
        state.PauseTiming();
        the_job().begin();
        state.ResumeTiming();
        if (!process_run({"sh", "-c", line}, {.directory = the_job().folder / "c", .log_file = "/dev/null"})
                 .ok())
            return state.SkipWithError("cp failed");
    }
}
BENCHMARK(cp_and_sync)->Unit(benchmark::kMillisecond)->UseRealTime();

void finalize_copies(benchmark::State &state)
{
    std::string body;
    for (int i = 0; i < PAGES; ++i)
        body += finalize_write_cmd(CMD_COPY, {the_job().folder / ("c/images/" + std::to_string(i)),
                                              the_job().folder / ("o/" + std::to_string(i))});
    for (auto _ : state) {
        state.PauseTiming();
        the_job().begin(body + "eof");
        state.ResumeTiming();
        if (finalize_exec_request(the_job().folder / "1.finalize-job").code != 0)
            return state.SkipWithError("the job failed");
    }
}
BENCHMARK(finalize_copies)->Unit(benchmark::kMillisecond)->UseRealTime();

// The same job, cut off right before its last command.
void finalize_resumed(benchmark::State &state)
{
    the_job().begin();
    if (finalize_exec_request(the_job().folder / "1.finalize-job").code != 0)
        return state.SkipWithError("the job failed");
    const std::string log = the_job().folder / "c/log/finalize.job",
                      file = the_job().folder / "c/finalize.job";
    for (auto _ : state) {
        state.PauseTiming();
        std::filesystem::copy_file(log, file, std::filesystem::copy_options::overwrite_existing);
        finalize_write_pos(file.c_str(), static_cast<int>(std::filesystem::file_size(file)) - 3);
        the_job().folder.file(
            "1.finalize-job",
            "version=1\ngroup \"FinalizeJob\" { string JobId \"1\" string JobCapturePath \"" +
                the_job().folder / "c" + "\" }\n");
        state.ResumeTiming();
        if (finalize_exec_request(the_job().folder / "1.finalize-job").code != 0)
            return state.SkipWithError("the job failed");
    }
}
BENCHMARK(finalize_resumed)->Unit(benchmark::kMillisecond)->UseRealTime();

// A job of so many scanned pages, with a naming script as users make it: each page becomes a file of its own,
// and all of them a PDF.
class generated_job : public finalize_job
{
public:
    explicit generated_job(int number)
    {
        make_pages(number);
        activate({"image", "pdfassemble"});
        build();
        request_.job_id = "17";
        request_.capture_path = home / "c";
        request_.job_file = job();
    }
    void TestBody() override {}
    using finalize_job::home;

    int generate() const
    {
        std::filesystem::remove(home / "c/finalize.job");
        finalize_request_write(finalize_marker_file("17", MARKER_JOB), request_);
        return finalize_create_job_file("17");
    }

private:
    finalize_job_request request_;
};

void command_file(benchmark::State &state)
{
    const generated_job job(static_cast<int>(state.range(0)));
    for (auto _ : state)
        if (job.generate() != 0)
            return state.SkipWithError("no command file");
}
BENCHMARK(command_file)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond)->UseRealTime();

// The whole of it, beside the three commands that a user would type.
void in_pairs(benchmark::State &state, bool by_hand)
{
    const generated_job job(static_cast<int>(state.range(0)));
    const a4_pages page;
    for (const auto &image : std::filesystem::directory_iterator(job.home / "c/images/0000")) {
        std::filesystem::remove(image);
        std::filesystem::create_hard_link(page.fax, image);
    }
    const words commands = {"sh", "-c",
                            "mkdir -p out/Deeds && cp c/images/0000/* out/Deeds && sync && exec " +
                                bin_path("pdfassemble") + " -outfile out/Deeds.pdf out/Deeds/*"};
    for (auto _ : state) {
        state.PauseTiming();
        std::filesystem::remove_all(job.home / "out");
        sync();
        state.ResumeTiming();
        const bool done =
            by_hand ? process_run(commands, {.directory = job.home.path(), .log_file = "/dev/null"}).ok()
                    : job.generate() == 0 && finalize_exec_job_file("17").code == 0;
        if (!done)
            return state.SkipWithError("no files");
    }
}
BENCHMARK_CAPTURE(in_pairs, cp_sync_pdfassemble, true)
    ->Arg(1'000)
    ->Arg(5'000)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(in_pairs, finalize, false)
    ->Arg(1'000)
    ->Arg(5'000)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace
