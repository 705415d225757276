#include "dialog/clv_status.h"
#include "dialog/kvn_gtk.h"
#include "img-window/clv_img_mng.h"
#include "imgmng/img_transaction.h"
#include "platform/gui_call.h"
#include "temp_folder.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <fstream>

// From the key to the new pages painted, with their pictures in the disk's cache. Needs a display:
//     xvfb-run -s "-screen 0 1280x800x24" build/bin/bench-img-window

namespace
{

void settle(GtkWidget *manager)
{
    while (clv_img_mng_busy(manager) || clv_img_mng_views_busy(manager) || gtk_events_pending())
        gtk_main_iteration_do(FALSE);
    gdk_window_process_all_updates();
}

void leaf(benchmark::State &state)
{
    static const bool started = kvn_gtk_init(nullptr, nullptr);
    if (!started)
        abort();
    const temp_folder folder;
    const std::string page = folder.path() + "/page.jpg";
    if (std::system(("convert -size 2480x3508 xc:ivory -pointsize 900 -gravity center -annotate 0 7 " + page)
                        .c_str()) != 0)
        abort();
    const auto store = img_store_open(folder.path() + "/job").store;
    std::ofstream(store->job_files + "/num-script") << "function __func_image_name__ { }";
    const auto work = img_transaction::begin(store, PUT_APPEND);
    for (int i = 0; i < state.range(1); ++i) {
        work->new_image(IMG_TYPE_JPEG);
        for (const int typ : {PUT_IMAGE, PUT_PREVIEW})
            work->put_data({.typ = typ, .file = page, .action = ACTION_LINK});
    }
    work->commit();

    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const box = gtk_vbox_new(FALSE, 0);
    const int views = static_cast<int>(state.range(0));
    GtkWidget *const manager = clv_img_mng_new(views > 1 ? 5 : 1, views > 1 ? 3 : 1);
    gtk_window_set_default_size(GTK_WINDOW(window), 1280, 800);
    gtk_container_add(GTK_CONTAINER(window), box);
    gtk_box_pack_start(GTK_BOX(box), manager, TRUE, TRUE, 0);
    gtk_box_pack_start(GTK_BOX(box), clv_status_new(), FALSE, TRUE, 0);
    gtk_widget_show_all(window);
    clv_img_mng_set_capture_path(manager, (folder.path() + "/job").c_str());
    settle(manager);
    clv_img_mng_move_pos1(manager);
    bool forward = true;
    for (auto _ : state) {
        forward ? clv_img_mng_move_forward(manager, 0) : clv_img_mng_move_back(manager, 0);
        forward = !forward;
        settle(manager);
    }
    gtk_widget_destroy(window);
}
BENCHMARK(leaf)
    ->ArgNames({"views", "pages"})
    ->Args({1, 40})
    ->Args({15, 40})
    ->Args({1, 2000})
    ->Args({15, 2000})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

} // namespace
