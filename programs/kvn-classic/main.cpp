/*
 * Starts the classic program, runs its window and cleans up behind it. The options are read first,
 * so that help needs neither a display nor a look for a running instance. The environment has to
 * be read before the folders are made, and these have to be there before the log is opened in one
 * of them. Drx and the environment are released once the window is done.
 */
#include "classic_options.h"
#include "classic_window.h"

#include "commands/app_running.h"
#include "config/global_prop.h"
#include "config/kvn_version.h"
#include "dialog/clv_ask.h"
#include "dialog/kvn_gtk.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "scanner/drx_req.h"
#include "start/kvn_start.h"
#include "users/modes.h"

// The classic scanning program: one window, a job, and pages as numbered files.

namespace
{

void make_home()
{
    for (const char *name : {"KVN_HOME", "KVN_LOG_PATH", "KVN_PATH_CFG", "KVN_PATH_IMAGE", "KVN_PATH_TRACE"})
        cre_dir(nullptr, kvn_read_env_var(name, true).c_str());
    cre_dir(nullptr, gen_path({kvn_env_get("KVN_HOME"), "jobs"}).c_str());
}

void open_log()
{
    const std::string file = kvn_read_env_var("KVN_LOG_FILE", true);
    LogOpen(gen_path({kvn_env_get("KVN_LOG_PATH"), file}).c_str(), LOG_ROTATE, KVN_VERSION);
    kvn_env_log();
}

} // namespace

int main(int argc, char **argv)
{
    if (classic_options_read(argc, argv).help) {
        fputs(CLASSIC_USAGE, stdout);
        return 0;
    }
    if (app_running("KVNClassic", true))
        return 0;
    modes_enable_user_management(false);
    global_prop.user_icon_set = "classic";
    if (!kvn_gtk_init(&argc, &argv)) {
        fputs("kvn-classic needs a display\n", stderr);
        return 1;
    }
    kvn_read_env_classic();
    make_home();
    open_log();
    kvn_env_cfg_open("CLASSIC_CFG_FILE");
    // The look is optional, and parsed before the window is made so that its widgets get it.
    if (const std::string look = gen_path({kvn_env_get("KVN_HOME"), "gtkrc"}); clv_exists(look.c_str()))
        gtk_rc_parse(look.c_str());
    drx_init((std::string("Korvane (Calvora)/") + KVN_VERSION).c_str());

    const classic_options options = classic_options_read(argc, argv); // without those of GTK
    // With no missing file the question is skipped. A no passes over the window but still reaches
    // the clean-up below.
    if (options.missing_file.empty() ||
        clv_yes_no(nullptr,
                   lang_get_string("window_scan", "Can't open pss.drx-kvn, continue in Standalone mode ?"),
                   {.return_means_yes = true}))
        window_scan(options);
    drx_de_init();
    kvn_env_free();
    return 0;
}
