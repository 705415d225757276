#pragma once

#include "hotkeys/hotkey_file.h"

// The scanner's own touch panel shows hotkeys as buttons, and presses them by the remote control of this
// program.

// Its script, with a button for each key that has an id. A replace_result.
int hotkey_gen_edip_script(const hotkey_file &file, const char *path);
// Writes it to `path`, starts the remote control on that port, and gives the script to the scanner. 0, else
// what went wrong: a replace_result or the scanner's answer. Takes as long as the scanner: not for the GUI
// thread.
int hotkey_gen_send_edip_user_script(const hotkey_file &file, const char *path, int port, const char *scanner,
                                     const char *proxy);
