#pragma once

#include "parameter_set.h"

// What the scanner gives to those who ask for its simulated dialog: a box with the controls of the
// simulation, as a settings file, and a row of buttons, as a layout script.

std::string dialog_settings(const parameter_set &controls); // the file "DlgPar"

constexpr const char *DIALOG_SCRIPT = R"(version 1
no_check
item hbox "dlg-scr" {
    add = "box"; padding = 2;
    item button "pedal" {
        add = "box"; padding = 2; label = "Foot pedal"; tooltip = "Presses it once";
        signal = "signal-sim-set"; msg = "DrxSim+pedal";
    }
}
)"; // the file "DlgScr"
