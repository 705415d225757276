#pragma once

// A hotkey program pauses: asks the user whether it goes on, and waits for the answer. From any thread.
// "Abort", a closed window and a stop end the program ("signal-stop"). Null: "Hotkey execution paused".
void signal_hotkey_pause(const char *text);
