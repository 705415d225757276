#pragma once

#include <gtk/gtk.h>

#include <optional>
#include <stop_token>
#include <string>

// The dialogs that users' scripts open, and what they read from the results: "name=value" pairs joined by
// '&'. Names are compared without regard to case.

// The window that these dialogs stand above, from now on. 1: there is one already, which stays.
int embedded_dialog_init(GtkWidget *window);
void embedded_dialog_deinit();
GtkWidget *embedded_dialog_window(); // null: none

// Shows a box of settings (settings/clv_parbox.h) with the values of `message`, waits for the user, and gives
// the values back; nothing when he cancels. `defaults`: what the button "Default" sets. All texts may be
// null, and are read before it returns.
//
// From any thread. Scripts take turns, and a script needs the window above. Its dialog closes with a stop, or
// at the end of the program.
std::optional<std::string> DialogRun(const char *message, const char *defaults, const char *definition,
                                     const char *check, const char *layout, const char *translation,
                                     const std::stop_token &stop = {});

// A message, in the same way. Returns when it has been read, also when another program has begun the script;
// 1: it was not shown.
int KvnMsgBox(const char *text, const std::stop_token &stop = {});

// The rest from any thread.
std::optional<std::string> DialogRetGetStr(const char *result, const char *key); // nothing: no such name
int DialogRetGetInt(const char *result, const char *key);                        // 0: none, or no number
// Settings as "dpi:300+duplex:on", with the changes that the second text has for them.
std::string DialogSet(const char *settings, const char *changes);
