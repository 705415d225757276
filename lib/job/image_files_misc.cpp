/*
 * Builds pieces of job script as text, and finds the paths and free names of image-format files.
 * The script templates hold a placeholder, <P> or %s, for the format's prefix, and one helper does
 * the replacing. The search for a new prefix asks the same path function that callers use. No
 * state is kept between calls.
 */
#include "job/image_files_misc.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "job/image_files.h"

namespace
{

// This script prints a command line in its turn, so quotes inside an argument are escaped twice.
// Its %s are for the script's own fprintf, which is why the prefix is marked <P> here:
// image_files_fill would replace them too.
constexpr char RECOVER[] =
    R"(  if(__vr_recover__) {)"
    "\n"
    R"(    fprintf(__var_finalize_cmd_fp__, "call unicode 0 0 \"%s-2\" \"\\\"%s\\\" \\\"%s\\\" )"
    R"(%s \\\"%s:%s-2\\\"\"\n", __vr_tmp_path__, image_magick_exe, <P>_src, )"
    R"(__vr_recover_options__, magick_format, __vr_tmp_path__);)"
    "\n"
    R"(    fprintf(__var_finalize_cmd_fp__, "  call unicode 0 0 \"%s\" \"kvn-copy -create-dir )"
    R"(-xmp-file \\\"%s\\\" \\\"%s-2\\\" \\\"%s\\\"\"\n", <P>_full_path, meta_data_file, )"
    R"(__vr_tmp_path__, <P>_full_path);)"
    "\n"
    R"(  })"
    "\n"
    R"(  else {)"
    "\n"
    R"(    fprintf(__var_finalize_cmd_fp__, "  call unicode 0 0 \"%s\" \"kvn-copy -create-dir )"
    R"(-xmp-file \\\"%s\\\" -tag-file \\\"%s\\\" -info-file \\\"%s\\\" \\\"%s\\\" \\\"%s\\\"\"\n", )"
    R"(<P>_full_path, meta_data_file, tag_data_file, info_src, <P>_src, <P>_full_path);)"
    "\n"
    R"(  })"
    "\n";

// WHAT must not be empty, or the loop would not end. The search goes on behind each match, so BY
// may itself contain WHAT.
std::string replace_all(std::string_view text, std::string_view what, std::string_view by)
{
    std::string out;
    for (size_t at; (at = text.find(what)) != text.npos; text.remove_prefix(at + what.size()))
        out.append(text.substr(0, at)).append(by);
    return out.append(text);
}

} // namespace

std::string create_custom_format_file(const std::string &job_path, const std::string &custom_formats_path,
                                      const std::string &file, int location)
{
    switch (location) {
    case FORMAT_CUSTOM: return gen_path({custom_formats_path, file});
    case FORMAT_JOB: return gen_path({job_path, "image-formats", file});
    default: return "";
    }
}

std::string clv_custom_format_new_prefix(const std::string &job_path, const std::string &custom_formats_path)
{
    for (int number = 1; number <= 99; ++number) {
        const std::string prefix = clv_strdup_printf("shipyard_%02d", number);
        auto is_free = [&](int location) {
            return !clv_exists(
                create_custom_format_file(job_path, custom_formats_path, prefix + ".image-format", location)
                    .c_str());
        };
        // With shipyard_01 in the job and shipyard_02 among the custom formats, the result is
        // shipyard_03. Nothing is reserved: the name is free until a file is written.
        if (is_free(FORMAT_JOB) && is_free(FORMAT_CUSTOM))
            return prefix;
    }
    return "";
}

// For a preview, two literals take the place of two arguments, so six %s still meet six values.
// The searched text must match RECOVER exactly, or nothing is replaced.
std::string image_files_misc_get_revover_entry(const std::string &prefix)
{
    // A preview has shades, also where the page is black and white.
    const std::string text =
        prefix == "preview" ? replace_all(RECOVER, "__vr_recover_options__, magick_format", R"("", "jpg")")
                            : RECOVER;
    return replace_all(text, "<P>", prefix);
}

std::string image_files_fill(std::string_view text, std::string_view prefix)
{
    return replace_all(text, "%s", prefix);
}
