/*
 * Makes new pictures of a page that is already in a job by replaying tool settings on its stored
 * file. virtual_rescan_run() tells the status line what goes on around virtual_rescan_make(),
 * which drives one rescan_run. That opens a transaction, reads the page once, and for each result
 * merges the settings, changes the raster, cuts out its part and puts image, preview and info into
 * the transaction. One commit at the end brings in all results together; an earlier return leaves
 * without it. The raster as read stays in memory, so later results still start from the old
 * picture when the first has already become the new version.
 */
#include "imgmng/virtual_rescan.h"

#include "commands/signal_hook.h"
#include "config/kvn_cfg.h"
#include "config/kvn_cfg_merge.h"
#include "config/kvn_cfg_text.h"
#include "foundation/clv_file.h"
#include "foundation/clv_status_flag.h"
#include "foundation/clv_str.h"
#include "foundation/disk_trouble.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "image/img_raster.h"
#include "imgmng/img_transaction.h"
#include "job/page_picture.h"
#include "platform/stop.h"
#include "users/modes.h"

#include <cmath>
#include <ctime>
#include <fstream>
#include <glib.h>
#include <numbers>
#include <utility>

// Empty until whoever runs scripts assigns it. rescan_run::make() tests for that, then finds no
// file made, and the result ends as VIRTUAL_RESCAN_ERR_EMBEDDED.
decltype(embedded_exec_view_tool) embedded_exec_view_tool;

namespace
{

constexpr int USUAL_DPI = 300; // of pages that do not tell

void tell(const std::string &text, uint32_t flags, int origin = SIGNAL_FROM_PROGRAM)
{
    // The text travels as one field of a query, so an & in it must not end the field: "A&B" goes
    // out as "A%26B". Slashes, blanks and UTF-8 letters stay as they are.
    g_autofree char *message = g_uri_escape_string(text.c_str(), "/ ", TRUE);
    signal_hook_send("signal-kvn-status-put",
                     clv_strdup_printf("app=kvn&msg=%s&flags=%u", message, flags).c_str(), origin);
}

void tell_working(const std::string &text) { tell(text, CLV_STATUS_WORK | CLV_STATUS_ANIMATE_ON); }

img_raster_rect rect_of(const drx_area &area) { return {area.x, area.y, area.w, area.h}; }

img_raster_ptr fill(const img_raster_ptr &page, const drx_set &set)
{
    std::vector<img_raster_patch> patches;
    // The last entry of the list is never drawn: three entries give two patches. Written as i + 1
    // < size, since size - 1 would wrap around for an empty list.
    for (size_t i = 0; i + 1 < set.fill.size(); ++i)
        patches.push_back({rect_of(set.fill[i].area), set.fill[i].color});
    return page && !patches.empty() ? img_raster_fill(page, patches) : page;
}

// By quarters and a mirror the page gets other places, in which all others count. By the slant that is left
// it is straightened with what is drawn on it.
double quarters_of(const drx_set &set) { return std::round(set.degrees() / 90) * 90; }
// What remains after the nearest quarter turn, from -45 to 45 degrees: 93 gives a quarter of 90
// and a slant of 3. change() mirrors before it straightens, and a mirror reverses the sense of a
// turn, so the same 3 becomes -3 on a mirrored page.
double slant_of(const drx_set &set)
{
    if (set.rectify_count > 0) // it says itself what shall be upright
        return 0;
    const double slant = set.degrees() - quarters_of(set);
    return set.mirror == drx_set::MIRROR_NONE ? slant : -slant;
}

// A frame cannot follow a slant. It goes around all that lay in it.
img_raster_rect frame_of(const drx_set &set, const img_raster &page)
{
    // The frame counts in places of the page after quarters and mirror, but before the slant is
    // taken out. `page` has to be the changed raster, since its centre is the point that the slant
    // turns around.
    const img_raster_rect frame = rect_of(set.crop);
    const double angle = slant_of(set) * std::numbers::pi / 180;
    if (angle == 0 || frame.width <= 0 || frame.height <= 0)
        return frame;
    // Turns the centre of the frame around the centre of the page and takes the upright box around
    // the turned frame. The slant stays within 45 degrees, so the cosine is positive and only the
    // sine needs fabs. A frame of 100 x 200 at 30 degrees needs a width of 100 * 0.866 + 200 * 0.5
    // = 186.6 and a height of 200 * 0.866 + 100 * 0.5 = 223.2.
    const double sine = std::sin(angle), cosine = std::cos(angle), x = page.x + page.width / 2.0,
                 y = page.y + page.height / 2.0, // which stays where it is
        from_x = frame.x + frame.width / 2.0 - x, from_y = frame.y + frame.height / 2.0 - y,
                 width = frame.width * cosine + frame.height * std::fabs(sine),
                 height = frame.height * cosine + frame.width * std::fabs(sine),
                 left = x + from_x * cosine - from_y * sine - width / 2,
                 top = y + from_x * sine + from_y * cosine - height / 2;
    const auto pixel = [](double at) { return static_cast<int>(std::lround(at)); };
    // Both edges are rounded and the size is their difference, so that the right edge lies where
    // it was computed. From 406.7 to 593.3 gives 407 and a width of 186, where rounding 186.6 by
    // itself would give 187 and move the edge to 594.
    return {pixel(left), pixel(top), pixel(left + width) - pixel(left), pixel(top + height) - pixel(top)};
}

// All that is done to the page but for the part that is cut out. Null: it cannot be done.
img_raster_ptr change(img_raster_ptr page, const drx_set &set)
{
    // The order matters: fills, corners and the frame count on the page after quarters and mirror,
    // so these two come first. Each later step lets a null page through, so a failure anywhere
    // comes out as null.
    if (quarters_of(set) != 0)
        page = img_raster_rotate(page, quarters_of(set));
    if (page && set.mirror != drx_set::MIRROR_NONE)
        page = img_raster_mirror(page, set.mirror == drx_set::MIRROR_HORIZONTAL);
    // Before the slant is taken out, so that the patches turn together with what they cover.
    page = fill(page, set);
    if (page && slant_of(set) != 0)
        page = img_raster_rotate(page, slant_of(set));
    // With corners to rectify, slant_of() has given 0, so the page arrives here turned by quarters
    // at most and the corners still fit it.
    if (!page || set.rectify_count == 0)
        return page;
    img_raster_quad from, to;
    // Each corner pairs the place where a point lies now (x1, y1) with the place where it shall
    // lie (x2, y2).
    for (size_t i = 0; i < set.rectify.size(); ++i) {
        const drx_corner &corner = set.rectify[i];
        from[i] = {double(corner.x1), double(corner.y1)};
        to[i] = {double(corner.x2), double(corner.y2)};
    }
    const img_raster_rect part = rect_of(set.crop);
    // The frame goes along here, which is why make() keeps it in the compared settings when
    // corners are set. One without width or height counts as none.
    return img_raster_rectify(page, from, to, part.width > 0 && part.height > 0 ? &part : nullptr);
}

class rescan_run
{
public:
    rescan_run(const std::shared_ptr<img_store> &store, const virtual_rescan &rescan,
               const std::stop_token &stop)
        : store_(store), rescan_(rescan), stop_(stop)
    {
    }
    virtual_rescan_result run();
    const std::string &cause() const { return cause_; }

private:
    img_raster_ptr read_page(const std::string &info) const;
    drx_set settings(size_t number) const;
    virtual_rescan_error add(size_t number);
    img_raster_ptr make(const drx_set &set);
    bool put(const img_raster &picture, const drx_set &set, size_t number);
    bool write_info(const std::string &path, const img_raster &picture, const img_raster &preview,
                    const drx_set &set, size_t number) const;
    int turn_of(const drx_set &set) const;
    void pause() const;

    // These refer to the arguments of the caller, so a rescan_run must not outlive the call that
    // made it.
    const std::shared_ptr<img_store> &store_;
    const virtual_rescan &rescan_;
    const std::stop_token &stop_;
    // Null until run() has begun it. add(), put() and make() use it without a test, so they may
    // only be called after that.
    std::unique_ptr<img_transaction> pages_;
    std::string source_, info_;     // the page's picture as it lies there now, and its info text as it was
    img_raster_ptr page_, changed_; // as it was, and as the last settings left it
    // The settings that changed_ was made with; make() compares them to see whether it can use
    // that raster again.
    drx_set changed_by_;
    std::string cause_; // of its failure: what the script has said, or that the disk is full
};

// Merges the settings for one result; each parse writes over what the ones before it have set. A
// number past the end of `image` is allowed and gives just what is common to all results.
drx_set rescan_run::settings(size_t number) const
{
    drx_set set;
    // Set before the parsing, so that any of the settings can still choose another scale.
    if (!rescan_.picture.empty())
        set.preview_scale = 1;
    if (!rescan_.scan.empty())
        drx_set_parse(set, rescan_.scan.front().settings);
    for (const drx_scan_par_entry &entry : rescan_.list)
        drx_set_parse(set, entry.settings);
    if (number < rescan_.image.size())
        drx_set_parse(set, rescan_.image[number].settings);
    return set;
}

// The page of an area comes from the user's script, any other from the page's file.
img_raster_ptr rescan_run::make(const drx_set &set)
{
    if (set.embedded.is_set()) {
        const std::string made = pages_->work_file("vr-embedded");
        clv_unlink(made.c_str()); // a script that does nothing must not pass for one that made it
        std::string source = source_;
        drx_set rest = set;
        // The patches are drawn into the source that the script gets, and taken out of `rest`, so
        // that change() does not draw them a second time on the script's picture, where the same
        // places show something else.
        if (std::exchange(rest.fill, drx_set().fill).size() > 1) { // what is covered is covered for it, too
            source = pages_->work_file("vr-source");
            const img_raster_ptr covered = fill(page_, set);
            if (!covered || !img_raster_write(*covered, source))
                return {};
        }
        if (embedded_exec_view_tool)
            cause_ =
                embedded_exec_view_tool(store_->job_files, set.function, set.embedded, source, made, stop_);
        // Without an error text the run may still have failed, so the file itself is looked at
        // next.
        if (!cause_.empty())
            return {};
        // A file of another kind gets a reason of its own; when there is no file at all, the
        // general message for the script has to do.
        if (clv_read_img_format(made.c_str()) != IMG_TYPE_TIFF64) {
            if (clv_exists(made.c_str()))
                cause_ = lang_get_string("img_mng", "It has to write a TIFF file of the kind \"tiff64\"");
            return {};
        }
        const img_raster_ptr picture = img_raster_read(made);
        clv_unlink(made.c_str());
        return picture ? change(picture, rest) : nullptr;
    }
    // Pages that are cut out of one picture need it turned only once.
    drx_set all = set;
    // add() cuts out the frame afterwards, so without corners it does not affect this raster and
    // must not count as a difference. Three parts with the same turn and three frames thus need
    // change() once. With corners the frame goes into img_raster_rectify(), and has to be
    // compared.
    if (all.rectify_count == 0)
        all.crop = {};
    // A null from a failed change is not kept as a result: the next call tries again.
    if (!changed_ || all != changed_by_) {
        changed_ = change(page_, all);
        changed_by_ = all;
    }
    return changed_;
}

// Tells in one number how places on the old page map to the new one. That works only for quarters
// and a mirror; a cut, a slant, corners, a script or a foreign picture move places in ways that it
// cannot express.
int rescan_run::turn_of(const drx_set &set) const
{
    if (!rescan_.picture.empty() || set.embedded.is_set() || set.crop.is_set() || set.rectify_count > 0 ||
        slant_of(set) != 0)
        return RESCAN_MOVES;
    // fmod keeps the sign, so the sum brings a turn to the left into 0 to 3: -90 degrees gives -1,
    // and (-1 + 4) % 4 = 3 quarters clockwise. 450 degrees gives 5, then 1.
    const int quarters = static_cast<int>(std::fmod(quarters_of(set) / 90, 4));
    return (quarters + 4) % 4 + 4 * set.mirror;
}

// Starts from the info text that the page had before the run, so keys that are not set here pass
// on to each result. The text is read once in run(), and later results do not see what the first
// one wrote.
bool rescan_run::write_info(const std::string &path, const img_raster &picture, const img_raster &preview,
                            const drx_set &set, size_t number) const
{
    auto info = kvn_cfg_from_mem(info_);
    if (!info) // a damaged one
        info = kvn_cfg_from_mem("");
    // Numbers the results from 1; 0 when the picture came from somebody else.
    const int masked = rescan_.picture.empty() ? static_cast<int>(number + 1) : 0;
    const std::pair<const char *, int> numbers[] = {
        {"image_width", picture.width},   {"image_height", picture.height},
        {"image_x_dpi", picture.x_dpi},   {"image_y_dpi", picture.y_dpi},
        {"preview_width", preview.width}, {"preview_height", preview.height},
        {"format_id", IMG_TYPE_TIFF64},   {"virtual_rescan", 1},
        {RESCAN_TURN, turn_of(set)},      {"virtual_rescan_time", static_cast<int>(time(nullptr))},
        {"image_par_set", masked},        {"masking_counter", masked}};
    for (const auto &[name, value] : numbers)
        kvn_cfg_id_set_int(info->root, name, value);
    kvn_cfg_id_set_str(info->root, "format", "tif");
    kvn_cfg_id_set_str(info->root, "login_name", g_get_user_name());
    kvn_cfg_id_set_str(info->root, "kvn_login_name", modes_get_user().c_str());
    if (const auto own =
            number < rescan_.image.size() ? kvn_cfg_from_mem(rescan_.image[number].info) : nullptr) {
        // A part without a name leaves the page the one that somebody gave it.
        if (number == 0 && own->root.child("masking_name") &&
            kvn_cfg_id_get_str(own->root, "masking_name", "").empty())
            kvn_cfg_unlink_item_by_id(own->root, "masking_name");
        // After the general keys, since what this one result brings along has to be merged over
        // them.
        kvn_cfg_replace(own->root, info->root);
    }
    std::ofstream out(path, std::ios::binary); // to be synced with the page
    // The flush brings a failed write to light here; fail() also covers a file that could not be
    // opened.
    return !(out << kvn_cfg_write_text(*info) << std::flush).fail();
}

// Writes the three files of one result to the work area and hands them to the transaction. add()
// must have called new_image() before, as that opens the page they belong to. False at the first
// step that fails; the caller then gives up the whole run.
bool rescan_run::put(const img_raster &picture, const drx_set &set, size_t number)
{
    const std::string image = pages_->work_file("vr-image"), reduced = pages_->work_file("vr-preview"),
                      info = pages_->work_file("vr-info");
    if (!img_raster_write(picture, image) ||
        (number == 0 && rescan_.picture.empty() &&
         pages_->set_mask(rescan_.drawing ? rescan_.drawing(*page_, picture) : "") != 0))
        return false;
    // Read back from the file just written. A scale of 0 or less means that the settings name
    // none, and 4 is taken.
    const img_raster_ptr preview =
        img_raster_read_reduced(image, set.preview_scale > 0 ? set.preview_scale : 4);
    if (!preview || !img_raster_write(*preview, reduced) || !write_info(info, picture, *preview, set, number))
        return false;
    const auto now = static_cast<uint32_t>(time(nullptr));
    for (const auto &[typ, file] : {std::pair(PUT_INFO, info), {PUT_PREVIEW, reduced}, {PUT_IMAGE, image}})
        if (pages_->put_data({.typ = typ, .file = file, .format = IMG_TYPE_TIFF64, .scan_time = now}) != 0)
            return false;
    return true;
}

// Makes one result. The picture is finished before new_image() is called, so settings that cannot
// be carried out add no page to the transaction.
virtual_rescan_error rescan_run::add(size_t number)
{
    const drx_set set = settings(number);
    const img_raster_ptr whole = make(set);
    const img_raster_ptr picture =
        whole && set.crop.is_set() ? img_raster_crop(whole, frame_of(set, *whole)) : whole;
    if (!picture)
        return set.embedded.is_set() ? VIRTUAL_RESCAN_ERR_EMBEDDED : VIRTUAL_RESCAN_ERR_IMAGE;
    // Taken before new_image(), because source_ needs the version that the page had until then.
    const img_list_entry before = store_->entry(rescan_.slot);
    if (pages_->new_image(IMG_TYPE_TIFF64) != 0)
        return VIRTUAL_RESCAN_ERR_IMAGE;
    // The first result takes the place of the page, and the file of the old picture then goes by a
    // name with its version. source_ follows it, or a script for a later result would be given the
    // new picture instead of the old one.
    if (number == 0)
        source_ = store_->paths.file(IMAGE_FILE, img_page_id(rescan_.slot, before), before.version);
    if (put(*picture, set, number))
        return VIRTUAL_RESCAN_OK;
    // Asks whether the uncompressed size was too much for the disk. The first factor is widened
    // before multiplying: 50000 x 50000 pixels are already 2500000000, more than an int holds.
    cause_ = disk_full(store_->paths.capture, int64_t{picture->width} * picture->height *
                                                  static_cast<int64_t>(picture->pixel_size()));
    return VIRTUAL_RESCAN_ERR_IMAGE;
}

// So that whoever watches sees each result.
void rescan_run::pause() const
{
    constexpr std::chrono::seconds SECOND{1};
    // Counts down in the status line: a pause of 3 shows 3, 2 and 1, a second each. A stop cuts
    // the wait short, and run() looks at the token itself before it makes the next result.
    for (int rest = rescan_.image_pause; rest > 0; --rest) {
        tell_working(clv_strdup_printf("%s %d", lang_get_string("scan_status", "Masking pause"), rest));
        if (stop_wait(stop_, SECOND))
            return;
    }
}

// A file that does not tell has the resolution that it was scanned with.
img_raster_ptr rescan_run::read_page(const std::string &info) const
{
    // Needs source_ to be set. The picture of somebody else may stand in for the pixels, but a
    // missing resolution is still looked up for the page's own file.
    const img_raster_ptr page = img_raster_read(rescan_.picture.empty() ? source_ : rescan_.picture);
    if (!page || page->x_dpi > 1)
        return page;
    const clv_img_header known = page_picture_header(source_, info);
    // A copy, as the raster that was read is not changed in place. Each direction falls back to
    // USUAL_DPI by itself.
    img_raster scanned = *page;
    scanned.x_dpi = known.x_dpi ? known.x_dpi : USUAL_DPI;
    scanned.y_dpi = known.y_dpi ? known.y_dpi : USUAL_DPI;
    return std::make_shared<img_raster>(scanned);
}

virtual_rescan_result rescan_run::run()
{
    // Without a transaction nothing has been touched. A stop is asked for first, then whether the
    // job can be reached; what is left is that somebody else is changing it.
    pages_ = img_transaction::begin(store_, PUT_VIRTUAL_RESCAN, {rescan_.slot, rescan_.brought_by}, stop_);
    if (!pages_)
        return {stop_.stop_requested() ? VIRTUAL_RESCAN_ERR_STOPPED
                : store_->is_away()    ? VIRTUAL_RESCAN_ERR_AWAY
                                       : VIRTUAL_RESCAN_ERR_BUSY};
    // Read after the transaction has begun, so that no other change comes between this check and
    // the work. Without a version from the caller the comparison is with itself, and holds.
    const img_list_entry entry = store_->entry(rescan_.slot);
    if (entry.version != rescan_.version.value_or(entry.version))
        cause_ = lang_get_string("img_mng", "Somebody else has changed this page meanwhile.");
    else if (!img_page_get_mask(*store_, rescan_.slot, entry))
        cause_ = img_page_unknown_drawing();
    if (!cause_.empty())
        return {VIRTUAL_RESCAN_ERR_IMAGE};
    const std::string id = img_page_id(rescan_.slot, entry);
    source_ = store_->paths.file(IMAGE_FILE, id);
    const std::string info = store_->paths.file(INFO_FILE, id);
    // A missing info file is no error: it counts as empty text, and write_info() starts from
    // there.
    info_ = clv_read_file(info.c_str()).value_or("");
    page_ = read_page(info);
    if (!page_)
        return {VIRTUAL_RESCAN_ERR_IMAGE};

    // Without settings for single results there is still one, made from those common to all.
    const size_t count = std::max<size_t>(rescan_.image.size(), 1);
    for (size_t i = 0; i < count; ++i) {
        if (stop_.stop_requested())
            return {VIRTUAL_RESCAN_ERR_STOPPED};
        if (const virtual_rescan_error error = add(i))
            return {error};
        pause();
    }
    // Asked for before the commit, while the transaction still stands at the last page.
    const int last = pages_->slot();
    return pages_->commit() == 0 ? virtual_rescan_result{VIRTUAL_RESCAN_OK, static_cast<int>(count), last}
                                 : virtual_rescan_result{VIRTUAL_RESCAN_ERR_IMAGE};
}

std::string text_of(virtual_rescan_error error, const img_store &job)
{
    return error == VIRTUAL_RESCAN_ERR_AWAY   ? disk_trouble(job.paths.capture)
           : error == VIRTUAL_RESCAN_ERR_BUSY ? lang_get_string("img_mng", "Another change of the job runs")
           : error == VIRTUAL_RESCAN_ERR_EMBEDDED
               ? lang_get_string("img_mng", "The function of the script made no picture")
               : lang_get_string("img_mng", "The page could not be changed, and is as it was");
}

} // namespace

virtual_rescan_result virtual_rescan_make(const std::shared_ptr<img_store> &store,
                                          const virtual_rescan &rescan, const std::stop_token &stop)
{
    // Lives until the function returns, so the job's path is marked as being worked on for the
    // whole run, including the failures.
    const running active(ACTIVE_PAGES, store->paths.capture);
    rescan_run run(store, rescan, stop);
    virtual_rescan_result result = run.run();
    // A stop was wished for and gets no reason. virtual_rescan_run() relies on that: an empty
    // reason is shown as "Ready", any other as an error. The general text comes first, the
    // particular cause on a line below it.
    if (result.error != VIRTUAL_RESCAN_OK && result.error != VIRTUAL_RESCAN_ERR_STOPPED)
        result.reason = text_of(result.error, *store) + (run.cause().empty() ? "" : "\n") + run.cause();
    LogPrint(LOG_TIME, "virtual_rescan: page %d: result %d, pages %d\n", rescan.slot, result.error,
             result.pages);
    return result;
}

virtual_rescan_result virtual_rescan_run(const std::shared_ptr<img_store> &store,
                                         const virtual_rescan &rescan, const std::stop_token &stop)
{
    tell_working(lang_get_string("scan_status", "Working"));
    const virtual_rescan_result result = virtual_rescan_make(store, rescan, stop);
    if (result.reason.empty())
        tell(lang_get_string("scan_status", "Ready"), CLV_STATUS_IDLE | CLV_STATUS_ANIMATE_OFF);
    else
        tell("ERROR: " + result.reason, CLV_STATUS_TELL_ERROR | CLV_STATUS_ANIMATE_OFF,
             SIGNAL_FROM_PROGRAM | SIGNAL_NO_WAIT); // the pages are free before anybody has read it
    return result;
}
