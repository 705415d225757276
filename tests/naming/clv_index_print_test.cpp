/*
 * Captures what the printing functions write to stdout and checks it as text. The full listing has
 * three parts in a fixed order, a table, a help text for each variable and an XML sheet; the sheet
 * is also run through the GLib parser to show that it is well formed. The description of single
 * variables is tested with a list made here.
 */
#include "naming/clv_index_print.h"

#include <glib.h>
#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace
{

template <class Print>
std::string printed(Print print)
{
    // The capture has to start before print runs and ends with the call that fetches the text.
    testing::internal::CaptureStdout();
    print(stdout);
    return testing::internal::GetCapturedStdout();
}

} // namespace

TEST(clv_index_print, lists_the_builtin_variables)
{
    // With no part asked for, nothing is printed, not even a heading.
    EXPECT_EQ(printed([](FILE *out) { index_print_index_list(out, 0); }), "");
    std::string all = printed([](FILE *out) { index_print_index_list(out, 7); });
    EXPECT_THAT(all, StartsWith(" application "));
    size_t table = all.find(" job_name "), help = all.find("\n----\n Variable: job_name\n"),
           sheet = all.find("<?xml");
    EXPECT_LT(table, help);
    EXPECT_LT(help, sheet);
    // Cuts out the one table line of job_name, so the match cannot come from another variable.
    EXPECT_THAT(all.substr(table, all.find('\n', table) - table), HasSubstr(";Image path              ;"));

    // A program that reads XML reads it.
    struct counter {
        int rows = 0, marks = 0;
    } count;
    GMarkupParser parser = {};
    parser.start_element = [](auto, const char *name, auto, auto, void *data, auto) {
        static_cast<counter *>(data)->rows += std::string_view(name) == "Row";
    };
    // The whole text of a cell must be X; an X inside a longer text does not count.
    parser.text = [](auto, const char *text, size_t size, void *data, auto) {
        static_cast<counter *>(data)->marks += std::string_view(text, size) == "X";
    };
    std::unique_ptr<GMarkupParseContext, decltype(&g_markup_parse_context_free)> context(
        g_markup_parse_context_new(&parser, G_MARKUP_DEFAULT_FLAGS, &count, nullptr),
        g_markup_parse_context_free);
    // The length -1 means up to the terminating null, so nothing but XML may follow the sheet.
    EXPECT_TRUE(g_markup_parse_context_parse(context.get(), all.c_str() + sheet, -1, nullptr));
    // Fails if an element is still open at the end.
    EXPECT_TRUE(g_markup_parse_context_end_parse(context.get(), nullptr));
    // One row more than there are built-in variables, of which there are 128.
    EXPECT_EQ(count.rows, 1 + 128);
    EXPECT_GT(count.marks, 128);
}

TEST(clv_index_print, describes_a_variable)
{
    clv_index_entry shelf;
    shelf.func = shelf.var = "shelf";
    shelf.help = "Where it stands";
    // Each of the two bits gives a line of its own below "Variable for:".
    shelf.wise = INDEX_FOR_IMAGE_NAME | INDEX_FOR_TEXT_ENTRY;
    shelf.data_typ = INDEX_STRING;
    shelf.access = 6;
    shelf.element = 3;
    clv_index_entry author = shelf;
    author.var = "author";
    // Only this use differs from shelf. It keeps author out of the output when the last argument
    // is false, and true brings it in.
    author.wise = INDEX_FOR_META_DATA_SET;

    std::string some = printed([&](FILE *out) {
        clv_index_list_print_var_docu(out, {shelf, author}, false);
    });
    EXPECT_THAT(some, HasSubstr("variable:     shelf\ndata_typ:     string\nVariable for:\n"
                                "              Image name\n              Text entry\nWhere it stands\n\n"));
    EXPECT_THAT(some, Not(HasSubstr("author")));
    EXPECT_THAT(printed([&](FILE *out) {
                    clv_index_list_print_var_docu(out, {shelf, author}, true);
                }),
                HasSubstr("author"));
}
