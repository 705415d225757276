#include "finalize/finalize_misc.h"

#include "config/kvn_cfg.h"
#include "finalize/finalize_err.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "job/convert_image_vars.h"
#include "naming/name_image_info.h"
#include "naming/name_sym_cfg.h"
#include "scan/usr_msg.h"

#include <utility>

namespace
{

int report(clv_log *log, int error, const std::string &what)
{
    LogPrint(LOG_TIME, "finalize_misc: ERROR(%d): %s\n", error, what.c_str());
    if (log)
        clv_log_print(*log, "ERROR(%d): %s\n", error, what.c_str());
    return error;
}

// Empty: there is no script or no page.
std::string custom_info_file(const name_script *script, const char *image)
{
    const name_sym *directory = script ? name_symtab_get(script->symtab, "capture_path_tmp") : nullptr;
    return directory && image && *image
               ? gen_path({directory->text, "info", std::string(image) + ".custom-info"})
               : "";
}

} // namespace

int finalize_misc_read_info_and_index_file(name_script *script, const char *job_id, const char *image,
                                           clv_log *log)
{
    if (!script || !image || name_get_image_info(*script, image, job_id) != 0)
        return report(log, FINALIZE_ERR_INFO_FILE, "Unable to read info file");
    script->image_src = image;
    name_page_indexe_read_result(*script, image); // not every page has some
    const std::string &capture = script->capture_path;
    const std::pair<const char *, std::string> texts[] = {
        {"file_id", image},
        {"preview_src", gen_path({capture, "previews", image})},
        {"thumbnail_src", gen_path({capture, "thumbnails", image})},
        {"usr_msg_history", clv_usr_msg_read_history(capture, image).value_or("no-img-msg-available")},
        {"xml_usr_msg_history", clv_usr_msg_read_history_xml(capture, image)},
    };
    for (const auto &[name, text] : texts)
        name_symtab_add_put_val(script->symtab, name, text);
    return 0;
}

int finalize_misc_read_custom_info(name_script *script, const char *image, clv_log *log)
{
    const std::string path = custom_info_file(script, image);
    if (path.empty())
        return FINALIZE_ERR_INFO_FILE;
    if (!clv_exists(path.c_str())) // asked for every page, and written by few formats
        return 1;
    return name_get_vars(*script, path, "") == 0 ? 0 : report(log, 1, "read custom info file >" + path + '<');
}

int finalize_misc_read_custom_info_with_prefix(name_script *script, const char *image, const char *prefix,
                                               clv_log *log)
{
    const std::string path = custom_info_file(script, image);
    if (path.empty())
        return FINALIZE_ERR_INFO_FILE;
    auto cfg = kvn_cfg_read(path.c_str());
    if (!cfg)
        return report(log, 1, "read custom info file >" + path + '<');
    std::vector<name_cfg_var> variables;
    for (const convert_image_var &var : convert_image_get_var_list())
        variables.push_back({var.name, var.type == CONVERT_IMAGE_INTEGER ? NAME_INT : NAME_STRING});
    kvn_cfg_var_list_to_symtab(*cfg, nullptr, *script, prefix, "shipyard", variables);
    return 0;
}
