/*
 * Carries out on the GUI thread what scripts ask of the image manager that registered first.
 * Reading goes through with_img_mng at once, changes through when_img_mng_idle after the job's
 * activities have ended, and duplicating and rotating through when_img_mng_done, which also
 * fetches the error of their end. An import has two steps: the script's thread gathers file names
 * in its own list, then hands the whole list over and waits for a callback.
 */
#include "img-window/embedded_members.h"

#include "commands/awaited.h"
#include "foundation/log.h"
#include "view/clv_view.h"

#include <cmath>

namespace
{

GtkWidget *registered; // null: none. Of the GUI thread
// Each script has a thread of its own, and gathers its own files.
thread_local std::vector<std::string> import_list;

int go_to_image(const std::stop_token &stop, img_search_way way)
{
    return when_img_mng_idle(stop, [way](clv_img_mng &self) { return self.search(SEARCH_IMAGE, way); });
}

int set_display(const std::stop_token &stop, bool preview)
{
    return when_img_mng_idle(stop, [preview](clv_img_mng &self) {
        clv_img_mng_set_display_preview(self.self, preview);
        return 0;
    });
}

} // namespace

void embedded_img_mng_init(GtkWidget *manager)
{
    // A second window does not take over while the first is registered.
    if (!registered)
        registered = manager;
}

void embedded_img_mng_deinit(GtkWidget *manager)
{
    // A window that was never registered can go without cutting scripts off from the one that is.
    if (registered == manager)
        registered = nullptr;
}

GtkWidget *embedded_img_mng()
{
    if (!registered)
        LogPrint(LOG_TIME, "ERROR: there is no image manager for a script\n");
    return registered;
}

int embedded_img_mng_wait_for_ready(const std::stop_token &stop)
{
    if (g_main_context_is_owner(nullptr)) // the GUI thread, which must not wait for itself
        return 0;
    // The path is copied out on the GUI thread, so the wait below needs nothing of the window.
    // Without a manager or a job it is empty, and nothing is waited for.
    const std::string job = with_img_mng(stop, std::string(), [](const clv_img_mng &self) {
        return self.store ? self.store->paths.capture : "";
    });
    if (!job.empty())
        activity_wait([&job] { return !activities(job); }, stop);
    return stop.stop_requested();
}

int ImgMngIfImageAvail(const std::stop_token &stop)
{
    return with_img_mng(stop, 1, [](const clv_img_mng &self) { return self.count(); });
}

int ImgMngFirstImage(const std::stop_token &stop) { return go_to_image(stop, GO_FIRST); }
int ImgMngNextImage(const std::stop_token &stop) { return go_to_image(stop, GO_NEXT); }

int ImgMngSetImagePos(int position, const std::stop_token &stop)
{
    return when_img_mng_idle(stop, [position](clv_img_mng &self) {
        // A position below 1 moves nothing; the script just learns where the user is.
        if (position >= 1)
            self.go_to(img_position_near(position, self.count()));
        return self.current().position;
    });
}

int ImgMngGetImagePos(const std::stop_token &stop)
{
    return with_img_mng(stop, 1, [](const clv_img_mng &self) { return self.current().position; });
}

int ImgMngIfImageMarked(const std::stop_token &stop)
{
    return with_img_mng(stop, 1, [](const clv_img_mng &self) { return int{self.current().is_marked}; });
}

int ImgMngDeleteImage(int ask, const std::stop_token &stop)
{
    return when_img_mng_idle(stop, [ask](clv_img_mng &self) { return int{self.remove(ask != 0)}; });
}

int ImgMngDuplicateImage(const std::stop_token &stop)
{
    return when_img_mng_done(stop, [](clv_img_mng &self) { return self.duplicate(); });
}

int ImgMngRotateImage(double degrees, const std::stop_token &stop)
{
    return when_img_mng_done(stop, [degrees](clv_img_mng &self) {
        if (!self.current().slot)
            return 1;
        // Whole turns and fractions are dropped: 450.7 leaves 90.7 and turns by 90. Infinity and
        // NaN become 0, and 0 or less turns nothing but still counts as done.
        const int angle = std::isfinite(degrees) ? static_cast<int>(fmod(degrees, 360)) : 0;
        return angle > 0 ? clv_view_rotate(self.current_view(), angle, 1) : 0;
    });
}

// ---- import ----

int ImgMngImportClr(const std::stop_token &stop)
{
    // Cleared here and not in the work below, since on the GUI thread the same name means another
    // list.
    import_list.clear();
    return with_img_mng(stop, 1, [](const clv_img_mng &) { return 0; });
}

int ImgMngImportAddImage(const char *file, const std::stop_token &stop)
{
    import_list.emplace_back(file);
    return with_img_mng(stop, 1, [](const clv_img_mng &) { return 0; });
}

int ImgMngImportImages(int move, const std::stop_token &stop)
{
    enum { DONE, FAILED, RUNS };
    const auto result = std::make_shared<awaited<int>>(RUNS);
    // The callback holds this guard. When the last copy of the callback goes without having been
    // called, the deleter runs, though the pointer is null, and turns RUNS into FAILED, which ends
    // the wait below.
    std::shared_ptr<void> unless_told(nullptr, [result](void *) { // a window that goes tells nobody
        if (*result == RUNS)
            *result = FAILED;
    });
    const auto ended = [result](bool is_whole) { *result = is_whole ? DONE : FAILED; };
    // The exchange empties the list even if the import is refused, so the next one starts anew.
    // The guard is moved in, because a copy left in this function would keep it alive during the
    // wait.
    const int refused = when_img_mng_idle(
        stop, [move, files = std::exchange(import_list, {}),
               ended = [ended, held = std::move(unless_told)](bool is_whole) { ended(is_whole); }](
                  clv_img_mng &self) { return self.import_files(files, self.place(), move != 0, ended); });
    if (refused || g_main_context_is_owner(nullptr)) // the GUI thread must not wait for itself
        return refused;
    // 1 if a stop came before the end, or if not all files became pages.
    return !activity_wait([&result] { return *result != RUNS; }, stop) || *result != DONE;
}

// ---- the window ----

int ImgMngSetWindowCount(int columns, int rows, const std::stop_token &stop)
{
    return when_img_mng_idle(stop, [=](clv_img_mng &self) { return int{!self.set_grid(columns, rows)}; });
}

int ImgMngSetDisplayImage(const std::stop_token &stop) { return set_display(stop, false); }
int ImgMngSetDisplayPreview(const std::stop_token &stop) { return set_display(stop, true); }
