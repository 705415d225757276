/*
 * Puts the state of the scans into words: where pages go, where the next scan goes and how far the
 * running one is. The first two look up the page number of a slot and choose a translated format
 * by the mode. scan_progress starts over with begin(), counts with next_sheet(), and text() joins
 * the count with whatever else there is to tell.
 */
#include "mainwin/scan_texts.h"

#include "foundation/clv_str.h"
#include "foundation/lang.h"
#include "imgmng/img_position.h"
#include "imgmng/scan_to_job.h"

#include <algorithm>
#include <utility>

std::string scan_place_text(const img_store &store, const img_place &where, bool is_batch)
{
    const int position = file_list_position(*store.list, where.slot);
    if (!position || (where.mode != PUT_INSERT && where.mode != PUT_REPLACE))
        return "";
    // A batch matters for replacing alone: at page 4 it gives "Replace from page 4 on", otherwise
    // "Replace page 4".
    const char *const text = where.mode == PUT_INSERT
                                 ? where.before ? lang_get_string_fmt("scan_status", "Insert before page %d")
                                                : lang_get_string_fmt("scan_status", "Insert after page %d")
                             : is_batch ? lang_get_string_fmt("scan_status", "Replace from page %d on")
                                        : lang_get_string_fmt("scan_status", "Replace page %d");
    return clv_strdup_printf(text, position);
}

std::string scan_next_text(const img_store &store, const img_place &next)
{
    if (next.mode != PUT_INSERT && next.mode != PUT_REPLACE)
        return "";
    const int position = file_list_position(*store.list, next.slot);
    // Unlike scan_place_text, which stays silent without a page number, this names the end.
    if (!position)
        return lang_get_string("scan_status", "The next scan goes to the end");
    const bool is_of_sheet = scan_to_job_is_of_sheet(store, next.slot);
    // The order of the cases counts: `before` is tested ahead of `asks`, so "beside" appears just
    // for an insertion that is not set to go before the page.
    const char *const text =
        next.mode == PUT_REPLACE && is_of_sheet
            ? lang_get_string_fmt("scan_status", "The next scan replaces page %d, in duplex its whole sheet")
        : next.mode == PUT_REPLACE ? lang_get_string_fmt("scan_status", "The next scan replaces page %d")
        : next.before              ? lang_get_string_fmt("scan_status", "The next scan goes before page %d")
        : next.asks ? lang_get_string_fmt("scan_status", "The next scan goes beside page %d") // it will ask
                    : lang_get_string_fmt("scan_status", "The next scan goes after page %d");
    return clv_strdup_printf(text, position);
}

const char *scan_broken_off_text()
{
    return lang_get_string("kvn", "The last sheet broke off and is not in the job. Scan it again.");
}

const char *scan_refused_text() { return lang_get_string("scan_status", "A second scan was not started"); }

// ---- the scan that runs ----

static bool is_fresh(gint64 since) { return g_get_monotonic_time() - since < 3 * G_USEC_PER_SEC; }

void scan_progress::begin(order its)
{
    order_ = std::move(its);
    sheet_ = 0;
    // Decided once, so the news stays for the whole first sheet even if that takes longer than
    // three seconds. A refusal is tested at each call of text() and fades after three.
    is_news_ = is_fresh(order_.broke_off);
    refused_ = 0;
}

std::string scan_progress::text() const
{
    // No sheet counted yet reads as page 1: with 5 ordered it says "Scanning page 1 of 5". With 0
    // ordered the number appears from the second sheet on.
    const int at = std::max(sheet_, 1), all = order_.sheets;
    std::string text =
        all > 1  ? clv_strdup_printf(lang_get_string_fmt("scan_status", "Scanning page %d of %d"), at, all)
        : at > 1 ? clv_strdup_printf(lang_get_string_fmt("scan_status", "Scanning page %d"), at)
                 : lang_get_string("scan_status", "Scanning");
    for (const std::string &more :
         {order_.place, std::string(is_news_ && at == 1 ? scan_broken_off_text() : ""),
          std::string(is_fresh(refused_) ? scan_refused_text() : "")})
        text += more.empty() ? "" : "  ·  " + more;
    return text;
}
