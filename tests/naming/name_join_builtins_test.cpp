#include "compiled_script.h"
#include "foundation/clv_str.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{

std::string printed(const std::function<int(FILE *)> &print, int result = 0)
{
    char *text = nullptr;
    size_t size = 0;
    FILE *out = open_memstream(&text, &size);
    EXPECT_EQ(print(out), result);
    fclose(out);
    std::string all(text, size);
    free(text);
    return all;
}

struct join_script : compiled_script {
    explicit join_script(const std::string &body)
        : compiled_script(
              "init { int n = -99; int page_number = 1; string image_src_org = \"1.org\"; }\nexec { " + body +
                  " }",
              name_join_builtins)
    {
        EXPECT_EQ(error, NAME_ERR_NONE) << said;
        run();
    }
};

} // namespace

TEST(name_join_builtins, the_unnamed_pdf)
{
    join_script script(R"(__pdftk_mpage_prefix__("pdf tk", "/tmp", "/out/a b.pdf", "x");
                          page_number = 3; __pdftk_mpage_entry__("3.pdf");
                          page_number = 1; __pdftk_mpage_entry__("1.pdf"); __pdftk_mpage_entry__("1a.pdf", "y");
                          n = __pdftk_mpage_postfix__("/tmp/finish");)");
    EXPECT_EQ(script.number("n"), 0);
    name_mpage_join &join = script.script->pdftk_mpage;
    EXPECT_EQ(join.pages[0].source, "1.org");
    auto print = [&](FILE *out) { return pdftk_mpage_list_print(join, out); };
    const std::string joined =
        R"(call 0 0 "/tmp/tesseract-mpage.tmp" "\"pdf tk\" \"1.pdf\" \"1a.pdf\" \"3.pdf\" output \"/tmp/tesseract-mpage.tmp\"")"
        "\n";
    EXPECT_EQ(printed(print), joined + R"(call unicode 0 0 "/out/a b.pdf" "bash \"/tmp/finish\"")"
                                       "\n");
    join.script.clear();
    EXPECT_EQ(
        printed(print),
        joined + R"(call unicode 0 0 "/out/a b.pdf" "kvn-copy \"/tmp/tesseract-mpage.tmp\" \"/out/a b.pdf\"")"
                 "\n");
    join.pages[1].file = "1\" --evil \".pdf";
    EXPECT_EQ(printed(print, 1), "");
    join.pages.clear();
    EXPECT_EQ(printed(print), "");
}

TEST(name_join_builtins, named_files)
{
    temp_folder folder;
    join_script script(R"(__pdftk_mpage_list_entry__("a", "1.pdf"); __pdftk_mpage_list_entry__("b", "1.pdf");
                          __pdftk_mpage_list_prefix__("b", "pdftk", "/tmp", "/out/b.pdf", "", 1, 1);
                          __pdftk_mpage_list_prefix__("hidden", "pdftk", "/tmp", "/out/c.pdf", "");
                          __pdftk_mpage_list_entry__("hidden", "1.pdf"); __pdftk_mpage_list_postfix__("b", "");
                          __mpage_list_prefix__("t", "convert", "-adjoin", "/tmp", "", "");
                          __mpage_list_entry__("t", "1.tif"); __mpage_list_postfix__("t", "");
                          n = __mpage_list_print__("t", ")" +
                       folder / "t" + R"(");)");
    EXPECT_EQ(script.said, "");
    EXPECT_EQ(script.number("n"), 0);
    EXPECT_EQ(read_text(folder / "t"),
              R"(call 0 0 "/tmp/t-mpage.tmp" "\"convert\" -adjoin \"1.tif\"  \"/tmp/t-mpage.tmp\"")"
              "\n");
    name_script &its = *script.script;
    EXPECT_EQ(printed([&](FILE *out) { return name_pdftk_mpage_list_print_all(out, its.pdftk_mpage_lists); }),
              R"(call 0 0 "/a-mpage.tmp.pdf" "\"\" \"1.pdf\" output \"/a-mpage.tmp.pdf\""
call 0 0 "/tmp/b-mpage.tmp.pdf" "\"pdftk\" \"1.pdf\" output \"/tmp/b-mpage.tmp.pdf\""
call unicode 0 0 "/out/b.pdf" "kvn-copy \"/tmp/b-mpage.tmp.pdf\" \"/out/b.pdf\""
)");
    EXPECT_EQ(printed([&](FILE *out) { return name_mpage_list_list_print_all(out, its.mpage_lists); }), "");

    for (const char *wrong :
         {R"(n = __pdftk_mpage_list_print__("none", "x");)", R"(n = __mpage_list_entry__("t");)",
          R"(n = __mpage_list_entry__("", "x");)", R"(n = __pdftk_mpage_entry__("a", "b", "c");)"}) {
        join_script refused(wrong);
        EXPECT_EQ(refused.number("n"), -1) << wrong;
        EXPECT_THAT(refused.said, HasSubstr("ERROR")) << wrong;
    }
}

TEST(name_join_builtins, many_pages_are_joined_in_chunks)
{
    temp_folder folder;
    std::filesystem::resize_file(folder.file("big", ""), 1'000'000'000); // takes no room on the disk
    name_mpage_join join;
    join.id = "x";
    join.program = "p";
    join.options = "-o";
    join.temp_dir = "/t";
    for (int page = 0; page < 3; ++page)
        join.pages.push_back({page, std::to_string(page), folder / "big"});
    EXPECT_EQ(printed([&](FILE *out) { return mpage_list_list_print(join, out); }),
              R"(call 0 0 "/t/x-mpage.tmp-000" "\"p\" -o \"0\"  \"/t/x-mpage.tmp-000\""
call 0 0 "/t/x-mpage.tmp-001" "\"p\" -o \"1\"  \"/t/x-mpage.tmp-001\""
call 0 0 "/t/x-mpage.tmp-002" "\"p\" -o \"2\"  \"/t/x-mpage.tmp-002\""
call 0 0 "/t/x-mpage.tmp" "\"p\" \"/t/x-mpage.tmp-000\" \"/t/x-mpage.tmp-001\" \"/t/x-mpage.tmp-002\"  \"/t/x-mpage.tmp\""
)");

    join.pages.clear();
    for (int page = 0; page < 201; ++page) // 200 names of 155 characters are 31,000
        join.pages.push_back({page, clv_strdup_printf("%0153d", page), ""});
    std::string commands = printed([&](FILE *out) { return pdftk_mpage_list_print(join, out, true); });
    EXPECT_EQ(std::ranges::count(commands, '\n'), 3);
    EXPECT_THAT(commands,
                HasSubstr("198\" output \"/t/x-mpage.tmp-000\"\n\"p\" \"" + std::string(150, '0') + "199\""));
}
