#include "foundation/lang.h"

#include "foundation/clv_lex.h"
#include "foundation/lang_table.h"
#include "temp_folder.h"

#include <gtest/gtest.h>

namespace
{

constexpr char GERMAN[] = R"(/* automatically generated file */
FORMAT utf8
LANGUAGE "german"
POSNR
CTIME 1
SRC_MTIME 1234567890
"lost" { "before any group" }
GROUP "job"
  "Open" {  "12:" "Öff" "nen"  }
  "Close" { default "Close it" }
  "Nothing" { }
  "%s: %d pages" { "%s: %d Seiten" }
  "%-3d%%" { "%-3d %%" }
  "Page %d" { "Seite %05d" }
  "Read %05d of %s" { "%s von %05d" }
  "Scan %d" { "Scanne %ld" }
  "Copy %s" { "Kopie %s%n" }
  "cannot open %PATH%" { "%PATH% in %PERCENT%OTHER% %KVN_VERSION%%" }
group scan
  "Open" { "Aufmachen & <los>" }
)";

} // namespace

TEST(lang, gives_the_english_text_until_something_is_loaded)
{
    const char *text = "Open";
    EXPECT_EQ(lang_get_string("job", text), text);
    EXPECT_FALSE(lang_check_string("job", text));
    EXPECT_EQ(lang_load_file(nullptr), 1);
    EXPECT_EQ(lang_load_file("/missing.lang"), -1);
    EXPECT_EQ(lang_get_string("job", text), text);
}

TEST(lang, translates)
{
    temp_folder folder;
    folder.file("ignored.txt", "GROUP \"job\" \"Save\" { \"wrong\" }");
    folder.file("broken.lang",
                "GROUP \"job\" \"Scan\" { \"Scannen\" } \"Save\" { 5 } \"Never\" { \"read\" }");
    folder.file("german.lang", GERMAN);
    ASSERT_EQ(lang_load_file(folder.path().c_str()), 0);
    EXPECT_STREQ(lang_get_string("job", "Open"), "12:Öffnen");
    EXPECT_STREQ(lang_get_string("scan", "Open"), "Aufmachen & <los>");
    EXPECT_STREQ(lang_get_string("job", "Scan"), "Scannen");
    EXPECT_STREQ(lang_get_string("job", "Close"), "Close it");
    for (const char *text : {"Nothing", "Save", "Never", "lost", "Ope", "Open it"})
        EXPECT_EQ(lang_get_string("job", text), text);
    EXPECT_TRUE(lang_check_string("job", "Open"));

    std::string script = "(\"job\", \"Open\") (\"menu\", \"scan\", \"Open\") (\"job\" \"Open\")";
    auto lex = clv_lex_new({}, LEX_ESCAPES);
    clv_lex_set_buf(*lex, clv_lex_buf_mem_new(script));
    EXPECT_EQ(clv_lex_lang_get_string(*lex), "12:Öffnen");
    EXPECT_EQ(clv_lex_lang_get_string(*lex), "Aufmachen & <los>");
    EXPECT_EQ(clv_lex_lang_get_string(*lex), std::nullopt);
}

TEST(lang, what_is_not_translated_appears_as_the_english_user_reads_it)
{
    temp_folder folder;
    ASSERT_EQ(lang_load_file(folder.file("german.lang", GERMAN).c_str()), 0);
    ASSERT_EQ(lang_load_english(folder
                                    .file("english.lang",
                                          "LANGUAGE \"english\" GROUP \"job\" \"Open\" { \"Open it\" } "
                                          "\"Nothing\" { \"None\" } \"Exit programm\" { \"Exit\" }")
                                    .c_str()),
              0);
    EXPECT_STREQ(lang_get_string("job", "Open"), "12:Öffnen");
    EXPECT_STREQ(lang_get_string("job", "Nothing"), "None");
    EXPECT_STREQ(lang_get_string("job", "Exit programm"), "Exit");
    EXPECT_STREQ(lang_get_string("job", "Close"), "Close it");
}

TEST(lang, a_translation_cannot_change_what_printf_reads)
{
    temp_folder folder;
    ASSERT_EQ(lang_load_file(folder.file("german.lang", GERMAN).c_str()), 0);
    EXPECT_STREQ(lang_get_string_fmt("job", "%s: %d pages"), "%s: %d Seiten");
    EXPECT_STREQ(lang_get_string_fmt("job", "%-3d%%"), "%-3d %%");
    EXPECT_STREQ(lang_get_string_fmt("job", "Page %d"), "Seite %05d");
    for (const char *text : {"Read %05d of %s", "Scan %d", "Copy %s"})
        EXPECT_EQ(lang_get_string_fmt("job", text), text);
}

TEST(lang, replaces_symbols)
{
    temp_folder folder;
    ASSERT_EQ(lang_load_file(folder.file("german.lang", GERMAN).c_str()), 0);
    lang_sym_system_set("KVN_VERSION", "1");
    lang_sym_system_set("KVN_VERSION", "2.0");
    EXPECT_EQ(lang_sym_get_str({{"PATH", "/a%b%"}}, "job", "cannot open %PATH%"), "/a%b% in %OTHER% 2.0%");
    EXPECT_EQ(lang_rep_sym({}, "%% %no name% %UNKNOWN%PERCENT%"), "%% %no name% %UNKNOWN%");
}

TEST(lang, import_tables_tell_what_is_missing)
{
    temp_folder folder;
    EXPECT_EQ(lang_import_new(nullptr), nullptr);
    auto table = lang_import_new(folder.file("german.lang", GERMAN).c_str());
    EXPECT_EQ(table->language, "german");
    EXPECT_EQ(table->format, lang_table::UTF8);
    EXPECT_EQ(table->ctime, 1234567890u);
    EXPECT_STREQ(lang_get_str(*table, "job", "Open"), "Öffnen");
    for (const char *text : {"Close", "Nothing", "Missing"})
        EXPECT_EQ(lang_get_str(*table, "job", text), nullptr) << text;
}
