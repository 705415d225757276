#pragma once

#include "dialog/clv_dialog.h"

// Asks for an outside program: its name, its file, the prefix of its variables and the name of the image that
// it gets. The run gives 0 for "Ok". Nothing reads the answers yet.

GType clv_external_edit_get_type();

GtkWidget *clv_external_edit_new();
