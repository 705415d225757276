#pragma once

#include "dialog/widget_class.h"

#include <string>

// A panel that lists what lies in up to three folders, each entry with the name and help of its info file,
// and finds it by a word. It reads the folders whenever it is shown. Signals: "browser-changed" when another
// entry or none is selected, "browser-select" on a double click or Return.

enum browser_kind { BROWSER_BUILT_IN = 1, BROWSER_USER, BROWSER_JOB };
enum browser_policy {
    BROWSER_DIRECTORIES = 2
}; // an entry is a folder with an "info.kvn-cfg", not a file with
   // a "<name>.info" beside it

GType clv_browser_get_type();

GtkWidget *clv_browser_new();
// Each folder may be null. `pattern`: the endings wanted, separated by ';', or null for all.
void clv_browser_set_path(GtkWidget *browser, const char *built_in, const char *user, const char *job,
                          const char *pattern);
void clv_browser_set_policy(GtkWidget *browser, int bits);
void clv_browser_clr_policy(GtkWidget *browser, int bits);

struct browser_entry {
    std::string name, path;
    int kind = 0;
};
bool clv_browser_if_sel(GtkWidget *browser);
browser_entry clv_browser_get(GtkWidget *browser); // the one selected; empty: none
