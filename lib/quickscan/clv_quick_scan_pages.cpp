/*
 * Lays out one to four views in a grid, shows in them the pages that are to be saved next, and
 * brings those pages into files or into the main program. The views, the page list and the
 * session's names are shared: names are proposed per view, shown there, and moved on after each
 * saving. Saving runs in the order plan, check, hand over, mark as saved, and only then are pages
 * dropped, since a plan refers to pages by their index. The slow steps run inside wait_for or
 * hand_over while the window may be closed, hence the is_gone checks after them. Folders that
 * killed programs left behind are taken over here too, and left to the next window if their pages
 * are still unsaved.
 */
#include "dialog/clv_ask.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "dialog/wait_for.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "image/img_type.h"
#include "parameters/drx_par_entry.h"
#include "platform/gui_call.h"
#include "platform/process.h"
#include "quickscan/clv_pad_dialog.h"
#include "quickscan/clv_quick_scan_members.h"
#include "quickscan/pad_record.h"
#include "script/signal_properties.h"
#include "view/clv_view.h"

#include <algorithm>

namespace
{

// A line each; of many only the first.
std::string list_of(const char *text, const std::vector<std::string> &paths)
{
    // Keeps a question readable: of 30 paths the first 12 are listed, and nothing says that there
    // are more.
    constexpr size_t MOST = 12;
    std::string all = text;
    for (size_t i = 0; i < paths.size() && i < MOST; ++i)
        all += paths[i] + "\n";
    return all;
}

} // namespace

// ---- the views ----

// Back sides and halves of a page have a view each.
void clv_quick_scan::follow_settings()
{
    // scan_ended calls this again, so a change of settings during a scan is made up for then.
    if (activities() & ACTIVE_QUICK_SCAN) // its pages are on their way into these
        return;
    const auto held = par();
    const bool has_back = held && drx_par_is_set(*held, "duplex", "on"),
               has_halves = held && drx_par_is_set(*held, "splitting", "auto");
    // Two is the limit each way: least_columns of 1 with halves gives 2 columns, and least_rows of
    // 3 would still give 2 rows. Without a scanner only the least values count.
    const int new_columns = std::clamp(std::max(least_columns, has_halves ? 2 : 1), 1, 2),
              new_rows = std::clamp(std::max(least_rows, has_back ? 2 : 1), 1, 2);
    // Building anew loses the focus and loads the images again, so it is done only when the grid
    // really differs.
    if (new_columns != columns || new_rows != rows || session.is_reverse != is_reverse)
        build_views(new_columns, new_rows);
}

// Replaces the whole grid. The indices in `views` run along the rows: with 2 columns and 2 rows,
// view 2 begins the second row. Pages, session names and the focus all refer to views by this
// index.
void clv_quick_scan::build_views(int new_columns, int new_rows)
{
    columns = new_columns;
    rows = new_rows;
    is_reverse = session.is_reverse;
    // Emptied before the old grid is destroyed, so that no pointers to dead widgets stay behind.
    views.clear();
    focus = -1;
    if (GtkWidget *const before = gtk_bin_get_child(GTK_BIN(view_frame)))
        gtk_widget_destroy(before);
    GtkWidget *const grid = gtk_vbox_new(TRUE, 2);
    // Packing from the end turns the grid round in both directions: view 0 of a 2 by 2 grid is
    // then at the bottom right, while the indices stay the same.
    const auto pack = is_reverse ? gtk_box_pack_end : gtk_box_pack_start;
    for (int y = 0; y < rows; ++y) {
        GtkWidget *const row = gtk_hbox_new(TRUE, 2);
        pack(GTK_BOX(grid), row, TRUE, TRUE, 0);
        for (int x = 0; x < columns; ++x) {
            GtkWidget *const view = clv_view_new("ClvViewQuickScan", SELECT_MAGNIFIER);
            clv_view_set_app(view, APP_PAD);
            clv_view_set_x_y(view, columns, rows);
            clv_view_set_kvn_script_common(view);
            clv_view_set_kvn_classic(view, true);
            clv_view_set_vr_buttons_sensitive(view, false);
            clv_view_set_active_tool(view, SELECT_PAN);
            clv_view_set_drx_par(view, par());
            // The size before push_back is the index that this view is about to get.
            clv_view_set_image_pos(view, static_cast<int>(views.size()));
            clv_view_set_focus_cb(view, [this](int position) { set_focus(position); });
            clv_view_set_status_func(view, [this](const char *text, uint32_t flags) {
                return clv_status_put(status, text, flags);
            });
            clv_view_edit_del(view); // the names are in the session
            pack(GTK_BOX(row), view, TRUE, TRUE, 0);
            views.push_back(view);
        }
    }
    // The grid has to be in the frame first, because arrange_views finds it there as the frame's
    // child.
    gtk_container_add(GTK_CONTAINER(view_frame), grid);
    arrange_views();
    gtk_widget_show_all(grid);
    show_pages();
}

// Pages are upright: both sides stand beside each other wherever they are larger so.
void clv_quick_scan::arrange_views()
{
    const GtkAllocation &room = view_frame->allocation;
    GtkOrientable *const rows_of_views = GTK_ORIENTABLE(gtk_bin_get_child(GTK_BIN(view_frame)));
    // A frame of 800 by 1000 counts as wide, since 1120 is more than 1000, and one of 600 by 900
    // does not, with 840 against 900. This matters for a single column only; two columns keep
    // their rows below each other.
    const bool is_wide = room.width * 1.4 > room.height;
    const auto wanted = columns == 1 && is_wide ? GTK_ORIENTATION_HORIZONTAL : GTK_ORIENTATION_VERTICAL;
    if (gtk_orientable_get_orientation(rows_of_views) != wanted) // else it is laid out again and again
        gtk_orientable_set_orientation(rows_of_views, wanted);
}

// Those that are saved next.
void clv_quick_scan::show_pages()
{
    // One entry for each view: the index of the page to show there, or nothing.
    const auto next = pad_list_next(pages, views.size());
    int first = -1; // that has a page
    // Runs backwards so that `first` ends as the lowest view with a page: with pages in views 1
    // and 3 it is 1. Without any page it stays -1, and no view gets the focus.
    for (size_t i = views.size(); i-- > 0;) {
        if (next[i]) {
            show_page(i, *next[i]);
            first = static_cast<int>(i);
        } else {
            clear_view(i);
        }
    }
    set_focus(first);
}

void clv_quick_scan::clear_view(size_t view)
{
    clv_view_cleanup(views[view]);
    clv_view_set_n_m(views[view], 0, 0);
}

void clv_quick_scan::show_page(size_t view, size_t page)
{
    GtkWidget *const widget = views[view];
    // A saved page shows the name it was saved under, an unsaved one the name proposed for its
    // view.
    const std::string &name = pages[page].is_saved ? pages[page].name : session.names[view];
    clv_view_put_preview(widget, {.file = pages[page].preview, .name = name, .force = true});
    clv_view_put_image(widget, {.file = pages[page].image, .name = name, .force = true});
    clv_view_set_n_m(widget, static_cast<int>(page) + 1, static_cast<int>(pages.size()));
}

// Gives each view the number of the last page that went to it, pages being dealt out in turn. With
// 5 pages and 2 views, view 0 gets 0 + 4 / 2 * 2 + 1 = 5 and view 1 gets 1 + 3 / 2 * 2 + 1 = 4.
// Views beyond the number of pages are left out, as count - 1 - i would wrap round below zero.
void clv_quick_scan::show_numbers()
{
    const size_t count = pages.size(), places = views.size();
    for (size_t i = 0; i < std::min(count, places); ++i)
        clv_view_set_n_m(views[i], static_cast<int>(i + (count - 1 - i) / places * places + 1),
                         static_cast<int>(count));
}

// With -1 no index matches, so all views become inactive.
void clv_quick_scan::set_focus(int view)
{
    focus = view;
    for (size_t i = 0; i < views.size(); ++i)
        clv_view_set_active(views[i], static_cast<int>(i) == view);
}

// ---- what the disk has of them ----

void clv_quick_scan::take_left()
{
    std::vector<pad_list> scans;
    // Only folders whose records still give pages are kept in `left`; they have to stay there as
    // long as their pages are in the list.
    for (working_folder &each : working_folder::take_over("quick-scan"))
        if (const pad_list found = pad_record_read(each.path()); !found.empty()) {
            scans.push_back(found);
            left.push_back(std::move(each));
        }
    // Whole scans are put in order by the time of their first page, and the pages within a scan
    // keep theirs. front() is allowed because empty lists were not added.
    std::ranges::sort(scans, {}, [](const pad_list &scan) { return scan.front().scan_time; });
    for (const pad_list &scan : scans)
        pages.insert(pages.end(), scan.begin(), scan.end());
}

// `most` must not be greater than the number of pages. With 0 no page goes, but the folders in
// `left` are still given up if the list is empty by now; save_all relies on that.
void clv_quick_scan::drop_pages(size_t most)
{
    const auto end = pages.begin() + static_cast<ptrdiff_t>(most);
    // The records are ended before the entries go, as the entries hold their paths.
    std::for_each(pages.begin(), end, [](const pad_list_entry &page) { pad_record_end(page.record); });
    pages.erase(pages.begin(), end);
    // A single remaining page keeps all the folders, wherever it came from.
    if (!pages.empty())
        return;
    for (const working_folder &each : left)
        pad_record_tidy(each.path(), {});
    left.clear();
}

// Their user was not asked about them, or a disk was away.
void clv_quick_scan::leave_pages()
{
    std::erase_if(pages, [](const pad_list_entry &page) { return page.is_saved; });
    // Our own folder joins the others, so that one loop treats them alike.
    if (folder)
        left.push_back(std::move(*folder));
    folder.reset();
    // The remaining pages tell which records are still needed. leave() has to come before the list
    // of folders is cleared, which destroys them.
    for (working_folder &each : left) {
        pad_record_tidy(each.path(), pages);
        if (!pages.empty())
            each.leave();
    }
    left.clear();
}

// ---- saving ----

int clv_quick_scan::save_images()
{
    // Returns 1 when there is nothing to save or a saving is already going on, and 0 otherwise,
    // even if the user changes their mind on the way.
    if (pages.empty())
        return tell_info(lang_get_string("quick_scan", "No image available")), 1;
    if (is_saving)
        return 1;
    if (is_standalone && pad_list_unsaved(pages) == 0) // after each scan by itself
        return tell_info(lang_get_string("quick_scan", "All images are saved.")), 0;
    // Dialogs and waiting let other commands in. While this is set, scan() and
    // clv_quick_scan_give_images refuse to touch the pages.
    is_saving = true; // the pages stay as they are
    if (is_standalone)
        save_all();
    else
        while (save_one()) {
        }
    is_saving = false;
    return 0;
}

void clv_quick_scan::save_all()
{
    const bool moves = session.captures_there;
    std::vector<pad_save_file> files;
    pad_session_names proposed = session.names; // which the views show meanwhile
    // The worker fills a local copy, and the session takes it over only when the wait has ended.
    wait_for([&](const std::stop_token &) { proposed = pad_save_propose(pages, session); });
    session.names = proposed;
    // Files that are moved have their place already, so the user is asked for names only when they
    // are copied.
    if (is_gone(self) || (!moves && !choose_names()))
        return;
    // Planned after choose_names, which reads the session again and may bring other names and
    // another folder.
    wait_for([this, &files](const std::stop_token &) { files = pad_save_plan(pages, session, true); });
    if (is_gone(self) || !may_save(files))
        return;
    hand_over([&files, moves] { pad_save(files, moves); });
    if (is_gone(self))
        return;
    // Must come before the erasing: the files name their pages by index, and a shorter list would
    // shift these.
    have_saved(files);
    std::erase_if(pages, [](const pad_list_entry &page) { return page.is_saved; });
    // Drops no page, but lets go of the folders in `left` if everything is saved.
    drop_pages(0);
    show_pages();
    tell_ready();
    if (!files.empty() && pages.empty()) // nobody has typed the other names, nor always the folder
        tell((files.size() == 1
                  ? lang_get_string("quick_scan", "Copy succesfull") + (": " + files.front().to)
                  : clv_strdup_printf(lang_get_string_fmt("quick_scan", "%zu images are saved: %s to %s"),
                                      files.size(), files.front().to.c_str(), files.back().name.c_str()))
                 .c_str(),
             CLV_STATUS_IDLE);
    // Pages that failed are still in the list and on show, so they can be saved again.
    tell_failures(files);
}

// The user sees the first sheet, and names it; the others go on from there.
bool clv_quick_scan::choose_names()
{
    // After a long scan the views show its last pages, while the names asked for belong to the
    // first ones.
    if (pages.size() > views.size())
        show_pages();
    // Marks the views that have pages, so each page's view must be an index into the session's
    // names.
    std::vector<bool> used(session.names.size());
    for (const pad_list_entry &page : pages)
        used[page.view] = true;
    // The dialog works on the stored session: the names are written before it opens, and
    // everything is read back after it. If it is cancelled, nothing is read back.
    pad_session_set_names(session_directory, session.names);
    return clv_pad_dialog_save(self, session_directory, used) && read_session();
}

void clv_quick_scan::have_saved(const std::vector<pad_save_file> &files)
{
    // The next names are worked out before pad_list_saved changes the pages; save_one keeps the
    // same order.
    session.names = pad_save_names_after(pages, files, session.names);
    pad_session_set_names(session_directory, session.names);
    pad_list_saved(pages, files, session.captures_there);
}

bool clv_quick_scan::may_save(const std::vector<pad_save_file> &files) const
{
    const pad_save_obstacles found = pad_save_check(files);
    const auto refuse = [this](const std::string &text) {
        clv_status_msg(self, icon_get("dlg_error"), text.c_str());
        return false;
    };
    // Locked files end the matter without a question, even if others could be overwritten. With
    // neither kind found, the answer is yes.
    if (!found.locked.empty())
        return refuse(
            list_of(lang_get_string("pad-dialog", "WARNING: Can't overwrite File/s:\n"), found.locked));
    return found.existing.empty() ||
           ask(list_of(lang_get_string("pad-dialog", "WARNING: File/s exist, overwrite Y/N:\n"),
                       found.existing));
}

void clv_quick_scan::tell_failures(const std::vector<pad_save_file> &files) const
{
    std::vector<std::string> failed;
    for (const pad_save_file &file : files)
        if (!file.error.empty())
            failed.push_back(file.to + ": " + file.error);
    if (!failed.empty())
        tell_error(list_of(lang_get_string("pad-dialog", "These images are not saved:\n"), failed));
}

// In the main program the pages go into its job. They can become files as well, from the one on that the user
// works with, as long as he goes on. True: the next one is on show.
bool clv_quick_scan::save_one()
{
    // Without a focus, -1 becomes 0 and the first view counts. The page is found by the image that
    // the view shows, not by its place in the list.
    const auto page =
        std::ranges::find(pages, clv_view_get_page(views[static_cast<size_t>(std::max(focus, 0))]).image_name,
                          &pad_list_entry::image);
    if (page == pages.end())
        return tell_info(lang_get_string("quick_scan", "No image available")), false;
    const int format = clv_read_img_format(page->file().c_str());
    if (format <= IMG_TYPE_NONE)
        return tell_error(lang_get_string("quick_scan", "Unknown image format")), false;
    if (page->is_saved && !ask(lang_get_string("quick_scan", "This image is saved, save it again Y/N ?")))
        return false;
    std::vector<pad_save_file> files; // each page has its name, whichever is saved first
    // The plan covers all pages, though only one is saved, and the entry of this page is then
    // looked up by its index.
    wait_for([&](const std::stop_token &) { files = pad_save_plan(pages, session, false); });
    const auto file =
        std::ranges::find(files, static_cast<size_t>(page - pages.begin()), &pad_save_file::page);
    if (is_gone(self) || file == files.end())
        return false;
    const std::string title = clv_strdup_printf("%s %zu/%zu", lang_get_string("quick_scan", "Save Image"),
                                                file->page + 1, pages.size()),
                      to = file_sel_write(self, title.c_str(), session.image_path.c_str(), file->name.c_str(),
                                          {}, clv_get_img_ext(format));
    if (to.empty() || is_gone(self))
        return false;
    // The user's choice replaces what the plan had proposed for this page.
    const path_parts parts = clv_split_path_file(to);
    file->name = clv_del_file_ext(parts.file);
    file->to = to;
    file->replaces = true; // the chooser has asked
    file->is_proposed = false;
    // Only this file is handed over. Its result goes back into the plan afterwards, so that the
    // next names are worked out from all files together.
    std::vector<pad_save_file> chosen = {*file};
    hand_over([&chosen] { pad_save(chosen, false); });
    if (is_gone(self))
        return false;
    *file = chosen.front();
    session.names = pad_save_names_after(pages, files, session.names);
    pad_list_saved(pages, files, false);
    // The folder of the session is not changed after a failure, and false ends the loop in
    // save_images.
    if (!file->is_saved)
        return tell_error(std::string(lang_get_string("quick_scan", "Error copy file")) + "\n" + to + ": " +
                          file->error),
               false;
    session.image_path = parts.directory; // where the next one goes, too
    // Puts the focus on the next unsaved page, which the next round of save_images then takes.
    show_pages();
    const bool is_last = pad_list_unsaved(pages) == 0;
    const std::string told = std::string(lang_get_string("quick_scan", "Copy succesfull")) + ": " +
                             parts.file + (is_last ? "" : ". " + text_of_waiting());
    tell(told.c_str(), is_last ? CLV_STATUS_IDLE : CLV_STATUS_INFO);
    return !is_last;
}

// The lock is held during the whole work, so keep_pages can wait for its end by taking the same
// lock. When this returns the work is done, and callers read its results at once.
void clv_quick_scan::hand_over(const std::function<void()> &work)
{
    wait_for([&](const std::stop_token &) {
        const gui_caller its(this);
        const std::lock_guard held(handing_over);
        work();
    });
}

void clv_quick_scan::keep_pages()
{
    // Stopped first, then waited for, then any handing over is let through: only after that does
    // the list hold its final pages.
    drx_scan_stop(*engine);
    drx_scan_wait(*engine); // the page that has just arrived counts
    gui_call_while(this, [this] { const std::lock_guard its_end(handing_over); });
    // A page whose record file is gone has been taken by someone, so it counts as saved and is not
    // written twice. A page that never had a record keeps its mark.
    for (pad_list_entry &page : pages) // whoever had begun has no time to say what became of them
        page.is_saved |= !page.record.empty() && !clv_exists(page.record.c_str());
    if (pad_list_unsaved(pages) == 0)
        return;
    std::vector<pad_save_file> files = pad_save_plan(pages, session, false);
    pad_save(files, session.captures_there);
    have_saved(files);
}

void clv_quick_scan::save_left()
{
    // Only for pages taken over from `left`, in a window of its own with automatic saving; in
    // other cases the user decides.
    if (!is_standalone || !session.auto_save || left.empty() || pad_list_unsaved(pages) == 0)
        return;
    std::vector<pad_save_file> files;
    is_saving = true;
    hand_over([&] {
        files = pad_save_plan(pages, session, false);
        pad_save(files, session.captures_there);
    });
    is_saving = false;
    // Done even if the window has gone, so that marks and names agree with the files.
    have_saved(files);
    if (is_gone(self))
        return;
    show_pages();
    tell_failures(files);
}

// ---- elsewhere ----

int clv_quick_scan::view_outside()
{
    constexpr size_t MANY = 10;
    if (pages.empty())
        return tell_info(lang_get_string("img_mng", "No image available")), 1;
    // Ten pages open without a question, eleven ask. A no returns 0, as it is not a failure.
    if (pages.size() > MANY &&
        !ask(clv_strdup_printf(lang_get_string_fmt("quick_scan", "Open %zu images Y/N ?"), pages.size())))
        return 0;
    // Static, so the copies outlast this call and the window, and a viewer can still read them.
    static const working_folder own("external-viewer");
    // A copy, so that the loop does not depend on the list, which a new scan empties.
    const pad_list shown = pages;
    for (size_t i = 0; i < shown.size(); ++i) {
        const std::string &image = shown[i].file();
        const std::string copy =
            gen_path({own.path(), clv_strdup_printf("%02zu.%s", i + 1,
                                                    clv_get_img_ext(clv_read_img_format(image.c_str())))});
        // An earlier call used the same names, such as 01 with the extension of the format, so the
        // old copy is removed first.
        clv_unlink(copy.c_str());
        if (clv_copy_file(image.c_str(), copy.c_str()) != 0)
            return tell_error(lang_get_string("img_mng", "Error copy image file")), 1;
        const std::string &viewer = session.image_viewer;
        if (viewer.empty() ? open_document(copy.c_str()) : process_start({viewer, copy}))
            return tell_error(std::string(lang_get_string("img_mng", "The image viewer does not start")) +
                              "\n" + viewer),
                   1;
    }
    return 0;
}

// ---- for the main program ----

const pad_list &clv_quick_scan_get_img_list(GtkWidget *quick_scan) { return quick_scan_of(quick_scan).pages; }

// Lets `take` have the pages on another thread and returns how many remain. `take` says how many
// it took from the front, and that must not be more than it was given. With 5 pages of which 2 are
// saved it sees 3; if it takes 2, one remains and 1 is returned.
size_t clv_quick_scan_give_images(GtkWidget *quick_scan,
                                  const std::function<size_t(const pad_list &pages)> &take)
{
    clv_quick_scan &self = quick_scan_of(quick_scan);
    if (std::exchange(self.is_saving, true)) // they are on their way elsewhere
        return self.pages.size();
    if (pad_list_unsaved(self.pages) > 0) // else all of them once more
        std::erase_if(self.pages, [](const pad_list_entry &page) { return page.is_saved; });
    size_t taken = 0;
    self.hand_over([&] { taken = take(self.pages); });
    self.is_saving = false;
    // Done whether or not the window still exists, as the pages have changed hands.
    self.drop_pages(taken);
    if (!is_gone(self.self)) {
        self.show_pages();
        self.tell_ready();
    }
    return self.pages.size();
}
