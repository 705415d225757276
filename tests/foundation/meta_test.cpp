#include "foundation/meta.h"

#include <cstdlib>
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

TEST(meta, info_values_keep_what_the_user_typed)
{
    const struct {
        const char *value, *written;
    } cases[] = {
        {"", "()"},
        {"A (1", "(A \\(1)"},
        {"c:\\new)", "(c:\\\\new\\))"},
        {"01\x1d"
         "10",
         "(01 10)"}, // as in the packet: PDF/A wants them alike
        {"two\nlines", "<FEFF00740077006F000A006C0069006E00650073>"},
        {"\xC3\xA4\xF0\x9F\x98\x80", "<FEFF00E4D83DDE00>"},
        {"\xE4", "<FEFFFFFD>"}, // not UTF-8
    };
    for (const auto &row : cases) {
        const meta_item items[] = {{"Title", row.value, META_INFO, META_TO_INFO},
                                   {"title", row.value, META_DC, META_TO_XMP}};
        EXPECT_EQ(meta_output_pdf(items), std::string("/Title ") + row.written + "\r\n");
    }
}

TEST(meta, the_packet_has_every_form)
{
    const meta_item items[] = {
        {"Keywords", "a&b;c", META_PDF, META_TO_XMP},
        {"title", "Letters, 1914; <box> 3", META_DC | META_ALT, META_TO_XMP},
        {"creator", "Smith, John", META_DC | META_SEQ, META_TO_XMP},
        {"subject", "a&b;c,,d", META_DC | META_BAG, META_TO_XMP},
        {"serial", "0815", META_SCANNER, META_TO_XMP},
        {"format", "nowhere", META_DC, 0},
        {"Info", "only there", META_DC, META_TO_INFO},
        {"rights", "\xE4", META_DC, META_TO_XMP},
    };
    const std::string packet = meta_output_xmp(items);
    for (const char *part : {
             "<pdf:Keywords>a&amp;b;c</pdf:Keywords>\r\n",
             "<dc:title>\r\n<rdf:Alt>\r\n<rdf:li xml:lang=\"x-default\">Letters, 1914; &lt;box&gt; "
             "3</rdf:li>\r\n"
             "</rdf:Alt>\r\n</dc:title>\r\n",
             "<rdf:Seq>\r\n<rdf:li>Smith, John</rdf:li>\r\n</rdf:Seq>",
             "<rdf:Bag>\r\n<rdf:li>a&amp;b</rdf:li><rdf:li>c</rdf:li><rdf:li></rdf:li><rdf:li>d</"
             "rdf:li>\r\n</rdf:Bag>",
             "<dc:rights>\xEF\xBF\xBD</dc:rights>",
             "<pdfaid:conformance>B</pdfaid:conformance>",
         })
        EXPECT_THAT(packet, HasSubstr(part));
    for (const char *absent : {"0815", "nowhere", "only there"})
        EXPECT_THAT(packet, Not(HasSubstr(absent)));
    EXPECT_TRUE(packet.ends_with(std::string(100, ' ') + "\r\n<?xpacket end='w'?>\r\n"));
    EXPECT_NE(packet, meta_output_xmp(items)) << "two documents share an id";
}

TEST(meta, a_ready_packet_claims_nothing_that_its_file_is_not)
{
    const std::string packet = "<dc:format>application/pdf</dc:format><rdf:Description xmlns:pdfaid=\"a\" "
                               "pdfaid:part=\"1\"><pdfaid:conformance>B</pdfaid:conformance>"
                               "</rdf:Description><dc:title>application/pdf</dc:title>";
    EXPECT_EQ(meta_xmp_for(packet, "application/pdf", true), packet);
    EXPECT_EQ(meta_xmp_for(packet, "image/jpeg"),
              "<dc:format>image/jpeg</dc:format><rdf:Description xmlns:pdfaid=\"a\">"
              "</rdf:Description><dc:title>application/pdf</dc:title>");
}

TEST(meta, dates_tell_their_distance_from_utc)
{
    const struct {
        const char *zone, *pdf, *xmp;
    } cases[] = {
        {"CET-1CEST,M3.5.0,M10.5.0/3", "D:20240701140509+02'00'", "2024-07-01T14:05:09+02:00"},
        {"IST-5:30", "D:20240701173509+05'30'", "2024-07-01T17:35:09+05:30"},
        {"NST3:30", "D:20240701083509-03'30'", "2024-07-01T08:35:09-03:30"},
        {"UTC0", "D:20240701120509+00'00'", "2024-07-01T12:05:09Z"},
    };
    for (const auto &row : cases) {
        setenv("TZ", row.zone, 1);
        tzset();
        EXPECT_EQ(pdfassemble_date(1719835509), row.pdf);
        EXPECT_EQ(meta_date_xmp(1719835509), row.xmp);
    }
}
