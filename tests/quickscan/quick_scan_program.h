/*
 * Runs the quick scan window in a test, against a simulated scanner and directories in a temporary
 * folder. The constructor sets up the global environment before it opens the window, and the
 * destructor closes what is still open.
 */
#pragma once

#include "../dialog/settings.h"
#include "bin_path.h"
#include "foundation/clv_sym_file.h"
#include "quickscan/clv_quick_scan.h"
#include "scanner_sim.h"

#include <gtk/gtk.h>

// Quick scan as the program of that name has it, with a home and a scanner of its own.
struct quick_scan_program : settings {
    quick_scan_program()
    {
        kvn_env &env = KVN_ENV;
        env.path_scripte = data_path("scripte");
        env.path_drx_pad_sessions = folder / "sessions";
        env.path_drx_tmp = folder / "tmp";
        std::filesystem::create_directory(env.path_drx_tmp);
        kvn_env_volatile_set(SYM_PATH, "MY_PICTURES_PATH", pictures.c_str());
        open();
    }
    ~quick_scan_program() { close(); }

    void open(bool is_standalone = true)
    {
        top = clv_quick_scan_top_new(is_standalone);
        // GTK sets top to null when the window is destroyed, so close does not touch a window that
        // is gone. The object must stay in place, as the handler keeps the address of top.
        g_signal_connect(top, "destroy", G_CALLBACK(gtk_widget_destroyed), &top);
        window = clv_quick_scan_top_get_quick_scan_win(top);
        kvn_scanner_cfg simulated;
        simulated.host = scanner.address();
        clv_quick_scan_set_scanner(window, simulated);
        clv_quick_scan_set_capture_path(window, folder / "tmp");
        gtk_widget_show(top);
        clv_quick_scan_setup(window);
    }
    void close() const
    {
        if (top)
            clv_quick_scan_exit(window, false);
    }

    const std::string pictures = folder / "pictures";
    const scanner_sim scanner;
    GtkWidget *top = nullptr, *window = nullptr;
};
