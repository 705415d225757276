/*
 * Times loading and scaling of a colour page and a fax page, with the same work done by libvips if
 * HAVE_VIPS is set. main() registers each pair of function and file through add() under a name of
 * the form task/function, so that the results can be compared, and runs them after the
 * registration.
 */
#include "a4_pages.h"
#include "image/clv_bitblt.h"
#include "image/clv_img_load.h"

#include <benchmark/benchmark.h>

#ifdef HAVE_VIPS
#include <vips/vips.h>
#endif

// A4 pages on their way to a screen of 1920 x 1080, beside libvips' thumbnail where it is installed.

namespace
{

constexpr int WIDTH = 1920, HEIGHT = 1080;

const a4_pages &files()
{
    // Made at the first call and kept until the process ends, since the benchmarks read the files
    // later.
    static const a4_pages made;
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
    // Multiplied before it is divided, to keep the proportions in whole numbers: 2480 x 3508
    // becomes 763 x 1080.
    for (auto _ : state)
        benchmark::DoNotOptimize(clv_img_scale(*page, HEIGHT * page->width / page->height, HEIGHT));
}

#ifdef HAVE_VIPS
// libvips computes pixels only when they are asked for, so writing them to memory is what makes it
// do the work. Takes over the reference to the image; null stands for a call that failed.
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
    // Decoded into memory ahead of the loop, so that only the resizing is timed.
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
    // Captures by value, because the benchmark runs long after add() has returned.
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
    // With its cache on, libvips could answer a repeated call with the result of the one before.
    vips_cache_set_max(0);
    add("jpeg_to_screen/vips_thumbnail", vips_load_to_screen, files().jpeg);
    add("fax_to_screen/vips_thumbnail", vips_load_to_screen, files().fax);
    add("scale_24/vips_resize", vips_scale, files().jpeg);
    add("scale_8/vips_resize", vips_scale, files().fax);
#endif
    benchmark::RunSpecifiedBenchmarks();
}
