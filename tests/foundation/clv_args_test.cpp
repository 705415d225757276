/*
 * Checks how words are split from a command line and from a command file, how arguments are
 * escaped for such a file, and how typed values are then taken from the words. The readers share a
 * cursor, which moves on when a word is accepted and stays when it is not, so that a caller can
 * try the word as something else.
 */
#include "foundation/clv_args.h"

#include "foundation/name_table.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using words = std::vector<std::string>;

TEST(clv_args, splits_a_command_line)
{
    // A quote opens a quoted word at its start and is plain text further in. The closing quote
    // ends the word even without a space, a backslash before a quote stays in the text, and # has
    // no special meaning here.
    struct {
        const char *text;
        words arguments;
    } cases[] = {
        {"a   b\t\nc", {"a", "b", "c"}},
        {" \t ", {}},
        {R"("a b" "" c"d"e)", {"a b", "", R"(c"d"e)"}},
        {R"("a"b)", {"a", "b"}},
        {R"("say \"hi\" x" y)", {R"(say \"hi\" x)", "y"}},
        {R"("open to the end )", {"open to the end "}},
        {R"(a")", {R"(a")"}},
        {R"(")", {""}},
        {"a#b # c", {"a#b", "#", "c"}},
    };
    for (auto &[text, arguments] : cases)
        EXPECT_EQ(gen_argv(text), arguments) << text;
}

TEST(clv_args, reads_a_command_file)
{
    temp_folder folder;
    // Unlike on a command line, # starts a comment even inside a word, so a#b gives a. Within
    // quotes it is text, and the line end there becomes two spaces, one for each of its
    // characters.
    std::string path = folder.file("args", "# -old x\r\n-dst \"a #1\r\nb\"#c\r\na#b\n\n#\nlast");
    EXPECT_THAT(*gen_argv_from_file(path.c_str()), ElementsAre("-dst", "a #1  b", "a", "last"));
    EXPECT_FALSE(gen_argv_from_file((folder / "none").c_str()));
    EXPECT_EQ(errno, ENOENT);
    // A quote left open is an error in a file, though gen_argv accepts it.
    EXPECT_FALSE(gen_argv_from_file(folder.file("cut", "-title \"The last wi").c_str()));
    EXPECT_EQ(errno, EBADMSG);
    // The second word comes later than the first, so a reader that stops at the first short read
    // would lose it.
    std::unique_ptr<FILE, int (*)(FILE *)> pipe(popen("echo a; sleep 0.1; echo b", "r"), pclose);
    EXPECT_THAT(*gen_argv_from_file(("/dev/fd/" + std::to_string(fileno(pipe.get()))).c_str()),
                ElementsAre("a", "b"));
}

TEST(clv_args, a_command_file_gives_back_what_was_escaped_into_it)
{
    temp_folder folder;
    // The line end must come back exactly, though a bare one within quotes would turn into spaces,
    // so it has to be escaped.
    const words arguments = {"plain.tif",    "",    "a b",          "#1",        "a#b",        "\"",
                             "a\"b c",       "a\\", "a b\\",        "\\\"",      "\\%41 b",    "100% \"x\"",
                             "two\r\nlines", "\t",  "\xe4 \xff \"", "grün weiß", "\"quoted\"", "a\\\"b c"};
    std::string text;
    for (const std::string &argument : arguments)
        text += gen_argv_escape(argument) + " ";
    EXPECT_EQ(*gen_argv_from_file(folder.file("args", text).c_str()), arguments);
    EXPECT_EQ(gen_argv_escape("a/b.tif"), "a/b.tif");
    EXPECT_EQ(gen_argv_escape("a b.tif"), "\"a b.tif\"");
}

TEST(clv_args, an_option_is_taken_and_anything_else_stays)
{
    constexpr name_id TABLE[] = {{"-log", 5}};
    arg_cursor cursor(words{"-log", "--log", "log"});
    EXPECT_EQ(check_argv_str_to_num(cursor, TABLE, -1), 5);
    EXPECT_EQ(check_argv_str_to_num(cursor, TABLE, -1), -1);
    EXPECT_STREQ(cursor.peek(), "--log");
    ++cursor.next;
    EXPECT_EQ(cursor.left(), 1u);
    ++cursor.next;
    // With no word left the result is 0, which differs from the -1 for an unknown word.
    EXPECT_EQ(check_argv_str_to_num(cursor, TABLE, -1), 0);
}

TEST(clv_args, reads_whole_numbers)
{
    // The prefix sets the base, so 017 is 15. Hexadecimal may use all 32 bits, and 0xFFFFFFFF
    // becomes -1, while the decimal 2147483648 below is refused.
    struct {
        const char *text;
        int value;
    } good[] = {{"300", 300}, {"0x1F", 31},       {"017", 15},
                {"0", 0},     {"0xFFFFFFFF", -1}, {"2147483647", 2147483647}};
    for (auto &[text, value] : good) {
        arg_cursor cursor(words{text});
        int read = 0;
        EXPECT_EQ(argv_get_int(cursor, read), ARGV_OK) << text;
        EXPECT_EQ(read, value);
        EXPECT_EQ(cursor.left(), 0u);
    }
    for (const char *text : {"-5", "x", "", "300dpi", "3OO", "2147483648", "99999999999999999999"}) {
        arg_cursor cursor(words{text});
        // A value set beforehand shows that a refused word changes neither the variable nor the
        // cursor.
        int read = 7;
        EXPECT_EQ(argv_get_int(cursor, read), ARGV_NO_INTEGER) << text;
        EXPECT_EQ(read, 7);
        EXPECT_EQ(cursor.left(), 1u);
    }
}

TEST(clv_args, reads_the_other_values)
{
    arg_cursor cursor(words{"1.5", "640X480", "image", "info", "x"});
    double number = 0;
    int width = 0, height = 0;
    unsigned flags = 0;
    constexpr name_id FLAGS[] = {{"image", 1}, {"info", 16}};
    EXPECT_EQ(argv_get_double(cursor, number), ARGV_OK);
    EXPECT_EQ(argv_get_width_height(cursor, width, height), ARGV_OK);
    // Takes words as long as they are in the table and joins their bits, 1 | 16 = 17. It stops at
    // x, so the second call finds no flag and leaves the 17 alone.
    EXPECT_EQ(argv_get_flags_by_str(cursor, FLAGS, flags), ARGV_OK);
    EXPECT_EQ(argv_get_flags_by_str(cursor, FLAGS, flags), ARGV_NO_FLAGS);
    EXPECT_EQ(number, 1.5);
    EXPECT_EQ(width, 640);
    EXPECT_EQ(height, 480);
    EXPECT_EQ(flags, 17u);
    std::string text;
    EXPECT_EQ(argv_get_str(cursor, text), ARGV_OK);
    EXPECT_EQ(text, "x");
    EXPECT_EQ(argv_get_str(cursor, text), ARGV_NO_STRING);
}
