#pragma once

#include "script/kvn_script.h"

#include <string>

struct signal_properties;

// What ties a widget of a layout script to the signal bus: the signal that it sends and follows, the hotkey
// program that it runs instead, and the names under which keys, devices and other programs reach it. Buttons,
// toggles, menu items, tool buttons and notebook pages all have one, kept with the widget.

struct scr_binding {
    kvn_script_ptr script; // null: made by code
    std::string signal, group, message;
    std::string program;   // text of a hotkey program that runs instead of the signal
    std::string remote;    // name for the remote control
    std::string remote_id; // id for keys and MIDI
    const signal_properties *properties = nullptr;

    bool visible = true, sensitive = true; // as the script's scanner parameters want it
    bool permitted = true;                 // to the current user
    bool stays_on = false;                 // a toggle that only another one switches off
    bool was_on = false;                   // the radio button of its group that was the last to be accepted
    bool sending = false, by_remote = false;
};

enum scr_bind_flags : unsigned {
    BIND_PRESS = 0x1,       // reached by hotkeys, and from outside as a button
    BIND_SWITCH = 0x2,      // the same as an on/off switch, and it shows the signal's value
    BIND_GROUP = 0x4,       // heard only in its "signal_group", or that of the script
    BIND_FIXED = 0x8,       // its sensitivity does not follow the program's state
    BIND_NO_PICTURE = 0x10, // no image from the item or the signal
    BIND_RIGHT = 0x20,      // only for users with the right of the signal's name
};

scr_binding &scr_binding_get(GtkWidget *widget); // made when it has none

// Reads the item's attributes (label, tooltip, picture, signal, signal_group, msg, signal_prg, remote,
// remote_id, update_list_id, hotkey) and binds the widget.
void scr_bind(kvn_script &script, kvn_script_item &item, GtkWidget *widget, unsigned flags);

// For widgets that code makes. Null: unbound.
void scr_bind_signal(GtkWidget *widget, const char *signal, const char *message, unsigned flags);
void scr_bind_remote(GtkWidget *widget, const char *name, unsigned flags);
void scr_bind_visible(GtkWidget *widget, bool visible);

// ---- handlers of what the user does ----

void scr_binding_pressed(GtkWidget *widget);  // runs its program, or sends its signal with its message
void scr_binding_switched(GtkWidget *widget); // sends "1" or "0"; when that fails, it is as it was before
// Sends too; when that fails, the radio button that was on before is on again.
void scr_binding_chosen(GtkWidget *radio);

// Switches a toggle, radio button or check item without sending.
void scr_binding_set_active(GtkWidget *widget, bool on);
