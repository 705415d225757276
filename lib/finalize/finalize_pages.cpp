/*
 * Copies a job's page list for one request, finds pages with drawings that are not in the picture
 * yet, and sets the naming script's variables for a page. select_page() holds the rule for which
 * entries a request covers; copying, counting and the search for drawings go through it.
 * finalize_pages_changed() later compares the copy with the job's own list, to which others may
 * have written meanwhile. finalize_set_page() also finds out, through recovery_of(), how a
 * corrected page gets back the format it came in.
 */
#include "finalize/finalize_pages.h"

#include "config/kvn_cfg_job_dir.h"
#include "finalize/finalize_err.h"
#include "finalize/finalize_misc.h"
#include "foundation/clv_lock.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/name_table.h"
#include "image/img_type.h"
#include "image/tiff_rows.h"
#include "imgmng/img_page.h"
#include "naming/name_image_info.h"
#include "naming/name_script.h"
#include "naming/name_sym_cfg.h"
#include "parameters/drx_par_str.h"
#include "scan/file_list.h"
#include "scan/file_list_files.h"
#include "scan/img_msg.h"

#include <algorithm>
#include <optional>
#include <set>
#include <tuple>

namespace
{

// How the page stands in the list of this request. False: not at all.
bool select_page(img_list_entry &entry, int images)
{
    // Read before the mark is cleared. With only page 2 of 3 marked, MARKED_IMAGES keeps one
    // entry, while MARKED_IMAGES_NORMAL keeps three, 1 and 3 as placeholders, so that page 2 stays
    // second. The entry is changed in place, so callers must look at its flags after this call.
    const bool marked = entry.mark & 1;
    switch (images) {
    case MARKED_IMAGES: entry.mark = 0; return marked;
    case MARKED_IMAGES_NORMAL:
        entry.mark = 0;
        // The assignment drops the other flags as well, so such a page no longer counts as one
        // that has an image.
        if (!marked)
            entry.flags = PLACEHOLDER_PRESENT;
        return true;
    case WITHOUT_PLACEHOLDER: return !(entry.flags & PLACEHOLDER_PRESENT);
    default: return true;
    }
}

// Corrections leave a page as a BigTIFF file without compression, which is exact but large. These are the
// arguments for ImageMagick that make the kind of file again that the page came as.
struct recovery {
    std::string options, format, extension;
};

// Scanners and imports have different names for a format.
constexpr name_text SAME_FORMATS[] = {
    {"jpg", "jpeg"}, {"tif", "tiff"}, {"pbm", "pnm"}, {"pgm", "pnm"}, {"ppm", "pnm"},
};

// For the "-compress" of a TIFF page. Fax data is black and white, JPEG data is not.
std::string compression_of(const std::string &setting, bool is_bilevel)
{
    // Neither suits both kinds of data, so the page decides: "g4" on a colour page gives "jpeg",
    // and "jpeg" on a black and white one gives "group4".
    if (setting == "g4" || setting == "jpeg")
        return is_bilevel ? "group4" : "jpeg";
    return setting == "deflate" ? "zip" : setting == "lzw" ? "lzw" : "none"; // nothing else: it is a command
}

// As the page was scanned; without scan settings, as it is now.
struct page_colours {
    bool is_bilevel, is_grey, has_palette;
};

page_colours colours_of(const std::string &mode, const tiff_layout &now, const std::string &format)
{
    // A mode of grey or true colour overrules the file. Without a mode, one sample of 8 bits is
    // grey, and 1 bit is black and white; with "grayscale", even a 1-bit file does not count as
    // black and white.
    const bool is_set = mode == "grayscale" || mode == "truecolor";
    const bool is_grey = mode == "grayscale" || (mode != "truecolor" && now.samples == 1);
    // Grey BMP files have a palette, too.
    return {mode == "lineart" || (!is_set && now.bits == 1), is_grey,
            mode == "indexed8" || (format == "bmp" && is_grey)};
}

// Each piece ends in a space so that callers can append more: grey in 16 bits without a palette
// gives "-colorspace gray -depth 16 ".
std::string pixel_options(const page_colours &colours, bool is_deep)
{
    if (colours.is_bilevel)
        return "-monochrome -depth 1 ";
    return std::string(colours.is_grey ? "-colorspace gray " : "") +
           (colours.has_palette ? "+dither -type Palette "
                                : "") + // corrections may leave more colours than one holds
           (is_deep ? "-depth 16 " : "-depth 8 ");
}

// None: the page leaves as it is. `info_format` serves pages without scan settings.
std::optional<recovery> recovery_of(const std::string &picture, int type, const std::string &settings,
                                    const std::string &info_format)
{
    // Only an uncompressed BigTIFF file counts as corrected. Anything else, or a file that cannot
    // be opened, is left as it is.
    const clv_tiff tiff = type == IMG_TYPE_TIFF64 ? clv_TIFFOpen(picture.c_str(), "r") : nullptr;
    const tiff_layout layout = tiff ? tiff_read_layout(tiff.get()) : tiff_layout();
    if (!tiff || layout.compression != COMPRESSION_NONE)
        return {};
    const auto setting = [&](const char *name, const std::string &otherwise) {
        return drx_par_str_get_par(settings.c_str(), name).value_or(otherwise);
    };
    const std::string name = setting("fileformat", info_format);
    const std::string format = trans_str_str(SAME_FORMATS, name.c_str(), name.c_str());
    const page_colours colours = colours_of(setting("colormode", ""), layout, format);

    if (format == "tiff" || format == "tf8") {
        const std::string compression = compression_of(setting("tiff_compr", "none"), colours.is_bilevel);
        // The page already is a BigTIFF file without compression, so there is nothing to make
        // again.
        if (format == "tf8" && compression == "none")
            return {};
        // For "tiff" with "lzw", true colour and 8 bits, the options become "-format tiff
        // -compress lzw -depth 8 -define tiff:predictor=1". With "jpeg", a page of 16 bits is
        // brought down to 8.
        const bool has_predictor = compression == "lzw" || compression == "zip";
        return recovery{" -format tiff -compress " + compression + ' ' +
                            pixel_options(colours, layout.bits == 16 && compression != "jpeg") +
                            (has_predictor ? "-define tiff:predictor=1 " : ""),
                        format == "tf8" ? "tiff64" : "tif", "tif"};
    }
    const std::string pixels = pixel_options(colours, layout.bits == 16);
    if (format == "jpeg")
        return recovery{"", "jpg", "jpg"};
    if (format == "pdf")
        return recovery{"", "pdf", "pdf"};
    if (format == "png")
        return recovery{"-format png " + pixels + (colours.has_palette ? "-define png:format=png8 " : ""),
                        "png", "png"};
    if (format == "bmp")
        return recovery{"-format bmp -compress none " + pixels, "bmp", "bmp"};
    if (format != "pnm")
        return {};
    // Black and white is asked first, since a 1-bit page of one sample may count as grey, too.
    const char *const pnm = colours.is_bilevel ? "pbm" : colours.is_grey ? "pgm" : "ppm";
    return recovery{pixels, pnm, pnm};
}

// `pages`: those of the job, or some of them.
finalize_drawn drawn_among(file_list &pages, const img_store &job, int images, const std::stop_token &stop)
{
    finalize_drawn drawn;
    int position = 0;
    file_list_foreach(pages, 0, [&](int slot, const std::string &data) {
        auto entry = img_list_record<img_list_entry>(data);
        // Counted before the entry is judged, so a position is the place in the whole list, from
        // 1, even behind entries that are left out.
        ++position;
        if (!select_page(entry, images) || entry.flags & PLACEHOLDER_PRESENT)
            return int(stop.stop_requested());
        const auto drawing = img_page_get_mask(job, slot, entry);
        // A drawing that cannot be loaded is taken for one that changes the picture: its page is
        // in positions as well as in unknown.
        if (!drawing || img_page_mask_changes(*drawing)) {
            drawn.slots.push_back(slot);
            drawn.positions.push_back(position);
            if (!drawing)
                drawn.unknown.push_back(position);
        }
        return int(stop.stop_requested());
    });
    return drawn;
}

} // namespace

// The list is handed out only after each selected entry was appended and the commit did not fail.
// Otherwise it stays null although the counts may be above zero, so callers must test the list and
// not the counts.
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
    list_head.trans_count = img_page_changes(capture_path, list_head); // until now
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

bool finalize_has_pages(const std::string &capture_path, int images)
{
    const auto list = file_list_open(kvn_gen_file_list_path(capture_path.c_str()).c_str());
    bool has_one = !list;
    if (list)
        file_list_foreach(*list, 0, [&](int, const std::string &data) {
            auto entry = img_list_record<img_list_entry>(data);
            // select_page() has to come first: for MARKED_IMAGES_NORMAL it turns an unmarked page
            // into a placeholder, which must not count here.
            has_one = has_one || (select_page(entry, images) && !(entry.flags & PLACEHOLDER_PRESENT));
            return 0;
        });
    return has_one;
}

finalize_drawn finalize_drawn_pages(const std::string &capture_path, int images, const std::stop_token &stop)
{
    const auto list = file_list_open(kvn_gen_file_list_path(capture_path.c_str()).c_str());
    return list ? drawn_among(*list, img_store(capture_path, "", list), images, stop) : finalize_drawn();
}

bool finalize_pages_changed(file_list &pages, const std::string &capture_path, int without_drawing,
                            const finalize_control &control)
{
    const std::string path = kvn_gen_file_list_path(capture_path.c_str());
    clv_lock lock; // new files are there before the list tells of them
    file_list_hold(path, lock, control.stop);
    const auto now = file_list_open(path.c_str());
    if (!now) // the job has been deleted
        return false;
    const auto picture_of = [](const img_list_entry &entry) {
        return std::tuple(img_list_text(entry.image), entry.brought_by, entry.version);
    };
    // Looked up by picture and not by place, so a page that only moved within the list still
    // matches. One whose version went from 1 to 2 under the same name does not.
    std::set<decltype(picture_of({}))> pictures;
    file_list_foreach(*now, 0, [&](int, const std::string &data) {
        pictures.insert(picture_of(img_list_record<img_list_entry>(data)));
        return 0;
    });
    int position = 0, changed = 0;
    file_list_foreach(pages, 0, [&](int, const std::string &data) {
        const auto entry = img_list_record<img_list_entry>(data);
        ++position;
        if (entry.flags & IMAGE_PRESENT && !pictures.contains(picture_of(entry)))
            changed = position;
        return changed;
    });
    // The pictures have been compared. Loading the drawings under the lock would keep others from
    // the job for longer.
    lock.release();
    const char *why = lang_get_string("finalize", "it was deleted or replaced meanwhile");
    if (!changed) {
        // These pages were selected when the list was made, hence ALL_IMAGES. With without_drawing
        // 2 and drawings on pages 3, 5 and 9 there is one more than known, and positions[2], page
        // 9, is named; with 3 and 5 alone nothing has changed.
        const finalize_drawn drawn = drawn_among(pages, img_store(capture_path, "", now), ALL_IMAGES, {});
        const auto known = static_cast<size_t>(without_drawing);
        changed = drawn.positions.size() > known ? drawn.positions[known] : 0;
        why = lang_get_string("finalize", "something was drawn on it meanwhile");
    }
    if (changed && control.explain)
        control.explain(finalize_at_page(changed, why));
    return changed != 0;
}

const char *finalize_image_folder(const finalize_page_place &place, const img_list_entry &entry)
{
    return entry.flags & SPECIAL_PRESENT && !place.ignore_special ? "special" : "images";
}

int finalize_set_page(name_script &script, const finalize_page_place &place, const img_list_entry &entry)
{
    const std::string image = img_list_text(entry.image), &capture = place.capture_path;
    img_msg_rem(capture, image); // those of the last finalize
    // The same script may be passed for page after page; without this, the message state of the
    // one before would stay.
    script.has_image_msg = false;
    script.image_msg_count = 0;
    if (int error =
            finalize_misc_read_info_and_index_file(&script, place.job_id.c_str(), image.c_str(), nullptr))
        return error;

    auto set = [&](const char *name, const name_new_value &value) {
        name_symtab_add_put_val(script.symtab, name, value);
    };
    // For a file of no known type nothing is set, and the variable keeps what it had.
    auto set_extension = [&](const char *name, int type) {
        if (type > IMG_TYPE_NONE)
            set(name, clv_get_img_ext(type));
    };
    const std::string source = gen_path({capture, finalize_image_folder(place, entry), image});
    set("image_src", source);
    set("custom_info_src", gen_path({place.work_dir, "info", image}) + ".custom-info");
    set("__vr_tmp_path__", gen_path({place.work_dir, "recover", image}));
    const int type = clv_read_img_format(source.c_str());
    set_extension("image_ext", type);
    set_extension("preview_ext", clv_read_img_format(gen_path({capture, "previews", image}).c_str()));

    const name_sym *settings = name_symtab_get(script.symtab, "settings"),
                   *format = name_symtab_get(script.symtab, "fileformat");
    const auto how = recovery_of(source, type, settings ? settings->text : "", format ? format->text : "");
    set("__vr_recover__", how.has_value());
    // Replaces the extensions set above, which came from the stored files: a page scanned as JPEG
    // that is a BigTIFF file now gets "jpg", because that is what it will be once it is recovered.
    if (how) {
        set("__vr_recover_options__", how->options);
        set("magick_format", how->format);
        set("__vr_org_ext__", how->extension);
        set("image_ext", how->extension);
        set("preview_ext", how->extension); // it goes the same way
    }
    return 0;
}
