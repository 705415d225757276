/*
 * Times joining 200 single-page TIFF files into one by running external programs. One page is
 * drawn and compressed, then copied for the rest, and all cases share these files. Each round
 * starts the program with the pages followed by the output name, and optionally a second command,
 * so process start is part of the time.
 */
#include "bin_path.h"
#include "image/clv_tiff.h"
#include "platform/process.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>
#include <random>
#include <vector>

// 200 fax pages of A4 at 300 dpi into one file, beside libtiff's own tool.
namespace
{

using words = std::vector<std::string>;
// The width is a multiple of 8, so a row is exactly 310 bytes.
constexpr int PAGES = 200, WIDTH = 2480, HEIGHT = 3508;

// Lines of strokes as dense as those of a typed letter.
void write_page(const std::string &path)
{
    const clv_tiff tiff = clv_TIFFOpen(path.c_str(), "w");
    TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, WIDTH);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, HEIGHT);
    TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, 1);
    TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
    // Puts the whole page into a single strip.
    TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, HEIGHT);
    // The fixed seed gives the same page in each run.
    std::mt19937 random(1);
    std::vector<uint8_t> strokes(WIDTH / 8);
    for (int y = 0; y < HEIGHT; ++y) {
        // Thirty of every fifty rows carry text: rows 350 to 379 are a line, 380 to 399 the gap
        // below it.
        const bool text = y > 300 && y < 3200 && y % 50 < 30;
        // New strokes come every ten rows and are repeated in between, so marks are ten rows high.
        // Thirty bytes, or 240 pixels, stay white at each side. 0x3c sets the middle four of eight
        // pixels, black under MINISWHITE.
        if (y % 10 == 0)
            for (size_t i = 30; i < strokes.size() - 30; ++i)
                strokes[i] = text && random() % 3 == 0 ? 0x3c : 0;
        // TIFFWriteScanline takes a writable buffer, so it gets a copy and strokes stays intact
        // for the following rows.
        std::vector<uint8_t> row = strokes;
        TIFFWriteScanline(tiff.get(), row.data(), static_cast<uint32_t>(y));
    }
}

struct page_files {
    temp_folder folder;
    words pages;

    page_files()
    {
        for (int i = 0; i < PAGES; ++i) {
            pages.push_back(folder / (std::to_string(i) + ".tif"));
            if (i == 0)
                write_page(pages[0]);
            else
                std::filesystem::copy_file(pages[0], pages.back());
        }
    }
};

// The second command runs only if one is given and the first has succeeded, and its time counts as
// well.
void fax_200_pages(benchmark::State &state, words command, const words &then = {})
{
    static const page_files files;
    command.insert(command.end(), files.pages.begin(), files.pages.end());
    command.push_back(files.folder / "all");
    for (auto _ : state)
        if (!process_run(command, {files.folder.path(), files.folder / "log"}).ok() ||
            (!then.empty() && !process_run(then, {files.folder.path(), ""}).ok()))
            state.SkipWithError("no file came out; tiffcp is in the package libtiff-tools");
}

BENCHMARK_CAPTURE(fax_200_pages, tiffassemble, words{bin_path("tiffassemble")})
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
// tiffassemble answers for the disk.
BENCHMARK_CAPTURE(fax_200_pages, tiffcp_and_sync, words{"tiffcp"}, words{"sync", "all"})
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(fax_200_pages, tiffcp, words{"tiffcp"})->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
