#pragma once

#include "hotkeys/clv_hotkey_list.h"

// What the dialogs share in which hotkeys are put together: the hotkeys on the left, what they can do on the
// right, and the files and texts that commands come from and go to.
struct hotkey_composer {
    explicit hotkey_composer(GtkWidget *dialog); // fills its user area; each change marks it changed
    hotkey_composer(const hotkey_composer &) = delete;
    hotkey_composer &operator=(const hotkey_composer &) = delete;

    GtkWidget *const dialog, *const list, *const signals;

    // What the programs can do, from a file such as "kvn.kvn-signals". False: it cannot be read, and the
    // lists stay as they are.
    bool load_signals(const char *path);
    void show_all_signals(bool all); // also those that are not meant for users

    // The commands of the selected button, as the text of a program. False: it cannot run, and the user is
    // told.
    bool set_text(const std::string &text);
    std::string get_text() const;
    void copy() const; // to the clipboard
    void load_file(const char *title);
    void save_file(const char *title) const;
    bool ask_clear() const; // before all is removed

    void tell_failure(const std::string &file) const; // that cannot be read or written
};
