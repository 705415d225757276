/*
 * Lets a script replace the current page's picture with one it makes, and apply or take back the
 * tools' changes. The state between the calls is in opened, which only the GUI thread touches:
 * VrBegin fills it, VrGetSrcImageFile notes the page, and VrCommit or VrAbort clears it. VrCommit
 * runs the rescan itself on the calling thread, between begin_rescan and end_rescan on the GUI
 * thread.
 */
#include "img-window/embedded_vr.h"

#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "img-window/embedded_members.h"
#include "imgmng/virtual_rescan.h"

namespace
{

// What VrBegin has opened. Of the GUI thread.
struct script_rescan {
    std::shared_ptr<img_store> job; // null: nothing is open
    std::stop_token script;
    img_seen page = {}; // whose picture the script has taken

    // What was opened for another job does not count once the window has changed jobs.
    bool is_open(const clv_img_mng &self) const { return job && job == self.store; }
    // A token that can no longer be stopped has lost its source, so its script has ended. A
    // default token counts as left from the start.
    bool is_left() const { return script.stop_requested() || !script.stop_possible(); }
    std::string made() const { return gen_path({job->paths.capture, "tmp", "vr-image.tmp"}); }
};
script_rescan opened;

void remove_made(const script_rescan &rescan)
{
    if (rescan.job)
        clv_unlink(rescan.made().c_str());
}

} // namespace

int VrBegin(const std::stop_token &stop)
{
    return with_img_mng(stop, 1, [stop](const clv_img_mng &self) {
        // What an ended script left open does not block; it is replaced below.
        if ((opened.is_open(self) && !opened.is_left()) || !self.current().slot)
            return 1;
        opened = {self.store, stop, self.current().seen()};
        remove_made(opened); // or an old one would pass for the new one
        return 0;
    });
}

std::string VrGetSrcImageFile(const std::stop_token &stop)
{
    return with_img_mng(stop, std::string(), [](const clv_img_mng &self) {
        // The new version goes to the page whose source was asked for last, even if the user moves
        // on before VrCommit.
        if (opened.is_open(self) && self.current().slot)
            opened.page = self.current().seen();
        return self.current().image.is_missing ? "" : self.current().image.path;
    });
}

std::string VrGetDstImageFile(const std::stop_token &stop)
{
    return with_img_mng(stop, std::string(),
                        [](const clv_img_mng &self) { return opened.is_open(self) ? opened.made() : ""; });
}

int VrCommit(const std::stop_token &stop)
{
    script_rescan rescan;
    const auto begin = [&rescan] {
        GtkWidget *const manager = embedded_img_mng();
        // Refused unless the rescan belongs to the job on show, the page is still in it and the
        // script has written its file.
        if (!manager || !opened.is_open(manager_of(manager)) || !opened.job->has(opened.page) ||
            !clv_exists(opened.made().c_str()))
            return;
        manager_of(manager).store_edits();
        manager_of(manager).begin_rescan();
        // Set last, so that a null job tells the caller that nothing has begun.
        rescan = opened;
    };
    if (embedded_img_mng_wait_for_ready(stop) != 0 || !gui_call(begin, stop) || !rescan.job)
        return 1;
    const virtual_rescan_result result = virtual_rescan_run(
        rescan.job,
        {.slot = rescan.page.slot, .brought_by = rescan.page.brought_by, .picture = rescan.made()}, stop);
    gui_call([&] { // also after a stop
        // Only success closes it. After an error it stays open, and the script can write the file
        // again and commit once more.
        if (result.error == VIRTUAL_RESCAN_OK)
            remove_made(std::exchange(opened, {}));
        if (GtkWidget *const manager = embedded_img_mng()) {
            manager_of(manager).end_rescan();
            manager_of(manager).refresh();
        }
    });
    return result.error;
}

int VrAbort(const std::stop_token &stop)
{
    return with_img_mng(stop, 1, [](const clv_img_mng &) {
        // With nothing open this does nothing and still gives 0.
        remove_made(std::exchange(opened, {}));
        return 0;
    });
}

int VrConfirm(const std::stop_token &stop)
{
    return when_img_mng_done(stop, [](clv_img_mng &self) { return self.apply_tools(); });
}

int VrUndo(const std::stop_token &stop)
{
    return when_img_mng_idle(stop, [](clv_img_mng &self) { return self.take_back(false); });
}

int VrUndoAll(const std::stop_token &stop)
{
    return when_img_mng_idle(stop, [](clv_img_mng &self) { return self.take_back(true); });
}
