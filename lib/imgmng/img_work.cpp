/*
 * Bundles a change of a job's list with the changes of its files, under one turn. begin takes the
 * turn, clears up what an interrupted change left and opens the list for changes; callers then
 * edit the list, `head` and `files`, and commit makes it final. Without a successful commit the
 * destructor takes list and files back while it still holds the turn.
 */
#include "imgmng/img_work.h"

#include "config/global_prop.h"
#include "foundation/clv_file.h"
#include "foundation/log.h"

std::unique_ptr<img_work> img_work::begin(std::shared_ptr<img_store> store,
                                          const std::optional<std::stop_token> &wait)
{
    auto turn = img_turn::take(*store, wait);
    return begin(std::move(store), std::move(turn));
}

std::unique_ptr<img_work> img_work::begin(std::shared_ptr<img_store> store, std::unique_ptr<img_turn> turn)
{
    if (!turn)
        return nullptr;
    std::unique_ptr<img_work> work(new img_work(std::move(store), std::move(turn)));
    if (work->head.flags & ABORT_LOCK)
        return nullptr;
    // Another program may have ended in the middle of its work since we opened the job.
    if (!img_change::recover(work->paths.capture, work->head.trans_count - 1))
        return nullptr;
    file_list_begin(work->list);
    return work;
}

// The members are set up in the order of their declaration, which this relies on: `head` is copied
// first, then counted up for `files`. With 7 changes so far, `files` works as number 8, and begin
// has recover compare with 7.
img_work::img_work(std::shared_ptr<img_store> its_store, std::unique_ptr<img_turn> turn)
    : store(std::move(its_store)),
      list(*store->list),
      paths(store->paths),
      head(store->head()),
      files(paths.capture, ++head.trans_count),
      active_(ACTIVE_FINISHING, paths.capture),
      turn_(std::move(turn))
{
}

img_work::~img_work()
{
    if (open_) {
        file_list_abort(list);
        files.give_up();
    }
    turn_.reset();
}

bool img_work::set_entry(int slot, const img_list_entry &entry)
{
    return file_list_set_data(list, slot, img_list_data(entry)) == sizeof entry;
}

bool img_work::is_taken(const std::string &id)
{
    // Mostly there is nothing, or what the slot's last owner left.
    if (global_prop.test_scan ||
        !(clv_exists(paths.file(IMAGE_FILE, id).c_str()) || clv_exists(paths.file(PREVIEW_FILE, id).c_str())))
        return false;
    if (!ids_) {
        ids_.emplace();
        file_list_foreach(list, 0, [this](int, const std::string &data) {
            ids_->insert(img_list_text(img_list_record<img_list_entry>(data).image));
            return 0;
        });
    }
    return ids_->contains(id);
}

bool img_work::find_place(int &beside, bool &before)
{
    // A page that is still there leaves both arguments alone. If page 12 is gone and 9 is
    // reported, the new one goes behind 9, whatever `before` said; if none is reported, it goes
    // before the first.
    if (const int there = beside ? file_list_stood_behind(list, beside) : 0; there != beside) {
        before = there <= 0;
        beside = before ? file_list_first(list) : there;
    }
    return beside != 0;
}

int img_work::add_entry(std::string_view data, int beside, bool before)
{
    find_place(beside, before);
    std::vector<int> unusable;
    for (;;) {
        const int slot = beside ? file_list_insert(list, beside, before, data) : file_list_append(list, data);
        if (slot > 0 && is_taken(img_mng_gen_file_id(slot))) {
            // The slot stays occupied until a usable one is found, so that the list cannot offer
            // it again. If 5 is taken and 6 is not, 6 is returned and 5 deleted; the deletion also
            // happens when the list is full.
            unusable.push_back(slot);
            continue;
        }
        for (const int other : unusable)
            file_list_del(list, other);
        return slot;
    }
}

bool img_work::commit(int slot, int mode, int pages)
{
    // What a page has taken over from the one before it may not be on the disk yet. It could be worked out
    // again there, but not behind another page.
    std::vector<std::string> values;
    for (const int moved : file_list_moved(list))
        values.push_back(paths.file(INDEX_FILE, id(moved)));
    // The list comes last because it is what makes the change count: the files it refers to have
    // to be on the disk by then. On failure open_ stays true, so the destructor still undoes
    // everything.
    if (!open_ || file_list_set_head_data(list, img_list_data(head)) != sizeof head || !files.sync(values) ||
        file_list_commit(list) == FILE_LIST_UNWRITTEN) {
        LogPrint(LOG_TIME, "img_work: ERROR the job >%s< takes no change\n", paths.capture.c_str());
        return false;
    }
    open_ = false;
    files.keep();
    if (store->changed)
        store->changed(slot, mode, pages);
    return true;
}
