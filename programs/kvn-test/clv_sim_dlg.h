#pragma once

#include "dialog/clv_dialog.h"

// The dialog "DRX Simulator": the panels (clv_sim.h) of two scanners that are simulated on this
// machine.

GtkWidget *clv_sim_dlg_new();
