#pragma once

#include "dialog/widget_class.h"

// One coloured line that tells what the program does. Only the first line of a text is shown.

enum clv_status_line_type {
    LINE_DEFAULT,
    LINE_READY,
    LINE_WORK,
    LINE_INFO,
    LINE_QUESTION,
    LINE_WARNING,
    LINE_ERROR,
    LINE_FATAL,
};

GType clv_status_line_get_type();
GtkWidget *clv_status_line_new();
void clv_status_line_set_text(GtkWidget *line, int type, const char *text);
