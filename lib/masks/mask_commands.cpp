/*
 * Carries out the four mask signals of a window with tools: save, restore, remove and choose. Each
 * handler reads its message, asks the window for the job and, where needed, the page, and then
 * works on the mask file directly or through the browser dialog. Zero means done, SIGNAL_GIVEN_UP
 * that the user backed out. Saving and removing announce the changed list once the file has been
 * changed; restoring and choosing only put tools on the page.
 */
#include "masks/mask_commands.h"

#include "dialog/clv_ask.h"
#include "dialog/icon.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "masks/clv_mask_browser.h"
#include "scanner/drx_encode.h"
#include "script/signal_command.h"

#include <algorithm>

namespace
{

using call = const script_signal_call &;

constexpr char ASK[] = "__ASK__";

struct mask_request {
    std::string command, name;
    bool asks() const { return clv_str_same(name, ASK); }
};

mask_request read(call now)
{
    mask_request request;
    now.read({msg_request::str("cmd", request.command), msg_request::str("name", request.name, "default")});
    // The command "__BROWSER__" overrides whatever name came with it, so the handlers need to test
    // only asks().
    if (clv_str_same(request.command, "__BROWSER__"))
        request.name = ASK;
    return request;
}

int save_mask(const mask_window &window, call now)
{
    mask_request request = read(now);
    const std::string mask = window.page().mask, job = window.job();
    // Both are checked before any dialog opens. The comma shows the message and then returns 1.
    if (job.empty() || mask.empty())
        return clv_status_msg(window.widget, icon_get("dlg_info"),
                              lang_get_string("common", "Nothing to do")),
               1;
    if (request.asks()) {
        request.name = tool_misc_save_mask_browse(window.widget, job.c_str(), mask.c_str(), window.typ);
        if (request.name.empty())
            return SIGNAL_GIVEN_UP;
        // Only a name chosen in the dialog is news to the sender; `result` is null when there is
        // nowhere to put it.
        if (now.result)
            *now.result = drx_encode_querry_fmt_strdup('&', {{"name", request.name}});
    } else if (tool_misc_save_mask(job.c_str(), request.name.c_str(), mask.c_str(), window.typ) != 0) {
        window.tell_error(lang_get_string("mask-browser", "The mask cannot be saved"));
        return 1;
    }
    kvn_script_signal_send("signal-script-mask-list-changed");
    return 0;
}

int restore_mask(const mask_window &window, call now)
{
    const mask_request request = read(now);
    const std::string job = window.job();
    if (job.empty())
        return 1;
    // Taken before the dialog runs, so that the mask can only go to the page on which the
    // restoring began.
    const mask_page page = window.page();
    const auto mask = request.asks() ? tool_misc_load_mask_browse(window.widget, job.c_str(), window.typ)
                                     : tool_misc_load_mask(job.c_str(), request.name.c_str(), window.typ);
    if (!mask)
        return request.asks() ? SIGNAL_GIVEN_UP : signal_fails("there is no mask of that name");
    // Replaces the tools that lie there, unless the command is "__KEEP__".
    page.set(*mask, !clv_str_same(request.command, "__KEEP__"));
    return 0;
}

int remove_mask(const mask_window &window, call now)
{
    std::string name;
    now.read({msg_request::str("name", name)});
    const std::string job = window.job();
    if (job.empty())
        return 1;
    if (name.empty())
        return signal_fails("its message names a mask: name=default");
    // Looked up before the question, so the user is never asked about a mask that does not exist.
    const std::vector<std::string> names = tool_misc_mask_names(job.c_str(), window.typ);
    if (std::ranges::find(names, name) == names.end())
        return signal_fails("there is no mask of that name");
    const std::string question =
        clv_strdup_printf(lang_get_string_fmt("mask-browser", "Remove the mask \"%s\"?"), name.c_str());
    if (!clv_yes_no(window.widget, question.c_str()))
        return SIGNAL_GIVEN_UP;
    if (tool_misc_remove_mask(job.c_str(), name.c_str(), window.typ) != 0) {
        window.tell_error(lang_get_string("mask-browser", "The mask cannot be removed"));
        return 1;
    }
    kvn_script_signal_send("signal-script-mask-list-changed");
    return 0;
}

// Chosen from the list of masks.
int choose_mask(const mask_window &window, call now)
{
    const mask_request request = read(now);
    const std::string job = window.job();
    // "__current__" leaves the page as it is. Having no job is a success here, whereas restoring
    // and removing return 1.
    if (job.empty() || clv_str_same(request.name, "__current__"))
        return 0;
    // "__clear__" yields an empty text inside the optional, which passes the test below and
    // replaces the tools with none.
    const auto mask = clv_str_same(request.name, "__clear__")
                          ? std::optional<std::string>("")
                          : tool_misc_load_mask(job.c_str(), request.name.c_str(), window.typ);
    if (!mask)
        return signal_fails("there is no mask of that name");
    window.page().set(*mask, true);
    return 0;
}

} // namespace

std::vector<signal_command> mask_commands(const std::string &prefix, mask_window window)
{
    const auto command = [&](const char *name, int (*run)(const mask_window &, call)) {
        // The window is captured by value because the commands outlive this call and its
        // parameter. A prefix "x" gives "x-save-mask".
        return signal_command(prefix + name, [window, run](call now) { return run(window, now); });
    };
    return {command("-save-mask", save_mask), command("-restore-mask", restore_mask),
            command("-remove-mask", remove_mask), command("-mask-changed", choose_mask)};
}
