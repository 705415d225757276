/*
 * Keeps the masks of a job as named texts, in one of two settings files. masks_of() pairs the file
 * with its labels, and each operation on stored masks goes through it; a type other than MASK_TOOL
 * counts as the main program's.
 */
#include "masks/mask_file.h"

#include "config/kvn_cfg_job_dir.h"
#include "config/named_texts.h"
#include "foundation/clv_str.h"

#include <algorithm>
#include <array>

namespace
{

constexpr char ON_SCREEN[] = "current";

named_texts masks_of(const char *job, int typ)
{
    return {tool_misc_save_restore_mask_gen_file(job, typ), typ == MASK_TOOL ? "ToolMask" : "KvnMask",
            "mask"};
}

bool is_given(const char *text) { return text && *text; }

} // namespace

bool tool_misc_mask_is_command(const std::string &name)
{
    return std::ranges::any_of(
        std::to_array({"__ASK__", "__TMP__", "__BROWSER__", "__REMOVE__", "__clear__", "__current__"}),
        [&](const char *command) { return clv_str_same(name, command); });
}

std::string tool_misc_save_restore_mask_gen_file(const char *job, int typ)
{
    return job ? kvn_cfg_gen_job_files_path(job, typ == MASK_TOOL ? "scan-tool-mask" : "kvn-mask") : "";
}

int tool_misc_save_mask(const char *job, const char *name, const char *mask, int typ)
{
    const named_texts masks = masks_of(job, typ);
    // "current" reports success without storing, but only if the job and the mask are there;
    // otherwise named_text_save() decides.
    if (is_given(name) && mask && !masks.path.empty() && clv_str_same(name, ON_SCREEN))
        return 0;
    return named_text_save(masks, name, mask);
}

int tool_misc_remove_mask(const char *job, const char *name, int typ)
{
    return named_text_remove(masks_of(job, typ), name);
}

std::optional<std::string> tool_misc_load_mask(const char *job, const char *name, int typ)
{
    // A null name and "current" give nothing before the file is consulted, since "current" is
    // never stored.
    return !name || clv_str_same(name, ON_SCREEN) ? std::nullopt : named_text_load(masks_of(job, typ), name);
}

std::vector<std::string> tool_misc_mask_names(const char *job, int typ)
{
    return named_text_names(masks_of(job, typ));
}
