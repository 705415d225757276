#pragma once

#include <ctime>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A document's metadata: a flat list of named texts, written as the entries of a PDF's Info dictionary, as an
// XMP packet, or both. Texts are UTF-8 as the user typed them; whatever a format asks for is escaped here.

// Where a text belongs in the packet, and the form it has there.
enum meta_kind : unsigned {
    META_INFO = 0, // only an entry of the Info dictionary
    META_DC = 1,
    META_PDF = 2,
    META_XMP = 3,
    META_SCANNER = 4, // values of the scanner; the packet has no place for them
    META_RIGHTS = 5,

    META_SEQ = 0x10000, // an ordered list of one entry, as PDF/A wants for the creator
    META_BAG = 0x20000, // an unordered list, cut at every ',' and ';'
    META_ALT = 0x30000, // a text in the language "x-default"
};

enum meta_target : unsigned { META_TO_INFO = 2, META_TO_XMP = 4 };

struct meta_item {
    std::string name;     // a plain key such as "Title"
    std::string value;    // of any text
    unsigned kind = 0;    // of meta_kind: META_DC | META_ALT
    unsigned targets = 0; // of meta_target; none: written nowhere
};

bool meta_has_data(std::span<const meta_item> items, unsigned targets);

// The lines "/Title (...)" of an Info dictionary.
std::string meta_output_pdf(std::span<const meta_item> items);

// A whole packet with a document id of its own and room for later changes in place. `pdf_a` says whether it
// names the document as PDF/A-1B.
std::string meta_output_xmp(std::span<const meta_item> items, bool pdf_a = true);
// A ready packet, for a file of such a kind ("image/jpeg"). People write one for all files of a page: it
// claims no longer to belong to a PDF document, or to one of PDF/A, where that is not so.
std::string meta_xmp_for(std::string packet, std::string_view format, bool pdf_a = false);

// Whether it is one, and whole. Any other file that is given for it would cost the metadata. In a job people
// write there what they like.
bool meta_is_xmp(std::string_view packet);

// What a packet says, for the document's own dictionary: some viewers read only that. Both say the same, or
// the document is no PDF/A.
std::vector<meta_item> meta_info_of(const std::string &xmp_packet);

// Local time with its distance from UTC: "D:20240701140509+02'00'" and "2024-07-01T14:05:09+02:00".
std::string pdfassemble_date(time_t time);
std::string meta_date_xmp(time_t time);
