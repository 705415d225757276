#pragma once

#include <gtk/gtk.h>

#include <string>

// The settings of the main window's bar, kept with a job template for the jobs to come.

// "signal-kvn-load-template-settings" and "signal-kvn-save-template-settings" ask for the template, above the
// window of the bar (settings/clv_settings.h).
void template_settings_listen(GtkWidget *settings);

int template_settings_write(const std::string &id, const std::string &settings); // 0, or 1: not stored
std::string template_settings_read(const std::string &id);                       // empty: none
