/*
 * Times the assembling of page files into a PDF document beside cat on the same files, once with
 * the writing left to the system and once through to the disk. page_files makes the pages before
 * the clock runs, and write_document then sends them one by one through the assembler.
 */
#include "image/pdfassemble.h"

#include "platform/process.h"
#include "platform/replace_file.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>
#include <memory>
#include <sys/resource.h>
#include <vector>

// A document of 200 pages of 1 MB, beside `cat` of the same files. What is in a page matters to neither.
namespace
{

constexpr int PAGES = 200, PAGE_SIZE = 1'000'000;

struct page_files {
    temp_folder folder;
    std::vector<std::string> pages;
    // The name does not end in .jpg, so the pattern given to cat does not pick up its own output.
    std::string out = folder / "out";

    page_files()
    {
        for (int i = 0; i < PAGES; ++i)
            pages.push_back(
                folder.file(std::to_string(i) + ".jpg", std::string(PAGE_SIZE, static_cast<char>(i))));
    }
};

int write_document(FILE *out, const page_files &files)
{
    auto pdf = pdfassemble_start(out);
    for (const std::string &page : files.pages) {
        std::unique_ptr<FILE, int (*)(FILE *)> file(fopen(page.c_str(), "rb"), fclose);
        // Each page is begun, written and ended before the next, and the document is finished once
        // after the last. The sizes agree: 2480 pixels at 300 dpi are 595 points.
        pdfassemble_new_page(
            *pdf,
            {.width = 595, .height = 842, .image_width = 2480, .image_height = 3508, .filter = PDF_DCT});
        pdfassemble_write_file(*pdf, file.get());
        pdfassemble_page_end(*pdf);
    }
    pdfassemble_finish(*pdf);
    return 0;
}

// As typed into a shell.
void run_cat(const page_files &files, const std::string &then = "")
{
    const std::string command = "cat " + files.folder.path() + "/*.jpg >" + files.out + then;
    std::filesystem::remove(files.out);
    if (!process_run({"sh", "-c", command}).ok())
        abort();
}

// Left to the system to write, as `cat` leaves it.
void pdf_200_pages(benchmark::State &state)
{
    const page_files files;
    for (auto _ : state) {
        std::filesystem::remove(files.out);
        // Closed at the end of the round, so writing out the last of the buffer is timed as well.
        std::unique_ptr<FILE, int (*)(FILE *)> out(fopen(files.out.c_str(), "wb"), fclose);
        write_document(out.get(), files);
    }
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // ru_maxrss is in KiB on Linux and is the highest value since the process began, so it
    // includes the making of the pages.
    state.counters["peak_MB"] = static_cast<double>(usage.ru_maxrss) / 1000;
}

void cat_200_pages(benchmark::State &state)
{
    const page_files files;
    for (auto _ : state)
        run_cat(files);
}

// Safe on the disk, as finished documents are.
void pdf_200_pages_on_disk(benchmark::State &state)
{
    const page_files files;
    for (auto _ : state)
        replace_file(files.out.c_str(), [&](FILE *out) { return write_document(out, files); });
}

void cat_200_pages_on_disk(benchmark::State &state)
{
    const page_files files;
    for (auto _ : state)
        run_cat(files, "; sync " + files.out);
}

BENCHMARK(pdf_200_pages)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(cat_200_pages)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(pdf_200_pages_on_disk)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(cat_200_pages_on_disk)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
