#pragma once

#include "config/global_prop.h"
#include "script/kvn_script.h"

#include <string>

// What the user's own view, a folder of data/views/, puts around the pages of the main window: the side bar,
// the menu and the tool bar, each a layout script. The window packs the three boxes.
class user_view
{
public:
    user_view();
    ~user_view();
    user_view(const user_view &) = delete;
    user_view &operator=(const user_view &) = delete;

    void load(); // the view that the user has chosen, in place of the one before
    bool has_toolbar() const { return toolbar_; }
    void turn_to_toolbar(GtkWindow *top) const; // unless the keyboard is somewhere already
    // In a job that has just been opened Return scans. It would make one more job, from whose button the user
    // comes.
    void turn_to_scan(GtkWindow *top) const;

    GtkWidget *const side_box, *const menu_row, *const toolbar_row;
    GtkAccelGroup *const keys; // of what lies in them, for the window

private:
    void load_settings(const std::string &file);
    void load_side_bar(const std::string &file);

    GtkWidget *side_bar_ = nullptr, *menu_ = nullptr, *toolbar_ = nullptr; // null: the view has none
    kvn_script_ptr side_script_;                       // of a side bar in a window of its own
    const uint32_t hidden_ = global_prop.disable_mask; // in each view: an option of the program
    uint32_t hidden_by_view_ = 0;                      // of the last one that could be read
    bool side_bar_inside_ = true;
};
