/*
 * Drives the job mask by script signals alone, against a simulated scanner, until an image shows
 * in its view. A further signal then starts a scan that is still under way when the window is
 * destroyed.
 */
#include "clv_job_mask.h"

#include "dialog/settings.h"
#include "dialog/user.h"
#include "scanner_sim.h"
#include "script/signal_call.h"
#include "view/clv_view.h"

#include <gtest/gtest.h>

TEST(clv_job_mask, a_signal_brings_a_page_from_the_scanner)
{
    const settings program;
    const temp_folder scans;
    const scanner_sim scanner;
    GtkWidget *const window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *const mask = clv_job_mask_new();
    gtk_window_set_default_size(GTK_WINDOW(window), 900, 700);
    gtk_container_add(GTK_CONTAINER(window), mask);
    clv_job_mask_set_scanner(mask, scanner.address().c_str(), nullptr);
    clv_job_mask_set_tmp(mask, scans.path().c_str());
    // Has to be the group that the signals below are sent with.
    clv_job_mask_set_signal_group(mask, "mask");
    gtk_widget_show_all(window);

    for (int i = 0; i < 2; ++i) // the second one while the first is under way: one run
        kvn_script_signal_send({.name = "signal-job-mask-scan", .group = "mask"});
    GtkWidget *const view = clv_job_mask_get_view(mask);
    // The scan goes on while this waits, so the view may only be asked for its page afterwards.
    EXPECT_TRUE(wait_until([&] { return clv_view_if_image_present(view); }));
    EXPECT_EQ(clv_view_get_page(view).shown, VIEW_IMAGE);
    kvn_script_signal_send({.name = "signal-job-mask-scan", .group = "mask"});
    gtk_widget_destroy(window); // ends that run
}
