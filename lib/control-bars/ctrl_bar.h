#pragma once

#include <gtk/gtk.h>

#include <vector>

// One bar of buttons, each for a signal. Which are shown, its flags say, and the rights of the user.

struct ctrl_row {
    const char *icon;              // null: a gap
    const char *signal = nullptr;  // null: `widget` stands there
    const char *tooltip = nullptr; // English, of `group`
    unsigned flag = 0;             // 0: always shown
    bool is_toggle = false;        // a switch, which shows the signal's value
    const char *right = nullptr;   // which the user needs; null: none
    const char *remote = nullptr;  // for the remote control; null: as the signal
    GtkWidget *widget = nullptr;
    const char *group = "toolbar 0";
    const char *label = nullptr; // beside the icon, in the user's language; null: none
};

// The icon button of a scanner's setting, in a box: it hides itself where the scanner has no such setting.
struct ctrl_set {
    ctrl_set(const char *setting, const char *tooltip, int width);
    GtkWidget *set, *box;
};

class ctrl_bar
{
public:
    // `may_shrink`: in a narrow window its last buttons go into a menu. It asks for no more room than that
    // menu takes: pack it so that it expands.
    ctrl_bar(GtkWidget *frame, std::vector<ctrl_row> rows, bool may_shrink = false);

    void set_flags(bool on, unsigned bits);
    void bind(const char *icon, const char *signal, const char *remote = nullptr);
    GtkWidget *widget(const char *icon) const;                   // of the row that began with this icon
    void set_always(unsigned bits) { always_ = bits, update(); } // shown whatever the flags say

private:
    void update();
    static void bind_widget(GtkWidget *button, const char *signal, const char *remote);

    struct part {
        ctrl_row row;
        GtkWidget *widget, *item; // `item` is its place in the bar
    };
    std::vector<part> parts_;
    unsigned flags_ = 0, always_ = 0;
};
