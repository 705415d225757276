#pragma once

#include "hotkeys/hotkey_table.h"

#include <string>

// The hotkeys of the open job: they work in the main window, lie as buttons below its pages, and are edited
// in a dialog.
class job_hotkeys
{
public:
    job_hotkeys(GtkWidget *top, GtkWidget *row) : top_(top), row_(row), table_(top) {}
    ~job_hotkeys();

    bool load(const std::string &file); // not there: none. False: it cannot be read
    void edit(const std::string &file, const char *message);
    const hotkey_file &keys() const { return table_.file(); }

private:
    void show_buttons();

    GtkWidget *const top_, *const row_, *buttons_ = nullptr, *dialog_ = nullptr; // null: there is none
    hotkey_table table_;
};
