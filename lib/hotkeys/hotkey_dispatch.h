#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>

// The one way from a press to what it starts, for keys, MIDI devices, buttons of hotkeys and other programs.
// Only what is bound does anything. What ends by itself soon, such as the scan of one page, it lets end: the
// press is for that page. All else it stops; then it waits until that has ended, and starts. A program can
// forbid that, and the user is told so. GUI thread.

// What the press is bound to just now.
struct hotkey_action {
    std::function<void()> start; // null: to nothing
    bool steers = false;         // what runs, such as a pause: it starts at once, and stops nothing else

    explicit operator bool() const { return start != nullptr; }
};
bool hotkey_steers(const std::string &signal);
using hotkey_find = std::function<hotkey_action()>;

// False: it is bound to nothing. `window` is where it was pressed, and may be null. A `repeat` of a key that
// is held down does nothing while something runs.
bool hotkey_dispatch(GtkWidget *window, hotkey_find find, bool repeat = false);
void hotkey_dispatch_stop(); // Escape: stops what runs, and forgets what waits for its end
// Why a press did nothing, on the status line and with a sound: whoever works with keys and pedals has his
// eyes on the paper.
void hotkey_tell(const char *text);

// From now on the keys of the window are looked up, and Escape stops what runs. A key that writes a letter
// belongs to the text field that has the focus. `listener` ends it: all that it listens to goes with it.
using hotkey_find_key = std::function<hotkey_action(unsigned key_value, unsigned state)>;
struct hotkey_listener {
    gulong press, focus;
};
hotkey_listener hotkey_listen(GtkWidget *window, hotkey_find_key find);
void hotkey_unlisten(GtkWidget *window, const hotkey_listener &listener);

// Told whenever a hotkey begins to run, or waits to, and when none does any more: the main window's title
// says so.
void hotkey_set_title_func(std::function<void(bool on)> title);

// A program with windows calls it at its start: buttons run hotkey programs from then on.
void hotkey_start();
