#include "parameters/drx_par_str.h"

#include <gmock/gmock.h>

using namespace testing;

namespace
{
std::string pairs(const drx_par_list &list)
{
    std::string text;
    for (const auto &[name, value] : list)
        text += "(" + name + "|" + value + ")";
    return text;
}
} // namespace

TEST(drx_par_str, reads_pairs)
{
    const struct {
        const char *text, *pairs;
    } CASES[] = {
        {"fileformat:tiff+tiff_compr:none", "(fileformat|tiff)(tiff_compr|none)"},
        {"+a:1+", "(a|1)"},
        {"a:+b::2+c", "(a|)(b|2)(c|)"},
        {"a:str++str++str+b:1", "(a|str+str+str)(b|1)"},
        {R"("tool-menu:x":"a+b:c"+d:"say \"\\\n")", R"((tool-menu:x|a+b:c)(d|say "\))"},
        {"a:\"open+b:1", "(a|open+b:1)"},
        {"", ""},
        {"+", ""},
    };
    for (const auto &each : CASES)
        EXPECT_EQ(pairs(drx_gen_par_list_from_str(each.text)), each.pairs) << each.text;
    EXPECT_EQ(pairs(drx_gen_par_list_from_str(nullptr)), "");
    EXPECT_EQ(pairs(drx_gen_par_list_from_str("a=1+1&b=x:y", '&', '=')), "(a|1+1)(b|x:y)");
    EXPECT_EQ(drx_par_str_get_par("dpi:300+dpi:600", "DPI"), "300");
    EXPECT_EQ(drx_par_str_get_par("dpi:300", "dp"), std::nullopt);
}

TEST(drx_par_str, what_a_user_typed_reads_back_the_same)
{
    const drx_par_list LIST = {{"a", "1+1=2"}, {"b", "+"}, {"c", "5\" \\ 7\""}, {"d", ""}, {"x:\"y", ":0"},
                               {"+e", "a:b"},  {"f", ""}};
    for (auto [separator, assign] : {std::pair('+', ':'), std::pair('&', '=')}) {
        std::string text = drx_gen_str_from_par_list(LIST, separator, assign);
        EXPECT_EQ(pairs(drx_gen_par_list_from_str(text.c_str(), separator, assign)), pairs(LIST)) << text;
    }
    EXPECT_EQ(drx_gen_str_from_par_list({{"a", "str+str"}, {"b", ""}}), "a:str++str+b");
}

TEST(drx_par_str, merges_and_changes)
{
    EXPECT_EQ(drx_par_str_merge_par_str("set1:par1+set2:par2", "set1:set1set1+set3:par3"),
              "set1:set1set1+set2:par2+set3:par3");
    EXPECT_EQ(drx_par_str_merge_par_str("a:1", ""), "a:1");
    EXPECT_EQ(drx_par_str_change_settings("a:1+b:2", "c:3+B:4"), "a:1+b:4");
    EXPECT_EQ(drx_par_str_change_settings("a:1+b:2", nullptr), "a:1+b:2");
    EXPECT_EQ(drx_par_str_change_settings("a:10+:", "a:20"), "a:20");
}
