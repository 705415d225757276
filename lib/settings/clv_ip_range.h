#pragma once

#include "dialog/clv_dialog.h"
#include "net/ip_range.h"

// The dialog in which the user says where to look for scanners: a row for each range of addresses.

GtkWidget *clv_ip_range_new();
void clv_ip_range_read_file(GtkWidget *dialog,
                            const char *path);             // in place of all rows; without any, an empty one
std::vector<ip_range> clv_ip_range_get(GtkWidget *dialog); // those that have an address
int clv_ip_range_save_file(GtkWidget *dialog, const char *path); // without any the old file stays. 0, or 1
