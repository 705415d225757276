/*
 * Brings files into the job as pages and hands pages out as files, to a viewer, a folder, a
 * package or the printer. The dialog and the drop both lead to import_files(), whose work runs
 * through start(). If it stops at a picture it cannot read, import_behind() asks and starts it
 * again with the files behind that one, passing on the failures so far. Viewing, saving and
 * printing first let settles_drawing() decide about what is drawn but not yet applied. Dialogs let
 * other events run, so job and page are noted before them and compared afterwards.
 */
#include "img-window/clv_img_mng_members.h"

#include "config/kvn_env.h"
#include "config/working_folder.h"
#include "dialog/clv_ask.h"
#include "dialog/file_sel.h"
#include "dialog/icon.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/clv_sym_file.h"
#include "foundation/log.h"
#include "img-window/print_page.h"
#include "imgmng/img_package.h"
#include "imgmng/img_page.h"
#include "platform/gui_call.h"
#include "platform/process.h"
#include "script/signal_call.h"
#include "script/signal_command.h"
#include "view/clv_view.h"

#include <filesystem>

// Files that become pages, and pages that become files.

namespace
{

// What the content of a file asks its name to end with: a page that was turned is a TIFF file, though it was
// scanned as a JPEG one. Empty: nobody knows it.
std::string ending_of(const std::string &file)
{
    const int format = clv_read_img_format(file.c_str());
    return format > IMG_TYPE_NONE ? clv_get_img_ext(format) : "";
}

} // namespace

// Gives 0 once the import has begun, and ended tells of its result later. If it does not begin,
// ended is not called and the returned number is all the caller gets.
int clv_img_mng::import_files(std::vector<std::string> files, img_place to, bool move, import_end ended)
{
    if (!store || files.empty())
        return 1;
    if (!ask_place(to))
        return SIGNAL_GIVEN_UP;
    if (refuses())
        return 1;
    import_files({.files = std::move(files), .place = to, .move = move}, {}, ended);
    return 0;
}

// Does the work for the first attempt and for each one that goes on behind an unreadable file;
// failed_before carries the failures from one to the next.
void clv_img_mng::import_files(const img_import_job &work,
                               const std::vector<img_import_failure> &failed_before, const import_end &ended)
{
    store_edits();
    start([work](const std::shared_ptr<img_store> &job,
                 const std::stop_token &stop) { return img_import(job, work, stop); },
          [this, work, failed_before, ended](img_import_result result) {
              // Speaks of this attempt alone, so it must be worked out before the earlier failures
              // are mixed in.
              const bool is_whole = result.failed.empty() && !work_stop.stop_requested();
              // Earlier failures go to the front, so the last one in the list belongs to this
              // attempt. import_behind() names that file in its question.
              result.failed.insert(result.failed.begin(), failed_before.begin(), failed_before.end());
              // If the user goes on, the next attempt tells the result and calls ended, so nothing
              // may be said here.
              if (result.is_unsupported && import_behind(work, result, ended))
                  return;
              // Called even if the window is gone, as somebody may wait for it. A last attempt
              // without failures does not make up for files that were skipped before.
              if (ended)
                  ended(is_whole && failed_before.empty());
              if (is_gone(self))
                  return;
              if (result.failed.empty() && result.pages > 0)
                  tell(clv_status_ready_text(static_cast<size_t>(result.pages), count()).c_str(),
                       CLV_STATUS_READY);
              tell_left_out(result.failed);
          });
}

// Once, at the end: whoever hands over a hundred files need not sit beside them.
void clv_img_mng::tell_left_out(const std::vector<img_import_failure> &files) const
{
    if (files.empty())
        return;
    std::string text = lang_get_string("img_mng", "These files did not become pages:");
    // A file may fail halfway: with pages at 3, its first three pages are in the job and the line
    // says so. With 0, the name stands alone.
    for (const auto &[file, pages] : files) {
        text += '\n' + clv_str_valid(file);
        if (pages > 0)
            text +=
                ' ' + clv_strdup_printf(lang_get_string_fmt("img_mng", "(only the first %d pages)"), pages);
    }
    tell_error(text.c_str());
}

// The user may leave out a picture that nobody here can read. False: the import is over.
bool clv_img_mng::import_behind(img_import_job work, const img_import_result &result, const import_end &ended)
{
    // Noted before the question, to see afterwards whether the window still has the same job.
    const std::shared_ptr<img_store> job = store;
    const std::string question =
        lang_get_string("import-images", "Format not supported. Continue and skip image? Yes/No") +
        ('\n' + clv_str_valid(result.failed.back().file));
    // False also if no file is left behind the unreadable one. The caller then ends the import and
    // lists what was left out.
    if (!clv_yes_no(self, question.c_str()) || store != job || result.files >= work.files.size() || refuses())
        return false;
    // result.files counts the files that are dealt with, the unreadable one among them. Of 5 files
    // with a count of 3, the last two remain.
    work.files.erase(work.files.begin(), work.files.begin() + static_cast<std::ptrdiff_t>(result.files));
    // The rest goes on where this attempt ended, so the pages keep the order of the files.
    work.place = result.next;
    import_files(work, result.failed, ended);
    return true;
}

int clv_img_mng::choose_import()
{
    if (!store) // the main window lets the user open one
        kvn_script_signal_send("signal-kvn-job-edit");
    // Read after the signal, which may have opened a job, and may also have closed this window.
    const std::shared_ptr<img_store> job = store;
    if (is_gone(self) || !job) {
        if (!is_gone(self))
            tell_info(lang_get_string("img_mng", "Please create or load a scan job"));
        return 1;
    }
    const img_place to = place(); // others may change the job while he looks for files
    std::vector<std::string> files = file_sel_multiple(
        self, lang_get_string("import-images", "Import Images"), KVN_ENV.path_my_pictures.c_str(),
        {{lang_get_string("view", "All image files"),
          "*.tif;*.tiff;*.jpg;*.jpeg;*.png;*.bmp;*.pnm;*.pbm;*.pgm;*.ppm;*.zip"}});
    if (files.empty())
        return SIGNAL_GIVEN_UP;
    // The place belongs to the job from before the dialog, and must not be used in another one.
    if (store != job || refuses())
        return 1;
    return import_files(std::move(files), to);
}

// They come beside the current page.
void clv_img_mng::drop_files(GdkDragContext *drag, GtkSelectionData *data, guint time)
{
    std::vector<std::string> files;
    g_auto(GStrv) uris = gtk_selection_data_get_uris(data);
    // Addresses that name no local file give null and are left out.
    for (char **uri = uris; uri && *uri; ++uri)
        if (g_autofree char *file = g_filename_from_uri(*uri, nullptr, nullptr))
            files.emplace_back(file);
    gtk_drag_finish(drag, store && !files.empty(), FALSE, time); // whoever drags does not wait for answers
    // The questions come once the pointer is free again.
    gui_post(unless_gone(self, [this, files] {
        // Nothing usable was dropped, and the drag has been told so already.
        if (files.empty())
            return;
        // Brings the window up to date before the place is worked out. The window may be gone
        // afterwards.
        catch_up(0);
        if (is_gone(self))
            return;
        if (!store)
            tell_info(lang_get_string("img_mng", "Please create or load a scan job"));
        else if (!refuses())
            import_files(files, place(PUT_INSERT));
    }));
}

// A copy: whatever that program does, the page stays as it is.
int clv_img_mng::view_outside()
{
    if (!settles_drawing())
        return SIGNAL_GIVEN_UP;
    const img_shown &page = current();
    const std::string &file = page.file_for_others();
    if (file.empty() || !clv_exists(file.c_str()))
        return tell_info(lang_get_string("img_mng", "No image available")), 1;
    // Static, because the viewer reads the copy after this method has returned, so the folder must
    // not go with it.
    static const working_folder own("external-viewer");
    // The ending follows the content, since programs choose by it how to read a file. If the
    // content is not recognised, the copy is just called page.
    const std::string ending = ending_of(file),
                      copy = gen_path({own.path(), "page" + (ending.empty() ? "" : '.' + ending)});
    // The name is the same each time, so the copy from an earlier call makes way first.
    clv_unlink(copy.c_str());
    if (clv_copy_file(file.c_str(), copy.c_str()) != 0)
        return tell_error(lang_get_string("img_mng", "Error copy image file")), 1;
    // Without a viewer of the user's choice, the system opens the copy with whatever it has for
    // such files.
    const std::string viewer = clv_str_trim(kvn_env_get("USER_IMAGE_VIEWER"));
    const int error = viewer.empty() ? open_document(copy.c_str()) : process_start({viewer, copy});
    if (error)
        tell_error(
            (std::string(lang_get_string("img_mng", "The image viewer does not start")) + '\n' + viewer)
                .c_str());
    return error != 0;
}

void clv_img_mng::tell_saved(const std::string &file) const
{
    if (!is_gone(self))
        tell(clv_strdup_printf(lang_get_string_fmt("img_mng", "Saved: %s"), clv_str_valid(file).c_str())
                 .c_str(),
             CLV_STATUS_READY);
}

// Others may have worked on the job while he chose a name.
bool clv_img_mng::is_still(const img_store &job, const img_shown &page) const
{
    // The version is tested on its own: it may still be the same page, but cut or turned since.
    // The user is told here, so callers return without a message.
    const bool is = job.has(page.seen()) && job.entry(page.slot).version == page.version;
    if (!is && !is_gone(self))
        tell_info(lang_get_string("img_mng",
                                  "Somebody else has changed, deleted or replaced this page meanwhile."));
    return is;
}

int clv_img_mng::save_image()
{
    if (!settles_drawing())
        return SIGNAL_GIVEN_UP;
    // Copies, since others may go on in the window while the file dialog is open.
    const std::shared_ptr<img_store> job = store;
    const img_shown page = current();
    const std::string &file = page.file_for_others();
    if (file.empty()) {
        LogPrint(LOG_TIME, "img_mng_save_cb: no image present -> return\n");
        clv_status_msg(self, icon_get("dlg_error"), lang_get_string("img_mng", "ERROR: no image present"));
        return 1;
    }
    // A name may say folders, too; the file has the page's own.
    std::string name = clv_split_path_file(page.name.name).file;
    // If the content asks for another ending, it takes the place of the one from scanning: with
    // jpg and tif, scan.jpg becomes scan.tif. A name that does not end with the scanned one keeps
    // all it has, so a.b becomes a.b.tif.
    const std::string ending = ending_of(file), scanned = std::string(".") + clv_get_img_ext(page.format);
    if (!ending.empty())
        name = (name.ends_with(scanned) ? name.substr(0, name.size() - scanned.size()) : name) + '.' + ending;
    const std::string to = file_sel_write(
        self, lang_get_string("toolbar 0", "Save Image As"), kvn_env_get("MY_PICTURES_PATH").c_str(),
        name.c_str(), {{lang_get_string("img_mng", "All files(*.*)"), "*"}}, ending.c_str());
    if (to.empty())
        return SIGNAL_GIVEN_UP;
    // The folder is remembered before the page is tested, so the next dialog opens there even if
    // this saving fails.
    kvn_env_set(SYM_PATH, "MY_PICTURES_PATH", clv_split_path_file(to).directory.c_str());
    if (!is_still(*job, page))
        return 1;
    if (clv_copy_file(file.c_str(), to.c_str()) != 0) {
        LogPrint(LOG_TIME, "img_mng_save_cb: ERROR copy image\n");
        if (!is_gone(self))
            clv_status_msg(self, icon_get("dlg_error"), lang_get_string("img_mng", "ERROR: copy image"));
        return 1;
    }
    return tell_saved(to), 0;
}

// The page with all that belongs to it, for another job.
int clv_img_mng::save_package()
{
    const std::shared_ptr<img_store> job = store;
    const img_shown page = current();
    if (!page.slot) {
        tell_info(lang_get_string("img_mng", "No image available"));
        return 1;
    }
    if (!still_has_current())
        return 1;
    // The package holds the page as it was scanned. Any later version, or a drawing that is not
    // applied yet, would be missing from it, and the user has to agree to that.
    if ((page.version > 0 || img_page_mask_changes(clv_view_get_save_str(current_view()))) &&
        !clv_yes_no(self,
                    lang_get_string("img_mng", "The package gets the page as it was scanned. What was cut, "
                                               "turned or covered since is not in it, and what is covered "
                                               "can be read. Save it? Y/N")))
        return SIGNAL_GIVEN_UP;
    // Folders and the last ending are taken off: a/scan7.tif becomes scan7.img.zip.
    const std::string name =
        std::filesystem::path(page.name.name).filename().replace_extension().string() + ".img.zip";
    const std::string to = file_sel_write(
        self, lang_get_string("img_mng", "Save as a package"), kvn_env_get("MY_PICTURES_PATH").c_str(),
        name.c_str(), {{lang_get_string("img_mng", "Image zip file(*.img.zip)"), "*.img.zip"}});
    if (to.empty())
        return SIGNAL_GIVEN_UP;
    if (!is_still(*job, page))
        return 1;
    if (img_package_write(*job, page.slot, to) == 0)
        return tell_saved(to), 0;
    if (!is_gone(self))
        tell_error(
            (std::string(lang_get_string("img_mng", "This file cannot be written:")) + '\n' + to).c_str());
    return 1;
}

int clv_img_mng::print()
{
    // Static, so one printing window counts for all image managers of the program.
    static bool asks = false; // for the printer, in a window of GTK's own
    if (asks)
        return signal_fails("the window for printing is open already");
    // Comes before asks is set. Giving up here must not leave printing locked.
    if (!settles_drawing())
        return SIGNAL_GIVEN_UP;
    const img_shown page = current();
    if (page.image.path.empty())
        return clv_status_msg(self, icon_get("dlg_error"),
                              lang_get_string("img_mng", "ERROR: no image present")),
               1;
    asks = true;
    print_page(self, page.image.path, page.name.name,
               [tell = unless_gone(self, [this](const std::string &error) { tell_error(error.c_str()); })](
                   const std::string &error) {
                   // Cleared outside unless_gone(), since the flag is shared: it has to be freed
                   // even if this window has closed meanwhile. Just the message needs the window.
                   asks = false;
                   if (!error.empty())
                       tell(error);
               });
    return 0;
}
