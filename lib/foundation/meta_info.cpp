/*
 * Reads the texts of an XMP packet back as entries for the Info dictionary. GLib's markup parser
 * walks the packet and its callbacks collect texts by element in one `found` object. Afterwards
 * the table ROWS decides which element becomes which entry, in what order, and whether the value
 * must be converted.
 */
#include "foundation/meta.h"

#include "foundation/clv_str.h"

#include <algorithm>
#include <glib.h>
#include <map>
#include <memory>
#include <vector>

namespace
{

// Empty: it names no moment.
std::string pdf_date(const std::string &xmp_date)
{
    // Without a default time zone GLib refuses a time that names none, so "2024-07-01T14:05:09"
    // gives an empty text while the same with "+02:00" is converted.
    const std::unique_ptr<GDateTime, decltype(&g_date_time_unref)> moment(
        g_date_time_new_from_iso8601(xmp_date.c_str(), nullptr), g_date_time_unref);
    return moment ? pdfassemble_date(g_date_time_to_unix(moment.get())) : "";
}

constexpr struct {
    const char *element, *item;
    // Null: the value is taken over as it is.
    std::string (*change)(const std::string &value) = nullptr;
} ROWS[] = {
    {"dc:title", "Title"},
    {"dc:creator", "Author"},
    {"dc:description", "Subject"},
    {"pdf:Keywords", "Keywords"},
    {"xmp:CreatorTool", "Creator"},
    {"pdf:Producer", "Producer"},
    {"xmp:CreateDate", "CreationDate", pdf_date},
    {"xmp:ModifyDate", "ModDate", pdf_date},
};

struct found {
    std::string element; // in which the reader is; empty: none of those above
    std::map<std::string, std::vector<std::string>>
        said; // by element: its text, or that of each of its items
};

bool is_wanted(const std::string &element)
{
    return std::ranges::any_of(ROWS, [&](const auto &row) { return element == row.element; });
}

} // namespace

std::vector<meta_item> meta_info_of(const std::string &xmp_packet)
{
    found all;
    constexpr GMarkupParser PARSER = {
        .start_element =
            [](GMarkupParseContext *, const char *name, const char **, const char **, gpointer data,
               GError **) {
                // Other elements leave `element` alone. In dc:title > rdf:Alt > rdf:li the text of
                // the innermost one is therefore still noted under dc:title.
                if (is_wanted(name))
                    static_cast<found *>(data)->element = name;
            },
        .end_element =
            [](GMarkupParseContext *, const char *name, gpointer data, GError **) {
                if (is_wanted(name))
                    static_cast<found *>(data)->element.clear();
            },
        .text =
            [](GMarkupParseContext *, const char *text, gsize size, gpointer data, GError **) {
                // GLib's text has no closing zero, hence the copy by size. Runs that trim to
                // nothing, such as the indentation between tags, must not count as values, or the
                // test for a single value below would fail.
                auto &[element, said] = *static_cast<found *>(data);
                if (const std::string value = clv_str_trim(std::string(text, size).c_str());
                    !element.empty() && !value.empty())
                    said[element].push_back(value);
            },
        .passthrough = nullptr,
        .error = nullptr,
    };
    const std::unique_ptr<GMarkupParseContext, decltype(&g_markup_parse_context_free)> context(
        g_markup_parse_context_new(&PARSER, {}, &all, nullptr), g_markup_parse_context_free);
    // Malformed markup gives no items at all, even if values were collected before the fault.
    if (!g_markup_parse_context_parse(context.get(), xmp_packet.data(),
                                      static_cast<gssize>(xmp_packet.size()), nullptr))
        return {};
    std::vector<meta_item> items;
    // Only an element with exactly one text is taken. Two rdf:li under dc:creator, or the element
    // given twice, make two texts and so no Author.
    for (const auto &row : ROWS)
        if (const auto its = all.said.find(row.element); its != all.said.end() && its->second.size() == 1) {
            const std::string value = row.change ? row.change(its->second[0]) : its->second[0];
            // A date that could not be read is left out here.
            if (!value.empty())
                items.push_back({row.item, value, META_INFO, META_TO_INFO});
        }
    return items;
}
