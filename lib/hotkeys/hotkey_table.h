#pragma once

#include "hotkeys/hotkey_dispatch.h"
#include "hotkeys/hotkey_file.h"

#include <memory>

// The hotkeys of a window: each has one of these as long as it lives. Keys with an id can also be pressed by
// other programs and by the scanner's touch panel.
class hotkey_table
{
public:
    explicit hotkey_table(GtkWidget *window);
    ~hotkey_table();
    hotkey_table(const hotkey_table &) = delete;
    hotkey_table &operator=(const hotkey_table &) = delete;

    bool load(const char *path); // false: it cannot be read, and the window keeps its keys
    void set(hotkey_file file);
    const hotkey_file &file() const { return *file_; }
    void press(unsigned key_value, unsigned state); // as the key would: for buttons that show it

private:
    GtkWidget *const window_;
    const std::shared_ptr<hotkey_file> file_; // a press that waits has it, too
    hotkey_listener listener_;
    gulong destroyed_;

    void end();
};
