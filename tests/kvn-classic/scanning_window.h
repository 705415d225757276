/*
 * Builds a classic scan with its display, settings and status widgets on a simulated scanner and a
 * temporary folder. The members come first, then the constructor packs the widgets, fills in the
 * job and shows the parameters that the scanner reports. Tests send requests of their own through
 * the same helper that the constructor uses for this.
 */
#pragma once

#include "classic_scan.h"
#include "clv_disp.h"

#include "dialog/clv_status.h"
#include "parameters/drx_par_req.h"
#include "scanner_sim.h"
#include "settings/clv_settings.h"

// A window with an open job, "books", and a scanner that takes no time.
struct scanning_window {
    scanning_window()
    {
        GtkWidget *column = gtk_vbox_new(FALSE, 0);
        gtk_container_add(GTK_CONTAINER(window), column);
        for (GtkWidget *part : {disp, settings, status})
            gtk_box_pack_start(GTK_BOX(column), part, part == disp, TRUE, 0);
        gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
        gtk_widget_show_all(window);

        job.job = "books";
        misc_gen_default_dirs(job);
        job.start_file_nr = 1;
        job.addresse = scanner.address();
        job.valid = true;
        std::shared_ptr<drx_par> par;
        ask([&par](drx_req &req) { drx_par_get_all(req, par, true); });
        clv_settings_set(settings, par);
    }
    ~scanning_window()
    {
        // The scan was given the three widgets, so it has to go before the window takes them down
        // with it.
        scan.reset();
        gtk_widget_destroy(window);
    }
    scanning_window(const scanning_window &) = delete;
    scanning_window &operator=(const scanning_window &) = delete;

    // In a session of its own.
    void ask(const std::function<void(drx_req &)> &question) const
    {
        const std::shared_ptr<drx_req> req = drx_new_req();
        drx_set_host(*req, scanner.address().c_str());
        drx_open(*req);
        question(*req);
        drx_close(*req);
    }

    // The order of declaration counts: job takes its home from folder, disp takes job, and scan
    // takes job and the three widgets.
    temp_folder folder;
    scanner_sim scanner;
    classic_job job = {.home = folder.path(), .job = ""};
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget *disp = clv_disp_new(job, {2, 1}), *settings = clv_settings_new(0), *status = clv_status_new();
    std::unique_ptr<classic_scan> scan =
        std::make_unique<classic_scan>(job, classic_scan::shown_in{disp, settings, status});
};
