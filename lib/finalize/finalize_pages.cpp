#include "finalize/finalize_pages.h"

#include "config/kvn_cfg_job_dir.h"
#include "finalize/finalize_err.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "image/img_type.h"
#include "naming/name_image_info.h"
#include "naming/name_script.h"
#include "naming/name_sym_cfg.h"
#include "parameters/drx_par_str.h"
#include "scan/file_list.h"
#include "scan/img_msg.h"
#include "scan/usr_msg.h"

#include <algorithm>

namespace
{

// How the page stands in the list of this request. False: not at all.
bool select_page(img_list_entry &entry, int images)
{
    const bool marked = entry.mark & 1;
    switch (images) {
    case MARKED_IMAGES: entry.mark = 0; return marked;
    case MARKED_IMAGES_NORMAL:
        entry.mark = 0;
        if (!marked)
            entry.flags = PLACEHOLDER_PRESENT;
        return true;
    case WITHOUT_PLACEHOLDER: return !(entry.flags & PLACEHOLDER_PRESENT);
    default: return true;
    }
}

// The files of a virtually rescanned page hold more than the scanner would have written. These are the
// arguments for ImageMagick that make the file that was asked for.
struct recovery {
    std::string options, format, extension;
};

recovery recovery_of(const std::string &settings)
{
    auto setting = [&](const char *name, const char *otherwise) {
        return drx_par_str_get_par(settings.c_str(), name).value_or(otherwise);
    };
    const std::string compression = setting("tiff_compr", "none"), mode = setting("colormode", "truecolor"),
                      format = setting("fileformat", "");
    const bool is_tiff = format == "tiff" || format == "tf8", is_plain = is_tiff && compression == "none";
    const bool is_deep = setting("color_depth", "8") == "16" && (format == "pnm" || is_plain);

    std::string depth;
    const char *pnm = "ppm";
    if (mode == "grayscale") {
        pnm = "pgm";
        depth = is_deep ? "-colorspace gray -depth 16 " : "-colorspace gray -depth 8 ";
    } else if (mode == "lineart") {
        pnm = "pbm";
        depth = "-monochrome -depth 1 ";
    } else if (mode == "truecolor" && is_deep) {
        depth = "-depth 16 ";
    }

    if (is_tiff) {
        const std::string name = compression == "g4" ? "group4" : compression;
        const char *predictor = is_plain ? "" : "-define tiff:predictor=1 ";
        return {" -format tiff -compress " + name + ' ' + depth + predictor,
                format == "tf8" ? "tiff64" : "tif", "tif"};
    }
    if (format == "jpeg")
        return {"", "jpg", "jpg"};
    if (format == "pdf")
        return {"", "pdf", "pdf"};
    if (format == "png")
        return {(mode == "lineart" ? "-format png -monochrome " : "") + depth, "png", "png"};
    if (format == "bmp")
        return {"-format bmp -compress none " + depth, "bmp", "bmp"};
    return {depth, pnm, pnm};
}

} // namespace

finalize_pages finalize_select_pages(const std::string &capture_path, int images)
{
    finalize_pages pages;
    auto from = file_list_open(kvn_gen_file_list_path(capture_path.c_str()).c_str());
    if (!from)
        return pages;
    const file_list_head head = file_list_get_head(*from);
    auto list = file_list_create(gen_path({capture_path, FINALIZE_LIST}).c_str(), head.head_data_size,
                                 head.data_size);
    if (!list)
        return pages;
    file_list_begin(*list);
    auto list_head = img_list_record<img_list_head>(file_list_get_head_data(*from));
    list_head.flags |= FINALIZE_RUNNING;
    file_list_set_head_data(*list, img_list_data(list_head));
    const int walked = file_list_foreach(*from, 0, [&](int, const std::string &data) {
        auto entry = img_list_record<img_list_entry>(data);
        if (!select_page(entry, images))
            return 0;
        ++pages.entries;
        pages.present += (entry.flags & IMAGE_PRESENT) != 0;
        return file_list_append(*list, img_list_data(entry)) < 0 ? 1 : 0;
    });
    if (walked == 0 && file_list_commit(*list) != FILE_LIST_UNWRITTEN)
        pages.list = list;
    return pages;
}

void img_mng_set_scan_counter_vars(const img_list_head &head, name_script &script)
{
    for (const auto &[name, count] : IMG_LIST_COUNTERS)
        if (name_sym *sym = name_symtab_get(script.symtab, name))
            name_symtab_set(script.symtab, *sym, head.*count);
}

const char *finalize_image_folder(const finalize_page_place &place, const img_list_entry &entry)
{
    return entry.flags & SPECIAL_PRESENT && !place.ignore_special ? "special" : "images";
}

int finalize_set_page(name_script &script, const finalize_page_place &place, const img_list_entry &entry)
{
    const std::string image = img_list_text(entry.image), &capture = place.capture_path;
    img_msg_rem(capture, image); // those of the last finalize
    script.image_src = image;
    script.has_image_msg = false;
    script.image_msg_count = 0;
    if (name_get_image_info(script, image.c_str(), place.job_id.c_str()) != 0)
        return FINALIZE_ERR_INFO_FILE;
    name_page_indexe_read_result(script, image); // not every page has some

    auto set = [&](const char *name, const name_new_value &value) {
        name_symtab_add_put_val(script.symtab, name, value);
    };
    auto set_extension = [&](const char *name, const std::string &path) {
        if (int type = clv_read_img_format(path.c_str()); type > IMG_TYPE_NONE)
            set(name, clv_get_img_ext(type));
    };
    const std::string source = gen_path({capture, finalize_image_folder(place, entry), image});
    const std::string preview = gen_path({capture, "previews", image});
    set("file_id", image);
    set("image_src", source);
    set("preview_src", preview);
    set("thumbnail_src", gen_path({capture, "thumbnails", image}));
    set("info_src", gen_path({capture, "info", image}));
    set("custom_info_src", gen_path({place.work_dir, "info", image}) + ".custom-info");
    set("__vr_tmp_path__", gen_path({place.work_dir, "recover", image}));
    set_extension("image_ext", source);
    set_extension("preview_ext", preview);
    set("usr_msg_history", clv_usr_msg_read_history(capture, image).value_or("no-img-msg-available"));
    set("xml_usr_msg_history", clv_usr_msg_read_history_xml(capture, image));

    const bool is_rescanned = entry.flags & (VIRTUAL_RESCAN_PRESENT | MASKED_IMAGE_PRESENT);
    set("__vr_recover__", is_rescanned);
    if (is_rescanned) {
        const name_sym *settings = name_symtab_get(script.symtab, "settings");
        const recovery how = recovery_of(settings ? settings->text : "");
        set("__vr_recover_options__", how.options);
        set("magick_format", how.format);
        set("__vr_org_ext__", how.extension);
        set("image_ext", how.extension);
    }
    return 0;
}
