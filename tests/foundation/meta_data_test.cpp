#include "foundation/meta_data.h"

#include <gmock/gmock.h>
#include <set>

TEST(meta_data, escapes_what_xml_cannot_hold)
{
    EXPECT_EQ(meta_data_xml_escape("a<b> & 'c' \"d\"\n"), "a&lt;b&gt; &amp; &apos;c&apos; &quot;d&quot;\n");
    EXPECT_EQ(meta_data_xml_escape("01\x1d"
                                   "10 \xc3\xa4"),
              "01 10 \xc3\xa4");
}

TEST(meta_data, no_two_documents_share_an_id)
{
    std::set<std::string> ids;
    for (int i = 0; i < 10000; ++i)
        ids.insert(meta_data_gen_uuid("0A1B2C3D4E5F"));
    EXPECT_EQ(ids.size(), 10000u);
    EXPECT_THAT(*ids.begin(),
                testing::MatchesRegex("[0-9A-F]+-[0-9A-F]+-1[0-9A-F]+-[89AB][0-9A-F]+-0A1B2C3D4E5F"));
    EXPECT_EQ(meta_data_gen_uuid().size(), 36u);
}
