/*
 * Stores the notes that people leave at a page in a settings file, as items of one group, and
 * gives them back as a list, as plain text or as XML. Reading goes through for_each_note, which
 * passes over empty notes, and writing through change, which holds the turn on the file while it
 * reads, edits and writes. A note's id is the name of its item: NOTE_NEW for the draft, otherwise
 * the second in which it was added or a slightly later one.
 */
#include "scan/usr_msg.h"

#include "config/cfg.h"
#include "config/kvn_cfg.h"
#include "foundation/clv_file.h"
#include "foundation/clv_path.h"
#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "foundation/log.h"
#include "foundation/sprintf_date.h"
#include "platform/file_turn.h"
#include "scan/page_folder.h"

#include <ctime>
#include <functional>
#include <glib.h>

namespace
{

constexpr char GROUP[] = "ImgMsg";
constexpr char DATE[] = "%A %d %B %Y %H:%M";

// False: there is no file, or it cannot be read.
bool for_each_note(const std::string &path, const std::function<void(const usr_msg &)> &visit)
{
    auto cfg = clv_exists(path.c_str()) ? kvn_cfg_read(path.c_str()) : nullptr;
    if (!cfg)
        return false;
    kvn_cfg_group_foreach(cfg->root, GROUP, [&](kvn_cfg_item &item) {
        usr_msg each = {.id = item.name(),
                        .user = kvn_cfg_id_get_str(item, "user", "Unknown"),
                        .kvn_user = kvn_cfg_id_get_str(item, "kvn_user", "Unknown"),
                        .text = kvn_cfg_id_get_str(item, "msg", ""),
                        .time = kvn_cfg_id_get_int64(item, "time", 0),
                        .state = kvn_cfg_id_get_int(item, "done", NOTE_EMPTY)};
        // An item without a done value counts as NOTE_EMPTY and is not passed on.
        if (each.state != NOTE_EMPTY)
            visit(each);
    });
    return true;
}

// Opens the file, has it changed and writes it. What cannot be read stays as it is.
int change(const std::string &path, const std::function<void(kvn_cfg_item &notes)> &edit)
{
    make_page_folder(path);
    const file_turn turn(path); // a colleague may add a note to the page at this moment
    // The turn is held until the function returns. If it were given up between reading and
    // writing, two programs could start from the same notes, and the later write would drop the
    // other's change.
    const auto cfg = turn.is_ours() ? kvn_cfg_new(path.c_str(), LOCK_MODE_NONE) : nullptr;
    kvn_cfg_item *notes = cfg && !cfg->read_error ? kvn_cfg_get_add_group(cfg->root, GROUP) : nullptr;
    if (notes)
        edit(*notes);
    if (notes && kvn_cfg_write(*cfg) == CFG_OK)
        return 0;
    LogPrint(LOG_TIME, "clv_usr_msg: ERROR write >%s<\n", path.c_str());
    return 1;
}

// Each edit gives the note a new author and time but leaves its state alone; the callers set done
// where it has to change.
void set_note(kvn_cfg_item &notes, const std::string &id, const std::string &text,
              const std::string &kvn_user)
{
    kvn_cfg_id_set_str(notes, id + ".kvn_user", kvn_user.c_str());
    kvn_cfg_id_set_str(notes, id + ".user", g_get_user_name());
    kvn_cfg_id_set_int64(notes, id + ".time", time(nullptr));
    kvn_cfg_id_set_str(notes, id + ".msg", text.c_str());
}

bool is_blank(const std::string &text) { return text.find_first_not_of(" \t\n") == text.npos; }

std::string escaped(const std::string &text)
{
    // GLib allocates the escaped copy, so it has to be released with g_free once the string is
    // made from it.
    const std::unique_ptr<char, void (*)(void *)> out(
        g_markup_escape_text(text.c_str(), static_cast<gssize>(text.size())), g_free);
    return out.get();
}

} // namespace

std::string clv_usr_msg_create_file(const std::string &capture_path, const std::string &image)
{
    return gen_path({capture_path, "info", image}) + ".img-msg";
}

std::optional<std::vector<usr_msg>> clv_usr_msg_read(const std::string &path)
{
    std::vector<usr_msg> all;
    // A page without a file has an empty list. A file that exists but could not be read gives
    // nothing, so callers can tell the two apart.
    if (!for_each_note(path, [&](const usr_msg &each) { all.push_back(each); }) && clv_exists(path.c_str()))
        return {};
    return all;
}

int clv_usr_msg_set_text(const std::string &path, const std::string &id, const std::string &text,
                         const std::string &kvn_user)
{
    // Refused before change is called, so the file keeps the old text.
    if (is_blank(text))
        return 1;
    return change(path, [&](kvn_cfg_item &notes) {
        set_note(notes, id, clv_str_trim(text), kvn_user);
        // An existing note keeps its state when its text is edited; the draft is marked as unsent.
        if (id == NOTE_NEW)
            kvn_cfg_id_set_int(notes, id + ".done", NOTE_UNSENT);
    });
}

int clv_usr_msg_set_state(const std::string &path, const std::string &id, usr_msg_state state)
{
    return change(path, [&](kvn_cfg_item &notes) { kvn_cfg_id_set_int(notes, id + ".done", state); });
}

int clv_usr_msg_add(const std::string &path, const std::string &text, const std::string &kvn_user)
{
    if (is_blank(text))
        return 1;
    return change(path, [&](kvn_cfg_item &notes) {
        // Searched in the notes just read, while the turn is held: if 1000 and 1001 are taken in
        // second 1000, the new id is 1002.
        int64_t id = time(nullptr); // of several within a second, the next ones are a little later
        while (kvn_cfg_search_item(notes, std::to_string(id)))
            ++id;
        set_note(notes, std::to_string(id), clv_str_trim(text), kvn_user);
        kvn_cfg_id_set_int(notes, std::to_string(id) + ".done", NOTE_TODO);
        // The draft goes in the same write that adds the note, so its text does not stay behind as
        // unsent.
        kvn_cfg_unlink_item_by_id(notes, NOTE_NEW);
    });
}

int clv_usr_msg_del(const std::string &path, const std::string &id)
{
    return change(path, [&](kvn_cfg_item &notes) { kvn_cfg_unlink_item_by_id(notes, id); });
}

std::optional<std::string> clv_usr_msg_read_history(const std::string &capture_path, const std::string &image)
{
    return clv_usr_msg_read_history_file(clv_usr_msg_create_file(capture_path, image));
}

std::optional<std::string> clv_usr_msg_read_history_file(const std::string &path)
{
    std::string all = "---------- " + std::string(lang_get_string("common", "Message")) + " --------------\n";
    const bool there = for_each_note(path, [&](const usr_msg &each) {
        all += std::string(lang_get_string("common", "Comment by")) + ": " + each.user;
        if (each.time)
            all += " - " + sprintf_date(DATE, each.time);
        // Other states, NOTE_UNSENT among them, read as unknown.
        const char *state = each.state == NOTE_TODO   ? lang_get_string("Common", "Todo")
                            : each.state == NOTE_DONE ? lang_get_string("Common", "Done")
                                                      : lang_get_string("Common", "Unknown");
        all += " - " + std::string(lang_get_string("common", "Status")) + ": " + state + " \n\n";
        if (!each.text.empty())
            all += each.text + '\n';
        all += '\n';
    });
    // A readable file without notes gives the heading alone; a missing or unreadable one gives
    // nothing.
    return there ? std::optional(all) : std::nullopt;
}

std::string clv_usr_msg_read_history_xml(const std::string &capture_path, const std::string &image)
{
    std::string all = "  <usr_msg_history>\n";
    // The result is not used: without a readable file the history is an element with no messages.
    for_each_note(clv_usr_msg_create_file(capture_path, image), [&](const usr_msg &each) {
        all += "    <message>\n      <user>" + escaped(each.user) + "</user>\n      <kvn_user>" +
               escaped(each.kvn_user) + "</kvn_user>\n";
        if (each.time)
            all += "      <unix_time>" + std::to_string(each.time) + "</unix_time>\n      <time>" +
                   sprintf_date(DATE, each.time) + "</time>\n";
        // These words are fixed, unlike those of the plain text, which come from lang_get_string.
        const char *state = each.state == NOTE_TODO ? "todo" : each.state == NOTE_DONE ? "done" : "unknown";
        all += "      <status>" + std::string(state) + "</status>\n      <msg>" +
               escaped(each.text.empty() ? "Empty Message" : each.text) + "</msg>\n    </message>\n";
    });
    return all + "  </usr_msg_history>\n";
}
