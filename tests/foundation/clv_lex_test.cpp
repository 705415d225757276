/*
 * Checks the lexer from single tokens up to whole inputs. A lexer takes its characters from an
 * exchangeable buffer, which may be memory, a file, a growing file or a function, and hands out
 * one token after the other in current. The helpers build a lexer and write its tokens as one line
 * of text, so that a table of inputs and expected lines covers most rules. Further tests cover
 * positions, line markers, looking ahead, custom scanners and the functions that read and write
 * strings and numbers.
 */
#include "foundation/clv_lex.h"

#include "foundation/name_table.h"
#include "temp_folder.h"

#include <gtest/gtest.h>
#include <thread>

namespace
{

constexpr unsigned SETTINGS = LEX_ESCAPES | LEX_NEWLINE_BLANK | LEX_LINE_MARKERS;
// "str" is the beginning of "string", so the longer word must win and "strin" must stay a plain
// name.
constexpr name_id KEYWORDS[] = {{"format", 20001}, {"str", 20002}, {"string", 20003}, {"Sound", 20004}};

std::unique_ptr<clv_lex> lexer(std::string_view text, unsigned flags = SETTINGS)
{
    auto lex = clv_lex_new(KEYWORDS, flags);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(text));
    return lex;
}

// All tokens up to the end as "id:text id:text".
std::string tokens(clv_lex &lex)
{
    std::string all;
    while (clv_next_token(lex).id != LEX_END)
        all +=
            std::to_string(lex.current.id) + (lex.current.text.empty() ? "" : ":" + lex.current.text) + ' ';
    // The end itself can carry text, namely that of a string which was never closed.
    if (!lex.current.text.empty())
        all += "end:" + lex.current.text + ' ';
    // Takes off the last blank. The negated empty() is 1 only if there is text, so an empty result
    // does not wrap below zero.
    return all.substr(0, all.size() - !all.empty());
}

// Feeds the text through a function, one character per call. The cast keeps bytes from 0x80 up
// positive, as a negative value such as -1 would look like the end. The function owns a copy of
// the text and its place in it.
std::shared_ptr<clv_lex_buf> one_by_one(std::string text)
{
    return clv_lex_buf_set_read_char(
        [text, at = size_t(0)]() mutable { return at < text.size() ? (unsigned char)text[at++] : -1; },
        "typed");
}

} // namespace

TEST(clv_lex, reads_every_kind_of_token)
{
    // A single character has its own code as id, so "= =" gives 61 twice while "==" is the one
    // token 264. 256 is a name, 257 a string, 258 a decimal, 259 an octal, 260 a hexadecimal and
    // 261 a broken number. "08" falls into 0 and 8, because 8 is no octal digit. A line break
    // inside a string ends it with -4, an unknown escape with 1, and reading goes on after it.
    struct {
        unsigned flags;
        std::string text, tokens;
    } cases[] = {
        {SETTINGS, "a==b", "256:a 264 256:b"},
        {SETTINGS, "a = = b", "256:a 61 61 256:b"},
        {SETTINGS, "!= <= >= && || ++ --", "265 267 266 268 269 270 271"},
        {SETTINGS, "! < > & | + - $%()*,.:;?[]{}~\\ / '",
         "33 60 62 38 124 43 45 36 37 40 41 42 44 46 58 59 63 91 "
         "93 123 125 126 92 47"},
        {0, "'A'#", "39 256:A 39 35"},
        {SETTINGS, "_a1 \xC3\xA4\xC3\xB6 @x^y", "256:_a1 256:\xC3\xA4\xC3\xB6 256:@x 256:^y"},
        {SETTINGS, "0 017 08 0X1f 0x 0.5 1.2.3 1e5 -5",
         "258:0 259:017 258:0 258:8 260:0x1f 260:0x 261:0.5 261:1.2.3 258:1 256:e5 45 258:5"},
        {LEX_ONE_NUMBER, "0 017 0X1f 1.5", "262:0 262:017 262:0x1f 262:1.5"},
        // keywords
        {0, "format FORMAT str string strin", "20001:format 256:FORMAT 20002:str 20003:string 256:strin"},
        {LEX_NO_CASE, "Format SOUND st", "20001:Format 20004:SOUND 256:st"},
        // comments
        {0, "x // c\ny", "256:x 256:y"},
        {0, "x/***/y /*\n/**/z", "256:x 256:y 256:z"},
        {SETTINGS, "x /* y", "256:x"},
        {LEX_NO_COMMENTS, "a//b", "256:a 47 47 256:b"},
        {0, "a\r\n\n", "256:a 10 10"},
        // strings
        {SETTINGS, R"("a\x41\tb\"\\\0")", std::string("257:aA\tb\"\\\0", 11)},
        {0, R"("a\tb" "")", R"(257:a\tb 257)"},
        {SETTINGS, "\"one \\\n\\  two\"", "257:one   two"},
        {SETTINGS, "\"open\nx \"too", "-4:open 256:x end:too"},
        {SETTINGS, "\"a\\qb", "1:a 256:b"},
        {LEX_ESCAPES | LEX_KEEP_ESCAPES, R"("a\qb")", R"(257:a\qb)"},
        {SETTINGS, "\"a\\", "end:a"},
        // character literals
        {SETTINGS, R"('A' '\n' '\'' '\\' A)", "263:65 263:10 263:39 263:92 256:A"},
        {SETTINGS, "'A;;", "262:65 59"},
        {SETTINGS, "'A", ""},
    };
    for (auto &c : cases) {
        auto lex = lexer(c.text, c.flags);
        std::string all = tokens(*lex);
        EXPECT_EQ(all, c.tokens) << c.text;
        EXPECT_EQ(clv_next_token(*lex).id, LEX_END) << "the end stays the end";
        // The same lexer starts over on the same text, now without blocks. Both ways have to
        // agree, also where a token is decided only by the next character.
        clv_lex_set_buf(*lex, one_by_one(c.text));
        EXPECT_EQ(tokens(*lex), all) << "byte by byte: " << c.text;
    }
}

TEST(clv_lex, tokens_cross_the_blocks_of_a_file_unharmed)
{
    temp_folder folder;
    std::string text, expected;
    // The growing numbers shift the tokens, so that block borders fall on ever different places:
    // in names, strings, comments or between \r and \n.
    for (int i = 0; i < 20000; ++i) {
        std::string number = std::to_string(i);
        text += "name" + number + " \"text " + number + "\"\r\n/* */";
        expected += "256:name" + number + " 257:text " + number + ' ';
    }
    std::string long_text(100000, 'x');
    auto lex = lexer("");
    clv_lex_set_buf(*lex, clv_lex_buf_file_new(folder.file("f", text + '"' + long_text + '"').c_str()));
    EXPECT_EQ(tokens(*lex), expected + "257:" + long_text);
    EXPECT_EQ(lex->current.at.line, 20001);
    EXPECT_EQ(lex->current.at.offset, static_cast<int64_t>(text.size() + long_text.size() + 2));
    EXPECT_EQ(clv_lex_get_file_name(*lex), "filebuf(" + folder.path() + "/f)");
    // What cannot be read as a file gives no buffer at all.
    EXPECT_EQ(clv_lex_buf_file_new((folder / "missing").c_str()), nullptr);
    EXPECT_EQ(clv_lex_buf_file_new(folder.path().c_str()), nullptr);
}

TEST(clv_lex, positions_are_those_of_the_first_character)
{
    auto lex = lexer("ab==\n  \"c\"x\r\n/*\n*/ y");
    struct {
        int line, column, offset;
    } expected[] = {{1, 0, 0}, {1, 2, 2}, {2, 2, 7}, {2, 5, 10}, {4, 3, 19}, {4, 4, 20}};
    for (auto &at : expected) {
        clv_next_token(*lex);
        EXPECT_EQ(lex->current.at.line, at.line) << lex->current.text;
        EXPECT_EQ(lex->current.at.column, at.column) << lex->current.text;
        EXPECT_EQ(lex->current.at.offset, at.offset) << lex->current.text;
    }
}

TEST(clv_lex, line_markers_lead_back_to_the_sources)
{
    auto lex = lexer("a\n"
                     "# 10 \"x.c\"\nb\n"
                     "# 1 \"in.h\" 1\nc\n"
                     "# 20 \"in.h\"\nd\n" // a preprocessor leaves out lines
                     "# 11 \"x.c\" 2\ne\n"
                     "#pragma 1 or a remark\nf\n"
                     "# 2147483647 \"far.c\"\n" // no line could follow
                     "# 40 \"x.c\" 2\ng\n"
                     "# 50 \"x.c\" 2\nh\n");
    std::string all;
    while (clv_next_token(*lex).id == LEX_ID)
        all += lex->current.text + '=' + clv_lex_linemarker_info(*lex, lex->current) + ' ';
    EXPECT_EQ(all, "a=1:0 b=x.c:10:0 c=in.h:1:0 d=in.h:20:0 e=x.c:11:0 f=x.c:13:0 g=14:0 h=16:0 ");

    // One lexer after the other may read from the same input.
    auto first = lexer("# 10 \"x.c\"\na b"), second = lexer("");
    clv_next_token(*first);
    clv_lex_set_buf(*second, first->buf);
    EXPECT_EQ(clv_lex_linemarker_info(*second, clv_next_token(*second)), "2:2");
}

TEST(clv_lex, looks_one_token_ahead)
{
    auto lex = lexer("a b c ; d");
    EXPECT_EQ(clv_token_look_ahead(*lex).text, "a");
    EXPECT_EQ(clv_token_look_ahead(*lex).text, "a");
    EXPECT_EQ(clv_next_token(*lex).text, "a");
    // Looking ahead does not touch current, which stays "a" until the next real read.
    EXPECT_EQ(clv_token_look_ahead(*lex).text, "b");
    EXPECT_EQ(lex->current.text, "a");
    // The search begins with the "b" already looked at, passes over c and stops on the semicolon.
    EXPECT_EQ(clv_lex_read_until_token(*lex, ';').id, ';');
    EXPECT_EQ(clv_token_look_ahead(*lex).text, "d");
    // The "d" looked at before belongs to the old input and must not come out of the new one.
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new("new"));
    EXPECT_EQ(clv_next_token(*lex).text, "new");
    clv_lex_set_buf(*lex, nullptr);
    // Without input the search has to give up, or it would wait forever for its token.
    EXPECT_EQ(clv_lex_read_until_token(*lex, ';').id, LEX_NO_INPUT);
}

TEST(clv_lex, takes_another_scanner)
{
    auto lex = lexer("one two;three");
    // A scanner notes the position before it reads, collects the text in working and returns the
    // id. This one splits at semicolons, which it consumes but does not store. At the end of the
    // input it first delivers what it has, so "three" is not lost, and reports the end on the next
    // call.
    lex->scanner = [](clv_lex &l) {
        l.working.at = clv_lex_buf_position(*l.buf);
        for (int c; (c = clv_lex_buf_next_char(*l.buf)) != ';'; l.working.text += static_cast<char>(c))
            if (c < 0)
                return l.working.text.empty() ? LEX_END : LEX_STRING;
        return LEX_STRING;
    };
    EXPECT_EQ(tokens(*lex), "257:one two 257:three");
}

TEST(clv_lex, goes_on_after_an_end_that_was_none)
{
    std::string typed = "one";
    auto lex = lexer("");
    // Reports an end once and has more text afterwards, like a terminal. The lexer must ask again
    // after LEX_END instead of remembering the end.
    clv_lex_set_buf(*lex, clv_lex_buf_set_read_char(
                              [&, at = size_t(0)]() mutable {
                                  if (at < typed.size())
                                      return static_cast<int>(typed[at++]);
                                  typed += " two";
                                  return -1;
                              },
                              "typed"));
    EXPECT_EQ(clv_next_token(*lex).text, "one");
    EXPECT_EQ(clv_next_token(*lex).id, LEX_END);
    EXPECT_EQ(clv_next_token(*lex).text, "two");
}

TEST(clv_lex, follows_a_growing_file)
{
    temp_folder folder;
    std::string path = folder.file("log", "first ");
    FILE *file = fopen(path.c_str(), "r");
    auto lex = lexer("");
    // The last argument makes the buffer wait at the end of the file for more. The blank after
    // each word matters, since it finishes the token without another wait.
    clv_lex_set_buf(*lex, clv_lex_buf_file_set_fp(file, "log", true));
    EXPECT_EQ(clv_next_token(*lex).text, "first");
    std::jthread writer([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(60));
        std::ofstream(path, std::ios::app) << "second ";
    });
    EXPECT_EQ(clv_next_token(*lex).text, "second");
    // The stream was opened here and is closed here, not by the buffer.
    fclose(file);
}

TEST(clv_lex, readers_take_only_what_fits)
{
    auto lex = lexer("\"a\" \"b\" \"\" 12 0x1F 017 4294967296 1.5");
    // A reader that does not fit leaves the token where it is, so the "a" refused here is still
    // there for the next line.
    EXPECT_EQ(lex_get_int(*lex), std::nullopt);
    EXPECT_EQ(lex_get_str(*lex), "a");
    // Joins neighbouring strings: "b" and "" become "b", and the 12 ends the row. With no string
    // left the result is nothing rather than an empty text.
    EXPECT_EQ(lex_get_concat_str(*lex), "b");
    EXPECT_EQ(lex_get_concat_str(*lex), std::nullopt);
    EXPECT_EQ(lex_get_int(*lex), 12u);
    EXPECT_EQ(lex_get_int(*lex), 31u);
    // The leading zero makes it octal: 1 * 8 + 7 = 15.
    EXPECT_EQ(lex_get_int(*lex), 15u);
    // 4294967296 is 2 to the power of 32, one more than 32 bits can hold.
    EXPECT_EQ(lex_get_int(*lex), std::nullopt) << "too large";
    EXPECT_EQ(clv_next_token(*lex).text, "4294967296");
    EXPECT_EQ(lex_get_int(*lex), std::nullopt);
    EXPECT_EQ(clv_next_token(*lex).text, "1.5");
}

TEST(clv_lex, reads_back_what_the_writers_wrote)
{
    // Holds what could break a written string: backslashes, quotes, line breaks, comment signs, a
    // very long run, bytes beyond ASCII, a control character and a percent sign.
    std::string typed =
        "C:\\new\ttext \"x\"\r\n/* no comment */\n\n" + std::string(3000, 'y') + "\xC3\xA4\x07 %s";
    std::string out = "string A";
    lex_write_split_str_by_sep(out, 4, typed, '\n', true);
    out += "string B";
    lex_write_strh(out, typed);
    auto lex = lexer(out);
    for (int i = 0; i < 2; ++i) {
        // Skips the keyword and the name before each of the two strings.
        clv_next_token(*lex);
        clv_next_token(*lex);
        EXPECT_EQ(lex_get_concat_str(*lex), typed);
    }

    out.clear();
    // The text is split behind each separator, and later pieces are indented to stand below the
    // first. An empty text still writes a pair of quotes, so that a reader finds a string there.
    lex_write_split_str_by_sep(out, 4, "one\ntwo", '\n', true);
    lex_write_split_str_by_sep(out, 4, "", '\n', true);
    EXPECT_EQ(out, " \"one\\n\"\n     \"two\"\n\"\"\n");
}

TEST(clv_lex, knows_the_characters_of_a_name)
{
    for (char c : std::string("aZ_.:;#\xC3"))
        EXPECT_TRUE(lex_id_char_valid(static_cast<unsigned char>(c), false)) << c;
    for (char c : std::string(" \n!\"$%&()-/=?\\|"))
        EXPECT_FALSE(lex_id_char_valid(c, true)) << c;
    // The second argument says whether digits are allowed, which they are not at the start of a
    // name.
    EXPECT_TRUE(lex_id_char_valid('7', true));
    EXPECT_FALSE(lex_id_char_valid('7', false));
}
