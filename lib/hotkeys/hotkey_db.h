#pragma once

#include "hotkeys/hotkey_src.h"

#include <optional>
#include <string>
#include <vector>

// Which key or MIDI event presses which button of the user's side bars and menus: the file
// "kvn-hotkey-db.kvn-cfg" of a view, made of all its trees.

struct hotkey_db_entry {
    std::string name; // of the key or the event, as below
    std::string id;   // of the button or page that it presses
    std::string key_label, midi_label;
};
using hotkey_db = std::vector<hotkey_db_entry>;

// "key-todo-0000ffc2-00000000". The state is as files have it: hotkey_get_state in hotkeys/hotkey_keys.h.
std::string hotkey_db_key_name(int key_value, unsigned key_state, const char *group = "todo");
std::string hotkey_db_midi_name(const midi_message &message); // "midi-90-3c"; empty: it can press nothing

const hotkey_db_entry *hotkey_db_find(const hotkey_db &db, std::string_view name); // null: not bound
// What presses that button, as the user reads it. Empty: nothing does.
struct hotkey_labels {
    std::string key, midi;
};
hotkey_labels hotkey_db_get_label(const hotkey_db &db, std::string_view id);
std::string hotkey_labels_text(const hotkey_labels &labels); // both, in one line

// What the tree binds. A key that is bound already now presses the later button.
void hotkey_db_add_src(hotkey_db &db, const hotkey_src &src);

std::optional<hotkey_db> hotkey_db_read(const char *path);  // nothing: there is none, or it cannot be read
int hotkey_db_write(const hotkey_db &db, const char *path); // a replace_result

// Makes the file of these trees, which lie in files of their own. 1: one of them cannot be read, and the file
// stays as it is.
int hotkey_db_create(const std::vector<std::string> &sources, const char *path);
