#pragma once

#include "imgmng/img_place.h"
#include "imgmng/img_store.h"

#include <glib.h>

#include <atomic>
#include <string>

// What the main window tells of its scans, in words.

// Where the pages of this one go; empty: to the end, as usual.
std::string scan_place_text(const img_store &store, const img_place &where, bool is_batch);
std::string scan_next_text(const img_store &store, const img_place &next); // the same of the next one
const char *scan_broken_off_text();
const char *scan_refused_text(); // a second one was asked for

// Of the scan that runs. The engine's thread asks for the text.
class scan_progress
{
public:
    struct order {
        int sheets = 0;       // 0: as many as there are
        std::string place;    // where its pages go
        gint64 broke_off = 0; // when the one before did, which its user may not have read yet; 0: it did not
    };
    void begin(order its);
    void next_sheet() { ++sheet_; }
    void refuse_another() { refused_ = g_get_monotonic_time(); }
    std::string text() const;

private:
    order order_;
    int sheet_ = 0;
    bool is_news_ = false; // that the one before broke off
    std::atomic<gint64> refused_ = 0;
};
