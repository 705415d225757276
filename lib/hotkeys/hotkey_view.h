#pragma once

#include "hotkeys/hotkey_src.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

// The trees of a view, and the files that the programs make of them. The user's own view holds what he has
// changed; the rest comes from the shipped one of that name.

struct hotkey_page_set {
    const char *label; // for the user: lang_get_string("hotkey-editor", ...)
    const char *name;  // of its files: "kvn-sidebar.hotkey-src" and "kvn-sidebar.kvn-scr"
    const char *item;  // in its layout script
    bool is_menu = false;
};
std::span<const hotkey_page_set> hotkey_page_sets();

// As clv_hotkey_list_load.
std::optional<hotkey_src> hotkey_view_load(const std::string &view, const hotkey_page_set &set);
std::string hotkey_view_text(const std::string &view, const hotkey_page_set &set); // of the same file
// The tree, its layout script, and the hotkeys of all trees of the view; "signal-kvn-load-user-view" then
// shows them. Not 0: something could not be written or read, and errno may tell why.
int hotkey_view_save(const std::string &view, const hotkey_page_set &set, const hotkey_src &src);
// Beside its file: what the editor held unsaved when the program ended.
std::string hotkey_view_unsaved(const std::string &view, const hotkey_page_set &set);
bool hotkey_view_has_unsaved(const std::string &view, const hotkey_page_set &set); // nobody has saved since
// All that the one view shows, for a new one. Not 0: as above.
int hotkey_view_copy(const std::string &from, const std::string &to);
// Its page for a browser. The path, or empty: it could not be written.
std::string hotkey_view_write_html(const std::string &view, const hotkey_page_set &set,
                                   const hotkey_src &src);

struct hotkey_view_name {
    std::string name, label; // of its folder, and for the user
};
std::vector<hotkey_view_name> hotkey_view_list(); // the user's and the shipped ones
