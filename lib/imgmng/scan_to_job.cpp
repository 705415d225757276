#include "imgmng/scan_to_job.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/log.h"
#include "imgmng/img_position.h"
#include "platform/share_with_group.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <unistd.h>
#include <utility>

namespace
{

bool put_page(img_transaction &job, const scanned_page &files, bool before = false)
{
    return job.new_image(files.empty() ? int{IMG_TYPE_NONE} : files.front().format, SCANNED_IMAGE_PRESENT,
                         before) == 0 &&
           std::ranges::all_of(files, [&](const img_put &file) { return job.put_data(file) == 0; });
}

// The sheet that a page came with; 0: it was not scanned, or nobody knows.
int sheet_of(const img_store &store, int slot)
{
    return slot > 0 ? std::max(store.entry(slot).brought_by, 0) : 0;
}

class intake
{
public:
    explicit intake(scan_to_job target)
        : target_(std::move(target)), current_(target_.place.seen()), before_(target_.place.before)
    {
    }

    // A folder of its own: another program may scan into the same job, and its files have the same names. A
    // colleague's may delete the job, with what a kill has left there.
    int start_run(std::string &directory)
    {
        std::string own = gen_path({directory, "scan-XXXXXX"});
        if (make_unique_folder(own) != 0) {
            LogPrint(LOG_TIME, "scan_to_job: ERROR create >%s<: %s\n", own.c_str(), strerror(errno));
            return not_stored();
        }
        directory = directory_ = own;
        return 0;
    }

    int start_sheet()
    {
        const bool is_replaced =
            target_.fills_place_holders || (target_.place.mode == PUT_REPLACE && current_.slot > 0);
        if (!is_replaced && target_.max_pages > 0 &&
            file_list_used(*target_.store->list) >= target_.max_pages) {
            end_ = SCAN_TO_JOB_FULL;
            return 1;
        }
        return target_.fills_place_holders && !find_place_holder();
    }

    void start_page() { pages_.emplace_back(); }

    void add(const drx_scan_engine &engine, int typ, const drx_scan_file &file)
    {
        pages_.back().push_back({.typ = typ,
                                 .file = file.path,
                                 .format = engine.format,
                                 .side = engine.side,
                                 .split_page = engine.split_page,
                                 .split_count = engine.split_count,
                                 .scan_time = static_cast<uint32_t>(engine.scan_time)});
    }

    int end_sheet()
    {
        const std::vector<scanned_page> arrived = std::exchange(pages_, {});
        if (arrived.empty())
            return 0;
        if (target_.place.mode == PUT_REPLACE && target_.store->has(current_))
            go_to_start_of_sheet(arrived.size());
        return store(target_.fills_place_holders ? int{PUT_REPLACE} : target_.place.mode, arrived);
    }

    // `has_sheet`: the scanner has one that is missing here, even if none of its pages had come.
    void end(bool has_sheet)
    {
        if (end_ == SCAN_TO_JOB_DONE) // its files may have gone while they came
            end_ = scan_to_job_trouble(*target_.store, has_sheet ? SCAN_TO_JOB_BROKEN_OFF : SCAN_TO_JOB_DONE);
        for (const scanned_page &page : pages_) // of a sheet that broke off; they would only fill the disk
            for (const img_put &file : page) {
                clv_unlink(file.file.c_str());
                if (file.typ == PUT_IMAGE && end_ == SCAN_TO_JOB_DONE)
                    end_ = SCAN_TO_JOB_BROKEN_OFF;
            }
        if (!directory_.empty())
            rmdir(directory_.c_str()); // stays with a page that the job did not take
        if (target_.ended)
            target_.ended({end_, taken_, last_slot_});
    }

private:
    const scan_to_job target_;
    std::string directory_;           // of this run's files
    std::vector<scanned_page> pages_; // of the sheet that is on its way
    img_seen current_;                // beside or in place of which the next sheet goes
    bool before_;                     // the next page goes before that one
    int position_ = 0;                // of the place holder that was filled last
    size_t taken_ = 0;                // so many pages has the job
    int last_slot_ = 0;               // of the last one
    scan_to_job_end end_ = SCAN_TO_JOB_DONE;

    // Whoever has scanned a sheet sees its last page. Scanned again, its pages take the places of all of
    // them.
    void go_to_start_of_sheet(size_t pages)
    {
        const img_store &store = *target_.store;
        const int sheet = sheet_of(store, current_.slot);
        while (sheet && --pages > 0) {
            const int before = file_list_prev(*store.list, current_.slot);
            if (sheet_of(store, before) != sheet)
                break;
            current_.slot = before;
        }
    }

    bool find_place_holder()
    {
        const img_store &store = *target_.store;
        const int from = position_ ? file_list_position(*store.list, current_.slot) : 0; // others may delete
        position_ = img_search(store, SEARCH_PLACE_HOLDER, from);
        const int slot = position_ ? file_list_nth(*store.list, position_) : 0;
        if (slot > 0) // until the sheet comes somebody else may fill it
            current_ = {slot, store.entry(slot).brought_by};
        return slot > 0;
    }

    // The job is only held while they move in, not while the scanner sends them. Once they are there they are
    // wanted, also by somebody who stops the scan.
    int store(int mode, const std::vector<scanned_page> &pages)
    {
        img_place place{.mode = mode, .slot = current_.slot, .brought_by = current_.brought_by};
        place.changes = target_.place.changes;
        const auto job = img_transaction::begin(target_.store, place, std::stop_token());
        if (!job || !std::ranges::all_of(pages, [&](const scanned_page &each) { return put(*job, each); }) ||
            job->commit() != 0)
            return not_stored();
        taken_ += pages.size();
        current_ = target_.fills_place_holders ? img_seen(job->slot()) : job->next().seen();
        return 0;
    }

    int not_stored()
    {
        end_ = scan_to_job_trouble(*target_.store, SCAN_TO_JOB_NOT_STORED);
        return 1;
    }

    bool put(img_transaction &job, const scanned_page &files)
    {
        const auto place_holder = [&](int when) {
            if (target_.place_holders != when)
                return true;
            const bool before = std::exchange(before_, false);
            const int error = target_.place.mode == PUT_REPLACE // no page goes for it
                                  ? job.insert_image(IMG_TYPE_PLACEHOLDER, 0, job.slot() == 0)
                                  : job.new_image(IMG_TYPE_PLACEHOLDER, 0, before);
            return error == 0 && job.put_data({.typ = PUT_PLACEHOLDER, .format = IMG_TYPE_PLACEHOLDER}) == 0;
        };
        if (!place_holder(PLACE_HOLDERS_BEFORE) || !put_page(job, files, std::exchange(before_, false)))
            return false;
        last_slot_ = job.slot();
        return place_holder(PLACE_HOLDERS_AFTER);
    }
};

} // namespace

scan_to_job_end scan_to_job_trouble(const img_store &store, scan_to_job_end otherwise)
{
    return store.is_away() ? SCAN_TO_JOB_AWAY : store.is_given_up() ? SCAN_TO_JOB_GIVEN_UP : otherwise;
}

int scan_to_job_follow(drx_scan_engine &engine, scan_to_job target)
{
    const auto pages = std::make_shared<intake>(std::move(target));
    const auto file = [&pages](int typ, drx_scan_file drx_scan_engine::*which) {
        return [pages, typ, which](drx_scan_engine &now) { return pages->add(now, typ, now.*which), 0; };
    };
    const struct {
        int type;
        drx_scan_callback callback;
    } STEPS[] = {
        {DRX_START_FUNC, [pages](drx_scan_engine &now) { return pages->start_run(now.config.tmp_dir); }},
        {DRX_SCAN_SEQ_START_FUNC, [pages](drx_scan_engine &) { return pages->start_sheet(); }},
        {DRX_SEQ_START_FUNC, [pages](drx_scan_engine &) { return pages->start_page(), 0; }},
        {DRX_AFTER_PREVIEW_FUNC, file(PUT_PREVIEW, &drx_scan_engine::preview)},
        {DRX_AFTER_IMAGE_FUNC, file(PUT_IMAGE, &drx_scan_engine::image)},
        {DRX_AFTER_THUMBNAIL_FUNC, file(PUT_THUMBNAIL, &drx_scan_engine::thumbnail)},
        {DRX_AFTER_SPECIAL_FUNC, file(PUT_SPECIAL, &drx_scan_engine::special)},
        {DRX_AFTER_INFO_FUNC, file(PUT_INFO, &drx_scan_engine::info)},
        {DRX_SCAN_SEQ_END_FUNC, [pages](drx_scan_engine &) { return pages->end_sheet(); }},
        {DRX_STOP_FUNC, [pages](drx_scan_engine &now) { return pages->end(now.has_sheet), 0; }},
    };
    for (const auto &each : STEPS)
        if (const int error = drx_scan_set_callback(engine, each.type, each.callback))
            return error;
    return DRX_SCAN_OK;
}

bool scan_to_job_is_of_sheet(const img_store &store, int slot)
{
    const int sheet = sheet_of(store, slot);
    return sheet && (sheet_of(store, file_list_prev(*store.list, slot)) == sheet ||
                     sheet_of(store, file_list_next(*store.list, slot)) == sheet);
}

size_t scan_to_job_put(const std::shared_ptr<img_store> &store, img_place place,
                       std::span<const scanned_page> pages, const std::function<void(size_t)> &stored)
{
    size_t taken = 0;
    for (const scanned_page &page : pages) {
        const auto job = img_transaction::begin(store, place, std::stop_token());
        if (!job || !put_page(*job, page, std::exchange(place.before, false)) || job->commit() != 0)
            break;
        if (stored)
            stored(taken);
        place = job->next();
        ++taken;
    }
    return taken;
}
