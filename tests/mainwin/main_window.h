/*
 * Brings up a window with a job in it that is ready to scan, for tests to derive from. The
 * constructor points the environment at folders below home, chooses the simulated scanner by
 * signal and opens the Letters job in scan mode. Tests then act through send() or scan() and look
 * at the result with count() or pictures(), which wait until the page list is no longer busy
 * before they read it.
 */
#pragma once

#include "../dialog/user.h"
#include "../jobs/jobs_home.h"
#include "config/kvn_cfg.h"
#include "dialog/clv_status_line.h"
#include "img-window/clv_img_mng.h"
#include "imgmng/img_page.h"
#include "mainwin/clv_kvn.h"
#include "mainwin/scanner_cache.h"
#include "scanner_sim.h"
#include "script/signal_call.h"

// The main window with an open job and a scanner.
class main_window : public jobs_home
{
protected:
    main_window()
    {
        // The members are built before this body runs, so the widgets already exist here. Paths
        // and configuration are set before the widget is shown and before the first signal goes
        // out.
        kvn_env &env = KVN_ENV;
        std::filesystem::create_directory(env.path_cfg_scanner = home / "scanner");
        env.path_tmp = env.path_drx_tmp;
        env.path_drx_pad_sessions = home / "sessions";
        env.cfg = kvn_cfg_new((home / "settings").c_str(), LOCK_MODE_WRITE);
        gtk_window_set_default_size(GTK_WINDOW(top), 1000, 700);
        gtk_container_add(GTK_CONTAINER(top), kvn);
        gtk_widget_show(kvn);
        gtk_widget_show(top);
        send("signal-kvn-scanner-select", ("ScannerAddress=" + scanner.address()).c_str());
        EXPECT_EQ(clv_kvn_open_job(kvn, letters, KVN_MODE_SCAN), 0);
        EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(pages); }));
    }
    ~main_window() override
    {
        // Runs before the members are destroyed, so the widgets go while scanner still exists.
        gtk_widget_destroy(top);
        kvn_connect_clear_cache();
    }

    static int send(const char *signal, const char *message = nullptr)
    {
        return kvn_script_signal_send(signal, message);
    }
    // Once the scan is over.
    int count() const
    {
        EXPECT_TRUE(wait_until([this] { return !clv_img_mng_busy(pages); }));
        return clv_img_mng_images_avail(pages);
    }
    void scan(const char *signal, const char *message = nullptr) const
    {
        EXPECT_EQ(send(signal, message), 0);
        count();
    }

    // The pictures of all pages, in their order.
    std::vector<std::string> pictures() const
    {
        const auto store = clv_img_mng_get_store(pages);
        std::vector<std::string> all;
        // Positions start at 1; the list turns each into a slot, and slot and entry together name
        // the image file.
        for (int at = 1, end = count(); at <= end; ++at) {
            const int slot = file_list_nth(*store->list, at);
            all.push_back(read_text(store->paths.file(IMAGE_FILE, img_page_id(slot, store->entry(slot)))));
        }
        return all;
    }

    static std::string text_of(GtkWidget *status_line)
    {
        return gtk_label_get_text(GTK_LABEL(find_all(status_line, GTK_TYPE_LABEL).at(0)));
    }
    // Before its line is that of pages on the whole screen, behind it that of finalize.
    std::string says() const { return text_of(find_all(kvn, clv_status_line_get_type()).at(1)); }

    // The order of these members counts: kvn needs top, and pages is looked up inside kvn.
    scanner_sim scanner;
    const std::string letters = make("default", "Letters").pointer; // the job's
    GtkWidget *const top = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    GtkWidget *const kvn = clv_kvn_new(GTK_WINDOW(top));
    GtkWidget *const pages = find_all(kvn, clv_img_mng_get_type()).at(0);
};
