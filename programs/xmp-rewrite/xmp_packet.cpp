/*
 * Edits an XMP packet as text, without parsing it as XML. The table PROPERTIES ties each option to
 * its place in the packet and, for some, to an entry of the document's dictionary. Both change and
 * info start from meant, so that packet and dictionary get the same values. change hands each one
 * to put, which looks for the old value with find_part and replaces it, removes it, or adds a new
 * description before the closing RDF tag.
 */
#include "xmp_packet.h"

#include "foundation/meta_data.h"

#include <algorithm>
#include <optional>

namespace
{

// name is the address that identifies the schema; prefix is used where the packet does not declare
// that address.
struct schema {
    const char *prefix, *name;
};
constexpr schema DC = {"dc", "http://purl.org/dc/elements/1.1/"},
                 PDF = {"pdf", "http://ns.adobe.com/pdf/1.3/"}, XMP = {"xmp", "http://ns.adobe.com/xap/1.0/"},
                 RIGHTS = {"xmpRights", "http://ns.adobe.com/xap/1.0/rights/"},
                 MM = {"xmpMM", "http://ns.adobe.com/xap/1.0/mm/"};

// An empty list means plain text in the element; without info the value is in the packet only.
struct property {
    const char *option;
    const schema &in;
    const char *name, *list = ""; // the kind of list that it is
    const char *info = nullptr;   // in the document's own dictionary
};
// The names do not always match: -description fills the dictionary's Subject, while -subject stays
// in the packet. -creator and -devicename share one property.
constexpr property PROPERTIES[] = {
    {"-title", DC, "title", "Alt", "Title"},
    {"-author", DC, "creator", "Seq", "Author"},
    {"-description", DC, "description", "Alt", "Subject"},
    {"-subject", DC, "subject", "Bag"},
    {"-rights", DC, "rights", "Alt"},
    {"-keywords", PDF, "Keywords", "", "Keywords"},
    {"-producer", PDF, "Producer", "", "Producer"},
    {"-creator", XMP, "CreatorTool", "", "Creator"},
    {"-devicename", XMP, "CreatorTool", "", "Creator"},
    {"-marked", RIGHTS, "Marked"},
    {"-webstatement", RIGHTS, "WebStatement"},
    {"-copyright", RIGHTS, "UsageTerms", "Alt"},
    {"-mac", MM, "DocumentID"}, // which ends in it
};
// New descriptions go before the last of these. A packet without it counts as none, and change
// starts from EMPTY.
constexpr std::string_view END = "</rdf:RDF>";

// It has no end marker, because the document's own one stays behind the packet.
constexpr std::string_view EMPTY = "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n"
                                   R"(<x:xmpmeta xmlns:x="adobe:ns:meta/" x:xmptk="DRX Metadata System">
<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/">
<dc:format>application/pdf</dc:format>
</rdf:Description>
</rdf:RDF>
</x:xmpmeta>
)";

// "dc:creator" and its value, as an element or as an attribute of another one.
struct part {
    // at includes the character before the name, the opening bracket or the blank, so that erasing
    // size bytes leaves nothing of it behind.
    size_t at, size;
    bool is_element;
};

std::optional<part> find_part(const std::string &packet, const std::string &name)
{
    constexpr std::string_view BLANKS = " \t\r\n";
    const auto to = [&packet](std::string_view text, size_t from) {
        const size_t at = packet.find(text, from);
        return at == packet.npos ? packet.size() : at + text.size();
    };
    // The search starts at 1 because the character before the name decides what it is. Closing
    // tags have a slash there and are passed over.
    for (size_t at = 1; (at = packet.find(name, at)) != packet.npos; ++at) {
        const size_t begin = at - 1, behind = at + name.size();
        // The name has to end here, or "dc:title" would also match a longer name that begins with
        // it.
        if (packet[begin] == '<' && packet.find_first_of(" \t\r\n/>", behind) == behind) {
            const size_t open = to(">", behind);
            // open is one behind the closing bracket, so the slash of an element without content
            // is two back. Such an element ends at open; others run to the end of their closing
            // tag, or of the packet if there is none.
            const bool is_closed = packet[open - 2] == '/';
            return part{begin, (is_closed ? open : to(">", to("</" + name, open))) - begin, true};
        }
        // An attribute needs a blank before it and a quote after the equals sign, and ends at the
        // next quote of the same kind. With its blank, pdf:Producer="X" has 17 bytes.
        const size_t quote = packet.find_first_not_of(" \t\r\n=", behind);
        if (BLANKS.find(packet[begin]) != BLANKS.npos && quote != behind && quote != packet.npos &&
            (packet[quote] == '"' || packet[quote] == '\''))
            return part{begin, to(packet.substr(quote, 1), quote + 1) - begin, false};
    }
    return {};
}

// How the packet calls the schema.
std::string prefix_of(const std::string &packet, const schema &schema)
{
    constexpr std::string_view DECLARES = "xmlns:";
    const std::string uri = schema.name;
    // The quote behind the address is part of the search, since the address of XMP is also the
    // beginning of those of RIGHTS and MM.
    const size_t name = std::min(packet.find(uri + '"'), packet.find(uri + '\''));
    const size_t at = name == packet.npos ? name : packet.rfind(DECLARES, name);
    if (at == packet.npos)
        return schema.prefix;
    // A packet that declares the PDF schema as xmlns:pdfx gives "pdfx", and put then looks for
    // pdfx:Keywords.
    const size_t begin = at + DECLARES.size();
    return packet.substr(begin, packet.find_first_of(" =", begin) - begin);
}

std::string element(const std::string &head, const std::string &content)
{
    // head may carry attributes; the closing tag takes only what stands before the first blank.
    return '<' + head + '>' + content + "</" + head.substr(0, head.find(' ')) + '>';
}

void put(std::string &packet, const property &row, const std::string &value)
{
    // Escaped before the list is put around it, as the tags of the list have to stay tags.
    std::string text = meta_data_xml_escape(value);
    if (*row.list) {
        const bool has_languages = row.list == std::string_view("Alt");
        text = element(std::string("rdf:") + row.list,
                       element(has_languages ? "rdf:li xml:lang=\"x-default\"" : "rdf:li", text));
    }
    const std::string name = prefix_of(packet, row.in) + ':' + row.name;
    while (const auto old = find_part(packet, name)) {
        packet.erase(old->at, old->size);
        // An element is replaced where it stands, and the return is needed because the loop would
        // find the new one again. An attribute is only erased, and the search goes on. With an
        // empty value every occurrence goes.
        if (old->is_element && !value.empty()) {
            packet.insert(old->at, element(name, text));
            return;
        }
    }
    // Reached with a value only if no element was there to take it. The new description declares
    // its own prefix, so it does not depend on what the packet declares. change has made sure that
    // END is found.
    if (!value.empty())
        packet.insert(packet.rfind(END), element("rdf:Description rdf:about=\"\" xmlns:" +
                                                     std::string(row.in.prefix) + "=\"" + row.in.name + '"',
                                                 element(std::string(row.in.prefix) + ':' + row.name, text)) +
                                             '\n');
}

} // namespace

bool xmp_packet::has_option(std::string_view option)
{
    return std::ranges::find(PROPERTIES, option, &property::option) != std::end(PROPERTIES);
}

void xmp_packet::set_test_values()
{
    for (const property &row : PROPERTIES)
        values_[row.option] = std::string("XmpRewriteTest") + row.option;
    // This one takes only True or False, so it cannot name itself.
    values_["-marked"] = "False";
}

// A creator is a program; where no author is named, it is meant as one.
std::map<std::string, std::string> xmp_packet::meant() const
{
    auto values = values_;
    const auto author = values.find("-author"), creator = values.find("-creator");
    // With -creator alone, or with an empty -author, the value becomes the author and the packet's
    // CreatorTool stays as it is. With both given, each keeps its own place.
    if (creator != values.end() && (author == values.end() || author->second.empty())) {
        values["-author"] = creator->second;
        values.erase("-creator");
    }
    return values;
}

std::map<std::string, std::string> xmp_packet::info() const
{
    std::map<std::string, std::string> entries;
    // The result of find is used unchecked, so set may only be given options that has_option
    // knows.
    for (const auto &[option, value] : meant())
        if (const char *name = std::ranges::find(PROPERTIES, option, &property::option)->info)
            entries[name] = value;
    return entries;
}

std::string xmp_packet::change(std::string packet) const
{
    if (packet.rfind(END) == packet.npos)
        packet = EMPTY;
    auto values = meant();
    if (auto mac = values.find("-mac"); mac != values.end())
        mac->second = "uuid:" + meta_data_gen_uuid(mac->second.c_str());
    // The order of the table counts, not that of the map: -devicename comes after -creator and
    // replaces it when both are given.
    for (const property &row : PROPERTIES)
        if (const auto value = values.find(row.option); value != values.end())
            put(packet, row, value->second);
    return packet;
}
