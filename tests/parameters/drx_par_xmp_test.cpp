/*
 * Compares the XML made from a settings string, plain and wrapped as XMP, with exact text.
 */
#include "scanner/drx_info.h"
#include "parameters/drx_par_xmp.h"

#include <gtest/gtest.h>

TEST(drx_par_xmp, writes_settings_as_elements)
{
    // An element name may not begin with a digit, hence _300dpi. A doubled plus is one plus in the
    // value, and a single one begins the quoted name, whose blank becomes an underscore.
    EXPECT_EQ(drx_par_str_to_xml("300dpi:yes+text:a++b<&+\"a b\":"),
              "    <_300dpi>yes</_300dpi>\n    <text>a+b&lt;&amp;</text>\n    <a_b></a_b>\n");
    EXPECT_EQ(drx_par_str_to_xml(nullptr), "    <drx_xml>NoSettingsAvailable</drx_xml>\n");
    EXPECT_EQ(drx_par_str_to_xml(""), "");
}

TEST(drx_par_xmp, says_what_is_known_of_the_scanner)
{
    drx_scanner_info scanner;
    scanner.hostname = "scan01-001122AABBCC";
    std::string start = "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">\n"
                        "  <rdf:Description xmlns:drx=\"urn:x\" rdf:about=\"\">\n",
                end = "    <drx:dpi>300</drx:dpi>\n  </rdf:Description>\n  </rdf:RDF>\n";
    EXPECT_EQ(drx_par_str_xmp_name_space("dpi:300", nullptr, "urn:x"), start + end);
    // The whole host name serves as the serial.
    EXPECT_EQ(drx_par_str_xmp_name_space("dpi:300", &scanner, "urn:x"),
              start + "    <drx:serial>scan01-001122AABBCC</drx:serial>\n" + end);
}
