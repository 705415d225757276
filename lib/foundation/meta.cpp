/*
 * Turns a list of metadata items into the two forms that a PDF carries: lines for the info
 * dictionary and an XMP packet. The target bits of an item choose the outputs it goes to; the low
 * 16 bits of its kind choose the XMP schema, the bits above them the kind of array around its
 * value. Other functions adapt or recognize a finished packet and write times in the date form of
 * either output.
 */
#include "foundation/meta.h"

#include "foundation/clv_str.h"
#include "foundation/meta_data.h"

#include <algorithm>
#include <cstdlib>
#include <glib.h>
#include <regex>

namespace
{

// A PDF string: readable where ASCII is enough, else UTF-16 with its byte order mark.
std::string pdf_string(std::string_view text)
{
    // The g_utf8 calls below need valid UTF-8, so they work on this result and not on the text as
    // given.
    const std::string valid = meta_data_valid_text(text);
    std::string out;
    if (std::all_of(valid.begin(), valid.end(), [](char c) { return c >= ' ' && c <= '~'; })) {
        // Parentheses and backslashes have a meaning inside a PDF string: a(b) becomes (a\(b\)).
        for (char c : valid)
            out.append(c == '(' || c == ')' || c == '\\' ? "\\" : "").append(1, c);
        return "(" + out + ")";
    }
    out = "<FEFF";
    for (const char *at = valid.c_str(); *at; at = g_utf8_next_char(at)) {
        const unsigned c = g_utf8_get_char(at);
        // Characters from 0x10000 on need a surrogate pair. 0xD7C0 is 0xD800 less 0x40, which
        // takes off the 0x10000 in the same step: U+1F600 gives 0xD7C0 + 0x7D = D83D and 0xDC00 +
        // 0x200 = DE00.
        out += c < 0x10000 ? clv_strdup_printf("%04X", c)
                           : clv_strdup_printf("%04X%04X", 0xD7C0 + (c >> 10), 0xDC00 + (c & 0x3FF));
    }
    return out + ">";
}

struct schema {
    unsigned kind; // the items that belong to it
    const char *prefix, *name;
};
constexpr schema SCHEMAS[] = {
    {META_DC, "dc", "http://purl.org/dc/elements/1.1/"},
    {META_PDF, "pdf", "http://ns.adobe.com/pdf/1.3/"},
    {META_XMP, "xmp", "http://ns.adobe.com/xap/1.0/"},
    {META_RIGHTS, "xmpRights", "http://ns.adobe.com/xap/1.0/rights/"},
};

std::string description(const char *prefix, const char *name, const std::string &properties)
{
    return clv_strdup_printf("<rdf:Description rdf:about=\"\" xmlns:%s=\"%s\">\r\n", prefix, name) +
           properties + "</rdf:Description>\r\n";
}

std::string property(const char *prefix, const meta_item &item)
{
    // Has the closing bracket but not the opening one, so that it serves the start tag and the end
    // tag.
    const std::string tag = std::string(prefix) + ":" + item.name + ">";
    const std::string &value = item.value;
    auto array = [&](const char *kind, const std::string &entries) {
        return clv_strdup_printf("<%s\r\n<rdf:%s>\r\n%s\r\n</rdf:%s>\r\n</%s\r\n", tag.c_str(), kind,
                                 entries.c_str(), kind, tag.c_str());
    };
    auto entry = [](const char *language, std::string_view text) {
        return std::string("<rdf:li") + language + ">" + meta_data_xml_escape(text) + "</rdf:li>";
    };
    switch (item.kind & ~0xFFFFu) {
    case 0: return "<" + tag + meta_data_xml_escape(value) + "</" + tag + "\r\n";
    case META_SEQ: return array("Seq", entry("", value));
    case META_ALT: return array("Alt", entry(" xml:lang=\"x-default\"", value));
    case META_BAG: {
        // Cut before escaping, since every entity ends in a ';'.
        std::string entries;
        // The "<=" lets an empty last piece count: "a,b;c" gives three entries, "a," gives "a" and
        // an empty one, and an empty value a single empty entry. Blanks after a separator stay in
        // the entry.
        for (size_t start = 0, end; start <= value.size(); start = end + 1) {
            end = std::min(value.find_first_of(",;", start), value.size());
            entries += entry("", std::string_view(value).substr(start, end - start));
        }
        return array("Bag", entries);
    }
    }
    return {};
}

// Local time in a form of strftime, then its distance from UTC: sign, hours, minutes.
std::string local_date(time_t time, const char *format, const char *distance, const char *none)
{
    tm parts{};
    localtime_r(&time, &parts);
    char date[64];
    strftime(date, sizeof date, format, &parts);
    // The sign is written separately, so the division works on the absolute value: -12600 seconds
    // are 210 minutes, shown as -03'30' in a PDF date. A distance of zero takes the text in `none`
    // instead.
    const int minutes = static_cast<int>(std::abs(parts.tm_gmtoff) / 60);
    return date +
           (minutes ? clv_strdup_printf(distance, parts.tm_gmtoff < 0 ? '-' : '+', minutes / 60, minutes % 60)
                    : none);
}

} // namespace

bool meta_has_data(std::span<const meta_item> items, unsigned targets)
{
    return std::any_of(items.begin(), items.end(),
                       [&](const meta_item &item) { return item.targets & targets; });
}

std::string meta_output_pdf(std::span<const meta_item> items)
{
    std::string lines;
    for (const meta_item &item : items)
        if (item.targets & META_TO_INFO)
            lines += "/" + item.name + " " + pdf_string(item.value) + "\r\n";
    return lines;
}

std::string meta_output_xmp(std::span<const meta_item> items, bool pdf_a)
{
    std::string packet = "<?xpacket begin='\xEF\xBB\xBF' id='W5M0MpCehiHzreSzNTczkc9d'?>\r\n\r\n"
                         "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\" x:xmptk=\"DRX Metadata System\">\r\n"
                         "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">\r\n";
    for (const schema &schema : SCHEMAS) {
        std::string properties;
        // The items are gone through once for each schema, so their order in the list does not
        // matter between schemas. A schema without items still gets an empty description.
        for (const meta_item &item : items)
            if ((item.targets & META_TO_XMP) && (item.kind & 0xFFFF) == schema.kind)
                properties += property(schema.prefix, item);
        packet += description(schema.prefix, schema.name, properties);
    }
    // The id is generated on each call, so the same items do not give the same packet twice.
    packet += description("xmpMM", "http://ns.adobe.com/xap/1.0/mm/",
                          "<xmpMM:DocumentID>uuid:" + meta_data_gen_uuid() + "</xmpMM:DocumentID>\r\n");
    if (pdf_a)
        packet +=
            description("pdfaid", "http://www.aiim.org/pdfa/ns/id/",
                        "<pdfaid:part>1</pdfaid:part>\r\n<pdfaid:conformance>B</pdfaid:conformance>\r\n");
    packet += "</rdf:RDF>\r\n</x:xmpmeta>\r\n";
    // Padding of 21 lines, 102 bytes each, which lets a program edit the packet in place; the
    // end='w' below marks it as writable.
    for (int line = 0; line < 21; ++line)
        packet.append(100, ' ').append("\r\n");
    return packet + "<?xpacket end='w'?>\r\n";
}

std::string meta_xmp_for(std::string packet, std::string_view format, bool pdf_a)
{
    constexpr std::string_view OF_PDF = "<dc:format>application/pdf<", VALUE = "application/pdf";
    // The "<" at the end of the pattern makes sure that the whole value matches. Only the first
    // such element is changed, and only the 15 characters after its tag.
    if (const size_t at = packet.find(OF_PDF); at != packet.npos)
        packet.replace(at + OF_PDF.find(VALUE), VALUE.size(), format);
    // A packet may keep its PDF/A claim only if the new file is to be PDF/A too.
    if (pdf_a || packet.find("pdfaid:") == packet.npos)
        return packet;
    // As elements, or as attributes of another one.
    static const std::regex claim(
        R"x(<pdfaid:(\w+)>[^<]*</pdfaid:\1>|\spdfaid:\w+\s*=\s*("[^"]*"|'[^']*'))x");
    return std::regex_replace(packet, claim, "");
}

bool meta_is_xmp(std::string_view packet)
{
    // Two of these are end tags, so a packet that was cut off before them does not count.
    constexpr std::string_view ENDS[] = {"</rdf:RDF>", "</x:xmpmeta>", "<x:xmpmeta/>"};
    return std::ranges::any_of(ENDS, [&](std::string_view end) { return packet.find(end) != packet.npos; });
}

std::string pdfassemble_date(time_t time)
{
    return local_date(time, "D:%Y%m%d%H%M%S", "%c%02i'%02i'", "+00'00'");
}

std::string meta_date_xmp(time_t time) { return local_date(time, "%Y-%m-%dT%H:%M:%S", "%c%02i:%02i", "Z"); }
