/*
 * Feeds script texts to the parser and checks the tree, the error messages and the printed form
 * that come out. Tables of short texts cover values, loose syntax, errors and the check against
 * prototypes. A longer script is printed, read again and compared, and damaged texts are thrown at
 * both parser and printer. Loading gives null when it fails, and the reasons go into the vector
 * passed along.
 */
#include "foundation/lang.h"
#include "script/kvn_script.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

#include <random>

using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

// Checking is off by default, so that a text may use elements without declaring prototypes for
// them.
kvn_script_ptr load(std::string_view text, bool check = false, std::vector<std::string> *errors = nullptr)
{
    return kvn_script_load_from_mem(text, "test", {.check = check}, errors);
}

// The printer writes to a FILE, so the text goes through a temporary file, which must be closed
// before reading or buffered output would be missing.
std::string printed(const kvn_script_ptr &script)
{
    const temp_folder folder;
    const std::string path = folder / "out";
    FILE *file = fopen(path.c_str(), "w");
    kvn_script_print_script(*script, file);
    fclose(file);
    return read_text(path);
}

// Level 1 makes an attribute required, level 0 optional. The attribute bare has no data_typ, so
// that using it is an error of its own, and check = 0 lets the element any take whatever
// attributes it is given.
constexpr char prototypes[] = R"(
prototype label {
  item text  { data_typ = 3; level = 1; }
  item width { data_typ = 1; level = 0; }
  item key   { data_typ = 11; level = 0; }
  item bare  { level = 0; }
}
prototype any { check = 0; }
)";

} // namespace

TEST(kvn_script_parse, values_are_kept_as_text_of_their_kind)
{
    // Whole numbers end up as decimal text: 0x10 becomes 16, 010 is octal 8, and 4294967295 wraps
    // to -1 in 32 bits. Strings side by side are joined and a minus before them is dropped. Calls
    // keep an argument instead of being carried out: get_env keeps the name of the variable, the
    // lang calls their last text. A byte that is no UTF-8 becomes the replacement character.
    const struct {
        const char *written, *value;
        int kind;
    } cases[] = {
        {"12", "12", ATTR_INT},
        {"0x10", "16", ATTR_INT},
        {"010", "8", ATTR_INT},
        {"-010", "-8", ATTR_INT},
        {"4294967295", "-1", ATTR_INT},
        {"1.5", "1.5", ATTR_DOUBLE},
        {"-2.25", "-2.25", ATTR_DOUBLE},
        {"word", "word", ATTR_STRING},
        {"-\"ab\"\n \"cd\"", "abcd", ATTR_STRING},
        {R"("a \"b\"\n")", "a \"b\"\n", ATTR_STRING},
        {"MOD_TYP_CTRL_ALT", "12", ATTR_INT},
        {"MOD_TYP_ALT_GR", "16", ATTR_INT},
        {"SCALE_MODE_PERCENT", "3", ATTR_INT},
        {"NULL", "", ATTR_PLAIN},
        {"get_env(\"HOME\")", "HOME", ATTR_PLAIN},
        {"lang_get_string(\"status\", \"Ready\")", "Ready", ATTR_LANG},
        {"lang_get(\"x\", \"status\", \"Ready\")", "Ready", ATTR_LANG},
        {"\"\xfc\"", "\xef\xbf\xbd", ATTR_STRING}, // no UTF-8
    };
    for (const auto &row : cases) {
        const kvn_script_ptr script = load("item a { x = " + std::string(row.written) + "; }");
        ASSERT_TRUE(script) << row.written;
        // at() throws when there is no attribute, so a value that got lost fails the test instead
        // of reading past the end.
        const kvn_script_attr &attribute = script->root.children[0]->attributes.at(0);
        EXPECT_EQ(attribute.value, row.value) << row.written;
        EXPECT_EQ(attribute.kind, row.kind) << row.written;
    }
}

TEST(kvn_script_parse, scripts_load_as_users_write_them)
{
    // The count covers the outermost items. A missing end is forgiven, while a closing brace too
    // many or parse_exit ends the reading, so that the item b after it does not count.
    const struct {
        const char *text;
        size_t items;
    } cases[] = {
        {"", 0},
        {"version 1no_check item a { }", 1},
        {"version 1\n// words\nitem a { } /* more */ attribute \"b\" \"id\" { }", 2},
        {"item a { x = 1;", 1}, // the end is missing
        {"item a { } } item b {", 1},
        {"item a { } parse_exit item b { }", 1},
        {"group = \"main\"; item a { } variable \"string-t\" \"s\"; item b { }", 2},
        {"CLV_LANGUAGE_CHECK_STOP item CLV_LANGUAGE_CHECK_START a { }", 1},
        {"proto old { } item a { }", 1},
    };
    for (const auto &row : cases) {
        const kvn_script_ptr script = load(row.text);
        ASSERT_TRUE(script) << row.text;
        EXPECT_EQ(script->root.children.size(), row.items) << row.text;
    }
    // A group outside of items gives the script its name.
    EXPECT_EQ(load("group = \"main\";")->name, "main");
}

TEST(kvn_script_parse, an_error_names_its_place)
{
    // Columns count from 0, so in "item { }" the brace stands at 1:5. Tokens of one character are
    // told by their code: 41 is the closing parenthesis, 125 the closing brace. The last row
    // starts with a line marker as a preprocessor writes it, which makes the next line number 7 of
    // main.kvn-scr.
    const struct {
        const char *text, *error;
    } cases[] = {
        {"version 1\nno_check\nitem vbox \"r\" {\n  a = 1;\n)\n}\n",
         "parse_item_attr: ERROR: line 5:0 unexpected token 41"},
        {"item { }", "ERROR: 1:5 expected item name"},
        {"item", "unexpected EOF"},
        {"item a b c", "1:9 expected '{'"},
        {"item a {\n x 1; }", "2:3 expected '=' for id x"},
        {"item a { x = 'a'; }", "id=263 expected value (x)"},
        {"item a { x = 1 }", "expected ';' id=125"},
        {"item a { x = 99999999999; }", "no number of 32 bits (x)"},
        {"item a { x = lang_get_string(\"a\"); }", "expected ','"},
        {"variable string x;", "expected typ"},
        {"a = 1; no_check", "unexpected token 20018"},
        {"# 7 \"main.kvn-scr\" 1\nitem { }", "main.kvn-scr:7:5 expected item name"},
    };
    for (const auto &row : cases) {
        std::vector<std::string> errors;
        EXPECT_FALSE(load(row.text, false, &errors)) << row.text;
        // Exactly one message is expected, so the parser must not go on to report errors that
        // follow from the first.
        EXPECT_THAT(errors, ElementsAre(HasSubstr(row.error))) << row.text;
    }
    std::vector<std::string> errors;
    // A file that cannot be read fails the same way, with its path in the message.
    EXPECT_FALSE(kvn_script_load_from_file("/none.kvn-scr", {}, &errors));
    EXPECT_THAT(errors, ElementsAre(HasSubstr("/none.kvn-scr")));
}

TEST(kvn_script_parse, items_are_checked_against_their_prototypes)
{
    // In a wrong type message the wanted type comes first and the found one second: 3:1 is a
    // number where text is declared, 1:3 the reverse.
    const struct {
        const char *text, *error; // null: it is right
    } cases[] = {
        {"item label { text = \"a\"; width = 5; key = 65; }", nullptr},
        {"item label { text = lang_get_string(\"a\", \"b\"); }", nullptr},
        {"item any { whatever = 1; }", nullptr},
        {"no_check item nothere { }", nullptr},
        {"item nothere { }", "no prototype found for >nothere<"},
        {"item label { text = \"a\"; colour = 1; }", "no prototype found for attribute >label:colour<"},
        {"item label { text = 5; }", "wrong type >text< 3:1"},
        {"item label { text = \"a\"; width = \"5\"; }", "wrong type >width< 1:3"},
        {"item label { text = \"a\"; bare = 1; }", "no data_typ found for attribute >label:bare<"},
        {"item label { width = 5; }", "attribute >text< for element >label< required"},
    };
    for (const auto &row : cases) {
        std::vector<std::string> errors;
        // Loaded afresh for each row, because the row is read into this script and would otherwise
        // leave its items to the next one.
        const kvn_script_ptr known = load(prototypes, true);
        ASSERT_TRUE(known);
        const kvn_script_ptr script =
            kvn_script_load_from_mem(row.text, "test", {.check = true, .into = known}, &errors);
        EXPECT_EQ(script != nullptr, row.error == nullptr) << row.text;
        if (row.error) {
            EXPECT_THAT(errors, ElementsAre(HasSubstr(row.error))) << row.text;
        }
    }
}

TEST(kvn_script_parse, what_is_printed_reads_back_the_same)
{
    // Holds what is hard to write back: names that start with a digit, contain a blank or equal a
    // keyword, texts with quotes, tabs and backslashes, and calls whose kind must survive. The
    // printer has to quote and escape them so that they read as before.
    const kvn_script_ptr script = load(R"(
variable "kvn-cfg-t" "cfg";
group = "main";
item vbox "a \"b\"" {
  "1st" = 1; "item" = 2; "two words" = -3; half = 0.5;
  text = "tab\t, quote \", back\\slash\n"; empty = NULL; path = get_env("MY PATH");
  ready = lang_get_string("status", "Ready"); other = lang_get("x", "", "Ready");
  item "odd name" { key = MOD_TYP_ALT_GR; }
  item hbox { }
}
item label "second" { text = word; }
)");
    ASSERT_TRUE(script);
    const std::string text = printed(script);
    const kvn_script_ptr again = load(text);
    ASSERT_TRUE(again) << text;
    EXPECT_EQ(printed(again), text);
    ASSERT_EQ(again->root.children.size(), 2u);
    // Equal texts are not enough: something dropped by the first printing would be missing from
    // both. So the attributes are also compared with those of the script as first read.
    const auto &before = script->root.children[0]->attributes, &after = again->root.children[0]->attributes;
    ASSERT_EQ(after.size(), before.size()) << text;
    for (size_t i = 0; i < before.size(); ++i) {
        EXPECT_EQ(after[i].name, before[i].name);
        EXPECT_EQ(after[i].value, before[i].value);
        EXPECT_EQ(after[i].kind, before[i].kind);
    }
    EXPECT_THAT(text, HasSubstr("variable  \"kvn-cfg-t\"  \"cfg\";\n"));
    // The bare word comes out in quotes, as it is kept as a string, and each level is indented by
    // two blanks.
    EXPECT_THAT(text, HasSubstr("  item label   \"second\"  {\n    text = \"word\";\n  }\n"));
}

TEST(kvn_script_parse, no_text_harms_the_program)
{
    // So many open items would exhaust the stack if each were parsed by a deeper call without a
    // limit, so the parser must refuse them with a single error.
    std::string deep;
    for (int i = 0; i < 100000; ++i)
        deep += "item a { ";
    std::vector<std::string> errors;
    EXPECT_FALSE(load(deep, false, &errors));
    EXPECT_THAT(errors, ElementsAre(HasSubstr("in one another")));

    const std::string good = std::string(prototypes) + "item label \"x\" { text = \"a\"; width = 0x10; }";
    // A fixed seed gives the same texts in every run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int i = 0; i < 3000; ++i) {
        std::string text = good;
        for (int change = 0; change < 4; ++change) {
            // The text cannot become empty, which would divide by zero here: four changes take
            // away at most 4 times 19 characters, far fewer than it has.
            const size_t at = random() % text.size();
            // Two changes in three overwrite a byte with any value, including zero and broken
            // UTF-8; the others cut out up to 19 characters.
            if (random() % 3)
                text[at] = static_cast<char>(random());
            else
                text.erase(at, random() % 20);
        }
        // Whether the text loads does not matter, as long as nothing crashes. Checking is on in
        // every other round, and what loads is printed as well.
        if (const kvn_script_ptr script = load(text, i % 2))
            printed(script);
    }
}
