/*
 * Keeps the table that leads from a key or MIDI event to the id of a button, and reads and writes
 * it as a file. Names built from the numbers of an event are the keys of the table, so binding and
 * looking up have to use the same two name functions. Creating a file loads the trees in turn,
 * binds their pages and buttons, and writes once at the end.
 */
#include "hotkeys/hotkey_db.h"

#include "config/kvn_cfg.h"
#include "config/kvn_cfg_text.h"
#include "foundation/clv_file.h"
#include "foundation/clv_str.h"
#include "platform/replace_file.h"

#include <algorithm>

namespace
{

// Keeps names unique: a second binding overwrites the first in its place, with its id and labels.
void bind(hotkey_db &db, const hotkey_db_entry &entry)
{
    const auto bound = std::find_if(db.begin(), db.end(), [&](const auto &one) {
        return clv_str_same(one.name.c_str(), entry.name.c_str());
    });
    if (bound == db.end())
        db.push_back(entry);
    else
        *bound = entry;
}

// An element with both a key and a MIDI event gives two entries with the same id, each with only
// its own label. hotkey_db_get_label brings them together again.
void bind_element(hotkey_db &db, const hotkey_element &element)
{
    if (element.key_value != 0)
        bind(db, {hotkey_db_key_name(element.key_value, element.key_state), element.remote_id,
                  element.key_label, ""});
    const std::string midi = hotkey_db_midi_name(element.midi);
    if (!midi.empty())
        bind(db, {midi, element.remote_id, "", midi_gen_label(element.midi)});
}

} // namespace

std::string hotkey_db_key_name(int key_value, unsigned key_state, const char *group)
{
    char numbers[32];
    // Loading the bindings reads these numbers back with sscanf, value first, so order and format
    // have to stay the same there.
    snprintf(numbers, sizeof numbers, "-%08x-%08x", static_cast<unsigned>(key_value), key_state);
    return std::string("key-") + group + numbers;
}

std::string hotkey_db_midi_name(const midi_message &message)
{
    // Only the kind is tested without the channel, which stays in the name: 0x93 with 0x3c passes
    // as 0x90 and gives "midi-93-3c". The second data byte is left out, so that the same note
    // matches at any strength.
    const int kind = message.status & 0xF0;
    if (kind != 0x90 && kind != 0xB0 && kind != 0xC0)
        return {};
    char name[16];
    snprintf(name, sizeof name, "midi-%02x-%02x", message.status & 0xFF, message.data1 & 0xFF);
    return name;
}

const hotkey_db_entry *hotkey_db_find(const hotkey_db &db, std::string_view name)
{
    // An entry without an id counts as not bound, and the search goes on behind it.
    for (const hotkey_db_entry &entry : db)
        if (clv_str_same(entry.name, name) && !entry.id.empty())
            return &entry;
    return nullptr;
}

hotkey_labels hotkey_db_get_label(const hotkey_db &db, std::string_view id)
{
    hotkey_labels labels;
    // The first label of each kind wins, so a button with two keys shows the one that comes first
    // in the table.
    for (const hotkey_db_entry &entry : db)
        if (clv_str_same(entry.id, id)) {
            if (labels.key.empty())
                labels.key = entry.key_label;
            if (labels.midi.empty())
                labels.midi = entry.midi_label;
        }
    return labels;
}

std::string hotkey_labels_text(const hotkey_labels &labels)
{
    std::string midi = labels.midi; // made for columns of its own
    // Shrinks runs of spaces to one, and leaves other doubled characters: "CC   7 " becomes "CC 7
    // ", and with the key "F5" the result is "F5, CC 7".
    midi.erase(std::ranges::unique(midi, [](char a, char b) { return a == ' ' && b == ' '; }).begin(),
               midi.end());
    return labels.key + (labels.key.empty() || midi.empty() ? "" : ", ") + clv_str_trim(midi);
}

void hotkey_db_add_src(hotkey_db &db, const hotkey_src &src)
{
    for (const hotkey_page &page : src.pages) {
        // The page goes first, so a button on it that has the same key takes the key over.
        bind_element(db, page);
        for (const hotkey_button &button : page.buttons)
            bind_element(db, button);
    }
}

std::optional<hotkey_db> hotkey_db_read(const char *path)
{
    const std::shared_ptr<kvn_cfg> cfg = clv_exists(path) ? kvn_cfg_read(path) : nullptr;
    if (!cfg)
        return {};
    hotkey_db db;
    // Entries are taken as they stand, without bind: if a name is there twice, hotkey_db_find
    // meets the first that has an id.
    kvn_cfg_group_foreach(cfg->root, "hotkey-db", [&](kvn_cfg_item &group) {
        db.push_back({group.name(), kvn_cfg_id_get_str(group, "id", ""),
                      kvn_cfg_id_get_str(group, "key_label", ""),
                      kvn_cfg_id_get_str(group, "midi_label", "")});
    });
    return db;
}

int hotkey_db_write(const hotkey_db &db, const char *path)
{
    kvn_cfg cfg;
    kvn_cfg_item &all = *kvn_cfg_get_add_group(cfg.root, "hotkey-db");
    for (const hotkey_db_entry &entry : db) {
        kvn_cfg_item &group = all.append(std::make_unique<kvn_cfg_item>(KVN_CFG_TYP_GROUP, entry.name));
        kvn_cfg_id_set_str(group, "id", entry.id.c_str());
        // Empty labels are not written, and reading gives "" for them again.
        if (!entry.key_label.empty())
            kvn_cfg_id_set_str(group, "key_label", entry.key_label.c_str());
        if (!entry.midi_label.empty())
            kvn_cfg_id_set_str(group, "midi_label", entry.midi_label.c_str());
    }
    return replace_file(path, kvn_cfg_write_text(cfg));
}

int hotkey_db_create(const std::vector<std::string> &sources, const char *path)
{
    hotkey_db db;
    // The order counts: where two trees bind the same key, the later one gets it.
    for (const std::string &source : sources) {
        const std::optional<hotkey_src> src = clv_hotkey_list_load(source.c_str());
        if (!src)
            return 1;
        hotkey_db_add_src(db, *src);
    }
    return hotkey_db_write(db, path);
}
