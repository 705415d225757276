/*
 * Finds icons by name in a fixed table and reads their pictures from disk on first use. A lookup
 * tries the user's icon set, then a ready PNG, then the built-in SVG, and keeps the first picture
 * that loads in a slot beside the row. Widgets made from an icon share that one picture. The table
 * can also be walked row by row, with a single position for the whole program. The window logos
 * are read apart from it, once, with the same reader.
 */
#include "dialog/icon.h"

#include "config/global_prop.h"
#include "config/kvn_env.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"
#include "platform/data_path.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <iterator>
#include <vector>

namespace
{

// A row's index is also its slot in `pictures`. Two names may share a file and still differ in
// size: "info" and "dlg_info" both use ICON_Information, but each has its own slot, and the second
// is read at double size. The first row has to be a listed one, since icon_first returns it
// without looking at `listed`.
constexpr icon_row icons[] = {
    {"switch-to-kvn", "ICON_switch_to_kvn", true},
    {"hotkey", "ICON_hotkey_edit", true},
    {"exit", "ICON_exit", true},
    {"stop", "ICON_abort_job", true},
    {"scan_stop", "ICON_scan_stop", true},
    {"delete_file", "ICON_delete", true},
    {"save_one_to_file", "ICON_scan", true},
    {"save_to_file", "ICON_batch_scan", true},
    {"rescan", "ICON_rescan", true},
    {"scanner_settings", "ICON_properties", true},
    {"tool", "ICON_job_dialog", true},
    {"create_job", "ICON_create_job", true},
    {"start", "ICON_wait_for_startbutton", false},
    {"color_auto", "ICON_colormode_auto", false},
    {"color", "ICON_colormode_truecolor", true},
    {"photo", "ICON_colormode_photo", true},
    {"indexed8", "ICON_colormode_indexed8", true},
    {"binary", "ICON_colormode_lineart", true},
    {"grayscale", "ICON_colormode_grayscale", true},
    {"crop_descew", "ICON_crop_descew", true},
    {"crop", "ICON_crop", true},
    {"insert_deleted_file", "ICON_insert_deleted_image", true},
    {"test", "ICON_test_icon", false},
    {"flat", "ICON_docmode_0", true},
    {"bookfold", "ICON_docmode_1", true},
    {"folder", "ICON_docmode_2", true},
    {"fixed_focus", "ICON_docmode_3", false},
    {"glass_plate", "ICON_docmode_4", true},
    {"auto_mode", "ICON_docmode_5", true},
    {"v_mode", "ICON_docmode_6", true},
    {"fit_to_height", "ICON_fit_to_height", true},
    {"fit_to_width", "ICON_fit_to_width", true},
    {"fit_to_window", "ICON_fit_to_screen", true},
    {"zoom121", "ICON_zoom_original_size", true},
    {"zoom_minus", "ICON_zoom_out", true},
    {"zoom_plus", "ICON_zoom_in", true},
    {"green_right", "ICON_green_right", false},
    {"ok", "ICON_ok", true},
    {"questionmark", "ICON_question_mark", true},
    {"rot90", "ICON_rotation_90", true},
    {"rot180", "ICON_rotation_180", false},
    {"rot270", "ICON_rotation_270", false},
    {"confirm", "ICON_confirm", true},
    {"rot90scanner", "ICON_rotation_90_scanner", true},
    {"rot180scanner", "ICON_rotation_180_scanner", true},
    {"rot270scanner", "ICON_rotation_270_scanner", true},
    {"splitting_auto", "ICON_splitting_auto", true},
    {"splitting_left", "ICON_splitting_left", true},
    {"splitting_multi", "ICON_splitting_multi", false},
    {"splitting_no", "ICON_splitting_off", true},
    {"splitting_right", "ICON_splitting_right", true},
    {"window_count", "ICON_window_count", true},
    {"dlg_error", "ICON_dialog_error", true},
    {"dlg_warning", "ICON_dialog_warning", true},
    {"dlg_question", "ICON_dialog_question", true},
    {"dlg_ask", "ICON_dialog_question", false},
    {"dlg_info", "ICON_Information", true},
    {"help", "ICON_Help", false},
    {"file_open", "ICON_browse", true},
    {"file_save", "ICON_storeleaf", true},
    {"file_save_as", "ICON_storeleaf_as", true},
    {"send_to_kvn", "ICON_send_to_kvn", true},
    {"clv_fragezeichen", "ICON_question_mark", false},
    {"bi-dir", "ICON_bidirectional", true},
    {"replace", "ICON_replace_mode", true},
    {"insert_file", "ICON_insert_mode", true},
    {"finalize", "ICON_finalize", true},
    {"dpi-mode", "ICON_dpi_mode", false},
    {"quickscan", "ICON_open_quickscan", true},
    {"info", "ICON_Information", true},
    {"double_view", "ICON_double_view", true},
    {"move_image", "ICON_move_image", true},
    {"tool_move", "ICON_tool_move", true},
    {"tool_destroy", "ICON_destroy", true},
    {"tool_destroy_all", "ICON_destroy_all", true},
    {"tool_vsplit", "ICON_tool_split_line_v", true},
    {"tool_hsplit", "ICON_tool_split_line_h", true},
    {"tool_entire_image", "ICON_tool_entire_image", true},
    {"tool_asplit", "ICON_tool_asplit", true},
    {"tool_ext_vsplit", "ICON_tool_ext_vsplit", true},
    {"tool_ext_hsplit", "ICON_tool_ext_hsplit", true},
    {"tool_rect", "ICON_tool_rectangle", true},
    {"tool_rectify", "ICON_tool_rectify", true},
    {"scan_tool", "ICON_open_scantool", true},
    {"single_rescan", "ICON_single_rescan", false},
    {"docoutput", "ICON_docoutput", false},
    {"edge", "ICON_edge", false},
    {"duplex", "ICON_duplex", true},
    {"scan-pause", "ICON_scan_pause", false},
    {"external-image-viewer", "ICON_view", true},
    {"job-select", "ICON_job_select", true},
    {"job-create-quick", "ICON_create_job_quick", true},
    {"job-create-template", "ICON_create_job_templ", true},
    {"fullscreen", "ICON_full_screen", true},
    {"undo-changes", "ICON_undo_changes", true},
    {"close", "ICON_close", true},
    {"magnifier", "ICON_magnifier", false},
    {"rot_degree", "ICON_rot_degree", false},
    {"rot_dialog", "ICON_rot_dialog", false},
    {"mirror_horizontal", "ICON_mirror_horizontal", false},
    {"mirror_vertical", "ICON_mirror_vertical", false},
    {"tool_fill", "ICON_tool_fill", false},
    {"tool_fill_border", "ICON_tool_fill_border", false},
    {"duplicate_image", "ICON_duplicate_image", false},
    {"restore_image", "ICON_restore_image", false},
    {"first", "ICON_first", true},
    {"back", "ICON_back", true},
    {"forward", "ICON_forward", true},
    {"last", "ICON_last", true},
    {"mark", "ICON_mark", true},
    {"next_marked", "ICON_next_marked", true},
    {"pages_one", "ICON_pages_one", true},
    {"pages_two", "ICON_pages_two", true},
    {"pages_four", "ICON_pages_four", true},
};

// Sized from the table, so a new row gets its slot by itself. The slots own their pictures, which
// are never released here; callers that want to keep one beyond a widget take their own reference.
GdkPixbuf *pictures[std::size(icons)]; // each read when it is first asked for
// There is only one, so a walk that begins inside another moves the outer one, too.
size_t cursor;                         // of icon_first and icon_next

GdkPixbuf *read_picture(const std::string &path, int width, int height)
{
    // A missing file is normal while the candidates are tried, so it goes unlogged; only a file
    // that is there and cannot be read gets a line in the log.
    if (!clv_exists(path.c_str()))
        return nullptr;
    GError *error = nullptr;
    // Keeps the proportions: a picture of 100 x 50 asked for at 24 x 24 comes out as 24 x 12.
    GdkPixbuf *picture = gdk_pixbuf_new_from_file_at_size(path.c_str(), width, height, &error);
    if (!picture) {
        LogPrint(LOG_TIME, "icon: %s: %s\n", path.c_str(), error->message);
        g_error_free(error);
    }
    return picture;
}

// The files that may hold an icon, the user's first. Reading the first SVG takes some 50 ms, so the sizes in
// use are there as PNG, too.
std::vector<std::string> picture_files(const std::string &name, int size)
{
    const std::string built_in = icon_dir_built_in();
    std::vector<std::string> files;
    std::error_code error;
    // With the error argument a folder that is missing gives false instead of an exception. Were
    // the built-in folder taken for a set of the user, its SVG would come before the faster PNG.
    if (!KVN_ENV.icon.active.empty() && !std::filesystem::equivalent(KVN_ENV.icon.active, built_in, error))
        files.push_back(icon_file(KVN_ENV.icon.active, name.c_str()));
    // For "ICON_exit" at size 24 this is pixmaps/24/ICON_exit.png. Where no PNG exists in that
    // size, the SVG in the next line serves.
    files.push_back(data_path("pixmaps/" + std::to_string(size) + "/" + name + ".png"));
    files.push_back(built_in + "/" + name + ".svg");
    return files;
}

} // namespace

GdkPixbuf *icon_get_pixbuf(const char *name)
{
    // The name must match exactly, in upper and lower case, too. A null name matches no row and so
    // ends in the null result below.
    const icon_row *icon = std::find_if(std::begin(icons), std::end(icons),
                                        [&](auto &row) { return name && !strcmp(row.name, name); });
    if (icon == std::end(icons))
        return nullptr;

    // A reference, so that the assignment in the loop below fills the slot itself. If no file can
    // be read the slot stays null, and the next call tries all of them again.
    GdkPixbuf *&picture = pictures[icon - icons];
    if (!picture) {
        // Beside the text of a message an icon stands alone, and larger than on a button.
        const int scale = strncmp(name, "dlg_", 4) == 0 ? 2 : 1;
        // With a configured size of 24 x 24, "exit" is read at 24 x 24 and "dlg_error" at 48 x 48.
        // Where width and height differ, the smaller one picks the PNG folder, since a square
        // picture cannot grow beyond it.
        const int width = global_prop.icon_width * scale, height = global_prop.icon_height * scale;
        for (const std::string &file : picture_files(icon->file_base, std::min(width, height)))
            if ((picture = read_picture(file, width, height)))
                break;
    }
    return picture;
}

GtkWidget *icon_get(const char *name)
{
    GdkPixbuf *picture = icon_get_pixbuf(name);
    // A null or empty name is a way to ask for no icon, and leaves no warning.
    if (!picture && name && *name)
        LogPrint(LOG_TIME, "icon_get: WARNING icon >%s< not found\n", name);
    // The image takes its own reference to the picture, so destroying the widget leaves the slot
    // intact.
    return picture ? gtk_image_new_from_pixbuf(picture) : nullptr;
}

const icon_row *icon_first()
{
    // A walk has to start here, or icon_next goes on from wherever the last one stopped.
    cursor = 0;
    return icons;
}

const icon_row *icon_next(bool listed)
{
    // The first test keeps the cursor at the table's size once it is there, so further calls go on
    // returning null. With `listed` set, the step after "create_job" passes over "start" and
    // "color_auto" and returns "color".
    while (cursor < std::size(icons) && ++cursor < std::size(icons))
        if (!listed || icons[cursor].listed)
            return &icons[cursor];
    return nullptr;
}

void icon_list(FILE *out)
{
    // Takes in the unlisted rows as well, and names a file once for each row that uses it:
    // ICON_Information comes twice.
    for (const icon_row &icon : icons)
        fprintf(out, "ICON_FILE_LIST: >%s<\n", icon.file_base);
}

std::string icon_dir_built_in() { return data_path("icons/2023"); }

std::string icon_file(const std::string &directory, const char *file_base)
{
    // The SVG wins where a set holds both, since it can be drawn sharply at any size.
    for (const char *ending : {".svg", ".png"})
        if (const std::string file = directory + "/" + file_base + ending; clv_exists(file.c_str()))
            return file;
    return "";
}

GList *kvn_get_logo_list()
{
    // Built on the first call and kept, so all callers get the same list and must not free it. A
    // size whose file is missing or unreadable is left out; if none can be read the list is null,
    // and stays so.
    static GList *const logos = [] {
        GList *list = nullptr;
        for (const int size : {16, 24, 32, 48, 64, 128})
            if (GdkPixbuf *logo =
                    read_picture(data_path("pixmaps/" + std::to_string(size) + "/logo.png"), size, size))
                list = g_list_append(list, logo);
        return list;
    }();
    return logos;
}
