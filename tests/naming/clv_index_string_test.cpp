/*
 * Follows a format text such as %s(job_name) on its way to a statement of the naming language. The
 * split cuts the text into parts, looks the variables up and notes errors with their positions.
 * The parts are then joined into a call that depends on the call type, or back into the text they
 * came from. clv_index_parse goes from text to statement in one step. The mask passed to the split
 * tells where the text will be used and so which variables it may name.
 */
#include "naming/clv_index_string.h"

#include <gmock/gmock.h>

namespace
{

clv_index_list builtin()
{
    clv_index_list list;
    clv_index_get_builtin_list(list);
    return list;
}

// Takes the parts and ignores a split error, which would show only as a different statement. No
// list is given, yet the built-in names in the texts are accepted.
std::string sprintf_of(const char *text)
{
    return clv_index_string_gen_call(clv_index_string_split(nullptr, text, INDEX_FOR_ALL).parts, "t",
                                     INDEX_CALL_SPRINTF);
}

} // namespace

TEST(clv_index_string, becomes_a_statement)
{
    EXPECT_EQ(clv_index_parse("index_parse_test", "%04d(page_number)", INDEX_CALL_SPRINTF),
              "  sprintf(index_parse_test, \"%04d\" , page_number);\n");

    // An empty text still gives a statement, so the target is emptied. Quotes, backslashes, tabs
    // and line breaks are escaped for the string of the script, also inside %:...:, while %% stays
    // doubled because sprintf reads it again.
    struct {
        const char *text, *statement;
    } texts[] = {
        {"", R"(  sprintf(t, "");)"},
        {"%s(job_name)-%04d(page_number)", R"(  sprintf(t, "%s-%04d" , job_name, page_number);)"},
        {"100%% of \"%s(user_text)\"\t\\\n", R"(  sprintf(t, "100%% of \"%s\"\t\\\n" , user_text);)"},
        {"%:xml:12s(md5sum())%R(images)%08X(images)",
         R"(  sprintf(t, "%:xml:12s%R%08X" , md5sum(), images, images);)"},
        {"%:\");exit(\":s(job_name)", R"(  sprintf(t, "%:\");exit(\":s" , job_name);)"},
    };
    for (auto &c : texts)
        EXPECT_EQ(sprintf_of(c.text), c.statement + std::string("\n")) << c.text;

    // The same text under each call type. Some write to the target t, some pass its name as a
    // string, and some have no target at all. The path type needs a second statement that converts
    // t in place, and three types give nothing.
    struct {
        int call_typ;
        const char *statement;
    } calls[] = {
        {INDEX_CALL_NONE, ""},
        {INDEX_CALL_MSPRINTF, "  return(msprintf(\"%d\" , images));\n"},
        {INDEX_CALL_KOMPLETTE, ""},
        {INDEX_CALL_FPRINTF, "  fprintf(t, \"%d\" , images);\n"},
        {INDEX_CALL_APPEND_MULTI_PAGE_LIST, "  __append_multi_page_list__(\"t\", \"%d\" , images);\n"},
        {PRINTF_META_DATA_FILE, "  __func_printf_meta_data_file__(\"%d\" , images);\n"},
        {PRINTF_TAG_DATA_FILE, "  __func_printf_tag_data_file__(\"%d\" , images);\n"},
        {INDEX_CALL_PREPEND_MULTI_PAGE_LIST, "  __prepend_multi_page_list__(\"t\", \"%d\" , images);\n"},
        {INDEX_CALL_PRINTF_DATA_FILE, ""},
        {INDEX_CALL_SPRINTF_PATH, "  sprintf(t, \"%d\" , images);\n  sprintf(t, \"%:unixpath:s\", t);\n"},
    };
    for (auto &c : calls)
        EXPECT_EQ(clv_index_parse("t", "%d(images)", c.call_typ), c.statement) << c.call_typ;
}

TEST(clv_index_string, says_what_is_wrong_and_where)
{
    const clv_index_list list = builtin();
    const unsigned ANYWHERE = INDEX_FOR_ALL, NAME = INDEX_FOR_IMAGE_NAME;
    struct {
        const char *text;
        // With flag 1 the text is checked as a path: the colon of C:/scan is allowed, a later one
        // is not. Flag 2 makes a null text an error, which is otherwise accepted like an empty
        // one.
        unsigned mask, flags;
        // The position is line:column, with lines from 1 and columns from 0. In
        // "a\nbc%q(job_name)" the q is the fourth character of the second line, so 2:3. A token
        // that is cut short is reported where the text stops, as in 1:10 for "%s(no_such", but a
        // complete one where it begins, as in 1:2 for "a-%s(no_such)".
        const char *error;
    } cases[] = {
        {"%s(job_name)/%04d(page_number)", NAME, 1, ""},
        {"", NAME, 1, ""},
        {nullptr, NAME, 0, ""},
        {nullptr, NAME, 2, "ERROR: at pos 1:0 no index string"},
        {"abc%", NAME, 0, "ERROR: at pos 1:4 Formater"},
        {"a\nbc%q(job_name)", NAME, 0, "ERROR: at pos 2:3 Formater"},
        {"%4(x)", NAME, 0, "ERROR: at pos 1:2 Formater length"},
        {"%99999999999d(images)", NAME, 0, "ERROR: at pos 1:5 Formater length"},
        {"%s", NAME, 0, "ERROR: at pos 1:2 missing '('"},
        {"%s(job_name", NAME, 0, "ERROR: at pos 1:11 missing ')'"},
        {"%s(md5sum", ANYWHERE, 0, "ERROR: at pos 1:9 missing '('"},
        {"%s(md5sum()", ANYWHERE, 0, "ERROR: at pos 1:11 missing ')'"},
        {"%s(md5sum(x))", ANYWHERE, 0, "ERROR: at pos 1:10 missing ')'"},
        {"%s(no_such", NAME, 0, "ERROR: at pos 1:10 unknown variable"},
        {"%:xml", NAME, 0, "ERROR: at pos 1:5 wrong escape string"},
        {"a-%s(no_such)", NAME, 0, "ERROR: at pos 1:2 unknown variable"},
        {"%s(image_path)", NAME, 0, "ERROR: at pos 1:0 unknown variable"}, // not in a name
        {"%d(job_name)", NAME, 0, "ERROR: at pos 1:0 wrong format string. Must be %s"},
        {"%s(images)", NAME, 0, "ERROR: at pos 1:0 wrong format string. Must be %d"},
        {"%s(md5sum)", ANYWHERE, 0, "ERROR: at pos 1:0 Syntax error.  String function"},
        {"%s(xpacket_begin)", 0x80000000, 0, ""}, // in functions only
        {"C:/scan", NAME, 1, ""},
        {"C:/a:b", NAME, 1, "ERROR: at pos 1:4 not in a path: :"},
        {"scan/%:path:s(job_name)", NAME, 1, ""}, // those colons are not in the path
        {"scan%%:path:", NAME, 1, "ERROR: at pos 1:6 not in a path: :"},
        {"a?b", NAME, 1, "ERROR: at pos 1:1 not in a path: ?"},
        {"a\nb", NAME, 1, "ERROR: at pos 1:1 cr in path"},
        {"a\"b", NAME, 1, "ERROR: at pos 1:1 not in a path: \""},
    };
    // Only the first error is compared; it is an empty string when the split found none.
    for (auto &c : cases)
        EXPECT_EQ(index_select_first_error(clv_index_string_split(&list, c.text, c.mask, c.flags)), c.error)
            << (c.text ? c.text : "null");
}

// An editor shows the pieces one by one and puts them together again.
TEST(clv_index_string, survives_being_taken_apart)
{
    const clv_index_list list = builtin();
    // The doubled percent signs, the lengths, the %:xml: escape and the parentheses of a function
    // must all be kept in the parts, or the joined text would differ.
    for (const char *text : {"%s(job_name)-%04d(page_number)", "%% is %%s(job_name)\n%:xml:5s(user_text)",
                             "%R(page_number) %06x(image_pos) %s(md5sum())"}) {
        clv_index_split split = clv_index_string_split(&list, text, INDEX_FOR_ALL);
        ASSERT_EQ(split.error, 0) << text;
        std::string again;
        for (const clv_index_part &part : split.parts)
            again += clv_index_gen_string(part);
        EXPECT_EQ(again, text);
    }
}

TEST(clv_index_string, knows_its_variables)
{
    clv_index_list list = builtin();
    clv_index_entry chapter;
    chapter.var = "chapter";
    chapter.data_typ = INDEX_STRING;
    chapter.wise = INDEX_FOR_ALL;
    // These three have to reach the part, so that whoever holds only the part still knows the
    // limits of the variable.
    chapter.storage_class = 3;
    chapter.min = 2;
    chapter.max = 40;
    clv_index_list_append(list, chapter);
    // Gives four parts, because the line break between the tokens is a part of its own: job_name,
    // the break, images and chapter.
    std::vector<clv_index_part> parts =
        clv_index_string_split(&list, "%s(Job_Name)\n%d(images)%s(chapter)", INDEX_FOR_ALL).parts;
    ASSERT_EQ(parts.size(), 4u);
    EXPECT_EQ(parts[0].prompt, "Job name");
    EXPECT_EQ(parts[0].index_typ, INDEX_BUILTIN);
    EXPECT_EQ(parts[0].var, "job_name"); // the naming language would not find the other
    EXPECT_EQ(parts[2].line, 1);
    EXPECT_EQ(parts[2].column, 0);
    EXPECT_EQ(parts[3].storage_class, 3);
    EXPECT_EQ(parts[3].min, 2);
    EXPECT_EQ(parts[3].max, 40);
}
