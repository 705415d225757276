#include "xmp_packet.h"

#include "config/kvn_version.h"
#include "foundation/meta.h"
#include "foundation/meta_data.h"

#include <ctime>

namespace
{

struct value {
    const char *option; // null: none
    const char *name;
    const char *otherwise;
};

constexpr value VALUES[] = {
    {"-title", "title", "Scanned Image"},
    {"-author", "author", "Dravex Technology"},
    {"-description", "description", "DRX Scanner"},
    {"-subject", "subject", "DRX Scanner Output"},
    {"-rights", "rights", "None"},
    {"-webstatement", "webstatement", "www.dravex.example"},
    {"-keywords", "keywords", "DRX, Scan, Image"},
    {"-copyright", "copyright", "Unknown"},
    {"-creator", "creator", "Korvane"},
    {"-devicename", "devicename", "Dravex Device"},
    {"-producer", "producer", "Korvane - " KVN_VERSION_TEXT},
    {"-marked", "marked", "False"},
    {"-fw-version", "fw_version", "1.01"},
    {"-mac", "mac", "001122334455"},
    {nullptr, "date_s_xmp", ""}, // now
    {nullptr, "uuid", ""},       // a new one
};

// Each $name$ stands for a value.
constexpr std::string_view PACKET = "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n"
                                    R"(<x:xmpmeta xmlns:x="adobe:ns:meta/" x:xmptk="DRX Metadata System">
  <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
    <rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/">
      <dc:format>application/pdf</dc:format>
      <dc:title>
        <rdf:Alt>
          <rdf:li xml:lang="x-default">$title$</rdf:li>
        </rdf:Alt>
      </dc:title>
      <dc:creator>
        <rdf:Seq>
          <rdf:li>$creator$</rdf:li>
        </rdf:Seq>
      </dc:creator>
      <dc:description>
        <rdf:Alt>
          <rdf:li xml:lang="x-default">$description$</rdf:li>
        </rdf:Alt>
      </dc:description>
      <dc:subject>
        <rdf:Bag>
          <rdf:li>Dravex</rdf:li><rdf:li>$subject$</rdf:li>
        </rdf:Bag>
      </dc:subject>
      <dc:rights>
        <rdf:Alt>
          <rdf:li xml:lang="x-default">$rights$</rdf:li>
        </rdf:Alt>
      </dc:rights>
    </rdf:Description>
    <rdf:Description rdf:about="" xmlns:pdf="http://ns.adobe.com/pdf/1.3/">
      <pdf:Keywords>$keywords$</pdf:Keywords>
      <pdf:Producer>$producer$</pdf:Producer>
    </rdf:Description>
    <rdf:Description rdf:about="" xmlns:xmp="http://ns.adobe.com/xap/1.0/">
      <xmp:CreatorTool>$devicename$</xmp:CreatorTool>
      <xmp:CreateDate>$date_s_xmp$</xmp:CreateDate>
      <xmp:ModifyDate>$date_s_xmp$</xmp:ModifyDate>
    </rdf:Description>
    <rdf:Description rdf:about="" xmlns:xmpRights="http://ns.adobe.com/xap/1.0/rights/">
      <xmpRights:Marked>$marked$</xmpRights:Marked>
      <xmpRights:WebStatement>$webstatement$</xmpRights:WebStatement>
    </rdf:Description>
    <rdf:Description rdf:about="" xmlns:xmpMM="http://ns.adobe.com/xap/1.0/mm/">
      <xmpMM:DocumentID>uuid:$uuid$</xmpMM:DocumentID>
    </rdf:Description>
$pdf_a$  </rdf:RDF>
</x:xmpmeta>
)";
constexpr const char *PDF_A =
    R"(    <rdf:Description rdf:about="" xmlns:pdfaid="http://www.aiim.org/pdfa/ns/id/">
      <pdfaid:part>1</pdfaid:part>
      <pdfaid:conformance>B</pdfaid:conformance>
    </rdf:Description>
)";

} // namespace

bool xmp_packet::read_option(arg_cursor &arguments)
{
    for (const value &row : VALUES)
        if (row.option && arguments.left() > 1 && arguments.peek() == std::string_view(row.option)) {
            ++arguments.next;
            return argv_get_str(arguments, values_[row.name]) == ARGV_OK;
        }
    return false;
}

void xmp_packet::set_test_values()
{
    for (const value &row : VALUES)
        values_[row.name] = std::string("XmpRewriteTest-") + row.name;
    values_["marked"] = "False";
}

std::string xmp_packet::text(bool is_pdf_a) const
{
    auto values = values_;
    for (const value &row : VALUES)
        if (values[row.name].empty())
            values[row.name] = row.otherwise;
    if (values["date_s_xmp"].empty())
        values["date_s_xmp"] = meta_date_xmp(time(nullptr));
    if (values["uuid"].empty())
        values["uuid"] = meta_data_gen_uuid(values["mac"].c_str());

    std::string text;
    std::string_view rest = PACKET;
    for (size_t begin; (begin = rest.find('$')) != rest.npos;) {
        const size_t end = rest.find('$', begin + 1);
        const std::string_view name = rest.substr(begin + 1, end - begin - 1);
        text.append(rest.substr(0, begin));
        if (name != "pdf_a")
            text += meta_data_xml_escape(values[name]);
        else if (is_pdf_a)
            text += PDF_A;
        rest.remove_prefix(end + 1);
    }
    return text.append(rest);
}
