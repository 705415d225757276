#pragma once

#include "dialog/widget_class.h"
#include "group.h"
#include "lang_ini.h"

// The settings of a table: its languages, which two of them are edited, and where compiled texts go.
struct define_calls {
    std::function<void()> changed;           // the table
    std::function<void()> languages_changed; // what is on show
    std::function<void(int64_t)> whatsnew_changed;
};
void define_open(GtkWidget *parent, group_t &table, lang_ini &ini, const define_calls &calls);
