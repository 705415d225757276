#include "foundation/clv_bitblt.h"
#include "foundation/clv_img_load.h"
#include "foundation/clv_tiff.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>

#ifdef HAVE_VIPS
#include <vips/vips.h>
#endif

// A4 pages on their way to a screen of 1920 x 1080, beside libvips' thumbnail where it is installed.

namespace
{

constexpr int WIDTH = 1920, HEIGHT = 1080;

// Lines of letters, about as dense as print, on paper with some grain.
int paper(int x, int y, int dpi)
{
    const int line = dpi / 6, letter = dpi / 20, stroke = dpi / 100 + 1;
    unsigned grain = static_cast<unsigned>(x) * 2654435761u ^ static_cast<unsigned>(y) * 2246822519u;
    grain = (grain ^ grain >> 15) * 2654435761u >> 28;
    const unsigned shape = static_cast<unsigned>(x / letter * 7919 + y / line * 104729) >> 2;
    const bool text = x > dpi && y > dpi && y % line < line / 2 && shape % 6 != 0 &&
                      (x % letter < stroke || (y + static_cast<int>(shape)) % (line / 4) < stroke);
    return static_cast<int>(text ? 30 + grain : 235 + grain);
}

// The page as a TIFF file: colour at 300 dpi, or Group 4 at 600.
void write_page(const char *path, bool color)
{
    const int dpi = color ? 300 : 600, width = dpi * 210 * 10 / 254, height = dpi * 297 * 10 / 254;
    clv_tiff tiff = clv_TIFFOpen(path, "w");
    TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, width);
    TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, height);
    TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, color ? 8 : 1);
    TIFFSetField(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, color ? 3 : 1);
    TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, color ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, color ? COMPRESSION_NONE : COMPRESSION_CCITTFAX4);
    TIFFSetField(tiff.get(), TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    for (int y = 0; y < height; ++y) {
        std::vector<uint8_t> row(static_cast<size_t>(width) * 3);
        for (int x = 0; x < width; ++x) {
            const int level = paper(x, y, dpi);
            if (!color)
                row[static_cast<size_t>(x / 8)] |= static_cast<uint8_t>(level < 128 ? 0x80 >> x % 8 : 0);
            for (int i = 0; color && i < 3; ++i)
                row[static_cast<size_t>(x * 3 + i)] = static_cast<uint8_t>(level - i * 10 * x / width);
        }
        TIFFWriteScanline(tiff.get(), row.data(), static_cast<uint32_t>(y));
    }
}

struct pages {
    temp_folder folder;
    std::string jpeg = folder / "page.jpg", fax = folder / "page.tif";

    pages()
    {
        const std::string color = folder / "color.tif";
        write_page(color.c_str(), true);
        clv_tiff2jpeg(color.c_str(), jpeg.c_str());
        write_page(fax.c_str(), false);
    }
};
const pages &files()
{
    static const pages made;
    return made;
}

void load_to_screen(benchmark::State &state, const std::string &path)
{
    for (auto _ : state)
        if (!clv_load_image(path.c_str(), {.fit_width = WIDTH, .fit_height = HEIGHT}).image)
            state.SkipWithError("not loaded");
}

void load_whole(benchmark::State &state, const std::string &path)
{
    for (auto _ : state)
        if (!clv_load_image(path.c_str()).image)
            state.SkipWithError("not loaded");
}

// From a picture in memory, as the view does at every repaint.
void scale(benchmark::State &state, const std::string &path)
{
    auto page = clv_load_image(path.c_str()).image;
    for (auto _ : state)
        benchmark::DoNotOptimize(clv_img_scale(*page, HEIGHT * page->width / page->height, HEIGHT));
}

#ifdef HAVE_VIPS
void write_out(benchmark::State &state, VipsImage *image)
{
    size_t size = 0;
    void *pixels = image ? vips_image_write_to_memory(image, &size) : nullptr;
    if (!pixels)
        state.SkipWithError(vips_error_buffer());
    g_free(pixels);
    if (image)
        g_object_unref(image);
}

void vips_load_to_screen(benchmark::State &state, const std::string &path)
{
    for (auto _ : state) {
        VipsImage *image = nullptr;
        vips_thumbnail(path.c_str(), &image, WIDTH, "height", HEIGHT, nullptr);
        write_out(state, image);
    }
}

void vips_scale(benchmark::State &state, const std::string &path)
{
    VipsImage *file = vips_image_new_from_file(path.c_str(), nullptr), *page = vips_image_copy_memory(file);
    for (auto _ : state) {
        VipsImage *image = nullptr;
        vips_resize(page, &image, double(HEIGHT) / page->Ysize, nullptr);
        write_out(state, image);
    }
    g_object_unref(page);
    g_object_unref(file);
}
#endif

void add(const char *name, void (*run)(benchmark::State &, const std::string &), const std::string &path)
{
    benchmark::RegisterBenchmark(name, [=](benchmark::State &state) { run(state, path); })
        ->UseRealTime()
        ->Unit(benchmark::kMillisecond);
}

} // namespace

int main(int argc, char **argv)
{
    benchmark::Initialize(&argc, argv);
    add("jpeg_to_screen/clv_load_image", load_to_screen, files().jpeg);
    add("fax_to_screen/clv_load_image", load_to_screen, files().fax);
    add("scale_24/clv_img_scale", scale, files().jpeg);
    add("scale_8/clv_img_scale", scale, files().fax);
    add("jpeg_whole/clv_load_image", load_whole, files().jpeg);
    add("fax_whole/clv_load_image", load_whole, files().fax);
#ifdef HAVE_VIPS
    if (VIPS_INIT(argv[0]))
        return 1;
    vips_cache_set_max(0);
    add("jpeg_to_screen/vips_thumbnail", vips_load_to_screen, files().jpeg);
    add("fax_to_screen/vips_thumbnail", vips_load_to_screen, files().fax);
    add("scale_24/vips_resize", vips_scale, files().jpeg);
    add("scale_8/vips_resize", vips_scale, files().fax);
#endif
    benchmark::RunSpecifiedBenchmarks();
}
