/*
 * Makes virtual_rescan requests out of what the tools hold, so that drawings get into the picture
 * or follow a page that is turned. For an open view the caller passes its tools and gets the
 * request back. page_drawing_apply has no view: it opens the job itself, lets rescan_of rebuild
 * the tools of each slot from the stored mask, and carries out the requests one by one.
 * page_drawing_undo goes the other way and works out the drawing that belongs on the page once its
 * last change is gone.
 */
#include "pages/page_drawing.h"

#include "config/kvn_cfg.h"
#include "finalize/finalize_err.h"
#include "foundation/lang.h"
#include "image/clv_img_load.h"
#include "imgmng/img_names.h"
#include "imgmng/img_page.h"
#include "imgmng/img_position.h"
#include "job/page_picture.h"
#include "view/clv_draw.h"

namespace
{

// As a window has it: the tools that lie on the page, and the picture that some search for papers.
virtual_rescan rescan_of(const img_store &job, int slot, const std::shared_ptr<drx_par> &settings)
{
    // One copy of the entry gives the id, the mask and the version, so that the request names the
    // same state of the page from which its drawing was taken.
    const img_list_entry entry = job.entry(slot);
    const std::string id = img_page_id(slot, entry), image = job.paths.file(IMAGE_FILE, id);
    const clv_img_header header = page_picture_header(image, job.paths.file(INFO_FILE, id));
    const view_size size = {header.width, header.height};
    tool_root tools;
    tool_root_set_drx_par(tools, settings);
    tool_root_set_space(tools, {.full = size, .shown = size, .dpi = header.x_dpi}, true);
    tools.has_picture = size.width > 0;
    // The picture is loaded at the first call and only its small copy is kept. If loading fails,
    // the next call tries again. `image` is held by reference, so the tools must not outlive this
    // function.
    tools.picture = [&image, small = std::shared_ptr<clv_img>()]() mutable {
        if (!small)
            if (const auto whole = view_picture_new(clv_load_image(image.c_str()).image))
                small = view_picture_small(*whole, DRAW_DETAILS);
        return small;
    };
    tool_set_save_str(tools, img_page_get_mask(job, slot, entry).value_or("").c_str(), true);
    virtual_rescan rescan = page_drawing_rescan(tools, slot);
    rescan.brought_by = entry.brought_by;
    rescan.version = entry.version;
    return rescan;
}

} // namespace

virtual_rescan page_drawing_rescan(const tool_root &tools, int slot)
{
    virtual_rescan rescan{.slot = slot};
    const auto add = [&tools](drx_scan_par &to, unsigned flags) {
        for (const std::string &text : tool_gen_parlist(tools, {.flags = flags}))
            drx_scan_par_add_par_str(to, text.c_str(), 0);
    };
    add(rescan.list, TOOL_PARLIST_FLAG_LIST);
    add(rescan.image, TOOL_PARLIST_FLAG_SCRIPT | TOOL_PARLIST_FLAG_IMAGE);
    return rescan;
}

virtual_rescan page_drawing_turn(tool_root &tools, int slot, const page_turn &turn)
{
    virtual_rescan rescan{.slot = slot};
    drx_scan_par_add_par_str(rescan.list, turn.parameters().c_str(), 0);
    const std::string drawn = tool_gen_page_str(tools);
    // The sizes before and after are known only when the rescan is made, so the request carries a
    // function with its own copies of the drawing and the turn.
    if (!drawn.empty())
        rescan.drawing = [drawn, turn](const img_raster &before, const img_raster &now) {
            return tool_turn_page_str(drawn, turn, {before.width, before.height}, {now.width, now.height});
        };
    return rescan;
}

std::optional<std::string> page_drawing_undo(tool_root &tools, const std::string &info_file,
                                             const std::string &before)
{
    // A turn is quarters plus 4 if mirrored: 5 is one quarter and a mirror. An info file that is
    // missing or has no such value counts as RESCAN_MOVES, for which there is no way back.
    const auto info = kvn_cfg_read(info_file.c_str());
    const int turn = info ? kvn_cfg_id_get_int(info->root, RESCAN_TURN, RESCAN_MOVES) : RESCAN_MOVES,
              quarters = turn % 4, mirror = turn / 4;
    if (turn == RESCAN_MOVES)
        return {};
    const std::string drawn = tool_gen_page_str(tools);
    if (turn == 0) // what lay there was applied
        return before + drawn;
    // An odd number of quarters swaps the sides: 3000 x 2000 now was 2000 x 3000 then. One plain
    // quarter is undone by 270 degrees, a mirrored one by the same 90 and a mirror. `before` is
    // not needed here, since page_drawing_turn has carried the old drawing along.
    const view_size now = tools.space.full, then = quarters % 2 ? view_size{now.height, now.width} : now;
    // Who turns and mirrors a page twice has it as it was.
    return tool_turn_page_str(drawn, {.rotation = 90 * (mirror ? quarters : 4 - quarters), .mirror = mirror},
                              now, then);
}

std::string page_drawing_apply(const std::string &capture, const std::vector<int> &slots,
                               const std::shared_ptr<drx_par> &settings, const std::stop_token &stop,
                               const std::function<void(int percent)> &progress)
{
    const img_store_result opened = img_store_open(capture);
    if (!opened.store)
        return opened.error;
    img_names names;
    if (const std::string error = names.load(opened.store, opened.store->job_name); !error.empty())
        return error;
    // The first page that fails ends the loop, and nothing here takes back the pages done before
    // it. With four slots progress tells 0, 25, 50 and 75.
    for (size_t done = 0; done < slots.size(); ++done) {
        progress(static_cast<int>(done * 100 / slots.size()));
        const virtual_rescan rescan = rescan_of(*opened.store, slots[done], settings);
        const virtual_rescan_result result = virtual_rescan_make(opened.store, rescan, stop);
        if (result.error == VIRTUAL_RESCAN_ERR_STOPPED)
            return lang_get_string("img_mng", "What is drawn was not applied to all pages.");
        if (result.error != VIRTUAL_RESCAN_OK)
            return finalize_at_page(file_list_position(*opened.store->list, slots[done]),
                                    result.reason.c_str());
    }
    // The parts of a page get index values, too: the way to the last page makes them.
    file_list_nth(*opened.store->list, file_list_used(*opened.store->list));
    return {};
}
