#pragma once

#include "script/kvn_script.h"

#include <span>

// The elements of the layout language: each is built by one function, which packs its widget into the parent
// and returns it. Null: it could not, and has told the script's errors why.
using kvn_script_builder = GtkWidget *(*)(kvn_script &script, kvn_script_item &item, GtkWidget *parent);

struct kvn_script_element {
    const char *name;
    kvn_script_builder build;
};

// Each file of builders has its table; elements.cpp joins them.
std::span<const kvn_script_element> scr_layout_elements();    // boxes, frames, windows, pictures
std::span<const kvn_script_element> scr_button_elements();    // buttons and labels that follow signals
std::span<const kvn_script_element> scr_menu_elements();      // menus and tool bars
std::span<const kvn_script_element> scr_container_elements(); // notebooks, scrolled areas, debug panels
std::span<const kvn_script_element> scr_cfg_elements();       // settings forms and their entries
std::span<const kvn_script_element> scr_cfg_list_elements();  // entries that offer what lies in a folder
std::span<const kvn_script_element> scr_cfg_timed_elements(); // dates, counters, delays
std::span<const kvn_script_element> scr_settings_elements();  // settings of the scanner
std::span<const kvn_script_element> scr_chooser_elements();   // choices that hold for the whole program
std::span<const kvn_script_element> scr_img_elements();       // the images of the open job
std::span<const kvn_script_element> scr_img_mng_elements();   // the pages themselves
std::span<const kvn_script_element> scr_scan_elements();      // a scan engine
std::span<const kvn_script_element> scr_job_elements();       // the job window
std::span<const kvn_script_element> scr_kvn_elements();       // the main window
std::span<const kvn_script_element> scr_script_elements();    // dialogs, and scripts in scripts

const kvn_script_element *kvn_script_search_element(std::string_view name); // null: there is none
std::vector<std::string_view> kvn_script_element_names();

// The end of most builders: the item has its widget, which is shown and put into the parent. Null: it does
// not fit.
GtkWidget *scr_pack(kvn_script &script, kvn_script_item &item, GtkWidget *parent, GtkWidget *widget);
