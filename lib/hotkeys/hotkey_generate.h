#pragma once

#include "hotkeys/hotkey_src.h"

// What the programs show of the user's own buttons: layout scripts, and a page for a browser. Each gives a
// replace_result.

// A notebook with a page for each page and a button for each button, as the item `name`: "script-sidebar",
// "script-view-sidebar" or "script-img-mng-sidebar".
int clv_hotkey_sidebar_generate(const hotkey_src &src, const char *path, const char *name);
int clv_hotkey_menu_generate(const hotkey_src &src, const char *path,
                             const char *name);                        // a menu for each page
int clv_hotkey_html_generate(const hotkey_src &src, const char *path); // a link for each button
