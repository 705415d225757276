/*
 * Pins down what the min_lex parsers return for plain and for odd input such as null, cut escapes
 * and unclosed quotes. One group splits messages into a msg_list, which further calls search, edit
 * and compare; shown() turns a list back into text, so that one comparison covers keys, values and
 * order. The clv_ readers work through a text and move their pointer on, so each step there
 * depends on the ones before it.
 */
#include "foundation/min_lex.h"

#include "foundation/name_table.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

namespace
{

// Keeps a missing value apart from an empty one: an entry without a value gives [b], one with an
// empty value gives [a=].
std::string shown(const msg_list &list)
{
    std::string all;
    for (const msg_entry &entry : list)
        all += '[' + entry.key + (entry.value ? "=" + *entry.value : "") + ']';
    return all;
}

} // namespace

TEST(min_lex, splits_messages)
{
    // Only the first value sign splits an entry, so a=b=c has the value b=c. Separators with
    // nothing between them give an entry with an empty key, but nothing follows a separator at the
    // end.
    struct {
        const char *text, *entries;
    } cases[] = {
        {nullptr, ""},
        {"", ""},
        {"a=1&b&c=", "[a=1][b]"},
        {"a=&b=2", "[a=][b=2]"},
        {"a=b=c", "[a=b=c]"},
        {"&a=1&&b&", "[][a=1][][b]"},
    };
    for (auto &c : cases)
        EXPECT_EQ(shown(min_lex_split_msg(c.text, '&', '=')), c.entries) << c.text;
    // In this variant a doubled separator inside a value stands for one that belongs to it. In
    // x:+++y the first two signs give the value + and the third ends the entry.
    EXPECT_EQ(shown(min_lex_split_msg_esc_val("set1:a++b+set2:2+x:+++y:a++", '+', ':')),
              "[set1=a+b][set2=2][x=+][y=a+]");
}

TEST(min_lex, finds_values_by_key)
{
    msg_list list = min_lex_split_msg("FILE=a.tif&count=12abc&flag&cmd=a&CMD=b", '&', '=');
    // Keys are found whatever their case. A number is read as far as its digits go, so 12abc gives
    // 12, and the default steps in for a flag without a value.
    EXPECT_EQ(min_lex_split_msg_get_str(list, "file", "none"), "a.tif");
    EXPECT_EQ(min_lex_split_msg_get_int(list, "count", 5), 12);
    EXPECT_EQ(min_lex_split_msg_get_int(list, "flag", 5), 5);
    EXPECT_EQ(min_lex_split_msg_get_str(list, "other", nullptr), "");
}

TEST(min_lex, reads_a_whole_message_at_once)
{
    int format = 0, missing = 0;
    std::string name, cut = "old", first, second;
    double scale = 0;
    bool on = false, not_on = true, yes = false;
    // The result is true although "missing" is not in the message, so it does not promise that
    // every request was met. Two requests for cmd take its two values in turn, a then b.
    EXPECT_TRUE(min_lex_split_msg_get_ext(
        "cmd=a&Format=2&name=a%20b%c3%A4&cut=%4&scale=-1.5&on=ON&not_on=1&yes=Yes&cmd=b", '&', '=',
        {msg_request::integer("format", format), msg_request::integer("missing", missing, 7),
         msg_request::str("name", name), msg_request::str("cut", cut, "default"),
         msg_request::str("cmd", first), msg_request::str("cmd", second), msg_request::number("scale", scale),
         msg_request::on("on", on), msg_request::on("not_on", not_on), msg_request::yes("yes", yes)}));
    EXPECT_EQ(format, 2);
    EXPECT_EQ(missing, 7);
    EXPECT_EQ(name, "a b\xC3\xA4");
    // A key that is there with a broken escape gives an empty text, neither the old content nor
    // the default.
    EXPECT_EQ(cut, "");
    EXPECT_EQ(first + second, "ab");
    EXPECT_EQ(scale, -1.5);
    EXPECT_TRUE(on && !not_on && yes);
    // Defaults are stored even when the call returns false.
    EXPECT_FALSE(min_lex_split_msg_get_ext("", '&', '=', {msg_request::str("cmd", first, "none")}));
    EXPECT_EQ(first, "none");
}

TEST(min_lex, edits_and_compares_lists)
{
    msg_list a = min_lex_split_msg("set1:1+set2:2+set4:4+set5:5", '+', ':');
    const msg_list b = min_lex_split_msg("set1:1+SET2:3+set3:3+set5:5", '+', ':');
    // Only keys that both lists have are compared, so set3 and set4 go unmentioned.
    EXPECT_EQ(min_lex_split_msg_cmp_list(a, b), std::vector<std::string>{">set2< >2:3<"});
    min_lex_split_msg_list_remove_set(a, "SET5");
    EXPECT_TRUE(min_lex_split_msg_list_replace_val(a, "set1", "10"));
    // This call wants the exact case of the key, unlike the removal above it.
    EXPECT_FALSE(min_lex_split_msg_list_replace_val(a, "SET1", "11"));
    // Counts set1, which goes from 10 back to 1, and set2, which takes the 3 of SET2 but keeps its
    // own spelling. The set3 of the other list is not added.
    EXPECT_EQ(min_lex_split_msg_list_replace_id_list(a, b), 2);
    EXPECT_EQ(shown(a), "[set1=1][set2=3][set4=4]");
    // The order is that of the names asked for, and SET2 finds nothing because case counts here.
    EXPECT_EQ(shown(min_lex_split_msg_collect_entrys(a, {"set4", "SET2", "set1"})), "[set4=4][set1=1]");
    min_lex_split_msg_list_remove_set_list(a, b);
    EXPECT_EQ(shown(a), "[set4=4]");
}

TEST(min_lex, splits_texts)
{
    using list = std::vector<std::string>;
    EXPECT_EQ(min_lex_split_str_by_sep("a;;b", ';'), (list{"a", "", "b"}));
    // Unlike in a message, a separator at the end is followed by one more empty text.
    EXPECT_EQ(min_lex_split_str_by_sep("a;", ';'), (list{"a", ""}));
    EXPECT_EQ(min_lex_split_str_by_sep(nullptr, ';'), list{});
}

TEST(min_lex, reads_words_and_fields)
{
    constexpr name_id TABLE[] = {{"left", 1}, {"right", 2}};
    const char *at = "  \"a\\\"b \"right:x, two";
    std::string word;
    EXPECT_EQ(clv_min_lex_get_str(at, word), MIN_LEX_WORD);
    EXPECT_EQ(word, "a\"b ");
    EXPECT_EQ(clv_min_lex_get_id_delimiter(at, TABLE, ':'), 2);
    EXPECT_EQ(clv_min_lex_get_str_until2(at, word, ','), MIN_LEX_WORD);
    EXPECT_EQ(word, "x");
    at = " \t";
    EXPECT_EQ(clv_min_lex_get_str(at, word), MIN_LEX_EMPTY);
    // A quote that is never closed runs to the end of the text, and a backslash with nothing after
    // it stays.
    at = "\"open \\";
    EXPECT_EQ(clv_min_lex_get_str(at, word), MIN_LEX_WORD);
    EXPECT_EQ(word, "open \\");
}

TEST(min_lex, reads_numbers_and_addresses)
{
    const char *at = " 12 x";
    EXPECT_EQ(clv_min_lex_get_int(at), 12);
    EXPECT_EQ(clv_min_lex_get_int(at), std::nullopt);
    at = "99999999999";
    EXPECT_EQ(clv_min_lex_get_int(at), std::nullopt) << "too large";
    at = "-1";
    EXPECT_EQ(clv_min_lex_get_int(at), std::nullopt) << "no sign";
    // Leading zeros do not make a part octal, and a blank after a dot is skipped.
    at = "010. 0.0.1:80";
    EXPECT_EQ(clv_min_lex_get_ip(at), "10.0.0.1");
    EXPECT_STREQ(at, ":80");
    at = "10.0.1 x";
    EXPECT_EQ(clv_min_lex_get_ip(at), std::nullopt);
    EXPECT_STREQ(at, " x") << "where the address went wrong";
}

TEST(min_lex, reads_lines)
{
    temp_folder folder;
    const char *at = "ab\r\n\ncd";
    FILE *file = fopen(folder.file("f", at).c_str(), "r");
    // An empty line must come back as an empty text, since nullopt marks the end.
    for (const char *line : {"ab", "", "cd"}) {
        EXPECT_EQ(clv_min_lex_mget_line(at), line);
        EXPECT_EQ(clv_min_lex_fget_line(file), line);
    }
    EXPECT_EQ(clv_min_lex_mget_line(at), std::nullopt);
    EXPECT_EQ(clv_min_lex_fget_line(file), std::nullopt);
    fclose(file);
}
