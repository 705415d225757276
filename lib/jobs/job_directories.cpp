#include "jobs/job_directories.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "foundation/lang.h"

GtkWidget *job_capture_combo_new()
{
    GtkWidget *const combo =
        clv_path_combo_new({.label = lang_get_string("job", "Capture directory top"),
                            .tooltip = lang_get_string("job", "Select capture directory"),
                            .browser_title = lang_get_string("job", "Select capture directory"),
                            .file = "capture-path-list",
                            .cfg_id = "KvnProperties.CapturePath",
                            .env_id = "KVN_PATH_IMAGE",
                            .def_id = "DEFAULT_IMAGE_PATH"});
    if (global_prop.portable) // that has its own
        clv_path_combo_show_path(combo, kvn_env_get_global_capture_path());
    return combo;
}

GtkWidget *job_finalize_combo_new()
{
    return clv_path_combo_new(
        {.label = lang_get_string("job", "Finalize path"),
         .tooltip = lang_get_string("job", "Select finalize path. (Variable: finalize_path)"),
         .browser_title = lang_get_string("job", "Browse Finalize path"),
         .file = "image-path-list",
         .cfg_id = "KvnProperties.FinalizePath",
         .env_id = "KVN_PATH_FINALIZED_IMAGES",
         .def_id = "DEFAULT_FINALIZED_IMAGES_PATH"});
}
