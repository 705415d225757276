#pragma once

#include "imgmng/img_store.h"

#include <stop_token>
#include <string>
#include <utility>
#include <vector>

// Bar codes and texts that are read from zones of a page, for its index values. Whoever includes this links
// kvn-zones.

enum after_scan_typ { AFTER_SCAN_BARCODE = 17, AFTER_SCAN_OCR = 18 }; // as the tools of a view are numbered

struct after_scan_zone {
    int typ = 0;                    // after_scan_typ; 0: for nobody here
    int x = 0, y = 0, w = 0, h = 0; // in pixels of the page's image
    std::string variable = {};      // that gets the result
    std::string text = {};          // empty: nothing was found
    bool failed = false;            // then the text says why, and is no value
};

// Reads zones as the tools describe them: "barcode:default+x:100+y:200+w:300+h:50+variable:barcode_3". Each
// stands in the result, in this order; after a stop those that were read. For a thread that may take its
// time: the status of the image manager tells of each.
std::vector<after_scan_zone> clv_do_after_scan(const img_store &store, int slot,
                                               const std::vector<std::string> &parlist,
                                               const std::stop_token &stop = {});

// The same from any picture.
std::vector<after_scan_zone> after_scan_read(const std::string &image,
                                             const std::vector<std::string> &parlist,
                                             const std::stop_token &stop);

// What was found, for img_page_set_results.
std::vector<std::pair<std::string, std::string>>
after_scan_results(const std::vector<after_scan_zone> &zones);
std::vector<std::string> after_scan_failed(const std::vector<after_scan_zone> &zones); // their variables
