#include "previous_templates.h"

#include "config/kvn_env.h"
#include "foundation/clv_dir.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_sym_file.h"
#include "foundation/log.h"

void import_previous_templates(bool again)
{
    constexpr char DONE[] = "COPY_JOB_TEMPLATES2";
    if (!again && kvn_env_get(DONE) == "NO")
        return;
    const kvn_env &env = KVN_ENV;
    for (const std::string &home : {env.home_560, env.home_510, env.home_500}) {
        if (home.empty() || !clv_is_dir(gen_path({home, "job-templates"}).c_str()))
            continue;
        int failures = 0;
        for (const char *folder : {"job-templates", "custom/image-formats", "templates/settings-files"})
            if (const std::string from = gen_path({home, folder}); clv_is_dir(from.c_str()))
                failures +=
                    cre_dir(env.home.c_str(), folder) != CRE_DIR_OK ||
                    copy_dir(from.c_str(), gen_path({env.home, folder}).c_str(), CLV_COPY_KEEP_EXISTING);
        LogPrint(LOG_TIME, "import_previous_templates: >%s<, %d failures\n", home.c_str(), failures);
        if (failures) // the next start tries again
            return;
        kvn_env_set(SYM_STRING, DONE, "NO");
        kvn_write_env();
        return;
    }
}
