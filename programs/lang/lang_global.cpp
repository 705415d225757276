/*
 * Fills LANG_GLOBAL with the folders of this run and opens the log where there is a home folder.
 */
#include "lang_global.h"

#include "config/kvn_home.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "platform/data_path.h"

void lang_global_init()
{
    const std::string home = kvn_get_home();
    // Replaces the whole struct, so mode and posnr fall back to their defaults: whoever sets them
    // must do so after this call.
    LANG_GLOBAL = {.system_dst_dir = data_path("languages"),
                   .custom_dst_dir = home + "/share/languages",
                   .unsaved_dir = home + "/lang-unsaved",
                   .doc_dir = data_path("doc")};
    // Where the sources are built, nobody needs a home for the texts to be collected.
    if (clv_is_dir(home.c_str()) && cre_dir(nullptr, (home + "/log").c_str()) == CRE_DIR_OK)
        LogOpen((home + "/log/lang.log").c_str(), LOG_ROTATE, "CLV Language editor");
    LogPrint(LOG_TIME, "system_dst_dir >%s<\ncustom_dst_dir >%s<\n", LANG_GLOBAL.system_dst_dir.c_str(),
             LANG_GLOBAL.custom_dst_dir.c_str());
}
