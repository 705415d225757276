/*
 * Lets scripts save, restore, clear and add the tools that lie on the current page. on_page waits
 * until the image manager is idle and passes the page's view to the work, and the three functions
 * for single tools go through add, which differs only in the view function it is given. Saved
 * masks are kept under a name with the job's capture path.
 */
#include "img-window/embedded_mask.h"

#include "img-window/embedded_members.h"
#include "masks/mask_file.h"
#include "script/signal_call.h"
#include "view/clv_view.h"

namespace
{

template <class Work>
int on_page(const std::stop_token &stop, Work work)
{
    return when_img_mng_idle(stop, [work = std::move(work)](clv_img_mng &self) {
        // Slot 0 means that there is no page, so the view is not touched and the script gets 1.
        return self.current().slot ? work(self, self.current_view()) : 1;
    });
}

int add(const std::stop_token &stop, void (*make)(GtkWidget *view, tool_place place), tool_place place)
{
    return on_page(stop, [make, place = std::move(place)](const clv_img_mng &, GtkWidget *view) {
        make(view, place);
        return 0;
    });
}

full_rect rect(int x, int y, int width, int height)
{
    // Braces do not accept an int variable for a double, hence the casts.
    return {double(x), double(y), double(width), double(height)};
}

} // namespace

int MaskSave(const char *name, const std::stop_token &stop)
{
    // The name is copied, since the work may still run after a stop, when the caller's pointer is
    // no longer valid.
    return on_page(stop, [name = std::string(name)](const clv_img_mng &self, GtkWidget *view) {
        const std::string mask = clv_view_get_save_str(view);
        // Without tools nothing is written and no signal is sent, yet the script gets 0.
        if (mask.empty())
            return 0;
        if (tool_misc_save_mask(self.store->paths.capture.c_str(), name.c_str(), mask.c_str(), MASK_MAIN) !=
            0)
            return 1;
        // Sent only after the mask was stored, so that listeners find it.
        kvn_script_signal_send("signal-script-mask-list-changed");
        return 0;
    });
}

int MaskRestore(const char *name, int replace, const std::stop_token &stop)
{
    return on_page(stop, [=, name = std::string(name)](const clv_img_mng &self, GtkWidget *view) {
        // If no mask can be loaded under this name, the page keeps its tools and the result is
        // still 0.
        if (const auto mask = tool_misc_load_mask(self.store->paths.capture.c_str(), name.c_str(), MASK_MAIN))
            clv_view_choose_mask(view, mask->c_str(), replace != 0);
        return 0;
    });
}

int MaskClear(const std::stop_token &stop)
{
    return on_page(stop, [](const clv_img_mng &, GtkWidget *view) {
        clv_view_set_save_str(view, nullptr, true);
        return 0;
    });
}

int MaskRectangle(const char *name, int x, int y, int width, int height, const std::stop_token &stop)
{
    return add(stop, clv_view_tool_rect_new, {rect(x, y, width, height), name});
}

int MaskFillRectangle(const char *name, int x, int y, int width, int height, const char *color,
                      const std::stop_token &stop)
{
    return add(stop, clv_view_tool_fill_rect_new, {rect(x, y, width, height), name, color});
}

int MaskFillBorder(const char *name, int x, int y, int width, int height, const char *color,
                   const std::stop_token &stop)
{
    return add(stop, clv_view_tool_fill_border_new, {rect(x, y, width, height), name, color});
}
