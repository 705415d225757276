#include "scan/usr_msg.h"

#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/lang.h"
#include "foundation/sprintf_date.h"

#include <functional>
#include <glib.h>

namespace
{

enum note_state { NOTE_EMPTY = 0, NOTE_TODO = 1, NOTE_DONE = 2 };
constexpr char DATE[] = "%A %d %B %Y %H:%M";

struct note {
    std::string user, kvn_user, text;
    int64_t time = 0;
    int state = NOTE_EMPTY;
};

std::string history_path(const std::string &capture_path, const std::string &image)
{
    return gen_path({capture_path, "info", image}) + ".img-msg";
}

// False: there is no file.
bool for_each_note(const std::string &path, const std::function<void(const note &)> &visit)
{
    auto cfg = clv_exists(path.c_str()) ? kvn_cfg_read(path.c_str()) : nullptr;
    if (!cfg)
        return false;
    kvn_cfg_group_foreach(cfg->root, "ImgMsg", [&](kvn_cfg_item &item) {
        note each = {.user = kvn_cfg_id_get_str(item, "user", "Unknown"),
                     .kvn_user = kvn_cfg_id_get_str(item, "kvn_user", "Unknown"),
                     .text = kvn_cfg_id_get_str(item, "msg", ""),
                     .time = kvn_cfg_id_get_int64(item, "time", 0),
                     .state = kvn_cfg_id_get_int(item, "done", NOTE_EMPTY)};
        if (each.state != NOTE_EMPTY)
            visit(each);
    });
    return true;
}

std::string escaped(const std::string &text)
{
    const std::unique_ptr<char, void (*)(void *)> out(
        g_markup_escape_text(text.c_str(), static_cast<gssize>(text.size())), g_free);
    return out.get();
}

} // namespace

std::optional<std::string> clv_usr_msg_read_history(const std::string &capture_path, const std::string &image)
{
    return clv_usr_msg_read_history_file(history_path(capture_path, image));
}

std::optional<std::string> clv_usr_msg_read_history_file(const std::string &path)
{
    std::string all = "---------- " + std::string(lang_get_string("common", "Message")) + " --------------\n";
    const bool there = for_each_note(path, [&](const note &each) {
        all += std::string(lang_get_string("common", "Comment by")) + ": " + each.user;
        if (each.time)
            all += " - " + sprintf_date(DATE, each.time);
        const char *state = each.state == NOTE_TODO   ? lang_get_string("Common", "Todo")
                            : each.state == NOTE_DONE ? lang_get_string("Common", "Done")
                                                      : lang_get_string("Common", "Unknown");
        all += " - " + std::string(lang_get_string("common", "Status")) + ": " + state + " \n\n";
        if (!each.text.empty())
            all += each.text + '\n';
        all += '\n';
    });
    return there ? std::optional(all) : std::nullopt;
}

std::string clv_usr_msg_read_history_xml(const std::string &capture_path, const std::string &image)
{
    std::string all = "  <usr_msg_history>\n";
    for_each_note(history_path(capture_path, image), [&](const note &each) {
        all += "    <message>\n      <user>" + escaped(each.user) + "</user>\n      <kvn_user>" +
               escaped(each.kvn_user) + "</kvn_user>\n";
        if (each.time)
            all += "      <unix_time>" + std::to_string(each.time) + "</unix_time>\n      <time>" +
                   sprintf_date(DATE, each.time) + "</time>\n";
        const char *state = each.state == NOTE_TODO ? "todo" : each.state == NOTE_DONE ? "done" : "unknown";
        all += "      <status>" + std::string(state) + "</status>\n      <msg>" +
               escaped(each.text.empty() ? "Empty Message" : each.text) + "</msg>\n    </message>\n";
    });
    return all + "  </usr_msg_history>\n";
}
