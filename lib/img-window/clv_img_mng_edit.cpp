/*
 * Carries out what the user or a script asks of the pages in a job: finding, deleting, bringing
 * back, marking, undoing, redrawing, copying and moving them, and choosing where the next ones go.
 * Methods that change the job first ask refuses() whether other work is in the way, and those that
 * change the current page ask still_has_current() whether it is still the page that was seen. Long
 * work goes to start() as two functions, one that works on the job and one that takes the result
 * back to the window. Questions and waits let other events run, so store, window and page are
 * compared again after them.
 */
#include "img-window/clv_img_mng_members.h"

#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "dialog/wait_for.h"
#include "dialog/window_front.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "img-window/clv_img_view.h"
#include "imgmng/img_edit.h"
#include "imgmng/img_page.h"
#include "pages/page_drawing.h"
#include "script/signal_command.h"
#include "script/signal_widgets.h"
#include "view/clv_view.h"
#include "windows/clv_dlg_img_move.h"

// The bits in beside name what may go on at the same time; with 0, all work and loading stand in
// the way. The user is told the reason here, so callers just return.
bool clv_img_mng::refuses(unsigned beside)
{
    // Activities outside these two never hinder, whatever beside holds. With beside = ACTIVE_WORK
    // at most the loading bit is left.
    const unsigned hinders = (ACTIVE_WORK | unsigned{ACTIVE_LOADING}) & ~beside;
    if (!(activity() & hinders))
        return false;
    tell_info(activity_refusal(~hinders).c_str());
    return true;
}

// The wait can end with the window gone or with other work begun, so both are tested afterwards.
// is_gone() comes first because refuses() speaks through the window.
bool clv_img_mng::waits_for_turn()
{
    if (activity() & (ACTIVE_WORK | ACTIVE_LOADING))
        signal_wait_for_turn(~(ACTIVE_WORK | unsigned{ACTIVE_LOADING}));
    return !is_gone(self) && !refuses();
}

// ---- searches ----

int clv_img_mng::search(img_search_kind kind, img_search_way way)
{
    // The way says two things: the direction, and whether the search starts anew or goes on from
    // where it stands.
    const bool back = way == GO_LAST || way == GO_PREVIOUS, anew = way == GO_FIRST || way == GO_LAST;
    // Scripts go through all images, whatever they do in between.
    const bool is_script = kind == SEARCH_IMAGE;
    // Marks may be searched while work goes on, other kinds not. A script's search that has come
    // to its end stays there until GO_FIRST or GO_LAST begins a new one.
    if (!store || refuses(kind == SEARCH_MARKED ? unsigned{ACTIVE_WORK} : 0u) ||
        (is_script && !anew && found == 0))
        return 0;
    // The start lies outside the pages when a search begins anew: with 5 pages it is 0 going
    // forward and 6 going back, so pages 1 and 5 are looked at, too. Otherwise a script goes on
    // from its own last match, and the user from the page he chose.
    const int from = anew        ? back ? count() + 1 : 0
                     : is_script ? found
                                 : file_list_position(*store->list, where->chosen());
    const int match = img_search(*store, kind, from, back);
    // Kept even when it is 0, for that is what ends the script's loop at its next call.
    if (is_script)
        found = match;
    if (match)
        leaf(match);
    return match;
}

// ---- deleting, and bringing back ----

bool clv_img_mng::remove(bool ask)
{
    // True means that the page is gone from the job; a refusal, a No and a failure all give false.
    if (!store || refuses())
        return false;
    // Job and page are held as copies, since by the time the question is answered the window may
    // show something else.
    const std::shared_ptr<img_store> job = store;
    const img_shown page = current();
    if (!page.slot) {
        tell_info(lang_get_string("img_mng", "Nothing to delete"));
        return false;
    }
    if (ask && !clv_yes_no(self, lang_get_string("img_mng", "Delete selected image? Y/N")))
        return false;
    // What was typed at the page goes with it, and comes back with it. A scan may have begun meanwhile.
    if (store != job || !leave_current() || is_gone(self) || store != job || refuses())
        return false;
    // The neighbour must be read while the page is still in the list. It tells the place for
    // bringing the page back, and is 0 if the page has already gone.
    const int behind = store->has(page.seen()) ? file_list_prev(*store->list, page.slot) : 0;
    if (img_mng_del(store, page.seen()) != 0) {
        refresh();
        // is_still() tells the user itself if somebody has changed the page. If the page is as it
        // was, the files are to blame, and that is said here.
        if (is_still(*store, page))
            tell_error(lang_get_string("img_mng", "Error delete image. Check access rights."));
        return false;
    }
    told_missing.erase(page.slot);
    kvn_script_signal_send("signal-intern-img-mng-changed",
                           ("cmd=5&pos_list=" + std::to_string(page.slot)).c_str());
    where->remove(page.slot, behind);
    refresh();
    return true;
}

// A page on show may have another picture by now, which nobody here has seen: that one stays.
img_place clv_img_mng::place(int mode) const
{
    // A place without brought_by keeps none. If it has one and its slot is on show, the value of
    // the view replaces it, so the place is bound to the picture the user has in front of him.
    img_place next = where->next(mode);
    for (const view_place &view : views)
        if (const img_shown &shown = clv_img_view_get_shown(view.page);
            next.brought_by && shown.slot == next.slot)
            next.brought_by = shown.brought_by;
    return next;
}

// False: the user has changed his mind, or the job.
bool clv_img_mng::ask_place(img_place &wanted)
{
    const std::shared_ptr<img_store> job = store;
    // The flag is cleared as it is read, so one place is asked about once at most. Without a
    // question the answer is true at once; with one, the job must still be the same afterwards.
    return !std::exchange(wanted.asks, false) || (ask_side(wanted.before) && store == job);
}

// Anything but the two buttons gives false and leaves before at false, so callers must look at the
// result before they use the side.
bool clv_img_mng::ask_side(bool &before)
{
    enum { BEFORE = 1, AFTER };
    const int answer = clv_status_ask(
        self, icon_get("dlg_question"), lang_get_string("img_mng", "Insert before or after selected image?"),
        {{lang_get_string("img_mng", "Before"), BEFORE}, {lang_get_string("img_mng", "After"), AFTER}});
    before = answer == BEFORE;
    return answer == BEFORE || answer == AFTER;
}

// With side 0 the page returns to where it was deleted; -1 puts it before the current page, any
// other number behind it.
bool clv_img_mng::bring_back(int side)
{
    if (!store)
        return false;
    if (!img_mng_has_deleted(*store)) {
        tell_info(lang_get_string("img_mng", "No deleted image"));
        return false;
    }
    img_place wanted = where->deleted();
    if (side)
        wanted = {.mode = PUT_INSERT, .slot = current().slot, .before = side == -1};
    // Asked twice: first so that nobody answers a question in vain, then because work may have
    // begun while he answered.
    if (refuses() || !ask_place(wanted) || refuses())
        return false;
    store_edits();
    if (img_mng_insert_deleted(store, wanted.slot, wanted.before) != 0) {
        tell_error(lang_get_string("img_mng", "ERROR: copy or rename file"));
        return false;
    }
    // A position from before the insertion may now mean another page, so a script's search has to
    // begin anew.
    found = 0;
    follow_job();
    return true;
}

// ---- marks ----

void clv_img_mng::mark_page(const img_shown &page, bool on, bool run)
{
    // Takes the job as an argument and its own copy of the slot, since it may run when the
    // caller's page no longer exists. With run it marks from position 0 to that of the page,
    // otherwise this one slot.
    const auto mark = [=, slot = page.slot](const std::shared_ptr<img_store> &job,
                                            const img_edit_wait &wait) {
        return run ? img_mng_mark_pages(job, 0, file_list_position(*job->list, slot), on, wait)
                   : img_mng_mark(job, slot, on, wait);
    };
    const auto show = [this](int error) {
        if (error)
            tell_error(lang_get_string("img_mng", "The marks cannot be stored."));
        refresh(); // the star as it is
    };
    if (!page.slot)
        return;
    // A scan does not hinder marks: they go beside it as a task, and at_work counts as
    // ACTIVE_FINISHING for as long as the task holds it. Other work refuses, and the refresh then
    // puts the star back. With nothing going on, a run of pages goes through start(), while a
    // single mark is set at once.
    if (activity() & ACTIVE_SCAN) // which needs the job only for moments
        tasks.run(
            [mark, job = store, at_work = std::make_shared<running>(ACTIVE_FINISHING, store->paths.capture)](
                const std::stop_token &stop) { return mark(job, stop); },
            show);
    else if (refuses())
        refresh();
    else if (run)
        start(mark, show);
    else
        show(mark(store, {}));
}

// Both ends are positions in the list, not slots; mark_page() has to translate its slot for the
// same call.
void clv_img_mng::mark_pages(int first, int last, bool on)
{
    store_edits();
    start([=](const std::shared_ptr<img_store> &job,
              const std::stop_token &) { return img_mng_mark_pages(job, first, last, on); },
          [this](int error) {
              if (error)
                  tell_error(lang_get_string("img_mng", "The marks cannot be stored."));
          });
}

// ---- other versions of a page ----

// Nobody changes what he has not seen, nor takes it out of the job: if it is another page by now, that one is
// shown.
bool clv_img_mng::still_has_current()
{
    if (!store || !current().slot)
        return false;
    // A copy, because the refresh below may put another page in its place.
    const img_shown page = current();
    const bool is_there = is_still(*store, page);
    // is_still() has already spoken if the page went or has another version. Words are needed here
    // just for a page that passes that test and yet differs from what the view was given.
    if (!is_there || is_changed(static_cast<size_t>(active))) {
        if (is_there)
            tell_info(lang_get_string("img_mng", "Somebody else has changed this page meanwhile."));
        if (!is_gone(self))
            refresh();
        return false;
    }
    // A page whose stored drawing cannot be read has no value here and is left alone. An empty
    // drawing is a value and passes.
    const bool is_known = img_page_get_mask(*store, page.slot, page.version).has_value();
    if (!is_known)
        tell_error(img_page_unknown_drawing());
    return is_known;
}

// Goes back one version, or with all to version 0. Gives 0 when it is done or there is nothing to
// take back, 1 when it failed, and SIGNAL_GIVEN_UP when the question ended it.
int clv_img_mng::take_back(bool all)
{
    if (!still_has_current())
        return 1;
    store_edits();
    const img_shown page = current();
    const img_list_entry now = store->entry(page.slot);
    if (now.version == 0)
        return 0;
    // At version 3, before is 2, or 0 with all. At version 1 both give 0, so all can count as a
    // single step, too.
    const int slot = page.slot, pages = count(), before = all ? 0 : now.version - 1;
    // Or several are taken back at once: those between were restored or purged.
    const bool is_one = before == now.version - 1 && now.flags & VIRTUAL_RESCAN_PRESENT;
    tool_root &tools = clv_view_get_tool_root(current_view());
    // The drawing of now can be carried back over a single step. If there is none to carry, drawn
    // stays empty and the bars made since are lost.
    const auto drawn =
        is_one ? page_drawing_undo(tools, page.info, img_page_get_mask(*store, slot, before).value_or(""))
               : std::nullopt;
    const auto covers = [](const std::unique_ptr<tool> &one) { return !one->covered().empty(); };
    // Bars hide something, so losing them needs a Yes. Tools that cover nothing go without a
    // question. The page is compared once more, as it may have changed while the question was
    // open.
    if (!drawn && std::ranges::any_of(tools.tools, covers) &&
        (!clv_yes_no(self,
                     lang_get_string("img_mng", "Bars that were drawn since this change go with it, and what "
                                                "they cover can be read. Take it back? Y/N")) ||
         is_gone(self) || !still_has_current() || current().seen() != page.seen()))
        return SIGNAL_GIVEN_UP;
    std::vector<int> stay;
    // The order matters, and the first failure ends it: for all, the later versions are purged,
    // then comes the step back, and then the drawing is stored for the version that is current by
    // now.
    const bool is_back = (!all || img_mng_purge_version_files(store, slot) == 0) &&
                         img_mng_undo_version_files(store, slot, &stay) == 0 &&
                         (!drawn || img_page_set_mask(*store, slot, before, *drawn) == 0);
    // Also after a failure, since some of the steps may have been done.
    refresh();
    if (!is_back)
        return tell_error(lang_get_string("img_mng", "ERROR: copy or rename file")), 1;
    if (count() != pages)
        tell_list();
    if (!stay.empty()) {
        // Slots become positions in the list as it is after the step back, because positions are
        // what the message names.
        std::ranges::transform(stay, stay.begin(),
                               [this](int part) { return file_list_position(*store->list, part); });
        tell_info(clv_strdup_printf(lang_get_string_fmt("img_mng",
                                                        "These pages were cut out of this one, and stay, "
                                                        "since somebody has worked on them: %s"),
                                    img_positions_text(stay).c_str())
                      .c_str());
    }
    return 0;
}

int clv_img_mng::purge_versions()
{
    if (!still_has_current())
        return 1;
    store_edits();
    // The error goes to the caller without a message, unlike in take_back().
    const int error = img_mng_purge_version_files(store, current().slot);
    refresh();
    return error;
}

// What the tools ask for is done to the page's file: zones are read, then the page is made anew. A turn that
// the view was asked for only turns the page, and what is drawn on it.
int clv_img_mng::apply_tools()
{
    GtkWidget *const view = current_view();
    // Job and page are noted before the waits below, which let others change both.
    const std::shared_ptr<img_store> opened = store;
    const img_seen drawn_on = current().seen();
    // Cleared before the first return, so that end_of() does not report the failure of earlier
    // work when there was nothing to do.
    page_error = 0;
    // The view forgets it: if it cannot be done now, no later page gets it.
    const page_turn turn = view ? clv_view_take_turn(view) : page_turn();
    // True if the picture itself is made anew. Tools that just want zones read leave it false and
    // get by with the first of the two works below.
    const bool is_rescan = turn.is_set() || (view && clv_view_tools_present(view, TOOL_PARLIST_CHANGES));
    if (!is_rescan && !(view && clv_view_tools_present(view, TOOL_PARLIST_FLAG_AFTER_SCAN)))
        return 0;
    if (!clv_view_wait_for_tools(view) || !waits_for_turn())
        return 1;
    const img_shown &page = current();
    if (!store || store != opened)
        return 1;
    if (view != current_view() || page.seen() != drawn_on) // another program has gone on to another page
        return tell_info(lang_get_string("img_mng", "Image manager busy")), 1;
    // A placeholder has no picture to work on, which is no error.
    if (!page.slot || page.flags & PLACEHOLDER_PRESENT)
        return 0;
    if (!still_has_current())
        return 1;
    store_edits();
    // A turn reads no zones: its list stays empty, and the rescan starts without the reading step.
    const tool_parlist to_read =
        turn.is_set() ? tool_parlist() : clv_view_get_parlist(view, TOOL_PARLIST_FLAG_AFTER_SCAN);
    tool_root &tools = clv_view_get_tool_root(view);
    virtual_rescan rescan =
        turn.is_set() ? page_drawing_turn(tools, page.slot, turn) : page_drawing_rescan(tools, page.slot);
    // Ties the work to the picture and version on show, so that it can be told from one that came
    // later.
    rescan.brought_by = page.brought_by;
    rescan.version = page.version;
    rescan.image_pause = img_job_get_property(*store, "JobProperties.MaskingDelayTime");
    // The failure is set in advance. If the work is stopped before its result arrives, end_of()
    // still finds the page not made anew.
    page_error = is_rescan ? VIRTUAL_RESCAN_ERR_STOPPED : VIRTUAL_RESCAN_OK; // until it is done
    // Holds its own copy of rescan, since it may be called after this method has returned.
    const auto run = [this, rescan] {
        begin_rescan();
        start([rescan](const std::shared_ptr<img_store> &job,
                       const std::stop_token &stop) { return virtual_rescan_run(job, rescan, stop); },
              [this](const virtual_rescan_result &result) { // it tells of errors itself
                  page_error = result.error;
                  end_rescan();
              });
    };
    if (to_read.empty())
        return run(), 0;
    start(
        [rescan, to_read](const std::shared_ptr<img_store> &job, const std::stop_token &stop) {
            return clv_do_after_scan(*job, rescan.slot, to_read, stop);
        },
        [this, job = store, page, is_rescan, run, // for scripts that wait it is one work
         at_work =
             std::make_shared<running>(is_rescan ? ACTIVE_PAGES : ACTIVE_FINISHING, store->paths.capture)](
            const std::vector<after_scan_zone> &read) {
            // Zones read from a picture that has changed since do not fit the page, and are
            // dropped.
            if (store != job || !is_still(*job, page))
                return;
            zones.store(page.slot, read);
            if (is_rescan && !is_gone(self) && store == job && !work_stop.stop_requested())
                run(); // the parts of a page go on from what was read
        });
    return 0;
}

// `begun`: 0, or why it has not.
int clv_img_mng::end_of(int begun)
{
    if (begun != 0 || !store)
        return begun;
    // Copied, because the wait must go on for this job even if the window opens another one.
    const std::string job = store->paths.capture;
    wait_for([&job](const std::stop_token &stop) {
        activity_wait([&job] { return !(activities(job) & ACTIVE_PAGES); }, stop);
    });
    if (is_gone(self))
        return 1;
    return page_error ? signal_fails("the page could not be made anew, and is as it was") : 0;
}

// What the screen shows is what leaves, or the user has said that it shall not.
bool clv_img_mng::settles_drawing()
{
    enum { APPLY, LEAVE_OUT };
    const std::shared_ptr<img_store> job = store;
    const img_shown page = current();
    if (!page.slot)
        return true;
    if (!still_has_current())
        return false;
    // Nothing is drawn that the picture lacks, so there is nothing to ask.
    if (!img_page_mask_changes(clv_view_get_save_str(current_view())))
        return true;
    const int answer = clv_status_ask(
        self, icon_get("dlg_question"),
        lang_get_string("img_mng", "What is drawn on this page is not in its picture yet. Shall "
                                   "it be applied first? Otherwise the file shows the page "
                                   "without it, and what it covers can be read."),
        {{lang_get_string("view", "Apply changes"), APPLY},
         {lang_get_string("finalize", "Without it"), LEAVE_OUT},
         {lang_get_string("common", "Cancel"), -1}});
    if (is_gone(self) || store != job || !is_still(*job, page) || current().slot != page.slot)
        return false;
    // Closing the question counts as Cancel: any answer but the two named ones gives false.
    if (answer != APPLY)
        return answer == LEAVE_OUT;
    const int pages = count();
    if (end_of(apply_tools()) != 0 || is_gone(self) || store != job)
        return false;
    // The rescan raises the version, but seen() does not cover that, which is why is_still()
    // compares versions separately. The same page in its new version passes.
    if (count() == pages)
        return current().seen() == page.seen();
    tell_info(lang_get_string("img_mng",
                              "This page has become several now. Choose the same again for each of "
                              "them."));
    return false;
}

// Saves what a rescan would disturb. Each call needs its end_rescan(), which the result function
// in apply_tools() makes for good and bad results alike.
void clv_img_mng::begin_rescan()
{
    kvn_script_signal_send("signal-cmd", "record-try");
    kvn_script_signal_send("signal-intern-img-mng-cmd", "push-mode");
}

// Whatever came of it, recordings and the put mode are as they were.
void clv_img_mng::end_rescan()
{
    kvn_script_signal_send("signal-cmd", "record-catch");
    kvn_script_signal_send("signal-intern-img-mng-cmd", "pop-mode");
}

// ---- other pages ----

int clv_img_mng::duplicate()
{
    if (!still_has_current())
        return 1;
    store_edits();
    page_error = 1; // until it is there
    start([slot = current().slot](const std::shared_ptr<img_store> &job,
                                  const std::stop_token &stop) { return img_duplicate(job, slot, stop); },
          [this](int slot) {
              // The work gives the slot of the copy, and 0 if there is none. Until then the 1 from
              // above stands, also when the work is stopped.
              page_error = !slot;
              if (page_error)
                  tell_error(lang_get_string("img_mng", "ERROR: copy or rename file"));
          });
    return 0;
}

// ---- pages that change their places ----

void clv_img_mng::move_pages(const std::vector<int> &slots, int beside, bool before)
{
    store_edits();
    start([=](const std::shared_ptr<img_store> &job,
              const std::stop_token &stop) { return img_mng_move(job, slots, beside, before, stop); },
          [this](int error) {
              tell_list(); // the names go by the places
              // Who stops the move himself needs no error message.
              if (error && !work_stop.stop_requested())
                  tell_error(lang_get_string("img_mng", "The pages cannot be moved."));
          });
    tell_working(lang_get_string("img-mng", "Move image files (Abort ESC)"));
}

void clv_img_mng::open_move_dialog()
{
    if (move_dialog)
        return window_present(move_dialog);
    move_dialog = clv_dlg_img_move_new();
    // The dialog may outlive this window, so the pointer is cleared only while the window is
    // there.
    on_signal(move_dialog, "destroy", unless_gone(self, [this] { move_dialog = nullptr; }));
    clv_dialog_set_transient_parent(move_dialog, self, false);
    if (GtkWidget *const view = current_view())
        clv_dialog_set_beside(move_dialog, clv_view_get_place_on_screen(view));
    gtk_widget_show(move_dialog);
}

// ---- where the next pages go ----

int clv_img_mng::put_place_holder(img_place to)
{
    if (!store)
        return 1;
    if (to.mode == PUT_REPLACE && !current().slot) {
        tell_info(lang_get_string("img_mng", "Nothing to replace"));
        return 1;
    }
    // The question comes first, since work may begin while it is open; the name below depends on
    // its answer.
    if (!ask_place(to) || refuses())
        return 1;
    const std::string name = clv_img_mng_get_next_user_name(self, to);
    if (img_mng_put_place_holder(store, to, name) == 0)
        return 0;
    tell_error(lang_get_string("img_mng", "The placeholder cannot be stored."));
    return 1;
}

bool clv_img_mng::set_mode(int mode)
{
    if (refuses())
        return false;
    // Without a page on show, a scan would have nothing to replace.
    if (mode == PUT_REPLACE && !current().slot) {
        tell_info(lang_get_string("img_mng", "Nothing to replace"));
        return false;
    }
    where->set_mode(mode);
    show_modes();
    return true;
}

// On or off; off is always PUT_APPEND.
int clv_img_mng::toggle_mode(int mode) { return !set_mode(where->mode() == mode ? int{PUT_APPEND} : mode); }

void clv_img_mng::show_modes() const
{
    // Each button is on if its own mode is set. In PUT_APPEND neither matches, and both go off.
    for (const auto &[signal, mode] : {std::pair("signal-img-mng-toggle-insert-mode", PUT_INSERT),
                                       {"signal-img-mng-toggle-replace-mode", PUT_REPLACE}})
        kvn_script_signal_update(nullptr, signal, UPDATE_OFF, where->mode() == mode ? "1" : "0");
    tell_place();
}
