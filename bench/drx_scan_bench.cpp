/*
 * Fetches the same number of images with the same parameters in two ways: through the scan engine,
 * which reports its end by a callback, and by single requests in a plain loop. Both talk to a
 * simulated scanner and use a temporary folder, so the difference between the times is the
 * engine's share.
 */
#include "parameters/drx_par_req.h"
#include "scan/drx_scan.h"
#include "scanner/drx_command.h"
#include "scanner/drx_image.h"
#include "scanner_sim.h"

#include <benchmark/benchmark.h>
#include <semaphore>

// What the scan engine adds to the scanner and the network: a batch of images, info files and callbacks
// included, beside the bare requests for the same images.

namespace
{
constexpr int IMAGES = 50;
constexpr char PARAMETERS[] = "dpi:75+colormode:lineart+fileformat:tiff";

void scan_engine(benchmark::State &state)
{
    scanner_sim scanner;
    temp_folder folder;
    auto engine = drx_scan_new(scanner.address().c_str(), nullptr);
    // The semaphore keeps its count, so a stop that comes before acquire is not lost.
    std::binary_semaphore ended(0);
    drx_scan_set_callback(*engine, DRX_STOP_FUNC, [&](drx_scan_engine &) {
        ended.release();
        return 0;
    });
    drx_scan_set_tmp_dir(*engine, folder.path().c_str());
    drx_scan_set_scan_count(*engine, IMAGES);
    drx_scan_add_par_scan(*engine, PARAMETERS);
    for (auto _ : state) {
        // The next round must not start before the stop callback has come.
        drx_scan_start(*engine, 1, DRX_SCAN | DRX_SCAN_IMAGE | DRX_SCAN_PREVIEW | DRX_SCAN_INFO);
        ended.acquire();
        if (engine->image_count != IMAGES)
            state.SkipWithError("images are missing");
    }
    state.SetItemsProcessed(state.iterations() * IMAGES);
}

void bare_requests(benchmark::State &state)
{
    scanner_sim scanner;
    temp_folder folder;
    drx_req req;
    drx_set_host(req, scanner.address().c_str());
    std::string settings;
    for (auto _ : state) {
        // One open and one close serve all 50 images of a round.
        drx_open(req);
        for (int image = 0; image < IMAGES; ++image) {
            drx_par_set(req, PARAMETERS);
            drx_par_get_str_all(req, settings);
            drx_scan(req);
            drx_check_preview(req);
            drx_check_image(req);
            // The names repeat in every round, so the number of files does not grow with the
            // iterations.
            drx_preview_to_file(req, (folder / std::to_string(image) + ".preview").c_str());
            if (drx_image_to_file(req, (folder / std::to_string(image) + ".image").c_str()) != DRX_OK)
                state.SkipWithError("an image is missing");
            drx_par_get_str_all(req, settings);
        }
        drx_close(req);
    }
    state.SetItemsProcessed(state.iterations() * IMAGES);
}
} // namespace

// Process CPU time includes every thread of this program, not just the one that runs the loop.
BENCHMARK(scan_engine)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK(bare_requests)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
