#pragma once

#include "hotkeys/signal_description.h"

#include <gtk/gtk.h>

#include <optional>

// How the user gives a command its message: each kind of message has a question of its own.

struct hotkey_message {
    std::string text, shown; // as it is sent, and as the user reads it
};
struct hotkey_question {
    GtkWidget *parent;
    const hotkey_cmd &command;
    const signal_description *signal; // null: the command is none, or nobody knows it
};

bool hotkey_message_editable(const hotkey_question &question);
std::optional<hotkey_message> hotkey_message_edit(const hotkey_question &question); // nothing: cancelled

// Those whose windows are in later folders, each beside its window.
std::optional<hotkey_message> hotkey_message_ask_template(const hotkey_question &question);
std::optional<hotkey_message> hotkey_message_ask_parameters(const hotkey_question &question);
std::optional<hotkey_message> hotkey_message_ask_script(const hotkey_question &question);
