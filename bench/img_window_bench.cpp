/*
 * Times a window of the image manager while it leafs through a job and while it marks all pages.
 * job_of() builds a job once per page count, with real files for its first pages only, and
 * open_job shows it in a window and waits until it has come to rest. The benchmarks then send a
 * command and turn the GTK main loop until the manager is no longer busy, so background work and
 * painting are part of the time.
 */
#include "dialog/clv_status.h"
#include "dialog/kvn_gtk.h"
#include "img-window/clv_img_mng.h"
#include "imgmng/img_transaction.h"
#include "script/signal_call.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <map>
#include <utility>

// From the key to the new pages painted, with their pictures in the disk's cache. Needs a display:
//     xvfb-run -s "-screen 0 1280x800x24" build/bin/bench-img-window

namespace
{

void settle(GtkWidget *manager)
{
    while (clv_img_mng_busy(manager) || clv_img_mng_views_busy(manager) || gtk_events_pending())
        gtk_main_iteration_do(FALSE);
    // Paints at once what is still marked for redrawing, so that it falls into the time of this
    // step and not of the next.
    gdk_window_process_all_updates();
}

constexpr int LEAFED = 40; // the pages that come into view, with their pictures

// The folder of a job with that many pages. Only those that are looked at have files.
const std::string &job_of(int pages)
{
    // Entries of a std::map stay where they are when others are added, so the references handed
    // out remain valid. A path is filled in last, and an empty one means that the job has yet to
    // be built.
    static std::map<int, temp_folder> jobs;
    static std::map<int, std::string> paths;
    std::string &path = paths[pages];
    if (!path.empty())
        return path;
    const temp_folder &folder = jobs[pages];
    const std::string page = folder.path() + "/page.jpg";
    if (std::system(("convert -size 2480x3508 xc:ivory -pointsize 900 -gravity center -annotate 0 7 " + page)
                        .c_str()) != 0)
        abort();
    const auto store = img_store_open(folder.path() + "/job").store;
    // The stream is a temporary and closes at the end of the statement, so the script is complete
    // before the transaction begins.
    std::ofstream(store->job_files + "/num-script") << "function __func_image_name__ { }";
    const auto work = img_transaction::begin(store, PUT_APPEND);
    for (int i = 0; i < LEAFED; ++i) {
        work->new_image(IMG_TYPE_JPEG);
        for (const int typ : {PUT_IMAGE, PUT_PREVIEW})
            work->put_data({.typ = typ, .file = page, .action = ACTION_LINK});
    }
    work->commit();
    file_list_begin(*store->list);
    // With 100,000 pages, the other 99,960 are copies of entry 1 under ids of their own. The id
    // comes from the slot, which is known only after appending, so each entry is written twice.
    for (int i = LEAFED; i < pages; ++i) {
        img_list_entry entry = store->entry(1);
        const int slot = file_list_append(*store->list, img_list_data(entry));
        img_list_set_id(entry, img_mng_gen_file_id(slot));
        file_list_set_data(*store->list, slot, img_list_data(entry));
    }
    file_list_commit(*store->list);
    return path = folder.path() + "/job";
}

struct open_job {
    open_job(int pages, int views)
    {
        static const bool started = kvn_gtk_init(nullptr, nullptr);
        if (!started)
            abort();
        window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        GtkWidget *const box = gtk_vbox_new(FALSE, 0);
        // More than one view means 5 x 3, which is why the benchmarks ask for 15.
        manager = clv_img_mng_new(views > 1 ? 5 : 1, views > 1 ? 3 : 1);
        gtk_window_set_default_size(GTK_WINDOW(window), 1280, 800);
        gtk_container_add(GTK_CONTAINER(window), box);
        gtk_box_pack_start(GTK_BOX(box), manager, TRUE, TRUE, 0);
        gtk_box_pack_start(GTK_BOX(box), clv_status_new(), FALSE, TRUE, 0);
        gtk_widget_show_all(window);
        // Files that are not there would be told of in a message that waits for an answer.
        clv_img_mng_set_status_func(manager, [](const char *, uint32_t) { return 0; });
        // Opening the job and going to its first page are both waited for here, so neither counts
        // in the benchmarks.
        clv_img_mng_set_capture_path(manager, job_of(pages).c_str());
        settle(manager);
        clv_img_mng_move_pos1(manager);
        settle(manager);
    }
    ~open_job() { gtk_widget_destroy(window); }

    GtkWidget *window, *manager;
};

void leaf(benchmark::State &state)
{
    const open_job job(static_cast<int>(state.range(1)), static_cast<int>(state.range(0)));
    GtkWidget *const manager = job.manager;
    bool forward = true;
    for (auto _ : state) {
        // Forward and back in turn keeps the window near the start of the job, where the pages
        // have files.
        forward ? clv_img_mng_move_forward(manager, 0) : clv_img_mng_move_back(manager, 0);
        forward = !forward;
        settle(manager);
    }
}
BENCHMARK(leaf)
    ->ArgNames({"views", "pages"})
    ->Args({1, LEAFED})
    ->Args({15, LEAFED})
    ->Args({1, 100000})
    ->Args({15, 100000})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// `longest_wait`, in milliseconds: how long the window answers nobody meanwhile.
void mark_all(benchmark::State &state)
{
    const open_job job(static_cast<int>(state.range(0)), 1);
    gint64 longest = 0;
    bool on = false;
    for (auto _ : state) {
        // Marks and unmarks in turn, so that each iteration has something to change.
        on = !on;
        gint64 before = g_get_monotonic_time();
        kvn_script_signal_send(on ? "signal-img-mng-mark-all-images" : "signal-img-mng-unmark-all-images");
        do {
            gtk_main_iteration_do(FALSE);
            const gint64 now = g_get_monotonic_time();
            // Takes the time since the main loop last came back; the first span includes sending
            // the signal. Returns after 3,000 and 10,000 microseconds give spans of 3,000 and
            // 7,000, hence a longest wait of 7 ms. The maximum is kept over all iterations.
            longest = std::max(longest, now - std::exchange(before, now));
        } while (clv_img_mng_busy(job.manager));
    }
    state.counters["longest_wait"] = static_cast<double>(longest) / 1000;
}
BENCHMARK(mark_all)->Arg(100000)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
